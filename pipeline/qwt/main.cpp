/// Runs a chain of analysis modules over the events of a file.

#include <algorithm>
#include <span>
#include <sstream>
#include <stdexcept>

#include "brekton.h"
#include "libqwt/chain.h"
#include "mokvar.h"
#include "text/text.h"
#include "zandrok.h"
#include "zwinitrun/olderrun.h"
#include "zwio.h"
#include "zwutils.h"

namespace {

// The names that the parameter modules may use. The order here doesn't set the order of a run;
// that comes from the parameter.
const std::vector<qwt::Module> allModules{
    QWT_MODULE(ZHVeventFitsRD),   QWT_MODULE(ZHVtimeSet),          QWT_MODULE(ZHVdriftMake),
    QWT_MODULE(ZHVphaToPI),       QWT_MODULE(ZHVpixelCoincidence), QWT_MODULE(ZHVpixelToXY),
    QWT_MODULE(ZHVeventFitsWT),

    QWT_MODULE(QPWarfRoot),       QWT_MODULE(ZHVarfRoot),          QWT_MODULE(VMQeffectiveArea),
    QWT_MODULE(VMQthermalShield), QWT_MODULE(QPWcalcExposure),     QWT_MODULE(ZHVcalcExposure),
    QWT_MODULE(QPWarfBuild),      QWT_MODULE(ZHVarfBuild),
};

// Ignores upper and lower case, but the result carries the spelling of the list above. This lets
// the later checks compare names exactly. The failure lists the names to choose from.
const qwt::Module& findModule(std::string_view name) {
    const auto found = std::ranges::find_if(allModules, [&](const qwt::Module& module) {
        return text::isEqualNoCase(module.name, name);
    });
    if (found != allModules.end()) return *found;
    std::string names;
    for (const qwt::Module& module : allModules) names += std::string(" ") + module.name;
    throw std::runtime_error("There is no module '" + std::string(name) + "' among" + names);
}

/// The first module gives the events, without end if it is none of those that know one; and a
/// module has only one state.
void checkChain(const std::vector<qwt::Module>& chain) {
    constexpr std::string_view sources[] = {"ZHVeventFitsRD", "QPWarfRoot", "ZHVarfRoot"};
    if (chain.empty()) throw std::runtime_error("The parameter modules names none");
    if (std::ranges::find(sources, chain.front().name) == std::end(sources))
        throw std::runtime_error(
            "The first module must be ZHVeventFitsRD, QPWarfRoot or ZHVarfRoot, not " +
            std::string(chain.front().name));
    // Each module finds itself once, so only a count above 1 tells of a repetition.
    for (const qwt::Module& module : chain)
        if (std::ranges::count(chain, module.name, &qwt::Module::name) > 1)
            throw std::runtime_error("The parameter modules names " + std::string(module.name) +
                                     " twice");
}

/// Nothing that a module does behind the writer reaches the file. Nor do other modules' values
/// where coincidences are sought, which ends the events with the first one.
void checkOutput(const std::vector<qwt::Module>& chain) {
    // Reader, coincidence search and writer make three; a chain of four with the search in it is
    // refused.
    constexpr std::size_t withReaderAndWriter = 3;
    const auto has = [](const auto& modules, std::string_view name) {
        return std::ranges::find(modules, name, &qwt::Module::name) != modules.end();
    };
    const std::string_view first = chain.front().name, last = chain.back().name;
    // Looks at all modules but the last, so the writer may stand at the end or be absent. The
    // chain must not be empty here, or the subtraction would wrap around.
    if (has(std::span(chain).first(chain.size() - 1), "ZHVeventFitsWT"))
        throw std::runtime_error("ZHVeventFitsWT must be the last module");
    // A chain that starts with ZHVeventFitsRD may end with other modules; the two other sources
    // need one of the builders.
    if (first != "ZHVeventFitsRD" && last != "QPWarfBuild" && last != "ZHVarfBuild")
        throw std::runtime_error("Behind " + std::string(first) +
                                 " the last module must be QPWarfBuild or ZHVarfBuild, which write "
                                 "the effective areas");
    if (has(chain, "ZHVpixelCoincidence") && chain.size() > withReaderAndWriter)
        throw std::runtime_error(
            "ZHVpixelCoincidence needs a run without other modules between ZHVeventFitsRD and "
            "ZHVeventFitsWT");
}

std::vector<qwt::Module> readChain() {
    std::istringstream names(zwinitrun::readFileName("modules"));
    std::vector<qwt::Module> chain;
    // Blanks around a name don't matter. Two commas in a row give an empty name, which findModule
    // refuses, while an empty parameter gives no name at all and fails in checkChain.
    for (std::string name; std::getline(names, name, ',');)
        chain.push_back(findModule(text::trimmed(name)));
    // Has to come before checkOutput, which takes the first and last module without asking whether
    // there are any.
    checkChain(chain);
    checkOutput(chain);
    return chain;
}

// Names and order of the modules are checked before the bank is set up, so a wrong chain fails
// early and no module has run.
void runModules() {
    constexpr int bankSize = 1 << 20;  // a hundred times what all modules together define
    set_toolversion("1.0");
    const std::vector<qwt::Module> chain = readChain();
    const bool hasMenus = zwinitrun::readFlag("menu");
    qwt::setChatter(zovtaq_chatpar);
    if (BnkIni(bankSize) != 0) throw std::runtime_error("There is no memory for the data bank");
    const bool succeeded =
        qwt::runChain(chain, hasMenus ? qwt::Parameters::fromMenus : qwt::Parameters::fromFile);
    // Ends the bank before the result is looked at, so that a chain that reports failure gives it
    // back too.
    BnkEnd();
    if (!succeeded) throw zwinitrun::ReportedFailure{1};
}

}  // namespace

int main(int argc, char** argv) { return zwinitrun::runOlderTool(argc, argv, runModules); }
