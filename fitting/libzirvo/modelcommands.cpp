#include <dlfcn.h>

#include <algorithm>
#include <filesystem>

#include "QXModelFunction.h"
#include "bandflux.h"
#include "commands.h"
#include "parametervalues.h"
#include "text/text.h"
#include "words.h"

using namespace zirvo;

namespace {

std::vector<std::string> partsOf(const std::string& text, char separator) {
    std::vector<std::string> parts;
    std::size_t place = 0;
    while (place != text.npos) {
        const std::size_t end = text.find(separator, place);
        parts.emplace_back(text::trimmed(std::string_view(text).substr(place, end - place)));
        place = end == text.npos ? end : end + 1;
    }
    return parts;
}

std::string joined(auto first, auto last) {
    std::string text;
    for (; first != last; ++first) text += (text.empty() ? "" : " ") + *first;
    return text;
}

void requireName(const std::string& name) {
    const auto isAllowed = [](unsigned char c) { return std::isalnum(c) || c == '_'; };
    if (name.empty() || !std::ranges::all_of(name, isAllowed))
        throw YellowAlert("A model's name consists of letters, digits and \"_\", unlike \"" + name +
                          "\".");
}

/// Values stand behind "&"; "/*" leaves the rest as it is, and nothing one parameter.
void setValues(const std::string& name, const std::vector<std::string>& parts) {
    std::vector<Parameter*> parameters;
    std::vector<std::string> texts;
    for (std::size_t i = 1; i < parts.size() && parts[i] != "/*"; ++i) {
        if (parts[i].empty()) continue;
        Parameter* parameter = QXContainer::models->lookupParameter(static_cast<int>(i), name);
        if (!parameter) throw YellowAlert("The model has no parameter " + std::to_string(i) + ".");
        parameters.push_back(parameter);
        texts.push_back(parts[i]);
    }
    modifyTogether(parameters, texts);
}

void define(const QXGlobal::Words& words) {
    std::string name = Model::s_DEFAULT;
    unsigned source = 1;
    auto expression = words.begin() + 1;
    if (const std::size_t colon = words[1].find(':'); colon != std::string::npos) {
        source = static_cast<unsigned>(countIn(words[1].substr(0, colon)));
        name = words[1].substr(colon + 1);
        requireName(name);
        if (source < 1) throw YellowAlert("Sources count from 1.");
        ++expression;
    }
    const std::vector<std::string> parts = partsOf(joined(expression, words.end()), '&');
    QXContainer::models->define(name, source, parts[0]);
    setValues(name, parts);
}

}  // namespace

int QXGlobal::doModel(const Words& words) {
    return carriedOut([&] {
        if (words.size() < 2) throw YellowAlert("The command is: model [SOURCE:NAME] EXPRESSION");
        if (words.size() == 2 && words[1] == "clear") {
            QXContainer::models->clear();
        } else if (words.size() == 3 && words[2] == "none") {
            if (!QXContainer::models->remove(words[1]))
                throw YellowAlert("There is no model " + words[1] + ".");
        } else {
            define(words);
        }
    });
}

namespace {

/// Calls the package's function that registers its models. Throws YellowAlert.
void registerPackage(const std::string& library, const std::string& package) {
    void* handle = dlopen(library.c_str(), RTLD_NOW);
    if (!handle) throw YellowAlert("The package can't be loaded: " + std::string(dlerror()));
    // As the compiler writes void createNAMEFunctionMap().
    const std::string function = "create" + package + "FunctionMap";
    const std::string symbol = "_Z" + std::to_string(function.size()) + function + "v";
    void* const create = dlsym(handle, symbol.c_str());
    if (!create) {
        dlclose(handle);
        throw YellowAlert("The package " + library + " has no function " + function + ".");
    }
    ModelFunctionMap others = std::exchange(QXFunctionMap, {});
    reinterpret_cast<void (*)()>(create)();
    for (const auto& [component, call] : others)
        if (!QXFunctionMap.emplace(component, call).second) delete call;
}

void loadPackage(const std::filesystem::path& library) {
    const std::string name = library.stem();
    if (!name.starts_with("lib") || library.extension() != ".so")
        throw YellowAlert("A package is a file libNAME.so, not \"" + library.string() + "\".");
    const std::string package = name.substr(3);
    const std::filesystem::path path = std::filesystem::absolute(library);
    registerPackage(path, package);
    QXModelFunction::updateComponentList(path.parent_path() / (package + ".dat"));
}

}  // namespace

int QXGlobal::doLoad(const Words& words) {
    return carriedOut([&] {
        requireWords(words, 2, 2, "load LIBRARY");
        loadPackage(words[1]);
    });
}

int QXGlobal::doLmod(const Words& words) {
    return carriedOut([&] {
        requireWords(words, 2, 3, "lmod PACKAGE [FOLDER]");
        const std::filesystem::path folder = words.size() == 3 ? words[2] : ".";
        loadPackage(folder / ("lib" + words[1] + ".so"));
    });
}

void QXGlobal::doNewpar(const std::string& text, bool isResponse) {
    const std::string_view trimmed = text::trimmed(text);
    const std::size_t blank = std::min(trimmed.find_first_of(text::blanks), trimmed.size());
    const std::vector<Parameter*> parameters =
        parametersIn(std::string(trimmed.substr(0, blank)), isResponse);
    const std::vector<std::string> texts = partsOf(std::string(trimmed.substr(blank)), '&');
    if (texts.size() != parameters.size() || texts[0].empty())
        throw YellowAlert("\"" + text + "\" needs a value for each parameter.");
    modifyTogether(parameters, texts);
}

namespace {

template <typename Change>
int change(const QXGlobal::Words& words, Change change) {
    return carriedOut([&] {
        if (words.size() < 2) throw YellowAlert("The command is: " + words[0] + " PARAMETER ...");
        std::vector<Parameter*> parameters;
        for (std::size_t i = 1; i < words.size(); ++i)
            std::ranges::copy(parametersIn(words[i], words[0].starts_with('r')),
                              std::back_inserter(parameters));
        std::ranges::for_each(parameters, change);
    });
}

}  // namespace

int QXGlobal::doFreeze(const Words& words) {
    return change(words, [](Parameter* parameter) { parameter->setFrozen(true); });
}

int QXGlobal::doThaw(const Words& words) {
    return change(words, [](Parameter* parameter) { parameter->setFrozen(false); });
}

int QXGlobal::doUntie(const Words& words) {
    return change(words, [](Parameter* parameter) { parameter->untie(); });
}

namespace {

constexpr const char* bayesForm =
    "bayes PARAMETER cons, or exp MEAN, jeffreys, or gauss MEAN SIGMA; or bayes on, or off";

Prior priorIn(const QXGlobal::Words& words) {
    const struct {
        const char* name;
        Prior::Type type;
        std::size_t values;
    } types[] = {{"cons", Prior::Type::constant, 0},
                 {"exp", Prior::Type::exponential, 1},
                 {"jeffreys", Prior::Type::jeffreys, 0},
                 {"gauss", Prior::Type::gaussian, 2}};
    for (const auto& [name, type, count] : types) {
        if (!text::isEqualNoCase(words[2], name)) continue;
        Prior prior{type, {}};
        for (std::size_t i = 3; i < words.size(); ++i) prior.values.push_back(numberIn(words[i]));
        // The last value is a width: the mean of an exponential, or a standard deviation.
        if (prior.values.size() != count || (count > 0 && prior.values.back() <= 0)) break;
        return prior;
    }
    throw YellowAlert("The command is: " + std::string(bayesForm));
}

}  // namespace

int QXGlobal::doBayes(const Words& words) {
    return carriedOut([&] {
        if (words.size() == 2 && (words[1] == "on" || words[1] == "off")) {
            QXContainer::fit->isBayesian = words[1] == "on";
            return;
        }
        requireWords(words, 3, 5, bayesForm);
        std::string parameter = words[1];
        const std::size_t number = parameter.rfind(':') + 1;
        const bool isResponse = parameter.substr(number).starts_with('r');
        if (isResponse) parameter.erase(number, 1);
        const Prior prior = priorIn(words);
        for (Parameter* found : parametersIn(parameter, isResponse)) found->prior = prior;
    });
}

namespace {

void print(const Model& model, const FluxCalculation& result, const std::string& unit) {
    tcout << model.description() << ": " << result.photonFlux << " photons" << unit << " ("
          << result.photonLow << " - " << result.photonHigh << "), " << result.energyFlux << " erg"
          << unit << " (" << result.energyLow << " - " << result.energyHigh << ")" << std::endl;
}

/// The number of the first spectrum in its data group; components may go by it.
int firstSpectrumOf(const Model& model) {
    for (const auto& spectrum : QXContainer::datasets->all())
        if (spectrum->dataGroup == model.dataGroupNumber())
            return static_cast<int>(spectrum->number);
    return 1;
}

}  // namespace

int QXGlobal::doFlux(const Words& words) {
    return carriedOut([&] {
        const bool isFlux = words[0] == "flux";
        const std::size_t count = isFlux ? 3 : 4;
        requireWords(words, count, count, isFlux ? "flux LOW HIGH" : "lumin LOW HIGH REDSHIFT");
        const double low = numberIn(words[1]), high = numberIn(words[2]);
        const double redshift = isFlux ? 1 : numberIn(words[3]);
        if (!(low > 0 && high > low && redshift > 0))
            throw YellowAlert("Energies must rise from above 0, and a redshift be above 0.");
        const auto models = QXContainer::models->all();
        if (models.empty()) throw YellowAlert("There is no model.");
        const auto calculate = [&](const Model& model, int spectrum) {
            return isFlux ? bandFlux(model, spectrum, low, high)
                          : bandLuminosity(model, spectrum, low, high, redshift);
        };
        for (Model* model : models) {
            auto& last = isFlux ? model->lastModelFluxCalc : model->lastModelLuminCalc;
            last = calculate(*model, firstSpectrumOf(*model));
            print(*model, last, isFlux ? "/cm^2/s" : "/s");
        }
        for (const auto& spectrum : QXContainer::datasets->all()) {
            auto& latest = isFlux ? spectrum->fluxes : spectrum->luminosities;
            latest.clear();
            for (const Model* model : spectrum->models())
                latest.push_back(calculate(*model, static_cast<int>(spectrum->number)));
        }
    });
}
