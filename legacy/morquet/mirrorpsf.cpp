/*
 * Finds how strong the image of a point is at an offset from its centre, by interpolating a table
 * of logarithms in radius, energy, angle and azimuth. vmqpsf95b_init_ must run first: it reads the
 * file, and then takes the logarithms and the inverse steps, both of which rely on the sizes that
 * the reading sets. vmqpsf95b_ has vmq_psf2_ find the logarithm and returns its exponential.
 * Without a table psf_n_energy is 0, the logarithm is minus infinity and the result 0.
 */
#include <algorithm>
#include <cmath>
#include <limits>
#include <string>
#include <vector>

#include "mirror.h"
#include "mirrorfile.h"

MirrorPsfBlock vmq_psf_data_;
MirrorPsfStepBlock vmq_idev_data_;

namespace {

const MirrorPsfBlock& psf = vmq_psf_data_;
constexpr double nothing = -std::numeric_limits<double>::infinity();

constexpr double radiusStep = 0.05;
constexpr double farOutside = 1000, farShare = 1e-40;

void setRadii(int count) {
    MirrorPsfBlock& block = vmq_psf_data_;
    // The file's radius column gives only the number of radii. Their values are made here, in the
    // middles of steps of 0.05: 0.025, 0.075 and so on.
    for (int k = 0; k < count; ++k) block.psf_radius[k] = (k + 0.5) * radiusStep;
    block.psf_radius[count] = block.psf_radius[count - 1] + farOutside;
    block.psf_n_radius = count;
}

void readPsf(int unit, const std::string& name) {
    morquet::UnitFile file(unit, name, READONLY, "");
    morquet::moveToMirrorTable(file, "");
    enum { radiusColumn = 1, thetaColumn = 3, phiColumn, lowColumn, highColumn, psfColumn };
    const int radii = morquet::gridSize(file, radiusColumn, 2, psf.radii),
              thetas = morquet::gridSize(file, thetaColumn, 2, psf.thetas),
              phis = morquet::gridSize(file, phiColumn, 3, psf.phis),
              energies = morquet::gridSize(file, lowColumn, 2, psf.energies);
    double pixelSize = 0;
    morquet::requireKey(file, "PIXSIZE", pixelSize, "");
    MirrorPsfBlock& block = vmq_psf_data_;
    // While this is 0, vmq_psf2_ finds no table, so a read that fails halfway can't leave a
    // mixture of two files in use.
    block.psf_n_energy = 0;
    morquet::convertColumn(file, thetaColumn, "arcmin");
    morquet::convertColumn(file, phiColumn, "deg");
    for (const int bound : {lowColumn, highColumn}) morquet::convertColumn(file, bound, "keV");
    morquet::readGrid(file, thetaColumn, thetas, block.psf_theta);
    morquet::readGrid(file, phiColumn, phis, block.psf_phi);
    const std::vector<double> low = morquet::readTable(file, lowColumn, energies),
                              high = morquet::readTable(file, highColumn, energies);
    for (int i = 0; i < energies; ++i) block.psf_energy[i] = (low[i] + high[i]) / 2;
    const std::vector<double> values =
        morquet::readTable(file, psfColumn, radii * thetas * phis * energies);
    const double* from = values.data();
    for (int energy = 0; energy < energies; ++energy) {
        for (int phi = 0; phi < phis; ++phi) {
            for (int theta = 0; theta < thetas; ++theta, from += radii) {
                double* const profile = block.psf_table[energy][phi][theta];
                std::transform(from, from + radii, profile,
                               [&](double value) { return value / pixelSize; });
                // The last place belongs to the radius far outside. Interpolated in logarithms
                // over the 1000 between the two, the image fades tenfold for every 25 further out,
                // so at 100 beyond the last true radius 1e-4 is left.
                profile[radii - 1] = profile[radii - 2] * farShare;
            }
        }
    }
    setRadii(radii - 1);
    block.psf_n_theta = thetas;
    block.psf_n_phi = phis;
    block.psf_n_energy = energies;
}

/// Between two logarithms. Nothing remains where one that has a share stands for 0.
double interpolated(double x1, double x2, double y1, double y2, double x) {
    // On a grid point the neighbour has no share, so a neighbour of 0 must not wipe out the value.
    if (x == x1) return y1;
    if (x == x2) return y2;
    // With y1 at minus infinity the formula would add infinities of opposite sign and give NaN.
    if (y1 == nothing || y2 == nothing) return nothing;
    double y = y1;
    int flag = 0;
    vmq_interp_(&x1, &x2, &y1, &y2, &x, &y, &flag);
    return y;
}

}  // namespace

void vmq_rdpsf_(const int* unit, const char* file, int* status, int file_length) {
    *status = 0;
    cfaces::guarded(status, [&] { readPsf(*unit, cfaces::fromPadded(file, file_length)); });
}

// k goes up to psf_n_radius itself to take in the place far outside. A second run would take
// logarithms of logarithms and ruin the table.
void vmq_lin2log_(const int*) {
    for (int energy = 0; energy < psf.psf_n_energy; ++energy)
        for (int phi = 0; phi < psf.psf_n_phi; ++phi)
            for (int theta = 0; theta < psf.psf_n_theta; ++theta)
                for (int k = 0; k <= psf.psf_n_radius; ++k) {
                    double& value = vmq_psf_data_.psf_table[energy][phi][theta][k];
                    value = value > 0 ? std::log(value) : nothing;
                }
}

void vmq_mkidev_(int* status) {
    *status = 0;
    const auto fill = [](const double* grid, int steps, double* inverse) {
        for (int i = 0; i < steps; ++i) inverse[i] = 1 / (grid[i + 1] - grid[i]);
    };
    MirrorPsfStepBlock& steps = vmq_idev_data_;
    fill(psf.psf_energy, psf.psf_n_energy - 1, steps.idev_energy);
    fill(psf.psf_theta, psf.psf_n_theta - 1, steps.idev_theta);
    fill(psf.psf_phi, psf.psf_n_phi - 1, steps.idev_phi);
    // With the radius far outside there is one point more than psf_n_radius, hence no minus 1
    // here.
    fill(psf.psf_radius, psf.psf_n_radius, steps.idev_radius);
}

void vmqpsf95b_init_(const char* file, int* status, int file_length) {
    const int unit = 21;
    vmq_rdpsf_(&unit, file, status, file_length);
    if (*status) {
        *status = -99;
        return;
    }
    vmq_lin2log_(status);
    vmq_mkidev_(status);
}

double vmqpsf95b_(const double* energy, const double* theta, const double* phi, const double* dx,
                  const double* dy) {
    // The angle is scaled here and not in vmq_psf2_, which takes its angle as one on the grid. Of
    // dx and dy only the distance counts, so the image is round.
    constexpr double angleScale = 1.0181088;
    const double angle = angleScale * *theta, radius = std::hypot(*dx, *dy);
    double logarithm = 0;
    vmq_psf2_(energy, &angle, phi, &radius, &logarithm);
    return std::exp(logarithm);
}

void vmq_psf2_(const double* energy, const double* theta, const double* phi, const double* radius,
               double* log_psf) {
    *log_psf = nothing;
    if (psf.psf_n_energy == 0) return;
    const double azimuth = morquet::foldedAzimuth(*phi);
    const double* const energies = psf.psf_energy;
    const auto above = std::lower_bound(energies, energies + psf.psf_n_energy, *energy) - energies;
    // Indices name the lower neighbour, counted from 1. Angle and radius use the first step alone,
    // which takes even steps for granted, and angles from 0: with steps of 5, an angle of 12 gives
    // 3, between 10 and 15. The first radius lies half a step out, hence the 0.5: a radius of 0.16
    // gives 3.7, so 3, between 0.125 and 0.175.
    const int ie = std::clamp(static_cast<int>(above), 1, psf.psf_n_energy - 1),
              it = morquet::truncated(*theta * vmq_idev_data_.idev_theta[0] + 1, 1,
                                      psf.psf_n_theta - 1),
              jp = azimuth < 30 ? 1 : 2,
              ir = morquet::truncated(*radius * vmq_idev_data_.idev_radius[0] + 0.5, 1,
                                      psf.psf_n_radius);
    // The three levels below each call the one inside twice, so one result takes eight
    // interpolations over the radius.
    const auto atGrid = [&](int e, int t, int p) {
        double value = 0;
        vmq_getsmpsf_(&ir, radius, &e, &t, &p, &value);
        return value;
    };
    const auto overEnergy = [&](int t, int p) {
        return interpolated(energies[ie - 1], energies[ie], atGrid(ie, t, p), atGrid(ie + 1, t, p),
                            *energy);
    };
    const auto overAngle = [&](int p) {
        return interpolated(psf.psf_theta[it - 1], psf.psf_theta[it], overEnergy(it, p),
                            overEnergy(it + 1, p), *theta);
    };
    *log_psf = interpolated(psf.psf_phi[jp - 1], psf.psf_phi[jp], overAngle(jp), overAngle(jp + 1),
                            azimuth);
}

// Inside the first radius the profile is flat. At the last index the upper neighbour is the radius
// far outside.
void vmq_getsmpsf_(const int* ir, const double* radius, const int* ie, const int* it, const int* jp,
                   double* value) {
    const double* const profile = psf.psf_table[*ie - 1][*jp - 1][*it - 1];
    const int k = *ir - 1;
    *value = *radius < psf.psf_radius[0] ? profile[0]
                                         : interpolated(psf.psf_radius[k], psf.psf_radius[k + 1],
                                                        profile[k], profile[k + 1], *radius);
}
