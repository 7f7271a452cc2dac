/*
 * Looks up a system's delays at a mission time: reads the whole table, keeps that system's rows
 * and takes the one in force.
 */
#include "delay.h"

#include <stdexcept>
#include <vector>

#include "libqorfits_1.0/openfile.h"
#include "libqorfits_1.0/readtable.h"
#include "libqorfits_1.0/selecttable.h"
#include "timedrows/rowinforce.h"

void qormission::delay::loadAndGet(const std::string& fileName, const std::string& system,
                                   double time, double& delay1, double& delay2) {
    const qorfits::OpenFile file(fileName);
    qorfits::selectTable(file);
    // Comes before the reading, so that times and delays arrive in seconds.
    qorfits::convertColumns(file, {"TIME", "DELAY1", "DELAY2"}, "s");

    std::string name;
    double start = 0, first = 0, second = 0;
    qorfits::Router row(file);
    row.connectScalar(qorfits::readOnly, "SYSTEM", name);
    row.connectScalar(qorfits::readOnly, "TIME", start);
    row.connectScalar(qorfits::readOnly, "DELAY1", first);
    row.connectScalar(qorfits::readOnly, "DELAY2", second);
    std::vector<double> starts, firsts, seconds;
    qorfits::forEachRow(file, [&] {
        if (name != system) return;
        starts.push_back(start);
        firsts.push_back(first);
        seconds.push_back(second);
    });
    // The index counts this system's rows, not the table's, and holds for all three vectors, which
    // grow together.
    const auto found = timedrows::rowInForce(starts, time);
    if (!found)
        throw std::runtime_error(fileName + " has no delay of " + system + " at mission time " +
                                 std::to_string(time));
    // Set only once a row is found; when this throws, the caller's values stay as they were.
    delay1 = firsts[*found];
    delay2 = seconds[*found];
}
