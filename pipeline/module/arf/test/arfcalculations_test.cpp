/*
 * Checks the calculations behind the effective area against values worked out by hand: averages
 * over energy bins, the text form of pixel selections, and the exposure of a CCD and of the
 * calorimeter. The exposure tests mostly use flat images whose light sums to 1, so that the
 * expected share is a ratio of areas. The calorimeter tests write their own teldef file into a
 * scratch folder, while the CCD tests pass "none" for it.
 */
#include <gmock/gmock.h>

#include <algorithm>
#include <cmath>
#include <memory>
#include <numeric>

#include "energytable.h"
#include "mission/test/teldeffile.h"
#include "norvcoord.h"
#include "norvsensors.h"
#include "pixelselection.h"
#include "testing/scratchfolder.h"

using arf::Exposure;
using arf::Psf;

namespace {

// In the first case the bin's middle is 0.75, where the table holds 100 + 125 * 0.35 = 143.75. In
// the third, only 0.4 to 0.8 is covered, with a mean of 150, and half of the bin's width makes it
// 75 - 12.5 = 62.5 by way of 125 * 0.4 / 0.8.
TEST(EnergyTable, IsAveragedOverABin) {
    const arf::EnergyTable table{{0.4, 1.2, 2}, {100, 200, 0}};
    const struct {
        double low, high, average;
    } cases[] = {{0.5, 1.0, 143.75},  // within a segment
                 {1.0, 1.4, 181.25},  // across a point: (187.5 + 175) / 2
                 {0, 0.8, 62.5},      // half of it below the table
                 {2, 3, 0},          {0, 0.4, 0}, {1, 1, 0}};
    for (const auto& [low, high, average] : cases)
        EXPECT_NEAR(table.average(low, high), average, 1e-9) << low;
    EXPECT_EQ((arf::EnergyTable{{1}, {5}}.average(0.5, 1.5)), 0);
}

// The first row of the picture shows pixels 13, 15, 6 and 4 between two blank corners, then pixel
// 2 in brackets. The odd inputs cover a falling range, words between numbers, an end too long for
// an int, a range beyond the array and a leading hyphen.
TEST(PixelSelection, IsReadAndShown) {
    const struct {
        const char *text, *shown, *firstRow;
    } cases[] = {{"0-1,3-31", "0-1,3-31", "   o o o o      (x)"},
                 {"0-31", "0-31", "   o o o o      (o)"},
                 {"", "", "   x x x x      (x)"},
                 {"5-3 and 13", "3,5,13", "   o x x x      (x)"},
                 {"30-99999999999", "30-31", "   x x x x      (x)"},
                 {"40-50,2", "2", "   x x x x      (o)"},
                 {"-4", "4", "   x x x o      (x)"}};
    for (const auto& [text, shown, firstRow] : cases) {
        const arf::PixelFlags selected = arf::parsePixels(text);
        EXPECT_EQ(arf::pixelText(selected), shown);
        EXPECT_EQ(arf::pixelPicture(selected)[0], firstRow) << text;
    }
}

// Lets a unique_ptr release the record through the library's own function, also when a test
// returns early.
struct FreeTeldef {
    void operator()(teldef_coord_record* teldef) const { norv_coord_free(teldef); }
};
using Teldef = std::unique_ptr<teldef_coord_record, FreeTeldef>;

// Cells of -1 mark places where nothing counts and would falsify a plain sum.
double sumOfMap(const Exposure& exposure) {
    return std::accumulate(exposure.map.begin(), exposure.map.end(), 0.0,
                           [](double sum, float cell) { return cell > 0 ? sum + cell : sum; });
}

/// Square pixels, all with the same light, which sums up to 1.
Psf flatPsf(int size, double pixelSize) {
    return {size, size, pixelSize, std::vector<float>(size * size, 1.0F / (size * size))};
}

TEST(CcdExposure, IsTheShareWithinTheAnnulus) {
    const Teldef teldef(norv_coord_init(nullptr, "QPW0", "none"));
    // The image covers 4.8 mm; pixels of CCD and image fall on each other.
    const Psf psf = flatPsf(201, 0.024);
    const arf::Place target{1.2, -2.4};
    const Exposure all = exposeAnnulus(psf, teldef.get(), target, {target, 0, 5});
    // The outer radius of 5 mm encloses the whole image, whose corners are about 3.4 mm from the
    // target. One lost row of 201 costs about 0.005, well within the tolerance.
    EXPECT_NEAR(all.share, 1, 0.012) << "but for a row on the edge";
    EXPECT_NEAR(sumOfMap(all), all.share * 1e6, 1);

    const Exposure ring = exposeAnnulus(psf, teldef.get(), target, {target, 0.6, 1.2});
    const double area = M_PI * (1.2 * 1.2 - 0.6 * 0.6);
    // The ring covers about 3.393 of the image's 23.271 square mm, a share of about 0.146.
    EXPECT_NEAR(ring.share, area / (4.824 * 4.824), 0.001);
    const auto cell = [&](double x, double y) {
        double detx = 0, dety = 0;
        norv_det_mm2ch(teldef.get(), x, y, &detx, &dety);
        // DET counts from 1 and the map from 0, in rows of 1024 cells.
        return ring.map[std::lround(dety - 1) * 1024 + std::lround(detx - 1)];
    };
    EXPECT_EQ(cell(1.2, -2.4), -1) << "inside the ring";
    // This place is 0.9 mm from the target, between the two radii. It holds the light of a single
    // image pixel, about 24.75 millionths.
    EXPECT_NEAR(cell(2.1, -2.4), 1e6 / (201 * 201), 1e-3);

    const Exposure beside = exposeAnnulus(psf, teldef.get(), target, {{-5, 5}, 0, 1});
    EXPECT_EQ(beside.share, 0);
    // The region misses the image, yet its cells hold 0 rather than -1, as they count but receive
    // no light.
    EXPECT_EQ(*std::max_element(beside.map.begin(), beside.map.end()), 0);
}

TEST(CcdExposure, SeesTheMirrorUpsideDown) {
    const Teldef teldef(norv_coord_init(nullptr, "QPW0", "none"));
    Psf psf = flatPsf(3, 0.024);
    // Index 7 is column 1 of row 2 in an image three pixels wide.
    psf.pixels = {0, 0, 0, 0, 0, 0, 0, 1, 0};  // light only above the middle
    const Exposure exposure = exposeAnnulus(psf, teldef.get(), {0.012, 0.012}, {{0, 0}, 0, 1});
    const auto brightest = std::max_element(exposure.map.begin(), exposure.map.end());
    EXPECT_EQ(brightest - exposure.map.begin(), (512 - 1) * 1024 + 512) << "DET (513, 512)";
}

class CalorimeterExposure : public testing::Test {
protected:
    // The folder is declared before teldef because members are initialised in this order, and
    // teldef's initialiser writes its file there.
    const ScratchFolder folder;
    const Teldef teldef{
        norv_coord_init(nullptr, "ZHV", writeCalorimeter(folder / "teldef.fits").c_str())};

    arf::Place centreOf(int pixel) const {
        double detx = 0, dety = 0;
        arf::Place place;
        zhv_pixel2det(teldef.get(), pixel, 0, &detx, &dety);
        norv_det_ch2mm(teldef.get(), detx, dety, &place.x, &place.y);
        return place;
    }
    Exposure expose(const Psf& psf, int pixel, const char* selected) const {
        return exposePixels(psf, teldef.get(), centreOf(pixel), arf::parsePixels(selected));
    }
};

// The image is 50 * 0.036 = 1.8 mm wide, so each detector pixel gets a ninth of the light. Centred
// on a corner pixel, only two by two of the nine pixels lie on the array.
TEST_F(CalorimeterExposure, IsTheShareOnSelectedPixels) {
    // Three pixels wide and high, in steps that fall on no edge.
    const Psf psf = flatPsf(50, 0.036);
    EXPECT_NEAR(expose(psf, 9, "0-31").share, 1, 1e-6);
    EXPECT_NEAR(expose(psf, 9, "9").share, 1 / 9.0, 2e-3);
    EXPECT_NEAR(expose(psf, 9, "9,10").share, 2 / 9.0, 2e-3);
    EXPECT_NEAR(expose(psf, 7, "0-31").share, 4 / 9.0, 2e-3) << "a corner pixel";
    EXPECT_EQ(expose(psf, 9, "31").share, 0);
}

TEST_F(CalorimeterExposure, HasItsMapInDetPixels) {
    const Exposure exposure = expose(flatPsf(10, 0.05), 9, "0-31");
    // Pixel 9 is DET (2, 5), and DET counts from 1.
    for (std::size_t i = 0; i < exposure.map.size(); ++i)
        EXPECT_NEAR(exposure.map[i], i == 4 * 8 + 1 ? 1e6 : -1, 1) << i;
}

}  // namespace
