/// Writes the extended housekeeping table: where the satellite pointed, how it lay to the Earth,
/// the Sun and the magnetic field, and when it passed the South Atlantic Anomaly.

#include "ehktable.h"
#include "libqorfits_1.0/openfile.h"
#include "qorapp.h"
#include "rowloop.h"
#include "toolrun/toolrun.h"

using qorlog::logInfo;

namespace {

/// Readers of the table need both parts of the epoch, which come from the attitude table.
void requireEpoch(const Param& par) {
    const qorfits::OpenFile attitude(par.attfile, par.attext);
    for (const char* key : {"MJDREFI", "MJDREFF"}) qorfits::getKeyValDbl(attitude, key);
}

void initialize(Param& par, Inputs& inputs, qorfits::FilePtr& output) {
    openInputs(par, inputs);
    logInfo(2) << "Generating output file: " << std::endl;
    logInfo(2) << "   " << par.outfile << std::endl;
    readOpticalAxes(par);
    requireEpoch(par);
    createOutputFile(par, inputs.files, output);
    const POINTING& mean = inputs.meanPointing;
    qorfits::writeKeyValDbl(output, "RA_NOM", mean.ra, "[deg] Nominal aspect point R.A.");
    qorfits::writeKeyValDbl(output, "DEC_NOM", mean.dec, "[deg] Nominal aspect point Dec");
    qorfits::writeKeyValDbl(output, "PA_NOM", mean.roll, "Nominal aspect point Roll");
    qorapp::writeParametersToLog();
}

void finalize(Inputs& inputs, qorfits::FilePtr& output) {
    qorfits::close(output);
    logInfo(3) << "Output file closed" << std::endl;
    closeInputs(inputs);
}

}  // namespace

int main(int argc, char** argv) {
    Param par;
    Inputs inputs;
    qorfits::FilePtr output = nullptr;
    return toolrun::runTool(
        argc, argv, [&] { par = getPar(); }, [&] { initialize(par, inputs, output); },
        [&] { doWork(par, inputs, output); }, [&] { finalize(inputs, output); },
        {.tag = zwutils::laterReleaseTag, .shutDownError = "During shutDown: "});
}
