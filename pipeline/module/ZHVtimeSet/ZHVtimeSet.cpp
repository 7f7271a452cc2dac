/// Gives each event its time, and the output the good-time intervals that follow.

#include <algorithm>
#include <cstdint>
#include <cstdio>
#include <memory>

#include "eventbank/eventbank.h"
#include "eventbank/tablecolumns.h"
#include "goodtimes.h"
#include "leapseconds.h"
#include "libqwt/qwt.h"
#include "libzwutils_2.7/inputfile.h"
#include "modulework/modulework.h"
#include "text/text.h"
#include "timestatistics.h"
#include "zandrok.h"
#include "zhvFitsHeaderUtil/zhvheader.h"
#include "zhv_tick2ti/tick2ti.h"
#include "zhv_tick2ti/tickentries.h"

using eventbank::Key;
using intervals::Interval;
using modulework::check;
using modulework::enter;
using modulework::FileName;
using modulework::formatted;
using modulework::Setting;

const char ZHVtimeSet_version[] = "version 1.9";

namespace {

const char* const name = "ZHVtimeSet";
// CFITSIO counts the primary HDU as 1, so these are the first and second extensions.
constexpr int eventHdu = 2, intervalHdu = 3;
constexpr int tickBits = 4;  ///< of the counter in each event
// Also the last code that TimeStatistics has a counter for. It marks events that keep their
// packet's time.
constexpr int worstQuality = 9;

struct Parameters {
    FileName timfile{"none"}, hkfile{"auto"}, leapfile{"REFDATA"};
    double margin = 60, gapTolerance = 24;
};
Parameters par;

// Each entry points into par, so par has to remain the same object. Startup therefore assigns
// defaults to it in place.
const std::vector<Setting> settings{
    {"timfile", "TIMFILE", ".tim FITS file name", &par.timfile},
    {"hkfile", "HKFILE", "zhv_tick.hk FITS file name", &par.hkfile},
    {"leapfile", "LEAPFILE", "leap seconds table file name", &par.leapfile},
    {"margin_sec", "MARGIN_SEC", "time margin [s] to judge TICK entry is valid", &par.margin,
     "%.3f"},
    {"gti_gap_tolerance", "GTI_GAP_TOLERANCE", "time gap tolerance [s] for new GTI rows",
     &par.gapTolerance, "%.3f"}};

// What lives from init to exit. It owns ticks and clock and releases them when destroyed, so a
// copy would release them twice.
struct Run {
    ~Run() {
        zhv_tick2ti_free(ticks);
        norv_ti2time_free(clock);
    }
    std::string housekeeping;  ///< what hkfile stands for
    zhv_tick2ti_state* ticks = nullptr;
    norv_ti2time* clock = nullptr;
    zhvtimes::TimeStatistics statistics;
    Key<double> packetTime{"ZHV:S_TIME"}, time{"ZHV:TIME"};
    Key<std::uint32_t> packetTi{"ZHV:TI"};
    Key<int> pixel{"ZHV:PIXEL"}, tick{"ZHV:TICK_COUNTER"}, sample{"ZHV:SAMPLE_COUNT"},
        vernier{"ZHV:TIME_VERNIER"}, quality{"ZHV:TIME_QUALITY"};
};
// Null before init and after exit. housekeepingShown tests for this, because the menu can show the
// settings before there is a run.
std::unique_ptr<Run> run;

/// The housekeeping file beside an event file.
std::string housekeepingOf(const std::string& events) {
    constexpr std::string_view ending = ".fff";
    constexpr std::size_t longestStem = 1020;
    if (!events.ends_with(ending)) modulework::fail("inappropriate fff name for auto completion");
    // The ending is exchanged, not extended: "obs1.fff" gives "obs1.hk".
    const std::string stem = events.substr(0, events.size() - ending.size());
    if (stem.size() > longestStem) modulework::fail("too long fff name '%s'", events.c_str());
    return stem + ".hk";
}

/// With the file that the value stands for, where that is another.
std::string housekeepingShown() {
    const std::string given = "'" + par.hkfile.text + "'";
    // The resolved name is added only where it differs, as with "auto". A name given outright is
    // shown once.
    const bool isOther = run && !run->housekeeping.empty() && run->housekeeping != par.hkfile.text;
    return isOther ? given + " (" + run->housekeeping + ")" : given;
}

void show() {
    modulework::showHeading(name);
    for (const Setting& setting : settings) {
        // This setting is recognised by the field it points to, so its line can include the
        // resolved name.
        const bool isHousekeeping = setting.value == modulework::Value(&par.hkfile);
        std::printf("%20s   %s\n", setting.item,
                    (isHousekeeping ? housekeepingShown() : modulework::shown(setting)).c_str());
    }
}

/// The events and both files that their times come from must count from the same date.
void requireSameEpochs() {
    // Needs the clock and the resolved housekeeping name, so start calls it only after both
    // conversions are set up.
    eventbank::requireSameEpoch(norv_ti2time_table(run->clock), par.timfile.text);
    zwutils::InputFile ticks(run->housekeeping);
    zhvticks::selectTable(ticks.handle);
    eventbank::requireSameEpoch(ticks.handle, run->housekeeping);
}

void start() {
    // A new Run replaces any earlier one, so the statistics start empty.
    run = std::make_unique<Run>();
    const bool isAutomatic = text::isEqualNoCase(par.hkfile.text, "auto");
    try {
        run->housekeeping = isAutomatic ? housekeepingOf(eventbank::inputName()) : par.hkfile.text;
    } catch (const std::exception&) {
        // The settings are shown even when no housekeeping name can be derived, so the log tells
        // what was asked for before the error is passed on.
        show();
        throw;
    }
    show();
    std::puts("");
    zhvevents::startLeapSeconds(par.leapfile.text);
    // The first failure stops the sequence. What has been set up by then belongs to run and is
    // released with it.
    if (zhv_tick2ti_init(&run->ticks, run->housekeeping.c_str()) != 0 ||
        norv_ti2time_init(&run->clock, par.timfile.text.c_str()) != 0)
        throw modulework::ReportedFailure();
    requireSameEpochs();
    std::puts("");
}

void beginRun() {
    try {
        eventbank::writeHistory(
            name, ZHVtimeSet_version,
            {"  timfile='" + par.timfile.text + "'", "  hkfile=" + housekeepingShown(),
             "  leapfile='" + par.leapfile.text + "'", formatted("  margin_sec=%.6f", par.margin),
             formatted("  gti_gap_tolerance=%.6f", par.gapTolerance)});
    } catch (const std::exception& error) {
        std::fprintf(stderr, "%s: %s\n", name, error.what());  // the events can do without it
    }
}

/// What the event's packet and counters tell of its time.
struct Counters {
    double packetTime;
    std::uint32_t packetTi;
    int tick, sample, vernier;
};

void warn(const char* call, const Counters& counters) {
    std::fprintf(stderr, "%s: %s() failed at:\n    s_time=%.0f, pkt_ti=%08xh, tick=%02xh\n", name,
                 call, counters.packetTime, counters.packetTi, counters.tick);
}

struct EventTime {
    double time;
    int quality;
};

// Works in two steps: the tick counter refines the packet's TI, then TI with the fraction from the
// sample counters is converted to time. A failure of the first step only brings a warning, and the
// second still runs, with ti having started as the packet's own value.
EventTime findTime(int pixel, const Counters& counters) {
    constexpr double tickLength = 4096, samplesInTick = 0.0625, samplePeriod = 12288;
    // The fallback is in place before anything can fail: the packet's time with the worst quality.
    EventTime result{counters.packetTime, worstQuality};
    std::uint32_t ti = counters.packetTi;
    if (zhv_tick2ti(run->ticks, counters.packetTi, pixel, counters.tick, tickBits, &ti,
                    counters.packetTime, par.margin, &result.quality) != 0)
        warn("zhv_tick2ti", counters);
    // The vernier counts sixteenths of a sample. A sample count of 1 with a vernier of 8 gives 24
    // / 12288, which times 0.0625 and 4096 adds 0.5 to ti. The sum is a double so that this
    // fraction survives.
    const double fineTi =
        ti +
        tickLength * (samplesInTick * ((16.0 * counters.sample + counters.vernier) / samplePeriod));
    if (norv_ti2time_dp_dbl(run->clock, fineTi, counters.packetTime, &result.time) != 0) {
        warn("norv_ti2time", counters);
        // The quality is reset along with the time, since the first step may have set a better one
        // that doesn't fit the packet's time.
        result = {counters.packetTime, worstQuality};
    }
    return result;
}

void assignTime() {
    const double packetTime = run->packetTime.get();
    const int pixel = run->pixel.get();
    const Counters counters{packetTime, run->packetTi.get(), run->tick.get(), run->sample.get(),
                            run->vernier.get()};
    // Must come before findTime and the statistics, as the pixel is an index into a fixed array
    // there. Valid numbers are 0 to 31.
    if (pixel < 0 || pixel >= zhvtimes::pixels) modulework::fail("invalid pixel value (%d)", pixel);
    const auto [time, quality] = findTime(pixel, counters);
    run->time.put(time);
    run->quality.put(quality);
    // An inversion is counted and reported, but the event keeps its time. The pointer leads into
    // the statistics and holds the earlier time until this pixel's next event.
    if (const double* const before = run->statistics.addTime(pixel, time))
        std::fprintf(stderr, "%s: WARNING: PIXEL=%-2d TIME inversion: %.3f -> %.3f\n", name, pixel,
                     *before, time);
    run->statistics.addQuality(pixel, quality);
}

void moveTo(fitsfile* file, int hdu) {
    int status = 0;
    check(fits_movabs_hdu(file, hdu, nullptr, &status), "fits_movabs_hdu()");
}

// Reads from the HDU that is current, so finish moves to the events first. Both goodTimes and the
// start and stop keywords rely on the ascending order.
std::vector<double> sortedTimes(fitsfile* file) {
    std::vector<double> times = zhvevents::readTimes(file);
    std::printf("%s: sorting %zu events ...", name, times.size());
    std::ranges::sort(times);
    std::puts(" done");
    return times;
}

void writeIntervals(fitsfile* file, const std::vector<Interval>& intervals) {
    const long oldRows = zhvevents::countRows(file);
    int status = 0;
    // Old rows are removed first; otherwise some would be left behind the new ones whenever there
    // are fewer intervals than before.
    if (oldRows > 0) fits_delete_rows(file, 1, oldRows, &status);
    check(status, "fits_delete_rows()");
    long row = 0;
    // Taken by value because the CFITSIO writer wants a pointer to non-const data.
    for (Interval interval : intervals) {
        // FITS rows count from 1, so the number is raised before the first write. Writing past the
        // end makes the table longer.
        ++row;
        fits_write_col_dbl(file, 1, row, 1, 1, &interval.start, &status);
        fits_write_col_dbl(file, 2, row, 1, 1, &interval.stop, &status);
    }
    check(status, "fits_write_col('START/STOP')");
}

// The times must be sorted and not empty, since the first and last are taken as start and stop.
void updateTimeKeywords(fitsfile* file, const std::vector<double>& times,
                        const std::vector<Interval>& intervals) {
    // Comes before the assignments, so the defaults can't replace the three values set here.
    zhvSetDefaultKeywordValues(&stdkeys);
    stdkeys.value[ZHV_TSTART].real = times.front();
    stdkeys.value[ZHV_TSTOP].real = times.back();
    stdkeys.value[ZHV_ONTIME].real = intervals::length(intervals);
    // The same values go into both headers. With the events last, the file is left at their HDU.
    for (const int hdu : {intervalHdu, eventHdu}) {
        moveTo(file, hdu);
        if (zhvUpdateStdTimeKeys(file, &stdkeys) != 0) throw modulework::ReportedFailure();
    }
}

// The same lines go to the log and into the history.
void tellStatistics(const std::vector<std::string>& lines) {
    for (const std::string& line : lines) std::puts(line.c_str());
    eventbank::writeHistory(lines);
}

void finish() {
    // Moving run into a local empties the global at once and releases the conversions on every way
    // out, including the early returns and an exception.
    const std::unique_ptr<Run> finished = std::move(run);
    if (!finished || qwt_has_failed()) return;
    fitsfile* const file = eventbank::outputFile();
    // Without an output file or without rows in it there is nothing to sum up, and that is no
    // error.
    if (!file || Key<std::int64_t>("ZHV:EVENT:OROW").get() == 0) return;
    moveTo(file, eventHdu);
    tellStatistics(finished->statistics.inversions());
    tellStatistics(finished->statistics.qualities());
    // The times come from the output table, so the intervals follow the events that it holds. They
    // have to be read before the move to the interval HDU.
    const std::vector<double> times = sortedTimes(file);
    if (times.empty()) return;
    const std::vector<Interval> intervals = zhvtimes::goodTimes(times, par.gapTolerance);
    moveTo(file, intervalHdu);
    writeIntervals(file, intervals);
    updateTimeKeywords(file, times, intervals);
}

}  // namespace

void ZHVtimeSet_startup(int* status) {
    // Fills par with its defaults in place, which keeps the pointers in settings valid.
    par = {};
    *status = 0;
}
void ZHVtimeSet_com(int* status) {
    // Taken before enter gets the status, because the value that the caller passed in decides on
    // the menu.
    const bool isMenu = *status == 0;
    enter(name, status, [&] { modulework::readSettings(name, settings, isMenu, show); });
}
void ZHVtimeSet_init(int* status) { enter(name, status, start); }
void ZHVtimeSet_his(int* status) { *status = 0; }
void ZHVtimeSet_bgnrun(int* status) { enter(name, status, beginRun); }
// The two numbers from the caller aren't needed, as the event's data come through the keys in run.
void ZHVtimeSet_ana(int, int, int* status) { enter(name, status, assignTime); }
void ZHVtimeSet_endrun(int* status) { *status = 0; }
void ZHVtimeSet_exit(int* status) { enter(name, status, finish); }
