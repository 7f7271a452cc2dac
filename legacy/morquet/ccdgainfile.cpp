/*
 * Loads the gain history of a CCD camera into the shared blocks gain_history_, gain_history_time_
 * and cal_, from a FITS table or from built-in defaults. The entry point at the end hands a named
 * file to readGainFile, which picks a table, dates the file, sets the channel scale and passes the
 * rows on to be sorted, filled and stored. The table has to be picked first, because this sets
 * cal_.gain_corr_mode, which decides how many coefficients the later steps read and store. The
 * operation mode and the start and stop times must be in their blocks beforehand.
 */
#include <algorithm>
#include <array>
#include <cctype>
#include <cmath>
#include <string>
#include <string_view>
#include <vector>

#include "arithmetic/gridplace.h"
#include "gain.h"
#include "gaindefaults.h"
#include "unitfile.h"

using cfaces::fromPadded;
using morquet::Failure;
using morquet::findKey;
using morquet::gainMargin;
using morquet::GainSource;
using morquet::require;
using morquet::requireKey;
using morquet::UnitFile;

namespace {

constexpr int ccdCount = 4;

struct Format {
    const char* extension;
    int ccdsOn;  ///< 0 for any number
};
// The first row fits whatever number of CCDs is on, so moveToUsualTable searches from the second
// row and keeps the first as its fallback.
constexpr Format formats[] = {{"PH2PI_T1", 0}, {"PH2PI2M1", 1}, {"PH2PI2M2", 2}, {"PH2PI2M4", 4}};

// Both entries hold the same coefficients, so the gain does not change with time. They lie at
// tstart - 100 and tstart, which keeps their times apart. The first three coefficients of each CCD
// are written and the others keep what they held.
void setDefaultHistory(GainSource& source, const std::string& reason) {
    GainHistoryBlock& history = gain_history_;
    history.n_entries = 2;
    gain_history_time_.entry_time[0] = start_stop_.tstart - 100;
    gain_history_time_.entry_time[1] = start_stop_.tstart;
    constexpr float gain[] = {3.5608187F, 0, -9.468477e-06F};
    for (auto& coefficients : history.ccd_coef)
        for (int k = 0; k < 3; ++k) std::fill_n(coefficients[k], 2, gain[k]);
    cal_.gain_corr_mode = -1;
    morquet::announceNoHistory(source, reason);
}

/// Goes to the table for the number of CCDs that are on; gives its number of rows.
int moveToUsualTable(UnitFile& file) {
    // With two CCDs on, this looks for PH2PI2M2 and sets mode 2; where that table is not found, it
    // takes PH2PI_T1 and mode 0. With 0 or 3 CCDs on, no row fits and the search ends in a
    // failure.
    const int ccds = operation_mode_.n_ccds_on;
    const auto format = std::find_if(std::begin(formats) + 1, std::end(formats),
                                     [&](const Format& each) { return each.ccdsOn == ccds; });
    if (format == std::end(formats)) throw Failure(1, "Unable to decifer CCD MODE");
    cal_.gain_corr_mode = ccds;
    // A result other than zero means that the table was not reached. Only then is the general one
    // tried, and a failure there is final.
    if (morquet::moveToTable(file, format->extension)) {
        require(morquet::moveToTable(file, formats[0].extension),
                "Error moving to PH2PI extension");
        cal_.gain_corr_mode = 0;
    }
    return morquet::countRows(file, "Error moving to PH2PI extension");
}

// The caller has picked the extension here, so its EXTNAME must show that it suits the data:
// PH2PI2M2 is refused with four CCDs on, while PH2PI_T1 passes for any number and gives mode 0.
int moveToNamedTable(UnitFile& file) {
    if (file.extension() < 1) throw Failure(1, "Primary array not supported");
    const int rows = file.moveToTable(file.extension(), "Error moving to requested extension",
                                      "File extension type not supported");
    const std::string unknown = "Unknown extension type for CTI calibration";
    std::string name;
    requireKey(file, "EXTNAME", name, unknown);
    const auto format = std::find_if(std::begin(formats), std::end(formats),
                                     [&](const Format& each) { return name == each.extension; });
    if (format == std::end(formats)) throw Failure(1, unknown);
    if (format->ccdsOn && format->ccdsOn != operation_mode_.n_ccds_on)
        throw Failure(1, "Clocking mode mismatch between data and calibration");
    cal_.gain_corr_mode = format->ccdsOn;
    return rows;
}

/// The date in a name such as "wqjph2pi_140795.fits", where it has one.
std::string dateOfName(const std::string& name) {
    // substr throws for a start beyond the end, so the start is limited to the length. A short
    // name then gives an empty date, which fails the test below.
    const std::string_view date =
        std::string_view(name).substr(std::min<std::size_t>(9, name.size()));
    // Only the form is tested: six digits followed by .fits, with any text behind. Whether the
    // digits make a real day and month is not checked.
    const bool isDated = name.starts_with("wqjph2pi_") && date.size() >= 11 &&
                         date.substr(6, 5) == ".fits" &&
                         std::all_of(date.begin(), date.begin() + 6,
                                     [](unsigned char c) { return std::isdigit(c); });
    if (!isDated) return "QUIRN name with date : " + name;
    const std::string day(date.substr(0, 2)), month(date.substr(2, 2)), year(date.substr(4, 2));
    // Two digits compare as text just as they do as numbers. So 140795 gives 1995-07-14, while
    // 140703 gives 2003-07-14.
    return (year < "70" ? "20" : "19") + year + "-" + month + "-" + day + "  (from QUIRN name)";
}

// Versions count from 1 in this order, so a further one belongs at the end.
constexpr const char* versionDates[] = {"1995-07-14", "1996-02-29", "1997-03-11",
                                        "2001-02-13", "2001-04-01", "2003-02-13"};

// The check keeps the index inside the table: version 3 gives 1997-03-11, while 0 or 7 gives a
// text and no failure.
std::string dateOfVersion(int version) {
    if (version < 1 || version > std::ssize(versionDates))
        return "Unavailable (Version keyword value?)";
    return std::string(versionDates[version - 1]) + " (from Version keyword)";
}

// A FILENAME key wins over the other sources. Without it, transform types 0 and 1 are told apart
// by whether RAN_SEED is there, whatever its value, and later types go by VERSION. An absent key
// is no failure, since each path ends in some text.
std::string findDate(fitsfile* table, int transformType) {
    const std::string message = "Error getting version number";
    std::string name, seed;
    if (findKey(table, "FILENAME", name, message)) return dateOfName(name);
    if (transformType < 2)
        return findKey(table, "RAN_SEED", seed, message) ? "1994-07-28 - first official version"
                                                         : "1994-06-09 - preliminary version";
    int version = 0;
    return findKey(table, "VERSION", version, message) ? dateOfVersion(version)
                                                       : "1996-02-29 (estimated from file format)";
}

int readTransformType(fitsfile* table) {
    int type = 0;
    requireKey(table, "XFORMTYP", type, "WQJ PI transform type not known :    0");
    // Types 0 to 4 pass. findDate splits them at 2, and CoefficientReader treats 4 apart from the
    // others.
    if (type < 0 || type > 4) throw Failure(1, "Error getting version number");
    return type;
}

// Begins the column and key names of one camera: for instrument 1, CCD 2 has the column S0C2 and
// the key S0C2GAIN.
std::string cameraPrefix() { return operation_mode_.instrument == 1 ? "S0C" : "S1C"; }

void readOriginalGains(fitsfile* table) {
    for (int ccd = 0; ccd < ccdCount; ++ccd)
        requireKey(table, cameraPrefix() + std::to_string(ccd) + "GAIN",
                   gain_history_.chip_orig_gain[ccd], "Error getting original gain of chips");
}

// A nominalGain of zero or more replaces the file's own, and a negative one selects NOM_GAIN. The
// key must be there in both cases, as it is read before the choice. A gain of 3.65 is stored as
// 0.00365.
void setChannels(fitsfile* table, float nominalGain, float offset) {
    float ownGain = 0;
    requireKey(table, "NOM_GAIN", ownGain, "Failed to read nominal WQJ gain");
    cal_.pi_gain_kev = (nominalGain >= 0 ? nominalGain : ownGain) / 1000;
    cal_.pi_offset = offset;
    const auto setBreaks = [](float pha1, float pha2, int pi1, int pi2) {
        cal_.pha_break1 = pha1;
        cal_.pha_break2 = pha2;
        cal_.pi_break1 = pi1;
        cal_.pi_break2 = pi2;
    };
    // Data modes other than 2 and 3 leave the breaks as they were.
    if (operation_mode_.data_mode == 2) setBreaks(1024, 1536, 1023, 2046);
    if (operation_mode_.data_mode == 3) setBreaks(4096, 4096, 4096, 4096);
}

using Coefficients = std::array<float, 8>;

struct Entry {
    double time;
    std::array<Coefficients, ccdCount> coefficients;
};

// One undefined coefficient makes the whole set unknown. fillGaps then replaces all eight, so a
// set does not mix its own values with those of its neighbours.
bool isKnown(const Coefficients& coefficients) {
    return std::ranges::none_of(coefficients, [](float x) { return std::isnan(x); });
}

/// How many of the coefficients are stored. The files with seven leave out the third, an exponent.
int storedCoefficients() { return cal_.gain_corr_mode == 0 ? 6 : 8; }

/// Reads the coefficients of a row, in the order of the PI conversion.
class CoefficientReader {
public:
    // The general table, mode 0, has six coefficients whatever the type. In the others, transform
    // type 4 has eight and the remaining types have seven. The count is fixed here, so
    // cal_.gain_corr_mode must be set before a reader is made.
    CoefficientReader(fitsfile* table, int transformType)
        : table_(table),
          count_(storedCoefficients() == 8 && transformType != 4 ? 7 : storedCoefficients()) {
        for (int ccd = 0; ccd < ccdCount; ++ccd) {
            const std::string number = std::to_string(ccd);
            columns_[ccd] = morquet::requireColumn(table, cameraPrefix() + number,
                                                   "SnC" + number + " column do not exist");
        }
    }

    void read(long long row, Entry& entry, int* status) const {
        for (int ccd = 0; ccd < ccdCount; ++ccd) {
            // NAN is passed for undefined cells, and isKnown looks for it later.
            auto cell = fitscalls::readCell<float>(table_, columns_[ccd], row, count_, NAN, status);
            if (*status) return;
            // The exponent left out becomes 1: seven values a, b, c and so on turn into a, b, 1,
            // c, which gives the later ones the same places as in a row of eight.
            if (count_ == 7) cell.insert(cell.begin() + 2, 1);
            // Six values fill the first six places, and the last two stay at the zeros that the
            // entry began with.
            std::ranges::copy(cell, entry.coefficients[ccd].begin());
        }
    }

private:
    fitsfile* table_;
    int count_;
    std::array<int, ccdCount> columns_{};
};

/// Where a CCD's coefficients are undefined, it takes them from the nearest entries that have them.
/// One that no entry tells of, such as a dead one, gets zeros.
void fillGaps(std::vector<Entry>& entries, int ccd) {
    // The two lists run in parallel and are complete before a gap is filled, so that filled values
    // do not serve as a source for other gaps.
    std::vector<double> times;
    std::vector<Coefficients> known;
    for (const Entry& entry : entries)
        if (isKnown(entry.coefficients[ccd])) {
            times.push_back(entry.time);
            known.push_back(entry.coefficients[ccd]);
        }
    for (Entry& entry : entries) {
        Coefficients& own = entry.coefficients[ccd];
        if (isKnown(own)) continue;
        // The zeros come first so that they also replace the NaN of a CCD that is known nowhere,
        // for which there are no times to search.
        own = {};
        if (known.empty()) continue;
        const gridplace::Place place = gridplace::placeIn(times, entry.time);
        for (std::size_t k = 0; k < own.size(); ++k)
            own[k] = static_cast<float>(place.between(known[place.low][k], known[place.high][k]));
    }
}

/// The rows that tell of any CCD, in the order of their times.
std::vector<Entry> readRows(fitsfile* table, int transformType, int rows) {
    const int column = morquet::requireColumn(table, "TIME", "TIME column do not exist");
    int status = 0;
    const auto times = fitscalls::readCells<double>(table, column, 1, rows, NAN, &status);
    if (status) morquet::failAloud(status, "Cannot get TSTART");
    const CoefficientReader coefficients(table, transformType);
    std::vector<Entry> entries;
    for (int row = 0; row < rows; ++row) {
        Entry entry{times[row], {}};
        // FITS rows count from 1. A failure stays in status through the loop and is raised behind
        // it, before the entries are put to use.
        coefficients.read(row + 1, entry, &status);
        // One known CCD is enough to keep a row. A time that is undefined or infinite drops it, as
        // it has no usable place in the order.
        if (std::isfinite(entry.time) && std::ranges::any_of(entry.coefficients, isKnown))
            entries.push_back(entry);
    }
    require(status, "Error reading gain history file column data.");
    // useEntries takes the first and the last entry, so an empty list must not get that far.
    if (entries.empty()) morquet::failAloud(BAD_ROW_NUM, "Cannot get TSTART");
    // This must come before fillGaps, which searches the times as a rising list. Rows of equal
    // time keep their order in the file.
    std::ranges::stable_sort(entries, {}, &Entry::time);
    for (int ccd = 0; ccd < ccdCount; ++ccd) fillGaps(entries, ccd);
    return entries;
}

/// Adds an entry behind the events from the trend of the last two. False when they give none.
bool extrapolate(int coefficients) {
    GainHistoryBlock& history = gain_history_;
    double* const times = gain_history_time_.entry_time;
    const int next = history.n_entries;
    // Fewer than two entries count as a span of 0. Two last entries of equal time give 0 as well
    // and would lead to a division by zero; the negated test also refuses NaN.
    const double span = next < 2 ? 0 : times[next - 1] - times[next - 2];
    if (!(span > 0)) return false;
    morquet::requireCapacity(next + 1);
    constexpr double behindEvents = 32;
    times[next] = start_stop_.tstop + behindEvents;
    // With entries at 100 and 200 and tstop at 300, the new one lies at 332 and share is 132 / 100
    // = 1.32. A coefficient that went from 1.0 to 1.1 goes on to 1.1 + 1.32 * 0.1 = 1.232.
    const auto share = static_cast<float>((times[next] - times[next - 1]) / span);
    for (auto& ofCcd : history.ccd_coef)
        for (int k = 0; k < coefficients; ++k)
            ofCcd[k][next] = ofCcd[k][next - 1] + share * (ofCcd[k][next - 1] - ofCcd[k][next - 2]);
    ++history.n_entries;
    return true;
}

/// Up to the first entry that lies a minute behind the events.
void storeEntries(const std::vector<Entry>& entries, bool isConstant) {
    int& count = gain_history_.n_entries;
    count = 0;
    for (const auto& [time, coefficients] : entries) {
        morquet::requireCapacity(count + 1);
        gain_history_time_.entry_time[count] = time;
        for (int ccd = 0; ccd < ccdCount; ++ccd)
            for (int k = 0; k < storedCoefficients(); ++k)
                gain_history_.ccd_coef[ccd][k][count] = coefficients[ccd][k];
        ++count;
        // The test follows the storing, so that the entry behind the events is still included. A
        // constant gain needs just the first entry.
        if (isConstant || time >= start_stop_.tstop + gainMargin) break;
    }
}

// Chooses between the entries, the entries with a trend, and the defaults. A start shortly before
// the first entry is accepted: with a margin of 60 and a first entry at 1000, 950 passes and 930
// does not. Where the events also outlast the entries, 950 leads to the defaults too.
void useEntries(const std::vector<Entry>& entries, GainSource& source, bool isConstant) {
    const auto [start, stop] = start_stop_;
    const double first = entries.front().time, last = entries.back().time;
    const bool endsEarly = !isConstant && stop > last + gainMargin;
    if (first - gainMargin > start || (endsEarly && first > start)) {
        const std::string reason = "WARNING: Event start time preceeds gain history file";
        jyv::echo(reason);
        return setDefaultHistory(source, reason);
    }
    if (endsEarly) {
        jyv::echo("WARNING: Event end time not covered by gain history file");
        jyv::echo("WARNING: extrapolating gain/CTI trend");
    }
    // If the entries end early, none of them reaches the time at which storeEntries stops. All are
    // stored then, and the last two are those whose trend extrapolate continues.
    storeEntries(entries, isConstant);
    if (endsEarly && !extrapolate(storedCoefficients())) {
        const std::string reason = "WARNING: Cannot extrapolate, PI channel not filled.";
        jyv::echo(reason);
        setDefaultHistory(source, reason);
    }
}

struct Choices {
    float nominalGain, offset;
    bool isConstant;
};

void readGainFile(GainSource& source, int unit, const Choices& choices) {
    UnitFile file(unit, source.file, READONLY, "Unable to open GAIN HISTORY file: " + source.file);
    const int rows = file.namesExtension() ? moveToNamedTable(file) : moveToUsualTable(file);
    const int transformType = readTransformType(file);
    // Set before the rows are read, so the caller receives the date even if a later step fails.
    source.date = findDate(file, transformType);
    if (cal_.gain_corr_mode > 0) readOriginalGains(file);
    setChannels(file, choices.nominalGain, choices.offset);
    useEntries(readRows(file, transformType, rows), source, choices.isConstant);
}

}  // namespace

void read_wqj_gain_file_(char* gain_file, const int* unit, char* date_text,
                         const float* nominal_gain, const float* pi_offset_kev,
                         const int* first_entry_only, int* status, int gain_file_length,
                         int date_text_length) {
    const std::string name = fromPadded(gain_file, gain_file_length);
    GainSource source{name};
    // Without a file the defaults are set whatever the incoming status is. With one, a status
    // other than zero skips the reading.
    if (morquet::isNoFile(name))
        setDefaultHistory(source, "WARNING: No GAIN HISTORY file specified");
    else if (*status == 0)
        cfaces::guarded(
            status,
            [&] {
                readGainFile(source, *unit,
                             {*nominal_gain, *pi_offset_kev, *first_entry_only != 0});
            },
            [](const std::exception& error) {
                jyv::error(error.what());
                // Replaces the mode that the choice of a table may have set before the failure.
                cal_.gain_corr_mode = -1;
            });
    // The name goes back only if it has changed, whereas the date is written in each case, also
    // after a failure.
    if (source.file != name) cfaces::toPadded(source.file, gain_file, gain_file_length);
    cfaces::toPadded(source.date, date_text, date_text_length);
}
