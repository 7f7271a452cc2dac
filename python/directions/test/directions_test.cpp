/*
 * Runs directions.py on small off-axis histograms and checks the assignments that it writes for a
 * shell to evaluate. The first test does so through a shell script and a little plinvar of its
 * own, so that quoting, region files, messages and failures show as a calling script meets them.
 * The second looks at the number of photons alone.
 */
#include <gmock/gmock.h>

#include <filesystem>

#include "testing/fitstable.h"
#include "testing/program.h"
#include "testing/scratchfolder.h"

using testing::HasSubstr;

namespace {

FitsTable histogram(const std::string& instrument) {
    return FitsTable("OFFAXISHIST", {{"OFFAXISVAL", "1E"},
                                     {"AZIMUTH", "1E"},
                                     {"FRACTION", "1E"},
                                     {"RA_PNT", "1E"},
                                     {"DEC_PNT", "1E"},
                                     {"PA_NOMXP", "1E"}})
        .key("INSTRUME", instrument);
}

}  // namespace

TEST(Directions, TheShellTakesThoseOfThisSourceOrNone) {
    const ScratchFolder folder;
    const FitsTable none = histogram("QMV");
    writeFits(folder / "empty.map", {none});
    writeFits(folder / "good.map",
              {FitsTable(none).row({0.5, 90, 0.75, 0, 0, 0}).row({1.5, 0, 0.25, 0, 0, 0})});
    writeFits(folder / "far.map", {FitsTable(none).row({2030, 90, 1, 0, 0, 0})});
    // The region's places don't matter here.
    writeText(folder / "plinvar", "#!/bin/sh\necho region >\"${2#outfile=}\"; echo a hole >&2\n");
    // It has to be executable to be found through PATH, where this folder comes first.
    std::filesystem::permissions(folder / "plinvar", std::filesystem::perms::owner_all);
    // offaxis starts as old, so a run that assigns nothing shows in the output.
    writeText(folder / "ask.sh", "offaxis=old\neval \"$(" BUILD
                                 "/bin/directions.py \"$@\")\"\n"
                                 "echo \"$offaxis/$roll/$photons/$regions\"\n");
    writeText(folder / "notes.txt", "another's");
    // The first region file's name is taken by a link. The program has to put a file in its place,
    // as writing through the link would change notes.txt. The quotes and $HOME in the name must
    // come through eval as they are.
    std::filesystem::create_symlink("notes.txt", folder / "\"$HOME\".reg.1");
    const std::string failed = "failed/failed/failed/failed\n";
    const struct {
        std::vector<std::string> arguments;
        std::string variables, reason;
    } cases[] = {{{"good.map"}, "0.5 0.5 1.5/-90 90 360/33333/\n", ""},
                 {{"good.map", "QMV", "\"$HOME\".reg"},
                  "0.5 0.5 1.5/-90 90 360/33333/\"$HOME\".reg.1,\"$HOME\".reg.2\n",
                  "a hole"},
                 {{"empty.map"}, failed, "empty.map has no exposure"},
                 {{"far.map"}, failed, "the source was 2030' off the axis. Are ra and dec right?"},
                 {{"missing.map"}, failed, "missing.map can't be read"}};
    for (const auto& [arguments, variables, reason] : cases) {
        std::vector<std::string> words{"ask.sh"};
        words.insert(words.end(), arguments.begin(), arguments.end());
        const ProgramResult result = runProgram("/bin/sh", folder.path(), words,
                                                {{"PATH", folder.path() + ":/usr/bin:/bin"}});
        EXPECT_EQ(result.out, variables);
        EXPECT_THAT(result.err, HasSubstr(reason));
        // The second case lists two region files, yet the hole is told once. For an empty reason
        // find gives 0 and rfind the length, so these agree only if nothing was told at all.
        EXPECT_EQ(result.err.find(reason), result.err.rfind(reason)) << "told twice";
    }
    EXPECT_EQ(readText(folder / "notes.txt"), "another's");
    EXPECT_EQ(readText(folder / "\"$HOME\".reg.1"), "region\n");
}

TEST(Directions, ManyShareTheirPhotons) {
    const ScratchFolder folder;
    for (const auto& [instrument, photons] :
         {std::pair{"ZRP", 10000}, {"JVD1", 10000}, {"QMV", 20000}}) {
        FitsTable map = histogram(instrument);
        // Equal fractions that add up to 1, from 0 to 2.3 off the axis.
        for (int i = 0; i < 24; ++i) map.row({0.1 * i, 90, 1. / 24, 0, 0, 0});
        writeFits(folder / "source.map", {map});
        // The line's end belongs to the text looked for, as 10000 would also match the start of
        // 100000.
        EXPECT_THAT(runProgram("directions.py", folder.path(), {"source.map"}).out,
                    HasSubstr("photons=" + std::to_string(photons) + "\n"))
            << instrument;
    }
}
