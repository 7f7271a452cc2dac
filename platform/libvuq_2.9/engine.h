#pragma once

#include <functional>
#include <map>
#include <optional>
#include <set>
#include <string>
#include <vector>

#include "parameterfile.h"

namespace vuq {

/// A program's parameters: its file, the values that the command line puts over it, and the
/// questions for what the user has to say himself. Failures throw an Error.
class Engine {
public:
    /// Shows the user a question and returns his answer, or nothing when none can be had.
    using Ask = std::function<std::optional<std::string>(const std::string& question)>;
    /// Whether a file may be used as the letters say: r, w and e.
    using FileCheck = std::function<bool(const std::string& name, const std::string& access)>;

    explicit Engine(Ask ask);

    /// program may be a path; arguments are name=value.
    void open(const std::string& program, const std::vector<std::string>& arguments);
    bool isOpen() const { return !path_.empty(); }
    /// With save the learned values go to the file, as vuq.h tells.
    void close(bool save);

    // Queries ask the user where the parameter's mode says so and the command line is silent. An
    // unfit answer is asked for again. A number left undefined throws VUQ_UNDEFINED.
    bool queryBool(const std::string& name);
    int queryInt(const std::string& name);
    long queryLong(const std::string& name);
    double queryDouble(const std::string& name);
    std::string queryText(const std::string& name);
    std::string queryFile(const std::string& name);

    /// As it stands, without a question or a check.
    std::string currentText(const std::string& name);
    /// In file order.
    const std::vector<Parameter>& parameters() const;

    /// The value counts for this run, and is learned like an answer. But the file that a program
    /// looked up for "QUIRN" suits one observation only, so that the parameter file keeps "QUIRN".
    void set(const std::string& name, const std::string& value);

    /// As parameters.h tells.
    void layOver(const std::map<std::string, std::string>& values);

    void allowQuestions(bool allow) { questionsAllowed_ = allow; }
    bool questionsAllowed() const { return questionsAllowed_; }
    /// Null restores the engine's own check, that a file to read exists.
    void setFileCheck(FileCheck check);

private:
    void requireOpen() const;
    void keep(Parameter& parameter, const std::string& value);
    Parameter& find(const std::string& name);
    void assign(const std::string& argument);
    bool mustAsk(const Parameter& parameter) const;
    template <typename Convert>
    auto query(const std::string& name, Convert convert);
    std::string answerFor(const Parameter& parameter, const std::string& complaint) const;

    Ask ask_;
    FileCheck fileCheck_;
    bool questionsAllowed_ = true;

    std::string path_;  // of the user's file; empty when none is open
    ParameterFile file_;
    std::vector<const Parameter*> assigned_;      // by the command line
    std::map<std::string, std::string> covered_;  // the values under those that were laid over
    std::set<const Parameter*> lookedUp_;         // "QUIRN" until the program set the file's name
    std::map<std::string, std::string> toSave_;
    bool hasResults_ = false;  // among them
};

}  // namespace vuq
