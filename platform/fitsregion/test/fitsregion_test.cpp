// The declarations must fit the installed library, which nothing else checks.

#include "fitsregion.h"

#include <gmock/gmock.h>

#include <cstdlib>

#include "testing/scratchfolder.h"

using testing::ElementsAre;

namespace {

// Owns one region at a time: whatever a test leaves in region, read from a file or built by hand,
// is freed when the test ends.
struct FitsRegion : testing::Test {
    ~FitsRegion() { fits_free_region(region); }

    // Returns CFITSIO's status, 0 for success. An earlier region is freed first because the call
    // overwrites the pointer, and region is null in between so that a failed read leaves nothing
    // to be freed twice.
    int read(const std::string& text, WCSdata* wcs = nullptr) {
        if (region) fits_free_region(region);
        region = nullptr;
        writeText(folder / "file.reg", text);
        int status = 0;
        return fits_read_rgnfile((folder / "file.reg").c_str(), wcs, &region, &status);
    }

    const ScratchFolder folder;
    SAORegion* region = nullptr;
};

// Nothing checks the number of parameters against the fixed array they go into. fits_setup_shape
// comes last, since it derives values such as sinT and cosT from them.
void setShape(RgnShape& shape, char sign, RgnShapeType type,
              const std::vector<double>& parameters) {
    shape.sign = sign;
    shape.shape = type;
    std::copy(parameters.begin(), parameters.end(), shape.param.gen.p);
    fits_setup_shape(&shape);
}

}  // namespace

TEST_F(FitsRegion, ReadsEachShapeWithItsParameters) {
    // The last parameter shows that the whole list was taken in order. It is counted from 0:
    // circle(5,6,2) has its radius 2 at place 2.
    const struct {
        const char* text;
        RgnShapeType shape;
        int last;  ///< place of the last parameter
        double lastValue;
    } cases[] = {
        {"point(5,6)", point_rgn, 1, 6},
        {"line(1,2,3,4)", line_rgn, 3, 4},
        {"circle(5,6,2)", circle_rgn, 2, 2},
        {"annulus(5,6,2,3)", annulus_rgn, 3, 3},
        {"ellipse(5,6,2,3,30)", ellipse_rgn, 4, 30},
        {"ellipse(5,6,2,3,4,6,30,31)", elliptannulus_rgn, 7, 31},
        {"box(5,6,2,3,30)", box_rgn, 4, 30},
        {"box(5,6,2,3,4,6,30,31)", boxannulus_rgn, 7, 31},
        {"rectangle(1,2,3,4,5)", rectangle_rgn, 4, 5},
        {"diamond(5,6,2,3,30)", diamond_rgn, 4, 30},
        {"pie(5,6,10,20)", sector_rgn, 3, 20},
        {"panda(5,6,10,20,1,2,3,1)", panda_rgn, 7, 1},
        {"epanda(5,6,10,20,1,2,3,4,5,1,7)", epanda_rgn, 10, 7},
        {"bpanda(5,6,10,20,1,2,3,4,5,1,8)", bpanda_rgn, 10, 8},
    };
    for (const auto& [text, shape, last, lastValue] : cases) {
        // The minus makes each shape an exclusion, which is why a sign of 0 is expected below.
        ASSERT_EQ(read(std::string("image\n-") + text + "\n"), 0) << text;
        ASSERT_GE(region->nShapes, 1);
        // A region that begins with an exclusion gets everything as its first shape.
        const RgnShape& found = region->Shapes[region->nShapes - 1];
        EXPECT_EQ(found.sign, 0) << text;
        EXPECT_EQ(found.shape, shape) << text;
        EXPECT_EQ(found.param.gen.p[last], lastValue) << text;
    }
}

TEST_F(FitsRegion, ReadsPolygonsAndPlacesOnTheSky) {
    // Pixel (50,50) lies at 83, 22 degrees and a pixel is 0.01 degrees wide. So the circle's
    // centre becomes 50 and its radius of 180", 0.05 degrees, becomes 5 pixels.
    WCSdata wcs{1, 83, 22, 50, 50, -0.01, 0.01, 0, "-TAN"};
    ASSERT_EQ(read("image;polygon(1,1,9,1,9,7)\nfk5;circle(83.0,22.0,180\")\n", &wcs), 0);
    ASSERT_EQ(region->nShapes, 2);
    const RgnShape& polygon = region->Shapes[0];
    EXPECT_EQ(polygon.shape, poly_rgn);
    // nPts counts coordinates, not corners: three corners give 6.
    EXPECT_THAT(std::vector<double>(polygon.param.poly.Pts,
                                    polygon.param.poly.Pts + polygon.param.poly.nPts),
                ElementsAre(1, 1, 9, 1, 9, 7));
    EXPECT_THAT((std::vector<double>{polygon.xmin, polygon.xmax, polygon.ymin, polygon.ymax}),
                ElementsAre(1, 9, 1, 7));
    const auto& circle = region->Shapes[1].param.gen;
    EXPECT_NEAR(circle.p[0], 50, 1e-6);
    EXPECT_NEAR(circle.p[2], 5, 1e-3);
    EXPECT_EQ(region->wcs.yrefval, 22);
    EXPECT_STREQ(region->wcs.type, "-TAN");
}

TEST_F(FitsRegion, TestsShapesThatAProgramMakes) {
    // Allocated with calloc because fits_free_region releases both blocks with free.
    region = static_cast<SAORegion*>(std::calloc(1, sizeof(SAORegion)));
    region->nShapes = 2;
    region->Shapes = static_cast<RgnShape*>(std::calloc(2, sizeof(RgnShape)));
    // Turned by 90 degrees, the box of 8 by 2 covers x from 9 to 11 and y from 6 to 14. The circle
    // cuts out y from 11 to 13 at x = 10, so 13.5 is inside again and 15 is beyond the box.
    setShape(region->Shapes[0], 1, box_rgn, {10, 10, 8, 2, 90});
    setShape(region->Shapes[1], 0, circle_rgn, {10, 12, 1});
    // Needs the signs and shapes set above: it puts an exclusion into the component of the shape
    // it cuts.
    fits_set_region_components(region);
    EXPECT_NEAR(region->Shapes[0].param.gen.sinT, 1, 1e-12);
    EXPECT_NEAR(region->Shapes[0].param.gen.cosT, 0, 1e-12);
    EXPECT_EQ(region->Shapes[0].comp, region->Shapes[1].comp);
    const struct {
        double x, y;
        bool inside;
    } cases[] = {
        {10, 7, true}, {13, 10, false}, {10, 12, false}, {10, 13.5, true}, {10, 15, false}};
    for (const auto& [x, y, inside] : cases)
        EXPECT_EQ(fits_in_region(x, y, region) != 0, inside) << x << "," << y;
}
