/// Marks events that hit several pixels at nearly the same time. All work is done behind the event
/// loop, as it needs the events in the order of time.

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <numeric>

#include "celltexts/celltexts.h"
#include "coincidences.h"
#include "counttable/counttable.h"
#include "eventbank/eventbank.h"
#include "eventbank/tablecolumns.h"
#include "fitscalls/fitscalls.h"
#include "fitscalls/rows.h"
#include "modulework/modulework.h"
#include "zandrok.h"

using modulework::check;
using modulework::enter;
using modulework::formatted;
using modulework::Setting;
using zhvcoincidence::EventKind;

const char ZHVpixelCoincidence_version[] = "version 2.1";
fitsfile* ifp_base = nullptr;

namespace {

const char* const name = "ZHVpixelCoincidence";

/// Energies in eV.
struct Parameters {
    // In seconds, while the menu shows milliseconds.
    zhvcoincidence::Limits limits{
        .interval = 0.005, .pairInterval = 0.005, .before = 0.005, .after = 0.01, .duration = 0.1};
    // With the calibration pixel, energies from alphaLow to alphaHigh and from betaLow upwards
    // count as lines, the limits included.
    double lowestEnergy = 50, alphaLow = 5860, alphaHigh = 5930, betaLow = 6450;
};
Parameters par;

constexpr const char* timeFormat = "%.3fe-3 sec";
constexpr const char* energyFormat = "%.1f eV";
// Goes with timeFormat, whose text already ends in e-3: 0.005 s is shown as 5.000e-3 sec.
constexpr double milliseconds = 1000;

const std::vector<Setting> settings{
    {"delta_t", "DELTA_T", "delta time for each interval (s)", &par.limits.interval, timeFormat,
     milliseconds},
    {"delta_t_pair", "DELTA_T_PAIR", "delta time for paired events (s)", &par.limits.pairInterval,
     timeFormat, milliseconds},
    {"delta_t_first", "DELTA_T_FIRST", "delta time for the first interval (s)", &par.limits.before,
     timeFormat, milliseconds},
    {"delta_t_last", "DELTA_T_LAST", "delta time for the last interval (s)", &par.limits.after,
     timeFormat, milliseconds},
    {"total_duration", "TOTAL_DURATION", "total duration of a consecutive cluster (s)",
     &par.limits.duration, timeFormat, milliseconds},
    {"energy_lo_cut", "ENERGY_LO_CUT", "low energy cut in the pre-processing (eV)",
     &par.lowestEnergy, energyFormat},
    {"energy_lo_ka_pair", "ENERGY_LO_Ka_PAIR",
     "low E cut for escape of Mn-Ka on CAL for paired events (eV)", &par.alphaLow, energyFormat},
    {"energy_hi_ka_pair", "ENERGY_HI_Ka_PAIR",
     "high E cut for escape of Mn-Ka on CAL for paired events (eV)", &par.alphaHigh, energyFormat},
    {"energy_lo_kb_pair", "ENERGY_LO_Kb_PAIR",
     "low E cut for escape of Mn-Kb on CAL for paired events (eV)", &par.betaLow, energyFormat}};

void beginRun() {
    std::vector<std::string> lines;
    for (const Setting& setting : settings) {
        std::string value = modulework::shown(setting);
        // Swaps the unit behind the first space for one in brackets: "5.000e-3 sec" becomes
        // "5.000e-3 (s)" and "50.0 eV" becomes "50.0 (eV)". Each format in the settings therefore
        // needs a space, as replace throws without one, and a factor of 1 stands for an energy.
        value.replace(value.find(' '), value.npos, setting.factor == 1 ? " (eV)" : " (s)");
        lines.push_back(formatted("  %s=%s", setting.parameter, value.c_str()));
    }
    eventbank::writeHistory(name, ZHVpixelCoincidence_version, lines);
}

// The row told is the first of the block that was being read, not necessarily the one at fault.
void checkAt(long row, int status, const char* call) {
    if (status) modulework::fail("%s failed at irow=%ld (%d)", call, row, status);
}

void selectEvents(fitsfile* file) {
    int status = 0;
    // Column and row calls of the FITS library work on the current HDU, so both files must be
    // moved to the events before anything is looked up in them.
    check(fits_movabs_hdu(file, 2, nullptr, &status), "fits_movabs_hdu()");
}

int calibrationPixel(fitsfile* input) {
    int pixel = 0, status = 0;
    check(fitscalls::readKey(input, "CALPIXEL", pixel, &status), "fits_read_key('CALPIXEL')");
    std::printf("   CALPIXEL = %d\n", pixel);
    return pixel;
}

/// The rows, from 1, in the order of their times.
std::vector<long long> sortRows(const std::vector<double>& times) {
    std::vector<long long> rows(times.size());
    std::iota(rows.begin(), rows.end(), 1);
    // The sort is stable, so events with equal times keep their order in the file. Times 3, 1, 2
    // give the rows 2, 3, 1; the subtraction turns a row into an index.
    std::ranges::stable_sort(rows, {}, [&](long long row) { return times[row - 1]; });
    return rows;
}

/// Brings the output, which is a copy of the input, into the order of time. Returns its times.
std::vector<double> sortEvents(fitsfile* input, fitsfile* output) {
    std::vector<double> times = zhvevents::readTimes(input);
    std::printf("   testing if %zu events are in TIME order ...\n", times.size());
    // The output already has the same rows in the same order, so nothing needs to be copied.
    if (std::ranges::is_sorted(times)) {
        std::puts("   okay, already sorted.");
        return times;
    }
    // Copying within one file would overwrite rows that are still to be read.
    if (input == output)
        modulework::fail("events that aren't in TIME order need an output file of their own");
    std::printf("   sorting %zu events ...\n", times.size());
    const std::vector<long long> rows = sortRows(times);
    std::printf("   writing %zu events ...\n", times.size());
    int status = 0;
    check(fitscalls::copyRows(input, rows, output, 1, &status), "copying the events");
    // Sorting the times by themselves gives the same sequence as the copied rows, so element i
    // again belongs to output row i + 1.
    std::ranges::sort(times);
    return times;
}

EventKind kindOf(char type, double energy, bool isOnCalibrationPixel) {
    const bool isNoise = type == 'B' || type == 'N';
    // Written as a negation so that an energy of NaN, which is what an undefined cell is read as,
    // isn't examined either. An energy equal to the cut is left out, too.
    if (isNoise || !(energy > par.lowestEnergy)) return EventKind::notExamined;
    if (!isOnCalibrationPixel) return EventKind::ordinary;
    const bool isBetweenLines = energy > par.alphaHigh && energy < par.betaLow;
    // With the default limits 5900 eV and 6500 eV are lines, while 5800 eV, below the first, and
    // 6000 eV, between the two, are other events.
    return energy < par.alphaLow || isBetweenLines ? EventKind::calibrationOther
                                                   : EventKind::calibrationLine;
}

/// Reads the columns that tell it in blocks, so that only a byte an event stays.
std::vector<EventKind> readKinds(fitsfile* file, int calibration) {
    constexpr long blockRows = 10000;
    const int type = zhvevents::findColumn(file, "TYPE"),
              energy = zhvevents::findColumn(file, "EPI"),
              pixel = zhvevents::findColumn(file, "PIXEL");
    int status = 0;
    std::vector<EventKind> kinds;
    const long rows = zhvevents::countRows(file);
    for (long first = 1; first <= rows; first += blockRows) {
        // The last block may be shorter: of 25000 rows, the one from 20001 has 5000.
        const long count = std::min(blockRows, rows - first + 1);
        const auto types = celltexts::read(file, type, first, 1, count, "", &status);
        checkAt(first, status, "fits_read_col(\"TYPE\")");
        const auto energies =
            fitscalls::readCells<double>(file, energy, first, count, NAN, &status);
        checkAt(first, status, "fits_read_col(\"EPI\")");
        // An undefined pixel is read as -1, which differs from the calibration pixel unless
        // CALPIXEL itself is -1.
        const auto pixels = fitscalls::readCells<int>(file, pixel, first, count, -1, &status);
        check(status, "fits_read_col_byt(\"PIXEL\")");
        for (long i = 0; i < count; ++i)
            kinds.push_back(kindOf(types[i][0], energies[i], pixels[i] == calibration));
    }
    return kinds;
}

void writeCodes(fitsfile* file, std::vector<std::int8_t>& codes) {
    const int column = zhvevents::findColumn(file, "PIX_COINCIDENCE");
    int status = 0;
    std::puts("   writing results ...");
    // Without events there is no row to write, and the column is merely looked up.
    if (!codes.empty())
        fits_write_col(file, TSBYTE, column, 1, 1, codes.size(), codes.data(), &status);
    check(status, "fits_write_col(\"PIXCO\")");
}

void tellStatistics(const std::vector<std::int8_t>& codes) {
    std::puts("   calculating statistics ...");
    const auto count = [&](int code) {
        return counttable::Count{code, std::ranges::count(codes, code)};
    };
    // This code lies far from the others, so it is counted apart and comes first. The loop then
    // covers -2 to 32, which includes 0, a code that no event gets and whose count stays zero.
    std::vector<counttable::Count> counts{count(zhvcoincidence::notExamined)};
    for (int code = zhvcoincidence::otherPair; code <= zhvcoincidence::largestCluster; ++code)
        counts.push_back(count(code));
    std::puts("   finished.\n\nPIX_COINCIDENCE\t NUM_EVENTS");
    for (const counttable::Count& one : counts) std::printf("%15d%10lld\n", one.key, one.events);
    eventbank::writeHistory(counttable::tableOf("PIXCO", counts));
}

// The order of steps matters: both files are moved to their events, the output is sorted, and only
// then are the kinds read from it, so that times, kinds and codes all follow the rows of the
// output.
void markCoincidences() {
    fitsfile *const input = eventbank::inputFile(), *const output = eventbank::outputFile();
    if (!output) modulework::fail("there is no output file for the events");
    // Shared beyond this file as a global; it is set only while the coincidences are being marked,
    // and the end of the run clears it.
    ifp_base = input;
    std::printf("%s:\n   reading '%s'\n", name, eventbank::inputName().c_str());
    selectEvents(input);
    selectEvents(output);
    const int calibration = calibrationPixel(input);
    // The numbers found are dropped, as later steps look up their columns again. Doing it here
    // puts the lookup ahead of the long sorting and copying.
    for (const char* column : {"TIME", "EPI", "PIXEL", "TYPE", "PIX_COINCIDENCE"})
        zhvevents::findColumn(input, column);
    // So that the reader keeps all rows, though they didn't pass the writer.
    eventbank::Key<std::int64_t>("ZHV:EVENT:OROW").put(zhvevents::countRows(input) + 1);
    const std::vector<double> times = sortEvents(input, output);
    // Must come after the sorting and read the output: in an unsorted input, kind i would belong
    // to another event than time i.
    const std::vector<EventKind> kinds = readKinds(output, calibration);
    std::puts("   investigating pixel coincidence ...");
    // There is one code for each row of the output, in its order, so they can be written as one
    // block from row 1.
    std::vector<std::int8_t> codes = findCoincidences(times, kinds, par.limits);
    writeCodes(output, codes);
    tellStatistics(codes);
}

}  // namespace

void ZHVpixelCoincidence_startup(int* status) {
    // Assigned in place, because the settings point to the members of par.
    par = {};
    *status = 0;
}
void ZHVpixelCoincidence_com(int* status) {
    // Read before enter, which gets the same status for its result.
    const bool isMenu = *status == 0;
    enter(name, status, [&] { modulework::readSettings(name, settings, isMenu); });
}
void ZHVpixelCoincidence_init(int* status) {
    enter(name, status, [] {
        modulework::showSettings(name, settings);
        std::puts("");
    });
}
void ZHVpixelCoincidence_his(int* status) { *status = 0; }
void ZHVpixelCoincidence_bgnrun(int* status) { enter(name, status, beginRun); }
// No event is handled here; the end of the run reads them from the files instead.
void ZHVpixelCoincidence_ana(int, int, int* status) { *status = -1; }
void ZHVpixelCoincidence_endrun(int* status) {
    enter(name, status, markCoincidences);
    // The status is tested after enter has set it. With -1 the event bank is told to forget the
    // output file.
    if (*status == -1) eventbank::forgetOutputFile();
    ifp_base = nullptr;
}
void ZHVpixelCoincidence_exit(int* status) { *status = 0; }
