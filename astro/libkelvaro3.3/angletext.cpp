/*
 * Converts sky angles between radians or degrees, sexagesimal records and text. Radians go through
 * degrees to sexagesimal::split, and records come back through sexagesimal::joined; parsed text
 * takes the same way back unless it is a plain number. The vector functions at the end combine
 * these with atPolToVect and atVectToPol.
 */
#include <cctype>
#include <cmath>
#include <cstdlib>

#include "arithmetic/angles.h"
#include "arithmetic/sexagesimal.h"
#include "atangletext.h"
#include "text/plainlocale.h"

using angles::degreesPerRadian, angles::radiansPerDegree;

namespace {

struct AngleText {
    bool isPlainNumber;  ///< which then is in seconds
    sexagesimal::Parts parts;
};

/// Reads the integers that end with wholeLetter and with "m", then the number behind them.
AngleText parse(const char* text, int wholeLetter) {
    AngleText found{true, {0, 0, 0}};
    const char* field = text;
    // Reads the integer at field and moves field behind the letter at end, where the next number
    // starts.
    const auto takeField = [&](const char* end) {
        const long value = std::strtol(field, nullptr, 10);
        found.isPlainNumber = false;
        field = end + 1;
        // A sign belongs to the whole angle. Negated as a long, the smallest one would overflow.
        return static_cast<unsigned>(value < 0 ? 0ul - value : value);
    };
    // The loop starts at the second character, so an empty text must not reach it.
    if (*text == '\0') return found;
    for (const char* c = text + 1; *c != '\0'; ++c) {
        const int letter = std::tolower(static_cast<unsigned char>(*c));
        if (letter == wholeLetter) found.parts.whole = takeField(c);
        if (letter == 'm') found.parts.minutes = takeField(c);
    }
    const text::PlainLocale plain;
    // In "12h34m56.7s" field now points to 56.7; without any unit letter it is still the whole
    // text.
    found.parts.seconds = std::strtod(field, nullptr);
    return found;
}

}  // namespace

void atDegToRA(double degrees, AtRightAscension* ra) {
    // Four minutes of time make a degree: 187.5 degrees are 750 minutes, or 12h30m.
    const auto [hour, min, sec] = sexagesimal::split(degrees * 4);
    *ra = {hour, min, sec};
}

void atRadianToRA(double radians, AtRightAscension* ra) {
    atDegToRA(radians * degreesPerRadian, ra);
}

void atDegToDec(double degrees, AtDeclination* dec) {
    // The sign is kept apart, since -0.5 degrees has 0 whole degrees, which can't carry it.
    const auto [whole, min, sec] = sexagesimal::split(std::fabs(degrees) * 60);
    *dec = {degrees < 0 ? -1 : 1, whole, min, sec};
}

void atRadianToDec(double radians, AtDeclination* dec) {
    atDegToDec(radians * degreesPerRadian, dec);
}

double atRAToRadian(AtRightAscension ra) {
    return 15 * sexagesimal::joined({ra.hour, ra.min, ra.sec}) * radiansPerDegree;
}

double atDecToRadian(AtDeclination dec) {
    return dec.sign * sexagesimal::joined({dec.deg, dec.min, dec.sec}) * radiansPerDegree;
}

double atParseRAToRadian(const char* text) {
    const auto [isPlainNumber, parts] = parse(text, 'h');
    if (isPlainNumber) return parts.seconds * radiansPerDegree;
    return atRAToRadian({parts.whole, parts.minutes, parts.seconds});
}

double atParseDecToRadian(const char* text) {
    const auto [isPlainNumber, parts] = parse(text, 'd');
    if (isPlainNumber) return parts.seconds * radiansPerDegree;
    // The sign comes from the text, because the -0 of "-0d30m" is read as plain 0.
    return atDecToRadian({*text == '-' ? -1 : 1, parts.whole, parts.minutes, parts.seconds});
}

int atConvPol(const AtPolVect60* p, AtPolVect* polar) {
    polar->lon = atRAToRadian(p->ra);
    polar->lat = atDecToRadian(p->dec);
    return 0;
}

int atPol60ToVect(const AtPolVect60* p, AtVect* x) {
    // atConvPol leaves the radius alone, so the 1 set here makes x a unit vector.
    AtPolVect polar{1, 0, 0};
    atConvPol(p, &polar);
    return atPolToVect(&polar, x);
}

int atVectToPol60(const AtVect* x, AtPolVect60* p) {
    AtPolVect polar;
    const int status = atVectToPol(x, &polar);
    atRadianToRA(polar.lon, &p->ra);
    atRadianToDec(polar.lat, &p->dec);
    return status;
}
