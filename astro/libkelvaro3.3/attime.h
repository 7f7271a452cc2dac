/// Calendar dates and times. The conventions of all functions are in kelvaro.h.
#pragma once

/// The proleptic Gregorian calendar, with a year 0. second is 60 only inside an inserted leap
/// second.
struct AtTime {
    int year, month, day, hour, minute, second;
    float msec;
};

struct AtTimeD {
    int year, month, day, hour, minute, second;
    double fraction;  ///< of a second
};

#pragma GCC visibility push(default)
extern "C" {

// All of these return 0, apart from the texts. Every day has 86400 seconds.

int atAtTimeDToAtTime(const AtTimeD* from, AtTime* to);
int atAtTimeToAtTimeD(const AtTime* from, AtTimeD* to);

/// Carries what is too large or negative into the next field: second 60 ends the minute, day 0 is
/// the last of the month before. A fraction that no date can take up becomes NaN.
int atReformatAtTimeD(AtTimeD* time);
int atReformatAtTime(AtTime* time);

/// Takes fields that are out of range too.
int atMJulianD(const AtTimeD* time, double* mjd);
int atMJulian(const AtTime* time, double* mjd);
/// Cuts off what the last field can't hold: an MJD next to a full second may give the second before
/// and 0.9999998. NaN, and days beyond the years of the record, give day 0 with a fraction of NaN.
int atMJDateD(double mjd, AtTimeD* time);
int atMJDate(double mjd, AtTime* time);

/// "yy/mm/dd hh:mm:ss.ffffff", cut to whole microseconds, in 25 bytes. Returns 0, or the length of
/// the text when a field out of range gave it another one: the buffer must hold that too.
int atCTimeD(const AtTimeD* time, char* text);
int atCTime(const AtTime* time, char* text);
/// The same with a year of four digits, in 27 bytes.
int atCTimeD2(const AtTimeD* time, char* text);
int atCTime2(const AtTime* time, char* text);

/// Greenwich mean sidereal time, as an angle.
int atSidereal(double mjd, double* angle);
}
#pragma GCC visibility pop
