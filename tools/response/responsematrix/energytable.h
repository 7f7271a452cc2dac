/// Calibration curves over a grid of energies.
#pragma once

#include <string>
#include <vector>

#include "qorfits.h"
#include "qormath.h"

namespace responsematrix {

/// Throws unless there are two energies or more, in ascending order. where names their table.
void checkEnergies(const std::vector<double>& energies, const std::string& where);

/// How far a part of a response reaches, in keV, from a keyword in eV. Throws for a negative value.
double readRange(qorfits::FilePtr table, const std::string& key);

/// Where an energy lies in the grid.
class EnergyPlace {
public:
    /// hint makes a pass in ascending order cheap. It holds the interval found last, from 0.
    EnergyPlace(double energy, const std::vector<double>& energies, qormath::IndexType& hint);

    /// Linear between the grid's points; beyond them the last interval's line goes on.
    double in(const std::vector<double>& curve) const;
    bool isOutside() const { return isOutside_; }

private:
    double energy_;
    const std::vector<double>& energies_;
    qormath::IndexType interval_;
    bool isOutside_ = false;
};

}  // namespace responsematrix
