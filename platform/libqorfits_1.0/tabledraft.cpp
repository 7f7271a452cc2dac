/*
 * Plans new columns for a table on an empty copy of it in memory, so that the real one is only
 * read here. Each insertColumn lets CFITSIO edit the copy's header, while origins_ tracks which
 * old column each one came from. At the end move and fullHeader combine the draft with the table's
 * present rows and heap into what moveTable takes. The table must still have the columns it had
 * when the draft was made.
 */
#include "tabledraft.h"

#include <algorithm>
#include <cstdio>
#include <numeric>

#include "cfitsiostate/cfitsiostate.h"
#include "clonefile.h"
#include "errors.h"
#include "headercopy.h"

namespace qorfits {
namespace {

/// A keyword in the standard's fixed form.
std::string numberCard(const std::string& key, long long value) {
    // The card is 8 characters of name, 2 of "= ", 20 of value and 50 blanks, 80 in all, plus the
    // terminating zero.
    char card[81];
    std::snprintf(card, sizeof card, "%-8s= %20lld%50s", key.c_str(), value, "");
    return card;
}

long long bytesBehindRows(fitsfile* table) {
    int status = 0;
    LONGLONG bytes = 0;
    fits_read_key_lnglng(table, "PCOUNT", &bytes, nullptr, &status);
    return bytes;
}

void setNumber(std::string& header, const std::string& key, long long value) {
    const std::string card = numberCard(key, value);
    // Steps card by card and compares the name with its "=". Only the first 30 characters are
    // replaced, which keeps the card's comment and length; without such a card the header stays as
    // it is.
    for (size_t begin = 0; begin < header.size(); begin += card.size())
        if (header.compare(begin, 9, card, 0, 9) == 0) header.replace(begin, 30, card, 0, 30);
}

}  // namespace

TableDraft::TableDraft(fitsfile* table, std::string where) : where_(std::move(where)) {
    int status = 0;
    fits_create_file(&header_, "mem://", &status);
    // A table can only be an extension, so an empty primary array has to come first.
    fits_create_img(header_, BYTE_IMG, 0, nullptr, &status);
    check(status, "preparing new columns of " + where_);
    addEmptyTable(header_, headerWithoutRows(table, where_), "preparing new columns of " + where_);
    origins_.resize(cfitsiostate::columns(table).size());
    std::iota(origins_.begin(), origins_.end(), 0);
    headerChanged();
}

TableDraft::~TableDraft() {
    int status = 0;
    if (header_) fits_close_file(header_, &status);
}

void TableDraft::insertColumn(int number, const std::string& name, const std::string& format) {
    int status = 0;
    fits_insert_col(header_, number, const_cast<char*>(name.c_str()),
                    const_cast<char*>(format.c_str()), &status);
    if (status) check(status, "adding column " + name + " with format " + format + " to " + where_);
    // Columns count from 1, origins_ from 0: inserting number 2 turns 0, 1, 2 into 0, -1, 1, 2.
    origins_.insert(origins_.begin() + number - 1, -1);
    headerChanged();
}

void TableDraft::headerChanged() {
    int status = 0;
    // Makes CFITSIO work out the table's structure from the edited header again, before the layout
    // is read from it.
    fits_set_hdustruc(header_, &status);
    check(status, "preparing new columns of " + where_);
    layout_ = readLayout(header_);
}

TableMove TableDraft::move(fitsfile* table) const {
    const TableLayout old = readLayout(table);
    LONGLONG header = 0, data = 0, end = 0;
    int status = 0;
    fits_get_hduaddrll(table, &header, &data, &end, &status);
    check(status, "adding columns to " + where_);
    return {.header = header,
            .data = data,
            .end = end,
            .rows = cfitsiostate::storedRows(table),
            .oldLength = old.rowLength,
            .newLength = layout_.rowLength,
            .extra = bytesBehindRows(table),
            .spans = keptSpans(old, layout_, origins_)};
}

std::string TableDraft::fullHeader(fitsfile* table) const {
    const long long rows = cfitsiostate::storedRows(table), length = cfitsiostate::rowLength(table);
    std::string header = headerWithoutRows(header_, where_);
    // The draft has no rows or heap, so these sizes come from the real table.
    setNumber(header, "NAXIS2", rows);
    setNumber(header, "PCOUNT", bytesBehindRows(table));
    // A heap that doesn't follow the rows at once keeps its distance.
    const long long heap = cfitsiostate::heapStart(table);
    // With 100 rows growing from 20 to 24 bytes, a heap at 2880 goes to 3280, still 880 bytes
    // behind the rows.
    if (heap != rows * length)
        header += numberCard("THEAP", heap + rows * (layout_.rowLength - length));
    // Stale until the file is closed, but their presence asks for new ones.
    for (const char* key : {"DATASUM", "CHECKSUM"}) header += findCard(table, key);
    header += "END";
    const auto oldSize =
        static_cast<size_t>(cfitsiostate::dataStart(table) - cfitsiostate::hduStart(table));
    // Filled with blanks to whole blocks, so 3000 characters become 5760, and never shorter than
    // the old header, as moveTable requires.
    header.resize(std::max((header.size() + 2879) / 2880 * 2880, oldSize), ' ');
    return makeRoom(std::move(header), spareCards);
}

}  // namespace qorfits
