/*
 * Exercises opening, cloning, creating and closing FITS files in a scratch folder: which extension
 * a name selects, which damaged inputs are refused, and when an output takes the place of an older
 * file. The Files fixture writes in.fits with the tables ONE and TWO before each test and holds
 * one handle that the tests open and close repeatedly. Outputs are mostly checked after close,
 * because they don't stand under their name before. The clobber switch, the history switch and the
 * file size limit outlast a single file, so TearDown or the test itself sets them back.
 */
#include <gmock/gmock.h>
#include <sys/resource.h>

#include <csignal>
#include <cstdlib>
#include <filesystem>
#include <functional>

#include "libzwutils_2.7/inputnames.h"
#include "libzwutils_2.7/outputs.h"
#include "qorfits.h"
#include "testing/fitstable.h"
#include "testing/scratchfolder.h"
#include "vuq.h"

namespace fs = std::filesystem;
using testing::AllOf;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::ThrowsMessage;

class Files : public testing::Test {
protected:
    ScratchFolder folder;
    // Both paths are built from folder, which therefore has to be declared before them.
    const std::string in = folder / "in.fits", out = folder / "out.fits";
    qorfits::FilePtr file = nullptr;

    void SetUp() override { writeFits(in, {table("ONE", 1), table("TWO", 2)}); }
    // This also runs after tests that have closed file themselves, so close is relied on to accept
    // a handle that is no longer open.
    void TearDown() override {
        qorfits::setClobber(false);
        qorfits::close(file);
    }
    // ROW counts from 1, so the filter [ROW > 1] takes away exactly the first row, and the values
    // left in a copy tell which rows it got.
    static FitsTable table(const std::string& name, int rows) {
        FitsTable result(name, {{"ROW", "1J"}});
        for (int row = 1; row <= rows; ++row) result.row({row});
        return result;
    }
    /// Adds NAME.gz.
    static void pack(const std::string& path) {
        // The quotes keep a path with blanks together, and an older .gz is overwritten, which
        // tests that pack the same file repeatedly need. If gzip fails, ASSERT_EQ leaves only this
        // function; the calling test goes on.
        ASSERT_EQ(std::system(("gzip -c '" + path + "' > '" + path + ".gz'").c_str()), 0);
    }
    // Both texts have to be in the same message. An empty text is part of any message, so calls
    // that pass one check only the other.
    static void expectError(const std::function<void()>& task, const std::string& name,
                            const std::string& thing) {
        EXPECT_THAT(task,
                    ThrowsMessage<std::runtime_error>(AllOf(HasSubstr(name), HasSubstr(thing))));
    }
};

TEST_F(Files, NameOrCallerSelectsTheExtension) {
    // An empty expected name stands for the primary header. Where selector and caller disagree, as
    // in the last case, the caller's extension wins: [TWO] with ONE opens ONE.
    const struct {
        std::string selector, extension, expected;
    } cases[] = {{"", "", ""},
                 {"[TWO]", "", "TWO"},
                 {"+1", "", "ONE"},
                 {"", "TWO", "TWO"},
                 {"[TWO]", "ONE", "ONE"}};
    for (const auto& [selector, extension, expected] : cases) {
        qorfits::open(in + selector, extension, &file);
        EXPECT_EQ(qorfits::isPrimary(file), expected.empty()) << selector << extension;
        if (!expected.empty()) {
            EXPECT_EQ(qorfits::getKeyValStr(file, "EXTNAME"), expected);
        }
        EXPECT_EQ(qorfits::fileName(file), in);
        qorfits::close(file);
    }
}

TEST_F(Files, ExtensionsAreFoundInAnyOrder) {
    qorfits::open(in, "", &file);
    for (const std::string name : {"TWO", "ONE", "TWO"}) {
        qorfits::move(file, name);
        EXPECT_EQ(qorfits::getKeyValStr(file, "EXTNAME"), name);
        EXPECT_FALSE(qorfits::HDUExists(file, "THREE"));
        // A search that fails must leave the handle where it was, which is why EXTNAME is read
        // once more afterwards.
        expectError([&] { qorfits::move(file, "THREE"); }, in, "no extension THREE");
        EXPECT_EQ(qorfits::getKeyValStr(file, "EXTNAME"), name);
    }
}

TEST_F(Files, PathsMayHaveBrackets) {
    // CFITSIO's own syntax for file names gives brackets and parentheses a meaning, so this path
    // can't simply be handed to it as a name with a selector.
    const std::string path = folder / "obs [2]/map (1).fits";
    fs::create_directory(folder / "obs [2]");
    fs::rename(in, path);
    for (const auto& [selector, rows] : {std::pair{"[TWO]", 2}, {"[TWO][ROW > 1]", 1}}) {
        qorfits::open(path + selector, "", &file);
        EXPECT_EQ(qorfits::numRows(file), rows) << selector;
        EXPECT_EQ(qorfits::fileName(file), path);
        qorfits::close(file);
        qorfits::clone(path + selector, "!" + out, &file, true);
        EXPECT_EQ(qorfits::numRows(file), rows) << selector;
        qorfits::close(file);
    }
    // Brackets before the ending .fits belong to the name of the file; those behind it are a
    // selector and are cut off.
    const std::pair<const char*, const char*> outputs[] = {{"map[1].fits", "map[1].fits"},
                                                           {"map.fits[1]", "map.fits"},
                                                           {"map.fits[EVENTS][X > 1]", "map.fits"}};
    for (const auto& [name, expected] : outputs) EXPECT_EQ(zwutils::outputPath(name), expected);
}

TEST_F(Files, NameSelectsAmongExtensionsOfOneName) {
    writeFits(in, {table("ONE", 1), table("TWO", 2), table("TWO", 3)});
    // The number in brackets counts from 0 for the primary header, so [3] is the second TWO, with
    // 3 rows. It decides between extensions of the same name, but a caller who asks for ONE still
    // gets ONE. With [ROW>1] the second TWO has 3 - 1 = 2 rows left.
    const struct {
        std::string selector, extension;
        long long rows;
    } cases[] = {{"", "TWO", 2}, {"[3]", "TWO", 3}, {"[3]", "ONE", 1}, {"[3][ROW>1]", "TWO", 2}};
    for (const auto& [selector, extension, rows] : cases) {
        qorfits::open(in + selector, extension, &file);
        EXPECT_EQ(qorfits::numRows(file), rows) << selector << extension;
        qorfits::close(file);
        qorfits::clone(in + selector, "!" + out, &file, true);
        qorfits::move(file, extension);
        EXPECT_EQ(qorfits::numRows(file), rows) << selector << extension;
        qorfits::close(file);
    }
}

TEST_F(Files, AnExtensionIsMeantWhereThePrimaryHeaderHasItsName) {
    writeFits(in, {FitsTable().key("EXTNAME", "TWO"), table("ONE", 1), table("TWO", 2)});
    for (const auto& [name, extension] : {std::pair{in, "TWO"}, {in + "[TWO]", ""}}) {
        qorfits::open(name, extension, &file);
        EXPECT_EQ(qorfits::numRows(file), 2);
        qorfits::close(file);
    }
    // Without a table called TWO, the primary header that bears this name is what gets opened. In
    // the file before, the table was preferred although the primary header comes first.
    writeFits(in, {FitsTable().key("EXTNAME", "TWO"), table("ONE", 1)});
    qorfits::open(in, "TWO", &file);
    EXPECT_TRUE(qorfits::isPrimary(file));
}

TEST_F(Files, WhatIsMissingIsNamed) {
    expectError([&] { qorfits::open(folder / "no.fits", "", &file); }, "no.fits", "open");
    expectError([&] { qorfits::open(in, "THREE", &file); }, "in.fits", "no extension THREE");
    expectError([&] { qorfits::open(in + "[THREE]", "", &file); }, "in.fits[THREE]", "extension");
    qorfits::open(in, "ONE", &file);
    expectError([&] { qorfits::move(file, "THREE"); }, "in.fits", "THREE");
    expectError([&] { qorfits::move(file, 9); }, "in.fits", "9");
    // Neither of the two failed moves may have changed the place of the handle.
    EXPECT_EQ(qorfits::getKeyValStr(file, "EXTNAME"), "ONE");
    expectError([&] { qorfits::getKeyValDbl(file, "NOKEY"); }, "in.fits[ONE]", "NOKEY");
    expectError([&] { qorfits::name2Num(file, "NOCOL"); }, "in.fits[ONE]", "NOCOL");
    int value = 0;
    qorfits::Router router(file);
    expectError([&] { router.connectScalar(0, "NOCOL", value); }, "in.fits[ONE]", "NOCOL");
    expectError([&] { qorfits::writeRow(file); }, "in.fits", "reading only");
    qorfits::close(file);
    // The router outlives the opened file that it was made for. Connecting a variable then has to
    // end in an error that says so.
    expectError([&] { router.connectScalar(0, "ROW", value); }, "isn't open", "");
}

TEST_F(Files, CutFilesAreRefusedAndLeaveTheOldOutput) {
    writeFits(in, {table("ONE", 10000), table("TWO", 10000)});
    const auto whole = fs::file_size(in);
    fs::copy(in, out);
    // Behind the primary header's block of 2880 bytes each table takes (whole - 2880) / 2 bytes,
    // so the second one begins at (whole + 2880) / 2. Another 100 bytes lead into its header.
    const auto inLastHeader = (whole + 2880) / 2 + 100;  // both tables are alike
    // The sizes have to fall from step to step, since resize_file would fill a file with zeros
    // when it grows. The cuts lie in the data of TWO, in its header and in ONE.
    for (const auto size : {whole - 10000, inLastHeader, whole / 4}) {
        fs::resize_file(in, size);
        pack(in);
        for (const std::string& name : {in, in + ".gz"})
            expectError([&] { qorfits::clone(name, "!" + out, &file, true); }, "in.fits",
                        "cut short");
        // The complete copy made at the start must survive each refused clone, although the !
        // would have allowed replacing it.
        EXPECT_EQ(countRows(out, "TWO"), 10000);
    }
    // A quarter of the file is left by now, so TWO isn't there at all. The message must still say
    // that the file is cut short, and not that there is no such extension.
    expectError([&] { qorfits::open(in, "ONE", &file); }, "in.fits[ONE]", "cut short");
    expectError([&] { qorfits::open(in, "TWO", &file); }, "in.fits", "cut short");
    expectError([&] { qorfits::open(in + "[TWO]", "", &file); }, "in.fits", "cut short");
}

TEST_F(Files, CutPackedFilesAreRefused) {
    writeFits(in, {table("ONE", 10000), table("TWO", 10000)});
    pack(in);
    fs::remove(in);
    for (const double part : {0.999, 0.5, 0.1}) {
        // Each part is taken of what the step before has left, so the last file has about 0.999 *
        // 0.5 * 0.1 = 5% of its bytes.
        fs::resize_file(in + ".gz", static_cast<uintmax_t>(fs::file_size(in + ".gz") * part));
        // Only the packed file exists, so the plain name has to lead to it as well, and the
        // message must name the file that was really read.
        for (const std::string& name : {in, in + ".gz", in + ".gz[ONE]"})
            expectError([&] { qorfits::clone(name, out, &file, true); }, "in.fits.gz", "cut short");
    }
    expectError([&] { qorfits::open(in + ".gz", "TWO", &file); }, "in.fits.gz", "cut short");
    // The one entry is in.fits.gz: a refused clone must not leave a part of its output behind.
    EXPECT_EQ(std::distance(fs::directory_iterator(folder.path()), {}), 1);
}

TEST_F(Files, BrokenTablesAreNamedAndNotLeftOut) {
    // The lists of variable length give ONE a heap behind its rows, which PCOUNT and THEAP
    // describe. Each row is one descriptor of 8 bytes, so the rows take 2000 * 8 = 16000 bytes,
    // and a heap at 9000 would begin among them. SPARE is a card that the cases can turn into
    // THEAP.
    FitsTable lists("ONE", {{"LIST", "1PJ"}});
    for (int row = 0; row < 2000; ++row) lists.row({std::vector<double>{1, 2}});
    writeFits(in, {lists.key("SPARE", 0), table("TWO", 1)});
    const std::string whole = readText(in);
    const size_t one = whole.find("XTENSION"), two = whole.rfind("XTENSION");
    const struct {
        size_t table;
        std::string oldKey, card, reason;
    } cases[] = {
        {two, "NAXIS1", "NAXIS1  =                    3", "HDU 3 of"},  // the column takes 4
        {one, "NAXIS2", "NAXIS2  =                    0", "HDU 2 of"},  // TWO seems to begin later
        {one, "NAXIS2", "NAXIS2  =        1000000000000", "cut short"},
        {one, "NAXIS2", "NAXIS2  =  4611686018427387904", ""},
        {one, "PCOUNT", "PCOUNT  =  9223372036854775807", ""},
        {one, "SPARE ", "THEAP   =                 9000", "heap"},  // among the rows
        {one, "SPARE ", "THEAP   =        1000000000000", "heap"},
        {one, "SPARE ", "THEAP   =  9223372036854775807", "heap"},
    };
    for (const auto& [table, oldKey, card, reason] : cases) {
        // The card replaces as many bytes as it is long, so nothing behind it moves and only the
        // one value is wrong. The search starts at the header of the table in question, as both
        // have keywords of these names.
        writeText(in, std::string(whole).replace(whole.find(oldKey, table), card.size(), card));
        expectError([&] { qorfits::clone(in, out, &file, true); }, in, reason);
        expectError([&] { qorfits::open(in, "TWO", &file); }, in, reason);
        EXPECT_FALSE(fs::exists(out)) << card;
    }
}

TEST_F(Files, ExtensionsBehindADamagedPlaceAreNotLeftOut) {
    writeFits(in, {table("ONE", 3000), table("TWO", 1)});
    const std::string whole = readText(in);
    const size_t two = whole.rfind("XTENSION");
    const std::string sector(512, '\0');
    // The data of ONE take 3000 * 4 = 12000 bytes and so fill 5 blocks of 2880. When the last
    // block is taken out, the header of TWO stands where ONE still claims data of its own.
    // Overwriting the first 512 bytes of TWO instead leaves its place known but without a readable
    // header.
    const struct {
        std::string text, reason;
    } cases[] = {
        {std::string(whole).replace(two, sector.size(), sector), "no header tells what"},
        {std::string(whole).erase(two - 2880, 2880), "begins within its data"},
        // Only the header of TWO remains, just where the missing block was.
        {std::string(whole).erase(two - 2880, 2880).erase(two), "begins within its data"},
    };
    for (const auto& [text, reason] : cases) {
        writeText(in, text);
        expectError([&] { qorfits::clone(in, out, &file, true); }, in, reason);
        expectError([&] { qorfits::open(in, "TWO", &file); }, in, reason);
        EXPECT_FALSE(fs::exists(out)) << reason;
    }
    // Some writers fill more than the last block, or end a line.
    writeText(in, whole + std::string(5000, ' ') + std::string(5000, '\0') + "\n");
    // The blanks, zeros and line end behind the last table are no damage: they must neither stop
    // the clone nor cost it an extension.
    qorfits::clone(in, out, &file, true);
    qorfits::close(file);
    EXPECT_EQ(countRows(out, "TWO"), 1);
}

TEST_F(Files, OutputsReplaceOnlyWhatTheyMay) {
    const std::string before = readText(in);
    const std::string link = folder / "link.fits", twin = folder / "twin.fits";
    fs::create_symlink(in, link);
    fs::create_hard_link(in, twin);
    qorfits::setClobber(true);
    // All of these names lead to the input, by another spelling, a symbolic link, a hard link or a
    // !, so comparing the texts of two paths wouldn't find them out. Clobber is on, so that the
    // mere existence of the file isn't what stops the output.
    for (const std::string& name : {in, folder / "./in.fits", link, twin, "!" + in}) {
        expectError([&] { qorfits::clone(in + "[ONE]", name, &file, true); }, "output", ".fits");
        qorfits::FilePtr input = nullptr;
        // create is given no input, so one is opened first: the output has to be refused because
        // another handle is reading that file.
        qorfits::open(in, "", &input);
        expectError([&] { qorfits::create(name, "", &file); }, "output", ".fits");
        qorfits::close(input);
    }
    EXPECT_EQ(readText(in), before);
    EXPECT_TRUE(fs::is_symlink(link));

    writeText(out, "old");
    expectError([&] { qorfits::create(folder.path(), "", &file); }, folder.path(), "not a file");
    qorfits::setClobber(false);
    expectError([&] { qorfits::clone(in, out, &file, true); }, "out.fits", "exists");
    expectError([&] { qorfits::create(out, "", &file); }, "out.fits", "exists");
    EXPECT_EQ(readText(out), "old");
    // With clobber off, the ! allows replacing the file for this output alone.
    qorfits::clone(in, "!" + out, &file, true);
    qorfits::close(file);
    qorfits::setClobber(true);
    qorfits::create(out, "", &file);
    qorfits::close(file);
    EXPECT_EQ(readKey(out, "", "NAXIS"), "0");
}

TEST_F(Files, AnOutputTakesItsPlaceWhenClosedAfterAGoodRun) {
    writeText(out, "old");
    // The failed run comes first, because out must still be old when the second pass begins. Only
    // closing after the good run may replace it.
    for (const bool failed : {true, false}) {
        qorfits::clone(in, "!" + out, &file, true);
        qorfits::move(file, "TWO");
        qorfits::insertColAfter(file, "NEW", "1J", "");
        EXPECT_EQ(qorfits::fileName(file), out);
        // The name of the handle is already that of the output, but errors about the contents name
        // the input, which exists under its name.
        expectError([&] { qorfits::name2Num(file, "NOCOL"); }, in + "[TWO]", "NOCOL");
        expectError([&] { qorfits::move(file, "THREE"); }, in, "THREE");
        zwutils::setRunFailed(failed);
        EXPECT_EQ(readText(out), "old");
        qorfits::close(file);
        EXPECT_EQ(readText(out) == "old", failed);
    }
    EXPECT_THAT(columnNames(out, "TWO"), ElementsAre("ROW", "NEW"));
    // The two entries are in.fits and out.fits, so neither run has left a temporary file.
    EXPECT_EQ(std::distance(fs::directory_iterator(folder.path()), {}), 2);
}

TEST_F(Files, AnOutputMustBeClosedBeforeItIsReadOrMadeAgain) {
    qorfits::clone(in, out, &file, true);
    qorfits::FilePtr again = nullptr;
    // Until close, the name is taken: a second output can't have it, and a reader would find an
    // incomplete file. Afterwards it can be cloned to again, with a ! because the file then
    // exists.
    expectError([&] { qorfits::clone(in, out, &again, false); }, "out.fits", "two outputs");
    expectError([&] { qorfits::open(out, "", &again); }, "out.fits", "before it is complete");
    qorfits::close(file);
    qorfits::clone(in, "!" + out, &file, false);
    qorfits::close(file);
    EXPECT_EQ(countRows(out, "TWO"), 2);
}

TEST_F(Files, CopiesHoldEverything) {
    pack(in);
    for (const std::string& input : {in, in + ".gz"})
        for (const bool room : {false, true}) {
            // The selector only decides where the handle stands, and ONE has to be in the copy as
            // well. Both values of room must give the same contents.
            qorfits::clone(input + "[TWO]", "!" + out, &file, room);
            EXPECT_EQ(qorfits::getKeyValStr(file, "EXTNAME"), "TWO");
            qorfits::close(file);
            EXPECT_THAT(readColumn(out, "ONE", "ROW"), ElementsAre(1));
            EXPECT_THAT(readColumn(out, "TWO", "ROW"), ElementsAre(1, 2));
        }
    // A row filter, in contrast, does change what is copied: of the rows 1 and 2 only the second
    // remains.
    qorfits::clone(in + "[TWO][ROW > 1]", "!" + out, &file, true);
    qorfits::close(file);
    EXPECT_THAT(readColumn(out, "TWO", "ROW"), ElementsAre(2));
}

TEST_F(Files, AnExtensionIsOpenedWithTheRowsThatTheNameSelects) {
    // The filter belongs to TWO, where it leaves one row of two. ONE is opened whole, and its only
    // row, number 1, would not have passed the filter.
    for (const auto& [extension, rows] : {std::pair{"ONE", 1}, {"TWO", 1}}) {
        qorfits::open(in + "[TWO][ROW > 1]", extension, &file);
        EXPECT_EQ(qorfits::getKeyValStr(file, "EXTNAME"), extension);
        EXPECT_EQ(qorfits::numRows(file), rows);
        qorfits::close(file);
    }
    qorfits::open(in + "[TWO]", "ONE", &file);
    EXPECT_EQ(qorfits::getKeyValStr(file, "EXTNAME"), "ONE");
    qorfits::close(file);
}

TEST_F(Files, OutputsArePackedWhereTheirNameSaysSo) {
    qorfits::clone(in, out + ".gz", &file, true);
    qorfits::close(file);
    // These are the two bytes with which each gzip file begins.
    EXPECT_TRUE(readText(out + ".gz").starts_with("\x1f\x8b"));
    ASSERT_EQ(std::system(("gzip -d '" + out + ".gz'").c_str()), 0);
    EXPECT_THAT(readColumn(out, "TWO", "ROW"), ElementsAre(1, 2));
}

TEST_F(Files, ChecksumsAreRenewedWhereThereWereSome) {
    int status = 0;
    fitsfile* fits = nullptr;
    fits_open_diskfile(&fits, in.c_str(), READWRITE, &status);
    // The primary header and ONE get sums, TWO gets none. The primary header then loses DATASUM
    // and keeps only CHECKSUM, which must suffice for both to be renewed.
    for (int hdu = 1; hdu <= 2; ++hdu) {
        fits_movabs_hdu(fits, hdu, nullptr, &status);
        fits_write_chksum(fits, &status);
        if (hdu == 1) fits_delete_key(fits, "DATASUM", &status);  // one sum is enough for a file
    }
    fits_close_file(fits, &status);
    ASSERT_EQ(status, 0);

    qorfits::clone(in + "[ONE]", out, &file, true);
    // The new value and the new column make the sums that were copied with ONE wrong, so close has
    // to compute them again.
    int row = 77;
    qorfits::Router router(file);
    router.connectScalar(qorfits::writeOnly, "ROW", row);
    qorfits::writeRow(file);
    qorfits::insertColAfter(file, "NEW", "1J", "");
    qorfits::close(file);

    fits_open_diskfile(&fits, out.c_str(), READONLY, &status);
    // fits_verify_chksum gives 1 for a right sum, 0 for none and -1 for a wrong one. After the
    // last extension there is no further move, since it would set status.
    for (const int expected : {1, 1, 0}) {  // right, right, none
        int data = 0, all = 0;
        fits_verify_chksum(fits, &data, &all, &status);
        EXPECT_EQ(data, expected);
        EXPECT_EQ(all, expected);
        if (expected) fits_movrel_hdu(fits, 1, nullptr, &status);
    }
    fits_close_file(fits, &status);
    EXPECT_EQ(status, 0);
}

TEST_F(Files, ParametersGoIntoTheHistoryOfWhatChanged) {
    // The value 2.5 of period is the one that has to turn up in the history at the end.
    writeText(folder / "fold.par", "period,r,a,2.5,0.1,10,\"Period\"\nmode,s,h,\"h\",,,\"\"\n");
    setenv("PFILES", folder.path().c_str(), 1);
    char program[] = "fold";
    char* arguments[] = {program};
    ASSERT_EQ(vuq_trad_init(1, arguments), 0);
    writeFits(in, {table("ONE", 1), table("TWO", 1), table("THREE", 1), table("FOUR", 1)});
    qorfits::setHistory(true);
    qorfits::clone(in + "[ONE]", out, &file, true);
    int row = 7;
    qorfits::Router router(file);
    router.connectScalar(qorfits::writeOnly, "ROW", row);
    qorfits::writeRow(file);
    qorfits::move(file, "TWO");
    int status = 0, keys = 0;
    // Looking at the header through this handle is no change, so TWO must stay without HISTORY.
    fits_get_hdrspace(qorfits::cfitsioForKeywords(file), &keys, nullptr, &status);
    EXPECT_GT(keys, 0);
    qorfits::move(file, "THREE");
    // THREE is changed while stamping is off and so gets no HISTORY. Stamping is on again before
    // the handle goes to FOUR, where the same keyword does bring it.
    qorfits::disableParameterStamping(file);
    qorfits::writeKeyValStr(file, "NAME", "value", "");
    qorfits::setParameterStamping(file, true);
    qorfits::move(file, "FOUR");
    qorfits::writeKeyValStr(file, "NAME", "value", "");
    qorfits::close(file);
    // Both settings would otherwise still hold for the tests that run later in this process.
    qorfits::setHistory(false);
    vuq_trad_close(0);

    const std::pair<const char*, bool> stamped[] = {
        {"", false}, {"ONE", true}, {"TWO", false}, {"THREE", false}, {"FOUR", true}};
    for (const auto& [extension, expected] : stamped)
        EXPECT_EQ(readKey(out, extension, "HISTORY").has_value(), expected) << extension;
    EXPECT_THAT(readText(out), HasSubstr("HISTORY   period = 2.5"));
}

TEST_F(Files, AFullDiskIsReported) {
    const auto write = [&] {
        qorfits::create("!" + out, "", &file);
        qorfits::addEmptyTbl(file, "EVENTS");
        qorfits::insertColAfter(file, "ROW", "1J", "");
        int row = 0;
        qorfits::Router router(file);
        router.connectScalar(qorfits::writeOnly, "ROW", row);
        // The counter is also the connected variable, so each row gets its own number without a
        // copy.
        for (; row < 20000; ++row, qorfits::nextRow(file)) qorfits::writeRow(file);
    };
    write();
    qorfits::close(file);
    const rlim_t size = fs::file_size(out);

    // A limit on the size of files stands in for the full disk. Writing beyond it raises SIGXFSZ,
    // which would end the process; with the signal ignored, the write fails with an error instead.
    rlimit old{};
    getrlimit(RLIMIT_FSIZE, &old);
    const auto oldAction = std::signal(SIGXFSZ, SIG_IGN);
    // CFITSIO itself says nothing when only the last bytes are missing.
    for (const rlim_t room : {size / 2, size - 1}) {
        write();
        // Only the soft limit is lowered, because an ordinary process couldn't raise the hard one
        // again. It comes after the rows are written, so that close is what meets it.
        const rlimit small{room, old.rlim_max};
        setrlimit(RLIMIT_FSIZE, &small);
        expectError([&] { qorfits::close(file); }, "out.fits", "");
        setrlimit(RLIMIT_FSIZE, &old);
        // The handle must be given up even when close throws, or the next write would start with a
        // file still open.
        EXPECT_EQ(file, nullptr);
    }
    std::signal(SIGXFSZ, oldAction);
    EXPECT_EQ(fs::file_size(out), size) << "the old output";
}

TEST_F(Files, TheSameRunReadsAnOutputThatWaits) {
    zwutils::startRun();
    for (const std::string& name : {out, out + ".gz", folder / "map[1].fits"}) {
        qorfits::clone(in, name, &file, true);
        qorfits::close(file);
        // Between startRun and endRun a closed output waits and isn't yet found under its name on
        // the disk. Opening and cloning by that name must reach it all the same, packed or with
        // brackets; endRun then puts it in place.
        EXPECT_FALSE(fs::exists(name));
        qorfits::open(name, "TWO", &file);
        EXPECT_EQ(qorfits::numRows(file), 2) << name;
        qorfits::close(file);
    }
    qorfits::clone(out + "[TWO]", folder / "copy.fits", &file, true);
    EXPECT_EQ(qorfits::numRows(file), 2);
    qorfits::close(file);
    zwutils::endRun();
    EXPECT_EQ(countRows(folder / "copy.fits", "TWO"), 2);
    EXPECT_TRUE(fs::exists(folder / "map[1].fits"));
}

TEST_F(Files, TemplatesDescribeNewFiles) {
    // CFITSIO puts the number of the column in place of each #. The new handle stands at the
    // primary header, so EVENTS has to be selected before its column is seen.
    writeText(folder / "new.tpl",
              "XTENSION = BINTABLE\nEXTNAME = EVENTS\nTTYPE# = TIME\nTFORM# = 1D\n");
    qorfits::create(out, folder / "new.tpl", &file);
    EXPECT_TRUE(qorfits::isPrimary(file));
    qorfits::move(file, "EVENTS");
    EXPECT_TRUE(qorfits::haveColumn(file, "TIME"));
    expectError([&] { qorfits::create(folder / "x.fits", folder / "no.tpl", &file); }, "no.tpl",
                "x.fits");
    EXPECT_FALSE(fs::exists(folder / "x.fits"));
}

TEST_F(Files, ListsGiveNamesInOrder) {
    // In a list file each line is one name: blanks and a carriage return around it are dropped and
    // empty lines skipped, but the blank within three fits stays. In a plain value, blanks and
    // commas separate names, except within brackets.
    writeText(folder / "names.txt", "one.fits\n\n  two.fits[EVENTS] \r\nthree fits\n");
    const std::string odd = folder / "a, b.fits";
    // This file exists, and its name must come through as one entry in spite of the comma and the
    // blank.
    writeText(odd, "");
    const struct {
        std::string value;
        std::vector<std::string> names;
    } cases[] = {
        {"one.fits", {"one.fits"}},
        {"one.fits, two.fits[A,B] three.fits", {"one.fits", "two.fits[A,B]", "three.fits"}},
        {odd + "[A,B][C > 0]", {odd + "[A,B][C > 0]"}},
        {"@" + folder / "names.txt", {"one.fits", "two.fits[EVENTS]", "three fits"}},
        {"", {}}};
    for (const auto& [value, names] : cases) {
        qorfits::ListStringType found;
        qorfits::expandFileList(value, found);
        EXPECT_EQ(found, names);
    }
    qorfits::ListStringType found;
    expectError([&] { qorfits::expandFileList("@nolist.txt", found); }, "nolist.txt", "read");
}
