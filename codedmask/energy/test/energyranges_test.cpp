/*
 * Checks how energy ranges are read, on two levels. parse_frange and parse_franges are called on
 * plain text, while read_ebins goes through binsOf and gets either such a text or the path of a
 * file, which may be a FITS table or ASCII. errorsOf wraps binsOf for input that must yield no
 * ranges, and hands back what was written to stderr. Both helpers depend on the global
 * zovtaq_chatpar, which binsOf sets anew on each call.
 */
#include <cmath>
#include <gmock/gmock.h>
#include <string>
#include <vector>

#include "jorvask.h"
#include "testing/commalocale.h"
#include "testing/fitstable.h"
#include "testing/scratchfolder.h"
#include "zwio.h"

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Pair;

namespace {

using Ranges = std::vector<std::pair<float, float>>;

/// At most three ranges are accepted.
Ranges binsOf(const std::string& spec) {
    // The level is global and other tests may leave it elsewhere; the messages that errorsOf
    // returns are expected at 0.
    zovtaq_chatpar = 0;
    float low[4], high[4];
    const int count = read_ebins(spec.c_str(), low, high, 4, "energy");
    Ranges ranges;
    // A count of zero or below leaves the list empty, so a refusal and an empty result look the
    // same here.
    for (int i = 0; i < count; ++i) ranges.emplace_back(low[i], high[i]);
    return ranges;
}

// The expectation inside is not a fatal one, so the capture is ended even when ranges turn up.
std::string errorsOf(const std::string& spec) {
    testing::internal::CaptureStderr();
    EXPECT_THAT(binsOf(spec), IsEmpty());
    return testing::internal::GetCapturedStderr();
}

}  // namespace

TEST(EnergyBins, AreReadFromAText) {
    const CommaLocale callersLocale;
    const struct {
        const char* text;
        // An empty list stands for a refusal: one bad piece, as in "15-25,abc", also discards the
        // good range before it.
        Ranges expected;
    } cases[] = {
        {"15-25.5, 25.5-50,50-", {{15, 25.5}, {25.5, 50}, {50, 65536}}},
        {"-", {{0, 65536}}},
        {"-150 ,", {{0, 150}}},
        {"15-25,abc", {}},
        {"10", {}},
        {"", {}},
        {"15-25 25-50", {}},
        {"2005-03-04.fits", {}},
        {"1-2,2-3,3-4,4-5", {}},
    };
    for (const auto& [text, expected] : cases) {
        float low[4], high[4];
        // The last two arguments fill open ends: "50-" becomes 50 to 65536, "-150" becomes 0 to
        // 150.
        const int count = parse_franges(text, low, high, 4, 0, 65536);
        Ranges ranges;
        for (int i = 0; i < count; ++i) ranges.emplace_back(low[i], high[i]);
        EXPECT_EQ(ranges, expected) << text;
    }
    // Both start at 1 so that the 0 stored for the open end can be told from a value left
    // untouched.
    float low = 1, high = 1;
    EXPECT_EQ(parse_frange("20-", &low, &high), 1);
    EXPECT_THAT(std::pair(low, high), Pair(20, 0));
    EXPECT_EQ(parse_frange("20", &low, &high), 126);
}

TEST(EnergyBins, AreReadFromFiles) {
    const ScratchFolder folder;
    const auto bounds = [](int rows, const char* unit = "", double size = 1) {
        FitsTable table("EBOUNDS", {{"E_MIN", "1E", unit}, {"E_MAX", "1E", unit}});
        // Row i runs from 15 + i to 16 + i, times size: with 1000 and eV the first row is 15000 to
        // 16000 eV, which must come back as 15 to 16 keV.
        for (int i = 0; i < rows; ++i) table.row({(15 + i) * size, (16 + i) * size});
        return table;
    };
    // The name has dashes like a range, and as mere text it gave no ranges above; here the file
    // exists and must be read.
    writeFits(folder / "2005-03-04.fits", {bounds(3)});
    writeFits(folder / "ev.fits", {bounds(3, "eV", 1000)});
    writeFits(folder / "seconds.fits", {bounds(3, "s")});
    writeFits(folder / "undefined.fits", {bounds(2).row({17, NAN})});
    writeFits(folder / "long.fits", {bounds(4)});
    writeFits(folder / "other.fits", {FitsTable("OTHER", {{"E_MIN", "1E"}})});
    writeText(folder / "bins.txt", "15-25,\n25-50\n");
    // A line break alone doesn't separate ranges; bins.txt differs only by its comma.
    writeText(folder / "lines.txt", "15-25\n25-50\n");
    // The second range starts after 6 + 16380 = 16386 characters, so reading just the first 16384
    // would lose it.
    writeText(folder / "blanks.txt", "15-25," + std::string(16380, ' ') + "25-50\n");
    for (const char* name : {"2005-03-04.fits", "ev.fits"})
        EXPECT_THAT(binsOf(folder / name), ElementsAre(Pair(15, 16), Pair(16, 17), Pair(17, 18)));
    EXPECT_THAT(errorsOf(folder / "seconds.fits"), HasSubstr("E_MIN must be in keV, not s"));
    EXPECT_THAT(errorsOf(folder / "undefined.fits"), HasSubstr("could not read energy bins from"));
    for (const char* name : {"bins.txt", "blanks.txt"})
        EXPECT_THAT(binsOf(folder / name), ElementsAre(Pair(15, 25), Pair(25, 50))) << name;
    EXPECT_THAT(errorsOf(folder / "long.fits"), HasSubstr("number of ebounds rows is too large"));
    EXPECT_THAT(errorsOf(folder / "other.fits"), HasSubstr("could not read energy bins from"));
    EXPECT_THAT(errorsOf(folder / "lines.txt"), HasSubstr("could not read ASCII energy bins from"));
    EXPECT_THAT(errorsOf(folder.path()), HasSubstr("could not read ASCII energy bins from"));
    // The whole text is compared, so no second message may come with this one.
    EXPECT_EQ(errorsOf(folder / "absent"),
              "ERROR: could not parse energy ranges or energy bin file\n");
}
