/*
 * Creates the output table and fills it one row at a time. The constructor ties the columns to the
 * object's members and to the caller's row, so writing a signal means setting the members and then
 * writing the current row. The occurrence's own columns come from the caller's row as it stands at
 * that moment, and RECO_STATUS keeps its bits from row to row until it is reset.
 */
#include "expandedtable.h"

#include <algorithm>

#include "occurrencefiles/eventcolumns.h"

using jvdwkzevtid::remap::unknown;
using outputcolumns::OutputColumn;

namespace jvdwkzexpandlib {
namespace {

// The numbers go into MATTYPE as they are.
enum Material { silicon = 1, cdte = 2 };

// Gives both the width of the column and the size of the buffer tied to it, which must agree.
int recoStatusBits(bool isWKZ) { return isWKZ ? 40 : 16; }

}  // namespace

void createOutputFile(qorfits::FilePtr input, const std::string& name, const std::string& family,
                      qorfits::FilePtr& output) {
    using namespace occurrencefiles;
    const bool isWKZ = family == "WKZ";
    const OutputColumn readout{"READOUT_ID_INDEX", "1I", "Readout index", "", -999},
        recoStatus{"RECO_STATUS", jvdwkzevtid::getColumnFormat(recoStatusBits(isWKZ), "X"),
                   "Reconstruction Status"},
        material{"MATTYPE", "I", "Material type", "", -999};

    createOutput(input, name, family,
                 isWKZ
                     ? Columns{readout, piColumn, recoStatus, material}
                     : Columns{readout, layerColumn, piColumn, recoStatus, rawxColumn, rawyColumn},
                 output);
}

ExpandedTable::ExpandedTable(qorfits::FilePtr file, jvdwkzevtid::SFFRowData& row,
                             const std::string& energies)
    : file_(file),
      router_(file),
      row_(row),
      isPHA_(energies == "PHA"),
      recoStatus_(recoStatusBits(row.isWKZ)) {
    using qorfits::writeOnly;
    row.connectOccurrence(router_, writeOnly);
    jvdwkzevtid::connect(router_, writeOnly, "RECO_STATUS", recoStatus_);
    router_.connectScalar(writeOnly, "READOUT_ID_INDEX", readout_, &readoutNull_);
    router_.connectScalar(writeOnly, "PI", pi_, &piNull_);
    const qorfits::NullMark ifUnknown = qorfits::ifNull(unknown);
    // The same split by family as in createOutputFile, because a column must exist to be
    // connected.
    if (row.isWKZ) {
        router_.connectScalar(writeOnly, "MATTYPE", material_, ifUnknown);
    } else {
        router_.connectScalar(writeOnly, "LAYER", layer_, ifUnknown);
        router_.connectScalar(writeOnly, "RAWX", rawx_, ifUnknown);
        router_.connectScalar(writeOnly, "RAWY", rawy_, ifUnknown);
    }
    qorfits::firstRow(file_);
}

void ExpandedTable::resetRecoStatus() { std::ranges::fill(recoStatus_, 0); }

void ExpandedTable::writeEmpty() {
    // The old readout and PI stay in their members; the marks make the columns null.
    readoutNull_ = piNull_ = 1;
    setPlace({});
    write();
}

void ExpandedTable::writeSignal(long long signal, const jvdwkzevtid::remap::Channel& channel) {
    readout_ = row_.m_readout_id_rmap.values[signal];
    readoutNull_ = 0;
    setPI(row_.energy(signal));
    setPlace(channel);
    write();
}

/// A strip may be without the coordinate along it.
void ExpandedTable::setPlace(const jvdwkzevtid::remap::Channel& channel) {
    layer_ = channel.layer;
    rawx_ = channel.rawx;
    rawy_ = channel.rawy;
    // The unknown layer is tested first so that it gets no material.
    material_ = layer_ == unknown ? unknown : jvdwkzevtid::WKZLayerIsSi(layer_) ? silicon : cdte;
}

void ExpandedTable::setPI(std::optional<double> energy) {
    piNull_ = !energy;
    if (!energy) return;
    // PHA is cut to a whole number, 12.7 to 12, while an EPI energy goes through the conversion
    // for its family.
    if (isPHA_)
        pi_ = static_cast<int>(*energy);
    else
        jvdwkzevtid::convertEPIToPI(row_.isWKZ ? "WKZ" : "JVD", *energy, pi_, piNull_);
}

void ExpandedTable::write() {
    qorfits::writeRow(file_);
    qorfits::nextRow(file_);
}

}  // namespace jvdwkzexpandlib
