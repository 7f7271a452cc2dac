/// Makes the filter file of an observation with a proportional counter: what later screening goes
/// by, for each time of the ephemeris.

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

std::string getName(const char* parameter, const char* complaint) {
    const std::string name(text::trimmed(vuq::queryText(parameter)));
    if (name.empty()) throw Failure(std::string(" ERROR : DRV_GP Ver 1.0.2:    ") + complaint);
    return name;
}

DravelParams getParams() {
    DravelParams par;
    par.infile = getName("infile", " Input Ancillary file not entered !");
    par.outfile = getName("outfile", " outfile must be entered !!");
    qorfits::setClobber(vuq::queryBool("clobber"));
    par.chatter = vuq::queryInt("chatter");
    zwutils::checkOutput(par.outfile);
    return par;
}

void run(int& chatter) {
    const DravelParams par = getParams();
    chatter = par.chatter;
    taskrun::setChatter(chatter);
    tell(1, " Main DRAVEL Ver 1.3.3");
    const AncillaryData data = readTables(par.infile);
    const std::vector<FilterRow> rows = computeRows(data.tables);
    for (const FilterRow& row : rows)
        if (!row.liveShare)
            tell(1, " ERROR : DRV_GEO1.4.0:         error calculating LIVETIME at ", row.time);
    writeFilterFile(par.infile, par.outfile, data, rows);
}

}  // namespace

int main(int argc, char** argv) {
    int chatter = 1;
    const int status = taskrun::run(argc, argv, "DRAVEL", 0, [&] { run(chatter); });
    std::string name = "DRAVEL", version = "1.3.3";
    wtendm_(name.data(), version.data(), &status, &chatter, static_cast<int>(name.size()),
            static_cast<int>(version.size()));
    return status;
}
