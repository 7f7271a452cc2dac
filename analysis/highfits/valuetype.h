#pragma once

#include <cstdint>

/// What a header card or a table column holds.
enum ValueType : std::int32_t {
    valueBits = 0,
    valueByte = 1,
    valueFloat = 3,
    valueFixedFloat = 4,  ///< written without an exponent
    valueDouble = 5,
    valueFixedDouble = 6,  ///< written without an exponent
    valueShort = 7,
    valueInteger = 8,
    valueUnsignedShort = 9,
    valueUnsigned = 10,
    valueLogical = 11,
    valueText = 12,
    valueComment = 13,
    valueHistory = 14
};
