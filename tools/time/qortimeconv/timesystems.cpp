/*
 * Converts times between TT and UTC with a table of leap seconds, and counts GPS seconds from
 * either system.
 */
#include "timesystems.h"

#include <stdexcept>

#include "libqorlog_1.0/report.h"
#include "qorgen.h"

using qorlog::fail;
using qortime::QorDateTime;

namespace qortimeconv {

std::string normalizeSystem(const std::string& value) {
    const std::string letter = qorgen::strtoupper(value.substr(0, 1));
    return letter == "M" || letter == "T" || letter == "U" ? letter : "";
}

QorDateTime convertDateTime(const QorDateTime& time, const std::string& from, const std::string& to,
                            qortime::leapsec::LeapSecTable& leapSeconds) {
    // Mission time needs an epoch, which this function doesn't get, so asking for it is an error
    // of the caller.
    if (from == "M" || to == "M")
        fail<std::logic_error>(
            "trying to convert to/from MET system; this should be handled in doWork()");
    // With from equal to to, neither conversion runs and the time comes back as it was.
    QorDateTime converted = time;
    if (from == "U" && to == "T") qortime::convertUTCToTT(time, leapSeconds, converted);
    if (from == "T" && to == "U") qortime::convertTTToUTC(time, leapSeconds, converted);
    return converted;
}

double calcGPSTime(const QorDateTime& time, const std::string& system,
                   qortime::leapsec::LeapSecTable& leapSeconds) {
    const QorDateTime epoch =
        convertDateTime(QorDateTime("1980-01-06T00:00:00"), "U", system, leapSeconds);
    double seconds = 0;
    qortime::reformatDateTimeAsSeconds(time, epoch, seconds);
    const double taiAheadOfGps = 19;
    // TT runs on without leap seconds, so its difference is already right. A difference in UTC
    // lacks those inserted since the GPS epoch: a count of 37 adds 37 - 19 = 18 s.
    if (system == "U")
        seconds +=
            static_cast<double>(qortime::numLeapSecBefore(time, leapSeconds)) - taiAheadOfGps;
    return seconds;
}

}  // namespace qortimeconv
