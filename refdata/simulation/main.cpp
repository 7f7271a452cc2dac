/// simulationdata NAME FITS: makes one of the files that the simulators read.

#include <cstdio>
#include <exception>
#include <functional>
#include <iostream>
#include <map>

#include "files.h"

namespace {

const std::map<std::string, std::function<void(FitsOutput&)>> writers{
    {"ranh", writeHydrogenMap},
    // Averages of the sky, in the units of its surveys.
    {"rac", [](FitsOutput& file) { writeEvenMap(file, 600); }},
    {"ram", [](FitsOutput& file) { writeEvenMap(file, 110); }},
    {"raij", [](FitsOutput& file) { writeEvenMap(file, 125); }},
    {"torus1006", writeTorusTemplates},
    {"examplematrix", writeExampleMatrix},
    {"examplearea", writeExampleArea},
    {"examplebackground", writeExampleBackground},
    {"examplemap", writeExampleMap},
};

}  // namespace

int main(int argc, char** argv) {
    const auto writer = writers.find(argc == 3 ? argv[1] : "");
    if (writer == writers.end()) {
        std::cerr << "usage: simulationdata NAME FITS\n";
        return 2;
    }
    try {
        FitsOutput file(argv[2]);
        writer->second(file);
        file.close();
    } catch (const std::exception& error) {
        std::cerr << argv[2] << ": " << error.what() << "\n";
        std::remove(argv[2]);
        return 1;
    }
}
