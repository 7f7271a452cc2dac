/// Prepares the sky background of a simulated observation: point sources, and the spectrum of all
/// that is diffuse.

#include <cstdio>
#include <filesystem>

#include "background.h"
#include "libzwutils_2.7/outputs.h"
#include "libzwutils_2.7/zwutils.h"
#include "simulation/failure.h"
#include "simulation/startup.h"

using namespace mirvask;

namespace {

// Zero asks for the clock, so such runs differ from one another. A negative seed wraps to a large
// unsigned number and still repeats its run.
unsigned long chooseSeed(long seed) {
    if (seed != 0) {
        std::printf("\nUsing user input seed = %ld\n\n", seed);
        return static_cast<unsigned long>(seed);
    }
    std::puts("\nUser input seed is zero, seeding with system time.\n");
    return simulation::seed_from_clock();
}

Params readParameters(int argc, char** argv) {
    try {
        return getPars(argc, argv);
    } catch (const simulation::Failure&) {
        std::puts("Error: problem reading or validating parameters.");
        // The same exception goes on to main, which prints the single faults below this line and
        // ends with a failing status.
        throw;
    }
}

/// Before anything is computed.
void checkOutputs(const Params& par) {
    // Set ahead of the loop, because checkOutput is handed nothing but a name.
    zovtaq_clobpar = par.clobber;
    if (par.clobber) std::puts("Clobber engaged, removing files.\n");
    for (const std::string& name : par.files.all()) zwutils::checkOutput(zwutils::madeUpName(name));
}

/// Without sources, the lists of a former run would belong to no other output.
void removeSourceLists(const s_files& files) {
    std::error_code isMissing;
    // With an error code, remove() reports instead of throwing, so a list that can't be removed
    // doesn't turn a finished run into a failed one.
    std::filesystem::remove(files.psource_txtfile, isMissing);
    std::filesystem::remove(files.zsource_txtfile, isMissing);
}

void tellEnd(const s_files& files, bool hasSources) {
    std::printf("\nSky Background computation complete.\nPrimary output FITS file: %s\n",
                files.difspec_fitsfile.c_str());
    std::printf("See also:\n   %s (ASCII energy vs. spectra)\n", files.difspec_datfile.c_str());
    if (hasSources)
        std::printf(
            "   %s (ASCII tarnel point source input: psbackfile)\n"
            "   %s (ASCII tarnel redshifts and own columns of gas of these: pszbackfile)\n",
            files.psource_txtfile.c_str(), files.zsource_txtfile.c_str());
    std::printf("   %s (ASCII tarnel diffuse source input: difbackfile)\n\n",
                files.difsource_txtfile.c_str());
}

// Failures leave by exception, so the removal of old lists and the closing message are reached
// only after buildBackground and endRun have returned. The parameters are listed before the
// outputs are checked, so a debug run shows them even if that check fails.
void run(int argc, char** argv) {
    Params par = readParameters(argc, argv);
    zwutils::startRun();
    if (par.debug) listParameters(par);
    checkOutputs(par);
    simulation::Random random(chooseSeed(par.seed));
    const bool hasSources = buildBackground(par, random);
    zwutils::endRun();
    if (!hasSources) removeSourceLists(par.files);
    tellEnd(par.files, hasSources);
}

}  // namespace

int main(int argc, char** argv) {
    std::printf("\n  Running mirvask, v. %s\n\n", simulation::read_revision_date().c_str());
    int status = -1;
    try {
        // The status stays -1 unless run() returns. A Failure brings its complete text, which is
        // empty where the message has already gone to stderr; other exceptions get their prefix
        // and line end here. The parameters are closed after success and failure alike.
        run(argc, argv);
        status = 0;
    } catch (const simulation::Failure& failure) {
        std::printf("%s", zwutils::withFinalNames(failure.what()).c_str());
    } catch (const std::exception& error) {
        std::printf("Error: %s\n", zwutils::withFinalNames(error.what()).c_str());
    }
    simulation::closeParameters();
    return status;
}
