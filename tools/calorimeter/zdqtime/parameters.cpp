/*
 * Reads the tool's parameters into a Par, refuses those it can't work with, and fills in the "#"
 * of name templates. getPar reads first and then checks, so its callers get templates that hold a
 * "#", which fillTemplate relies on. formColName adds the check of the LED's number.
 */
#include "parameters.h"

#include <algorithm>
#include <cmath>
#include <stdexcept>

#include "libqorlog_1.0/report.h"
#include "qorapp.h"
#include "qormath.h"

using qorapp::getParBool;
using qorapp::getParDouble;
using qorapp::getParString;
using qorlog::fail;

namespace {

bool hasSingleHash(const std::string& text) { return std::ranges::count(text, '#') == 1; }

/// The parameters in the order in which they are asked for.
std::string read(zdqtime::Par& par) {
    par.infile = getParString("infile");
    par.outfile = getParString("outfile");
    par.outgti = getParString("outgti");
    par.calctime = getParBool("calctime");
    par.calcgti = getParBool("calcgti");
    if (par.calctime) {
        par.timfile = getParString("timfile");
        par.delayfile = getParString("delayfile");
    }
    par.leapsecfile = getParString("leapsecfile");
    par.stimecol = getParString("stimecol");
    par.tioncol = getParString("tioncol");
    par.tioffcol = getParString("tioffcol");
    par.plslencol = getParString("plslencol");
    par.plsspccol = getParString("plsspccol");
    par.timeoncol = getParString("timeoncol");
    par.timeoffcol = getParString("timeoffcol");
    par.afterglow = getParBool("afterglow");
    par.dtdecay = getParString("dtdecay");
    par.zdqoffset = getParDouble("zdqoffset");
    // Handed back as text because Par stores only the interpolation type that getPar makes of it.
    return getParString("interp");
}

void checkTemplates(const zdqtime::Par& par) {
    // Where onlyFirstCounts is true, further "#" characters are let through and stay in the name:
    // "T#ON#" becomes "T2ON#" for LED 2. The names of the time columns need exactly one in either
    // mode.
    const struct {
        const char* name;
        const std::string& value;
        bool onlyFirstCounts;
    } templates[] = {
        {"outgti", par.outgti, !par.calctime},       {"tioncol", par.tioncol, !par.calctime},
        {"tioffcol", par.tioffcol, !par.calctime},   {"plslencol", par.plslencol, !par.calctime},
        {"plsspccol", par.plsspccol, !par.calctime}, {"timeoncol", par.timeoncol, false},
        {"timeoffcol", par.timeoffcol, false}};
    for (const auto& [name, value, onlyFirstCounts] : templates)
        if (!hasSingleHash(value) && !(onlyFirstCounts && value.find('#') != value.npos))
            fail(std::string("parameter, ") + name + ", requires a single '#' character");
}

}  // namespace

zdqtime::Par zdqtime::getPar() {
    Par par;
    par.interp = qormath::interpolation_type(read(par));
    checkTemplates(par);
    // The offset is added to the start and stop of a period, so a NaN or an infinity would spoil
    // them all.
    if (!std::isfinite(par.zdqoffset)) fail("zdqoffset must be a finite number");
    if (!par.calctime && !par.calcgti) fail("calctime and calcgti both false; nothing to do!");
    return par;
}

std::string zdqtime::fillTemplate(std::string text, const std::string& value) {
    // Needs a "#" in the text: without one, find returns npos and replace throws
    // std::out_of_range. The text is a copy, so the caller's template can be filled again.
    return text.replace(text.find('#'), 1, value);
}

std::string zdqtime::formColName(const std::string& text, int led) {
    if (led < 1 || led > ledCount) fail<std::logic_error>("invalid index given; must be 1-4");
    return fillTemplate(text, std::to_string(led));
}
