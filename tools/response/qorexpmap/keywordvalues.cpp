/*
 * Ties header keywords to members of KeywordValues through tables of name, pointer to member and
 * comment, so that reading, writing and logging share one list. The pointer's type, held in a
 * variant, picks the overload of readValue or writeValue, and so whether a keyword is treated as
 * text, real number or integer. The tables are vectors filled when the program starts, so
 * initializers of globals in other sources can't rely on them.
 */
#include "keywordvalues.h"

#include <algorithm>

#include "libqorlog_1.0/report.h"

using qorlog::logInfo;

namespace qorexpmap {

using Values = KeywordValues;

// These constants can be seen from other sources only because the header declares them extern;
// const alone would keep them local.
const Keywords originKeywords{{"TELESCOP", &Values::m_telescop, "Telescope mission name"},
                              {"INSTRUME", &Values::m_instrume, "Instrument name"},
                              {"DETNAM", &Values::m_detnam, "Detector subsystem"}};

const Keywords rawScaleKeywords{{"RAW_XSCL", &Values::m_raw_xscl, "[mm/pixel] RAW X scale"},
                                {"RAW_YSCL", &Values::m_raw_yscl, "[mm/pixel] RAW Y scale"}};

// Sizes and flips are integers, while scales, offsets, positions and angles are real. The member's
// type alone decides this, so changing it changes how the keyword is read and written.
const Keywords gridKeywords{
    {"ACT_XSIZ", &Values::m_act_xsiz, "[pixels] ACT address space X size"},
    {"ACT_YSIZ", &Values::m_act_ysiz, "[pixels] ACT address space Y size"},
    {"ACT_XSCL", &Values::m_act_xscl, "[mm/pixel] ACT scale, X"},
    {"ACT_YSCL", &Values::m_act_yscl, "[mm/pixel] ACT scale, Y)"},
    {"DET_XSIZ", &Values::m_det_xsiz, "[pixels] DET address space X size"},
    {"DET_YSIZ", &Values::m_det_ysiz, "[pixels] DET address space Y size"},
    {"DET_XSCL", &Values::m_det_xscl, "DET address space mm per x det unit (mm/pixel)"},
    {"DET_YSCL", &Values::m_det_yscl, "DET address space mm per y det unit (mm/pixel)"},
    {"DETXFLIP", &Values::m_detxflip, "flip of DET X axis relative to ACT"},
    {"DETYFLIP", &Values::m_detyflip, "flip of DET Y axis relative to ACT"},
    {"FOC_XSIZ", &Values::m_foc_xsiz, "[pixels] FOC address space X size"},
    {"FOC_YSIZ", &Values::m_foc_ysiz, "[pixels] FOC address space Y size"},
    {"FOC_XSCL", &Values::m_foc_xscl, "[mm/pixel] FOC X scale"},
    {"FOC_YSCL", &Values::m_foc_yscl, "[mm/pixel] FOC Y scale"},
    {"FOC_XOFF", &Values::m_foc_xoff, "[pixels] DETX offset to the FOC center position"},
    {"FOC_YOFF", &Values::m_foc_yoff, "[pixels] DETY offset to the FOC center position"},
    {"FOC_ROTD", &Values::m_foc_rotd, "[deg] DET rotation angle in FOC coordinates"},
    {"OPTAXISX", &Values::m_optaxisx, "[pixels] optical axis x in DET coordinates"},
    {"OPTAXISY", &Values::m_optaxisy, "[pixels] optical axis y in DET coordinates"},
    {"OPTXFLIP", &Values::m_optxflip, "flip of telescope axes relative to DETX/Y"},
    {"OPTYFLIP", &Values::m_optyflip, "flip from (look-down) to (look-up)"},
    {"OPT_ROTD", &Values::m_opt_rotd, "rotation of telescope output system wrt DET"},
    {"FOCALLEN", &Values::m_focallen, "Instrument focal length (mm)"}};

const Keywords pixelWidthKeywords{{"QMVPXWID", &Values::m_qmvpxwid, "pixel width (mm)"},
                                  {"QMVPXGAP", &Values::m_qmvpxgap, "gap between pixels (mm)"}};

const Keywords filterKeywords{{"GATEVALV", &Values::m_gatevalv, "Gatevalve state"},
                              {"FILTER", &Values::m_filter, "Filter state"}};

// Index 0 holds the first axis, whose keywords end in 1. CUNIT has no member and is missing here;
// writeAxes adds it.
const Keywords axisKeywords[2] = {
    {{"CTYPE1", &Values::m_ctype1, "Coordinate axis"},
     {"CRVAL1", &Values::m_crval1, "[deg] Reference value"},
     {"CRPIX1", &Values::m_crpix1, "[pixel] Reference point"},
     {"CDELT1", &Values::m_cdelt1, "[deg/pixel] Coordinate increment"}},
    {{"CTYPE2", &Values::m_ctype2, "Coordinate axis"},
     {"CRVAL2", &Values::m_crval2, "[deg] Reference value"},
     {"CRPIX2", &Values::m_crpix2, "[pixel] Reference point"},
     {"CDELT2", &Values::m_cdelt2, "[deg/pixel] Coordinate increment"}}};

namespace {

// One overload for each alternative of Keyword::value. A further type of member needs an overload
// here, one of writeValue and a place in the variant.
void readValue(qorfits::FilePtr file, const char* key, std::string& value) {
    value = qorfits::getKeyValStr(file, key);
}
void readValue(qorfits::FilePtr file, const char* key, double& value) {
    value = qorfits::getKeyValDbl(file, key);
}
void readValue(qorfits::FilePtr file, const char* key, long long& value) {
    value = qorfits::getKeyValLLong(file, key);
}

void writeValue(qorfits::FilePtr file, const Keyword& key, const std::string& value) {
    qorfits::writeKeyValStr(file, key.name, value, key.comment);
}
void writeValue(qorfits::FilePtr file, const Keyword& key, double value) {
    qorfits::writeKeyValDbl(file, key.name, value, key.comment);
}
void writeValue(qorfits::FilePtr file, const Keyword& key, long long value) {
    qorfits::writeKeyValLLong(file, key.name, value, key.comment);
}

}  // namespace

// The lambda is compiled once for each type of pointer, and std::visit runs the one that fits the
// entry. Members outside the group keep their values.
void readKeywords(qorfits::FilePtr file, const Keywords& keywords, KeywordValues& values) {
    for (const Keyword& key : keywords)
        std::visit([&](const auto member) { readValue(file, key.name, values.*member); },
                   key.value);
}

void writeKeywords(qorfits::FilePtr file, const Keywords& keywords, const KeywordValues& values) {
    for (const Keyword& key : keywords)
        std::visit([&](const auto member) { writeValue(file, key, values.*member); }, key.value);
}

// Each axis gets its group and then its unit, so axis 0 ends with CUNIT1. The unit is fixed, hence
// the increments and reference values must already be in degrees.
void writeAxes(qorfits::FilePtr file, const KeywordValues& values) {
    for (const int axis : {0, 1}) {
        writeKeywords(file, axisKeywords[axis], values);
        qorfits::writeKeyValStr(file, "CUNIT" + std::to_string(axis + 1), "deg",
                                "Coordinate units");
    }
}

// Lines come in the order of names, not of the tables. A name in none of these groups is passed
// over silently, which includes those of filterKeywords.
void logKeywords(const KeywordValues& values, std::initializer_list<const char*> names) {
    for (const std::string name : names)
        for (const Keywords* group : {&originKeywords, &rawScaleKeywords, &gridKeywords,
                                      &pixelWidthKeywords, &axisKeywords[0], &axisKeywords[1]}) {
            // name is a std::string, so this compares the text; two char pointers would compare as
            // addresses.
            const auto key = std::ranges::find(*group, name, &Keyword::name);
            if (key == group->end()) continue;
            // Pads to 9 characters: "DETNAM" gets three spaces before "= ". The subtraction is
            // unsigned, so a name may not be longer than 9; FITS keywords of the standard form
            // have at most 8.
            const std::string label = name + std::string(9 - name.size(), ' ') + "= ";
            std::visit(
                [&](const auto member) { logInfo(2) << label << values.*member << std::endl; },
                key->value);
        }
}

}  // namespace qorexpmap
