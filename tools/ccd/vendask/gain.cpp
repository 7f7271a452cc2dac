/*
 * Turns a summed pulse height into a PI channel with the gain curve for the event's segment and
 * read node. The two bounds choose among three quadratics, and the result is checked before it is
 * limited and cut to a whole number.
 */
#include "gain.h"

#include <algorithm>
#include <cmath>

#include "missingcalibration.h"

double vendasklib::applyGain(double pha, const Event& event, const GainData& gains) {
    const int row = findRowOf(event, gains, "Gain");
    if (row < 0 || std::isnan(pha)) return 0;

    const auto curve = [pha, row](const auto& offset, const auto& linr, const auto& quad) {
        return linr[row] * pha + offset[row] + pha * pha * quad[row];
    };
    // A pulse height equal to a bound still belongs to the lower curve. A bound that is NaN makes
    // its comparison false and so moves on to a higher curve, which is why the bounds are checked
    // along with the channel.
    const double channel =
        pha <= gains.m_boundLM[row]   ? curve(gains.m_offsetLow, gains.m_linrLow, gains.m_quadLow)
        : pha <= gains.m_boundMH[row] ? curve(gains.m_offsetMed, gains.m_linrMed, gains.m_quadMed)
                                      : curve(gains.m_offsetHi, gains.m_linrHi, gains.m_quadHi);
    requireNumbers({gains.m_boundLM[row], gains.m_boundMH[row], channel}, "Gain", event);
    // Cuts off rather than rounds: 1234.9 gives 1234, -3 gives 0 and 5000 gives 4095.
    return std::trunc(std::clamp(channel, 0.0, 4095.0));
}
