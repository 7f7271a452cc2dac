#include "parameters.h"

#include "qorapp.h"
#include "report.h"

using qorapp::getParBool;
using qorapp::getParDouble;
using qorapp::getParInt;
using qorapp::getParString;

namespace {

/// The parameters in the order in which they are asked for.
void read(qorgainfit::Par& par) {
    par.infile = getParString("infile");
    par.outfile = getParString("outfile");
    par.linefitfile = getParString("linefitfile");
    par.linetocorrect = getParString("linetocorrect");
    par.energycol = getParString("energycol");
    par.splitcol = getParString("splitcol");
    par.groups.eventCount = getParInt("numevent");
    par.groups.fewest = getParInt("minevent");
    par.gtifile = getParString("gtifile");
    par.groups.gap = getParDouble("gapdt");
    par.groups.overlap = getParDouble("grpoverlap");
    par.startenergy = getParDouble("startenergy");
    par.stopenergy = getParDouble("stopenergy");
    par.extraspread = getParDouble("extraspread");
    par.evchannel = getParDouble("evchannel");
    par.binwidth = getParDouble("binwidth");
    par.broadening = getParDouble("broadening");
    par.gridprofile = getParBool("gridprofile");
    par.fit.fitWidth = getParBool("fitwidth");
    par.spangti = getParBool("spangti");
    par.fit.uncertainties = getParBool("calcerr");
    par.fit.functions = getParBool("writeerrfunc");
    par.fit.readSearch(par.binwidth);
}

}  // namespace

qorgainfit::Par qorgainfit::getPar() {
    Par par;
    read(par);
    if (par.groups.eventCount < 1) fail("numevent parameter must be greater than zero");
    if (par.groups.fewest > par.groups.eventCount) {
        logInfo(2) << " *** minevent should not be larger than numevent; setting minevent=numevent"
                   << std::endl;
        par.groups.fewest = par.groups.eventCount;
    }
    if (!(par.evchannel > 0)) fail("evchannel parameter must be greater than zero");
    if (!(par.binwidth > 0)) fail("binwidth parameter must be greater than zero");
    par.rangegiven = par.startenergy > 0 || par.stopenergy > 0;
    par.fit.check({"nlikeshift", "nlikewidth", "likeshiftfac", "likewidthfac"});
    return par;
}
