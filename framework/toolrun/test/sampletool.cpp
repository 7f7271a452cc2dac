// A small tool, which fails in the step that the parameter "fault" names.

#include <filesystem>
#include <fstream>

#include "libvuq_2.9/parameters.h"
#include "libzwutils_2.7/outputs.h"
#include "qorapp.h"
#include "toolrun.h"

using qorlog::fail;
using qorlog::logInfo;
using qorlog::logWarning;

namespace {

struct Params {
    std::string infile, fault;
    int count = 0;
    double scale = 0;
    bool mirror = false;
};

// A step fails by its own name: fault=doWork gives "doWork went wrong".
void failIf(const Params& par, const std::string& step) {
    if (par.fault == step) fail(step + " went wrong");
}

Params getPar() {
    // The values must stand in the order of the members of Params; the braces also make the
    // queries run in that order.
    const Params par{qorapp::getParString("infile"), qorapp::getParString("fault"),
                     qorapp::getParInt("count"), qorapp::getParDouble("scale"),
                     qorapp::getParBool("mirror")};
    failIf(par, "getPar");
    return par;
}

void initialize(const Params& par) {
    zwutils::OutputDraft output("!sample.txt");
    std::ofstream(output.path()) << par.count;
    output.finish();
    // Fails after the draft is finished, so that a test can see whether a finished output still
    // takes its place.
    failIf(par, "initialize");
    vuq::set("result", par.infile + "[EVENTS]");
    bool found = true;
    // The test's parameter file has no such parameter, which leaves found false and the value 0.
    const int missing = qorapp::getParInt_warn("missing", found);
    if (!found) logWarning(1) << "missing is " << missing << std::endl;
}

void doWork(const Params& par) {
    failIf(par, "doWork");
    // With count=4, scale=0.5 and mirror=yes this logs 4 * 0.5 * -1 = -2.
    logInfo(2) << par.infile << " " << par.count * par.scale * (par.mirror ? -1 : 1) << std::endl;
    logInfo(3) << "detail" << std::endl;
    // Without its file the parameters can't be saved at shut-down.
    if (par.fault == "saving") std::filesystem::remove("sampletool.par");
    // A directory of this name keeps the draft from taking its place.
    if (par.fault == "placing") std::filesystem::create_directory("sample.txt");
}

void finalize(const Params& par) {
    logInfo(2) << "Finished." << std::endl;
    failIf(par, "finalize");
}

}  // namespace

int main(int argc, char** argv) {
    Params par;
    return toolrun::runTool(
        argc, argv, [&] { par = getPar(); }, [&] { initialize(par); }, [&] { doWork(par); },
        [&] { finalize(par); }, {.tag = "$Name: sampletool_1_0 $"});
}
