/// Gives the rows of calorimeter files the sample count at which their event, reading or interval
/// happened.

#include <array>
#include <cmath>
#include <cstdio>

#include "clockfiles/roughtime.h"
#include "filekind.h"
#include "keywordcheck/keywordcheck.h"
#include "libqorfits_1.0/readtable.h"
#include "outputcolumns/outputcolumns.h"
#include "parametervalues/calibrationparameter.h"
#include "parametervalues/numberlist.h"
#include "qorapp.h"
#include "qormission.h"
#include "qortime.h"
#include "samplecount.h"
#include "text/text.h"
#include "toolrun/toolrun.h"

using outputcolumns::addColumn;
using outputcolumns::requireNullValue;
using qorlog::fail;
using qorlog::logInfo;
using namespace qmvsamcnt;
using qorqmv::samcntcoeff::Coefficients;

namespace {

// Starts with the text of the parameters. initialize then replaces DEFAULT names, the pattern in
// col1 and the coefficient file, so doWork must run after it.
struct Params {
    std::string infile, outfile, coeftime;
    std::array<std::string, 5> columns;
    std::string outcol, timever1, timever2;
};

/// What initialize finds out for doWork.
struct Run {
    qorfits::FilePtr table = nullptr;
    // Points to one of the named kinds, such as pixelEvents, and is compared by address, so a copy
    // of a kind would match none of them.
    const FileKind* kind = nullptr;
    std::vector<std::string> outputs;  ///< one or two columns
    // Stays zero for pixel events, whose vernier comes from each row, and for housekeeping, which
    // has none.
    Verniers verniers{};
    Coefficients coefficients{};
};

Params getPar() {
    using qorapp::getParString;
    // The braces make the parameters be asked for in this order.
    return Params{getParString("infile"),
                  getParString("outfile"),
                  getParString("coeftime"),
                  {getParString("col1"), getParString("col2"), getParString("col3"),
                   getParString("col4"), getParString("col5")},
                  getParString("outcol"),
                  getParString("timever1"),
                  getParString("timever2")};
}

// Replaces each DEFAULT, in any case of letters, with the column name that the kind of file
// prescribes. A name that the user gave stays as it is.
void chooseColumns(const FileKind& kind, Params& par) {
    const auto isOpen = [](const std::string& name) {
        return text::isEqualNoCase(name, "DEFAULT");
    };
    std::string inputs;
    for (size_t i = 0; i < par.columns.size(); ++i) {
        // A null entry means that this kind doesn't take its column from the parameter, so the
        // text may still be DEFAULT and is no column name yet.
        if (!kind.inputs[i]) continue;
        if (isOpen(par.columns[i])) par.columns[i] = kind.inputs[i];
        inputs += (inputs.empty() ? "" : ", ") + par.columns[i];
    }
    if (isOpen(par.outcol)) par.outcol = kind.output;
    logInfo(2) << "Input columns: " << inputs << std::endl;
    logInfo(2) << "Output column: " << par.outcol << std::endl;
}

void createOutputColumn(Run& run, const std::string& column, const std::string& neighbour,
                        const std::string& time) {
    if (addColumn(run.table, {column, "D", "Used to " + time}, neighbour))
        logInfo(2) << "Creating output column: " << column << std::endl;
    // Rows without a count are written as null, so a column that the file had before needs a null
    // value as well.
    requireNullValue(run.table, column);
    run.outputs.push_back(column);
}

void createOutputColumns(const Params& par, Run& run) {
    // The # is demanded only where name is called, that is, for the two kinds with two output
    // columns. SAMPLECNT# gives pixel events SAMPLECNT and SAMPLECNTTRIG, while other files can
    // use a plain name such as COUNT.
    const auto name = [&](const char* ending) { return replaceHash(par.outcol, ending, "outcol"); };
    if (run.kind == &pixelEvents) {
        // The order fixes which count goes where: output 0 is written from counts[0], the only one
        // that countEvent moves back to the pulse's start.
        createOutputColumn(run, name(""), par.columns[3], "calculate TIME");
        createOutputColumn(run, name("TRIG"), name(""), "calculate TRIGTIME");
    } else if (run.kind == &lostIntervals) {
        // Spelled as in the files that are already in use.
        createOutputColumn(run, name("1"), par.columns[3], "calculte START");
        createOutputColumn(run, name("2"), name("1"), "calculte STOP");
    } else {
        createOutputColumn(run, par.outcol, par.columns[0], "calculate TIME");
    }
}

// Blanks around DEFAULT don't matter. Other text has to be a whole number; 4x, for instance, ends
// the run with a message that names the parameter.
int vernierOf(const char* parameter, const std::string& text, int ordinary) {
    if (text::isEqualNoCase(text::trimmed(text), "DEFAULT")) return ordinary;
    return parametervalues::wholeNumberOf(parameter, text);
}

void chooseVerniers(const Params& par, Run& run) {
    if (run.kind == &lostIntervals) {
        // By default the start moves by 23/16 = 1.4375 samples and the stop by -8/16 = -0.5, so an
        // interval shrinks at both ends.
        run.verniers = {vernierOf("timever1", par.timever1, 23),
                        vernierOf("timever2", par.timever2, -8)};
        logInfo(2) << "Using timever1, timever2 = " << run.verniers.start << ", "
                   << run.verniers.stop << std::endl;
    } else if (run.kind == &anticoEvents) {
        // Only the start is set, because countEvent uses no other. Pixel events don't come here,
        // as they read their vernier through col2.
        run.verniers.start = vernierOf("timever1", par.timever1, 0);
        logInfo(2) << "Using timever1 = " << run.verniers.start << std::endl;
    }
}

// Turns mission time into the date by which coefficients are searched. The time counts from the
// day in MJDREFI; 56658, for example, is 1 January 2014.
std::string dateOf(double time, qorfits::FilePtr table) {
    qortime::QorDateTime epoch, date;
    const qortime::QorMJDTime day(static_cast<double>(qorfits::getKeyValLLong(table, "MJDREFI")));
    qortime::reformatMJDAsDateTime(day, epoch);
    qortime::convertMissionTimeToTT(time, epoch, date);
    return date.getDateTimeAsStr(0);
}

void logCoefficients(const Coefficients& table) {
    logInfo(3) << std::endl;
    logInfo(3) << "Table of time coefficients:" << std::endl;
    logInfo(3) << "     PIXEL      A_HIGH      B_HIGH      C_HIGH      A_MID       B_MID       "
                  "C_MID       A_LOW       B_LOW       C_LOW"
               << std::endl;
    for (int pixel = 0; pixel < qorqmv::pixelCount; ++pixel) {
        // The largest double has 309 digits before the point. With a sign, the point and four
        // decimals that makes 315 characters, and a closing zero.
        char text[400];  // of the largest double
        std::snprintf(text, sizeof text, "%10d", pixel);
        std::string line = text;
        for (const double* values : {table.aHigh, table.bHigh, table.cHigh, table.aMid, table.bMid,
                                     table.cMid, table.aLow, table.bLow, table.cLow}) {
            std::snprintf(text, sizeof text, "%12.4f", values[pixel]);
            line += text;
        }
        logInfo(3) << line << std::endl;
    }
    logInfo(3) << std::endl;
}

// Picks one set of coefficients for the whole file by a single time, so events after a change of
// coefficients in mid-file still use the set of the beginning.
void loadCoefficients(Params& par, Run& run) {
    const std::optional<double> time = clockfiles::firstRoughTime(run.table);
    // The time is dereferenced below, which relies on fail not coming back.
    if (!time) fail("no row of " + par.infile + " has an S_TIME to choose coefficients by");
    // The result replaces the parameter's text, because loading needs the name of a file where the
    // user may have given a word such as QUIRN.
    par.coeftime = parametervalues::resolveParameter("coeftime", par.coeftime,
                                                     {.fileType = "QMV time interval",
                                                      .instrument = "QMV",
                                                      .codeName = "ARRCOEFFS",
                                                      .date = dateOf(*time, run.table),
                                                      .detector = "PIXEL"});
    qorqmv::samcntcoeff::loadCoefficients(
        par.coeftime, keywordcheck::convertTime(*time, run.table, par.coeftime), run.coefficients);
    logCoefficients(run.coefficients);
}

// Works on the copy at outfile. The order matters: the kind must be known before its columns are
// chosen, and the columns must be chosen before the output columns are placed beside them.
void initialize(Params& par, Run& run) {
    qorfits::clone(par.infile, par.outfile, &run.table, true);
    if (qorfits::isPrimary(run.table)) qorfits::firstHDU(run.table, qorfits::binaryTable);
    // In some observations no pixel loses events.
    if (!qorfits::keywordExists(run.table, "EXTNAME") ||
        qorfits::getKeyValStr(run.table, "EXTNAME") != lostIntervals.extension)
        qormission::checkEmptyTable(run.table, par.infile);
    run.kind = &recognize(run.table);
    // The table recognized as housekeeping may be another extension than the one with the sample
    // counts. The move has to come before columns are added, or they would land in the wrong
    // table.
    if (run.kind == &housekeeping) qorfits::move(run.table, housekeeping.extension);
    logInfo(2) << "Filename, extension, file type = " << par.infile << ", " << run.kind->extension
               << ", " << run.kind->name << std::endl;
    chooseColumns(*run.kind, par);
    createOutputColumns(par, run);
    if (run.kind == &lostIntervals) {
        // For lost intervals col1 names both ends by a #, as EL_#_LP does for EL_START_LP and
        // EL_STOP_LP. The stop is derived first, since the next line overwrites the pattern.
        par.columns[1] = replaceHash(par.columns[0], "STOP", "col1");
        par.columns[0] = replaceHash(par.columns[0], "START", "col1");
    }
    chooseVerniers(par, run);
    // The other kinds keep coefficients of zero and don't read them, since countEvent calls
    // triggerDelay for pixel events only.
    if (run.kind == &pixelEvents) loadCoefficients(par, run);
    qorapp::writeParametersToLog();
}

/// A row of the table.
struct Row {
    // For events, first is a buffer position and second, with pixel events, the vernier. For lost
    // intervals they are the two end positions, for housekeeping a sample count and a base count.
    long long first = 0, second = 0;  ///< what col1 and col2 hold
    Buffer buffer;
    Pulse pulse;
    std::array<char, 4> clockNulls{};  ///< of first, second and the buffer
    char isLost = 0;
    qormission::ProcStatus procStatus;
    std::array<double, 2> counts{};
    std::array<char, 2> nulls{};

    // Ties members to columns by address, so the Row must stay in place while the router is in
    // use. A column that is not connected leaves its member and its null flag at zero, so
    // lacksClock ignores it.
    void connect(const Params& par, const Run& run, qorfits::Router& row) {
        using qorfits::readOnly;
        const FileKind* kind = run.kind;
        row.connectScalar(readOnly, par.columns[0], first, &clockNulls[0]);
        if (kind != &anticoEvents)
            row.connectScalar(readOnly, par.columns[1], second, &clockNulls[1]);
        if (kind != &housekeeping) {
            row.connectScalar(readOnly, par.columns[2], buffer.writePosition, &clockNulls[2]);
            row.connectScalar(readOnly, par.columns[3], buffer.sampleCount, &clockNulls[3]);
        }
        // The flag is optional. Without its column isLost stays 0, and no event of this kind
        // counts as lost.
        if (kind == &anticoEvents && qorfits::haveColumn(run.table, par.columns[4]))
            row.connectBits(readOnly, par.columns[4], {&isLost, 1});
        if (kind == &pixelEvents) {
            // A missing grade becomes rejected, for which triggerDelay gives 0. A missing pixel
            // becomes -1, which countEvent turns into a null start.
            row.connectScalar(readOnly, "ITYPE", pulse.grade, qorfits::ifNull(qorqmv::rejected));
            row.connectScalar(readOnly, "RISE_TIME", pulse.riseTime);
            // A null steepness has no flag of its own. It arrives as NaN, spreads through the
            // delay and is caught by the isnan test in countEvent.
            row.connectScalar(readOnly, "DERIV_MAX", pulse.steepest);
            row.connectScalar(readOnly, "PIXEL", pulse.pixel, qorfits::ifNull(-1));
        }
        procStatus.connect(row, readOnly);
        for (size_t i = 0; i < run.outputs.size(); ++i)
            row.connectScalar(qorfits::writeOnly, run.outputs[i], counts[i], &nulls[i]);
    }

    // Fills both counts even if the file has one output column; connect ties only as many as there
    // are columns.
    void set(double count) { counts = {count, count}; }
    void setNull() { nulls = {1, 1}; }
    bool lacksClock() const { return clockNulls != std::array<char, 4>{}; }
    bool hasNull() const { return nulls[0] || nulls[1]; }
};

// Takes the trigger's count for both outputs, then moves counts[0] of a pixel event back by the
// delay. For position 100 in the lap before the one that began at 1000000, and vernier 8, the
// trigger is at 1000000 - 262144 + 100 + 0.5 = 737956.5.
void countEvent(const Run& run, long long number, Row& row) {
    const std::optional<double> count = countAt(row.first, row.buffer);
    if (!count) {
        logInfo(2) << "DeltaLap for row " << number
                   << " is invalid: " << lapsSince(row.first, row.buffer)
                   << "; setting SampleCnt=NULL\n";
        row.setNull();
        return;
    }
    const bool isPixel = run.kind == &pixelEvents;
    row.set(*count +
            (isPixel ? static_cast<double>(row.second) : run.verniers.start) * vernierUnit);
    if (!isPixel) return;
    // The pixel indexes the coefficient arrays, so it has to be checked before triggerDelay.
    // Without a valid one the start becomes null, but the trigger count remains.
    if (row.pulse.pixel >= 0 && row.pulse.pixel < qorqmv::pixelCount)
        row.counts[0] -= triggerDelay(row.pulse, run.coefficients);
    else
        row.counts[0] = NAN;
    row.nulls[0] = std::isnan(row.counts[0]);
}

void countInterval(const Run& run, Row& row) {
    if (const auto interval = lostInterval(row.first, row.second, row.buffer, run.verniers))
        row.counts = {interval->start, interval->stop};
    else
        row.setNull();
}

void doWork(const Params& par, const Run& run) {
    // A housekeeping row with sample count 1000 and base count 200 thus gives 1000 + 200 / 400 =
    // 1000.5.
    constexpr double basesPerSample = 400;
    Row row;
    qorfits::Router router(run.table);
    row.connect(par, run, router);
    long long read = 0, nulls = 0, lost = 0;
    qorfits::forEachRow(run.table, [&] {
        ++read;
        // The flags still hold the last row's result, and the branches below set them without
        // clearing them.
        row.nulls = {};
        // Only the second status bit voids a row; the others have no effect here. As this test
        // comes first, such a row is not counted as lost.
        if (row.procStatus.bits[1]) {
            row.setNull();
        } else if (row.isLost || row.pulse.grade == qorqmv::lost) {
            // Rows without an ITYPE column connected keep grade 0, so only pixel events get here
            // by their grade.
            row.setNull();
            ++lost;
        } else if (row.lacksClock()) {
            // Has to come before the arithmetic below, which would otherwise use a position or
            // buffer count that the file doesn't give.
            row.setNull();
        } else if (run.kind == &housekeeping) {
            row.set(static_cast<double>(row.first) +
                    static_cast<double>(row.second) / basesPerSample);
        } else if (run.kind == &lostIntervals) {
            countInterval(run, row);
        } else {
            countEvent(run, read, row);
        }
        // Adds one per row, even if both outputs are null.
        nulls += row.hasNull();
        qorfits::writeRow(run.table);
    });
    logInfo(2) << std::endl;
    logInfo(2) << "Row counts " << std::endl;
    logInfo(2) << "  num rows:           " << read << std::endl;
    logInfo(2) << "  num NULL:           " << nulls << std::endl;
    if (run.kind == &anticoEvents) logInfo(2) << "  num lost:           " << lost << std::endl;
}

}  // namespace

int main(int argc, char** argv) {
    // The steps below capture both by reference. getPar fills par, initialize completes par and
    // run, and doWork only reads them, so they must outlive runTool.
    Params par;
    Run run;
    return toolrun::runTool(
        argc, argv, [&] { par = getPar(); }, [&] { initialize(par, run); },
        [&] { doWork(par, run); }, [&] { qorfits::close(run.table); },
        {.tag = zwutils::laterReleaseTag});
}
