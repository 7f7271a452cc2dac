/*
 * Turns the tool's parameters into a Par and settles which files are really read. getPar() first
 * takes the plain values, then resolves the calibration files, which needs the telescope, the
 * instrument and the file parameters to be there already. "NONE" as a file name switches a part
 * off, and the small methods of Par derive from it what is to be made. At least one output must be
 * left.
 */
#include "parameters.h"

#include <algorithm>

#include "libqorlog_1.0/report.h"
#include "libvuq_2.9/parameters.h"
#include "libzwutils_2.7/inputnames.h"
#include "libzwutils_2.7/outputs.h"
#include "merzoq.h"
#include "parametervalues/calibrationparameter.h"
#include "parametervalues/choice.h"
#include "qorapp.h"
#include "text/text.h"

using qorlog::fail;
using qorlog::logInfo;

namespace jvdrspeffimg {
namespace {

/// The first numbers of a list; more don't matter.
template <std::size_t count>
std::array<double, count> getParNumbers(const std::string& parameter) {
    const std::string text = qorapp::getParString(parameter);
    std::vector<double> values;
    merzoq::listStringsToDoubles(text, values);
    // For erange, "10 20 30" gives 10 and 20, while "10" alone fails.
    if (values.size() < count)
        fail("parameter " + parameter + " needs " + std::to_string(count) + " numbers, not \"" +
             text + "\"");
    std::array<double, count> numbers;
    std::copy_n(values.begin(), count, numbers.begin());
    return numbers;
}

void getEnergyRange(Par& par) {
    const auto [emin, emax] = getParNumbers<2>("erange");
    // Negated so that a NaN fails as well. Equal energies are allowed.
    if (!(emin <= emax)) fail("parameter erange needs the lower energy first");
    par.emin = emin;
    par.emax = emax;
}

Baffle getBaffle() {
    const auto [x, y, radius1, height1, radius2, height2] = getParNumbers<6>("baffle");
    // The order of the six numbers is fixed: the position first, then radius and height of one
    // aperture and of the other.
    return {x, y, {{{radius1, height1}, {radius2, height2}}}};
}

void getOutputs(Par& par) {
    const std::string root = qorapp::getParString("outfile");
    // Both names come from one root: "burst" leads to burst.arf and burst.rsp. They are NONE
    // together, so that doresponse() needs to look at just one of them.
    par.arffile = text::isNone(root) ? "NONE" : zwutils::madeUpName(root + ".arf");
    par.rspfile = text::isNone(root) ? "NONE" : zwutils::madeUpName(root + ".rsp");
}

void findCalibrationFiles(Par& par) {
    // The file is both input and result: what the user gave goes in, and the name to read comes
    // out.
    const auto find = [&par](const char* parameter, std::string& file, const char* fileType,
                             const std::string& instrument, const char* codeName) {
        file = parametervalues::resolveParameter(parameter, file,
                                                 {.fileType = fileType,
                                                  .instrument = instrument,
                                                  .codeName = codeName,
                                                  .telescope = par.telescop});
    };
    find("qefile", par.qefile, "quantum efficiency", par.instrume, "QE");
    // Looked up under GEN, not under the instrument as the others are.
    find("vigfile", par.vigfile, "vignetting coefficients", "GEN", "VIGNCOEF");
    // Only a notice: the tool goes on, and numlayers() then gives a single layer.
    if (text::isNone(par.qefile))
        logInfo(2) << "QEFILE=NONE is a diagnostic mode because the QE map and LSF file are a "
                      "matched set"
                   << std::endl;
    find("rmffile", par.rmffile, "response matrix", par.instrume, "RMF_LAYER0");
    // All layers are read, not just the extension that the database names.
    par.rmffile = zwutils::inputPath(par.rmffile);
    // Whoever asks for the parameter from now on gets the path that is really read.
    vuq::set("rmffile", par.rmffile);
    find("onaxisffile", par.onaxisffile, "fine grid effective area", par.instrume, "EFFAREAFNE");
    find("onaxiscfile", par.onaxiscfile, "coarse grid effective area", par.instrume, "EFFAREACRS");
}

}  // namespace

bool Par::doflatfield() const { return !text::isNone(outflatfile); }
bool Par::doresponse() const { return !text::isNone(arffile); }
// Without a response there are no traced directions to which regions could belong.
bool Par::doregions() const { return doresponse() && !text::isNone(regionfile); }
bool Par::isEfficiencyMap() const {
    return parametervalues::choiceOf("outmaptype", outmaptype, {"EFFICIENCY", "EXPOSURE"},
                                     "EXPOSURE") == "EFFICIENCY";
}
// Without efficiencies nothing tells how the photons are shared among the layers, so only
// RMF_LAYER0 is used.
int Par::numlayers() const { return text::isNone(qefile) ? 1 : merzoq::jvdLayers; }

Par getPar() {
    Par par;
    par.telescop = qorapp::getParString("telescop");
    par.instrume = qorapp::getParString("instrume");
    getEnergyRange(par);
    par.dattfile = qorapp::getParString("dattfile");
    par.filtoffsetfile = qorapp::getParString("filtoffsetfile");
    par.emapfile = qorapp::getParString("emapfile");
    par.qefile = qorapp::getParString("qefile");
    par.rmffile = qorapp::getParString("rmffile");
    par.onaxisffile = qorapp::getParString("onaxisffile");
    par.onaxiscfile = qorapp::getParString("onaxiscfile");
    par.vigfile = qorapp::getParString("vigfile");
    par.outflatfile = qorapp::getParString("outflatfile");
    par.outmaptype = qorapp::getParString("outmaptype");
    par.stopsys = qorapp::getParString("stopsys");
    getOutputs(par);
    par.regionfile = qorapp::getParString("regionfile");
    par.vmqevtfile = qorapp::getParString("vmqevtfile");
    par.minphoton = qorapp::getParInt("minphoton");
    par.sampling = qorapp::getParInt("sampling");
    // Checked at once, before any file is looked up.
    if (par.sampling < 1) fail("parameter sampling must be 1 or more");
    par.baffle = getBaffle();
    // Must follow the reading of all file parameters, which it replaces in place.
    findCalibrationFiles(par);
    if (!par.doflatfield() && !par.doresponse())
        fail("Both OUTFLATFILE and OUTFILE are set to NONE; exiting");
    return par;
}

}  // namespace jvdrspeffimg
