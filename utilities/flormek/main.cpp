/// Inverts good-time intervals: writes a table of the intervals between those of another table.

#include <fitsio.h>

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <functional>
#include <optional>

#include "fitscalls/times.h"
#include "gtitable.h"
#include "inversion.h"
#include "libvuq_2.9/parameterqueries.h"
#include "libzwutils_2.7/inputfile.h"
#include "libzwutils_2.7/outputfile.h"
#include "parameters.h"
#include "plotscript.h"
#include "text/text.h"
#include "vuq.h"

using namespace flormek;
using intervals::Interval;

namespace {

/// Why a step ends the run, with the exit status. Its text is a whole line.
struct Failure {
    int status;
    // Empty where the reasons are already printed; attempt then adds no line for it.
    std::string message;
};

[[noreturn]] void fail(int status, const std::string& message) { throw Failure{status, message}; }

std::string withStatus(const std::string& message, int status) {
    return message + "; fstat = " + std::to_string(status);
}

// What the steps hand on to each other: getPars fills par, initialize the rest, and doWork and
// finalize use them. start and stop stay empty unless margingti is set and a time is known.
struct Run {
    InversionParams par;
    std::optional<zwutils::InputFile> input;
    std::optional<zwutils::OutputFile> output;
    std::optional<double> start, stop;
};

InversionParams getPars(int argc, char** argv) {
    if (const int status = vuq_trad_init(argc, argv)) fail(status, "ERROR: vuq_trad_init failed!");
    InversionParams par;
    vuq::ParameterQueries queries;
    queries.read("infile", par.infile);
    queries.read("outfile", par.outfile);
    queries.read("outext", par.outext);
    queries.read("margingti", par.margingti);
    queries.read("tstart", par.tstart);
    queries.read("tstop", par.tstop);
    queries.read("dt", par.dt);
    queries.read("clobber", par.clobber);
    queries.read("chatter", par.chatter);
    queries.read("logfile", par.logfile);
    queries.read("debug", par.debug);
    queries.read("history", par.history);
    queries.read("mode", par.mode);
    // The check waits until the queries are done, so that one run can name several bad parameters.
    for (const std::string& name : queries.failedNames())
        std::printf("getPars(): problem reading %s.\n", name.c_str());
    if (!queries.failedNames().empty()) fail(-1, "");
    // A leading ! is CFITSIO's way to ask for overwriting. It has to go, as the file system checks
    // in initialize and createOutput need the plain name: !gaps.fits becomes gaps.fits with
    // clobber set.
    if (par.outfile.starts_with('!')) {
        par.outfile.erase(0, 1);
        par.clobber = true;
    }
    return par;
}

void listParameters(const InversionParams& par) {
    std::printf("  infile = %s\n  outfile = %s\n  outext = %s\n", par.infile.c_str(),
                par.outfile.c_str(), par.outext.c_str());
    std::printf("  margingti = %s\n", par.margingti ? "YES" : "NO");
    std::printf("  tstart = %s\n  tstop = %s\n  dt = %f\n", par.tstart.c_str(), par.tstop.c_str(),
                par.dt);
}

// Leaves the handle at the good-time extension, from which the later steps read keywords and
// columns.
void openInput(Run& run) {
    zwutils::InputFile& file = run.input.emplace(run.par.infile);
    if (file.status)
        fail(file.status, withStatus("ERROR: could not open file " + run.par.infile, file.status));
    int hdu = 0;
    // HDU 1 is the primary one, which can't be a table.
    if (fits_get_hdu_num(file.handle, &hdu) == 1)
        std::puts("moving to GTI extension of input file");
    if (fitscalls::selectGoodTimes(file.handle, &file.status))
        fail(file.status, withStatus("ERROR: could not move to GTI extension", file.status));
}

// The table begins with no rows; writing the columns adds them later. START is column 1 and STOP
// column 2, and doWork relies on that order.
void createOutput(Run& run) {
    const InversionParams& par = run.par;
    if (std::filesystem::exists(par.outfile) && !par.clobber)
        fail(1, "ERROR: outfile already exists; set clobber to overwrite");
    std::printf("Creating output file %s\n", par.outfile.c_str());
    try {
        run.output.emplace(par.outfile, par.clobber);
    } catch (const zwutils::WriteFailure& failure) {
        fail(failure.status,
             withStatus("ERROR: cannot create output file, " + par.outfile, failure.status));
    }
    int status = 0;
    if (fitscalls::appendTable(*run.output, par.outext, 0,
                               {{"START", "1D", "sec"}, {"STOP", "1D", "sec"}}, &status))
        fail(status, withStatus("ERROR: failed to create output extension", status));
}

// Both handles must already be at their tables. A keyword that the input lacks is passed over. An
// error in writing stays in status, which makes later CFITSIO calls return at once, and is
// reported at the end.
void copyKeywords(fitsfile* from, fitsfile* to) {
    int status = 0;
    const auto copy = [&](const char* keyword) {
        const fitscalls::Quiet quiet;
        char card[FLEN_CARD];
        // Kept apart from status, as one absent keyword would otherwise block the copies after it.
        int missing = 0;
        if (fits_read_card(from, keyword, card, &missing) == 0)
            fits_update_card(to, keyword, card, &status);
    };
    copy("HDUCLAS1");
    // Without their epoch, the times would mean nothing.
    fitscalls::copyTimeKeywords(from, to, &status);
    for (const char* keyword : {"GPSOFFET", "CLOCKAPP", "TSTART", "TSTOP", "TELAPSE", "ONTIME",
                                "DATE-OBS", "DATE-END", "TIME-OBS", "TIME-END"})
        copy(keyword);
    if (status) fail(1, "ERROR: failed to copy keywords");
}

double toTime(const std::string& text, const char* parameter) {
    char* end = nullptr;
    const double time = std::strtod(text.c_str(), &end);
    // Refuses text without a number, text with something after the number, such as 100s, and the
    // inf and nan that strtod accepts.
    if (end == text.c_str() || *end != '\0' || !std::isfinite(time))
        fail(-1, std::string("ERROR: ") + parameter + " is neither a time nor DEFAULT: " + text);
    return time;
}

// A number in the parameter is taken as it is, while a keyword's time is turned into seconds by
// the header's unit. With DEFAULT and no keyword there is no time, and inverted then adds nothing
// at that end.
std::optional<double> marginTime(fitsfile* input, const std::string& value, const char* parameter,
                                 const char* keyword, const char* substitute) {
    const std::string text(text::trimmed(value));
    if (!text::isEqualNoCase(text, "DEFAULT")) return toTime(text, parameter);
    if (const auto time = fitscalls::readTimeKey(input, keyword)) return *time * keywordUnit(input);
    std::printf("No %s keyword in input file header, will use %s time.\n", keyword, substitute);
    return std::nullopt;
}

void initialize(Run& run) {
    const InversionParams& par = run.par;
    // For an outfile that doesn't exist yet, equivalent returns false and sets the error code
    // instead of throwing, so a new file passes. The check must come before createOutput, which
    // with clobber could replace the input.
    std::error_code isMissing;
    if (std::filesystem::equivalent(zwutils::inputPath(par.infile), par.outfile, isMissing))
        fail(1, "ERROR: cannot have outfile=infile");
    openInput(run);
    createOutput(run);
    fitsfile* const input = run.input->handle;
    copyKeywords(input, *run.output);
    // Without margingti both ends stay empty, so only gaps between the given intervals are
    // written, and none if there are no intervals.
    if (!par.margingti) return;
    run.start = marginTime(input, par.tstart, "tstart", "TSTART", "first start");
    run.stop = marginTime(input, par.tstop, "tstop", "TSTOP", "last stop");
}

/// Why the table's times can't be read.
std::string faultOf(fitsfile* input, const std::string& infile, int status) {
    // Used for COL_NOT_FOUND, where one of the two is absent: if START is there, it is STOP.
    const char* const missing = fitscalls::findColumn(input, "START") ? "STOP" : "START";
    if (status == COL_NOT_FOUND)
        return std::string("ERROR: input ") + missing + " column may not exist.";
    if (status == END_OF_FILE) return "ERROR: " + infile + " is cut short.";
    return "ERROR: could not read input START and STOP columns as times.";
}

// Goes on after a bad row, so that one run reports them all before it fails. Rows with NULL are
// left out without failing, and a row with equal START and STOP is kept.
std::vector<Interval> readIntervals(fitsfile* input, const std::string& infile) {
    int status = 0;
    const std::vector<Interval> rows = fitscalls::readIntervals(input, &status);
    if (status) fail(status, faultOf(input, infile, status));
    std::vector<Interval> intervals;
    bool isValid = true;
    for (std::size_t row = 0; row < rows.size(); ++row) {
        const Interval& interval = rows[row];
        // This test has to come first: a comparison with NaN is false, so the row would otherwise
        // pass as valid.
        if (std::isnan(interval.start) || std::isnan(interval.stop)) {
            std::printf("Row %zu: skipping input row with NULL START or STOP\n", row + 1);
        } else if (interval.stop < interval.start) {
            std::printf("ERROR: input GTI file %s has negative time interval at row %zu.\n",
                        infile.c_str(), row + 1);
            std::puts("   Please correct input file and re-run flormek.");
            isValid = false;
        } else {
            intervals.push_back(interval);
        }
    }
    if (!isValid) fail(-1, "");
    return intervals;
}

// time picks the member to write, so both columns share this code. CFITSIO lengthens the table to
// hold the values.
void writeTimes(fitsfile* output, int column, const std::vector<Interval>& rows,
                double Interval::* time, const char* name) {
    std::vector<double> values;
    for (const Interval& row : rows) values.push_back(row.*time);
    int status = 0;
    if (fits_write_col_dbl(output, column, 1, 1, static_cast<long>(values.size()), values.data(),
                           &status))
        fail(status, std::string("ERROR: could not write output ") + name + " data. " +
                         fitscalls::statusText(status));
}

/// The copied keywords told of the input's intervals. With the whole span that the run took, which
/// may begin before TSTART, inverting the output gives the input again.
void updateTimes(const Run& run, const std::vector<Interval>& given,
                 const std::vector<Interval>& rows) {
    // The output's span goes from the least to the greatest of these. With 100 to 200 and 300 to
    // 400 given, start 0, stop 500 and dt 0, the rows are 0 to 100, 200 to 300 and 400 to 500: the
    // span is 0 to 500 and onTime 300.
    std::vector<double> ends;
    const auto include = [&](const std::vector<Interval>& list) {
        for (const Interval& each : list) ends.insert(ends.end(), {each.start, each.stop});
    };
    for (const std::optional<double>& end : {run.start, run.stop})
        if (end) ends.push_back(*end);
    // Without margingti the span is that of the rows alone, 200 to 300 for the same intervals.
    if (run.par.margingti) include(given);
    include(rows);
    // With neither rows nor known ends there is nothing to compare, and minmax needs at least one
    // element; both times become 0.
    if (ends.empty()) ends = {0};
    const auto [start, stop] = std::ranges::minmax(ends);
    const double onTime = intervals::length(rows);
    int status = 0;
    fitscalls::updateSpan(*run.output, {start, stop}, &status);
    fitscalls::updateTotals(*run.output, onTime, [&](auto&) { return onTime; }, &status);
    if (status) fail(status, "ERROR: could not update the keywords of the times.");
    if (start == stop)
        std::puts("Output TSTART and TSTOP are equal; expect output file to have zero rows.");
}

void doWork(const Run& run) {
    // inverted widens its own copy, so given keeps its ends without the margin for updateTimes.
    const std::vector<Interval> given = readIntervals(run.input->handle, run.par.infile),
                                rows = inverted(given, run.start, run.stop, run.par.dt);
    std::printf("Writing %zu output GTI rows\n", rows.size());
    writeTimes(*run.output, 1, rows, &Interval::start, "START");
    writeTimes(*run.output, 2, rows, &Interval::stop, "STOP");
    updateTimes(run, given, rows);
}

// The checksum covers the table as it stands, so nothing may change it between here and finish.
// After a failed step main doesn't call this, and finish isn't reached.
void finalize(Run& run) {
    int status = 0;
    fits_write_chksum(*run.output, &status);
    try {
        run.output->finish(status);
    } catch (const zwutils::WriteFailure& failure) {
        fail(failure.status, std::string("ERROR: ") + failure.what());
    }
    zwutils::endRun();
    std::printf("\nGTI inversion complete.  Output GTI FITS file: %s\n\n", run.par.outfile.c_str());
}

/// Returns the exit status of a step that fails.
int attempt(const char* name, const std::function<void()>& step) {
    int status = 0;
    // Failure doesn't derive from std::exception, so it needs its own handler; the other one
    // catches standard exceptions, which carry no status, and gives them 1.
    try {
        step();
        return 0;
    } catch (const Failure& failure) {
        status = failure.status;
        if (!failure.message.empty()) std::puts(failure.message.c_str());
    } catch (const std::exception& error) {
        status = 1;
        std::printf("ERROR: %s\n", zwutils::withFinalNames(error.what()).c_str());
    }
    std::printf("Error in %s, status %d, exiting.\n", name, status);
    // The shell sees the low eight bits only.
    return status % 256 == 0 ? 1 : status;
}

}  // namespace

// The steps run in this order, and the first that fails keeps the later ones from running, as
// status is then no longer 0. vuq_trad_close is called either way.
int main(int argc, char** argv) {
    Run run;
    int status = attempt("getPars", [&] { run.par = getPars(argc, argv); });
    zwutils::startRun();
    if (status == 0 && run.par.debug) listParameters(run.par);
    if (status == 0) status = attempt("initialize", [&] { initialize(run); });
    if (status == 0) status = attempt("doWork", [&] { doWork(run); });
    if (status == 0) status = attempt("finalize", [&] { finalize(run); });
    if (status == 0 && run.par.debug) writePlotScript(run.par);
    vuq_trad_close(0);
    return status;
}
