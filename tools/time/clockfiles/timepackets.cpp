/*
 * Collects the rows of a table whose time and counter are both set, orders them by time and splits
 * them into two parallel vectors, where equal indexes belong to the same packet.
 */
#include "timepackets.h"

#include <algorithm>
#include <utility>

#include "libqorfits_1.0/readtable.h"

namespace clockfiles {

TimePackets readTimePackets(qorfits::FilePtr table) {
    double time = 0, counter = 0;
    char timeNull = 0, counterNull = 0;
    qorfits::Router row(table);
    row.connectScalar(qorfits::readOnly, "S_TIME", time, &timeNull);
    row.connectScalar(qorfits::readOnly, "L32TI", counter, &counterNull);
    std::vector<std::pair<double, double>> rows;
    qorfits::forEachRow(table, [&] {
        if (!timeNull && !counterNull) rows.emplace_back(time, counter);
    });
    // The sort is stable, so packets with equal S_TIME keep their order in the table.
    std::ranges::stable_sort(rows, {}, &std::pair<double, double>::first);
    TimePackets packets;
    for (const auto& [sTime, l32ti] : rows) {
        packets.sTimes.push_back(sTime);
        packets.l32tis.push_back(l32ti);
    }
    return packets;
}

}  // namespace clockfiles
