/*
 * Collects the tool's settings into one Params and logs the grid of input energies that they
 * describe. The two strings of the grid stay text until the last parameter has been read, and only
 * then become intervals.
 */
#include "parameters.h"

#include "libqorlog_1.0/report.h"
#include "qorapp.h"

using qorlog::logInfo;

namespace zrprmf {
namespace {

void logIntervals(double eminin, const responsematrix::Intervals& intervals) {
    logInfo(2) << "There are " << intervals.dein.size() << " energy intervals, with "
               << intervals.bins << " total energy bins." << std::endl;
    // Each interval begins where the one before it ends, so only the first start is given. From
    // 4500 eV, 2 bins of 1000 eV put the next start at 6500 eV.
    double start = eminin;
    for (size_t i = 0; i < intervals.dein.size(); ++i) {
        logInfo(3) << "For energy interval " << i << std::endl;
        logInfo(3) << "  Minimum input energy = " << start << std::endl;
        logInfo(3) << "  Number of energy bins = " << intervals.nchanin[i] << std::endl;
        logInfo(3) << "  Energy bin size = " << intervals.dein[i] << std::endl;
        start += static_cast<double>(intervals.nchanin[i]) * intervals.dein[i];
    }
}

}  // namespace

Params getPar() {
    // The user is asked in this order.
    Params par;
    par.infile = qorapp::getParString("infile");
    par.outfile = qorapp::getParString("outfile");
    par.rmfparam = qorapp::getParString("rmfparam");
    par.eminin = qorapp::getParDouble("eminin");
    const std::string dein = qorapp::getParString("dein");
    const std::string nchanin = qorapp::getParString("nchanin");
    par.eminout = qorapp::getParDouble("eminout");
    par.deout = qorapp::getParDouble("deout");
    par.nchanout = qorapp::getParInt("nchanout");
    par.rmfthresh = qorapp::getParDouble("rmfthresh");

    // Both strings are needed at once, since an interval takes its bin size from one and its
    // number of bins from the other.
    par.intervals = responsematrix::readIntervals(dein, nchanin);
    logIntervals(par.eminin, par.intervals);
    return par;
}

}  // namespace zrprmf
