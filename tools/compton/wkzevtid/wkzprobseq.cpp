#include "wkzprobseq.h"

#include <algorithm>

#include "libqorfits_1.0/openfile.h"
#include "libqorfits_1.0/readtable.h"
#include "libqorlog_1.0/report.h"

using qorlog::fail;

namespace wkzprobseq {
namespace {

constexpr int escapeMark = 3;

/// The table's SEQUENCE may have more elements than count here.
std::vector<int> sequenceBuffer(qorfits::FilePtr file, const std::string& fileName) {
    const long long length = qorfits::columnLength(file, "SEQUENCE");
    if (length < 5)
        fail("SEQUENCE in " + fileName + " should have 5 elements, not " + std::to_string(length));
    return std::vector<int>(length);
}

const DataRow* findRow(const Sequence& sequence, bool escape, const DataType& table) {
    const auto end = std::ranges::find_if(sequence, [](int code) { return code < 0; });
    const int hits = static_cast<int>(end - sequence.begin());
    const auto found = std::ranges::find_if(table, [&](const DataRow& row) {
        return row.numhits == hits && std::equal(sequence.begin(), end, row.sequence.begin()) &&
               (!escape || hits == 0 || row.sequence[4] == escapeMark);
    });
    return found == table.end() ? nullptr : &*found;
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
    row.connectScalar(qorfits::readOnly, "NUMHITS", entry.numhits);
    row.connectFixedLengthArray(qorfits::readOnly, "SEQUENCE", sequence.data(), nullptr,
                                static_cast<long long>(sequence.size()));
    row.connectScalar(qorfits::readOnly, "PROBHITS", entry.probhits);
    row.connectScalar(qorfits::readOnly, "MECHANISM", entry.mechanism);
    row.connectScalar(qorfits::readOnly, "MECHANISM1", entry.mechanism1);
    qorfits::forEachRow(file, [&] {
        std::copy_n(sequence.begin(), entry.sequence.size(), entry.sequence.begin());
        table.push_back(entry);
    });
}

double lookupProbability(const Sequence& sequence, bool escape, const DataType& table) {
    const DataRow* row = findRow(sequence, escape, table);
    if (!row) fail("Probabability lookup failed in probseqfile");
    return row->probhits;
}

int lookupMechanism(const Sequence& sequence, bool escape, const DataType& table) {
    const DataRow* row = findRow(sequence, escape, table);
    if (!row) fail("Mechanism lookup failed in probseqfile");
    return row->mechanism;
}

}  // namespace wkzprobseq
