/*
 * Lets scripts create, find, evaluate, show and remove models, and add components written in
 * Python. Changes to models go through the engine's commands as lists of words, while queries read
 * QXContainer directly. Scripts hold a model as a handle made from its identity: modelTuple and
 * getModelFromNameAndGroup give it out, and modelOf turns it back into the model. addPyComp checks
 * a component first, then takes out an older one of that name, and last enters the new one in the
 * function map and the name caches, which must agree.
 */
#include <algorithm>
#include <array>

#include "functions.h"
#include "libzirvo/commands.h"
#include "libzirvo/parameterdescription.h"
#include "pyqxutils.h"
#include "qxcall.h"
#include "text/text.h"

using namespace pyzirvo;
using zirvo::Component;
using zirvo::Model;

namespace {

bool isBlank(const std::string& text) { return text::trimmed(text).empty(); }

// The index base counts from 0 and scripts count parameters from 1, so a base of 5 is given out as
// 6.
Object modelTuple(const Model& model) {
    std::vector<std::string> components;
    for (const Component& component : model.components()) components.push_back(component.name());
    return record(handleOf(model.identity), listOf(components), model.dataGroupNumber(),
                  model.sourceNumber(), model.parameterIndexBase() + 1, model.numberOfParameters(),
                  model.fullExpression());
}

}  // namespace

PyObject* _pyZirvo_createModel(PyObject*, PyObject* arguments) {
    return call([&] {
        const char *expression = nullptr, *givenName = nullptr;
        unsigned source = 0;
        parse(arguments, "ssI", "Programmer Error: Invalid args in createModel function.",
              &expression, &givenName, &source);
        if (isBlank(expression)) throw Failure("Error: Model definition string is required.");
        std::string name = Model::s_DEFAULT;
        std::vector<std::string> words = {"model"};
        // The name and the source travel in one word: name "m" with source 2 gives "model", "2:m"
        // and the expression. Without a name that word is left out, which works for source 1
        // alone, so any other source is refused.
        if (!isBlank(givenName)) {
            name = givenName;
            words.push_back(std::to_string(source) + ":" + name);
        } else if (source != 1) {
            throw Failure("Error: When assigning to source > 1, model must be given a name.");
        }
        words.emplace_back(expression);
        words.emplace_back("& /*");
        if (QXGlobal::doModel(words) < 0) throw Failure("Model Command Error");
        // doModel gives back a status and not the model, so the model is looked up again by its
        // name, which is still s_DEFAULT if none was given.
        const Model* model = QXContainer::models->lookup(name, 0);
        if (!model) throw Failure("Programmer Error: Cannot access new model object");
        return modelTuple(*model);
    });
}

PyObject* _pyZirvo_getModelFromNameAndGroup(PyObject*, PyObject* arguments) {
    return call([&] {
        const char* given = nullptr;
        unsigned group = 0;
        parse(arguments, "sI", "Programmer Error: Parsing getModel args.", &given, &group);
        std::string name = given;
        // This check uses the name as given, empty for the unnamed model, and must come before the
        // empty name is replaced by s_DEFAULT for lookup. It tells a model that isn't loaded at
        // all from one that merely lacks this data group, which the second check reports.
        if (QXContainer::models->lookupModelGroup(name).empty())
            throw Failure(name.empty() ? "Error: Model is not currently loaded in ZIRVO."
                                       : "Error: Model with name: " + name +
                                             " is not currently loaded in ZIRVO.");
        if (name.empty()) name = Model::s_DEFAULT;
        const Model* model = QXContainer::models->lookup(name, group);
        if (!model)
            throw Failure("Error: No model object exists for " +
                          (name == Model::s_DEFAULT ? "unnamed model" : "model name: " + name) +
                          ", data group " + std::to_string(group));
        return handleOf(model->identity);
    });
}

PyObject* _pyZirvo_removeModels(PyObject*, PyObject* arguments) {
    return call([&] {
        const char* name = nullptr;
        parse(arguments, "s", "Programmer Error: Cannot parse removeModel", &name);
        // An empty name must not reach the first form, where it would stand as an empty word
        // between "model" and "none".
        const std::vector<std::string> words = *name
                                                   ? std::vector<std::string>{"model", name, "none"}
                                                   : std::vector<std::string>{"model", "clear"};
        if (QXGlobal::doModel(words) < 0) throw Failure("Model removal error.");
        return 1;
    });
}

PyObject* _pyZirvo_localModel(PyObject*, PyObject* arguments) {
    return call([&] {
        const char *package = nullptr, *path = nullptr;
        parse(arguments, "ss", "Programmer Error: Parsing localModel", &package, &path);
        int status = 0;
        // An empty package means that path is a library to load directly. Otherwise the package
        // goes to lmod, with the path as a further word if there is one.
        if (!*package)
            status = QXGlobal::doLoad({"load", path});
        else if (*path)
            status = QXGlobal::doLmod({"lmod", package, path});
        else
            status = QXGlobal::doLmod({"lmod", package});
        if (status != 0) throw Failure("Error attempting to load local model library.");
        return 0;
    });
}

PyObject* _pyZirvo_getModelTuple(PyObject*, PyObject* arguments) {
    return call([&] {
        PyObject* handle = nullptr;
        parse(arguments, "O", "Programmer Error: Cannot convert model handle.", &handle);
        return modelTuple(modelOf(handle));
    });
}

PyObject* _pyZirvo_getComponentPars(PyObject*, PyObject* arguments) {
    return call([&] {
        constexpr const char* message =
            "Programmer Error: Failed to locate parameters for model in getComponentPars.";
        const char* name = nullptr;
        int number = 0;
        parse(arguments, "si", message, &name, &number);
        const Model* model =
            QXContainer::models->lookup(isBlank(name) ? Model::s_DEFAULT : name, 0);
        // Components are numbered from 1, so with 3 of them the numbers 1 to 3 reach indices 0 to
        // 2. The test for the model comes first because the size is read through its pointer.
        if (!model || number < 1 || number > static_cast<int>(model->components().size()))
            throw Failure(message);
        std::vector<std::string> names;
        for (const zirvo::Parameter* parameter : model->components()[number - 1].parameters())
            names.push_back(parameter->name());
        return listOf(names);
    });
}

PyObject* _pyZirvo_getArray(PyObject*, PyObject* arguments) {
    return call([&] {
        PyObject* handle = nullptr;
        unsigned number = 0;
        int isFolded = 0;
        parse(arguments, "OIi", "Programmer Error: Cannot parse getFlux arguments.", &handle,
              &number, &isFolded);
        const Model& model = modelOf(handle);
        const zirvo::SpectralData* spectrum = QXContainer::datasets->lookup(number);
        // Only the folded case names a missing spectrum. In the other case the response stays null
        // and the general message below covers it. This throw stands outside the try block, so its
        // text isn't replaced.
        if (!spectrum && isFolded)
            throw Failure("Programmer Error: Can't find spectrum in _getArray.");
        const zirvo::Response* response =
            spectrum ? spectrum->response(model.sourceNumber()) : nullptr;
        try {
            // Thrown just to reach the handler below, so that a missing response and a failed
            // evaluation give the script the same message.
            if (!response) throw std::out_of_range("no response");
            if (!isFolded)
                return listOf(model.flux(response->energies(), static_cast<int>(number)));
            const RealArray rates = spectrum->modelRates(model);
            std::vector<double> noticed;
            // Rates and notice flags share their index, so isNoticed needs an entry for each rate.
            // Rates 4, 5, 6 with the middle channel ignored give 4, 6.
            for (std::size_t i = 0; i < rates.size(); ++i)
                if (spectrum->isNoticed[i]) noticed.push_back(rates[i]);
            return listOf(noticed);
        } catch (const std::exception&) {
            throw Failure("Error: Cannot retrieve array for this model and spectrum number.");
        }
    });
}

PyObject* _pyZirvo_getSpectraForModel(PyObject*, PyObject* arguments) {
    return call([&] {
        PyObject* handle = nullptr;
        parse(arguments, "O", "Programmer Error: Cannot convert model handle.", &handle);
        const Model& model = modelOf(handle);
        std::vector<unsigned> numbers;
        // The search compares addresses, so a spectrum counts if it uses this very model object,
        // not another one with the same expression.
        for (const auto& spectrum : QXContainer::datasets->all())
            if (std::ranges::count(spectrum->models(), &model) > 0)
                numbers.push_back(spectrum->number);
        return tupleOf(numbers);
    });
}

PyObject* _pyZirvo_getModelSourceAssignments(PyObject*, PyObject*) {
    return call([] {
        Object assignments = owned(PyDict_New());
        for (unsigned source = 1; source <= QXContainer::datasets->numberOfSources(); ++source) {
            const std::string name = QXContainer::models->lookupModelForSource(source);
            if (name.empty()) continue;
            const Object text = toPython(name == Model::s_DEFAULT ? "" : name);
            // PyDict_SetItem takes references of its own to key and value, so text and the
            // temporary key can still release theirs. When it fails it has already set a Python
            // error, hence Raised and not a Failure with a new message.
            if (PyDict_SetItem(assignments.get(), toPython(source).get(), text.get()) != 0)
                throw Raised{};
        }
        return assignments;
    });
}

PyObject* _pyZirvo_getModelFluxLuminCalc(PyObject*, PyObject* arguments) {
    return call([&] {
        PyObject* handle = nullptr;
        int isFlux = 0;
        parse(arguments, "Oi", "Programmer Error: Cannot parse getModelFluxLuminCalc arguments.",
              &handle, &isFlux);
        const Model& model = modelOf(handle);
        // Both members must have the same type, as the conditional binds one of them by reference
        // without a copy.
        const auto& last = isFlux ? model.lastModelFluxCalc : model.lastModelLuminCalc;
        return record(last.energyFlux, last.energyLow, last.energyHigh, last.photonFlux,
                      last.photonLow, last.photonHigh);
    });
}

PyObject* _pyZirvo_showModel(PyObject*, PyObject* arguments) {
    return call([&] {
        PyObject* handle = nullptr;
        parse(arguments, "O", "Programmer Error: Cannot get model object handle.", &handle);
        tcout << modelOf(handle) << std::string(72, '_') << '\n' << std::endl;
        return 1;
    });
}

PyObject* _pyZirvo_fluxCmd(PyObject*, PyObject* arguments) {
    return call([&] {
        int isFlux = 0;
        PyObject* list = nullptr;
        parse(arguments, "iO", "Programmer Error: Parsing flux command", &isFlux, &list);
        std::vector<std::string> words = textsOf(list);
        // The script passes just the arguments, so "2." and "10." become "flux 2. 10." or "lumin
        // 2. 10.".
        words.insert(words.begin(), isFlux ? "flux" : "lumin");
        if (QXGlobal::doFlux(words) < 0) throw Failure("Flux Command Error");
        return 0;
    });
}

namespace {

// Makes all its checks without changing anything, so addPyComp can call it before it touches a
// component that is already there.
void requireComponent(PyObject* function, const std::vector<std::string>& parameters,
                      const std::string& type, const std::string& name) {
    const int count = parameterCount(function);
    if (count < 3 || count > 5)
        throw Failure("A component needs a function with 3 to 5 parameters.");
    for (const std::string& parameter : parameters)
        if (!zirvo::parseDescription(parameter))
            throw Failure("The parameter \"" + parameter +
                          "\" should read like \"kT keV 1.5 0.01 0 0 9 10\".");
    constexpr std::array types = {"add", "mul", "con", "mix", "acn", "amx"};
    if (std::ranges::find(types, type) == types.end())
        throw Failure("There are no components of type \"" + type + "\".");
    // These characters have a meaning in model expressions and command words: "+" and "*" join
    // components, blanks part words, and a colon parts the source from the name in "2:m".
    if (name.empty() || name.find_first_of("+*() \t\n&:") != name.npos)
        throw Failure("A component can't have the name \"" + name + "\".");
}

// Takes a component out of the function map and both caches. The name must be in the map, since
// operator[] would otherwise add an empty entry for it.
void removeComponent(const std::string& name) {
    tcout << "\n...Replacing previous model component which had name: " << name << "\n"
          << std::endl;
    // The map holds plain pointers, and erasing an entry wouldn't free the object, so it is
    // deleted first.
    delete QXFunctionMap[name];
    QXFunctionMap.erase(name);
    const auto info = QXModelFunction::exactMatch(name);
    // A name in the function map must also be in the name cache. If it isn't, the two have come
    // apart, and erase must not be called with the end iterator.
    if (info == QXModelFunction::s_nameCache.end())
        throw RedAlert("Corrupted ZIRVO model name data base.");
    QXModelFunction::s_nameCache.erase(info);
    QXModelFunction::s_parInfoCache.erase(name);
}

}  // namespace

PyObject* _pyZirvo_addPyComp(PyObject*, PyObject* arguments) {
    return call([&] {
        PyObject *function = nullptr, *descriptions = nullptr, *givesErrors = nullptr,
                 *dependsOnSpectrum = nullptr;
        const char *type = nullptr, *name = nullptr;
        parse(arguments, "OOsOOs", "Programmer Error: Parsing addPyComp command", &function,
              &descriptions, &type, &givesErrors, &dependsOnSpectrum, &name);
        const std::vector<std::string> parameters = textsOf(descriptions);
        requireComponent(function, parameters, type, name);
        // This comes after the checks, so a rejected definition leaves the older component in
        // place. It comes before the new entry, since the assignment below would overwrite the old
        // pointer without freeing its object.
        if (QXFunctionMap.contains(name)) removeComponent(name);
        QXFunctionMap[name] = new QXCall<PyObject>(function);
        // The two flags count as set only for the True object itself; a value such as 1 is taken
        // as false.
        QXModelFunction::addComponent(
            {name, type, givesErrors == Py_True, dependsOnSpectrum == Py_True}, parameters);
        return 0;
    });
}
