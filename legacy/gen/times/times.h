/// Times of day as texts, moments in seconds from a reference year, and time stamps.
#pragma once

#include <string>

#include "calendar/calendar.h"

#pragma GCC visibility push(default)
namespace quvels {

struct Moment {
    Date date;
    int hour, minute;
    double second;
};

/// Seconds from the start of a year, leap seconds included; leapseconds.h tells of file and status.
/// A year of two digits means 19xx.
double secondsFromYear(const Moment& moment, int referenceYear, const std::string& file,
                       int* status);
Moment momentAfterYear(double seconds, int referenceYear, const std::string& file, int* status);

}  // namespace quvels

extern "C" {

/// Reads hour, minute and second with colons between. status is 10 without a colon, 11 without an
/// hour, 12 without a second colon, and 13 to 15 for an hour, minute and second that there isn't.
void fiptim_(const char* time, int* hour, int* minute, float* second, int* status, int length);
/// The same, or "NOW", as part of the day. status is 70 when it can't be read.
void tim2df_(const char* time, const int* quiet, double* fraction, int* status, int length);
/// The time of day now, UTC.
void gttime(int* hour, int* minute, int* second);
void gttime_(int* hour, int* minute, int* second);

void int2sec_(const int* year, const int* month, const int* day, const int* hour, const int* minute,
              const double* second, const int* referenceYear, const char* leapFile, double* seconds,
              int* status, int length);
void sec2int_(const double* seconds, const int* referenceYear, const char* leapFile, int* year,
              int* month, int* day, int* hour, int* minute, double* second, int* status,
              int length);
/// The FITS library's texts of a moment.
void jnt2str_(const int* year, const int* month, const int* day, const int* hour, const int* minute,
              const double* second, char* date, char* time, int* status, int dateRoom,
              int timeRoom);

/// Writes task and time into the history of the unit's FITS file.
void timestamp_(const int* unit);
/// Today, as "dd", "mm", "yyyy" and "dd/mm/yy".
void gtdats_(char* day, char* month, char* year, char* date, int dayRoom, int monthRoom,
             int yearRoom, int dateRoom);
}
#pragma GCC visibility pop
