#include "delay.h"

#include <limits>
#include <stdexcept>

#include "libqorfits_1.0/openfile.h"
#include "libqorfits_1.0/readtable.h"
#include "libqorfits_1.0/selecttable.h"

void qormission::delay::loadAndGet(const std::string& fileName, const std::string& system,
                                   double time, double& delay1, double& delay2) {
    const qorfits::OpenFile file(fileName);
    qorfits::selectTable(file);

    std::string name;
    double start = 0, first = 0, second = 0, latest = -std::numeric_limits<double>::infinity();
    qorfits::Router row(file);
    row.connectScalar(qorfits::readOnly, "SYSTEM", name);
    row.connectScalar(qorfits::readOnly, "TIME", start);
    row.connectScalar(qorfits::readOnly, "DELAY1", first);
    row.connectScalar(qorfits::readOnly, "DELAY2", second);
    bool found = false;
    qorfits::forEachRow(file, [&] {
        if (name != system || start > time || start < latest) return;
        latest = start;
        delay1 = first;
        delay2 = second;
        found = true;
    });
    if (!found)
        throw std::runtime_error(fileName + " has no delay of " + system + " at mission time " +
                                 std::to_string(time));
}
