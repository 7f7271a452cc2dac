#pragma once

#include <optional>
#include <string>
#include <vector>

namespace zwapprun {

/// Reads parameters of the tool's parameter file. A query that fails gives an empty value and goes
/// on, so that a tool can report all that are wrong at once.
class ParameterQueries {
public:
    std::string text(const std::string& name);
    bool flag(const std::string& name);
    int whole(const std::string& name);
    long large(const std::string& name);
    double number(const std::string& name);  ///< may be infinite, as a limit that never holds
    double angle(const std::string& name);
    /// Nothing for an angle that was left empty or INDEF, which is no failure.
    std::optional<double> angleIfDefined(const std::string& name);

    std::vector<std::string> failedNames() const;  ///< in the order of the calls
    /// Throws when a query has failed, after an error message for each.
    void requireAll() const;

private:
    template <typename Value>
    Value read(const std::string& name, Value (*query)(const std::string&));

    struct Query {
        std::string name;
        int status;
    };
    std::vector<Query> queries_;
};

}  // namespace zwapprun
