/// Makes good-time intervals of the rows of a table that meet a condition.

#include <algorithm>
#include <cmath>
#include <optional>
#include <vector>

#include "fitscalls/fitscalls.h"
#include "fitscalls/times.h"
#include "fitscheck/fitscheck.h"
#include "keywordcheck/keywordcheck.h"
#include "libqorfits_1.0/readtable.h"
#include "qorapp.h"
#include "qorfits.h"
#include "runs.h"
#include "toolrun/toolrun.h"

using intervals::Interval;

namespace {

struct Params {
    std::string infile, outfile, condition, time;
    double partBefore = 0, partBehind = 0;
};

Params getPar() {
    const Params par{qorapp::getParString("infile"), qorapp::getParString("outfile"),
                     qorapp::getParString("expr"),   qorapp::getParString("time"),
                     qorapp::getParDouble("prefr"),  qorapp::getParDouble("postfr")};
    qorapp::getParString("compact");  // has one value, which the parameter file checks
    return par;
}

std::vector<char> findRows(const Params& par, qorfits::FilePtr table) {
    std::vector<char> isGood(qorfits::numRows(table));
    long count = 0;
    int status = 0;
    if (fitscalls::filterCreatesFile(par.condition))
        status = FILE_NOT_CREATED;
    else if (!isGood.empty())
        fits_find_rows(qorfits::cfitsio(table), const_cast<char*>(par.condition.c_str()), 1,
                       long(isGood.size()), &count, isGood.data(), &status);
    fitscheck::check(status, "can't apply the condition " + par.condition + " to " + par.infile);
    return isGood;
}

/// The time of which the table tells. Some light curves count it in another way than their rows, in
/// which case, as without the keywords, the rows alone tell.
std::optional<Interval> spanOf(fitsfile* table, const std::vector<double>& times) {
    const auto told = fitscalls::readSpan(table);
    const auto isTime = [](double time) { return !std::isnan(time); };
    const auto first = std::ranges::find_if(times, isTime);
    if (first == times.end()) return told;
    const Interval rows{*first, *std::find_if(times.rbegin(), times.rend(), isTime)};
    return told && intervals::meet(*told, rows) ? told : rows;
}

/// Lets the header count in seconds, as the rows do. That of a light curve counts in days.
void countInSeconds(fitsfile* table, int* status) {
    const double unit = fitscalls::timeUnit(table);
    if (unit == 1) return;
    const auto zero = fitscalls::readTimeKey(table, "TIMEZERO");
    for (const char* part : {"TIMEZERI", "TIMEZERF"})
        if (fitscalls::readKey<double>(table, part)) fits_delete_key(table, part, status);
    if (zero) fitscalls::updateKey(table, "TIMEZERO", *zero * unit, nullptr, status);
    fits_update_key_str(table, "TIMEUNIT", "s", nullptr, status);
}

/// Writes the keywords that tell what the times mean, and whose they are.
void writeKeywords(fitsfile* from, fitsfile* to, const std::optional<Interval>& span,
                   const std::string& name) {
    int status = 0;
    fitscalls::copyTimeKeywords(from, to, &status);
    countInSeconds(to, &status);
    if (span) fitscalls::updateSpan(to, *span, &status);
    for (const char* keyword : {"TELESCOP", "INSTRUME", "OBS_ID"})
        if (const auto value = fitscalls::readKey<std::string>(from, keyword))
            fitscalls::updateText(to, keyword, value->c_str(), nullptr, &status);
    fitscheck::check(status, "can't write keywords to " + name);
}

void makeIntervals(const Params& par, qorfits::FilePtr input, qorfits::FilePtr output) {
    const std::vector<char> isGood = findRows(par, input);
    // Not before, since the condition is written for the file's own numbers.
    qorfits::convertColumns(input, {par.time.c_str()}, "s");
    const std::vector<double> times = qorfits::readColumn<double>(input, par.time);
    keywordcheck::TimeOrder order(par.infile, par.time);
    for (const double time : times) order.check(time);
    qorfits::addEmptyTbl(output, "STDGTI");
    for (const char* column : {"START", "STOP"}) {
        qorfits::insertColAfter(output, column, "1D", "");
        qorfits::setTUnit(output, column, "s");
    }
    const std::optional<Interval> span = spanOf(qorfits::cfitsio(input), times);
    writeKeywords(qorfits::cfitsio(input), qorfits::cfitsio(output), span, par.outfile);
    const std::vector<Interval> good = vorstelg::goodRuns(
        times, isGood, par.partBefore, par.partBehind, span.value_or(Interval{}));
    int status = 0;
    fitscalls::writeIntervals(qorfits::cfitsio(output), good, &status);
    fitscheck::check(status, "can't write the good times to " + par.outfile);
}

}  // namespace

int main(int argc, char** argv) {
    Params par;
    qorfits::FilePtr input = nullptr, output = nullptr;
    return toolrun::runTool(
        argc, argv, [&] { par = getPar(); },
        [&] {
            qorfits::open(par.infile, "", &input);
            qorfits::create(par.outfile, "", &output);
            qorapp::writeParametersToLog();
        },
        [&] { makeIntervals(par, input, output); },
        [&] {
            qorfits::close(input);
            qorfits::close(output);
        },
        {.tag = "$Name: vorstelg_1_0 $"});
}
