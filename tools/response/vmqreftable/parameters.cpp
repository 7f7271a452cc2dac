/*
 * Reads the run's parameters and completes the names of its calibration files. All values are read
 * in one go, an unusable extension name is rejected, and then the three calibration files are
 * looked up. Extensions are appended to those names last, since the lookup has to get the names as
 * they were given.
 */
#include "parameters.h"

#include "libqorlog_1.0/report.h"
#include "libzwutils_2.7/inputnames.h"
#include "mirrortools/calibrationlookup.h"
#include "qorapp.h"
#include "text/text.h"
#include "zwapprun/zwapprun.h"

using mirrortools::resolveLogged;
using qorlog::fail;
using qorlog::logDebug;
using qorlog::logInfo;

namespace vmqreftable {
namespace {

// The atomic data are looked up without regard to the mission, the scattering factors by telescope
// and atmsctng, the mirror by telescope and instrument. Those parameters must have been read
// before.
void findCalibrationFiles(Param& param) {
    param.m_atomicfile = resolveLogged("atomicfile", param.m_atomicfile,
                                       {.fileType = "atomic data",
                                        .instrument = "INS",
                                        .codeName = "ATOMDATA",
                                        .telescope = "GEN"});
    param.m_atmscafile = resolveLogged("atmscafile", param.m_atmscafile,
                                       {.fileType = "atomic scattering",
                                        .instrument = "GEN",
                                        .codeName = "SFATOM",
                                        .expression = "ATMSCTNG.eq." + param.m_atmsctng,
                                        .telescope = param.m_telescop});
    param.m_mirrorfile = resolveLogged("mirrorfile", param.m_mirrorfile,
                                       {.fileType = "mirror",
                                        .instrument = param.m_instrume,
                                        .codeName = "SURFACE",
                                        .telescope = param.m_telescop});
}

// A name that already selects a part of the file stays as it is; otherwise mirror.fits becomes
// mirror.fits[SURFACE], which CFITSIO opens at that table.
void addExtension(std::string& file, const std::string& extension, const std::string& message) {
    if (!zwutils::inputSelection(file).empty()) return;
    logInfo(2) << "An extension wasn't provided for the " << message << std::endl;
    file += "[" + extension + "]";
}

/// The output's other table has a fixed name, and readers find both by theirs.
void checkExtensionName(const std::string& name) {
    // An empty name gives npos as well as one of blanks alone.
    if (name.find_first_not_of(' ') == name.npos)
        fail("The outext parameter must name the reflectivity extension");
    // Case is ignored, so mass_absorption is refused too.
    if (text::isEqualNoCase(name, "MASS_ABSORPTION"))
        fail("The outext parameter can't be " + name +
             ", the name of the extension with the mass absorption coefficients");
}

}  // namespace

// Braces evaluate from left to right and designators have to follow the order of Param's members,
// so moving a member there also changes the order of the prompts.
void getPar(Param& param) {
    const auto text = qorapp::getParString;
    // The user is prompted in this order.
    param = {.m_telescop = text("telescop"),
             .m_instrume = text("instrume"),
             .m_atomicfile = text("atomicfile"),
             .m_atmscafile = text("atmscafile"),
             .m_atmsctng = text("atmsctng"),
             .m_energyfile = text("energyfile"),
             .m_anglefile = text("anglefile"),
             .m_mirrorfile = text("mirrorfile"),
             .m_outfile = text("outfile"),
             .m_outext = text("outext"),
             .m_roughmodel = text("roughmodel"),
             .m_roughkey = text("roughkey"),
             .m_validdate = text("validdate"),
             .m_validtime = text("validtime"),
             .m_desc = text("desc")};
    // Checked before the lookups, so a bad name ends the run early.
    checkExtensionName(param.m_outext);
    findCalibrationFiles(param);
    writeParametersToLog();

    addExtension(param.m_mirrorfile, "SURFACE",
                 "mirror file.  Manually assigning extension 'SURFACE'");
    addExtension(param.m_atomicfile, "ATOMDATA",
                 "atomic data file.  Manually assigning the extension 'ATOMDATA'");
    // Here the extension isn't fixed: atmsctng both narrowed the lookup and names the table.
    addExtension(param.m_atmscafile, param.m_atmsctng,
                 "atomic scattering file.  Manually assigning the extension '" + param.m_atmsctng +
                     "', from the 'atmsctng' parameter");
    logDebug() << "param.m_atomicfile = " << param.m_atomicfile << std::endl;
    logDebug() << "param.m_atmscafile = " << param.m_atmscafile << std::endl;
    logDebug() << "param.m_mirrorfile = " << param.m_mirrorfile << std::endl;
}

}  // namespace vmqreftable
