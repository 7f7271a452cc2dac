/*
 * Gives scripts the settings, statistics, query mode and chains of the fit, and prints summaries
 * of them. Each function runs its work inside call, unpacks its arguments with parse and a format
 * string, and reports trouble by throwing Failure. Apart from showChain, they work on the engine's
 * one current fit, directly or through its show command. The two chain displays also take a Python
 * object, whose values they read through Attributes.
 */
#include <sstream>

#include "functions.h"
#include "libzirvo/commands.h"
#include "libzirvo/fit.h"
#include "pyqxutils.h"

using namespace pyzirvo;
using zirvo::Fit;

PyObject* _pyZirvo_getFitSettings(PyObject*, PyObject*) {
    return call([] {
        const Fit& fit = *QXContainer::fit;
        // The name of the test statistic is a static member, shared by all Fit objects, while the
        // other values belong to this one.
        return record(fit.statisticName, fit.methodName, fit.iterations, fit.precision,
                      fit.isBayesian, Fit::testStatisticName);
    });
}

PyObject* _pyZirvo_getStatistic(PyObject*, PyObject*) {
    return call([] { return QXContainer::fit->statistic(); });
}

PyObject* _pyZirvo_getTestStatistic(PyObject*, PyObject*) {
    return call([] { return QXContainer::fit->testStatistic(); });
}

PyObject* _pyZirvo_setQuery(PyObject*, PyObject* arguments) {
    return call([&] {
        int answer = 0;
        // The "C" format takes a string of exactly one character and stores its code, which is why
        // answer is an int. A letter other than the three below leaves the query as it was.
        parse(arguments, "C", "Programmer Error: Parsing query setting.", &answer);
        if (answer == 'o') QXContainer::fit->query = Fit::Query::ask;
        if (answer == 'y') QXContainer::fit->query = Fit::Query::yes;
        if (answer == 'n') QXContainer::fit->query = Fit::Query::no;
        return 0;
    });
}

PyObject* _pyZirvo_showFit(PyObject*, PyObject*) {
    return call([] {
        QXGlobal::doShow({"show", "fit"});
        return 0;
    });
}

PyObject* _pyZirvo_getChainByIndex(PyObject*, PyObject* arguments) {
    return call([&] {
        unsigned number = 0;
        parse(arguments, "I", "Programmer Error:  Chain index must be a positive int", &number);
        const auto& chains = QXContainer::fit->chains;
        // Zero has to be caught here, since number - 1 would wrap around for an unsigned value.
        // Chains are numbered from 1 in the container's order, so with 3 chains number 3 steps 2
        // on from the beginning. A chain's number can change when another is removed.
        if (number == 0 || number > chains.size())
            throw Failure("Error: Chain index number: " + std::to_string(number) +
                          " is out  range.\n  " + std::to_string(chains.size()) +
                          " chains are currently loaded.");
        const zirvo::Chain& chain = std::next(chains.begin(), number - 1)->second;
        return record(chain.fileName, chain.format(), chain.length, chain.burn);
    });
}

PyObject* _pyZirvo_getChainManagerInfo(PyObject*, PyObject*) {
    return call([] {
        std::vector<std::string> files, parameters;
        // The key of each entry is the chain's file name, the same text that removeChainByName
        // takes.
        for (const auto& [file, chain] : QXContainer::fit->chains) files.push_back(file);
        for (const zirvo::Parameter* parameter : QXContainer::fit->parameters())
            parameters.push_back(zirvo::uniqueName(*parameter));
        return record(listOf(files), listOf(parameters));
    });
}

PyObject* _pyZirvo_removeChainByName(PyObject*, PyObject* arguments) {
    return call([&] {
        const char* name = nullptr;
        parse(arguments, "s", "Programmer Error: Parsing getChainIndex.", &name);
        // erase gives the number of entries removed, so an unknown name ends in -1 and not in an
        // exception.
        return QXContainer::fit->chains.erase(name) > 0 ? 0 : -1;
    });
}

namespace {

/// Attributes of a script's object, read before any is shown.
class Attributes {
public:
    // Keeps the bare pointer without a reference of its own, so the object must stay alive as long
    // as this does. The functions below meet that, as the caller's arguments last for the whole
    // call.
    explicit Attributes(PyObject* object) : object_(object) {}

    std::string text(const char* name) const { return textAttribute(object_, name); }
    int integer(const char* name) const { return integerOf(get(name).get()); }
    double real(const char* name) const { return realOf(get(name).get()); }
    // Compares with the True object itself, so a value such as 1 shows as "False".
    const char* flag(const char* name) const {
        return get(name).get() == Py_True ? "True" : "False";
    }

private:
    Object get(const char* name) const {
        Object value(PyObject_GetAttrString(object_, name));
        // A failed lookup leaves a Python error set. It is cleared so that the Failure below is
        // the one report of it; after a successful lookup this does nothing.
        PyErr_Clear();
        if (!value) throw Failure("The object has no \"" + std::string(name) + "\".");
        return value;
    }

    PyObject* object_;
};

}  // namespace

PyObject* _pyZirvo_showChain(PyObject*, PyObject* arguments) {
    return call([&] {
        PyObject* object = nullptr;
        parse(arguments, "O", "Programmer Error: Chain object conversion error.", &object);
        const Attributes chain(object);
        // Any of the reads below can throw for a missing attribute. As they fill this stream and
        // not tcout, the console then gets no half listing.
        std::ostringstream text;
        text << "Current settings for Chain object:\n\n   Non-modifiable attributes:\n"
             << "     fileName    = " << chain.text("fileName")
             << "\n     fileType    = " << chain.text("fileType")
             << "\n     totalLength = " << chain.integer("totalLength")
             << "\n\n   These attribute settings will apply to the NEXT run for this chain.\n"
                "   The algorithm, burn, rand, and walkers settings are irrelevant if run is "
                "appending.\n     runLength   = "
             << chain.integer("runLength") << "\n     proposal    = " << chain.text("proposal")
             << "\n     temperature = " << chain.real("temperature")
             << "\n     burn        = " << chain.integer("burn")
             << "\n     rand        = " << chain.flag("rand")
             << "\n     algorithm   = " << chain.text("algorithm")
             << "\n     walkers     = " << chain.integer("walkers");
        tcout << text.str() << std::endl;
        return 0;
    });
}

PyObject* _pyZirvo_showChainContainer(PyObject*, PyObject* arguments) {
    return call([&] {
        PyObject* object = nullptr;
        parse(arguments, "O", "Programmer Error: ChainContainer object conversion error.", &object);
        const Attributes defaults(object);
        std::ostringstream text;
        text << "Current settings for AllChains container:\n\n"
                "   Default values when constructing new Chain objects:\n"
             << "     defAlgorithm = " << defaults.text("defAlgorithm")
             << "\n     defBurn      = " << defaults.integer("defBurn")
             << "\n     defFileType  = " << defaults.text("defFileType")
             << "\n     defLength    = " << defaults.integer("defLength")
             << "\n     defProposal  = " << defaults.text("defProposal")
             << "\n     defRand      = " << defaults.flag("defRand")
             << "\n     defTemperature = " << defaults.real("defTemperature")
             << "\n     defWalkers   = " << defaults.integer("defWalkers")
             << "\n\n(Model parameters";
        // From here on the text comes from the fit itself and no longer from the script's object,
        // which holds just the defaults for new chains.
        for (const zirvo::Parameter* parameter : QXContainer::fit->parameters())
            text << "   " << zirvo::uniqueName(*parameter);
        text << ")\n";
        const auto& chains = QXContainer::fit->chains;
        text << (chains.empty() ? "No loaded chains" : "Loaded chains:   length:");
        int number = 0;
        // The chains are counted from 1 in the container's order, so the numbers shown are those
        // that getChainByIndex accepts.
        for (const auto& [file, chain] : chains)
            text << "\n    " << ++number << ".  " << file << "  " << chain.length;
        tcout << text.str() << std::endl;
        return 0;
    });
}
