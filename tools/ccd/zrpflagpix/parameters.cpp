/*
 * Gathers the parameters in one Params and translates bad_status at once, so that a wrong flag
 * number throws before getPar returns.
 */
#include "parameters.h"

#include "flaglist.h"
#include "qorapp.h"

namespace zrpflagpixlib {

// The values are matched to the fields of Params by position, so a new parameter must take the
// same place in both.
Params getPar() {
    using qorapp::getParBool, qorapp::getParInt, qorapp::getParString;
    // The braces make the parameters be asked for in this order.
    Params par{getParString("infile"),       getParString("outfile"),
               getParString("outbadpix"),    getParString("outbadimg"),
               getParString("badpixfile"),   getParString("hotpixfile"),
               getParString("flickpixfile"), getParString("maskfile"),
               getParInt("npixnbr"),         getParInt("nboundnbr"),
               getParInt("citrailnbr"),      getParInt("ciprenbr"),
               getParString("bad_status"),   getParBool("copyphas"),
               getParBool("resetflags"),     {}};
    par.badStatusList = parseNumberList(par.bad_status);
    return par;
}

}  // namespace zrpflagpixlib
