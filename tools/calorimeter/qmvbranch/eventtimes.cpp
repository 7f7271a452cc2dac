/*
 * Draws arrival times by inverting a cumulative curve. For a varying rate, the number of events
 * expected up to each of many times goes into a CumulativeCurve; a uniform draw along its events
 * axis then gives a time, and steep stretches get more of them. Only the curve's shape matters, as
 * drawTime scales by its last value. A rate that is constant, or nearly so, skips the curve and
 * draws evenly.
 */
#include "eventtimes.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "libqorgen_1.0/qorrandom.h"
#include "libqorlog_1.0/report.h"
#include "qormath.h"

using qorlog::logInfo;
using qorlog::logOut;

namespace {

constexpr int evenSteps = 1000;
/// A weaker modulation or burst is none.
constexpr double smallestExcess = 1e-9;

/// How many events have come since the start, at times between which the rate is constant.
class CumulativeCurve {
public:
    void add(double time, double events) {
        // Drops points that don't rise, such as those of a stretch of zero length. The values thus
        // ascend strictly, and the interpolation never divides by zero.
        if (!events_.empty() && !(events > events_.back())) return;
        times_.push_back(time);
        events_.push_back(events);
    }
    // Needs at least two points. With 0, 10 and 30 events at 0, 5 and 10 s, a draw of 0.5 means 15
    // events, which lies a quarter into the second piece: 6.25 s.
    double drawTime() const {
        const double events = qorgen::getRandom() * events_.back();
        // A draw of exactly 0 finds place 0, which has no point before it.
        const int end = std::max(1, searchAscending(events_, events));
        return qormath::interpolate_point_twopoint(events, events_[end - 1], times_[end - 1],
                                                   events_[end], times_[end]);
    }

private:
    std::vector<double> times_, events_;
};

template <typename Draw>
std::vector<double> drawTimes(int count, const Draw& draw) {
    std::vector<double> times(count);
    std::ranges::generate(times, draw);
    return times;
}

std::vector<double> drawEvenly(int count, double exposure) {
    return drawTimes(count, [=] { return exposure * qorgen::getRandom(); });
}

std::vector<double> drawModulated(int count, double exposure, double period, double amplitude) {
    constexpr double circle = 2 * std::numbers::pi;
    const double phase = circle * qorgen::getRandom();
    CumulativeCurve onePeriod;
    for (int step = 0; step <= evenSteps; ++step) {
        const double angle = circle * step / evenSteps;
        // Integral of 1 + amplitude * sin(phase + angle), starting at 0. It can't fall while the
        // amplitude is at most 1. With amplitude 1 and phase 0, half a period holds (pi + 2) / (2
        // pi), or 82 %, of the events.
        onePeriod.add(period * step / evenSteps,
                      angle + amplitude * (std::cos(phase) - std::cos(phase + angle)));
    }
    // For 100 s and a period of 30 s this gives 4 periods, up to 120 s; times above 100 s are
    // drawn again. An exposure far shorter than the period costs many redraws.
    const int periods = static_cast<int>(std::floor(exposure / period)) + 1;
    return drawTimes(count, [&] {
        // The last period may reach beyond the exposure.
        double time;
        do {
            time = period * (qorgen::getRandomInt(1, periods) - 1) + onePeriod.drawTime();
        } while (time > exposure);
        return time;
    });
}

/// Events from the start to a time, in those that a second of the constant rate brings.
double eventsBefore(double time, const branchlib::Par& par) {
    const double peak = par.tburst + par.trise;
    if (time <= par.tburst) return time;
    // With a rise time of 0 the peak is at tburst, so no time gets here and nothing is divided by
    // 0.
    if (time <= peak) {
        const double since = time - par.tburst;
        return time + 0.5 * par.ratburst / par.trise * since * since;
    }
    const double decayed = par.tdecay > 0 ? -std::expm1(-(time - peak) / par.tdecay) : 1;
    // The triangle of the rise plus the decay so far. For tburst 10, trise 2, tdecay 5 and
    // ratburst 3, time 12 gives 12 + 3 = 15, and time 17 gives about 29.5.
    return time + par.ratburst * (0.5 * par.trise + par.tdecay * decayed);
}

}  // namespace

int searchAscending(const std::vector<double>& table, double x) {
    // Needs a table with at least one value, since the last is left out of the search.
    return static_cast<int>(std::lower_bound(table.begin(), table.end() - 1, x) - table.begin());
}

std::vector<double> timeset(int count, double exposure, double period, double amplitude) {
    logOut() << "Setting event times randomly within the exposure." << std::endl;
    if (period == 0 || amplitude < smallestExcess) return drawEvenly(count, exposure);
    return drawModulated(count, exposure, period, amplitude);
}

std::vector<double> branchlib::timeset_burst(int count, const Par& par) {
    logInfo(2) << "Setting event times according to burst parameters" << std::endl;
    if (par.ratburst < smallestExcess) return drawEvenly(count, par.exposure);
    const double peak = par.tburst + par.trise;
    // A straight line is exact where the rate is constant. With these numbers of steps the curve is
    // off by 4e-5 of all events at most, however short the burst.
    const struct {
        double end;
        int steps;
    } stretches[] = {
        {par.tburst, 1}, {peak, 200}, {peak + 10 * par.tdecay, 600}, {par.exposure, 199}};
    CumulativeCurve curve;
    curve.add(0, 0);
    double start = 0;
    for (const auto& stretch : stretches) {
        // A burst may outlast the exposure. Stretches beyond it then shrink to nothing, and the
        // curve drops their repeated points.
        const double end = std::min(stretch.end, par.exposure);
        for (int step = 1; step <= stretch.steps; ++step) {
            const double time = std::lerp(start, end, 1.0 * step / stretch.steps);
            curve.add(time, eventsBefore(time, par));
        }
        start = end;
    }
    return drawTimes(count, [&] { return curve.drawTime(); });
}

std::vector<double> timeset_burst_uniform(int count, const branchlib::Par& par) {
    if (par.ratburst < smallestExcess) return drawEvenly(count, par.exposure);
    CumulativeCurve curve;
    for (int step = 0; step <= evenSteps; ++step) {
        const double time = par.exposure * step / evenSteps;
        curve.add(time, eventsBefore(time, par));
    }
    return drawTimes(count, [&] { return curve.drawTime(); });
}
