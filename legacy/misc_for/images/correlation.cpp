/*
 * Correlates through lookup tables. For each axis sourcesAlong works out once which pixel stands
 * at every place the kernel reaches, so correlate's loops needn't know the border mode. A place
 * without a pixel is marked as outside, and the constant takes its part.
 */
#include "correlation.h"

#include <algorithm>
#include <cstddef>
#include <vector>

namespace {

constexpr int outside = -1;

/// Which of count pixels stands at a place that may lie any distance outside; all from 0 on.
int sourceOf(int place, int count, quvels::Border border) {
    if (place >= 0 && place < count) return place;
    // The remainder of a negative number is negative in C++, so the period is added: -1 with
    // period 3 gives 2.
    const auto folded = [&](long long period) {
        return static_cast<int>((place % period + period) % period);
    };
    switch (border) {
        case quvels::Border::constant:
            return outside;
        case quvels::Border::nearest:
            return std::clamp(place, 0, count - 1);
        // With 3 pixels the period is 6: place -1 folds to 5 and gives pixel 0, place 3 gives
        // pixel 2.
        case quvels::Border::reflect: {
            const long long period = 2LL * count;
            const int inPeriod = folded(period);
            return inPeriod < count ? inPeriod : static_cast<int>(period - 1 - inPeriod);
        }
        case quvels::Border::wrap:
            return folded(count);
    }
    return outside;
}

/// The sources along one axis for all places that the kernel reaches, the first half a kernel
/// before the image.
std::vector<int> sourcesAlong(int count, int kernelSize, quvels::Border border) {
    // 3 pixels and a kernel of 11 give 13 entries, for places -5 to 7.
    std::vector<int> sources(static_cast<std::size_t>(count) + kernelSize - 1);
    for (std::size_t i = 0; i < sources.size(); ++i)
        sources[i] = sourceOf(static_cast<int>(i) - kernelSize / 2, count, border);
    return sources;
}

}  // namespace

std::optional<quvels::Border> quvels::toBorder(std::string_view word) {
    if (word == "CONSTANT") return Border::constant;
    if (word == "NEAREST") return Border::nearest;
    if (word == "REFLECT") return Border::reflect;
    if (word == "WRAP") return Border::wrap;
    return std::nullopt;
}

void quvels::correlate(const Grid& image, const Grid& kernel, Border border, double constant,
                       double* result) {
    // The image needs at least one pixel each way, because folding divides by the size; convolve_
    // sees to that.
    const std::vector<int> columns = sourcesAlong(image.columns, kernel.columns, border);
    const std::vector<int> rows = sourcesAlong(image.rows, kernel.rows, border);
    const auto weightedSum = [&](int x, int y) {
        double sum = 0;
        const double* weight = kernel.values;
        for (int j = 0; j < kernel.rows; ++j) {
            // The table starts half a kernel early, so y + j centres the kernel on y.
            const int row = rows[y + j];
            // A row outside is taken as 0 just to keep the pointer within the image; its pixels
            // aren't read.
            const double* pixels = image.values + std::ptrdiff_t{std::max(row, 0)} * image.columns;
            for (int i = 0; i < kernel.columns; ++i) {
                const int column = columns[x + i];
                const bool isInside = row != outside && column != outside;
                sum += *weight++ * (isInside ? pixels[column] : constant);
            }
        }
        return sum;
    };
    for (int y = 0; y < image.rows; ++y)
        for (int x = 0; x < image.columns; ++x) *result++ = weightedSum(x, y);
}
