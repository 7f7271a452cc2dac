/*
 * Writes small line files to a scratch folder and checks what load() makes of them: the choice of
 * table, the units, the weighted mean and the errors.
 */
#include "callines.h"

#include <gmock/gmock.h>

#include "testing/fitstable.h"
#include "testing/scratchfolder.h"

using testing::HasSubstr;
using testing::ThrowsMessage;

namespace {
// Without units, the values count as eV.
const std::vector<Column> columns = {{"ENERGY", "1D"}, {"WIDTH", "1D"}, {"INTENSITY", "1D"}};
}

TEST(CalLines, LoadsTheNamedFeature) {
    const ScratchFolder folder;
    const std::string file = folder / "lines.fits";
    writeFits(
        file,
        {FitsTable("OTHER", columns).row({100, 1, 1}),
         FitsTable("PAIR", columns).row({5898, 2, 3}).row({5888, 2.5, 1}),
         FitsTable("IN_KEV", {{"ENERGY", "1D", "keV"}, {"WIDTH", "1D", "keV"}, {"INTENSITY", "1D"}})
             .row({5.9, 0.002, 1})});
    callines::CalLines lines;
    callines::load(file, "PAIR", lines);
    EXPECT_EQ(lines.count, 2);
    // (3 * 5898 + 1 * 5888) / 4 = 5895.5, which a double holds exactly.
    EXPECT_EQ(lines.reference, 5895.5);
    EXPECT_EQ(callines::getMinEnergy(lines), 5888);
    EXPECT_EQ(callines::getMaxEnergy(lines), 5898);
    // The same object is loaded again, so leftovers of PAIR would show in the mean and in
    // width[0].
    callines::load(file, "IN_KEV", lines);
    EXPECT_NEAR(lines.reference, 5900, 1e-9);
    EXPECT_NEAR(lines.width[0], 2, 1e-9);
}

TEST(CalLines, RefusesFeaturesThatMakeNoSense) {
    const ScratchFolder folder;
    const std::string file = folder / "lines.fits";
    writeFits(file, {FitsTable("EMPTY", columns), FitsTable("DARK", columns).row({5898, 2, 0}),
                     FitsTable("HOLE", columns).row({5898, 2, 1}).row({null, 2, 1})});
    // HOLE has a good first row, so its case shows that later rows are checked too and that the
    // message counts rows from 1.
    const struct {
        const char* feature;
        const char* message;
    } cases[] = {{"EMPTY", "no line components"},
                 {"DARK", "row 1 needs"},
                 {"HOLE", "row 2 needs"},
                 {"ABSENT", "ABSENT"}};
    for (const auto& [feature, message] : cases) {
        callines::CalLines lines;
        EXPECT_THAT([&] { callines::load(file, feature, lines); },
                    ThrowsMessage<std::runtime_error>(HasSubstr(message)))
            << feature;
    }
}
