/// A row of the tables in which the strip imager and the Compton camera hold their occurrences.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "qorfits.h"
#include "qormission.h"

#pragma GCC visibility push(default)
namespace jvdwkzevtid {

/// A bit column's flags, one byte each, as many as the family has.
using Bits = std::vector<char>;
void connect(qorfits::Router& router, int mode, const std::string& column, Bits& bits);

/// A cell of a list column, with room for the family's longest.
template <typename T>
struct List {
    explicit List(std::size_t room) : values(room) {}
    void connect(qorfits::Router& router, int mode, const std::string& column,
                 char* nulls = nullptr) {
        router.connectVariableLengthArray(mode, column, values.data(), count, nulls,
                                          static_cast<long long>(values.size()));
    }

    std::vector<T> values;
    long long count = 0;  ///< elements in this row
};

/// A LIVETIME that is null, here and in the tables that createEventTable makes. It's the longest.
inline constexpr long long noLivetime = 4294967295;

/// Each member is named after its column. Reading fills only what is connected. A row must stay
/// where it is while a router is connected to it.
struct SFFRowData {
    /// Throws std::logic_error for another family.
    explicit SFFRowData(const std::string& family);
    SFFRowData(const SFFRowData&) = delete;
    SFFRowData& operator=(const SFFRowData&) = delete;

    // mode is a qorfits::RWModeEnum.

    /// What every event tool carries over from its input: TIME, OCCURRENCE_ID, CATEGORY, LIVETIME,
    /// PROC_STATUS, STATUS and the family's FLAG columns.
    void connectOccurrence(qorfits::Router& router, int mode);
    /// For reading, READOUT_ID_RMAP and the signals' energies, which are in EPI unless another
    /// column is named.
    void connectSignals(qorfits::Router& router, const std::string& energies = "EPI");
    /// What the packed data of RAW_ASIC_DATA hold: the columns with an element for each ASIC, and
    /// those with one for each signal but EPI. The ASICs' numbers, ASIC_ID and READOUT_ASIC_ID, are
    /// connected apart.
    void connectDecoded(qorfits::Router& router, int mode);
    void connectAsicNumbers(qorfits::Router& router, int mode);
    /// Every column of the table but PHA_NSUB.
    void connectAll(qorfits::Router& router, int mode);

    /// Leaves the lower 32 bits of OCCURRENCE_ID, as many as event tables have for it. Raw files
    /// have 64, and a damaged number needs them.
    void shortenOccurrenceId() { m_occurrence_id = static_cast<int>(m_occurrence_id); }

    long long signalCount() const { return m_readout_id_rmap.count; }
    /// The energy of a signal, counted from 0. Nothing where it is null or missing, as all are
    /// until the energies have been computed.
    std::optional<double> energy(long long signal) const {
        if (signal >= m_epi.count || m_epi_null[signal]) return std::nullopt;
        return m_epi.values[signal];
    }

    const bool isWKZ;

    double m_time = 0, m_s_time = 0;
    char m_time_null = 0;
    long long m_adu_cnt = 0, m_l32ti = 0, m_occurrence_id = 0, m_local_time = 0, m_livetime = 0;
    unsigned char m_category = 0, m_num_asic = 0;

    qormission::ProcStatus m_proc_status;
    Bits m_flags, m_status, m_flag_seu, m_flag_lchk;
    Bits m_flag_trig;                    ///< JVD
    unsigned char m_flag_trig_byte = 0;  ///< WKZ: FLAG_TRIG is a number
    Bits m_flag_trigpat, m_flag_hitpat, m_flag_fastbgo;
    Bits m_flag_lchkqxo, m_flag_ccbusy, m_flag_hitpat_cc, m_flag_calmode;  ///< columns of WKZ only

    List<unsigned char> m_raw_asic_data;

    // One element an ASIC
    List<short> m_asic_id;
    List<unsigned char> m_asic_id_rmap;
    Bits m_asic_chip, m_asic_trig, m_asic_seu;
    List<long long> m_readout_flag, m_num_readout, m_asic_ref, m_asic_cmn;

    // One element a signal
    List<short> m_readout_asic_id;
    List<unsigned char> m_readout_id;
    List<int> m_readout_id_rmap, m_pha;
    List<double> m_epi;
    std::vector<char> m_epi_null;

    long long m_row_count = 0;  ///< for the caller's use
};

}  // namespace jvdwkzevtid
#pragma GCC visibility pop
