#include <filesystem>
#include <future>

#include "testing/fitstable.h"
#include "testing/tooltest.h"

using testing::ElementsAre;
using testing::HasSubstr;

namespace {

struct Plarnek : ToolTest {
    Plarnek() : ToolTest("plarnek", {"infile=in.fits", "outfile=out.fits"}) {
        writeFits(folder / "in.fits", {FitsTable("ONE", {{"A", "1J"}}).row({1}),
                                       FitsTable("TWO", {{"A", "1J"}}).row({2})});
        writeFits(folder / "out.fits", {FitsTable("OLD", {{"A", "1J"}}).row({0})});
    }
};

}  // namespace

TEST_F(Plarnek, AppendsTheFirstHduWithDataOrTheOneNamed) {
    EXPECT_THAT(run({"chatter=5"}).out, HasSubstr("Appended input HDU to the output file.\n"));
    EXPECT_EQ(run({"infile=in.fits[TWO]"}).out, "");
    EXPECT_THAT(readColumn(folder / "out.fits", "OLD", "A"), ElementsAre(0));
    EXPECT_THAT(readColumn(folder / "out.fits", "ONE", "A"), ElementsAre(1));
    EXPECT_THAT(readColumn(folder / "out.fits", "TWO", "A"), ElementsAre(2));
}

TEST_F(Plarnek, TakesGoodTimesForData) {
    writeFits(folder / "in.fits", {FitsTable("GTI", {{"START", "1D"}}).row({4})});
    EXPECT_EQ(run().status, 0);
    EXPECT_THAT(readColumn(folder / "out.fits", "GTI", "START"), ElementsAre(4));
}

TEST_F(Plarnek, RunsAtTheSameTimeAllAppendTheirs) {
    std::vector<std::future<int>> runs;
    for (int i = 0; i < 8; ++i)
        runs.push_back(std::async(std::launch::async, [this] { return run().status; }));
    for (std::future<int>& each : runs) EXPECT_EQ(each.get(), 0);
    EXPECT_THAT(readColumn(folder / "out.fits", "9", "A"), ElementsAre(1));
}

TEST_F(Plarnek, HdusThatAreCutShortAreRefused) {
    writeFits(folder / "long.fits",
              {FitsTable("LONG", {{"A", "5000J"}}).row({std::vector<double>(5000)})});
    std::filesystem::resize_file(folder / "long.fits", 3 * 2880);
    const std::string names[] = {"in.fits", "out.fits", "long.fits"};
    std::vector<std::string> before;
    for (const std::string& name : names) before.push_back(readText(folder / name));
    for (const char* change : {"infile=long.fits", "outfile=long.fits"}) {
        const ProgramResult result = run({change});
        EXPECT_EQ(result.status, END_OF_FILE) << change;
        EXPECT_THAT(result.err, HasSubstr("long.fits is cut short")) << change;
    }
    for (int i = 0; i < 3; ++i) EXPECT_EQ(readText(folder / names[i]), before[i]) << names[i];
}
