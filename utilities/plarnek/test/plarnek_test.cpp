#include <filesystem>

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

TEST_F(Plarnek, AFailedCopyLeavesTheOutputAsItWas) {
    // The table promises rows that the file doesn't have.
    const auto whole = std::filesystem::file_size(folder / "in.fits");
    writeFits(folder / "in.fits",
              {FitsTable("LONG", {{"A", "5000J"}}).row({std::vector<double>(5000)})});
    ASSERT_GT(std::filesystem::file_size(folder / "in.fits"), whole);
    std::filesystem::resize_file(folder / "in.fits", whole);
    const std::string before = readText(folder / "out.fits");
    EXPECT_NE(run().status, 0);
    EXPECT_EQ(readText(folder / "out.fits"), before);
}
