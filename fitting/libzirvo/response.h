/// What a spectrum's channels count of a source's photons.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "identity.h"
#include "parameter.h"
#include "qxmodels/modelfunctions.h"
#include "spectralfiles/spectralfiles.h"
#include "usedfile.h"

#pragma GCC visibility push(default)
namespace zirvo {

struct ChannelEnergies {
    std::vector<double> low, high;  ///< keV, one value a channel
};

class Response {
public:
    /// A dummy: each channel counts the photons of its own energies, 0.1 to 50 keV in equal steps
    /// of the logarithm, with 1 cm2.
    Response(unsigned source, std::size_t channels);
    /// From a matrix file. Throws YellowAlert when it can't be read, or has other channels; 0
    /// allows any number of them.
    Response(unsigned source, std::size_t channels, const std::string& path);

    unsigned sourceNumber() const { return source_; }
    bool isDummy() const { return path_.empty(); }
    const std::string& path() const { return path_; }
    const std::string& arfPath() const { return arfPath_; }
    /// An empty path takes the area away. Throws YellowAlert, also for areas that the matrix holds
    /// already.
    void setArf(const std::string& path);
    /// Whether the matrix tells areas, not only how each energy spreads over the channels.
    bool holdsAreas() const;

    std::size_t numberOfEnergies() const { return edges_.size() - 1; }
    /// The edges of the bins (keV) in which it takes a model's flux.
    const RealArray& energies() const { return edges_; }
    /// Counts/s in each of the file's channels, for photons/cm2/s in each energy bin.
    RealArray fold(const RealArray& flux) const;
    /// cm2 in each energy bin.
    RealArray areas() const;
    const ChannelEnergies& channelEnergies() const { return channelEnergies_; }
    long firstChannel() const { return matrix_.FirstChannel; }  ///< its number in files

    /// An energy E is measured as slope * E + offset. The first number is that of the slope's
    /// parameter, the offset has the next. Throws YellowAlert for values beyond their limits.
    void setGain(double slope, double offset, int firstNumber);
    void removeGain();
    Parameter* slope() const { return slope_.get(); }
    Parameter* offset() const { return offset_.get(); }

    const Identity identity;

private:
    /// The rates at the energies that a gain gives their photons. Those of a bin are spread evenly,
    /// so that a small change of the gain has a small effect.
    RealArray measured(const RealArray& rates) const;
    void addRow(std::size_t row, double rate, RealArray& channels) const;

    unsigned source_;
    std::string path_, arfPath_;
    UsedFile file_, arfFile_;
    RmfRecord matrix_;  // without rows for a dummy
    RealArray edges_;
    std::vector<float> area_;  // empty: 1 everywhere
    ChannelEnergies channelEnergies_;
    std::unique_ptr<Parameter> slope_, offset_;
};

}  // namespace zirvo
#pragma GCC visibility pop
