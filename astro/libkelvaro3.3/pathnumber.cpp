#include "atpathnumber.h"

#include <cmath>
#include <cstdio>
#include <cstring>

#include "arithmetic/angles.h"
#include "atearth.h"

namespace {

/// yymmdd and the count, which is cut if the text would be longer than 8 characters.
bool writeLabel(const AtTimeD& date, int count, char* text) {
    constexpr int width = 8;
    char label[48];
    const int length = std::snprintf(label, sizeof label, "%02d%02d%02d%02d", date.year % 100,
                                     date.month, date.day, count);
    std::memcpy(text, label, width);
    text[width] = 0;
    return length == width;
}

/// Where a day's first ascending node was found.
struct DayStart {
    double day = NAN;
    AtTimeD date;
    double toNode;  ///< how far the mean anomaly grows from midnight to the node
};

template <typename Elements>
DayStart findDayStart(const Elements& elements, double day) {
    DayStart start;
    start.day = day;
    atMJDateD(day, &start.date);
    const double days = day - elements.epochMjd;
    // In the node the true anomaly is minus the argument of the perigee.
    const double perigee = elements.perigee + elements.perigeeRate * days;
    const double e = elements.eccentricity;
    const double anomaly = 2 * std::atan(std::sqrt((1 - e) / (1 + e)) * std::tan(-perigee / 2));
    const double atNode = anomaly - e * std::sin(anomaly);
    const double atMidnight =
        elements.meanAnomaly +
        1440 * days * (elements.meanMotion + 0.5 * elements.meanMotionRate * days);
    start.toNode = angles::wrapped(atNode - atMidnight);
    return start;
}

template <typename Elements>
int writePathNumber(const Elements& elements, double mjd, DayStart& start, char* text) {
    // What rounding has put just before midnight belongs to the new day.
    const double day = std::trunc(mjd + 5e-9);
    if (day != start.day) start = findDayStart(elements, day);
    const double passed = mjd - day;
    const double advance = 1440 * passed * (elements.meanMotion + elements.meanMotionRate * passed);
    const double nodes = (advance - start.toNode) / angles::twoPi + 1 + 1e-12;
    const int count = static_cast<int>(std::fmax(std::fmin(nodes, 999), -999));
    return writeLabel(start.date, count, text) ? 0 : -3;
}

/// The ground station, Earth-fixed.
constexpr AtVect station{-3586.228639, 4114.103918, 3290.224771};

/// The number, counted by its rises in that day, of the pass nearest to the time; without any pass
/// the given number. 0 is a pass that had begun before midnight.
template <typename FindPosition>
int findPass(FindPosition findPosition, double day, double mjd, int number) {
    AtRotMat horizon;
    atGroundCoord(&station, &horizon);
    int rises = 0;
    bool wasVisible = true;
    double nearest = 999;
    for (int minute = 0; minute <= 1440; ++minute) {
        const double time = day + minute / 1440.;
        AtVect celestial, earthFixed;
        AtPolVect azEl;
        findPosition(time, &celestial);
        atGeodetic(&celestial, &earthFixed, time);
        atAzEl(&earthFixed, &station, &horizon, &azEl);
        const bool isVisible = azEl.lat >= 0;
        if (isVisible && !wasVisible) ++rises;
        if (isVisible && std::fabs(mjd - time) < nearest) {
            nearest = std::fabs(mjd - time);
            number = rises;
        }
        wasVisible = isVisible;
    }
    return number;
}

template <typename FindPosition>
int writePassNumber(FindPosition findPosition, double mjd, char* text) {
    // A satellite that never sets has no pass that began in the last ten days either.
    const double today = std::floor(mjd);
    double day = today;
    int number = findPass(findPosition, day, mjd, -1);
    while (number == 0 && day > today - 10) number = findPass(findPosition, --day, mjd, number);
    if (number <= 0) day = today;
    AtTimeD date;
    atMJDateD(day, &date);
    writeLabel(date, number <= 0 ? 0 : number % 100, text);
    std::strcat(text, "00");
    return 0;
}

}  // namespace

int atPathNum(double mjd, char* text) {
    static DayStart start;
    return writePathNumber(atElement, mjd, start, text);
}

int atPathNum3(const AtOrbElem3* elements, double mjd, char* text) {
    static DayStart start;
    return writePathNumber(*elements, mjd, start, text);
}

int atPathNumRVD(double mjd, char* text) { return writePassNumber(atSatPos, mjd, text); }

int atPathNumRVD3(const AtOrbElem3* elements, double mjd, char* text) {
    return writePassNumber(
        [=](double time, AtVect* position) { return atSatPos3(elements, time, position); }, mjd,
        text);
}
