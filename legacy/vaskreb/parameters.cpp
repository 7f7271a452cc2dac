/*
 * Asks for the task's parameters one after the other and checks those that can be judged without
 * the images. A missing value, an unknown mode, a base out of range or reversed cuts end in a
 * Failure, so that a returned ColourParams is complete. The cuts are asked for only where the mode
 * uses them.
 */
#include "parameters.h"

#include "libvuq_2.9/parameters.h"
#include "taskrun/taskrun.h"
#include "text/text.h"

using taskrun::Failure;

namespace vaskreb {
namespace {

/// With more levels the encoded pixels would exceed 32 bits.
constexpr int mostLevels = 1290;

template <typename Value>
Value read(Value (*query)(const std::string&), const std::string& name) {
    return taskrun::ask(query, name, "Unable to get " + text::upperCase(name));
}

std::string readText(const std::string& name) {
    return std::string(text::trimmed(read(vuq::queryText, name)));
}

// The beginning decides, in upper or lower case: "Maxcol" is the relative mode, but "lo" is too
// short for any.
CutMode parseMode(const std::string& text) {
    const std::string mode = text::upperCase(text);
    if (mode.starts_with("HIST")) return CutMode::histogram;
    if (mode.starts_with("LIN")) return CutMode::linear;
    if (mode.starts_with("MAX")) return CutMode::relative;
    if (mode.starts_with("LOG")) return CutMode::logarithmic;
    throw Failure("Invalid CUTMODE (Use HIST, LINEAR, LOG or MAXCOL)");
}

Cuts readCuts(const std::string& colour) {
    const std::string lowest = colour + "min", highest = colour + "max";
    // Braces fix the order of evaluation, so the lower cut is asked for first.
    const Cuts cuts{read(vuq::queryDouble, lowest), read(vuq::queryDouble, highest)};
    // A negative upper cut stands for the image's maximum, which isn't known yet, so there is
    // nothing to compare with.
    if (cuts.max >= 0 && cuts.min > cuts.max)
        throw Failure(" Bad cut value (" + lowest + " >= " + highest + ")");
    return cuts;
}

}  // namespace

ColourParams getColourParams() {
    ColourParams par;
    par.files = {readText("rfile"), readText("gfile"), readText("bfile")};
    par.outfile = readText("outfile");
    par.base = read(vuq::queryInt, "base");
    // 1290 cubed is 2146689000 and fits a signed 32-bit integer; 1291 cubed doesn't.
    if (par.base < 1 || par.base > mostLevels)
        throw Failure("BASE must be from 1 to " + std::to_string(mostLevels));
    par.mode = parseMode(readText("cutmode"));
    // Histogram mode keeps these, and so never asks for cuts.
    par.cuts.fill({-1, -1});
    if (par.mode != CutMode::histogram) par.cuts = {readCuts("r"), readCuts("g"), readCuts("b")};
    par.terminalChatter = read(vuq::queryInt, "tchat");
    par.logChatter = read(vuq::queryInt, "lchat");
    par.clobber = read(vuq::queryBool, "clobber");
    return par;
}

}  // namespace vaskreb
