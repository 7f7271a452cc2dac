/*
 * Reads small FITS tables into records that the caller provides. A reader first finds its columns
 * by name, then takes the rows in portions until readNext gives 0. Whatever goes wrong is thrown
 * as a Failure, which statusOf turns into messages and a status of 1. Only GetPhasConf has a
 * default to fall back on.
 */
#include "calibrationtables.h"

#include <algorithm>
#include <array>
#include <numeric>
#include <vector>

#include "highfits/reportedfile.h"
#include "highfits/tablereader.h"
#include "reports/reports.h"
#include "timedrows/rowinforce.h"
#include "vmqheaders.h"

using highfits::ReportedFile;
using highfits::TableReader;
using reports::Failure;
using reports::statusOf;
using reports::tell;

namespace {

// The chatter level of progress messages, and of a failure to close.
constexpr int details = 4;

// A file that can't be opened ends the reading, while one that IsVMQ_File doesn't recognize only
// brings a warning.
void checkOpened(const ReportedFile& file, const char* path) {
    if (!file) throw Failure().line("Unable to open\n").line("'%s' file.\n", path);
    tell(details, "Info: reading '%s' file.\n", path);
    if (!IsVMQ_File(file))
        tell(2, "Warning: `%s' is not a Vurko/VMQ file, task could work not properly\n", path);
}

// Reported at level 4 instead of the usual 2, but the reader still returns 1, even though its
// records are filled by then.
void close(ReportedFile& file, const char* path) {
    if (!file.close()) throw Failure(details).line("Unable to close\n").line("'%s' file.\n ", path);
}

void moveTo(ReportedFile& file, const char* extension, const char* path) {
    if (!file.moveTo(extension))
        throw Failure()
            .line("Unable to find  '%s' extension\n", extension)
            .line("in '%s' file.\n", path);
}

/// The places of columns that must be there.
template <std::size_t count>
std::array<int, count> findColumns(const TableReader& table, const char* const (&names)[count],
                                   const char* path,
                                   TableReader::Case letterCase = TableReader::Case::matters) {
    // Holds the places in the order of the names, which callers rely on when they unpack the
    // result. The first missing name ends the search.
    std::array<int, count> columns;
    for (std::size_t i = 0; i < count; ++i) {
        columns[i] = table.find(names[i], letterCase);
        if (columns[i] < 0)
            throw Failure()
                .line("'%s' column does not exist\n", names[i])
                .line("in '%s' file. \n", path);
    }
    return columns;
}

}  // namespace

int ReadCalSourcesFile(const char* path, CalSourceRecord* out, int hdu) {
    return statusOf("ReadCalSourcesFile", [&] {
        ReportedFile file(path);
        checkOpened(file, path);
        if (!file.moveTo(hdu))
            throw Failure().line("Unable to move in %d HDU\n", hdu).line("in '%s' file.\n", path);
        TableReader table(file);
        // The only reader that accepts the column names in any case.
        const auto [x, y, radius] =
            findColumns(table, {"DETX", "DETY", "R"}, path, TableReader::Case::isIgnored);
        // The row starts at 0 again with each portion, while source runs on: after a first portion
        // of 100 rows, row 0 of the next goes to out[100].
        for (int source = 0; const long rows = table.readNext();)
            for (long row = 0; row < rows; ++row, ++source) {
                out[source] = {table.whole(x, row), table.whole(y, row), table.whole(radius, row)};
                tell(details, "Info: Calibration source %d: DETX = %d DETY = %d R = %d\n", source,
                     out[source].detx, out[source].dety, out[source].r);
            }
        close(file, path);
    });
}

int ReadColFile(const char* path, fitsfile* fptr, WaveColumnRecord* out) {
    return statusOf("ReadColFile", [&] {
        // Starts from the HDU where the caller left the file; nothing is opened, moved or closed
        // here.
        TableReader table(fptr);
        // The names to the left must follow this list. The record has another order, with the
        // offset before the first column and the count, so the values are rearranged below.
        const auto [wave, amp, first, count, offset] =
            findColumns(table, {"WAVE", "Amp", "WM1stCol", "WMColNum", "OFFSET"}, path);
        while (const long rows = table.readNext())
            for (long row = 0; row < rows; ++row)
                *out++ = {table.whole(wave, row), table.whole(amp, row), table.whole(offset, row),
                          table.whole(first, row), table.whole(count, row)};
    });
}

int ReadThrFile(const char* path, int hdu, int vmqvsub, ThresholdRecord* out) {
    return statusOf("ReadThrFile", [&] {
        ReportedFile file(path);
        checkOpened(file, path);
        if (hdu == -1)
            moveTo(file, "VMQVSUB", path);
        else if (!file.moveTo(hdu))
            throw Failure().line("Unable to move in '%d' HDU\n", hdu).line("in '%s' file.\n", path);
        TableReader table(file);
        // Place 0 is the setting to look for; places 1 to 10 follow the record's fields, so a new
        // column must go to the same place in both.
        const auto columns =
            findColumns(table,
                        {"VMQVSUB", "PCEVENT", "PCSPLIT", "WTEVENT", "WTSPLIT", "PDEVENT",
                         "PDSPLIT", "PCEVTTHR", "PCSPLITTHR", "WTBIASTH", "PDBIASTH"},
                        path);
        while (const long rows = table.readNext())
            for (long row = 0; row < rows; ++row) {
                // The first row with this setting is taken, and later ones with the same setting
                // aren't read.
                if (table.whole(columns[0], row) != vmqvsub) continue;
                const auto value = [&](int i) { return table.whole(columns[i], row); };
                *out = {vmqvsub,  value(1), value(2), value(3), value(4), value(5),
                        value(6), value(7), value(8), value(9), value(10)};
                // Leaves the whole lambda with status 0, so the throw below is reached only if no
                // row matched; *out is then unchanged.
                return;
            }
        throw Failure()
            .line("threshold values not found for vmqvsub=%d\n", vmqvsub)
            .line("in '%s' file. \n", path);
    });
}

int GetPhasConf(const char* path, PhasConfRecord* out, int* isdefault, double time) {
    // The values 1 to 9 are put in *out before anything can fail, so the caller has them even when
    // the status is 1. *isdefault is set only on success.
    PhasConfRecord ordinary;
    std::iota(std::begin(ordinary.values), std::end(ordinary.values), 1);
    *out = ordinary;
    return statusOf("GetPhasConf", [&] {
        ReportedFile file(path);
        checkOpened(file, path);
        moveTo(file, "PHASCONF", path);
        TableReader table(file);
        const auto [start, values] = findColumns(table, {"TIME", "PHASCONF"}, path);
        // Nine elements are read from each row by index, so the column must have exactly as many.
        if (table.repeat(values) != std::size(ordinary.values))
            throw Failure()
                .line("The multiplicity of the %s column is: %d\n", "PHASCONF",
                      int(table.repeat(values)))
                .line("but should be: 9 \n");
        // Filled side by side: a place in times is also the place of its record.
        std::vector<double> times;
        std::vector<PhasConfRecord> records;
        while (const long rows = table.readNext())
            for (long row = 0; row < rows; ++row) {
                times.push_back(table.number(start, row));
                PhasConfRecord& record = records.emplace_back();
                for (unsigned i = 0; i < std::size(record.values); ++i)
                    record.values[i] = table.whole(values, row, i);
            }
        // Without a row in force *out keeps 1 to 9. The values themselves are compared afterwards,
        // so a row that holds just 1 to 9 also counts as the default.
        if (const auto row = timedrows::rowInForce(times, time)) *out = records[*row];
        close(file, path);
        *isdefault = std::ranges::equal(out->values, ordinary.values);
    });
}
