/// What the simulators start with: their version and parameters.
#pragma once

#include <string>
#include <type_traits>
#include <vector>

#include "libvuq_2.9/parameters.h"

namespace simulation {

/// The date of this release, year-month-day without leading zeros.
std::string read_revision_date();

/// Replaces each component of a path that contains "$" by the environment variable that the rest of
/// it, behind its first character, names. "None" in any case becomes "none". Throws
/// std::runtime_error for a variable that isn't set and for a result that is too long.
std::string expand_env_path(const std::string& path);

/// Ends the program's use of its parameter file, which keeps the answers for the next run. When it
/// can't, a message tells; the run's results are complete all the same.
void closeParameters();

/// Reads the parameters in the order of a program's table. One that fails is kept in mind, and the
/// next are still read.
class ParameterQueries {
public:
    struct Problem {
        int entry;  ///< in the table, from 0
        std::string name;
    };

    template <typename T>
    void read(const char* name, T& value) {
        attempt(name, [&] {
            if constexpr (std::is_same_v<T, bool>)
                value = vuq::queryBool(name);
            else if constexpr (std::is_same_v<T, int>)
                value = vuq::queryInt(name);
            else if constexpr (std::is_same_v<T, long>)
                value = vuq::queryLong(name);
            else if constexpr (std::is_same_v<T, double>)
                value = vuq::queryDouble(name);
            else
                value = queryShortText(name);
        });
    }
    /// Expands the environment's variables.
    void readPath(const char* name, std::string& value) {
        attempt(name, [&] { value = expand_env_path(queryShortText(name)); });
    }
    /// For an entry that this run needn't know.
    void skip() { ++entry_; }

    const std::vector<Problem>& problems() const { return problems_; }

private:
    template <typename Query>
    void attempt(const char* name, const Query& query) {
        try {
            query();
        } catch (const std::exception& error) {
            vuq::reportError(error);
            problems_.push_back({entry_, name});
        }
        ++entry_;
    }
    static std::string queryShortText(const char* name);

    int entry_ = 0;
    std::vector<Problem> problems_;
};

}  // namespace simulation
