#pragma once

#include <string>

namespace zdqtime {

constexpr int ledCount = 4;

/// The tool's parameters, by their names; times in seconds. A "#" in a column's name stands for the
/// number of an LED, the one in outgti for the kind of intervals.
struct Par {
    std::string infile, outfile, outgti, timfile, delayfile, leapsecfile;
    std::string stimecol, tioncol, tioffcol, plslencol, plsspccol, timeoncol, timeoffcol;
    bool calctime = false, calcgti = false, afterglow = false;
    double zdqoffset = 0;
    int interp = 0;  ///< one of qormath's interpolation types
    std::string dtdecay;
    double afterglowTime = 0;  ///< 0 when afterglow is off
};

Par getPar();

/// The template's first "#" replaced.
std::string fillTemplate(std::string text, const std::string& value);
/// The name of a column of an LED, 1 to 4.
std::string formColName(const std::string& text, int led);

}  // namespace zdqtime
