/*
 * Reads parameters through query functions and keeps a status for each call, 0 for success,
 * instead of letting the library's error out. The typed methods go through read; a tool calls
 * requireAll after its queries, which turns the gathered failures into messages and one exception.
 */
#include "parameterqueries.h"

#include <cmath>
#include <stdexcept>

#include "libvuq_2.9/parameters.h"
#include "qorlog.h"

using zwapprun::ParameterQueries;

namespace {

// Infinity passes, but NaN is refused with the library's own error type, so that read records it
// like other failed queries.
double queryNumber(const std::string& name) {
    const double value = vuq::queryDouble(name);
    if (!std::isnan(value)) return value;
    throw vuq::Error(VUQ_WRONG_TYPE, "parameter " + name + " must be a number");
}

double queryAngle(const std::string& name) {
    const double value = queryNumber(name);
    if (std::isfinite(value)) return value;
    throw vuq::Error(VUQ_WRONG_TYPE, "parameter " + name + " must be a finite number");
}

}  // namespace

template <typename Value>
Value ParameterQueries::read(const std::string& name, Value (*query)(const std::string&)) {
    // Added before the query, so that a failure can be written to the last entry.
    queries_.push_back({name, 0});
    try {
        return query(name);
    } catch (const vuq::Error& error) {
        queries_.back().status = error.status;
        // Whether a number may be undefined, the caller knows.
        if (error.status != VUQ_UNDEFINED) vuq::reportError(error);
        return Value{};
    }
}

std::string ParameterQueries::text(const std::string& name) { return read(name, vuq::queryText); }
bool ParameterQueries::flag(const std::string& name) { return read(name, vuq::queryBool); }
int ParameterQueries::whole(const std::string& name) { return read(name, vuq::queryInt); }
long ParameterQueries::large(const std::string& name) { return read(name, vuq::queryLong); }
double ParameterQueries::number(const std::string& name) { return read(name, queryNumber); }
double ParameterQueries::angle(const std::string& name) { return read(name, queryAngle); }

std::optional<double> ParameterQueries::angleIfDefined(const std::string& name) {
    const double value = angle(name);
    // The entry that angle has just added. It tells a real 0 from the 0 that read returns for a
    // failed query.
    int& status = queries_.back().status;
    if (status == 0) return value;
    // An undefined angle is allowed here, so it no longer counts as failed. For the other methods
    // it stays a failure, which requireAll reports.
    if (status == VUQ_UNDEFINED) status = 0;
    return {};
}

std::vector<std::string> ParameterQueries::failedNames() const {
    std::vector<std::string> names;
    for (const auto& [name, status] : queries_)
        if (status != 0) names.push_back(name);
    return names;
}

void ParameterQueries::requireAll() const {
    const std::vector<std::string> failed = failedNames();
    for (const std::string& name : failed)
        qorlog_err("getPar", "Error in parameter %s.\n", name.c_str());
    if (!failed.empty()) throw std::runtime_error("One or more parameter errors encountered.");
}
