/*
 * Finds the RAW pixels that a region covers. The shapes are turned into a CFITSIO region, each
 * whole-numbered position of the system above is tested against it, and those that count as
 * covered are mapped down to the pixel whose corners enclose them. The system passed in is the
 * pixels' own and must have one above it, with a step that lists pixels in between.
 */
#include "pixels.h"

#include <algorithm>
#include <cstdlib>
#include <memory>

#include "coordchain/definitionfile.h"
#include "libqorlog_1.0/report.h"
#include "text/text.h"

using coordchain::Position;
using qorlog::fail;

namespace plinvar {
namespace {

using RegionPtr = std::unique_ptr<SAORegion, decltype(&fits_free_region)>;

// CFITSIO releases regions with free, so their memory has to come from calloc and not from new.
// The zeros also make a half-filled region fit to be freed.
template <typename T>
T* allocate(size_t count) {
    void* const memory = std::calloc(count, sizeof(T));
    if (!memory) throw std::bad_alloc();
    return static_cast<T*>(memory);
}

/// CFITSIO decides what is inside.
RegionPtr makeRegion(const std::vector<Shape>& shapes) {
    RegionPtr region(allocate<SAORegion>(1), &fits_free_region);
    region->Shapes = allocate<RgnShape>(shapes.size());
    for (const Shape& shape : shapes) {
        RgnShape& copy = region->Shapes[region->nShapes];
        copy.sign = !shape.isExcluded;
        copy.shape = shape.type == rectangle_rgn ? box_rgn : shape.type;
        if (shape.type == poly_rgn) {
            // Points are allocated separately and belong to the region from here on; nPts counts
            // numbers, not vertices, so a triangle has 6.
            copy.param.poly.Pts = allocate<double>(shape.parameters.size());
            copy.param.poly.nPts = static_cast<int>(shape.parameters.size());
            std::ranges::copy(shape.parameters, copy.param.poly.Pts);
        } else {
            std::ranges::copy(shape.parameters, copy.param.gen.p);
        }
        // Counted only once its parameters are in place, so that an exception during allocation
        // leaves no unfinished shape among those to be freed.
        ++region->nShapes;
        fits_setup_shape(&copy);
    }
    // Sorts the shapes into components, which decides how excluded shapes act on included ones; it
    // needs all shapes to be there.
    fits_set_region_components(region.get());
    return region;
}

bool isCovered(SAORegion* region, double x, double y, PixelTest test) {
    const bool center = fits_in_region(x, y, region);
    // The centre often settles it: inside is enough for partial, outside rules out total. Corners
    // are examined only for partial with the centre outside and for total with it inside.
    if (test == PixelTest::center || center == (test == PixelTest::partial)) return center;
    const auto isInside = [&](const Position& corner) {
        return fits_in_region(x + corner.x, y + corner.y, region) != 0;
    };
    const Position corners[] = {{0.5, 0.5}, {0.5, -0.5}, {-0.5, 0.5}, {-0.5, -0.5}};
    return test == PixelTest::partial ? std::ranges::any_of(corners, isInside)
                                      : std::ranges::all_of(corners, isInside);
}

}  // namespace

std::optional<int> findPixel(const TELDEF2& teldef, int system, const Position& position) {
    if (position.isNull()) return {};
    const TRSTEP& step = teldef.steps[system];
    const TRRAWTODET& map = step.rawtodet;
    const COORDDEF& above = teldef.systems[system + 1];
    // Undoes the step from RAW upwards. With origin 1, offset 0, centre 10.5, scale 2 and flip 1,
    // a position of 14.5 becomes 1 + 4 * 2 = 9.
    const double x =
        map.x_origin + map.x_offset + (position.x - above.x_center) * map.scale / step.x_flip;
    const double y =
        map.y_origin + map.y_offset + (position.y - above.y_center) * map.scale / step.y_flip;
    // Corners run around the pixel: 0 and 3 on the left, 1 and 2 on the right, 0 and 1 below, 2
    // and 3 above. Edges are included, so a point on a shared edge goes to the pixel listed first.
    for (const auto& [number, xs, ys] : map.pixels)
        if (x >= std::min(xs[0], xs[3]) && x <= std::max(xs[1], xs[2]) &&
            y >= std::min(ys[0], ys[1]) && y <= std::max(ys[2], ys[3]))
            return number;
    return {};
}

PixelTest parsePixelTest(const std::string& name) {
    if (text::isEqualNoCase(name, "CENTER")) return PixelTest::center;
    if (text::isEqualNoCase(name, "PARTIAL")) return PixelTest::partial;
    if (text::isEqualNoCase(name, "TOTAL")) return PixelTest::total;
    fail("pixeltest must be CENTER, PARTIAL or TOTAL, not " + name);
}

std::set<int> findPixels(const TELDEF2& teldef, int system, const std::vector<Shape>& shapes,
                         PixelTest test) {
    const RegionPtr region = makeRegion(shapes);
    const COORDDEF& above = teldef.systems[system + 1];
    // Many positions can fall into one pixel; the set keeps each number once and in ascending
    // order.
    std::set<int> pixels;
    for (int x = above.first_x; x <= above.last_x; ++x)
        for (int y = above.first_y; y <= above.last_y; ++y) {
            // Tested first, so that the list of pixels is searched only for covered positions.
            if (!isCovered(region.get(), x, y, test)) continue;
            if (const std::optional<int> pixel = findPixel(teldef, system, {double(x), double(y)}))
                pixels.insert(*pixel);
        }
    return pixels;
}

}  // namespace plinvar
