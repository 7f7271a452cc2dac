/// Appends the occurrences of one file of the strip imager or the Compton camera to those of
/// another.

#include <algorithm>

#include "fitscalls/fitscalls.h"
#include "jvdwkzevtid.h"
#include "keywordcheck/keywordcheck.h"
#include "libqorfits_1.0/openfile.h"
#include "libqorfits_1.0/readtable.h"
#include "libqorfits_1.0/selecttable.h"
#include "missiontimes/goodtimes.h"
#include "qorapp.h"
#include "qorgen.h"
#include "toolrun/toolrun.h"

using intervals::Interval;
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

void appendOccurrences(const Files& files, const std::string& family) {
    jvdwkzevtid::SFFRowData row(family);
    jvdwkzevtid::List<short> withoutNoise(row.m_pha.values.size());
    qorfits::Router input(files.second), output(files.output);
    row.connectAll(input, qorfits::readOnly);
    row.connectAll(output, qorfits::writeOnly);
    const char* const optional = "PHA_NSUB";
    if (qorfits::haveColumn(files.second, optional) &&
        qorfits::haveColumn(files.output, optional)) {
        withoutNoise.connect(input, qorfits::readOnly, optional);
        withoutNoise.connect(output, qorfits::writeOnly, optional);
    }
    qorfits::lastRow(files.output);
    qorfits::forEachRow(files.second, [&] {
        qorfits::nextRow(files.output);
        qorfits::writeRow(files.output);
    });
}

/// Makes the output's header tell of the second file's time, too.
void extendSpan(const Files& files) {
    fitsfile* const output = qorfits::cfitsio(files.output);
    fitsfile* const second = qorfits::cfitsioForKeywords(files.second);
    const auto first = fitscalls::readSpan(output), added = fitscalls::readSpan(second);
    if (!first || !added) return;
    int status = 0;
    const auto copyDate = [&](const char* name) {
        if (fitscalls::readKey<std::string>(second, name))
            fitscalls::copyKey(second, name, output, name, &status);
    };
    if (added->start < first->start) copyDate("DATE-OBS");
    if (added->stop > first->stop) copyDate("DATE-END");
    fitscalls::updateSpan(
        output, {std::min(first->start, added->start), std::max(first->stop, added->stop)},
        &status);
    if (status) fail("can't write the time of " + qorfits::fileName(files.output));
}

/// A file that lacks them was good all the time.
std::vector<Interval> readGoodTimes(qorfits::FilePtr file) {
    if (qorfits::findGoodTimes(file)) return missiontimes::readIntervals(file);
    const auto span = fitscalls::readSpan(qorfits::cfitsioForKeywords(file));
    return span ? std::vector{*span} : std::vector<Interval>{};
}

/// Both files are at their occurrences. Other headers of the second one may lack its time.
void joinTimes(const Files& files) {
    extendSpan(files);
    qorfits::move(files.output, 1);
    extendSpan(files);
    if (!qorfits::findGoodTimes(files.output)) return;
    extendSpan(files);
    std::vector<Interval> good = missiontimes::readIntervals(files.output);
    // Those that have no times yet can't be joined.
    if (good.empty() && qorfits::numRows(files.output) > 0) return;
    std::ranges::copy(readGoodTimes(files.second), std::back_inserter(good));
    int status = 0;
    if (fitscalls::writeIntervals(qorfits::cfitsio(files.output),
                                  intervals::merged(std::move(good)), &status))
        fail("can't write the good times of " + qorfits::fileName(files.output));
}

void doWork(const Files& files, const std::string& family) {
    if (!files.second) return;
    appendOccurrences(files, family);
    if (qorfits::numRows(files.second) > 0) joinTimes(files);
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
