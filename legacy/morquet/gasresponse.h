/// The gas imager's response: a xenon counter behind a beryllium window and a shield of Mylar and
/// aluminium. Energies are in keV unless a function says eV; positions are measured from the
/// detector's centre, in the unit of the image's widths.
#pragma once

#pragma GCC visibility push(default)
extern "C" {

/// The channel of a line at 5.9 keV, the gas depth and the window's thickness in cm. Tools may
/// change them.
extern double PH_Mn, Xe_thick, Be_thick;
extern char kzhres_version[19];

/// The share of photons that are detected. A flag of 0 applies kzh_eff_correction.
double kzh_eff(int flag, double energy);
double kzh_eff_correction(double energy);
double kzh_efficiency(int flag, double x, double y, double energy);
/// The mean over a band. Sets Be_thick from the window's thickness in micrometres.
double Get_kzh_eff(int flag, double lowest, double highest, double thickness);
double get_kzh_eff_(const double* lowest, const double* highest, const double* thickness,
                    const int* flag);
/// What shield and window let through, and 0.1 cm of gas. Returns the efficiency.
double kzh_elements_trans(double energy, double* shield, double* window, double* gas);

/// The shares of a line's photons in 1024 channels; all 0 outside 0.3 to 15 keV.
void kzh_total_spectrum(double x, double y, double energy, double* spectrum);
/// The image's brightness beside a source at (x, y), for a total of 1; 0 above 15 keV.
double kzh_psf(double x, double y, double energy, double dx, double dy);
double Get_kzh_psf(double x, double y, double energy, double dx, double dy);
double get_kzh_psf_(const double* x, const double* y, const double* energy, const double* dx,
                    const double* dy);
/// The same image as a sum of up to 6 Gaussians. Returns their number.
int kzh_psf_sigma(double x, double y, double energy, double* weights, double* sigmas_x,
                  double* sigmas_y);
/// Returns the pulse height per unit of PH_Mn.
double kzh_kappa(double energy, double* tail_power, double* absorption, double* relative_fwhm);

/// What so many cm of gas let through.
double set_matter(double energy, double depth);
/// A line's profile when the collected share z of the charge has the distribution 1 - (1 -
/// z)^power.
double calc_obunpu(double channel, double peak, double sigma, double power);
double erfcc(double x);

// Absorption in cm2/g, for an energy in eV.
double myler_(const double* energy);
double almnm_(const double* energy);

/// What one of four shields lets through.
double trns_(const double* energy, const int* set);
/// The share of the light within a radius.
float eef_(const void* unused, const float* radius, const float* energy);
}
#pragma GCC visibility pop
