/*
 * Loads a list of bad pixel runs from a FITS table and marks them in an image. Loading reads the
 * table column by column into arrays that the list owns until it is released, and leaves no
 * columns behind on failure. Applying turns each run that has begun by the given time into indices
 * of binned pixels and adds its quality bits to them. Pixels outside the window are dropped by the
 * image's own bounds check.
 */
#include "zolvern.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <cstring>
#include <vector>

#include "cfaces/cfaces.h"
#include "fitscalls/fitscalls.h"

namespace {

// Serves for both axes, and only for warnings: entries beyond it stay in the list and are applied.
constexpr int lastRawPixel = 2047;

int moveToTable(fitsfile* file) {
    int status = 0, type = 0;
    // Moves relative to the HDU at which the file was opened.
    if (fits_movrel_hdu(file, 1, &type, &status)) {
        report_error("unable to move to second HDU [%d]\n", status);
        return status;
    }
    if (type == ASCII_TBL || type == BINARY_TBL) return 0;
    report_error("bad pixel list HDU is not a table\n");
    return 1;
}

template <typename T>
int readColumn(fitsfile* file, const char* name, T*& values) {
    constexpr T null = -999;
    int status = 0;
    const std::vector<T> cells = fitscalls::readColumn<T>(file, name, null, &status);
    if (status == COL_NOT_FOUND) report_error("unable to determine %s column [%d]\n", name, status);
    // One element more than needed, since calloc may return null for a size of 0 and an empty
    // table would look like a lack of memory. The array is handed over even after an error;
    // load_bad_pixel_list then releases it.
    values = static_cast<T*>(std::calloc(cells.size() + 1, sizeof(T)));
    if (!values && !status) status = MEMORY_ALLOCATION;
    if (status) report_error("unable to read %s data [%d]\n", name, status);
    if (!status) std::ranges::copy(cells, values);
    return status;
}

int readTable(fitsfile* file, BadPixelList& list) {
    if (const int status = moveToTable(file)) return status;
    int status = 0;
    const long long rows = fitscalls::countRows(file, &status);
    if (status || rows > INT32_MAX) {
        report_error("unable to determine number of rows [%d]\n", status);
        // Too many rows for the int count leave the status at 0, so an error has to be supplied.
        return status ? status : BAD_ROW_NUM;
    }
    if (!status) status = readColumn(file, "RAWX", list.rawx);
    if (!status) status = readColumn(file, "RAWY", list.rawy);
    if (!status) status = readColumn(file, "YLENGTH", list.ylength);
    if (!status) status = readColumn(file, "QUALITY", list.quality);
    if (!status) status = readColumn(file, "TIME", list.time);
    if (status) return status;
    report_status("read bad pixel list\n");
    // Set last, so that a list has entries only once all its columns are there.
    list.count = static_cast<int>(rows);
    return 0;
}

void warnOfStrayEntries(const BadPixelList& list) {
    const auto isOutside = [](int32_t raw) { return raw < 0 || raw > lastRawPixel; };
    for (int i = 0; i < list.count; ++i)
        if (isOutside(list.rawx[i]) || isOutside(list.rawy[i]))
            report_warning("invalid bad pixel list entry %d x=%d yTop=%d\n", i, list.rawx[i],
                           list.rawy[i]);
}

// The new value stays in the caller's image. It has to be set before indexOf divides by it.
void completeBinning(double& bin, const char* axis, bool isReported) {
    if (bin != 0) return;
    bin = 1;
    if (isReported) report_warning("updated %s binning from 0 to 1\n", axis);
}

/// A binned pixel's index; rounded down, so that pixels just below the window stay outside.
int indexOf(double raw, int first, double bin) {
    // RAW 9 with a window from 10 and a binning of 2 gives floor(-0.5) = -1. A plain cast would
    // give 0 and mark the first pixel.
    const double index = std::floor((raw - first) / bin);
    // An index that doesn't fit an int, or NaN, becomes -1, which lies outside every image.
    return std::abs(index) < INT32_MAX ? static_cast<int>(index) : -1;
}

// The bits are combined with those present, so marking a pixel again changes nothing. That happens
// when several RAW rows of a run fall into one binned pixel. Only the low 16 bits of the quality
// are kept.
void mark(SImage& image, int x, int y, int32_t quality) {
    uint16_t value = 0;
    if (simage_get(&image, x, y, &value) == 0)
        simage_set(&image, x, y, static_cast<uint16_t>(value | quality));
}

/// Runs may be longer than the image is high.
void markRun(SImage& image, int x, int top, int length, int32_t quality) {
    // The row just above the image: 19 + 2 * 2 = 23 for two rows of binning 2 from 19 on. Row 23
    // itself may still be visited, but its index 2 is outside.
    const double end = image.y0 + std::ceil(image.height * image.biny);
    // A run goes down from its top: top 21 and length 3 cover 19 to 21, and a length of 0 or less
    // covers nothing. The limits keep the loop to the image's height however long the run is, and
    // 1. makes the sum a double, which can't overflow as an int would.
    const double first = std::max<double>(image.y0, 1. + top - length),
                 last = std::min<double>(end, top);
    for (double raw = first; raw <= last; ++raw)
        mark(image, x, indexOf(raw, image.y0, image.biny), quality);
}

}  // namespace

// The pointers and the count are reset, so that releasing twice does no harm and an emptied list
// marks nothing.
void release_bad_pixel_list(BadPixelList* list) {
    for (int32_t** column : {&list->rawx, &list->rawy, &list->ylength, &list->quality}) {
        std::free(*column);
        *column = nullptr;
    }
    std::free(list->time);
    list->time = nullptr;
    list->count = 0;
}

int load_bad_pixel_list(BadPixelList* list, const char* path) {
    // The list must be zeroed or loaded before, since its arrays are freed here, even if the new
    // file then fails.
    release_bad_pixel_list(list);
    if (std::strlen(path) >= sizeof list->path) return URL_PARSE_ERROR;
    fitsfile* file = nullptr;
    int status = 0, closing = 0;
    if (fitscalls::openNamed(path, READONLY, &file, &status)) {
        report_error("unable to open '%s' [%d]\n", path, status);
        return status;
    }
    report_verbose("loading the bad pixel list '%s'\n", path);
    status = readTable(file, *list);
    // Closing has its own status, so it neither hides an error of the reading nor turns a complete
    // list into a failure.
    if (fits_close_file(file, &closing))
        report_error("unable to close bad pixel list [%d]\n", closing);
    if (status) {
        release_bad_pixel_list(list);
        return status;
    }
    warnOfStrayEntries(*list);
    cfaces::toTerminated(path, list->path, sizeof list->path);
    return 0;
}

int apply_bad_pixel_list(const BadPixelList* list, SImage* image, double time) {
    const int reportOutside = image->reportOutside;
    // Runs may well lie beside the window, so their misses aren't reported. The caller's setting
    // is restored at the end.
    image->reportOutside = 0;
    completeBinning(image->binx, "X", image->verbose);
    completeBinning(image->biny, "Y", image->verbose);
    for (int i = 0; i < list->count; ++i) {
        if (list->time[i] > time) continue;
        markRun(*image, indexOf(list->rawx[i], image->x0, image->binx), list->rawy[i],
                list->ylength[i], list->quality[i]);
    }
    image->reportOutside = reportOutside;
    report_verbose("done populating bad pixel map\n");
    return 0;
}
