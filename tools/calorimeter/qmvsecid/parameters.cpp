/*
 * Gathers the tool's parameters into one Par, asking for each by name.
 */
#include "parameters.h"

#include "qorapp.h"

qmvsecid::Par qmvsecid::getPar() {
    using qorapp::getParBool;
    using qorapp::getParString;
    // The tolerance is given in nanoseconds and kept in seconds, so tol=1000 becomes 1e-6.
    constexpr double nanosecond = 1e-9;
    // The braces make the parameters be asked for in this order.
    return Par{getParString("infile"),
               getParString("outfile"),
               getParString("itypecol"),
               getParString("dtprimary"),
               getParString("dtlowmid"),
               getParString("dtmidhigh"),
               qorapp::getParDouble("tol") * nanosecond,
               getParBool("ckctrec"),
               getParBool("ckctel"),
               getParBool("ckant"),
               getParBool("ckrisetime"),
               getParBool("regrade")};
}
