/*
 * Checks how the table of scattering factors is read, interpolated and refused. Rows go through a
 * scratch file and initialize_scattering, so errors in the table surface in readRows, and errors
 * about an energy or element in interpolatef1f2. The value -9999 stands for a missing factor
 * throughout.
 */
#include "scattering.h"

#include <cmath>

#include <gmock/gmock.h>

#include "testing/fitstable.h"
#include "testing/scratchfolder.h"

using namespace vmqreftable;
using testing::HasSubstr;
using testing::ThrowsMessage;

namespace {

struct Row {
    int z, rowIndex;
    double energy, f1, f2;
};

Scattering readRows(const std::vector<Row>& rows, const std::string& unit = "eV") {
    const ScratchFolder folder;
    FitsTable table("SF", {{"Z", "1J"},
                           {"ROWINDEX", "1J"},
                           {"ENERGY", "1D", unit},
                           {"F1REAL", "1D"},
                           {"F2IMG", "1D"}});
    for (const auto& [z, rowIndex, energy, f1, f2] : rows) table.row({z, rowIndex, energy, f1, f2});
    writeFits(folder / "scattering.fits", {table});
    Scattering scattering;
    // The returned name is checked on every successful read, whatever the test is about.
    EXPECT_EQ(initialize_scattering(folder / "scattering.fits", scattering), "SF");
    return scattering;
}

TEST(ScatteringFactors, AreInterpolatedWhereBothAreKnown) {
    const Scattering scattering = readRows({{6, 1, 10, -9999, 1},
                                            {6, 2, 20, 4, 2},
                                            {6, 3, 40, 8, 3},
                                            {6, 4, 50, 9, -9999},
                                            // The absorption edge of silicon has its rows reversed.
                                            {14, 1, 1800, 10, 1},
                                            {14, 2, 1839.0, 5, 1},
                                            {14, 3, 1838.9, 6, 4},
                                            {14, 4, 1900, 12, 4}});
    // At 25 eV, a quarter of the way from 20 to 40, f1 is 4 + 4 / 4 = 5. For silicon, 1838.95 eV
    // lies both within 1800 to 1839.0 and within 1838.9 to 1900, and the latter pair is expected.
    // At exactly 1839.0 the row of that energy counts, with f1 = 5.
    const struct {
        int z;
        double energy, f1, f2;
    } cases[] = {
        {6, 20, 4, 2},
        {6, 25, 5, 2.25},
        {6, 40, 8, 3},
        {14, 1819.5, 7.5, 1},
        {14, 1838.95, 6 + 6 * 0.05 / 61.1, 4},
        {14, 1839.0, 5, 1},
        {14, 1900, 12, 4},
    };
    for (const auto& [z, energy, f1, f2] : cases) {
        const ScatteringFactors factors = interpolatef1f2(z, energy, scattering);
        EXPECT_NEAR(factors.f1, f1, 1e-9) << energy;
        EXPECT_NEAR(factors.f2, f2, 1e-9) << energy;
    }
    // For carbon f1 is known from 20 to 50 eV and f2 from 10 to 40. So 45 fails for f2 alone,
    // while 60 is beyond both and is reported for f1. NaN must end in an error as well, not in a
    // factor.
    const struct {
        double energy;
        const char* problem;
    } outside[] = {
        {5, "(5) is below minimum for which a valid f1 value exists for Z = 6"},
        {45, "(45) is above maximum for which a valid f2 value exists for Z = 6"},
        {60, "(60) is above maximum for which a valid f1 value exists for Z = 6"},
        {NAN, "(nan) is below minimum"},
    };
    for (const auto& [energy, problem] : outside)
        EXPECT_THAT([&] { interpolatef1f2(6, energy, scattering); },
                    ThrowsMessage<std::runtime_error>(HasSubstr(problem)));
}

// Nitrogen's only row has index 2, oxygen has no valid f1, and 120 has no rows. All three give the
// same message. Gold after them must still be found, and a single row serves for its exact energy.
TEST(ScatteringFactors, AreMissingWithoutAFirstRowOrValues) {
    const Scattering scattering =
        readRows({{6, 1, 10, 1, 1}, {7, 2, 10, 1, 1}, {8, 1, 10, -9999, 1}, {79, 1, 10, 5, 5}});
    EXPECT_EQ(interpolatef1f2(6, 10, scattering).f1, 1);
    EXPECT_EQ(interpolatef1f2(79, 10, scattering).f1, 5);
    for (const int z : {7, 8, 120})
        EXPECT_THAT([&] { interpolatef1f2(z, 10, scattering); },
                    ThrowsMessage<std::runtime_error>(
                        HasSubstr("does not have an entry for element Z = " + std::to_string(z))));
}

// A missing factor between two valid ones is refused, as in the last case, whereas at either end
// of an element's rows it merely narrows the valid range.
TEST(ScatteringTable, IsRefusedWhenBroken) {
    const struct {
        const char* problem;
        std::vector<Row> rows;
    } cases[] = {
        {"must be sorted by Z then RowIndex.", {{8, 1, 10, 1, 1}, {6, 1, 10, 1, 1}}},
        {"must be sorted by Z then RowIndex.",
         {{6, 1, 10, 1, 1}, {6, 3, 20, 1, 1}, {6, 2, 30, 1, 1}}},
        {"has the atomic number 121", {{121, 1, 10, 1, 1}}},
        {"Column energy lacks a number", {{6, 1, 10, 1, 1}, {6, 2, NAN, 1, 1}, {6, 3, 30, 1, 1}}},
        {"Row 2 of ", {{6, 1, 10, 1, 1}, {6, 2, 20, -9999, 1}, {6, 3, 30, 1, 1}}},
    };
    for (const auto& [problem, rows] : cases)
        EXPECT_THAT([&] { readRows(rows); }, ThrowsMessage<std::runtime_error>(HasSubstr(problem)));
    // ENERGY is the third column, hence TUNIT3. The table has no rows, so the unit is checked even
    // when there is nothing to convert.
    EXPECT_THAT([] { readRows({}, "keV"); },
                ThrowsMessage<std::runtime_error>(
                    HasSubstr("Energy needs to be in eV, and TUNIT3 needs to say 'eV' in ")));
}

}  // namespace
