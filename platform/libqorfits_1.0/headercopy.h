/// Cards of headers, and table headers without their tables.
#pragma once

#include <fitsio.h>

#include <string>

namespace qorfits {

/// The header, to be searched from its first card. CFITSIO goes on behind the card that it found
/// last, so it would come to the second one of a keyword that stands twice.
fitsfile* fromStart(fitsfile* fits);

/// The keyword's card, 80 characters; empty when there is none.
std::string findCard(fitsfile* fits, const std::string& key);

/// The keyword as a whole number, cut off where it has decimals; 1 and 0 stand for true and false.
/// CFITSIO's own functions write beyond their memory at a long text.
long long readWhole(fitsfile* fits, const std::string& key, int* status);

/// Room for keywords that a header is given from the start: later ones, such as the parameter
/// history, then don't move the data behind it.
constexpr int spareCards = 288;

// A keyword that stands twice: CFITSIO would update its second card, while readers take the first.
// Where it takes a table's structure from the last card itself, all stay.

/// The header with only the first card of each keyword.
std::string withoutRepeatedCards(std::string header);
void leaveOutRepeatedCards(fitsfile* file, int* status);

/// All cards of the table's header but END, repeated ones and those that are only true with its
/// rows. where names the table in messages.
std::string headerWithoutRows(fitsfile* table, const std::string& where);
/// Appends a table with that header and no rows, which becomes current.
void addEmptyTable(fitsfile* file, const std::string& header, const std::string& task);

}  // namespace qorfits
