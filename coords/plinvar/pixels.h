#pragma once

#include <optional>
#include <set>
#include <string>
#include <vector>

#include "coordchain/chain.h"
#include "shape.h"

namespace plinvar {

/// The RAW pixel with corners that holds a position in the system above.
std::optional<int> findPixel(const TELDEF2& teldef, int system,
                             const coordchain::Position& position);

/// Which positions of the system above count as covered by a region.
enum class PixelTest {
    center,   ///< those whose centre is inside
    partial,  ///< whose centre or a corner is
    total     ///< whose centre and all corners are
};
PixelTest parsePixelTest(const std::string& name);

/// The RAW pixels that shapes in the system above cover.
std::set<int> findPixels(const TELDEF2& teldef, int system, const std::vector<Shape>& shapes,
                         PixelTest test);

}  // namespace plinvar
