/*
 * Looks up the cutoff rigidity at a position by spline interpolation in a map over longitude and
 * latitude, and scales it to the position's distance. There are two kinds of map: one that the
 * process holds, which starts with built-in values and can be replaced from a text file, and
 * records that a caller reads from FITS files and releases. Both store the values longitude by
 * longitude, with the first longitude repeated at the end. The spline's coefficients have to be
 * computed after the values are in place and before any lookup.
 */
#include <fitsio.h>

#include <algorithm>
#include <climits>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <memory>

#include "arithmetic/angles.h"
#include "atrigidity.h"
#include "atspline.h"
#include "fitscalls/fitscalls.h"
#include "text/plainlocale.h"

namespace {

// The longitudes include both 0 and 360 degrees.
constexpr int mapLons = 25, mapLats = 15;

/// In 0.01 GV: a line for each longitude, from 0 by 15 degrees, with the latitudes from -35 by 5.
/// The last longitude, 360, is the first one again.
constexpr short builtInValues[mapLons - 1][mapLats] = {
    {485, 605, 685, 835, 955, 1055, 1135, 1195, 1235, 1255, 1245, 1195, 1115, 965, 795},
    {425, 565, 665, 815, 955, 1075, 1155, 1225, 1275, 1295, 1285, 1235, 1165, 985, 855},
    {385, 535, 675, 825, 995, 1105, 1195, 1265, 1315, 1335, 1325, 1275, 1195, 1035, 875},
    {385, 525, 695, 855, 1025, 1155, 1245, 1315, 1365, 1375, 1365, 1315, 1235, 1115, 905},
    {365, 505, 715, 885, 1065, 1195, 1295, 1365, 1415, 1425, 1405, 1355, 1275, 1115, 955},
    {335, 445, 685, 905, 1095, 1235, 1335, 1415, 1455, 1465, 1455, 1395, 1315, 1185, 955},
    {325, 455, 625, 905, 1125, 1255, 1365, 1435, 1475, 1495, 1475, 1425, 1335, 1215, 975},
    {315, 445, 645, 915, 1135, 1275, 1375, 1435, 1475, 1485, 1475, 1425, 1345, 1225, 1005},
    {285, 465, 635, 945, 1125, 1265, 1365, 1425, 1455, 1465, 1445, 1395, 1325, 1225, 1025},
    {315, 465, 685, 935, 1125, 1265, 1345, 1395, 1425, 1425, 1405, 1365, 1295, 1205, 1045},
    {365, 505, 705, 905, 1155, 1255, 1335, 1375, 1395, 1385, 1365, 1315, 1245, 1165, 995},
    {415, 575, 815, 1015, 1175, 1265, 1325, 1355, 1365, 1345, 1315, 1265, 1195, 1105, 925},
    {495, 675, 935, 1095, 1205, 1275, 1325, 1335, 1335, 1315, 1275, 1215, 1135, 1025, 815},
    {575, 805, 955, 1135, 1215, 1275, 1305, 1315, 1305, 1275, 1225, 1165, 1085, 915, 805},
    {685, 805, 1035, 1155, 1225, 1265, 1295, 1295, 1275, 1245, 1195, 1115, 1025, 845, 665},
    {805, 925, 1095, 1165, 1215, 1255, 1275, 1265, 1245, 1205, 1145, 1065, 945, 775, 525},
    {845, 1025, 1105, 1165, 1205, 1235, 1245, 1235, 1205, 1165, 1095, 985, 835, 595, 455},
    {965, 1045, 1105, 1155, 1185, 1205, 1205, 1195, 1155, 1095, 965, 835, 665, 485, 365},
    {975, 1035, 1085, 1125, 1155, 1165, 1165, 1145, 1105, 985, 815, 685, 545, 405, 295},
    {955, 1005, 1055, 1095, 1125, 1135, 1135, 1115, 1075, 965, 745, 615, 495, 365, 255},
    {875, 965, 1015, 1065, 1095, 1125, 1135, 1125, 1095, 1045, 915, 735, 565, 425, 325},
    {785, 865, 935, 1015, 1075, 1115, 1135, 1155, 1145, 1115, 1065, 955, 805, 585, 425},
    {655, 765, 885, 955, 1035, 1095, 1135, 1165, 1185, 1175, 1145, 1075, 985, 825, 565},
    {545, 635, 765, 875, 985, 1065, 1125, 1175, 1205, 1215, 1195, 1155, 1075, 905, 745},
};

/// The map that the process holds.
struct ProcessMap {
    // Where the map's values hold, in the unit of the positions' r.
    static constexpr double distance = 6878.142;
    double lonGrid[mapLons], latGrid[mapLats];
    // curvature belongs to values: whoever changes these must call findCurvature before the next
    // lookup.
    double values[mapLons][mapLats], curvature[mapLons][mapLats];
    // Scratch space that fitting and lookup share.
    double work[5 * mapLons];

    ProcessMap() {
        for (int i = 0; i < mapLons; ++i) lonGrid[i] = 15 * i;
        for (int j = 0; j < mapLats; ++j) latGrid[j] = 5 * j - 35;
        for (int i = 0; i < mapLons; ++i)
            for (int j = 0; j < mapLats; ++j)
                values[i][j] = builtInValues[i % (mapLons - 1)][j] / 100.0;
        findCurvature();
    }
    int findCurvature() {
        return atSpline2D(lonGrid, latGrid, values[0], mapLons, mapLats, curvature[0], work);
    }
};

// The map is built with the built-in values at the first call, whether that comes from a lookup or
// from atRigSet.
ProcessMap& processMap() {
    static ProcessMap map;
    return map;
}

// Latitudes outside the grid get the value at its edge: 50 degrees is looked up at 35 in the
// built-in map. The position is in radians, the grid in degrees and ascending.
double clampedLat(const AtPolVect& position, const double* grid, int count) {
    return std::fmin(std::fmax(position.lat * angles::degreesPerRadian, grid[0]), grid[count - 1]);
}

double atDistance(double rigidity, double mapDistance, double distance) {
    // The rigidity falls with the square of the distance: 10 GV becomes 2.5 GV at twice the map's
    // distance.
    const double ratio = mapDistance / distance;
    return rigidity * ratio * ratio;
}

struct MapDeleter {
    void operator()(AtRigData2* map) const { atRigFree2(map); }
};
using MapPointer = std::unique_ptr<AtRigData2, MapDeleter>;

struct Axis {
    int count = 0, referencePixel = 0;
    double referenceValue = 0, step = 0;

    // FITS counts pixels from 1 and index counts from 0. With reference pixel 1, value 0 and step
    // 15, index 2 gives (2 + 1 - 1) * 15 = 30.
    double value(int index) const { return referenceValue + (index + 1 - referencePixel) * step; }
};

// One status runs through all the reads, and readMap looks at it once, after the last.
Axis readAxis(fitsfile* file, char number, int* status) {
    Axis axis;
    fitscalls::readKey(file, std::string("NAXIS") + number, axis.count, status);
    fitscalls::readKey(file, std::string("CRPIX") + number, axis.referencePixel, status);
    fitscalls::readKey(file, std::string("CRVAL") + number, axis.referenceValue, status);
    fitscalls::readKey(file, std::string("CDELT") + number, axis.step, status);
    return axis;
}

/// The record, its arrays and the file's name in one block, so that releasing it takes one call.
/// Null without memory.
MapPointer allocateMap(int nlon, int nlat, const char* filename) {
    // Widened before multiplying, so that the product can't overflow an int. Both counts must be
    // positive, which readMap checks.
    const std::size_t cells = std::size_t(nlon) * nlat;
    if (cells > INT_MAX) return nullptr;  // the splines count them in an int
    // Enough for either direction, whichever of the two needs more.
    const std::size_t workSize = std::max(5 * std::size_t(nlon), std::size_t(nlat));
    const std::size_t values = nlon + nlat + 2 * cells + workSize;
    const std::size_t nameSize = std::strlen(filename) + 1;
    // The name comes last because characters need no alignment, while the doubles must follow the
    // record directly.
    void* const block = std::malloc(sizeof(AtRigData2) + values * sizeof(double) + nameSize);
    if (!block) return nullptr;

    AtRigData2* const map = static_cast<AtRigData2*>(block);
    map->nlon = nlon;
    map->nlat = nlat;
    // From here on each array starts where the one before it ends; the sizes must agree with the
    // sum in values. The pointers lead into the block itself, so a copy of the record is valid
    // only as long as the original.
    map->lonGrid = reinterpret_cast<double*>(map + 1);
    map->latGrid = map->lonGrid + nlon;
    map->y2 = map->latGrid + nlat;
    map->rig = map->y2 + cells;
    map->work = map->rig + cells;
    map->filename = reinterpret_cast<char*>(map->work + workSize);
    std::memcpy(map->filename, filename, nameSize);
    return MapPointer(map);
}

/// Turns the image into the map's order, longitude by longitude, and checks that it closes.
int arrange(const double* image, AtRigData2& map) {
    for (int j = 0; j < map.nlat; ++j) {
        // The image runs along the longitudes first, the map along the latitudes. With 25
        // longitudes and 15 latitudes, the value for i = 2, j = 3 moves from 3 * 25 + 2 = 77 to 2
        // * 15 + 3 = 33. Source and target must be different arrays.
        const double* const row = image + std::ptrdiff_t(j) * map.nlon;
        // Longitude 360 must repeat longitude 0 exactly, without any tolerance.
        if (row[0] != row[map.nlon - 1]) return 410;
        for (int i = 0; i < map.nlon; ++i) map.rig[i * map.nlat + j] = row[i];
    }
    return 0;
}

int readMap(fitsfile* file, const char* filename, MapPointer& map) {
    int status = 0;
    const Axis lon = readAxis(file, '1', &status), lat = readAxis(file, '2', &status);
    // Despite the key's name this is used as a distance from the Earth's centre, since atRigidity2
    // divides it by the position's r.
    double distance = 0;
    fitscalls::readKey(file, "ALTITUDE", distance, &status);
    if (status != 0) return status;
    // The first and last longitudes must be a full turn apart: 25 columns by 15 degrees make 24 *
    // 15 = 360. The check on the count also keeps out an axis with a single column.
    if (lon.count < 2 || (lon.count - 1) * lon.step != 360) return 206;
    if (lat.count < 1) return -1;
    // Checked before memory is requested by the counts in the header.
    if (!fitscalls::isComplete(file)) return END_OF_FILE;

    map = allocateMap(lon.count, lat.count, filename);
    if (!map) return 113;
    map->altitude = distance;
    for (int i = 0; i < lon.count; ++i) map->lonGrid[i] = lon.value(i);
    for (int j = 0; j < lat.count; ++j) map->latGrid[j] = lat.value(j);
    // The image is read where the curvature will stand.
    double undefined = NAN;
    int anyUndefined = 0;
    // Passing a value for undefined pixels makes CFITSIO look for them and report them; a map with
    // gaps is refused. y2 has room for exactly this image, and atRigSet2 overwrites it with the
    // coefficients once arrange has copied the values to rig.
    fits_read_img(file, TDOUBLE, 1, LONGLONG(lon.count) * lat.count, &undefined, map->y2,
                  &anyUndefined, &status);
    if (status == 0 && anyUndefined) return VALUE_UNDEFINED;
    if (status == 0) status = arrange(map->y2, *map);
    return status;
}

}  // namespace

int atRigSet(const char* filename) {
    constexpr int fileLons = mapLons + 2;  // one more at both ends than the map uses
    const std::unique_ptr<std::FILE, int (*)(std::FILE*)> file(std::fopen(filename, "r"),
                                                               std::fclose);
    if (!file) return -10;
    // The whole file is read into this array first, so that a short or faulty one leaves the map
    // in use as it was.
    double values[mapLats][fileLons];
    const text::PlainLocale plain;
    for (auto& row : values)
        for (double& value : row)
            if (std::fscanf(file.get(), "%lf", &value) != 1 || std::isnan(value)) return -10;
    ProcessMap& map = processMap();
    // The file's lines go from north to south and the grid from south to north, so latitude index
    // 0 takes the last line. The + 1 skips the extra column at the start.
    for (int i = 0; i < mapLons; ++i)
        for (int j = 0; j < mapLats; ++j) map.values[i][j] = values[mapLats - 1 - j][i + 1];
    return map.findCurvature();
}

int atRigidityD(const AtPolVect* position, double* rigidity) {
    ProcessMap& map = processMap();
    double value = 0;
    const int status = atSplint2P(map.lonGrid, map.latGrid, map.values[0], map.curvature[0],
                                  mapLons, mapLats, position->lon * angles::degreesPerRadian,
                                  clampedLat(*position, map.latGrid, mapLats), &value, map.work);
    // After a failed lookup the caller's value stays untouched.
    if (status == 0) *rigidity = atDistance(value, map.distance, position->r);
    return status;
}

int atRigidity(const AtPolVect* position, float* rigidity) {
    double precise = 0;
    const int status = atRigidityD(position, &precise);
    if (status == 0) *rigidity = static_cast<float>(precise);
    return status;
}

int atRigSet2(AtRigData2** map, const char* filename) {
    fitsfile* file = nullptr;
    int status = 0, closing = 0;
    if (fitscalls::openNamed(filename, READONLY, &file, &status) != 0) return status;
    // Owns the block until the end, so each early failure below releases it.
    MapPointer read;
    status = readMap(file, filename, read);
    // Closed after a failed read too, with a status of its own so that the reading's fault isn't
    // lost.
    fits_close_file(file, &closing);
    if (status == 0) status = closing;
    if (status == 0)
        status = atSpline2D(read->lonGrid, read->latGrid, read->rig, read->nlon, read->nlat,
                            read->y2, read->work);
    // The caller owns the map from here on and gives it back through atRigFree2. After a fault the
    // caller's pointer is unchanged.
    if (status == 0) *map = read.release();
    return status;
}

// The map isn't const because the lookup is given its scratch space.
int atRigidity2(AtRigData2* map, const AtPolVect* position, double* rigidity) {
    double value = 0;
    const int status =
        atSplint2P(map->lonGrid, map->latGrid, map->rig, map->y2, map->nlon, map->nlat,
                   position->lon * angles::degreesPerRadian,
                   clampedLat(*position, map->latGrid, map->nlat), &value, map->work);
    if (status == 0) *rigidity = atDistance(value, map->altitude, position->r);
    return status;
}

int atRigFree2(AtRigData2* map) {
    // The arrays and the name lie in the same block and go with it. A null pointer does nothing.
    std::free(map);
    return 0;
}
