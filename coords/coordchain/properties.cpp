/*
 * Translates a segment's property values between a list in the definition's order and a map by
 * name.
 */
#include "properties.h"

namespace coordchain {

Properties nameProperties(const TRMULTISEG& multiseg, const std::vector<int>& values) {
    Properties named;
    for (size_t i = 0; i < values.size(); ++i) named[multiseg.properties[i].name] = values[i];
    return named;
}

std::vector<int> chooseProperties(const TRMULTISEG& multiseg, const Properties& given) {
    // The first row supplies the defaults, so there must be one; given names that the definition
    // lacks are ignored.
    std::vector<int> values = multiseg.rows.front();
    for (size_t i = 0; i < values.size(); ++i) {
        const auto found = given.find(multiseg.properties[i].name);
        if (found != given.end()) values[i] = found->second;
    }
    return values;
}

}  // namespace coordchain
