/// For those who build the engine: zembrant writes the code through which it finds its model
/// functions. It reads manager/model.dat, which describes them, and the template
/// tools/zembrant/funcWrapper.tmpl, both in Zirvo/src beside the folder that ZOVTAQ names, and
/// writes into QXFunctions there.
#include <cstdlib>
#include <fstream>
#include <iostream>

#include "mapandwrappers.h"

namespace {

void generate(const std::string& modelFile, const std::string& outputDir) {
    std::cout << "Model definition header file:  " << outputDir << "/functionMap.h\n"
              << "Model definition implementation file:  " << outputDir << "/functionMap.cxx\n"
              << "Wrapper header file:  " << outputDir << "/funcWrappers.h\n"
              << "Wrapper implementation file:  " << outputDir << "/funcWrappers.cxx\n";
    MapAndWrappers files(modelFile, outputDir, "");
    // The old files stay as they are until all new texts are there.
    files.beginWrappers();
    files.processModelFile();
    files.writeMapFiles();
    files.writeWrapperFiles();
}

}  // namespace

int main() {
    const char* root = std::getenv("ZOVTAQ");
    if (!root) {
        std::cerr << "ZOVTAQ isn't set; the paths of all files begin with it\n";
        return EXIT_FAILURE;
    }
    const std::string modelFile = std::string(root) + "/../Zirvo/src/manager/model.dat";
    if (!std::ifstream(modelFile)) {
        std::cerr << "Unable to read model data file at " << modelFile << '\n';
        return -1;
    }
    try {
        generate(modelFile, std::string(root) + "/../Zirvo/src/QXFunctions");
    } catch (const WrappersError&) {
        return EXIT_FAILURE;
    } catch (const std::exception& error) {
        std::cerr << error.what() << '\n';
        return EXIT_FAILURE;
    }
    return EXIT_SUCCESS;
}
