/*
 * Tests the library through its C interface, mostly against results worked out independently. A
 * simulated telescope supplies a mask, a detector plane and a map; its exact map comes from the
 * overlap of edges along each axis, not from samples, so both ways can be compared. Further tests
 * check corrections, filling, projection, FITS input and output, and source positions with small
 * numbers that can be followed by hand. Those that need files write them to memory or to a scratch
 * folder.
 */
#include "quastor.h"

#include <algorithm>
#include <cmath>
#include <gmock/gmock.h>
#include <memory>
#include <numeric>
#include <string>
#include <vector>

#include "testing/fitstable.h"
#include "testing/scratchfolder.h"

using testing::DoubleNear;
using testing::Each;
using testing::ElementsAre;
using testing::ElementsAreArray;
using testing::FloatNear;
using testing::Pointwise;

namespace {

// 16 blocks of 18 columns and 16 of 11 rows, less the gap of 2 columns and 3 rows after the last
// ones.
const int columns = 286, rows = 173;

// Blocks of 16 by 8 detectors repeat every 18 columns and 11 rows; the rest are gaps. Column 15 is
// a detector, 16 and 17 are not, and 18 begins the next block.
bool isDetector(int column, int row) { return column % 18 < 16 && row % 11 < 8; }

/// A telescope with an arbitrary mask of open (1) and closed (-1) cells, and its weighting map.
struct Telescope {
    Telescope() : cells(487 * 243), map(columns * rows) {
        unsigned state = 7;
        // The fixed start makes the same mask in each run. The cell follows the top bit of the
        // state, because the low bits of such a generator repeat after few steps.
        for (int& cell : cells) cell = (state = state * 1664525 + 1013904223) >> 31 ? 1 : -1;
        mask.top_z = 100.1;
        mask.offset_y = 0.143;
        mask.cell_x = mask.cell_y = 0.5;
        // Minus half of 487 and, below, of 243 cells of 0.5 cm, which centres the mask on its
        // offset.
        mask.corner_x = -121.75;
        mask.corner_y = -60.75;
        mask.nx = 487;
        mask.ny = 243;
        // The mask points into this object's own vector. Tests may change the cells but not their
        // number, and a copied Telescope would still use the cells of the first.
        mask.aperture = cells.data();
        corrections.subpixel = 0.02;
        corrections.forward = 1;
    }
    int makeMap() {
        return maskwtimg(source, &mask, &detplane, &corrections, map.data(), columns, 0);
    }
    /// What the mask's cells, as the source projects them, cover of a detector along one axis.
    std::vector<std::pair<int, double>> overlaps(int axis, int pixel) const {
        // shift is the way from the mask down to the detectors, scale the way from the source down
        // to the mask. The source must stand above the mask, or the projected edges would no
        // longer rise with the cell number.
        const double height = mask.top_z + mask.offset_z, shift = height - detplane.top_z;
        const double scale = source[2] - height;
        const double corner = axis ? mask.corner_y + mask.center_y + mask.offset_y
                                   : mask.corner_x + mask.center_x + mask.offset_x;
        const double start = (axis ? detplane.origin_y : detplane.origin_x) + 0.42 * pixel;
        std::vector<std::pair<int, double>> result;
        for (int cell = 0; cell < (axis ? mask.ny : mask.nx); ++cell) {
            const auto edge = [&](int number) {
                const double place = corner + 0.5 * number;
                // A ray through this place goes on outwards by shift / scale of its distance from
                // the source's axis. For the source at height 240 that is 99.75 / 139.9, so cells
                // of 0.5 cm cast shadows of about 0.86 cm.
                return place + (place - source[axis]) * shift / scale;
            };
            // The detector's sensitive part is 0.4 cm wide in a pitch of 0.42. Dividing by 0.4
            // gives shares that add up to 1 when the mask covers all of it. As shadows are at
            // least 0.5 cm wide, no more than two cells share a detector.
            const double overlap =
                std::min(edge(cell + 1), start + 0.4) - std::max(edge(cell), start);
            if (overlap > 0) result.emplace_back(cell, overlap / 0.4);
        }
        return result;
    }
    /// The exact map, 0 where the mask doesn't cover a detector, and how many it covers.
    std::vector<double> exactMap(int& coded) const {
        std::vector<double> exact(columns * rows);
        // Cells and detectors are rectangles along the axes, so an overlap is the product of its
        // width and its height. The lists for the columns can therefore be made once and serve
        // each row.
        std::vector<std::vector<std::pair<int, double>>> acrossColumns;
        for (int column = 0; column < columns; ++column)
            acrossColumns.push_back(overlaps(0, column));
        coded = 0;
        for (int row = 0; row < rows; ++row) {
            const auto acrossRow = overlaps(1, row);
            for (int column = 0; column < columns; ++column) {
                if (!isDetector(column, row)) continue;
                double covered = 0, weight = 0;
                for (const auto& [i, height] : acrossRow)
                    for (const auto& [k, width] : acrossColumns[column]) {
                        covered += width * height;
                        // An open cell over three quarters of the width and a closed one over the
                        // rest give 0.75 - 0.25 = 0.5, if one row of cells spans the height.
                        weight += width * height * cells[i * mask.nx + k];
                    }
                // A detector that the mask covers only in part stays 0 and isn't counted. The
                // margin allows for rounding in the sum of the shares.
                if (covered < 1 - 1e-9) continue;
                ++coded;
                exact[row * columns + column] = weight;
            }
        }
        return exact;
    }

    std::vector<int> cells;
    std::vector<double> map;
    // So far away that the rays are almost parallel: shadows are only about one part in 100000
    // larger than the cells.
    double source[3] = {0, 0, 1e7};
    mask_geometry mask{};
    detplane_geometry detplane{0,   0,   0.35, 0,      0,      0, 0.42, 0.42, 0.2,
                               0.4, 0.4, 0.2,  -60.05, -36.32, 0, 288,  176};
    maskwt_corrections corrections{};
};

double largestDifference(const std::vector<double>& a, const std::vector<double>& b) {
    double largest = 0;
    for (std::size_t i = 0; i < a.size(); ++i) largest = std::max(largest, std::abs(a[i] - b[i]));
    return largest;
}

struct Closer {
    void operator()(fitsfile* file) const {
        // A status of its own, as a deleter has no caller to report to.
        int status = 0;
        fits_close_file(file, &status);
    }
};

/// A file in memory with an aperture of 3 by 2 cells.
std::unique_ptr<fitsfile, Closer> apertureFile() {
    fitsfile* file = nullptr;
    int status = 0, values[] = {1, -1, 0, 1, 1, -1};
    // The first axis varies fastest, which makes the rows 1, -1, 0 and 1, 1, -1.
    long sizes[] = {3, 2};
    fits_create_file(&file, "mem://", &status);
    fits_create_img(file, 32, 2, sizes, &status);
    fits_write_img(file, TINT, 1, 6, values, &status);
    // CFITSIO's calls do nothing once the status is non-zero, so one check at the end covers them
    // all.
    EXPECT_EQ(status, 0);
    return std::unique_ptr<fitsfile, Closer>(file);
}

}  // namespace

TEST(WeightingMap, IsTheExactOverlapOfMaskCellsAndDetectors) {
    const struct {
        const char* name;
        double x, y, z, offset;
        int fast;
    } cases[] = {
        {"on the axis", 0, 0, 1e7, 0, 0},
        {"off the axis", 2e6, -3e6, 1e7, 0, 0},
        {"the mask aside", 0, 0, 1e7, 1, 0},
        {"a near source", 3, -2, 240, 0, 0},
        {"one sample a detector", 2e6, -3e6, 1e7, 0, 1},
    };
    for (const auto& [name, x, y, z, offset, fast] : cases) {
        SCOPED_TRACE(name);
        Telescope telescope;
        std::copy_n(std::begin({x, y, z}), 3, telescope.source);
        // The offset must be set before both maps are made, since makeMap() and exactMap() read
        // the same mask.
        telescope.mask.offset_x = offset;
        telescope.corrections.fast = fast;
        ASSERT_EQ(telescope.makeMap(), 0);
        int coded = 0;
        const std::vector<double> exact = telescope.exactMap(coded);
        // Without enough covered detectors, two maps full of zeros would agree as well.
        EXPECT_GT(coded, 10000);
        if (fast) {
            // Detectors at the edge of the shadow keep what they have.
            for (int i = 0; i < columns * rows; ++i) telescope.map[i] *= exact[i] != 0;
        } else {
            // 32768 is the number of detectors: 256 columns times 128 rows without the gaps. No
            // detector mask is set, so all of them count.
            EXPECT_FLOAT_EQ(telescope.corrections.pcodefr, coded / 32768.);
        }
        EXPECT_LT(largestDifference(telescope.map, exact), 1e-6);
    }
}

TEST(WeightingMap, FollowsTheMaskWithSamplesThatDontDivideThePitch) {
    // The pitch of 0.42 cm holds 10.5, 8.4 and 4.2 of these samples, so their edges can't fall on
    // those of each detector.
    for (const double subpixel : {0.04, 0.05, 0.1}) {
        Telescope telescope;
        telescope.corrections.subpixel = subpixel;
        ASSERT_EQ(telescope.makeMap(), 0);
        int coded = 0;
        const std::vector<double> exact = telescope.exactMap(coded);
        // product / square is the factor by which the exact map fits the computed one best. It is
        // 1 for equal maps and near 0 for unrelated ones, so a map that slips against the
        // detectors shows up even though single weights differ.
        const double product =
            std::inner_product(exact.begin(), exact.end(), telescope.map.begin(), 0.0);
        const double square = std::inner_product(exact.begin(), exact.end(), exact.begin(), 0.0);
        EXPECT_NEAR(product / square, 1, 0.06) << subpixel;
    }
}

TEST(WeightingMap, CountsTheDetectorsThatAreEnabled) {
    Telescope telescope;
    // The mask of detectors is smaller than the map, 100 by 50 instead of 286 by 173. What lies
    // beyond it counts as disabled.
    std::vector<int> enabled(100 * 50, 1);
    mkdetgaps_intval(enabled.data(), 100, 50, 0);
    const int count = std::accumulate(enabled.begin(), enabled.end(), 0);
    telescope.corrections.detmask = enabled.data();
    telescope.corrections.detmask_stride = 100;
    telescope.corrections.detmask_rows = 50;
    telescope.corrections.rebalance = telescope.corrections.pcode_norm = 1;
    telescope.makeMap();
    EXPECT_EQ(telescope.corrections.ndetson, count);
    EXPECT_FLOAT_EQ(telescope.corrections.pcodefr, 1);
    // Rebalancing takes the mean away, so the weights cancel.
    EXPECT_NEAR(std::accumulate(telescope.map.begin(), telescope.map.end(), 0.0), 0, 1e-9);
    EXPECT_NE(telescope.map[0], 0);
    // Column 100, and row 50 in the next check, hold detectors and not gaps. They are the first
    // beyond the mask of detectors, so their 0 shows that its edge is respected.
    EXPECT_EQ(telescope.map[100], 0);
    EXPECT_EQ(telescope.map[50 * columns], 0);

    // The map still holds the weights of the first run, and these have to go too. With no detector
    // enabled, the coded fraction must be 0 and not the NaN of 0 / 0.
    std::ranges::fill(enabled, 0);
    telescope.corrections.per_detector = 1;
    telescope.makeMap();
    EXPECT_EQ(telescope.corrections.ndetson, 0);
    EXPECT_EQ(telescope.corrections.pcodefr, 0);
    EXPECT_THAT(telescope.map, Each(0));
}

TEST(WeightingMap, OfOpenFractionsLeavesOutWhatAThickMaskHides) {
    // Seen at 45 degrees, a mask as thick as half a cell hides half of each open cell's shadow.
    Telescope telescope;
    // Stripes: odd columns are open in each row. The remainder by 487 comes first because a row
    // has an odd number of cells; i % 2 alone would make a chequerboard.
    for (int i = 0; i < 487 * 243; ++i) telescope.cells[i] = i % 487 % 2 ? 1 : -1;
    telescope.source[0] = 1e7;
    // At 45 degrees the shadow moves sideways by the 99.75 cm between mask and detectors. Moving
    // the mask by 100 cm brings it back over them.
    telescope.mask.center_x = 100;
    telescope.mask.cell_z = 0.25;
    telescope.corrections.use_open_fraction_method = 1;
    ASSERT_EQ(telescope.makeMap(), 0);
    double sum = 0;
    int coded = 0;
    for (const double weight : telescope.map) {
        sum += weight;
        // Closed places count as well, because the map gives them a tiny weight instead of 0.
        coded += weight != 0;
    }
    EXPECT_GT(coded, 30000);
    // Half of the cells are open, and the 0.25 cm between the shadows of both faces hides half of
    // each: 0.5 * 0.5.
    EXPECT_NEAR(sum / coded, 0.25, 0.002);
}

TEST(Corrections, FollowTheDirection) {
    // The source is 500 cm away and 400 cm up, which makes the cosine 0.8 and its inverse 1.25.
    const double detector[] = {0, 0, 0}, source[] = {300, 0, 400}, above[] = {0, 0, 400};
    maskwt_corrections corrections{};
    corrections.cosine = 1;
    EXPECT_DOUBLE_EQ(maskwtcorrs(detector, source, &corrections), 1.25);
    corrections.forward = 1;
    EXPECT_DOUBLE_EQ(maskwtcorrs(detector, source, &corrections), 0.8);
    corrections.side_corr = 1;  // 0.05 * 4 / 3 of the side, seen at 0.6
    EXPECT_DOUBLE_EQ(maskwtcorrs(detector, source, &corrections), 0.8 * (0.8 + 0.04));
    EXPECT_EQ(maskwtcorrs(detector, above, nullptr), 1);
    // From here the source is 200 cm away instead of 400, and half the distance gives four times
    // the flux.
    const double edge[] = {0, 0, 200};
    corrections = {};
    corrections.forward = corrections.inverse_square = 1;
    EXPECT_DOUBLE_EQ(maskwtcorrs(edge, above, &corrections), 4);
    // The source is level with the detector, so the cosine is 0. The inverse has no value there,
    // and 0 is expected in its place.
    const double level[] = {1, 0, 0};
    corrections = {};
    corrections.cosine = 1;
    EXPECT_EQ(maskwtcorrs(detector, level, &corrections), 0);
}

TEST(Fill, AddsThePartOfEachCellThatIsCovered) {
    // The shapes are added with the weight 2, so the expected numbers are twice the covered part.
    // Cells that a case doesn't list are 0.
    const double size[] = {1, 1}, origin[] = {0, 0};
    const struct {
        const char* name;
        double x[4], y[4];
        float expected[12];  ///< three rows of four cells
    } cases[] = {
        {"four whole cells", {1, 1, 3, 3}, {0, 2, 2, 0}, {0, 2, 2, 0, 0, 2, 2, 0}},
        {"half outside", {-1, -1, 1.5, 1.5}, {-3, 1, 1, -3}, {2, 1}},
        {"in one cell", {2.25, 2.25, 2.75, 2.75}, {1.5, 1.75, 1.75, 1.5}, {0, 0, 0, 0, 0, 0, 0.25}},
        {"a diamond", {1, 2, 3, 2}, {1, 2, 1, 0}, {0, 1, 1, 0, 0, 1, 1, 0}},
        {"a narrow slope", {0, 4, 4, 0}, {0, 1, 1.5, 0.5}, {1, 1, .75, .25, 0, 0, .25, .75}},
        {"beyond the end", {4, 4, 5, 5}, {0, 1, 1, 0}, {}},
    };
    for (const auto& [name, x, y, expected] : cases) {
        float grid[12] = {};
        detbresimg(x, y, grid, 4, 3, size, 2, origin);
        EXPECT_THAT(grid, Pointwise(FloatNear(1e-6), expected)) << name;
        std::ranges::fill(grid, 1);
        dettop_shad(x, y, grid, 4, 3, size, origin);
        // From cells of 1, shading leaves the uncovered part; halving undoes the weight in the
        // expected numbers.
        for (int i = 0; i < 12; ++i) EXPECT_NEAR(grid[i], 1 - expected[i] / 2, 1e-6) << name;
    }
}

TEST(Projection, GivesTheCellsThatAWindowNeeds) {
    Telescope telescope;
    // The number of cells stays the same, so the mask's pointer to them remains valid.
    telescope.cells.assign(telescope.cells.size(), 1);
    std::vector<double> corners(8 * 1000), weights(1000);
    const auto project = [&](int room, double from, double to) {
        return forwmask(telescope.source, &telescope.mask, corners.data(), weights.data(), room,
                        nullptr, from, to, 0.2, 0.3, 0, 0.35);
    };
    // One cell, from 0.25 to 0.75 and from -0.107 to 0.393, holds the whole window. The projection
    // adds one more along each axis against rounding, which makes 2 by 2.
    EXPECT_EQ(project(1000, 0.3, 0.7), 4);
    EXPECT_THAT(
        std::vector(corners.begin(), corners.begin() + 8),
        Pointwise(DoubleNear(1e-4), {0.25, 0.25, 0.75, 0.75, -0.107, 0.393, 0.393, -0.107}));
    // Four cells don't fit into three places, and no room at all is refused at once. A window that
    // the mask doesn't reach, as in the third call, is no error and gives 0.
    EXPECT_EQ(project(3, 0.3, 0.7), -1);
    EXPECT_EQ(project(0, 0.3, 0.7), -1);
    EXPECT_EQ(project(1000, 500, 501), 0);

    // A block of detectors whose plane stands aside.
    const shadow_record block{100, 0, 0.35, 1, 0, 0, 0.42, 0.42, 0.2, 0, 0, 0, 36, 88};
    EXPECT_EQ(forwdettop(telescope.source, &block, corners.data(), 1000, nullptr, 101.1, 101.3, 0.1,
                         0.3, 0.25),
              4);
    EXPECT_THAT(std::vector(corners.begin(), corners.begin() + 8),
                Pointwise(DoubleNear(1e-4), {101., 101., 101.4, 101.4, 0., 0.4, 0.4, 0.}));
}

TEST(Geometry, ReadsWhatItWrote) {
    const auto file = apertureFile();
    int status = 0;
    mask_geometry mask{}, again{};
    detplane_geometry detplane{}, detplaneAgain{};
    ASSERT_EQ(mask_image(file.get(), &mask, &status), 0);
    const std::unique_ptr<int, decltype(&free)> aperture(mask.aperture, free);
    EXPECT_THAT(std::vector(mask.aperture, mask.aperture + 6), ElementsAre(1, -1, 0, 1, 1, -1));
    // The file has no geometry keywords yet, so the values checked below are the defaults.
    mask_readkey(file.get(), &mask, &status);
    detplane_readkey(file.get(), &detplane, &status);
    EXPECT_EQ(mask.nx, 3);
    EXPECT_EQ(mask.corner_x, -121.75);
    EXPECT_EQ(mask.offset_y, 0.143);
    EXPECT_EQ(detplane.origin_y, -36.32);
    mask.euler_z = 1.5;
    detplane.top_z = 0.5;
    // Written twice, to see that the second time replaces the keywords and doesn't repeat the
    // banners counted at the end.
    for (int i = 0; i < 2; ++i) {
        mask_writekey(file.get(), &mask, &status);
        detplane_writekey(file.get(), &detplane, &status);
    }
    // In FITS the centre of the first pixel is at 1. With the reference point there, the corner
    // lies half a cell of 0.5 cm before -121.75, at -122.
    double firstPixel = 1;
    fits_update_key(file.get(), TDOUBLE, "CRPIX1", &firstPixel, nullptr, &status);
    mask_readkey(file.get(), &again, &status);
    detplane_readkey(file.get(), &detplaneAgain, &status);
    EXPECT_EQ(status, 0);
    EXPECT_EQ(again.euler_z, 1.5);
    EXPECT_EQ(again.corner_x, -122);
    EXPECT_EQ(detplaneAgain.top_z, 0.5);
    int count = 0, banners = 0;
    fits_get_hdrspace(file.get(), &count, nullptr, &status);
    // CFITSIO numbers header records from 1.
    for (int i = 1; i <= count; ++i) {
        char card[FLEN_CARD];
        fits_read_record(file.get(), i, card, &status);
        banners += std::string(card).find("Orientation") != std::string::npos;
    }
    EXPECT_EQ(banners, 2);
}

TEST(Geometry, NeedsAnApertureWithoutHoles) {
    const ScratchFolder folder;
    // NaN stands for an undefined pixel in a FITS image of floating-point numbers.
    writeFits(folder / "aperture.fits", {FitsTable::image("", {{1, NAN}, {0, 1}})});
    fitsfile* file = nullptr;
    int status = 0;
    fits_open_file(&file, (folder / "aperture.fits").c_str(), READONLY, &status);
    const std::unique_ptr<fitsfile, Closer> owner(file);
    mask_geometry mask{};
    EXPECT_EQ(mask_image(file, &mask, &status), VALUE_UNDEFINED);
    // After the error there must be nothing left for the caller to free.
    EXPECT_EQ(mask.aperture, nullptr);
}

TEST(SourcePosition, BecomesAVector) {
    const double z = std::sqrt(0.5);
    const struct {
        const char* type;
        double v[3], angles[2], expected[3];
    } cases[] = {
        {"Cartesian", {1, 2, 2}, {}, {1, 2, 2}},  {"unit", {0, 0, 1000}, {}, {0, 0, 1000}},
        {"unit", {0.6, 0, 0}, {}, {0.6, 0, 0.8}}, {"fswlonlat", {0, 0, 0}, {90, 45}, {0, -z, z}},
        {"SKY", {0, 0, 50}, {90, 45}, {0, z, z}}, {"tanxyz", {1, 0, 10}, {}, {10, 0, 10}},
    };
    for (const auto& [type, v, angles, expected] : cases) {
        double vector[3], distance = 0;
        // The conversion overwrites its input, so it gets a copy of the constant case.
        std::copy_n(v, 3, vector);
        EXPECT_EQ(znq_coordver(znq_coordtype(type, nullptr), vector, angles, &distance), 0);
        EXPECT_THAT(vector, Pointwise(DoubleNear(1e-12), expected)) << type;
        EXPECT_DOUBLE_EQ(distance, std::hypot(expected[0], expected[1], expected[2])) << type;
    }
    // 0.36 + 0.6561 is just above 1. The angles may be null here, since this type doesn't read
    // them.
    double outside[] = {0.6, 0.81, 0}, distance = 0;
    testing::internal::CaptureStderr();
    EXPECT_EQ(znq_coordver(2, outside, nullptr, &distance), -1);
    EXPECT_EQ(testing::internal::GetCapturedStderr(),
              "Using 'unit' coordinates, ux^2 + uy^2 must not\nexceed unity.\n");
    char name[16];
    EXPECT_EQ(znq_coordtype("GRMClonlat", name), 4);
    EXPECT_STREQ(name, "grmclonlat");
    // Too short to match. The buffer still holds the name found before, so the empty string shows
    // that a failed search clears it.
    EXPECT_EQ(znq_coordtype("ta", name), 0);
    EXPECT_STREQ(name, "");
}

TEST(DetectorMask, HasTheGoodPixels) {
    const ScratchFolder folder;
    // The keyword takes precedence over the argument 1 that pixels() passes: here the fives are
    // good, in the plain file the ones.
    writeFits(folder / "own.fits",
              {FitsTable::image("", {{0, 1, 5}, {5, 1, 1}}).key("GOODVAL", 5)});
    writeFits(folder / "plain.fits", {FitsTable::image("", {{0, 1, 5}, {5, 1, 1}})});
    const auto pixels = [&](const std::string& name) {
        long sizes[2] = {};
        int status = 0;
        const std::unique_ptr<int, decltype(&free)> image(
            read_detmask((folder / name).c_str(), sizes, 1, &status), free);
        EXPECT_EQ(status, 0);
        return std::vector(image.get(), image.get() + sizes[0] * sizes[1]);
    };
    EXPECT_THAT(pixels("own.fits"), ElementsAreArray({0, 0, 1, 1, 0, 0}));
    EXPECT_THAT(pixels("plain.fits"), ElementsAreArray({0, 1, 0, 0, 1, 1}));

    fitsfile* file = nullptr;
    int status = 0;
    long size = 4, sizes[2] = {}, cube[] = {3, 2, 2};
    // The remaining six values are 0 and form the second plane, which the result must leave out.
    int values[12] = {0, 1, 5, 5, 1, 1};
    fits_create_file(&file, (folder / "cube.fits").c_str(), &status);
    fits_create_img(file, 32, 3, cube, &status);
    fits_write_img(file, TINT, 1, 12, values, &status);
    fits_close_file(file, &status);
    EXPECT_THAT(pixels("cube.fits"), ElementsAreArray({0, 1, 0, 0, 1, 1})) << "the first plane";

    // An image with a single axis has no rows and columns, so reading it must fail with a null
    // pointer.
    fits_create_file(&file, (folder / "line.fits").c_str(), &status);
    fits_create_img(file, 32, 1, &size, &status);
    fits_close_file(file, &status);
    EXPECT_EQ(read_detmask((folder / "line.fits").c_str(), sizes, 1, &status), nullptr);
    EXPECT_EQ(status, 320);
    // The status must be cleared, or the next read would return the old error at once.
    status = 0;
    // This changes a file that a check above reads whole, so it has to come after that check.
    // Reading then meets the end of the file, and the result must be null instead of an image
    // filled in part.
    promiseRows(folder / "own.fits");
    EXPECT_EQ(read_detmask((folder / "own.fits").c_str(), sizes, 1, &status), nullptr);
    EXPECT_EQ(status, END_OF_FILE);
}
