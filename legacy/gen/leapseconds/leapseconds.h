/// Leap seconds since the start of a reference year.
#pragma once

#include <string>

#pragma GCC visibility push(default)
namespace quvels {

/// How many leap seconds lie between the start of the year and a moment, which is given in seconds
/// from there, leap seconds included; negative for an earlier moment. The first file that can be
/// read serves the whole run. A FITS status other than 0 means that none could, and does nothing
/// when it is set before.
int leapSeconds(double seconds, int referenceYear, const std::string& file, int* status);

}  // namespace quvels

extern "C" int leapsec_(const double* seconds, const int* referenceYear, const char* file,
                        int* status, int length);
#pragma GCC visibility pop
