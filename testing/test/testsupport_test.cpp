/*
 * Tests the test helpers themselves: tables and images are written to a scratch folder and read
 * back by name, and the locale object is tried during its life and after it. Each test makes what
 * it needs, so they can run in any order.
 */
#include <cmath>
#include <gmock/gmock.h>

#include "commalocale.h"
#include "fitstable.h"
#include "scratchfolder.h"

using testing::ElementsAre;

TEST(FitsTable, ReadsBackWhatItWrote) {
    const ScratchFolder folder;
    const std::string path = folder / "table.fits";
    writeFits(path,
              {FitsTable().key("ORIGIN", "here"),
               FitsTable("EVENTS", {{"TIME", "1D", "s"},
                                    {"PHA", "2J", "", -999},
                                    {"STATUS", "3X"},
                                    {"NAME", "8A"},
                                    {"PULSE", "1PI"}})
                   .key("TSTART", 100.5)
                   .key("OBJECT", "Crab")
                   .row({1.5, std::vector<double>{1, 2}, std::vector<double>{0, 1, 1}, "one",
                         std::vector<double>{7, 8, 9}})
                   .row({null, null, std::vector<double>{1, 0, 0}, "two", std::vector<double>{}})});

    // Taken apart, as the null comes back as NaN, which equals nothing, not even itself.
    const std::vector<double> times = readColumn(path, "EVENTS", "TIME");
    EXPECT_EQ(times[0], 1.5);
    EXPECT_TRUE(std::isnan(times[1]));
    // One null cell fills both numbers of a "2J" cell, hence -999 twice.
    EXPECT_THAT(readColumn(path, "EVENTS", "PHA"), ElementsAre(1, 2, -999, -999));
    EXPECT_THAT(readColumn(path, "EVENTS", "STATUS"), ElementsAre(0, 1, 1, 1, 0, 0));
    // The second row's list is empty and adds nothing.
    EXPECT_THAT(readColumn(path, "EVENTS", "PULSE"), ElementsAre(7, 8, 9));
    EXPECT_THAT(readTextColumn(path, "EVENTS", "NAME"), ElementsAre("one", "two"));
    EXPECT_EQ(readKey(path, "EVENTS", "OBJECT"), "Crab");
    // Compared as a number, so that the way the header spells it doesn't matter.
    EXPECT_EQ(std::stod(*readKey(path, "EVENTS", "TSTART")), 100.5);
    EXPECT_EQ(readKey(path, "EVENTS", "ABSENT"), std::nullopt);
    EXPECT_EQ(readKey(path, "", "ORIGIN"), "here");
}

TEST(FitsTable, ReadsBackImages) {
    const ScratchFolder folder;
    const std::string path = folder / "image.fits";
    const std::vector<std::vector<double>> rows{{1, 2, 3}, {4, 5, 6}};
    // The unnamed image comes first, as it takes the primary HDU.
    writeFits(path, {FitsTable::image("", rows).key("OBJECT", "Crab"),
                     FitsTable::image("MAP", {{7, 8}}).key("SCALE", 2)});
    EXPECT_EQ(readPixelRows(path, ""), rows);
    EXPECT_THAT(readPixelRows(path, "MAP"), ElementsAre(ElementsAre(7, 8)));
    EXPECT_EQ(readKey(path, "", "OBJECT"), "Crab");
    EXPECT_EQ(readKey(path, "MAP", "SCALE"), "2");
}

TEST(CommaLocale, HoldsWhileItLives) {
    {
        const CommaLocale locale;
        // With a decimal point in force, reading would stop at the comma and give 1.
        EXPECT_EQ(std::stod("1,5"), 1.5);
    }
    // If the comma were still in force, this would give 1.
    EXPECT_EQ(std::stod("1.5"), 1.5);
}
