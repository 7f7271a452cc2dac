#pragma once

#include <vector>

#include "energygrids.h"

namespace responsematrix {

/// A part of a response, in the channels that it reaches.
struct Component {
    int first = 0;  ///< channel of the first value
    std::vector<double> values;
    double sum = 0;

    /// Prepares it for values in the channels first to last, if any. Their sum is 0.
    void reach(int firstChannel, int lastChannel);
    int size() const { return static_cast<int>(values.size()); }
    void addTo(std::vector<double>& row, double scale) const;
};

/// The normal density between two energies.
void fillGaussian(Component& component, const Channels& channels, double centre, double fwhm,
                  double lowest, double highest);
/// An exponential that falls towards lower energies, by a factor e for each step of scale. Without
/// a sum.
void fillShoulder(Component& component, const Channels& channels, double energy, double scale,
                  int first, int last);
/// 1 in each channel from first to last.
void fillContinuum(Component& component, int first, int last);

}  // namespace responsematrix
