/// Ties the calorimeter's secondary pulses to the primary pulses that they follow, and grades
/// events anew on request.

#include "deltatimes/deltatimes.h"
#include "groupfinder.h"
#include "keywordcheck/keywordcheck.h"
#include "libqorfits_1.0/readtable.h"
#include "libqorfits_1.0/selecttable.h"
#include "outputcolumns/outputcolumns.h"
#include "qorapp.h"
#include "regrader.h"
#include "screening.h"
#include "text/text.h"
#include "toolrun/toolrun.h"

using outputcolumns::addColumn;
using outputcolumns::requireNullValue;
using qorlog::fail;
using qorlog::logInfo;
using qorlog::logRow;
using namespace qmvsecid;

namespace {

void checkDetector(qorfits::FilePtr events) {
    keywordcheck::requireKeyword(events, "INSTRUME", {"QMV"}, "input file");
    keywordcheck::requireKeyword(events, "DETNAM", {"PIXEL"}, "input file");
}

void createColumns(qorfits::FilePtr events) {
    constexpr long long null = -9999;
    addColumn(events, {"INDEX", "J", "qmvsecid"});
    // assignGroups() sets nulls in these two, for events that are screened out and, in SEQ, for
    // orphans. INDEX gets a number in each row and needs no null.
    for (const char* column : {"GROUPS", "SEQ"}) {
        addColumn(events, {.name = column, .format = "J", .description = "qmvsecid", .null = null});
        requireNullValue(events, column);
    }
}

// Takes each interval from its parameter where that is a number, in ms, so that 70 becomes 0.07 s,
// and otherwise from the time interval file. Relies on the intervals coming in negative, which is
// how one still to be loaded is told from one that was given. Without regrading, dtprimary and
// dtlowmid are not looked at and their intervals stay as they came.
void settleIntervals(const Par& par, qorfits::FilePtr events, GradeIntervals& intervals) {
    constexpr double millisecond = 0.001;
    deltatimes::DeltaTimeFile file("time interval QUIRN file names must be consistent");
    const auto read = [&](const std::string& text, const char* parameter, double& interval) {
        const std::optional<double> number = file.numberIn(text);
        if (!number) return;
        interval = *number * millisecond;
        // Written this way round to refuse NaN as well. A negative value let through would count
        // as not given further down.
        if (!(interval > 0)) fail(std::string(parameter) + " parameter must be greater than zero");
    };
    read(par.dtmidhigh, "dtmidhigh", intervals.midHigh);
    if (par.regrade) {
        read(par.dtprimary, "dtprimary", intervals.primary);
        read(par.dtlowmid, "dtlowmid", intervals.lowMid);
    }
    if (!file.isNamed()) return;
    const auto loaded = file.load(events, qorfits::getKeyValStr(events, "DATE-OBS"),
                                  qorfits::getKeyValDbl(events, "TSTART"));
    if (intervals.midHigh < 0) intervals.midHigh = file.require(loaded.midHigh, "dtmidhigh");
    if (par.regrade && intervals.primary < 0)
        intervals.primary = file.require(loaded.primary, "dtprimary");
    if (par.regrade && intervals.lowMid < 0)
        intervals.lowMid = file.require(loaded.lowMid, "dtlowmid");
}

void logIntervals(const Par& par, const GradeIntervals& intervals) {
    logInfo(2) << "Delta time values used: " << std::endl;
    if (par.regrade) {
        logInfo(2) << "  dtprimary: " << intervals.primary << std::endl;
        logInfo(2) << "  dtlowmid:  " << intervals.lowMid << std::endl;
    } else {
        logInfo(2) << "  dtprimary: not used" << std::endl;
        logInfo(2) << "  dtlowmid:  not used" << std::endl;
    }
    logInfo(2) << "  dtmidhigh: " << intervals.midHigh << std::endl;
}

void initialize(const Par& par, qorfits::FilePtr& events, GradeIntervals& intervals) {
    // Comes first because all that follows works on the copy and adds its columns there.
    qorfits::clone(par.infile, par.outfile, &events, true);
    qorfits::selectTable(events, "EVENTS");
    qormission::checkEmptyTable(events, par.infile);
    checkDetector(events);
    createColumns(events);
    keywordcheck::requireTimes(events, par.infile);
    settleIntervals(par, events, intervals);
    logIntervals(par, intervals);
    // Comes after the log, so that the values in question can be read there. Equal values are
    // refused too. Without regrading, lowMid is still what it was at the start.
    if (!(intervals.lowMid < intervals.midHigh)) fail("dtlowmid must be smaller than dtmidhigh");
    qorapp::writeParametersToLog();
}

void createGradeColumn(const Par& par, qorfits::FilePtr events) {
    logInfo(2) << "Regrading events - output column: " << par.itypecol << std::endl;
    // Names of columns don't mind the case of letters.
    if (text::isEqualNoCase(par.itypecol, "ITYPE"))
        fail(
            "Not allowed to overwrite the ITYPE column when regrading, set itypecol to another "
            "value");
    if (outputcolumns::addChosenColumn(events, {par.itypecol, "B", "qmvsecid"}))
        logInfo(2) << "Adding column, " << par.itypecol << ", for storing new grades" << std::endl;
}

using GradeCounts = std::array<long long, qorqmv::gradeCount>;

void logGrades(const Screening& screening, const GradeCounts& grades, long long changes) {
    logInfo(2) << "Results of regrading: " << std::endl;
    screening.logCounts();
    const auto line = [](const std::string& label, long long count) {
        logInfo(2) << label << count << std::endl;
    };
    long long regraded = 0;
    for (const long long count : grades) regraded += count;
    line("  Number being regraded:                       ", regraded);
    // In the order of the grade numbers, as the grade is the index.
    const char* names[] = {"Hp", "Mp", "Ms", "Lp", "Ls"};
    for (size_t grade = 0; grade < grades.size(); ++grade)
        line(std::string("  Number of ") + names[grade] +
                 " events (ITYPE = " + std::to_string(grade) + "):             ",
             grades[grade]);
    line("  Number of events where grade changed:        ", changes);
}

/// Fills the grade column. A row first gets its old grade; the new one is known when the pixel's
/// next event comes.
void regrade(const Par& par, qorfits::FilePtr events, const GradeIntervals& intervals) {
    createGradeColumn(par, events);
    Event event;
    int grade = 0;
    qorfits::Router router(events);
    event.connect(par, "ITYPE", router);
    router.connectScalar(qorfits::writeOnly, par.itypecol, grade);
    Screening screening(par, Screening::regrading);
    Regrader regrader(intervals);
    GradeCounts grades{};
    long long changes = 0;
    qorfits::forEachRow(events, [&] {
        // Written before anything else, so that events that are screened out, or whose new grade
        // never comes, keep the old one.
        grade = event.grade;
        qorfits::writeRow(events);
        const long long row = qorfits::currentRow(events);
        if (!screening.accepts(row, event)) return;
        // What comes back concerns an earlier event of the pixel, at change->row, and not this
        // one.
        const auto change = regrader.add(row, event.time, event.pixel, event.grade);
        if (!change) return;
        // Counts grades that stay the same as well, so the sum in logGrades() covers each event
        // that got a verdict.
        ++grades[change->after];
        if (change->after == change->before) return;
        ++changes;
        logRow() << "Row " << change->row << ": ITYPE change; original, new = " << change->before
                 << ", " << change->after << '\n';
        grade = change->after;
        // Goes back to overwrite the grade of the earlier row, then returns, so that the loop
        // finds the position it left.
        qorfits::gotoRow(events, change->row);
        qorfits::writeRow(events);
        qorfits::gotoRow(events, row);
    });
    logGrades(screening, grades, changes);
}

/// What the tool says of an event.
struct Membership {
    long long index = 0, group = 0, sequence = 0;
    // Nonzero writes a null in place of the number.
    char groupNull = 0, sequenceNull = 0;

    void connect(qorfits::Router& row) {
        row.connectScalar(qorfits::writeOnly, "INDEX", index);
        row.connectScalar(qorfits::writeOnly, "GROUPS", group, &groupNull);
        row.connectScalar(qorfits::writeOnly, "SEQ", sequence, &sequenceNull);
    }
};

// Reads the grades from itypecol, which regrade() must have filled before if events are graded
// anew. A rejected event is written at once; an accepted one goes to the finder, which writes it
// through the callback when its group is settled, perhaps many rows later. By the end of finish()
// each row has its INDEX.
void assignGroups(const Par& par, qorfits::FilePtr events, const GradeIntervals& intervals) {
    Event event;
    Membership membership;
    qorfits::Router router(events);
    event.connect(par, par.itypecol, router);
    membership.connect(router);
    logInfo(2) << "Assigning secondaries" << std::endl;
    Screening screening(par, Screening::grouping);
    const auto write = [&](long long row, long long group, int sequence) {
        // INDEX is the row's own number. An orphan has sequence 0 and gets a null SEQ, but its
        // GROUPS is a number: an orphan at row 11 behind a high-resolution primary at row 10 gets
        // -10.
        membership = {row, group, sequence, 0, sequence == 0};
        qorfits::gotoRow(events, row);
        qorfits::writeRow(events);
    };
    // The finder compares with <, so a positive tol lets a secondary that comes exactly at the
    // interval still join.
    GroupFinder finder(intervals.primary + par.tol, intervals.midHigh + par.tol, write);
    qorfits::forEachRow(events, [&] {
        const long long row = qorfits::currentRow(events);
        if (!screening.accepts(row, event)) {
            // The finder never sees this event, so it neither extends nor closes a group.
            membership = {row, 0, 0, 1, 1};
            qorfits::writeRow(events);
            return;
        }
        finder.add(row, event.time, event.pixel, event.grade);
        // add() may have written earlier rows and so moved away from this one.
        qorfits::gotoRow(events, row);
    });
    // Groups still open at the end of the table are written here.
    finder.finish();
    logInfo(2) << "Results of secondary assignment: " << std::endl;
    screening.logCounts();
    finder.logCounts();
}

void doWork(const Par& par, qorfits::FilePtr events, const GradeIntervals& intervals) {
    if (par.regrade) regrade(par, events, intervals);
    assignGroups(par, events, intervals);
}

}  // namespace

int main(int argc, char** argv) {
    // The steps below share these three objects: the first fills par, the second opens events and
    // settles intervals, the third works with them and the last closes events.
    Par par;
    qorfits::FilePtr events = nullptr;
    GradeIntervals intervals;
    return toolrun::runTool(
        argc, argv, [&] { par = getPar(); }, [&] { initialize(par, events, intervals); },
        [&] { doWork(par, events, intervals); }, [&] { qorfits::close(events); },
        {.parameterList = toolrun::RunDifferences::ParameterList::never});
}
