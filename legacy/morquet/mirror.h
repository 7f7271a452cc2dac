/// The mirror's effective area and the image that it makes of a point, from tables in files.
///
/// Tools load a file once. Energies are in keV, angles from the axis in arcmin, azimuths in
/// degrees; the mirror looks the same from each of its quarters, in both directions. Without a
/// table all results are 0. In arrays of several dimensions the last index of C is the caller's
/// first.
#pragma once

#pragma GCC visibility push(default)

struct MirrorAreaBlock {
    static constexpr int energies = 500, thetas = 30, phis = 5;

    double ea_table[phis][thetas][energies];
    double ea_energy[energies], ea_theta[thetas], ea_phi[phis];
    int ea_n_energy, ea_n_theta;
    int ea_spare[2];
};

/// For each hundredth of the unit of energy, the grid energy just below.
struct MirrorEnergyOrderBlock {
    int e_order[1200];
};

struct MirrorPsfBlock {
    static constexpr int energies = 20, thetas = 20, phis = 5, radii = 600;

    double psf_table[energies][phis][thetas][radii];  ///< logarithms; minus infinity for 0
    double psf_energy[energies], psf_theta[thetas], psf_phi[phis], psf_radius[radii];
    /// Behind the last radius follows one far outside.
    int psf_n_energy, psf_n_theta, psf_n_phi, psf_n_radius;
};

/// One over the steps of the grids.
struct MirrorPsfStepBlock {
    double idev_energy[20], idev_theta[20], idev_phi[5], idev_radius[600];
};

extern "C" {
extern MirrorAreaBlock vmq_vmqrsp_;
extern MirrorEnergyOrderBlock vmq_e_order_;
extern MirrorPsfBlock vmq_psf_data_;
extern MirrorPsfStepBlock vmq_idev_data_;

// Effective area. The file's angles are 0, 1, 2 and so on, and its azimuths 0, 15, 30 and 45.

void vmqea95b_init_(const char* file, int* status, int file_length);
double vmqea95b_(const double* energy, const double* theta, const double* phi);

// The steps of vmqea95b_. Indices count from 1.

void vmq_rdresp_(const int* unit, const char* file, int* status, int file_length);
void vmq_order_(int* order);
/// The area at an angle and azimuth of the grid, smoothed over energy where it varies little.
void vmq_getsmrsp_(int* ie, const double* energy, const int* it, const int* ip, double* area);
/// At x0, the mean of n values, the straight line or the parabola that fits them best, for a mode
/// of 0, 1 or 2.
void vmq_smooth_(const double* x, const double* y, const int* n, const double* x0, double* y0,
                 const int* mode);
/// On the line through two points. flag is -1, and y as it was, when they have the same x.
void vmq_interp_(const double* x1, const double* x2, const double* y1, const double* y2,
                 const double* x, double* y, int* flag);
void vmq_gettheta_(int* it, double* thetas);
/// Weights by distance from the grid.
void vmq_getwghtp_(const double* phi, const int* ip, double* weight);
void vmq_getwghtt_(const double* theta, const int* it, double* weight);
void vmq_wghave_(const double* values, const double* weights, const int* n, double* mean);

// Image of a point. A failure to load has the status -99.

void vmqpsf95b_init_(const char* file, int* status, int file_length);
double vmqpsf95b_(const double* energy, const double* theta, const double* phi, const double* dx,
                  const double* dy);

void vmq_rdpsf_(const int* unit, const char* file, int* status, int file_length);
/// Takes the logarithms, once after each file.
void vmq_lin2log_(const int* unused);
void vmq_mkidev_(int* status);
void vmq_psf2_(const double* energy, const double* theta, const double* phi, const double* radius,
               double* log_psf);
/// At a radius, for a place of the other grids.
void vmq_getsmpsf_(const int* ir, const double* radius, const int* ie, const int* it, const int* jp,
                   double* value);
}
#pragma GCC visibility pop

namespace morquet {

/// The azimuth's place between 0 and 45 degrees, from where the mirror looks the same.
double foldedAzimuth(double phi);

}  // namespace morquet
