/*
 * Reads parameters one after another for a program and turns a failure into a record instead of an
 * exception. The typed readers all go through attempt, which adds an entry to queries_, runs the
 * query and, where it throws, reports the error at once and marks the entry. failures and
 * failedNames collect the marks afterwards, so they tell of the queries made up to then.
 */
#include "parameterqueries.h"

#include <cmath>

namespace vuq {
namespace {

double queryAngle(const std::string& name) {
    // Infinity passes number as a limit, but an angle can't be infinite, so it fails here as a
    // wrong type.
    const double value = queryDouble(name);
    if (std::isfinite(value)) return value;
    throw Error(VUQ_WRONG_TYPE, "parameter " + name + " must be a finite number");
}

}  // namespace

template <typename Call>
auto ParameterQueries::attempt(const std::string& name, const Call& call) {
    // Entered before the call, so that a failing query has its place too: the second of three gets
    // place 1.
    queries_.push_back({name});
    try {
        return call(name);
    } catch (const std::exception& error) {
        queries_.back().hasFailed = true;
        reportError(error);
        // The empty value of whatever type the call returns: 0, false, an empty text or nullopt.
        return decltype(call(name)){};
    }
}

std::string ParameterQueries::text(const std::string& name) {
    return text(name, [](const std::string& value) { return value; });
}

std::string ParameterQueries::text(const std::string& name,
                                   std::string (*convert)(const std::string&)) {
    return attempt(name, [&](const std::string& parameter) {
        const std::string value = convert(queryText(parameter));
        // Measured after convert, so the limit is for what the program gets; exactly longestText_
        // characters still pass.
        if (value.size() <= longestText_) return value;
        throw Error(VUQ_TOO_LONG, "a text has more than " + std::to_string(longestText_) +
                                      " characters: " + value);
    });
}

bool ParameterQueries::flag(const std::string& name) { return attempt(name, queryBool); }
int ParameterQueries::whole(const std::string& name) { return attempt(name, queryInt); }
long ParameterQueries::large(const std::string& name) { return attempt(name, queryLong); }
double ParameterQueries::number(const std::string& name) { return attempt(name, queryDouble); }
double ParameterQueries::angle(const std::string& name) { return attempt(name, queryAngle); }

std::optional<double> ParameterQueries::angleIfDefined(const std::string& name) {
    return attempt(name, [](const std::string& parameter) -> std::optional<double> {
        try {
            return queryAngle(parameter);
        } catch (const Error& error) {
            // Only an undefined value becomes nothing; other errors go on to attempt, which
            // records them.
            if (error.status != VUQ_UNDEFINED) throw;
            return std::nullopt;
        }
    });
}

std::vector<ParameterQueries::Failure> ParameterQueries::failures() const {
    std::vector<Failure> failed;
    for (int place = 0; place < std::ssize(queries_); ++place)
        if (queries_[place].hasFailed) failed.push_back({place, queries_[place].name});
    return failed;
}

std::vector<std::string> ParameterQueries::failedNames() const {
    std::vector<std::string> names;
    for (const Failure& failure : failures()) names.push_back(failure.name);
    return names;
}

}  // namespace vuq
