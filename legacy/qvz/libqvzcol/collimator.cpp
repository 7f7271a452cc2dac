/*
 * Finds the collimator's response around a box of Y and Z, and interpolates in tables. qvzcol1_
 * gets the table from energiesOf, which keeps the one read last in static variables and reads
 * again only when the open table has changed; around then chooses the grid points, and setGrid and
 * the loops fill the caller's arrays. bilint_ works on its arguments alone, with placeIn finding
 * the cell. Both do their work in a lambda that throws on bad input, and cfaces::guarded runs it
 * with status and report.
 */
#include <fitsio.h>

#include <algorithm>
#include <cmath>
#include <filesystem>
#include <span>
#include <string>
#include <vector>

#include "cfaces/cfaces.h"
#include "fitscalls/fitscalls.h"
#include "libjyv/messages.h"
#include "qvzcol.h"

namespace {

using Numbers = std::vector<float>;

struct Energy {
    float energy = 0;
    Numbers y, z, response;  ///< the last one may be NaN in some places
};

Numbers readCell(fitsfile* file, const char* name, long long row) {
    const int column = fitscalls::findColumn(file, name);
    int type = 0, status = 0;
    LONGLONG repeat = 0, width = 0;
    fits_get_coltypell(file, column, &type, &repeat, &width, &status);
    Numbers values = fitscalls::readCell<float>(file, column, row, repeat, NAN, &status);
    if (status || values.empty())
        throw cfaces::Failure(status ? status : 1,
                              std::string("the collimator file has no column ") + name);
    return values;
}

/// Without undefined points.
bool isRising(const Numbers& grid) {
    // The test for NaN is needed beside is_sorted: comparisons with NaN are false, so a grid with
    // one could pass as sorted. Equal neighbours are let through.
    return std::ranges::is_sorted(grid) &&
           std::ranges::none_of(grid, [](float point) { return std::isnan(point); });
}

Energy readEnergy(fitsfile* file, long long row) {
    Energy found{readCell(file, "ENERGY", row)[0], readCell(file, "Y", row),
                 readCell(file, "Z", row), readCell(file, "RESPONSE", row)};
    // qvzcol1_ computes places in the response from the sizes of the grids, so a shorter one would
    // be read beyond its end. 7 points of Y and 5 of Z need 35 values.
    if (found.response.size() != found.y.size() * found.z.size() || !isRising(found.y) ||
        !isRising(found.z) || std::isnan(found.energy))
        throw cfaces::Failure(1, "row " + std::to_string(row) +
                                     " of the collimator file has no energy or no response on "
                                     "rising grids");
    return found;
}

std::vector<Energy> readEnergies(fitsfile* file, int room) {
    int status = 0;
    const long long rows = file ? fitscalls::countRows(file, &status) : 0;
    // room is the caller's energyRoom; a longer table would overrun the arrays laid out by it.
    if (rows < 1 || rows > room)
        throw cfaces::Failure(std::max(status, 1), "the collimator file has no table of " +
                                                       std::to_string(room) + " energies at most");
    std::vector<Energy> energies;
    for (long long row = 1; row <= rows; ++row) {
        energies.push_back(readEnergy(file, row));
        // qvzcol1_ takes the grid points from the first energy and uses them for the others.
        if (energies.back().y != energies[0].y || energies.back().z != energies[0].z)
            throw cfaces::Failure(1, "the energies of the collimator file have different grids");
    }
    return energies;
}

/// A table that is open, as long as nobody writes its file anew.
struct Source {
    fitsfile* file = nullptr;
    int hdu = 0;
    std::string path{};
    std::filesystem::file_time_type written{};

    explicit Source(fitsfile* open) : file(open) {
        char name[FLEN_FILENAME] = "";
        int status = 0;
        std::error_code ignored;
        if (file) fits_file_name(file, name, &status);
        if (file) fits_get_hdu_num(file, &hdu);
        path = name;
        written = std::filesystem::last_write_time(path, ignored);
    }
    bool operator==(const Source&) const = default;
};

/// A table is read once for all the places that are asked for.
const std::vector<Energy>& energiesOf(fitsfile* file, int room) {
    static std::vector<Energy> energies;
    static Source last(nullptr);
    const Source source(file);
    // A null file equals a last that is reset, so it is tested by itself: readEnergies then
    // throws, and no list without a first energy is returned.
    if (!file || source != last) {
        // Forgotten first, so that the next call doesn't take a failed read for a stored table.
        last = Source(nullptr);
        energies = readEnergies(file, room);
        last = source;
    }
    return energies;
}

/// The points of a grid around a range, at least two of them.
struct Points {
    std::size_t first, count;
};

Points around(const Numbers& grid, float from, float to, int room, const char* axis) {
    // Written as a negation so that NaN in from or to fails too.
    if (grid.size() < 2 || !(from >= grid.front() && to <= grid.back() && from <= to))
        throw cfaces::Failure(1, std::string("the collimator file doesn't cover ") + axis + " = " +
                                     std::to_string(from));
    // first is the last point not above from, but at most the last but one, so that a point
    // follows it. In the grid 0, 10, 20, 30 the range 12 to 18 gives 10 and 20, and from = to = 30
    // gives 20 and 30.
    const std::size_t above = std::ranges::upper_bound(grid, from) - grid.begin();
    const std::size_t first = std::min(above, grid.size() - 1) - 1;
    const std::size_t last =
        std::max<std::size_t>(std::ranges::lower_bound(grid, to) - grid.begin(), first + 1);
    if (last - first + 1 > static_cast<std::size_t>(room))
        throw cfaces::Failure(1, "the collimator's grid has too many points");
    return {first, last - first + 1};
}

void setGrid(const Numbers& grid, const Points& points, int* count, float* values) {
    *count = static_cast<int>(points.count);
    for (std::size_t i = 0; i < points.count; ++i)
        values[2 * i] = values[2 * i + 1] = grid[points.first + i];
}

/// The place between two points of a rising grid.
struct Place {
    int low;
    double share;
};

Place placeIn(std::span<const float> grid, float value) {
    if (grid.size() < 2 || !(value >= grid.front() && value <= grid.back()))
        throw cfaces::Failure(1, "a place lies outside the table");
    // Without the two end points the search gives at most size - 2, so low + 1 is a point too. In
    // 0, 10, 20 the value 20 gives low 1 and share 1.
    const auto inner = grid.subspan(1, grid.size() - 2);
    const int low = static_cast<int>(std::ranges::upper_bound(inner, value) - inner.begin());
    const double width = grid[low + 1] - grid[low];
    // The width is 0 for a value at the grid's end when its last two points are equal.
    return {low, width > 0 ? (value - grid[low]) / width : 0};
}

void report(const std::exception& error) { jyv::error(error.what()); }

}  // namespace

void qvzcol1_(const int* colid, const int*, const int* energyRoom, const int* yRoom,
              const int* zRoom, const float*, const int*, const char*, const char*,
              const float* yMin, const float* yMax, const char*, const float* zMin,
              const float* zMax, const char*, int* energyCount, float* energies, int* yCount,
              float* yGrid, int* zCount, float* zGrid, float* response, float* errors, int* status,
              int, int, int, int) {
    *status = 0;
    const auto find = [&] {
        const std::vector<Energy>& table = energiesOf(CUnit2FITS(*colid), *energyRoom);
        const Numbers &y = table[0].y, &z = table[0].z;
        const Points yPoints = around(y, *yMin, *yMax, *yRoom, "Y");
        const Points zPoints = around(z, *zMin, *zMax, *zRoom, "Z");
        setGrid(y, yPoints, yCount, yGrid);
        setGrid(z, zPoints, zCount, zGrid);
        *energyCount = static_cast<int>(table.size());
        for (std::size_t e = 0; e < table.size(); ++e) {
            energies[2 * e] = energies[2 * e + 1] = table[e].energy;
            for (std::size_t i = 0; i < yPoints.count; ++i)
                for (std::size_t j = 0; j < zPoints.count; ++j) {
                    // The caller's array is laid out by its rooms, the file's response by the
                    // grid's full size. With rooms for 10 energies and 30 points of Y, e = 2, i =
                    // 1 and j = 3 give 2 + 10 * (1 + 30 * 3) = 912.
                    const std::size_t place = e + *energyRoom * (i + *yRoom * j);
                    response[place] =
                        table[e].response[yPoints.first + i + y.size() * (zPoints.first + j)];
                    errors[place] = 0;
                }
        }
    };
    cfaces::guarded(status, find, report);
}

void bilint_(const int*, const float* x, const float* y, const int* xRoom, const int*,
             const int* xCount, const int* yCount, const float* xGrid, const float* yGrid,
             const float* table, const int*, float* value, int* status) {
    *status = 0;
    const auto find = [&] {
        const Place column = placeIn({xGrid, static_cast<std::size_t>(*xCount)}, *x);
        const Place row = placeIn({yGrid, static_cast<std::size_t>(*yCount)}, *y);
        const auto between = [&](int line) {
            // Lines are xRoom apart, however few of their values xCount uses.
            const float* low = table + std::ptrdiff_t{line} * *xRoom + column.low;
            return low[0] + column.share * (low[1] - low[0]);
        };
        // With 1 and 2 on the lower line, 3 and 4 on the upper, and shares of 0.5 in x and 0.25 in
        // y, the lines give 1.5 and 3.5, and the value is 2.
        const double below = between(row.low), above = between(row.low + 1);
        *value = static_cast<float>(below + row.share * (above - below));
    };
    cfaces::guarded(status, find, report);
}
