/// packagemaker MODELFILE FOLDER PACKAGE writes the code that registers a package's models.
#include "generator/modelmap.h"

int main(int, char** argv) {
    ModelMap files(argv[1], argv[2], argv[3]);
    files.processModelFile();
    files.writeMapFiles();
}
