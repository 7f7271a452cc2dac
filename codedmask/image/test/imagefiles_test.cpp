/*
 * Checks reading, writing and appending of images through real files in a scratch folder and
 * through files in memory. Most tests build a small file, read it back through the image functions
 * and compare pixels, times or header cards. The fixture's status runs through the calls of a
 * test: CFITSIO routines do nothing once it is set, so a check at the end also catches an earlier
 * failure. Tests that provoke an error set it back to 0 before they go on.
 */
#include <algorithm>
#include <cmath>
#include <gmock/gmock.h>
#include <memory>
#include <string>
#include <vector>

#include "testing/fitstable.h"
#include "testing/scratchfolder.h"
#include "tresvik.h"

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsNull;
using testing::NanSensitiveFloatEq;
using testing::Not;
using testing::NotNull;
using testing::Pointwise;

namespace {

// One deleter for both kinds of owner. Closing uses its own status, so it neither depends on the
// status of the test nor changes it.
struct Closer {
    void operator()(fitsfile* file) const {
        int status = 0;
        fits_close_file(file, &status);
    }
    void operator()(image_record* image) const { image_free(image); }
};
using File = std::unique_ptr<fitsfile, Closer>;
using Image = std::unique_ptr<image_record, Closer>;

// EXPECT is used because ASSERT can't stand in a function that returns a value. After a failure
// the caller goes on with the pointer as it is.
File open(const std::string& path, int mode = READONLY) {
    fitsfile* file = nullptr;
    int status = 0;
    EXPECT_EQ(fits_open_file(&file, path.c_str(), mode, &status), 0);
    return File(file);
}

std::vector<float> pixelsOf(const Image& image) {
    return {image->data, image->data + image->nx * image->ny};
}

// Gives the cards of the current HDU as one string without line ends. The first 0 keeps HISTORY
// and COMMENT cards, which HandTheirKeywordsOn looks for. CFITSIO allocates the text, so it is
// copied and then given back to CFITSIO.
std::string header(fitsfile* file) {
    int status = 0, cards = 0;
    char* text = nullptr;
    fits_hdr2str(file, 0, nullptr, 0, &text, &cards, &status);
    const std::string result = text;
    fits_free_memory(text, &status);
    return result;
}

/// An image of short integers with BLANK 7.
File integerImage() {
    fitsfile* file = nullptr;
    int status = 0;
    short values[] = {1, 7, 3, 0};
    long sizes[] = {2, 2}, blank = 7;
    fits_create_file(&file, "mem://", &status);
    fits_create_img(file, SHORT_IMG, 2, sizes, &status);
    fits_update_key(file, TLONG, "BLANK", &blank, nullptr, &status);
    // BLANK was added after the image was created. CFITSIO has to scan the header again before it
    // takes the 7 among the values as undefined.
    fits_set_hdustruc(file, &status);
    fits_write_img(file, TSHORT, 1, 4, values, &status);
    EXPECT_EQ(status, 0);
    return File(file);
}

// GoogleTest makes a new fixture for each test, so no test sees the folder object or the status of
// another.
class ImageFiles : public testing::Test {
protected:
    const ScratchFolder folder;
    int status = 0;
};

}  // namespace

TEST_F(ImageFiles, AreChosenByNumber) {
    // Each cell holds four equal values, which TDIM turns into an image of 2 by 2. The value tells
    // the cells apart: EARLY has 1 and 3, LATE has 2 and 4. The time of the second row is null.
    const FitsTable cells = FitsTable("CELLS", {{"EARLY", "4E"}, {"LATE", "4E"}, {"TIME", "1D"}})
                                .key("TDIM1", std::string("(2,2)"))
                                .key("TDIM2", std::string("(2,2)"))
                                .key("TUNIT2", std::string("count"))
                                .row({std::vector<double>(4, 1), std::vector<double>(4, 2), 100})
                                .row({std::vector<double>(4, 3), std::vector<double>(4, 4), null});
    writeFits(folder / "images.fits",
              {FitsTable::image("", {{1, 1}}), FitsTable::image("A", {{2, 2}}), cells,
               FitsTable::image("B", {{3, 3}})});
    writeFits(folder / "table.fits", {cells, FitsTable::image("B", {{3, 3}})});
    // In images.fits the table is passed over, so number 3 is the image B behind it. In table.fits
    // the numbers count rows: "early" with number 2 gives 3, and number 3 finds nothing although
    // an image follows the table. Finding nothing is no error, and the status stays 0.
    const struct {
        const char *file, *column;
        int number;
        float pixel;  ///< 0: no image
    } cases[] = {
        {"images.fits", nullptr, -1, 1}, {"images.fits", nullptr, 2, 2},
        {"images.fits", nullptr, 3, 3},  {"images.fits", nullptr, 4, 0},
        {"table.fits", nullptr, -1, 2},  {"table.fits", "early", 2, 3},
        {"table.fits", nullptr, 3, 0},
    };
    for (const auto& [name, column, number, pixel] : cases) {
        SCOPED_TRACE(name + std::to_string(number));
        const File file = open(folder / name);
        const Image image(image_read_i(file.get(), number, column, nullptr, nullptr, &status));
        EXPECT_EQ(status, 0);
        EXPECT_EQ(image ? image->data[0] : 0, pixel);
    }
    int type = -1;
    // The count follows the same rule: three images in the first file, and the two rows of the
    // table in the second.
    EXPECT_EQ(image_nimages(open(folder / "images.fits").get(), &type, &status), 3);
    EXPECT_EQ(type, IMAGE_HDU);
    const File file = open(folder / "table.fits");
    EXPECT_EQ(image_nimages(file.get(), &type, &status), 2);
    EXPECT_EQ(type, BINARY_TBL);
    const Image first(image_read_i(file.get(), 1, nullptr, nullptr, nullptr, &status));
    EXPECT_STREQ(first->bunit, "count");
    EXPECT_EQ(first->tstart, 100);
    const Image second(image_read_i(file.get(), 2, nullptr, nullptr, nullptr, &status));
    // The null in TIME has to arrive as the marker for an undefined time and not as a number from
    // the cell.
    EXPECT_EQ(second->tstart, -1e307);
    EXPECT_EQ(second->telapse, -1e307);
    // A status that is already set must stop the reading and come back unchanged.
    status = 5;
    EXPECT_THAT(image_read(file.get(), &status), IsNull());
    EXPECT_EQ(status, 5);
}

TEST_F(ImageFiles, MarkUndefinedPixels) {
    const File file = integerImage();
    // A given substitute of 0 differs from none: the undefined pixel becomes 0 in the second case
    // and NaN in the first. The last pixel is a true 0 and stays 0 in all three.
    const struct {
        float substitute;
        bool isGiven;
        std::vector<float> pixels;
    } cases[] = {{0, false, {1, NAN, 3, 0}}, {0, true, {1, 0, 3, 0}}, {-1, true, {1, -1, 3, 0}}};
    for (const auto& [substitute, isGiven, pixels] : cases) {
        float value = substitute;
        int haveNull = 0;
        const Image image(
            image_read_i(file.get(), 1, nullptr, isGiven ? &value : nullptr, &haveNull, &status));
        ASSERT_THAT(image, NotNull());
        EXPECT_EQ(haveNull, 1);
        EXPECT_THAT(pixelsOf(image), Pointwise(testing::NanSensitiveFloatEq(), pixels));
    }
}

TEST_F(ImageFiles, DeriveMissingTimes) {
    const double none = -1e307;
    // One duration is enough to fill in the rest: a start of 100 with an exposure of 50 gives a
    // stop of 150, and 50 for the elapsed time and the on-time. Without any key nothing is made
    // up.
    const struct {
        std::vector<std::pair<const char*, double>> keys;
        std::vector<double> expected;  ///< start, stop, elapsed, on-time, exposure
    } cases[] = {
        {{{"TSTART", 100}, {"TSTOP", 160}}, {100, 160, 60, 60, 60}},
        {{{"TSTART", 100}, {"EXPOSURE", 50}}, {100, 150, 50, 50, 50}},
        {{{"TSTART", 100}, {"TELAPSE", 40}}, {100, 140, 40, 40, 40}},
        {{{"TSTART", 100}, {"ONTIME", 30}}, {100, 130, 30, 30, 30}},
        {{}, {none, none, none, none, none}},
    };
    for (const auto& [keys, expected] : cases) {
        FitsTable table = FitsTable::image("", {{1, 2}});
        for (const auto& [name, value] : keys) table.key(name, value);
        writeFits(folder / "image.fits", {table});
        const Image image(image_read(open(folder / "image.fits").get(), &status));
        EXPECT_THAT((std::vector{image->tstart, image->tstop, image->telapse, image->ontime,
                                 image->exposure}),
                    testing::ElementsAreArray(expected));
    }
}

TEST_F(ImageFiles, AreAppendedTo) {
    const std::string path = folder / "out.fits";
    // The second pixel keeps the 0 of image_init. This equals the record's nullval, which is also
    // 0, so the pixel is expected back as NaN.
    const Image image(image_init(2, 1, nullptr));
    image->data[0] = 5;
    image->exposure = 10;
    // Returns the number of images in the file after one more was written, or 0 if the file
    // couldn't be made. The exposure was set and must be in the header; the start is still
    // undefined and must not be.
    const auto append = [&](const std::string& name, int isAppended) {
        fitsfile* file = nullptr;
        image_append(&file, name.c_str(), isAppended, &status);
        const File owner(file);
        if (status) return 0;
        image_write(file, image.get(), &status);
        image_writeinfo(file, image.get(), &status);
        EXPECT_THAT(header(file), HasSubstr("EXPOSURE"));
        EXPECT_THAT(header(file), Not(HasSubstr("TSTART")));
        return image_nimages(file, nullptr, &status);
    };
    // Appending makes a missing file and then adds to it, even when the name begins with "!". Only
    // "!" without appending replaces the file, which brings the count from 3 back to 1.
    EXPECT_EQ(append(path, 1), 1);
    EXPECT_EQ(append(path, 1), 2);
    EXPECT_EQ(append("!" + path, 1), 3);
    EXPECT_EQ(append("!" + path, 0), 1);
    EXPECT_EQ(status, 0);
    const Image again(image_read(open(path).get(), &status));
    EXPECT_THAT(pixelsOf(again), ElementsAre(5, testing::IsNan()));

    // Without "!" and without appending, an existing file must be refused, with a message and a
    // status.
    testing::internal::CaptureStderr();
    append(path, 0);
    EXPECT_EQ(testing::internal::GetCapturedStderr(), "ERROR: could not create " + path + "\n");
    EXPECT_EQ(status, FILE_NOT_CREATED);
}

TEST_F(ImageFiles, AreReadWhileTheyAreMade) {
    const std::string path = folder / "out.fits";
    const Image image(image_init(20, 20, nullptr));
    image->data[0] = 5;
    // A plain path, a path with a scheme and a file in memory. The last can't be opened a second
    // time by its name, so the image has to be read through the handle that is still being
    // written.
    for (const std::string& name : {path, "file://" + path + "2", std::string("mem://")}) {
        fitsfile* file = nullptr;
        ASSERT_EQ(image_append(&file, name.c_str(), 0, &status), 0) << name;
        const File owner(file);
        image_write(file, image.get(), &status);
        const Image again(image_read(file, &status));
        ASSERT_EQ(status, 0) << name;
        EXPECT_EQ(again->data[0], 5);
    }
    // The owners closed the files at the end of each turn, so this reads what reached the disk.
    for (const std::string& made : {path, path + "2"})
        EXPECT_EQ(Image(image_read(open(made).get(), &status))->data[0], 5);
}

TEST_F(ImageFiles, OfATableAreReadWhileItIsMade) {
    // Arrays rather than literals, because fits_create_tbl takes pointers to char that isn't
    // const.
    char name[] = "IMAGES", format[] = "4E";
    char *names[] = {name}, *formats[] = {format};
    long sizes[] = {2, 2};
    std::vector<float> pixels(4, 5);
    fitsfile* file = nullptr;
    image_append(&file, (folder / "out.fits").c_str(), 0, &status);
    // The table declares 1000 rows, but only the first is written before the image is read.
    // Writing the last row afterwards shows that the reading left the handle usable, and the
    // column is then read back from the closed file.
    fits_create_tbl(file, BINARY_TBL, 1000, 1, names, formats, nullptr, "T", &status);
    fits_write_tdim(file, 1, 2, sizes, &status);
    fits_write_col(file, TFLOAT, 1, 1, 1, 4, pixels.data(), &status);
    EXPECT_EQ(Image(image_read(file, &status))->data[3], 5);
    fits_write_col(file, TFLOAT, 1, 1000, 1, 4, pixels.data(), &status);
    fits_close_file(file, &status);
    EXPECT_EQ(status, 0);
    EXPECT_EQ(readColumn(folder / "out.fits", "T", "IMAGES").back(), 5);
}

TEST_F(ImageFiles, HandTheirKeywordsOn) {
    writeFits(folder / "in.fits", {FitsTable::image("", {{1, 2}}).key("OBSERVER", 1)});
    // Only other programs write such a name.
    std::string bytes = readText(folder / "in.fits");
    // Four cards of 80 characters take the place of END and the 316 blanks behind it, and END is
    // written again 320 bytes on. The length stays the same, so the data don't move.
    const std::size_t end = bytes.find("END     ");
    bytes.replace(end, 320,
                  "MY.KEY  =                    1" + std::string(50, ' ') + "HISTORY old" +
                      std::string(69, ' ') + "COMMENT new" + std::string(69, ' ') +
                      "ORIGINAL=                    2" + std::string(50, ' '));
    bytes.replace(end + 320, 3, "END");
    writeText(folder / "in.fits", bytes);
    const File in = open(folder / "in.fits"), out = integerImage();
    EXPECT_EQ(image_copykeys(out.get(), in.get(), &status), 0);
    for (const char* card : {"OBSERVER", "HISTORY old", "ORIGINAL"})
        EXPECT_THAT(header(out.get()), HasSubstr(card));
    // The target holds short integers, so taking over BITPIX from the source would make its header
    // contradict its data.
    for (const char* card : {"MY.KEY", "COMMENT new", "BITPIX  =                  -64"})
        EXPECT_THAT(header(out.get()), Not(HasSubstr(card)));
}

TEST_F(ImageFiles, KeepTheirCoordinates) {
    const File file = integerImage();
    write_wcsaxis(file.get(), 2, "T", "", "", "DETY", 1.5, 0.25, -3, "cm", &status);
    char name[FLEN_VALUE], type[FLEN_VALUE];
    double pixel = 0, step = 0, value = 0;
    EXPECT_EQ(read_wcsaxis(file.get(), 2, "T", name, nullptr, type, &pixel, &step, &value, &status),
              0);
    EXPECT_STREQ(name, "");
    EXPECT_STREQ(type, "DETY");
    EXPECT_THAT((std::vector{pixel, step, value}), ElementsAre(1.5, 0.25, -3));
    EXPECT_THAT(header(file.get()), HasSubstr("CUNIT2T"));
    // Only axis 2 was written, so axis 1 must be reported as missing. The status stays set, but
    // the checks below don't use it.
    EXPECT_EQ(read_wcsaxis(file.get(), 1, "T", name, nullptr, type, &pixel, &step, &value, &status),
              KEY_NO_EXIST);
    for (const char* unit : {"Count/S", "count s**(-1)", "counts**(-1)"})
        EXPECT_EQ(is_units_rate(unit), 1) << unit;
    for (const char* unit : {"counts/s", "ct/s", ""}) EXPECT_EQ(is_units_rate(unit), 0) << unit;
}

TEST_F(ImageFiles, HoldDistortionMaps) {
    // Writes a map of 3 by 3 pixels. The first plane shifts x by 2, the others hold 0.5, and the
    // last pixel of the first plane is undefined. If isWhole is false the second axis gets no
    // coordinates. The file is closed before its path is returned, so that the reader finds it
    // complete.
    const auto write = [&](const char* name, long planes, bool isWhole) {
        fitsfile* file = nullptr;
        long sizes[] = {3, 3, planes};
        std::vector<float> shifts(9 * planes, 0.5);
        std::fill_n(shifts.begin(), 9, 2);
        shifts[8] = NAN;
        fits_create_file(&file, (folder / name).c_str(), &status);
        fits_create_img(file, FLOAT_IMG, 3, sizes, &status);
        fits_write_img(file, TFLOAT, 1, 9 * planes, shifts.data(), &status);
        write_wcsaxis(file, 1, "T", "", "", "X", 1, 10, 100, "", &status);
        if (isWhole) write_wcsaxis(file, 2, "T", "", "", "Y", 1, 10, 200, "", &status);
        fits_close_file(file, &status);
        return folder / name;
    };
    distortion_map* map = nullptr;
    ASSERT_EQ(read_distortmap(write("map.fits", 2, true).c_str(), &map, &status), 0);
    // The owner keeps its own copy of the pointer, because the failing reads below set map to
    // null.
    const std::unique_ptr<distortion_map, decltype(&free)> owner(map, free);
    double x = 0, y = 0;
    // Forward adds the shifts, 105 + 2 and 205 + 0.5, and the way back has to end at the start
    // again.
    EXPECT_EQ(distortmap_coco1(map, &x, &y, 1, 105, 205), 0);
    EXPECT_THAT(std::pair(x, y), testing::Pair(107, 205.5));
    EXPECT_EQ(distortmap_coco1(map, &x, &y, 0, x, y), 0);
    EXPECT_THAT(std::pair(x, y), testing::Pair(105, 205));
    // With 100 at pixel 1 and steps of 10, 115 lies at pixel 2.5, as does 215 on the other axis.
    // Pixel 3, 3 is therefore one of the four around it.
    distortmap_coco1(map, &x, &y, 1, 115, 215);  // beside the undefined pixel
    EXPECT_LT(x, -9e36);

    EXPECT_EQ(read_distortmap(write("planes.fits", 3, true).c_str(), &map, &status), 320);
    EXPECT_THAT(map, IsNull());
    status = 0;
    EXPECT_EQ(read_distortmap(write("partly.fits", 2, false).c_str(), &map, &status), 202);
    EXPECT_THAT(map, IsNull());
    status = 0;
    promiseRows(folder / "map.fits");
    EXPECT_EQ(read_distortmap((folder / "map.fits").c_str(), &map, &status), END_OF_FILE);
    // The assignment yields status itself, so it is cleared and passed on in one expression.
    EXPECT_THAT(image_read(open(folder / "map.fits").get(), &(status = 0)), IsNull());
    EXPECT_EQ(status, END_OF_FILE);
}
