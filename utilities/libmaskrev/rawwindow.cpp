/*
 * Reads and writes the window of RAW pixels that an image covers. Both loading functions share
 * readWindow and differ only in the readers they hand to it, one for an open file and one for
 * fetched records. It tries the window keywords first and, if the caller allows it, derives the
 * window from the image's world coordinates and its size. Saving writes the same keywords and, on
 * request, axes from which the same window can be derived again.
 */
#include <cmath>
#include <cstring>
#include <functional>
#include <string>

#include "fitscalls/fitscalls.h"
#include "maskrev.h"

namespace {

// Ties a keyword to its field. Reading and saving go through the same table, so a keyword added
// there takes part in both.
struct WindowKey {
    const char* name;
    int RawWindow::* value;
    const char* comment;
};
constexpr WindowKey windowKeys[] = {
    {"WINDOWX0", &RawWindow::x0, "Lower left hand RAWX"},
    {"WINDOWY0", &RawWindow::y0, "Lower left hand RAWY"},
    {"WINDOWDX", &RawWindow::width, "RAW window width"},
    {"WINDOWDY", &RawWindow::height, "RAW window height"},
    {"BINX", &RawWindow::binx, "RAW window X binning"},
    {"BINY", &RawWindow::biny, "RAW window Y binning"},
};

/// An image's world coordinates, and how many pixels it has.
struct Axes {
    // FLEN_VALUE is the room that get_header_key_string asks for.
    char type[2][FLEN_VALUE] = {};
    double value[2] = {}, pixel[2] = {}, step[2] = {}, rotation = 0;
    long length[2] = {};
};

// The tolerance absorbs rounding errors of the arithmetic on the axes. NaN and infinity fail the
// comparison and so aren't whole.
bool isWhole(double number) { return std::abs(number - std::round(number)) <= 1e-9; }

/// Why the axes don't tell a window is reported here.
bool findWindow(const Axes& axes, RawWindow& window) {
    const auto& [type, value, pixel, step, rotation, length] = axes;
    if (std::strcmp(type[0], "RAWX") != 0 || std::strcmp(type[1], "RAWY") != 0) {
        report_warning("CTYPEn are not RAW [%s/%s]\n", type[0], type[1]);
        return false;
    }
    // Zero and negative whole numbers pass isWhole, so the lower bound has to refuse them.
    if (!isWhole(step[0]) || !isWhole(step[1]) || step[0] < 0.5 || step[1] < 0.5) {
        report_warning("CDELTn not integral [%e/%e]\n", step[0], step[1]);
        return false;
    }
    // The centre of the RAW pixel in the lower left corner.
    const double x = (0.5 - pixel[0]) * step[0] + value[0] + 0.5;
    // In FITS the image's edge lies at pixel coordinate 0.5; the last 0.5 leads from that edge to
    // the centre of the first RAW pixel. With CRPIX2 = 1, CDELT2 = 2 and CRVAL2 = 200.5 this is
    // -0.5 * 2 + 200.5 + 0.5 = 200.
    const double y = (0.5 - pixel[1]) * step[1] + value[1] + 0.5;
    if (!isWhole(x) || !isWhole(y)) {
        report_warning("WINDOW[XY]0 not integral [%e/%e]\n", x, y);
        return false;
    }
    if (rotation != 0) {
        report_warning("RAW rotation is non-zero [%e]\n", rotation);
        return false;
    }
    // Keeps the conversions and products below within the range of an int, so this check has to
    // come before them.
    const double limit = 1e9;
    if (std::abs(x) > limit || std::abs(y) > limit ||
        step[0] * static_cast<double>(length[0]) > limit ||
        step[1] * static_cast<double>(length[1]) > limit) {
        report_warning("the RAW window is too large\n");
        return false;
    }
    window.x0 = static_cast<int>(std::lround(x));
    window.y0 = static_cast<int>(std::lround(y));
    window.binx = static_cast<int>(std::lround(step[0]));
    window.biny = static_cast<int>(std::lround(step[1]));
    // The size is in RAW pixels: 4 columns with a binning of 2 make a width of 8.
    window.width = window.binx * static_cast<int>(length[0]);
    window.height = window.biny * static_cast<int>(length[1]);
    return true;
}

/// Returns a status.
using KeyReader = std::function<int(const std::string& key, long& value)>;

/// Of a packed image ZNAXISn tells it, and NAXISn the size of the table that holds it.
int readLengths(const KeyReader& readKey, Axes& axes) {
    int status = 0;
    for (int axis = 0; axis < 2 && status == 0; ++axis) {
        const std::string key = "NAXIS" + std::to_string(axis + 1);
        // The failure to find ZNAXISn is dropped, as it is normal for an image that isn't packed;
        // only a failure of NAXISn counts. Trying NAXISn first would succeed on a packed image,
        // but with the table's size.
        if (readKey("Z" + key, axes.length[axis])) status = readKey(key, axes.length[axis]);
    }
    return status;
}

/// Reads the window by its keywords, or else by the axes.
int readWindow(RawWindow& window, const KeyReader& readKey,
               const std::function<int(Axes& axes)>& readAxes) {
    // Work is done on a copy, so the caller's window stays as it was on failure, while noWcs and
    // writeWcs are carried over on success.
    RawWindow found = window;
    int status = 0;
    for (const auto& [name, value, comment] : windowKeys) {
        long number = 0;
        // After the first failure the other keywords aren't read and their fields become 0. These
        // zeros don't reach the caller: either the call fails or findWindow sets all six fields
        // anew. Keywords and axes are thus not mixed.
        if (status == 0) status = readKey(name, number);
        found.*value = static_cast<int>(number);
    }
    found.fromWcs = 0;
    if (status && window.noWcs) {
        report_warning("image missing KWOZ WINDOW* keywords and WCS not allowed\n");
    } else if (status) {
        report_warning("unable to read window keywords, will try WCS\n");
        Axes axes;
        // Replaces the keyword's status, so a window told by the axes counts as success.
        status = readAxes(axes);
        if (!status) status = readLengths(readKey, axes);
        if (status)
            report_warning("unable to read RAW image keywords\n");
        else if (!findWindow(axes, found))
            status = 1;
        found.fromWcs = 1;
    }
    if (status)
        report_warning("unable to determine RAW window\n");
    else
        window = found;
    return status;
}

// The CFITSIO calls share one status: after an error the later ones do nothing, and the first
// error is returned. The projection is an output that the call demands; it isn't used.
int readAxesOfFile(fitsfile* file, Axes& axes) {
    int status = 0;
    char projection[5];
    fits_read_img_coord(file, &axes.value[0], &axes.value[1], &axes.pixel[0], &axes.pixel[1],
                        &axes.step[0], &axes.step[1], &axes.rotation, projection, &status);
    fits_read_key_str(file, "CTYPE1", axes.type[0], nullptr, &status);
    fits_read_key_str(file, "CTYPE2", axes.type[1], nullptr, &status);
    return status;
}

// The getters don't take an earlier status, so the chain itself has to stop at the first failure.
// A missing keyword is such a failure; no default is put in its place.
int readAxesOfHeader(const HeaderRecords* header, Axes& axes) {
    const auto number = [&](const char* name, double& value) {
        return get_header_key_double(header, name, &value, 0);
    };
    int status = get_header_key_string(header, "CTYPE1", axes.type[0], 0);
    if (!status) status = get_header_key_string(header, "CTYPE2", axes.type[1], 0);
    if (!status) status = number("CRVAL1", axes.value[0]);
    if (!status) status = number("CRVAL2", axes.value[1]);
    if (!status) status = number("CRPIX1", axes.pixel[0]);
    if (!status) status = number("CRPIX2", axes.pixel[1]);
    if (!status) status = number("CDELT1", axes.step[0]);
    if (!status) status = number("CDELT2", axes.step[1]);
    return status;
}

void writeAxis(fitsfile* file, int axis, int start, int bin, int* status) {
    // A negative count makes CFITSIO write up to 15 significant digits without padding, so 1023.5
    // stays exact.
    constexpr int allDigits = -15;
    const std::string number = std::to_string(axis);
    const auto real = [&](const std::string& key, double value, const char* comment) {
        fits_update_key_dbl(file, (key + number).c_str(), value, allDigits, comment, status);
    };
    fits_update_key_str(file, ("CTYPE" + number).c_str(), axis == 1 ? "RAWX" : "RAWY",
                        "WCS axis type", status);
    fits_update_key_str(file, ("CUNIT" + number).c_str(), "pixel", "WCS axis unit", status);
    // The centre of the first binned pixel, the inverse of findWindow. With start 1023 and bin 2
    // that pixel covers RAW 1023 and 1024, so its centre is 1023.5.
    real("CRVAL", start + 0.5 * bin - 0.5, "WCS reference value");
    real("CRPIX", 1, "WCS reference pixel");
    real("CDELT", bin, "WCS coordinate increment");
}

}  // namespace

// The caller has to set noWcs before the call, as it decides whether the axes may be used.
int load_raw_window(fitsfile* file, RawWindow* window) {
    return readWindow(
        *window,
        [&](const std::string& key, long& value) {
            // A fresh status for each key: an error left from ZNAXIS1 would keep NAXIS1 from being
            // read.
            int status = 0;
            value = fitscalls::readKey<int>(file, key, &status).value_or(0);
            return status;
        },
        [&](Axes& axes) { return readAxesOfFile(file, axes); });
}

int parse_raw_window(const HeaderRecords* header, RawWindow* window) {
    return readWindow(
        *window,
        [&](const std::string& key, long& value) {
            return get_header_key_long(header, key.c_str(), &value, 0);
        },
        [&](Axes& axes) { return readAxesOfHeader(header, axes); });
}

int save_raw_window(fitsfile* file, const RawWindow* window) {
    int status = 0;
    // Existing keywords are replaced, so saving twice doesn't leave duplicates. After an error the
    // remaining updates do nothing.
    for (const auto& [name, value, comment] : windowKeys)
        fits_update_key_lng(file, name, window->*value, comment, &status);
    if (window->writeWcs) {
        writeAxis(file, 1, window->x0, window->binx, &status);
        writeAxis(file, 2, window->y0, window->biny, &status);
    }
    return status;
}
