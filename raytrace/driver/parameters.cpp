/*
 * Reads the user's parameters into Param and turns them into the checked values and switches that
 * the run uses. getPar drives it: the raw values are read first, then the source and outputs are
 * checked, switches and number lists are derived, and the calibration files are looked up and
 * given their extensions. The steps work on the same Param and some overwrite its text fields, so
 * a later step sees what an earlier one left there.
 */
#include "parameters.h"

#include <cstdlib>

#include "libqorlog_1.0/report.h"
#include "libzwutils_2.7/inputnames.h"
#include "mirrortools/calibrationlookup.h"
#include "model/utilities.h"
#include "parametervalues/numberlist.h"
#include "qorapp.h"
#include "text/text.h"
#include "zwapprun/zwapprun.h"

using model::isGiven, model::Param;
using qorlog::fail;
using qorlog::logInfo;
using qorlog::logOut;
using qorlog::logWarning;

namespace {

using qorapp::getParBool;
using qorapp::getParDouble;
using qorapp::getParInt;
using qorapp::getParString;

/// In the order in which the user is asked.
void readParameters(Param& param) {
    // Nothing is checked here. Lists such as offaxis, roll and psfpars stay text until a later
    // step parses them.
    param.m_mirrorfile = getParString("mirrorfile");
    param.m_obstructfile = getParString("obstructfile");
    param.m_frontreffile = getParString("frontreffile");
    param.m_backreffile = getParString("backreffile");
    param.m_pcolreffile = getParString("pcolreffile");
    param.m_scatterfile = getParString("scatterfile");
    param.m_numphoton = getParInt("numphoton");
    param.m_energy = getParString("energy");
    param.m_seed = getParInt("seed");
    param.m_misalign = getParString("misalign");
    param.m_transmode = getParString("transmode");
    param.m_scattermode = getParString("scattermode");
    param.m_source = getParString("source");
    param.m_betapars = getParString("betapars");
    param.m_flatradius = getParDouble("flatradius");
    param.m_psrcfile = getParString("psrcfile");
    param.m_diagpars = getParString("diagpars");
    param.m_offaxis = getParString("offaxis");
    param.m_roll = getParString("roll");
    param.m_annulus = getParString("annulus");
    param.m_rectangle = getParString("rectangle");
    param.m_outeafile = getParString("outeafile");
    param.m_outpsffile = getParString("outpsffile");
    param.m_psfpars = getParString("psfpars");
    param.m_resultsplanez = getParDouble("resultsplanez");
    param.m_resplaneonly = getParBool("resplaneonly");
    param.m_outphistfile = getParString("outphistfile");
    param.m_phisttype = getParString("phisttype");
    param.m_externobjects = getParString("externobjects");
    param.m_fastmode = getParString("fastmode");
    param.m_telescop = getParString("telescop");
    param.m_instrume = getParString("instrume");
    param.m_validdate = getParString("validdate");
    param.m_validtime = getParString("validtime");
}

// The position in the list is the enum value, so the names must keep the order of sourceTypes_e,
// which has to start at 0 with POINT. "BetaModel" matches index 2, as case is ignored. There is no
// return after fail, so this relies on fail not coming back.
model::sourceTypes_e sourceType(const std::string& name) {
    const char* const names[] = {"point",      "flatcircle",  "betamodel",
                                 "photonlist", "groundmodel", "diagnosticmode"};
    for (int type = model::POINT; type <= model::DIAGNOSTICMODE; ++type)
        if (text::isEqualNoCase(name, names[type])) return static_cast<model::sourceTypes_e>(type);
    fail("'" + name + "' is no source model");
}

// Rejects a run without outputs, then applies the stricter rules for sources that read their
// photons from a file. The other source types leave at the early return with their outputs
// unchanged.
void checkSource(Param& param) {
    param.m_sourceType = sourceType(param.m_source);
    if (!isGiven(param.m_outeafile) && !isGiven(param.m_outpsffile) &&
        !isGiven(param.m_outphistfile))
        fail("You must specify at least one output file");
    if (param.m_sourceType != model::PHOTONLIST && param.m_sourceType != model::GROUNDMODEL) return;
    if (!isGiven(param.m_psrcfile))
        fail("A photon source file must be provided in the 'psrcfile' parameter.");
    if (!isGiven(param.m_outphistfile))
        fail("Photons from a file give no other output than the photon history, in 'outphistfile'");
    // Both names are reset to "NONE" in Param itself, so that the later steps treat these outputs
    // as not requested. The warning appears only for a name the user had given.
    for (std::string* output : {&param.m_outeafile, &param.m_outpsffile}) {
        if (isGiven(*output))
            logWarning(1) << "Photons from a file give only the photon history: " << *output
                          << " isn't written" << std::endl;
        *output = "NONE";
    }
}

// Derives the flags from the text parameters, so that later code needn't compare strings. Each
// comparison ignores case.
void setSwitches(Param& param) {
    param.m_doPcolRefl = isGiven(param.m_pcolreffile);
    param.m_writeHistory = isGiven(param.m_outphistfile);
    param.m_fullHistory = text::isEqualNoCase(param.m_phisttype, "full");

    // "all" switches on both the top and the bottom objects, "top" or "bottom" just the one, and
    // "none" neither.
    const bool all = text::isEqualNoCase(param.m_externobjects, "all");
    param.m_doExtObjects = !text::isNone(param.m_externobjects);
    param.m_doTopExtObjects = all || text::isEqualNoCase(param.m_externobjects, "top");
    param.m_doBottomExtObjects = all || text::isEqualNoCase(param.m_externobjects, "bottom");

    // At most one of the two flags can be set; "no" leaves both false, and any other word ends the
    // run.
    param.m_fastMode = text::isEqualNoCase(param.m_fastmode, "yes");
    param.m_superFastMode = text::isEqualNoCase(param.m_fastmode, "super");
    if (!param.m_fastMode && !param.m_superFastMode && !text::isEqualNoCase(param.m_fastmode, "no"))
        fail("A value of 'yes' or 'no' must be entered for the param fastmode");
    if (param.m_superFastMode)
        logWarning(1) << "With fastmode=super no reflected photon reaches the focal plane: all "
                         "effective areas are 0."
                      << std::endl;
}

void readLists(Param& param) {
    parametervalues::listStringsToDoubles(param.m_offaxis, param.m_offaxisVec);
    parametervalues::listStringsToDoubles(param.m_roll, param.m_rollVec);
    // The limit is 90 degrees * 60 arcmin = 5400, which is itself refused. Written as a negated
    // "less than", the test also refuses NaN.
    for (const double angle : param.m_offaxisVec)
        if (!(angle < 5400)) fail("Offaxis angles must be less than 90 degrees (5400 arcmin).");
}

// Without a PSF output, psfpars isn't even parsed, so its content can't stop the run. This has to
// follow checkSource, which may have withdrawn that output. For "1 10 0.5" the result is an image
// file with 10 radii in steps of 0.5; for "2 10 0.5" it is an EEF file. Values after the third are
// ignored.
void readPSFParameters(Param& param) {
    if (!isGiven(param.m_outpsffile)) return;
    model::vector1Ddbl values;
    parametervalues::listStringsToDoubles(param.m_psfpars, values);
    if (values.size() < 3 || values[1] < 0 || !(values[2] > 0))
        fail(
            "The 'psfpars' parameter needs the type of file, a number of radii that isn't negative "
            "and a positive step");
    const int type = values[0];
    if (type != 1 && type != 2)
        fail(
            "Only values of 1 (for PSf image file) and 2 (for EEF file) are supported for the "
            "first value of the 'psfpars' parameter");
    param.m_psf = {type == 1, long(values[1]), values[2]};
}

// Replaces each file parameter with the name that resolveLogged finds for it. Lookup holds a
// reference to the field in Param, so assigning to file in the loop changes Param directly, even
// though the loop variable is const.
void findCalibrationFiles(Param& param) {
    struct Lookup {
        const char *parameter, *fileType, *codeName;
        std::string& file;
    };
    std::vector<Lookup> lookups{
        {"mirrorfile", "mirror", "MIRROR", param.m_mirrorfile},
        {"obstructfile", "obstruction", "OBSTRUCT", param.m_obstructfile},
        {"frontreffile", "front reflectivity", "REFLECT-TRANS", param.m_frontreffile},
        {"backreffile", "back reflectivity", "BACKSIDE-REFLECT", param.m_backreffile},
        {"pcolreffile", "precollimator reflectivity", "COLLIMATOR-REFLECT", param.m_pcolreffile}};
    // The scattering file matters only with a scatter mode; otherwise its parameter is left as the
    // user typed it.
    if (!text::isNone(param.m_scattermode))
        lookups.push_back(
            {"scatterfile", "scattering", "SEGMENT1-SCATTERING", param.m_scatterfile});
    for (const auto& [parameter, fileType, codeName, file] : lookups)
        file = mirrortools::resolveLogged(parameter, file,
                                          {.fileType = fileType,
                                           .instrument = param.m_instrume,
                                           .codeName = codeName,
                                           .telescope = param.m_telescop});
}

// Appends the default extension to names that don't select one: "tel.fits" becomes
// "tel.fits[MIRROR]" for the mirror file. A name with its own selection is kept, and a file that
// isn't given is skipped, so that no extension is attached to a placeholder. The front
// reflectivity file is the one addressed by number instead of by name.
void completeExtensions(Param& param) {
    const struct {
        const char *kind, *extension;
        std::string& file;
    } inputs[] = {{"mirror", "MIRROR", param.m_mirrorfile},
                  {"obstruction", "OBSTRUCT", param.m_obstructfile},
                  {"front reflectivity", "1", param.m_frontreffile},
                  {"back reflectivity", "REFPROBBACK", param.m_backreffile},
                  {"precollimator reflectivity", "REFPROBPCOL", param.m_pcolreffile}};
    for (const auto& [kind, extension, file] : inputs) {
        if (!isGiven(file) || !zwutils::inputSelection(file).empty()) continue;
        const std::string which = std::string(extension) == "1"
                                      ? "first extension"
                                      : "extension '" + std::string(extension) + "'";
        logInfo(2) << "An extension wasn't provided for the " << kind
                   << " file.  Manually assigning " << which << std::endl;
        file += "[" + std::string(extension) + "]";
    }
}

}  // namespace

// Order matters here: checkSource can withdraw outputs that readPSFParameters then tests, and
// completeExtensions must see the names that findCalibrationFiles has resolved.
void getPar(Param& param, model::Photons& photons) {
    readParameters(param);
    if (param.m_numphoton == 0) fail("There must be photons to trace: 'numphoton' is 0");
    // A negative number also asks for more progress messages.
    if (param.m_numphoton < 0) photons.m_reportInterval = 1000;
    // From here on the count is positive: -5000 traces 5000 photons and sets the report interval
    // to 1000.
    param.m_numphoton = std::abs(param.m_numphoton);
    for (const char* line :
         {"************************************", "         START VMQRAYTRACE          ",
          "************************************"})
        logOut() << line << std::endl;
    checkSource(param);
    setSwitches(param);
    readLists(param);
    readPSFParameters(param);
    findCalibrationFiles(param);
    writeParametersToLog();
    completeExtensions(param);
}
