/*
 * Completes the output row of an event with the geometry of its first two hits, and looks up its
 * likelihood with these and other values of the row. The best order of the hits, the scattering
 * angle and the off-axis value must have been determined before.
 */
#include "eventlikelihood.h"

#include <cmath>

#include "arithmetic/angles.h"
#include "field.h"
#include "libqorlog_1.0/report.h"

using qorlog::debugLine;

void wkzevtidlib::getProbFOV(wkzprobfov::DataType& table, Occurrence& occurrence) {
    OutputRowData& row = occurrence.output;
    // Without a pi the direction, distance and likelihood keep what they had.
    if (row.pi.null) return;
    const Hits& hits = occurrence.hits;
    // The order holds positions in the list of hits, and the hits in turn name their signals. Two
    // hits are the minimum, as order[1] is read.
    const Permutation& order = selectPermArray(hits.count)[hits.best];
    const Signal& first = occurrence.signals[hits.hits[order[0]].signal];
    const Signal& second = occurrence.signals[hits.hits[order[1]].signal];
    const double distance = signalDistance(first, second);
    const Vector way = second.position - first.position;
    row.distance0 = static_cast<float>(distance);
    // Set before the lookup values are put together, because these read it back from the row.
    // atan2 covers the full circle, from -180 to 180 degrees.
    row.compton_ph = static_cast<float>(angles::degrees(std::atan2(way.y, way.x)));

    double energy = 0;
    for (int i = 0; i < hits.count; ++i) energy += hits.hits[i].energy;
    // The energy deposited in the hits lacks what escaped in the chosen order.
    energy += occurrence.trials[hits.best].escapeEnergy;
    // The order of the values is also that of the heading in the log below.
    const wkzprobfov::ParValues values{
        energy,
        row.compton_th.value,
        row.compton_ph.value,
        second.position.x,
        second.position.y,
        second.position.z,
        distance,
        row.offaxis.value,
    };
    const double likelihood = wkzprobfov::lookupFOVProbability(values, table);
    row.likelihood = static_cast<float>(likelihood);

    // Spares the formatting when nothing would be logged.
    if (!qorlog::get_debug()) return;
    debugLine(
        "                ENE_TOTAL        COMPTON_TH        COMPTON_PH           CAMERAX           "
        "CAMERAY           CAMERAZ         DISTANCE0           OFFAXIS           PROBFOV");
    qorlog::OStream& line = qorlog::logDebug() << "--PROBFOV: ";
    for (const double value : values) line << Field{value, 18, 10};
    line << Field{likelihood, 18, 10} << std::endl;
}
