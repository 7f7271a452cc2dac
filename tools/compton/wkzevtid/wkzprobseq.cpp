/*
 * Keeps the rows of a FITS table in an array whose index is computed from the layer types and the
 * escape flag, so a lookup needs no search. load passes the rows to add in file order, and both
 * lookups go through findRow. placeOf defines the index for storing and finding alike, so a change
 * to it or to placeCount affects both.
 */
#include "wkzprobseq.h"

#include <algorithm>
#include <cmath>

#include "libqorfits_1.0/openfile.h"
#include "libqorfits_1.0/readtable.h"
#include "libqorlog_1.0/report.h"

using qorlog::fail;

namespace wkzprobseq {
namespace {

constexpr int escapeMark = 3;

/// The table's SEQUENCE may have more elements than count here.
std::vector<int> sequenceBuffer(qorfits::FilePtr file, const std::string& fileName) {
    // Five elements are the least, because load copies that many into DataRow::sequence. The
    // buffer has the column's full length, as the router fills all of it.
    const long long length = qorfits::columnLength(file, "SEQUENCE");
    if (length < 5)
        fail("SEQUENCE in " + fileName + " should have 5 elements, not " + std::to_string(length));
    return std::vector<int>(length);
}

int countHits(const Sequence& sequence) {
    // The first negative type ends the sequence, whatever follows: 1, -1, 2, -1 has one hit.
    const auto end = std::ranges::find_if(sequence, [](int type) { return type < 0; });
    return static_cast<int>(end - sequence.begin());
}

/// Two bits for each hit and one for the escape; nothing for a sequence with other layer types.
std::optional<std::size_t> placeOf(const Sequence& sequence, bool escape) {
    constexpr int typeCount = 3, noHit = 3;
    const int hits = countHits(sequence);
    std::size_t place = escape;
    for (int i = 0; i < static_cast<int>(sequence.size()); ++i) {
        if (i < hits && sequence[i] >= typeCount) return {};
        place = 4 * place + (i < hits ? sequence[i] : noHit);
    }
    return place;
}
constexpr std::size_t placeCount = 2 * 4 * 4 * 4 * 4;

const DataRow& findRow(const Sequence& sequence, bool escape, const DataType& table,
                       const char* what) {
    const auto place = placeOf(sequence, escape);
    // The check for an empty table must come before the index, since a table that isn't loaded has
    // no elements.
    if (!place || table.empty() || !table[*place])
        fail(std::string(what) + " lookup failed in probseqfile");
    return *table[*place];
}

}  // namespace

void load(const std::string& fileName, DataType& table) {
    if (!table.empty()) fail<std::logic_error>("sequence probability QUIRN data already loaded!");
    const qorfits::OpenFile file(fileName, "PROB_SEQUENCE");
    if (qorfits::numRows(file) == 0)
        fail("Sequence probability FITS file contains no data: " + fileName);

    DataRow entry;
    std::vector<int> sequence = sequenceBuffer(file, fileName);
    qorfits::Router row(file);
    // A null becomes -1, which add doesn't accept as a number of hits and takes as the end of a
    // sequence, so such a row is dropped if the null is among its hits.
    const qorfits::NullMark none = qorfits::ifNull(-1);
    row.connectScalar(qorfits::readOnly, "NUMHITS", entry.numhits, none);
    row.connectFixedLengthArray(qorfits::readOnly, "SEQUENCE", sequence.data(), none,
                                static_cast<long long>(sequence.size()));
    row.connectScalar(qorfits::readOnly, "PROBHITS", entry.probhits);
    row.connectScalar(qorfits::readOnly, "MECHANISM", entry.mechanism);
    row.connectScalar(qorfits::readOnly, "MECHANISM1", entry.mechanism1);
    // The router refills the same entry and buffer for each row, so add has to copy what it keeps.
    qorfits::forEachRow(file, [&] {
        if (std::isnan(entry.probhits))
            fail("PROBHITS is missing in row " + std::to_string(qorfits::currentRow(file)) +
                 " of " + fileName);
        std::copy_n(sequence.begin(), entry.sequence.size(), entry.sequence.begin());
        add(entry, table);
    });
}

void add(const DataRow& row, DataType& table) {
    table.resize(placeCount);
    Sequence sequence = {-1, -1, -1, -1};
    std::copy_n(row.sequence.begin(), std::clamp(row.numhits, 0, 4), sequence.begin());
    // Drops rows with fewer than 0 or more than 4 hits, as the clamp changes their number, and
    // rows with a negative type among their hits.
    if (countHits(sequence) != row.numhits) return;
    for (const bool escape : {false, true}) {
        // The mark is looked for in the fifth element however few the hits are. A row with it, or
        // without hits, serves both with and without escape; other rows serve just without.
        if (escape && row.numhits > 0 && row.sequence[4] != escapeMark) continue;
        const auto place = placeOf(sequence, escape);
        // The first row to reach a place keeps it, so the order of rows in the file matters. A row
        // with a layer type above 2 gets no place and is passed over silently.
        if (place && !table[*place]) table[*place] = row;
    }
}

double lookupProbability(const Sequence& sequence, bool escape, const DataType& table) {
    return findRow(sequence, escape, table, "Probabability").probhits;
}

int lookupMechanism(const Sequence& sequence, bool escape, const DataType& table) {
    return findRow(sequence, escape, table, "Mechanism").mechanism;
}

}  // namespace wkzprobseq
