#include "timepackets.h"

#include "libqorfits_1.0/readtable.h"

namespace clockfiles {

TimePackets readTimePackets(qorfits::FilePtr table) {
    double time = 0, counter = 0;
    char timeNull = 0, counterNull = 0;
    qorfits::Router row(table);
    row.connectScalar(qorfits::readOnly, "S_TIME", time, &timeNull);
    row.connectScalar(qorfits::readOnly, "L32TI", counter, &counterNull);
    TimePackets packets;
    qorfits::forEachRow(table, [&] {
        if (timeNull || counterNull) return;
        packets.sTimes.push_back(time);
        packets.l32tis.push_back(counter);
    });
    return packets;
}

}  // namespace clockfiles
