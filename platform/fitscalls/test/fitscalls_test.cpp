/*
 * Exercises the fitscalls functions against CFITSIO itself: the tests write small FITS files,
 * mostly to the working directory, open or change them through the library, and read back values,
 * HDU names or error codes. A status variable runs through the calls of a test. CFITSIO functions
 * return at once when they are handed an error, so a test that provokes one sets status back to 0
 * before it goes on. Files are mostly told apart by the number that goodTimes puts into START, or
 * by their count of rows, so that a call which lands in the wrong file or HDU shows.
 */
#include "fitscalls/fitscalls.h"

#include <gmock/gmock.h>

#include <algorithm>
#include <filesystem>
#include <fstream>

#include "openfiles.h"

using testing::ElementsAre;
namespace fs = std::filesystem;

namespace {

// Replaces the file by one with .gz behind its name; the old name is gone afterwards. The single
// quotes let the shell take spaces, brackets and parentheses as they are, so the path itself must
// hold no single quote. A failed assertion leaves only this helper, and the calling test
// continues.
void pack(const std::string& path) { ASSERT_EQ(std::system(("gzip '" + path + "'").c_str()), 0); }

}  // namespace

// Brackets, parentheses, plus signs, tildes and colons all have a meaning in CFITSIO's extended
// names, and here they belong to names on disk. Packed cases are still opened by the name without
// .gz, as CFITSIO looks for the packed file where the plain one isn't there.
TEST_F(FitsCalls, NamesMayHoldWhatSelectionsAreWrittenWith) {
    const struct {
        const char *file, *selection;
        bool isPacked = false;
    } cases[] = {
        {"plain/x.fits", ""},        {"~t/x.fits", ""},
        {"~t/x.fits", "[GTI]"},      {"run [1]/x.fits", ""},
        {"run [1]/x.fits", "[GTI]"}, {"run[1]/x.fits", "[GTI][START > 0]"},
        {"copy (1)/x.fits", "[1]"},  {"x(1).fits", ""},
        {"a+1.fits", "[GTI]"},       {"b[GTI].fits", "[GTI]"},
        {"run[2]/x.fits", "", true}, {"run[3]/x.fits", "[GTI]", true},
        {"run[4]/x.fits", "+1"},     {"run[5]/x.fits", "+1", true},
        {"y.fits ", "[GTI]"},        {"http:x.fits", "[GTI]"},
    };
    // Counted up before each file is written, so the first one holds 2 and no two cases share a
    // value. A name that led to the file of another case would thus be noticed. All values pass
    // the filter START > 0.
    double start = 1;
    for (const auto& [file, selection, isPacked] : cases) {
        const std::string name = std::string(file) + selection;
        fs::create_directories(fs::absolute(file).parent_path());
        writeFits(file, {goodTimes(++start)});
        if (isPacked) pack(file);
        for (const int mode : {READONLY, READWRITE}) {
            // CFITSIO unpacks a gzipped file into memory and opens it for reading only.
            if (isPacked && mode == READWRITE) continue;
            const OpenFile opened = open(name, mode);
            ASSERT_EQ(status, 0) << name;
            // Without a selection the file opens at its primary HDU, which has no columns; the
            // table is HDU 2. With one, the move must already have been made by the opening.
            if (*selection == '\0') fits_movabs_hdu(opened.get(), 2, nullptr, &status);
            EXPECT_THAT(fitscalls::readColumn<double>(opened.get(), "START", 0, &status),
                        ElementsAre(start))
                << name;
        }
        EXPECT_TRUE(fitscalls::exists(name)) << name;
    }
}

// The name run[1]/x.fits is also written by other tests, so this one holds only in a directory
// that they haven't filled.
TEST_F(FitsCalls, WhatIsNotThereIsAnError) {
    for (const char* name :
         {"~nosuchuser/x.fits", "~nosuchuser/x.fits[1]", "~", "run[1]/x.fits", "x"}) {
        // Has to come first in each round: with the error of the round before still in it, the
        // checks below would tell nothing about the current name.
        status = 0;
        EXPECT_EQ(open(name), nullptr) << name;
        EXPECT_EQ(status, FILE_NOT_OPENED) << name;
        EXPECT_FALSE(fitscalls::exists(name)) << name;
    }
}

// In CFITSIO, parentheses behind a name ask for a copy of the input under the name inside, and the
// exclamation mark lets it replace a file. Such a request can sit in the name, in a quoted
// argument of a filter function, in a keyword that serves as the argument, or in a filter file.
// Each must fail with FILE_NOT_CREATED before anything named "out" appears.
TEST_F(FitsCalls, ReadingWritesNothing) {
    for (const char* name : {"in", "x.fits", "x (1)", "run (2)/x.fits"}) {
        fs::create_directories(fs::absolute(name).parent_path());
        writeFits(name, {goodTimes(1).key("COPY", "in.gz(!out)")});
    }
    // From here on only in.gz exists, yet "in(!out)" still names an input that can be opened, so
    // it counts as a request for output.
    pack("in");
    writeText("row", "START > 0");
    writeText("near (1)", "physical;circle(1,1,1)");
    // The name stands behind a line break and a comment line, so it is found only if the filter is
    // taken as CFITSIO would read it, not as the raw text of the file.
    writeText("f", "gtifilter(\n// the times\n'in(!out)', START)");
    // Nested twice. Search reads the file g, takes the text up to the matching single quote as a
    // name, and looks through that name's own filter, where the inner gtifilter has its argument
    // in double quotes. The two kinds of quotes must differ, as the argument ends at the next
    // quote of the kind that began it.
    writeText("g", "gtifilter('x.fits[1][gtifilter(\"in(!out)\", START)]', START)");
    // In "@f;STOP]" nothing marks where the file name ends; isInFiles adds letter after letter and
    // reads each path that is a file, here "f". For gtifilter(COPY, START) the bare keyword is
    // enough to refuse, whatever its value.
    for (const char* name :
         {"in.gz(!out)", "in (!out)[1]", "file://in(!out)", "x.fits(!out)[GTI][START > 0]",
          "x.fits[1][GTIfilter( 'in(!out)', START)]", "x.fits+1[gtifilter(COPY, START)]",
          "x.fits[1][col X = regfilter(\"in(!out)\", START, STOP)]", "x.fits[1][@f]",
          "x.fits[1][col START;X(1L)=@f;STOP]", "x.fits[1][@g]"}) {
        EXPECT_EQ(open(name), nullptr) << name;
        EXPECT_EQ(status, FILE_NOT_CREATED) << name;
        EXPECT_FALSE(fs::exists("out")) << name;
        status = 0;
    }
    // The counterpart: parentheses that ask for no output must not be refused. They belong to
    // names on disk, to conditions, or to a text that is merely compared. For 'near (1)' it
    // matters that hasOutput also wants the input before the parenthesis to exist, and there is no
    // file "near".
    for (const char* name : {"x (1)[1]", "run (2)/x.fits[GTI][(START>0)&&(STOP>0)]",
                             "x.fits[1][gtifilter('in.gz', START)]", "x.fits[1][@row]",
                             "x.fits[1][regfilter('near (1)', START, STOP)]",
                             "x.fits[1][(#COPY == 'in.gz(!out)') && (START > 0)]"}) {
        EXPECT_EQ(extension(open(name)), "GTI") << name;
        EXPECT_EQ(status, 0) << name;
    }
}

/// Also of a single letter, which the type holds, too.
TEST_F(FitsCalls, NamesMayBeginWithTheirType) {
    fs::create_directories("~t [1]");
    for (const std::string path : {"f", "~t [1]/x (2).fits"}) {
        writeFits(path, {goodTimes(1)});
        EXPECT_EQ(extension(open("file://" + path + "[1]")), "GTI") << path;
    }
    // Needs no answer from the host: the name alone tells where the selection begins, and the path
    // keeps its type.
    const fitscalls::Name remote = fitscalls::split("http://host/x.fits[GTI]");
    EXPECT_EQ(remote.path, "http://host/x.fits");
    EXPECT_EQ(remote.selection, "[GTI]");
}

// CFITSIO lets handles share one open file where it recognises the name. Handles that each had
// buffers of their own would overwrite each other's changes on closing, so names with brackets
// must be recognised as well.
TEST_F(FitsCalls, AFileIsWrittenOnceHoweverOftenItIsOpen) {
    for (const std::string name : {"x.fits", "run[1]/x.fits", "~t/x(1).fits"}) {
        fs::create_directories(fs::absolute(name).parent_path());
        writeFits(name, {goodTimes(1)});
        const OpenFile whole = open(name, READWRITE), table = open(name + "[GTI]", READWRITE),
                       again = open(name + "[GTI]", READWRITE);
        // Five rows go in behind row 1 through one handle, and the other must count 1 + 5 = 6
        // without being reopened.
        fits_insert_rows(table.get(), 1, 5, &status);
        EXPECT_EQ(fitscalls::countRows(again.get(), &status), 6) << name;
        EXPECT_EQ(status, 0);
    }
}

// Cut at the first bracket, both names would be "run", and the second opening could be given the
// file of the first. Both stay open at once, since only then can they be confused.
TEST_F(FitsCalls, FilesWithBracketsStayApart) {
    fs::create_directories("run[1]");
    writeFits("run[1]/a.fits", {goodTimes(1)});
    writeFits("run[1]/b.fits", {goodTimes(2)});
    const OpenFile a = open("run[1]/a.fits[GTI]"), b = open("run[1]/b.fits[GTI]");
    EXPECT_THAT(fitscalls::readColumn<int>(a.get(), "START", 0, &status), ElementsAre(1));
    EXPECT_THAT(fitscalls::readColumn<int>(b.get(), "START", 0, &status), ElementsAre(2));
    char name[FLEN_FILENAME] = "";
    fits_file_name(b.get(), name, &status);
    EXPECT_STREQ(name, "run[1]/b.fits");
}

TEST_F(FitsCalls, CreatesFilesUnderTheirFullNames) {
    fs::create_directories("data (copy)");
    fs::create_directories("~t");
    for (const std::string path : {"x(1).fits", "data (copy)/b[1].fits", "~t/x.fits",
                                   "y(1).fits.gz", "data (copy)/z.fits.gz", " x.fits"}) {
        fitsfile* file = nullptr;
        fitscalls::createNamed(path, &file, &status);
        goodTimes(5).write(file);
        fits_close_file(file, &status);
        ASSERT_EQ(status, 0) << path;
        // An unpacked FITS file begins with the S of SIMPLE, a gzipped one with the byte 0x1f. So
        // the ending .gz must lead to real packing, and the other names must not.
        EXPECT_EQ(std::ifstream(path).get(), path.ends_with(".gz") ? 0x1f : 'S') << path;
        EXPECT_EQ(extension(open(path + "[1]")), "GTI") << path;

        // A file that exists is kept unless an exclamation mark precedes its name. The error must
        // then be cleared, or the next creation would do nothing.
        EXPECT_EQ(fitscalls::createNamed(path, &file, &status), FILE_NOT_CREATED) << path;
        status = 0;
        fitscalls::createNamed("!" + path, &file, &status);
        goodTimes(6).write(file);
        fits_close_file(file, &status);
        EXPECT_EQ(status, 0) << path;
        status = 0;
    }
    // Counts entries of the working directory itself, not of those below: x(1).fits, "data
    // (copy)", ~t, y(1).fits.gz and " x.fits". A file made under a shortened name, such as one
    // without its leading space, would be a sixth.
    const auto files = std::distance(fs::directory_iterator("."), {});
    EXPECT_EQ(files, 5) << "there are no others beside them";
}

TEST_F(FitsCalls, UnitNumbersTellOpenFiles) {
    writeFits("x(1).fits", {goodTimes(1)});
    EXPECT_EQ(fitscalls::openUnit(17, "x(1).fits", READONLY, &status), 0);
    // A unit that is taken is refused and keeps its first file, which CUnit2FITS returns below.
    EXPECT_EQ(fitscalls::openUnit(17, "x(1).fits", READONLY, &status), BAD_FILEPTR);
    status = 0;
    const OpenFile file(CUnit2FITS(17));
    EXPECT_EQ(fits_movabs_hdu(file.get(), 2, nullptr, &status), 0);
}

// Without a selection the first HDU that suits counts: any with data for openData, the first image
// for openImage. A selection takes precedence, so LATER is opened although it has no rows, and a
// table that is asked for as an image is an error instead of a reason to look further.
TEST_F(FitsCalls, FindsTheFirstHduWithDataWhateverItsName) {
    writeFits("inverse.gti", {goodTimes(1), FitsTable("LATER", {{"A", "1D"}})});
    writeFits("image.fits", {goodTimes(1), FitsTable::image("IMAGE", {{1, 2}})});
    fitsfile* file = nullptr;
    fitscalls::openData("inverse.gti", READONLY, &file, &status);
    EXPECT_EQ(extension(OpenFile(file)), "GTI");
    fitscalls::openData("inverse.gti[LATER]", READONLY, &file, &status);
    EXPECT_EQ(extension(OpenFile(file)), "LATER");
    fitscalls::openImage("image.fits", READONLY, &file, &status);
    EXPECT_EQ(extension(OpenFile(file)), "IMAGE");
    EXPECT_EQ(status, 0);
    EXPECT_EQ(fitscalls::openImage("image.fits[GTI]", READONLY, &file, &status), NOT_IMAGE);
}

TEST_F(FitsCalls, KeywordsAreReadWhole) {
    // A card holds at most 68 characters of text, so 150 must be put together from several.
    const std::string longText(150, 'x');
    writeFits("x.fits", {FitsTable("TIMES", {{"TIME", "1D"}})
                             .key("LONG", longText)
                             .key("EMPTY", "")
                             .key("MJDREFI", 56658)
                             .key("TIMEZERO", 1.5)});
    const OpenFile file = open("x.fits[TIMES]", READWRITE);
    fits_write_key_null(file.get(), "NOVALUE", nullptr, &status);
    // A keyword without a value gives nothing, whereas an empty text is a value; callers can tell
    // the two apart.
    EXPECT_FALSE(fitscalls::readKey<std::string>(file.get(), "NOVALUE"));
    EXPECT_EQ(fitscalls::readKey<std::string>(file.get(), "LONG"), longText);
    EXPECT_EQ(fitscalls::readKey<std::string>(file.get(), "EMPTY"), "");
    EXPECT_EQ(fitscalls::readKey<int>(file.get(), "MJDREFI"), 56658);
    // readSplitKey adds an integer part, here MJDREFI, and a fraction, or takes a keyword that
    // stands undivided, as TIMEZERO does. A part that is missing counts as 0, but with none at all
    // there is no result, and the reason is KEY_NO_EXIST.
    EXPECT_EQ(fitscalls::readSplitKey(file.get(), "MJDREF"), 56658) << "the fraction is missing";
    EXPECT_EQ(fitscalls::readSplitKey(file.get(), "TIMEZERO"), 1.5);
    int reason = 0;
    EXPECT_FALSE(fitscalls::readSplitKey(file.get(), "TSTART", &reason));
    EXPECT_EQ(reason, KEY_NO_EXIST);
    EXPECT_FALSE(fitscalls::readKey<double>(file.get(), "LONG", &reason));
    EXPECT_NE(reason, 0);
}

// Both spellings of standard input come out as "-", and an HDU number behind a plus sign comes out
// in brackets, so that callers need to handle one form only.
TEST_F(FitsCalls, StandardInputMayBeSelectedFrom) {
    for (const auto& [name, selection] : {std::pair("-", ""),
                                          {"stdin", ""},
                                          {"-[2]", "[2]"},
                                          {"stdin+2", "[2]"},
                                          {"stdin[GTI][A > 1]", "[GTI][A > 1]"}}) {
        const fitscalls::Name parts = fitscalls::split(name);
        EXPECT_EQ(parts.path, "-") << name;
        EXPECT_EQ(parts.selection, selection) << name;
    }
    writeFits("x.fits", {goodTimes(1)});
    // When CFITSIO creates a file, "-" means standard output, so this one gets its name
    // afterwards. A file that is really called so has precedence over standard input.
    fs::rename("x.fits", "-");
    EXPECT_EQ(extension(open("-[1]")), "GTI") << "a file of that name";
}

TEST_F(FitsCalls, CreatesWhatItsTypeTells) {
    for (const char* name : {"mem://", "file://y.fits"}) {
        fitsfile* file = nullptr;
        fitscalls::createNamed(name, &file, &status);
        EXPECT_EQ(status, 0) << name;
        goodTimes(1).write(file);
        const OpenFile closed(file);
    }
    EXPECT_EQ(extension(open("y.fits[1]")), "GTI");
}

/// Also those of equal size, and behind a filter.
TEST_F(FitsCalls, SeveralPackedFilesInOneAreRefused) {
    // Five blocks of 2880 bytes: the primary header, then a header and a block of data for each
    // table. Pieces of 5760 bytes thus end between or within HDUs, and the first two are equally
    // long. Packed one by one and joined, they form a valid gzip file of three members.
    writeFits("x.fits", {goodTimes(1), goodTimes(2)});
    ASSERT_EQ(std::system("split -b 5760 x.fits part && cat x.fits | gzip >one.gz && gzip part* && "
                          "cat part*.gz >all.gz"),
              0);
    // A further member that holds nothing is no second file, so one.gz must stay readable up to
    // its last HDU.
    ASSERT_EQ(std::system("gzip </dev/null >>one.gz"), 0);
    EXPECT_EQ(extension(open("one.gz[2]")), "GTI");
    for (const char* name : {"all.gz", "all.gz[1]", "all.gz[1][START > 0]"}) {
        status = 0;
        EXPECT_EQ(open(name), nullptr) << name;
        EXPECT_EQ(status, FILE_NOT_OPENED) << name;
    }
}

TEST_F(FitsCalls, CellsComeByTheirFirstElements) {
    const std::vector<double> two{1, 2}, three{3, 4, 5};
    // The second row's NUMBER is null and the first row's LIST is empty. Neither has a first
    // element to give, so the caller's default takes its place: 0 and -1. From PAIR only the first
    // of two numbers comes, and the names of columns match in any case of letters.
    writeFits(
        "x.fits",
        {FitsTable("T", {{"NUMBER", "1J", "", -9}, {"PAIR", "2E"}, {"LIST", "1PJ"}, {"NAME", "5A"}})
             .row({7, two, std::vector<double>{}, "one"})
             .row({null, two, three, "two"})});
    const OpenFile file = open("x.fits[T]");
    EXPECT_THAT(fitscalls::readColumn<double>(file.get(), "number", 0, &status), ElementsAre(7, 0));
    EXPECT_THAT(fitscalls::readColumn<float>(file.get(), "PAIR", 0, &status), ElementsAre(1, 1));
    EXPECT_THAT(fitscalls::readColumn<int>(file.get(), "LIST", -1, &status), ElementsAre(-1, 3));
    EXPECT_THAT(fitscalls::readColumn<std::string>(file.get(), "NAME", "", &status),
                ElementsAre("one", "two"));
    EXPECT_EQ(status, 0);
    fitscalls::readColumn<int>(file.get(), "OTHER", 0, &status);
    EXPECT_EQ(status, COL_NOT_FOUND);
}

TEST_F(FitsCalls, RowsThatTheFileHasNoRoomForAreRefused) {
    writeFits("x.fits", {goodTimes(1)});
    {
        const OpenFile file = open("x.fits[GTI]", READWRITE);
        EXPECT_EQ(fitscalls::countRows(file.get(), &status), 1);
        // The header in memory now tells of 1001 rows while the file on disk is still short. A
        // check of the rows against the file's size must allow for what CFITSIO has yet to write.
        fits_insert_rows(file.get(), 1, 1000, &status);
        EXPECT_EQ(fitscalls::countRows(file.get(), &status), 1001) << "not written yet";
    }
    ASSERT_EQ(status, 0);
    // Leaves the two headers and a single block of data, too little for the 1001 rows that the
    // table's header promises.
    constexpr int size = 2880 * 3;
    fs::resize_file("x.fits", size);
    fitscalls::readColumn<double>(open("x.fits[GTI]").get(), "START", 0, &status);
    EXPECT_EQ(status, END_OF_FILE);
    // The lack of room is reported before the selection is looked at, even for an HDU that doesn't
    // exist. Opening for writing is what must be prevented, as CFITSIO could lengthen the file to
    // what its header says.
    for (const char* name : {"x.fits", "x.fits[GTI]", "x.fits[NONE]", "x.fits[GTI][START > 0]"}) {
        status = 0;
        EXPECT_EQ(open(name, READWRITE), nullptr);
        EXPECT_EQ(status, END_OF_FILE);
    }
    EXPECT_EQ(fs::file_size("x.fits"), size) << "it doesn't grow";
}

TEST_F(FitsCalls, SelectedRowsMayBeChanged) {
    // Only row 2 of the first table passes START > 4. The second table's 9 would pass too, so a 5
    // also shows that the filter stayed with HDU 1.
    writeFits("x.fits", {goodTimes(1).row({5, 6}), goodTimes(9)});
    const OpenFile file = open("x.fits[1][START > 4]", READWRITE);
    EXPECT_THAT(fitscalls::readColumn<double>(file.get(), "START", 0, &status), ElementsAre(5));
}

TEST_F(FitsCalls, QuestionsLeaveATableThatIsBeingWrittenAsItIs) {
    fitsfile* made = nullptr;
    fitscalls::createNamed("x.fits", &made, &status);
    fitscalls::appendTable(made, "T", 5000, {{"A", "1D", "s"}}, &status);
    // Asked before any cell is written: 5000 rows of 8 bytes are 40000 bytes, 14 blocks that the
    // file may not have yet. The question must neither fail for that nor disturb the write to the
    // last row that follows.
    EXPECT_EQ(fitscalls::countRows(made, &status), 5000);
    double value = 7;
    fits_write_col(made, TDOUBLE, 1, 5000, 1, 1, &value, &status);
    fits_close_file(made, &status);
    EXPECT_EQ(fitscalls::readColumn<double>(open("x.fits[T]").get(), "A", 0, &status).back(), 7);
    EXPECT_EQ(status, 0);
}

TEST_F(FitsCalls, AHeapThatBeginsNowhereIsNoCompleteTable) {
    writeFits("x.fits", {FitsTable("T", {{"LIST", "1PJ"}})
                             .key("HEAP", 4'000'000'000)
                             .row({std::vector<double>{1, 2}})});
    // THEAP tells where the lists begin, here 4 billion bytes into the data of a tiny file. Both
    // spellings are nine characters long, so the cards keep their 80 bytes and all that follows
    // stays in place.
    ASSERT_EQ(std::system("sed -i 's/HEAP    =/THEAP   =/' x.fits"), 0);
    EXPECT_FALSE(fitscalls::isComplete(open("x.fits[T]").get()));
    EXPECT_EQ(open("x.fits", READWRITE), nullptr) << "closing it would fill the disk";
}

/// Reading stops without a word at such an HDU where it is only counted how many there are.
TEST_F(FitsCalls, AnHduThatCannotBeReadOnlyStopsThoseWhoComeToIt) {
    const FitsTable image = FitsTable::image("IMAGE", {{1, 2}});
    // Overwrites without truncating. The number counts blocks, not HDUs, though here they agree:
    // block 3 begins at byte 8640, behind the primary header, the table's header and its data, and
    // that is where HDU 3 starts.
    const auto spoil = [](const char* name, int hdu, const std::string& text) {
        std::fstream(name, std::ios::in | std::ios::out).seekp(2880 * hdu) << text;
    };
    const struct {
        const char *what, *name;
        std::string text;
    } cases[] = {{"no header", "junk.fits", "JUNK"},
                 {"a wiped header", "wiped.fits", std::string(2880, '\0')},
                 {"an impossible header", "type.fits", "XTENSION= 'BINTABLE'"}};
    for (const auto& [what, name, text] : cases) {
        writeFits(name, {goodTimes(1), image, goodTimes(2)});
        spoil(name, 3, text);  // each HDU before it has a header, the table also a block of data
        const OpenFile file = open(name);
        EXPECT_TRUE(fitscalls::moveTo(file.get(), 2, &status)) << what;
        EXPECT_EQ(fitscalls::moveToTable(file.get(), "gti", &status), 0) << what;
        // HDU 4 is intact, but its place follows from the header of HDU 3, so the way there ends
        // with an error, not with a mere "there is none".
        EXPECT_FALSE(fitscalls::moveTo(file.get(), 4, &status)) << what;
        EXPECT_NE(status, 0) << what;
        // CFITSIO hands out its messages from the oldest to the newest and removes them. The loop
        // empties the stack, and the newest remains in "last".
        char message[FLEN_ERRMSG] = "", last[FLEN_ERRMSG] = "";
        while (fits_read_errmsg(message)) std::copy_n(message, sizeof last, last);
        EXPECT_EQ(last, std::string("can't read HDU 3 of ") + name) << what;
        status = 0;
    }
}

TEST_F(FitsCalls, FillingBehindTheLastHduIsHarmless) {
    // The 5000 bytes are no whole number of blocks. Status isn't cleared between the moves, so the
    // missing HDU 3 must be answered with false alone: an error would remain for the next call.
    for (const char filling : {'\0', ' '}) {
        writeFits("x.fits", {goodTimes(1)});
        std::ofstream("x.fits", std::ios::app) << std::string(5000, filling);
        const OpenFile file = open("x.fits");
        EXPECT_TRUE(fitscalls::moveTo(file.get(), 2, &status));
        EXPECT_FALSE(fitscalls::moveTo(file.get(), 3, &status));
        EXPECT_TRUE(fitscalls::moveTo(file.get(), 1, &status));
        EXPECT_FALSE(fitscalls::moveTo(file.get(), 3, &status)) << "from afar";
        EXPECT_TRUE(fitscalls::moveTo(file.get(), 2, &status));
        EXPECT_EQ(fitscalls::moveToTable(file.get(), "OTHER", &status), BAD_HDU_NUM);
        EXPECT_EQ(extension(file), "GTI") << "it hasn't moved";
        status = 0;
    }
}

/// The last HDU of a cut file is not the last that there was.
TEST_F(FitsCalls, WhatACutFileLacksIsLostNotAbsent) {
    // One row of 1000 doubles takes 8000 bytes, which filling brings to three blocks, 8640. So the
    // data end at byte 13760 and the next header begins at 14400. Cut between the two, the file
    // has lost only filling and no value of LARGE.
    const FitsTable large = FitsTable("LARGE", {{"A", "1000D"}}).row({std::vector<double>(1000)});
    // The primary header, the first table's and the second one's take a block each.
    constexpr int block = 2880, dataStart = 2 * block, dataEnd = dataStart + 8000,
                  behind = dataStart + 3 * block;
    const struct {
        const char* where;
        int size;
        bool isLost;
    } cases[] = {
        {"before the data", dataStart, true},       {"in the data", dataStart + block + 1, true},
        {"in the filling", dataEnd, false},         {"behind a table", behind, false},
        {"in the next header", behind + 700, true}, {"in its first letter", behind + 1, true},
    };
    for (const auto& [where, size, isLost] : cases)
        for (const bool isPackedFile : {false, true}) {
            writeFits("x.fits", {large, goodTimes(1)});
            fs::resize_file("x.fits", size);
            // Without this, gzip would find the packed file of an earlier case and fail instead of
            // replacing it.
            fs::remove("x.fits.gz");
            if (isPackedFile) pack("x.fits");
            fitscalls::moveToTable(open("x.fits").get(), "GTI", &status);
            // BAD_HDU_NUM states that there is no such table, which may only be said where the
            // file ends behind whole data. One byte of a further header, at size 14401, is enough
            // to make it a loss.
            EXPECT_EQ(status == BAD_HDU_NUM, !isLost) << where << isPackedFile;
            status = 0;
        }
}

TEST_F(FitsCalls, ATableIsMeantWhereThePrimaryHeaderHasItsName) {
    // Three HDUs are named GTI, and the table comes last. Its two rows identify it, as the primary
    // HDU and the image have none.
    writeFits("x.fits", {FitsTable().key("EXTNAME", "GTI"), FitsTable::image("GTI", {{1, 2}}),
                         goodTimes(1).row({5, 6})});
    const OpenFile file = open("x.fits");
    EXPECT_EQ(fitscalls::moveToTable(file.get(), "GTI", &status), 0);
    EXPECT_EQ(fitscalls::countRows(file.get(), &status), 2);

    writeFits("y.fits", {FitsTable().key("EXTNAME", "GTI"), FitsTable("OTHER", {{"A", "1D"}}),
                         goodTimes(1).row({5, 6})});
    for (const char* name : {"y.fits[GTI]", "y.fits[GTI,1]"})
        EXPECT_EQ(fitscalls::countRows(open(name).get(), &status), 2) << name;
    // The rows have START 1 and 5, so one is left. The filter must be applied to the table, not to
    // the primary HDU of the same name.
    EXPECT_EQ(fitscalls::countRows(open("y.fits[GTI][START > 4]").get(), &status), 1);
    EXPECT_EQ(status, 0);
}

TEST_F(FitsCalls, TheFirstOfTwoKeywordsCounts) {
    writeFits("x.fits", {goodTimes(1)});
    const OpenFile file = open("x.fits[GTI]", READWRITE);
    for (const char* card : {"TIMEUNIT= 's'", "MJDREFI =                    5", "TIMEUNIT= 'd'",
                             "MJDREFI =                    6"})
        fits_write_record(file.get(), card, &status);
    // CFITSIO searches from the current place in the header and starts over at its end. A second
    // reading would therefore find the second card, unless each search begins at the top.
    for (int again = 0; again < 2; ++again) {
        EXPECT_EQ(fitscalls::readKey<std::string>(file.get(), "TIMEUNIT"), "s");
        EXPECT_EQ(fitscalls::readKey<int>(file.get(), "MJDREFI"), 5);
    }
}

TEST_F(FitsCalls, NumbersMayStandInQuotesButMustBeThere) {
    writeFits("x.fits", {goodTimes(1)});
    const OpenFile file = open("x.fits[GTI]", READWRITE);
    // Brings the closing quote along, so the cases add only the opening one. A doubled quote
    // inside stands for a single one: the text of "5'' xxx" begins like a number but isn't one,
    // and must not be read as 5.
    const std::string text = std::string(40, 'x') + "'";
    const struct {
        std::string written;
        std::optional<long long> value;
    } cases[] = {
        {"50", 50},
        {"'50.5'", 50},
        {"'1.5D3'", 1500},
        {"T", 1},
        {"'none'", {}},
        {"'" + text, {}},
        {"'5'' " + text, {}},
        {"'+-5 " + text, {}},
        {"", {}},
        {std::string(40, '9'), {}},
    };
    // Fractions are cut off, so 50.5 gives 50; a D marks an exponent as an E does, and T counts as
    // 1. Forty nines exceed a long long and give nothing rather than a wrong number.
    for (const auto& [written, value] : cases) {
        fits_update_card(file.get(), "TLMIN1", ("TLMIN1  = " + written).c_str(), &status);
        EXPECT_EQ(fitscalls::readKey<long long>(file.get(), "TLMIN1"), value) << written;
    }
}

TEST_F(FitsCalls, CopiesKeywordsAsTheyStand) {
    const std::string longText(150, 'x');
    writeFits("x.fits", {goodTimes(1).key("LONG", longText), FitsTable("B", {{"A", "1D"}})});
    const OpenFile from = open("x.fits[GTI]", READWRITE), to = open("x.fits[B]", READWRITE);
    fits_write_record(from.get(), "TSTART  =          1.500000000 / start", &status);
    fits_write_record(from.get(), "TSTART  =          2.500000000 / again", &status);
    fits_write_record(from.get(), "HIERARCH A LONG NAME = 5 / unusual", &status);
    // The first TSTART is the one to be copied, with its nine decimals and its comment. Only the
    // name changes, as the comparison of the whole card below shows.
    EXPECT_EQ(fitscalls::copyKey(from.get(), "TSTART", to.get(), "BEGIN", &status), 0);
    EXPECT_EQ(fitscalls::copyKey(from.get(), "LONG", to.get(), "LONG", &status), 0);
    EXPECT_EQ(fitscalls::copyKey(from.get(), "A LONG NAME", to.get(), "A LONG NAME", &status), 0);
    EXPECT_EQ(fitscalls::readKey<int>(to.get(), "A LONG NAME"), 5);
    char card[FLEN_CARD] = "";
    fits_read_card(to.get(), "BEGIN", card, &status);
    EXPECT_STREQ(card, "BEGIN   =          1.500000000 / start");
    EXPECT_EQ(fitscalls::readKey<std::string>(to.get(), "LONG"), longText);

    fits_write_record(from.get(), "HIERARCH DETECTOR = 'A' / name", &status);
    // The & announces that the text goes on, but the next card adds only a comment. The value is
    // "one", which the copy gives only if both cards are taken together.
    fits_write_record(from.get(), "CUT     = 'one&'", &status);
    fits_write_record(from.get(), "CONTINUE  '' / a comment of its own", &status);
    for (const auto& [name, newName, text] : {std::tuple("DETECTOR", "DETECTOR", "A"),
                                              {"DETECTOR", "DET", "A"},
                                              {"CUT", "CUT", "one"}}) {
        EXPECT_EQ(fitscalls::copyKey(from.get(), name, to.get(), newName, &status), 0) << newName;
        EXPECT_EQ(fitscalls::readKey<std::string>(to.get(), newName), text);
    }
    EXPECT_EQ(fitscalls::copyKey(from.get(), "NONE", to.get(), "NONE", &status), KEY_NO_EXIST);
}

TEST_F(FitsCalls, ATextThatOneCardHoldsTakesOneCard) {
    // Of a card's 80 characters, the name and "= " take 10 and the enclosing quotes 2, which
    // leaves 68. A quote within the text is written twice: 66 letters and a quote need 68 and fit,
    // 67 and a quote need 69 and don't.
    const struct {
        std::string text;
        bool isShort;
    } cases[] = {{"TIME", true},
                 {std::string(67, 'x') + "'", false},
                 {"", true},
                 {std::string(66, 'x') + "'", true}};
    writeFits("x.fits", {goodTimes(1)});
    const OpenFile file = open("x.fits[GTI]", READWRITE);
    int before = 0, after = 0;
    fits_get_hdrspace(file.get(), &before, nullptr, &status);
    const std::string longComment(60, 'c');
    // Only the first text is added; the later ones replace it. As the empty text follows one that
    // took several cards, the count is right again only if the update removes the continuations.
    // The long comment must give way instead of causing a further card.
    auto write = fitscalls::writeText;
    for (const auto& [text, isShort] : cases) {
        write(file.get(), "NAME", text.c_str(), longComment.c_str(), &status);
        fits_get_hdrspace(file.get(), &after, nullptr, &status);
        EXPECT_EQ(after == before + 1, isShort) << text;
        EXPECT_EQ(fitscalls::readKey<std::string>(file.get(), "NAME"), text);
        write = fitscalls::updateText;
    }
    EXPECT_EQ(status, 0);
}

TEST_F(FitsCalls, LongNamesTakeTextsOfAnyLength) {
    writeFits("x.fits", {goodTimes(1)});
    const OpenFile file = open("x.fits[GTI]", READWRITE);
    // Such names need the form "HIERARCH name = value". With 58 letters, 80 - 9 - 58 - 3 = 10
    // characters remain, two of them quotes, so a text of 8 just fits and longer ones must be
    // continued.
    for (const std::string& name : {std::string("A LONG NAME"), std::string(58, 'N')}) {
        fitscalls::writeText(file.get(), name.c_str(), "old", nullptr, &status);
        for (const int length : {0, 8, 58, 150}) {
            const std::string text(length, 'x');
            fitscalls::updateText(file.get(), name.c_str(), text.c_str(), "comment", &status);
            EXPECT_EQ(fitscalls::readKey<std::string>(file.get(), name), text) << name;
        }
    }
    // Its quotes leave no room in the first card.
    const std::string name(40, 'N'), quoted = std::string(30, '\'') + std::string(120, 'x');
    fitscalls::updateText(file.get(), name.c_str(), quoted.c_str(), nullptr, &status);
    EXPECT_EQ(fitscalls::readKey<std::string>(file.get(), name), quoted);
    EXPECT_EQ(status, 0);
}

TEST_F(FitsCalls, LongTextsMayHoldQuotesBesideAnyComment) {
    std::string sentences;
    for (int i = 0; i < 400; ++i) sentences += "it's ";
    const std::string texts[] = {std::string(81, 'x') + "&&MODE=='A'&&GRADE=='B'",
                                 std::string(200, '\''), sentences + "all"};
    const std::string comment = "comment" + std::string(53, 'c'), longName(32, 'N');
    // Runs with the keyword at the end of the header and with another one behind it, as replacing
    // a text by a longer or shorter one must then insert or delete cards before BEHIND.
    for (const bool isLast : {true, false})
        for (const std::string& name : {std::string("FILTER"), longName}) {
            fitsfile* made = nullptr;
            fits_create_file(&made, "mem://", &status);
            fits_create_img(made, BYTE_IMG, 0, nullptr, &status);
            const OpenFile file(made);
            const auto write = [&](const char* comments) {
                for (const std::string& text : texts) {
                    fitscalls::updateText(made, name.c_str(), text.c_str(), comments, &status);
                    EXPECT_EQ(fitscalls::readKey<std::string>(made, name), text) << name;
                }
            };
            fitscalls::writeText(made, name.c_str(), texts[0].c_str(), comment.c_str(), &status);
            EXPECT_EQ(fitscalls::readKey<std::string>(made, name), texts[0]) << name;
            write(comment.c_str());
            if (!isLast) fits_write_key_log(made, "BEHIND", 1, nullptr, &status);
            // Without a comment of its own, an update keeps the one that is there. It stands on
            // the text's last card, which is the header's last or, with BEHIND, the one before.
            // With the " / " before them, the 47 letters that are kept take 50 of the card's 80
            // columns.
            write(nullptr);
            char last[FLEN_CARD] = "";
            int count = 0;
            fits_get_hdrspace(made, &count, nullptr, &status);
            fits_read_record(made, count - !isLast, last, &status);
            EXPECT_THAT(last, testing::EndsWith(" / " + comment.substr(0, 47))) << "the old one";
            EXPECT_EQ(status, 0) << name;
        }
}

TEST_F(FitsCalls, SkyCoordinatesAreThoseOf2000UnlessTheHeaderTells) {
    const struct {
        const char *key, *value, *equinox;
    } cases[] = {{"OBJECT", "Crab", "2000.0"},
                 {"EQUINOX", "1950", "1950"},
                 {"RADESYS", "FK4", nullptr},
                 {"RADECSYS", "FK5", nullptr}};
    for (const auto& [key, value, equinox] : cases) {
        writeFits("x.fits", {goodTimes(1).key(key, value)});
        // The opened file is a temporary that closes at the end of this statement, so the check
        // below reads what has reached the disk.
        fitscalls::addEquinox(open("x.fits[GTI]", READWRITE).get(), &status);
        EXPECT_EQ(status, 0) << key;
        EXPECT_EQ(readKey("x.fits", "GTI", "EQUINOX").value_or("none"), equinox ? equinox : "none")
            << key;
    }
}

TEST_F(FitsCalls, TextColumnsOfAsciiTablesAreRead) {
    fitsfile* made = nullptr;
    fitscalls::createNamed("x.fits", &made, &status);
    // CFITSIO takes these as pointers to char that isn't const, so literals won't do. The cell is
    // 10 wide, and the blanks that fill it up must not come back with the text.
    char name[] = "NAME", format[] = "A10", value[] = "one";
    char *names[] = {name}, *formats[] = {format}, *values[] = {value};
    fits_create_tbl(made, ASCII_TBL, 1, 1, names, formats, nullptr, "T", &status);
    fits_write_col(made, TSTRING, 1, 1, 1, 1, values, &status);
    fits_close_file(made, &status);
    EXPECT_THAT(fitscalls::readColumn<std::string>(open("x.fits[T]").get(), "NAME", "", &status),
                ElementsAre("one"));
}

TEST_F(FitsCalls, ACellGivesNoMoreThanItHolds) {
    const std::vector<double> two{1, 2};
    // The column declares 2 as its null value, so the second number of PAIR reads as the default,
    // -1. Of the lists, the first row's has two elements and the second row's only one.
    writeFits("x.fits", {FitsTable("T", {{"PAIR", "2J", "", 2}, {"LIST", "1PE"}})
                             .row({two, two})
                             .row({two, std::vector<double>{5}})});
    const OpenFile file = open("x.fits[T]");
    EXPECT_THAT(fitscalls::readCell<int>(file.get(), 1, 1, 2, -1, &status), ElementsAre(1, -1));
    EXPECT_THAT(fitscalls::readCell<float>(file.get(), 2, 1, 2, 0, &status), ElementsAre(1, 2));
    EXPECT_EQ(status, 0);
    for (const int column : {1, 2}) {
        // Three elements are asked of row 2, where PAIR holds two and LIST one. That is an error,
        // not a result filled up with defaults.
        fitscalls::readCell<double>(file.get(), column, 2, 3, 0, &status);
        EXPECT_EQ(status, BAD_ELEM_NUM);
        status = 0;
    }
}

TEST_F(FitsCalls, NumbersAreRoundedWhereWholeOnesAreStored) {
    writeFits(
        "x.fits",
        {FitsTable("T", {{"WHOLE", "1J"}, {"SCALED", "1I"}, {"REAL", "1E"}}).key("TSCAL2", 0.5)});
    const OpenFile table = open("x.fits[T]", READWRITE);
    // A plain conversion to an integer would cut -1.7 to -1, hence the rounding to -2 for WHOLE.
    // SCALED stores integers too, but in steps of 0.5, so rounding to whole numbers would lose
    // precision; it is left alone like REAL.
    for (const auto& [column, expected] : {std::pair(1, -2.), {2, -1.7}, {3, -1.7}}) {
        std::vector<double> values{-1.7};
        fitscalls::roundForWriting<double>(table.get(), values, column);
        EXPECT_EQ(values[0], expected) << column;
    }
    // Without a column, the type of the current image decides, which is the one that
    // fits_create_img has just appended.
    const OpenFile image = open("x.fits", READWRITE);
    long sides[] = {2, 1};
    for (const auto& [type, expected] : {std::pair(SHORT_IMG, 2.f), {FLOAT_IMG, 1.7f}}) {
        fits_create_img(image.get(), type, 2, sides, &status);
        std::vector<float> values{1.7f};
        fitscalls::roundForWriting<float>(image.get(), values);
        EXPECT_EQ(values[0], expected) << type;
    }
    EXPECT_EQ(status, 0);
}

TEST_F(FitsCalls, ColumnsGiveTheirValuesInTheUnitThatIsWanted) {
    writeFits("x.fits",
              {FitsTable("T", {{"ENERGY", "1J", "eV", -1}, {"LOW", "1E", "keV"}, {"DELAY", "1D"}})
                   .key("TSCAL1", 10.0)
                   .key("TZERO1", 100.0)
                   .key("TIMEUNIT", "ms")
                   .row({2000, 2, 5})
                   .row({null, 3, 6})});
    const OpenFile file = open("x.fits[T]");
    const auto read = [&](const char* name) {
        return fitscalls::readColumn<double>(file.get(), name, -7, &status);
    };
    // The second round shows that a conversion isn't applied on top of the first. For ENERGY the
    // factor must reach the offset as well: 2000 eV are stored as 190, since 190 * 10 + 100 =
    // 2000, and changing the scale alone would give 1.9 + 100. Nulls still give the default, and
    // DELAY, which has no unit, follows TIMEUNIT: 5 ms are 0.005 s.
    for (int again = 0; again < 2; ++again) {
        fitscalls::convertColumns(file.get(), {"ENERGY", "LOW", "NONE"}, "keV");
        fitscalls::convertColumns(file.get(), {"DELAY"}, "s");
        EXPECT_THAT(read("ENERGY"), ElementsAre(testing::DoubleEq(2), -7));
        EXPECT_THAT(read("LOW"), ElementsAre(2, 3));
        EXPECT_THAT(read("DELAY"), ElementsAre(testing::DoubleEq(0.005), testing::DoubleEq(0.006)));
    }
    const auto message = testing::ThrowsMessage<std::runtime_error>(
        testing::EndsWith(": LOW must be in s, not keV"));
    EXPECT_THAT([&] { fitscalls::convertColumns(file.get(), {"LOW"}, "s"); }, message);
    // CFITSIO could write to the rows that it selects.
    const OpenFile selected = open("x.fits[T][LOW > 2]");
    EXPECT_THAT([&] { fitscalls::convertColumns(selected.get(), {"LOW"}, "s"); }, message);
    EXPECT_THAT([&] { fitscalls::requireUnit(file.get(), {"LOW"}, "s"); }, message);
    EXPECT_NO_THROW(fitscalls::requireUnit(file.get(), {"LOW", "NONE"}, "keV"));
    // requireUnit converts nothing. The column's unit is eV, so it is refused even though
    // convertColumns has already made this handle give it in keV.
    EXPECT_ANY_THROW(fitscalls::requireUnit(file.get(), {"ENERGY"}, "keV"));
}
