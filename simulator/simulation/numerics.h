/// Tables and spectra on energy grids. Tables ascend and have at least one point.
#pragma once

#include <cstddef>
#include <span>
#include <vector>

namespace simulation {

// Positions and times of simulated events depend on these digits.
inline constexpr double radiansPerDegree = 0.01745329252, fullTurn = 6.28318531;
inline constexpr double ergPerKev = 1.60218e-9;
/// Column densities of the absorption model are in this unit, cm^-2.
inline constexpr double columnUnit = 1e22;

/// The first place whose value isn't below x; the last one when all are.
std::size_t find_bin(std::span<const double> table, double x);

/// The value of y at x = t: a power law between points where all four coordinates are positive,
/// linear between others, constant beyond the ends.
double interp_loglog(std::span<const double> x, std::span<const double> y, double t);

struct Band {
    double low, high;  ///< keV
};

/// Sum of energy times photons within a band, by the share of each bin that lies there. Bins are
/// given by their edges, and photons have the energy of their bin's centre.
double band_sum(std::span<const double> edges, std::span<const double> photons, const Band& band);

/// Scales a spectrum to an energy flux in a band, in erg; one without flux there becomes 0.
void scaleToFlux(std::span<double> photons, std::span<const double> edges, const Band& band,
                 double flux);

/// A run's energies, with further bins as far as a band reaches beyond them. A source has its flux
/// in the whole band, whatever the run sees of it. A band from 0 keV or without an end reaches no
/// further than the run.
class BandGrid {
public:
    BandGrid(std::span<const double> runEdges, const Band& band);

    const std::vector<double>& edges() const { return edges_; }
    /// The run's part of a spectrum.
    std::vector<double> cut(std::span<const double> photons) const;

private:
    std::vector<double> edges_;
    std::size_t first_, count_;  // the run's bins
};

/// Distributes the photons of a table's bins over another grid's. Both are given by their edges.
std::vector<double> spec_interp(std::span<const double> tableEdges, std::span<const double> photons,
                                std::span<const double> gridEdges);

}  // namespace simulation

#pragma GCC visibility push(default)
/// The logarithm of the gamma function, for x > 0.
extern "C" double gammln(double x);
#pragma GCC visibility pop
