/*
 * Reads and changes the parameters of models and of response gains for Python scripts. Each entry
 * point runs inside call, unpacks its arguments and, where it is given a handle, looks up the live
 * object behind it before doing anything else. Freezing, linking and priors then go through engine
 * commands that know the parameter by its specifier text, while new values go straight to
 * zirvo::modifyTogether. Parameter pointers are looked up afresh in each call and not kept after
 * it. Problems are thrown as Failure, which call turns into a Python Exception.
 */
#include <algorithm>

#include "functions.h"
#include "libzirvo/commands.h"
#include "libzirvo/parametervalues.h"
#include "pyqxutils.h"

using namespace pyzirvo;
using zirvo::Model;
using zirvo::Parameter;
using zirvo::Prior;
using zirvo::Response;

namespace {

// Maps the default name to an empty one, for which specifierOf leaves out the "name:" part, so
// messages show a bare number for such a model.
std::string nameOf(const Model& model) {
    return model.name() == Model::s_DEFAULT ? "" : model.name();
}

/// From 1 within this copy of the model; null when it has no such parameter.
Parameter* parameterOf(const Model& model, int number) {
    // The range is tested before indexing because numbers count from 1 and the vector from 0. With
    // three parameters, 3 reads element 2, while 0 and 4 give null.
    const bool isThere = number >= 1 && number <= model.numberOfParameters();
    return isThere ? model.parameters()[number - 1].get() : nullptr;
}

// Both branches build a record of eleven fields in the same order, so scripts can unpack either
// kind alike. A response parameter has only its value in the first list and fillers for errors,
// unit and prior. Change the two records together.
Object parameterTuple(const Parameter& parameter, bool isModels) {
    std::vector<double> values = {parameter.value()};
    if (!isModels)
        return record(listOf(values), -1.0, parameter.isFrozen(),
                      parameter.isLinked() ? parameter.linkText() : "", "", parameter.name(), 0.0,
                      0.0, "", "", listOf(std::vector<double>()));
    for (const char key : {'d', 'l', 'b', 't', 'h'}) values.push_back(parameter.value(key));
    // A frozen parameter is shown by a negative second entry: 0.05 becomes -0.05. Zero and values
    // that are already negative stay as they are, so the sign is never flipped back.
    if (parameter.isFrozen() && values[1] > 0) values[1] = -values[1];
    // A prior type that is missing here makes priors.at throw std::out_of_range, which reaches the
    // script as an Exception. A new Prior::Type therefore needs an entry.
    const std::map<Prior::Type, const char*> priors = {{Prior::Type::constant, "CONS"},
                                                       {Prior::Type::exponential, "EXP"},
                                                       {Prior::Type::jeffreys, "JEFFREYS"},
                                                       {Prior::Type::gaussian, "GAUSS"}};
    const zirvo::FitErrors& errors = parameter.errors;
    return record(listOf(values), errors.sigma, parameter.isFrozen(),
                  parameter.isLinked() ? parameter.linkText() : "", parameter.unit(),
                  parameter.name(), errors.low, errors.high, errors.state,
                  priors.at(parameter.prior.type), listOf(parameter.prior.values));
}

}  // namespace

PyObject* _pyZirvo_getParTuple(PyObject*, PyObject* arguments) {
    return call([&] {
        PyObject* handle = nullptr;
        int number = 0, kind = 0;
        parse(arguments, "Oii", "Programmer Error: Cannot parse getParTuple.", &handle, &number,
              &kind);
        // Kind 1 means that the handle is a response; any other kind is taken as a model. modelOf
        // and responseOf throw Raised for a stale handle, so their own message reaches the script
        // unchanged.
        if (kind == 1) {
            const Response& response = responseOf(handle);
            const Parameter* parameter = number == 2 ? response.offset() : response.slope();
            if (!parameter) throw Failure("Error: Response currently has no gain parameters");
            return parameterTuple(*parameter, false);
        }
        const Model& model = modelOf(handle);
        const Parameter* parameter = parameterOf(model, number);
        // The message gives the number counted over all models, not the one passed in: with an
        // index base of 5, number 2 is reported as 7.
        if (!parameter)
            throw Failure("Programmer Error: Cannot retrieve parameter " +
                          std::to_string(model.parameterIndexBase() + number) +
                          " from Model object.\n");
        return parameterTuple(*parameter, true);
    });
}

PyObject* _pyZirvo_showPar(PyObject*, PyObject* arguments) {
    return call([&] {
        // The script's words follow "show par", so they can only narrow or extend that command,
        // not replace it.
        QXGlobal::doShow(commandOf(arguments, {"show", "par"}));
        return 1;
    });
}

namespace {

/// The text by which commands know a parameter. Throws Failure when the handle, or the parameter,
/// is no longer there.
std::string specifierOf(PyObject* handle, int number, bool isModels) {
    const Parameter* parameter = nullptr;
    if (isModels) {
        if (const Model* model = PyQXutils::verifyModelHandle(handle))
            parameter = parameterOf(*model, number);
    } else if (const Response* response = PyQXutils::verifyResponseHandle(handle)) {
        // Number 1 is the slope and any other number the offset. Either may be null, which the
        // check below catches.
        parameter = number == 1 ? response->slope() : response->offset();
    }
    if (!parameter) throw Failure("Error: Parameter object is no longer valid");
    return parameter->specifier();
}

}  // namespace

PyObject* _pyZirvo_setParFreeze(PyObject*, PyObject* arguments) {
    return call([&] {
        PyObject* handle = nullptr;
        int number = 0, freeze = 0, isModels = 0;
        parse(arguments, "Oiii", "Programmer Error: Cannot parse setParFreeze input", &handle,
              &number, &freeze, &isModels);
        const std::string specifier = specifierOf(handle, number, isModels);
        // Commands for response parameters are the model commands with an "r" in front, so the
        // words become "freeze" or "rfreeze", "thaw" or "rthaw".
        const std::string prefix = isModels ? "" : "r";
        // Only the value 1 freezes; any other number thaws.
        const int status = freeze == 1 ? QXGlobal::doFreeze({prefix + "freeze", specifier})
                                       : QXGlobal::doThaw({prefix + "thaw", specifier});
        if (status != 0)
            throw Failure("Error while attempting to change frozen/thaw status of parameter");
        return 1;
    });
}

PyObject* _pyZirvo_setParLink(PyObject*, PyObject* arguments) {
    return call([&] {
        PyObject* handle = nullptr;
        int number = 0, isModels = 0;
        const char* link = nullptr;
        parse(arguments, "Oisi", "Programmer Error: Cannot parse setParLink input", &handle,
              &number, &link, &isModels);
        const std::string specifier = specifierOf(handle, number, isModels);
        // An empty link text asks for the link to be removed. Any other text is put behind the
        // specifier as one string: specifier "3" with link "=1" gives "3 =1".
        if (*link) {
            try {
                QXGlobal::doNewpar(specifier + " " + link, !isModels);
            } catch (const std::exception&) {
                // Replaces the engine's message with one that shows both the parameter and the
                // text the script sent.
                throw Failure("Error: Cannot set parameter " + specifier + " with string: " + link);
            }
        } else if (QXGlobal::doUntie({isModels ? "untie" : "runtie", specifier}) != 0) {
            throw Failure("Error while attempting to untie parameter");
        }
        return 1;
    });
}

PyObject* _pyZirvo_setParBayes(PyObject*, PyObject* arguments) {
    return call([&] {
        PyObject *handle = nullptr, *list = nullptr;
        int number = 0, isModels = 0;
        const char* type = nullptr;
        parse(arguments, "OisOi", "Programmer Error: Cannot parse setParBayes input.", &handle,
              &number, &type, &list, &isModels);
        std::string specifier = specifierOf(handle, number, isModels);
        // The "r" has to stand directly before the number, behind a source prefix if there is one:
        // "2:1" becomes "2:r1". Without a colon, find returns npos, and npos + 1 wraps to 0, so
        // "1" becomes "r1".
        if (!isModels) specifier.insert(specifier.find(':') + 1, "r");
        // The order of the words is what the command expects: specifier, prior type, then the
        // prior's values from the list.
        std::vector<std::string> words = {"bayes", specifier, type};
        std::ranges::copy(textsOf(list), std::back_inserter(words));
        if (QXGlobal::doBayes(words) != 0) throw Failure("Error executing bayes command");
        return 1;
    });
}

namespace {

/// A parameter to be set, and how messages name it.
struct Setting {
    std::string name;
    // Not owned. It may be null when the lookup found nothing; setTogether reports that under
    // name.
    Parameter* parameter;
    std::string text;
};

/// All of them, or none.
void setTogether(const std::vector<Setting>& settings) {
    std::vector<Parameter*> parameters;
    std::vector<std::string> texts;
    // The loop ends before anything is modified, so a missing parameter in second place also keeps
    // the first from being changed.
    for (const auto& [name, parameter, text] : settings) {
        if (!parameter) throw Failure("Error: Unable to find parameter: " + name);
        parameters.push_back(parameter);
        texts.push_back(text);
    }
    try {
        // The two vectors run in parallel: the text at each index belongs to the parameter at the
        // same index.
        zirvo::modifyTogether(parameters, texts);
    } catch (const YellowAlert&) {
        throw Failure("Error: Cannot apply new parameter settings.");
    }
}

// Must run before the loops that index several vectors with one counter, or a short tuple would be
// read past its end. Callers without a list of names pass the number count twice.
void requireSameLength(std::size_t names, std::size_t numbers, std::size_t texts) {
    if (names != numbers || numbers != texts)
        throw Failure("Error: Parameters and their values differ in number.");
}

// Builds the name for messages: "src" and 3 give "src:3", an empty model name and 3 give "3".
std::string specifierOf(const std::string& model, int number) {
    return (model.empty() ? "" : model + ":") + std::to_string(number);
}

}  // namespace

PyObject* _pyZirvo_setPars(PyObject*, PyObject* arguments) {
    return call([&] {
        PyObject *handle = nullptr, *numberTuple = nullptr, *textTuple = nullptr;
        int isRelative = 0;
        parse(arguments, "OOOi", "Programmer Error: Cannot parse setPars input", &handle,
              &numberTuple, &textTuple, &isRelative);
        const Model& model = modelOf(handle);
        const std::vector<int> numbers = integersOf(numberTuple);
        const std::vector<std::string> texts = textsOf(textTuple);
        requireSameLength(numbers.size(), numbers.size(), texts.size());
        std::vector<Setting> settings;
        for (std::size_t i = 0; i < numbers.size(); ++i) {
            // Relative numbers count within this copy of the model, others over all models with
            // the same name. The base is added only to the former, so messages use the overall
            // number in both cases: base 5 and relative number 2 are reported as 7.
            const int base = isRelative ? model.parameterIndexBase() : 0;
            Parameter* parameter =
                isRelative ? parameterOf(model, numbers[i])
                           : QXContainer::models->lookupParameter(numbers[i], model.name());
            // A null parameter is stored here too, since setTogether checks them all before it
            // changes one.
            settings.push_back(
                {specifierOf(nameOf(model), base + numbers[i]), parameter, texts[i]});
        }
        setTogether(settings);
        return 1;
    });
}

// Needs no handle: each parameter is found by its model name and number, so one call can set
// parameters of several models together.
PyObject* _pyZirvo_setParsGlobal(PyObject*, PyObject* arguments) {
    return call([&] {
        PyObject *nameTuple = nullptr, *numberTuple = nullptr, *textTuple = nullptr;
        parse(arguments, "OOO", "Programmer Error: Cannot parse setParsGlobal input", &nameTuple,
              &numberTuple, &textTuple);
        const std::vector<std::string> names = textsOf(nameTuple), texts = textsOf(textTuple);
        const std::vector<int> numbers = integersOf(numberTuple);
        requireSameLength(names.size(), numbers.size(), texts.size());
        std::vector<Setting> settings;
        for (std::size_t i = 0; i < names.size(); ++i)
            settings.push_back({specifierOf(names[i], numbers[i]),
                                QXContainer::models->lookupParameter(numbers[i], names[i]),
                                texts[i]});
        setTogether(settings);
        return 1;
    });
}

PyObject* _pyZirvo_setRespPars(PyObject*, PyObject* arguments) {
    return call([&] {
        PyObject *handle = nullptr, *numberTuple = nullptr, *textTuple = nullptr;
        parse(arguments, "OOO", "Programmer Error: Cannot parse setRespPars input", &handle,
              &numberTuple, &textTuple);
        const Response& response = responseOf(handle);
        const std::vector<int> numbers = integersOf(numberTuple);
        const std::vector<std::string> texts = textsOf(textTuple);
        // Tested ahead of the length comparison, so an empty tuple is refused even when the texts
        // are empty as well.
        if (numbers.empty() || numbers.size() > 2)
            throw Failure("Programmer Error: Only 1 or 2 pars allowed in setRespPars");
        requireSameLength(numbers.size(), numbers.size(), texts.size());
        // A live response can be without gain parameters, so a valid handle alone isn't enough.
        if (!response.slope())
            throw Failure("Error: Response parameter object is no longer valid.");
        std::vector<Parameter*> parameters;
        for (const int number : numbers) {
            if (number != 1 && number != 2)
                throw Failure("Error: A response has no gain parameter " + std::to_string(number) +
                              ".");
            // Keeps the script's order, because texts are matched by position: numbers (2, 1) put
            // the offset first and the slope second.
            parameters.push_back(number == 1 ? response.slope() : response.offset());
        }
        try {
            zirvo::modifyTogether(parameters, texts);
        } catch (const std::exception&) {
            throw Failure("Error: Unable to set response parameter(s).");
        }
        return 1;
    });
}
