/// Corrects the energies of calorimeter events for the drift of the gain, as the calibration pixel
/// shows it.

#include <cmath>
#include <stdexcept>

#include "channel.h"
#include "drift.h"
#include "fitscalls/fitscalls.h"
#include "keywordcheck/keywordcheck.h"
#include "libqorfits_1.0/openfile.h"
#include "libqorfits_1.0/readtable.h"
#include "libqorlog_1.0/report.h"
#include "libvuq_2.9/parameterqueries.h"
#include "parametervalues/choice.h"
#include "parametervalues/referencefile.h"
#include "text/text.h"
#include "zwapprun/recordrun.h"
#include "zwapprun/zwapprun.h"

using qorlog::fail;
using qorlog::logInfo;
using namespace trovelin;

namespace {

constexpr int eventsHdu = 2, tableHdu = 2;

// binwidth, offset and tlmax are asked for only when extended is set; otherwise they keep these
// defaults and nothing uses them.
struct TrovelinParams {
    std::string infile, outfile, driftfile, dgfile, offsetfile, outrange, method;
    bool extended = false;
    double binwidth = 0.5, offset = 0.5;
    long tlmax = 0;
};

// Shared by the steps that main passes on: initialize opens output, doWork changes it and the last
// step closes it.
struct Run {
    TrovelinParams par;
    qorfits::FilePtr output = nullptr;
    int status = 0;  ///< to exit with, for a failure that has its own
};

template <typename Value>
Value ask(Value (vuq::ParameterQueries::*query)(const std::string&), const char* name,
          const char* message) {
    // Each call has its own queries object, so a failed name can only be the one just asked for,
    // and the message fits it.
    vuq::ParameterQueries queries;
    const Value value = (queries.*query)(name);
    if (!queries.failedNames().empty()) fail(message);
    return value;
}

TrovelinParams getPar() {
    using Q = vuq::ParameterQueries;
    TrovelinParams par;
    par.infile = ask(&Q::text, "infile", "Failed to get infile");
    par.outfile = ask(&Q::text, "outfile", "Failed to get outfile");
    par.driftfile = ask(&Q::text, "driftfile", "Failed to get driftfile");
    par.dgfile = parametervalues::findReferenceFile(
        ask(&Q::text, "dgfile", "Failed to get gaincoeffsfile"), "qorqmv_dggain.fits");
    par.offsetfile = parametervalues::findReferenceFile(
        ask(&Q::text, "offsetfile", "Failed to get caloffsetfile"), "qorqmv_offsets.fits");
    par.outrange = ask(&Q::text, "outrange", "Failed to get outrange parameter");
    par.method = ask(&Q::text, "method", "Failed to get method parameter");
    par.extended = ask(&Q::flag, "extended", "Failed to get extended parameter");
    // A run that isn't extended ends here and is never asked for the three parameters below.
    if (!par.extended) return par;
    par.binwidth = ask(&Q::number, "binwidth", "Failed to get binwidth parameter");
    par.offset = ask(&Q::number, "offset", "Failed to get offset parameter");
    par.tlmax = ask(&Q::large, "tlmax", "Failed to get tlmax parameter");
    if (par.tlmax < 1) fail("tlmax parameter must be positive");
    // Written as a negation so that NaN is refused, too; findChannel divides by this width.
    if (!(par.binwidth > 0)) fail("binwidth parameter must be positive");
    return par;
}

/// Looks at the copy, since standard input can't be read again.
void requireUnits(qorfits::FilePtr copy, const std::string& infile) try {
    fitsfile* const events = qorfits::cfitsioForKeywords(copy);
    // The gain history is brought to seconds as well, and Drift::at compares the two times
    // directly. correctEnergy likewise counts on eV.
    fitscalls::requireUnit(events, {"TIME"}, "s");
    fitscalls::requireUnit(events, {"EPI", "EPI2"}, "eV");
} catch (const std::runtime_error& error) {
    fail("Wrong unit in " + infile + ", copied to " + error.what());
}

// The output is left at the events' table, and doWork relies on that position. The checks come
// before anything in the table is changed.
void initialize(Run& run) {
    const TrovelinParams& par = run.par;
    qorfits::clone(par.infile, par.outfile, &run.output, true);
    qorfits::move(run.output, eventsHdu);
    requireUnits(run.output, par.infile);
    keywordcheck::requireTimes(run.output, par.infile);
    writeParametersToLog();
}

std::string correctionColumn(const std::string& method) {
    if (text::isEqualNoCase(method, "FIT")) return "COR_FIT";
    if (text::isEqualNoCase(method, "AVERAGE")) return "COR_AVE";
    // fail doesn't return, so there is no column name to give back after it.
    fail("The parameter method must be FIT or AVERAGE, not " + method);
}

// Builds the history for Drift, which needs at least one point and ascending times; both are
// ensured here.
std::vector<GainPoint> readGainPoints(const TrovelinParams& par, qorfits::FilePtr events) {
    if (text::isNone(par.driftfile)) fail("The gain history file can't be NONE");
    const qorfits::OpenFile file(par.driftfile);
    qorfits::move(file, tableHdu);
    if (!qorfits::keywordExists(file, "CALTYPE") ||
        !text::isEqualNoCase(qorfits::getKeyValStr(file, "CALTYPE"), "CAL-PIX"))
        fail(
            "CALTYPE keyword is not the correct value, expected CAL-PIX, make sure qmvgain was "
            "run: " +
            par.driftfile);
    // Times are compared as plain numbers later, so both files must count them from the same
    // epoch.
    keywordcheck::requireSameEpoch(events, file);
    qorfits::convertColumns(file, {"TIME"}, "s");
    constexpr double missing = -999;
    double time = 0, correction = 0;
    char timeIsNull = 0, correctionIsNull = 0;
    std::vector<GainPoint> points;
    qorfits::Router row(file);
    row.connectScalar(qorfits::readOnly, "TIME", time, &timeIsNull);
    row.connectScalar(qorfits::readOnly, correctionColumn(par.method), correction,
                      &correctionIsNull);
    qorfits::forEachRow(file, [&] {
        // Besides nulls and the -999 for missing values, a correction of 0 is left out, since its
        // reciprocal below would be infinite.
        if (timeIsNull || correctionIsNull || correction == missing || correction == 0) return;
        // Equal times pass here. They matter only if an event falls between two such points, and
        // then Drift throws EqualTimes.
        if (!points.empty() && time < points.back().time)
            fail("The corrections in " + par.driftfile + " aren't in the order of TIME");
        // The file holds factors that correct an energy; the gain is the reciprocal. A correction
        // of 0.9998 gives a gain of about 1.0002.
        points.push_back({time, 1 / correction});
    });
    logInfo(2) << "Number of CalPix Gain points = " << points.size() << std::endl;
    if (points.empty()) fail("There are no corrections in " + par.driftfile);
    return points;
}

/// A value for each pixel; 0 for a missing one.
std::vector<double> readPixelValues(const std::string& name, const char* column) {
    constexpr long long pixels = 50;
    const qorfits::OpenFile file(name);
    qorfits::move(file, tableHdu);
    if (qorfits::numRows(file) > pixels)
        fail(name + " has more than " + std::to_string(pixels) + " pixels");
    // A value's row is its pixel number, starting with 0. A shorter table is accepted, and
    // correctEvent then fails for an event in a pixel beyond its end.
    std::vector<double> values = qorfits::readColumn<double>(file, column);
    std::ranges::replace_if(values, [](double value) { return std::isnan(value); }, 0);
    return values;
}

struct Calibration {
    Drift drift;
    std::vector<double> gains, offsets;  ///< by pixel
};

Calibration readCalibration(const TrovelinParams& par, qorfits::FilePtr events) {
    const std::string_view choice =
        parametervalues::choiceOf("outrange", par.outrange, {"NULL", "CONST", "LINEAR"}, "LINEAR");
    const OutsideRange outside = choice == "NULL"    ? OutsideRange::null
                                 : choice == "CONST" ? OutsideRange::constant
                                                     : OutsideRange::extrapolated;
    // The members are made in this order, so a problem with the gain history is reported before
    // one with the pixel tables.
    return {Drift(readGainPoints(par, events), outside), readPixelValues(par.dgfile, "GAIN"),
            readPixelValues(par.offsetfile, "OFFSET")};
}

ChannelGrid readGrid(qorfits::FilePtr events) {
    // Channels are 0.5 eV wide, and channel 1 starts at 0.5 eV: 100 eV gives (100 - 0.5) / 0.5 + 1
    // = 200. The zeros are replaced by the column's own null value and limits, without which the
    // run can't go on.
    ChannelGrid grid{0.5, 0.5, 0, 0, 0};
    if (!qorfits::columnNull(events, "PI", grid.null))
        fail("Failed to read TNULL values for PI column");
    if (!qorfits::columnRange(events, "PI", grid.lowest, grid.highest))
        fail("Failed to read tlmin and tlmax values for PI column");
    return grid;
}

/// PIE, which an earlier run may have made, with its channels.
ChannelGrid prepareExtendedColumn(qorfits::FilePtr events, const TrovelinParams& par) {
    // The null value lies just below the lowest channel, so that it can't be a real one: a tlmax
    // of 100 gives channels -100 to 100 and the null -101.
    const ChannelGrid grid{par.binwidth, par.offset, -par.tlmax - 1, -par.tlmax, par.tlmax};
    if (!qorfits::haveColumn(events, "PIE")) qorfits::insertColAfter(events, "PIE", "1J", "PI");
    // Set for an existing column, too, as its earlier limits may come from another tlmax.
    qorfits::setTNull(events, "PIE", grid.null);
    qorfits::setTLmax(events, "PIE", grid.highest);
    qorfits::setTLmin(events, "PIE", grid.lowest);
    return grid;
}

struct Event {
    double time = 0, epi = 0, epi2 = 0;
    char timeIsNull = 0, epiIsNull = 0, epi2IsNull = 0;
    int pixel = 0, grade = 0;
};

/// Leaves out the calibration pixel and what lacks a time or energy. False when nothing is changed.
bool correctEvent(Event& event, const Calibration& calibration) {
    constexpr int calibrationPixel = 12;
    const std::vector<double>&gains = calibration.gains, &offsets = calibration.offsets;
    // These events keep their energies, and false tells correctEvents that their PI can stay.
    if (event.timeIsNull || event.epiIsNull || event.pixel == calibrationPixel) return false;
    const std::optional<double> drift = calibration.drift.at(event.time);
    // With outrange NULL, an event outside the history loses both energies. It counts as changed,
    // so that its channel becomes null as well.
    if (!drift) {
        event.epiIsNull = event.epi2IsNull = 1;
        return true;
    }
    const auto pixel = static_cast<size_t>(event.pixel);
    // A null PIXEL is read as -1 and ends the run here, unless the event was already passed over
    // above.
    if (event.pixel < 0 || pixel >= gains.size() || pixel >= offsets.size())
        fail("There is no gain and offset for pixel " + std::to_string(event.pixel));
    // The pixel's gain turns the drift into the shift in eV at the line energy: a gain of 6000 and
    // a drift of 0.0005 take 3 eV from an energy of 6582.93 eV.
    const double correction = gains[pixel] * *drift;
    event.epi = correctEnergy(event.epi, correction, offsets[pixel]);
    // A null EPI2 keeps its null flag, so the number computed for it doesn't reach the channel.
    event.epi2 = correctEnergy(event.epi2, correction, offsets[pixel]);
    return true;
}

void correctEvents(qorfits::FilePtr events, const ChannelGrid& grid, bool extended,
                   const Calibration& calibration) {
    // The router fills this one object and channel for each row, so both must outlive the loop.
    Event event;
    long long channel = 0;
    qorfits::Router row(events);
    row.connectScalar(qorfits::readOnly, "TIME", event.time, &event.timeIsNull);
    row.connectScalar(qorfits::readWrite, "EPI", event.epi, &event.epiIsNull);
    row.connectScalar(qorfits::readWrite, "EPI2", event.epi2, &event.epi2IsNull);
    row.connectScalar(qorfits::readOnly, "PIXEL", event.pixel, qorfits::ifNull(-1));
    row.connectScalar(qorfits::readOnly, "ITYPE", event.grade, qorfits::ifNull(-1));
    // PI is read as well as written, so an unchanged event gets its old channel back. PIE is only
    // written, hence computed for every row, and PI then stays as it was.
    if (extended)
        row.connectScalar(qorfits::writeOnly, "PIE", channel);
    else
        row.connectScalar(qorfits::readWrite, "PI", channel, qorfits::ifNull(grid.null));
    qorfits::forEachRow(events, [&] {
        const bool isChanged = correctEvent(event, calibration);
        // Other channels than those of PI are needed for each event.
        if (isChanged || extended)
            channel = findChannel(grid, event.epi2IsNull ? NAN : event.epi2, event.grade);
        qorfits::writeRow(events);
    });
}

void doWork(Run& run) {
    const TrovelinParams& par = run.par;
    // Read first, so that a problem with the calibration files shows before a PIE column is added.
    const Calibration calibration = readCalibration(par, run.output);
    const ChannelGrid grid =
        par.extended ? prepareExtendedColumn(run.output, par) : readGrid(run.output);
    try {
        correctEvents(run.output, grid, par.extended, calibration);
    } catch (const EqualTimes&) {
        // Equal times have an exit status of their own. The exception goes on, so that runSteps
        // still treats the step as failed.
        run.status = 2;
        throw;
    }
}

}  // namespace

int main(int argc, char** argv) {
    Run run;
    // The steps share run by reference and need this order: parameters, opening, work, closing.
    const int status = zwapprun::runSteps(
        argc, argv, [&] { run.par = getPar(); }, [&] { initialize(run); }, [&] { doWork(run); },
        [&] { qorfits::close(run.output); });
    // A status set by doWork goes before the general one from runSteps.
    return run.status ? run.status : status;
}
