/*
 * Asks for the tool's settings and turns them into one checked Par. getPar() is the way in: it
 * lets readParameters() fetch the plain values, turns down those that can't be used, and derives
 * the two flags that aren't asked for as such. Bad values end in fail(), but a numsignal out of
 * range is replaced by the limit.
 */
#include "parameters.h"

#include <cmath>

#include "libqorlog_1.0/report.h"
#include "qorapp.h"
#include "qorgen.h"
#include "signals.h"
#include "text/text.h"

using qorlog::fail;

namespace wkzevtidlib {
namespace {

// C++ wants designators in the order of the fields, so moving a field in Par forces the same move
// here and changes the order of asking. The values of writetrace and corners are placeholders
// until getPar() derives them.
Par readParameters() {
    using namespace qorapp;
    // The braces make the parameters be asked for in this order.
    return Par{.infile = getParString("infile"),
               .outfile = getParString("outfile"),
               .occurrenceid = getParInt("occurrenceid"),
               .remapfile = getParString("remapfile"),
               .fluorefile = getParString("fluorefile"),
               .badpixfile = getParString("badpixfile"),
               .probseqfile = getParString("probseqfile"),
               .probfovfile = getParString("probfovfile"),
               .rejectbgo = getParBool("rejectbgo"),
               .skipreco = getParBool("skipreco"),
               .strangepix = getParInt("strangepix"),
               .numsignal = getParInt("numsignal"),
               .datamode = getParString("datamode"),
               .d10 = getParDouble("d10"),
               .d1a1a = getParDouble("d1a1a"),
               .d1a1b = getParDouble("d1a1b"),
               .d1a2 = getParDouble("d1a2"),
               .d1a3 = getParDouble("d1a3"),
               .a = getParDouble("a"),
               .b = getParDouble("b"),
               .probaccept2 = getParDouble("probaccept2"),
               .probaccept3 = getParDouble("probaccept3"),
               .probaccept4 = getParDouble("probaccept4"),
               .distz = getParDouble("distz"),
               .paraoffset0 = getParDouble("paraoffset0"),
               .paraoffset1 = getParDouble("paraoffset1"),
               .paraoffset2 = getParDouble("paraoffset2"),
               .weight0 = getParDouble("weight0"),
               .weight1 = getParDouble("weight1"),
               .weight2 = getParDouble("weight2"),
               .weight3 = getParDouble("weight3"),
               .outtracefile = getParString("outtracefile"),
               .seed = getParInt("seed"),
               .writetrace = false,
               .corners = false};
}

}  // namespace

Par getPar() {
    Par par = readParameters();
    if (par.strangepix == 2)
        fail(
            "do not know how to handle 'strange' signals yet; set strangepix parameter to 0 (bad) "
            "or 1 (good)");
    // An empty string is caught as well as one of spaces alone, since find_first_not_of() returns
    // npos for both.
    if (par.outtracefile.find_first_not_of(' ') == std::string::npos)
        fail("outtracefile cannot be blank or null: use NONE or give filename");
    par.writetrace = !text::isNone(par.outtracefile);

    // This parameter is asked for last, after seed. Its text isn't kept in Par, and upper case
    // makes "corner" and "Corner" the same.
    const std::string method = qorgen::strtoupper(qorapp::getParString("delgmethod"));
    if (method != "ANALYTIC" && method != "CORNER")
        fail("invalid value of delgmethod parameter; must be 'analytic' or 'corner'");
    par.corners = method == "CORNER";

    // The comparison is with exactly 0, so negative offsets pass.
    for (const auto& [name, value] : {std::pair{"paraoffset0", par.paraoffset0},
                                      {"paraoffset1", par.paraoffset1},
                                      {"paraoffset2", par.paraoffset2}})
        if (value == 0) fail(std::string(name) + " parameter must not be 0");
    // This turns down NaN as well as both infinities.
    if (!std::isfinite(par.distz))
        fail("distz parameter must be a finite distance; a large one stands for a remote source");
    // 0, a negative number or one above the limit stands for the most signals allowed: -1 becomes
    // maxSignals, while 1 to maxSignals stay as they are.
    if (par.numsignal <= 0 || par.numsignal > maxSignals) par.numsignal = maxSignals;
    return par;
}

}  // namespace wkzevtidlib
