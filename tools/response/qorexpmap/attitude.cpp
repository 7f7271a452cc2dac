/*
 * Brings pointings close to a reference, averages them by weight and wraps the result back, so
 * that angles on both sides of 0 average correctly.
 */
#include "attitude.h"

#include <initializer_list>

#include "arithmetic/angles.h"

namespace qorexpmap {
namespace {

double near(double angle, double reference) {
    // With a reference of 359, an angle of 1 differs by -358, which is centred to 2, so the result
    // is 361.
    return reference + angles::centred(angle - reference, 360);
}

}  // namespace

Pointing pointingNear(const EHKrow& row, const Pointing& reference) {
    return {near(row.m_ra, reference.ra), row.m_dec, near(row.m_roll, reference.roll),
            near(row.m_ra_pnt, reference.ra_pnt), row.m_dec_pnt};
}

void MeanPointing::add(const Pointing& pointing, double weight) {
    sum_.ra += weight * pointing.ra;
    sum_.dec += weight * pointing.dec;
    sum_.roll += weight * pointing.roll;
    sum_.ra_pnt += weight * pointing.ra_pnt;
    sum_.dec_pnt += weight * pointing.dec_pnt;
    weight_ += weight;
}

Pointing MeanPointing::mean() const {
    if (weight_ <= 0) return {};
    return {sum_.ra / weight_, sum_.dec / weight_, sum_.roll / weight_, sum_.ra_pnt / weight_,
            sum_.dec_pnt / weight_};
}

Pointing inFullCircle(Pointing pointing) {
    // Declinations don't wrap around, so they stay as they are.
    for (double* angle : {&pointing.ra, &pointing.roll, &pointing.ra_pnt})
        *angle = angles::wrapped(*angle, 360);
    return pointing;
}

}  // namespace qorexpmap
