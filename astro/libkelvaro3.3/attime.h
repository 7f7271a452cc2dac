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
