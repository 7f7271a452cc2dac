/// Measures how the frequency of the on-board quartz clock depends on its temperature: averages the
/// readings of many housekeeping files in bins of temperature, and adds the table to a copy of the
/// one in use.

#include <algorithm>
#include <limits>

#include "libqorfits_1.0/openfile.h"
#include "libzwutils_2.7/outputs.h"
#include "missiontimes/utcepoch.h"
#include "outputcolumns/outputcolumns.h"
#include "parametervalues/calibrationparameter.h"
#include "qorapp.h"
#include "qormission.h"
#include "quartzfile.h"
#include "text/text.h"
#include "toolrun/toolrun.h"
#include "trendoutputs.h"

using outputcolumns::addColumn;
using qorlog::fail;
using qorlog::logInfo;
using qorlog::logWarning;
using namespace qortrendtemp;
using qortime::QorDateTime;

namespace {

// getPar fills this by position, so the order of the fields must match the order of its calls. Two
// strings swapped in only one of the places would still compile.
struct Par {
    std::string infile, frqtemfile, outtemp, outfile, starttime, stoptime;
    std::string quartzext, tempext, quartzcol, l32ticol, u32ticol, tempcol, stimecol;
    std::string leapsecfile;
    double tempresol = 0, stimemax = 0;
    int averagemode = 0;
};

// The state that the steps hand on to each other. The output stays open from createOutput until
// the last step closes it. The measurement grows over all files, while epoch and range are
// replaced for each file that is used.
struct Run {
    qorfits::ListStringType files;
    qorfits::FilePtr output = nullptr;
    qortime::leapsec::LeapSecTable leapSeconds;
    std::string smuUnit;  ///< of the first file used
    bool fileUsed = false;
    QorDateTime epoch;          ///< of the last file used
    intervals::Interval range;  ///< likewise
    Measurement measurement;
};

Par getPar() {
    using qorapp::getParString, qorapp::getParDouble;
    // The braces make the parameters be asked for in this order.
    return Par{
        getParString("infile"),    getParString("frqtemfile"),      getParString("outtemp"),
        getParString("outfile"),   getParString("starttime"),       getParString("stoptime"),
        getParString("quartzext"), getParString("tempext"),         getParString("quartzcol"),
        getParString("l32ticol"),  getParString("u32ticol"),        getParString("tempcol"),
        getParString("stimecol"),  getParString("leapsecfile"),     getParDouble("tempresol"),
        getParDouble("stimemax"),  qorapp::getParInt("averagemode")};
}

/// The frequency table in use for the clock of the first file.
std::string resolveTemplate(const Par& par, const std::string& firstFile) {
    // Only the first file decides which table is looked up. checkClock later makes sure that the
    // files used are all of one clock.
    const qorfits::OpenFile input(firstFile, par.quartzext);
    if (!qorfits::readOK(input))
        fail("failed to open input file: " + firstFile + "at HDU: " + par.quartzext);
    const std::string unit = qorfits::getKeyValStr(input, "SMUUNIT"),
                      date = qorfits::getKeyValStr(input, "DATE-OBS");
    logInfo(2) << "Input file is for SMU = " << unit << std::endl;
    logInfo(2) << "Input file has DATE-OBS = " << date << std::endl;
    // The unit and the date of observation select the table that was valid for this clock at that
    // time.
    return parametervalues::resolveParameter("frqtemfile", par.frqtemfile,
                                             {.fileType = "freq vs temp",
                                              .instrument = "GEN",
                                              .codeName = "TIME_FREQ",
                                              .date = date,
                                              .expression = "SMUUNIT.eq." + unit});
}

/// A copy of the template with an empty table behind the others, which is the current one then.
void createOutput(const std::string& templateFile, const Par& par, qorfits::FilePtr& output) {
    qorfits::clone(templateFile, par.outfile, &output, false);
    // The new table takes its columns from the FVT table in the copy. It keeps the name TEMPORARY
    // until writeKeywords sets EXTNAME to FVT.
    qorfits::addHDU(output, "FVT", output, "TEMPORARY");
    if (addColumn(output, {"NPTTEMP", "I", "qortrendtemp"}, "TEMP"))
        logInfo(2) << "Adding column: NPTTEMP" << std::endl;
}

// Parameters and the file list are checked before the output is created, so a wrong value stops
// the run without leaving a half-made file. The leap seconds are loaded here because each later
// conversion between dates and mission times needs them.
void initialize(const Par& par, Run& run) {
    const std::string leapSecondFile = parametervalues::resolveParameter(
        "leapsecfile", par.leapsecfile, parametervalues::leapSecondQuery);
    logInfo(3) << "Using leapsecond file: " << leapSecondFile << std::endl;
    qortime::leapsec::load(leapSecondFile, run.leapSeconds);
    if (par.averagemode != 1) fail("only averagemode=1 currently supported");
    // Written as a negation so that NaN is refused too.
    if (!(par.tempresol > 0)) fail("tempresol must be positive");
    qorfits::expandFileList(par.infile, run.files);
    // resolveTemplate takes the first file, so the list must not be empty from here on.
    if (run.files.empty()) fail("no file list found in infile: " + par.infile);
    logInfo(2) << "Processing " << run.files.size() << " input files" << std::endl;

    const std::string templateFile = resolveTemplate(par, run.files.front());
    logInfo(3) << "Using frequency v. temperature file: " << templateFile << std::endl;
    zwutils::checkOutput(par.outtemp);
    createOutput(templateFile, par, run.output);
    qorapp::writeParametersToLog();
}

/// Moves to the extension. Without readings there the file can't be used, and the log says so.
bool hasRows(qorfits::FilePtr file, const std::string& extension, const std::string& what,
             const std::string& name) {
    // Asking first makes a missing extension a reason to skip the file rather than an error that
    // ends the run.
    if (!qorfits::HDUExists(file, extension)) {
        logInfo(2) << "  Skipping file because " << what << " extension is missing: " << name
                   << std::endl;
        return false;
    }
    // The row count is that of the current table, so the move comes first. It also leaves the file
    // at the extension from which the caller goes on to read.
    qorfits::move(file, extension);
    if (qorfits::numRows(file) > 0) return true;
    logInfo(2) << "  Skipping file because there are no rows in the " << what
               << " extension: " << name << std::endl;
    return false;
}

// Takes the clock's identity from the first file used and holds later files to it. measure calls
// it only after the file has passed its checks for rows and temperatures, so a skipped file
// neither sets the unit nor can fail the comparison.
void checkClock(qorfits::FilePtr quartz, Run& run) {
    // The keywords are copied before SMUUNIT is written, so the explicit value is the one that
    // stays.
    if (!run.fileUsed)
        qormission::keyword::copyAllKeywords(quartz, run.output, qormission::keyword::extension);
    const std::string unit = qorfits::getKeyValStr(quartz, "SMUUNIT");
    if (!run.fileUsed) {
        run.smuUnit = unit;
        qorfits::writeKeyValStr(run.output, "SMUUNIT", unit, "");
    }
    // For the first file the unit was stored just above, so the comparison that follows can only
    // fail from the second one on.
    run.fileUsed = true;
    if (unit != run.smuUnit) fail("  inconsistent SMUUNIT keyword in input file list");
}

/// A limit of the selection as mission time.
double missionTime(const std::string& parameter, const std::string& value, const std::string& file,
                   Run& run) {
    QorDateTime time;
    try {
        time.set(value);
    } catch (const std::runtime_error& error) {
        // The message of the parser doesn't say which parameter was wrong, so name and value are
        // put in front.
        fail(parameter + "=" + value + ": " + error.what());
    }
    // Mission time counts from the epoch of the file, and an earlier limit would be negative.
    if (time.compare(run.epoch) < 0)
        fail("  " + parameter + " parameter cannot be earlier than epoch; file:" + file);
    double fraction = 0;
    // The interval is taken in UTC with the leap second table, so leap seconds between epoch and
    // limit are counted. The whole seconds come back as the result and the rest through the
    // pointer.
    const long seconds = qortime::numSecInUTCInterval(run.epoch, time, run.leapSeconds, &fraction);
    return static_cast<double>(seconds) + fraction;
}

/// From starttime to stoptime, in mission times, s.
intervals::Interval selectedRange(const Par& par, const std::string& file, Run& run) {
    const auto isLimited = [](const std::string& value) {
        return !text::isEqualNoCase(value, "ALL");
    };
    // A limit given as ALL, in either case, keeps its default here: 0 at the start and the largest
    // double at the end.
    intervals::Interval range{0, std::numeric_limits<double>::max()};
    if (isLimited(par.starttime)) range.start = missionTime("starttime", par.starttime, file, run);
    if (isLimited(par.stoptime)) range.stop = missionTime("stoptime", par.stoptime, file, run);
    // Equal limits are refused as well, so the range has a length above 0.
    if (range.start >= range.stop) fail("  starttime/stoptime parameters define invalid range");
    return range;
}

// Gathers the points of one file. A file without usable rows or temperatures is left with a log
// entry, and the run goes on with the next one.
void measure(const Par& par, const std::string& name, Run& run) {
    logInfo(2) << "Processing file: " << name << std::endl;
    const qorfits::OpenFile quartz(name);
    if (!hasRows(quartz, par.quartzext, "quartz clock", name)) return;
    // The same file is opened a second time because clock and temperature rows are read side by
    // side, and each handle keeps its own current extension and row.
    const qorfits::OpenFile housekeeping(name);
    if (!hasRows(housekeeping, par.tempext, "temperature", name)) return;
    clockfiles::ClockTemperature temperature(housekeeping, par.stimecol, par.tempcol);
    // A reading's temperature is interpolated between two samples, so one sample is not enough.
    if (temperature.sampleCount() < 2) {
        logInfo(2) << "  Skipping file because there are fewer than two temperatures in it: "
                   << name << std::endl;
        return;
    }
    checkClock(quartz, run);
    // The epoch must be set before selectedRange, which converts the limits to mission times
    // relative to it.
    run.epoch = missiontimes::readUtcEpoch(quartz, run.leapSeconds);
    run.range = selectedRange(par, name, run);
    QuartzFile(name, quartz, par.quartzcol, par.l32ticol, par.u32ticol)
        .measure(temperature, run.range, par.stimemax, run.measurement);
}

void writeDate(const char* key, const char* timeKey, double time, Run& run) {
    // firstTime is -1 until a reading is seen, and neither that nor 0 gives a date.
    if (time > 0)
        qorfits::writeKeyValStr(run.output, key,
                                qortime::calcDateObs(time, run.epoch, run.leapSeconds), "");
    else
        logInfo(2) << "Cannot calculate " << key << " since " << timeKey << " < 0" << std::endl;
}

// Runs after the strays are gone, so NUMCLQRZ counts the points that went into the averages.
// TSTART and TSTOP come from the readings themselves and may reach beyond those points.
void writeKeywords(const Par& par, Run& run) {
    const Measurement& measurement = run.measurement;
    qorfits::writeKeyValDbl(run.output, "TSTART", measurement.firstTime, "");
    qorfits::writeKeyValDbl(run.output, "TSTOP", measurement.lastTime, "");
    writeDate("DATE-OBS", "TSTART", measurement.firstTime, run);
    writeDate("DATE-END", "TSTOP", measurement.lastTime, run);
    qorfits::writeKeyValLLong(run.output, "NUMCLQRZ",
                              static_cast<long long>(measurement.points.size()), "");
    qorfits::writeKeyValDbl(run.output, "TEMPBIN", par.tempresol, "");
    qorfits::writeKeyValDbl(run.output, "STIMEMAX", par.stimemax, "");
    qorfits::writeKeyValLLong(run.output, "AVGMODE", par.averagemode, "");
    qorfits::writeKeyValStr(run.output, "EXTNAME", "FVT", "");
}

void doWork(const Par& par, Run& run) {
    for (const std::string& name : run.files) measure(par, name, run);
    Measurement& measurement = run.measurement;
    // The steps below need at least one point: leaveOutStrays takes a median, which an empty list
    // doesn't have. On this path no points, bins or keywords are written.
    if (measurement.points.empty()) {
        // latestReading is set before the range is tested, so it tells whether the selection
        // begins after the last reading looked at.
        if (run.range.start > measurement.latestReading)
            logInfo(2) << "*** input time range does not overlap with starttime "
                          "and stoptime parameters (starttime > last input time)"
                       << std::endl;
        logInfo(2) << "*** No valid points read; nothing to be done" << std::endl;
        return;
    }
    // At most a quarter of the points is taken out, so the list can't become empty here.
    if (const size_t strays = leaveOutStrays(measurement.points); strays > 0)
        logWarning(1) << "Readings of the quartz that are left out, as their frequency is more "
                      << "than 0.1 % off the median: " << strays << std::endl;
    // averageInBins walks through neighbouring points and closes a bin at the first one that is
    // too warm, so the points must ascend in temperature.
    std::sort(measurement.points.begin(), measurement.points.end());
    writePoints(par.outtemp, measurement.points);
    writeBins(measurement.points, par.tempresol, run.output);
    logInfo(2) << "Total number of averaged quantities: " << measurement.points.size() << std::endl;
    // This counts the files in the list, including those that were skipped.
    logInfo(2) << "Total number of input files:         " << run.files.size() << std::endl;
    logInfo(2) << "Total number of rows read:           " << measurement.rowsRead << std::endl;
    logInfo(2) << "Total number of rows skipped:        " << measurement.rowsSkipped << std::endl;
    writeKeywords(par, run);
}

}  // namespace

int main(int argc, char** argv) {
    // The steps below capture both by reference and pass their results on through them, so they
    // must outlive the call of runTool.
    Par par;
    Run run;
    return toolrun::runTool(
        argc, argv, [&] { par = getPar(); }, [&] { initialize(par, run); },
        [&] { doWork(par, run); }, [&] { qorfits::close(run.output); },
        {.parameterList = toolrun::RunDifferences::ParameterList::never});
}
