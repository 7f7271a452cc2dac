/*
 * Writes keywords into a FITS file in memory and reads them back both as number and as text. The
 * fixture's read makes both calls and demands that they agree on status and comment, so each test
 * covers the two functions at once.
 */
#include "splitkeywords/splitkeywords.h"

#include <fitsio.h>
#include <gmock/gmock.h>

#include <string>

namespace {

// The status is shared by the CFITSIO calls, which do nothing once it is other than 0. A header
// must exist before keywords can be written, hence the empty image.
class SplitKeywords : public testing::Test {
protected:
    SplitKeywords() {
        fits_create_file(&file, "mem://", &status);
        fits_create_img(file, 8, 0, nullptr, &status);
        unit = CFITS2Unit(file);
    }
    ~SplitKeywords() override { fits_close_file(file, &status); }

    void write(const char* name, double value, const char* comment = "") {
        fits_write_key(file, TDOUBLE, name, &value, comment, &status);
    }

    struct Result {
        int status = 0;
        double number = 0;
        // Question marks show any place that wasn't padded with blanks.
        std::string text = std::string(30, '?'), comment = std::string(40, '?');
    };
    Result read(const std::string& name) const {
        Result found;
        const int length = static_cast<int>(name.size());
        xftgkyd_(&unit, name.c_str(), &found.number, found.comment.data(), &found.status, length,
                 40);
        int textStatus = 0;
        std::string comment(40, '?');
        xftgkys_(&unit, name.c_str(), found.text.data(), comment.data(), &textStatus, length, 30,
                 40);
        EXPECT_EQ(textStatus, found.status);
        EXPECT_EQ(comment, found.comment);
        return found;
    }

    fitsfile* file = nullptr;
    int unit = 0, status = 0;
};

std::string padded(std::string text, std::size_t size) {
    text.resize(size, ' ');
    return text;
}

}  // namespace

TEST_F(SplitKeywords, AreReadAsOne) {
    write("MJDREFI", 51910);
    write("MJDREFF", 0.5);
    // The blanks at the end of the name must not count as letters, or the parts would not be
    // found.
    const Result split = read("MJDREF  ");
    EXPECT_EQ(split.status, 0);
    EXPECT_EQ(split.number, 51910.5);
    // Five digits before the point and twelve after make the 17.
    EXPECT_EQ(split.text, padded("51910.500000000000", 30));
    EXPECT_EQ(split.comment, padded("Derived from MJDREFI and MJDREFF", 40));
    write("MJDREF", 7.25, "its own");
    const Result whole = read("MJDREF");
    EXPECT_EQ(whole.number, 7.25);
    // The parts are still in the header, but the whole keyword goes first, and its text is not
    // rewritten with 17 digits.
    EXPECT_EQ(whole.text, padded("7.25", 30));
    EXPECT_EQ(whole.comment, padded("its own", 40));
}

TEST_F(SplitKeywords, ReplaceTheEighthLetter) {
    write("TIMEZERI", 3);
    // TIMEZERI alone is not enough, though it holds the whole days.
    EXPECT_EQ(read("TIMEZERO").status, KEY_NO_EXIST) << "only one of the two";
    write("TIMEZERF", 0.25);
    EXPECT_EQ(read("TIMEZERO").number, 3.25);
}
