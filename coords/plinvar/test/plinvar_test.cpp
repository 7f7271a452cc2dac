/*
 * Runs the plinvar tool on test definitions and compares what it prints, writes and leaves in its
 * parameter file. The fixture supplies a default pointing and two helpers: convert returns the
 * point that a run has printed, and convertRegion writes in.reg, runs the tool and returns what
 * out.reg holds beside comment lines. Many of the expected numbers can be worked out by hand.
 * RegionsHoldTheSamePlacesAsBefore instead lets CFITSIO read the region before and after and
 * compares which places each one holds.
 */
#include <gmock/gmock.h>

#include <array>
#include <cmath>
#include <sstream>

#include "fitsregion/fitsregion.h"
#include "testdata/definition.h"
#include "testing/tooltest.h"

using testing::AllOf;
using testing::DoubleNear;
using testing::HasSubstr;
using testing::Not;
using testing::Pointwise;

namespace {

struct Plinvar : ToolTest {
    // The '!' lets a further run in the same test write over out.reg. Without it an existing file
    // is an error, as SaysWhatIsWrong shows.
    Plinvar()
        : ToolTest("plinvar", {"instrume=ZRP", "teldeffile=zrp.teldef", "outfile=!out.reg", "ra=80",
                               "dec=0", "roll=0"}) {
        writeDefinitions(folder.path());
    }

    /// A point's way, and what has become of it.
    std::vector<double> convert(const std::string& input, const std::string& from,
                                const std::string& to,
                                const std::vector<std::string>& others = {}) const {
        std::vector<std::string> changes{"input=" + input, "startsys=" + from, "stopsys=" + to};
        changes.insert(changes.end(), others.begin(), others.end());
        const ProgramResult result = run(changes);
        const std::string label = "OUTX OUTY=";
        const size_t place = result.out.find(label);
        EXPECT_EQ(result.status, 0) << result.err;
        // A run may succeed and still print no point, when the place has no counterpart. The empty
        // vector stands for that.
        if (place == std::string::npos) return {};
        std::vector<double> values(2);
        std::istringstream(result.out.substr(place + label.size())) >> values[0] >> values[1];
        return values;
    }
    /// A region's way: the lines behind the comments.
    std::string convertRegion(const std::string& text, const std::string& from,
                              const std::string& to,
                              const std::vector<std::string>& others = {}) const {
        // This file and out.reg stay in the folder, so a test can read both again after the call.
        writeText(folder / "in.reg", text);
        std::vector<std::string> changes{"input=in.reg", "startsys=" + from, "stopsys=" + to};
        changes.insert(changes.end(), others.begin(), others.end());
        const ProgramResult result = run(changes);
        EXPECT_EQ(result.status, 0) << result.err;
        std::string lines;
        // Only lines that begin with '#' are dropped; a remark behind a shape, such as "# line=0
        // 0", stays in the result.
        std::istringstream file(readText(folder / "out.reg"));
        for (std::string line; std::getline(file, line);)
            if (!line.starts_with('#')) lines += line + "\n";
        return lines;
    }

    const std::vector<std::string> calorimeter{"instrume=qmv", "teldeffile=qmv.teldef"};
    const std::vector<std::string> imager{"instrume=jvd1", "teldeffile=jvd1.teldef"};
};

/// 100 pixels of 0.05 mm, 5600 mm from the mirrors.
const double hundredPixels = std::atan(5.0 / 5600) * 180 / M_PI;

TEST_F(Plinvar, ConvertsPoints) {
    // FOC goes to RADEC by the actual pointing, SKY by the nominal one. So 100 pixels beside the
    // middle of FOC lie north of 80,0, while the middle of SKY is at 80.1,0.05.
    const std::vector<std::string> turned{"roll=90", "ranom=80.1", "decnom=0.05", "rollnom=77"};
    const struct {
        const char *input, *from, *to;
        std::vector<std::string> others;
        std::vector<double> expected;
    } cases[] = {
        {"17,520", "raw", "foc", {}, {165, 272}},
        {"300,400", "RAW", "FOC", {"multisegpar=1,1", "winoffsety=100"}, {1147, 292}},
        {"1147,292", "FOC", "lowest", {"multisegpar=1,1", "winoffsety=100"}, {300, 400}},
        // x runs to the west; a roll of 90 degrees takes it north.
        {"900.5,800.5", "foc", "radec", {}, {80 - hundredPixels, 0}},
        {"900.5,800.5", "foc", "radec", turned, {80, hundredPixels}},
        {"80,0.0511569459", "radec", "foc", turned, {900.5, 800.5}},
        {"80.1,0.05", "radec", "sky", turned, {800.5, 800.5}},
        {"800.5,800.5", "highest", "radec", turned, {80.1, 0.05}},
        {"670.5,650.5", "det", "telxy", {}, {1, 0}},
        {"1,0", "telxy", "foc", {}, {670.5 + 147, 650.5 + 152}},
        // An arcminute is 32.5795 pixels.
        {"617.9205,650.5", "optcoord", "telpol", {}, {1, 0}},
        {"1,90", "telpol", "foc", {}, {797.5, 769.9205}},
    };
    // One tolerance serves pixels, millimetres and degrees. A pixel is 0.00051 degrees wide, so
    // 2e-4 is still less than half a pixel on the sky.
    for (const auto& [input, from, to, others, expected] : cases)
        EXPECT_THAT(convert(input, from, to, others), Pointwise(DoubleNear(2e-4), expected))
            << from << " " << input << " to " << to;
}

TEST_F(Plinvar, WrapsAzimuthsOfATurnedTelescope) {
    Definition definition = ccdDefinition();
    // The point lies 32.5795 pixels, an arcminute, from the axis, in the direction that has
    // azimuth 0 without a rotation. With 30 degrees it comes to -30, which must be given as 330.
    definition[0].key("OPT_ROTD", 30.0);
    writeFits(folder / "zrp.teldef", definition);
    EXPECT_THAT(convert("617.9205,650.5", "det", "telpol"),
                Pointwise(DoubleNear(1e-4), {1.0, 330.0}));
    EXPECT_THAT(convert("1,330", "telpol", "det"), Pointwise(DoubleNear(1e-4), {617.9205, 650.5}));
}

TEST_F(Plinvar, KnowsPixelsByTheirNumbers) {
    // Numbers run along x, six to a row, beginning at 2,2 in ACT: the number is 6 * (y - 2) + x -
    // 2. So 0 is the pixel 2,2, and 0x23, which is 35, is 7,7. DET has y mirrored, which makes
    // that one 7,2.
    EXPECT_THAT(convert("0", "raw", "act", calorimeter), Pointwise(DoubleNear(1e-9), {2.0, 2.0}));
    EXPECT_THAT(convert("0x23", "raw", "det", calorimeter),
                Pointwise(DoubleNear(1e-9), {7.0, 2.0}));
    EXPECT_THAT(convert("7,7", "act", "raw", calorimeter), Pointwise(DoubleNear(0), {35.0, 0.0}));
}

TEST_F(Plinvar, LeavesItsResultInTheParameterFile) {
    convert("17,520", "raw", "det");
    EXPECT_THAT(readText(folder / "plinvar.par"),
                AllOf(HasSubstr("outx,r,hl,18,"), HasSubstr("outy,r,hl,120,")));
    // The first pixel is at 2,2, so 1,1 is none. The run ends with status 0 all the same, and the
    // parameter gets a number that stands for no place.
    EXPECT_THAT(convert("1,1", "act", "raw", calorimeter), testing::IsEmpty())
        << "beside the pixels";
    EXPECT_THAT(readText(folder / "plinvar.par"), HasSubstr("outx,r,hl,-9.1191291391491e-36,"));
    // An unknown system stops the run before there is a result, and the parameter then holds
    // INDEF, not the number of the run before.
    run({"input=1,1", "startsys=raw", "stopsys=moon"});
    EXPECT_THAT(readText(folder / "plinvar.par"), HasSubstr("outx,r,hl,INDEF,"));
}

// In the mirrored rows y = 200 becomes 641 - 200 = 441 and an angle of 30 becomes -30, written as
// 330; mirrored in x it becomes 180 - 30 = 150. A mirrored sector also swaps its ends: 45.7 to 90
// becomes 270 to 314.3.
TEST_F(Plinvar, ConvertsShapes) {
    const std::vector<std::string> upperLeft{"multisegpar=2"};
    // The rectangle of 4 by 2 about 128.5,128.5 becomes one of 8 by 4 about 256.5,256.5, turned by
    // 22.5 degrees. From its centre a corner is 4 cos - 2 sin = 2.930 away in x and 4 sin + 2 cos
    // = 3.378 in y, which gives 253.570,253.122 and 259.430,259.878.
    const struct {
        const char *what, *text, *from, *to;
        std::vector<std::string> others;
        const char* expected;
    } cases[] = {
        {"mirrored in y",
         "ellipse(100,200,8,4,30)",
         "act",
         "det",
         {},
         "+ellipse(100.00000000,441.00000000,8.00000000,4.00000000,330.00000000)"},
        {"mirrored in x", "-box(100,200,8,4,30)", "act", "det", upperLeft,
         "-box(541.00000000,860.00000000,8.00000000,4.00000000,150.00000000)"},
        {"turned by 22.5 degrees, with smaller pixels", "rectangle(126.5,127.5,130.5,129.5)", "det",
         "foc", imager,
         "+rectangle(253.56984873,253.12150721,259.43015127,259.87849279,22.50000000)"},
        {"both angles of an annulus", "ellipse(128.5,128.5,1,2,3,4,10,20)", "det", "foc", imager,
         "+ellipse(256.50000000,256.50000000,2.00000000,4.00000000,6.00000000,8.00000000,"
         "32.50000000,42.50000000)"},
        {"a sector in a mirror",
         "pie(100,200,45.7,90)",
         "act",
         "det",
         {},
         "+sector(100.00000000,441.00000000,270.00000000,314.30000000)"},
        {"a whole ring, which CFITSIO doesn't take from an angle to itself",
         "panda(1,2,0,360,4,5,6,1)",
         "det",
         "foc",
         {},
         "+panda(148.00000000,154.00000000,0.00000000,359.99999998,4,5.00000000,6.00000000,1)"},
        {"a line",
         "line(1,2,3,4)",
         "det",
         "foc",
         {},
         "+line(148.00000000,154.00000000,150.00000000,156.00000000) # line=0 0"},
        {"a point",
         "point(10,20)",
         "det",
         "foc",
         {},
         "+point(157.00000000,172.00000000) # point=circle"},
        {"a polygon",
         "polygon(1,1,3,1,3,3,2,4,1,3)",
         "det",
         "foc",
         {},
         "+polygon(148.00000000,153.00000000,150.00000000,153.00000000,150.00000000,155.00000000,"
         "149.00000000,156.00000000,148.00000000,155.00000000)"},
        {"mm about the optical axis",
         "circle(650.5,670.5,10)",
         "det",
         "telxy",
         {},
         "+circle(0.00000000,1.00000000,0.50000000)"},
    };
    for (const auto& [what, text, from, to, others, expected] : cases) {
        // The whole text is compared, so a change to the sign, the digits or the remarks that the
        // writer puts out shows here too.
        EXPECT_EQ(convertRegion(text, from, to, others),
                  "physical\n" + std::string(expected) + "\n")
            << what;
    }
}

using Place = std::array<double, 2>;

/// A region file as CFITSIO, and so many programs, takes it.
struct ReadRegion {
    // The projection comes as a copy because CFITSIO wants a pointer that isn't const. One whose
    // first member is 0 means that there is none.
    ReadRegion(const std::string& path, WCSdata sky) {
        int status = 0;
        EXPECT_EQ(fits_read_rgnfile(path.c_str(), &sky, &region, &status), 0) << readText(path);
    }
    // Frees what fits_read_rgnfile has allocated. Objects must not be copied, as each copy would
    // free the same region.
    ~ReadRegion() {
        if (region) fits_free_region(region);
    }
    // A region that couldn't be read holds nothing; the constructor has reported it by then.
    bool holds(const Place& place) const {
        return region && fits_in_region(place[0], place[1], region) != 0;
    }

    SAORegion* region = nullptr;
};

/// The imager's FOC is turned by 22.5 degrees about the middle, with pixels half as large.
Place onTurnedPlane(const Place& place) {
    // For 130.5,128.5 x is 4 and y is 0, which leads to 260.196,258.031.
    const double sine = std::sin(M_PI / 8), cosine = std::cos(M_PI / 8);
    const double x = 2 * (place[0] - 128.5), y = 2 * (place[1] - 128.5);
    return {256.5 + cosine * x - sine * y, 256.5 + sine * x + cosine * y};
}

TEST_F(Plinvar, RegionsHoldTheSamePlacesAsBefore) {
    const double pixel = 0.05 / 5600 * 180 / M_PI;
    // This describes the SKY system to CFITSIO: a nominal roll of 50 degrees is a rotation of -50,
    // and right ascension runs against x, hence -pixel.
    const WCSdata none{}, sky{1, 80, 0, 800.5, 800.5, -pixel, pixel, -50, "-TAN"};
    // Each route tells by convert where a place of the first system lies in the pixels in which
    // the written file is examined. For RADEC that is the same place, since CFITSIO brings the
    // file's degrees back to SKY pixels by the projection given here.
    const struct {
        const char *from, *to;
        std::vector<std::string> others;
        Place (*convert)(const Place&);
        WCSdata coordinates;
    } routes[] = {
        {"det", "foc", imager, onTurnedPlane, none},
        {"act",
         "det",
         {},
         [](const Place& place) { return Place{place[0], 641 - place[1]}; },
         none},
        {"sky", "radec", {"rollnom=50"}, [](const Place& place) { return place; }, sky},
    };
    // The shapes lie beside 128.5,128.5, about which FOC is turned, so a wrong position shows as
    // well as a wrong angle. The sectors that start at 320.3 or -20.3 pass over 0.
    for (const char* shape : {
             "circle(128,129,9)",
             "annulus(128,129,4,9)",
             "ellipse(128,129,9,4,30)",
             "ellipse(128,129,4,2,9,4,30)",
             "box(128,129,15,7,30)",
             "box(128,129,7,3,15,7,30)",
             "rectangle(120,125,140,130,30)",
             "diamond(128,129,15,7,30)",
             "polygon(120,120,135,124,130,138)",
             "pie(128,129,20.3,75.6)",
             "pie(128,129,320.3,75.6)",
             "panda(128,129,20.3,175.6,3,4,9,2)",
             "epanda(128,129,20.3,175.6,3,4,2,12,6,2,30)",
             "bpanda(128,129,-20.3,75.6,3,4,2,18,12,2,30)",
         })
        for (const auto& [from, to, others, convert, coordinates] : routes) {
            convertRegion(shape + std::string("\n"), from, to, others);
            // Both files are in pixels or carry their own system, so the input is read without a
            // projection and only the output may need one.
            const ReadRegion there(folder / "in.reg", none);
            const ReadRegion converted(folder / "out.reg", coordinates);
            int inside = 0, different = 0;
            // These are 43 by 43 places, 0.7 pixels apart.
            for (double x = 115; x < 145; x += 0.7)
                for (double y = 115; y < 145; y += 0.7) {
                    inside += there.holds({x, y});
                    different += there.holds({x, y}) != converted.holds(convert({x, y}));
                }
            // Two empty regions would agree everywhere, so enough places must lie inside for the
            // comparison to tell something.
            EXPECT_GT(inside, 50) << shape;
            EXPECT_EQ(different, 0) << shape << " from " << from << " to " << to;
        }
}

/// The numbers between the brackets of a region's only shape.
std::vector<double> numbersOf(std::string region) {
    // Cutting off all up to the bracket also keeps the 5 of "fk5" from being read as a number.
    region = region.substr(region.find('(') + 1);
    // The 'd' is the unit behind lengths on the sky. With blanks instead the stream reads on until
    // the closing bracket stops it.
    for (char& letter : region)
        if (letter == ',' || letter == 'd') letter = ' ';
    std::istringstream stream(region);
    std::vector<double> numbers;
    for (double number; stream >> number;) numbers.push_back(number);
    return numbers;
}

TEST_F(Plinvar, ConvertsShapesOnTheSky) {
    // FOC follows the actual roll of 20 degrees and SKY the nominal one of 50. An angle of 10 on
    // the sky is therefore 350 in FOC and 320 in SKY.
    const std::vector<std::string> turned{"roll=20", "rollnom=50"};
    const double pixel = 0.05 / 5600 * 180 / M_PI;
    // The default roll is 0, so the angle stays 10, and lengths of 1 to 4 pixels become multiples
    // of 0.00051157 degrees.
    EXPECT_EQ(
        convertRegion("ellipse(800.5,800.5,1,2,3,4,10)", "sky", "radec"),
        "fk5\n+ellipse(80.00000000,0.00000000,0.00051157d,0.00102314d,0.00153471d,0.00204628d,"
        "10.00000000)\n")
        << "with units, and one angle for both rings";
    EXPECT_THAT(numbersOf(convertRegion("fk5;box(80,0,0.01,0.02,10)\n", "radec", "sky", turned)),
                Pointwise(DoubleNear(1e-5), {800.5, 800.5, 0.01 / pixel, 0.02 / pixel, 320.0}));
    for (const char* shape :
         {"box(80.05,0.1,0.01,0.02,10)", "rectangle(80.01,0.1,80.03,0.14,10)"}) {
        const std::string there =
            convertRegion(std::string("fk5;") + shape, "radec", "foc", turned);
        EXPECT_THAT(there, HasSubstr("physical\n"));
        EXPECT_NEAR(numbersOf(there)[4], 350, 0.01) << "the telescope's roll is 20 degrees";
        // The text begins with "physical", so the way back is read in pixels and must lead to the
        // numbers of the start.
        const std::string back = convertRegion(there, "foc", "radec", turned);
        EXPECT_THAT(back, HasSubstr("fk5\n"));
        EXPECT_THAT(numbersOf(back), Pointwise(DoubleNear(2e-5), numbersOf(shape))) << shape;
    }
    for (const char* shape : {"pie(80,0,60,150)", "panda(80,0,60,150,3,0.01,0.02,2)",
                              "epanda(80,0,60,150,3,0.01,0.02,0.03,0.04,2,10)"}) {
        // The sector from 60 to 150 loses the 50 degrees of the nominal roll and goes from 10 to
        // 100.
        const std::string image =
            convertRegion(std::string("fk5;") + shape, "radec", "sky", turned);
        EXPECT_THAT(image, HasSubstr(",10.00000000,100.00000000"))
            << "the image is turned by 50 degrees";
        EXPECT_THAT(numbersOf(convertRegion(image, "sky", "radec", turned)),
                    Pointwise(DoubleNear(2e-5), numbersOf(shape)));
    }
}

/// Beside the pole north lies elsewhere than at the image's centre.
TEST_F(Plinvar, RectanglesOnTheSkyLieAsOnTheImage) {
    const std::vector<std::string> pole{"dec=88", "decnom=88", "roll=20", "rollnom=50"};
    const std::string rectangle = "rectangle(1100,400,1140,480,10)";
    // On the way out the writer makes corners on the sky, and on the way back the reader makes
    // centre, width and height of them. Both must turn by the image's rotation, or the sides would
    // come back with other lengths.
    const std::string sky = convertRegion(rectangle, "foc", "radec", pole);
    EXPECT_THAT(numbersOf(convertRegion(sky, "radec", "foc", pole)),
                Pointwise(DoubleNear(1e-3), numbersOf(rectangle)));
}

TEST_F(Plinvar, ListsTheNumberedPixelsOfARegion) {
    // The box from 2 to 4 takes in the centres at 2, 3 and 4, those on its edge included. Only
    // pixel 7, at 3,3, lies wholly within it, as it reaches from 2.5 to 3.5. The narrower box
    // touches two columns and three rows. A hole lists the pixels around it, with the sign in
    // front.
    const struct {
        const char *text, *test, *expected;
    } cases[] = {
        {"box(3,3,2,2)", "center", "+pixel(0,1,2,6,7,8,12,13,14)"},
        {"box(3,3,2,2)", "total", "+pixel(7)"},
        {"box(2.7,3,0.8,1.2)", "partial", "+pixel(0,1,6,7,12,13)"},
        {"-circle(3,3,0.1)", "center", "-pixel(0,1,2,3"},
    };
    for (const auto& [text, test, expected] : cases) {
        std::vector<std::string> others = calorimeter;
        others.push_back(std::string("pixeltest=") + test);
        EXPECT_THAT(convertRegion(text, "act", "raw", others), HasSubstr(expected)) << text << test;
    }
}

TEST_F(Plinvar, LeavesOutShapesWithoutAPlace) {
    // The "fk5" of the first line holds for the second as well. The box is 95 degrees from the
    // actual pointing at -60, though only 15 from the nominal one at 50; the circle is 60 from the
    // actual one. The run succeeds and writes the circle alone.
    const std::string there = convertRegion("fk5;circle(80,0,1)\nbox(80,35,2,2)\n", "radec", "foc",
                                            {"dec=-60", "decnom=50"});
    EXPECT_THAT(there, AllOf(HasSubstr("+circle"), Not(HasSubstr("box"))))
        << "behind the telescope";
}

TEST_F(Plinvar, WarnsOfAHoleBeforeItsShape) {
    // Only a hole in front of a shape is warned of: one behind its shape cuts it, and holes alone
    // mean all but these.
    const struct {
        const char* text;
        bool isWarned;
    } cases[] = {{"-circle(50,50,5)\ncircle(50,50,20)\n", true},
                 {"circle(50,50,20)\n-circle(50,50,5)\n", false},
                 {"-circle(50,50,5)\n-circle(90,90,5)\n", false}};
    for (const auto& [text, isWarned] : cases) {
        writeText(folder / "in.reg", text);
        const ProgramResult result =
            run({"input=in.reg", "startsys=det", "stopsys=foc", "chatter=1"});
        // The hole in front is only a matter for a warning, so the run must still succeed.
        ASSERT_EQ(result.status, 0) << result.err;
        EXPECT_EQ(result.err.find("in.reg begins with a hole") != std::string::npos, isWarned)
            << text;
    }
}

TEST_F(Plinvar, SaysWhatIsWrong) {
    writeText(folder / "in.reg", "circle(1,2,3)\n");
    // This file is there before the run and is named without a '!', so the tool has to refuse it.
    writeText(folder / "old.reg", "old");
    // Six corners, one more than the polygon that ConvertsShapes gets through.
    writeText(folder / "large.reg", "polygon(1,1,2,1,3,1,3,2,3,3,1,3)\n");
    const struct {
        std::vector<std::string> changes;
        const char* message;
    } cases[] = {
        {{"input=1,2,3"}, "must have at most 2 comma-separated parts."},
        {{"input="}, "must have at most 2 comma-separated parts."},
        {{"input=1,b"}, "Second coordinate of input point is not a well-formatted number"},
        {{"input=5x"}, "Could not open Region file 5x"},
        {{"input=5"}, "When PIXEL input specified"},
        {{"stopsys=Det"},
         "Output coordinate system Det is the same as input coordinate system det"},
        {{"stopsys=moon"},
         "Ending coordinate system name not recognized\nValid coordinate system names for "
         "QORVAN ZRP: LOWEST HIGHEST RAW ACT DET FOC SKY RADEC TELXY TELPOL"},
        {{"startsys=telpol", "stopsys=telxy"}, "Cannot transform directly"},
        {{"input=in.reg", "stopsys=telpol"}, "telescope coordinates must be Cartesian"},
        {{"instrume=QMV"}, "Instrument specified does not match TELDEF file."},
        {{"teldeffile=none"}, "Could not read TELDEF file"},
        {{"stopsys=sky", "ra="}, "Actual pointing (attitude) missing or incomplete"},
        {{"ra=360"}, "0 <= RA < 360"},
        {{"decnom=90"}, "-90 <= DEC_NOM < 90"},
        {{"input=in.reg", "startsys=radec"}, "in.reg, line 1: the region is in pixels"},
        {{"input=in.reg", "outfile=old.reg"}, "exists but clobber not enabled"},
        {{"input=in.reg", "outfile=!in.reg"}, "in.reg is named by the parameters"},
        {{"input=large.reg"}, "Too many points in polygon"},
        {{"startsys=raw", "multisegpar=1,a"}, "Could not convert CSV list item"},
    };
    for (const auto& [changes, message] : cases) {
        // Each row changes a run that works, a point from DET to FOC, so the message comes from
        // the changes in that row.
        const ProgramResult result =
            run(withChanges({"input=1,1", "startsys=det", "stopsys=foc"}, changes));
        EXPECT_EQ(result.status, 1) << message;
        EXPECT_THAT(result.err, HasSubstr(message));
    }
    // A refused output file must keep its content, not be emptied before the error.
    EXPECT_EQ(readText(folder / "old.reg"), "old");
}

}  // namespace
