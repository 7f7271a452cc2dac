/*
 * Turns a position into its box number, gives the box's centre near the galactic plane, and lists
 * the boxes under a square or a rectangle. Everything rests on the table of zones: the latitude
 * picks a zone and a band, and the distance behind longitude 180 picks the box within the band.
 * The square is sampled at points and repeated boxes are dropped, while the rectangle keeps one
 * entry for each grid point.
 */
#include <algorithm>
#include <cmath>
#include <string_view>
#include <vector>

#include "arithmetic/angles.h"
#include "messages/messages.h"
#include "skarvel.h"

namespace {

/// Bands of one kind, up to a latitude. Their boxes' numbers start at first + perBand * band, with
/// bands counted from the south pole.
constexpr struct Zone {
    // Exclusive, so -48 already belongs to the next zone. As bands count from the pole and not
    // from the zone's start, first can be negative: band 2 starts at -47 + 36 * 2 = 25, right
    // after the 24 that ends band 1.
    double top;
    int perBand, first;
} zones[] = {{-88, 4, 9},      {-86, 12, 1},     {-78, 36, -47},      {-66, 72, -263},
             {-48, 120, -839}, {48, 180, -2099}, {66, 120, 2041},     {78, 72, 5785},
             {86, 36, 8809},   {88, 12, 10921},  {INFINITY, 4, 11633}};
constexpr Zone galacticPlane = zones[5];
constexpr double planeLatitude = 48;

/// How far a longitude lies behind 180 degrees, where each band's first box starts.
double fromAnticentre(double l) { return angles::wrapped(180 - l, 360); }

int bandOf(double b) { return static_cast<int>((b + 90) / 2); }

// The clamp keeps latitude 90 in band 89, the last one. For (177, 0) the band is 45 and the
// longitude lies 3 degrees behind, which gives -2099 + 180 * 45 + 1 = 6002.
int boxNumber(double l, double b) {
    if (!std::isfinite(l) || !std::isfinite(b)) return 0;
    const Zone& zone = *std::ranges::find_if(zones, [&](const Zone& each) { return b < each.top; });
    const int band = bandOf(std::clamp(b, -90., 89.));
    return zone.first + zone.perBand * band +
           static_cast<int>(fromAnticentre(l) * zone.perBand / 360);
}

void report(std::string_view message) { fcerr_(message.data(), static_cast<int>(message.size())); }

/// Points two degrees apart, as far as a list of 400 can hold them.
constexpr int mostPoints = 400;
int countPoints(double low, double high) {
    int count = 0;
    while (count <= mostPoints && low + 2. * count <= high) ++count;
    return count;
}

}  // namespace

void getboxnum_(const float* l, const float* b, int* box) { *box = boxNumber(*l, *b); }

void boxnumbers_(const float* l, const float* b, int* box, float* centreL, float* centreB) {
    // Negated as a whole so that a latitude that isn't a number fails too.
    if (!(*b >= -planeLatitude && *b < planeLatitude && std::isfinite(*l))) {
        report("Latitude outside galactic plane (< -48 or > 48)");
        *box = 0;
        return;
    }
    *box = boxNumber(*l, *b);
    const double boxSize = 360. / galacticPlane.perBand;
    // Longitude 0 lies 180 behind, in box 90 of the band, whose middle is 181 behind: the centre
    // is 359.
    const double behind = (std::floor(fromAnticentre(*l) / boxSize) + 0.5) * boxSize;
    *centreL = static_cast<float>(angles::wrapped(180 - behind, 360));
    *centreB = static_cast<float>((bandOf(*b) + 0.5) * 2 - 90);
}

void finddata_(const float* l, const float* b, const float* size, int* count, int* boxes) {
    // Up to a size of 2, three points a side are at most a box's width near the plane apart. A
    // size of 0 makes the step 0 as well, and one point is enough.
    const double half = *size, step = half <= 2 ? half : 1;
    const int mostSteps = half == 0 ? 1 : 144;
    std::vector<int> found;
    for (int row = 0; row < mostSteps && -half + row * step <= half; ++row)
        for (int point = 0; point < mostSteps && half - point * step >= -half; ++point)
            found.push_back(boxNumber(*l + half - point * step, *b - half + row * step));
    // Only neighbouring doubles are removed, so the sort has to come first.
    std::ranges::sort(found);
    const auto last = std::ranges::unique(found).begin();
    *count = static_cast<int>(std::copy(found.begin(), last, boxes) - boxes);
}

void findmaps_(float* l1, float* b1, float* l2, float* b2, int* count, int* boxes, float* centresL,
               float* centresB, int* pointsPerRow, int* rows) {
    if (*l1 > *l2) std::swap(*l1, *l2);
    if (*b1 > *b2) std::swap(*b1, *b2);
    *pointsPerRow = countPoints(*l1, *l2);
    *rows = countPoints(*b1, *b2);
    if (*pointsPerRow * *rows > mostPoints) {
        report("Maximum number of boxes exceeded");
        *rows = mostPoints / *pointsPerRow;
    }
    *count = 0;
    // These outlive each point: one outside the plane has box 0 and repeats the centre before it,
    // or 0 at the start.
    float centreL = 0, centreB = 0;
    for (int row = 0; row < *rows; ++row)
        for (int point = 0; point < *pointsPerRow; ++point) {
            const float l = *l2 - 2.f * static_cast<float>(point);
            const float b = *b1 + 2.f * static_cast<float>(row);
            boxnumbers_(&l, &b, &boxes[*count], &centreL, &centreB);
            centresL[*count] = centreL;
            centresB[*count] = centreB;
            ++*count;
        }
}
