/*
 * Fetches the tool's parameters as plain values and interprets the two that hold lists. getPar
 * only copies them into a Param; readOpticalAxes and orbitColumns later cut the lists up through
 * splitList and end the run when the number of items doesn't fit. Because of that split, the four
 * axes in Param stay at zero until readOpticalAxes has run.
 */
#include "parameters.h"

#include <cstdlib>

#include "libqorlog_1.0/report.h"
#include "parametervalues/numberlist.h"
#include "qorapp.h"
#include "text/text.h"
#include "zwutils.h"

using qorlog::fail;
using qorlog::logInfo;

Param getPar() {
    Param par;
    // std::pair is spelt out for the first entry alone, as the type of the whole list is deduced
    // from it; each entry points at the member that gets the value.
    for (const auto& [name, value] :
         {std::pair{"attfile", &par.attfile}, {"orbfile", &par.orbfile}, {"outfile", &par.outfile}})
        *value = qorapp::getParString(name);
    for (const auto& [name, value] : {std::pair{"tstart", &par.tstart},
                                      {"tstop", &par.tstop},
                                      {"bintime", &par.bintime},
                                      {"textend", &par.textend}})
        *value = qorapp::getParDouble(name);
    for (const auto& [name, value] : {std::pair{"reference", &par.reference},
                                      {"timecol", &par.timecol},
                                      {"teldeffile", &par.teldeffile},
                                      {"optaxis", &par.optaxis},
                                      {"cor2file", &par.cor2file},
                                      {"cor3file", &par.cor3file},
                                      {"saafile", &par.saafile},
                                      {"leapsecfile", &par.leapsecfile},
                                      {"attext", &par.attext},
                                      {"attcol", &par.attcol},
                                      {"attform", &par.attform},
                                      {"orbext", &par.orbext},
                                      {"orbcol", &par.orbcol},
                                      {"orbform", &par.orbform}})
        *value = qorapp::getParString(name);
    return par;
}

bool usesReference(const Param& par) {
    return !par.reference.empty() && !text::isNone(par.reference);
}

namespace {
/// The items between commas, but for empty ones.
std::vector<std::string> splitList(const std::string& text, bool trims) {
    // Dropping empty items changes the count, not just the contents: "X,,Y" gives two items, which
    // orbitColumns then refuses where three are needed.
    int count = 0, status = 0;
    char** items = expand_item_list(text.c_str(), &count, ',', trims, 1, 0, &status);
    if (status != 0) fail("failure in expand_item_list call: status = " + std::to_string(status));
    // The items are copied into strings before their array is released, so the caller has nothing
    // to free.
    const std::vector<std::string> list(items, items + count);
    std::free(items);
    return list;
}
}  // namespace

void readOpticalAxes(Param& par) {
    const std::vector<std::string> items = splitList(par.optaxis, true);
    const std::string summary =
        "optaxis = " + par.optaxis + " (nitems = " + std::to_string(items.size()) + ")";
    // Four axes with two coordinates each.
    if (items.size() != 8)
        fail("Invalid number of optical axis values for optaxis parameter.\n" + summary + "\n");
    logInfo(2) << "Optical axis coordinates: " << std::endl;
    logInfo(2) << "   " << summary << std::endl;
    // The index runs on through all axes, so the entries below must keep the order of optaxis:
    // from "800.5,800.5,900.5,800.5,800.5,900.5,0,0" jvd2 gets (900.5, 800.5) and qmv (0, 0).
    size_t item = 0;
    for (const auto& [unit, axis] : {std::pair{"JVD1", &par.jvd1},
                                     {"JVD2", &par.jvd2},
                                     {"ZRP ", &par.zrp},
                                     {"QMV ", &par.qmv}}) {
        axis->x = parametervalues::entryOf("optaxis", items[item++]);
        axis->y = parametervalues::entryOf("optaxis", items[item++]);
        logInfo(2) << "   " << unit << " : (FOCX,FOCY) = (" << axis->x << "," << axis->y << ")"
                   << std::endl;
    }
}

std::vector<std::string> orbitColumns(const Param& par, size_t count) {
    constexpr size_t maxLength = 70;
    if (par.orbcol.size() > maxLength) fail("orbcol has more than 70 characters: " + par.orbcol);
    // Names aren't trimmed, unlike the axis values, so a blank after a comma would stay part of
    // the column name.
    std::vector<std::string> names = splitList(par.orbcol, false);
    if (names.size() < count)
        fail("orbcol must name " + std::to_string(count) + " columns for the orbit format " +
             par.orbform + ", not " + par.orbcol);
    // Surplus names are dropped; after the check above this can't pad the list with empty ones.
    names.resize(count);
    return names;
}
