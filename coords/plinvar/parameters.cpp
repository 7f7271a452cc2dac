/*
 * Reads the parameters of a run and refuses those that contradict each other before any definition
 * is opened. getPar asks for all of them first, then has failed queries reported together, and
 * only then interprets the input and checks ends and pointings. These checks need nothing but the
 * parameters; whether a system exists or a pointing is needed depends on the definition and is
 * settled later. Problems end in fail with a message for the user.
 */
#include "parameters.h"

#include <cstdlib>

#include "coordchain/definitionfile.h"
#include "libqorlog_1.0/report.h"
#include "libvuq_2.9/parameterqueries.h"
#include "libzwutils_2.7/itemlist.h"
#include "text/text.h"

using qorlog::fail;
using qorlog::logError;

namespace plinvar {
namespace {

// A name that isn't one of the three special ones is taken for a system of the chain without
// looking it up; findRoute does that once the definition is open. The name is kept as entered for
// messages.
EndName parseEnd(const std::string& name) {
    const struct {
        const char* name;
        EndKind kind;
    } others[] = {
        {"RADEC", EndKind::radec}, {"TELPOL", EndKind::telpol}, {"TELXY", EndKind::telxy}};
    for (const auto& other : others)
        if (text::isEqualNoCase(name, other.name)) return {name, other.kind};
    return {name, EndKind::chain};
}

bool isTelescope(const EndName& end) {
    return end.kind == EndKind::telpol || end.kind == EndKind::telxy;
}

double parseNumber(const std::string& text, const char* which) {
    char* end = nullptr;
    // strtod stops at the first character it can't use, so anything left over, as in "12.5mm", is
    // an error rather than being dropped.
    const double value = std::strtod(text.c_str(), &end);
    if (*end != '\0')
        fail(std::string(which) + " coordinate of input point is not a well-formatted number");
    return value;
}

// The suffix completes the parameters' names: "nom" asks for ranom, decnom and rollnom, an empty
// one for ra, dec and roll. Braces guarantee that they are asked for in this order.
Pointing readPointing(vuq::ParameterQueries& ask, const std::string& suffix) {
    return {ask.angleIfDefined("ra" + suffix), ask.angleIfDefined("dec" + suffix),
            ask.angleIfDefined("roll" + suffix)};
}

void checkEnds(const Params& par) {
    // Compares the names regardless of case, so "det" and "DET" count as the same system.
    if (text::isEqualNoCase(par.start.entered, par.stop.entered))
        fail("Output coordinate system " + par.stop.entered +
             " is the same as input coordinate system " + par.start.entered + ".");
    if (isTelescope(par.start) && isTelescope(par.stop))
        fail(
            "Cannot transform directly from one telescope system to another;\n"
            "however, this can be done by using plinvar twice, to transform\n"
            "into the OPTCOORD system and then out of the OPTCOORD system.");
    const bool isPolar = par.start.kind == EndKind::telpol || par.stop.kind == EndKind::telpol;
    if (isPolar && !par.input.regionFile.empty())
        fail("For region files, telescope coordinates must be Cartesian (polar not permitted).");
}

void checkPointings(const Params& par) {
    // The lower bound belongs to the range, the upper doesn't: 0 is a valid RA, 360 isn't.
    // Undefined angles pass, because only routes that touch the sky need them and findPointings
    // asks for them there.
    const auto isWithin = [](const std::optional<double>& angle, double low, double high) {
        return !angle || (*angle >= low && *angle < high);
    };
    const auto isActual = [](const std::optional<double>& angle) { return angle == -999; };
    const Pointing &actual = par.actual, &nominal = par.nominal;
    if (!isWithin(actual.ra, 0, 360)) fail("Actual pointing RA must be in range 0 <= RA < 360");
    // The pole itself is let in separately, as isWithin leaves out its upper bound.
    if (!isWithin(actual.dec, -90, 90) && actual.dec != 90)
        fail("Actual pointing Dec must be in range -90 <= Dec <= 90");
    // -999 stands for the actual angle and is replaced in findPointings, so it must get past the
    // range test.
    if (!isActual(nominal.ra) && !isWithin(nominal.ra, 0, 360))
        fail("Nominal pointing RA_NOM must be -999 or in range 0 <= RA_NOM < 360");
    if (!isActual(nominal.dec) && !isWithin(nominal.dec, -90, 90))
        fail("Nominal pointing DEC_NOM must be -999 or in range -90 <= DEC_NOM < 90");
}

void checkQueries(const vuq::ParameterQueries& ask) {
    const std::vector<std::string> failed = ask.failedNames();
    // Names every failed parameter before giving up, so that one run shows them all.
    for (const std::string& name : failed) logError() << "Error in parameter " << name << std::endl;
    if (!failed.empty()) fail("One or more parameter errors encountered");
}

}  // namespace

Input parseInput(const std::string& text) {
    int status = 0;
    const std::vector<std::string> parts = zwutils::itemsOf(text, ',', status);
    if (status != 0 && !text.empty()) fail("Parameter INPUT is malformed.");
    if (parts.empty() || parts.size() > 2)
        fail("Parameter INPUT must have at most 2 comma-separated parts.");
    if (parts.size() == 2)
        return {
            coordchain::Position{parseNumber(parts[0], "First"), parseNumber(parts[1], "Second")},
            {},
            ""};
    char* end = nullptr;
    // Only a part that is a whole number to its last character is a pixel: "17" and "0x11" both
    // give 17, while "17.reg" stops at the dot and is taken for a file. A region file can't be
    // named by digits alone.
    const long long pixel = std::strtoll(parts[0].c_str(), &end, 0);
    if (*end == '\0') return {{}, pixel, ""};
    return {{}, {}, parts[0]};
}

Params getPar() {
    vuq::ParameterQueries ask;
    Params par;
    const std::string input = ask.text("input");
    par.outfile = ask.text("outfile");
    par.telescop = ask.text("telescop");
    par.instrume = ask.text("instrume");
    par.actual = readPointing(ask, "");
    par.nominal = readPointing(ask, "nom");
    par.teldeffile = ask.text("teldeffile");
    par.start = parseEnd(ask.text("startsys"));
    par.stop = parseEnd(ask.text("stopsys"));
    par.multisegpar = ask.text("multisegpar");
    par.pixeltest = ask.text("pixeltest");
    par.rawtodetseg = ask.large("rawtodetseg");
    par.winoffsetx = ask.large("winoffsetx");
    par.winoffsety = ask.large("winoffsety");
    checkQueries(ask);
    par.input = parseInput(input);
    // Needs par.input, since polar coordinates are refused for region files only.
    checkEnds(par);
    checkPointings(par);
    return par;
}

}  // namespace plinvar
