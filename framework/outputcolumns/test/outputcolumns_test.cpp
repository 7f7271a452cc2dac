/*
 * Adds columns to a copy of a small table and asks for them again, to separate the names that may
 * be reused from those that must be refused.
 */
#include "outputcolumns.h"

#include <gmock/gmock.h>

#include "libqorfits_1.0/openfile.h"
#include "testing/fitstable.h"
#include "testing/scratchfolder.h"

TEST(AddChosenColumn, ReplacesOnlyWhatTheProgramMakes) {
    const ScratchFolder folder;
    writeFits(folder / "in.fits", {FitsTable("EVENTS", {{"TIME", "1D"}, {"PHA2", "1I"}})});
    qorfits::FilePtr table = nullptr;
    qorfits::clone(folder / "in.fits", folder / "out.fits", &table, true);
    const qorfits::OpenFile file(table);
    qorfits::move(table, "EVENTS");
    const auto add = [&](const char* name, const char* format = "J") {
        return outputcolumns::addChosenColumn(table, {name, format, "by this program"}, "PHA2");
    };
    const std::string longName(40, 'N');
    EXPECT_TRUE(add("OURS"));
    EXPECT_TRUE(add(longName.c_str()));
    // PHA2 has type I, not J, but passes as the usual name; "ours" shows that case doesn't matter.
    for (const char* name : {"OURS", "ours", "PHA2", longName.c_str()}) EXPECT_FALSE(add(name));
    EXPECT_THROW(add("TIME"), std::runtime_error);
    EXPECT_THROW(add("OURS", "D"), std::runtime_error);
}
