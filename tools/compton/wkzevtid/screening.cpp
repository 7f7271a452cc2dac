/*
 * Decides which occurrences are worth reconstructing and turns the signals of a row into Signal
 * entries. screenOccurrence looks at the row as a whole and ends the occurrence at the first
 * obstacle it finds. screenSignals then fills occurrence.signals, lets isGood judge each entry,
 * and ends the occurrence when fewer than two are good. The first step compares the number of
 * signals with par.numsignal, before the second adds them to an array of maxSignals. Both report
 * through the occurrence: status bits, output, trace and the finish functions.
 */
#include "screening.h"

#include <cmath>

#include "field.h"
#include "jvdwkzevtid.h"
#include "libqorlog_1.0/report.h"
#include "qormission.h"

using qorlog::debugLine;
using qorlog::logDebug;
using qorlog::logRow;

namespace wkzevtidlib {
namespace {

using jvdwkzevtid::SFFRowData;

// Modes other than these four leave the status as it is. The bit ends nothing by itself;
// screenOccurrence decides on the mode separately.
void recordMode(int mode, Occurrence& occurrence) {
    switch (mode) {
        case jvdwkzevtid::calibrationMode:
            return setRecoStatusBit(occurrence, RECO_CALMODE);
        case jvdwkzevtid::pseudo:
            return setRecoStatusBit(occurrence, RECO_PSEUDO);
        case jvdwkzevtid::readAll:
            return setRecoStatusBit(occurrence, RECO_READALL);
        case jvdwkzevtid::notSure:
            return setRecoStatusBit(occurrence, RECO_NOTSURE);
        default:
            return;
    }
}

// One set entry among the four is enough.
bool hasShieldHit(const SFFRowData& row) {
    return row.m_flag_hitpat[0] || row.m_flag_hitpat[1] || row.m_flag_fastbgo[0] ||
           row.m_flag_fastbgo[1];
}

// readout has to be a valid index of the remapping table. Energy, flags and mergedInto keep their
// defaults here; screenSignals sets them.
Signal placeSignal(int readout, const Calibration& calibration) {
    const auto& channel = calibration.remapping[readout];
    return {.readout = readout,
            .rawx = channel.rawx,
            .rawy = channel.rawy,
            .sensorId = channel.sensorId,
            .layer = channel.layer,
            .layerType = jvdwkzevtid::WKZLayerType(channel.layer),
            .position = channel.position};
}

// Goes through all faults instead of stopping at the first, so that the debug log names each
// reason why a signal is dropped. An energy equal to the threshold is still good: with a threshold
// of 10, 10 passes and 9.9 doesn't.
bool isGood(const Par& par, const Calibration& calibration, const Signal& signal,
            std::optional<double> energy, int index) {
    const double threshold = calibration.thresholds[signal.readout];
    // 0 is a fault in any case, 2 only while par.strangepix is 0; other values pass.
    const int active = calibration.activeChannels[signal.readout];
    // All conditions are evaluated when the table is built, also for a NULL energy. The threshold
    // test must therefore check energy before it reads the value.
    const struct {
        bool applies;
        const char* reason;
    } faults[] = {
        {energy && threshold > *energy, "is below threshold"},
        {!energy, "is NULL"},
        {active == 0, "has a bad active channel flag"},
        {active == 2 && par.strangepix == 0, "is strange (and strangepix parameter = 0)"},
        {signal.layerType < 0, "lies on no layer"},
        {std::isnan(vector3::length(signal.position)), "has no place in the camera"},
    };
    bool good = true;
    for (const auto& [applies, reason] : faults) {
        if (!applies) continue;
        good = false;
        debugLine("ignore signal ", index, " which ", reason);
    }
    // A NULL energy is logged as NaN, which keeps it apart from a measured 0.
    if (!good) debugLine("epi_i=", energy.value_or(NAN), "; epithre_table[ri]=", threshold);
    return good;
}

void logSignals(const SFFRowData& row, const Calibration& calibration) {
    // Leaves before the loop, so the table costs nothing while debugging is off.
    if (!qorlog::get_debug()) return;
    debugLine("", row.signalCount(), " signals in row ", row.m_row_count);
    debugLine(
        "          signal    readout_id_rmap    rawx    rawy    sensor_id     asic"
        "     readout         epi");
    for (int i = 0; i < row.signalCount(); ++i) {
        const int readout = row.m_readout_id_rmap.values[i];
        const auto& channel = calibration.remapping[readout];
        const std::optional<double> energy = row.energy(i);
        qorlog::OStream& line = logDebug() << "--SIGNAL: ";
        line << Field{i, 4} << Field{readout, 16} << Field{channel.rawx, 13}
             << Field{channel.rawy, 8} << Field{channel.sensorId, 10} << Field{channel.asicId, 12}
             << Field{channel.readoutId, 12};
        if (energy)
            line << Field{*energy, 12} << std::endl;
        else
            line << Field{"NULL", 12} << std::endl;
    }
}

}  // namespace

// The first obstacle in the chain gives the reason: a row with a bad status and no signals ends
// with RECO_BAD_PROC_STATUS, not RECO_NO_SIGNALS. When no branch applies, the occurrence stays
// open for screenSignals.
void screenOccurrence(const Par& par, const SFFRowData& row, int fullReadout,
                      Occurrence& occurrence) {
    const int mode = jvdwkzevtid::getOccurrenceMode("WKZ", row, fullReadout, nullptr);
    // Comes before the checks, so a rejected occurrence has its mode recorded too.
    recordMode(mode, occurrence);
    const auto reject = [&](RecoStatus reason, const char* text) {
        debugLine("Finished: ", text, row.m_row_count, " (", recoStatusName(reason), ")");
        finishWithoutEvent(occurrence, reason);
    };
    if (!row.m_proc_status.isGood()) {
        // Uses logRow instead of the debugLine in reject, so this message takes another way out
        // than the other rejections.
        logRow() << "Finished: Bad PROC_STATUS in row " << row.m_row_count
                 << " (RECO_BAD_PROC_STATUS)\n";
        finishWithoutEvent(occurrence, RECO_BAD_PROC_STATUS);
    } else if (row.signalCount() == 0) {
        reject(RECO_NO_SIGNALS, "no signals in row ");
    } else if (par.rejectbgo && hasShieldHit(row)) {
        // par.skipreco concerns only these two modes; pseudo and notSure occurrences go on.
        reject(RECO_FASTBGO_HITPAT, "have non-zero HITPAT or FASTBGO in row number ");
    } else if (par.skipreco &&
               (mode == jvdwkzevtid::calibrationMode || mode == jvdwkzevtid::readAll)) {
        reject(RECO_SKIP_RECO, "READALL or CALMODE in row number ");
    } else if (row.signalCount() > par.numsignal) {
        // Exactly par.numsignal signals are still accepted. As screenSignals isn't meant to follow
        // here, the number of signals is taken from the row.
        reject(RECO_TOO_MANY_SIGNALS, "Too many signals in row ");
        occurrence.output.numsignal = static_cast<int>(row.signalCount());
    }
}

void screenSignals(const Par& par, const SFFRowData& row, const Calibration& calibration,
                   Occurrence& occurrence) {
    logSignals(row, calibration);
    RowSignals& signals = occurrence.signals;
    for (int i = 0; i < row.signalCount(); ++i) {
        // Bad signals are added as well, so that index i means the same signal in the row and in
        // signals. This needs signals to be empty at the start.
        Signal& signal = signals.add() = placeSignal(row.m_readout_id_rmap.values[i], calibration);
        const std::optional<double> energy = row.energy(i);
        // A NULL energy becomes 0 here, but isGood gets the optional itself and can still tell the
        // two apart.
        signal.energy = signal.epi = energy.value_or(0);
        signal.good = signal.hit = isGood(par, calibration, signal, energy, i);
        signal.mergedInto = signal.good ? i : -1;
    }
    occurrence.output.numsignal = signals.size();
    // Recorded before the outcome is known, so that occurrences finished below have this column as
    // well.
    if (par.writetrace) occurrence.trace.sigarray0.record(signals.all(), &Signal::mergedInto);

    const int good = countHits(signals);
    debugLine("Num signals/good/bad: ", signals.size(), ", ", good, ", ", signals.size() - good);
    // The order of the branches matters: a single bad signal is RECO_ALL_SIGNALS_LOW, a single
    // good one RECO_ONE_SIGNAL, and one good among several RECO_ONE_GOOD_SIGNAL.
    if (good == 0) {
        debugLine("Finished: No good signals in row ", row.m_row_count, " (RECO_ALL_SIGNALS_LOW)");
        finishWithoutEvent(occurrence, RECO_ALL_SIGNALS_LOW);
    } else if (signals.size() == 1) {
        debugLine("Finished: only one signal (RECO_ONE_SIGNAL)");
        finishWithOneHit(occurrence, RECO_ONE_SIGNAL);
    } else if (good == 1) {
        debugLine("Finished: only one signal above threshold (RECO_ONE_GOOD_SIGNAL)");
        finishWithOneHit(occurrence, RECO_ONE_GOOD_SIGNAL);
    }
}

}  // namespace wkzevtidlib
