/// Dates as Julian days, and as the system's broken-down times: of these only the year, month, day,
/// hours, minutes and seconds count. Dates are Gregorian.
#pragma once

#include <ctime>

#pragma GCC visibility push(default)
extern "C" {

/// Month from 1; the day has the time as its fraction.
double Julday(unsigned month, unsigned year, double day);
double ModJulday(unsigned month, unsigned year, double day);
double ModJulday2(std::tm t, double fraction);
/// fraction is that of the second.
void ModJulday2Inv(std::tm* t, double* fraction, double mjd);
/// Carries what is out of range, as in 23:59:61.
void NormUTC(std::tm* t);

// They return 0, or -1 for another form.

/// Wed Jun 30 21:49:08 1993
int Asctime2tmstruct(const char* text, std::tm* t);
/// 30/06/93 21:49:08, always of the 20th century
int Asctime2tmstruct2(const char* text, std::tm* t);
}
#pragma GCC visibility pop
