/*
 * Runs the whole tool on small artificial maps and checks its messages, its parameter file and its
 * errors. Each pixel's value tells its column and row, so an average shows which pixels went into
 * it. The fixture writes the maps and gives the common parameters, and each test changes only
 * those it is about.
 */
#include <gmock/gmock.h>

#include "testing/fitstable.h"
#include "testing/tooltest.h"

using testing::HasSubstr;

namespace {

/// Pixels of two degrees that hold x + 1000 y, but for the blank one.
FitsTable skyMap(double referencePixel, int blankX = 0, int blankY = 0,
                 const std::string& axis = "GLON-CAR") {
    // The rows count from 0 and the pixels from 1, hence the shifted indices below.
    std::vector<std::vector<double>> rows(90, std::vector<double>(180));
    for (int y = 1; y <= 90; ++y)
        for (int x = 1; x <= 180; ++x)
            rows[y - 1][x - 1] = x == blankX && y == blankY ? -1 : x + 1000. * y;
    FitsTable map = FitsTable::image("", rows);
    map.key("CTYPE1", axis).key("CTYPE2", std::string("GLAT-CAR"));
    // Longitude falls by two degrees from column to column, and the 180 columns make a full turn.
    map.key("CRVAL1", 0.0).key("CRPIX1", referencePixel).key("CDELT1", -2.0);
    // With the reference at 45.5 the equator runs between rows 45 and 46.
    map.key("CRVAL2", 0.0).key("CRPIX2", 45.5).key("CDELT2", 2.0);
    return map;
}

/// A position near the galactic equator and right ascension 0. What its surroundings average to is
/// worked out with astropy.
struct Zarquen : ToolTest {
    Zarquen()
        : ToolTest("zarquen", {"equinox=1950", "ra=23:59:36", "dec=62", "size=20", "disio=3",
                               "map=end.fits", "altmap=middle.fits"}) {
        // With longitude 0 in the first column, the position at longitude 117.2 is only found
        // after a full turn: 1 - 58.6 + 180 = 122.4. In the other map it is at 90.5 - 58.6 = 31.9
        // without one.
        writeFits(folder / "end.fits", {skyMap(1)});
        writeFits(folder / "middle.fits", {skyMap(90.5)});
        // A table, to be refused as a map.
        writeFits(folder / "line.fits", {FitsTable("ROWS", {{"A", "1J"}})});
    }
    std::string output(const std::vector<std::string>& changes) const {
        const ProgramResult result = run(changes);
        EXPECT_EQ(result.status, 0) << result.out << result.err;
        return result.out;
    }
};

TEST_F(Zarquen, AveragesThePixelsAroundAPosition) {
    const std::string out = output({"usemap=2"});
    EXPECT_THAT(out, HasSubstr("LAB >> Average zarquen (cm**-2)  4.55E+04"));
    EXPECT_THAT(out, HasSubstr("LAB >> Weighted average zarquen (cm**-2)  4.56E+04"));
    EXPECT_THAT(out, HasSubstr("ALT >> Average zarquen (cm**-2)  4.53E+04"));
    EXPECT_THAT(out, HasSubstr("LII , BII 117.237"));
}

TEST_F(Zarquen, KeepsItsResultsInTheParameterFile) {
    output({"usemap=2"});
    const std::string parameters = readText(folder / "zarquen.par");
    // The value consists of a mean row of 45.4, which gives 45400, and a mean column of 122.2.
    EXPECT_THAT(parameters, HasSubstr("avzarquen,r,hl,45522.2"));
    EXPECT_THAT(parameters, HasSubstr("avwzarquen,r,hl,45600."));
    EXPECT_THAT(parameters, HasSubstr("alzarquen,r,hl,45317.71"));
}

TEST_F(Zarquen, SaysHowFarTheNextPixelIs) {
    // The circle is smaller than the distance to the nearest pixel, but size=20 keeps the box
    // large enough to find that pixel.
    const std::string out = output({"disio=0.5"});
    EXPECT_THAT(out, HasSubstr("No points are within  0.5000 deg"));
    EXPECT_THAT(out, HasSubstr("First good point is at distance 1.21"));
}

TEST_F(Zarquen, LeavesOutPixelsWithoutADensity) {
    // Blanks the nearest pixel with -1. It lies at 1.21 degrees, so a radius of 1.25 would
    // otherwise select it.
    writeFits(folder / "end.fits", {skyMap(1, 122, 45)});
    EXPECT_THAT(output({"disio=1.25"}), HasSubstr("No points are within"));
}

TEST_F(Zarquen, RefusesWhatItCannotLookUp) {
    // A reference pixel of 1e19 puts the position at a place that no long holds, which must still
    // end in the plain message.
    writeFits(folder / "far.fits", {skyMap(1e19)});
    writeFits(folder / "equator.fits", {skyMap(1, 0, 0, "RA---CAR")});
    const struct {
        std::vector<std::string> changes;
        const char* message;
    } cases[] = {
        {{"ra=abc"}, "parsera: Error traslate RA string \"abc\""},
        {{"dec=91"}, "parsdec: Error traslate DEC string \"91\""},
        {{"map=none.fits"}, "Error opening input file none.fits"},
        {{"map=line.fits[ROWS]"}, "Not a 2D image"},
        {{"map=none.fits", "usemap=2"}, "Error opening input file none.fits"},
        {{"map=far.fits"}, "The requested position is outside the map"},
        {{"map=equator.fits"}, " The map must be in galactic coordinates, not RA---CAR"},
        {{"disio=-1"}, "Error reading DISIO: parameter disio"},
    };
    for (const auto& [changes, message] : cases) expectError(changes, message);
    // The run fails because of the first map, yet the second one must have been looked at.
    EXPECT_THAT(run({"map=none.fits", "usemap=2"}).out, HasSubstr("ALT >> Average"));
}

}  // namespace
