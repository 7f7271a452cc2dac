/// The energies that photons have, and those that the detector's channels stand for. Parameters are
/// in eV, all else in keV.
#pragma once

#include <string>
#include <vector>

namespace responsematrix {

struct EnergyBins {
    std::vector<double> low, high, mid;

    void add(double lowEnergy, double highEnergy);
    int size() const { return static_cast<int>(mid.size()); }
};

/// The input energies as parameters give them: intervals that join, each with bins of its own
/// width.
struct Intervals {
    std::vector<double> dein;  ///< width of a bin, eV
    std::vector<long long> nchanin;
    long long bins = 0;
};
/// Splits both parameters. Throws unless there are bins, all of a positive width.
Intervals readIntervals(const std::string& dein, const std::string& nchanin);
EnergyBins inputBins(double eminin, const Intervals& intervals);

/// The output channels, all of one width.
struct Channels {
    double lowest = 0, width = 0;
    EnergyBins bins;

    int size() const { return bins.size(); }
    /// The channel that holds an energy, or the nearest one.
    int at(double energy) const;
    /// The centres from a channel on, for libraries that only read them.
    double* centresFrom(int channel) const;
};
/// Throws unless there are channels and their width is positive. Warns where they aren't those of
/// the instrument's PI, which are piWidth wide (eV): spectra are counted in these.
Channels outputChannels(double eminout, double deout, double nchanout, double piWidth);

}  // namespace responsematrix
