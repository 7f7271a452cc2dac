/// Plots of spectra, models and their difference.
#pragma once

#include <array>
#include <string>
#include <vector>

#include "libvkb/plotter.h"
#include "plotaxis.h"
#include "plotbins.h"
#include "spectrum.h"

#pragma GCC visibility push(default)
namespace zirvo {

struct PlotSettings {
    bool add = false;         ///< models also show their additive components
    bool area = false;        ///< rates are divided by the effective area
    bool background = false;  ///< shown beside the data
    bool splashPage = true;   ///< the first panel has a title
    bool perHz = false;       ///< a model over wavelengths is given per Hz
    bool xLog = false, yLog = false;
    std::array<double, 3> id{};  ///< kept for scripts: the engine has no lists of lines
    double redshift = 0;         ///< energies are shown as at a source there
    std::string device = "/null";
    PlotAxis xAxis;
    Rebinning rebinning;
    int rebinnedSpectrum = -1;          ///< the only one; -1: all
    std::vector<std::string> commands;  ///< for the plotter, on the first panel; see addCommand
};

class PlotDirector {
public:
    /// Draws a panel for each of "data", "counts", "model", "residuals" and "deviations", which are
    /// residuals in units of their errors. Throws YellowAlert.
    void plot(const std::vector<std::string>& kinds);
    /// Throws YellowAlert for a command that the plotter can't carry out.
    void addCommand(const std::string& command);
    /// Draws again after each command for the plotter that the user gives; an empty one ends.
    void converse();

    /// What was plotted last, from 1; null when there is no such panel or spectrum.
    const PlotBins* plotted(std::size_t panel, std::size_t spectrum) const;

    PlotSettings settings;

private:
    PlotBins binsOf(const std::string& kind, const SpectralData& spectrum) const;
    /// The noticed ones.
    std::vector<PlotChannel> channelsOf(const std::string& kind,
                                        const SpectralData& spectrum) const;
    PlotBins dataBins(const std::string& kind, const SpectralData& spectrum) const;
    PlotBins modelBins(const SpectralData& spectrum) const;
    void addPlace(PlotBins& bins, double first, double last) const;
    void draw() const;
    void draw(std::vector<vkb::Panel> panels, const std::string& device) const;
    vkb::Panel panelOf(const std::string& kind, const std::vector<PlotBins>& spectra) const;

    std::vector<std::string> kinds_;
    std::vector<std::vector<PlotBins>> plotted_;
};

}  // namespace zirvo

namespace QXContainer {
extern zirvo::PlotDirector* plot;
}
#pragma GCC visibility pop
