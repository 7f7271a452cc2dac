/// Makes the filter file of an observation with a proportional counter: what later screening goes
/// by, for each time of the ephemeris.

#include "arithmetic/day.h"
#include "filterfile.h"
#include "inputtables.h"
#include "libvuq_2.9/parameters.h"
#include "libzwutils_2.7/outputs.h"
#include "qorfits.h"
#include "quantities.h"
#include "taskrun/taskrun.h"
#include "text/text.h"
#include "writers/writers.h"

using namespace dravel;
using taskrun::Failure, taskrun::tell;

namespace {

struct DravelParams {
    std::string infile, outfile;
    int chatter;
};

// Prefix of the failures raised while the parameters are fetched.
const std::string complaint = " ERROR : DRV_GP Ver 1.0.2:    ";

// A value of blanks alone is trimmed to nothing and throws the same Failure as an empty one, so
// callers get a name with at least one character.
std::string getName(const std::string& parameter, const char* missing) {
    const std::string value = taskrun::ask(vuq::queryText, parameter,
                                           complaint + " .. getting " + parameter + " parameter !");
    const std::string name(text::trimmed(value));
    if (name.empty()) throw Failure(complaint + missing);
    return name;
}

DravelParams getParams() {
    DravelParams par;
    par.infile = getName("infile", " Input Ancillary file not entered !");
    par.outfile = getName("outfile", " outfile must be entered !!");
    // The clobber answer is stored before checkOutput looks at the output name, and both come
    // before any table is read.
    qorfits::setClobber(
        taskrun::ask(vuq::queryBool, "clobber", complaint + " .. getting del_exist parameter !"));
    par.chatter =
        taskrun::ask(vuq::queryInt, "chatter", complaint + " .. getting chatter parameter !");
    zwutils::checkOutput(par.outfile);
    return par;
}

// The chatter goes back through the reference because main needs it after this returns or fails. A
// failure in getParams leaves the caller's 1 in place.
void run(int& chatter) {
    const DravelParams par = getParams();
    chatter = par.chatter;
    taskrun::setChatter(chatter);
    tell(1, " Main DRAVEL Ver 1.3.3");
    const AncillaryData data = readTables(par.infile);
    tell(10, " ... using DRV_GEO 1.4.0");
    const std::vector<FilterRow> rows = computeRows(data.tables);
    // This tests whether a share exists, not whether it is 0, and the row is written all the same.
    // With a reference of 48000.25 and a time of 100.25 days in seconds, the message gives MJD
    // 48100.5.
    for (const FilterRow& row : rows)
        if (!row.liveShare)
            tell(1, " ERROR : DRV_GEO1.4.0:         error calculating LIVETIME at MJD ",
                 std::to_string(data.mjdRef + row.time / day::seconds));
    writeFilterFile(par.infile, par.outfile, data, rows);
}

}  // namespace

int main(int argc, char** argv) {
    int chatter = 1;
    const int status = taskrun::run(argc, argv, "DRAVEL", 0, [&] { run(chatter); });
    // The Fortran routine takes pointers to writable characters, with the string lengths passed by
    // value at the end.
    std::string name = "DRAVEL", version = "1.3.3";
    wtendm_(name.data(), version.data(), &status, &chatter, static_cast<int>(name.size()),
            static_cast<int>(version.size()));
    return status;
}
