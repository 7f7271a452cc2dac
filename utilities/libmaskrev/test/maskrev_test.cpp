/*
 * Tests file name parsing, the RAW window and the copied primary header on small FITS files. The
 * fixture writes a 4 x 2 image whose axes describe a window but which has no window keywords, so
 * that loading has to fall back on the axes. From there the tests save and reload the window, pack
 * the image, or spoil one keyword to provoke a particular message.
 */
#include "maskrev.h"

#include <gmock/gmock.h>

#include <memory>

#include "testing/fitstable.h"
#include "testing/scratchfolder.h"

using testing::HasSubstr;
using testing::internal::CaptureStderr;
using testing::internal::GetCapturedStderr;

namespace {

struct Window : testing::Test {
    /// An image of 4 x 2 pixels with the keywords of the RAW axes, but for a change.
    fitsfile* openImage(const std::string& key = "", double value = 0) {
        // The former image is closed before its file is written anew under the same name.
        if (file) fits_close_file(file, &status);
        FitsTable image = FitsTable::image("", {{1, 2, 3, 4}, {5, 6, 7, 8}});
        // A map, so that a changed value takes the place of the usual one, while a key not listed
        // here, such as CROTA2, is added.
        std::map<std::string, double> keys{{"CRVAL1", 1023.5}, {"CRVAL2", 200.5}, {"CRPIX1", 1},
                                           {"CRPIX2", 1},      {"CDELT1", 2},     {"CDELT2", 2}};
        if (!key.empty()) keys[key] = value;
        for (const auto& [name, number] : keys) image.key(name, number);
        image.key("CTYPE1", std::string("RAWX")).key("CTYPE2", std::string("RAWY"));
        writeFits(folder / "image.fits", {image});
        fits_open_file(&file, (folder / "image.fits").c_str(), READWRITE, &status);
        return file;
    }
    // A destructor's body runs before the members are destroyed, so the file is closed while the
    // folder object still exists.
    ~Window() override { fits_close_file(file, &status); }

    const ScratchFolder folder;
    fitsfile* file = nullptr;
    int status = 0;
};

}  // namespace

TEST(FileSpecs, NumberTheExtension) {
    const struct {
        std::string path;
        int hdu;
    } cases[] = {{"in.fits[2]", 3}, {"in.fits[EVENTS]", -1}, {"in.fits", 7}, {"in.fits[2A]", -1}};
    for (const auto& [path, hdu] : cases) {
        FileSpec spec{};
        // A value that no case yields by parsing; only the name without an extension may leave it.
        spec.hdu = 7;
        EXPECT_EQ(file_parse_path(path.c_str(), &spec), 0);
        EXPECT_EQ(spec.hdu, hdu) << path;
        EXPECT_STREQ(spec.infile, "in.fits");
    }
    FileSpec spec;
    // With its terminator this name is one character too long for the 1025 of infile.
    EXPECT_NE(file_parse_path(std::string(1025, 'a').c_str(), &spec), 0);
}

TEST_F(Window, ComesFromTheAxesAndBackFromItsKeywords) {
    RawWindow window{};
    EXPECT_EQ(load_raw_window(openImage(), &window), 0);
    // The axes give (0.5 - 1) * 2 + 1023.5 + 0.5 = 1023, and 4 x 2 pixels with a binning of 2 make
    // 8 x 4 RAW pixels.
    EXPECT_EQ(window.x0, 1023);
    EXPECT_EQ(window.y0, 200);
    EXPECT_EQ(window.width, 8);
    EXPECT_EQ(window.height, 4);
    EXPECT_EQ(window.binx, 2);
    EXPECT_EQ(window.fromWcs, 1);

    // Has the axes written as well, so that the last part of the test derives the window from
    // saved axes, not from those of the fixture.
    window.writeWcs = 1;
    EXPECT_EQ(save_raw_window(file, &window), 0);
    RawWindow keywords{}, axes{};
    EXPECT_EQ(load_raw_window(file, &keywords), 0);
    EXPECT_EQ(keywords.fromWcs, 0);
    EXPECT_EQ(keywords.x0, 1023);
    // One missing keyword of the six is enough to send the whole reading back to the axes.
    fits_delete_key(file, "BINX", &status);
    // The null list keeps the records of all classes; the axes and NAXISn are needed here.
    const std::unique_ptr<HeaderRecords, decltype(&release_header)> header(create_header(nullptr),
                                                                           &release_header);
    fetch_header_records_fits(header.get(), file);
    EXPECT_EQ(parse_raw_window(header.get(), &axes), 0);
    EXPECT_EQ(axes.fromWcs, 1);
    EXPECT_EQ(axes.x0, 1023);
    EXPECT_EQ(axes.height, 4);
}

TEST_F(Window, IsThatOfAPackedImage) {
    openImage();
    fitsfile* packed = nullptr;
    fits_create_file(&packed, (folder / "packed.fits").c_str(), &status);
    // Has to precede the packing, which uses the type set for the output file.
    fits_set_compression_type(packed, RICE_1, &status);
    fits_img_compress(file, packed, &status);
    ASSERT_EQ(status, 0);
    RawWindow whole{}, records{};
    EXPECT_EQ(load_raw_window(packed, &whole), 0);
    // The packed image is stored as a table, whose NAXIS1 is the length of a row in bytes. The
    // width comes from ZNAXIS1 = 4 times the binning of 2.
    EXPECT_EQ(whole.width, 8);
    EXPECT_EQ(whole.height, 4);
    const std::unique_ptr<HeaderRecords, decltype(&release_header)> header(create_header(nullptr),
                                                                           &release_header);
    fetch_header_records_fits(header.get(), packed);
    EXPECT_EQ(parse_raw_window(header.get(), &records), 0);
    EXPECT_EQ(records.width, 8);
    fits_close_file(packed, &status);
}

// Changes one keyword at a time, so that the checks before the expected one pass. A CDELT2 of 0 is
// whole but below the lower bound, and a CRVAL1 of 100.2 puts the corner at 99.7. The status 1 is
// readWindow's own, not one of CFITSIO.
TEST_F(Window, SaysWhyItCannotBeTold) {
    const struct {
        const char* key;
        double value;
        const char* message;
    } cases[] = {
        {"CDELT1", 1.5, "CDELTn not integral"},      {"CDELT1", -1.5, "CDELTn not integral"},
        {"CDELT2", 0, "CDELTn not integral"},        {"CRVAL1", 100.2, "WINDOW[XY]0 not integral"},
        {"CROTA2", 0.1, "RAW rotation is non-zero"},
    };
    for (const auto& [key, value, message] : cases) {
        RawWindow window{};
        fitsfile* const image = openImage(key, value);
        // Starts after the image is made, so that only messages of the loading are caught.
        CaptureStderr();
        EXPECT_EQ(load_raw_window(image, &window), 1) << message;
        EXPECT_THAT(GetCapturedStderr(), HasSubstr(message));
    }
    RawWindow window{};
    // The axes of this image would tell the window. Since they aren't allowed, the status of the
    // missing keyword comes back.
    window.noWcs = 1;
    CaptureStderr();
    EXPECT_EQ(load_raw_window(openImage(), &window), KEY_NO_EXIST);
    EXPECT_THAT(GetCapturedStderr(), HasSubstr("WCS not allowed"));
}

TEST(PrimaryHeader, KeepsWhatDoesNotDescribeTheData) {
    const ScratchFolder folder;
    FitsTable image = FitsTable::image("", {{1, 2}});
    writeFits(folder / "in.fits",
              {image.key("OBSERVER", std::string("me")).key("EXTNAME", std::string("ROWS")),
               FitsTable("ROWS", {{"A", "1J"}})});
    fitsfile *in = nullptr, *out = nullptr;
    int status = 0, hdu = 0;
    // Opens the input at HDU 2, so that file_create_primary has to move to the primary header and
    // back.
    fits_open_file(&in, (folder / "in.fits[1]").c_str(), READONLY, &status);
    fits_create_file(&out, (folder / "out.fits").c_str(), &status);
    EXPECT_EQ(file_create_primary(in, out), 0);
    fits_get_hdu_num(in, &hdu);
    EXPECT_EQ(hdu, 2);
    FileSpec spec{};
    file_parse_path("in.fits[ROWS]", &spec);
    // Both HDUs are named ROWS, so 2 shows that the extension is preferred to the primary header.
    EXPECT_EQ(file_resolve_hdu(&spec, in), 0);
    EXPECT_EQ(spec.hdu, 2);
    fits_close_file(in, &status);
    fits_close_file(out, &status);
    EXPECT_EQ(readKey(folder / "out.fits", "", "OBSERVER"), "me");
    // The input's primary image has two axes; its NAXIS must not have been copied.
    EXPECT_EQ(readKey(folder / "out.fits", "", "NAXIS"), "0");
}
