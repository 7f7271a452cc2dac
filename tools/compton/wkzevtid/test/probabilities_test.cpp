/*
 * Checks the permutations of the hits, the probability of a sequence of layer types and the
 * likelihood of an event on a grid of eight quantities. The two tables are filled by hand or
 * loaded from small FITS files in a scratch folder, then queried through the library. The grid's
 * likelihoods are its row numbers, so a result tells which cells were read. Refusals are told
 * apart by exception type and, for the tables, by a part of the message.
 */
#include <gmock/gmock.h>

#include <cmath>

#include "sequences.h"
#include "testing/fitstable.h"
#include "testing/scratchfolder.h"
#include "wkzprobfov.h"
#include "wkzprobseq.h"

using testing::ElementsAre;
using testing::HasSubstr;
using testing::ThrowsMessage;
using Numbers = std::vector<double>;

TEST(Permutations, StandInLexicographicOrder) {
    using wkzevtidlib::selectPermArray;
    EXPECT_EQ(selectPermArray(2).size(), 2U);
    EXPECT_EQ(selectPermArray(3).size(), 6U);
    EXPECT_EQ(selectPermArray(4).size(), 24U);
    // Index 9 is 1*6 + 1*2 + 1*1: six orders begin with 0, two more with 1, 0, and one with 1, 2,
    // 0.
    EXPECT_THAT(selectPermArray(4)[9], ElementsAre(1, 2, 3, 0));
    EXPECT_THROW(selectPermArray(1), std::logic_error);
    EXPECT_THROW(selectPermArray(5), std::logic_error);
}

TEST(SequenceProbability, IsThatOfTheFirstMatchingRow) {
    // The order of the rows matters, since the two for {1, 2} differ only in what they return. A 3
    // in the fifth place marks an escape. The rows with a type of 3 or -1 and with 6 hits must be
    // accepted by add() without disturbing the lookups.
    const wkzprobseq::DataRow rows[] = {
        {0, {}, 0.9, 90, ""},
        {1, {1, 0, 0, 0, 0}, 0.1, 1, ""},
        {1, {1, 0, 0, 0, 3}, 0.2, 2, ""},
        {2, {1, 2, 0, 0, 0}, 0.3, 3, ""},
        {2, {1, 2, 0, 0, 0}, 0.4, 4, ""},
        {2, {1, 3, 0, 0, 0}, 0.5, 5, ""},  // no layer has the type 3
        {2, {1, -1, 0, 0, 3}, 0.6, 6, ""},
        {6, {1, 1, 1, 1, 1}, 0.7, 7, ""},
    };
    wkzprobseq::DataType table;
    for (const auto& row : rows) wkzprobseq::add(row, table);
    const struct {
        const char* name;
        wkzprobseq::Sequence sequence;
        bool escape;
        int mechanism;
    } cases[] = {
        {"what follows the end doesn't count", {1, -1, 2, 2}, false, 1},
        {"escape", {1, -1, -1, -1}, true, 2},
        {"two alike", {1, 2, -1, -1}, false, 3},
        {"no hit", {-1, 1, 1, 1}, true, 90},
    };
    for (const auto& [name, sequence, escape, mechanism] : cases)
        EXPECT_EQ(wkzprobseq::lookupMechanism(sequence, escape, table), mechanism) << name;
    // The rows for {1, 2} and {1, 3} have no 3 in the fifth place, so neither answers a lookup
    // with an escape, and the lookup throws rather than returning 0.
    for (const int second : {2, 3})
        EXPECT_THAT([&] { wkzprobseq::lookupProbability({1, second, -1, -1}, true, table); },
                    ThrowsMessage<std::runtime_error>(HasSubstr("Probabability lookup failed")));
}

TEST(SequenceProbability, IsReadFromAnyWidthAboveFour) {
    const ScratchFolder folder;
    const auto write = [&](const char* format, const Numbers& sequence, Cell probability = 0.25) {
        writeFits(folder / "seq.fits", {FitsTable("PROB_SEQUENCE", {{"NUMHITS", "1I"},
                                                                    {"SEQUENCE", format},
                                                                    {"PROBHITS", "1D"},
                                                                    {"MECHANISM", "1I"},
                                                                    {"MECHANISM1", "4A"}})
                                            .row({2, sequence, probability, 12, "ab"})});
    };
    wkzprobseq::DataType table;
    // The fifth element still marks the escape in a wider column, and the 8 and 9 after it are
    // ignored.
    write("7I", {1, 2, 0, 0, 3, 8, 9});
    wkzprobseq::load(folder / "seq.fits", table);
    EXPECT_EQ(wkzprobseq::lookupProbability({1, 2, -1, -1}, true, table), 0.25);
    EXPECT_THAT([&] { wkzprobseq::load(folder / "seq.fits", table); },
                ThrowsMessage<std::logic_error>(HasSubstr("already loaded")));
    write("4I", {1, 2, 0, 0});
    // Without this the load would stop at "already loaded" before it looks at the width. The load
    // after the next one does without it, so a refused file must not count as loaded.
    table.clear();
    EXPECT_THAT([&] { wkzprobseq::load(folder / "seq.fits", table); },
                ThrowsMessage<std::runtime_error>(HasSubstr("should have 5 elements, not 4")));
    write("5I", {1, 2, 0, 0, 0}, null);
    EXPECT_THAT([&] { wkzprobseq::load(folder / "seq.fits", table); },
                ThrowsMessage<std::runtime_error>(HasSubstr("PROBHITS is missing in row 1")));
}

namespace {

/// A grid over the quantities, backwards; the second one, DISTANCE0, has 3 values, CAMERAZ 2 and
/// the others 1. The likelihood is its row's number.
struct Grid {
    std::array<Numbers, 8> values = {{{0}, {0, 10, 30}, {1, 2}, {0}, {0}, {0}, {0}, {0}}};
    std::vector<std::string> names{wkzprobfov::quantities.rbegin(), wkzprobfov::quantities.rend()};
    // Has to be the product of the numbers of values, here 3 * 2. The first quantity runs fastest:
    // the row is 1 + the index of DISTANCE0 + 3 * the index of CAMERAZ.
    int rows = 6;

    void write(const std::string& path) const {
        std::vector<FitsTable> tables{FitsTable("LIKELIHOOD", {{"LIKELIHOOD", "1E"}})};
        for (int row = 1; row <= rows; ++row) tables[0].row({row});
        for (int i = 0; i < 8; ++i) {
            tables[0].key("PARAM" + std::to_string(i), names[i]);
            FitsTable grid(names[i], {{"VALUE", "1D"}});
            for (const double value : values[i]) grid.row({value});
            tables.push_back(grid);
        }
        writeFits(path, tables);
    }
};

// Takes the order of wkzprobfov::quantities, the reverse of the file's. The 99 is far from the
// single grid value 0 of OFFAXIS, which must not make the likelihood 0.
wkzprobfov::ParValues valuesAt(double distance, double z) {
    return {0, 0, 0, 0, 0, z, distance, 99};
}

}  // namespace

TEST(FieldOfView, GivesTheLikelihoodOfTheNearestCell) {
    const ScratchFolder folder;
    Grid().write(folder / "fov.fits");
    for (const bool inMemory : {false, true}) {
        wkzprobfov::DataType table;
        wkzprobfov::load(folder / "fov.fits", inMemory, table);
        // A tie goes to the lower value: 5 lies midway between 0 and 10 and gives row 1. For {20,
        // 1.6} the cells are 10 and 2, so the row is 1 + 1 + 3 = 5. Outside the grid, or for NaN,
        // the likelihood is 0.
        const struct {
            double distance, z, likelihood;
        } cases[] = {{0, 1, 1},  {5, 1, 1},      {5.1, 1, 2}, {30, 2, 6}, {20, 1.6, 5},
                     {-1, 1, 0}, {30.001, 1, 0}, {NAN, 1, 0}, {0, 3, 0}};
        for (const auto& [distance, z, likelihood] : cases)
            EXPECT_EQ(wkzprobfov::lookupFOVProbability(valuesAt(distance, z), table), likelihood)
                << distance << " " << z;

        wkzprobfov::enableInterpolation("CAMERAZ", table);
        wkzprobfov::enableInterpolation("DISTANCE0", table);
        // Between 10 and 30 the rows 2 and 3 give 2.5 for CAMERAZ 1, and the rows 5 and 6 give 5.5
        // for CAMERAZ 2; halfway between these is 4.
        EXPECT_EQ(wkzprobfov::lookupFOVProbability(valuesAt(20, 1.5), table), 4);
        // Here the place is in the file's order, and the count 0 asks for the nearest cell
        // although interpolation is enabled in the table.
        EXPECT_EQ(wkzprobfov::lookupFOVProbability_old({0, 20, 1, 0, 0, 0, 0, 0}, 0, table), 2);
        EXPECT_THAT([&] { wkzprobfov::enableInterpolation("OFFAXIS", table); },
                    ThrowsMessage<std::logic_error>(HasSubstr("with a single value: OFFAXIS")));
    }
}

TEST(FieldOfView, InterpolatesInTheFirstQuantities) {
    const ScratchFolder folder;
    Grid grid;
    grid.values = {{{0, 10, 30}, {1, 2}, {0}, {0}, {0}, {0}, {0}, {0}}};
    grid.write(folder / "fov.fits");
    wkzprobfov::DataType table;
    wkzprobfov::load(folder / "fov.fits", false, table);
    // 30 is the last value of the first quantity, so interpolating in it must work without a value
    // above. The second lies midway between rows 3 and 6: the nearest cell gives 3, and
    // interpolating in both gives 4.5.
    const wkzprobfov::Place place{30, 1.5};
    EXPECT_EQ(wkzprobfov::lookupFOVProbability_old(place, 0, table), 3);
    EXPECT_EQ(wkzprobfov::lookupFOVProbability_old(place, 1, table), 3);
    EXPECT_EQ(wkzprobfov::lookupFOVProbability_old(place, 2, table), 4.5);
}

TEST(FieldOfView, RefusesAnIncompleteGrid) {
    // Each grid departs from a valid one in a single point. The repeated 10 in "falling" keeps the
    // product at 6, so it is the order of the values that is refused, and equal neighbours count
    // as wrong.
    Grid tooShort, twice, unknown, falling, empty;
    tooShort.rows = 5;
    twice.names[7] = twice.names[1];
    unknown.names[7] = "MASS";
    falling.values[1] = {0, 10, 10};
    empty.values[2] = {};
    const struct {
        Grid grid;
        const char* message;
    } cases[] = {{tooShort, "extension LIKELIHOOD of"},
                 {twice, "names DISTANCE0 twice"},
                 {unknown, "has an unknown quantity: MASS"},
                 {falling, "VALUE in extension DISTANCE0"},
                 {empty, "VALUE in extension CAMERAZ"}};
    for (const auto& [grid, message] : cases) {
        const ScratchFolder folder;
        grid.write(folder / "fov.fits");
        wkzprobfov::DataType table;
        EXPECT_THAT([&] { wkzprobfov::load(folder / "fov.fits", false, table); },
                    ThrowsMessage<std::runtime_error>(HasSubstr(message)));
    }
}
