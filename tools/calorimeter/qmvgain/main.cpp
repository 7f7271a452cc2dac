/// Follows the energy gain of the calorimeter's pixels in time: fits a calibration line in groups
/// of events and turns its place into the temperature at which the gain file has it there.

#include <optional>

#include "drifttable.h"
#include "eventpass.h"
#include "libqorfits_1.0/openfile.h"
#include "parametervalues/calibrationparameter.h"
#include "qorapp.h"
#include "text/text.h"
#include "toolrun/toolrun.h"

using gaingroups::EventFile;
using qmvgain::Par;
using qorlog::fail;
using qorlog::logInfo;

namespace {

/// What initialize finds and doWork needs.
struct Inputs {
    // Stays empty with gridprofile, which needs no events.
    std::vector<EventFile> files;
    // Unset when gtifile names none, and with gridprofile; doWork then passes a null pointer.
    std::optional<qmvgain::GTIFile> gti;
    qorqmv::engain::AllEnergyGainData gain;
    callines::CalLines lines;
};

std::vector<EventFile> findEvents(const Par& par) {
    qorfits::ListStringType names;
    qorfits::expandFileList(par.infile, names);
    if (names.empty()) fail("no file list found in infile: " + par.infile);
    logInfo(2) << names.size() << " input event files" << std::endl;
    // The list must name something even for a grid profile, but its files aren't examined. The
    // empty result also makes initialize skip the search for a date.
    if (par.gridprofile) return {};

    gaingroups::Instrument instrument;
    std::vector<std::string> columns = {"TIME", "PROC_STATUS", "PIXEL",
                                        "PHA",  "STATUS",      par.itypecol};
    if (par.ckrisetime) columns.push_back("RISE_TIME");
    std::vector<EventFile> files = gaingroups::examineEventFiles(names, columns, instrument);
    logInfo(2) << "TELESCOP = " << instrument.telescope << std::endl;
    logInfo(2) << "INSTRUME = " << instrument.instrument << std::endl;
    logInfo(2) << "DETNAM = " << instrument.detector << std::endl;
    return files;
}

// The resolved file names replace those in par, so that createDriftOutput gets the names of the
// files that were really read.
void loadCalibration(Par& par, const std::string& date, Inputs& inputs) {
    par.gainfile = parametervalues::resolveParameter("gainfile", par.gainfile,
                                                     {.fileType = "gain coefficients",
                                                      .instrument = "QMV",
                                                      .codeName = "GAINPIX",
                                                      .date = date});
    qorqmv::engain::loadEnergyGainData(par.gainfile, inputs.gain);
    logInfo(2) << "Opened " << par.gainfile << ", " << inputs.gain.count << " temperatures"
               << std::endl;
    // tempidx counts from 1, so a value equal to the count is still valid. Together with the lower
    // limit in getPar this keeps entries[tempidx - 1] in range, here and in buildMeshes.
    if (par.tempidx > inputs.gain.count)
        fail("tempidx parameter value (" + std::to_string(par.tempidx) + ") exceeds number of " +
             "temperatures in gain file (" + std::to_string(inputs.gain.count) + ")");

    // The feature's name serves twice: as the code name by which the file is looked up and, in
    // load, as the feature to read from it.
    par.linefitfile = parametervalues::resolveParameter("linefitfile", par.linefitfile,
                                                        {.fileType = "calibration line data",
                                                         .instrument = "GEN",
                                                         .codeName = par.linetocorrect,
                                                         .date = date});
    callines::load(par.linefitfile, par.linetocorrect, inputs.lines);
    logInfo(2) << "Opened " << par.linefitfile << ", " << inputs.lines.count
               << " components in feature " << par.linetocorrect << std::endl;
}

void chooseTemperatureTable(Par& par) {
    // The sign of ntemp carries a choice of its own: -3 means 3 with a table of pulse heights, 3
    // means 3 with a table of energies. The limit below applies after the sign is gone, so that
    // -1, 0 and 1 all fail.
    if (par.ntemp < 0) {
        logInfo(2) << "Using PHA vs. temperature table to compute temperature since the ntemp "
                      "parameter is negative."
                   << std::endl;
        par.tempfromenergy = false;
        par.ntemp = -par.ntemp;
    }
    if (par.ntemp < 2) fail("the ntemp parameter must have a value of at least 2");
}

void initialize(Par& par, Inputs& inputs) {
    // A grid profile uses no good times, so gtifile isn't read for it and ZDQ is accepted without
    // one.
    if (!par.gridprofile) {
        if (!text::isNone(par.gtifile))
            inputs.gti = qmvgain::loadGTIFile(par.gtifile);
        else if (par.calmethod == "ZDQ")
            fail("GTI file required when calmethod=ZDQ");
    }
    inputs.files = findEvents(par);
    std::string date = "-";
    if (!inputs.files.empty()) {
        // The date comes from the first file in the order that findEvents returned, because the
        // sorting by time follows only below. It stays "-" without files or without DATE-OBS.
        const qorfits::OpenFile events(gaingroups::openEvents(inputs.files[0].name));
        if (qorfits::keywordExists(events, "DATE-OBS"))
            date = qorfits::getKeyValStr(events, "DATE-OBS");
        if (inputs.gti) gaingroups::compareEpochs(inputs.files[0].name, par.gtifile);
    }
    gaingroups::sortByTime(inputs.files);
    loadCalibration(par, date, inputs);
    chooseTemperatureTable(par);
    qorapp::writeParametersToLog();
}

// Meshes come first, since both the output's tables and the fits are built on them. The output
// handle is main's own, taken by reference, so that the closing step there sees the file opened
// here.
void doWork(const Par& par, Inputs& inputs, qorfits::FilePtr& output) {
    qmvgain::PixelMeshes meshes = qmvgain::buildMeshes(par, inputs.lines, inputs.gain);
    const double gainTemperature = inputs.gain.entries[par.tempidx - 1].temperature;
    qmvgain::createDriftOutput(par, meshes, gainTemperature, output);
    qmvgain::writeGridProfile(meshes, output);
    if (par.gridprofile) return;
    // The pointer leads into inputs, which main keeps beyond this call.
    qmvgain::fitDrift(par, inputs.files, inputs.gti ? &*inputs.gti : nullptr, inputs.lines,
                      inputs.gain, meshes, output);
}

}  // namespace

// The steps share these three variables by reference: getPar fills par, initialize completes it
// and fills inputs, and doWork only reads par.
int main(int argc, char** argv) {
    Par par;
    Inputs inputs;
    qorfits::FilePtr output = nullptr;
    return toolrun::runTool(
        argc, argv, [&] { par = qmvgain::getPar(); }, [&] { initialize(par, inputs); },
        [&] { doWork(par, inputs, output); }, [&] { qorfits::close(output); });
}
