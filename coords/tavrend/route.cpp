/*
 * Turns the system names given as parameters into indices of the definition's chain. findRoute
 * does so for the two ends of the conversion, and findRandomization for the system whose pixels
 * are randomized, together with the width of the spread. Step i joins systems i and i + 1, and a
 * negative index stands for no system. Unknown names end in fail with a list of the valid ones.
 */
#include "route.h"

#include "coordchain/definitionfile.h"
#include "libqorlog_1.0/report.h"
#include "text/text.h"

using coordchain::findSystem, coordchain::validNames;
using qorlog::fail;
using qorlog::logInfo;

namespace tavrend {
namespace {

std::string notRecognized(const char* parameter, const std::string& name) {
    return std::string(parameter) + " '" + name + "' not recognized.\n";
}

// Callers use the result as an index without testing it, which relies on fail not returning.
int requireSystem(const TELDEF2& teldef, const char* parameter, const std::string& name) {
    const int system = findSystem(teldef, name);
    if (system < 0) fail(notRecognized(parameter, name) + validNames(teldef));
    return system;
}

int findRandomSystem(const TELDEF2& teldef, const std::string& randsys) {
    if (text::isEqualNoCase(randsys, "TELDEF")) {
        // Reached when randomize is YES but the choice of system is left to a definition that
        // names none.
        if (teldef.rand_coordsys < 0)
            fail("randsys = TELDEF, but " + teldef.filename + " names no system to randomize in.");
        return teldef.rand_coordsys;
    }
    const int system = requireSystem(teldef, "randsys", randsys);
    // Systems count from 0, so of four systems the one with index 3 is refused.
    if (system == std::ssize(teldef.systems) - 1)
        fail("randsys = " + randsys +
             " is invalid. Randomization must be applied before the final coordinate system.");
    return system;
}

int findScaleSystem(const TELDEF2& teldef, const std::string& randscalesys, int randomSystem) {
    if (!text::isEqualNoCase(randscalesys, "TELDEF"))
        return requireSystem(teldef, "randscalesys", randscalesys);
    // Falling back to the randomized system itself makes the ratio of scales 1, a width of one
    // pixel.
    return teldef.rand_scale_coordsys < 0 ? randomSystem : teldef.rand_scale_coordsys;
}

}  // namespace

Route findRoute(const TELDEF2& teldef, const std::string& startsys, const std::string& stopsys) {
    const Route route{findSystem(teldef, startsys), findSystem(teldef, stopsys)};
    std::string problem;
    // Both names are tested before the stop, so that two wrong ones are reported together.
    if (route.start < 0) problem += notRecognized("startsys", startsys);
    if (route.stop < 0) problem += notRecognized("stopsys", stopsys);
    if (!problem.empty()) fail(problem + validNames(teldef));
    if (route.start == route.stop)
        fail("Will not convert from " + startsys + " to " + stopsys + " coordinate system.");
    return route;
}

std::string stepName(const TELDEF2& teldef, const Route& route, int system) {
    // system is the lower end of the step in both directions and must not be the last one. Only
    // the arrow changes: "DET->FOC" on the way up, "DET<-FOC" on the way down.
    return teldef.systems[system].name + (route.way() == coordchain::Way::up ? "->" : "<-") +
           teldef.systems[system + 1].name;
}

Randomization findRandomization(const TELDEF2& teldef, const std::string& randomize,
                                const std::string& randsys, const std::string& randscalesys) {
    if (text::isEqualNoCase(randomize, "NO")) return {};
    if (text::isEqualNoCase(randomize, "TELDEF")) {
        const bool isOff = teldef.rand_coordsys < 0;
        logInfo(2) << "Randomization specified as TELDEF." << std::endl;
        logInfo(2) << (isOff ? "Not randomizing." : "Randomizing.") << std::endl;
        // An empty result keeps the system at -1, which means nowhere.
        if (isOff) return {};
    }
    const int system = findRandomSystem(teldef, randsys);
    const int scale = findScaleSystem(teldef, randscalesys, system);
    // Expresses a pixel of the scale system in pixels of the randomized one: scales of 0.5 and 0.1
    // give a width of 5.
    return {system, teldef.pixel_scales[scale] / teldef.pixel_scales[system]};
}

}  // namespace tavrend
