/*
 * Holds the general settings and registers the model components from the descriptions in the
 * installation's folder.
 */
#include "settings.h"

#include <cstdlib>

#include "QXModelFunction.h"
#include "functionMap.h"
#include "streams.h"

namespace zirvo {

std::map<std::string, std::string> modelStrings;
const std::map<std::string, int> maxProcesses = {{"fit", 1}};

void registerModels() {
    const char* root = std::getenv("ZOVTAQ");
    // An empty variable counts as unset, since the path would otherwise start at the root of the
    // file system.
    if (!root || !*root)
        throw RedAlert("ZOVTAQ isn't set; it names the folder of the installation.");
    const std::string folder = std::string(root) + "/refdata";
    createFunctionMap();
    QXModelFunction::updateComponentList(folder + "/model.dat");
    QXModelFunction::updateComponentList(folder + "/mixmodel.dat");
}

}  // namespace zirvo
