#pragma once

#include <limits>
#include <optional>
#include <string>
#include <type_traits>
#include <vector>

#include "parameters.h"

#pragma GCC visibility push(default)
namespace vuq {

/// Reads parameter after parameter. One that fails gives an empty value, so that a program can
/// report all that are wrong at once.
class ParameterQueries {
public:
    /// A text with more characters is a failure.
    explicit ParameterQueries(std::size_t longestText = std::numeric_limits<std::size_t>::max())
        : longestText_(longestText) {}

    std::string text(const std::string& name);
    bool flag(const std::string& name);
    int whole(const std::string& name);
    long large(const std::string& name);
    double number(const std::string& name);  ///< may be infinite, as a limit that never holds
    double angle(const std::string& name);
    /// Nothing for an angle that was left empty or INDEF, which is no failure.
    std::optional<double> angleIfDefined(const std::string& name);

    template <typename T>
    void read(const std::string& name, T& value) {
        if constexpr (std::is_same_v<T, bool>)
            value = flag(name);
        else if constexpr (std::is_same_v<T, int>)
            value = whole(name);
        else if constexpr (std::is_same_v<T, long>)
            value = large(name);
        else if constexpr (std::is_same_v<T, double>)
            value = number(name);
        else
            value = text(name);
    }
    /// What convert makes of a text; where it throws, the parameter has failed.
    std::string text(const std::string& name, std::string (*convert)(const std::string&));
    /// For a parameter that this run needn't know.
    void skip() { queries_.push_back({}); }

    struct Failure {
        int place;  ///< among all parameters, from 0
        std::string name;
    };
    std::vector<Failure> failures() const;
    std::vector<std::string> failedNames() const;

private:
    template <typename Call>
    auto attempt(const std::string& name, const Call& call);

    struct Query {
        std::string name;
        bool hasFailed = false;
    };
    std::vector<Query> queries_;
    std::size_t longestText_;
};

}  // namespace vuq
#pragma GCC visibility pop
