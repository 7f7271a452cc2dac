#include "parameters.h"

#include "taskrun/taskrun.h"
#include "text/text.h"
#include "ucl.h"

using taskrun::Failure;

namespace vaskreb {
namespace {

/// With more levels the encoded pixels would exceed 32 bits.
constexpr int mostLevels = 1290;

std::string upperCase(std::string text) {
    for (char& letter : text) letter = static_cast<char>(std::toupper(letter));
    return text;
}

void check(int status, const std::string& name) {
    if (status != 0) throw Failure("Unable to get " + upperCase(name), -1);
}

std::string readText(const std::string& name) {
    constexpr int longest = 1024;
    std::string value(longest + 1, ' ');
    int status = 0;
    uclgst_(name.c_str(), value.data(), &status, static_cast<int>(name.size()), longest + 1);
    check(status, name);
    if (value.back() != ' ' && value.back() != '\0')
        throw Failure(upperCase(name) + " has more than 1024 characters");
    return std::string(text::trimmed(value.c_str()));
}

template <typename Value>
Value readValue(void (*read)(const char*, Value*, int*, int), const std::string& name) {
    Value value{};
    int status = 0;
    read(name.c_str(), &value, &status, static_cast<int>(name.size()));
    check(status, name);
    return value;
}

CutMode parseMode(const std::string& text) {
    const std::string mode = upperCase(text);
    if (mode.starts_with("HIST")) return CutMode::histogram;
    if (mode.starts_with("LIN")) return CutMode::linear;
    if (mode.starts_with("MAX")) return CutMode::relative;
    if (mode.starts_with("LOG")) return CutMode::logarithmic;
    throw Failure("Invalid CUTMODE (Use HIST, LINEAR, LOG or MAXCOL)");
}

Cuts readCuts(const std::string& colour) {
    const std::string lowest = colour + "min", highest = colour + "max";
    const Cuts cuts{readValue(uclgsr_, lowest), readValue(uclgsr_, highest)};
    if (cuts.min > cuts.max) throw Failure(" Bad cut value (" + lowest + " >= " + highest + ")");
    return cuts;
}

}  // namespace

ColourParams getColourParams() {
    ColourParams par;
    par.files = {readText("rfile"), readText("gfile"), readText("bfile")};
    par.outfile = readText("outfile");
    par.base = readValue(uclgsi_, "base");
    if (par.base < 1 || par.base > mostLevels)
        throw Failure("BASE must be from 1 to " + std::to_string(mostLevels));
    par.mode = parseMode(readText("cutmode"));
    par.cuts.fill({-1, -1});
    if (par.mode != CutMode::histogram) par.cuts = {readCuts("r"), readCuts("g"), readCuts("b")};
    par.terminalChatter = readValue(uclgsi_, "tchat");
    par.logChatter = readValue(uclgsi_, "lchat");
    par.clobber = readValue(uclgsb_, "clobber") != 0;
    return par;
}

}  // namespace vaskreb
