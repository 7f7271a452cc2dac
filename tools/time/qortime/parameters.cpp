/*
 * Collects the tool's parameters into one Par and rejects settings with which it could not work.
 * Values are taken over as they are entered, except that the interpolation name becomes a number
 * and the pair of interval columns is put in upper case and split.
 */
#include "parameters.h"

#include "libqorlog_1.0/report.h"
#include "libzwutils_2.7/itemlist.h"
#include "qorapp.h"
#include "qorgen.h"
#include "qormath.h"

using qorlog::fail;

namespace qortimelib {
namespace {

// Exactly two names must come out of the list: "START,STOP" gives gtistart START and gtistop STOP,
// while one name or three end the run.
void splitColumns(const std::string& list, Par& par) {
    int status = 0;
    const std::vector<std::string> columns = zwutils::itemsOf(list, ',', status);
    if (columns.size() != 2)
        fail("invalid value for gticolumns parameter; expect two values separated by a comma");
    par.gtistart = columns[0];
    par.gtistop = columns[1];
}

}  // namespace

Par getPar() {
    // The user is asked in this order.
    Par par;
    par.infile = qorapp::getParString("infile");
    par.outfile = qorapp::getParString("outfile");
    par.timfile = qorapp::getParString("timfile");
    par.lookupfile = qorapp::getParString("lookupfile");
    par.coldeffile = qorapp::getParString("coldeffile");
    par.delayfile = qorapp::getParString("delayfile");
    par.offsetfile = qorapp::getParString("offsetfile");
    par.leapsecfile = qorapp::getParString("leapsecfile");
    par.timecol = qorapp::getParString("timecol");
    par.calctime = qorapp::getParBool("calctime");
    par.calcutc = qorapp::getParBool("calcutc");
    par.writekeys = qorapp::getParBool("writekeys");
    par.interp = qormath::interpolation_type(qorapp::getParString("interp"));
    splitColumns(qorgen::strtoupper(qorapp::getParString("gticolumns")), par);
    // Either task alone is enough; only with both switched off is the run refused.
    if (!par.calctime && !par.calcutc) fail("calctime and calcutc both false; nothing to do!");
    return par;
}

}  // namespace qortimelib
