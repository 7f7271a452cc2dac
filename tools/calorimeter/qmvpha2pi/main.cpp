/// Gives the calorimeter's events their energies and channels, with a gain that follows each
/// pixel's temperature.

#include <array>

#include "energy.h"
#include "keywordcheck/keywordcheck.h"
#include "libqorfits_1.0/openfile.h"
#include "libqorfits_1.0/readtable.h"
#include "libqorfits_1.0/selecttable.h"
#include "libqorgen_1.0/qorrandom.h"
#include "libvuq_2.9/parameters.h"
#include "outputcolumns/outputcolumns.h"
#include "parametervalues/calibrationparameter.h"
#include "pulsecalibrator.h"
#include "qorapp.h"
#include "qorgen.h"
#include "qormission.h"
#include "text/text.h"
#include "toolrun/toolrun.h"

using outputcolumns::addColumn;
using qorlog::fail;
using qorlog::logDebug;
using qorlog::logInfo;
using qorlog::logWarning;
using namespace qorqmv;

namespace {

/// What the calibration database is asked with.
struct Observation {
    std::string instrument, date;
};

// Clones the input and leaves the handle in events, which main owns and closes. The checks run on
// the clone, so a wrong instrument or detector is noticed when the output has already been opened.
// The instrument and date returned here later select the calibration files.
Observation openOutput(const Par& par, qorfits::FilePtr& events) {
    qorfits::clone(par.infile, par.outfile, &events, true);
    qorfits::selectTable(events, "EVENTS");
    qormission::checkEmptyTable(events, par.infile);
    keywordcheck::requireTimes(events, par.infile);
    const Observation observation{qorfits::getKeyValStr(events, "INSTRUME"),
                                  qorfits::getKeyValStr(events, "DATE-OBS")};
    if (!text::isEqualNoCase(observation.instrument, "QMV"))
        fail("input file is not QMV event or HK file");
    if (!text::isEqualNoCase(qorfits::getKeyValStr(events, "DETNAM"), "PIXEL"))
        fail("input file is not QMV PIXEL file");
    return observation;
}

/// Returns the null value of the channels.
long long findChannelLimits(const Par& par, qorfits::FilePtr events, Calibration& calibration) {
    // The null value has to lie outside the channel range, or a real channel would read as null.
    // In extended mode a tlmax of 1000 gives channels -1000 to 1000 and the null value -1001.
    // Otherwise the limits and the null value come from the PI column that the events already
    // have.
    long long null = 0;
    if (par.extended) {
        logInfo(2) << "Using extended energy range" << std::endl;
        if (par.tlmax <= 0) fail("tlmax parameter must be positive");
        // Written as a negation so that NaN is refused too.
        if (!(par.binwidth > 0)) fail("binwidth parameter must be positive");
        calibration.highestChannel = par.tlmax;
        calibration.lowestChannel = -calibration.highestChannel;
        null = calibration.lowestChannel - 1;
    } else {
        // FITS puts the column's number at the end of these keywords, so the name has to be formed
        // from the position of PI before the value can be read.
        const auto valueOf = [&](const char* attribute) {
            std::string key;
            qorfits::formColumnAttribute(events, attribute, "PI", key);
            return qorfits::getKeyValLLong(events, key);
        };
        calibration.lowestChannel = valueOf("TLMIN");
        calibration.highestChannel = valueOf("TLMAX");
        null = valueOf("TNULL");
    }
    logInfo(2) << "Output channel limits (" << (par.extended ? "PIE" : "PI") << "): " << std::endl;
    logInfo(2) << "  TLMIN: " << calibration.lowestChannel << std::endl;
    logInfo(2) << "  TLMAX: " << calibration.highestChannel << std::endl;
    logInfo(2) << "  TNULL: " << null << std::endl;
    return null;
}

// The limits repeat those that findChannelLimits sets from tlmax, and nullChannel is its result.
// They must agree, since the channels are calculated with the one set and described in the output
// by the other.
void addExtendedColumns(const Par& par, long long nullChannel, qorfits::FilePtr events) {
    if (par.calcupi && addColumn(events, {"UPIE", "D", "UPI in extended energy range"}))
        logInfo(2) << "Inserting UPIE column" << std::endl;
    if (par.calcpi && addColumn(events, {"EPIE", "D", "EPI in extended energy range"}))
        logInfo(2) << "Inserting EPIE column" << std::endl;
    if (par.calcpi && addColumn(events, {.name = "PIE",
                                         .format = "J",
                                         .description = "PI in extended energy range",
                                         .null = nullChannel,
                                         .lowest = -par.tlmax,
                                         .highest = par.tlmax}))
        logInfo(2) << "Inserting PIE column" << std::endl;
    qorfits::writeKeyValDbl(events, "PIEOFFST", par.offset,
                            "Energy offset of extended energy mode");
    qorfits::writeKeyValDbl(events, "PIEWIDTH", par.binwidth,
                            "Channel width of extended energy mode");
}

// Has to run before EventRow::connect, which binds the columns added here by name. It also fills
// the channel limits in calibration. Without calcpi those stay untouched and the 0 for the null
// value goes unused, because PIE isn't added then.
void prepareColumns(const Par& par, qorfits::FilePtr events, Calibration& calibration) {
    const long long nullChannel = par.calcpi ? findChannelLimits(par, events, calibration) : 0;
    if (par.calcpi && !qorfits::haveColumn(events, par.secphacol))
        fail("input file missing column given by secphacol parameter: " + par.secphacol);
    if (par.extended) addExtendedColumns(par, nullChannel, events);
    if (!par.calcpi) return;
    outputcolumns::addChosenColumn(
        events, {par.addepicol, "D", "As EPI but Ms/Ls with secondary correction"}, "EPI2");
    if (par.writetemp && addColumn(events, {"TEMP", "D", "gain temperature (K)", "K"}))
        logInfo(2) << "Inserting TEMP column" << std::endl;
}

// Hands a file parameter to the calibration lookup together with the instrument and date of the
// events. The callers use the returned name, not the parameter's own value, to open the file.
std::string resolve(const char* parameter, const std::string& value, const char* fileType,
                    const char* codeName, const Observation& observation) {
    return parametervalues::resolveParameter(parameter, value,
                                             {.fileType = fileType,
                                              .instrument = observation.instrument,
                                              .codeName = codeName,
                                              .date = observation.date});
}

// Expects the gain to be loaded, since its count bounds ntemp. It leaves the drift table in
// calibration, where chooseUpiTemperature and loadScales look for its temperature index and
// calibration type.
void loadDrift(Par& par, Calibration& calibration) {
    const int count = calibration.gain.count;
    // computeEPI reads the first ntemp gain entries without checking how many exist. With 4 tables
    // and an ntemp of 6, the 6 has to come down to 4 here.
    if (count < par.ntemp) {
        logInfo(2) << "Fewer temperatures in gain file (" << count << ") than requested ("
                   << par.ntemp << "); only using temperatures found" << std::endl;
        par.ntemp = count;
    }
    // computeEPI goes through at least three entries even for a smaller ntemp, so a gain file with
    // two tables would be read past its end.
    if (par.ntemp < usedTemperatures)
        fail("EPI needs at least three gain temperatures, not " + std::to_string(par.ntemp) +
             "; see the ntemp parameter and the gain file");
    calibration.drift = loadTempData(par.driftfile, par.method);
    logInfo(2) << "Loaded driftfile from qmvgain" << std::endl;
    logInfo(2) << "  Calibration type (CALTYPE):  " << calibration.drift.calibrationType
               << std::endl;
}

/// Warns when the drift table is of another observation.
void compareTimes(const Par& par, qorfits::FilePtr events) {
    const qorfits::OpenFile drift(par.driftfile, "Drift_energy");
    // Times that count from different epochs can't be compared, so this comes before the test for
    // a common time.
    keywordcheck::requireSameEpoch(events, drift);
    if (!keywordcheck::haveCommonTime(events, drift))
        logWarning(1) << par.driftfile
                      << " is of another time than the events: their energies may be wrong"
                      << std::endl;
}

// The user's tempidx counts when UPI is wanted and it isn't negative. A negative one leaves the
// choice to the drift table, so that UPI uses the temperature the table was made with. Without
// calcpi no drift table is loaded, so a negative tempidx is taken as it is and fails below.
void chooseUpiTemperature(const Par& par, Calibration& calibration) {
    const bool isAskedFor = par.calcupi && (par.tempidx >= 0 || !par.calcpi);
    const long long index = isAskedFor ? par.tempidx : calibration.drift.temperatureIndex;
    if (par.calcupi) logInfo(2) << "  UPI Temperature index (TEMPIDX): " << index << std::endl;
    const std::string problem = "invalid gain temperature index (" + std::to_string(index) + "); ";
    // The index counts from 1 and may equal the number of tables: with 3 tables, 1 to 3 pass. It
    // is stored unchanged, still counted from 1.
    if (index <= 0) fail(problem + "must be greater than zero");
    if (index > calibration.gain.count)
        fail(problem + "must be smaller than the number of gain temperatures (" +
             std::to_string(calibration.gain.count) + ")");
    calibration.upiTemperature = static_cast<int>(index);
}

// The factors apply to drift measured with the calibration pixel. For other drift the scaling is
// switched off instead of failing, so a run with the default settings can go on. loadTempData has
// already put the type in upper case, hence the plain comparison.
void loadScales(Par& par, const Observation& observation, Calibration& calibration) {
    if (calibration.drift.calibrationType != "CAL-PIX") {
        logInfo(2) << "Resetting scaleepi=no since input driftfile not from calibration pixel "
                      "(CAL-PIX)"
                   << std::endl;
        // par is a copy that getPar took, so the tool's parameter and the copy are changed
        // together. computeEPI looks at the copy and then returns the energy unscaled.
        vuq::set("scaleepi", "no");
        par.scaleepi = false;
        return;
    }
    calibration.scales = loadEPIScaleFactors(resolve(
        "scalefile", par.scalefile, "Cal-pix EPI scale factors", "PIX12GAINCOR", observation));
    logInfo(2) << "Loaded scalefile: " << par.scalefile << std::endl;
}

// The order matters. The observation is needed to resolve the calibration files, the gain count to
// limit ntemp and the UPI index, and the drift table to choose the UPI temperature and to decide
// on scaling. The parameters are logged last, after loadScales may have changed one.
void initialize(Par& par, qorfits::FilePtr& events, Calibration& calibration) {
    const Observation observation = openOutput(par, events);
    prepareColumns(par, events, calibration);
    // The resolved name replaces the parameter, so the messages of computeEPI name the file really
    // used.
    par.gainfile = resolve("gainfile", par.gainfile, "gain_coefficients", "GAINPIX", observation);
    engain::loadEnergyGainData(par.gainfile, calibration.gain);
    logInfo(2) << "Number of temperatures loaded from gain file: " << calibration.gain.count
               << std::endl;
    if (par.calcpi) {
        loadDrift(par, calibration);
        compareTimes(par, events);
    }
    chooseUpiTemperature(par, calibration);
    if (par.scaleepi) loadScales(par, observation, calibration);
    if (par.randomize) qorgen::seedRandom(par.seed);
    qorapp::writeParametersToLog();
}

/// A row of the event table.
struct EventRow {
    // One instance serves all rows: the router fills pulse and procStatus from the current row and
    // writes energies back to it.
    Pulse pulse;
    Energies energies;
    qormission::ProcStatus procStatus;

    // Binds the members by address, so the object must stay in place and outlive the router. The
    // conditions have to match those in prepareColumns, since a column that wasn't added can't be
    // bound.
    void connect(const Par& par, qorfits::Router& row) {
        const auto connect = [&](int mode, const std::string& column, auto& cell) {
            row.connectScalar(mode, column, cell.value, &cell.null);
        };
        // The extended columns have the same names with an E at the end, so UPI becomes UPIE and
        // PI becomes PIE.
        const std::string extended = par.extended ? "E" : "";
        connect(qorfits::readOnly, "TIME", pulse.time);
        // Nulls in PIXEL and the grade column turn into values that mark the event, -1 and
        // rejected, so Pulse needs no null flags for them.
        row.connectScalar(qorfits::readOnly, "PIXEL", pulse.pixel, qorfits::ifNull(-1));
        row.connectScalar(qorfits::readOnly, par.itypecol, pulse.grade, qorfits::ifNull(rejected));
        connect(qorfits::readOnly, "PHA", pulse.pha);
        procStatus.connect(row, qorfits::readOnly);
        if (par.calcupi) connect(qorfits::writeOnly, "UPI" + extended, energies.upi);
        if (!par.calcpi) return;
        if (par.hasSecondary()) connect(qorfits::readOnly, par.secphacol, pulse.secondaryPha);
        connect(qorfits::writeOnly, "EPI" + extended, energies.epi);
        connect(qorfits::writeOnly, "PI" + extended, energies.channel);
        connect(qorfits::writeOnly, par.addepicol, energies.secondary);
        if (par.writetemp) connect(qorfits::writeOnly, "TEMP", energies.temperature);
    }
};

// The pixel is the one that driftPixel returns for the event, not necessarily the event's own.
// Outcomes without a message, such as complete and nullSecondary, log nothing.
void logSkipped(Outcome outcome, long long row, int pixel) {
    const auto message = [&]() -> std::string {
        switch (outcome) {
            case Outcome::badStatus:
                return ": bad PROC_STATUS; set output to NULL";
            case Outcome::noDrift:
                return ": no data for pixel " + std::to_string(pixel) +
                       " in input drift file; setting output to NULL";
            case Outcome::nullTime:
                return ": TIME is NULL; cannot retrieve temperature, so setting output to NULL";
            case Outcome::nullPha:
                return ": PHA is NULL; setting output to NULL";
            case Outcome::driftGap:
                return ": no gain entry before event within gapdt; skipping";
            default:
                return "";
        }
    }();
    if (!message.empty())
        logDebug() << (outcome == Outcome::badStatus ? "Row: " : "Row ") << row << message
                   << std::endl;
}

using Counts = std::array<long long, outcomes>;

// counts is indexed by the value of Outcome. An event adds to exactly one of its elements, so they
// sum to read. The channel counts come from the calibrator and overlap with the outcomes.
void logCounts(const Par& par, long long read, const Counts& counts,
               const PulseCalibrator::ChannelCounts& channels) {
    const auto line = [](const char* label, long long count) {
        logInfo(2) << label << count << std::endl;
    };
    const auto countOf = [&](Outcome outcome) { return counts[static_cast<int>(outcome)]; };
    logInfo(2) << std::endl;
    logInfo(2) << "Counters: " << std::endl;
    line("  Number of events read:                         ", read);
    line("  Number skipped b/c bad PROC_STATUS:            ", countOf(Outcome::badStatus));
    line("  Number skipped b/c PIXEL not in drift file:    ", countOf(Outcome::noDrift));
    line("  Number skipped b/c TIME=NULL:                  ", countOf(Outcome::nullTime));
    line("  Number skipped b/c PHA=NULL:                   ", countOf(Outcome::nullPha));
    line("  Number skipped b/c TIME gap of drift file:     ", countOf(Outcome::driftGap));
    line("  Number skipped b/c secphacol=NULL:             ", countOf(Outcome::nullSecondary));
    logInfo(2) << std::endl;
    if (!par.calcpi) return;
    line("  Number with PI computed:                       ", countOf(Outcome::complete));
    line("  Number of baseline with PI out-of-range*:      ", channels.baselineOutside);
    line("  Number of pixel events with PI < TLMIN*:       ", channels.belowRange);
    line("  Number of pixel events with PI > TLMAX**:      ", channels.aboveRange);
    logInfo(2) << " *PI set to NULL" << std::endl;
    logInfo(2) << "**PI set to TLMAX" << std::endl;
    logInfo(2) << std::endl;
}

// For each row the router supplies the pulse, the calibrator fills the energies and writeRow
// stores them. par and calibration are constant here, so initialize must have finished adapting
// them.
void doWork(const Par& par, qorfits::FilePtr events, const Calibration& calibration) {
    PulseCalibrator calibrator(par, calibration);
    EventRow event;
    qorfits::Router row(events);
    event.connect(par, row);
    long long read = 0;
    Counts counts{};
    // Collects the pixels during the loop so that each is warned about once at the end, not for
    // each of its events.
    std::array<bool, pixelCount> lacksDrift{};
    qorfits::forEachRow(events, [&] {
        ++read;
        // The calibrator sees just the pulse, so the status has to be copied into it anew for each
        // row.
        event.pulse.isGood = event.procStatus.isGood();
        const Outcome outcome = calibrator.calibrate(event.pulse, event.energies);
        ++counts[static_cast<int>(outcome)];
        // A null PIXEL arrives as -1 and would index outside the array.
        if (const int pixel = event.pulse.pixel;
            outcome == Outcome::noDrift && pixel >= 0 && pixel < pixelCount)
            lacksDrift[pixel] = true;
        if (qorlog::get_debug())
            logSkipped(outcome, qorfits::currentRow(events),
                       calibrator.driftPixel(event.pulse.pixel));
        // Skipped events are written as well, so that their output columns get the null values
        // that the log announces.
        qorfits::writeRow(events);
    });
    if (par.calcpi)
        qorfits::writeKeyValLLong(events, "QMVPISEC", par.hasSecondary(),
                                  "Secondary (added by software )");
    logCounts(par, read, counts, calibrator.channelCounts());
    for (int pixel = 0; pixel < pixelCount; ++pixel)
        if (lacksDrift[pixel])
            logWarning(1) << par.driftfile << " has nothing for pixel " << pixel
                          << ", whose events have no energy" << std::endl;
}

}  // namespace

// The variables live here because the steps share them by reference: the parameters are read, then
// the output is opened and the calibration loaded, then the events are processed, then the file is
// closed. events stays null until openOutput sets it.
int main(int argc, char** argv) {
    Par par;
    Calibration calibration;
    qorfits::FilePtr events = nullptr;
    return toolrun::runTool(
        argc, argv, [&] { par = getPar(); }, [&] { initialize(par, events, calibration); },
        [&] { doWork(par, events, calibration); }, [&] { qorfits::close(events); },
        {.tag = zwutils::laterReleaseTag});
}
