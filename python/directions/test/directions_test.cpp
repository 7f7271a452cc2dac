#include <gmock/gmock.h>

#include "testing/fitstable.h"
#include "testing/program.h"
#include "testing/scratchfolder.h"

TEST(Directions, TheShellTakesNoEarlierOnesAfterAFailure) {
    const ScratchFolder folder;
    const std::vector<Column> columns{{"OFFAXISVAL", "1E"}, {"AZIMUTH", "1E"}, {"FRACTION", "1E"}};
    const FitsTable none = FitsTable("OFFAXISHIST", columns).key("INSTRUME", "QMV");
    writeFits(folder / "empty.map", {none});
    writeFits(folder / "good.map", {FitsTable(none).row({0.5, 90, 0.75}).row({1.5, 0, 0.25})});
    writeText(folder / "ask.sh",
              "offaxis=old\neval \"$(\"$1\" \"$2\")\"\necho \"$offaxis/$roll/$photons\"\n");
    const std::pair<const char*, const char*> cases[] = {
        {"good.map", "0.5 0.5 1.5/-90 90 360/33333\n"},
        {"empty.map", "failed/failed/failed\n"},
        {"missing.map", "failed/failed/failed\n"}};
    for (const auto& [map, variables] : cases)
        EXPECT_EQ(
            runProgram("/bin/sh", folder.path(), {"ask.sh", BUILD "/bin/directions.py", map}).out,
            variables)
            << map;
}
