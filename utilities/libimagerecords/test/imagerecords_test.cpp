/*
 * Tests header records on a FITS file written for the purpose, and pixel access on a small array.
 * The header test fetches one HDU's records through a filter, asks for values by type and writes
 * the records to another HDU.
 */
#include "imagerecords.h"

#include <gmock/gmock.h>

#include <memory>

#include "testing/commalocale.h"
#include "testing/fitstable.h"
#include "testing/scratchfolder.h"

TEST(HeaderRecords, KeepAndCopyWhatTheFilterAccepts) {
    const ScratchFolder folder;
    writeFits(folder / "in.fits", {FitsTable("ROWS", {{"A", "1J"}})
                                       .key("WHOLE", 12)
                                       .key("REAL", 1.5)
                                       .key("NAME", std::string("it's"))});
    const int userKeys[] = {TYP_USER_KEY, 0};
    const std::unique_ptr<HeaderRecords, decltype(&release_header)> header(create_header(userKeys),
                                                                           &release_header);
    fitsfile* file = nullptr;
    int status = 0;
    fits_open_file(&file, (folder / "in.fits[ROWS]").c_str(), READWRITE, &status);
    ASSERT_EQ(fetch_header_records_fits(header.get(), file), 0);
    // Stays in force to the end of the test, so the getters and the update below run under it; 1.5
    // must still read as 1.5.
    const CommaLocale callersLocale;
    long whole = 0;
    double real = 0;
    char name[FLEN_VALUE];
    EXPECT_EQ(get_header_key_long(header.get(), "WHOLE", &whole, 0), 0);
    EXPECT_EQ(whole, 12);
    EXPECT_EQ(get_header_key_double(header.get(), "real", &real, 0), 0);
    EXPECT_EQ(real, 1.5);
    EXPECT_EQ(get_header_key_string(header.get(), "NAME", name, 0), 0);
    // FITS stores the apostrophe doubled and the text in quotes; the getter has to undo both.
    EXPECT_STREQ(name, "it's");
    EXPECT_EQ(get_header_key_long(header.get(), "REAL", &whole, 0), BAD_INTKEY);
    EXPECT_EQ(get_header_key_double(header.get(), "NAME", &real, 0), BAD_DOUBLEKEY);
    EXPECT_EQ(get_header_key_string(header.get(), "WHOLE", name, 0), NO_QUOTE);
    // The table's header has NAXIS2, but a structural keyword isn't of the class TYP_USER_KEY.
    EXPECT_EQ(get_header_key_long(header.get(), "NAXIS2", &whole, 0), KEY_NO_EXIST);

    fits_movabs_hdu(file, 1, nullptr, &status);
    EXPECT_EQ(update_header_records_fits(header.get(), file), 0);
    fits_close_file(file, &status);
    EXPECT_EQ(readKey(folder / "in.fits", "", "WHOLE"), "12");
}

TEST(SImage, HasPixelsWithinItsSidesOnly) {
    uint16_t pixels[] = {1, 2, 3, 4, 5, 6}, value = 0;
    SImage image{0, 0, 1, 1, 0, 0, 3, 2, pixels};
    EXPECT_EQ(simage_get(&image, 2, 1, &value), 0);
    EXPECT_EQ(value, 6);
    EXPECT_EQ(simage_set(&image, 0, 1, 9), 0);
    EXPECT_EQ(pixels[3], 9);
    // With a width of 3, (3, 0) and (-1, 1) would lead to elements 3 and 2 of the array, so only a
    // check of the sides themselves can refuse them.
    for (const auto& [x, y] : {std::pair{3, 0}, {0, 2}, {-1, 1}, {1, -1}})
        EXPECT_EQ(simage_get(&image, x, y, &value), 1) << x << ", " << y;
}
