/*
 * Asks for the tool's parameters in one fixed order, gathers them in one structure and refuses a
 * sample interval that can't move time forward.
 */
#include "parameters.h"

#include "libqorlog_1.0/report.h"
#include "qorapp.h"

using qorlog::fail;

vonksim::Params vonksim::getPar() {
    using namespace qorapp;
    // The braces make the parameters be asked for in this order.
    const Params par{
        getParString("infile1"),     getParString("infile2"),     getParString("outrootjvd"),
        getParString("outrootvonk"), getParString("jvd1teldef"),  getParString("jvd2teldef"),
        getParString("vonk1teldef"), getParString("vonk2teldef"), getParDouble("freq1"),
        getParDouble("freq2"),       getParDouble("xamp1"),       getParDouble("yamp1"),
        getParDouble("xamp2"),       getParDouble("yamp2"),       getParDouble("ramp1"),
        getParDouble("ramp2"),       getParInt("typemotion"),     getParDouble("deltatvonk"),
        getParDouble("randerr"),     getParDouble("consterr"),    getParDouble("sinerr"),
        getParDouble("freqerr"),     getParDouble("seed")};
    // Negated so that NaN fails as well. checkSteps and writeStreams need a positive interval:
    // with 0 each step would stay at the start, and the loop would not reach the stop.
    if (!(par.deltatvonk > 0))
        fail("deltatvonk must be positive, not " + std::to_string(par.deltatvonk));
    return par;
}
