/// Follows the gain of any detector in time: fits a calibration line in groups of events.

#include <optional>

#include "driftfit.h"
#include "libqorfits_1.0/openfile.h"
#include "libqorfits_1.0/selecttable.h"
#include "parametervalues/calibrationparameter.h"
#include "qorapp.h"
#include "qormission.h"
#include "text/text.h"
#include "toolrun/toolrun.h"

using qorgainfit::Par;
using qorlog::fail;
using qorlog::logInfo;

namespace {

/// What initialize finds and doWork needs.
struct Inputs {
    // Sorted by time once findEvents has run; empty when only the profile is wanted, because
    // findEvents is then skipped.
    std::vector<gaingroups::EventFile> files;
    // Holds a value only if a good-time file is named and events are to be fitted. Its presence
    // also decides whether initialize compares epochs.
    std::optional<missiontimes::GoodTimes> gti;
    gaingroups::Instrument instrument;
    callines::CalLines lines;
};

std::vector<intervals::Interval> readGoodTimes(const std::string& name) {
    const qorfits::OpenFile table(name);
    qorfits::selectGoodTimes(table);
    logInfo(2) << "Opened GTI file: " << name << std::endl;
    return missiontimes::readIntervals(table);
}

// The table is checked for rows before its date is used, so an empty first file ends the run with
// its name in the message.
std::string observationDate(const std::string& name) {
    const qorfits::OpenFile events(gaingroups::openEvents(name));
    qormission::checkEmptyTable(events, name);
    return qorfits::getKeyValStr(events, "DATE-OBS");
}

// The resolved name replaces the parameter in par, so load and the later parameter log both see
// the file that is really used. The date matters because line data are looked up for the time of
// the observation.
void loadLines(Par& par, const std::string& date, callines::CalLines& lines) {
    par.linefitfile = parametervalues::resolveParameter("linefitfile", par.linefitfile,
                                                        {.fileType = "line data",
                                                         .instrument = "GEN",
                                                         .codeName = par.linetocorrect,
                                                         .date = date});
    callines::load(par.linefitfile, par.linetocorrect, lines);
    logInfo(2) << "Loaded calibration line data for " << par.linetocorrect
               << "; number of components: " << lines.count << std::endl;
}

// The splitting column is required only if one is named. examineEventFiles has to run before the
// names are logged, since it fills inputs.instrument, which the binding below refers to.
void findEvents(const Par& par, const qorfits::ListStringType& names, Inputs& inputs) {
    std::vector<std::string> columns = {"TIME", "PROC_STATUS", par.energycol};
    if (!par.splitcol.empty()) columns.push_back(par.splitcol);
    inputs.files = gaingroups::examineEventFiles(names, columns, inputs.instrument);
    const auto& [telescope, instrument, detector] = inputs.instrument;
    logInfo(2) << "Input TELESCOP, INSTRUME, DETNAME = " << telescope << ", " << instrument << ", "
               << detector << std::endl;
    gaingroups::sortByTime(inputs.files);
}

// The date comes from the first file as listed, not the earliest, because sorting happens later in
// findEvents. Parameters are logged last, after loadLines may have changed linefitfile.
void initialize(Par& par, Inputs& inputs) {
    if (!par.gridprofile && !text::isNone(par.gtifile))
        inputs.gti.emplace(readGoodTimes(par.gtifile));
    qorfits::ListStringType names;
    qorfits::expandFileList(par.infile, names);
    // Without this check names[0] below would read past the end of an empty list.
    if (names.empty()) fail("no file list found in infile: " + par.infile);
    logInfo(2) << "Number of input files: " << names.size() << std::endl;
    loadLines(par, observationDate(names[0]), inputs.lines);
    if (!par.gridprofile) findEvents(par, names, inputs);
    if (inputs.gti) gaingroups::compareEpochs(names[0], par.gtifile);
    qorapp::writeParametersToLog();
}

void doWork(Par& par, Inputs& inputs, qorfits::FilePtr& output) {
    qorgainfit::Calibration calibration = qorgainfit::buildCalibration(par, inputs.lines);
    const auto& [telescope, instrument, detector] = inputs.instrument;
    qorgain::createGainOutput(par.outfile, par.splitcol, telescope, instrument, detector,
                              par.gridprofile, par.linetocorrect, calibration.first,
                              calibration.last, par.binwidth, par.energycol,
                              calibration.profile.count, par.fit.uncertainties, par.fit.functions,
                              par.fit.shiftTrials, par.fit.widthTrials, output);
    // Written before the early return, so a run with gridprofile=yes still gets its profile table
    // but no drift table.
    qorgainfit::writeGridProfile(calibration.profile, output);
    if (par.gridprofile) return;
    // A negative radius asks for one derived from the line and its broadening. That is in eV, and
    // the division turns it into channels: 60 eV at 10 eV a channel gives 6.
    if (par.fit.averageRadius < 0)
        par.fit.averageRadius =
            qorgain::computeAverageWindowRadius(inputs.lines, par.broadening, 3) / par.evchannel;
    logInfo(3) << "Value of avgwinrad: " << par.fit.averageRadius << std::endl;
    qorgainfit::fitDrift(par, inputs.files, inputs.gti, calibration, output);
}

}  // namespace

int main(int argc, char** argv) {
    Par par;
    Inputs inputs;
    // Captured by reference, as par and inputs are, so the closing step sees the file that doWork
    // created.
    qorfits::FilePtr output = nullptr;
    return toolrun::runTool(
        argc, argv, [&] { par = qorgainfit::getPar(); }, [&] { initialize(par, inputs); },
        [&] { doWork(par, inputs, output); }, [&] { qorfits::close(output); });
}
