/// Reads a model description file and writes the code that fills the engine's map of model
/// functions.
#pragma once

#include <fstream>
#include <string>
#include <vector>

class ModelMap {
public:
    /// An empty package name stands for the engine's own models.
    ModelMap(const std::string& modelFile, const std::string& outputDir,
             const std::string& packageName);
    virtual ~ModelMap() = default;
    ModelMap(const ModelMap&) = delete;
    ModelMap& operator=(const ModelMap&) = delete;

    /// Collects what writeMapFiles writes, and reports each model on the standard output. Throws
    /// std::runtime_error for a function's name that can't be used.
    void processModelFile();
    /// Throws std::runtime_error when a file can't be written.
    void writeMapFiles() const;

    static const std::string s_funcMapContainer;
    static const std::string s_f77linkPrefix, s_f77linkSuffix;
    static const std::string s_f77funcType, s_F77funcType, s_CXXfuncType, s_ccfuncType,
        s_ccmixfuncType, s_CXXmixfuncType;

protected:
    /// Called for each plain model with a C or C++ function.
    virtual void addWrappers(const std::string& linkName, const std::string& functionType,
                             int parameterCount);

    std::string m_modelFile;
    std::string m_outputDir;
    std::string m_packageName;

private:
    void processModel(const std::string& line);
    void checkNames(const std::string& linkName, const std::string& functionName) const;
    void writeHeader(std::ostream& header, const std::string& baseName) const;
    void writeCode(std::ostream& code, const std::string& baseName) const;

    std::vector<std::string> m_declarations;  // one a model, as are the map's entries
    std::vector<std::string> m_mapEntries;
    std::vector<std::string> m_includes;
};

std::string inLowerCase(std::string text);

/// Throws std::runtime_error unless all that was written is in the file.
void closeWritten(std::ofstream& file, const std::string& path);
