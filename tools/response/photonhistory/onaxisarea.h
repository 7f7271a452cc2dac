/// A telescope's effective area for a source on its axis, and what ray-traced photons make of it
/// for others. Energies are in keV, areas in cm^2; failures are std::runtime_error.
#pragma once

#include <string>
#include <vector>

namespace photonhistory {

struct AreaPoints {
    std::vector<double> energies, areas;
};
AreaPoints readArea(const std::string& file);

/// Whether an energy lies between the first and the last traced one.
bool isWithin(const std::vector<double>& traced, double energy);
/// The points that do.
AreaPoints pointsWithin(const std::vector<double>& traced, const AreaPoints& table);
/// The same, but they must be the traced energies, one for one; file names the table in the
/// message.
AreaPoints pointsAtTraced(const std::vector<double>& traced, const AreaPoints& table,
                          const std::string& file);
/// Reads a table on a finer grid, which must reach from the first to the last traced energy.
AreaPoints readFineArea(const std::string& file, const std::vector<double>& traced);

/// Tells when the photons cover only some of a response's energies, as is usual, and throws when
/// they cover none.
void checkCoverage(const std::vector<double>& traced, const std::vector<double>& energies,
                   const std::string& response);

/// Without traced photons, or an on-axis area, there is no ratio of areas at an energy.
void checkTraced(double photons, double energy);
void checkOnAxis(double area, double energy);

/// Off the axis the area is smaller, by ratios known at the traced energies.
struct TracedRatios {
    std::vector<double> energies, ratios;
    std::vector<long long> photons;  ///< that each ratio was counted from
};
/// The ratios at other energies, by a polynomial through the known ones or, where they are too many
/// for its highest degree, close to them. Where it would miss a known ratio by more than 5 % and
/// three times the scatter of its photons, or swing between the traced energies, the known ratios
/// are interpolated; beyond them the last one holds. No ratio is below 0.
std::vector<double> smoothRatios(const TracedRatios& traced, int highestDegree,
                                 const std::vector<double>& energies);

}  // namespace photonhistory
