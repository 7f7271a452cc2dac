/*
 * Turns maps of bad pixels into rows of a BADPIX extension. rowsOf joins equal neighbours into
 * runs, and appendTable writes such rows as a new extension. UpdateBPExt instead extends an
 * existing one: it first removes from the map what the input lists, then copies the input and
 * appends the rest. It therefore changes the caller's map, while the other routines only read it.
 * The order of the six columns is shared by addColumns, cellsOf and ListedPixels, and must be
 * changed in all of them together.
 */
#include <algorithm>
#include <array>
#include <iterator>

#include "badpixels.h"
#include "fitscalls/fitscalls.h"
#include "highfits/fitsheader.h"
#include "highfits/tablereader.h"
#include "removal.h"
#include "reports/reports.h"
#include "rows.h"
#include "vmqmisc/texts.h"

using highfits::TableReader;
using reports::Failure;
using reports::statusOf;
using vmqbpfunc::Row;

namespace {

constexpr int pixelType = 1, segmentType = 2;
// The width of the BADFLAG column, 16X.
constexpr int flagBits = 16;

void addColumns(FitsHeader* header, BintableInfo* table) {
    constexpr int place = columnUnit | columnMinimum | columnMaximum;
    // Stored as the column's legal range, so that RAWX gets TLMAX1 = 599.
    constexpr std::int64_t lowest = 0, highest = BADPIX_SIZE - 1;
    const char *unit = "pixel", *unitComment = "physical unit of field";
    AddColumn(header, table, "RAWX", "X position of photon in telemetry", "1I", place, unit,
              unitComment, lowest, highest);
    AddColumn(header, table, "RAWY", "Y position of photon in telemetry", "1I", place, unit,
              unitComment, lowest, highest);
    AddColumn(header, table, "Amp", "Readout node number", "1I", 0);
    AddColumn(header, table, "TYPE", "type of bad pixels", "1I", 0);
    AddColumn(header, table, "YEXTENT", "lenght of badpixels occurence along the CCD", "I", 0);
    AddColumn(header, table, "BADFLAG", "Bad Pixel flag", "16X", 0);
}

/// In the order of the columns.
std::array<int, 6> cellsOf(const Row& row) {
    return {row.rawx, row.rawy, row.amplifier, row.type, row.extent, row.flags};
}

// Returns 0 or 1 and leaves the message to the caller. The row count must be known before the
// header is begun, and the columns must be declared before table.data can be filled.
int appendTable(fitsfile* file, const std::vector<Row>& rows, const char* name) {
    BintableInfo table;
    FitsHeader header = NewBintableHeader(unsigned(rows.size()), &table);
    AddCard(&header, "EXTNAME", valueText, name, "name of this binary table extension");
    addColumns(&header, &table);
    char date[FLEN_VALUE] = "";
    GetGMTDateTime(date);
    AddCard(&header, "DATE", valueText, date, "FITS file creation date");
    EndBintableHeader(&header, &table);
    for (std::size_t row = 0; row < rows.size(); ++row) {
        const auto cells = cellsOf(rows[row]);
        // 16X takes two bytes, just as 1I does, so the flags can be stored like the other cells.
        for (std::size_t column = 0; column < cells.size(); ++column)
            static_cast<std::int16_t*>(table.data[column])[row] = std::int16_t(cells[column]);
    }
    // No rows are written if the header failed. The release below happens in both cases.
    const bool isWritten = FinishBintableHeader(file, &header, &table) == 0 &&
                           WriteFastBintable(file, &table, long(rows.size()), 1) >= 0;
    ReleaseBintable(&header, &table);
    return isWritten ? 0 : 1;
}

/// The columns of a BADPIX extension that was read.
struct ListedPixels {
    explicit ListedPixels(const TableReader& table) {
        constexpr const char* names[] = {"RAWX", "RAWY", "Amp", "TYPE", "YEXTENT", "BADFLAG"};
        // The last name, BADFLAG, is looked up as flags, the others as numbers.
        for (std::size_t i = 0; i < columns.size(); ++i) {
            const auto kind =
                i + 1 < columns.size() ? TableReader::Kind::number : TableReader::Kind::flags;
            columns[i] = table.find(names[i], TableReader::Case::isIgnored, kind);
            if (columns[i] < 0)
                throw Failure().line("UpdateBPExt: '%s' column does not exist.\n", names[i]);
        }
    }

    Row row(const TableReader& table, long row) const {
        const auto cell = [&](int i) { return table.whole(columns[i], row); };
        return {cell(0), cell(1), cell(2), cell(3), cell(4), table.flags(columns[5], row)};
    }

    // Counted from 0; appendRows adds 1 for CFITSIO, which counts columns from 1.
    std::array<int, 6> columns;
};

/// Removes what a row lists.
void removeListed(BadPixelMap map, const Row& row) {
    const auto isInside = [](int place) { return place >= 0 && place < BADPIX_SIZE; };
    // A row outside the map, such as RAWX 600 or RAWY -1, is passed over and not refused, since it
    // can't match an entry.
    if (!isInside(row.rawx) || !isInside(row.rawy)) return;
    BadPixel** pixels = map[row.rawx];
    // A single pixel goes whatever its flags are; only segments compare them.
    if (row.type == pixelType) vmqbpfunc::remove(pixels[row.rawy]);
    if (row.type != segmentType) return;
    // The extent is capped before the addition, so a huge one can't overflow. RAWY 590 with extent
    // 30000 gives 590 + 600, which is then cut to 600.
    const int end = std::min(row.rawy + std::min(row.extent, int(BADPIX_SIZE)), int(BADPIX_SIZE));
    for (int y = row.rawy; y < end; ++y) {
        // A segment ends at the first pixel that is good or has other flags, and the rest stays in
        // the map. The cast matters for the highest bit: a stored flag of -32768 has to equal
        // 32768 in the row.
        if (!pixels[y] || static_cast<unsigned short>(pixels[y]->flag) != row.flags) return;
        vmqbpfunc::remove(pixels[y]);
    }
}

// Returns the column positions because the copied extension has the same ones, and appendRows
// needs them.
ListedPixels removeListed(fitsfile* in, BadPixelMap map, int amplifier) {
    TableReader table(in);
    const ListedPixels listed(table);
    if (table.rowCount() == 0)
        throw Failure(4)
            .line("UpdateBPExt: bad pixels table of the\n")
            .line("UpdateBPExt: input file is empty.\n");
    while (const long rows = table.readNext())
        for (long i = 0; i < rows; ++i) {
            const Row row = listed.row(table, i);
            // Checked for every row, so a wrong amplifier stops the update even if the row would
            // not concern this map.
            if (row.amplifier != 1 && row.amplifier != 2)
                vmqbpfunc::refuseAmplifier("UpdateBPExt", row.amplifier);
            if (row.amplifier == amplifier) removeListed(map, row);
        }
    return listed;
}

/// Flags may be bits, the highest first, or a number.
void writeFlags(fitsfile* file, int column, LONGLONG row, int flags, int* status) {
    int type = 0;
    long width = 0;
    fits_get_coltype(file, column, &type, &width, nullptr, status);
    // A plain number column takes the flags as they are.
    if (type != TBIT) {
        fits_write_col(file, TINT, column, row, 1, 1, &flags, status);
        return;
    }
    char bits[flagBits];
    // A narrower field keeps the lowest flags. Flags 9 set elements 12 and 15 of 16, or 4 and 7 of
    // 8.
    const int count = int(std::min<long>(width, flagBits));
    for (int i = 0; i < count; ++i) bits[i] = char(flags >> (count - 1 - i) & 1);
    fits_write_col_bit(file, column, row, 1, count, bits, status);
}

/// Other columns of the new rows become 0.
int appendRows(fitsfile* file, const std::vector<Row>& rows, const ListedPixels& listed) {
    LONGLONG last = 0;
    int status = 0;
    // CFITSIO calls do nothing once status is set, so one check by the caller covers the whole
    // sequence.
    fits_get_num_rowsll(file, &last, &status);
    fits_insert_rows(file, last, LONGLONG(rows.size()), &status);
    for (const Row& row : rows) {
        // Rows count from 1: after 5 old rows the first new one is 6.
        ++last;
        const auto cells = cellsOf(row);
        // Leaves out the last cell, the flags, which may need writing as bits.
        for (std::size_t i = 0; i + 1 < cells.size(); ++i) {
            int cell = cells[i];
            fits_write_col(file, TINT, listed.columns[i] + 1, last, 1, 1, &cell, &status);
        }
        writeFlags(file, listed.columns.back() + 1, last, row.flags, &status);
    }
    return status;
}

}  // namespace

std::vector<Row> vmqbpfunc::rowsOf(const BadPixelMap map, int amplifier) {
    std::vector<Row> rows;
    for (int x = 0; x < BADPIX_SIZE; ++x) {
        for (int y = 0; y < BADPIX_SIZE; ++y) {
            if (!map[x][y]) continue;
            // Moves y to the end of the run, and the outer loop then steps past it. Flags 1, 1, 3
            // at RAWY 10 to 12 give a segment at 10 with extent 2 and a single pixel at 12. Type
            // and extent come from the run alone, not from those stored in the pixels. A run can't
            // cross into the next RAWX.
            const int start = y, flag = map[x][y]->flag;
            while (y + 1 < BADPIX_SIZE && map[x][y + 1] && map[x][y + 1]->flag == flag) ++y;
            rows.push_back({x, start, amplifier, y == start ? pixelType : segmentType,
                            y - start + 1, static_cast<unsigned short>(flag)});
        }
    }
    return rows;
}

int BadpixBintable(fitsfile* fp, BadPixelMap amp1, BadPixelMap amp2, const char* extname) {
    return statusOf("BadpixBintable", [&] {
        std::vector<Row> rows = vmqbpfunc::rowsOf(amp1, 1);
        // Rows of amplifier 1 come first, then those of amplifier 2.
        std::ranges::copy(vmqbpfunc::rowsOf(amp2, 2), std::back_inserter(rows));
        if (appendTable(fp, rows, extname))
            throw Failure().line("BadpixBintable: Unable to create %s extension.\n", extname);
    });
}

int HotBintable(fitsfile* fp, int amp, BadPixelMap map, const char* extname) {
    return statusOf("HotBintable", [&] {
        if (appendTable(fp, vmqbpfunc::rowsOf(map, amp), extname))
            throw Failure().line("BadpixBintable: Unable to create %s extension.\n", extname);
    });
}

int CreateBPExt(fitsfile* fp, BadPixelMap map, const char* extname, int amp) {
    // HotBintable has reported its own failure by then. On success the new extension is the
    // current HDU, where the comments belong.
    if (HotBintable(fp, amp, map, extname)) return 1;
    return statusOf("CreateBPExt", [&] {
        if (WriteBadFlags(fp))
            throw Failure().line("CreateBPExt: Unable to write comment lines.\n");
    });
}

int WriteBadFlags(fitsfile* fp) {
    // Shared by all the lines: after one failure the rest are skipped, and the result is 1.
    int status = 0;
    for (const char* line :
         {"BAD PIXELS flags", "b0000000000000001 Bad pixels from QUIRN ",
          "b0000000000000010 Bad pixels from on board Table",
          "b0000000000000100 Bad Pixel from burned spot", "b0000000000001000 Hot Pixels",
          "b0000000000010000 Pixels from user provided file", "b0000000000100000 Flickering pixel",
          "b0000000001000000 Telemetred pixel"})
        fits_write_comment(fp, line, &status);
    return status ? 1 : 0;
}

int UpdateBPExt(fitsfile* out, fitsfile* in, BadPixelMap map, const char* extname, int amp,
                int hdunum) {
    return statusOf("UpdateBPExt", [&] {
        int status = 0;
        if (fits_movabs_hdu(in, hdunum, nullptr, &status))
            throw Failure(4).line("UpdateBPExt: Unable to move in  hdu num: %d.\n", hdunum);
        // Must come before rowsOf below, which would otherwise list pixels again that the input
        // already has.
        const ListedPixels listed = removeListed(in, map, amp);
        // The copy becomes the current HDU of out, so appendRows works on it.
        fits_copy_hdu(in, out, 0, &status);
        if (status == 0) status = appendRows(out, vmqbpfunc::rowsOf(map, amp), listed);
        if (status)
            throw Failure().line("BadpixBintable: Unable to create %s extension.\n", extname);
        // The header has the checksums of the copied rows.
        const fitscalls::Quiet quiet;
        for (const char* checksum : {"CHECKSUM", "DATASUM"}) {
            // Each key has its own status, so a missing one is no failure and doesn't keep the
            // other from being deleted.
            int missing = 0;
            fits_delete_key(out, checksum, &missing);
        }
    });
}
