/*
 * Finds an instrument's fixed properties by name in a constant table. The entries last as long as
 * the program, so callers may keep a pointer to the one returned.
 */
#include "instruments.h"

#include "libqorlog_1.0/report.h"
#include "qorgen.h"

using qorlog::fail;

namespace qorexpmap {
namespace {

// A nullptr in the last place is what makes hasImage() false.
constexpr Instrument instruments[] = {
    {"ZRP", "VKQ", "INSTMAP_DET", "ZRP_RA_PNT", "ZRP_DEC_PNT", "PIXELS"},
    {"QMV", "VKQ", "INSTMAP_DET", "QMV_RA_PNT", "QMV_DEC_PNT", "GTIPIXELOFF"},
    {"JVD1", "DWQ", "INSTMAP_RAW", "JV1_RA_PNT", "JV1_DEC_PNT", nullptr},
    {"JVD2", "DWQ", "INSTMAP_RAW", "JV2_RA_PNT", "JV2_DEC_PNT", nullptr}};

}  // namespace

// The name is put in capitals first, so "qmv" finds "QMV"; an unknown one ends in fail().
const Instrument& findInstrument(const std::string& instrume) {
    const std::string name = qorgen::strtoupper(instrume);
    for (const Instrument& instrument : instruments)
        if (name == instrument.name) return instrument;
    fail("INSTRUME parameter " + instrume + "is invalid.  Exiting.");
}

}  // namespace qorexpmap
