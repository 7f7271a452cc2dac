/*
 * Splits the transfers of a packet through the frame into four kinds, by normal or anomalous row
 * and by traps filled or not. countTransfers first gets the distance to the last charge-injection
 * row. findExceptions then picks a case by whether the column has an anomaly and where the
 * injection rows fall, and the helper for that case counts three of the kinds by subtracting row
 * numbers. The rest of the frame is the fourth kind, normal rows with filled traps.
 */
#include "transfers.h"

#include "event.h"
#include "libqorlog_1.0/report.h"

using qorlog::fail;
using qorlog::logDebug;

namespace vendasklib {
namespace {

/// Transfers that differ from the normal loss.
struct Exceptions {
    int unfilled, anomalous, anomalousUnfilled;
};

// With offset 10 and period 50, row 120 gives 110 % 50 = 10, and an injection row itself gives 0.
// Rows below the offset count from m_ciFirst instead. The period mustn't be 0 while injection is
// on.
int rowsSinceInjection(int acty, const Keywords& keywords) {
    if (keywords.m_ciStatus != 1) return 0;
    if (acty < keywords.m_ciOffset) return acty - keywords.m_ciFirst;
    return (acty - keywords.m_ciOffset) % keywords.m_ciPeriod;
}

// For an anomaly from 100 to 110, row 105 gives {100, 0, 5} and row 200 gives {190, 0, 10}: past
// the anomaly's first row the counts add up to acty.
Exceptions withoutInjection(int acty, RowRange anomaly) {
    const auto [first, last] = anomaly;
    if (acty <= first) return {0, 0, 0};
    if (acty <= last) return {first, 0, acty - first};
    return {acty - last + first, 0, last - first};
}

/// injected is the last charge-injection row below the anomaly.
Exceptions withInjectionBelow(int acty, int sinceInjection, RowRange anomaly, int injected,
                              int period) {
    const auto [first, last] = anomaly;
    if (acty <= first) return {sinceInjection, 0, 0};
    if (acty <= last) return {first - injected, 0, acty - first};
    // No injection row lies between the anomaly and the pixel yet, so the anomalous rows count as
    // unfilled. With injected 60, period 50 and anomaly 70 to 80, row 90 gives {20, 0, 10},
    // together 90 - 60.
    if (acty <= injected + period) return {acty - last + first - injected, 0, last - first};
    return {sinceInjection, last - first, 0};
}

/// lowest and highest are the outer charge-injection rows in the anomaly.
Exceptions withInjectionInside(int acty, int sinceInjection, RowRange anomaly, int lowest,
                               int highest, int period) {
    const auto [first, last] = anomaly;
    if (acty <= first) return {sinceInjection, 0, 0};
    if (acty <= lowest) return {first - (lowest - period), 0, acty - first};
    // acty - sinceInjection is the nearest injection row below the pixel; anomalous rows up to it
    // are filled, those after it aren't. With anomaly 50 to 130 and injection rows 60 and 110, row
    // 120 gives {0, 60, 10}.
    if (acty <= last) return {0, acty - sinceInjection - first, sinceInjection};
    if (acty <= highest + period) return {acty - last, highest - first, last - highest};
    return {sinceInjection, last - first, 0};
}

Exceptions findExceptions(int acty, int sinceInjection, RowRange anomaly,
                          const Keywords& keywords) {
    const bool debug = qorlog::get_debug();
    if (anomaly.first == 0 && anomaly.last == 0) {
        if (debug) logDebug() << "  CASE A: No CTI anomaly in column." << std::endl;
        return {sinceInjection, 0, 0};
    }
    if (debug) {
        logDebug() << "  There is an anomaly region in this column." << std::endl;
        logDebug() << "  anomaly_min_pix = " << anomaly.first
                   << ", anomaly_max_pix = " << anomaly.last << std::endl;
    }
    if (keywords.m_ciStatus != 1) {
        if (debug) logDebug() << "  CASE D: CTI anomaly in column, but CI is off " << std::endl;
        return withoutInjection(acty, anomaly);
    }

    const int period = keywords.m_ciPeriod;
    const int length = anomaly.last - anomaly.first;
    // Distance from the last injection row up to the anomaly's end, for an end that isn't below
    // m_ciOffset. If it is no shorter than the anomaly, that injection row can't lie above
    // anomaly.first: with offset 10, period 50 and anomaly 70 to 80 it is 20 against a length of
    // 10.
    const int afterInjection = (anomaly.last - keywords.m_ciOffset) % period;
    const int highest = anomaly.last - afterInjection;
    if (afterInjection >= length) {
        if (debug)
            logDebug() << "  CASE B: CTI anomaly in column, but no CI row in anomaly." << std::endl;
        return withInjectionBelow(acty, sinceInjection, anomaly, highest, period);
    }

    // For anomaly 50 to 130, offset 10 and period 50 this is (80 - 20) / 50 + 1 = 2, which puts
    // lowest at 110 - 50 = 60.
    const int injectedRows = (length - afterInjection) / period + 1;
    if (injectedRows > ccdRows + 1)
        fail("number of charge injection rows is greater than the number of CCD rows");
    if (debug)
        logDebug() << "  CASE C: CTI anomaly in column with " << injectedRows
                   << " CI row(s) in anomaly." << std::endl;
    const int lowest = highest - (injectedRows - 1) * period;
    return withInjectionInside(acty, sinceInjection, anomaly, lowest, highest, period);
}

}  // namespace

Transfers countTransfers(int acty, RowRange anomaly, int segmentIndex, const Keywords& keywords) {
    const int sinceInjection = rowsSinceInjection(acty, keywords);
    if (qorlog::get_debug()) logDebug() << "  deltaY = " << sinceInjection << std::endl;
    const auto [unfilled, anomalous, anomalousUnfilled] =
        findExceptions(acty, sinceInjection, anomaly, keywords);
    const int frame = keywords.m_imgheght[segmentIndex] + keywords.m_winSt;
    // The first four values add up to frame. The order must follow the fields of Transfers: they
    // are all int, so a swap would still compile.
    return {frame - (unfilled + anomalous + anomalousUnfilled),
            unfilled,
            anomalous,
            anomalousUnfilled,
            acty + keywords.m_vucheght[segmentIndex] - 1,
            sinceInjection};
}

}  // namespace vendasklib
