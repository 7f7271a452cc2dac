/*
 * Reads the tool's parameters by name into one Par, then checks the grouping, the channel and bin
 * widths and the fit settings before handing it out.
 */
#include "parameters.h"

#include "libqorlog_1.0/report.h"
#include "qorapp.h"

using qorapp::getParBool;
using qorapp::getParDouble;
using qorapp::getParString;
using qorlog::fail;

namespace {

/// The parameters in the order in which they are asked for.
void read(qorgainfit::Par& par) {
    par.infile = getParString("infile");
    par.outfile = getParString("outfile");
    par.linefitfile = getParString("linefitfile");
    par.linetocorrect = getParString("linetocorrect");
    par.energycol = getParString("energycol");
    par.splitcol = getParString("splitcol");
    par.readGroups();
    par.evchannel = getParDouble("evchannel");
    par.binwidth = getParDouble("binwidth");
    par.broadening = getParDouble("broadening");
    par.gridprofile = getParBool("gridprofile");
    par.fit.fitWidth = getParBool("fitwidth");
    par.spangti = getParBool("spangti");
    par.fit.uncertainties = getParBool("calcerr");
    par.fit.functions = getParBool("writeerrfunc");
    // Needs binwidth, so it has to stay after the line that reads it.
    par.fit.readSearch(par.binwidth);
}

}  // namespace

qorgainfit::Par qorgainfit::getPar() {
    Par par;
    read(par);
    par.checkGroups(" *** ");
    // The negated comparison also rejects NaN, which a plain test for values up to zero would let
    // through. doWork divides by evchannel.
    if (!(par.evchannel > 0)) fail("evchannel parameter must be greater than zero");
    if (!(par.binwidth > 0)) fail("binwidth parameter must be greater than zero");
    par.fit.check({"nlikeshift", "nlikewidth", "likeshiftfac", "likewidthfac"});
    return par;
}
