/*
 * Turns spectra and models into bins, bins into panels and panels into drawings. plot() works out
 * the bins of each kind and spectrum and keeps them in kinds_ and plotted_, which have the same
 * order and length. draw() makes panels from these with the present labels, scales and commands,
 * so converse() can restyle a plot without computing its bins again, and plotted() hands out the
 * numbers behind it. Plotter commands stay in the settings and are applied again at each drawing.
 */
#include "plot.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <stdexcept>

#include "libvkb/restyle.h"
#include "streams.h"
#include "text/text.h"

zirvo::PlotDirector* QXContainer::plot = new zirvo::PlotDirector;

namespace zirvo {
namespace {

void requireKind(const std::string& kind) {
    constexpr std::array kinds = {"data", "counts", "model", "residuals", "deviations"};
    if (std::ranges::find(kinds, kind) == kinds.end())
        throw YellowAlert("There is no plot \"" + kind +
                          "\", only data, counts, model, residuals and deviations.");
}

/// Whether it shows how far the data are from the model.
bool isDifference(const std::string& kind) { return kind == "residuals" || kind == "deviations"; }

// The model becomes a line at 0, from which the differences can be read.
void subtractModel(PlotBins& bins) {
    for (std::size_t i = 0; i < bins.y.size(); ++i) {
        bins.y[i] -= bins.model[i];
        bins.model[i] = 0;
    }
}

// Needs the model subtracted first. A difference of 6 with an error of 2 becomes 3 with an error
// of 1; without a positive error it is NAN.
void divideByErrors(PlotBins& bins) {
    for (std::size_t i = 0; i < bins.y.size(); ++i) {
        bins.y[i] = bins.yError[i] > 0 ? bins.y[i] / bins.yError[i] : NAN;
        bins.yError[i] = 1;
    }
}

std::vector<float> toFloat(const std::vector<double>& values) {
    return {values.begin(), values.end()};
}

/// cm2 at an energy, from the response's bin.
double areaAt(const RealArray& edges, const RealArray& areas, double energy) {
    // The bin begins at the edge before the first one above the energy: with edges 1, 2, 4 and
    // energy 2.5, that is bin 1. Energies outside the edges get the first or last bin.
    const auto next = std::upper_bound(std::begin(edges), std::end(edges), energy);
    const long bin =
        std::clamp(next - std::begin(edges) - 1, 0L, static_cast<long>(areas.size()) - 1);
    return areas[bin];
}

}  // namespace

void PlotDirector::addPlace(PlotBins& bins, double first, double last) const {
    bins.x.push_back((first + last) / 2);
    // Half the width, made positive because wavelengths fall as energies rise. modelBins doubles
    // it to get the width back.
    bins.xError.push_back(std::abs(last - first) / 2);
}

std::vector<PlotChannel> PlotDirector::channelsOf(const std::string& kind,
                                                  const SpectralData& spectrum) const {
    const ChannelEnergies energies = spectrum.energies();
    // Energies can be missing only if channels are plotted and nothing is divided by the area.
    if (energies.low.empty() && (settings.xAxis.kind != PlotAxis::Kind::channel || settings.area))
        throw YellowAlert("Spectrum " + std::to_string(spectrum.number) +
                          " has no response, so the energies of its channels aren't known.");
    const RealArray net = spectrum.netRates(), errors = spectrum.netErrors(),
                    model = spectrum.modelRates(), background = spectrum.backgroundRates();
    // Counts are rates times exposure: 0.5 per second over 1000 s gives 500.
    const double exposure = spectrum.raw().exposure, factor = kind == "counts" ? exposure : 1;
    const Response* response = spectrum.firstResponse();
    const RealArray edges = response ? response->energies() : RealArray(),
                    areas = response ? response->areas() : RealArray();
    std::vector<PlotChannel> channels;
    for (std::size_t i = 0; i < net.size(); ++i) {
        // The area is looked up at the energy without redshift, which moves only the places on the
        // axis.
        const double area =
            settings.area ? areaAt(edges, areas, (energies.low[i] + energies.high[i]) / 2) : 1;
        // An area of 0 would make the scale infinite, so such bins are left out like those not
        // noticed.
        if (!spectrum.isNoticed[i] || area == 0) continue;
        const double scale = factor / area;
        const auto begin = static_cast<double>(spectrum.channels().begin(i)),
                   end = static_cast<double>(spectrum.channels().begin(i + 1));
        // Channels count from 0 here and are centred on whole numbers from 1: begin 0 and end 1
        // give 0.5 to 1.5. Other axes can run against energy, so minmax puts the two places in
        // order.
        const auto [low, high] =
            settings.xAxis.kind == PlotAxis::Kind::channel
                ? std::pair(begin + 0.5, end + 0.5)
                : std::minmax({settings.xAxis.place(energies.low[i] * (1 + settings.redshift)),
                               settings.xAxis.place(energies.high[i] * (1 + settings.redshift))});
        channels.push_back({low, high, end - begin, net[i] * exposure, errors[i] * exposure,
                            net[i] * scale, errors[i] * scale, model[i] * scale,
                            background[i] * scale});
    }
    return channels;
}

PlotBins PlotDirector::dataBins(const std::string& kind, const SpectralData& spectrum) const {
    // A rebinnedSpectrum of -1 stands for all spectra; otherwise only the one with that number is
    // rebinned.
    const bool isJoined = settings.rebinnedSpectrum == -1 ||
                          settings.rebinnedSpectrum == static_cast<int>(spectrum.number);
    PlotBins bins = joined(channelsOf(kind, spectrum), isJoined ? settings.rebinning : Rebinning{});
    // Differences are taken after joining, so deviations are divided by the errors of the joined
    // bins.
    if (isDifference(kind)) subtractModel(bins);
    if (kind == "deviations") divideByErrors(bins);
    return bins;
}

PlotBins PlotDirector::modelBins(const SpectralData& spectrum) const {
    PlotBins bins;
    const Response* response = spectrum.firstResponse();
    const std::vector<const Model*> models = spectrum.models();
    if (!response || models.empty())
        throw YellowAlert("Spectrum " + std::to_string(spectrum.number) +
                          " needs a response and a model to plot that.");
    const RealArray edges = response->energies();
    const int number = static_cast<int>(spectrum.number);
    PlotAxis axis = settings.xAxis;
    // A model has no channels.
    if (axis.kind == PlotAxis::Kind::channel) axis = {PlotAxis::Kind::energy, "keV", 1};
    std::vector<double> widths;
    for (std::size_t i = 0; i + 1 < edges.size(); ++i) {
        const double low = edges[i] * (1 + settings.redshift);
        const double high = edges[i + 1] * (1 + settings.redshift);
        addPlace(bins, axis.place(low), axis.place(high));
        const bool isPerHz = settings.perHz && axis.kind == PlotAxis::Kind::wavelength;
        // Per Hz, the width comes from the energies, as the places on the axis are wavelengths;
        // otherwise it is the width on the axis.
        widths.push_back(isPerHz ? (high - low) * energyUnits.at("Hz") : 2 * bins.xError.back());
    }
    const auto densities = [&](const RealArray& flux) {
        // Fluxes are totals per bin: 0.2 in a bin 0.1 wide is a density of 2. A bin without width
        // gets 0 instead of a division by 0.
        std::vector<double> values(std::begin(flux), std::end(flux));
        for (std::size_t i = 0; i < values.size(); ++i)
            values[i] = widths[i] > 0 ? values[i] / widths[i] : 0;
        return values;
    };
    // There is one bin fewer than edges. The models add up in this one array, while their
    // components stay separate curves.
    RealArray flux(edges.size() - 1);
    for (const Model* model : models) {
        flux += model->flux(edges, number);
        if (!settings.add) continue;
        for (const RealArray& component : model->additiveFluxes(edges, number))
            bins.components.push_back(densities(component));
    }
    bins.y = bins.model = densities(flux);
    return bins;
}

PlotBins PlotDirector::binsOf(const std::string& kind, const SpectralData& spectrum) const {
    return kind == "model" ? modelBins(spectrum) : dataBins(kind, spectrum);
}

vkb::Panel PlotDirector::panelOf(const std::string& kind,
                                 const std::vector<PlotBins>& spectra) const {
    const PlotAxis::Kind axis = settings.xAxis.kind;
    const bool isModel = kind == "model", isChannel = axis == PlotAxis::Kind::channel;
    // modelBins falls back to keV when the axis has channels, and the label must agree with that.
    const std::string unit = isModel && isChannel ? "keV" : settings.xAxis.unit;
    const std::string density = settings.perHz && axis == PlotAxis::Kind::wavelength ? "Hz" : unit;
    const std::string area = settings.area ? "/cm^2" : "";
    vkb::Panel panel;
    panel.x = {unit, settings.xLog, {}};
    // Differences are never drawn on a logarithmic scale, for they can be negative.
    panel.y = {isModel                ? "photons/cm^2/s/" + density
               : kind == "counts"     ? "counts/channel" + area
               : kind == "deviations" ? "deviations, sigma"
                                      : kind + ", counts/s/channel" + area,
               settings.yLog && !isDifference(kind),
               {}};
    int colour = 1;  // the data's; the next is the model's
    for (const PlotBins& bins : spectra) {
        const std::vector<float> x = toFloat(bins.x), xError = toFloat(bins.xError);
        const auto addSteps = [&](const std::vector<double>& values) {
            panel.curves.push_back({x, toFloat(values), xError, {}, vkb::Style::steps, colour + 1});
        };
        // For a model, y and model are the same numbers, so only the steps are drawn.
        if (!isModel)
            panel.curves.push_back(
                {x, toFloat(bins.y), xError, toFloat(bins.yError), vkb::Style::points, colour});
        addSteps(bins.model);
        if (settings.background && !isModel && !isDifference(kind)) addSteps(bins.background);
        std::ranges::for_each(bins.components, addSteps);
        // Data get the colours 1, 3, 5 up to 15, then 3 again, since 15 % 14 + 2 = 3; the steps
        // take the next number.
        colour = colour % 14 + 2;
    }
    return panel;
}

void PlotDirector::draw() const {
    std::vector<vkb::Panel> panels;
    for (std::size_t i = 0; i < kinds_.size(); ++i)
        panels.push_back(panelOf(kinds_[i], plotted_[i]));
    if (settings.splashPage) panels.front().title = "Spectra and models";
    draw(std::move(panels), settings.device);
}

void PlotDirector::draw(std::vector<vkb::Panel> panels, const std::string& device) const {
    try {
        // Panels are made anew for each drawing, so all commands have to be applied again. They
        // change the first panel only.
        for (const std::string& command : settings.commands)
            if (!vkb::restyle(panels.front(), command))
                throw std::runtime_error("\"" + command + "\" is no command for the plotter");
        vkb::draw(panels, device);
    } catch (const std::runtime_error& error) {
        throw YellowAlert(error.what());
    }
}

void PlotDirector::plot(const std::vector<std::string>& kinds) {
    std::ranges::for_each(kinds, requireKind);
    if (QXContainer::datasets->all().empty()) throw YellowAlert("There are no spectra to plot.");
    std::vector<std::vector<PlotBins>> panels;
    for (const std::string& kind : kinds) {
        panels.emplace_back();
        for (const auto& spectrum : QXContainer::datasets->all())
            panels.back().push_back(binsOf(kind, *spectrum));
    }
    // Anything that throws while the bins are worked out does so before this, and the former plot
    // stays available.
    kinds_ = kinds;
    plotted_ = std::move(panels);
    draw();
}

void PlotDirector::addCommand(const std::string& command) {
    // The command is tried with all earlier ones on a panel without curves, sent to "/null". It
    // stays for later drawings only if that works.
    settings.commands.push_back(command);
    try {
        const vkb::Panel blank{"", {"", settings.xLog}, {"", settings.yLog}, {}};
        draw({blank}, "/null");
    } catch (const YellowAlert&) {
        settings.commands.pop_back();
        throw;
    }
}

void PlotDirector::converse() {
    QXchannel* channel = tpin.getChannel();
    while (channel) {
        tcout.flush();
        const std::string command = channel->prompts({"PLT> "}).front();
        if (command.empty() || text::isEqualNoCase(command, "exit")) return;
        // A command that fails is taken out again, or it would make each later drawing fail; the
        // conversation goes on with the next prompt.
        settings.commands.push_back(command);
        try {
            draw();
        } catch (const YellowAlert&) {
            settings.commands.pop_back();
        }
    }
}

const PlotBins* PlotDirector::plotted(std::size_t panel, std::size_t spectrum) const {
    // Both numbers count from 1, so 0 has to be refused before 1 is subtracted. The pointer leads
    // into plotted_ and holds only until the next plot() replaces that.
    if (panel < 1 || panel > plotted_.size() || spectrum < 1 ||
        spectrum > plotted_[panel - 1].size())
        return nullptr;
    return &plotted_[panel - 1][spectrum - 1];
}

}  // namespace zirvo
