/*
 * Carries out the setplot command and the plotting commands. The second word of setplot picks a
 * setting, and the words after it are checked before they are stored in the plot director's
 * settings. Plotting then hands the wanted kinds of panels to the same director.
 */
#include <algorithm>

#include "commands.h"
#include "plot.h"
#include "text/text.h"
#include "words.h"

using namespace zirvo;

namespace {

constexpr const char* form =
    "setplot add | area | background | perhz | splashpage | xlog | ylog on|off, device NAME, id "
    "TEMPERATURE EMISSIVITY REDSHIFT, lastrebin SIGNIFICANCE CHANNELS SPECTRUM quad|sqrt|poiss-1|"
    "poiss-2|poiss-3, redshift Z, xaxis channel|UNIT, command TEXT";

[[noreturn]] void explain() { throw YellowAlert(std::string("The command is: ") + form); }

bool isOn(const std::string& word) {
    if (word != "on" && word != "off") explain();
    return word == "on";
}

// Energies are tried before wavelengths, which decides about short beginnings: "m" is MeV, while
// "mi" matches no energy and becomes micron. "channel" must be written in full.
PlotAxis axisIn(const std::string& word) {
    if (text::isEqualNoCase(word, "channel")) return {};
    if (const auto* unit = findUnit(energyUnits, word))
        return {PlotAxis::Kind::energy, unit->first, unit->second};
    if (const auto* unit = findUnit(wavelengthUnits, word))
        return {PlotAxis::Kind::wavelength, unit->first, unit->second};
    throw YellowAlert("\"" + word + "\" is no unit of energy or wavelength.");
}

/// The spectrum and the kind of error may be left out.
void setRebinning(const QXGlobal::Words& words, PlotSettings& settings) {
    if (words.size() < 4) explain();
    // The new values are gathered in a copy, so a bad word further on leaves the old rebinning
    // untouched. The kind of error starts from the current one and stays when it is left out.
    Rebinning rebinning{numberIn(words[2]), countIn(words[3]), settings.rebinning.error};
    // Unlike the kind of error, a spectrum that is left out isn't kept from before: the rebinning
    // applies to all again.
    const int spectrum = words.size() > 4 && words[4] != "-1" ? countIn(words[4]) : -1;
    if (words.size() > 5) {
        const auto name = std::ranges::find(joinedErrorNames, words[5]);
        if (name == joinedErrorNames.end()) explain();
        // The position in the list of names is the enumerator's value, so both must keep the same
        // order: "poiss-1" at index 2 is poissonUpper.
        rebinning.error = static_cast<JoinedError>(name - joinedErrorNames.begin());
    }
    settings.rebinning = rebinning;
    settings.rebinnedSpectrum = spectrum;
}

void set(const QXGlobal::Words& words, PlotSettings& settings) {
    // The switches differ only in the member they set, so a new one needs just an entry here and
    // its name in the form above.
    const std::map<std::string, bool PlotSettings::*> flags = {
        {"add", &PlotSettings::add},
        {"area", &PlotSettings::area},
        {"background", &PlotSettings::background},
        {"perhz", &PlotSettings::perHz},
        {"splashpage", &PlotSettings::splashPage},
        {"xlog", &PlotSettings::xLog},
        {"ylog", &PlotSettings::yLog}};
    if (words.size() < 3) explain();
    const std::string& key = words[1];
    if (const auto flag = flags.find(key); flag != flags.end())
        settings.*flag->second = isOn(words[2]);
    else if (key == "device")
        settings.device = words[2];
    else if (key == "id" && words.size() == 5)
        settings.id = {numberIn(words[2]), numberIn(words[3]), numberIn(words[4])};
    else if (key == "lastrebin")
        setRebinning(words, settings);
    else if (key == "redshift")
        settings.redshift = numberIn(words[2]);
    else if (key == "xaxis")
        settings.xAxis = axisIn(words[2]);
    else if (key == "command") {
        std::string command = words[2];
        // The command was split into words, so it is put together again, with one space between
        // them.
        for (std::size_t i = 3; i < words.size(); ++i) command += " " + words[i];
        QXContainer::plot->addCommand(command);
    } else
        explain();
}

}  // namespace

int QXGlobal::doSetplot(const Words& words) {
    return carriedOut([&] { set(words, QXContainer::plot->settings); });
}

void QXGlobal::commonPlotHandler(const Words& words, bool isInteractive) {
    // An empty word stands for the usual plot.
    QXContainer::plot->plot(words == Words{""} ? Words{"data"} : words);
    if (isInteractive) QXContainer::plot->converse();
}
