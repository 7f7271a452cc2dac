/*
 * Checks how plinvar::readRegion turns region text into shapes, or refuses it. The fixture writes
 * each text to a scratch file and has it read, either without an image, for shapes in pixels, or
 * with one that places celestial positions on pixels. Tables of cases drive the tests: shapes are
 * compared by type and parameters, errors by a part of their message.
 */
#include "regionreader.h"

#include <gmock/gmock.h>

#include <stdexcept>

#include "testing/scratchfolder.h"

using plinvar::Shape;
using testing::DoubleNear;
using testing::HasSubstr;
using testing::Pointwise;

namespace {

struct RegionReader : testing::Test {
    // Overwrites the same file for each case, so that nothing of the case before is left. Without
    // sky, celestial coordinates can't be placed and have to be refused.
    std::vector<Shape> read(const std::string& text, const plinvar::SkyImage* sky = nullptr) {
        writeText(folder / "in.reg", text);
        return plinvar::readRegion(folder / "in.reg", sky);
    }
    /// Pixels of a tenth of a degree about (180, 0), turned by 90 degrees.
    const plinvar::SkyImage image{180, 0, 100, 100, 0.1, 90};
    ScratchFolder folder;
};

// Pointwise compares the lengths too, so a missing or surplus angle fails like a wrong one. The
// tolerance lets the tables round, as in 2.8284 for the square root of 8.
void expectShape(const Shape& shape, RgnShapeType type, const std::vector<double>& parameters,
                 const std::string& text) {
    EXPECT_EQ(shape.type, type) << text;
    EXPECT_THAT(shape.parameters, Pointwise(DoubleNear(1e-4), parameters)) << text;
}

TEST_F(RegionReader, TakesShapesInPixels) {
    // Angles left out are filled in: 0 for the ellipse of four numbers, the first angle again for
    // the one of seven. A rectangle turns from two corners into centre, sides and angle. Corners
    // (3,1) and (3,5) are 4 apart, so at 45 degrees each side is 4 times the cosine of 45 degrees,
    // 2.8284.
    const struct {
        std::string text;
        RgnShapeType type;
        std::vector<double> parameters;
    } cases[] = {
        {"circle(100,200,20)", circle_rgn, {100, 200, 20}},
        {"# Region file\n# format: pixel\nglobal color=red\n\nphysical\n Circle (1, 2, 3) # text\n",
         circle_rgn,
         {1, 2, 3}},
        {"IMAGE;ellipse(1,2,3,4)\n", ellipse_rgn, {1, 2, 3, 4, 0}},
        {"ellipse(1,2,3,4,5,6,30)\n", elliptannulus_rgn, {1, 2, 3, 4, 5, 6, 30, 30}},
        {"box(1,2,3,4,5,6,30,40)\n", boxannulus_rgn, {1, 2, 3, 4, 5, 6, 30, 40}},
        {"rectangle(1,2,5,4)\n", rectangle_rgn, {3, 3, 4, 2, 0}},
        {"rectangle(3,1,3,5,45)\n", rectangle_rgn, {3, 3, 2.8284, 2.8284, 45}},
        {"pie(1,2,30,60)\n", sector_rgn, {1, 2, 30, 60}},
        {"epanda(1,2,0,90,1,2,3,4,5,1)\n", epanda_rgn, {1, 2, 0, 90, 1, 2, 3, 4, 5, 1, 0}},
        {"polygon(1,2,3,4,5,6)\n", poly_rgn, {1, 2, 3, 4, 5, 6}},
    };
    for (const auto& [text, type, parameters] : cases) {
        const std::vector<Shape> shapes = read(text);
        // ASSERT_EQ leaves the test at once, so shapes[0] isn't touched when nothing was read.
        ASSERT_EQ(shapes.size(), 1U) << text;
        expectShape(shapes[0], type, parameters, text);
    }
    const std::vector<Shape> two = read("+point(1,2) - box(3,4,5,6)\n");
    ASSERT_EQ(two.size(), 2U);
    EXPECT_FALSE(two[0].isExcluded);
    EXPECT_TRUE(two[1].isExcluded);
}

/// North is turned by 90 degrees, so that x runs to the south.
TEST_F(RegionReader, PutsShapesOfTheSkyOnTheImage) {
    // A pixel is 0.1 degrees, so a declination of 0.1 lowers x from 100 to 99, and 24 seconds of
    // right ascension, also 0.1 degrees, lower y to 99. The text -0:06 must keep its sign though
    // its degrees are zero. Sizes stay in degrees, while angles gain the image's 90: 20 becomes
    // 110.
    const struct {
        std::string text;
        RgnShapeType type;
        std::vector<double> parameters;
    } cases[] = {
        {"fk5;circle(180,0.1,0.01)\n", circle_rgn, {99, 100, 0.01}},
        {"circle(180d,0.1d,30d)\n", circle_rgn, {99, 100, 30}},
        {"fk5\ncircle(12:00:00,+00:06:00,30\")\n", circle_rgn, {99, 100, 30. / 3600}},
        {"circle(12:00,-0:06,3')\n", circle_rgn, {101, 100, 0.05}},
        {"circle(12:00:24,0.25,1)\n", circle_rgn, {97.5, 99, 1}},
        {"circle(12h00m24s,-0d15m,1)\n", circle_rgn, {102.5, 99, 1}},
        {"fk5;circle(539.9,0.25,1)\n", circle_rgn, {97.5, 101, 1}},
        {"# format: degree\nbox(180,0,3,4,20)\n", box_rgn, {100, 100, 3, 4, 110}},
        {"icrs;rectangle(179.9,-0.2,180.1,0.2)\n", rectangle_rgn, {100, 100, 0.2, 0.4, 90}},
        {"icrs;rectangle(179.9,0,180.1,0,45)\n", rectangle_rgn, {100, 100, 0.14142, 0.14142, 135}},
        {"icrs;pie(180,0,10,20)\n", sector_rgn, {100, 100, 100, 110}},
    };
    for (const auto& [text, type, parameters] : cases) {
        const std::vector<Shape> shapes = read(text, &image);
        ASSERT_EQ(shapes.size(), 1U) << text;
        expectShape(shapes[0], type, parameters, text);
    }
}

TEST_F(RegionReader, SaysWhatIsWrong) {
    const struct {
        std::string text;
        bool isOnSky;
        const char* message;
    } cases[] = {
        {"", false, "holds no shapes"},
        {"# nothing\nphysical\n", false, "holds no shapes"},
        {"circle(1,2,3)\ncircle(1,2)\n", false, "line 2: Wrong number of parameters"},
        {"ellipse(1,2,3)\n", false, "Wrong number of parameters found for region ellipse"},
        {"polygon(1,2,3,4,5)\n", false, "Wrong number of parameters"},
        {"disc(1,2,3)\n", false, "Unrecognized region found in region file: disc"},
        {"disc\n", false, "Unrecognized region found in region file: disc"},
        {"(1,2,3)\n", false, "Error reading Region file"},
        {"circle((1,2,3)\n", false, "Error reading Region file"},
        {"circle(1,2\n,3)\n", false, "Error reading Region file"},
        {"circle(1,two,3)\n", false, "'two' is no number"},
        {"circle(1,2,3)\n# format: degree\n", false, "after reading 1 or more shapes"},
        {"# format: furlongs\n", false, "Unknown format code"},
        {"galactic;circle(1,2,3)\n", false, "Galactic region coordinates not supported"},
        {"fk5;circle(1,2,3)\n", false, "WCS information needed"},
        {"circle(1,2,3\")\n", false, "an angle"},
        {"circle(1,2,3)\n", true, "in pixels, but startsys is RADEC"},
        {"fk5;circle(180,34m24s,1)\n", true, "'34m24s' is no angle"},
        {"fk5;circle(180,0 6,1)\n", true, "'0 6' is no angle"},
        {"fk5;circle(0,0,1)\n", true, "Error converting region to pixel coordinates."},
    };
    // The try block is the whole body of the loop, so an expected error ends only its own case and
    // the next one still runs.
    for (const auto& [text, isOnSky, message] : cases) try {
            read(text, isOnSky ? &image : nullptr);
            ADD_FAILURE() << text;
        } catch (const std::runtime_error& error) {
            EXPECT_THAT(error.what(), HasSubstr(message)) << text;
        }
}

}  // namespace
