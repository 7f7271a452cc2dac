/// Makes good-time intervals of the rows of a table that meet a condition.

#include <optional>
#include <vector>

#include "fitscalls/fitscalls.h"
#include "fitscalls/times.h"
#include "fitscheck/fitscheck.h"
#include "libqorfits_1.0/readtable.h"
#include "qorapp.h"
#include "qorfits.h"
#include "runs.h"
#include "timedrows/strays.h"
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

/// The rows that have a time, in the order of these, and whether each meets the condition.
struct Rows {
    std::vector<double> times;
    std::vector<char> isGood;
};

std::vector<char> findGoodRows(const Params& par, qorfits::FilePtr table) {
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

Rows readRows(const Params& par, qorfits::FilePtr table) {
    const std::vector<char> isGood = findGoodRows(par, table);
    // Not before, since the condition is written for the file's own numbers.
    qorfits::convertColumns(table, {par.time.c_str()}, "s");
    const std::vector<double> times = qorfits::readColumn<double>(table, par.time);
    Rows rows;
    for (const std::size_t row : timedrows::sortRows(times, par.infile, par.time)) {
        rows.times.push_back(times[row]);
        rows.isGood.push_back(isGood[row]);
    }
    return rows;
}

/// The time of which the table tells. Some light curves count it in another way than their rows, in
/// which case, as without the keywords, the rows alone tell.
std::optional<Interval> spanOf(fitsfile* table, const std::vector<double>& times) {
    const auto told = fitscalls::readSpan(table);
    if (times.empty()) return told;
    const Interval rows{times.front(), times.back()};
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
    const Rows rows = readRows(par, input);
    qorfits::addEmptyTbl(output, "STDGTI");
    for (const char* column : {"START", "STOP"}) {
        qorfits::insertColAfter(output, column, "1D", "");
        qorfits::setTUnit(output, column, "s");
    }
    const std::optional<Interval> span = spanOf(qorfits::cfitsio(input), rows.times);
    writeKeywords(qorfits::cfitsio(input), qorfits::cfitsio(output), span, par.outfile);
    const std::vector<Interval> good = vorstelg::goodRuns(
        rows.times, rows.isGood, par.partBefore, par.partBehind, span.value_or(Interval{}));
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
