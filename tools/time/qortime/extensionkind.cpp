/*
 * Decides from four header keywords how an extension's rows are to be timed. classify looks at the
 * extension's name first and sends housekeeping to a function of its own; the rest is matched
 * against an ordered list of rules by instrument, detector and mode. What nothing matches keeps
 * the name BAD, by which callers recognise an unknown kind.
 */
#include "extensionkind.h"

#include <algorithm>
#include <vector>

#include "libqorlog_1.0/report.h"

using qorlog::logInfo;

namespace qortimelib {
namespace {

using Names = std::vector<std::string>;

bool isAmong(const Names& names, const std::string& name) {
    return std::ranges::count(names, name) > 0;
}

/// Empty lists fit everything.
struct Rule {
    Names instruments, detectors, modes;
    const char* suffix;  ///< of the operation type, which begins with the instrument
    const char *sysname, *delayname;

    // Only detectors and modes may be left empty as wildcards; a rule without instruments would
    // fit nothing.
    bool fits(const ExtensionHeader& header) const {
        return isAmong(instruments, header.instrume) &&
               (detectors.empty() || isAmong(detectors, header.detnam)) &&
               (modes.empty() || isAmong(modes, header.datamode));
    }
};

/// The first rule that fits counts.
const std::vector<Rule>& rules() {
    // Narrow rules must stand before wider ones of the same instrument. A ZRP extension in mode
    // EXPOSURE has to meet the _NOWIN rule before the one without modes, and the last PIXEL rule
    // takes whatever modes the three above it leave.
    static const Names imagers = {"JVD1", "JVD2"}, shields = {"SHIELD1", "SHIELD2"};
    static const std::vector<Rule> all = {
        {imagers, {"CAMERA"}, {}, "", "JVD_CAMERA", "JVD"},
        {imagers, {"SHIELD"}, {"GRB"}, "", "JVD_SHIELDGRB", "JVD"},
        {imagers, {"SHIELD"}, {"SCALAR"}, "_SCALAR", "JVD_SHIELD1RATE", "JVD"},
        {imagers, {"SHIELD"}, {"HISTOGRAM"}, "_SCALAR", "JVD_SHIELD1HIST", "JVD"},
        {{"WKZ1", "WKZ2"}, {"QK1", "QK2", "QK3"}, {}, "", "WKZ_QK", "WKZ"},
        {{"WKZ1"}, shields, {"GRB"}, "", "WKZ_SHIELD1GRB", "WKZ"},
        {{"WKZ1"}, shields, {"SCALAR"}, "_SCALAR", "WKZ_SHIELD1RATE", "WKZ"},
        {{"WKZ1"}, shields, {"HISTOGRAM"}, "_SCALAR", "WKZ_SHIELD1HIST", "WKZ"},
        {{"WKZ2"}, shields, {"GRB"}, "", "WKZ_SHIELD2GRB", "WKZ"},
        {{"WKZ2"}, shields, {"SCALAR"}, "_SCALAR", "WKZ_SHIELD2RATE", "WKZ"},
        {{"WKZ2"}, shields, {"HISTOGRAM"}, "_SCALAR", "WKZ_SHIELD2HIST", "WKZ"},
        {{"ZRP"}, {}, {"EXPOSURE", "DFRAME", "IFRAME", "RFRAME", "HOTPIX"}, "_NOWIN", "ZRP", "ZRP"},
        {{"ZRP"}, {}, {}, "", "ZRP", "ZRP"},
        {{"QMV"}, {"ANTICO"}, {}, "", "QMV_ANTICO", "QMV"},
        {{"QMV"}, {"PIXEL"}, {"PX_PULSEREC"}, "_TRIG", "QMV_PULSEREC", "QMV"},
        {{"QMV"}, {"PIXEL"}, {"PX_NOISEREC"}, "_TRIG", "QMV_NOISEREC", "QMV"},
        {{"QMV"}, {"PIXEL"}, {"PX_WFRB"}, "", "QMV_ANTICO", "QMV"},
        {{"QMV"}, {"PIXEL"}, {}, "_TRIG", "QMV_PIXEL", "QMV"},
        {{"VONK1", "VONK2"}, {}, {}, "", "VONK", "VONK"},
    };
    return all;
}

// The scalers take the instrument as their operation type, so isImager holds for them and they are
// timed by a board's clock. The "#" in their system names is literal: nameUnit compares these
// names as they stand. They have no delay, since delayname stays BAD.
ExtensionKind classifyHousekeeping(const ExtensionHeader& header) {
    static const Names imagerScalers = {"HK_JVD1_CAM_SCL", "HK_JVD2_CAM_SCL"};
    static const Names comptonScalers = {"HK_WKZ1_QK1_SCL", "HK_WKZ2_QK1_SCL", "HK_WKZ1_QK2_SCL",
                                         "HK_WKZ2_QK2_SCL", "HK_WKZ1_QK3_SCL", "HK_WKZ2_QK3_SCL"};
    if (header.extname.find("QNW") != std::string::npos)
        return {.optype = "ZDQ", .sysname = "HK", .delayname = "FW"};
    if (isAmong(imagerScalers, header.extname))
        return {.optype = header.instrume, .sysname = "HK_JVD#_CAM_SCL"};
    if (isAmong(comptonScalers, header.extname))
        return {.optype = header.instrume, .sysname = "HK_WKZ#_QK#_SCL"};
    return {.optype = "HK", .sysname = "HK", .stampsParameters = false};
}

// The operation type is the instrument with the rule's suffix: WKZ1 in mode SCALAR becomes
// WKZ1_SCALAR, which isImager no longer accepts. If no rule fits, optype and sysname remain BAD
// and isKnown is false.
ExtensionKind classifyInstrument(const ExtensionHeader& header) {
    ExtensionKind kind{.isInstrumentGti = header.extname.starts_with("GTI")};
    const auto rule =
        std::ranges::find_if(rules(), [&](const Rule& each) { return each.fits(header); });
    if (rule == rules().end()) return kind;
    kind.optype = header.instrume + rule->suffix;
    kind.sysname = rule->sysname;
    kind.delayname = rule->delayname;
    // Lost intervals have no trigger, also those of the pixels.
    if (kind.isInstrumentGti && kind.isCalorimeter()) kind.optype = "QMV";
    return kind;
}

}  // namespace

bool ExtensionKind::isImager() const { return isAmong({"JVD1", "JVD2", "WKZ1", "WKZ2"}, optype); }

void ExtensionKind::log() const {
    logInfo(2) << "  EXTNAME:   " << header.extname << std::endl;
    logInfo(2) << "  INSTRUME:  " << header.instrume << std::endl;
    logInfo(2) << "  DETNAM:    " << header.detnam << std::endl;
    logInfo(2) << "  DATAMODE:  " << header.datamode << std::endl;
    logInfo(2) << "  sysname:   " << sysname << std::endl;
    logInfo(2) << "  optype:    " << optype << std::endl;
    logInfo(2) << "  delayname: " << delayname << std::endl;
}

// GTIHK must be tested before classifyInstrument, which would take any name with GTI in front for
// intervals of an instrument.
ExtensionKind classify(const ExtensionHeader& header) {
    ExtensionKind kind;
    if (header.extname.starts_with("GTIHK"))
        kind = {.optype = "GTI", .sysname = "HK"};
    else if (header.extname == "ATTITUDE")
        kind = {.optype = "HK", .sysname = "HK"};
    else if (header.extname.starts_with("HK_"))
        kind = classifyHousekeeping(header);
    else
        kind = classifyInstrument(header);
    // Set last, because each branch above replaces the whole kind, header included.
    kind.header = header;
    return kind;
}

}  // namespace qortimelib
