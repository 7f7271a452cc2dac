/*
 * Runs the zrpphas program on small event files in a scratch folder and checks its exit status,
 * its messages and the file it writes. The helpers build the input: eventColumns gives the table
 * layout and eventRow a matching row, so both must keep the same column order. The tests also
 * address columns by their position in that layout. Output columns come back as one flat vector,
 * which element cuts into rows.
 */
#include <gmock/gmock.h>

#include <filesystem>
#include <numeric>

#include "testing/fitstable.h"
#include "testing/program.h"
#include "testing/scratchfolder.h"

using testing::Each;
using testing::HasSubstr;

namespace {

using Numbers = std::vector<double>;

// The first values are overwritten by -1, the null of the two input columns: counting(9, 1, 1) is
// -1, 2, 3 and so on up to 9.
Numbers counting(int count, int first, int nulls = 0) {
    Numbers values(count);
    std::iota(values.begin(), values.end(), first);
    std::fill_n(values.begin(), nulls, -1);
    return values;
}

// Flags count from 1, so flag 25 sets values[24]. A flag must lie between 1 and count, since the
// index isn't checked.
Numbers bits(int count, std::vector<int> flags = {}) {
    Numbers values(count);
    for (int flag : flags) values[flag - 1] = 1;
    return values;
}

// PHAS and PHASALL come third and fourth, which is why the test below looks for TNULL3 and TNULL4.
// The -1 is the column's null; the columns without it have no TNULL for the program to find.
std::vector<Column> eventColumns() {
    return {{"PHAS_INNER3X3", "9I", "", -1},
            {"PHAS_OUTER5X5", "16I", "", -1},
            {"PHAS", "9I"},
            {"PHASALL", "25I"},
            {"PROC_STATUS", "32X"},
            {"STATUS", "48X"}};
}

// The 77s fill the two columns that the program has to write, so a value left untouched shows up
// in the comparison. Flags 3 and 25 of STATUS are set beforehand to show that they survive.
std::vector<Cell> eventRow(Numbers inner, Numbers ring, Numbers procStatus = bits(32)) {
    return {inner, ring, Numbers(9, 77), Numbers(25, 77), procStatus, bits(48, {3, 25})};
}

// Rows count from 0 here, whereas the program's messages count them from 1.
Numbers element(const Numbers& values, size_t row, size_t width) {
    return {values.begin() + row * width, values.begin() + (row + 1) * width};
}

// The file names are relative, so the program has to run in the scratch folder.
ProgramResult run(const ScratchFolder& folder, std::vector<std::string> more = {}) {
    std::vector<std::string> arguments{"infile=events.fits", "outfile=out.fits"};
    arguments.insert(arguments.end(), more.begin(), more.end());
    return runProgram("zrpphas", folder.path(), arguments);
}

}  // namespace

// The four rows are a complete event, one with a null inner pixel and no outer ring, one without
// its inner pixels, and one with flag 32 of PROC_STATUS set.
TEST(Zrpphas, AssemblesThePulseHeightsOfEachEvent) {
    const ScratchFolder folder;
    writeFits(folder / "events.fits",
              {FitsTable("EVENTS", eventColumns())
                   .key("INSTRUME", "ZRP")
                   .row(eventRow(counting(9, 1), counting(16, 10)))
                   .row(eventRow(counting(9, 1, 1), counting(16, 10, 16)))
                   .row(eventRow(counting(9, 1, 9), counting(16, 10)))
                   .row(eventRow(counting(9, 1), counting(16, 10), bits(32, {32})))});
    // The null asked for, -999, differs from the -1 of the input, so a null that was merely copied
    // would be noticed.
    const ProgramResult result = run(folder, {"colbound=-999,0,4095", "chatter=2"});
    ASSERT_EQ(result.status, 0) << result.err;

    const std::string out = folder / "out.fits";
    const Numbers phas = readColumn(out, "EVENTS", "PHAS");
    const Numbers phasall = readColumn(out, "EVENTS", "PHASALL");
    const Numbers status = readColumn(out, "EVENTS", "STATUS");
    // Inner values 1 to 9 go to PHAS; PHASALL has them followed by the ring's 10 to 25, hence 1 to
    // 25.
    EXPECT_EQ(element(phas, 0, 9), counting(9, 1));
    EXPECT_EQ(element(phasall, 0, 25), counting(25, 1));
    EXPECT_EQ(element(status, 0, 48), bits(48, {3, 25}));
    // One null among the inner pixels doesn't spoil the event: the expected row is -999, then 2 to
    // 9, then sixteen times -999 for the ring.
    Numbers innerOnly(25, -999);
    std::iota(innerOnly.begin() + 1, innerOnly.begin() + 9, 2);
    EXPECT_EQ(element(phasall, 1, 25), innerOnly);
    // Flag 24 is the one added for an event whose outer ring is missing.
    EXPECT_EQ(element(status, 1, 48), bits(48, {3, 24, 25}));
    // Without inner pixels the good ring is given up as well, and a bad PROC_STATUS discards good
    // pixels. Neither case adds a flag to STATUS.
    for (size_t row : {2, 3}) {
        EXPECT_THAT(element(phas, row, 9), Each(-999)) << row;
        EXPECT_THAT(element(phasall, row, 25), Each(-999)) << row;
        EXPECT_EQ(element(status, row, 48), bits(48, {3, 25})) << row;
    }
    for (const char* column : {"3", "4"}) {
        EXPECT_EQ(readKey(out, "EVENTS", std::string("TNULL") + column), "-999");
        EXPECT_EQ(readKey(out, "EVENTS", std::string("TLMIN") + column), "0");
        EXPECT_EQ(readKey(out, "EVENTS", std::string("TLMAX") + column), "4095");
    }
    // The row with the bad PROC_STATUS is left out of the number of events: 1 complete, 1 with
    // inner pixels only and 1 with bad ones make 3.
    for (const char* line :
         {"PROC_STATUS false at row: 4. Writing nulls to PHAS.",
          "3x3 present but 5x5 missing at row: 2.", "3x3 is missing at row: 3.",
          "Number of events:        3", " good 3x3 and outer 5x5: 1", " good 3x3 only:          1",
          " bad 3x3:    1", " bad PROC_STATUS events:             1"})
        EXPECT_THAT(result.out, HasSubstr(line));
}

TEST(Zrpphas, RefusesUnsuitableFiles) {
    const auto without = [](size_t column) {
        auto columns = eventColumns();
        columns[column].null.reset();
        return columns;
    };
    const auto withFormat = [](size_t column, const char* format) {
        auto columns = eventColumns();
        columns[column].format = format;
        return columns;
    };
    // Each case spoils one thing and leaves the rest acceptable, so the message can be traced to
    // it. The first shows that the instrument's name is compared with regard to case.
    const struct {
        std::vector<Column> columns;
        const char *instrument, *colbound, *message;
    } cases[] = {
        {eventColumns(), "zrp", "", "INSTRUME in FITS file header should be ZRP"},
        {without(0), "ZRP", "", "PHAS_INNER3X3 column lacks TNULL"},
        {without(1), "ZRP", "", "PHAS_OUTER5X5 column lacks TNULL"},
        {eventColumns(), "ZRP", "0,99999", "TLMIN should be between -32768 and 32767"},
        {withFormat(2, "8I"), "ZRP", "", "Must be 9 elements in PHAS"},
        {withFormat(3, "24I"), "ZRP", "", "Must be 25 elements in PHASALL"},
    };
    for (const auto& [columns, instrument, colbound, message] : cases) {
        // A new folder for each case keeps an output file of an earlier one from deciding the last
        // check.
        const ScratchFolder folder;
        FitsTable events("EVENTS", columns);
        std::vector<Cell> row;
        // One number per cell will do, as the expected messages concern the keywords, the
        // parameter and the column formats.
        for (size_t i = 0; i < columns.size(); ++i) row.push_back(Numbers{1});
        writeFits(folder / "events.fits", {events.key("INSTRUME", instrument).row(row)});
        const ProgramResult result = run(folder, {std::string("colbound=") + colbound});
        EXPECT_EQ(result.status, 1) << message;
        EXPECT_THAT(result.err, HasSubstr(message));
        EXPECT_FALSE(std::filesystem::exists(folder / "out.fits")) << message;
    }
}

// The format and the cell of STATUS, the last column, are shortened together so that the input
// file itself stays consistent.
TEST(Zrpphas, NeedsRoomForEveryFlag) {
    const ScratchFolder folder;
    std::vector<Column> columns = eventColumns();
    columns.back().format = "16X";
    std::vector<Cell> row = eventRow(counting(9, 1), counting(16, 10));
    row.back() = bits(16);
    writeFits(folder / "events.fits",
              {FitsTable("EVENTS", columns).key("INSTRUME", "ZRP").row(row)});
    const ProgramResult result = run(folder);
    EXPECT_EQ(result.status, 1);
    EXPECT_THAT(result.err, HasSubstr("STATUS column should have 48 bits, not 16"));
}
