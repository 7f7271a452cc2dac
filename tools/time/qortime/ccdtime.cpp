/*
 * Turns the exposure keywords of a header into the constants by which a CCD row gets its time, and
 * rebuilds the full counter value of a sequence's start. windowingConstants derives the subcycle,
 * from it the number of exposures, and from that the height of a band; shift then needs these
 * results for each row. calcFineTI_ZRP uses none of them and works on the counter alone.
 */
#include "ccdtime.h"

#include <cmath>
#include <limits>
#include <string>

#include "clockfiles/precise.h"
#include "libqorlog_1.0/report.h"
#include "missiontimes/clocktable.h"

using clockfiles::Precise;
using qorlog::fail;
using qorlog::logInfo;

namespace qortimelib {
namespace {

constexpr long long timask = 0xFF000000;  // the highest byte of the counter
constexpr double seqfac = 1.0 / 256;
constexpr double lowBytesRound = 16777216;

// What the last exposure takes beyond the others is subtracted first, so that the rest divides
// into equal subcycles. The quotient is rounded: 11.9996 gives 12. A larger deviation than the
// tolerance is logged but doesn't end the run.
int countExposures(const CcdExposure& exposure, double subcycletime) {
    const double lastdead = exposure.lastdel > 0 ? (exposure.lastdel - exposure.timedel) +
                                                       (exposure.lastdead - exposure.expdeada)
                                                 : 0;
    const double bins = (exposure.nomexpo - lastdead) / subcycletime, tolerance = 0.001;
    // The negated comparison also catches NaN, and the upper bound keeps the cast below within the
    // range of int.
    if (!(bins >= 0.5) || bins > std::numeric_limits<int>::max() - 1)
        fail("the exposure (NOMEXPO) holds " + std::to_string(bins) + " subcycles");
    const int nexp = static_cast<int>(bins + 0.5);
    if (std::abs(bins - nexp) > tolerance) {
        logInfo(2) << " *** did not find an integral number of bins within tolerance" << std::endl;
        logInfo(2) << " -- Num bins:  " << bins << std::endl;
        logInfo(2) << " -- Tolerance: " << tolerance << std::endl;
    }
    return nexp;
}

// Rounds down: 100 rows for 12 exposures give bands of 8, with 4 rows left over. At least 1 is
// returned, as shift divides by it.
int bandHeight(long long ccdsize, int nexp) {
    const long long dely = ccdsize / nexp;
    if (dely < 1 || dely > std::numeric_limits<int>::max())
        fail("CCDSIZE, " + std::to_string(ccdsize) + ", gives no rows to each of " +
             std::to_string(nexp) + " exposures");
    if (nexp * dely != ccdsize) {
        logInfo(3) << " *** ZRP operation: number of exposure bins does not divide equally into "
                      "RAWY size"
                   << std::endl;
        logInfo(3) << " -- num bins:      " << nexp << std::endl;
        logInfo(3) << " -- CCD size:      " << ccdsize << std::endl;
        logInfo(3) << " -- num RAWY bins: " << dely << std::endl;
    }
    return static_cast<int>(dely);
}

void log(const ZRPParams& params) {
    logInfo(2) << "ZRP windowing constants:" << std::endl;
    logInfo(2) << "  subcycleshift: " << Precise{params.subcycleshift} << std::endl;
    logInfo(2) << "  subcycletime:  " << Precise{params.subcycletime} << std::endl;
    logInfo(2) << "  adjlasttime:   " << Precise{params.adjlasttime} << std::endl;
    logInfo(2) << "  nexp:          " << params.nexp << std::endl;
    logInfo(2) << "  dely:          " << params.dely << std::endl;
}

}  // namespace

// With dely 10 and nexp 10, row 95 falls into exposure 9, the last, and gets adjlasttime too; row
// 85 doesn't.
double ZRPParams::shift(int rawy) const {
    const int exposure = rawy / dely;
    const double regular = subcycleshift + subcycletime * exposure;
    return nexp > 1 && exposure == nexp - 1 ? regular + adjlasttime : regular;
}

ZRPParams windowingConstants(const CcdExposure& exposure) {
    const double before = (exposure.timtranb + exposure.expdeadb) + exposure.flushimb;
    ZRPParams params;
    // TIMEPIXR is the part of an exposure at which its time is taken: 0.5 means the middle.
    params.subcycleshift = before + exposure.timepixr * exposure.timedel;
    params.subcycletime = exposure.timtrana + (exposure.expdeada + (exposure.timedel + before));
    params.adjlasttime = exposure.timepixr * (exposure.lastdel - exposure.timedel);
    if (!(params.subcycletime > 0))
        fail("the exposure keywords (TIMEDEL and others) give a subcycle of " +
             std::to_string(params.subcycletime) + " s");
    params.nexp = countExposures(exposure, params.subcycletime);
    params.dely = bandHeight(exposure.ccdsize, params.nexp);
    log(params);
    return params;
}

void logFineTIRule() {
    logInfo(2) << "Define constants needed for fine-TI calculation for ZRP" << std::endl;
    logInfo(2) << "  fine L32TI = L32TI & timask + seqfac * SEQ_START_TIME" << std::endl;
    logInfo(2) << "  where timask, seqfac = " << timask << ", " << seqfac << std::endl;
}

double calcFineTI_ZRP(long long l32ti, double seqStartTime) {
    // For l32ti 33554437 and a start time of 4294965760, the sum is 16777210 + 33554432 =
    // 50331642. That is nearly a round too late, so one round of 16777216 is taken off, which
    // gives 33554426.
    const double fine = seqfac * seqStartTime + static_cast<double>(l32ti & timask);
    return missiontimes::bringNear(fine, static_cast<double>(l32ti), lowBytesRound);
}

}  // namespace qortimelib
