/// The keys through which the modules share the current event and its files. The reader defines
/// them: "ZHV:" and a column's name hold its value in the current row.
#pragma once

#include <fitsio.h>

#include <string>
#include <vector>

#include "brekton.h"

namespace eventbank {

/// A key with a value of its own type. The bank finds it by name once, so one object serves one
/// bank.
template <typename T>
class Key {
public:
    explicit Key(const char* name) : name_(name) {}

    /// T() for a key without a value.
    T get() {
        T value{};
        int used = 0;
        BnkfGet(name_, &cache_, sizeof value, &used, &value);
        return value;
    }
    void put(const T& value) { BnkfPut(name_, &cache_, sizeof value, &value); }

private:
    const char* name_;
    int cache_ = 0;
};

// --- The event files. Null where there is none ---

fitsfile* inputFile();
fitsfile* outputFile();
/// For a module that has spoiled the output: the reader and the writer leave it alone then.
void forgetOutputFile();
std::string inputName();

/// Adds the lines to the history of the output's current table, if there is an output: first the
/// module and its version. Throws when that fails.
void writeHistory(const char* module, const char* version, const std::vector<std::string>& lines);
/// The same without that line.
void writeHistory(const std::vector<std::string>& lines);

}  // namespace eventbank
