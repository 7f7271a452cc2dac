// A small tool with the mirror tools' run. Its parameter "step" names the step that fails.

#include "calibrationlookup.h"
#include "libqorlog_1.0/report.h"
#include "libzwutils_2.7/outputs.h"
#include "mirrorrun.h"
#include "qorapp.h"

#include <fstream>
#include <optional>

using qorlog::fail;
using qorlog::logOut;

// Gives runMirrorTool four steps that log their names, and throws in the one that the parameter
// "step" names. The draft of out.txt is made in initialize, and only finalize finishes it.
int main(int argc, char** argv) {
    std::string failing;
    std::optional<zwutils::OutputDraft> output;
    const auto step = [&](const std::string& name) {
        logOut() << name << std::endl;
        if (name == failing) fail("no luck");
    };
    return mirrortools::runMirrorTool(
        argc, argv, "mirror",
        [&] {
            // This must be read before step() is first called, or a failure in getPar couldn't be
            // provoked.
            failing = qorapp::getParString("step");
            mirrortools::resolveLogged("file", qorapp::getParString("file"),
                                       {.fileType = "surface",
                                        .instrument = "M1",
                                        .codeName = "SURFACE",
                                        .date = qorapp::getParString("date")});
            step("getPar");
        },
        [&] {
            output.emplace("out.txt");
            std::ofstream(output->path()) << "new";
            step("initialize");
        },
        [&] { step("doWork"); },
        [&] {
            step("finalize");
            // After a failure in getPar there is no draft yet, though finalize still runs.
            if (output) output->finish();
        });
}
