// The geometry's keywords and the aperture image.
#include <algorithm>
#include <climits>
#include <cstdio>
#include <cstdlib>
#include <span>

#include "fitscalls/fitscalls.h"
#include "quastor.h"

using fitscalls::readKey, fitscalls::refusal;

namespace {

// Ties a header keyword to a member of a geometry. As the member is given by pointer, one loop can
// serve either structure; standard is the value taken when the header lacks the keyword.
template <typename Geometry>
struct Keyword {
    const char* name;
    double Geometry::* value;
    double standard;
    const char* comment;
};

// MASKX0 and MASKY0 matter for writing: on reading, mask_readkey replaces their values by the
// corner it derives from the image's own header. A new entry here is both read and written without
// further code.
constexpr Keyword<mask_geometry> maskKeywords[] = {
    {"MASKZNQX", &mask_geometry::center_x, 0, "[cm] Center of mask tile plane in ZNQ_X"},
    {"MASKZNQY", &mask_geometry::center_y, 0, "[cm] Center of mask tile plane in ZNQ_Y"},
    {"MASKZNQZ", &mask_geometry::top_z, 100.1, "[cm] Top of mask tile plane in ZNQ_Z"},
    {"MASKOFFX", &mask_geometry::offset_x, 0, "[cm] Offset of mask in ZNQ_X"},
    {"MASKOFFY", &mask_geometry::offset_y, 0.143, "[cm] Offset of mask in ZNQ_Y"},
    {"MASKOFFZ", &mask_geometry::offset_z, 0, "[cm] Offset of mask in ZNQ_Z"},
    {"MASKX0", &mask_geometry::corner_x, -121.75, "[cm] Position of mask corner in ZNQ_X"},
    {"MASKY0", &mask_geometry::corner_y, -60.75, "[cm] Position of mask corner in ZNQ_Y"},
    {"MASKPSI0", &mask_geometry::euler_x, 0, "[deg] Mask Euler rotation about X-axis"},
    {"MASKPSI1", &mask_geometry::euler_y, 0, "[deg] Mask Euler rotation about Y-axis"},
    {"MASKPSI2", &mask_geometry::euler_z, 0, "[deg] Mask Euler rotation about Z-axis"},
    {"MASKCELX", &mask_geometry::cell_x, 0.5, "[cm] Size of mask cell in ZNQ_X"},
    {"MASKCELY", &mask_geometry::cell_y, 0.5, "[cm] Size of mask cell in ZNQ_Y"},
    {"MASKCELZ", &mask_geometry::cell_z, 0.1, "[cm] Size of mask cell in ZNQ_Z"},
};

// The members origin_x, origin_y, nx and ny aren't listed, so they are never written;
// detplane_readkey sets them itself.
constexpr Keyword<detplane_geometry> detplaneKeywords[] = {
    {"DETZNQX", &detplane_geometry::center_x, 0, "[cm] Center of detector plane in ZNQ_X"},
    {"DETZNQY", &detplane_geometry::center_y, 0, "[cm] Center of detector plane in ZNQ_Y"},
    {"DETZNQZ", &detplane_geometry::top_z, 0.35, "[cm] Top of detector plane in ZNQ_Z"},
    {"DETOFFX", &detplane_geometry::offset_x, 0, "[cm] Offset of detector plane in ZNQ_X"},
    {"DETOFFY", &detplane_geometry::offset_y, 0, "[cm] Offset of detector plane in ZNQ_Y"},
    {"DETOFFZ", &detplane_geometry::offset_z, 0, "[cm] Offset of detector plane in ZNQ_Z"},
    {"DETCELX", &detplane_geometry::pitch_x, 0.42, "[cm] Size of detector pitch cell in ZNQ_X"},
    {"DETCELY", &detplane_geometry::pitch_y, 0.42, "[cm] Size of detector pitch cell in ZNQ_Y"},
    {"DETCELZ", &detplane_geometry::pitch_z, 0.2, "[cm] Size of detector pitch cell in ZNQ_Z"},
    {"DETSIZEX", &detplane_geometry::size_x, 0.4, "[cm] Size of detector in ZNQ_X"},
    {"DETSIZEY", &detplane_geometry::size_y, 0.4, "[cm] Size of detector in ZNQ_Y"},
    {"DETSIZEZ", &detplane_geometry::size_z, 0.2, "[cm] Size of detector in ZNQ_Z"},
};

template <typename Geometry>
void readKeywords(fitsfile* fits, std::span<const Keyword<Geometry>> keywords, Geometry& geometry) {
    // No status is involved: a missing keyword isn't an error but yields the standard value.
    for (const auto& [name, value, standard, comment] : keywords) {
        geometry.*value = readKey<double>(fits, name).value_or(standard);
    }
}

template <typename Geometry>
void writeKeywords(fitsfile* fits, std::span<const Keyword<Geometry>> keywords,
                   const Geometry& geometry, int* status) {
    for (const auto& [name, value, standard, comment] : keywords) {
        // CFITSIO takes the value by a pointer that isn't const, so it gets a copy.
        double written = geometry.*value;
        // An existing keyword is replaced and a missing one appended, so writing twice leaves no
        // duplicates.
        fits_update_key(fits, TDOUBLE, name, &written, comment, status);
    }
}

/// The corner in front of the first pixel, from where the image's header places a pixel's centre.
double cornerFromHeader(fitsfile* fits, const char* valueName, const char* pixelName,
                        double standard, double cell) {
    // FITS puts the centre of the first pixel at 1 and its outer edge at 0.5. With CRPIX1 = 1,
    // CRVAL1 = -121.5 and cells of 0.5, the corner is -121.5 - 0.5 * 0.5 = -121.75. Without either
    // keyword the result is the standard value itself.
    const double pixel = readKey<double>(fits, pixelName).value_or(0.5);
    return readKey<double>(fits, valueName).value_or(standard) - (pixel - 0.5) * cell;
}

}  // namespace

// Fills in the geometry but not the aperture or its size, which mask_image loads. Once the
// arguments are accepted it returns 0, whatever keywords are missing.
int mask_readkey(fitsfile* fits, mask_geometry* mask, int* status) {
    if (const int refused = refusal(fits, mask, status)) return refused;
    std::ranges::fill(mask->reserved, 0);
    readKeywords<mask_geometry>(fits, maskKeywords, *mask);
    // This must follow readKeywords, which supplies the cell sizes used here and would otherwise
    // overwrite the corner.
    mask->corner_x = cornerFromHeader(fits, "CRVAL1", "CRPIX1", -121.75, mask->cell_x);
    mask->corner_y = cornerFromHeader(fits, "CRVAL2", "CRPIX2", -60.75, mask->cell_y);
    return 0;
}

int detplane_readkey(fitsfile* fits, detplane_geometry* detplane, int* status) {
    if (const int refused = refusal(fits, detplane, status)) return refused;
    readKeywords<detplane_geometry>(fits, detplaneKeywords, *detplane);
    // These four are fixed and not looked for in the header. The size matches the 16 blocks: 8 of
    // 36 columns, 2 of 88 rows.
    detplane->origin_x = -60.05;
    detplane->origin_y = -36.32;
    detplane->nx = 288;
    detplane->ny = 176;
    return 0;
}

int mask_writekey(fitsfile* fits, const mask_geometry* mask, int* status) {
    if (const int refused = refusal(fits, mask, status)) return refused;
    // Asked before writeKeywords adds MASKZNQX; afterwards it would be false each time. It keeps
    // the heading from being repeated when a header is updated.
    const bool isNew = !readKey<double>(fits, "MASKZNQX");
    char telescope[] = "VURKO", instrument[] = "ZNQ";
    fits_update_key(fits, TSTRING, "TELESCOP", telescope, " Telescope (mission) name", status);
    fits_update_key(fits, TSTRING, "INSTRUME", instrument, " Instrument name", status);
    if (isNew)
        fits_write_comment(fits, "---------------------------------- ZNQ Mask Orientation ",
                           status);
    writeKeywords<mask_geometry>(fits, maskKeywords, *mask, status);
    return *status;
}

int detplane_writekey(fitsfile* fits, const detplane_geometry* detplane, int* status) {
    if (const int refused = refusal(fits, detplane, status)) return refused;
    // As for the mask, the heading is written only while the keywords are still absent, so this
    // check has to come first.
    if (!readKey<double>(fits, "DETZNQX"))
        fits_write_comment(fits, "---------------------------------- ZNQ Detector Orientation ",
                           status);
    writeKeywords<detplane_geometry>(fits, detplaneKeywords, *detplane, status);
    return *status;
}

// Loads the aperture and hands the array to the mask, to be released with free(). The mask is
// changed only after everything has succeeded; on failure it keeps its former contents.
int mask_image(fitsfile* fits, mask_geometry* mask, int* status) {
    if (const int refused = refusal(fits, mask, status)) return refused;
    int bitpix = 0, axes = 0, haveNull = 0;
    long sizes[2] = {0, 0}, first[2] = {1, 1};
    // At most two sizes are stored, but axes receives the full number, so an image with three axes
    // is noticed below and can't overrun sizes.
    fits_get_img_param(fits, 2, &bitpix, &axes, sizes, status);
    if (*status == 0 && axes != 2) *status = BAD_DIMEN;
    if (*status != 0) {
        std::fprintf(stderr, "ERROR: aperture file must be a 2D image (found %d dimensions)\n",
                     axes);
        return *status;
    }
    if (!fitscalls::isComplete(fits)) {
        std::fputs("ERROR: the aperture file is cut short\n", stderr);
        return *status = END_OF_FILE;
    }
    const long count = sizes[0] * sizes[1];
    // A side too long for an int is reported in the same way as a failed allocation.
    const bool isCountable = std::max(sizes[0], sizes[1]) <= INT_MAX;
    int* aperture = isCountable ? static_cast<int*>(std::calloc(count, sizeof(int))) : nullptr;
    if (!aperture) {
        std::fputs("ERROR: could not allocate memory for aperture\n", stderr);
        return *status = MEMORY_ALLOCATION;
    }
    // CFITSIO looks for undefined pixels only when given a substitute other than 0. The -1 doesn't
    // reach the caller, as a single undefined pixel makes the call fail.
    int undefined = -1;
    fits_read_pix(fits, TINT, first, count, &undefined, aperture, &haveNull, status);
    if (*status == 0 && haveNull) *status = VALUE_UNDEFINED;
    if (*status != 0) {
        std::fputs("ERROR: error reading aperture pixel data\n", stderr);
        std::free(aperture);
        return *status;
    }
    mask->aperture = aperture;
    mask->nx = sizes[0];
    mask->ny = sizes[1];
    mask->unused[0] = mask->unused[1] = 0;
    return 0;
}
