#include "modelmap.h"

#include <algorithm>
#include <array>
#include <iomanip>
#include <iostream>
#include <sstream>
#include <stdexcept>

#include "text/text.h"

const std::string ModelMap::s_funcMapContainer = "QXFunctionMap";
const std::string ModelMap::s_f77linkPrefix;
const std::string ModelMap::s_f77linkSuffix = "_";
const std::string ModelMap::s_f77funcType = "qxf77Call";
const std::string ModelMap::s_F77funcType = "qxF77Call";
const std::string ModelMap::s_CXXfuncType = "QXCCall";
const std::string ModelMap::s_ccfuncType = "qxccCall";
const std::string ModelMap::s_ccmixfuncType = "qxmixcall";
const std::string ModelMap::s_CXXmixfuncType = "QXMixCCall";

namespace {

struct ModelType {
    const char *code, *label;
    bool isMixing;
};
constexpr std::array<ModelType, 6> modelTypes = {
    {{"add", "  Additive models\n", false},
     {"mul", "  Multiplicative models\n", false},
     {"con", "  Convolution models\n", false},
     {"mix", "  Mixing models\n", true},
     {"acn", "  Pile-up models\n", false},
     {"amx", "  Mixing pile-up models found altogether.\n", true}}};

constexpr std::size_t headerFields = 6;

/// The first words of a line, up to those of a model's header. A quoted blank, as parameters
/// without a unit have it, is one word.
std::vector<std::string> firstWords(const std::string& line) {
    constexpr std::string_view separators = " \t\n";
    std::vector<std::string> words;
    std::size_t place = 0;
    while (words.size() < headerFields &&
           (place = line.find_first_not_of(separators, place)) != line.npos) {
        std::size_t end = line.find_first_of(separators, place);
        if (line[place] == '"' && end == place + 1) {
            end = line.find('"', end);
            if (end != line.npos) ++end;
        }
        words.push_back(line.substr(place, end - place));
        place = end;
    }
    return words;
}

/// The place in modelTypes of the model that a line begins, or their number if it begins none.
std::size_t typeOf(const std::string& line) {
    const std::vector<std::string> words = firstWords(line);
    if (words.size() < headerFields) return modelTypes.size();
    const auto found = std::ranges::find(modelTypes, words.back(), &ModelType::code);
    return found - modelTypes.begin();
}

/// How the engine reaches a model's function.
struct Function {
    std::string linkName, type;
    bool isUserClass = false;
    bool hasWrappers = false;
};

Function functionOf(const std::string& name, bool isMixing) {
    const std::string prefix = name.substr(0, 2);
    const std::string rest = name.size() > 2 ? name.substr(2) : "";
    if (isMixing) {
        if (prefix == "C_") return {rest, ModelMap::s_CXXmixfuncType};
        if (prefix == "c_") return {rest, ModelMap::s_ccmixfuncType};
        if (prefix == "U_") return {"", rest, true};
        return {};
    }
    if (prefix == "C_") return {rest, ModelMap::s_CXXfuncType, false, true};
    if (prefix == "c_") return {rest, ModelMap::s_ccfuncType, false, true};
    const auto fortranName = [](const std::string& routine) {
        return ModelMap::s_f77linkPrefix + inLowerCase(routine) + ModelMap::s_f77linkSuffix;
    };
    if (prefix == "F_") return {fortranName(rest), ModelMap::s_F77funcType};
    return {fortranName(name), ModelMap::s_f77funcType};
}

std::string declarationOf(const Function& function) {
    if (function.isUserClass) return "";
    std::ostringstream line;
    line << '\t' << std::left << std::setw(10) << function.type << "   " << function.linkName
         << ";\n";
    return line.str();
}

std::string mapEntryOf(const std::string& model, const Function& function) {
    std::ostringstream line;
    line << '\t' << ModelMap::s_funcMapContainer << "[\"" << model << "\"]"
         << std::setw(std::max(3, 11 - static_cast<int>(model.size()))) << " = "
         << "new ";
    if (function.isUserClass)
        line << "QXCall<" << function.type << ">(0);\n";
    else
        line << "QXCall<" << function.type << ">(" << function.linkName << ");\n";
    return line.str();
}

std::ofstream create(const std::string& path, const std::string& kind) {
    std::ofstream file(path);
    if (!file) throw std::runtime_error("***Unable to create the " + kind + " file: " + path);
    return file;
}

}  // namespace

std::string inLowerCase(std::string text) {
    std::ranges::transform(text, text.begin(), [](unsigned char c) { return std::tolower(c); });
    return text;
}

void closeWritten(std::ofstream& file, const std::string& path) {
    file.close();
    if (!file) throw std::runtime_error("***Unable to write all of the file: " + path);
}

ModelMap::ModelMap(const std::string& modelFile, const std::string& outputDir,
                   const std::string& packageName)
    : m_modelFile(modelFile), m_outputDir(outputDir), m_packageName(packageName) {}

void ModelMap::addWrappers(const std::string&, const std::string&, int) {}

void ModelMap::checkNames(const std::string& linkName, const std::string& functionName) const {
    if (linkName == m_packageName)
        throw std::runtime_error(
            "Error: package name cannot be identical to  the name of a model function (" +
            linkName + ")... exiting");
    if (functionName.size() < 2)
        throw std::runtime_error("Error: model function name is too short (" + functionName +
                                 ") ... exiting");
    if (functionName.find_first_of("_$", 2) != functionName.npos)
        throw std::runtime_error("Error: model function name must not contain \"_\" or \"$\" (" +
                                 linkName + ") ... exiting");
}

void ModelMap::processModel(const std::string& line) {
    std::string model, functionName, type;
    int parameterCount = 0;
    double lowestEnergy = 0, highestEnergy = 0;
    std::istringstream(line) >> model >> parameterCount >> lowestEnergy >> highestEnergy >>
        functionName >> type;

    const Function function = functionOf(functionName, modelTypes[typeOf(line)].isMixing);
    if (function.hasWrappers) addWrappers(function.linkName, function.type, parameterCount);
    checkNames(function.linkName, functionName);
    m_declarations.push_back(declarationOf(function));
    m_mapEntries.push_back(mapEntryOf(model, function));
    if (function.isUserClass) m_includes.push_back("#include  \"" + function.type + ".h\"\n");

    std::ostringstream report;
    report << std::left << "Model name: " << std::setw(8) << model << std::right
           << "  No. of params: " << std::setw(4) << parameterCount << std::scientific
           << std::setprecision(2) << "  Emin: " << std::setw(12) << lowestEnergy
           << "  Emax: " << std::setw(12) << highestEnergy << std::left << "  f(): " << std::setw(8)
           << function.linkName << "  Type: " << type << '\n';
    std::cout << report.str();
}

void ModelMap::processModelFile() {
    std::cout << "\nGathering information from model initialization file: " << m_modelFile
              << "...\n\n";
    std::array<int, modelTypes.size()> counts{};
    std::ifstream file(m_modelFile);
    for (std::string line; std::getline(file, line);) {
        const std::size_t type = typeOf(line);
        if (type == modelTypes.size()) continue;
        processModel(line);
        ++counts[type];
    }
    std::cout << "... done\n";
    for (std::size_t i = 0; i < counts.size(); ++i)
        std::cout << std::setw(4) << counts[i] << modelTypes[i].label;
}

namespace {

std::string banner(const std::string& package) {
    return "//\n// Code auto-generated by " +
           std::string(package.empty() ? "zembrant " : "rodidivirod ") +
           "(ZIRVO12 local \n// model package code generator).  Do not edit.\n// Package: " +
           package + "\n";
}

}  // namespace

void ModelMap::writeHeader(std::ostream& header, const std::string& baseName) const {
    header << banner(m_packageName) << "// Function header: " << m_packageName << baseName
           << ".h\n\n"
           << "#ifndef    " << text::upperCase(baseName) << "_H\n"
           << "#define    " << text::upperCase(baseName) << "_H\n\n"
           << "#include    <funcType.h>\n\n"
           << "class    QXModelFunction;\n\n"
           << "extern    ModelFunctionMap  " << s_funcMapContainer << ";\n\n"
           << "void  create" << m_packageName << "FunctionMap();\n"
           << (m_packageName.empty() ? "void  clearFunctionMap();\n\n" : "\n")
           << "extern \"C\"  {\n\n\n";
    for (const std::string& declaration : m_declarations) header << declaration;
    header << "}\n\n\n#endif\n";
}

void ModelMap::writeCode(std::ostream& code, const std::string& baseName) const {
    code << banner(m_packageName) << "// Function body: " << m_packageName << baseName << ".cxx\n\n"
         << "#include    \"" << m_packageName << baseName << ".h\"\n\n"
         << "#include    <QXModelFunction.h>\n";
    for (const std::string& include : m_includes) code << include;
    code << "\nvoid \ncreate" << m_packageName << "FunctionMap()\n{\n\n\n";
    for (const std::string& entry : m_mapEntries) code << entry;
    code << "\n}\n";
    if (!m_packageName.empty()) return;
    code << "\nvoid\nclearFunctionMap()\n{\n"
            "   ModelFunctionMap::iterator itFm = QXFunctionMap.begin();\n"
            "   ModelFunctionMap::iterator itFmEnd = QXFunctionMap.end();\n"
            "   while (itFm != itFmEnd)\n"
            "   {\n"
            "      delete itFm->second;\n"
            "      ++itFm;\n"
            "   }\n"
            "   QXFunctionMap.clear();\n"
            "}\n\n";
}

void ModelMap::writeMapFiles() const {
    const std::string baseName = m_packageName.empty() ? "functionMap" : "FunctionMap";
    const std::string path = m_outputDir + "/" + m_packageName + baseName;
    std::ofstream header = create(path + ".h", "header");
    std::ofstream code = create(path + ".cxx", "code");
    writeHeader(header, baseName);
    writeCode(code, baseName);
    closeWritten(header, path + ".h");
    closeWritten(code, path + ".cxx");
}
