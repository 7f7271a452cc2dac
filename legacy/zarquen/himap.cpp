/*
 * Reads a two-dimensional FITS image with CFITSIO and converts between galactic positions and
 * pixel numbers. The constructor opens the file, checks it and keeps its axis lengths and WCS
 * keywords, on which the conversions, the clipping and the reading then rely. Reading goes on with
 * the file's own status, while each conversion has a local one.
 */
#include "himap.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "taskrun/taskrun.h"

using taskrun::Failure;

namespace zarquen {

HiMap::HiMap(const std::string& name) : file_(name) {
    if (file_.status) throw Failure(" Error opening input file " + name, file_.status);
    readAxes();
    requireGalactic();
    Coordinates& c = wcs_;
    fits_read_img_coord(file_.handle, &c.xReference, &c.yReference, &c.xPixel, &c.yPixel, &c.xStep,
                        &c.yStep, &c.rotation, c.projection, &file_.status);
    if (file_.status) throw Failure(" Error reading the WCS keywords ", file_.status);
    // toPixel() and findBox() divide by these steps.
    if (c.xStep == 0 || c.yStep == 0) throw Failure(" The map's pixels have no size");
}

void HiMap::readAxes() {
    int kind = 0;
    fits_get_hdu_type(file_.handle, &kind, &file_.status);
    // A table leaves axisCount_ at 0 and so ends in the message about 2D images.
    if (kind == IMAGE_HDU) fits_get_img_dim(file_.handle, &axisCount_, &file_.status);
    if (axisCount_ >= 2) fits_get_img_size(file_.handle, 2, axes_, &file_.status);
    if (file_.status) throw Failure(" Error getting the primary header", file_.status);
    if (axisCount_ < 2 || axes_[0] < 1 || axes_[1] < 1) throw Failure(" Error: Not a 2D image");
}

void HiMap::requireGalactic() {
    // A map without CTYPE1 passes, as only the beginnings listed below are refused.
    const std::string axis = fitscalls::readKey<std::string>(file_.handle, "CTYPE1").value_or("");
    for (const char* other : {"RA", "DEC", "ELON", "ELAT"})
        if (axis.starts_with(other))
            throw Failure(" The map must be in galactic coordinates, not " + axis);
}

Pixel HiMap::toPixel(const Galactic& position) const {
    const Coordinates& c = wcs_;
    Pixel pixel{};
    // CFITSIO calls do nothing once their status is set, so a failed conversion must not touch the
    // file's status.
    int status = 0;
    fits_world_to_pix(position.l, position.b, c.xReference, c.yReference, c.xPixel, c.yPixel,
                      c.xStep, c.yStep, c.rotation, const_cast<char*>(c.projection), &pixel.x,
                      &pixel.y, &status);
    if (status) throw Failure(" The map doesn't show the requested position", status);
    // Pixel centres are whole numbers, so the first pixel reaches from 0.5 to 1.5.
    const auto isInside = [&](double x) { return x >= 0.5 && x < axes_[0] + 0.5; };
    // A full turn in pixels. With 180 columns in steps of -2 degrees and longitude 0 at pixel 1,
    // longitude 117 comes out at 1 - 58.5 = -57.5 and is moved by 180 to 122.5. If neither shift
    // lands inside, the pixel stays outside.
    const double turn = 360 / pixelWidth();
    for (const double x : {pixel.x - turn, pixel.x + turn})
        if (!isInside(pixel.x) && isInside(x)) pixel.x = x;
    return pixel;
}

std::optional<Galactic> HiMap::toSky(const Pixel& pixel) const {
    const Coordinates& c = wcs_;
    Galactic position{};
    int status = 0;
    fits_pix_to_world(pixel.x, pixel.y, c.xReference, c.yReference, c.xPixel, c.yPixel, c.xStep,
                      c.yStep, c.rotation, const_cast<char*>(c.projection), &position.l,
                      &position.b, &status);
    if (status) return {};
    return position;
}

double HiMap::pixelWidth() const { return std::abs(wcs_.xStep); }
double HiMap::pixelHeight() const { return std::abs(wcs_.yStep); }

// A box beyond the map comes back empty: of 180 columns, 185 to 190 become 185 to 180, a width of
// -4.
PixelBox HiMap::clipped(const PixelBox& box) const {
    return {std::max(box.x1, 1L), std::max(box.y1, 1L), std::min(box.x2, axes_[0]),
            std::min(box.y2, axes_[1])};
}

// The box must lie in the map and must not be empty, because its sides give the size of the
// buffer.
std::vector<float> HiMap::read(const PixelBox& box) {
    std::vector<float> values(box.width() * box.height());
    std::vector<long> first(axisCount_, 1), last(first), step(first);
    first[0] = box.x1;
    first[1] = box.y1;
    last[0] = box.x2;
    last[1] = box.y2;
    // CFITSIO doesn't look for undefined pixels when the substitute is 0, hence the detour by NaN.
    float undefined = std::numeric_limits<float>::quiet_NaN();
    int hasUndefined = 0;
    fits_read_subset(file_.handle, TFLOAT, first.data(), last.data(), step.data(), &undefined,
                     values.data(), &hasUndefined, &file_.status);
    if (file_.status) throw Failure(" Error reading the image array", file_.status);
    std::ranges::replace_if(values, [](float value) { return std::isnan(value); }, 0.f);
    return values;
}

}  // namespace zarquen
