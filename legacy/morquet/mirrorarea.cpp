/*
 * Finds the mirror's effective area at an energy, an angle and an azimuth from a table in memory.
 * vmqea95b_init_ reads the grids and areas first and then indexes the energy grid by hundredths of
 * a keV, which needs the grid in place. For each request vmqea95b_ takes the four grid points
 * around the angle and azimuth, gets the area of each at the wanted energy, and joins them over
 * the angle and then the azimuth. The steps share the two global blocks, where ea_n_energy of 0
 * means that there is no table.
 */
#include <algorithm>
#include <cmath>
#include <numeric>
#include <string>
#include <vector>

#include "arithmetic/angles.h"
#include "libjyv/messages.h"
#include "mirror.h"
#include "mirrorfile.h"

MirrorAreaBlock vmq_vmqrsp_;
MirrorEnergyOrderBlock vmq_e_order_;

namespace {

const MirrorAreaBlock& areas = vmq_vmqrsp_;
// The longest fit in vmq_getsmrsp_ takes 8 energies, and vmqea95b_ reads up to the fourth azimuth,
// so smaller grids are refused.
constexpr int fewestEnergies = 8, fewestPhis = 4;
constexpr int lastOrder = 1199;

void readAreas(int unit, const std::string& name) {
    morquet::UnitFile file(unit, name, READONLY, "unnable to open the VMQ rsp file :" + name);
    morquet::moveToMirrorTable(file, "rd_resp: error moving to ext # :   2");
    enum { energyColumn = 1, thetaColumn = 3, phiColumn, areaColumn };
    const int energies = morquet::gridSize(file, energyColumn, fewestEnergies, areas.energies),
              thetas = morquet::gridSize(file, thetaColumn, 2, areas.thetas),
              phis = morquet::gridSize(file, phiColumn, fewestPhis, areas.phis);
    MirrorAreaBlock& block = vmq_vmqrsp_;
    // A file refused before this leaves the former table as it was. From here on 0 marks the table
    // as absent until all of it is read, so a failure halfway gives areas of 0, not a mixture of
    // two files.
    block.ea_n_energy = 0;
    morquet::convertColumn(file, energyColumn, "keV");
    morquet::convertColumn(file, thetaColumn, "arcmin");
    morquet::convertColumn(file, phiColumn, "deg");
    morquet::convertColumn(file, areaColumn, "cm**2");
    morquet::readGrid(file, energyColumn, energies, block.ea_energy);
    morquet::readGrid(file, thetaColumn, thetas, block.ea_theta);
    morquet::readGrid(file, phiColumn, phis, block.ea_phi);
    const std::vector<double> values =
        morquet::readTable(file, areaColumn, energies * thetas * phis);
    // Energy runs fastest in the file, then the angle. Runs are copied one by one, because
    // ea_table has room for 500 energies and the file may hold fewer.
    const double* from = values.data();
    for (int phi = 0; phi < phis; ++phi)
        for (int theta = 0; theta < thetas; ++theta, from += energies)
            std::copy_n(from, energies, block.ea_table[phi][theta]);
    block.ea_n_energy = energies;
    block.ea_n_theta = thetas;
}

/// The best parabola through the points, from its value and slopes in their middle.
double parabola(const double* x, const double* y, int n, double x0) {
    // Sums of the powers of x, and of these times y.
    double powers[5] = {}, products[3] = {};
    const double middle = std::accumulate(x, x + n, 0.) / n;
    for (int i = 0; i < n; ++i) {
        double power = 1;
        for (int k = 0; k < 5; ++k, power *= x[i] - middle) {
            powers[k] += power;
            if (k < 3) products[k] += power * y[i];
        }
    }
    const auto& [s0, s1, s2, s3, s4] = powers;
    const auto determinant = [](double a, double b, double c, double d, double e, double f,
                                double g, double h, double i) {
        return a * (e * i - f * h) - b * (d * i - f * g) + c * (d * h - e * g);
    };
    const auto& [p0, p1, p2] = products;
    // Cramer's rule on the normal equations; whole is 0 with fewer than three different x. For x
    // of 1, 2, 3 and y of 1, 4, 9 the constant, slope and curvature are 4, 4 and 1, so x0 of 4
    // gives 4 + 2 * (4 + 2 * 1) = 16.
    const double whole = determinant(s0, s1, s2, s1, s2, s3, s2, s3, s4),
                 constant = determinant(p0, s1, s2, p1, s2, s3, p2, s3, s4) / whole,
                 slope = determinant(s0, p0, s2, s1, p1, s3, s2, p2, s4) / whole,
                 curvature = determinant(s0, s1, p0, s1, s2, p1, s2, s3, p2) / whole;
    const double distance = x0 - middle;
    return constant + distance * (slope + distance * curvature);
}

double line(const double* x, const double* y, int n, double x0) {
    double sx = 0, sy = 0, sxx = 0, sxy = 0;
    for (int i = 0; i < n; ++i) {
        sx += x[i];
        sy += y[i];
        sxx += x[i] * x[i];
        sxy += x[i] * y[i];
    }
    const double divisor = n * sxx - sx * sx;
    return (sy * sxx - sxy * sx + (n * sxy - sx * sy) * x0) / divisor;
}

double interpolated(double x1, double x2, double y1, double y2, double x) {
    double y = 0;
    int flag = 0;
    vmq_interp_(&x1, &x2, &y1, &y2, &x, &y, &flag);
    return y;
}

// Between two neighbours inverse distances amount to a straight line: 5 degrees, between 0 and 15,
// has the weights 1/5 and 1/10, so shares of 2/3 and 1/3. On the grid itself the distance is 0,
// and 1e6 outweighs the other point instead.
double weightOf(double place, double wanted) {
    constexpr double inPlace = 1e6;
    return place == wanted ? inPlace : 1 / std::abs(place - wanted);
}

}  // namespace

double morquet::foldedAzimuth(double phi) {
    const double place = angles::wrapped(phi, 90);
    return std::min(place, 90 - place);
}

void vmq_rdresp_(const int* unit, const char* file, int* status, int file_length) {
    *status = 0;
    cfaces::guarded(
        status, [&] { readAreas(*unit, cfaces::fromPadded(file, file_length)); },
        [](const std::exception& error) { jyv::echo(error.what()); });
}

// An entry counts the grid energies below its hundredth, which is also the index, from 1, of the
// last of them. The shift takes in a grid energy equal to the hundredth: with 0.1, 0.2 and 0.3,
// entry 20 looks for 0.2001 and gives 2.
void vmq_order_(int* order) {
    constexpr double step = 0.01, shift = 1e-4;
    const double *const grid = areas.ea_energy, *const end = grid + areas.ea_n_energy;
    for (int i = 1; i <= lastOrder; ++i)
        order[i - 1] =
            std::max(static_cast<int>(std::lower_bound(grid, end, i * step + shift) - grid), 1);
}

void vmqea95b_init_(const char* file, int* status, int file_length) {
    const int unit = 20;
    vmq_rdresp_(&unit, file, status, file_length);
    if (*status)
        jyv::echo("read error occured in vmqea95b");
    else
        vmq_order_(vmq_e_order_.e_order);
}

double vmqea95b_(const double* energy, const double* theta, const double* phi) {
    if (areas.ea_n_energy == 0) return 0;
    // An angle of 3.4 gives index 4, whose grid angle is 3. vmq_gettheta_ then lowers the index
    // where angle + 1 would leave the grid.
    int angle = morquet::truncated(*theta + 1, 1, areas.thetas);
    double thetas[2];
    vmq_gettheta_(&angle, thetas);
    const int azimuth = std::min(morquet::truncated(morquet::foldedAzimuth(*phi) / 15), 2) + 1;
    // The 0.001 makes up for rounding: 0.29 * 100 falls just short of 29 and would be cut to 28.
    const int start =
        vmq_e_order_.e_order[morquet::truncated(*energy * 100 + 0.001, 1, lastOrder) - 1];

    double values[2][2];  // by azimuth and angle
    bool arePositive = true;
    for (int j = 0; j < 2; ++j) {
        for (int i = 0; i < 2; ++i) {
            // A fresh copy for each call, since vmq_getsmrsp_ may change the index.
            int gridEnergy = start;
            const int gridAngle = angle + i, gridAzimuth = azimuth + j;
            vmq_getsmrsp_(&gridEnergy, energy, &gridAngle, &gridAzimuth, &values[j][i]);
            arePositive = arePositive && values[j][i] > 0;
        }
    }
    // Far outside the area falls off steeply.
    constexpr double steepFrom = 20;
    // Logarithms need all four values above 0, and a fitted line can go below. Otherwise the
    // values are joined as they are, and a negative mean beyond 20 arcmin becomes 0.
    const bool isSteep = *theta > steepFrom, takesLogarithms = isSteep && arePositive;
    double means[2], weights[2], mean = 0;
    for (int j = 0; j < 2; ++j) {
        if (takesLogarithms)
            for (double& value : values[j]) value = std::log(value);
        means[j] = interpolated(thetas[0], thetas[1], values[j][0], values[j][1], *theta);
        const int gridAzimuth = azimuth + j;
        vmq_getwghtp_(phi, &gridAzimuth, &weights[j]);
    }
    const int two = 2;
    vmq_wghave_(means, weights, &two, &mean);
    if (takesLogarithms) return std::exp(mean);
    return isSteep ? std::max(mean, 0.) : mean;
}

void vmq_getsmrsp_(int* ie, const double* energy, const int* it, const int* ip, double* area) {
    const int count = areas.ea_n_energy;
    *area = 0;
    if (count < fewestEnergies) return;
    const double *const x = areas.ea_energy, *const y = areas.ea_table[*ip - 1][*it - 1];
    *ie = std::clamp(*ie, 1, count - 1);
    constexpr double steepArea = 130, steepStart = 2.1, steepEnd = 2.4;
    const int below = *ie - 1;
    // A fit over seven points would flatten steep parts, so here just the two neighbours count.
    if (y[below] > steepArea || (*energy >= steepStart && *energy <= steepEnd)) {
        *area = interpolated(x[below], x[below + 1], y[below], y[below + 1], *energy);
        return;
    }
    // The fit is centred on the energy below, except near the ends of the grid. Of 100 energies,
    // counted from 1, index 10 uses 7 to 13, and index 97 the last eight, 93 to 100.
    const bool isAtEnd = *ie + 3 >= count;
    const int points = isAtEnd && *ie > 4 ? 8 : 7;
    const int first = *ie <= 4 ? 0 : isAtEnd ? count - points : below - 3;
    *area = line(x + first, y + first, points, *energy);
}

void vmq_smooth_(const double* x, const double* y, const int* n, const double* x0, double* y0,
                 const int* mode) {
    if (*mode == 0) *y0 = std::accumulate(y, y + *n, 0.) / *n;
    if (*mode == 1) *y0 = line(x, y, *n, *x0);
    if (*mode == 2) *y0 = parabola(x, y, *n, *x0);
}

void vmq_interp_(const double* x1, const double* x2, const double* y1, const double* y2,
                 const double* x, double* y, int* flag) {
    *flag = *x1 == *x2 ? -1 : 0;
    if (*flag == 0) *y = *y1 + (*y2 - *y1) * (*x - *x1) / (*x2 - *x1);
}

// max comes last so that the index is 1 even without a table, when ea_n_theta is 0.
void vmq_gettheta_(int* it, double* thetas) {
    *it = std::max(std::min(*it, areas.ea_n_theta - 1), 1);
    thetas[0] = areas.ea_theta[*it - 1];
    thetas[1] = areas.ea_theta[*it];
}

void vmq_getwghtp_(const double* phi, const int* ip, double* weight) {
    *weight = weightOf(areas.ea_phi[*ip - 1], morquet::foldedAzimuth(*phi));
}

void vmq_getwghtt_(const double* theta, const int* it, double* weight) {
    *weight = weightOf(areas.ea_theta[*it - 1], *theta);
}

void vmq_wghave_(const double* values, const double* weights, const int* n, double* mean) {
    *mean = std::inner_product(values, values + *n, weights, 0.) /
            std::accumulate(weights, weights + *n, 0.);
}
