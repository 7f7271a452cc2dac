/// Spectra as files hold them, in the channels that their grouping makes.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "identity.h"
#include "model.h"
#include "response.h"
#include "usedfile.h"

#pragma GCC visibility push(default)
namespace zirvo {

/// One value for each of the file's channels.
struct RawSpectrum {
    std::string name;       ///< of the file
    UsedFile file;          ///< null once the counts are others
    long firstChannel = 1;  ///< its number in the file
    double exposure = 1;    ///< seconds
    double correctionScale = 1;
    bool isPoisson = true;  ///< the counts tell their errors
    bool hasOneAreaScale = true, hasOneBackScale = true;
    RealArray rates;          ///< counts/s
    RealArray expectedRates;  ///< that a simulation drew them from; empty for measured ones
    RealArray variances;      ///< of the rates
    /// What the response leaves uncertain, however many counts there are.
    RealArray systematicVariances;
    RealArray areaScale, backScale;
    std::vector<int> grouping;  ///< 1 begins a channel of several, -1 continues it, 0 is one alone
    std::vector<bool> isBad;
    std::string background, correction, response, area;  ///< files that it names; empty: none

    /// For a simulation: the noise of an earlier one isn't the truth, or it would add up.
    const RealArray& likelyRates() const {
        return expectedRates.size() > 0 ? expectedRates : rates;
    }
};

/// Throws YellowAlert.
RawSpectrum readSpectrum(const std::string& path);

/// A spectrum in channels, each of one or more of the file's.
class Channels {
public:
    explicit Channels(const std::vector<int>& grouping);

    std::size_t size() const { return begins_.size() - 1; }
    /// The first of the file's channels in the i-th one; for size(), the end.
    std::size_t begin(std::size_t i) const { return begins_[i]; }
    RealArray sums(const RealArray& raw) const;
    RealArray firsts(const RealArray& raw) const;

private:
    std::vector<std::size_t> begins_;
};

/// The background or correction of a spectrum; its file name is empty where there is none.
struct Attached {
    std::string path;
    std::unique_ptr<RawSpectrum> spectrum;
};

class SpectralData {
public:
    explicit SpectralData(RawSpectrum raw, int group = 1);

    const RawSpectrum& raw() const { return raw_; }
    const Channels& channels() const { return channels_; }

    /// Throws YellowAlert when it has other channels. An empty path removes it.
    void setAttached(Attached& place, const std::string& path);
    /// With other counts in the same channels.
    void replace(RawSpectrum raw);

    // Counts/s and their standard deviations, channel by channel

    RealArray rates() const { return channels_.sums(raw_.rates); }
    RealArray errors(const RawSpectrum& spectrum) const;
    /// As this spectrum contains them.
    RealArray backgroundRates() const { return channels_.sums(rawBackgroundRates()); }
    RealArray netRates() const;  ///< without background and correction
    RealArray netErrors() const;
    /// How many counts here one of the background's stands for; 0 without a background.
    RealArray backgroundCountScales() const;
    /// What the model predicts, for all sources or one copy of a model.
    RealArray modelRates() const { return channels_.sums(rawModelRates()); }
    RealArray modelRates(const Model& model) const { return channels_.sums(rawModelRates(model)); }
    // In the file's channels
    RealArray rawBackgroundRates() const;
    RealArray likelyBackgroundRates() const;
    RealArray rawModelRates() const;
    RealArray rawModelRates(const Model& model) const;

    /// The active models that it has a response for, in the copies for its data group.
    std::vector<const Model*> models() const;

    /// The one for a source, from 1; null when there is none.
    Response* response(unsigned source) const;
    void setResponse(unsigned source, std::unique_ptr<Response> response);
    /// The first that there is, or null.
    Response* firstResponse() const;
    const std::vector<std::unique_ptr<Response>>& responses() const { return responses_; }
    /// The channels' energies, from their first response; empty without one.
    ChannelEnergies energies() const;
    ChannelEnergies energies(const Response& response) const;

    const Identity identity;
    unsigned number = 0;
    int dataGroup;
    std::vector<bool> isNoticed;
    Attached background, correction;
    std::vector<FluxCalculation> fluxes, luminosities;  ///< the latest, one a source

private:
    /// What the background is multiplied with, for the area and the part of the sky that this
    /// spectrum comes from.
    RealArray backgroundScales() const;

    RawSpectrum raw_;
    Channels channels_;
    std::vector<std::unique_ptr<Response>> responses_;  // by source
};

/// The spectrum's files, channels and rates.
std::ostream& operator<<(std::ostream& stream, const SpectralData& spectrum);

class DataContainer {
public:
    std::size_t numberOfSpectra() const { return spectra_.size(); }
    /// From 1; null when there is none.
    SpectralData* lookup(std::size_t number) const;
    const std::vector<std::unique_ptr<SpectralData>>& all() const { return spectra_; }

    /// Puts it in the place of the one with that number, or behind the last.
    void put(std::size_t number, std::unique_ptr<SpectralData> spectrum);
    void remove(std::size_t number);
    void clear();

    /// The highest source that any spectrum has a response for, but at least 1 where there are
    /// spectra.
    unsigned numberOfSources() const;
    int numberOfGroups() const;
    std::vector<Response*> responses() const;

private:
    void renumber();

    std::vector<std::unique_ptr<SpectralData>> spectra_;
};

}  // namespace zirvo

namespace QXContainer {
extern zirvo::DataContainer* datasets;
}
#pragma GCC visibility pop
