/// Writes into an event file for how long its good times, and the detectors' live time in them,
/// last.

#include <algorithm>
#include <cmath>
#include <map>
#include <memory>
#include <string>

#include "editedcopy/editedcopy.h"
#include "fitscalls/fitscalls.h"
#include "fitscalls/times.h"
#include "keywordcheck/keywordcheck.h"
#include "libqorfits_1.0/openfile.h"
#include "libqorfits_1.0/readtable.h"
#include "libqorfits_1.0/selecttable.h"
#include "libzwutils_2.7/inputnames.h"
#include "livetime.h"
#include "missiontimes/goodtimes.h"
#include "qorapp.h"
#include "qorfits.h"
#include "text/formatted.h"
#include "text/text.h"
#include "timedrows/strays.h"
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

/// The shares of time in which the detectors are ready for events, and from when on they hold.
struct Shares {
    std::vector<double> times, values;
};

/// In single precision, 1 may round up.
constexpr double fullShare = 1 + 1e-6;

bool isWrong(double share) { return share < 0 || share > fullShare; }

/// Takes the time from rows without a share, and from wrong ones. Where more than one in a hundred
/// is wrong, that isn't damage: the column holds something else, such as percent.
void leaveOutDamage(std::vector<double>& times, const std::vector<double>& shares) {
    const bool isDamage = 100 * std::ranges::count_if(shares, isWrong) <= std::ssize(shares);
    for (std::size_t row = 0; row < times.size(); ++row)
        if (std::isnan(shares[row]) || (isDamage && isWrong(shares[row]))) times[row] = NAN;
}

/// In the order of their times. The event file is at its good times, and then at its events.
Shares readShares(const std::string& hkfile, qorfits::FilePtr events) {
    const qorfits::OpenFile housekeeping(hkfile);
    if (!qorfits::firstHDU(housekeeping, qorfits::binaryTable)) fail(hkfile + " has no table");
    keywordcheck::requireSameEpoch(events, housekeeping);
    // The table of good times may leave it to the events to tell the date.
    qorfits::move(events, "EVENTS");
    keywordcheck::requireSameEpoch(events, housekeeping);
    qorfits::convertColumns(housekeeping, {"TIME"}, "s");
    auto times = qorfits::readColumn<double>(housekeeping, "TIME");
    const auto values = qorfits::readColumn<double>(housekeeping, "LIVETIME");
    leaveOutDamage(times, values);
    Shares shares;
    for (const std::size_t row : timedrows::sortRows(times, hkfile)) {
        shares.times.push_back(times[row]);
        shares.values.push_back(values[row]);
    }
    return shares;
}

double liveTime(const std::vector<Interval>& good, const Shares& shares,
                const std::string& hkfile) {
    if (const auto missing = zqlivetime::withoutRows(good, shares.times))
        fail(text::formatted("%s has no LIVETIME for the good time from %.15g to %.15g",
                             hkfile.c_str(), missing->start, missing->stop));
    const std::vector<double> seconds = zqlivetime::goodSeconds(good, shares.times);
    double sum = 0;
    for (std::size_t row = 0; row < seconds.size(); ++row) {
        const double share = shares.values[row];
        if (seconds[row] == 0) continue;
        if (isWrong(share))
            fail(text::formatted("%s has a LIVETIME of %g at TIME %.15g, not one from 0 to 1",
                                 hkfile.c_str(), share, shares.times[row]));
        sum += seconds[row] * share;
    }
    return sum;
}

/// Brings the current header's totals up to date, and adds those that are needed.
void updateTotals(qorfits::FilePtr events, double onTime, double live,
                  const std::map<std::string, const char*>& needed) {
    fitsfile* const header = qorfits::cfitsio(events);
    int status = 0;
    for (const auto& [name, comment] : needed)
        if (!fitscalls::readKey<double>(header, name))
            fitscalls::updateKey(header, name, 0, comment, &status);
    fitscalls::updateTotals(header, onTime, [&](auto&) { return live; }, &status);
    if (status) fail("can't write the live time of " + qorfits::fileName(events));
}

void writeTimes(qorfits::FilePtr events, const std::string& hkfile) {
    qorfits::moveToGoodTimes(events);
    const std::vector<Interval> good = intervals::merged(missiontimes::readIntervals(events));
    const double onTime = intervals::length(good),
                 live = liveTime(good, readShares(hkfile, events), hkfile);
    qorfits::move(events, "EVENTS");
    const std::pair exposure("EXPOSURE", "[s] Exposure");
    updateTotals(events, onTime, live,
                 {{"ONTIME", "[s] Sum of the good times"},
                  {"LIVETIME", "[s] Live time in the good times"},
                  exposure});
    qorfits::moveToGoodTimes(events);
    updateTotals(events, onTime, live, {});
    qorfits::move(events, 1);
    updateTotals(events, onTime, live, {exposure});
}

}  // namespace

int main(int argc, char** argv) {
    Params par;
    std::unique_ptr<editedcopy::EditedCopy> copy;
    bool isComplete = false;
    return toolrun::runTool(
        argc, argv, [&] { par = getPar(); },
        [&] {
            const bool isUpdate = text::isNone(par.outfile);
            if (isUpdate) qorfits::setClobber(true);
            copy = std::make_unique<editedcopy::EditedCopy>(
                par.infile, isUpdate ? zwutils::inputPath(par.infile) : par.outfile);
            qorapp::writeParametersToLog();
        },
        [&] {
            writeTimes(copy->file(), par.hkfile);
            isComplete = true;
        },
        [&] {
            if (copy) copy->finish(isComplete);
        },
        {.tag = "$Name: zqlivetime_1_0 $"});
}
