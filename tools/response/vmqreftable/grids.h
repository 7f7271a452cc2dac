/// The energies and angles of the output.
#pragma once

#include <string>
#include <vector>

namespace vmqreftable {

/// A photon energy in the units that the calculations use.
struct Photon {
    explicit Photon(double energy);

    double m_energy;       ///< eV
    double m_lambda;       ///< wavelength in Angstrom
    double m_lambdaCm;     ///< in cm
    double m_lambdaCmSq;   ///< squared
    double m_lambdaSqFac;  ///< 8 pi^2 / wavelength^2, in 1/Angstrom^2
};

struct Energy {
    std::vector<Photon> m_photons;
};

struct Angle {
    std::vector<double> m_angle;  ///< grazing angles in radians
};

/// Reads a grid file or, where there is none so called, a list of energies in keV.
void initialize_energy(const std::string& energyfile, Energy& energy);
void initialize_angle(const std::string& anglefile, Angle& angle);

}  // namespace vmqreftable
