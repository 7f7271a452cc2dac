/*
 * Draws random values from histograms by handing each request to tables that makeTable builds. A
 * grid is a table over the row sums plus one table for each row with weight, so a place takes two
 * draws: the first selects the row, the second a column in it. The init functions release
 * ownership to the caller, who ends it with the matching free function.
 */
#include "hrndm.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "samplingtable.h"

using pranzel::makeTable;

/// Rows are drawn first, by their sums.
struct sampling_table_2d {
    double xmin, xstep, ymin, ystep;
    std::unique_ptr<sampling_table> rowSelector;
    std::vector<std::unique_ptr<sampling_table>> rows;  ///< null where a row has no weight
};

namespace {

// Adds up in double and leaves out negative and NaN weights, for which the comparison is false: 2,
// -1 and 3 sum to 5.
template <typename Real>
std::vector<Real> rowSums(const Real* weights, int nx, int ny) {
    std::vector<Real> sums;
    for (int row = 0; row < ny; ++row, weights += nx)
        sums.push_back(static_cast<Real>(std::accumulate(
            weights, weights + nx, 0.0,
            [](double sum, Real weight) { return weight > 0 ? sum + weight : sum; })));
    return sums;
}

template <typename Real>
sampling_table_2d* makeGrid(const Real* weights, int nx, int ny, double xmin, double xmax,
                            double ymin, double ymax) {
    if (nx < 1 || ny < 1) return nullptr;
    const std::vector<Real> sums = rowSums(weights, nx, ny);
    auto grid = std::make_unique<sampling_table_2d>();
    grid->xmin = xmin;
    grid->xstep = (xmax - xmin) / nx;
    grid->ymin = ymin;
    grid->ystep = (ymax - ymin) / ny;
    // Without edges the bins are one unit wide, so a draw is a row number plus a fraction.
    grid->rowSelector = makeTable<Real>(ny, nullptr, sums.data(), 1001);
    if (grid->rowSelector == nullptr) return nullptr;
    const double average = grid->rowSelector->total() / ny;
    // Sums of 6, 0 and 3 average 3: rows 0 and 2 get an index, while row 1 keeps its place as
    // null, so that lastBin can index rows directly.
    for (int row = 0; row < ny; ++row) {
        // An index only pays for rows that are drawn often.
        const int quickSize = sums[row] >= average ? nx : 0;
        grid->rows.push_back(
            makeTable<Real>(nx, nullptr, weights + std::size_t(row) * nx, quickSize));
        if (sums[row] > 0 && grid->rows.back() == nullptr) return nullptr;
    }
    return grid.release();
}

}  // namespace

sampling_table* Hrndm1_init(int n, const float* edges, const float* weights, int quickSize) {
    return makeTable(n, edges, weights, quickSize).release();
}
sampling_table* Hrndm1D_init(int n, const double* edges, const double* weights, int quickSize) {
    return makeTable(n, edges, weights, quickSize).release();
}

double Hrndm1(sampling_table* table, double u) { return table->draw(u); }
double Hrndm1D(sampling_table* table, double u) { return table->draw(u); }
void Hrndm1_free(sampling_table* table) { delete table; }
void Hrndm1D_free(sampling_table* table) { delete table; }

sampling_table_2d* Hrndm2_init(const float* weights, int nx, int ny, double xmin, double xmax,
                               double ymin, double ymax) {
    return makeGrid(weights, nx, ny, xmin, xmax, ymin, ymax);
}
sampling_table_2d* Hrndm2D_init(const double* weights, int nx, int ny, double xmin, double xmax,
                                double ymin, double ymax) {
    return makeGrid(weights, nx, ny, xmin, xmax, ymin, ymax);
}

void Hrndm2(double xy[2], sampling_table_2d* table) {
    // 1 would lead to the last row, even to one without weight.
    const double row = table->rowSelector->draw(std::min(xy[1], std::nextafter(1, 0)));
    // lastBin is the row that the draw above has just chosen, so the two draws can't be swapped.
    const double column = table->rows[table->rowSelector->lastBin]->draw(xy[0]);
    // With xmin 10 and xstep 0.5, column 2.5 gives 11.25.
    xy[0] = table->xmin + column * table->xstep;
    xy[1] = table->ymin + row * table->ystep;
}
void Hrndm2D(double xy[2], sampling_table_2d* table) { Hrndm2(xy, table); }
void Hrndm2_free(sampling_table_2d* table) { delete table; }
void Hrndm2D_free(sampling_table_2d* table) { delete table; }
