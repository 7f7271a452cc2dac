/// Gives the rows of a file their times: turns the counters of the clocks on board into mission
/// time, and that into UTC.

#include "calibrationloading.h"
#include "clockfiles/roughtime.h"
#include "extensiontimes.h"
#include "keywordcheck/keywordcheck.h"
#include "libqorfits_1.0/openfile.h"
#include "parametervalues/calibrationparameter.h"
#include "qorapp.h"
#include "qormission.h"
#include "toolrun/toolrun.h"

using qorlog::fail;
using qorlog::logInfo;
using namespace qortimelib;

namespace {

/// Tells why a file without any rough time has none.
[[noreturn]] void failWithoutTime(const Par& par, qorfits::FilePtr file) {
    // Each binary table with an S_TIME column goes through checkEmptyTable. The general message
    // below is reached only when that returns for all of them, or when no table has the column.
    for (bool isTable = qorfits::firstHDU(file, qorfits::binaryTable); isTable;
         isTable = qorfits::nextHDU(file, qorfits::binaryTable))
        if (qorfits::haveColumn(file, "S_TIME")) qormission::checkEmptyTable(file, par.infile);
    fail("No S_TIME column found in " + par.infile + " can not perform QUIRN query");
}

/// The date of the first row with a rough time, from the current HDU on.
std::string findQueryDate(const Par& par, qorfits::FilePtr file) {
    // The loop stops without moving on once a time is found, so the file stays at the HDU that
    // gave it, and the reference epoch below is read from that same header.
    std::optional<double> time;
    do {
        if (qorfits::haveColumn(file, "S_TIME")) time = clockfiles::firstRoughTime(file);
    } while (!time && qorfits::nextHDU(file, qorfits::anyHDU));
    // failWithoutTime() doesn't return, so the time can be dereferenced from here on.
    if (!time) failWithoutTime(par, file);
    qortime::QorDateTime epoch, date;
    qortime::reformatMJDAsDateTime(
        {qorfits::getKeyValLLong(file, "MJDREFI"), qorfits::getKeyValDbl(file, "MJDREFF")}, epoch);
    qortime::convertMissionTimeToTT(*time, epoch, date);
    return date.getDateTimeAsStr(0);
}

// The resolved path is written back into par, so whatever uses par afterwards sees the file that
// was really loaded.
void loadColumnNames(Par& par, timecoldef::ColDefInfo& names) {
    par.coldeffile = parametervalues::resolveParameter(
        "coldeffile", par.coldeffile,
        {.fileType = "column definitions", .instrument = "GEN", .codeName = "TIMECOLDEF"});
    logInfo(2) << "QUIRN File found: " << par.coldeffile << std::endl;
    timecoldef::load(par.coldeffile, names);
}

void loadLeapSeconds(Par& par, qortime::leapsec::LeapSecTable& table) {
    par.leapsecfile = parametervalues::resolveParameter("leapsecfile", par.leapsecfile,
                                                        parametervalues::leapSecondQuery);
    logInfo(3) << "Using leapsecond file: " << par.leapsecfile << std::endl;
    qortime::leapsec::load(par.leapsecfile, table);
}

// Needs the file where findQueryDate() left it, since the epoch check works on that HDU. The log's
// two row counts differ by the NULL rows: only the others get an entry in tim.time.
void loadClock(const Par& par, qorfits::FilePtr file, qormission::timfile::TimFileData& tim) {
    const qorfits::OpenFile clock(par.timfile);
    qormission::timfile::loadTimFile(clock, tim);
    keywordcheck::requireSameEpoch(file, clock);
    logInfo(2) << "Loaded TIM file: " << par.timfile << std::endl;
    logInfo(2) << "  Number of total rows: " << tim.rowCount << std::endl;
    logInfo(2) << "  Number of non-NULL rows: " << tim.time.size() << std::endl;
}

// Cloning comes first because file is from then on the output, which all later steps read and
// change. The leap seconds are loaded in either mode, while the query date, column names and clock
// table are filled only if times are to be calculated.
void initialize(Par& par, qorfits::FilePtr& file, TimeTables& tables) {
    qorfits::clone(par.infile, par.outfile, &file, true);
    logInfo(2) << "Cloned input file, " << par.infile << ", to output file, " << par.outfile << "."
               << std::endl;
    if (par.calctime) {
        tables.queryDate = findQueryDate(par, file);
        loadColumnNames(par, tables.columnNames);
    }
    loadLeapSeconds(par, tables.leapSeconds);
    if (par.calctime) loadClock(par, file, tables.tim);
}

// Times one table after another and merges their ranges and counters. The UTC epoch is simply that
// of the last table timed.
void doWork(Par& par, qorfits::FilePtr file, TimeTables& tables) {
    ExtensionTimes total;
    bool isTimed = false;
    for (bool found = qorfits::firstHDU(file, qorfits::binaryTable); found;
         found = qorfits::nextHDU(file, qorfits::binaryTable)) {
        // Either column is enough, so a table that has TIME is handled even where the times go to
        // a column of another name.
        if (!qorfits::haveColumn(file, "TIME") && !qorfits::haveColumn(file, par.timecol)) continue;
        isTimed = true;
        const ExtensionTimes extension = timeExtension(file, par, tables);
        total.range.include(extension.range);
        total.counters += extension.counters;
        total.utcEpoch = extension.utcEpoch;
    }
    if (!isTimed) fail("no table of " + par.infile + " has a column " + par.timecol + " for times");
    if (par.writekeys) {
        // The loop has run past the last table, so the file must go back to HDU 1, the primary
        // one, before its keywords are written with the range of all tables together.
        qorfits::move(file, 1);
        writeTimeKeywords(file, Header::primary, total.range, total.utcEpoch, tables.leapSeconds);
    }
    qorapp::writeParametersToLog();
    logInfo(2) << "Finished processing file" << std::endl;
    total.counters.log();
}

}  // namespace

// The steps share these variables by reference and depend on their order: the parameters must be
// there before initialize() opens the file and fills the tables, and both before doWork().
int main(int argc, char** argv) {
    Par par;
    qorfits::FilePtr file = nullptr;
    TimeTables tables;
    return toolrun::runTool(
        argc, argv, [&] { par = getPar(); }, [&] { initialize(par, file, tables); },
        [&] { doWork(par, file, tables); }, [&] { qorfits::close(file); });
}
