/*
 * Reads images from FITS files, whether they stand in image HDUs or in the cells of a table, and
 * writes them with their unit and times. For reading, ImageSearch moves the file to the right HDU;
 * readImage or readCell then fills a new image, and completeTimes derives missing times. For
 * writing, image_append provides the file, image_write creates the HDU with the pixels, and
 * image_writeinfo and the copying functions add keywords to it. Most functions do nothing if the
 * status already holds an error.
 */
#include <algorithm>
#include <climits>
#include <cmath>
#include <cstdio>
#include <cstring>
#include <string>

#include "cfaces/cfaces.h"
#include "fitscalls/fitscalls.h"
#include "imagerecord.h"

using fitscalls::readKey, fitscalls::refusal;
using namespace tresvik;

namespace {

// --- Finding an image ---

enum class Place { nowhere, image, table };

/// What a file offers: images, or the rows of a table that stands before them.
class ImageSearch {
public:
    ImageSearch(fitsfile* fits, int* status) : fits_(fits), status_(status) {}

    /// Moves to the wanted image, counted from 1, or for -1 to the first; or to a table.
    Place find(int firstHdu, int wanted) {
        // The file is left at the HDU where the search ends, and the reading functions rely on
        // that.
        for (int hdu = firstHdu; fitscalls::moveTo(fits_, hdu, status_); ++hdu) {
            if (fits_get_hdu_type(fits_, &type_, status_)) break;
            if (type_ != IMAGE_HDU) {
                // A table counts only while no image has been found; tables behind an image are
                // passed over.
                if (count_ == 0) return Place::table;
            } else if (isImage()) {
                ++count_;
                // The count is at least 1 here, so that wanted = 0 matches nothing and the search
                // counts all images.
                if (wanted == -1 || count_ == wanted) return Place::image;
            }
        }
        return Place::nowhere;
    }
    int count() const { return count_; }
    int type() const { return type_; }

private:
    bool isImage() {
        int bitpix = 0, axes = 0;
        long sizes[2] = {0, 0};
        fits_get_img_param(fits_, 2, &bitpix, &axes, sizes, status_);
        // This leaves out the empty primary HDU that usually stands before a table. An image with
        // more than two axes is accepted.
        return *status_ == 0 && axes >= 2 && sizes[0] != 0 && sizes[1] != 0;
    }

    fitsfile* fits_;
    int* status_;
    int count_ = 0, type_ = IMAGE_HDU;
};

// --- Reading ---

Image newImage(const long sizes[2], int datatype, int* status) {
    // Longer sides are refused and reported like a lack of memory.
    const bool isCountable = std::max(sizes[0], sizes[1]) <= INT_MAX;
    Image image(isCountable ? image_init(sizes[0], sizes[1], nullptr) : nullptr);
    if (image)
        image->datatype = datatype;
    else
        *status = MEMORY_ALLOCATION;
    return image;
}

/// Reads with read(null value, have null). CFITSIO takes a null value of 0 for none, so undefined
/// pixels arrive as NaN and get their value here.
template <typename Read>
void readPixels(image_record& image, float* nulval, int* anynul, Read read) {
    float undefined = std::nanf("");
    int haveNull = 0;
    read(&undefined, &haveNull);
    if (anynul) *anynul = haveNull;
    // Without a null value, undefined pixels stay NaN.
    if (!nulval) return;
    image.nullval = *nulval;
    if (haveNull)
        std::replace_if(
            image.data, image.data + pixelCount(image), [](float x) { return std::isnan(x); },
            *nulval);
}

bool isKnown(double time) { return time != undefinedTime; }

/// Derives the times that are missing from those that are known.
void completeTimes(image_record& image) {
    // The order matters, as each step may use what an earlier one derived. With only a start of
    // 100 and an exposure of 50, the on-time becomes 50, then the elapsed time 50 and the stop
    // 150. With only a start of 100 and a stop of 300, all three durations become 200. The start
    // itself is never derived.
    if (!isKnown(image.telapse) && isKnown(image.tstart) && isKnown(image.tstop))
        image.telapse = image.tstop - image.tstart;
    if (!isKnown(image.ontime))
        image.ontime = isKnown(image.telapse) ? image.telapse : image.exposure;
    if (!isKnown(image.exposure)) image.exposure = image.ontime;
    if (!isKnown(image.telapse)) image.telapse = image.ontime;
    if (!isKnown(image.tstop) && isKnown(image.tstart) && image.telapse > 0)
        image.tstop = image.tstart + image.telapse;
}

/// Reads each time that the file has with read(name, time).
template <typename Read>
void readTimes(image_record& image, const char* start, const char* stop, Read read) {
    read(start, image.tstart);
    read(stop, image.tstop);
    read("EXPOSURE", image.exposure);
    read("TELAPSE", image.telapse);
    read("ONTIME", image.ontime);
}

void readUnit(fitsfile* fits, const char* name, image_record& image) {
    const std::string unit = readKey<std::string>(fits, name).value_or("");
    cfaces::toTerminated(unit, image.bunit, sizeof image.bunit);
}

Image readImage(fitsfile* fits, float* nulval, int* anynul, int* status) {
    int bitpix = 0, axes = 0;
    // Only two sizes are asked for, so that of a cube the first plane is read.
    long sizes[2] = {0, 0};
    if (fits_get_img_param(fits, 2, &bitpix, &axes, sizes, status)) return nullptr;
    if (!fitscalls::isComplete(fits)) *status = END_OF_FILE;
    if (*status) return nullptr;
    Image image = newImage(sizes, bitpix, status);
    if (!image) return nullptr;
    readPixels(*image, nulval, anynul, [&](float* undefined, int* haveNull) {
        fits_read_img(fits, TFLOAT, 1, pixelCount(*image), undefined, image->data, haveNull,
                      status);
    });
    if (*status) return nullptr;
    readUnit(fits, "BUNIT", *image);
    readTimes(*image, "TSTART", "TSTOP", [&](const char* name, double& time) {
        // A missing keyword leaves the time as it was, for completeTimes to fill in.
        time = readKey<double>(fits, name).value_or(time);
    });
    return image;
}

/// The sizes of a column's cells; false when they are no images.
bool getCellSizes(fitsfile* fits, int column, long sizes[2]) {
    // The status is local: a column that holds no images is an answer here, not an error for the
    // caller.
    int axes = 0, status = 0;
    sizes[0] = sizes[1] = 0;
    fits_read_tdim(fits, column, 2, &axes, sizes, &status);
    // Without a TDIM keyword CFITSIO reports a single axis, so that plain vector columns are no
    // images.
    return status == 0 && axes >= 2 && sizes[0] != 0 && sizes[1] != 0;
}

/// The last column of images, 0 without one.
int lastImageColumn(fitsfile* fits) {
    int columns = 0, status = 0;
    long sizes[2];
    fits_get_num_cols(fits, &columns, &status);
    while (columns > 0 && !getCellSizes(fits, columns, sizes)) --columns;
    return columns;
}

/// The unit of the column and the times in the row's other columns.
void readRowInfo(fitsfile* fits, int column, long row, image_record& image) {
    const fitscalls::Quiet quiet;
    char unit[FLEN_KEYWORD];
    // Unit and times are optional. Their errors stay in local variables and can't make a cell that
    // was read count as failed.
    int status = 0;
    fits_make_keyn("TUNIT", column, unit, &status);
    readUnit(fits, unit, image);
    readTimes(image, "TIME", "TIME_STOP", [&](const char* name, double& time) {
        // Each time gets a fresh status, so that one unreadable column doesn't keep the others
        // from being read.
        int failed = 0;
        const int number = fitscalls::findColumn(fits, name);
        if (number == 0) return;
        const auto value = fitscalls::readCells(fits, number, row, 1, undefinedTime, &failed);
        if (failed == 0) time = value.front();
    });
}

Image readCell(fitsfile* fits, long row, const char* colname, float* nulval, int* anynul,
               int* status) {
    int column = 0, type = 0;
    long sizes[2] = {0, 0};
    // A name given by the caller decides; otherwise the last column with images is taken.
    if (colname)
        fits_get_colnum(fits, CASEINSEN, const_cast<char*>(colname), &column, status);
    else
        column = lastImageColumn(fits);
    if (*status || column == 0 || !getCellSizes(fits, column, sizes)) {
        std::fputs("ERROR: Could not find 2-d image column\n", stderr);
        return nullptr;
    }
    const long long rows = fitscalls::countRows(fits, status);
    // This also catches an error from counting the rows, since CFITSIO returns at once when the
    // status is set. The type becomes the image's datatype, which for an image HDU holds BITPIX
    // instead.
    if (fits_get_coltype(fits, column, &type, nullptr, nullptr, status)) return nullptr;
    if (row > rows) {
        std::fprintf(stderr, "ERROR: requested image number %ld does not exist\n", row);
        return nullptr;
    }
    Image image = newImage(sizes, type, status);
    if (!image) return nullptr;
    readPixels(*image, nulval, anynul, [&](float* undefined, int* haveNull) {
        fits_read_col(fits, TFLOAT, column, row, 1, pixelCount(*image), undefined, image->data,
                      haveNull, status);
    });
    if (*status) return nullptr;
    readRowInfo(fits, column, row, *image);
    return image;
}

/// Other programs write names with characters that CFITSIO refuses.
bool isWritable(char* card) {
    const fitscalls::Quiet quiet;
    // The name takes up the first 8 characters of a card; strnlen stops earlier if the card is
    // shorter.
    const std::string name(card, strnlen(card, 8));
    // With a local status a refused card is merely left out and doesn't end the copying.
    int status = 0;
    return fits_test_keyword(name.c_str(), &status) == 0 && fits_test_record(card, &status) == 0;
}

}  // namespace

// For a table, imgnum is the row, and colname may name the column; for image HDUs colname is
// ignored. The caller owns the result. Null can come with a status of 0, if no image was found, so
// the pointer has to be tested too.
image_record* image_read_i(fitsfile* fptr, int imgnum, const char* colname, float* nulval,
                           int* anynul, int* status) {
    if (refusal(fptr, status)) return nullptr;
    int current = 0;
    fits_get_hdu_num(fptr, &current);
    ImageSearch search(fptr, status);
    // With -1 the search begins at the current HDU, otherwise at the first, since images are
    // counted from the start of the file.
    const Place place = search.find(imgnum == -1 ? current : 1, imgnum);
    Image image;
    if (place == Place::image) image = readImage(fptr, nulval, anynul, status);
    // In a table, -1 stands for the first row.
    if (place == Place::table)
        image = readCell(fptr, std::max(imgnum, 1), colname, nulval, anynul, status);
    if (image) completeTimes(*image);
    return image.release();
}

// Reads the first image from the current HDU on, or the first row if a table comes before it.
// Undefined pixels stay NaN.
image_record* image_read(fitsfile* fptr, int* status) {
    return image_read_i(fptr, -1, nullptr, nullptr, nullptr, status);
}

int image_nimages(fitsfile* fptr, int* hdutype, int* status) {
    if (refusal(fptr, status)) return 0;
    int current = 0;
    fits_get_hdu_num(fptr, &current);
    ImageSearch search(fptr, status);
    // Looking for image 0 runs through the whole file unless a table comes first, whose rows are
    // counted instead.
    const bool isTable = search.find(1, 0) == Place::table;
    const long long count = isTable ? fitscalls::countRows(fptr, status) : search.count();
    if (hdutype) *hdutype = isTable ? search.type() : IMAGE_HDU;
    // The search has moved the file, so the caller's HDU is restored.
    fits_movabs_hdu(fptr, current, nullptr, status);
    return *status ? 0 : static_cast<int>(count);
}

// When appending, a file that can't be opened is created instead. Otherwise a new one is created
// at once, and a leading '!' lets CFITSIO replace an existing file.
int image_append(fitsfile** fptr, const char* filename, int append, int* status) {
    if (refusal(fptr, filename, status)) return *status;
    if (append) {
        // The mark would make CFITSIO replace a file that can't be opened.
        if (*filename == '!') ++filename;
        // This ends with the block, so that only the messages of the attempt to open are dropped
        // and those of creating the file remain.
        const fitscalls::Quiet quiet;
        fitscalls::openNamed(filename, READWRITE, fptr, status);
        if (*status == 0) return 0;
        *status = 0;
    }
    if (fitscalls::createNamed(filename, fptr, status))
        std::fprintf(stderr, "ERROR: could not create %s\n", filename);
    return *status;
}

int image_write(fitsfile* fptr, const image_record* image, int* status) {
    // A null image or file shows only in the returned value; the status stays 0.
    if (!status || (*status == 0 && !(fptr && image))) return NULL_INPUT_PTR;
    if (*status) return *status;
    long sizes[] = {image->nx, image->ny}, first[] = {1, 1};
    const int roomForKeywords = 65;
    // Pixels equal to this value are written as NaN. CFITSIO wants a pointer that isn't const,
    // hence the copy.
    float null = image->nullval;
    fits_create_img(fptr, FLOAT_IMG, 2, sizes, status);
    // Reserves header space before the pixels are written, so that CFITSIO needn't move them when
    // image_writeinfo or the copying functions add keywords.
    fits_set_hdrsize(fptr, roomForKeywords, status);
    fits_write_pixnull(fptr, TFLOAT, first, pixelCount(*image), image->data, &null, status);
    return *status;
}

int image_writeinfo(fitsfile* fptr, const image_record* image, int* status) {
    if (!status || (*status == 0 && !(fptr && image))) return NULL_INPUT_PTR;
    if (*status) return *status;
    // Start and stop are written if they are known, durations only if they are positive. Updating
    // replaces a keyword that is already there instead of adding a second one.
    const auto write = [&](bool isWritten, const char* name, double value, const char* comment) {
        if (isWritten) fits_update_key(fptr, TDOUBLE, name, &value, comment, status);
    };
    if (*image->bunit)
        fits_update_key(fptr, TSTRING, "BUNIT", const_cast<char*>(image->bunit),
                        "physical unit of image", status);
    write(isKnown(image->tstart), "TSTART", image->tstart, "start time of image");
    write(isKnown(image->tstop), "TSTOP", image->tstop, "stop time of image");
    write(image->exposure > 0, "EXPOSURE", image->exposure, "exposure of image");
    write(image->telapse > 0, "TELAPSE", image->telapse, "elapsed time of image (= TSTOP-TSTART)");
    write(image->ontime > 0, "ONTIME", image->ontime, "on-time of image");
    return *status;
}

int image_copykeyclasses(fitsfile* dest, fitsfile* src, int minclass, int copycomments,
                         int* status) {
    if (const int refused = refusal(dest, src, status)) return refused;
    int cards = 0;
    fits_get_hdrspace(src, &cards, nullptr, status);
    // CFITSIO counts cards from 1.
    for (int i = 1; i <= cards && *status == 0; ++i) {
        char card[FLEN_CARD];
        // The numbers of the classes rise from structural keywords to those of users, so a higher
        // minclass copies less.
        if (fits_read_record(src, i, card, status) || fits_get_keyclass(card) < minclass) continue;
        // HISTORY cards belong to the same class as comments but are not held back here.
        if (std::strncmp(card, "COMMENT", 7) == 0 && !copycomments) continue;
        if (isWritable(card)) fits_write_record(dest, card, status);
    }
    // CFITSIO reads the header of dest again, so that its own picture of the HDU agrees with the
    // cards just written.
    return fits_set_hdustruc(dest, status);
}

// Starting at this class leaves out structure, scaling, units and world coordinates, which belong
// to the pixels of src; comments are dropped too.
int image_copykeys(fitsfile* dest, fitsfile* src, int* status) {
    return image_copykeyclasses(dest, src, TYP_REFSYS_KEY, 0, status);
}
