/// Dates, as numbers, as texts ("yyyy-mm-dd" or "dd/mm/yy") and as modified Julian dates.
#pragma once

#include <optional>
#include <string_view>

#pragma GCC visibility push(default)
namespace quvels {

struct Date {
    int year, month, day;
};

bool isLeapYear(int year);
int daysInMonth(int year, int month);
/// The MJD of a date whose month is 1 to 12. A day beyond the month counts into its neighbours.
int dayNumber(const Date& date);
Date dateOfDay(int mjd);
/// A year of two digits means 19xx.
int fullYear(int year);

/// Nothing for a text that isn't a date.
std::optional<Date> parseDate(std::string_view text);
std::optional<Date> today();

}  // namespace quvels

extern "C" {

int fcislpyr_(const int* year);
/// The days of the year before the month.
int fccmtd_(const int* year, const int* month);
/// Whether a text is a modified Julian date: it has neither "/" nor "-".
int fcisjul_(const char* text, int length);

/// status is 1 for a year before -4699, 2 for a month and 3 for a day that doesn't exist; after 3,
/// the MJD is that of the day so many days on.
void ccldj_(const int* year, const int* month, const int* day, double* mjd, int* status);
/// The same, where a year of two digits means 19xx.
void ccaldj_(const int* year, const int* month, const int* day, double* mjd, int* status);
void int2mjd_(const int* year, const int* month, const int* day, const int* hour, const int* minute,
              const double* second, double* mjd);

/// Takes "NOW", too. status is 50 for a text that isn't a date. Where quiet is 1, only "Aborting"
/// is written then.
void dt2mjd_(const char* date, const int* quiet, double* mjd, int* status, int length);
/// Whole seconds from an MJD to the date. status is also 60, when they are more than an int holds.
void dt2sc_(const char* date, const int* referenceMjd, int* seconds, const int* chatter,
            int* status, int length);
/// status is that of the FITS library.
void fidate_(const char* date, int* day, int* month, int* year, int* status, int length);

/// The latest begin of a year, month, day, hour or minute from which both moments count, and their
/// seconds from there. With isMjd the dates are modified Julian dates and the reference is the
/// earlier one. status is that of the FITS library.
void fctofs_(const char* startDate, const char* startTime, const char* stopDate,
             const char* stopTime, char* referenceDate, char* referenceTime, double* startOffset,
             double* stopOffset, const int* isMjd, int* status, int startDateLength,
             int startTimeLength, int stopDateLength, int stopTimeLength, int referenceDateRoom,
             int referenceTimeRoom);
}
#pragma GCC visibility pop
