/*
 * Looks up rigidities at polar positions, first in the library's shared map and then in maps
 * loaded through a handle. The shared map is built in until atRigSet replaces it from a text file;
 * atRigSet2 reads a FITS image into a map of its own, which atRigidity2 uses and atRigFree2
 * releases. The maps are written to scratch folders with values that follow a simple rule of
 * latitude and longitude, so expected results can be worked out by hand. Broken inputs have to
 * give a definite status and leave the earlier state as it was.
 */
#include <fitsio.h>

#include <cmath>
#include <string>
#include <vector>

#include "records.h"
#include "testing/commalocale.h"
#include "testing/scratchfolder.h"

namespace {

constexpr double degree = M_PI / 180;

// Takes degrees, while the library takes radians. At the default radius the map's value comes out
// unscaled.
double rigidity(double lonDeg, double latDeg, double r = 6878.142) {
    const AtPolVect position{r, lonDeg * degree, latDeg * degree};
    double value = 0;
    EXPECT_EQ(atRigidityD(&position, &value), 0);
    return value;
}

TEST(Rigidity, BuiltInMap) {
    // Twice the radius gives a quarter of the value, and longitudes a whole turn apart give the
    // same one. The last case is a million turns away: near 6.3e6 radians doubles are about 1e-9
    // apart, which is why the tolerance is not tighter.
    const struct {
        double lon, lat, r, rigidity;
    } cases[] = {
        {0, 0, 6878.142, 11.95},     {0, 0, 2 * 6878.142, 11.95 / 4}, {360, 0, 6878.142, 11.95},
        {-15, 30, 6878.142, 9.05},   {345, 30, 6878.142, 9.05},       {285, 35, 6878.142, 2.55},
        {285, 60, 6878.142, 2.55},   {120, -90, 6878.142, 2.85},      {150, -20, 6878.142, 9.05},
        {360e6, 0, 6878.142, 11.95},
    };
    for (const auto& [lon, lat, r, expected] : cases)
        EXPECT_NEAR(rigidity(lon, lat, r), expected, 1e-7) << lon << " " << lat;
    const AtPolVect position{7000, 1, 0.2};
    double precise = 0;
    float rounded = 0;
    atRigidityD(&position, &precise);
    atRigidity(&position, &rounded);
    // The float variant has to give the rounded double result, not one computed in lower
    // precision.
    EXPECT_EQ(rounded, static_cast<float>(precise));
}

// The map set here stays in force for later calls of atRigidityD, so tests of the built-in map
// have to run earlier.
TEST(Rigidity, TextMapReplacesTheBuiltInOneWhole) {
    const CommaLocale callersLocale;
    const ScratchFolder folder;
    const std::string path = folder / "map.txt";
    std::string text;
    // Fifteen rows run from latitude 35 down to -35, each with 27 longitudes from -15 to 375. The
    // value is 100 plus the latitude, with 3 more at longitude 30. The ".0" is literal, so the
    // text has decimal points under any locale.
    for (int lat = 35; lat >= -35; lat -= 5)
        for (int lon = -15; lon <= 375; lon += 15)
            text += std::to_string(100 + lat + (lon % 360 == 30 ? 3 : 0)) +
                    (lon == 375 ? ".0\n" : ".0 ");
    // Half a map is refused as a whole: the value at (0, 0) afterwards is still the built-in one.
    writeText(path, text.substr(0, text.size() / 2));
    EXPECT_EQ(atRigSet(path.c_str()), -10);
    EXPECT_NEAR(rigidity(0, 0), 11.95, 1e-12);
    EXPECT_EQ(atRigSet((folder / "missing").c_str()), -10);

    writeText(path, text);
    EXPECT_EQ(atRigSet(path.c_str()), 0);
    EXPECT_NEAR(rigidity(0, 20), 120, 1e-12);
    // 100 - 35 + 3 = 68, which fails if rows or columns are read in another order.
    EXPECT_NEAR(rigidity(30, -35), 68, 1e-12);
}

struct Image {
    int nlon, nlat;
    double lonStep, latStep;
    double lastLon = 0;  ///< added to the values there
    // A text, so that a case can write something that is no number.
    const char* referencePixel = "1";
};

/// An image of 100 + latitude, with 10 more in the first longitude.
void write(const std::string& path, const Image& image) {
    // Both the first and the last column get the 10, because they are the same meridian and the
    // map has to close. Three columns give 110, 100, 110 at latitude 0. With no columns the inner
    // loop never reaches the modulo.
    std::vector<double> values;
    for (int j = 0; j < image.nlat; ++j)
        for (int i = 0; i < image.nlon; ++i)
            values.push_back(100 + j * image.latStep + (i % (image.nlon - 1) == 0 ? 10 : 0) +
                             (i == image.nlon - 1 ? image.lastLon : 0));
    fitsfile* file = nullptr;
    int status = 0, one = 1;
    long axes[] = {image.nlon, image.nlat};
    double zero = 0, lonStep = image.lonStep, latStep = image.latStep, altitude = 7000;
    // The "!" makes CFITSIO overwrite an existing file, needed where one path is written
    // repeatedly. Its calls do nothing once status holds an error, so the single check at the end
    // covers them all.
    fits_create_file(&file, ("!" + path).c_str(), &status);
    fits_create_img(file, DOUBLE_IMG, 2, axes, &status);
    fits_write_key_str(file, "CRPIX1", image.referencePixel, nullptr, &status);
    fits_write_key(file, TINT, "CRPIX2", &one, nullptr, &status);
    fits_write_key(file, TDOUBLE, "CRVAL1", &zero, nullptr, &status);
    fits_write_key(file, TDOUBLE, "CRVAL2", &zero, nullptr, &status);
    fits_write_key(file, TDOUBLE, "CDELT1", &lonStep, nullptr, &status);
    fits_write_key(file, TDOUBLE, "CDELT2", &latStep, nullptr, &status);
    fits_write_key(file, TDOUBLE, "ALTITUDE", &altitude, nullptr, &status);
    if (!values.empty()) fits_write_img(file, TDOUBLE, 1, values.size(), values.data(), &status);
    fits_close_file(file, &status);
    ASSERT_EQ(status, 0);
}

TEST(Rigidity, MapFromAnImage) {
    const ScratchFolder folder;
    const std::string path = folder / "map.fits";
    // Three longitudes and many latitudes: the least of one and more than the other's work space.
    write(path, {3, 40, 180, 1});
    AtRigData2* map = nullptr;
    ASSERT_EQ(atRigSet2(&map, path.c_str()), 0);
    EXPECT_EQ(map->filename, path);
    // Halfway between 110 and 100 symmetry adds 5, so latitude 10.5 gives 115.5, quartered at
    // twice the map's altitude key of 7000. Latitude 90 lies beyond the last row and takes its
    // value, 100 + 39. At 45 degrees, a quarter of the way, 1 - 3/16 + 2/64 = 0.84375 of the 10 is
    // left.
    const struct {
        double lon, lat, r, rigidity;
    } cases[] = {
        {0, 10, 7000, 120},
        {180, 10, 7000, 110},
        {90, 10.5, 14000, 115.5 / 4},
        {-180, 90, 7000, 139},
        {45, 0, 7000, 100 + 10 * 0.84375},  // by hand, from the two smooth pieces
    };
    for (const auto& [lon, lat, r, expected] : cases) {
        const AtPolVect position{r, lon * degree, lat * degree};
        double value = 0;
        EXPECT_EQ(atRigidity2(map, &position, &value), 0);
        EXPECT_NEAR(value, expected, 1e-9) << lon;
    }
    EXPECT_EQ(atRigFree2(map), 0);
}

TEST(Rigidity, RefusesImagesThatAreNoMaps) {
    // The image without longitudes is chosen so that (0 - 1) * -360 = 360: a check of the covered
    // span alone would accept it. "open" adds 1 to the last column only, so it no longer equals
    // the first.
    const struct {
        const char* name;
        Image image;
        int status;
    } cases[] = {
        {"359.9 degrees", {25, 15, 359.9 / 24, 5}, 206},
        {"open", {25, 15, 15, 5, 1}, 410},
        {"latitudes falling", {25, 15, 15, -5}, -1},
        {"no latitudes", {25, 0, 15, 5}, -1},
        {"no longitudes", {0, 15, -360, 5}, 206},
        {"undefined pixels", {25, 15, 15, 5, NAN}, VALUE_UNDEFINED},
        {"a text for a pixel",
         {25, 15, 15, 5, 0, "the first one in each of the rows"},
         BAD_DOUBLEKEY},
    };
    const ScratchFolder folder;
    AtRigData2* map = nullptr;
    for (const auto& [name, image, status] : cases) {
        write(folder / "map.fits", image);
        EXPECT_EQ(atRigSet2(&map, (folder / "map.fits").c_str()), status) << name;
    }
    EXPECT_EQ(atRigSet2(&map, (folder / "missing.fits").c_str()), FILE_NOT_OPENED);
    EXPECT_EQ(map, nullptr);
}

}  // namespace
