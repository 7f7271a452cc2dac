/*
 * Converts between calendar dates and Julian dates, and turns directions between sky frames.
 * Arguments and results go through pointers. Dates become Julian through julianDate, and the way
 * back goes through jd2dmysub_, which also decides what happens out of range. The sky functions
 * take a matrix from skyframes and either copy it out or apply it to a vector.
 */
#include "calendar/calendar.h"

#include <algorithm>
#include <cmath>

#include "arithmetic/rotation.h"
#include "skarvel.h"
#include "skyframes/skyframes.h"

namespace {

constexpr double jdOfMjd0 = 2400000.5;
constexpr int secondsPerDay = 86400;

/// The dates whose years fit a record: 1 to 32767.
constexpr double firstDay = -678575, lastDay = 11289325;

double julianDate(int year, int month, int day, double seconds) {
    const int mjd = quvels::dayNumber({quvels::fullYear(year), month, day});
    return jdOfMjd0 + mjd + seconds / secondsPerDay;
}

// Writes row by row, so the second value is row 0, column 1. A caller that stores matrices by
// columns sees it transposed.
void toArray(const rotation::Matrix& matrix, double* values) {
    for (int row = 0; row < 3; ++row)
        for (int column = 0; column < 3; ++column) *values++ = matrix[row][column];
}

// The result is complete before the first output is written, so the outputs may be the same
// variables as the inputs.
void turn(const rotation::Matrix& matrix, const vector3::Vector& from, double* x, double* y,
          double* z) {
    const vector3::Vector to = matrix * from;
    *x = to.x;
    *y = to.y;
    *z = to.z;
}

}  // namespace

double dmy2jdsub_(const int* year, const int* month, const int* day, double* jd) {
    return *jd = julianDate(*year, *month, *day, 0);
}

void jd2dmysub_(const double* jd, short* date) {
    const double days = *jd - jdOfMjd0;
    // Negated so that a NaN, which fails every comparison, also ends in six zeros.
    if (!(days >= firstDay && days < lastDay)) {
        std::fill_n(date, 6, short{0});
        return;
    }
    int mjd = static_cast<int>(std::floor(days));
    int second = static_cast<int>(std::lround((days - mjd) * secondsPerDay));
    // Rounding can reach a full day: 0.999999 of a day is 86399.9 seconds and becomes 86400, which
    // is midnight of the next day.
    if (second == secondsPerDay) {
        ++mjd;
        second = 0;
    }
    const quvels::Date day = quvels::dateOfDay(mjd);
    // Second 3725 gives 1, 2 and 5.
    for (const int field :
         {day.year, day.month, day.day, second / 3600, second / 60 % 60, second % 60})
        *date++ = static_cast<short>(field);
}

void ut2jd_(double* jd, const int* year, const int* month, const int* day, const int* hour,
            const int* minute, const float* second) {
    *jd = julianDate(*year, *month, *day, *hour * 3600. + *minute * 60. + *second);
}

// The seconds are whole numbers despite their type, since the time comes rounded from jd2dmysub_.
// A date out of range gives zeros here too.
void jd2ut_(const double* jd, int* year, int* month, int* day, int* hour, int* minute,
            float* second) {
    short date[6];
    jd2dmysub_(jd, date);
    *year = date[0];
    *month = date[1];
    *day = date[2];
    *hour = date[3];
    *minute = date[4];
    *second = date[5];
}

double julian_(const int* year, const int* dayOfYear, const float* seconds) {
    // The day of the year is passed as a day of January, so this relies on dayNumber to carry days
    // beyond 31 into later months.
    return julianDate(*year, 1, *dayOfYear, *seconds);
}

void matrix_(const double* a, const double* b, const double* c, double* matrix) {
    toArray(skyframes::eulerTurn(*a, *b, *c), matrix);
}

void gal2cel_(const double* x, const double* y, const double* z, double* xe, double* ye,
              double* ze) {
    turn(skyframes::galacticTo1950(), {*x, *y, *z}, xe, ye, ze);
}

void pmatrix_(const double* fromYear, const double* toYear, double* matrix) {
    toArray(skyframes::precession(*fromYear, *toYear), matrix);
}

void precs_(const double* x, const double* y, const double* z, const double* fromYear,
            const double* toYear, double* xp, double* yp, double* zp) {
    turn(skyframes::precession(*fromYear, *toYear), {*x, *y, *z}, xp, yp, zp);
}
