/// Lists that users give as parameters: ranges of numbers, and names.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#pragma GCC visibility push(default)
namespace quvels {

template <typename Number>
struct Range {
    Number first, last;
};

// Ranges are "5", "3-8", "-8" and "3-", with commas between; the last dash separates. Open ends,
// and those beyond, are the limits. A blank list is one range from limit to limit. A range that
// can't be read is reported; 1 to 1 stands for it, as the last of those returned.
std::vector<Range<double>> realRanges(std::string_view list, double lower, double upper);
/// From 1 on.
std::vector<Range<int>> integerRanges(std::string_view list, int upper);

struct NameList {
    std::vector<std::string> names;
    bool isExcluded = false;  ///< the list began with a dash: all but these
};
/// Names stand between commas or blanks, or one on each line of the file behind an "@". Quotes and
/// brackets hold a name together. At most 4096 are read, then a warning is written. A missing file
/// is reported and has no names.
NameList parseNames(std::string_view list);

}  // namespace quvels

extern "C" {

// The caller's arrays have 15 places; those for integers 100. What has no place is reported.
void fcgrgd_(const char* list, const double* lower, const double* upper, int* count, double* starts,
             double* stops, int length);
void fcgrgf_(const char* list, const float* lower, const float* upper, int* count, float* starts,
             float* stops, int length);
void fcgrgs_(const char* list, const int* upper, int* count, int* starts, int* stops, int length);

/// items has a place for each name, at most 4096. A name too long for it is reported, and there are
/// none then. Without names, isExcluded stays as it was.
void fcgcls_(const char* list, char* items, int* count, int* isExcluded, int length,
             int itemLength);
}
#pragma GCC visibility pop
