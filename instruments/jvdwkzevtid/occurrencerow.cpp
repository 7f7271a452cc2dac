/*
 * Sizes the buffers of a row for one family and binds them to table columns through a router. The
 * constructor fixes the sizes from isWKZ; the connect methods then hand the members to the router,
 * and the caller reads or writes rows afterwards. One row can be bound to an input and an output
 * at once, which copies what was read.
 */
#include "occurrencerow.h"

#include <stdexcept>

namespace {
// Takes the bare family only, so "WKZ1" throws. It runs while isWKZ is initialised, before a
// buffer exists.
bool parseFamily(const std::string& family) {
    if (family != "JVD" && family != "WKZ")
        throw std::logic_error("invalid inst value: " + family + "; should be JVD or WKZ");
    return family == "WKZ";
}

constexpr int rawBytes = 19552;

int asics(bool isWKZ) { return isWKZ ? 208 : 40; }
// Works out at 64 for each ASIC of WKZ, 208 * 64 = 13312, and 32 for JVD, 40 * 32 = 1280.
int readouts(bool isWKZ) { return isWKZ ? 13312 : 1280; }
}  // namespace

void jvdwkzevtid::connect(qorfits::Router& router, int mode, const std::string& column,
                          Bits& bits) {
    router.connectBits(mode, column, bits);
}

// isWKZ is declared before the buffers and so is set when their sizes are computed. For JVD,
// m_flag_calmode keeps its single zero, as nothing here connects it, and getOccurrenceMode can
// test it for both families.
jvdwkzevtid::SFFRowData::SFFRowData(const std::string& family)
    : isWKZ(parseFamily(family)),
      m_flags(isWKZ ? 64 : 32),
      m_status(8),
      m_flag_seu(isWKZ ? 1 : 5),
      m_flag_lchk(isWKZ ? 1 : 5),
      m_flag_trig(8),
      m_flag_trigpat(isWKZ ? 31 : 8),
      m_flag_hitpat(isWKZ ? 4 : 2),
      m_flag_fastbgo(isWKZ ? 4 : 2),
      m_flag_lchkqxo(1),
      m_flag_ccbusy(isWKZ ? 3 : 1),
      m_flag_hitpat_cc(isWKZ ? 3 : 1),
      m_flag_calmode(1),
      m_raw_asic_data(rawBytes),
      m_asic_id(asics(isWKZ)),
      m_asic_id_rmap(asics(isWKZ)),
      m_asic_chip(asics(isWKZ)),
      m_asic_trig(asics(isWKZ)),
      m_asic_seu(asics(isWKZ)),
      m_readout_flag(asics(isWKZ)),
      m_num_readout(asics(isWKZ)),
      m_asic_ref(asics(isWKZ)),
      m_asic_cmn(asics(isWKZ)),
      m_readout_asic_id(readouts(isWKZ)),
      m_readout_id(readouts(isWKZ)),
      m_readout_id_rmap(readouts(isWKZ)),
      m_pha(readouts(isWKZ)),
      m_epi(readouts(isWKZ)),
      m_epi_null(readouts(isWKZ)) {}

void jvdwkzevtid::SFFRowData::connectOccurrence(qorfits::Router& router, int mode) {
    router.connectScalar(mode, "TIME", m_time, &m_time_null);
    router.connectScalar(mode, "OCCURRENCE_ID", m_occurrence_id);
    router.connectScalar(mode, "CATEGORY", m_category);
    // A null is read as 4294967295, the number that createEventTable declares as null in its
    // output.
    router.connectScalar(mode, "LIVETIME", m_livetime, qorfits::ifNull(noLivetime));
    m_proc_status.connect(router, mode);
    connect(router, mode, "STATUS", m_status);
    connect(router, mode, "FLAG_SEU", m_flag_seu);
    connect(router, mode, "FLAG_LCHK", m_flag_lchk);
    connect(router, mode, "FLAG_TRIGPAT", m_flag_trigpat);
    connect(router, mode, "FLAG_HITPAT", m_flag_hitpat);
    connect(router, mode, "FLAG_FASTBGO", m_flag_fastbgo);
    // FLAG_TRIG is eight bits for JVD but one byte for WKZ, hence two members. The columns further
    // down exist for WKZ only.
    if (!isWKZ) {
        connect(router, mode, "FLAG_TRIG", m_flag_trig);
        return;
    }
    router.connectScalar(mode, "FLAG_TRIG", m_flag_trig_byte);
    connect(router, mode, "FLAG_LCHKQXO", m_flag_lchkqxo);
    connect(router, mode, "FLAG_CCBUSY", m_flag_ccbusy);
    connect(router, mode, "FLAG_HITPAT_CC", m_flag_hitpat_cc);
    connect(router, mode, "FLAG_CALMODE", m_flag_calmode);
}

// Whatever column is named, its values land in m_epi and its nulls in m_epi_null, so energy()
// works on PHA as well.
void jvdwkzevtid::SFFRowData::connectSignals(qorfits::Router& router, const std::string& energies) {
    m_readout_id_rmap.connect(router, qorfits::readOnly, "READOUT_ID_RMAP");
    m_epi.connect(router, qorfits::readOnly, energies, m_epi_null.data());
}

// The bit columns have a flag for each possible ASIC, whereas the lists hold only as many elements
// as their count says.
void jvdwkzevtid::SFFRowData::connectDecoded(qorfits::Router& router, int mode) {
    m_asic_id_rmap.connect(router, mode, "ASIC_ID_RMAP");
    connect(router, mode, "ASIC_CHIP", m_asic_chip);
    connect(router, mode, "ASIC_TRIG", m_asic_trig);
    connect(router, mode, "ASIC_SEU", m_asic_seu);
    m_readout_flag.connect(router, mode, "READOUT_FLAG");
    m_num_readout.connect(router, mode, "NUM_READOUT");
    m_asic_ref.connect(router, mode, "ASIC_REF");
    m_asic_cmn.connect(router, mode, "ASIC_CMN");

    m_readout_id.connect(router, mode, "READOUT_ID");
    m_readout_id_rmap.connect(router, mode, "READOUT_ID_RMAP");
    m_pha.connect(router, mode, "PHA");
}

void jvdwkzevtid::SFFRowData::connectAsicNumbers(qorfits::Router& router, int mode) {
    m_asic_id.connect(router, mode, "ASIC_ID");
    m_readout_asic_id.connect(router, mode, "READOUT_ASIC_ID");
}

void jvdwkzevtid::SFFRowData::connectAll(qorfits::Router& router, int mode) {
    connectOccurrence(router, mode);
    router.connectScalar(mode, "S_TIME", m_s_time);
    router.connectScalar(mode, "ADU_CNT", m_adu_cnt);
    router.connectScalar(mode, "L32TI", m_l32ti);
    router.connectScalar(mode, "LOCAL_TIME", m_local_time);
    connect(router, mode, "FLAGS", m_flags);
    router.connectScalar(mode, "NUM_ASIC", m_num_asic);
    m_raw_asic_data.connect(router, mode, "RAW_ASIC_DATA");
    connectAsicNumbers(router, mode);
    connectDecoded(router, mode);
    // Bound directly, since connectSignals only reads and would bind READOUT_ID_RMAP a second
    // time.
    m_epi.connect(router, mode, "EPI", m_epi_null.data());
}
