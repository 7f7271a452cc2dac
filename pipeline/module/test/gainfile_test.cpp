/*
 * Checks how a gain file, either a FITS table or a plain text, is read and searched for the entry
 * of a pixel at a time. Each test writes small files into its own scratch folder, reads them back
 * through read(), and then asks zhv_gain_param_get() or looks at the status of a refusal.
 */
#include <gmock/gmock.h>

#include <cstdlib>
#include <memory>

#include "testing/fitstable.h"
#include "testing/scratchfolder.h"
#include "zandrok.h"

namespace {

using Gains = std::unique_ptr<zhv_gains, decltype(&std::free)>;

// The gains come as one block that the caller has to release with free(), which the pointer does
// here. A refused file gives null, with the reason in status if one is passed.
Gains read(const std::string& path, int* status = nullptr) {
    return {zhv_gain_file_read(path.c_str(), status), std::free};
}

struct Row {
    double start, stop;
    int pixel, method, np;
    double p0;
};

void write(const std::string& path, const std::vector<Row>& rows, bool hasDegrees = true) {
    std::vector<Column> columns{
        {"START", "1D"}, {"STOP", "1D"}, {"PIXEL", "1I"}, {"METHOD", "1I"}, {"P0", "1D"}};
    // Without this column a table says nothing about the degree, which matters for some methods
    // only.
    if (hasDegrees) columns.push_back({"NP", "1I"});
    FitsTable table("GAIN", columns);
    table.key("PI_ESCAL", 2.0);
    for (const Row& row : rows) {
        std::vector<Cell> cells{row.start, row.stop, row.pixel, row.method, row.p0};
        if (hasDegrees) cells.push_back(row.np);
        table.row(cells);
    }
    writeFits(path, {table});
}

std::string textLines(int count) {
    std::string text = "# pixel, P1, P2\n";
    for (int pixel = 0; pixel < count; ++pixel) text += std::to_string(pixel) + " 2.5 0.25\n";
    return text;
}

}  // namespace

TEST(GainFile, GivesTheFirstValidEntry) {
    const ScratchFolder folder;
    // Both entries of pixel 4 hold from 15 to 20, and there the earlier row wins: time 20 gives 1,
    // time 20.1 gives 2. A start and stop of 0 set no limits, so pixel 5 is found even at -1e9.
    write(folder / "gain.fits", {{10, 20, 4, 0, 1, 1}, {15, 30, 4, 0, 1, 2}, {0, 0, 5, 0, 1, 3}});
    const Gains gains = read(folder / "gain.fits");
    ASSERT_NE(gains, nullptr);
    EXPECT_EQ(gains->pi_escal, 2);
    const struct {
        int pixel;
        double time, p0;
    } cases[] = {{4, 10, 1}, {4, 20, 1}, {4, 20.1, 2}, {5, -1e9, 3}};
    for (const auto& [pixel, time, p0] : cases) {
        const zhv_gain* const gain = zhv_gain_param_get(gains.get(), pixel, time, nullptr);
        ASSERT_NE(gain, nullptr) << time;
        EXPECT_EQ(gain->p[0], p0) << time;
    }
    int status = 0;
    // Status 1 means that no entry holds at this time, -1 that there are no gains to search.
    EXPECT_EQ(zhv_gain_param_get(gains.get(), 4, 31, &status), nullptr);
    EXPECT_EQ(status, 1);
    EXPECT_EQ(zhv_gain_param_get(nullptr, 4, 31, &status), nullptr);
    EXPECT_EQ(status, -1);
}

TEST(GainFile, MayBeAText) {
    const ScratchFolder folder;
    writeText(folder / "gain.txt", textLines(32));
    const Gains gains = read(folder / "gain.txt");
    ASSERT_NE(gains, nullptr);
    const zhv_gain* const gain = zhv_gain_param_get(gains.get(), 31, 100, nullptr);
    ASSERT_NE(gain, nullptr);
    EXPECT_EQ(gain->np, 2);
    // The text has no P0, so the constant term is 0 and the two given coefficients follow it.
    EXPECT_THAT(std::vector(gain->p, gain->p + 4), testing::ElementsAre(0, 2.5, 0.25, 0));
}

TEST(GainFile, IsRefusedWhereItIsWrong) {
    const ScratchFolder folder;
    write(folder / "degree.fits", {{0, 0, 4, 0, 9, 1}});
    // Method 1 does without NP and is accepted at the end of the test; the same table with method
    // 0 is refused for the lacking column. A degree of 9 is refused too, as is a text with 31
    // pixels instead of 32 or one that begins with pixel 1.
    write(folder / "other.fits", {{0, 0, 4, 1, 0, 1}}, false);
    write(folder / "none.fits", {{0, 0, 4, 0, 0, 1}}, false);
    writeText(folder / "short.txt", textLines(31));
    writeText(folder / "order.txt", "1 2.5\n");
    const struct {
        const char* file;
        int status;
    } cases[] = {{"degree.fits", -1},
                 {"none.fits", COL_NOT_FOUND},
                 {"short.txt", -1},
                 {"order.txt", -1},
                 {"missing.fits", ENOENT}};
    for (const auto& [file, expected] : cases) {
        int status = 0;
        EXPECT_EQ(read(folder / file, &status), nullptr) << file;
        EXPECT_EQ(status, expected) << file;
    }
    EXPECT_NE(read(folder / "other.fits"), nullptr);
}
