/*
 * Fills the parts of a response, each stored just for the channels that it reaches, and adds them
 * to full rows. A fill function first calls reach to set the range, then lets vosket compute the
 * values; addTo comes last.
 */
#include "component.h"

#include <algorithm>

#include "vosket.h"

namespace responsematrix {

void Component::reach(int firstChannel, int lastChannel) {
    // Channels 3 to 5 give three values, and a last channel below the first gives none. resize
    // keeps old numbers, so whoever calls reach must overwrite them.
    first = firstChannel;
    values.resize(std::max(0, lastChannel - firstChannel + 1));
    sum = 0;
}

// The row must extend at least to the component's last channel; nothing here checks it.
void Component::addTo(std::vector<double>& row, double scale) const {
    std::transform(values.begin(), values.end(), row.begin() + first, row.begin() + first,
                   [scale](double value, double old) { return old + scale * value; });
}

// vosket clears every channel that it knows of, so it is shown the component's alone.

void fillGaussian(Component& component, const Channels& channels, double centre, double fwhm,
                  double lowest, double highest) {
    // vosket gets channel numbers relative to the first, so the centres must start there too.
    component.reach(channels.at(lowest), channels.at(highest));
    vosket::gaussianPeak(centre, 0, component.size() - 1, component.size(), fwhm,
                         channels.centresFrom(component.first), component.values.data(),
                         component.sum);
}

void fillShoulder(Component& component, const Channels& channels, double energy, double scale,
                  int first, int last) {
    component.reach(first, last);
    vosket::exponentialShoulder(energy, 0, component.size() - 1, component.size(), scale,
                                channels.centresFrom(first), component.values.data(),
                                component.sum);
}

void fillContinuum(Component& component, int first, int last) {
    component.reach(first, last);
    vosket::continuumPeak(0, 0, component.size() - 1, component.size(), nullptr,
                          component.values.data(), component.sum);
}

}  // namespace responsematrix
