/*
 * Checks the reading and writing of FITS tables, calibration files, good time intervals, readout
 * times and pixel positions. Most tests write a small file into the folder of the fixture, call
 * the function with its path or an open file, and compare the result or the captured messages. A
 * file being written must be closed before its contents are read back, which explains the inner
 * blocks and the temporary Opened objects. Outputs start with marks such as -1 or "none", so that
 * calls which fail can be seen to leave them alone.
 */
#include <cmath>

#include "highfits/test/fitstest.h"
#include "testing/calibrationdatabase.h"
#include "testing/captured.h"
#include "trenzal/calibrationdatabase.h"
#include "trenzal/calibrationtables.h"
#include "trenzal/datadescriptors.h"
#include "trenzal/goodtimes.h"
#include "trenzal/readout.h"
#include "trenzal/vmqheaders.h"

using testing::AllOf;
using testing::DoubleNear;
using testing::ElementsAre;
using testing::HasSubstr;

namespace {

struct Tables : FitsTest {
    /// Writes a file of the telescope with one table.
    std::string write(const FitsTable& table) const {
        // The path is the same at each call, so a new table replaces the one before. A test must
        // be done with the first before it writes a second.
        const std::string path = folder / "table.fits";
        writeFits(path, {FitsTable().key("TELESCOP", "VURKO").key("INSTRUME", "VMQ"), table});
        return path;
    }
};

/// A file that a test holds open.
struct Opened {
    // Opens here and closes in the destructor. A temporary lasts until the end of its statement,
    // long enough for the call that gets its file. It must not be copied, or the file would be
    // closed twice.
    explicit Opened(const std::string& path, int mode = READONLY)
        : file(OpenFitsFile(path.c_str(), mode)) {}
    ~Opened() { CloseFitsFile(file); }
    fitsfile* const file;
};

}  // namespace

TEST_F(Tables, HeadersTellTheTelescope) {
    // An empty optional leaves the keyword out. Both names must be there and match exactly,
    // including their case.
    const struct {
        std::optional<std::string> telescope, instrument;
        int expected;
    } cases[] = {{"VURKO", "VMQ", 1},
                 {"VURKO", "VMQ2", 0},
                 {"VURKO", "vmq", 0},
                 {"VURKO", {}, 0},
                 {{}, "VMQ", 0}};
    for (const auto& [telescope, instrument, expected] : cases) {
        FitsTable primary;
        if (telescope) primary.key("TELESCOP", *telescope);
        if (instrument) primary.key("INSTRUME", *instrument);
        writeFits(folder / "file.fits", {primary});
        const Opened opened(folder / "file.fits");
        FitsHeader header = RetrieveFitsHeader(opened.file);
        EXPECT_EQ(IsVMQ_Header(&header), expected);
        EXPECT_EQ(IsVMQ_File(opened.file), expected);
        // No table was read along with the header, hence the null.
        ReleaseBintable(&header, nullptr);
    }
}

TEST_F(Tables, EventsTellTheirMode) {
    // Joins status, mode, status and match into one text: "0PHOTON01" is success with PHOTON, then
    // success with a match of 1.
    const auto read = [&](const FitsTable& events) {
        char mode[72] = "none";
        int match = -1;
        const std::string path = write(events);
        const int reading = ReadDatamode(path.c_str(), mode);
        const int comparing = IsThisEvDatamode(path.c_str(), "PHOTON", &match);
        return std::to_string(reading) + mode + std::to_string(comparing) + std::to_string(match);
    };
    FitsTable events("EVENTS", {{"TIME", "1D"}});
    // Without the keyword, reading the mode fails, while comparing it succeeds and finds no match.
    EXPECT_EQ(read(events), "1none00");
    EXPECT_EQ(read(FitsTable(events).key("DATAMODE", "PHOTON")), "0PHOTON01");
    EXPECT_EQ(read(FitsTable(events).key("DATAMODE", 7)), "1none00");  // no text
    // Without an EVENTS table both fail, and mode and match keep their marks.
    EXPECT_EQ(read(FitsTable("OTHER", {{"TIME", "1D"}})), "1none1-1");
}

TEST_F(Tables, BitsCountFromTheLowest) {
    BintableInfo table{};
    // Two bytes a row, so row 1 is 0x84, 0x01. Bits count from 1 at the lowest of the first byte,
    // and the result is the bit's value there: bit 3 gives 4, bit 8 gives 128, and bit 9 is the
    // lowest of the second byte. Bit 0 doesn't exist and gives 0.
    unsigned char cells[] = {0, 0, 0x84, 0x01};
    table.data[0] = cells;
    table.repeat[0] = 2;
    std::vector<int> bits;
    for (const int bit : {0, 1, 3, 8, 9, 10}) bits.push_back(BitSet(1, 0, bit, table));
    EXPECT_THAT(bits, ElementsAre(0, 0, 4, 128, 1, 0));
}

TEST_F(Tables, CalibrationSourcesAreReadWhateverTheirTypes) {
    // The numbers are converted from whatever type the column has.
    for (const char* format : {"1E", "1D", "1J"}) {
        const std::string path =
            write(FitsTable("S", {{"detx", "1E"}, {"dety", "1E"}, {"r", format}})
                      .row({100.7, -3.2, 5})
                      .row({1, 2, 3}));
        CalSourceRecord sources[2];
        EXPECT_EQ(ReadCalSourcesFile(path.c_str(), sources, 2), 0);
        // Fractions are cut off towards 0: 100.7 becomes 100 and -3.2 becomes -3.
        EXPECT_EQ(sources[0].detx, 100);
        EXPECT_EQ(sources[0].dety, -3);
        EXPECT_EQ(sources[0].r, 5);
        EXPECT_EQ(sources[1].r, 3);
    }
    // A column of text counts as missing. The call fails before it stores anything, so it can do
    // with a null for the sources.
    const std::string path = write(FitsTable("S", {{"DETX", "1E"}, {"DETY", "8A"}, {"R", "1E"}}));
    EXPECT_THAT(outputOf([&] { EXPECT_EQ(ReadCalSourcesFile(path.c_str(), nullptr, 2), 1); }),
                HasSubstr("task: Error: 'DETY' column does not exist\n"));
    EXPECT_EQ(ReadCalSourcesFile(path.c_str(), nullptr, 5), 1);
    promiseRows(path);
    // DETY is still unusable, but the message is now about the length of the table, which is
    // therefore checked before the columns.
    EXPECT_THAT(outputOf([&] { EXPECT_EQ(ReadCalSourcesFile(path.c_str(), nullptr, 2), 1); }),
                HasSubstr("the table 'S' is cut short\n"));
}

TEST_F(Tables, WaveformsAndThresholdsNeedTheirExactColumns) {
    const std::string waves = write(FitsTable("W", {{"WAVE", "1B"},
                                                    {"Amp", "1B"},
                                                    {"WM1stCol", "1I"},
                                                    {"WMColNum", "1I"},
                                                    {"OFFSET", "1I"}})
                                        .row({200, 1, 3, 4, -5}));
    WaveColumnRecord wave{};
    // The suffix in brackets makes CFITSIO open the file at that table. The first argument serves
    // as the file's name in messages.
    EXPECT_EQ(ReadColFile("name", Opened(waves + "[W]").file, &wave), 0);
    // 200 fits because bytes in FITS tables are unsigned.
    EXPECT_THAT((std::vector{wave.wave, wave.amp, wave.offset, wave.firstColumn, wave.columnCount}),
                ElementsAre(200, 1, -5, 3, 4));
    // Here the case of the name matters, unlike that of "detx" above.
    const std::string other = write(FitsTable("W", {{"wave", "1B"}}));
    EXPECT_THAT(
        outputOf([&] { EXPECT_EQ(ReadColFile("name", Opened(other + "[W]").file, &wave), 1); }),
        HasSubstr("'WAVE' column does not exist\ntask: Error: in 'name' file."));

    std::vector<Column> columns;
    for (const char* name : {"VMQVSUB", "PCEVENT", "PCSPLIT", "WTEVENT", "WTSPLIT", "PDEVENT",
                             "PDSPLIT", "PCEVTTHR", "PCSPLITTHR", "WTBIASTH", "PDBIASTH"})
        columns.push_back({name, "1I"});
    const std::string path = write(FitsTable("VMQVSUB", columns)
                                       .row({0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10})
                                       .row({6, 11, 12, 13, 14, 15, 16, 17, 18, 19, 20})
                                       .row({6, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0}));
    ThresholdRecord thresholds{};
    // Two rows have 6 in VMQVSUB, and the first of them counts: its values are 11 to 20, not the
    // zeros after it.
    EXPECT_EQ(ReadThrFile(path.c_str(), -1, 6, &thresholds), 0);
    EXPECT_EQ(thresholds.pcevent, 11);
    EXPECT_EQ(thresholds.pdbiasth, 20);
    EXPECT_THAT(outputOf([&] { EXPECT_EQ(ReadThrFile(path.c_str(), 2, 3, &thresholds), 1); }),
                HasSubstr("threshold values not found for vmqvsub=3"));
}

TEST_F(Tables, PhaseConfigurationsHoldFromTheirTimes) {
    const std::vector<double> first = {9, 8, 7, 6, 5, 4, 3, 2, 1}, second(9, 5.0);
    // The times are stored as whole numbers with a scale of 0.5, so 20.5 is kept as 41 and the
    // scale must be applied on reading. The rows are not in order of time, so the latest one that
    // has begun must be searched for.
    const std::string path = write(FitsTable("PHASCONF", {{"TIME", "1J"}, {"PHASCONF", "9I"}})
                                       .key("TSCAL1", 0.5)
                                       .row({20.5, second})
                                       .row({10, first}));
    // Before the first time, 10, defaults of 1 are given. 20.2 and 20.7 lie on either side of
    // 20.5; if that were cut to 20, the first would get the wrong row.
    const struct {
        double time;
        int value, isDefault;
    } cases[] = {{5, 1, 1}, {20.2, 9, 0}, {20.7, 5, 0}};
    for (const auto& [time, value, expected] : cases) {
        PhasConfRecord found;
        int isDefault = -1;
        EXPECT_EQ(GetPhasConf(path.c_str(), &found, &isDefault, time), 0);
        EXPECT_EQ(found.values[0], value);
        EXPECT_EQ(isDefault, expected);
    }
    // The column has 8 values a row instead of 9 and is refused, and isDefault stays as it was.
    const std::string other = write(FitsTable("PHASCONF", {{"TIME", "1D"}, {"PHASCONF", "8I"}}));
    PhasConfRecord found;
    int isDefault = -1;
    EXPECT_THAT(outputOf([&] { EXPECT_EQ(GetPhasConf(other.c_str(), &found, &isDefault, 1), 1); }),
                HasSubstr("The multiplicity of the PHASCONF column is: 8"));
    EXPECT_EQ(isDefault, -1);
}

TEST_F(Tables, GoodTimesAreWrittenAndUpdated) {
    const std::string events = write(FitsTable("EVENTS", {{"TIME", "1D"}})
                                         .key("MJDREF", 51910.5)
                                         .key("OBS_ID", "007")),
                      path = folder / "gti.fits";
    {
        const Opened in(events);
        fitsfile* out = OpenWriteFitsFile(path.c_str());
        int status = 0;
        // A FITS file must begin with a primary header, here an empty one, before a table can
        // follow.
        fits_create_img(out, BYTE_IMG, 0, nullptr, &status);
        const GtiInterval intervals[] = {{100, 200}, {300, 350}};
        // The keywords are taken over from the events. A missing OBJECT gives only a warning, and
        // the extension is written all the same.
        EXPECT_THAT(outputOf([&] { EXPECT_EQ(WriteGTIExt(in.file, out, 2, intervals), 0); }),
                    AllOf(HasSubstr("Warning: Unable to read OBJECT keyword"),
                          testing::Not(HasSubstr("MJDREF"))));
        // Goes into the GTI table, still the current one in the file, and must precede the update,
        // which multiplies by it.
        fits_update_key_dbl(out, "DEADC", 0.9, 2, nullptr, &status);
        EXPECT_EQ(UpdateGTIKeywords(out, 2, intervals), 0);
        EXPECT_EQ(CloseFitsFile(out), 0);
    }
    EXPECT_THAT(readColumn(path, "GTI", "STOP"), ElementsAre(200, 350));
    // The time elapsed is 350 - 100 = 250, the time on is 100 + 50 = 150, and with DEADC at 0.9
    // the live time is 135.
    const std::pair<const char*, double> numbers[] = {
        {"TSTART", 100},   {"TSTOP", 350},    {"TELAPSE", 250},   {"ONTIME", 150},
        {"LIVETIME", 135}, {"EXPOSURE", 135}, {"MJDREF", 51910.5}};
    for (const auto& [key, value] : numbers)
        EXPECT_EQ(std::stod(*readKey(path, "GTI", key)), value) << key;
    EXPECT_EQ(readKey(path, "GTI", "OBS_ID"), "007");
    EXPECT_EQ(readKey(path, "GTI", "HDUCLAS1"), "GTI");

    const GtiInterval one{400, 500};
    // Replaces the rows that were there. The file is closed at the end of the statement, so the
    // next line reads the finished table.
    EXPECT_EQ(UpdateGTIExt(Opened(path, READWRITE).file, 1, &one), 0);
    EXPECT_THAT(readColumn(path, "GTI", "START"), ElementsAre(400));
    EXPECT_EQ(UpdateGTIExt(Opened(path, READWRITE).file, 0, nullptr), 0);
    EXPECT_EQ(countRows(path, "GTI"), 0);
    // Without intervals there is no new start, and the old one remains.
    EXPECT_EQ(std::stod(*readKey(path, "GTI", "TSTART")), 400);
}

TEST_F(Tables, GoodTimesBecomePartOfTheirEvents) {
    // Too long for a single header card, which holds at most 68 characters of text, so the value
    // has to be continued over several and still arrive whole.
    const std::string object(100, 'o');
    const std::string events = write(FitsTable("EVENTS", {{"TIME", "1D"}})
                                         .key("MJDREFI", 51910)
                                         .key("MJDREFF", 0.5)
                                         .key("OBJECT", object));
    const GtiInterval interval{100, 200};
    {
        // Source and target are one open file, so the keywords of the events must be read although
        // a new table is added to it.
        const Opened both(events, READWRITE);
        EXPECT_EQ(WriteGTIExt(both.file, both.file, 1, &interval), 0);
    }
    // The reference time stays split into its whole and fractional parts, as in the events.
    EXPECT_EQ(std::stod(*readKey(events, "GTI", "MJDREFF")), 0.5);
    EXPECT_EQ(std::stod(*readKey(events, "GTI", "TSTOP")), 200);
    EXPECT_EQ(readKey(events, "GTI", "OBJECT"), object);
    // The times belong to the new table alone; the header of the events must not change.
    EXPECT_FALSE(readKey(events, "EVENTS", "TSTOP"));
}

TEST_F(Tables, AnObservationWithoutGoodTimesHasNoStart) {
    const std::string
        events =
            write(FitsTable("EVENTS", {{"TIME", "1D"}}).key("MJDREFI", 51910).key("MJDREFF", 0.5)),
        path = folder / "gti.fits";
    const Opened in(events);
    fitsfile* out = OpenWriteFitsFile(path.c_str());
    int status = 0;
    fits_create_img(out, BYTE_IMG, 0, nullptr, &status);
    // With a count of 0 there is nothing to point to. The table is made nevertheless, with an
    // exposure of 0 but no TSTART.
    EXPECT_EQ(WriteGTIExt(in.file, out, 0, nullptr), 0);
    EXPECT_EQ(CloseFitsFile(out), 0);
    EXPECT_EQ(countRows(path, "GTI"), 0);
    EXPECT_EQ(std::stod(*readKey(path, "GTI", "EXPOSURE")), 0);
    EXPECT_EQ(std::stod(*readKey(path, "GTI", "MJDREFI")), 51910);
    EXPECT_FALSE(readKey(path, "GTI", "TSTART"));
}

TEST_F(Tables, AttitudesTellTheirFlag) {
    // Gives "none" back if the function doesn't touch the flag.
    const auto flagOf = [&](const FitsTable& table) {
        char flag[72] = "none";
        GetAttitudeATTFLAG(write(table).c_str(), flag);
        return std::string(flag);
    };
    const FitsTable attitude("ATTITUDE", {{"TIME", "1D"}});
    // The keyword may be a number or a text and becomes a text either way. If it is missing, the
    // flag is "100"; if the whole table is missing, the flag stays untouched.
    EXPECT_EQ(flagOf(FitsTable(attitude).key("ATTFLAG", 110)), "110");
    EXPECT_EQ(flagOf(FitsTable(attitude).key("ATTFLAG", "101")), "101");
    EXPECT_EQ(flagOf(attitude), "100");
    EXPECT_EQ(flagOf(FitsTable("OTHER", {{"TIME", "1D"}})), "none");
}

TEST_F(Tables, DescriptorsTakeTheirOwnOrAFreeNumber) {
    // The first TIME gets number 1 and GRADE the next free one, 2. The second TIME finds its own
    // number and replaces the value there. So two descriptors with three cards each remain, 6 in
    // all.
    FitsHeader header = EmptyHeader();
    ManageDSKeywords(&header, "TIME", "TABLE", ":GTI");
    ManageDSKeywords(&header, "GRADE", "INTEGER", "0:12");
    ManageDSKeywords(&header, "TIME", "TABLE", ":OTHER");
    EXPECT_STREQ(GetSVal(&header, "DSVAL1"), ":OTHER");
    EXPECT_STREQ(GetSVal(&header, "DSTYP2"), "GRADE");
    EXPECT_EQ(header.nCards, 6);
    ReleaseBintable(&header, nullptr);
}

TEST_F(Tables, CalibrationFilesAreFound) {
    writeFits(folder / "bad.fits", {FitsTable("BADPIX", {{"RAWX", "1I"}})});
    // The variables must be set before the first search, since they lead to the database.
    for (const auto& [name, value] :
         writeCalibrationDatabase(folder.path(), {{"bad.fits", "VURKO", "VMQ", "BADPIX", 1}}))
        setenv(name.c_str(), value.c_str(), 1);
    // Failed searches leave the name alone, which is checked after the loop.
    char name[2000] = "old";
    long extension = -1;
    // The date of the end is fixed; only its time varies.
    const auto find = [&](const char* date, const char* time, const char* stopTime,
                          const char* set) {
        return CalGetFileName(1, date, time, "2010-05-01", stopTime, set, name, "-", &extension);
    };
    // The word "now" is accepted only if date and time both have it. The time may be null, but a
    // date without a time of its own then gives an error.
    const struct {
        const char *date, *time, *stopTime, *set, *message;
    } failures[] = {
        {"now", "12:00:00", "1:2:3", "BADPIX", "The format 'now' is illegal for DATE-OBS keyword"},
        {"2010-05-01", "1:2:3", "12-00-00", "BADPIX",
         "The format '12-00-00' is illegal for TIME-END keyword"},
        {"2010-05-01", nullptr, "1:2:3", "BADPIX", "illegal for the TIME-OBS keyword"},
        {"2010-05-01", "1:2:3", "1:2:3", "OTHER",
         "Error: CalGetFileName: dataset=OTHER expr=\"-\".\n"},
    };
    for (const auto& [date, time, stopTime, set, message] : failures)
        EXPECT_THAT(outputOf([&] { EXPECT_EQ(find(date, time, stopTime, set), 1); }),
                    HasSubstr(message));
    EXPECT_STREQ(name, "old");
    // This date holds its time already, so the separate one isn't even checked.
    EXPECT_EQ(find("2010-05-01T12:00:00", "ignored", "1:2:3", "BADPIX"), 0);
    EXPECT_THAT(name, testing::EndsWith("bad.fits"));
    EXPECT_EQ(extension, 1);
    EXPECT_EQ(find("now", "now", "1:2:3", "BADPIX"), 0);

    long number = 0;
    EXPECT_EQ(CalGetExtNumber(name, "BADPIX", &number), 0);
    // This number counts the primary header as 1, while extension above counts from the first
    // table, so 2 and 1 mean the same table.
    EXPECT_EQ(number, 2);
    EXPECT_EQ(CalGetExtNumber(name, "OTHER", &number), 1);
}

TEST(Readout, TellsTimes) {
    double time = 0;
    EXPECT_EQ(TimePix(632, &time, 10, 11), 0);
    EXPECT_EQ(time, 1);
    // Set for the failing call alone, then put back to -1, as the interval test leaves it.
    zovtaq_chatpar = 4;
    EXPECT_EQ(TimePix(631, &time, 10, 11), 1);
    zovtaq_chatpar = -1;
    TimeRow(&time, 0, 5.99);
    EXPECT_DOUBLE_EQ(time, 0.01);
    // The offsets -602 and -601 are neighbours whose times differ by 1.5e-5 and fall as the offset
    // rises. The comparison allows four units in the last place, about 6e-14 near 100, so even
    // such small parts must be right.
    const struct {
        int offset;
        double time;
    } cases[] = {{-601, 100 + 2.5 - 1.5e-5}, {-602, 100 + 2.5}, {-580, 100 + 0.5 - 3e-5}};
    for (const auto& [offset, expected] : cases) {
        WTTimeTag(3, offset, &time, 100, 1);
        EXPECT_DOUBLE_EQ(time, expected) << offset;
    }
    PDTimeTag(1, 1240, 1, 0, &time, 100, 1);
    EXPECT_DOUBLE_EQ(time, 101.00001);
    PDTimeTag(0, 1839, 3, 1, &time, 100, 1);
    EXPECT_DOUBLE_EQ(time, 102.00001);
    int pixels = 0;
    std::vector<int> counts;
    // The half puts each time in the middle of a step, so that rounding can't push it into the
    // next one. The result doesn't begin at 0: no time at all already gives 63100.
    for (const double count : {0.0, 94650.0, 300000.0}) {
        CalculateNPixels(&pixels, 0, (count + 0.5) * 2.175e-5);
        counts.push_back(pixels);
    }
    EXPECT_THAT(counts, ElementsAre(63100, 126200, 379862));
}

TEST_F(Tables, PositionsFallOnPixels) {
    // The middle of 1000 pixels, counted from 1, is 500.5. At 0.01 degrees a pixel, one degree is
    // exactly 100 pixels, without the tangent, which would make it 100.01. 359.5 is one degree
    // from 0.5 across the zero, and not 359. The roll decides which axis a step north changes. 20
    // degrees off is beyond the image, and the outputs stay at -1.
    const struct {
        double ra, dec, roll, x, y;
        int status;
    } cases[] = {
        {0.5, 0, 123, 500.5, 500.5, 0},    // the nominal position
        {359.5, 0, 270, 600.5, 500.5, 0},  // one degree, against the right ascension
        {0.5, 1, 270, 500.5, 600.5, 0},   {0.5, 1, 0, 400.5, 500.5, 0}, {20, 0, 0, -1, -1, 1},
    };
    for (const auto& [ra, dec, roll, x, y, status] : cases) {
        double column = -1, row = -1;
        EXPECT_EQ(RADec2XY(1000, 1000, &column, &row, ra, dec, 0.5, 0, roll, 0.01), status);
        EXPECT_NEAR(column, x, 1e-6);
        EXPECT_NEAR(row, y, 1e-6);
    }
}

TEST_F(Tables, MinusOneBecomesANull) {
    const std::string path = write(FitsTable("T", {{"A", "1D"}}).row({3}).row({-1}).row({null}));
    EXPECT_EQ(SetDoubleColumnToNull(Opened(path + "[T]", READWRITE).file, 3, 1), 0);
    // Nulls in a column of doubles are read as NAN; the one that was there before stays.
    EXPECT_THAT(readColumn(path, "T", "A"), ElementsAre(3, testing::IsNan(), testing::IsNan()));
    // More rows than the table has are refused; the number is also too large for a signed 32-bit
    // integer.
    EXPECT_EQ(SetDoubleColumnToNull(Opened(path + "[T]", READWRITE).file, 4000000000U, 1), 1);
}

TEST_F(Tables, MinusOneBecomesANullWhileATableIsMade) {
    const std::string path = folder / "new.fits";
    // CFITSIO takes these texts as pointers to char that aren't const, so they need arrays of
    // their own.
    char name[] = "A", format[] = "1D";
    char *names[] = {name}, *formats[] = {format};
    std::vector<double> values(10000, -1);
    fitsfile* file = OpenWriteFitsFile(path.c_str());
    int status = 0;
    fits_create_tbl(file, BINARY_TBL, std::ssize(values), 1, names, formats, nullptr, "T", &status);
    // Only the first ten of 10000 rows are written when the nulls are set, so the function has to
    // work on a table still being filled.
    fits_write_col(file, TDOUBLE, 1, 1, 1, 10, values.data(), &status);
    EXPECT_EQ(SetDoubleColumnToNull(file, 10, 1), 0);
    // These rows come after the conversion and must keep their -1.
    fits_write_col(file, TDOUBLE, 1, 11, 1, std::ssize(values) - 10, values.data(), &status);
    EXPECT_EQ(CloseFitsFile(file), 0);
    // CFITSIO functions do nothing once the status is an error, so one check covers them all.
    EXPECT_EQ(status, 0);
    const std::vector<double> found = readColumn(path, "T", "A");
    ASSERT_EQ(found.size(), values.size());
    // Row 10 is the last that was converted, row 11 the first written afterwards.
    EXPECT_TRUE(std::isnan(found[9]));
    EXPECT_EQ(found[10], -1);
}
