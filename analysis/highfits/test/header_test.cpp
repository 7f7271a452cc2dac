/*
 * Tests how cards are added, replaced, moved and looked up in a header, and how headers survive
 * the way to a file and back. Tests in memory compare the linked list of cards with an expected
 * order. Tests with files write through the functions under test and check the result with CFITSIO
 * or readKey, so that an error common to writing and reading shows. The last test limits the size
 * of files for the whole process and has to lift that limit again.
 */
#include <sys/resource.h>

#include <csignal>
#include <cstring>

#include "fitstest.h"
#include "testing/captured.h"

using testing::ElementsAre;
using testing::HasSubstr;

namespace {

// Owns one header, which a test may fill or assign. No table belongs to it, so it is released with
// null in the table's place.
struct HeaderTest : FitsTest {
    ~HeaderTest() override { ReleaseBintable(&header, nullptr); }

    // The values are 1, 2, 3 and so on, in the order of the keywords.
    void addNumbers(const std::vector<const char*>& keywords) {
        std::int64_t number = 0;
        for (const char* keyword : keywords) {
            ++number;
            AddCard(&header, keyword, valueInteger, &number, nullptr);
        }
    }

    /// Keywords in their order; texts of COMMENT and HISTORY.
    std::vector<std::string> cards() const {
        std::vector<std::string> found;
        for (const FitsCard* card = header.first; card; card = card->next) {
            // A card whose keyword starts with a blank has nothing but its comment to be known by.
            found.emplace_back(*card->keyword == ' ' ? card->comment : card->keyword);
        }
        // Each walk also checks that the count and the end of the list agree with the links. The
        // header needs at least one card, since last is followed without a test.
        EXPECT_EQ(int(found.size()), header.nCards);
        EXPECT_EQ(header.last->next, nullptr);
        return found;
    }

    FitsHeader header = EmptyHeader();
};

/// All records of a primary header behind its first ones, by CFITSIO alone.
std::vector<std::string> recordsOf(const std::string& path) {
    fitsfile* file = nullptr;
    int status = 0, count = 0;
    fits_open_file(&file, path.c_str(), READONLY, &status);
    fits_get_hdrspace(file, &count, nullptr, &status);
    std::vector<std::string> records;
    // Records count from 1; the three left out are SIMPLE, BITPIX and NAXIS, as the header has no
    // axes.
    for (int i = 4; i <= count; ++i) {
        char record[FLEN_CARD] = "";
        fits_read_record(file, i, record, &status);
        records.emplace_back(record);
    }
    fits_close_file(file, &status);
    // One check is enough, because CFITSIO's functions hand on a status that is already nonzero.
    EXPECT_EQ(status, 0);
    return records;
}

}  // namespace

TEST_F(HeaderTest, AReplacedCardMovesToTheEnd) {
    addNumbers({"A", "B", "C"});
    // The new value lies in the card that it replaces.
    AddCard(&header, "A", valueText, "old", "first");
    AddCard(&header, "A", valueText, GetSVal(&header, "A"), GetComment(&header, "A"));
    EXPECT_THAT(cards(), ElementsAre("B", "C", "A"));
    // Still three, so the old card is gone and not joined by a second A.
    EXPECT_EQ(header.nKeywords, 3);
    EXPECT_STREQ(GetSVal(&header, "A"), "old");
    EXPECT_STREQ(GetComment(&header, "A"), "first");
}

TEST_F(HeaderTest, MovesBlocksOfCards) {
    // A null last takes the block to the end of the header, and a null after puts it there: C to
    // the end, moved behind A, gives A, C, D, B. The last three cases leave the order alone: D
    // already follows C, B lies within its own block, and from C no B comes later.
    const struct {
        const char *first, *last, *after;
        std::vector<std::string> order;
    } cases[] = {
        {"A", "B", "C", {"C", "A", "B", "D"}},     {"A", "B", nullptr, {"C", "D", "A", "B"}},
        {"C", nullptr, "A", {"A", "C", "D", "B"}}, {"D", "D", "C", {"A", "B", "C", "D"}},
        {"B", "C", "B", {"A", "B", "C", "D"}},     {"C", "B", "A", {"A", "B", "C", "D"}},
    };
    for (const auto& [first, last, after, order] : cases) {
        // The same header is filled again for each case, so releasing it has to leave it empty and
        // usable.
        ReleaseBintable(&header, nullptr);
        addNumbers({"A", "B", "C", "D"});
        MoveCards(&header, first, last, after);
        EXPECT_EQ(cards(), order) << first << " behind " << (after ? after : "all");
    }
}

TEST_F(HeaderTest, BreaksCommentsIntoCards) {
    addNumbers({"A"});
    AddComment(&header, "x");  // too short to say anything
    // These 121 letters don't fit the 72 that a record has behind its keyword. The break falls on
    // the blank, which then disappears.
    AddHistory(&header, (std::string(60, 'a') + " " + std::string(60, 'b')).c_str());
    EXPECT_THAT(cards(), ElementsAre("A", " ", std::string(60, 'a'), std::string(60, 'b')));
    DeleteComment(&header, "A");
    // One of four cards went, and the only keyword is still counted, so it was a comment that was
    // deleted and not A.
    EXPECT_EQ(header.nCards, 3);
    EXPECT_EQ(header.nKeywords, 1);
}

TEST_F(HeaderTest, TellsWhatIsMissingOrOfAnotherType) {
    const float third = 1.0F / 3;
    AddCard(&header, "THIRD", valueFloat, &third, nullptr);
    // The float has to come back widened, about 0.33333334, and not as the double nearest to a
    // third.
    EXPECT_EQ(GetDVal(&header, "THIRD"), double(third));
    EXPECT_THAT(
        outputOf([&] { EXPECT_EQ(GetJVal(&header, "THIRD"), 0); }),
        HasSubstr("task: Error: GetJVal: Value of Keyword `THIRD' is not of type `integer'"));
    EXPECT_THAT(outputOf([&] { EXPECT_EQ(GetSVal(&header, "NONE"), nullptr); }),
                HasSubstr("GetSVal: Keyword `NONE' not contained in header"));
    EXPECT_THAT(outputOf([&] { InsertCard(&header, "NONE", "NEW", valueInteger, nullptr, ""); }),
                HasSubstr("InsertCard: Keyword `NONE' not contained in header"));
    // Neither the failed lookups nor the failed insertion changed the header.
    EXPECT_THAT(cards(), ElementsAre("THIRD"));
}

TEST_F(HeaderTest, FilesComeBackAsTheyWere) {
    // Forms that a rewritten header could easily change: an exponent with D, a doubled quote,
    // blanks inside quotes and a text that continues in a second record.
    const std::vector<std::string> records = {
        "BIG     =           3000000000 / more than 32 bits",
        "EXPONENT=             1.5D+03 / as older programs write it",
        "QUOTED  = 'it''s    '           / one quote",
        "LONG    = '" + std::string(60, 'a') + "&'",
        "CONTINUE  '" + std::string(60, 'b') + "'",
        "SCALE   =                  1.5",
        "TSCAL1  =                  0.5",
        "YES     =                    T",
        "COMMENT A comment",
    };
    const std::string path = folder / "file.fits";
    fitsfile* file = OpenWriteFitsFile(path.c_str());
    int status = 0;
    fits_create_img(file, BYTE_IMG, 0, nullptr, &status);
    for (const std::string& record : records) fits_write_record(file, record.c_str(), &status);
    ASSERT_EQ(CloseFitsFile(file), 0);
    // Taken before the update, so that CFITSIO's own additions to the header are on both sides of
    // the comparison.
    const std::vector<std::string> before = recordsOf(path);

    file = OpenFitsFile(path.c_str(), READWRITE);
    header = RetrieveFitsHeader(file);
    // More than a signed 32-bit integer holds.
    EXPECT_EQ(GetJVal(&header, "BIG"), 3000000000);
    EXPECT_EQ(GetDVal(&header, "EXPONENT"), 1500);
    EXPECT_STREQ(GetSVal(&header, "QUOTED"), "it's");
    // Only 71 of the 120 letters are returned, 60 of one and 11 of the other. The update below
    // must not write this shortened text over the whole one.
    EXPECT_EQ(GetSVal(&header, "LONG"), std::string(60, 'a') + std::string(11, 'b'));
    EXPECT_EQ(GetLVal(&header, "YES"), 1);
    EXPECT_EQ(WriteUpdatedHeader(file, &header), 0);
    ASSERT_EQ(CloseFitsFile(file), 0);
    // Nothing was changed in memory, so each record has to be the same to the letter.
    EXPECT_EQ(recordsOf(path), before);
}

TEST_F(HeaderTest, WritesLongTextsWhole) {
    const std::string whole(200, 'a'), path = folder / "file.fits";
    for (const char* keyword : {"KEPT", "CHANGED", "SET"})
        AddCard(&header, keyword, valueText, whole.c_str(), "comment");
    // This is the card of CHANGED, altered without SetSVal. The writer has to notice it and write
    // the new text, not the 200 letters given before.
    std::strcpy(header.first->next->value.text, "by the caller");
    SetSVal(&header, "SET", (whole + "b").c_str());
    fitsfile* file = OpenWriteFitsFile(path.c_str());
    int status = 0;
    fits_create_img(file, BYTE_IMG, 0, nullptr, &status);
    EXPECT_EQ(WriteHeader(file, &header), 0);
    CloseFitsFile(file);
    EXPECT_EQ(readKey(path, "", "KEPT"), whole);
    EXPECT_EQ(readKey(path, "", "CHANGED"), "by the caller");
    EXPECT_EQ(readKey(path, "", "SET"), whole + "b");
}

TEST_F(HeaderTest, WritesEachTypeSoThatItReadsBack) {
    // The last one is 2^63, one more than a signed 64-bit integer holds. It has to be written with
    // all its digits and without an exponent.
    const double values[] = {32768, 0.5, 1.25e-12, 9223372036854775808.0};
    const char* keywords[] = {"TZERO1", "TSCAL1", "TSCAL2", "TZERO2"};
    for (int i = 0; i < 4; ++i)
        AddCard(&header, keywords[i], valueFixedDouble, &values[i], nullptr);
    const std::string path = folder / "file.fits";
    fitsfile* file = OpenWriteFitsFile(path.c_str());
    int status = 0;
    fits_create_img(file, BYTE_IMG, 0, nullptr, &status);
    EXPECT_EQ(WriteHeader(file, &header), 0);
    // The first card is TZERO1; its new value reaches the file only through the update.
    header.first->value.number = 1;
    EXPECT_EQ(WriteUpdatedHeader(file, &header), 0);
    CloseFitsFile(file);
    EXPECT_EQ(readKey(path, "", "TZERO1"), "1");
    // Compared as numbers, because the same fraction can be spelled in several ways.
    EXPECT_EQ(std::stod(*readKey(path, "", "TSCAL1")), 0.5);
    EXPECT_EQ(std::stod(*readKey(path, "", "TSCAL2")), 1.25e-12);
    EXPECT_EQ(readKey(path, "", "TZERO2"), "9223372036854775808");
}

TEST_F(HeaderTest, MakesPrimaryHeaders) {
    const std::int64_t axes[] = {100, 200};
    const char* const comments[] = {"columns", "rows"};
    header = NewPrimaryHeader(valueDouble, 2, axes, comments, 1);
    const std::string path = folder / "image.fits";
    fitsfile* file = OpenWriteFitsFile(path.c_str());
    EXPECT_EQ(FinishPrimaryHeader(file, &header), 0);
    std::int64_t columns = 100, read = 0;
    // A match returns 1 and also hands out the value that was read.
    EXPECT_EQ(KeyWordMatch(file, "NAXIS1", valueInteger, &columns, &read), 1);
    EXPECT_EQ(read, 100);
    // NAXIS2 is 200 and not 100, so this doesn't match. The place for the value may be null.
    EXPECT_EQ(KeyWordMatch(file, "NAXIS2", valueInteger, &columns, nullptr), 0);
    EXPECT_EQ(CloseFitsFile(file), 0);
    // FITS marks floating-point pixels with a negative number of bits.
    EXPECT_EQ(readKey(path, "", "BITPIX"), "-64");
    EXPECT_EQ(readKey(path, "", "EXTEND"), "T");
}

TEST_F(FitsTest, ReportsAFailedClose) {
    fitsfile* file = OpenWriteFitsFile((folder / "full.fits").c_str());
    int status = 0;
    fits_create_img(file, BYTE_IMG, 0, nullptr, &status);
    rlimit old{};
    getrlimit(RLIMIT_FSIZE, &old);
    // A write beyond the limit raises SIGXFSZ, which would end the process. When the signal is
    // ignored, the write fails with an error instead.
    const auto oldAction = std::signal(SIGXFSZ, SIG_IGN);
    // FITS files are written in blocks of 2880 bytes, so not even the first fits. The hard limit
    // stays, or the old one couldn't be restored.
    const rlimit small{2000, old.rlim_max};  // like a disk that is full before the header's end
    setrlimit(RLIMIT_FSIZE, &small);
    EXPECT_EQ(CloseFitsFile(file), 1);
    // The limit holds for the whole process, so later tests and their output depend on its
    // removal.
    setrlimit(RLIMIT_FSIZE, &old);
    std::signal(SIGXFSZ, oldAction);
}
