#include "energyconverter.h"

#include <algorithm>
#include <ostream>

#include "libqorgen_1.0/qorrandom.h"
#include "libqorlog_1.0/report.h"
#include "qormission.h"

using jvdwkzphalib::EnergyConverter;
using qorlog::debugLine;
using qorlog::logError;

namespace {

constexpr long long highestPha = 1023;

struct Polynomial {
    double coefficients[4] = {};  ///< constant first

    double at(double x) const {
        const auto& [constant, linear, quadratic, cubic] = coefficients;
        return cubic * (x * x * x) + quadratic * (x * x) + x * linear + constant;
    }
    friend std::ostream& operator<<(std::ostream& stream, const Polynomial& polynomial) {
        for (const double coefficient : polynomial.coefficients) stream << " " << coefficient;
        return stream;
    }
};

/// The flag of FLAG_TRIGPAT that tells whether an ASIC of the Compton camera triggered; negative
/// for one that has none.
int triggerFlag(int asicId) {
    const int side = asicId >> 8, tray = asicId >> 4 & 15, place = asicId & 15;
    return side < 4 && tray < 4 && place < 8 ? 7 * side + tray : -1;
}

}  // namespace

EnergyConverter::EnergyConverter(const Calibration& calibration, bool randomize,
                                 jvdwkzevtid::SFFRowData& row)
    : m_pha_nsub(row.m_pha.values.size()),
      calibration_(calibration),
      randomize_(randomize),
      row_(row) {}

void EnergyConverter::convert(long long number) {
    // In a damaged file the lists differ in length.
    const long long signals = std::min(row_.m_readout_id_rmap.count, row_.m_pha.count);
    row_.m_epi.count = m_pha_nsub.count = signals;
    std::fill_n(row_.m_epi.values.begin(), signals, 0);
    std::fill_n(row_.m_epi_null.begin(), signals, 0);
    std::fill_n(m_pha_nsub.values.begin(), signals, 0);
    std::ranges::fill(row_.m_status, 0);
    if (!row_.m_proc_status.isGood()) {
        ++counts_.skipped;
        return;
    }
    isGood_ = true;
    convertSignals(number);
    ++(isGood_ ? counts_.good : counts_.bad);
}

void EnergyConverter::convertSignals(long long number) {
    debugLine("Row # ", number);
    debugLine("num_asic = ", int{row_.m_num_asic});
    const long long signals = row_.m_epi.count;
    const long long asics = std::min({static_cast<long long>(row_.m_num_asic), row_.m_asic_id.count,
                                      row_.m_num_readout.count, row_.m_asic_cmn.count});
    long long end = 0;
    for (long long asic = 0; asic < asics; ++asic) {
        const bool isAlternative = hasAlternativeGain(asic);
        debugLine("ASIC #", asic);
        if (row_.isWKZ)
            debugLine("Row: ", number, "  ASIC_ID: ", row_.m_asic_id.values[asic],
                      "  altgain: ", isAlternative ? "true" : "false");
        // NUM_READOUT may also count signals that the row lacks, and be negative in a damaged file.
        const long long begin = end;
        end += row_.m_num_readout.values[asic];
        for (long long signal = std::max(begin, 0LL); signal < std::min(end, signals); ++signal)
            convertSignal(signal, row_.m_asic_cmn.values[asic], isAlternative);
    }
    debugLine("asic_length = ", row_.m_num_readout.count);
    debugLine("readout_length = ", signals);
    checkLength(number, end);
}

bool EnergyConverter::hasAlternativeGain(long long asic) const {
    if (!row_.isWKZ) return false;
    const int flag = triggerFlag(static_cast<unsigned short>(row_.m_asic_id.values[asic]));
    return flag >= 0 && !row_.m_flag_trigpat[flag];
}

void EnergyConverter::flag(StatusBit bit, long long& count) {
    row_.m_status[bit] = 1;
    ++count;
    if (bit != lengthCheck && bit != alternativeGain) isGood_ = false;
}

void EnergyConverter::convertSignal(long long signal, long long commonMode, bool isAlternative) {
    const int readout = row_.m_readout_id_rmap.values[signal], pha = row_.m_pha.values[signal];
    char& isNull = row_.m_epi_null[signal];
    isNull = 1;
    if (calibration_.activechan[readout] == 0) {
        debugLine("Bad channel ", readout);
        return flag(unusable, counts_.unusable);
    }
    if (pha < 0 || pha > highestPha) return flag(outOfRange, counts_.outOfRange);
    if (row_.isWKZ && (row_.m_flag_lchk[0] || pha >= highestPha - 1))
        flag(lengthCheck, counts_.lengthCheck);

    const long long height = pha - commonMode;
    m_pha_nsub.values[signal] = static_cast<short>(height);
    if (height < 0) flag(negative, counts_.negative);
    const double value = static_cast<double>(height) + (randomize_ ? qorgen::getRandom() - 0.5 : 0);
    if (isAlternative)
        flag(alternativeGain, counts_.alternativeGain);
    else
        ++counts_.ordinaryGain;

    bool atBoundary = false;
    Polynomial lower, upper;
    if (get_coeff(isAlternative ? calibration_.altgain : calibration_.gain, readout, value,
                  atBoundary, lower.coefficients, upper.coefficients) != 0)
        return flag(outOfDomain, counts_.outOfDomain);
    const double energy = atBoundary ? 0.5 * (lower.at(value) + upper.at(value)) : lower.at(value);
    debugLine("PHA = ", pha, "  ASIC_CMN = ", commonMode, "  value = ", value,
              "  atBoundary = ", atBoundary, "  coefficients =", lower, ",", upper,
              "  EPI = ", energy);
    row_.m_epi.values[signal] = energy;
    isNull = 0;
}

void EnergyConverter::checkLength(long long number, long long length) {
    const long long readouts = row_.m_readout_id_rmap.count;
    const long long found = length == readouts ? row_.m_pha.count : readouts;
    if (length == found) return;
    isGood_ = false;
    logError() << "Row " << number << " failed length check on readout-indexed vectors.\n";
    logError() << length << " (from NUM_READOUT) != " << found << " (vector dimension)\n";
}
