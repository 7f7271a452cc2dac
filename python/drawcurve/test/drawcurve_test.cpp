#include <gmock/gmock.h>

#include <filesystem>

#include "testing/fitstable.h"
#include "testing/program.h"
#include "testing/scratchfolder.h"

TEST(DrawCurve, FoldersAndPicturesMayHaveAnyNames) {
    const ScratchFolder folder;
    const std::string place = folder / "a b";
    std::filesystem::create_directory(place);
    writeFits(
        place + "/curve 1.fits",
        {FitsTable("RATE", {{"TIME", "1D"}, {"XAX_E", "1D"}, {"RATE1", "1D"}, {"ERROR1", "1D"}})
             .row({0, 5, 1, 0.1})
             .row({10, 5, 2, 0.1})});
    for (const std::string picture : {"a b/curve 1.png", "a\"b.png", "a\n$touch ran\n.png"}) {
        // The font library keeps its tables until the end.
        const ProgramResult result = runProgram(
            "drawcurve.py", folder.path(), {"a b/curve 1.fits", picture},
            {{"TMPDIR", place}, {"PATH", BUILD "/bin"}, {"ASAN_OPTIONS", "detect_leaks=0"}});
        ASSERT_EQ(result.status, 0) << picture << result.err;
        EXPECT_EQ(readText(folder / picture).substr(1, 3), "PNG") << picture;
    }
    EXPECT_FALSE(std::filesystem::exists(folder / "ran"));
}
