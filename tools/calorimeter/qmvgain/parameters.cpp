/*
 * Reads the tool's parameters into a Par and rejects values that can be judged without opening a
 * file. getPar first lets read ask for everything, then checks the method, the temperature index,
 * the groups and the fit. Limits that depend on the gain file, and the sign of ntemp, are left to
 * the tool's initialization.
 */
#include "parameters.h"

#include "libqorlog_1.0/report.h"
#include "qorapp.h"
#include "qorgen.h"

using qorapp::getParBool;
using qorapp::getParDouble;
using qorapp::getParInt;
using qorapp::getParString;
using qorlog::fail;

namespace {

std::string upperCase(const char* parameter) { return qorgen::strtoupper(getParString(parameter)); }

// The results are indices of coefficients, not places in the list of letters, so L gives 3. There
// is no return after fail, which therefore must not come back.
int gainCoefficientIndex(const std::string& value) {
    if (value == "H") return 0;
    if (value == "M") return 1;
    if (value == "L") return 3;
    fail("invalid value of gaincoeff parameter (" + value + "); must be H, M, or L");
}

void checkMethod(const std::string& method) {
    if (method != "CAL-PIX" && method != "ZDQ" && method != "FE55")
        fail("invalid value of calmethod parameter (" + method +
             "); must be CAL-PIX, ZDQ, or FE55");
}

/// The parameters in the order in which they are asked for.
void read(qmvgain::Par& par) {
    par.infile = getParString("infile");
    par.outfile = getParString("outfile");
    par.gainfile = getParString("gainfile");
    par.tempidx = getParInt("tempidx");
    // Kept as text and converted only further down, so that a wrong letter doesn't stop the
    // questions in between.
    const std::string gainCoefficients = upperCase("gaincoeff");
    par.linefitfile = getParString("linefitfile");
    // Keeps its case, unlike gaincoeff and calmethod, which are compared with capitals.
    par.linetocorrect = getParString("linetocorrect");
    par.itypecol = getParString("itypecol");
    par.ntemp = getParInt("ntemp");
    par.readGroups();
    par.pxphaoffset = getParDouble("pxphaoffset");
    par.broadening = getParDouble("broadening");
    par.gridprofile = getParBool("gridprofile");
    par.fit.fitWidth = getParBool("fitwidth");
    par.spangti = getParBool("spangti");
    par.ckrisetime = getParBool("ckrisetime");
    par.fit.uncertainties = getParBool("calcerr");
    par.fit.functions = getParBool("writeerrfunc");
    par.extrap = getParBool("extrap");
    par.fit.readSearch(1);
    par.gaincoeffidx = gainCoefficientIndex(gainCoefficients);
    par.calmethod = upperCase("calmethod");
    par.usemp = getParBool("usemp");
    par.ckant = getParBool("ckant");
    par.ckctrec = getParBool("ckctrec");
    par.ckctel = getParBool("ckctel");
}

}  // namespace

qmvgain::Par qmvgain::getPar() {
    Par par;
    read(par);
    checkMethod(par.calmethod);
    // The upper limit is known only once the gain file is loaded.
    if (par.tempidx < 1) fail("tempidx parameter must be greater than zero");
    par.checkGroups("");
    // Written as a negation so that NaN fails too.
    if (!(par.fit.averageRadius > 0)) fail("avgwinrad should be greater than 0.");
    par.fit.check({"nerrshift", "nerrwidth", "shifterrfac", "widtherrfac"});
    return par;
}
