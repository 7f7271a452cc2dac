#include "QXModelFunction.h"

#include <algorithm>
#include <array>
#include <fstream>
#include <sstream>

#include "functionMap.h"
#include "parameterdescription.h"
#include "streams.h"

ModelFunctionMap QXFunctionMap;
QXModelFunction::NameCache QXModelFunction::s_nameCache;
std::map<std::string, std::vector<std::string>> QXModelFunction::s_parInfoCache;

namespace {

/// Ends before the map.
const struct FunctionOwner {
    ~FunctionOwner() { clearFunctionMap(); }
} functionOwner;

std::string cacheKey(const std::string& name) {
    std::string key = name.substr(0, 2);
    std::ranges::transform(key, key.begin(), [](unsigned char c) { return std::tolower(c); });
    return key;
}

struct Header {
    ComponentInfo info;
    int parameterCount = 0;
};

/// False where a line doesn't begin a component.
bool readHeader(const std::string& line, Header& header) {
    constexpr std::array types = {"add", "mul", "con", "mix", "acn", "amx"};
    std::istringstream fields(line);
    double lowestEnergy, highestEnergy;
    std::string function;
    header = {};
    fields >> header.info.name >> header.parameterCount >> lowestEnergy >> highestEnergy >>
        function >> header.info.type;
    if (!fields || std::ranges::find(types, header.info.type) == types.end()) return false;
    fields >> header.info.givesErrors >> header.info.dependsOnSpectrum;
    return true;
}

}  // namespace

void QXModelFunction::refuseMixing() {
    throw RedAlert("Model function is missing due to specialized template build error (2).");
}

void QXModelFunction::updateComponentList(const std::string& path) {
    std::ifstream file(path);
    if (!file) throw YellowAlert("The model description file " + path + " can't be read.");
    Header header;
    for (std::string line; std::getline(file, line);) {
        if (!readHeader(line, header)) continue;
        std::vector<std::string> parameters(std::max(header.parameterCount, 0));
        for (std::string& parameter : parameters) std::getline(file, parameter);
        addComponent(header.info, parameters);
    }
}

void QXModelFunction::addComponent(const ComponentInfo& info,
                                   const std::vector<std::string>& parameters) {
    for (const std::string& parameter : parameters)
        if (!zirvo::parseDescription(parameter))
            throw YellowAlert("The component " + info.name + " has a parameter \"" + parameter +
                              "\" that should read like \"kT keV 1.5 0.01 0 0 9 10\".");
    const auto old = exactMatch(info.name);
    if (old != s_nameCache.end()) s_nameCache.erase(old);
    s_nameCache.emplace(cacheKey(info.name), info);
    s_parInfoCache[info.name] = parameters;
}

QXModelFunction::NameCache::iterator QXModelFunction::exactMatch(const std::string& name) {
    const auto [first, last] = s_nameCache.equal_range(cacheKey(name));
    const auto found =
        std::find_if(first, last, [&](const auto& entry) { return entry.second.name == name; });
    return found == last ? s_nameCache.end() : found;
}
