#include "parameterqueries.h"

#include <cstdlib>
#include <memory>
#include <stdexcept>

#include "qorlog.h"
#include "vuq.h"

template <typename Value>
Value ParameterQueries::read(const std::string& name, int (*query)(const char*, Value*)) {
    Value value{};
    queries_.push_back({name, query(name.c_str(), &value)});
    return queries_.back().status == 0 ? value : Value{};
}

std::string ParameterQueries::text(const std::string& name) {
    const std::unique_ptr<char, decltype(&std::free)> value(read(name, vuq_trad_query_string),
                                                            &std::free);
    return value ? value.get() : "";
}

bool ParameterQueries::flag(const std::string& name) {
    return read(name, vuq_trad_query_bool) != 0;
}
int ParameterQueries::whole(const std::string& name) { return read(name, vuq_trad_query_int); }
long ParameterQueries::large(const std::string& name) { return read(name, vuq_trad_query_long); }
double ParameterQueries::number(const std::string& name) {
    return read(name, vuq_trad_query_double);
}

std::optional<double> ParameterQueries::numberIfDefined(const std::string& name) {
    const double value = number(name);
    int& status = queries_.back().status;
    if (status == 0) return value;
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
