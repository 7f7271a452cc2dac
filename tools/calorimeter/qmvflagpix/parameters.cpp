/*
 * Reads the tool's parameters into a Par: first the general ones, then for each check its switch
 * and, if that is on, the parameters that belong to it. A value that can't be had for a check
 * marks that check as incomplete instead of ending the run at once. Only when all checks have been
 * read does an incomplete one make the run fail.
 */
#include "parameters.h"

#include "libqorlog_1.0/report.h"
#include "qorapp.h"
#include "qorgen.h"

using qorapp::getParBool;
using qorapp::getParDouble;
using qorapp::getParInt_warn;
using qorapp::getParString;
using qorapp::getParString_warn;
using qorlog::fail;
using qorlog::logInfo;

namespace qmvflagpix {
namespace {

// Case doesn't matter: zjp-b becomes ZJP-B and gives B. fail must not return, as there is no
// character to give back after it.
char boardOf(const std::string& antzjp) {
    const std::string board = qorgen::strtoupper(antzjp);
    if (board == "A" || board == "ZJPA" || board == "ZJP-A") return 'A';
    if (board == "B" || board == "ZJPB" || board == "ZJP-B") return 'B';
    fail("invalid value for antzjp parameter; should be A or B");
}

// The state of one check while its parameters are read. The calls ending in _warn get complete by
// reference; a check that is off reads nothing more and so stays complete.
struct Check {
    bool on = false, complete = true;

    void log(const char* name) const {
        if (on) logInfo(2) << "flagging " << name << ": " << (complete ? "YES" : "NO") << std::endl;
    }
};

Check readAntico(Par& par) {
    // One assignment sets both par.calcant and check.on, while complete keeps its default, true.
    // The other readers begin in the same way.
    Check check{par.calcant = getParBool("calcant")};
    if (!check.on) return check;
    par.antdtpre = getParString_warn("antdtpre", check.complete);
    par.antdtfol = getParString_warn("antdtfol", check.complete);
    par.antswitch = getParInt_warn("antswitch", check.complete);
    par.antphathr = getParInt_warn("antphathr", check.complete);
    par.antdurthr = getParInt_warn("antdurthr", check.complete);
    return check;
}

Check readRecoil(Par& par) {
    Check check{par.calcctrec = getParBool("calcctrec")};
    if (check.on) par.ctrecdt = getParString_warn("ctrecdt", check.complete);
    return check;
}

Check readElectrical(Par& par) {
    Check check{par.calcctel = getParBool("calcctel")};
    if (!check.on) return check;
    par.pixdeffile = getParString_warn("pixdeffile", check.complete);
    par.cteldt = getParString_warn("cteldt", check.complete);
    par.ctelnear = getParInt_warn("ctelnear", check.complete);
    return check;
}

Check readSecondElectrical(Par& par) {
    Check check{par.calcctel2 = getParBool("calcctel2")};
    if (!check.on) return check;
    // Both electrical checks use this one parameter. It is read here as well because the first
    // check may be off; with both on, the second reading replaces the first.
    par.pixdeffile = getParString_warn("pixdeffile", check.complete);
    par.cteldt2 = getParString_warn("cteldt2", check.complete);
    par.ctelnear2 = getParInt_warn("ctelnear2", check.complete);
    return check;
}

Check readSource(Par& par) {
    Check check{par.calczdq = getParBool("calczdq")};
    if (!check.on) return check;
    par.zdqdt = getParString_warn("zdqdt", check.complete);
    par.inzdqgti = getParString_warn("inzdqgti", check.complete);
    return check;
}

Check readProximity(Par& par) {
    Check check{par.calcprox = getParBool("calcprox")};
    if (check.on) par.proxdt = getParString_warn("proxdt", check.complete);
    return check;
}

/// The checks in the order in which their parameters are asked for.
void readChecks(Par& par) {
    // The order of these calls is the order of the questions, so they can't be moved freely.
    const Check antico = readAntico(par);
    const Check recoil = readRecoil(par);
    const Check electrical = readElectrical(par);
    const Check secondElectrical = readSecondElectrical(par);
    const Check source = readSource(par);
    antico.log("Antico");
    recoil.log("Recoil CT");
    const Check proximity = readProximity(par);
    electrical.log("Electrical CT");
    secondElectrical.log("Electrical CT 2");
    source.log("ZDQ");
    // Waits until all six are read, so that a single run brings up the problems of every check and
    // not just of the first.
    for (const Check& check : {antico, recoil, proximity, electrical, secondElectrical, source})
        if (!check.complete) fail("bad parameter values for some operations");
}

}  // namespace

Par getPar() {
    Par par;
    par.infile = getParString("infile");
    par.inantfile = getParString("inantfile");
    par.outfile = getParString("outfile");
    par.dtflag = getParBool("dtflag");
    par.ckrisetime = getParBool("ckrisetime");
    par.resetflags = getParBool("resetflags");
    // A wrong board fails here, before any check's parameters are asked for.
    par.antzjp = boardOf(getParString("antzjp"));
    par.antshift = getParString("antshift");
    par.gtifile = getParString("gtifile");
    par.kalow = getParDouble("kalow");
    par.kahigh = getParDouble("kahigh");
    par.kbeta = getParDouble("kbeta");
    readChecks(par);
    return par;
}

}  // namespace qmvflagpix
