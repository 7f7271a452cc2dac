/// The table with a row for each signal.
#pragma once

#include <string>

#include "jvdwkzevtid.h"

namespace jvdwkzexpandlib {

/// Creates the file, whose table has the header of input's current one.
void createOutputFile(qorfits::FilePtr input, const std::string& name, const std::string& family,
                      qorfits::FilePtr& output);

/// Writes the signals of an occurrence, each with the occurrence's own columns.
class ExpandedTable {
public:
    /// energies is the column that row's energies come from, "EPI" or "PHA". The row must outlive
    /// this object.
    ExpandedTable(qorfits::FilePtr file, jvdwkzevtid::SFFRowData& row, const std::string& energies);

    /// The bits of RECO_STATUS for the rows that follow, all 0 after reset.
    char* recoStatus() { return recoStatus_.data(); }
    void resetRecoStatus();

    /// A row without a signal.
    void writeEmpty();
    /// A signal of the occurrence, counted from 0; channel is what its readout stands for.
    void writeSignal(long long signal, const jvdwkzevtid::remap::Channel& channel);

private:
    void setPlace(const jvdwkzevtid::remap::Channel& channel);
    void setPI(std::optional<double> energy);
    void write();

    qorfits::FilePtr file_;
    qorfits::Router router_;
    const jvdwkzevtid::SFFRowData& row_;
    const bool isPHA_;

    jvdwkzevtid::Bits recoStatus_;
    int readout_ = 0, pi_ = 0;
    char readoutNull_ = 0, piNull_ = 0;
    int layer_ = 0, rawx_ = 0, rawy_ = 0, material_ = 0;  // may be unknown
};

}  // namespace jvdwkzexpandlib
