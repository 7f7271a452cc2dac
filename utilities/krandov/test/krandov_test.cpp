/*
 * Runs the program on two small files and looks at the order of HDUs in the result. The fixture
 * gives both files checksums, and listHdus marks a name whose HDU no longer fits them, so a
 * comparison of names covers the checksums too. The later tests damage or rename inputs and expect
 * an error, the right extension, or old files left alone.
 */
#include <filesystem>

#include "testing/checksums.h"
#include "testing/fitstable.h"
#include "testing/tooltest.h"

using testing::ElementsAre;
using testing::HasSubstr;

namespace {

/// The names of all HDUs, and whether each fits its checksums.
std::vector<std::string> listHdus(const std::string& path) {
    fitsfile* file = nullptr;
    int status = 0, count = 0;
    fits_open_diskfile(&file, path.c_str(), READONLY, &status);
    fits_get_num_hdus(file, &count, &status);
    std::vector<std::string> names;
    for (int hdu = 1; hdu <= count; ++hdu) {
        char name[FLEN_VALUE] = "";
        // An absent EXTNAME sets missing and not status, so an HDU without a name is listed as ""
        // and the loop goes on.
        int data = 0, whole = 0, missing = 0;
        fits_movabs_hdu(file, hdu, nullptr, &status);
        fits_read_key_str(file, "EXTNAME", name, nullptr, &missing);
        fits_verify_chksum(file, &data, &whole, &status);
        // CFITSIO reports -1 for a wrong sum and 0 for an absent one, so an HDU without checksums
        // passes.
        names.push_back(std::string(name) + (whole < 0 || data < 0 ? " (wrong checksum)" : ""));
    }
    fits_close_file(file, &status);
    return names;
}

struct Krandov : ToolTest {
    Krandov() : ToolTest("krandov", {"inhdu=new.fits[NEW]", "infile=in.fits", "outfile=out.fits"}) {
        writeFits(folder / "in.fits",
                  {FitsTable::image("", {{1, 2}, {3, 4}}), FitsTable("ONE", {{"A", "1J"}}).row({1}),
                   FitsTable("TWO", {{"A", "1J"}}).row({2})});
        writeFits(folder / "new.fits", {FitsTable("NEW", {{"A", "1J"}}).row({3}),
                                        FitsTable::image("PICTURE", {{5, 6}})});
        addChecksums(folder / "in.fits");
        addChecksums(folder / "new.fits");
    }
};

}  // namespace

TEST_F(Krandov, InsertsWhereItIsTold) {
    const struct {
        // The number in brackets counts from 0, so in.fits[1] is ONE. Without one, the place is
        // the primary HDU.
        std::vector<std::string> changes;
        // PICTURE is an image and can itself become the primary HDU, which makes the old primary
        // one an extension. The table NEW can't, so it comes second.
        std::vector<std::string> hdus;
    } cases[] = {
        {{"infile=in.fits[1]"}, {"", "ONE", "NEW", "TWO"}},
        {{"infile=in.fits[1]", "after=no"}, {"", "NEW", "ONE", "TWO"}},
        {{"infile=in.fits[2]"}, {"", "ONE", "TWO", "NEW"}},
        {{"inhdu=new.fits[PICTURE]", "after=no"}, {"PICTURE", "", "ONE", "TWO"}},
        {{"after=no"}, {"", "NEW", "", "ONE", "TWO"}},  // a table needs a primary HDU before it
    };
    for (const auto& [changes, hdus] : cases) {
        std::vector<std::string> arguments = changes;
        // Each case after the first finds the output of the one before, which "!" lets it replace.
        arguments.push_back("outfile=!out.fits");
        ASSERT_EQ(run(arguments).status, 0) << changes[0];
        EXPECT_EQ(listHdus(folder / "out.fits"), hdus);
    }
}

TEST_F(Krandov, SparesOldFiles) {
    writeText(folder / "old.fits", "old");
    expectError({"outfile=old.fits"}, "old.fits");
    // Here "!" would allow overwriting, but the name is that of the file which inhdu comes from.
    expectError({"outfile=!new.fits"}, "new.fits");
    EXPECT_EQ(readText(folder / "old.fits"), "old");
    EXPECT_EQ(run({"infile=none.fits"}).status, 104);
    const ProgramResult result = run({"outfile=nowhere/out.fits"});
    EXPECT_EQ(result.status, FILE_NOT_CREATED);
    EXPECT_THAT(result.err, HasSubstr("can't write nowhere/out.fits"));
}

TEST_F(Krandov, RefusesFilesWithHdusThatItCanNotRead) {
    const std::string path = folder / "in.fits";
    std::string text = readText(path);
    // The last such record starts the table TWO, HDU 3. The new word is as long as the old one, so
    // records and blocks stay where they were and only this header becomes unreadable.
    text.replace(text.rfind("XTENSION= 'BINTABLE'"), 8, "XXTENSIO");
    writeText(path, text);
    // The insertion is at HDU 2, but an unreadable HDU behind it must also fail the run rather
    // than be dropped.
    const ProgramResult result = run({"infile=in.fits[1]"});
    EXPECT_NE(result.status, 0);
    EXPECT_THAT(result.err, HasSubstr("can't read HDU 3 of in.fits"));
    EXPECT_FALSE(std::filesystem::exists(folder / "out.fits"));
}

TEST_F(Krandov, TakesAnExtensionNotThePrimaryHeaderOfThatName) {
    FitsTable primary;
    primary.key("EXTNAME", std::string("TWO"));
    writeFits(folder / "in.fits",
              {primary, FitsTable("ONE", {{"A", "1J"}}), FitsTable("TWO", {{"A", "1J"}})});
    ASSERT_EQ(run({"infile=in.fits[TWO]"}).status, 0);
    // NEW follows the table at the end. Had the primary header been chosen, NEW would stand
    // second.
    EXPECT_THAT(listHdus(folder / "out.fits"), ElementsAre("TWO", "ONE", "TWO", "NEW"));
}

TEST_F(Krandov, RefusesHdusThatAreCutShort) {
    for (const char* name : {"in.fits", "new.fits"}) {
        const std::string path = folder / name;
        // One FITS block is 2880 bytes, here the data of the last HDU: TWO in one file, PICTURE in
        // the other.
        std::filesystem::resize_file(path, std::filesystem::file_size(path) - 2880);
        const ProgramResult result = run({"inhdu=new.fits[PICTURE]"});
        EXPECT_EQ(result.status, END_OF_FILE) << name;
        // In the second round in.fits is still cut too, but PICTURE is copied before TWO, so
        // new.fits is the one reported.
        EXPECT_THAT(result.err, testing::AllOf(HasSubstr(name), HasSubstr("is cut short")));
        EXPECT_FALSE(std::filesystem::exists(folder / "out.fits"));
    }
}
