#pragma once

#include <array>
#include <cstdint>
#include <cstring>
#include <string>
#include <vector>

namespace zhvevents {

/// A value as the files have it; the column's kind tells which member counts.
struct EventValue {
    double real = 0;
    int whole = 0;
    unsigned counter = 0;
    std::string text;
    std::array<unsigned char, 6> bytes{};
};

enum class Kind { real, whole, counter, grade, bytes };

/// A column of the event table, with the key that holds its value in the current row.
class EventColumn {
public:
    EventColumn(const char* name, Kind kind);

    const char* name() const { return key_.c_str() + std::strlen(prefix); }
    Kind kind() const { return kind_; }

    void define();
    /// Publishes what the row holds.
    void put();
    /// Takes over what the modules have made of it. True when that is something else, or where they
    /// gave a value to a null.
    bool get();

    EventValue row;      ///< as it was read; a null is 0
    char isRowNull = 0;  ///< before that
    EventValue output;
    char isOutputNull = 0;
    bool isInFile = false;

private:
    static constexpr const char* prefix = "ZHV:";
    /// The size of a value in the bank, at most 8.
    int size() const;
    const void* bytesOf(const EventValue& value) const;
    void setOutput();

    std::string key_;
    Kind kind_;
    int putCache_ = 0, getCache_ = 0;
    /// The bytes of the value in the bank, as it was put and as it was found, behind them zeros.
    std::uint64_t published_ = 0, current_ = 0;
    double puts_ = 0;  ///< of a null, to see whether others follow
};

/// All columns, in the order in which they are read and written.
std::vector<EventColumn> eventColumns();

}  // namespace zhvevents
