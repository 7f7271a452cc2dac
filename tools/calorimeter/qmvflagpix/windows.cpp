/*
 * Settles the time windows in two passes over one table of sources. First, a number given in a
 * needed parameter goes straight into its window. Then, if the parameters named a delta-time file,
 * that file is loaded for the DATE-OBS and TSTART of the events and supplies the needed windows
 * that are still negative. Each source refers into the parameters and into the result being built,
 * so both passes write in place.
 */
#include "windows.h"

#include <sstream>

#include "deltatimes/deltatimes.h"
#include "libqorlog_1.0/report.h"
#include "libvuq_2.9/parameters.h"

using qorlog::fail;
using qorlog::logInfo;

namespace qmvflagpix {
namespace {

using qorqmv::qmvdt::QMVTimeIntervals;

struct Source {
    const char* parameter;
    bool needed;
    const std::string& text;
    double& value;
    double QMVTimeIntervals::* inFile;  ///< null when the file hasn't it
};

void getdtpar(const Source& source, deltatimes::DeltaTimeFile& file) {
    const auto number = file.numberIn(source.text);
    if (!number) return;
    // Written as a negated comparison so that NaN is refused along with negative numbers. Zero is
    // accepted, and it counts as settled in takeFromFile.
    if (!(*number >= 0)) fail("Parameter value cannot be negative");
    source.value = *number;
}

void takeFromFile(const Source& source, const QMVTimeIntervals& intervals,
                  const deltatimes::DeltaTimeFile& file) {
    // A value of zero or more came from the parameter itself and wins over the file. With antdtpre
    // given as 0.002 and proxdt naming the file, antdtpre stays 0.002 and proxdt, still -1, is
    // looked up.
    if (!source.needed || source.value >= 0) return;
    if (!source.inFile)
        fail("flagging 2nd electrical cross-talk, but CTEL2DT column missing from QUIRN file");
    source.value = file.require(intervals.*source.inFile, source.parameter);
    // The stream's default format keeps six significant digits, so a window of 0.00123456789 is
    // stored in the parameter as 0.00123457, while the window itself keeps full precision.
    std::ostringstream text;
    text << source.value;
    vuq::set(source.parameter, text.str());
}

void log(const Windows& windows) {
    logInfo(2) << std::endl;
    logInfo(2) << "Delta-time constants: " << std::endl;
    logInfo(2) << "  antdtpre = " << windows.antdtpre << std::endl;
    logInfo(2) << "  antdtfol = " << windows.antdtfol << std::endl;
    logInfo(2) << "  proxdt =   " << windows.proxdt << std::endl;
    logInfo(2) << "  ctrecdt =  " << windows.ctrecdt << std::endl;
    logInfo(2) << "  cteldt =   " << windows.cteldt << std::endl;
    logInfo(2) << "  cteldt2 =  " << windows.cteldt2 << std::endl;
    logInfo(2) << "  zdqdt =    " << windows.zdqdt << std::endl;
    logInfo(2) << "  antshift = " << windows.antshift << std::endl;
    logInfo(2) << std::endl;
}

}  // namespace

Windows settleWindows(const Par& par, qorfits::FilePtr events) {
    using Intervals = QMVTimeIntervals;
    Windows windows;
    const Source sources[] = {
        {"antdtpre", par.calcant, par.antdtpre, windows.antdtpre, &Intervals::anticoBefore},
        {"antdtfol", par.calcant, par.antdtfol, windows.antdtfol, &Intervals::anticoAfter},
        {"proxdt", par.calcprox, par.proxdt, windows.proxdt, &Intervals::proximity},
        {"ctrecdt", par.calcctrec, par.ctrecdt, windows.ctrecdt, &Intervals::recoil},
        {"cteldt", par.calcctel, par.cteldt, windows.cteldt, &Intervals::electrical},
        {"cteldt2", par.calcctel2, par.cteldt2, windows.cteldt2, nullptr},
        {"zdqdt", par.calczdq, par.zdqdt, windows.zdqdt, &Intervals::sourceAfterglow},
        {"antshift", par.calcant, par.antshift, windows.antshift,
         par.antzjp == 'A' ? &Intervals::anticoShiftA : &Intervals::anticoShiftB},
    };
    // One object sees the text of each needed parameter before isNamed is asked, so the loop below
    // has to finish first.
    deltatimes::DeltaTimeFile file("Parameter filenames must be the same");
    for (const Source& source : sources)
        if (source.needed) getdtpar(source, file);
    if (file.isNamed()) {
        logInfo(2) << "Loading delta-time FITS file" << std::endl;
        const Intervals intervals = file.load(events, qorfits::getKeyValStr(events, "DATE-OBS"),
                                              qorfits::getKeyValDbl(events, "TSTART"));
        for (const Source& source : sources) takeFromFile(source, intervals, file);
    }
    log(windows);
    return windows;
}

}  // namespace qmvflagpix
