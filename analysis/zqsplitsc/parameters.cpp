/*
 * Reads the tool's parameters one after another into a Params, makes the output folder on the way
 * and then prints the values. A parameter that can't be read throws a Failure with its name, so a
 * Params that is returned has all its values. The texts of the folder and the mode are kept until
 * the end beside the Params, because the list shows them as the user gave them, while the Params
 * holds a path with a slash and a flag.
 */
#include "parameters.h"

#include <sys/stat.h>

#include <cerrno>

#include "qmb.h"
#include "report.h"
#include "text/text.h"
#include "zwio.h"
#include "zwutils.h"

using reports::Failure;
using text::isEqualNoCase;

namespace zqsplitsc {
namespace {

[[noreturn]] void failToRead(const char* name) {
    throw Failure().line("Unable to get '%s' parameter.\n", name);
}

/// A parameter has no line break, which would add commands to the selection program's scripts.
std::string readText(const char* name) {
    char value[QMBMAXLINE] = "";
    if (QMBGetString(name, value)) failToRead(name);
    return value;
}

bool readFlag(const char* name) {
    int value = 0;
    if (QMBGetBool(name, &value)) failToRead(name);
    return value != 0;
}

// Makes the last folder of the path and no parents: "none/none" fails where "none" doesn't exist.
// EEXIST is accepted, so that a later run can use the folder again.
void makeFolder(const std::string& name) {
    if (mkdir(name.c_str(), 0777) && errno != EEXIST)
        throw Failure().line("Unable to create the directory '%s'\n", name.c_str());
}

const char* yesOrNo(bool flag) { return flag ? "yes" : "no"; }

void show(const Params& par, const std::string& outdir, const std::string& mode) {
    const struct {
        const char* what;
        std::string value;
    } lines[] = {
        {"Name of input SCIENCE_SC(06) FITS Event File                        ", par.infile},
        {"Name of input CHU123 Housekeeping FITS File                         ", par.chu123hkfile},
        {"Name of input Housekeeping FITS File                                ", par.hkfile},
        {"Name of the input fits CHU123RANGE file or QUIRN                    ",
         par.chu123rangefile},
        {"Name of the output directory for output files                       ", outdir},
        {"CHU123 splitting mode (NORMAL,STRICT)                               ", mode},
        {"Cut non simultaneous CHU time intervals (yes/no)?                   ",
         yesOrNo(par.timecut)},
        {"Stem for the output files or DEFAULT to use the stem of input files ", par.stemout},
        {"Delete temporary file? (yes/no)                                     ",
         yesOrNo(par.cleanup)},
    };
    // The inputs are shown at level 2, the two general settings at the more detailed level 4.
    constexpr int usual = 2, details = 4;
    int history = 0;
    get_history(&history);
    drawLine(usual);
    zovtaq_chat(usual, " \t\tRunning '%s'\n", reports::toolName().c_str());
    drawLine(usual);
    zovtaq_chat(usual, "\t\t Input Parameters List: \n");
    for (const auto& [what, value] : lines) zovtaq_chat(usual, "%s:'%s'\n", what, value.c_str());
    zovtaq_chat(details, "Write HISTORY keywords in output file                  : %s\n",
                yesOrNo(history));
    zovtaq_chat(details, "Overwrite existing output file                         : %s\n",
                yesOrNo(zovtaq_clobpar));
    drawLine(usual);
}

}  // namespace

Params getParams() {
    Params par;
    par.infile = readText("infile");
    par.chu123hkfile = readText("chu123hkfile");
    par.hkfile = readText("hkfile");
    par.chu123rangefile = readText("chu123rangefile");
    const std::string outdir = readText("outdir");
    // The working folder needs no making. The added slash turns "out" into "out/" and "./" into
    // ".//", which names the same folder, so file names can be appended directly.
    if (!isEqualNoCase(outdir, "./")) makeFolder(outdir);
    par.outdir = outdir + "/";
    const std::string mode = readText("splitmode");  // one of two, which the parameter file checks
    // Upper and lower case are alike here, and what isn't STRICT gives the normal mode.
    par.isStrict = isEqualNoCase(mode, "STRICT");
    par.timecut = readFlag("timecut");
    par.stemout = readText("stemout");
    par.cleanup = readFlag("cleanup");
    show(par, outdir, mode);
    return par;
}

}  // namespace zqsplitsc
