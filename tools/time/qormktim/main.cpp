/// Builds the table that relates the on-board clock's counter to mission time, from the
/// housekeeping of its synchronisation with GPS.

#include "clockfiles/precise.h"
#include "clockfiles/roughtime.h"
#include "keywordcheck/keywordcheck.h"
#include "libqorlog_1.0/report.h"
#include "missiontimes/utcepoch.h"
#include "parametervalues/calibrationparameter.h"
#include "qorapp.h"
#include "qormission.h"
#include "text/text.h"
#include "timbuilder.h"
#include "toolrun/toolrun.h"

using clockfiles::Precise;
using qorlog::fail;
using qorlog::logInfo;
using namespace qormktim;

namespace {

// The parameters as the tool uses them: gaptime is already converted, the other values are as the
// user gave them.
struct Par {
    std::string infile, frqtemfile, timfile, outtimfile, outgtifile, leapsecfile;
    std::string timext, hkgpsext, hktempext, tempcol;
    GpsColumns gps;
    double gaptime = 0;       ///< ticks
    double prudrifttime = 0;  ///< s
};

// What the steps of main share. The steps fill it in order: the GPS table and temperatures first,
// then leap seconds and frequencies, then the outputs, and last the packets if there is an earlier
// file.
struct Run {
    qorfits::FilePtr gps = nullptr, tim = nullptr, gti = nullptr;
    std::string smuUnit;  ///< whose clock it is
    qortime::leapsec::LeapSecTable leapSeconds;
    ClockKnowledge knowledge;
};

Par getPar() {
    Par par;
    // The user is asked in this order.
    const auto get = [](const char* name, std::string& value) {
        value = qorapp::getParString(name);
    };
    get("infile", par.infile);
    get("frqtemfile", par.frqtemfile);
    get("timfile", par.timfile);
    get("outtimfile", par.outtimfile);
    get("outgtifile", par.outgtifile);
    get("leapsecfile", par.leapsecfile);
    get("timext", par.timext);
    get("hkgpsext", par.hkgpsext);
    get("hktempext", par.hktempext);
    // Counters are compared in ticks, so the seconds are converted once here: at 64 ticks a
    // second, 10 becomes 640.
    par.gaptime = qorapp::getParDouble("gaptime") * ticksPerSecond;
    get("stimecol", par.gps.stimecol);
    get("l32ticol", par.gps.l32ticol);
    get("tempcol", par.tempcol);
    get("packheadcol", par.gps.packheadcol);
    get("gpsacol", par.gps.gpsacol);
    get("gpsbcol", par.gps.gpsbcol);
    get("gpsccol", par.gps.gpsccol);
    get("gpsdcol", par.gps.gpsdcol);
    par.prudrifttime = qorapp::getParDouble("prudrifttime");
    return par;
}

// Has to run first: the calibration is chosen by the unit and the first time found in the GPS
// table opened here.
void openInputs(const Par& par, Run& run) {
    qorfits::open(par.infile, par.hkgpsext, &run.gps);
    logInfo(2) << "Opened GPS HDU: " << par.infile << "[" << par.hkgpsext << "]" << std::endl;
    // Stops at an empty table before anything is derived from its rows.
    qormission::checkEmptyTable(run.gps, par.infile);
    run.smuUnit = qorfits::getKeyValStr(run.gps, "SMUUNIT");
    logInfo(2) << "SMUUNIT from GPS HDU = " << run.smuUnit << std::endl;
    hce::openHCE(par.infile, par.hktempext, par.gps.stimecol, par.tempcol,
                 run.knowledge.temperatures);
    logInfo(2) << "Opened temperature HDU: " << par.infile << "[" << par.hktempext << "]"
               << std::endl;
}

// Leap seconds come before the frequencies, because the frequency table is looked up by a date,
// and calculating that date needs them.
void loadCalibration(const Par& par, Run& run) {
    const std::string leapSecondFile = parametervalues::resolveParameter(
        "leapsecfile", par.leapsecfile, parametervalues::leapSecondQuery);
    logInfo(3) << "Using leapsecond file: " << leapSecondFile << std::endl;
    qortime::leapsec::load(leapSecondFile, run.leapSeconds);

    // The first rough time that isn't null serves as the start; without any there is no date to
    // look up the frequencies by.
    const std::optional<double> start = clockfiles::firstRoughTime(run.gps, par.gps.stimecol);
    if (!start) fail(par.gps.stimecol + " is null in all rows of " + par.infile);
    logInfo(2) << "S_TIME from first row of GPS HDU: " << Precise{*start} << std::endl;
    const std::string date = qortime::calcDateObs(
        *start, missiontimes::readUtcEpoch(run.gps, run.leapSeconds), run.leapSeconds);
    // The query names the clock's unit and the date, since each unit has its own frequencies.
    const std::string frequencyFile =
        parametervalues::resolveParameter("frqtemfile", par.frqtemfile,
                                          {.fileType = "Freq v Temp",
                                           .instrument = "GEN",
                                           .codeName = "TIME_FREQ",
                                           .date = date,
                                           .expression = "SMUUNIT.eq." + run.smuUnit});
    logInfo(2) << "Using freq vs temp file: " << frequencyFile << std::endl;
    freqtemp::load(frequencyFile, run.knowledge.frequencies);
}

// Fills in what an earlier run of tools knows of the clock. The table's rows and the four keywords
// are separate readings: the keywords give the first and last pair of time and counter.
void readAnchors(qorfits::FilePtr tim, qorfits::FilePtr gps, AnchorData& packets) {
    // Without this extension the packets stay empty, and the rows of the housekeeping itself have
    // to do.
    if (!qorfits::HDUExists(tim, "TIME_PACKETS")) return;
    qorfits::move(tim, "TIME_PACKETS");
    // Checked before any value is taken, since times counted from different epochs can't be
    // combined.
    keywordcheck::requireSameEpoch(tim, gps);
    // Assigns only the base part of the structure; the four fields of the derived one are set from
    // keywords below.
    static_cast<clockfiles::TimePackets&>(packets) = clockfiles::readTimePackets(tim);
    packets.tstart = qorfits::getKeyValDbl(tim, "TSTART");
    packets.ltistart = qorfits::getKeyValDbl(tim, "LTISTART");
    packets.tstop = qorfits::getKeyValDbl(tim, "TSTOP");
    packets.ltistop = qorfits::getKeyValDbl(tim, "LTISTOP");
}

// The table goes either into a new file or into a copy of the given one, so the input file itself
// isn't written to.
void createOutputs(const Par& par, Run& run) {
    createGTIFile(par.outgtifile, run.gti);
    qormission::keyword::copyAllKeywords(run.gps, run.gti, qormission::keyword::gti);
    if (par.timfile.empty() || text::isNone(par.timfile)) {
        qorfits::create(par.outtimfile, "", &run.tim);
        logInfo(2) << "No input TIM file; Creating new file: " << par.outtimfile << std::endl;
    } else {
        qorfits::clone(par.timfile, par.outtimfile, &run.tim, false);
        logInfo(2) << "Appending TIM lookup table to existing file: " << par.outtimfile
                   << std::endl;
        // Moves the file to another extension, so it must come before the new table is created, to
        // which the keywords below belong.
        readAnchors(run.tim, run.gps, run.knowledge.packets);
    }
    createTIMTable(run.tim, par.timext, run.smuUnit);
    qormission::keyword::copyAllKeywords(run.gps, run.tim, qormission::keyword::extension);
}

// The outputs are created last, so that an unusable input or calibration file is noticed before
// any of them exists.
void initialize(const Par& par, Run& run) {
    openInputs(par, run);
    loadCalibration(par, run);
    logInfo(2) << "All input files opened." << std::endl;
    createOutputs(par, run);
    qorapp::writeParametersToLog();
}

// Gives both outputs the same epoch, time range and dates. The GPS table must still be open, as
// the epoch is read from it.
void writeTimeKeywords(double start, double stop, Run& run) {
    qortime::QorDateTime epoch = missiontimes::readUtcEpoch(run.gps, run.leapSeconds);
    const std::string startDate = qortime::calcDateObs(start, epoch, run.leapSeconds),
                      stopDate = qortime::calcDateObs(stop, epoch, run.leapSeconds);
    for (qorfits::FilePtr output : {run.tim, run.gti}) {
        qorfits::writeKeyValLLong(output, "MJDREFI", qorfits::getKeyValLLong(run.gps, "MJDREFI"),
                                  "");
        qorfits::writeKeyValDbl(output, "MJDREFF", qorfits::getKeyValDbl(run.gps, "MJDREFF"), "");
        qorfits::writeKeyValDbl(output, "TSTART", start, "");
        qorfits::writeKeyValDbl(output, "TSTOP", stop, "");
        qorfits::writeKeyValStr(output, "DATE-OBS", startDate, "");
        qorfits::writeKeyValStr(output, "DATE-END", stopDate, "");
    }
    logInfo(3) << "Output TIM keywords:" << std::endl;
    logInfo(3) << "  TSTART/TSTOP     : " << Precise{start} << " / " << Precise{stop} << std::endl;
    logInfo(3) << "  DATE-OBS/DATE-END: " << startDate << " / " << stopDate << std::endl;
}

// Streams the GPS rows through the builder into the two tables. The time keywords can only follow
// afterwards, because the range is known once the rows are written.
void doWork(const Par& par, Run& run) {
    // The keyword is read as a floating-point number and cut towards zero: 0.9 gives 0.
    const auto gpsOffset = static_cast<long long>(qorfits::getKeyValDbl(run.gps, "GPSOFFET"));
    logInfo(3) << "GPSOFFET: " << gpsOffset << std::endl;
    GpsRows input(run.gps, par.gps);
    TimRows table(run.tim);
    GtiRows intervals(run.gti);
    TimBuilder builder({par.gaptime, par.prudrifttime, gpsOffset}, run.knowledge, input, table,
                       intervals);
    builder.run();
    // GpsRows drops rows only for a null, so no output row means that each input row had one.
    // Without a row there is no first or last time to write.
    if (table.empty()) fail("all rows of " + par.infile + " have a null");
    writeTimeKeywords(table.firstTime(), table.lastTime(), run);
    builder.logStatistics();
}

void finalize(Run& run) {
    qorfits::close(run.gps);
    qorfits::close(run.tim);
    qorfits::close(run.gti);
    hce::closeHCE(run.knowledge.temperatures);
}

}  // namespace

// The steps share par and run by reference: the first lambda fills par, which the later ones then
// read.
int main(int argc, char** argv) {
    Par par;
    Run run;
    return toolrun::runTool(
        argc, argv, [&] { par = getPar(); }, [&] { initialize(par, run); },
        [&] { doWork(par, run); }, [&] { finalize(run); });
}
