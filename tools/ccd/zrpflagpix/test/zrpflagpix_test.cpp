/*
 * Runs the zrpflagpix program in a scratch folder on small FITS files and checks its status
 * columns, pulse heights, list and images of bad pixels, messages and exit status. A test writes
 * its input tables first, as the arguments refer to them by file name, then calls run() and reads
 * the results with helpers such as statusOf() and pixelOf(). Where output is read, the exit status
 * is asserted before, since a failed run may not have left any.
 */
#include <fitsio.h>
#include <gmock/gmock.h>

#include <algorithm>

#include "testdata/ccdevents.h"
#include "testing/calibrationdatabase.h"
#include "testing/program.h"
#include "testing/scratchfolder.h"

using testing::Contains;
using testing::Each;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;

namespace {

using Flags = std::vector<int>;

std::vector<Flags> statusOf(const std::string& path, const std::string& extension) {
    // The bits of all rows come in one sequence, 48 to a row: index 50 belongs to the second
    // event, and 50 % 48 + 1 makes it flag 3.
    const std::vector<double> bits = readColumn(path, extension, "STATUS");
    std::vector<Flags> events(bits.size() / 48);
    for (size_t i = 0; i < bits.size(); ++i)
        if (bits[i]) events[i / 48].push_back(static_cast<int>(i % 48 + 1));
    return events;
}

// Rows count from 0 here: row 4 takes the elements 36 to 44.
std::vector<double> nine(const std::vector<double>& values, size_t row) {
    return {values.begin() + 9 * row, values.begin() + 9 * (row + 1)};
}

// CFITSIO calls return at once when status already holds an error, so the one check at the end
// covers them all. An empty extension means the primary image.
long long pixelOf(const std::string& path, const std::string& extension, long x, long y) {
    int status = 0;
    fitsfile* file = nullptr;
    long long value = 0;
    long pixel[] = {x, y};
    // Takes the path literally, so brackets in a folder's name aren't read as a filter.
    fits_open_diskfile(&file, path.c_str(), READONLY, &status);
    if (!extension.empty())
        fits_movnam_hdu(file, IMAGE_HDU, const_cast<char*>(extension.c_str()), 0, &status);
    fits_read_pix(file, TLONGLONG, pixel, 1, nullptr, &value, nullptr, &status);
    fits_close_file(file, &status);
    EXPECT_EQ(status, 0) << path << ", " << extension;
    return value;
}

/// A run on events.fits without calibration files, unless the arguments name some.
ProgramResult run(const ScratchFolder& folder, const std::vector<std::string>& more,
                  const std::map<std::string, std::string>& environment = {}) {
    std::vector<std::string> arguments{"infile=events.fits", "outfile=out.fits"};
    for (const char* file : {"badpixfile", "maskfile"})
        if (std::ranges::none_of(more, [&](const auto& text) { return text.starts_with(file); }))
            arguments.push_back(std::string(file) + "=none");
    arguments.insert(arguments.end(), more.begin(), more.end());
    return runProgram("zrpflagpix", folder.path(), arguments, environment);
}

FitsTable pixelTable(const std::string& extension, const std::string& timeColumn) {
    FitsTable table(
        extension,
        {{timeColumn, "1D"}, {"ACTX", "1I"}, {"ACTY", "1I"}, {"CCD_ID", "1B"}, {"YEXTEND", "1I"}});
    return table.key("INSTRUME", "ZRP");
}

FitsTable maskTable() {
    FitsTable table("MASK", {{"CCD_ID", "1B"},
                             {"ACTX", "1I"},
                             {"ACTY", "1I"},
                             {"DETX", "1I"},
                             {"DETY", "1I"},
                             {"VALUE", "1I"}});
    return table.key("INSTRUME", "ZRP");
}

CcdEvent eventAt(int ccd, int x, int y) { return {{"CCD_ID", ccd}, {"ACTX", x}, {"ACTY", y}}; }

}  // namespace

TEST(Zrpflagpix, FlagsEventsOnSpecialPixels) {
    const ScratchFolder folder;
    // The extent of 41 takes the column from row 600 to 640. The event at ACTY 620 is therefore on
    // the bad part and the one at ACTY 10 on the rest of the column. The event on the pixel listed
    // for time 100 is expected without flags.
    writeFits(folder / "bad.fits", {pixelTable("BADPIX", "TIME")
                                        .row({100.0, 500, 500, 0, 1})
                                        .row({200.0, 100, 600, 0, 41})
                                        .row({5000.0, 300, 300, 0, 1})});
    writeFits(folder / "hot.fits", {pixelTable("HOTPIX", "TIME")
                                        .row({88000.0, 200, 300, 1, 0})
                                        .row({-85000.0, 400, 300, 1, 0})});
    // Only the pixel that starts at 1500 flags its event; the one from 900 doesn't.
    writeFits(
        folder / "flick.fits",
        {pixelTable("PIXELS", "START").row({1500.0, 200, 300, 2, 0}).row({900.0, 9, 161, 2, 0})});
    writeFits(folder / "mask.fits", {maskTable().row({0, 1, 100, 1, 1, 4})});
    writeFits(folder / "events.fits",
              {ccdEvents({eventAt(0, 100, 620), eventAt(0, 100, 10), eventAt(0, 500, 500),
                          eventAt(1, 200, 300), eventAt(1, 201, 300), eventAt(2, 200, 300),
                          eventAt(2, 9, 161), eventAt(0, 1, 100), eventAt(0, 2, 100),
                          eventAt(1, 400, 300)})});
    // For QUIRN the program looks the files up in the calibration database, which it finds through
    // the environment that writeCalibrationDatabase() returns.
    const ProgramResult result =
        run(folder,
            {"badpixfile=QUIRN", "maskfile=QUIRN", "hotpixfile=hot.fits", "flickpixfile=flick.fits",
             "bad_status=7:9", "chatter=2"},
            writeCalibrationDatabase(folder.path(), {{"bad.fits", "QORVAN", "ZRP", "BADPIX"},
                                                     {"mask.fits", "QORVAN", "ZRP", "MASK"}}));
    ASSERT_EQ(result.status, 0) << result.err;
    // Flag 1 goes with the flags 7 to 9 that bad_status names: 8 and 9 bring it, the flickering
    // pixel's 10 doesn't. The neighbour of the hot pixel gets 15 and 19 but not 1.
    EXPECT_THAT(statusOf(folder / "out.fits", "EVENTS"),
                ElementsAre(Flags{1, 8, 15}, Flags{18, 21}, IsEmpty(), Flags{1, 9}, Flags{15, 19},
                            Flags{10}, IsEmpty(), Flags{2, 11}, Flags{22}, Flags{1, 9}));
    // This event is at ACTX 201 and the hot pixel at 200, so the fifth value stands for the pixel
    // one to the left.
    EXPECT_EQ(nine(readColumn(folder / "out.fits", "EVENTS", "PHAS_MASK"), 4),
              (std::vector<double>{0, 0, 0, 0, 1, 0, 0, 0, 0}));
    // The first, fourth and tenth event carry flag 1. No event has flag 7, so it gets no line.
    EXPECT_THAT(result.out, HasSubstr("      Flag 1: 3\n"));
    EXPECT_THAT(result.out, Not(HasSubstr("Flag 7:")));
    EXPECT_THAT(
        readText(folder / "out.fits"),
        HasSubstr("COMMENT 28    (vendask - vtevnodd) Lack of video temp HK at time close to "
                  "event"));
    EXPECT_THAT(readHistory(folder / "out.fits", "EVENTS"), Contains(HasSubstr("mask.fits")));
}

TEST(Zrpflagpix, WarnsOfPixelsOfAnotherObservation) {
    const ScratchFolder folder;
    writeFits(folder / "events.fits", {ccdEvents({eventAt(0, 100, 160)})});
    // The pixel matches the event in CCD, ACTX and ACTY, so only its START of 0 can keep it from
    // being flagged.
    writeFits(folder / "mine.fits", {pixelTable("PIXELS", "START").row({0, 100, 160, 0, 1})});
    // A list without rows has nothing to flag and must not bring the warning.
    writeFits(folder / "empty.fits", {pixelTable("HOTPIX", "TIME")});
    const ProgramResult result =
        run(folder, {"flickpixfile=mine.fits", "hotpixfile=empty.fits", "chatter=1"});
    ASSERT_EQ(result.status, 0) << result.err;
    EXPECT_THAT(result.err, HasSubstr("No pixel of mine.fits is flagged: its times aren't those of "
                                      "the observation"));
    EXPECT_THAT(result.err, Not(HasSubstr("empty.fits")));
}

TEST(Zrpflagpix, FlagsEventsByTheObservationsSettings) {
    const ScratchFolder folder;
    // The window covers the rows 161 to 320, so ACTY 160 is just outside and 161 on its boundary.
    // Charge injection is in row 4 + 6 = 10 alone, as the period is 0. The area's limits count
    // from 0: 309 to 319 means ACTX 310 to 320, which puts 310 on its edge and 309 outside.
    writeFits(folder / "events.fits",
              {ccdEvents({eventAt(0, 100, 160), eventAt(0, 100, 161), eventAt(2, 100, 10),
                          eventAt(2, 100, 11), eventAt(3, 310, 100), eventAt(3, 309, 100)})
                   .key("WIN_ST", 161)
                   .key("WIN_SIZE", 160)
                   .key("CISTATUS", 1)
                   .key("CIOFFSET", 4)
                   .key("CIFIRST", 6)
                   .key("CIPERIOD", 0)
                   .key("C3S0ARON", "(1,0,0,0,0)")
                   .key("C3S0ARIN", "(309,319,0,639)")});
    const ProgramResult result =
        run(folder, {"nboundnbr=0", "citrailnbr=1", "ciprenbr=0", "bad_status="});
    ASSERT_EQ(result.status, 0) << result.err;
    // Row 160 would also have flag 22 if nboundnbr were 1. Row 11 owes flag 16 to citrailnbr=1,
    // while 31 doesn't depend on it.
    EXPECT_THAT(
        statusOf(folder / "out.fits", "EVENTS"),
        ElementsAre(Flags{4}, Flags{12}, Flags{6, 15}, Flags{15, 16, 31}, Flags{14}, Flags{5}));
}

TEST(Zrpflagpix, SetsAsideEventsWithoutAPlace) {
    const ScratchFolder folder;
    // Masks of 1 and pulse heights of 7 differ from what the program writes for a whole event, so
    // an untouched row can be told from a rewritten one.
    const Cell mask = std::vector<double>(9, 1), phas = std::vector<double>(9, 7);
    const CcdEvent common{{"STATUS", statusFlags({5, 24})}, {"PHAS_MASK", mask}, {"PHAS", phas}};
    std::vector<CcdEvent> events(6, common);
    events[0].insert({"CCD_ID", null});
    events[1].insert({"ACTY", 641});
    events[2].insert({"SEGMENT", 2});
    events[3].insert({"PROC_STATUS", procStatus({32})});
    events[5].insert({"CCD_ID", 4});
    // The legal range of CCD_ID includes its null and CCDs that don't exist.
    writeFits(folder / "events.fits", {ccdEvents(events).key("TLMAX13", 255)});
    const ProgramResult result = run(folder, {"copyphas=yes", "resetflags=yes", "chatter=2"});
    ASSERT_EQ(result.status, 0) << result.err;
    // Rows 1, 2, 3 and 6 lack a valid place and get flag 3 on top of those they had. Row 4 fails
    // PROC_STATUS and stays as it was. Only row 5 is processed: resetflags clears 5 but leaves 24,
    // which zrpphas sets for a missing ring.
    EXPECT_THAT(statusOf(folder / "out.fits", "EVENTS"),
                ElementsAre(Flags{3, 5, 24}, Flags{3, 5, 24}, Flags{3, 5, 24}, Flags{5, 24},
                            Flags{24}, Flags{3, 5, 24}));
    const std::vector<double> masks = readColumn(folder / "out.fits", "EVENTS", "PHAS_MASK");
    const std::vector<double> pulses = readColumn(folder / "out.fits", "EVENTS", "PHAS");
    for (size_t row : {0, 1, 2, 3}) {
        EXPECT_THAT(nine(masks, row), Each(1)) << row;
        EXPECT_THAT(nine(pulses, row), Each(7)) << row;
    }
    EXPECT_THAT(nine(masks, 4), Each(0));
    EXPECT_THAT(nine(pulses, 4), ElementsAre(1000, 1, 2, 3, 4, 5, 6, 7, 8));
    for (const char* line :
         {"CCD_ID is null or out of range for row 1", "CCD_ID: 255\nSkipping row.",
          "SEGMENT null or is out of range for row 3", "PROC_STATUS false at row 4",
          "      Flag 3: 4\n"})
        EXPECT_THAT(result.out, HasSubstr(line));
}

TEST(Zrpflagpix, ListsAndDrawsBadPixels) {
    const ScratchFolder folder;
    writeFits(folder / "hot.fits", {pixelTable("HOTPIX", "TIME").row({1500.0, 200, 300, 1, 0})});
    // The fourth and fifth value, DETX and DETY, say where a pixel is drawn in the image: the hot
    // pixel at (200, 300) on CCD 1 goes to (1810, 7).
    writeFits(folder / "mask.fits", {maskTable()
                                         .row({1, 200, 300, 1810, 7, 0})
                                         .row({1, 10, 20, 3, 4, 1})
                                         .row({1, 10, 21, 3, 5, -1})
                                         .row({2, 10, 20, 3, 6, 0})});
    CcdEvent onHotPixel = eventAt(1, 200, 300);
    onHotPixel.insert({"PHAS_MASK", std::vector<double>(9, 1)});
    // The last value, -4096, is expected as the null -32768 in the list's PHAS; the others are
    // copied.
    onHotPixel.insert({"PHAS_INNER3X3", std::vector<double>{9, 8, 7, 6, 5, 4, 3, 2, -4096}});
    // 250 is more than a signed byte holds, so the comparison of the columns below would reveal
    // such a narrowing.
    const Cell many = 250;
    onHotPixel.insert({"CATEGORY", many});
    for (const char* column : {"SEGMENT", "READNODE", "GRADE", "P_OUTER_MOST", "SUM_OUTER_MOST"})
        onHotPixel.insert({column, 1});
    writeFits(
        folder / "events.fits",
        {ccdEvents({eventAt(1, 400, 400), onHotPixel, eventAt(1, 10, 20)}).key("DETNAM", "ccd12")});
    const ProgramResult result = run(
        folder, {"hotpixfile=hot.fits", "maskfile=mask.fits", "outbadpix=list.fits",
                 "outbadimg=image.fits", "copyphas=yes", "bad_status=9", "debug=yes", "chatter=2"});
    ASSERT_EQ(result.status, 0) << result.err;

    EXPECT_THAT(statusOf(folder / "out.fits", "EVENTS"),
                ElementsAre(IsEmpty(), Flags{1, 9}, Flags{2}));
    const std::string list = folder / "list.fits";
    EXPECT_THAT(statusOf(list, "PIXELS"), ElementsAre(Flags{1, 9}));
    for (const std::string& column : columnNames(list, "PIXELS")) {
        // STATUS and the PHAS columns may differ from the input and are checked apart. For the
        // others, the list's single row makes its length the number of values per row, so skipping
        // that many input values leads to the second event.
        if (column == "STATUS" || column.starts_with("PHAS")) continue;
        const std::vector<double> listed = readColumn(list, "PIXELS", column),
                                  events = readColumn(folder / "events.fits", "EVENTS", column);
        const auto event = events.begin() + std::ssize(listed);  // the second one
        EXPECT_EQ(listed, std::vector(event, event + std::ssize(listed))) << column;
    }
    EXPECT_THAT(readColumn(list, "PIXELS", "PHAS"), ElementsAre(9, 8, 7, 6, 5, 4, 3, 2, -32768));
    // The list keeps the mask that the event came with, while the output file has the new one.
    EXPECT_THAT(readColumn(list, "PIXELS", "PHAS_MASK"), Each(1));
    EXPECT_THAT(readColumn(folder / "out.fits", "EVENTS", "PHAS_MASK"), Each(0));

    const std::string image = folder / "image.fits";
    // The last cell is the hot pixel's place with x and y swapped, so a transposed image would
    // fail.
    const struct {
        const char* name;
        long x, y;
        int value;
    } cells[] = {{"hot pixel", 1810, 7, 2},
                 {"calibration source", 3, 4, 1},
                 {"pixel without flags", 3, 5, 0},
                 {"pixel of another CCD", 3, 6, -1},
                 {"nothing", 7, 1810, -1}};
    for (const auto& [name, x, y, value] : cells)
        EXPECT_EQ(pixelOf(image, "", x, y), value) << name;
    EXPECT_THAT(readText(image), HasSubstr("COMMENT   -1: Null, out of CCD"));
    // The image of a CCD holds the flags as bits: 0x100 is bit 8, hence flag 9.
    EXPECT_EQ(pixelOf(image, "CCD1", 200, 300), 0x100);
    EXPECT_THAT(result.out, HasSubstr("      Good Pixels  : 1\n"));
    // 1810 x 1810 = 3276100 image pixels, less the three that the mask has for CCD 1.
    EXPECT_THAT(result.out, HasSubstr("      Out of Bounds: 3276097\n"));
}

TEST(Zrpflagpix, RefusesUnsuitableInput) {
    const FitsTable events = ccdEvents({{}});
    // Changes a copy, so that no case inherits a key from another.
    const auto with = [&](const char* key, auto value) {
        return FitsTable(events).key(key, value);
    };
    // The TTYPE keys rename columns, so that PHAS_MASK becomes one with a single value a row. In
    // the last case the ! would let CFITSIO overwrite the input, so the name must be refused
    // before that.
    const struct {
        const char* message;
        FitsTable events;
        std::vector<std::string> arguments = {};
    } cases[] = {
        {"INSTRUME keyword in input file should be ZRP, not XYZ", with("INSTRUME", "XYZ")},
        {"Bad DETNAME: Ccd1", with("DETNAM", "Ccd1")},
        {"C2S1ARON keyword is set to on for exclusion region", with("C2S1ARON", "(0,1,0,0,0)")},
        {"WIN_ST keyword is out of range", with("WIN_ST", 99999999999LL)},
        {"should hold 9 values a row, not 1",
         FitsTable(events).key("TTYPE33", "SUM_OUTER_MOST").key("TTYPE30", "PHAS_MASK")},
        {"Invalid list string", events, {"bad_status=5:3"}},
        {"absent.fits", events, {"hotpixfile=absent.fits"}},
        {"events.fits is named by the parameters", events, {"outbadpix=!events.fits"}},
    };
    for (const auto& [message, table, arguments] : cases) {
        const ScratchFolder folder;
        writeFits(folder / "events.fits", {table});
        const ProgramResult result = run(folder, arguments);
        EXPECT_EQ(result.status, 1) << message;
        EXPECT_THAT(result.err, HasSubstr(message));
    }
}
