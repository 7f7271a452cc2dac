/*
 * Shows the engine's state, answers scripts, sets texts for models and builds the table that leads
 * from a command's name to its handler. Every handler in the table gets the whole command with its
 * name as the first word, so one handler can serve several commands. The show command has a
 * smaller table of its own, from the part's name to a function that prints it. Output goes to the
 * shared stream tcout.
 */
#include <iomanip>

#include "commands.h"
#include "plot.h"
#include "settings.h"
#include "words.h"

using namespace zirvo;

namespace {

// A spectrum prints itself, so the order and number of entries are just those of the loaded data.
void showData() {
    if (QXContainer::datasets->all().empty()) tcout << "No spectra are loaded.\n";
    for (const auto& spectrum : QXContainer::datasets->all()) tcout << *spectrum;
}

void showModels() {
    if (QXContainer::models->all().empty()) tcout << "No models are defined.\n";
    for (const Model* model : QXContainer::models->all()) tcout << *model;
}

void showParameters(const QXGlobal::Words& words) {
    // Without names after "show par" the models are shown whole, and the loop below has nothing to
    // do.
    if (words.size() < 3) showModels();
    for (std::size_t i = 2; i < words.size(); ++i)
        for (const Parameter* parameter : parametersIn(words[i], false)) tcout << *parameter;
}

void showFit() {
    const Fit& fit = *QXContainer::fit;
    tcout << "Method " << fit.methodName << ", at most " << fit.iterations
          << " iterations, precision " << fit.precision << "\nStatistic " << fit.statisticName
          << ": " << fit.statistic() << "\nTest statistic " << Fit::testStatisticName << ": "
          << fit.testStatistic() << "\nPriors " << (fit.isBayesian ? "count\n" : "don't count\n");
}

void showPlot() {
    const PlotSettings& settings = QXContainer::plot->settings;
    const auto onOff = [](bool isOn) { return isOn ? "on" : "off"; };
    tcout << "Device " << settings.device << "\nx axis " << settings.xAxis.unit << ", log "
          << onOff(settings.xLog) << "; y axis log " << onOff(settings.yLog) << "\nadd "
          << onOff(settings.add) << ", area " << onOff(settings.area) << ", background "
          << onOff(settings.background) << ", perhz " << onOff(settings.perHz) << '\n';
    // Commands are numbered from 1 in the order in which they are kept.
    int number = 0;
    for (const std::string& command : settings.commands)
        tcout << std::setw(3) << ++number << ": " << command << '\n';
}

void showControl() {
    // The value of the fit's query setting is the index into these texts, so they must keep the
    // order of its values, and a further value needs a text here.
    constexpr const char* answers[] = {"asks whether to go on", "goes on", "ends"};
    tcout << "Chatter " << tpout.conChatter << ", in the log " << tpout.logChatter
          << "\nA fit without a minimum " << answers[static_cast<int>(QXContainer::fit->query)]
          << "\nAbundances " << abundanceTable << ", cross-sections " << crossSections
          << "\nStep of derivatives " << QXContainer::models->proportionalDelta
          << " of the parameter (0: automatic)\n";
}

}  // namespace

int QXGlobal::doShow(const Words& words) {
    return carriedOut([&] {
        // The table is built anew for each command because the entry for "par" refers to this
        // call's words; it must not outlive them.
        const std::map<std::string, std::function<void()>> parts = {
            {"data", showData}, {"model", showModels}, {"par", [&] { showParameters(words); }},
            {"fit", showFit},   {"plot", showPlot},    {"control", showControl}};
        // A missing part is treated like an unknown one, so both end in the message that tells the
        // form.
        const auto part = words.size() < 2 ? parts.end() : parts.find(words[1]);
        if (part == parts.end())
            throw YellowAlert(
                "The command is: show data | model | par [PARAMETER ...] | fit | plot "
                "| control");
        part->second();
        tcout.flush();
    });
}

// The answer is returned through the second argument and is set only when the words are right and
// the parameter is found.
int QXGlobal::doTclout(const Words& words, std::string& answer) {
    return carriedOut([&] {
        if (words.size() != 3 || words[1] != "param")
            throw YellowAlert("The command is: tclout param PARAMETER");
        // When the word stands for several parameters, only the first one is told.
        answer = parametersIn(words[2], false).front()->settingText();
    });
}

int QXGlobal::doXset(const Words& words) {
    return carriedOut([&] {
        // Without arguments the stored texts are listed. The return leaves only the function
        // passed to carriedOut, not doXset itself.
        if (words.size() == 1) {
            for (const auto& [key, value] : modelStrings) tcout << key << " = " << value << '\n';
            tcout.flush();
            return;
        }
        requireWords(words, 3, 3, "xset, xset delta SHARE, or xset KEY VALUE");
        // "delta" is reserved for the step of derivatives, so this command can't store a model's
        // text under that key. Any other key is accepted without a check, and a text given again
        // replaces the earlier one.
        if (words[1] == "delta")
            QXContainer::models->proportionalDelta = numberIn(words[2]);
        else
            modelStrings[words[1]] = words[2];
    });
}

// Empty until createStdInterfaceCmdMap has run, so that must come before commands are looked up.
std::map<std::string, std::function<int(const QXGlobal::Words&)>> QXGlobal::stdInterfaceCmdMap;

void QXGlobal::createStdInterfaceCmdMap() {
    // doNewpar takes one text rather than words, so the arguments are joined again, each followed
    // by a space. The name tells whether a response's parameter is meant: "rnewpar" gives true,
    // "newpar" false.
    const auto newpar = [](const Words& words) {
        std::string text;
        for (std::size_t i = 1; i < words.size(); ++i) text += words[i] + " ";
        return carriedOut([&] { doNewpar(text, words[0] == "rnewpar"); });
    };
    // The command's name is cut off, so that only the kinds of panels are left. "plot" alone
    // passes one empty word, which commonPlotHandler turns into "data"; "iplot" also starts the
    // conversation with the plotter.
    const auto plot = [](const Words& words) {
        const Words kinds(words.begin() + 1, words.end());
        return carriedOut(
            [&] { commonPlotHandler(kinds.empty() ? Words{""} : kinds, words[0] == "iplot"); });
    };
    // Handlers in the table have no way to return a text, so the answer is printed here, and only
    // after success: a failed command would print an empty line.
    const auto tclout = [](const Words& words) {
        std::string answer;
        const int status = doTclout(words, answer);
        if (status == 0) tcout << answer << std::endl;
        return status;
    };
    // The whole table is replaced, so a second call restores these entries and drops others that
    // were added.
    stdInterfaceCmdMap = {
        {"arf", doArf},         {"backgrnd", doBackgrnd}, {"bayes", doBayes},
        {"chain", doChain},     {"corfile", doCorfile},   {"data", doData},
        {"dummy", doDummy},     {"fakeit", doFakeit},     {"fit", doFit},
        {"flux", doFlux},       {"freeze", doFreeze},     {"gain", doGain},
        {"ignore", doIgnore},   {"iplot", plot},          {"lmod", doLmod},
        {"load", doLoad},       {"lumin", doFlux},        {"method", doMethod},
        {"model", doModel},     {"newpar", newpar},       {"notice", doIgnore},
        {"plot", plot},         {"response", doResponse}, {"rfreeze", doFreeze},
        {"rnewpar", newpar},    {"rthaw", doThaw},        {"runtie", doUntie},
        {"setplot", doSetplot}, {"show", doShow},         {"statistic", doStatistic},
        {"tclout", tclout},     {"thaw", doThaw},         {"untie", doUntie},
        {"xset", doXset},
    };
}
