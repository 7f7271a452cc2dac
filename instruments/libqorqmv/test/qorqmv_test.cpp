/*
 * Tests the library through its public functions. The calibration loaders get small FITS files,
 * written to a scratch folder by the two table helpers or in the test itself, with values chosen
 * so that the expected result can be worked out by hand. The status and grade functions need no
 * file and run through tables of cases, whose name or gaps are printed on a failure.
 */
#include "qorqmv.h"

#include <cmath>
#include <gmock/gmock.h>

#include "testing/fitstable.h"
#include "testing/scratchfolder.h"

using testing::HasSubstr;
using testing::ThrowsMessage;
namespace engain = qorqmv::engain;

namespace {

using Coefficients = std::vector<double>;

// H has no unit, M is in keV and L in eV per channel, so the three columns also test the
// conversion to eV. Only H depends on the pixel, through its constant term, which shows whether
// the right row is used. A count of pixels below 36 gives an incomplete table.
FitsTable gainTable(double temperature, int pixels) {
    FitsTable table("GAIN",
                    {{"PIXEL", "1I"}, {"H", "3D"}, {"M", "3D", "keV"}, {"L", "3D", "eV/chan"}});
    table.key("TEMP", temperature);
    for (int pixel = 0; pixel < pixels; ++pixel)
        table.row({pixel, Coefficients{pixel + 0., 0.5, 1e-5}, Coefficients{0.001, 0.0006, 0},
                   Coefficients{2, 0.7, 0}});
    return table;
}

// TIME comes first and DTPRIMARY second, an order on which the rows of the tests and their access
// to columns[1] depend.
std::vector<Column> intervalColumns() {
    std::vector<Column> columns{{"TIME", "1D"}};
    for (const char* name : {"DTPRIMARY", "DTLOWMID", "DTMIDHIGH", "ANTDTPRE", "ANTDTFOL",
                             "ANTSHIFTA", "ANTSHIFTB", "PROXDT", "CTRECDT", "CTELDT", "ZDQDT"})
        columns.push_back({name, "1D"});
    return columns;
}

}  // namespace

TEST(EnergyGain, LoadsATableForEachTemperature) {
    const ScratchFolder folder;
    writeFits(folder / "gain.fits", {gainTable(0.050, 36), gainTable(0.049, 36)});
    engain::AllEnergyGainData gain;
    engain::loadEnergyGainData(folder / "gain.fits", gain);
    ASSERT_EQ(gain.count, 2);
    EXPECT_EQ(gain.entries[1].temperature, 0.049);

    // Pixel 7 at pulse height 1000 has 7 + 500 + 10 = 517 eV in high resolution. Medium has 0.001
    // + 0.6 keV = 601 eV, and low has 2 + 700 = 702 eV. Both grades of a resolution share its
    // coefficients. Pixel 36 is one past the last, and grade 5 is the first event type that isn't
    // a grade.
    const struct {
        const char* name;
        double pha;
        int pixel, grade;
        double energy;
    } cases[] = {{"high", 1000, 7, 0, 517},
                 {"medium primary", 1000, 7, 1, 601},
                 {"medium secondary", 1000, 7, 2, 601},
                 {"low primary", 1000, 7, 3, 702},
                 {"low secondary", 1000, 35, 4, 702},
                 {"no such pixel", 1000, 36, 0, NAN},
                 {"no such grade", 1000, 7, 5, NAN},
                 {"no pulse height", NAN, 7, 0, NAN}};
    for (const auto& [name, pha, pixel, grade, energy] : cases) {
        double found = 0;
        // Neither 0 nor 1, so the check below fails if applyGain leaves it unwritten.
        char noEnergy = 2;
        engain::applyGain(pha, pixel, grade, gain.entries[0], found, noEnergy);
        EXPECT_THAT(found, testing::NanSensitiveDoubleEq(energy)) << name;
        EXPECT_EQ(noEnergy, std::isnan(energy) ? 1 : 0) << name;
    }
    // Inverts the first case above: 517 eV has to lead back to 1000 within the tolerance.
    EXPECT_NEAR(engain::reverseLookup(517, 7, 0, gain.entries[0], 1e-8), 1000, 1e-8);
    // Callers cut off the fraction.
    EXPECT_GE(engain::reverseLookup(601, 7, 1, gain.entries[0], 1e-8), 1000);
    // The medium polynomial of this pixel starts at 1 eV for pulse height 0 and rises from there,
    // so 0.5 eV would need a negative pulse height.
    EXPECT_THROW(engain::reverseLookup(0.5, 7, 1, gain.entries[0], 1e-8), std::runtime_error);
}

TEST(EnergyGain, RefusesWhatIsMissingOrThereTwice) {
    const ScratchFolder folder;
    engain::AllEnergyGainData gain;
    // The first case has a second table that is one pixel short. In the other, 0.051F differs from
    // 0.051 once it is widened to double, yet has to count as the same temperature.
    const struct {
        std::vector<FitsTable> tables;
        const char* message;
    } cases[] = {
        {{gainTable(0.050, 36), gainTable(0.049, 35)}, "gain table 2"},
        {{gainTable(0.051, 36), gainTable(0.049, 36), gainTable(0.051F, 36)},
         "gain.fits has two gain tables for 0.051 K; each version needs a file of its own"},
    };
    for (const auto& [tables, message] : cases) {
        writeFits(folder / "gain.fits", tables);
        EXPECT_THAT([&] { engain::loadEnergyGainData(folder / "gain.fits", gain); },
                    ThrowsMessage<std::runtime_error>(HasSubstr(message)));
    }
}

TEST(Status, FlagsAreSetAndClearedApart) {
    using namespace qorqmv;
    // The flags are given as plain numbers, not enumerators, so that the test also pins their
    // order in the STATUS column. A reordered enum would fail here.
    const struct {
        const char* name;
        void (*set)(char*);
        void (*clear)(char*);
        std::vector<int> flags;
    } cases[] = {
        {"general good time",
         [](char* s) { set_status_general_gti(true, s); },
         [](char* s) { set_status_general_gti(false, s); },
         {0}},
        {"pixel's good time",
         [](char* s) { set_status_pixel_gti(true, s); },
         [](char* s) { set_status_pixel_gti(false, s); },
         {1}},
        {"anti-coincidence",
         [](char* s) { set_status_antico(true, s); },
         [](char* s) { set_status_antico(false, s); },
         {2}},
        {"proximity",
         [](char* s) { set_status_prox(true, s); },
         [](char* s) { set_status_prox(false, s); },
         {3}},
        {"recoil",
         [](char* s) { set_status_recoil(true, true, s); },
         [](char* s) { set_status_recoil(false, false, s); },
         {4, 5}},
        {"electrical",
         [](char* s) { set_status_electrical(true, true, s); },
         [](char* s) { set_status_electrical(false, false, s); },
         {6, 7}},
        {"source",
         [](char* s) { set_status_zdq(true, true, false, s); },
         [](char* s) { set_status_zdq(false, false, false, s); },
         {8, 9}},
        {"electrical, second",
         [](char* s) { set_status_electrical2(true, true, s); },
         [](char* s) { set_status_electrical2(false, false, s); },
         {10, 11}},
        {"source behind the filter wheel",
         [](char* s) { set_status_zdq(true, true, true, s); },
         [](char* s) { set_status_zdq(false, false, true, s); },
         {12, 13}},
    };
    for (const auto& [name, set, clear, flags] : cases) {
        // Setting starts from all zeros and clearing from all ones. Comparing whole arrays then
        // shows both that the intended flags changed and that no other did.
        std::vector<char> none(16, 0), all(16, 1), expected(16, 0);
        for (const int flag : flags) expected[flag] = 1;
        set(none.data());
        EXPECT_EQ(none, expected) << name;
        for (const int flag : flags) all[flag] = 0;
        std::vector<char> cleared(16, 1);
        clear(cleared.data());
        EXPECT_EQ(cleared, all) << name;
    }
}

// Goes through an unmarked event, a marked one and the prime one. The same array is kept
// throughout, so the last call also has to turn an existing mark into that of a prime event.
TEST(Status, OnlyThePrimeEventOfElectricalCrosstalkIsNoResidual) {
    std::vector<char> status(16, 0);
    EXPECT_FALSE(qorqmv::has_status_electrical_crosstalk_residual(status.data()));
    qorqmv::set_status_electrical(true, false, status.data());
    EXPECT_TRUE(qorqmv::has_status_electrical_crosstalk_residual(status.data()));
    qorqmv::set_status_electrical(true, true, status.data());
    EXPECT_FALSE(qorqmv::has_status_electrical_crosstalk_residual(status.data()));
}

TEST(Grade, FollowsFromTheGapsBeforeAndAfter) {
    // The same order as the grades in EventType, and so the numbers 0 to 4.
    enum { Hp, Mp, Ms, Lp, Ls };
    // A gap equal to its limit counts as long enough: 0.07 before makes an event primary, 0.069
    // doesn't. High needs 0.07 on both sides, and a gap of 0.017 on either side, below the 0.0175
    // of lowMid, makes it low.
    const struct {
        double before, after;
        int grade;
    } cases[] = {{0.07, 0.07, Hp},  {0.07, 0.069, Mp},  {0.07, 0.018, Mp},  {0.07, 0.017, Lp},
                 {0.069, 0.07, Ms}, {0.018, 0.018, Ms}, {0.017, 0.070, Ls}, {0.069, 0.017, Ls}};
    // With the event itself at time 0 the gaps come out without rounding, which the cases exactly
    // on a limit need.
    for (const auto& [before, after, grade] : cases)
        EXPECT_EQ(qorqmv::calcGrade(-before, 0, after, 0.07, 0.0175, 0.07), grade)
            << before << " before, " << after << " after";
}

TEST(TimeIntervals, AreThoseOfTheLastChange) {
    const ScratchFolder folder;
    std::vector<Column> columns = intervalColumns();
    // Applies to DTPRIMARY alone: its 1000 and 21000 ms must arrive as 1 and 21 s, while the other
    // columns are taken as seconds.
    columns[1].unit = "ms";
    // The rows are out of order and one has no time, so neither the first nor the last row may be
    // taken by position.
    writeFits(folder / "deltimes.fits",
              {FitsTable("DELTIMES", columns)
                   .row({null, 51, 52, 53, 54, 55, 56, 57, 58, 59, 60, 61})
                   .row({200, 21000, 22, 23, 24, 25, 26, 27, 28, 29, 30, 31})
                   .row({100, 1000, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11})});
    // Time 0 lies before the earliest row, which still holds. 199 is just short of the change at
    // 200, and 200 itself already belongs to the new row.
    const struct {
        double time, primary;
    } cases[] = {{0, 1}, {100, 1}, {199, 1}, {200, 21}, {1e9, 21}};
    for (const auto& [time, primary] : cases) {
        qorqmv::qmvdt::QMVTimeIntervals found;
        qorqmv::qmvdt::loadQMVTimeIntervals(folder / "deltimes.fits", time, found);
        EXPECT_EQ(found.primary, primary) << time;
        // The last column is 11 in the row for 100 and 31 in the row for 200, so this shows that
        // both ends of the struct come from the same row.
        EXPECT_EQ(found.sourceAfterglow, primary + 10) << time;
    }
}

TEST(TimeIntervals, NeedNoTimeWhereTheyNeverChange) {
    const ScratchFolder folder;
    FitsTable table("DELTIMES", intervalColumns());
    qorqmv::qmvdt::QMVTimeIntervals found;
    writeFits(folder / "one.fits", {table.row({null, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11})});
    // The second name uses CFITSIO's extended syntax to drop the TIME column on opening, so a row
    // with an empty time and a table without the column are both covered.
    for (const std::string name : {"one.fits", "one.fits[1][col -TIME; *]"}) {
        // Keeps the 11 of the first pass from satisfying the check in the second.
        found = {};
        qorqmv::qmvdt::loadQMVTimeIntervals(folder / name, 5, found);
        EXPECT_EQ(found.sourceAfterglow, 11) << name;
    }
    // The table still holds its first row, so this call adds a second. With two rows a time is
    // needed, and neither has one.
    writeFits(folder / "two.fits", {table.row({null, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11})});
    EXPECT_THAT([&] { qorqmv::qmvdt::loadQMVTimeIntervals(folder / "two.fits", 5, found); },
                ThrowsMessage<std::runtime_error>(HasSubstr("has no row with a TIME")));
}

TEST(SampleCount, CoefficientsComeForEveryPixel) {
    const ScratchFolder folder;
    std::vector<Column> columns{{"TIME", "1D"}};
    std::vector<Cell> cells{0};
    for (const char* name :
         {"A_HIGH", "B_HIGH", "C_HIGH", "A_MID", "B_MID", "C_MID", "A_LOW", "B_LOW", "C_LOW"}) {
        columns.push_back({name, "36D"});
        // Each column is filled with its own position, as TIME already occupies cell 0: 1 for
        // A_HIGH up to 9 for C_LOW. A mix-up of columns would show in the values.
        cells.push_back(std::vector<double>(36, static_cast<double>(cells.size())));
    }
    writeFits(folder / "good.fits", {FitsTable("ARRCOEFFS", columns).row(cells)});
    qorqmv::samcntcoeff::Coefficients found;
    qorqmv::samcntcoeff::loadCoefficients(folder / "good.fits", 5, found);
    EXPECT_EQ(found.aHigh[0], 1);
    EXPECT_EQ(found.cLow[35], 9);

    // Shortens the last column, C_LOW, in both its format and its data, so the eight before it
    // pass and the message must name this one.
    columns.back().format = "35D";
    cells.back().numbers.pop_back();
    writeFits(folder / "short.fits", {FitsTable("ARRCOEFFS", columns).row(cells)});
    EXPECT_THAT([&] { qorqmv::samcntcoeff::loadCoefficients(folder / "short.fits", 5, found); },
                ThrowsMessage<std::runtime_error>(HasSubstr("column C_LOW")));
}
