/// Calendar date-times and Modified Julian Dates, leap seconds, and the conversions between mission
/// time, UTC and TT.
///
/// Mission time counts SI seconds from an epoch. TT = UTC + (TAI - UTC) + 32.184 s, and TAI - UTC
/// is 10 s plus the leap seconds up to the date. Failures are std::runtime_errors.
#pragma once

#include <ctime>
#include <map>
#include <string>

#pragma GCC visibility push(default)
namespace qortime {

// --- Calendar -----------------------------------------------------------------------------------
//
// Months count from 1, days of the month and of the year too.

/// True for one or more digits and nothing else.
bool isNumber(const std::string& text);
bool isLeapYear(long year);
long daysInMonth(long month);  ///< 28 for February; 31 outside 1 to 12
long daysInMonth(long month, long year);
void secondsBreakUp(long seconds, long& second, long& minute, long& hour, long& day);
long convertMonthAndDayIntoDayNumber(long month, long day, long year, long& dayNumber);
/// Up to 31 days past the end of the year fall into month 13; more fail.
void convertDayNumberIntoMonthAndDay(long dayNumber, long year, long& month, long& day);

/// hh:mm:ss with any fraction. Separators aren't looked at, here and below.
void parseTimeString(const std::string& text, long& hour, long& minute, double& second);
/// yyyy-mm-dd or yyyy-ddd.
void parseDateString(const std::string& text, long& year, long& month, long& day);
/// Such a date, one character and such a time.
void parseDateTimeString(const std::string& text, long& year, long& month, long& day, long& hour,
                         long& minute, double& second);
/// Appends "." and the subsecond's digits, which never round up into the next second.
std::string catTimeSubseconds(const std::string& text, double subsecond, int digits);
/// The reverse; false without a ".".
bool uncatTimeSubseconds(const std::string& text, std::string& outText, double& subsecond);

/// A date and time of day on no scale of its own. The default value is 1980-01-06T00:00:00.
class QorDateTime {
public:
    QorDateTime();
    QorDateTime(long year, long month, long day, long hour, long minute, long second,
                double subsecond);
    QorDateTime(const std::string& date, const std::string& time);
    explicit QorDateTime(const std::string& dateTime);
    QorDateTime(long date, long time, double subsecond);  ///< yyyymmdd, hhmmss

    // A failed set changes nothing. Accepted are 1972 to 9999, days up to 31 in any month, and also
    // hour 24, minute 60 and second 60; arithmetic carries them on.
    void set(long year, long month, long day, long hour, long minute, long second,
             double subsecond);
    void set(const std::string& date, const std::string& time);
    void set(const std::string& dateTime);
    void set(long date, long time, double subsecond);

    long year() const;
    long month() const;
    long day() const;
    long hour() const;
    long minute() const;
    long second() const;
    double subsecond() const;

    long daysInYear() const;      ///< the day of the year
    long daysLeftInYear() const;  ///< 0 on 31 December
    int compare(const QorDateTime& other) const;

    long getDateAsInt() const;  ///< yyyymmdd
    long getTimeAsInt() const;  ///< hhmmss
    /// The subsecond in units of 10^-digits s, rounded, but never a whole second; up to 18 digits.
    long getSubsecondAsInt(int digits) const;
    std::string getDateAsStr() const;
    std::string getTimeAsStr(int digits) const;
    std::string getDateTimeAsStr(int digits) const;  ///< yyyy-mm-ddThh:mm:ss

    // Calendar arithmetic, in which each day has 86,400 seconds.

    void _addSeconds(long seconds, double fraction);
    void _subtractSeconds(long seconds, double fraction);
    void _addOneSecondForce();  ///< without a carry: 23:59:59 becomes 23:59:60
    void _adjustSubsecondNearZero();
    long _secIntoYear(double* fraction) const;
    long _secLeftInYear(double* fraction) const;

private:
    [[gnu::visibility("hidden")]] void moveBy(long seconds, double fraction);

    std::tm fields_{};
    double subsecond_ = 0;
};

/// A Modified Julian Date in two parts, which keeps it exact to well below a microsecond.
class QorMJDTime {
public:
    QorMJDTime();
    QorMJDTime(long day, double fraction);
    explicit QorMJDTime(double mjd);

    void set(long day, double fraction);
    void set(double mjd);

    double mjd() const;
    long mjdi() const;    ///< the day
    double mjdf() const;  ///< the fraction
    int compare(const QorMJDTime& other) const;

    void addSeconds(double seconds);
    void subtractSeconds(double seconds);

private:
    long day_ = 0;
    double fraction_ = 0;
};

// --- Leap seconds -------------------------------------------------------------------------------

namespace leapsec {

/// The leap seconds (1, -1 or 0) by the first day on which they count.
struct LeapSecTable {
    std::map<int, int> leapsByDate;    ///< yyyymmdd
    std::map<double, int> leapsByMJD;  ///< MJD of that date
};

/// Reads the first extension of a FITS file: DATE (yyyy-mm-dd), MJD and LEAPSECS. After a failure
/// the table is empty.
void load(const std::string& filename, LeapSecTable& table);
void clear(LeapSecTable& table);
bool isLoaded(const LeapSecTable& table);

}  // namespace leapsec

// These fail with an empty table. Those of date-times look at the date only.

/// Leap seconds dated after t1 and up to t2; 10 more when t1 lies before 1972.
long numLeapSecInInterval(const QorDateTime& t1, const QorDateTime& t2,
                          leapsec::LeapSecTable& table);
long numLeapSecInInterval(const QorMJDTime& t1, const QorMJDTime& t2, leapsec::LeapSecTable& table);
/// TAI - UTC at t.
long numLeapSecBefore(const QorDateTime& t, leapsec::LeapSecTable& table);
long numLeapSecBefore(const QorMJDTime& t, leapsec::LeapSecTable& table);

/// Whole seconds from t1 to t2, which may not be earlier; the rest, below 1, goes to fraction
/// unless that is null. The first form knows no leap seconds.
long numSecInInterval(const QorDateTime& t1, const QorDateTime& t2, double* fraction);
long numSecInInterval(const QorMJDTime& t1, const QorMJDTime& t2, double* fraction);
long numSecInUTCInterval(const QorDateTime& t1, const QorDateTime& t2, leapsec::LeapSecTable& table,
                         double* fraction);
long numSecInUTCInterval(const QorMJDTime& t1, const QorMJDTime& t2, leapsec::LeapSecTable& table,
                         double* fraction);

// --- The same time in another form --------------------------------------------------------------
//
// Calendar arithmetic without leap seconds. Date-times can't lie before their epoch.

void reformatSecondsAsDateTime(double seconds, const QorDateTime& epoch, QorDateTime& out);
double reformatDateTimeAsSeconds(const QorDateTime& t, const QorDateTime& epoch, double& seconds);
void reformatDaysAsDateTime(double days, const QorDateTime& epoch, QorDateTime& out);
double reformatDateTimeAsDays(const QorDateTime& t, const QorDateTime& epoch, double& days);

void reformatDaysAsMJD(double days, const QorMJDTime& epoch, QorMJDTime& out);
void reformatSecondsAsMJD(double seconds, const QorMJDTime& epoch, QorMJDTime& out);
double reformatMJDAsDays(const QorMJDTime& t, const QorMJDTime& epoch, double& days);
double reformatMJDAsSeconds(const QorMJDTime& t, const QorMJDTime& epoch, double& seconds);

void reformatJDAsMJD(double jd, QorMJDTime& out);
double reformatMJDAsJD(const QorMJDTime& t, double& jd);

void reformatMJDAsDateTime(const QorMJDTime& t, QorDateTime& out);
void reformatJDAsDateTime(double jd, QorDateTime& out);
/// A leap second becomes the start of the next day.
void reformatDateTimeAsMJD(const QorDateTime& t, QorMJDTime& out);
double reformatDateTimeAsJD(const QorDateTime& t, double& jd);

// --- Time systems -------------------------------------------------------------------------------
//
// A date-time inside a leap second has second 60; an MJD can't tell it from the second after it.

void convertMissionTimeToUTC(double seconds, const QorDateTime& epoch, leapsec::LeapSecTable& table,
                             QorDateTime& out);
void convertMissionTimeToUTC(double seconds, const QorMJDTime& epoch, leapsec::LeapSecTable& table,
                             QorMJDTime& out);
double convertUTCToMissionTime(const QorDateTime& t, const QorDateTime& epoch,
                               leapsec::LeapSecTable& table, double& seconds);
double convertUTCToMissionTime(const QorMJDTime& t, const QorMJDTime& epoch,
                               leapsec::LeapSecTable& table, double& seconds);

void convertUTCToTT(const QorDateTime& t, leapsec::LeapSecTable& table, QorDateTime& out);
void convertUTCToTT(const QorMJDTime& t, leapsec::LeapSecTable& table, QorMJDTime& out);
void convertTTToUTC(const QorDateTime& t, leapsec::LeapSecTable& table, QorDateTime& out);
void convertTTToUTC(const QorMJDTime& t, leapsec::LeapSecTable& table, QorMJDTime& out);

/// The epoch is given in TT.
void convertMissionTimeToTT(double seconds, const QorDateTime& epoch, QorDateTime& out);
void convertMissionTimeToTT(double seconds, const QorMJDTime& epoch, QorMJDTime& out);
double convertTTToMissionTime(const QorDateTime& t, const QorDateTime& epoch, double& seconds);
double convertTTToMissionTime(const QorMJDTime& t, const QorMJDTime& epoch, double& seconds);

/// The UTC of a mission time as DATE-OBS and DATE-END have it: yyyy-mm-ddThh:mm:ss.ssssss.
std::string calcDateObs(double seconds, const QorDateTime& epoch, leapsec::LeapSecTable& table);

/// The difference in calendar units, each taken from start on: 31 January to 1 March is 29 days.
/// Throws a std::logic_error for a stop before start.
void getDeltaCalPieces(const QorDateTime& start, const QorDateTime& stop, int& years, int& months,
                       int& days, int& hours, int& minutes, int& seconds, double& fraction);

}  // namespace qortime
#pragma GCC visibility pop
