/// Assembles the pulse heights of the CCD camera's events from their parts.

#include <array>

#include "assembly.h"
#include "columnbounds.h"
#include "libqorfits_1.0/readtable.h"
#include "libqorfits_1.0/selecttable.h"
#include "qorapp.h"
#include "qorfits.h"
#include "qormission.h"
#include "statuscolumn.h"
#include "toolrun/toolrun.h"

using qorlog::fail;
using qorlog::logDebug;
using qorlog::logInfo;
using namespace zrpphaslib;

namespace {

struct Params {
    std::string infile, outfile, colbound;
};

Params getPar() {
    // The braces make the parameters be asked for in this order.
    return Params{qorapp::getParString("infile"), qorapp::getParString("outfile"),
                  qorapp::getParString("colbound")};
}

// Runs before any row is touched, so unsuitable input fails with a clear message.
void checkInput(const Params& par, qorfits::FilePtr events) {
    qormission::checkEmptyTable(events, par.infile);
    if (qorfits::getKeyValStr(events, "INSTRUME") != "ZRP")
        fail("INSTRUME in FITS file header should be ZRP");
    // Only the presence of TNULL matters, and the value is dropped: in a FITS integer column
    // nothing else marks a null, and assemble() relies on the null flags alone.
    long long tnull = 0;
    for (const char* column : {"PHAS_INNER3X3", "PHAS_OUTER5X5"})
        if (!qorfits::columnNull(events, column, tnull))
            fail(std::string(column) + " column lacks TNULL");
}

void initialize(const Params& par, ColumnBounds& bounds, qorfits::FilePtr& events) {
    qorfits::clone(par.infile, par.outfile, &events, true);
    qorfits::selectTable(events, "EVENTS");
    // Needs the EVENTS table selected, as the header keys and columns are looked up in the current
    // one.
    checkInput(par, events);
    bounds = parseColumnBounds(par.colbound);
    logDebug() << "TNULL: " << bounds.tnull << " TLMIN: " << bounds.tlmin
               << " TLMAX: " << bounds.tlmax << std::endl;
    qorapp::writeParametersToLog();
}

void checkLength(qorfits::FilePtr events, const std::string& column, long long length) {
    if (qorfits::columnLength(events, column) != length)
        fail("Must be " + std::to_string(length) + " elements in " + column);
}

// The lengths must be right before the columns are connected, since the router is handed arrays of
// exactly 9, 16 and 25 elements. The null value set here has to be the one that assemble() later
// writes for nulls, so both take it from bounds.
void prepareColumns(const ColumnBounds& bounds, qorfits::FilePtr events) {
    checkLength(events, "PHAS", innerPixels);
    checkLength(events, "PHAS_INNER3X3", innerPixels);
    checkLength(events, "PHAS_OUTER5X5", ringPixels);
    checkLength(events, "PHASALL", allPixels);
    for (const char* column : {"PHAS", "PHASALL"}) {
        qorfits::setTNull(events, column, bounds.tnull);
        qorfits::setColumnAttribute(events, column, "TLMIN", bounds.tlmin, true);
        qorfits::setColumnAttribute(events, column, "TLMAX", bounds.tlmax, true);
    }
}

template <int count>
void connect(qorfits::Router& row, int mode, const char* column, PulseHeights<count>& pulses) {
    row.connectFixedLengthArray(mode, column, pulses.values, pulses.nulls, count);
}

// The router gets the addresses of the event's arrays, so event and status must outlive it. PHAS
// and PHASALL are only written: what they held in the file is never read, and assemble() has to
// fill them for each row.
void connect(qorfits::Router& row, Event& event, qormission::ProcStatus& status) {
    connect(row, qorfits::writeOnly, "PHASALL", event.phasall);
    connect(row, qorfits::writeOnly, "PHAS", event.phas);
    connect(row, qorfits::readOnly, "PHAS_INNER3X3", event.inner);
    connect(row, qorfits::readOnly, "PHAS_OUTER5X5", event.ring);
    status.connect(row, qorfits::readOnly);
    // Read as well as written, because assemble() adds its flags to those the row already has.
    ccdstatus::connectStatus(row, qorfits::readWrite, event.status);
}

// A complete event has no entry in the table and would log nothing.
void logIncomplete(Outcome outcome, long long row) {
    constexpr struct {
        Outcome outcome;
        const char *beforeRow, *afterRow;
    } texts[] = {
        {Outcome::innerOnly, "3x3 present but 5x5 missing at row: ",
         ". Writing nulls to last 16 elements of PHASALL and Setting STATUS flag 24."},
        {Outcome::missing, "3x3 is missing at row: ",
         ". Writing nulls to PHAS and PHASALL and setting STATUS flag 25."},
        {Outcome::rejected, "PROC_STATUS false at row: ", ". Writing nulls to PHAS."},
    };
    for (const auto& text : texts)
        if (text.outcome == outcome)
            logInfo(2) << text.beforeRow << row << text.afterRow << std::endl;
}

using Counts = std::array<unsigned long long, outcomes>;

// The names follow the order of the enumerators in Outcome, which doWork() uses as indices; a
// change there must be made here too.
void logSummary(const Counts& counts) {
    const auto [complete, innerOnly, missing, rejected] = counts;
    // Rejected events aren't part of this number: 5 complete, 2 with the inner block only, 1
    // missing and 3 rejected make 8.
    logInfo(2) << "Number of events:        " << complete + innerOnly + missing << std::endl;
    logInfo(2) << " good 3x3 and outer 5x5: " << complete << std::endl;
    logInfo(2) << " good 3x3 only:          " << innerOnly << std::endl;
    logInfo(2) << " bad 3x3:    " << missing << std::endl;
    logInfo(2) << " bad PROC_STATUS events:             " << rejected << std::endl;
}

// For each row the router fills event and status, assemble() works on them in memory, and
// writeRow() puts the result back into the same row.
void doWork(const ColumnBounds& bounds, qorfits::FilePtr events) {
    prepareColumns(bounds, events);
    Event event;
    qormission::ProcStatus status;
    qorfits::Router row(events);
    connect(row, event, status);
    // The braces set the counts to zero, which a plain declaration of the array wouldn't.
    Counts counts{};
    qorfits::forEachRow(events, [&] {
        const Outcome outcome = assemble(event, status.isGood(), bounds.tnull);
        ++counts[static_cast<int>(outcome)];
        if (outcome != Outcome::complete) logIncomplete(outcome, qorfits::currentRow(events));
        qorfits::writeRow(events);
    });
    logSummary(counts);
}

}  // namespace

// The steps share these three variables by reference: the first fills par, the second uses it to
// set bounds and open events, the third works on both, and the last closes the file. Events starts
// as null because it is opened only in the second step.
int main(int argc, char** argv) {
    Params par;
    ColumnBounds bounds;
    qorfits::FilePtr events = nullptr;
    return toolrun::runTool(
        argc, argv, [&] { par = getPar(); }, [&] { initialize(par, bounds, events); },
        [&] { doWork(bounds, events); }, [&] { qorfits::close(events); },
        {.shutDownError = "During shutDown: "});
}
