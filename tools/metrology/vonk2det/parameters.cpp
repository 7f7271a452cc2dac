/*
 * Fills one Params record from the tool's parameters, putting names into a fixed form on the way:
 * unit and start system in upper case, file names cut down to their paths. Only the imager unit
 * and the presence of a camera file are checked here; the start system and the definitions' names
 * go on as entered, but for case.
 */
#include "parameters.h"

#include "fitscalls/fitscalls.h"
#include "libqorlog_1.0/report.h"
#include "libzwutils_2.7/inputnames.h"
#include "qorapp.h"
#include "qorgen.h"
#include "text/text.h"

using qorlog::fail;
using qorlog::logInfo;
using qorlog::logOut;
using qorlog::logWarning;

namespace vonk2det {

namespace {

std::string imagerUnit() {
    // Upper case comes first, so "jvd2" passes as JVD2; a bare "1" is completed to JVD1.
    std::string unit = qorgen::strtoupper(qorapp::getParString("instrume"));
    if (unit == "1" || unit == "2") unit = "JVD" + unit;
    if (unit != "JVD1" && unit != "JVD2")
        fail("Parameter instrume must specify either JVD1 or JVD2.");
    return unit;
}

std::string fileName(const std::string& parameter, std::string (*pathIn)(const std::string&)) {
    const std::string value = qorapp::getParString(parameter), path = pathIn(value);
    // The name of a table does no harm, but a choice of rows is lost.
    const bool losesChoice = fitscalls::isFiltered(fitscalls::split(value).selection);
    // A path that differs from the value shows that something was cut off: vonk2.fits[1] gives an
    // informative message, vonk2.fits[1][TIME>9] a warning.
    if (path != value)
        (losesChoice ? logWarning(1) : logInfo(2))
            << "Explicit HDU numbers and extended filename syntax ignored (" << parameter << ")."
            << std::endl;
    return path;
}

}  // namespace

bool Params::usevonk1() const { return !text::isNone(infile1name); }
bool Params::usevonk2() const { return !text::isNone(infile2name); }

Params getPar() {
    logOut() << "Started vonk2det." << std::endl;
    Params par;
    par.instrume = imagerUnit();
    par.jvdunit = par.instrume == "JVD1" ? 1 : 2;
    par.vonk1teldef = qorapp::getParString("vonk1teldef");
    par.vonk2teldef = qorapp::getParString("vonk2teldef");
    par.jvdteldef = qorapp::getParString("jvdteldef");
    par.infile1name = fileName("infile1", zwutils::inputPath);
    par.infile2name = fileName("infile2", zwutils::inputPath);
    // Has to follow both names, as usevonk1() and usevonk2() look at them.
    if (!par.usevonk1() && !par.usevonk2())
        fail("At least one of the VONK1 and VONK2 data files must be specified.");
    par.outfilename = fileName("outfile", zwutils::outputPath);
    par.inext = qorapp::getParString("inext");
    par.outext = qorapp::getParString("outext");
    par.flipfactor = qorapp::getParBool("flipsign") ? -1 : 1;
    par.startsys = qorgen::strtoupper(qorapp::getParString("startsys"));
    return par;
}

}  // namespace vonk2det
