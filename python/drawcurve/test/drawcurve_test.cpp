/*
 * Runs drawcurve.py and checks the pictures it leaves: that unusual names work, and that a
 * background is subtracted bin by bin or refused. The fixture gives each test a scratch folder,
 * and in it one with a blank in its name, which serves as TMPDIR too.
 */
#include <gmock/gmock.h>

#include <filesystem>

#include "testing/fitstable.h"
#include "testing/program.h"
#include "testing/scratchfolder.h"

namespace {

/// In bins of 10 s.
FitsTable curve(const std::vector<std::pair<double, double>>& rates, double start = 17468.25) {
    FitsTable table("RATE",
                    {{"TIME", "1D", "s"}, {"XAX_E", "1D"}, {"RATE1", "1D"}, {"ERROR1", "1D"}});
    double time = 0;
    // Times are 0, 10, 20 and so on in seconds, with 5 as half a bin, while start is in days.
    for (const auto& [rate, error] : rates) table.row({10 * time++, 5, rate, error});
    return table.key("TIMEUNIT", std::string("d")).key("TIMEZERO", start);
}

class DrawCurve : public testing::Test {
protected:
    DrawCurve() { std::filesystem::create_directory(place); }
    ProgramResult run(const std::vector<std::string>& arguments) const {
        // The font library keeps its tables until the end.
        return runProgram(
            "drawcurve.py", folder.path(), arguments,
            {{"TMPDIR", place}, {"PATH", BUILD "/bin"}, {"ASAN_OPTIONS", "detect_leaks=0"}});
    }

    // Stays before place, which is made from it: members are initialized in the order of their
    // declaration.
    const ScratchFolder folder;
    const std::string place = folder / "a b";
};

}  // namespace

TEST_F(DrawCurve, FoldersAndPicturesMayHaveAnyNames) {
    writeFits(place + "/curve 1.fits", {curve({{1, 0.1}, {2, 0.1}})});
    // The last name holds the line "$touch ran"; a file named ran would show that it was carried
    // out as a command.
    for (const std::string picture : {"a b/curve 1.png", "a\"b.png", "a\n$touch ran\n.png"}) {
        const ProgramResult result = run({"a b/curve 1.fits", picture});
        ASSERT_EQ(result.status, 0) << picture << result.err;
        EXPECT_EQ(readText(folder / picture).substr(1, 3), "PNG") << picture;
    }
    EXPECT_FALSE(std::filesystem::exists(folder / "ran"));
}

TEST_F(DrawCurve, SubtractsABackgroundOfTheSameBins) {
    writeFits(folder / "all.fits", {curve({{3, 0.3}, {7, 0.5}})});
    writeFits(folder / "far.fits", {curve({{1, 0.4}, {2, 1.2}})});
    // Rates are subtracted and errors added in squares: 3 - 1 = 2 with sqrt(0.09 + 0.16) = 0.5,
    // and 7 - 2 = 5 with sqrt(0.25 + 1.44) = 1.3.
    writeFits(folder / "net.fits", {curve({{2, 0.5}, {5, 1.3}})});
    EXPECT_EQ(run({"all.fits", "all.png", "--background", "far.fits"}).status, 0);
    EXPECT_EQ(run({"net.fits", "net.png"}).status, 0);
    // The pictures are compared byte for byte, so they may not depend on the names of their files.
    EXPECT_EQ(readText(folder / "all.png"), readText(folder / "net.png"));

    // First a bin too few, then as many bins but a day later.
    for (const FitsTable& other : {curve({{1, 0.4}}), curve({{1, 0.4}, {2, 1.2}}, 17469.25)}) {
        writeFits(folder / "far.fits", {other});
        EXPECT_THAT(run({"all.fits", "all.png", "--background", "far.fits"}).err,
                    testing::HasSubstr("far.fits has other bins than all.fits"));
    }
}
