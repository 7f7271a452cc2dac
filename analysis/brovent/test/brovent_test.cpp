/*
 * Checks the order on plain values first, then runs the whole tool on an input file that the
 * fixture writes anew for each test.
 */
#include <cmath>

#include "brovent/roworder.h"
#include "testing/checksums.h"
#include "testing/fitstable.h"
#include "testing/tooltest.h"

using testing::ElementsAre;

namespace {

struct Brovent : ToolTest {
    Brovent() : ToolTest("brovent", {"infile=in.fits[HEAD]", "outfile=out.fits", "columns=TIME"}) {
        FitsTable table("HEAD", {{"TIME", "1D"}, {"LIST", "1QJ"}, {"NAME", "1A"}});
        table.key("MJDREFI", 55197);
        // The two rows of time 3 differ only in the case of their names, which shows whether equal
        // times keep their order.
        const std::pair<double, const char*> rows[] = {{3, "c"}, {1, "a"}, {3, "C"}, {2, "b"}};
        // Each list is as long as its time, so a list that lost its row would show.
        for (const auto& [time, name] : rows)
            table.row({time, std::vector<double>(int(time), time), name});
        writeFits(folder / "in.fits", {FitsTable("OTHER", {{"TIME", "1D"}}), table});
    }
};

}  // namespace

TEST(RowOrder, KeepsNanAtTheEnd) {
    const std::vector<double> values = {NAN, 2, 1, NAN, 2, -INFINITY};
    EXPECT_THAT(brovent::risingOrder(values, false), ElementsAre(5, 2, 1, 4, 0, 3));
    // The second 2, at place 4, is dropped. Both NaNs stay, since NaN doesn't equal itself.
    EXPECT_THAT(brovent::risingOrder(values, true), ElementsAre(5, 2, 1, 0, 3));
}

TEST_F(Brovent, SortsTheSelectedTable) {
    ASSERT_EQ(run().status, 0);
    EXPECT_THAT(readColumn(folder / "out.fits", "HEAD", "TIME"), ElementsAre(1, 2, 3, 3));
    EXPECT_THAT(readTextColumn(folder / "out.fits", "HEAD", "NAME"),
                ElementsAre("a", "b", "c", "C"));
    EXPECT_THAT(readColumn(folder / "out.fits", "HEAD", "LIST"),
                ElementsAre(1, 2, 2, 3, 3, 3, 3, 3, 3));
    EXPECT_EQ(readKey(folder / "out.fits", "HEAD", "MJDREFI"), "55197");
    // The first run has left an out.fits, so this one needs clobber.
    ASSERT_EQ(
        run({"unique=YES", "clobber=YES", "method=heap", "memory=YES", "copyall=NO", "history=NO"})
            .status,
        0);
    EXPECT_THAT(readTextColumn(folder / "out.fits", "HEAD", "NAME"), ElementsAre("a", "b", "c"));
}

TEST_F(Brovent, RenewsChecksumsWhereThereAreSome) {
    ASSERT_EQ(run().status, 0);
    EXPECT_FALSE(readKey(folder / "out.fits", "HEAD", "CHECKSUM"));
    addChecksums(folder / "in.fits");
    for (const char* unique : {"unique=no", "unique=yes"}) {
        ASSERT_EQ(run({unique, "clobber=yes"}).status, 0);
        EXPECT_TRUE(readKey(folder / "out.fits", "HEAD", "CHECKSUM"));
        expectValidChecksums(folder / "out.fits");
    }
}

TEST_F(Brovent, RefusesToTakeRowsOutWhereAListIsDamaged) {
    // In bytes that is 2^64 - 4, which reads as -4 in a signed 64-bit number.
    constexpr long long count = (1LL << 62) - 1;  // four bytes each, which wrap around
    stretchList(folder / "in.fits", "HEAD", "LIST", 1, count, 4);
    // It takes unique=yes to get there: when no row is to go, cut returns before it looks at the
    // lists.
    expectError({"unique=yes"}, "can't take rows out of in.fits[HEAD]");
}

TEST_F(Brovent, TellsWhatIsWrong) {
    expectError({"columns=NONE"}, "NONE");
    expectError({"infile=none.fits"}, "none.fits");
    // The mark in front allows a file to be overwritten, but the input must not be.
    expectError({"outfile=!in.fits"}, "in.fits");
    expectError({"copyall=yes"}, "copyall");
}
