/*
 * Works out which share of a packet's charge is left after all its transfers to the read-out.
 * arrivingShare gets the loss per transfer from lossBy for each law, raises what one transfer
 * leaves to the number of such transfers, and multiplies the results.
 */
#include "losses.h"

#include <cmath>

#include "debugvalues.h"
#include "libqorlog_1.0/report.h"

using qorlog::logDebug;

namespace vendasklib {
namespace {

/// Shares lost in one transfer, with and without traps filled by charge injection.
struct Loss {
    double filled, unfilled;
};

// With norm 0.01, prob 0.5 and both factors 1, unfilled is 0.01; right at the injection row filled
// is 0.01 * (1 - 0.5) = 0.005, and it nears 0.01 as the rows since then grow. law.scale must not
// be 0.
Loss lossBy(const LossLaw& law, double gradeFactor, double relativePh, int sinceInjection) {
    const double unfilled = law.norm * gradeFactor * std::pow(relativePh, law.index);
    return {unfilled * (1 - law.prob * std::exp(-sinceInjection / law.scale)), unfilled};
}

void logLoss(const char* kind, const LossLaw& law, const Loss& loss) {
    const std::string para = std::string("    para_") + kind;
    logDebug() << "  cti_" << kind << " = " << loss.filled << ",  cti_" << kind
               << "p0 = " << loss.unfilled << std::endl;
    logDebug() << para << "_norm_pix = " << law.norm << std::endl;
    logDebug() << para << "_prob_pix = " << law.prob << std::endl;
    logDebug() << para << "_scale_pix = " << law.scale << std::endl;
    logDebug() << para << "_index_pix = " << law.index << std::endl;
}

}  // namespace

double arrivingShare(const ColumnLaws& laws, double gradeFactor, double relativePh,
                     const Transfers& transfers) {
    const auto loss = [&](const LossLaw& law) {
        return lossBy(law, gradeFactor, relativePh, transfers.sinceInjection);
    };
    const Loss f = loss(laws.f), s = loss(laws.s);
    double share =
        std::pow(1 - f.filled, transfers.filled) * std::pow(1 - f.unfilled, transfers.unfilled);
    // A count of 0 would give a factor of 1 anyway, so skipping the law changes nothing for
    // columns without anomalous rows.
    if (transfers.anomalous != 0 || transfers.anomalousUnfilled != 0) {
        const Loss a = loss(laws.a);
        share = share * std::pow(1 - a.filled, transfers.anomalous) *
                std::pow(1 - a.unfilled, transfers.anomalousUnfilled);
    }
    share *= std::pow(1 - s.filled, transfers.readOut);

    if (qorlog::get_debug()) {
        logLoss("f", laws.f, f);
        logLoss("s", laws.s, s);
        // Worked out again, as the value above exists only inside its branch. The log therefore
        // shows this law even where it had no part in the share.
        logLoss("a", laws.a, loss(laws.a));
        logDebugValues({{"  Y0 = ", transfers.filled},
                        {"  Y1 = ", transfers.unfilled},
                        {"  Y2 = ", transfers.anomalous},
                        {"  Y3 = ", transfers.anomalousUnfilled},
                        {"  Y4 = ", transfers.readOut},
                        {"  cti_fact = ", share}});
    }
    return share;
}

}  // namespace vendasklib
