/*
 * Runs the program on small FITS files and checks what the output holds afterwards. The fixture
 * writes an input with two tables and an output with one, whose differing values tell where an HDU
 * came from. The tests cover the choice of the input HDU, both ways of appending (through a copy
 * and in place), runs at the same time, and damaged files, which must stay byte for byte as they
 * were.
 */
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
    // Level 5 is the one at which the program reports its steps; the next run, without it, prints
    // nothing.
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

TEST_F(Plarnek, AnEmptySelectionChoosesNothing) {
    EXPECT_EQ(run({"infile=in.fits[]"}).status, 0);
    EXPECT_THAT(readColumn(folder / "out.fits", "ONE", "A"), ElementsAre(1));
}

TEST_F(Plarnek, AppendsBehindTheLastHduNotBehindWhatFillsTheFile) {
    const std::string whole = readText(folder / "out.fits");
    // Less than a FITS block of 2880 bytes, more than one, and exactly one: each must be cut off,
    // or the new HDU would begin at the wrong place.
    for (const std::string& filling : {std::string("\n"), std::string(100, '\0'),
                                       std::string(5000, ' '), std::string(2880, '\0')}) {
        writeText(folder / "out.fits", whole + filling);
        EXPECT_EQ(run().status, 0) << filling.size();
        EXPECT_THAT(readColumn(folder / "out.fits", "2", "A"), ElementsAre(1)) << filling.size();
    }
}

TEST_F(Plarnek, AppendsInPlaceWhereThereCanBeNoCopy) {
    // The name has 245 characters, and Linux allows 255, so the longer name of the copy can't be
    // created and the program falls back to appending in place.
    const std::string name = std::string(240, 'x') + ".fits";  // a copy's is longer
    std::filesystem::rename(folder / "out.fits", folder / name);
    const std::string before = readText(folder / name);
    writeText(folder / name, before + "\n");
    std::vector<std::future<int>> runs;
    for (int i = 0; i < 4; ++i)
        runs.push_back(
            std::async(std::launch::async, [&] { return run({"outfile=" + name}).status; }));
    for (std::future<int>& each : runs) EXPECT_EQ(each.get(), 0);
    // The old table is extension 1 and the four runs add 2 to 5, so a lost HDU would leave no
    // extension 5.
    EXPECT_THAT(readColumn(folder / name, "5", "A"), ElementsAre(1));
    EXPECT_EQ(readText(folder / name).substr(0, before.size()), before);
}

TEST_F(Plarnek, WritesOverNoHduThatItCanNotRead) {
    writeFits(folder / "out.fits",
              {FitsTable("ONE", {{"A", "1J"}}), FitsTable("TWO", {{"A", "1J"}})});
    std::string text = readText(folder / "out.fits");
    // Eight characters replace eight, so the size and the blocks stay the same and just the last
    // HDU's header becomes unreadable. Taking HDU 2 for the last one would write over it.
    text.replace(text.rfind("XTENSION= 'BINTABLE'"), 8, "XXTENSIO");
    writeText(folder / "out.fits", text);
    const ProgramResult result = run();
    EXPECT_NE(result.status, 0);
    EXPECT_THAT(result.err, HasSubstr("can't read HDU 3 of out.fits"));
    EXPECT_EQ(readText(folder / "out.fits"), text);
}

TEST_F(Plarnek, RunsAtTheSameTimeAllAppendTheirs) {
    std::vector<std::future<int>> runs;
    for (int i = 0; i < 8; ++i)
        runs.push_back(std::async(std::launch::async, [this] { return run().status; }));
    for (std::future<int>& each : runs) EXPECT_EQ(each.get(), 0);
    // Extension 1 is the old table. Eight more exist only if no run replaced the file with a copy
    // that lacks another run's HDU.
    EXPECT_THAT(readColumn(folder / "out.fits", "9", "A"), ElementsAre(1));
}

TEST_F(Plarnek, HdusThatAreCutShortAreRefused) {
    writeFits(folder / "long.fits",
              {FitsTable("LONG", {{"A", "5000J"}}).row({std::vector<double>(5000)})});
    // The row alone takes 5000 * 4 = 20000 bytes, but 8640 are left for the headers and the data
    // together.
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
