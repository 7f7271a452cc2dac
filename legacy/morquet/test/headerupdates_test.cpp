/*
 * Checks the functions that write keywords and HISTORY cards into the header of an event table.
 * The fixture builds the table in memory, registers it under a Fortran unit number and clears some
 * of the global blocks from which the functions take column numbers and pointing values. A test
 * then sets the fields it needs, calls an update through the unit and reads the cards back through
 * the CFITSIO handle of the same file. Functions ending in an underscore take their arguments by
 * pointer and the lengths of their strings as extra integers at the end. The cal_ block is not
 * cleared here, so a test that depends on it sets it itself.
 */
#include "headerupdates.h"

#include <fitsio.h>
#include <gmock/gmock.h>

#include <string>

#include "cfaces/cfaces.h"
#include "libjyv/messages.h"
#include "stateblocks.h"
#include "testing/captured.h"

using testing::HasSubstr;
using testing::StartsWith;

namespace {

/// A table's header in memory. Column n of the sky's x is 2, and so on.
class HeaderUpdates : public testing::Test {
protected:
    HeaderUpdates() {
        jyv::setTaskName("linearizer");
        operation_mode_ = {};
        operation_mode_.detector_type = 1;
        operation_mode_.col_sky_x = 2;
        operation_mode_.col_sky_y = 3;
        operation_mode_.col_pi = 5;
        misalignment_ = {};
        aspect_ = {};
        fits_create_file(&file, "mem://", &status);
        fits_create_img(file, 8, 0, nullptr, &status);
        // The old state goes into the primary header, since fits_create_tbl makes the new table
        // the current HDU only afterwards.
        fits_write_key_str(file, "COORDPRO", "OLD", "state", &status);
        fits_create_tbl(file, BINARY_TBL, 0, 0, nullptr, nullptr, nullptr, "EVENTS", &status);
        unit = CFITS2Unit(file);
    }
    ~HeaderUpdates() override {
        // Closing gets a status of its own, because a test may end with a failure code still in
        // the member.
        int closed = 0;
        fits_close_file(file, &closed);
    }

    /// The whole header, card after card.
    std::string header() const {
        char* text = nullptr;
        int count = 0, failed = 0;
        // The first 0 keeps COMMENT and HISTORY cards, which several tests look for. CFITSIO
        // allocates the text, so it is copied and then released with fits_free_memory.
        fits_hdr2str(file, 0, nullptr, 0, &text, &count, &failed);
        const std::string cards = text;
        fits_free_memory(text, &failed);
        return cards;
    }
    // Reads with its own status, so it works while the member holds a failure and doesn't change
    // it. Numbers come back as their header text, such as "-1" for TLMAX5.
    std::string value(const char* key) const {
        char text[FLEN_VALUE] = "";
        int failed = 0;
        return fits_read_key_str(file, key, text, nullptr, &failed) ? "missing" : text;
    }
    // Joins a value that runs on over CONTINUE cards, which fits_read_key_str would not do. The
    // pointer stays null when the key is absent, and that gives "missing".
    std::string longValue(const char* key) const {
        char* text = nullptr;
        int failed = 0;
        fits_read_key_longstr(file, key, &text, nullptr, &failed);
        const std::string found = text ? text : "missing";
        fits_free_memory(text, &failed);
        return found;
    }
    void updateSky(int fixedAspect, int fixedColumns) {
        // The last four numbers are the lengths of the four texts and must change along with them.
        update_sky_keywords_(&unit, "cal.fits", "1993-03-01", "att.fits", "today", &fixedAspect,
                             &fixedColumns, &status, 8, 10, 8, 5);
    }

    fitsfile* file = nullptr;
    int unit = 0, status = 0;
    const int yes = 1, no = 0;
};

}  // namespace

TEST_F(HeaderUpdates, NameColumns) {
    char name[8], number[12];
    int length = 0;
    // Written as a difference because 2147483648 doesn't fit an int. The results are padded with
    // blanks and have no terminating null, so the strings below are built with an explicit length.
    const int twelve = 12, least = -2147483647 - 1;
    catnum_(name, "TCRPX   ", &twelve, 8, 8);
    EXPECT_EQ(std::string(name, 8), "TCRPX12 ");
    int2str_(&least, &length, number, 12);
    EXPECT_EQ(std::string(number, 12), "-2147483648 ");
    EXPECT_EQ(length, 11);
}

TEST_F(HeaderUpdates, ChangeKeywordsInTheirPlace) {
    const int first = 1, second = 2, decimals = 3, n = 4;
    const float real = 1.5F;
    modify_j_kw_(&unit, "NUMBER", &first, "one", &status, 6, 3);
    modify_j_kw_(&unit, "OTHER", &first, "", &status, 5, 0);
    modify_j_kw_(&unit, "NUMBER", &second, "two", &status, 6, 3);
    modifyn_f_kw_(&unit, "SIZE  ", &n, &real, &decimals, "four", &status, 6, 4);
    EXPECT_EQ(status, 0);
    const std::string cards = header();
    EXPECT_THAT(cards, HasSubstr("NUMBER  =                    2 / two"));
    EXPECT_THAT(cards, HasSubstr("SIZE4   =                1.500 / four"));
    // Only a change in place keeps NUMBER ahead of OTHER; deleting it and writing it again at the
    // end would swap them.
    EXPECT_LT(cards.find("NUMBER"), cards.find("OTHER"));
}

TEST_F(HeaderUpdates, TellTheProcessingState) {
    const struct {
        int mode, status;
        const char* state;
    } cases[] = {{1, 0, "linearizer"}, {0, 0, "SUSPECT1"},   {1, 8, "FILE_ERROR"},
                 {0, 8, "CAL_ERROR"},  {-1, 8, "CAL_ERROR"}, {0, 0, "SUSPECT1"}};
    // The status is both input and condition: with mode 0, a status of 0 gives SUSPECT1 and 8
    // gives CAL_ERROR. It has to come back unchanged in either case.
    for (const auto& [mode, before, state] : cases) {
        status = before;
        update_coordpro_(&unit, &mode, &status);
        EXPECT_EQ(status, before);
        EXPECT_EQ(value("COORDPRO"), state);
    }
    const int readBack = -1, failed = 8;
    // The assignment inside the argument clears the status first, as CFITSIO does nothing when
    // called with a failure. The call with mode -1 and status 8 has to remember BEFORE, so that
    // the next one, with status 0, can put it back over CHANGED.
    fits_update_key_str(file, "COORDPRO", "BEFORE", nullptr, &(status = 0));
    update_coordpro_(&unit, &readBack, &(status = failed));
    fits_update_key_str(file, "COORDPRO", "CHANGED", nullptr, &(status = 0));
    update_coordpro_(&unit, &readBack, &status);
    EXPECT_EQ(value("COORDPRO"), "BEFORE");
}

TEST_F(HeaderUpdates, NameTheFilesInTheirReserve) {
    fits_write_key_str(file, "RESERVE2", "", "", &status);
    update_kzh_axis_key_(&unit, "cal.fits", "1993-03-01", "gain.fits", "1994-01-01", &yes, &status,
                         8, 10, 9, 10);
    EXPECT_EQ(status, 0);
    const std::string cards = header();
    EXPECT_THAT(cards, HasSubstr("HISTORY    linearizer  : CAL FILE DATE STAMP: 1993-03-01"));
    EXPECT_THAT(cards, HasSubstr("HISTORY linearizer  : GAIN FILE: gain.fits"));
    EXPECT_THAT(cards, testing::Not(HasSubstr("RESERVE")));
    EXPECT_EQ(value("TLMAX5"), "-1");
    EXPECT_EQ(value("AXLEN1"), "0");
}

TEST_F(HeaderUpdates, KeepLongFileNames) {
    // With the 26 characters in front, the names make values of 156 and 126 characters. A card
    // holds at most 68, so they take three cards and then two, and the second write has to replace
    // a longer value than its own.
    const std::string name(130, 'n'), shorter(100, 's');
    for (const std::string& each : {name, shorter}) {
        update_wqj_axis_key_(&unit, each.c_str(), "date", "", "", &no, &status,
                             static_cast<int>(each.size()), 4, 0, 0);
        EXPECT_EQ(longValue("WQJLIN1"), "linearizer    : CAL FILE: " + each);
    }
    // The text stops after the first digit of the year, so that the test doesn't depend on the day
    // it runs.
    EXPECT_THAT(header(), HasSubstr("HISTORY PI column last updated on 2"));
    EXPECT_EQ(status, 0);
}

TEST_F(HeaderUpdates, WriteOnAfterAFailure) {
    for (const int before : {8, KEY_NO_EXIST}) {
        status = before;
        const std::string errors = errorsOf(
            [&] { update_kzh_axis_key_(&unit, "", "", "", "", &yes, &status, 0, 0, 0, 0); });
        EXPECT_THAT(errors, HasSubstr("Error writing history cards"));
        EXPECT_EQ(status, 0);
        EXPECT_EQ(value("TLMIN5"), "0");
    }
}

TEST_F(HeaderUpdates, LeaveAHeaderAfterAFailure) {
    fits_write_key_lng(file, "NUMBER", 1, "one", &status);
    const std::string before = header();
    const int two = 2;
    // KEY_NO_EXIST matters because a function that searches for a keyword could take it for its
    // own result and add a card. One name exists and the other doesn't, which covers both
    // replacing and adding; the underscore makes both six characters long, as the call says.
    for (const int failure : {8, KEY_NO_EXIST}) {
        status = failure;
        for (const char* name : {"NUMBER", "OTHER_"})
            modify_j_kw_(&unit, name, &two, "two", &status, 6, 3);
        EXPECT_EQ(status, failure);
        EXPECT_EQ(header(), before);
    }
}

TEST_F(HeaderUpdates, TellTheCcdsGain) {
    operation_mode_.detector_type = 2;
    cal_.gain_corr_mode = 2;
    fits_write_key_str(file, "WQJLIN3", "old", "", &status);
    update_pi_axis_key_(&unit, "", "", "gain.fits", "date", &yes, &status, 0, 0, 9, 4);
    EXPECT_EQ(value("WQJPI1"), "linearizer    : GAIN FILE: gain.fits");
    EXPECT_EQ(value("WQJPI5"), "WQJ CTI/Gain corrected to launch value");
    EXPECT_EQ(value("WQJPI6"), "New formula for WQJ 2-CCD mode CTI/gain correction used");
    EXPECT_EQ(value("WQJLIN3"), "missing");
    // Without the correction mode the second update has to delete the card that the first one
    // wrote.
    cal_.gain_corr_mode = 0;
    update_pi_axis_key_(&unit, "", "", "gain.fits", "date", &no, &status, 0, 0, 9, 4);
    EXPECT_EQ(value("WQJPI6"), "missing");
    EXPECT_EQ(status, 0);
}

TEST_F(HeaderUpdates, DescribeTheSky) {
    aspect_.sky_x_scale = -0.004F;
    aspect_.fixed_euler[1] = 60;
    aspect_.mean_ra = 83.5F;
    misalignment_.gas_off_x = 0.001F;
    misalignment_.gas_off_y = -0.002F;
    fits_write_key_str(file, "RA_PNT", "", "own comment", &status);
    updateSky(1, 0);
    EXPECT_EQ(status, 0);
    const std::string cards = header();
    EXPECT_THAT(cards, HasSubstr("RA_PNT  =            83.500000 / own comment"));
    EXPECT_THAT(cards, HasSubstr("TCDLT2  =            -0.004000 / Sky X pixel scale"));
    // The offsets are kept in radians: -0.002 * 180 / pi * 60 = -6.87549 arcmin.
    EXPECT_THAT(cards, HasSubstr("GDETYOFF=             -6.87549 / KZH detY offset (arcmin)"));
    EXPECT_THAT(value("ASPECT2"), testing::EndsWith(":              0.0000   60.0000    0.0000"));
}

TEST_F(HeaderUpdates, DescribeFixedColumnsForAllReaders) {
    aspect_.sky_x_scale = -0.004F;
    fits_write_key_str(file, "RESERVE5", "", "", &status);
    updateSky(0, 1);
    EXPECT_EQ(status, 0);
    // With fixed columns the sky axes are numbered 1 and 2, whatever col_sky_x and col_sky_y say:
    // here those are 2 and 3. The scale appears under both spellings, TCRDLT and TCDLT.
    EXPECT_EQ(value("TCRDLT1"), "-0.004000");
    EXPECT_EQ(value("TCDLT1"), "-0.004000");
    EXPECT_EQ(value("TCTYP2"), "DEC--TAN");
    EXPECT_THAT(header(), HasSubstr("HISTORY    linearizer    : CAL FILE: cal.fits"));
    EXPECT_EQ(value("ASPECT1"), "missing");
}
