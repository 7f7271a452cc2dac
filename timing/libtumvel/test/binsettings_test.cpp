/*
 * Tests how the library reads the length and number of bins from a parameter file. The fixture
 * writes that file into a scratch folder, points PFILES at it and keeps what was read in its
 * members. These, status included, carry over from one readParameters call to the next within a
 * test.
 */
#include <gmock/gmock.h>

#include <cstdlib>

#include "qmb.h"
#include "testing/commalocale.h"
#include "testing/scratchfolder.h"
#include "tumvel.h"

namespace {

struct BinSettings : testing::Test {
    timing_task task{};
    timing_params params{};
    int status = 0;

    void readParameters(const std::string& dtnb, const std::string& nbint) {
        const ScratchFolder folder;
        writeText(folder / "settings.par",
                  "dtnb,s,h,\"" + dtnb + "\",,,\"\"\nnbint,s,h,\"" + nbint + "\",,,\"\"\n");
        setenv("PFILES", folder.path().c_str(), 1);
        char program[] = "settings";
        char* words[] = {program};
        // A failure here leaves only this function; the calling test goes on with the old values.
        ASSERT_EQ(QMBInit(1, words), 0);
        task.max_newbins = 512;
        params.binmode = timing_linear;
        params.total_span = 1;
        qygettime(&task, &params, &status);
        qygetnbin(&task, &params, &status);
        QMBClose(1);
    }
};

}  // namespace

TEST_F(BinSettings, MultiplesOfTheSmallestBinAreKept) {
    task.newbin_multiple = 1;
    params.min_newbin = 0.7;
    readParameters("70.7", "INDEF");
    EXPECT_EQ(status, 0);
    EXPECT_DOUBLE_EQ(params.dtnb, 70.7);
    // 71 / 0.7 is about 101.4, so 101 of the smallest bins remain: 101 * 0.7 = 70.7.
    readParameters("71", "INDEF");
    EXPECT_DOUBLE_EQ(params.dtnb, 70.7);
}

TEST_F(BinSettings, APowerOfTwoMustBeANumberOfBins) {
    task.power_of_two = 1;
    readParameters("100", "1000");
    EXPECT_EQ(params.nbint, 1024);
    // The next power of two, 2^31 = 2147483648, is beyond a 32-bit int.
    readParameters("100", "2000000000");
    EXPECT_EQ(status, -1);
}

TEST(FileOptions, HaveDecimalPoints) {
    const CommaLocale callersLocale;
    timing_option pair{};
    EXPECT_EQ(qymatchopt_dbl("MU1.25", "MU", &pair), 1);
    EXPECT_EQ(pair.real, 1.25);
}
