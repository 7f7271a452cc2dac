/*
 * Turns an inertial position and a date into geographic coordinates, local time and the magnetic
 * quantities at that place. xyzmag_ leads the way: the date is split up, the position is rotated
 * with the Earth and made geodetic, and geo_bl_ has shell_ find the field and L, from which cutoff
 * and invariant latitude follow. Dates pass between the functions as days from 1950-01-01 or as
 * TJD, which starts 6718 days later. bmodel_ keeps the field model between calls, so they must not
 * overlap.
 */
#include <algorithm>
#include <cmath>
#include <cstdio>

#include "arithmetic/angles.h"
#include "toruvin.h"

using angles::degrees, angles::radians;

namespace {

constexpr int day1950 = 2433283;  // Julian day number that begins at noon of 1950-01-01
constexpr int firstTjd = 6718;    // days from 1950-01-01 to TJD 0

struct Date {
    int year, month, day;
};

int julianDay(const Date& date) {
    // Relies on integer division rounding towards 0: -13 / 12 is -1, but -11 / 12 in March is 0.
    // Years thus begin in March and the leap day comes last. For 1950-01-01 the sum is 1 - 32075 +
    // 2465072 + 336 - 51 = 2433283.
    const int beforeMarch = (date.month - 14) / 12;  // -1 in January and February
    return date.day - 32075 + 1461 * (date.year + 4800 + beforeMarch) / 4 +
           367 * (date.month - 2 - 12 * beforeMarch) / 12 -
           3 * ((date.year + 4900 + beforeMarch) / 100) / 4;
}

Date calendarDate(int julianDay) {
    int rest = julianDay + 68569;
    // Takes off whole centuries, then years, then months, each by integer division. For 2433283
    // this gives 68 centuries, 49 years and 11 months counted from March, which january turns into
    // 1950-01-01.
    const int centuries = 4 * rest / 146097;
    rest -= (146097 * centuries + 3) / 4;
    const int years = 4000 * (rest + 1) / 1461001;
    rest -= 1461 * years / 4 - 31;
    const int months = 80 * rest / 2447;
    const int january = months / 11;  // 1 from January on
    return {100 * (centuries - 49) + years + january, months + 2 - 12 * january,
            rest - 2447 * months / 80};
}

bool isInRange(double tjd) {
    if (tjd >= 0 && tjd <= 88000) return true;
    std::printf("TJD out of range %.10g\n", tjd);
    return false;
}

/// An angle or time in [0, period) that stays there when it is rounded.
float wrapped(double value, float period) {
    const auto rounded = static_cast<float>(value);
    // Doubles just below 360 become 360 as a float, since floats there are about 3e-5 apart.
    return rounded >= period ? 0 : rounded;
}

double decimalYear(int tjd) {
    int year = 0, day = 0;
    p4tjdy_(&tjd, &year, &day);
    const float exact = static_cast<float>(year) + static_cast<float>(day) / 365;
    // Rounds to tenths of a year: day 200 of 2000 is 2000.548 and becomes 2000.5. Dates close
    // together thus share a year, and geo_bl_ needn't read the model again for each.
    return static_cast<int>(0.5F + 10 * exact) / 10.;
}

}  // namespace

toruvin::BModel bmodel_;
const std::int64_t bmodel_block_ = 0;
float latitude_;

void xyzmag_(const float* tjd, const float* pos, float* b, float* l, float* cutoff, float* invlat,
             float* geo) {
    if (!isInRange(*tjd)) {
        *b = *l = *cutoff = *invlat = NAN;
        std::fill_n(geo, 4, NAN);
        return;
    }
    double days = static_cast<double>(*tjd) + firstTjd;
    const std::int32_t toDate = 1;
    std::int32_t year, month, day, hour, minute;
    double second;
    calend_(&days, &toDate, &year, &month, &day, &hour, &minute, &second);
    const auto seconds = static_cast<std::int32_t>(60 * minute + second + 3600 * hour);

    const double x = pos[0], y = pos[1], z = pos[2];
    double fixedX, fixedY, fixedZ, longitude, latitude, altitude, localTime;
    gin_car_(&days, &x, &y, &z, &fixedX, &fixedY, &fixedZ);
    car_wm_(&seconds, &fixedX, &fixedY, &fixedZ, &longitude, &latitude, &altitude, &localTime);

    const double decimal = decimalYear(static_cast<int>(*tjd));
    double shell, field;
    geo_bl_(&decimal, &longitude, &latitude, &altitude, &shell, &field);
    *b = static_cast<float>(field);
    *l = static_cast<float>(shell);
    *invlat = *l > 1 ? 57.2958F * std::acos(1 / std::sqrt(*l)) : -999;
    *cutoff = vercut_(l);
    geo[0] = wrapped(longitude, 360);
    geo[1] = static_cast<float>(latitude);
    geo[2] = static_cast<float>(altitude);
    geo[3] = wrapped(localTime, 24);
}

void geo_bl_(const double* year, const double* lon, const double* lat, const double* alt, double* l,
             double* b) {
    bmodel_.requestedYear = *year;
    if (!bmodel_.loaded || bmodel_.year != *year) {
        const std::int32_t referenceSeries = 0;
        std::int32_t terms;
        double epoch;
        char label[32];
        bmodel_.model = bmodel_.reserved = bmodel_.momentFlag = 0;
        bmodel_.year = *year;
        readc_(&referenceSeries, year, &terms, &epoch, label, &bmodel_, &bmodel_.momentFlag,
               &bmodel_.axisColatitude, &bmodel_.axisLongitude);
        bmodel_.loaded = 1;
    }
    const std::int32_t toGeocentric = 1, noExternalField = 0;
    double geodetic = *lat, altitude = *alt, geocentric, radius;
    convrt_(&toGeocentric, &geodetic, &altitude, &geocentric, &radius);
    const double zero = 0, mirroringHere = 90;
    // At a pitch of 90 degrees the start is itself a mirror point, so one side of the line is
    // enough. Without an external field, shell_ doesn't read the time, and the field parameters
    // can all be 0.
    shell_(&geocentric, lon, &radius, &noExternalField, &zero, &zero, &zero, &zero, &zero, &bmodel_,
           &bmodel_.axisColatitude, &bmodel_.axisLongitude, &zero, &zero, &mirroringHere, b, l);
}

float vercut_(const float* l) { return 16.2F / (*l * *l); }

void geomag_(const double* jd, const double* x, const double* y, const double* z, double* cutoff,
             std::int32_t* status) {
    *status = 0;
    const auto tjd = static_cast<float>(*jd - 2440000.5);
    const float position[] = {static_cast<float>(*x), static_cast<float>(*y),
                              static_cast<float>(*z)};
    float field, shell, rigidity, invariantLatitude, geographic[4];
    xyzmag_(&tjd, position, &field, &shell, &rigidity, &invariantLatitude, geographic);
    rigidity = toruvin::soundCutoff(shell, rigidity);
    *cutoff = rigidity;
    std::printf("\nGeo magnetic rigidity at (%6.1f, %6.1f, %6.1f) = %15.10fGeV/c\non TJD: %9.2f\n",
                position[0], position[1], position[2], rigidity, tjd);
}

void calend_(double* days, const std::int32_t* mode, std::int32_t* year, std::int32_t* month,
             std::int32_t* day, std::int32_t* hour, std::int32_t* minute, double* second) {
    if (*mode == -1) {
        *days = julianDay({*year + 1900, *month, *day}) - day1950 +
                ((*second / 60 + *minute) / 60 + *hour) / 24;
        return;
    }
    const double midnight = std::floor(*days);
    // Half a second makes up for times that are rounded down.
    const double hours = 24 * (*days - midnight + 5.79e-6);
    *hour = static_cast<int>(hours);
    const double minutes = 60 * (hours - *hour);
    *minute = static_cast<int>(minutes);
    *second = 60 * (minutes - *minute);
    if (*second >= 59.9999) {
        *second = 0;
        ++*minute;
    }
    if (*minute == 60) {
        *minute = 0;
        ++*hour;
    }
    // The hour reaches 24 by a carry or because the added half second passes midnight: a day
    // fraction of 0.999998 gives 24.00009 hours, which becomes hour 0 of the next day.
    const int nextDay = *hour == 24;
    if (nextDay) *hour = 0;
    const Date date = calendarDate(day1950 + static_cast<int>(midnight) + nextDay);
    *year = date.year - 1900;
    *month = date.month;
    *day = date.day;
}

std::int32_t p4tjd_(const std::int32_t* year) {
    if (*year < 1969 || *year > 2099) return -1;
    // Gives the TJD of the day before 1 January, so that adding a day of the year that counts from
    // 1 gives its TJD: 221 for 1969, whose first day is TJD 222. A leap day every four years holds
    // up to 2099, but not through 2100.
    return 365 * *year + (*year - 1969) / 4 - 718464;
}

void p4tjdy_(const std::int32_t* tjd, std::int32_t* year, std::int32_t* doy) {
    *year = *doy = 0;
    if (!isInRange(*tjd)) return;
    const int day = day1950 + firstTjd + *tjd;
    *year = calendarDate(day).year;
    *doy = day - julianDay({*year, 1, 1}) + 1;
}

void gin_car_(const double* days, const double* x, const double* y, const double* z, double* xe,
              double* ye, double* ze) {
    const double angle = radians(std::fmod(100.075542 + 360.985647335 * *days, 360));
    const double cosine = std::cos(angle), sine = std::sin(angle);
    *xe = *x * cosine + *y * sine;
    *ye = *y * cosine - *x * sine;
    *ze = *z;
}

void car_wm_(const std::int32_t* secs, const double* xe, const double* ye, const double* ze,
             double* lon, double* lat, double* alt, double* lt) {
    constexpr double equatorialRadius = 6378.165, e2 = 0.006693419890275758;
    *lon = std::fmod(degrees(std::atan2(*ye, *xe)) + 360, 360);
    *lt = std::fmod(*secs / 3600. + *lon / 15, 24);

    // The geodetic latitude as a series in that of the geocentre.
    const double fromAxis = std::hypot(*xe, *ye), radius = std::hypot(fromAxis, *ze);
    const double sine = *ze / radius, q = radius / equatorialRadius;
    // The sines of two and four times the geocentric latitude. Both are 0 at the poles and the
    // equator, where the two latitudes agree. The altitude below avoids dividing by a cosine, so
    // over the north pole it is simply *ze - 6356.78.
    const double sine2 = 2 * sine * fromAxis / radius, sine4 = 2 * sine2 * (1 - 2 * sine * sine);
    const double latitude = std::asin(sine) + sine2 * 0.0033523289212242357 / q +
                            sine4 * (1.1237952172712935e-5 / q - 2.8143967559652536e-6) / q;
    *lat = degrees(latitude);
    const double s = std::sin(latitude);
    *alt = fromAxis * std::cos(latitude) + *ze * s - equatorialRadius * std::sqrt(1 - e2 * s * s);
}

void convrt_(const std::int32_t* mode, double* gdlat, double* gdalt, double* gclat, double* rho) {
    constexpr double equatorialRadius = 6378.16, axisRatio2 = 1.0067397, ePrime2 = 0.0067397;
    if (*mode == 1) {
        const double a = std::sin(radians(*gdlat)), c = std::cos(radians(*gdlat));
        // The sine of the geocentric latitude of the surface point below. The altitude is then
        // added along the geodetic vertical, not along the radius, so the latitude of the raised
        // point has to be found anew.
        const double sine = a / std::hypot(a, axisRatio2 * c);
        const double surface = equatorialRadius / std::sqrt(1 + ePrime2 * sine * sine);
        const double horizontal = surface * std::sqrt(1 - sine * sine) + *gdalt * c;
        const double vertical = surface * sine + *gdalt * a;
        *rho = std::hypot(horizontal, vertical);
        *gclat = degrees(std::atan2(vertical, horizontal));
        return;
    }
    const double angle = radians(*gclat), s = std::sin(angle), c = *rho / equatorialRadius;
    const double difference =
        (0.0033523288 + (9.4339131e-9 - 1.4127348e-8 / c) / c) / c * std::sin(2 * angle) +
        ((1.1238084e-5 + (1.1760996e-10 - 1.2545063e-10 / c) / c) / c - 2.814244e-6) / c *
            std::sin(4 * angle) +
        (3.5435979e-9 + (5.4939685e-8 / c - 2.830173e-8) / c) / c * std::sin(6 * angle) +
        ((64 + (320 / c - 252) / c) / c - 5) / c * 9.8008304e-13 * std::sin(8 * angle);
    *gdlat = *gclat + degrees(difference);
    *gdalt = *rho - equatorialRadius / std::sqrt(1 + ePrime2 * s * s);
}

void earthcoor_(const float* lat, const float* lon, float* dir, float* node, float* arg) {
    constexpr float inclination = 0.4013F, unknown = -1e9F;
    constexpr auto pi = static_cast<float>(M_PI), degree = pi / 180;
    if (*dir == unknown) {
        // Without a given direction, latitude_ serves as the latitude the satellite comes from: if
        // it lies above *lat, the satellite is heading south.
        if (latitude_ == unknown) {
            *node = *arg = unknown;
            return;
        }
        *dir = latitude_ - *lat > 0 ? -1 : 1;
    }
    // Takes latitude as inclination * sin(angle), with the angle counted from the ascending node.
    // Half the inclination gives 30 degrees on the way north and 150 on the way south. The clamp
    // keeps asin defined for latitudes beyond the inclination.
    float angle = std::asin(std::clamp(*lat * degree / inclination, -1.F, 1.F));
    if (*dir < 0) angle = pi - angle;
    if (angle > pi) angle -= 2 * pi;
    const float fromNode = std::atan2(0.920554F * std::sin(angle), std::cos(angle)) / degree;
    // While the satellite comes from the node, the Earth turns 23.6 degrees an orbit.
    const float longitude = *lon - fromNode + angle * 23.617F / (2 * pi);
    *node = longitude - 360 * std::ceil((longitude - 180) / 360);
    *arg = angle / degree;
}
