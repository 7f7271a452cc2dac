/*
 * Gives Python access to the engine's global settings: abundance table, cross-sections, model
 * strings, process limits and fit delta. The getters read the engine's variables directly, and
 * call makes the Python result from what each lambda returns. Only setModelStringValues writes
 * such a variable itself; doTclout and showXset go through the engine's command handlers.
 */
#include <algorithm>

#include "functions.h"
#include "libzirvo/commands.h"
#include "libzirvo/settings.h"
#include "pyqxutils.h"

using namespace pyzirvo;

PyObject* _pyZirvo_getAbund(PyObject*, PyObject*) {
    return call([] { return zirvo::abundanceTable; });
}

PyObject* _pyZirvo_getXsect(PyObject*, PyObject*) {
    return call([] { return zirvo::crossSections; });
}

PyObject* _pyZirvo_getModelStringValues(PyObject*, PyObject*) {
    return call([] {
        // PyDict_SetItem takes references of its own, so the temporary keys and values below can
        // be freed after each step.
        Object dictionary = owned(PyDict_New());
        for (const auto& [key, value] : zirvo::modelStrings)
            if (PyDict_SetItem(dictionary.get(), toPython(key).get(), toPython(value).get()) != 0)
                throw Raised{};
        return dictionary;
    });
}

PyObject* _pyZirvo_setModelStringValues(PyObject*, PyObject* arguments) {
    return call([&] {
        PyObject* dictionary = nullptr;
        parse(arguments, "O", "Programmer Error: parsing setModelStringValues", &dictionary);
        // Collected here first and moved into place at the end, so a key or value that isn't text
        // throws before the old strings are lost.
        std::map<std::string, std::string> values;
        PyObject *key = nullptr, *value = nullptr;
        // PyDict_Next keeps its position here; it must start at 0 and not be changed in between.
        Py_ssize_t place = 0;
        // Another object than a dictionary empties the database.
        while (PyDict_Check(dictionary) && PyDict_Next(dictionary, &place, &key, &value))
            values[textOf(key)] = textOf(value);
        zirvo::modelStrings = std::move(values);
        return 0;
    });
}

PyObject* _pyZirvo_getParallel(PyObject*, PyObject* arguments) {
    return call([&] {
        const char* task = nullptr;
        parse(arguments, "s", "Programmer Error: Parsing getParallel.", &task);
        const auto found = zirvo::maxProcesses.find(task);
        // Tested with find, since operator[] would add an entry for an unknown task.
        if (found == zirvo::maxProcesses.end())
            throw Failure("Programmer Error: Accessing process map.");
        return found->second;
    });
}

PyObject* _pyZirvo_getPropDelta(PyObject*, PyObject*) {
    // A negative delta is reported as 0, so -1 gives 0.0 while 0.01 stays as it is.
    return call([] { return std::max(QXContainer::models->proportionalDelta, 0.0); });
}

PyObject* _pyZirvo_doTclout(PyObject*, PyObject* arguments) {
    return call([&] {
        std::string answer;
        // The handler writes its result into answer, which is returned only if the status is 0.
        if (QXGlobal::doTclout(commandOf(arguments, {"tclout"}), answer) != 0)
            throw Failure("Error executing xset/tclout command.");
        return answer;
    });
}

PyObject* _pyZirvo_showXset(PyObject*, PyObject*) {
    return call([] {
        QXGlobal::doShow({"show", "control"});
        // Model strings are shown only if there are some.
        if (!zirvo::modelStrings.empty()) QXGlobal::doXset({"xset"});
        return 0;
    });
}
