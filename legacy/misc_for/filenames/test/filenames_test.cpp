/*
 * Checks row filters, binning texts and the splitting of file names, mostly through the C
 * functions and their fixed buffers. Expected texts are compared to the last blank. Names are
 * tried on a small FITS file in a scratch folder and on a file that doesn't exist, with messages
 * read from the captured error output.
 */
#include "filenames/filenames.h"

#include <gmock/gmock.h>

#include <filesystem>

#include "cquvels.h"
#include "testing/fitstable.h"
#include "testing/scratchfolder.h"

using testing::HasSubstr;

// A range of all rows, as in "1-,5" or "5,-", empties the whole filter wherever it stands, and
// blank items are skipped.
TEST(FileNames, RangesBecomeRowFilters) {
    const struct {
        const char *list, *filter;
    } cases[] = {
        {"1-3,7", "( #row <= 3 ) || (#row == 7 )"},
        {"5-", "(#row >= 5 )"},
        {" 3 - 8 ,, ", "(#row >= 3 && #row <= 8 )"},
        {"1-,5", ""},
        {"5,-", ""},
        {"", ""},
    };
    char filter[200];
    for (const auto& [list, expected] : cases) {
        EXPECT_EQ(rg2rf(list, filter), 0) << list;
        EXPECT_STREQ(filter, expected) << list;
    }
    for (const char* wrong : {"x5", "5x", "3-8-9", "0", "2,3.5", "99999999999"}) {
        testing::internal::CaptureStderr();
        EXPECT_EQ(rg2rf(wrong, filter), 1) << wrong;
        EXPECT_THAT(testing::internal::GetCapturedStderr(), HasSubstr(wrong));
    }
    // Called directly, row 0 gives the empty brackets that rg2rf refuses.
    constr_sub_row_fltr(0, 1, -1, filter);
    EXPECT_STREQ(filter, "()");
}

TEST(FileNames, BinningNamesEachAxis) {
    char none[] = "", rawx[] = "RAWX", two[] = "2", low[] = "1", high[] = "9";
    // The second axis has no name and gets Y from its position. The first has only a size, the
    // second only limits.
    char *names[] = {rawx, none}, *minima[] = {none, low}, *maxima[] = {none, high},
         *sizes[] = {two, none};
    char binning[100];
    int status = -1;
    EXPECT_EQ(set_binspec("", 2, names, minima, maxima, sizes, "", binning, &status), 0);
    EXPECT_STREQ(binning, "bin  RAWX=::2, Y=1:9:");
    set_binspec("", 1, names, minima, maxima, sizes, "PI", binning, &status);
    EXPECT_STREQ(binning, "binr  RAWX=::2; PI");
}

TEST(FileNames, TellTheirExtension) {
    const ScratchFolder folder;
    const std::string path = folder / "events.fits";
    // The primary header shares its name with the last extension, so "[SECOND]" must give 2 and
    // not 0.
    writeFits(path, {FitsTable().key("EXTNAME", "SECOND"), FitsTable("FIRST", {}),
                     FitsTable("SECOND", {})});
    const struct {
        std::string name;
        // -99 is what c_fcpars gives for a name without an extension.
        int extension;
    } cases[] = {{path, -99}, {path + "[0]", 0}, {path + "[2]", 2}, {path + "[SECOND]", 2}};
    for (const auto& [name, expected] : cases) {
        char whole[1000];
        int extension = 0, status = 0;
        EXPECT_EQ(c_fcpars(name.c_str(), whole, &extension, &status), 0);
        EXPECT_EQ(extension, expected) << name;
        EXPECT_EQ(whole, name);
        EXPECT_EQ(quvels::parseFileName(name).bare, path);
    }
    // Parentheses behind the path name a copy that opening would write. Parsing has to throw
    // before that file exists.
    EXPECT_ANY_THROW(quvels::parseFileName(path + "(" + folder / "copy" + ")[FIRST]"));
    EXPECT_FALSE(std::filesystem::exists(folder / "copy"));
    // Standard input becomes "-", and its extension is read from the number alone.
    const quvels::FileName input = quvels::parseFileName("stdin[2][START > 5]");
    EXPECT_EQ(input.bare, "-");
    EXPECT_EQ(input.extension, 2);
    EXPECT_EQ(input.selection, "[2][START > 5]");
}

TEST(FileNames, ThatCantBeUsedAreReported) {
    const std::string name(300, 'n');
    char padded[300];
    int extension = 0, status = 0;
    // 300 characters fit exactly, as no terminator is added; with one place less the call fails.
    fcpars_(name.c_str(), padded, &extension, &status, 300, 300);
    EXPECT_EQ(status, 0);
    EXPECT_EQ(std::string(padded, 300), name);
    testing::internal::CaptureStderr();
    fcpars_(name.c_str(), padded, &extension, &status, 300, 299);
    EXPECT_NE(status, 0);
    EXPECT_THAT(testing::internal::GetCapturedStderr(), HasSubstr(name));
    // The failed call left its status behind, so it is cleared before the next one.
    status = 0;
    testing::internal::CaptureStderr();
    fcpars_("missing[EVENTS]", padded, &extension, &status, 15, 20);
    EXPECT_NE(status, 0);
    // Even when the extension can't be looked up, the name is handed back, filled with blanks to
    // 20 characters.
    EXPECT_EQ(std::string(padded, 20), "missing[EVENTS]     ");
    testing::internal::GetCapturedStderr();
    status = 0;
    // One capture covers both of the following calls, and their messages are checked together.
    testing::internal::CaptureStderr();
    EXPECT_EQ(c_fcpars(nullptr, padded, &extension, &status), 1);
    status = 0;
    EXPECT_NE(c_fcpars("missing[EVENTS]", padded, &extension, &status), 0);
    EXPECT_THAT(testing::internal::GetCapturedStderr(),
                testing::AllOf(HasSubstr("Function c_fcpars called with null pointer.\n"),
                               HasSubstr("could not parse the input filename: "
                                         "(c_fcpars)missing[EVENTS]\n")));
    EXPECT_EQ(c_fcpars("any", padded, &extension, nullptr), 1);
}
