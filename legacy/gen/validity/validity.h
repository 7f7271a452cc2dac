/// For which conditions a calibration set is valid, as in "ENERGY(0.5:10.0)keV": the values of such
/// an expression, and whether two of them overlap. Only the first 80 characters count.
#pragma once

#include <string_view>

#include "libzwutils_2.7/boundary.h"

#pragma GCC visibility push(default)
namespace quvels {

/// One expression. Throws cfaces::Failure with status 1 for what is none.
boundary::Boundary parseValidity(std::string_view expression);

struct Comparison {
    bool isSameParameter = false, doesOverlap = false, isSameUnit = false;
};
/// The case of letters counts, and numbers are rounded to single precision. A "*" stands for any
/// characters only in the first expression. Throws cfaces::Failure with the status of cbdcom_.
Comparison compareValidity(std::string_view first, std::string_view second);

}  // namespace quvels

extern "C" {

// A value's position is that of its first character, from 1 on. Its type is 1 for a text, 2 for a
// range and 3 for a number. A status of 1 means that no value is there.

/// From 0, goes to the first value; then to the next one. status is 2 behind the last.
void cbdmp_(const char* expression, int* position, int* status, int length);
void cbdtyp_(const char* expression, const int* position, int* type, int* status, int length);
/// Where the text begins and ends, without its quotes.
void cbdgs_(const char* expression, const int* position, int* first, int* last, int* status,
            int length);
void cbdgr_(const char* expression, const int* position, float* value, int* status, int length);
void cbdgrg_(const char* expression, const int* position, float* low, float* high, int* status,
             int length);
/// All of these, as far as the type has them.
void cbdgv_(const char* expression, const int* position, int* type, float* low, float* high,
            int* first, int* last, int* status, int length);
/// The number of values; status stays as it is on success.
void cbdnv_(const char* expression, int* count, int* status, int length);

// Whether one of the expression's values fits: a pattern with "*" at its ends, a number that stands
// in the relation "eq", "ne", "gt", "ge", "lt" or "le" to value, or a range that it overlaps.
void cbdcs_(const char* expression, const char* pattern, int* matches, int* status, int length,
            int patternLength);
void cbdcr_(const char* expression, const char* relation, const float* value, int* matches,
            int* status, int length, int relationLength);
void cbdcrg_(const char* expression, const float* low, const float* high, int* matches, int* status,
             int length);
/// status is 2 for a text in the first expression whose quote stays open; in the second one it is
/// 4, 6 or 8 where a text, a range or a number was compared with it.
void cbdcom_(const char* first, const char* second, int* isSameParameter, int* doesOverlap,
             int* isSameUnit, int* status, int firstLength, int secondLength);

/// Whether two sets conflict: all parameters that they share overlap, or one set is all "NONE". For
/// each expression of the first set, match tells the one of the second with the same parameter,
/// from 1 on, or -1; overlaps and units tell how they compare.
void cbdcma_(const char* firstSet, const int* firstCount, const char* secondSet,
             const int* secondCount, const int* chatter, int* conflict, int* match, int* overlaps,
             int* units, int* status, int firstLength, int secondLength);
}
#pragma GCC visibility pop
