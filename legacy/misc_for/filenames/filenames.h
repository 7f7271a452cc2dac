/// File names with an extension, a selection of rows or a binning, as the FITS library takes them.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#pragma GCC visibility push(default)
namespace quvels {

struct FileName {
    std::string bare;              ///< without what stands behind it in brackets
    std::optional<int> extension;  ///< 0 for the primary one; nothing when the name tells none
    std::string selection;  ///< what stands there; who opens the bare file must refuse filters
};
/// An extension's name is looked up in the file. Throws cfaces::Failure with the FITS library's
/// status.
FileName parseFileName(const std::string& name);

struct RowRange {
    int single = -1, first = 1, last = -1;  ///< -1 for none
};
/// Reads "5", "3-8", "-8" or "3-"; an empty one is all rows. Nothing when it is none of these.
std::optional<RowRange> parseRowRange(std::string_view text);
/// Empty for all rows.
std::string rowFilter(const RowRange& range);
/// The filter for ranges with commas between. Nothing when one can't be read.
std::optional<std::string> rowFilter(std::string_view list);

}  // namespace quvels

// These take zero-terminated texts. A result must have room for all of it.
extern "C" {

void parse_range(char* text, int* single, int* first, int* last);
void constr_sub_row_fltr(int single, int first, int last, char* filter);
/// Returns 0, or 1 for a list that can't be read; the filter is then empty.
int rg2rf(const char* list, char* filter);
/// Empty texts leave the choice to the FITS library; names of columns are then X, Y, Z and T.
int set_binspec(const char* type, int axisCount, char** names, char** minima, char** maxima,
                char** sizes, const char* weight, char* binning, int* status);
}
#pragma GCC visibility pop
