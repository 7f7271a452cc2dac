/*
 * Converts mission times to and from MJD and calendar dates. The two missions differ only in the
 * epoch that their functions hand to the shared helpers, which leave the leap seconds to the
 * atFunctions library. The conversions to and from Terrestrial Time are plain arithmetic, as that
 * scale has no leap seconds.
 */
#include "norvtime.h"

#include "arithmetic/day.h"
#include "atmissiontime.h"

namespace {

// MJD of 1 January 2000 and of 1 January 1993.
constexpr double norvEpoch = 51544, volqEpoch = 48988;
constexpr int mjdrefi = 51544;
constexpr double mjdreff = 0.00074287037037037;  // 64.184 s, by which TT was ahead of UTC

double fromMjd(double epoch, double mjd) {
    double time = 0;
    atMJDToMission(epoch, mjd, &time);
    return time;
}

double toMjd(double epoch, double time) {
    double mjd = 0;
    atMissionToMJD(epoch, time, &mjd);
    return mjd;
}

double fromDate(double epoch, const AtTimeD& date) {
    double time = 0;
    atAtTimeDToMission(epoch, &date, &time);
    return time;
}

double fromDate(double epoch, const AtTime& date) {
    AtTimeD precise{};
    atAtTimeToAtTimeD(&date, &precise);
    return fromDate(epoch, precise);
}

// The status is that of the first step, which tells of a leap second; the date is written whatever
// it is.
int toDate(double epoch, double time, AtTime* date) {
    AtTimeD precise{};
    const int status = atMissionToAtTimeD(epoch, time, &precise);
    atAtTimeDToAtTime(&precise, date);
    return status;
}

}  // namespace

const char* mission_time_init(const char* leapSecondFile) {
    return atMissionTimeInit(leapSecondFile, 1);
}

double mjd2norv(double mjd) { return fromMjd(norvEpoch, mjd); }
double norv2mjd(double time) { return toMjd(norvEpoch, time); }
double attimeD2norv(const AtTimeD* date) { return fromDate(norvEpoch, *date); }
double attime2norv(AtTime date) { return fromDate(norvEpoch, date); }
int norv2attimeD(double time, AtTimeD* date) { return atMissionToAtTimeD(norvEpoch, time, date); }
int norv2attime(double time, AtTime* date) { return toDate(norvEpoch, time, date); }

double mjd2volq(double mjd) { return fromMjd(volqEpoch, mjd); }
double volq2mjd(double time) { return toMjd(volqEpoch, time); }
double attimeD2volq(const AtTimeD* date) { return fromDate(volqEpoch, *date); }
double attime2volq(AtTime date) { return fromDate(volqEpoch, date); }
int volq2attimeD(double time, AtTimeD* date) { return atMissionToAtTimeD(volqEpoch, time, date); }
int volq2attime(double time, AtTime* date) { return toDate(volqEpoch, time, date); }

int norv_mjdrefi() { return mjdrefi; }
double norv_mjdreff() { return mjdreff; }

// Taking off the whole days first keeps digits that a sum of refi and reff would lose. With the
// mission's own reference, 51545 gives 86400 - 64.184 = 86335.816 s.
double mjdtt2norv(double mjdTT, int refi, double reff) {
    return (mjdTT - refi) * day::seconds - reff * day::seconds;
}
// The small terms are added before the large day number, for the same reason.
double norv2mjdtt(double time, int refi, double reff) { return time / day::seconds + reff + refi; }
