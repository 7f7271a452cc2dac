/*
 * Turns a gain file into one block of C records and looks up the entry for a pixel at a time. A
 * path is tried as a FITS table, read through GainTable, and then as a text; both ways yield the
 * same Gains, which pack() copies into a single allocation. Errors travel inside as exceptions and
 * stop at zhv_gain_file_read(), which prints them and hands on a status.
 */
#include "gainfile.h"

#include <fitsio.h>

#include <array>
#include <cerrno>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <exception>
#include <fstream>
#include <string>
#include <vector>

#include "cfaces/cfaces.h"
#include "eventbank/tablecolumns.h"
#include "libzwutils_2.7/inputfile.h"
#include "modulework/modulework.h"

const char zhv_gain_version[] = "1.7";

using cfaces::Failure;
using modulework::formatted;

namespace {

const char* const name = "zhv_gain";
constexpr int pixels = 32, highestPower = 8, undefined = -1;

struct Entry {
    zhv_gain gain{};
    std::array<double, highestPower + 1> coefficients{};
};

struct Gains {
    // Holds for text files, which have no keyword to tell it; a table replaces it with PI_ESCAL.
    double energyScale = 0.5;
    std::vector<Entry> entries;
};

/// What a call of CFITSIO says when it fails.
void check(int status, const std::string& call, const std::string& place = "") {
    if (status)
        throw Failure(status, formatted("%s failed%s (%d)", call.c_str(), place.c_str(), status));
}

// The constructor must find the table and its columns before read() goes over the rows. Since
// read() moves the gains out, an object serves for one reading.
class GainTable {
public:
    explicit GainTable(fitsfile* file) : file_(file) {
        selectTable();
        gains_.energyScale = keyword("PI_ESCAL");
        fitscalls::convertColumns(file, {"START", "STOP"}, "s");
        for (std::size_t i = 0; i < std::size(required); ++i)
            check(findColumn(required[i], numbers_[i]),
                  formatted("fits_get_colnum('%s')", required[i]));
        // A missing NP is no failure yet: its status is kept until a row with METHOD 0 needs the
        // column. Missing P columns are let pass, and their coefficients stay 0.
        degreeStatus_ = findColumn("NP", degree_);
        for (int i = 0; i <= highestPower; ++i)
            findColumn("P" + std::to_string(i), coefficients_[i]);
    }

    Gains read() {
        int status = 0;
        const long long rows = fitscalls::countRows(file_, &status);
        check(status, "fits_read_key('NAXIS2')");
        for (long long row = 1; row <= rows; ++row) gains_.entries.push_back(readRow(row));
        return std::move(gains_);
    }

private:
    static constexpr const char* required[] = {"START", "STOP", "PIXEL", "METHOD"};

    void selectTable() {
        int number = 0, status = 0;
        fits_get_hdu_num(file_, &number);
        // The primary HDU can't hold a table, so the first extension is taken; a file already
        // opened at another HDU stays there.
        if (number == 1) fits_movabs_hdu(file_, 2, nullptr, &status);
        check(status, "fits_movabs_hdu()");
    }

    double keyword(const char* key) {
        int status = 0;
        const auto value = fitscalls::readKey<double>(file_, key, &status);
        check(status, formatted("fits_read_key('%s')", key));
        return *value;
    }

    int findColumn(const std::string& column, int& number) {
        int status = 0;
        number = zhvevents::columnNumber(file_, column, &status);
        return status;
    }

    /// A missing column gives 0.
    template <typename T>
    void readCell(int column, long row, T& value, const char* call) {
        // A null double becomes NaN, which fails each comparison: an entry with a null START or
        // STOP never matches, and evaluate() notices a null coefficient within the degree.
        const T ifNull = std::is_same_v<T, int> ? undefined : NAN;
        int status = 0;
        if (column == 0) return;
        const auto cell = fitscalls::readCells<T>(file_, column, row, 1, ifNull, &status);
        check(status, call, formatted(" at irow=%ld", row));
        value = cell.front();
    }

    Entry readRow(long row) {
        Entry entry;
        const char* const call = "fits_read_col()";
        readCell(numbers_[0], row, entry.gain.start, call);
        readCell(numbers_[1], row, entry.gain.stop, call);
        readCell(numbers_[2], row, entry.gain.pixel, call);
        if (entry.gain.pixel == undefined) return entry;
        readCell(numbers_[3], row, entry.gain.method, call);
        if (entry.gain.method == 0) check(degreeStatus_, "fits_get_colnum('NP')");
        readCell(degree_, row, entry.gain.np, "fits_read_col('NP')");
        // A null NP arrives as -1 and fails here too. The upper bound keeps evaluate() within the
        // nine coefficients.
        if (entry.gain.np < 0 || entry.gain.np > highestPower)
            throw Failure(-1, formatted("invalid NP=%d at irow=%ld (%d)", entry.gain.np, row, 0));
        for (int i = 0; i <= highestPower; ++i)
            readCell(coefficients_[i], row, entry.coefficients[i], "fits_read_col('Pn')");
        return entry;
    }

    fitsfile* file_;
    Gains gains_;
    int numbers_[std::size(required)] = {};
    int degree_ = 0, degreeStatus_ = 0;
    int coefficients_[highestPower + 1] = {};
};

bool isComment(const std::string& line) {
    // In an empty line, line[0] is a terminating zero, which strchr() would find; without the
    // first test a blank line would pass for a comment. So it reaches parseLine() and fails there.
    return !line.empty() && std::strchr("!#%;", line[0]) != nullptr;
}

Entry parseLine(const std::string& line, int pixel) {
    Entry entry;
    double* const p = entry.coefficients.data();
    // The values go to P1 and up while P0 stays 0, and their count gives the degree: "5 0.5 0.01"
    // makes count 3, so np is 2 with p[1]=0.5 and p[2]=0.01. Start and stop stay 0, which means
    // valid at any time.
    const int count =
        std::sscanf(line.c_str(), "%d%lf%lf%lf%lf", &entry.gain.pixel, &p[1], &p[2], &p[3], &p[4]);
    if (count < 1 || entry.gain.pixel != pixel)
        throw Failure(-1, "invalid gain parameters at\n" + line);
    entry.gain.np = count - 1;
    return entry;
}

Gains readTextFile(const char* path) {
    std::ifstream file(path);
    if (!file)
        throw Failure(errno ? errno : EIO, formatted("fopen('%s') failed (%d)", path, errno));
    Gains gains;
    std::string line;
    // The number of entries so far is the pixel expected next, so lines must come in order from 0
    // to 31. Whatever follows the last is not read.
    while (gains.entries.size() < pixels) {
        const int pixel = gains.entries.size();
        if (!std::getline(file, line))
            throw Failure(-1, formatted("fgets() failed for PIXEL=%d", pixel));
        if (!isComment(line)) gains.entries.push_back(parseLine(line, pixel));
    }
    return gains;
}

Gains readFile(const char* path) {
    zwutils::InputFile file(path);
    if (file.status == 0) return GainTable(file.handle).read();
    std::fprintf(stderr, "%s: fits_open_file('%s') failed (%d)\n    reading as a text file ...\n",
                 name, path, file.status);
    fits_clear_errmsg();
    return readTextFile(path);
}

/// Puts all into one block: the record, the entries, their coefficients, the name.
zhv_gains* pack(const Gains& gains, const char* path) {
    const std::size_t count = gains.entries.size(), coefficients = sizeof Entry().coefficients,
                      nameSize = std::strlen(path) + 1;
    char* const block = static_cast<char*>(
        std::malloc(sizeof(zhv_gains) + count * (sizeof(zhv_gain) + coefficients) + nameSize));
    if (!block) throw Failure(-1, formatted("malloc() failed for ZHV_GAINS (nrow=%zu)", count));
    auto* const result = reinterpret_cast<zhv_gains*>(block);
    auto* const entries = reinterpret_cast<zhv_gain*>(result + 1);
    // The name comes last since its length is arbitrary and would spoil the alignment of doubles
    // behind it. Entry 2 has its coefficients from values + 18.
    auto* const values = reinterpret_cast<double*>(entries + count);
    char* const filename = reinterpret_cast<char*>(values) + count * coefficients;
    for (std::size_t i = 0; i < count; ++i) {
        double* const p = values + i * (highestPower + 1);
        std::memcpy(p, gains.entries[i].coefficients.data(), coefficients);
        entries[i] = gains.entries[i].gain;
        entries[i].p = p;
    }
    std::memcpy(filename, path, nameSize);
    *result = {filename, gains.energyScale, static_cast<int>(count), entries};
    return result;
}

void setStatus(int* status, int value) {
    if (status) *status = value;
}

}  // namespace

zhv_gains* zhv_gain_file_read(const char* path, int* status) {
    zhv_gains* result = nullptr;
    int failed = 0;
    cfaces::guarded(
        &failed, [&] { result = pack(readFile(path), path); },
        [](const std::exception& error) { std::fprintf(stderr, "%s: %s\n", name, error.what()); });
    // On success status is left as it was, so a caller who tests it must set it to 0 first.
    if (failed) setStatus(status, failed);
    return result;
}

const zhv_gain* zhv_gain_param_get(const zhv_gains* gains, int pixel, double time, int* status) {
    if (!gains) {
        std::fprintf(stderr, "%s: param_get(): ZHV_GAINS gs == NULL\n", name);
        setStatus(status, -1);
        return nullptr;
    }
    // Entries are tried in file order and the first fit wins, so where two periods share a
    // boundary, the earlier row answers for that moment.
    for (const zhv_gain* gain = gains->gains; gain != gains->gains + gains->n; ++gain) {
        const bool isLasting = gain->start == 0 && gain->stop == 0;
        if (gain->pixel == pixel && (isLasting || (gain->start <= time && time <= gain->stop)))
            return gain;
    }
    std::fprintf(stderr, "%s: param_get(): no valid entry for pixel=%d, t=%.3f\n", name, pixel,
                 time);
    setStatus(status, 1);
    return nullptr;
}
