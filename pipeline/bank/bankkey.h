#pragma once

#include <stdexcept>
#include <string>

#include "brekton.h"

namespace brekton {

#pragma GCC visibility push(default)
/// How many values the key has been given; 0 for an unknown one. The cache is that of BnkfPut.
double countPuts(const char* name, int* cache);
#pragma GCC visibility pop

/// A key with a value of its own type. The bank finds it by name once, so one object serves one
/// bank.
template <typename T>
class Key {
public:
    explicit Key(const char* name) : name_(name) {}

    /// T() for a key without a value. Throws where nobody has defined it.
    T get() {
        T value{};
        int used = 0;
        if (BnkfGet(name_, &cache_, sizeof value, &used, &value) != 0)
            throw std::runtime_error("no module before this one gives " + std::string(name_));
        return value;
    }
    void put(const T& value) { BnkfPut(name_, &cache_, sizeof value, &value); }

private:
    const char* name_;
    int cache_ = 0;
};

}  // namespace brekton
