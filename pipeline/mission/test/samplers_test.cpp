/*
 * Checks the samplers that turn uniform numbers into draws from histograms, grids and response
 * matrices. Where a result can be worked out by hand, a fixed number goes in and the exact value
 * is compared; elsewhere thousands of draws from a seeded stream are counted, so the counts repeat
 * from run to run. The matrix tests build their FITS tables from helpers that take the one row or
 * key under test and keep the rest valid.
 */
#include <gmock/gmock.h>

#include <array>
#include <vector>

#include "hrndm.h"
#include "norvrandom.h"
#include "testing/captured.h"
#include "testing/fitstable.h"
#include "testing/scratchfolder.h"

using testing::HasSubstr;

namespace {

TEST(Histogram, IsDrawnByItsWeights) {
    // A negative weight counts as none. Without edges the bins are 1 wide and the weights sum to
    // 4: u = 0.5 is 2 of 4, which is 1 into the third bin's 3, so 2 + 1/3. With edges a weight is
    // a density and is multiplied by its bin's width: 10, 0 and 60 make 70, half is 35, which is
    // 25 into the 60 of a bin 20 wide, so 20 + 25/3.
    const float weights[] = {1, 0, 3, -2}, edges[] = {0, 10, 20, 40, 50};
    const struct {
        bool hasEdges;
        double u, value;
    } cases[] = {{false, 0, 0},    {false, 0.1, 0.4},
                 {false, 0.25, 2}, {false, 0.5, 2 + 1 / 3.0},
                 {false, 1, 4},    {true, 0.5, 20 + 25 / 3.0}};
    // The size of the index must not change a result, whether there is none, fewer entries than
    // bins or many more.
    for (const int quickSize : {0, 3, 101})
        for (const auto& [hasEdges, u, value] : cases) {
            sampling_table* table = Hrndm1_init(4, hasEdges ? edges : nullptr, weights, quickSize);
            EXPECT_NEAR(Hrndm1(table, u), value, 1e-12) << u << " with index " << quickSize;
            Hrndm1_free(table);
        }
}

TEST(Histogram, NeedsAWeightAndFewEnoughBins) {
    // One more than the 65535 bins that are accepted.
    const std::vector<double> weights(65536, 1);
    // Without a positive weight there is nothing to draw from, so no table is made.
    const double none[] = {0, -1};
    EXPECT_EQ(Hrndm1D_init(2, nullptr, none, 0), nullptr);
    EXPECT_EQ(Hrndm1D_init(0, nullptr, weights.data(), 0), nullptr);
    EXPECT_EQ(Hrndm1D_init(65536, nullptr, weights.data(), 0), nullptr);
    sampling_table* table = Hrndm1D_init(65535, nullptr, weights.data(), 1000);
    ASSERT_NE(table, nullptr);
    EXPECT_NEAR(Hrndm1D(table, 0.75), 0.75 * 65535, 1e-6);
    Hrndm1D_free(table);
    EXPECT_EQ(Hrndm2D_init(none, 1, 2, 0, 1, 0, 1), nullptr);
}

TEST(Grid, IsDrawnByItsWeights) {
    // The middle row has none, the last one only its second column.
    const double weights[] = {1, 1, 0, 0, 0, 2};
    // Two columns of 10 from x = 10 and three rows of 2 from y = 0; the weights run along x first.
    sampling_table_2d* table = Hrndm2D_init(weights, 2, 3, 10, 30, 0, 6);
    norv_rndtsini(1);
    std::array<int, 6> counts{};
    for (int i = 0; i < 4000; ++i) {
        // The sampler takes two uniform numbers and puts the drawn point in their place.
        std::array<double, 2> xy{norv_drndts(), norv_drndts()};
        Hrndm2D(xy.data(), table);
        // The point (25, 5) has row 2 and column 1, so it counts in cell 2 * 2 + 1 = 5.
        ++counts[static_cast<int>(xy[1] / 2) * 2 + static_cast<int>((xy[0] - 10) / 10)];
    }
    // Four standard deviations of a count.
    const int expected[] = {1000, 1000, 0, 0, 0, 2000};
    // The weights sum to 4, so 4000 draws give 1000 for each unit of weight. A cell without weight
    // has no tolerance: a single point in it fails the test.
    for (int i = 0; i < 6; ++i) EXPECT_NEAR(counts[i], expected[i], expected[i] ? 130 : 0) << i;
    Hrndm2D_free(table);
}

TEST(PackageHistogram, IsEmpty) {
    EXPECT_THAT(outputOf([] { EXPECT_EQ(HrndmB(5), -9999); }),
                HasSubstr("HrndmB: HID=5 is NULL histogram"));
    EXPECT_EQ(HrndmB_free(5), 0);
}

// --- Response matrices ---

FitsTable bounds(int channels = 8) {
    FitsTable table("EBOUNDS", {{"CHANNEL", "1I"}, {"E_MIN", "1E"}, {"E_MAX", "1E"}});
    // A value other than the 8 rows below makes the table contradict itself.
    table.key("DETCHANS", channels);
    for (int i = 0; i < 8; ++i) table.row({i + 1, i * 1.0, i + 1.0});
    return table;
}

// The vector columns have a fixed length, so shorter lists are filled up with zeros.
std::vector<double> padded(std::vector<double> values, int size) {
    values.resize(size);
    return values;
}

/// Three photon energies, the middle one with two groups of channels.
FitsTable matrix(const std::vector<Cell>& middleRow, int firstNumber = 1) {
    FitsTable table("SPECRESP MATRIX", {{"ENERG_LO", "1E"},
                                        {"ENERG_HI", "1E"},
                                        {"N_GRP", "1I"},
                                        {"F_CHAN", "2I"},
                                        {"N_CHAN", "2I"},
                                        {"MATRIX", "8E"}});
    // F_CHAN is the fourth column, and TLMIN4 gives the number of its first channel. The rows
    // shift their channels by the same amount, so they mean the same channels for any firstNumber.
    table.key("DETCHANS", 8).key("TLMIN4", firstNumber);
    table.row({1, 3, 1, padded({firstNumber + 1.0}, 2), padded({2}, 2), padded({0.2, 0.6}, 8)});
    table.row(middleRow);
    table.row({5, 7, 0, padded({}, 2), padded({}, 2), padded({}, 8)});
    return table;
}

// With firstNumber 1 the groups are channels 3 and 4, then 7. MATRIX holds their responses end to
// end without gaps: 0.1 and 0.3 for the first group, 0.4 for the second.
std::vector<Cell> twoGroups(int firstNumber = 1) {
    return {3,
            5,
            2,
            padded({firstNumber + 2.0, firstNumber + 6.0}, 2),
            padded({2, 1}, 2),
            padded({0.1, 0.3, 0.4}, 8)};
}

class ResponseMatrix : public testing::Test {
protected:
    const ScratchFolder folder;
    const std::string path = folder / "matrix.rmf";
    rmf_sampler* sampler = nullptr;

    // The sampler is still null after a refused file, so the free function must accept null.
    void TearDown() override { HrndmRMF_free(sampler); }
    void read(const std::vector<FitsTable>& tables, const std::string& selection = "") {
        writeFits(path, tables);
        // This overwrites the pointer, so a test that reads twice must free the first sampler
        // itself.
        sampler = HrndmRMF_init((path + selection).c_str());
    }
};

TEST_F(ResponseMatrix, GivesChannelsByItsRows) {
    for (const int firstNumber : {0, 1}) {
        HrndmRMF_free(sampler);
        // The suffix makes CFITSIO open the file at EBOUNDS instead of its start; the matrix must
        // be found either way.
        read({FitsTable(), bounds(), matrix(twoGroups(firstNumber), firstNumber)},
             firstNumber ? "[EBOUNDS]" : "");
        ASSERT_NE(sampler, nullptr);
        norv_rndtsini(3);
        std::array<int, 8> counts{};
        double channel = 0, response = 0;
        for (int i = 0; i < 8000; ++i) {
            EXPECT_EQ(HrndmRMF(sampler, &channel, &response, 4, norv_drndts()), 0);
            // Channels come back counted from 0 whatever firstNumber is. A channel outside the 8
            // makes at() throw.
            ++counts.at(static_cast<int>(channel));
        }
        // Energy 4 is the middle of the second row, whose responses sum to 0.8. Their shares of
        // 1/8, 3/8 and 4/8 make the 1000, 3000 and 4000 expected below.
        EXPECT_NEAR(response, 0.8, 1e-6);
        // Four standard deviations of a count.
        const int expected[] = {0, 0, 1000, 3000, 0, 0, 4000, 0};
        for (int i = 0; i < 8; ++i)
            EXPECT_NEAR(counts[i], expected[i], expected[i] ? 180 : 0) << "channel " << i;
    }
}

TEST_F(ResponseMatrix, FollowsTheEnergy) {
    read({FitsTable(), bounds(), matrix(twoGroups())});
    // Between the middles of two rows the channel moves up with the energy: 2.5 is a quarter of
    // the way from 2 to 4, so channel 1 becomes 1.25. Energies outside the rows, NAN and a u
    // outside 0 to below 1 aren't errors: the call returns 0 with channel and response 0.
    const struct {
        double energy, u, channel, response;
    } cases[] = {{2, 0, 1, 0.8},       // the middle of the first row: channels 1 and 2
                 {2.5, 0, 1.25, 0.8},  // moved up by a quarter
                 {4.5, 0, 2.25, 0.8},  // the next row has no response to mix with
                 {6, 0.5, 0, 0},       // no channel is reached
                 {7, 0.5, 0, 0},      {0, 0.5, 0, 0}, {NAN, 0.5, 0, 0},
                 {1e300, 0.5, 0, 0},  {2, 1, 0, 0},   {2, -0.1, 0, 0}};
    for (const auto& c : cases) {
        double channel = -1, response = -1;
        EXPECT_EQ(HrndmRMF(sampler, &channel, &response, c.energy, c.u), 0);
        EXPECT_NEAR(channel, c.channel, 1e-6) << c.energy;
        EXPECT_NEAR(response, c.response, 1e-6) << c.energy;
    }
    EXPECT_EQ(HrndmRMF(nullptr, nullptr, nullptr, 1, 0), -1);
}

TEST_F(ResponseMatrix, WithAFaultIsRefused) {
    const auto row = [](double low, double high, int groups, std::vector<double> first,
                        std::vector<double> count) -> std::vector<Cell> {
        return {low, high, groups, first, count, std::vector<double>(8, 1)};
    };
    const struct {
        std::vector<FitsTable> tables;
        const char* message;
    } cases[] = {
        {{FitsTable(), matrix(twoGroups())}, "EBOUNDS extension not found"},
        {{FitsTable(), bounds()}, "[SPECRESP] MATRIX extension not found"},
        {{FitsTable(), bounds(9)}, "DETCHANS (9) != NAXIS2 (8) in EBOUNDS"},
        {{FitsTable(), bounds(), matrix(row(3, 5, 10, {1, 1}, {1, 1}))},
         "too big N_GRP(10) at line 2"},
        {{FitsTable(), bounds(), matrix(row(3, 5, 2, {1, 5}, {4, 5}))}, "too big N_CHAN at line 2"},
        {{FitsTable(), bounds(), matrix(row(3, 5, 2, {1, 8}, {1, 2}))},
         "outside the channels at line 2"},
        {{FitsTable(), bounds(), matrix(row(3, 5, 2, {0, 5}, {1, 2}))},
         "outside the channels at line 2"},
        {{FitsTable(), bounds(), matrix(row(3, 5, 2, {5, 2}, {1, 2}))},
         "outside the channels at line 2"},
        {{FitsTable(), bounds(), matrix(row(3, 5, 2, {1, 5}, {-1, 2}))},
         "outside the channels at line 2"},
        {{FitsTable(), bounds(), matrix(row(3, 2, 1, {1, 1}, {1, 1}))},
         "ENERG_LO and ENERG_HI don't rise at line 2"},
        {{FitsTable(), bounds(), matrix(row(3, 9, 1, {1, 1}, {1, 1}))},
         "ENERG_LO and ENERG_HI don't rise at line 3"},
        {{FitsTable(), bounds(), matrix(row(3, 5, 3, {1, 1}, {1, 1}))},
         "fits_read_col('F_CHAN') failed at irow=2 (308)"},
    };
    for (const auto& [tables, message] : cases)
        EXPECT_THAT(errorsOf([&, &content = tables] {
                        read(content);
                        EXPECT_EQ(sampler, nullptr);
                    }),
                    HasSubstr(message));
}

}  // namespace
