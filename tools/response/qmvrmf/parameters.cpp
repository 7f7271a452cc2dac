/*
 * Collects the user's answers into Params, turns letters into indices and rejects values that can
 * be judged without opening a file. The questions come first, then the checks, and last the energy
 * grids, because the output grid may be copied from the input grid.
 */
#include "parameters.h"

#include "libqorlog_1.0/report.h"
#include "qorapp.h"
#include "qorgen.h"

using qorlog::fail;

namespace qmvrmf {
namespace {

/// The place of a parameter's letter, in any case, among those that it may be.
int indexOf(const std::string& value, const std::string& letters, const char* error) {
    // The length is checked before the search since find would also accept an empty string, at 0,
    // or a run such as "HM". A single "m" among "HML" gives 1.
    const std::string letter = qorgen::strtoupper(value);
    const size_t index = letter.size() == 1 ? letters.find(letter) : letters.npos;
    if (index == letters.npos) fail(error);
    return static_cast<int>(index);
}

// Replaces the three output answers. An input of 3000 bins of 1 eV gives deout 1 and nchanout
// 3000, starting at eminin. One deout can't describe several spacings, hence the check.
void useInputGrid(Params& par) {
    if (par.intervals.dein.size() != 1)
        fail(
            "Using input energy grid for output, can only have one value for input energy grid "
            "spacing.");
    par.eminout = par.eminin;
    par.deout = par.intervals.dein[0];
    par.nchanout = static_cast<double>(par.intervals.bins);
}

}  // namespace

Params getPar() {
    // The user is asked in this order.
    Params par;
    par.infile = qorapp::getParString("infile");
    par.outfile = qorapp::getParString("outfile");
    par.outrsp = qorapp::getParBool("outrsp");
    par.arffile = qorapp::getParString("arffile");
    par.rspfile = qorapp::getParString("rspfile");
    par.pixel = qorapp::getParInt("pixel");
    const std::string resol = qorapp::getParString("resol");
    par.time = qorapp::getParString("time");
    const std::string whichrmf = qorapp::getParString("whichrmf");
    par.rmfsigma = qorapp::getParString("rmfsigma");
    par.rmftau = qorapp::getParString("rmftau");
    par.eminin = qorapp::getParDouble("eminin");
    const std::string dein = qorapp::getParString("dein");
    const std::string nchanin = qorapp::getParString("nchanin");
    const bool useingrd = qorapp::getParBool("useingrd");
    par.eminout = qorapp::getParDouble("eminout");
    par.deout = qorapp::getParDouble("deout");
    par.nchanout = qorapp::getParDouble("nchanout");
    par.rmfthresh = qorapp::getParDouble("rmfthresh");
    par.emincont = qorapp::getParDouble("emincont") * 0.001;

    if (par.pixel < 0 || par.pixel > 35) fail("Error: invalid pixel number");
    par.resolIndex = indexOf(resol, "HML", "Error: invalid resolution");
    // The letters must stay in the order of MatrixSize, as the index is cast to it: L is 2,
    // withPeaks.
    par.whichrmf = static_cast<MatrixSize>(indexOf(whichrmf, "SMLX", "Error: invalid rmf size"));
    // Only the length is checked. A bare YYYY-MM-DD has 10 characters and is refused.
    if (par.time.size() < 11)
        fail("The time parameter should be of the form YYYY-MM-DDThh:mm:ss, not " + par.time);
    par.intervals = responsematrix::readIntervals(dein, nchanin);
    if (useingrd) useInputGrid(par);
    return par;
}

}  // namespace qmvrmf
