/*
 * Looks up names and numbers of the mission and its instruments in two constant tables, by exact
 * comparison that heeds case.
 */
#include "norvids.h"

#include <algorithm>
#include <iterator>
#include <string_view>

namespace {

// The first name is the one norv_telescop hands out; the others are only recognised, so the order
// matters.
constexpr const char* telescopes[] = {"PRUVEK", "Norva-K2", "NORVA-K"};
constexpr int telescopeId = 38, unknown = -1;

constexpr struct {
    const char* name;
    int id;
} instruments[] = {
    {"QPW0", NORV_QPW0},  {"QPW1", NORV_QPW1},  {"QPW2", NORV_QPW2},  {"QPW3", NORV_QPW3},
    {"QPW-0", NORV_QPW0}, {"QPW-1", NORV_QPW1}, {"QPW-2", NORV_QPW2}, {"QPW-3", NORV_QPW3},
    {"ZHV", NORV_ZHV},    {"JQT", NORV_JQT},    {"QPW", 3806},        {"VMQ", 3807},
    {"VMQ-I", 3808},      {"VMQ-I0", 3810},     {"VMQ-I1", 3811},     {"VMQ-I2", 3812},
    {"VMQ-I3", 3813},     {"VMQ-S", 3814},
};

}  // namespace

const char* norv_telescop() { return telescopes[0]; }

int norv_telescop_id(const char* name) {
    const auto isIt = [&](std::string_view telescope) {
        // The null test comes first, since the comparison would read through the pointer.
        return name != nullptr && name == telescope;
    };
    return std::any_of(std::begin(telescopes), std::end(telescopes), isIt) ? telescopeId : unknown;
}

const char* norv_instrume(int id) {
    // Several names share a number and the first in the table wins: 3800 gives QPW0, not QPW-0.
    for (const auto& instrument : instruments)
        if (instrument.id == id) return instrument.name;
    return nullptr;
}

int norv_instrume_id(const char* name) {
    for (const auto& instrument : instruments)
        if (name != nullptr && std::string_view(name) == instrument.name) return instrument.id;
    return unknown;
}
