#pragma once

#include <tcl.h>

namespace zukplot {

/// Makes the Tcl command "zukListen NAME", which opens the access point of that name. Then a set of
/// "tcl" evaluates "zukXPA::run SCRIPT", one of "array NAME BITPIX ?bigEndian?" keeps its data, a
/// get of "array NAME" returns them as they were sent, and any other "zukXPA::answer REQUEST".
/// "zukForget NAME" removes an array.
void createMessageCommands(Tcl_Interp* interpreter);

}  // namespace zukplot
