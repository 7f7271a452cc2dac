/*
 * Lays out the edges of pixels along each detector axis and finds the pixel under a place, by
 * searching the edges if there are gaps and by division if there are none.
 */
#include "detector.h"

#include <algorithm>

namespace qorvkqarfgen {
namespace {

std::optional<std::size_t> betweenEdges(const PixelEdges& edges, double place) {
    // Both edges belong to the pixel; where two pixels share one, the lower index wins.
    for (std::size_t i = 0; i < edges.lower.size(); ++i)
        if (place >= edges.lower[i] && place <= edges.upper[i]) return i;
    return std::nullopt;
}

std::optional<std::size_t> withoutGaps(const PixelEdges& edges, double place) {
    // Written as a negation so that a NaN is turned away too, before the cast to an index.
    if (!(place >= edges.lower.front() && place < edges.upper.back())) return std::nullopt;
    const double width = edges.upper.front() - edges.lower.front();
    const auto index = static_cast<std::size_t>((place - edges.lower.front()) / width);
    return std::min(index, edges.lower.size() - 1);
}

}  // namespace

PixelEdges pixelEdges(long count, double referencePixel, double value, double step, double gap) {
    PixelEdges edges;
    for (long i = 0; i < count; ++i) {
        // Pixels count from 1 in the header but i from 0. With reference pixel 1, value 1 and step
        // 1, the first lower edge is (0 + 0.5 - 1) * 1 + 1 = 0.5.
        const double lower = (static_cast<double>(i) + 0.5 - referencePixel) * step + value;
        edges.lower.push_back(lower);
        edges.upper.push_back(lower + step - gap);
    }
    return edges;
}

PixelGrid::PixelGrid(PixelEdges x, PixelEdges y, bool hasGaps)
    : x_(std::move(x)), y_(std::move(y)), hasGaps_(hasGaps) {}

std::optional<Pixel> PixelGrid::at(const photonhistory::DetPosition& place) const {
    const auto find = hasGaps_ ? betweenEdges : withoutGaps;
    const auto x = find(x_, place.x), y = find(y_, place.y);
    if (!x || !y) return std::nullopt;
    return Pixel{*x, *y};
}

}  // namespace qorvkqarfgen
