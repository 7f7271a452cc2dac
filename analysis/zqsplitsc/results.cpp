/*
 * Takes the event files from drafts to their final names and removes what the run made besides
 * them. openOutputs comes first and gives each combination a draft at a path of its own, so an
 * older file of the final name stays untouched while the run can still fail. stampOutputs then
 * completes the drafts, finishOutputs gives them their names, and reportResults reads them under
 * these. Combinations that were deactivated on the way have no file and count as 0 seconds.
 * CleanUp works from the names in the SplitRun, so it can do its part wherever the run ended.
 */
#include "results.h"

#include <unistd.h>

#include "fitscalls/fitscalls.h"
#include "highfits/checkedfile.h"
#include "libzwutils_2.7/outputs.h"
#include "report.h"
#include "selection.h"
#include "stopping.h"
#include "vmqmisc/filenames.h"
#include "zwutils.h"

using reports::Failure;
using reports::tell;

namespace zqsplitsc {
namespace {

constexpr int usual = 2;

void removeFile(const std::string& name) {
    if (unlink(name.c_str()))
        throw Failure().line("Unable to remove\n").line("'%s' file.\n", name.c_str());
}

// A missing file is no error, since a run that failed early hasn't made them all. The removal runs
// inside statusOf, because this is called from a destructor, which no exception may leave, and the
// next files must still get their turn.
void removeTemporary(const std::string& name, const char* what) {
    if (!FileExists(name.c_str())) return;
    tell(usual, "Info: Remove %s file '%s'\n", what, name.c_str());
    reports::statusOf("cleanUp", [&] { removeFile(name); });
}

// Expects that the file exists. It throws or warns but doesn't touch the file, which is replaced
// only when the run has succeeded.
void checkOld(const char* name) {
    tell(usual, "Info: '%s' file exists,\n", name);
    if (!zovtaq_clobpar)
        throw Failure()
            .line("cannot overwrite '%s' file.\n", name)
            .line("Please set the parameter 'clobber' to yes to overwrite it.\n");
    tell(usual, "Warning: parameter 'clobber' set, the\n");
    tell(usual, "Warning: '%s' file will be overwritten.\n", name);
}

// Works on the draft's path, while messages show the final name, the one that the user knows.
void stamp(const zwutils::OutputDraft& output) {
    const char* name = output.name().c_str();
    highfits::ReportedFile file(output.path().c_str(), READWRITE);
    highfits::checkOpened(file, name);
    highfits::moveToExtension(file, "EVENTS", name);
    int hdu = 0, status = 0;
    fits_get_hdu_num(file, &hdu);
    if (ZWpar_stamp(file, hdu, &status)) throw Failure().line("unable to add HISTORY keywords.\n");
    tell(usual, "Info: Add HISTORY keywords to file '%s' in '%s' HDU.\n", name, "EVENTS");
    // Must follow the HISTORY keywords: the checksum covers the header, so one from before them
    // would no longer fit.
    highfits::renewChecksums(file, name);
    tell(usual, "Info: Update CHECKSUM and DATASUM '%s'.\n", name);
    highfits::closeFile(file, name);
}

// Reads the keyword from the HDU at which the file opens, without moving to another. A missing
// keyword is a failure and not an exposure of 0.
double readExposure(const char* name) {
    highfits::ReportedFile file(name);
    highfits::checkOpened(file, name);
    const auto exposure = fitscalls::readKey<double>(file, "EXPOSURE");
    if (!exposure)
        throw Failure()
            .line("Unable to read %s keyword \n", "EXPOSURE")
            .line("in '%s' file.\n", name);
    if (!file.close()) throw Failure().line("Unable to close\n").line("'%s' file.\n", name);
    return *exposure;
}

void reportExposures(const SplitRun& run) {
    for (const Combination& combination : run.combinations) {
        const char* name = combination.outFile.c_str();
        if (combination.isActive())
            zovtaq_chat(usual, "Info: Exposure time of '%s' = %.11f seconds\n", name,
                        readExposure(name));
        else
            zovtaq_chat(usual, "Info: Exposure time of '%s' = 0 seconds\n", name);
    }
}

}  // namespace

void openOutputs(SplitRun& run) {
    for (Combination& combination : run.combinations) {
        if (FileExists(combination.outFile.c_str())) checkOld(combination.outFile.c_str());
        // The selection script and the live time command contain the draft's path, so the draft
        // must exist before prepare builds them.
        combination.output = std::make_unique<zwutils::OutputDraft>(combination.outFile);
    }
}

CleanUp::~CleanUp() {
    // Scripts that the user keeps still name the drafts. They are written again with the final
    // names, so that they can be used after the run.
    if (!run_.par.cleanup) {
        reports::statusOf("cleanUp", [&] { finishScripts(run_); });
        return;
    }
    for (const std::string& file : run_.headFiles) removeTemporary(file, "split chu");
    removeTemporary(run_.mergedFile, "merge chu");
    for (const Combination& combination : run_.combinations)
        removeTemporary(combination.gtiFile, "gti");
    for (const Combination& combination : run_.combinations)
        removeTemporary(combination.scriptFile, "xco");
    // These two have fixed names in the working folder, without the process number. What was there
    // before the run is the user's and stays.
    if (!run_.hadSelectionLog) removeTemporary(selectionLog, "xco log");
    if (!run_.hadSelectionTimes) removeTemporary(selectionTimes, "xco time");
}

void stampOutputs(const SplitRun& run) {
    for (const Combination& combination : run.combinations) {
        // A signal is merely noted when it arrives, so a stop takes effect here, before the next
        // file is stamped.
        endIfAsked();
        if (combination.isActive()) stamp(*combination.output);
    }
}

void finishOutputs(const SplitRun& run) {
    for (const Combination& combination : run.combinations)
        if (combination.isActive()) combination.output->finish();
    // Older files of combinations without good time go last, after the new ones are finished. If a
    // step before this throws, they are still there. Without the removal, an old chu123 file would
    // look like a result of this run.
    zwutils::endRun();
    for (const Combination& combination : run.combinations)
        if (!combination.isActive() && FileExists(combination.outFile.c_str()))
            removeFile(combination.outFile);
}

void reportResults(const SplitRun& run) {
    for (const Combination& combination : run.combinations)
        if (combination.isActive())
            tell(usual, "Info: '%s' file successfully written.\n", combination.outFile.c_str());
    drawLine(usual);
    zovtaq_chat(usual, "BeLVOR '%s' Report\n", reports::toolName().c_str());
    drawLine(usual);
    // The files are complete, whatever becomes of the report.
    reports::statusOf("report", [&] { reportExposures(run); });
}

}  // namespace zqsplitsc
