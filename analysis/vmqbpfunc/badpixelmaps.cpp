/*
 * Fills, merges and thins maps of bad pixels. GetBadPix opens a table and sends each row that is
 * early enough through addTable and addSegment to AddBadPix, the one place here where map entries
 * are made. A failure is thrown from whatever depth it occurs, and the statusOf around each public
 * routine that can fail turns it into a return value. Entries come from malloc, so they must go
 * through remove, which CutBPFromTable uses as well.
 */
#include <algorithm>
#include <array>
#include <cstdlib>
#include <span>

#include "badpixels.h"
#include "highfits/reportedfile.h"
#include "highfits/tablereader.h"
#include "removal.h"
#include "reports/messages.h"
#include "reports/reports.h"
#include "trenzal/vmqheaders.h"
#include "zwio.h"

using highfits::TableReader;
using reports::Failure;
using reports::tell;

namespace {

constexpr int details = 4;

// Keeps the map from being indexed outside 0 to 599; 600 is already refused.
void checkRange(const char* name, int value) {
    if (value < 0 || value >= BADPIX_SIZE)
        throw Failure(details).line("AddBadPix: %s=%d is out of range.\n", name, value);
}

BadPixel* newPixel(const BadPixel& pixel) {
    // Not with new: outside tools may free it.
    auto* added = static_cast<BadPixel*>(std::malloc(sizeof(BadPixel)));
    // Flag and counter start at 0 because AddBadPix adds both straight afterwards, for new and old
    // entries alike.
    if (added) {
        *added = {pixel.type, pixel.yextent, 0, 0};
        return added;
    }
    Error("AddBadPix",
          "Failed to allocate %4.1lf Mb for data vector in file \"vmqbpfunc/vmqbpfunc\" line #324",
          sizeof pixel / double(1 << 20));
    throw Failure();
}

std::int16_t withOrigin(unsigned short flags, int origin) {
    // The origin is an index here: with origin 2, flags 8 become 8 | 2 = 10. Any other origin
    // gives 0, without the table's own flags.
    constexpr std::array flagOfOrigin{badByUser, badInCalibration, badOnBoard};
    if (origin < 0 || origin >= int(flagOfOrigin.size())) return 0;
    return std::int16_t(flags | flagOfOrigin[origin]);
}

/// A segment's first pixel has its length.
void addSegment(int rawx, int rawy, BadPixel pixel, BadPixelMap map) {
    // A length of 0 still covers one pixel. Length 3 at RAWY 10 adds 10, 11 and 12 with extents 3,
    // 0 and 0. A segment that runs past RAWY 599 fails there, and the pixels before it stay in the
    // map.
    const int end = rawy + std::max<int>(pixel.yextent, 1);
    for (; rawy < end; ++rawy, pixel.yextent = 0)
        if (AddBadPix(rawx, rawy, pixel, map))
            throw Failure().line("GetBadPix: Unable to  write pixels in bad pixels map.\n");
}

void addTable(fitsfile* file, const char* name, BadPixelMap amp1, BadPixelMap amp2, int origin,
              double limit) {
    TableReader table(file);
    const auto find = [&](const char* column, TableReader::Kind kind = TableReader::Kind::number) {
        const int found = table.find(column, TableReader::Case::isIgnored, kind);
        // A column of the wrong kind counts as missing too, such as a TIME that holds text.
        if (found < 0)
            throw Failure()
                .line("GetBadPix: '%s' column does not exist\n", column)
                .line("GetBadPix: in '%s' file. \n", name);
        return found;
    };
    const int time = find("TIME"), x = find("RAWX"), y = find("RAWY"), amp = find("Amp"),
              type = find("TYPE"), extent = find("YEXTENT"),
              flags = find("BADFLAG", TableReader::Kind::flags);
    if (table.rowCount() == 0)
        throw Failure(details)
            .line("GetBadPix: bad pixels table of the\n")
            .line("GetBadPix: %s file\n", name)
            .line("GetBadPix: is empty.\n");
    while (const long rows = table.readNext())
        for (long row = 0; row < rows; ++row) {
            // Written as a negation so that a NaN time is skipped too. A time equal to the limit
            // is already too late.
            if (!(table.number(time, row) < limit)) continue;
            const int amplifier = table.whole(amp, row);
            if (amplifier != 1 && amplifier != 2)
                vmqbpfunc::refuseAmplifier("GetBadPix", amplifier);
            constexpr int segment = 2;
            const int kind = table.whole(type, row);
            // YEXTENT counts for segments only; a row of another type marks one pixel, whatever
            // its extent says.
            const int length = kind == segment ? table.whole(extent, row) : 1;
            addSegment(table.whole(x, row), table.whole(y, row),
                       {std::int16_t(kind), std::int16_t(std::clamp(length, 0, 32767)),
                        withOrigin(table.flags(flags, row), origin), 0},
                       amplifier == 1 ? amp1 : amp2);
        }
}

}  // namespace

void vmqbpfunc::refuseAmplifier(const char* routine, int amplifier) {
    throw Failure()
        .line("%s: Amplifier Number: %d not allowed.\n", routine, amplifier)
        .at(details)
        .line("%s: Values allowed for amplifier are: %d and %d.\n", routine, 1, 2);
}

void vmqbpfunc::remove(BadPixel*& pixel) {
    // The reference lets the map's own entry become null. Freeing a null entry does nothing, so
    // callers needn't check first.
    std::free(pixel);
    pixel = nullptr;
}

int AddBadPix(int rawx, int rawy, BadPixel pixel, BadPixelMap map) {
    return reports::statusOf("AddBadPix", [&] {
        checkRange("RAWX", rawx);
        checkRange("RAWY", rawy);
        BadPixel*& entry = map[rawx][rawy];
        // An entry that exists keeps its first type and extent; only flags and counter change
        // below.
        if (!entry) entry = newPixel(pixel);
        entry->flag = std::int16_t(entry->flag | pixel.flag);
        // Tests the flags being added, not the merged ones: a burned spot that calibration lists
        // later gets counter 1.
        if (!(pixel.flag & badBurnedSpot)) ++entry->counter;
    });
}

int GetBadPix(const char* filename, BadPixelMap amp1, BadPixelMap amp2, int origin, int hdunum,
              double tlimit) {
    return reports::statusOf("GetBadPix", [&] {
        highfits::ReportedFile file(filename);
        if (!file)
            throw Failure()
                .line("GetBadPix: Unable to open\n")
                .line("GetBadPix: '%s' file.\n", filename);
        tell(details, "Info: GetBadPix: Reading '%s' file.\n", filename);
        // Another kind of file only causes a warning; reading goes on.
        if (!IsVMQ_File(file))
            zovtaq_chat(2,
                        "%s: Warning: `%s' is not a Vurko/VMQ file, task could work not properly\n",
                        "GetBadPix", filename);
        if (!file.moveTo(hdunum))
            throw Failure(details)
                .line("GetBadPix: Unable to find %d HDU\n", hdunum)
                .line("GetBadPix: in '%s' file\n", filename);
        addTable(file, filename, amp1, amp2, origin, tlimit);
    });
}

void CutBPFromTable(BadPixelMap map, int mask) {
    // With mask 16, flags 17 leave 1 and the pixel stays, while flags 16 leave 0 and it goes. A
    // pixel without flags goes with any mask.
    for (int x = 0; x < BADPIX_SIZE; ++x)
        for (BadPixel*& pixel : std::span(map[x]))
            if (pixel && (pixel->flag & ~mask) == 0) vmqbpfunc::remove(pixel);
}
