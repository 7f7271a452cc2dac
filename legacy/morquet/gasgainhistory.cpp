/*
 * Fills the gain history of the gas imager and averages pixels of its gain map. read_gain_hist_
 * first finds the calibration source's pixel, then readHistory checks that the file covers the
 * events, reads the radial coefficients and columns its version calls for, and stores the entries
 * around the events. Without a file, or with a gap, a made-up history of two entries takes its
 * place. The results go into shared blocks, and start_stop_, the instrument and the position
 * coefficients have to be set before. gtgmap_ works apart from this, on a calibration image.
 */
#include <algorithm>
#include <cmath>
#include <string>
#include <vector>

#include "gain.h"
#include "gaindefaults.h"
#include "messages/messages.h"
#include "unitfile.h"

using cfaces::fromPadded;
using morquet::Failure;
using morquet::findKey;
using morquet::gainMargin;
using morquet::GainSource;
using morquet::requireKey;
using morquet::truncated;
using morquet::UnitFile;

namespace {

// Pixels along either side of the gain map, the error maps and the calibration image.
constexpr int mapSize = 256;

/// The calibration source's place on the detector, mm.
struct SourcePlace {
    float x, y;

    // The half moves the position to the middle of its electronic pixel: 100 counts as 100.5. The
    // first three coefficients give x and the last three y, each as a constant and a factor for u
    // and v.
    SourcePlace(int rawX, int rawY) {
        const float u = static_cast<float>(rawX) + 0.5F, v = static_cast<float>(rawY) + 0.5F;
        const auto& [xa, xb, xc, ya, yb, yc] = cal_.pos_coef;
        x = xa + xb * u + xc * v;
        y = ya + yb * u + yc * v;
    }
    // Pixel numbers run from 1 to 256. The limit is applied after the shift, so a source off the
    // map gets the nearest edge: 256 with a shift of 1 stays 256, and -1 becomes 1.
    int column(int shift) const {
        return std::clamp(
            truncated(x / transform_.det_x_scl + transform_.det_x_cen, -1, mapSize) + shift, 1,
            mapSize);
    }
    int row(int shift) const {
        return std::clamp(
            truncated(y / transform_.det_y_scl + transform_.det_y_cen, -1, mapSize) + shift, 1,
            mapSize);
    }
};

/// Files of version 1 were made with the error maps and another normalisation.
void refineSource(SourcePlace place) {
    // Both indices count from 0 and are taken before the place moves, so that the x and y errors
    // come from the same pixel.
    const int row = place.row(1) - 1, column = place.column(1) - 1;
    place.x += cal_.x_err_map[row][column];
    place.y += cal_.y_err_map[row][column];
    // Replaces the pixel that read_gain_hist_ set with a shift of 0.
    cal_.gain_map_ix = place.column(1);
    cal_.gain_map_iy = place.row(1);
    // The ratio is multiplied and the norm divided by the same number, which leaves their product
    // as it was, apart from rounding.
    constexpr float change = 0.93894607F;
    cal_.cal_ratio *= change;
    cal_.cal_norm /= change;
}

void setDefaultHistory(GainSource& source, const std::string& reason) {
    GainHistoryBlock& history = gain_history_;
    // The second entry spans the events and the first ends 50 s before them: for events from 1000
    // to 5000 they are 900 to 950 and 1000 to 5000.
    history.n_entries = 2;
    for (int i = 0; i < 2; ++i) {
        history.hv_low[i] = history.hv_high[i] = 3;
        history.temperature[i] = 20;
        history.fe55_peak[i] = 0;
        history.rt_peak[i] = 128;
    }
    const auto [start, stop] = start_stop_;
    gain_history_time_.entry_time[0] = start - 100;
    gain_history_time_.entry_stop[0] = start - 50;
    gain_history_time_.entry_time[1] = start;
    gain_history_time_.entry_stop[1] = stop;
    // This also replaces the file's name and a date already read from it, so the caller doesn't
    // take them for a history in use.
    morquet::announceNoHistory(source, reason);
}

/// Why the file doesn't cover the events; empty when it does.
std::string findGap(fitsfile* table) {
    double start = 0, stop = 0;
    int status = 0;
    if (morquet::readKey(table, "TSTART", start, &status))
        morquet::failAloud(status, "Cannot get TSTART");
    if (morquet::readKey(table, "TSTOP", stop, &status))
        morquet::failAloud(status, "Cannot get TSTOP");
    // Either end may miss by a minute: a history from 1050 on covers events from 1000 on, since
    // 1050 - 60 = 990.
    if (start - gainMargin <= start_stop_.tstart && start_stop_.tstop <= stop + gainMargin)
        return "";
    return start > start_stop_.tstart ? "WARNING: Event start time preceeds gain history file"
                                      : "WARNING: Event end time not covered by gain history file";
}

// The coefficients are numbered from 0, so a dimension of 2 needs three keywords, such as GMAPC0S2
// to GMAPC2S2.
void readRadialGain(fitsfile* table, const std::string& detector) {
    GainHistoryBlock& history = gain_history_;
    requireKey(table, "GMAPCDIM", history.gmap_dim, "GMAPCDIM gain history keyword not found");
    // Dimension 4 means five coefficients, the number clearRadialGain resets. The check has to
    // come before the loop that fills them.
    if (history.gmap_dim > 4) throw Failure(1, "Gain hist file GMAPCDIM dimension not supported.");
    for (int k = 0; k <= history.gmap_dim; ++k) {
        const std::string name = "GMAPC" + std::to_string(k) + detector;
        requireKey(table, name, history.gmap_coef[k], name + " gain history keyword not found");
    }
}

// Zeros are written out because the block may still hold the coefficients of a file read earlier.
void clearRadialGain() {
    gain_history_.gmap_dim = 0;
    std::fill_n(gain_history_.gmap_coef, 5, 0.F);
    jyv::error("WARNING: Old gain history file without radial coefficients");
}

// Column numbers in the table. findColumns fills them by position, so the order of the members has
// to match both of its lists.
struct Columns {
    int start, stop, temperature, peak, riseTimePeak, hvLow, hvHigh;
};

// Old files put the detector first, as in "S2 TEMP", later ones last, as in "TEMP_S2". The columns
// are looked up in the order of the list, and the group is what the error message names.
Columns findColumns(fitsfile* table, bool hasOldNames, const std::string& detector) {
    const auto find = [&](const std::string& name, const std::string& group) {
        return morquet::requireColumn(table, name, group + " column do not exist");
    };
    if (hasOldNames)
        return {find("START TIME", "TSTART/TSTOP"),
                find("END TIME", "TSTART/TSTOP"),
                find(detector + " TEMP", "Sn TEMP"),
                find(detector + " CAL PH", "Sn CAL PH/RT"),
                find(detector + " CAL RT", "Sn CAL PH/RT"),
                find(detector + " HVL LEVEL", "Sn HVL/HVH LEVEL"),
                find(detector + " HVH LEVEL", "Sn HVL/HVH LEVEL")};
    return {find("CAL_START", "CAL_START/CAL_STOP"),
            find("CAL_STOP", "CAL_START/CAL_STOP"),
            find("TEMP_" + detector, "TEMP_Sn"),
            find("FE55_PEAK_" + detector, "FE55/RT_PEAK_Sn"),
            find("RT_PEAK_" + detector, "FE55/RT_PEAK_Sn"),
            find("HV_LOW_" + detector, "HV_LOW/HIGH_Sn"),
            find("HV_HIGH_" + detector, "HV_LOW/HIGH_Sn")};
}

struct Entry {
    double start, stop;
    float temperature, peak, riseTimePeak;
    int hvLow, hvHigh;
};

/// The rows that tell an interval and its peak, in the order of their times.
std::vector<Entry> readRows(fitsfile* table, const Columns& columns, int rows, int* status) {
    const auto read = [&](int column, auto ifNull) {
        return fitscalls::readCells(table, column, 1, rows, ifNull, status);
    };
    // An undefined start, stop or peak becomes NaN, which drops the row below. The other columns
    // get 0 and don't cost the row.
    const auto starts = read(columns.start, double{NAN}), stops = read(columns.stop, double{NAN});
    const auto temperatures = read(columns.temperature, 0.F), peaks = read(columns.peak, NAN),
               riseTimePeaks = read(columns.riseTimePeak, 0.F);
    const auto hvLow = read(columns.hvLow, 0), hvHigh = read(columns.hvHigh, 0);
    std::vector<Entry> entries;
    // One NaN or infinity among the three makes the sum not finite, so a single test covers them.
    // After a failed read no row is looked at.
    for (int i = 0; *status == 0 && i < rows; ++i)
        if (std::isfinite(starts[i] + stops[i] + peaks[i]))
            entries.push_back({starts[i], stops[i], temperatures[i], peaks[i], riseTimePeaks[i],
                               hvLow[i], hvHigh[i]});
    // Rows with the same start keep the file's order. A NaN among the starts would break the
    // sorting, so it has to come after the filter.
    std::ranges::stable_sort(entries, {}, &Entry::start);
    return entries;
}

/// From the row before the events to the first one that ends a minute after them.
void storeEntries(const std::vector<Entry>& entries) {
    const auto [start, stop] = start_stop_;
    // The first entry that starts no earlier than a minute before the events.
    const auto next = std::ranges::find_if(
        entries, [limit = start - gainMargin](const Entry& entry) { return entry.start >= limit; });
    // Begins one entry ahead of it, as that one may reach into the events. With starts at 100, 200
    // and 300 and events from 280, the limit is 220 and storing begins at 200. For events from
    // 1000 no entry is found, and it begins at the last but one, again 200. A negative index is
    // raised to 0 below.
    const long before = next - entries.begin() - (next == entries.end() ? 2 : 1);
    GainHistoryBlock& history = gain_history_;
    // Refers to the block itself, so the count there matches the entries stored even if the
    // capacity check throws.
    int& count = history.n_entries;
    count = 0;
    for (auto entry = entries.begin() + std::max(before, 0L); entry < entries.end(); ++entry) {
        morquet::requireCapacity(count + 1);
        gain_history_time_.entry_time[count] = entry->start;
        gain_history_time_.entry_stop[count] = entry->stop;
        history.hv_low[count] = entry->hvLow;
        history.hv_high[count] = entry->hvHigh;
        history.temperature[count] = entry->temperature;
        history.fe55_peak[count] = entry->peak;
        history.rt_peak[count] = entry->riseTimePeak;
        ++count;
        // Tested after storing, so the entry that reaches past the events is part of the history.
        // Without such an entry the rest of the table is taken.
        if (entry->stop >= stop + gainMargin) break;
    }
}

void readHistory(GainSource& source, int unit, const SourcePlace& place) {
    UnitFile file(unit, source.file, READONLY, "Unable to open GAIN HISTORY file: " + source.file);
    // Extension 0 is the primary array, which can't hold a table.
    if (file.extension() < 1) throw Failure(1, "Primary array not supported");
    const int rows = file.moveToTable(file.extension(), "Error moving to requested extension",
                                      "File extension type not supported");
    std::string name;
    // The two names are required, but their values aren't compared with anything.
    requireKey(file, "TELESCOP", name, "Cannot determine telescope : ");
    requireKey(file, "INSTRUME", name, "Unknown detector (not KZH) : ");
    // If it stays 0, the old column names are looked for and the radial coefficients cleared.
    int version = 0;
    findKey(file, "DATE", source.date, "Error getting version number");
    findKey(file, "VERSION", version, "Error getting version number");
    // Comes before the version's corrections, so a file with a gap leaves the source's pixel and
    // the normalisation in cal_ alone.
    const std::string gap = findGap(file);
    if (!gap.empty()) return setDefaultHistory(source, gap);

    const std::string detector = operation_mode_.instrument == 4 ? "S2" : "S3";
    if (version == 1) refineSource(place);
    if (version == 4)
        readRadialGain(file, detector);
    else
        clearRadialGain();
    const Columns columns = findColumns(file, version < 2, detector);
    int status = 0;
    // After a failed read the list is empty and the history has 0 entries. The status is looked at
    // once the file is marked to stay open.
    storeEntries(readRows(file, columns, rows, &status));
    file.keepOpen();
    morquet::require(status, "");
}

/// A keyword that should begin like the expected value. A failure is only reported.
void compareKey(fitsfile* file, const std::string& key, const std::string& expected,
                const std::string& difference, const std::string& fileLine, int* status) {
    std::string value;
    // A failed read leaves the status set, so a later comparison is skipped. A value that differs
    // gives a warning but no failure, and one that goes on after the expected text passes.
    if (*status == 0 && morquet::readKey(file, key, value, status)) {
        jyv::error("Error reading " + key + " keyword from cal file");
        jyv::echo(fileLine);
        quvels::reportFitsStatus(*status);
    } else if (*status == 0 && !value.starts_with(expected)) {
        jyv::echo("Warning : " + difference);
        jyv::echo(fileLine);
        jyv::echo("Found " + value + " but expected " + expected);
    }
}

/// The sum of a block of pixels whose first corner is given from 0 on.
float blockSum(const std::vector<float>& pixels, long long x, long long y, int bin) {
    float sum = 0;
    // The end is exclusive and stops at the map's edge, as the start does at 0: a block of 4 from
    // -1 on adds columns 0 to 2.
    const auto end = [&](long long from) { return std::min<long long>(from + bin, mapSize); };
    for (long long row = std::max(y, 0LL); row < end(y); ++row)
        for (long long column = std::max(x, 0LL); column < end(x); ++column)
            sum += pixels[row * mapSize + column];
    return sum;
}

}  // namespace

void read_gain_hist_(char* gain_file, const int* unit, char* date_text, const int* cal_raw_x,
                     const int* cal_raw_y, int* status, int gain_file_length,
                     int date_text_length) {
    // Worked out before the file is looked at, so the pixel in cal_ is set for the default history
    // too.
    const SourcePlace place(*cal_raw_x, *cal_raw_y);
    cal_.gain_map_ix = place.column(0);
    cal_.gain_map_iy = place.row(0);
    const std::string name = fromPadded(gain_file, gain_file_length);
    GainSource source{name};
    // A name of "NONE" gives the default history whatever the status. Otherwise an earlier failure
    // leaves the history as it is.
    if (morquet::isNoFile(name))
        setDefaultHistory(source, "WARNING: No GAIN HISTORY file specified");
    else if (*status == 0)
        cfaces::guarded(
            status, [&] { readHistory(source, *unit, place); },
            [](const std::exception& error) {
                // An error without text sets no message.
                if (*error.what()) jyv::error(error.what());
            });
    // The name changes only when the default history was set; otherwise the caller's text stays
    // untouched.
    if (source.file != name) cfaces::toPadded(source.file, gain_file, gain_file_length);
    cfaces::toPadded(source.date, date_text, date_text_length);
}

void gtgmap_(const int* unit, const char* cal_file, const int* nx, const int* ny, const int* bin,
             const int* start, const char* expected_instrume, const char* expected_ccnm, float* map,
             int* status, int cal_file_length, int instrume_length, int ccnm_length) {
    if (*status) return;
    const std::string name = fromPadded(cal_file, cal_file_length), fileLine = "File : " + name;
    const auto report = [&](const char* message) {
        jyv::error(message);
        jyv::echo(name);
        quvels::reportFitsStatus(*status);
    };
    cfaces::guarded(status, [&] {
        UnitFile file(*unit, name, READONLY, "");
        // The object ends with this block, but the file is needed on the unit below.
        file.keepOpen();
    });
    if (*status) return report("Error opening KZH calibration file");
    fitsfile* file = CUnit2FITS(*unit);
    compareKey(file, "INSTRUME", fromPadded(expected_instrume, instrume_length),
               "file seems to be for wrong instrument", fileLine, status);
    compareKey(file, "CCNM0001", fromPadded(expected_ccnm, ccnm_length),
               "cal. file seems to be wrong type", fileLine, status);
    // The image is read whole, row after row with x running fastest, which is the order blockSum
    // expects.
    std::vector<float> pixels(mapSize * mapSize);
    int anyNull = 0;
    fits_read_img_flt(file, 0, 1, mapSize * mapSize, 0, pixels.data(), &anyNull, status);
    if (*status) return report("Error reading KZH calibration file");
    // start counts from 1 and blockSum from 0. With a start of 1 and a bin of 4, the third mean of
    // a row begins at column 8. The sum is divided by the full bin area even at the edge, so a
    // block with 12 of its 16 pixels inside a map of ones gives 0.75.
    for (int j = 0; j < *ny; ++j)
        for (int i = 0; i < *nx; ++i)
            map[static_cast<long long>(j) * *nx + i] =
                blockSum(pixels, start[0] - 1LL + static_cast<long long>(i) * *bin,
                         start[1] - 1LL + static_cast<long long>(j) * *bin, *bin) /
                (static_cast<float>(*bin) * static_cast<float>(*bin));
    *status = morquet::closeUnit(*unit);
}
