/*
 * Passes plot commands from Python scripts to the engine and answers questions about the plot. The
 * command functions hand lists of words to QXGlobal, while the others read or change
 * QXContainer::plot directly. That one plot object is the shared state: settings made by a command
 * or setter are what getplotSettings reads later, and getplotValues finds arrays only for a panel
 * and spectrum that have been plotted.
 */
#include "functions.h"
#include "libzirvo/commands.h"
#include "libzirvo/plot.h"
#include "pyqxutils.h"

using namespace pyzirvo;

PyObject* _pyZirvo_doPlot(PyObject*, PyObject* arguments) {
    return call([&] {
        // Scripts end the words so to ask for plot commands afterwards.
        constexpr const char* interactiveMark = "h49U^#iplot";
        std::vector<std::string> words = commandOf(arguments);
        // The mark is removed before the handler runs, so it is never taken for a plot command; it
        // survives only as the flag.
        const bool isInteractive = !words.empty() && words.back() == interactiveMark;
        if (isInteractive) words.pop_back();
        // The handler gets at least one word. A list with nothing but the mark becomes a single
        // empty word with the interactive flag set.
        if (words.empty()) words.emplace_back();
        try {
            QXGlobal::commonPlotHandler(words, isInteractive);
        } catch (const YellowAlert&) {
            // The new Failure still makes call return null, so the script sees an Exception and
            // doesn't carry on as if the plot had worked.
            throw Failure("");
        } catch (const std::exception& error) {
            // Only alerts that the user can mend have told their message.
            tcerr << error.what() << std::endl;
            throw Failure("");
        }
        return 0;
    });
}

PyObject* _pyZirvo_setplotCmd(PyObject*, PyObject* arguments) {
    return call([&] {
        // Only a negative result counts as failure here, unlike the freeze and bayes commands,
        // where any nonzero status does.
        if (QXGlobal::doSetplot(commandOf(arguments, {"setplot"})) < 0)
            throw Failure("Setplot Command Error");
        return 0;
    });
}

PyObject* _pyZirvo_showPlot(PyObject*, PyObject*) {
    return call([] {
        QXGlobal::doShow({"show", "plot"});
        return 0;
    });
}

PyObject* _pyZirvo_clearCommands(PyObject*, PyObject*) {
    return call([] {
        // Empties the stored command list only; the other plot settings keep their values.
        QXContainer::plot->settings.commands.clear();
        return 0;
    });
}

PyObject* _pyZirvo_getplotSettings(PyObject*, PyObject* arguments) {
    return call([&] {
        const char* text = nullptr;
        parse(arguments, "s", "Programmer Error: Parsing getplotSettings", &text);
        const std::string key = text;
        const zirvo::PlotSettings& settings = QXContainer::plot->settings;
        // Every branch has to return the same type, because the lambda's return type is deduced
        // from them. Wrap a new setting with toPython, tupleOf or record as well.
        if (key == "add") return toPython(settings.add);
        if (key == "area") return toPython(settings.area);
        if (key == "background") return toPython(settings.background);
        if (key == "device") return toPython(settings.device);
        if (key == "id") return tupleOf(settings.id);
        if (key == "lastrebin") {
            const zirvo::Rebinning& rebinning = settings.rebinning;
            // The error type is used as an index, so joinedErrorNames must keep the order of the
            // enumeration's values.
            return record(rebinning.significance, rebinning.most, settings.rebinnedSpectrum,
                          zirvo::joinedErrorNames[static_cast<std::size_t>(rebinning.error)]);
        }
        if (key == "perhz") return toPython(settings.perHz);
        if (key == "redshift") return toPython(settings.redshift);
        if (key == "splashpage") return toPython(settings.splashPage);
        if (key == "xaxis") return toPython(settings.xAxis.unit);
        if (key == "xlog") return toPython(settings.xLog);
        if (key == "ylog") return toPython(settings.yLog);
        throw Failure("Non-implemented get settings option.");
    });
}

PyObject* _pyZirvo_getplotValues(PyObject*, PyObject* arguments) {
    return call([&] {
        unsigned spectrum = 0, panel = 0;
        const char* name = nullptr;
        parse(arguments, "IIs", "Programmer Error: Invalid args in getplotValues.", &spectrum,
              &panel, &name);
        using zirvo::PlotBins;
        // Maps each name to a pointer to a member, so one lookup selects the vector and the code
        // below needs no branch per array.
        const std::map<std::string, std::vector<double> PlotBins::*> arrays = {
            {"x", &PlotBins::x},         {"xerr", &PlotBins::xError},
            {"y", &PlotBins::y},         {"yerr", &PlotBins::yError},
            {"model", &PlotBins::model}, {"background", &PlotBins::background}};
        const auto array = arrays.find(name);
        if (array == arrays.end()) throw Failure("Programmer Error: Invalid plot array string.");
        // The script gives the spectrum first, but plotted takes the panel first. Both are
        // unsigned, so the compiler wouldn't notice a swap.
        const PlotBins* bins = QXContainer::plot->plotted(panel, spectrum);
        if (!bins) throw Failure("Error: Unable to retrieve requested plot array");
        // The arrow binds tighter than the member pointer operator, so this reads
        // bins->*(array->second).
        return listOf(bins->*array->second);
    });
}

PyObject* _pyZirvo_identifyUnits(PyObject*, PyObject* arguments) {
    return call([&] {
        const char* unit = nullptr;
        parse(arguments, "s", "Programmer Error: Parsing identifyUnits", &unit);
        // Gives 0 for an energy unit, 1 for a wavelength unit and -1 for neither. An unknown unit
        // is an answer, not an Exception.
        if (zirvo::findUnit(zirvo::energyUnits, unit)) return 0;
        return zirvo::findUnit(zirvo::wavelengthUnits, unit) ? 1 : -1;
    });
}

PyObject* _pyZirvo_setPerHz(PyObject*, PyObject* arguments) {
    return call([&] {
        PyObject* flag = nullptr;
        parse(arguments, "O", "Programmer Error: Parsing setPerHz command", &flag);
        // Compares with the True object itself, so other truthy values such as 1 switch the
        // setting off.
        QXContainer::plot->settings.perHz = flag == Py_True;
        return 0;
    });
}
