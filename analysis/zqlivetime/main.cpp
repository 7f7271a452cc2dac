/// Writes into an event file for how long its good times, and the detectors' live time in them,
/// last.

#include <algorithm>
#include <memory>
#include <numeric>

#include "editedcopy/editedcopy.h"
#include "libqorfits_1.0/readtable.h"
#include "livetime.h"
#include "missiontimes/goodtimes.h"
#include "qorapp.h"
#include "qorfits.h"
#include "text/text.h"
#include "toolrun/toolrun.h"

using intervals::Interval;
using qorlog::fail;

namespace {

struct Params {
    std::string infile, hkfile, outfile;
};

Params getPar() {
    return Params{qorapp::getParString("infile"), qorapp::getParString("hkfile"),
                  qorapp::getParString("outfile")};
}

std::vector<Interval> readGoodTimes(qorfits::FilePtr events) {
    for (const char* name : {"STDGTI", "GTI"}) {
        if (!qorfits::HDUExists(events, name)) continue;
        qorfits::move(events, name);
        return intervals::merged(missiontimes::readIntervals(events));
    }
    fail(qorfits::fileName(events) + " has no good-time intervals");
}

double readLiveTime(const std::string& hkfile, const std::vector<Interval>& good) {
    qorfits::FilePtr housekeeping = nullptr;
    qorfits::open(hkfile, "", &housekeeping);
    if (!qorfits::firstHDU(housekeeping, qorfits::binaryTable)) fail(hkfile + " has no table");
    const auto times = qorfits::readColumn<double>(housekeeping, "TIME");
    const auto shares = qorfits::readColumn<double>(housekeeping, "LIVETIME");
    qorfits::close(housekeeping);
    if (!std::ranges::is_sorted(times)) fail("the times in " + hkfile + " don't rise");
    return zqlivetime::liveTime(good, times, shares);
}

void writeTimes(qorfits::FilePtr events, const std::string& hkfile) {
    const std::vector<Interval> good = readGoodTimes(events);
    const double onTime = std::accumulate(
        good.begin(), good.end(), 0.0,
        [](double sum, const Interval& each) { return sum + each.stop - each.start; });
    const double liveTime = readLiveTime(hkfile, good);
    qorfits::move(events, "EVENTS");
    qorfits::writeKeyValDbl(events, "ONTIME", onTime, "[s] Sum of the good times");
    qorfits::writeKeyValDbl(events, "LIVETIME", liveTime, "[s] Live time in the good times");
    qorfits::writeKeyValDbl(events, "EXPOSURE", liveTime, "[s] Exposure");
    qorfits::move(events, 1);
    qorfits::writeKeyValDbl(events, "EXPOSURE", liveTime, "[s] Exposure");
}

}  // namespace

int main(int argc, char** argv) {
    Params par;
    std::unique_ptr<editedcopy::EditedCopy> copy;
    bool isComplete = false;
    return toolrun::runTool(
        argc, argv, "$Name: zqlivetime_1_0 $", [&] { par = getPar(); },
        [&] {
            const bool isUpdate = text::isNone(par.outfile);
            if (isUpdate) qorfits::setClobber(true);
            copy = std::make_unique<editedcopy::EditedCopy>(par.infile,
                                                            isUpdate ? par.infile : par.outfile);
            qorapp::writeParametersToLog();
        },
        [&] {
            writeTimes(copy->file(), par.hkfile);
            isComplete = true;
        },
        [&] {
            if (copy) copy->finish(isComplete);
        });
}
