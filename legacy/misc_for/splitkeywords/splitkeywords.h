/// Keywords that a header may hold whole, such as MJDREF, or as the two MJDREFI and MJDREFF, whole
/// days and their fraction.
#pragma once

#pragma GCC visibility push(default)
extern "C" {

// The comment is the keyword's own, or names the two. Without either form, status is that of the
// missing whole one. A status other than 0 on entry leaves all as it is.

void xftgkyd_(const int* unit, const char* name, double* value, char* comment, int* status,
              int nameLength, int commentLength);
/// The sum of two keywords is written with 17 digits.
void xftgkys_(const int* unit, const char* name, char* value, char* comment, int* status,
              int nameLength, int valueLength, int commentLength);
}
#pragma GCC visibility pop
