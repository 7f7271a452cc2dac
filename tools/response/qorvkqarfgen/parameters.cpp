/*
 * Fills a Par with the tool's parameters, then swaps the names of calibration files for what
 * resolveParameter returns. getPar copies the entries first, since findCalibrationFiles works on
 * the filled Par: it takes the telescope, the instrument and the names as entered, and writes the
 * results back into the same fields. The table lookups tells which fields those are and which code
 * each instrument has for them. fwfile isn't in the table and stays as entered.
 */
#include "parameters.h"

#include "merzoq.h"
#include "parametervalues/calibrationparameter.h"
#include "qorapp.h"
#include "qorgen.h"
#include "text/text.h"

namespace qorvkqarfgen {
namespace {

/// A calibration file and the names under which the database has it; null where an instrument
/// doesn't need it.
struct Lookup {
    // Points to a field of Par rather than to a string, so that one loop can read and write these
    // names in the Par it is given.
    std::string Par::* file;
    const char *parameter, *fileType, *cameraCode, *calorimeterCode;
};
constexpr Lookup lookups[] = {
    {&Par::emapfile, "emapfile", "instrument map", "INSTMAP_DET", "INSTMAP_DET"},
    {&Par::qefile, "qefile", "quantum efficiency", "QE_OBL", "QE"},
    {&Par::obffile, "obffile", "blocking filter", nullptr, "TRANSBLOCKING"},
    {&Par::contamifile, "contamifile", "contamination", "COLUMN_DENSITY", "COLUMN_DENSITY"},
    {&Par::gatevalvefile, "gatevalvefile", "gatevalve", nullptr, "GATEVALVTRANS"},
    {&Par::rmffile, "rmffile", "response matrix", "MATRIX", "MATRIX"},
    {&Par::onaxisffile, "onaxisffile", "fine grid effective area", "EFFAREAFNE", "EFFAREAFNE"},
    {&Par::onaxiscfile, "onaxiscfile", "coarse grid effective area", "EFFAREACRS", "EFFAREACRS"},
};

void findCalibrationFiles(Par& par) {
    const std::string instrument = qorgen::strtoupper(par.instrume);
    // For another instrument the names stay as entered. Case doesn't matter here: zrp gets its
    // files looked up like ZRP.
    if (instrument != "ZRP" && instrument != "QMV") return;
    for (const Lookup& lookup : lookups) {
        // The return above leaves two instruments, so what isn't ZRP is QMV.
        const char* code = instrument == "ZRP" ? lookup.cameraCode : lookup.calorimeterCode;
        // For ZRP this skips obffile and gatevalvefile, which keep what was entered.
        if (!code) continue;
        // A reference, so that the assignment below changes par itself.
        std::string& file = par.*lookup.file;
        file = parametervalues::resolveParameter(lookup.parameter, file,
                                                 {.fileType = lookup.fileType,
                                                  .instrument = par.instrume,
                                                  .codeName = code,
                                                  .telescope = par.telescop});
    }
}

std::vector<double> getParList(const std::string& parameter) {
    std::vector<double> values;
    merzoq::listStringsToDoubles(qorapp::getParString(parameter), values);
    return values;
}

}  // namespace

bool Par::hasRegions() const { return !text::isNone(regionfile); }

Par getPar() {
    Par par;
    par.telescop = qorapp::getParString("telescop");
    par.instrume = qorapp::getParString("instrume");
    par.emapfile = qorapp::getParString("emapfile");
    par.qefile = qorapp::getParString("qefile");
    par.obffile = qorapp::getParString("obffile");
    par.fwfile = qorapp::getParString("fwfile");
    par.contamifile = qorapp::getParString("contamifile");
    par.abundlist = getParList("abund");
    par.colslist = getParList("cols");
    par.covfaclist = getParList("covfac");
    par.gatevalvefile = qorapp::getParString("gatevalvefile");
    par.rmffile = qorapp::getParString("rmffile");
    par.onaxisffile = qorapp::getParString("onaxisffile");
    par.onaxiscfile = qorapp::getParString("onaxiscfile");
    par.outfile = qorapp::getParString("outfile");
    par.regionfile = qorapp::getParString("regionfile");
    par.skyregfile = qorapp::getParString("skyregfile");
    par.vmqevtfile = qorapp::getParString("vmqevtfile");
    par.minphoton = qorapp::getParInt("minphoton");
    findCalibrationFiles(par);
    return par;
}

}  // namespace qorvkqarfgen
