#include "timepackets.h"

namespace clockfiles {

TimePackets readTimePackets(qorfits::FilePtr table) {
    double time = 0, counter = 0;
    char timeNull = 0, counterNull = 0;
    qorfits::Router row(table);
    row.connectScalar(qorfits::readOnly, "S_TIME", time, &timeNull);
    row.connectScalar(qorfits::readOnly, "L32TI", counter, &counterNull);
    TimePackets packets;
    for (qorfits::firstRow(table); qorfits::readOK(table); qorfits::nextRow(table)) {
        qorfits::readRow(table);
        if (timeNull || counterNull) continue;
        packets.sTimes.push_back(time);
        packets.l32tis.push_back(counter);
    }
    return packets;
}

}  // namespace clockfiles
