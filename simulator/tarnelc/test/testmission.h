/*
 * Writes a mission database as lines of text, from built-in entries and a test's changes. A test
 * can take the lines as they are or have missionGeometry turn them into a geometry.
 */
#pragma once

#include <map>
#include <string>

#include "tarnelc/missiondatabase.h"

/// A small detector; a length in the focal plane is as many degrees. Entries can be changed.
inline std::vector<std::string> missionLines(
    const std::map<std::string, std::string>& changes = {}) {
    // The focal length is 180 / pi, so a length of 1 is 1 / 57.3 radians, or 1 degree.
    std::map<std::string, std::string> entries{
        {"FOV_RADIUS", "0"},       {"FOCALLEN", "57.295779487363234"},
        {"PSF_FWHM", "30"},        {"DET_XSCL", "0.01"},
        {"DET_YSCL", "0.01"},      {"DET_XNPIX", "50"},
        {"DET_YNPIX", "50"},       {"ZOV_XPIXSIZ", "0.001"},
        {"ZOV_YPIXSIZ", "0.001"},  {"ZOV_XNPIX", "800"},
        {"ZOV_YNPIX", "800"},      {"SKY_XPIXSIZ", "0.0005"},
        {"SKY_YPIXSIZ", "0.0005"}, {"SKY_XNPIX", "1001"},
        {"SKY_YNPIX", "1001"},     {"FOC_XPIXSIZ", "0.005"},
        {"FOC_YPIXSIZ", "0.005"},  {"FOC_XNPIX", "101"},
        {"FOC_YNPIX", "101"},      {"OPTAXIS_FOCX", "51"},
        {"OPTAXIS_FOCY", "51"},    {"AIM_FOCX", "51"},
        {"AIM_FOCY", "51"},        {"FOC_ROTD", "0"},
        {"FOC_XOFF", "0"},         {"FOC_YOFF", "0"},
        {"INSTMAP", "None"}};
    // Changes replace or add entries but can't remove one.
    for (const auto& [key, value] : changes) entries[key] = value;
    std::vector<std::string> lines{"! a comment", ""};
    for (const auto& [key, value] : entries) lines.push_back("TEST:CAM:" + key + " " + value);
    return lines;
}

inline tarnelc::s_mdb testMission(const std::map<std::string, std::string>& changes = {}) {
    // The names are in lower case and the lines in upper case, so the lookup must ignore case.
    return tarnelc::missionGeometry(missionLines(changes), {"test", "cam", "", ""}, false);
}
