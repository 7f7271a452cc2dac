/// Appends the occurrences of one file of the strip imager or the Compton camera to those of
/// another.

#include "jvdwkzevtid.h"
#include "keywordcheck/keywordcheck.h"
#include "libqorfits_1.0/openfile.h"
#include "libqorfits_1.0/readtable.h"
#include "libqorfits_1.0/selecttable.h"
#include "qorapp.h"
#include "qorgen.h"
#include "toolrun/toolrun.h"

using qorlog::fail;
using qorlog::logInfo;

namespace {

struct Par {
    std::string infile1, infile2, outfile;
};

struct Files {
    qorfits::FilePtr output = nullptr;
    qorfits::FilePtr second = nullptr;  ///< null when there is nothing to append to
};

Par getPar() {
    // The braces make the parameters be asked for in this order.
    return Par{qorapp::getParString("infile1"), qorapp::getParString("infile2"),
               qorapp::getParString("outfile")};
}

bool hasOccurrences(const std::string& name) {
    const qorfits::OpenFile file(name);
    qorfits::selectTable(file, "EVENTS");
    return qorfits::numRows(file) > 0;
}

/// The value in upper case.
std::string commonValue(const Files& files, const std::string& keyword) {
    const std::string value = qorgen::strtoupper(qorfits::getKeyValStr(files.output, keyword));
    if (value != qorgen::strtoupper(qorfits::getKeyValStr(files.second, keyword)))
        fail(keyword + " keyword values do not match.");
    return value;
}

void initialize(const Par& par, Files& files, std::string& family) {
    qorapp::writeParametersToLog();
    if (!hasOccurrences(par.infile1)) {
        qorfits::clone(par.infile2, par.outfile, &files.output, false);
        return;
    }
    qorfits::clone(par.infile1, par.outfile, &files.output, true);
    qorfits::selectTable(files.output, "EVENTS");
    qorfits::enableBufferPadding(files.output);
    qorfits::open(par.infile2, "", &files.second);
    qorfits::selectTable(files.second, "EVENTS");
    family = commonValue(files, "INSTRUME").substr(0, 3);
    commonValue(files, "DETNAM");
    keywordcheck::requireSameEpoch(files.output, files.second);
    if (qorfits::getKeyValDbl(files.output, "TSTOP") >
        qorfits::getKeyValDbl(files.second, "TSTART"))
        logInfo(2) << "Input files overlap or are out of TIME order; output file is not sorted in "
                      "TIME"
                   << std::endl;
}

void doWork(const Files& files, const std::string& family) {
    if (!files.second) return;
    jvdwkzevtid::SFFRowData row(family);
    qorfits::Router input(files.second), output(files.output);
    row.connectAll(input, qorfits::readOnly);
    row.connectAll(output, qorfits::writeOnly);
    qorfits::lastRow(files.output);
    qorfits::forEachRow(files.second, [&] {
        qorfits::nextRow(files.output);
        qorfits::writeRow(files.output);
    });
}

void finalize(Files& files) {
    qorfits::close(files.output);
    qorfits::close(files.second);
}

}  // namespace

int main(int argc, char** argv) {
    Par par;
    Files files;
    std::string family;
    return toolrun::runTool(
        argc, argv, [&] { par = getPar(); }, [&] { initialize(par, files, family); },
        [&] { doWork(files, family); }, [&] { finalize(files); },
        {.shutDownError = "During shutDown: "});
}
