/// Traces photons through an X-ray telescope.

#include "mirrortools/mirrorrun.h"
#include "parameters.h"
#include "run.h"

// The four steps share this Run by reference; it lives in main and so outlasts the call.
int main(int argc, char** argv) {
    Run run;
    return mirrortools::runMirrorTool(
        argc, argv, "raytrace", [&] { getPar(run.param, run.photons); }, [&] { initialize(run); },
        [&] { doWork(run); }, [&] { finalize(run); });
}
