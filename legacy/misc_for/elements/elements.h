/// Columns and elements of their cells, as users select them: "[1:5;2]" behind a column's name.
#pragma once

#include <string_view>
#include <vector>

#pragma GCC visibility push(default)
namespace quvels {

struct ElementRange {
    int first, last, step;
};
/// For each axis, separated by ";", ranges with commas between: "*", "*:2", "4", "3-7", "-7", "3-",
/// "3:7" and "3:7:2". A blank one and "[]" are the whole cell. Throws cfaces::Failure with the
/// status of colparse_; ranges then holds what came before.
void parseElements(std::string_view subset, const std::vector<int>& axes,
                   std::vector<std::vector<ElementRange>>& ranges);

/// The number of an element, from 1 on, whose place on each axis is given as in "(2,3)". Throws
/// cfaces::Failure with the status of elemparse_.
int elementNumber(std::string_view places, const std::vector<long>& axes);

/// Whether a text is a list of elements, such as "5-8,12": without other characters, empty parts
/// and the number 0.
bool isElementList(std::string_view list);

}  // namespace quvels

extern "C" {

/// The ranges' arrays have 15 places for each axis. status is 10 for what can't be read, 11 for
/// more ranges, and 12 for another number of axes; else it stays as it is.
void colparse_(const char* subset, const int* axisCount, const int* axes, int* counts, int* firsts,
               int* lasts, int* steps, int* status, int length);
/// status is 10 for a place that can't be read or lies outside, 11 for more than 10 axes, and 12
/// for another number of axes; element is 0 then.
void elemparse_(const char* places, const int* unit, const int* column, int* element, int* status,
                int length);
/// Goes to the next element of colparse_'s ranges, the first axis running fastest. Begins where the
/// place on the last axis is 0.
void doloops_(const int* axisCount, const int* counts, const int* firsts, const int* lasts,
              const int* steps, int* places, int* isFinished);
void fccmpr_(const char* list, int* isLegal, int length);
/// Finds a column and ranges of its elements, as in "PHA[5-8,12]". formats are the TFORM of all
/// columns. Cells may have 1024 elements; the ranges' arrays have 100 places.
void colsubset_(const int* unit, const char* selection, const int* heedsCase, const char* formats,
                int* column, int* repeat, int* count, int* firsts, int* lasts, int* status,
                int length, int formatLength);

/// Replaces templates, such as "X*", by the names of the columns that fit; one that fits none
/// stays, with the number 0. capacity is the number of places for names.
void fcecls_(const int* unit, const int* heedsCase, const char* templates, char* names,
             int* columns, int* count, const int* capacity, int templateLength, int nameLength);
/// Reports names that the table doesn't have. When it has them all and isExcluded is true, the
/// other names of the table replace them. The case of letters doesn't count.
void fccmpl_(int* count, const int* tableCount, char* names, const char* tableNames,
             const int* isExcluded, int* areFound, int nameLength, int tableNameLength);
/// Moves what begins with a bracket from each name to subsets.
void rmsubset_(const int* count, char* names, char* subsets, int* unused, int nameLength,
               int subsetLength);
/// Where words begin, from 1 on, and how long they are. A word in single quotes may hold blanks;
/// two quotes in it become one, in the line itself.
void gtoken_(const int* capacity, char* line, int* count, int* starts, int* lengths, int length);
}
#pragma GCC visibility pop
