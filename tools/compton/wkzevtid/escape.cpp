/*
 * Estimates, for each trial order of the hits, the energy that the photon carried away after its
 * last hit, and adds it to the energies of the trial. The estimate rests on the scattering angle
 * at the hit before the last.
 */
#include <cmath>

#include "field.h"
#include "jvdwkzevtid.h"
#include "libqorlog_1.0/report.h"
#include "scattering.h"
#include "sequencetests.h"

using qorlog::debugLine;

// At least three hits are needed, since the angle takes the positions m - 3 to m - 1. On false,
// the trials before the singular one have already been changed.
bool wkzevtidlib::computeEscapeEnergy(std::span<Trial> trials, int m,
                                      const jvdwkzevtid::fluor::DataType& lines) {
    debugLine(
        "             k             e_esc                  e_2                  aa             "
        "          x");
    const int last = m - 1;
    for (std::size_t k = 0; k < trials.size(); ++k) {
        Trial& trial = trials[k];
        const double cosine =
            computeCosThetaG(trial.positions[m - 3], trial.positions[m - 2], trial.positions[last]);
        // The Compton relation, solved for the energy x with which the photon left the hit before
        // the last.
        const double deposit = trial.energy[m - 2] - trial.energy[last];
        const double aa = (1 - cosine) / electronRestEnergy;
        // A deposit of 3 with aa = 0.75 gives x = 0.5 * (sqrt(9 + 16) - 3) = 1; indeed 1/1 - 1/4 =
        // 0.75.
        const double x = 0.5 * (std::sqrt(deposit * deposit + 4 * deposit / aa) - deposit);
        const double escape = x - trial.energy[last];
        const bool isSingular = std::abs(aa) < 1e-12;
        debugLine("--ESCAPE: ", Field{k, 4}, Field{escape, 24, 15}, Field{deposit, 24, 15},
                  Field{aa, 24, 15}, Field{x, 24, 15}, isSingular ? "    A=0 SKIP" : "");
        // Without a change of direction aa is 0 and x has no finite value. The values above are
        // only logged in that case.
        if (isSingular) return false;

        trial.escapeEnergy = escape;
        const double variance = lines.variances.at(trial.layerTypes[last]).at(x);
        // The last hit ends up with the variance that belongs to x; the others are shifted by the
        // same difference.
        const double change = variance - trial.variance[last];
        for (int j = 0; j < m; ++j) {
            trial.energy[j] += escape;
            trial.variance[j] += change;
            trial.error[j] = std::sqrt(trial.variance[j]);
        }
    }
    return true;
}
