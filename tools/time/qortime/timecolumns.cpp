/*
 * Prepares a table for its times in two stages. The output columns are created first, and a null
 * value is set for those that need one; only then are columns bound to the fields of one TimeRow.
 * Which columns are bound follows from the kind of extension, the parameters and the column names
 * of the system. Clock columns are only read and start, stop, trigger and UTC are only written,
 * while the time column and PROC_STATUS go both ways. The names are gathered on the way for the
 * log.
 */
#include "timecolumns.h"

#include "libqorlog_1.0/report.h"
#include "outputcolumns/outputcolumns.h"

using outputcolumns::addColumn;
using qorlog::fail;
using qorlog::logInfo;
using timecoldef::ColumnNames;
using timecoldef::isAbsent;

namespace qortimelib {
namespace {

// The order must match that of the fields in connectUtc, which pairs them by index.
const char* const utcColumns[] = {"YYYY", "DDD", "HH", "MM", "SS", "US"};

// Both kinds get a start and a stop, but from different sources: connectClocks reads the ends of a
// GTI from the clock's counter, those of an instrument's GTI from the board's own clock.
bool hasIntervals(const ExtensionKind& kind) {
    return kind.optype == "GTI" || kind.isInstrumentGti;
}

std::string triggerColumn(const Par& par) { return "TRIG" + par.timecol; }

/// Creates a column for times, unless it is there.
void createColumn(qorfits::FilePtr table, const std::string& name, const std::string& neighbour,
                  std::string& created) {
    if (addColumn(table, {name, "D", "qortime"}, neighbour)) created += name + "  ";
}

std::string createColumns(qorfits::FilePtr table, const ExtensionKind& kind, const Par& par) {
    std::string created;
    // Without calctime the times already in the table are the input, so a missing column can't be
    // made up for by creating an empty one.
    if (!par.calctime) {
        if (!qorfits::haveColumn(table, par.timecol))
            fail("there is no column " + par.timecol + " in extension " + kind.header.extname +
                 ", so there are no times to convert");
        return created;
    }
    createColumn(table, par.timecol, "TIME", created);
    if (hasIntervals(kind)) {
        // START and STOP themselves are left to the table. Only another name leads to a new
        // column, placed beside the standard one.
        if (par.gtistart != "START") createColumn(table, par.gtistart, "START", created);
        if (par.gtistop != "STOP") createColumn(table, par.gtistop, "STOP", created);
    } else if (kind.optype == "QMV_TRIG") {
        // Placed beside the time column, which therefore has to be created before it.
        createColumn(table, triggerColumn(par), par.timecol, created);
    }
    return created;
}

/// The columns of whole numbers need a value that stands for null.
void allowNull(qorfits::FilePtr table, const std::string& column) {
    const int type = qorfits::columnType(table, column);
    long long null = 0;
    // Floating-point columns have NaN for null, and a null value that the column already has is
    // kept.
    if (type == 'E' || type == 'D' || qorfits::columnNull(table, column, null)) return;
    // As it is stored. With an offset, -1 can stand for a time.
    std::string offset;
    // This yields the keyword's name with the column's number, such as TZERO5, and not its value.
    // Below, only its existence counts.
    qorfits::formColumnAttribute(table, "TZERO", column, offset);
    // The largest unsigned byte, 16-bit and 32-bit integer. Any other type gets the 32-bit one as
    // well.
    const long long highest = type == 'B' ? 255 : type == 'I' ? 32767 : 2147483647;
    const bool needsHighest = type == 'B' || qorfits::keywordExists(table, offset);
    qorfits::setColumnAttribute(table, column, "TNULL", needsHighest ? highest : -1);
}

/// Binds columns and remembers their names.
class Connections {
public:
    explicit Connections(qorfits::Router& router) : router_(router) {}

    template <typename T>
    void connect(qorfits::RWModeEnum mode, const std::string& column, T& value,
                 const qorfits::NullMark& null = {}) {
        router_.connectScalar(mode, column, value, null);
        remember(mode, column);
    }
    // The status binds itself to the router, so its column has to be remembered by hand to show up
    // in the log.
    void connectStatus(qormission::ProcStatus& status) {
        status.connect(router_, qorfits::readWrite);
        remember(qorfits::readWrite, "PROC_STATUS");
    }
    void log() const {
        logInfo(2) << "Columns read:    " << read_ << std::endl;
        logInfo(2) << "Columns written: " << written_ << std::endl;
    }

private:
    // A column that is both read and written gets into both lists.
    void remember(qorfits::RWModeEnum mode, const std::string& column) {
        if (mode != qorfits::writeOnly) read_ += column + "  ";
        if (mode != qorfits::readOnly) written_ += column + "  ";
    }

    qorfits::Router& router_;
    std::string read_, written_;
};

void connectIntervals(const Par& par, Connections& columns, TimeRow& row) {
    columns.connect(qorfits::writeOnly, par.gtistart, row.start, &row.startNull);
    columns.connect(qorfits::writeOnly, par.gtistop, row.stop, &row.stopNull);
}

// The second time is either an interval's end or a pulse's trigger, and both share localTime2.
// With a column X, an instrument's GTI reads X1 and X2, a QMV_TRIG row reads X and XTRIG, and
// other kinds read X alone.
void connectLocalTimes(const ExtensionKind& kind, const Par& par, const std::string& column,
                       Connections& columns, TimeRow& row) {
    if (kind.isInstrumentGti) {
        connectIntervals(par, columns, row);
        columns.connect(qorfits::readOnly, column + "1", row.localTime, &row.localTimeNull);
        columns.connect(qorfits::readOnly, column + "2", row.localTime2, &row.localTime2Null);
        return;
    }
    columns.connect(qorfits::readOnly, column, row.localTime, &row.localTimeNull);
    if (kind.optype != "QMV_TRIG") return;
    columns.connect(qorfits::writeOnly, triggerColumn(par), row.trigTime, &row.trigTimeNull);
    columns.connect(qorfits::readOnly, column + "TRIG", row.localTime2, &row.localTime2Null);
}

// A GTI takes both ends from the counter and never looks at the board's clock, so it is tested
// first. A null RAWY becomes -1 in a row of events but 0 in an interval. As rawy also starts at 0,
// an interval without the column looks the same as one with a null.
void connectClocks(qorfits::FilePtr table, const ExtensionKind& kind, const Par& par,
                   const ColumnNames& names, Connections& columns, TimeRow& row) {
    columns.connect(qorfits::readOnly, names.SciTI, row.ti, &row.tiNull);
    columns.connect(qorfits::readOnly, names.SciS_Time, row.sTime, &row.sTimeNull);
    if (kind.optype == "GTI") {
        connectIntervals(par, columns, row);
        columns.connect(qorfits::readOnly, names.SciTI + "SP", row.tiStop, &row.tiStopNull);
        columns.connect(qorfits::readOnly, names.SciS_Time + "SP", row.sTimeStop,
                        &row.sTimeStopNull);
    } else if (!isAbsent(names.LTIME1EVT)) {
        connectLocalTimes(kind, par, names.LTIME1EVT, columns, row);
    } else if (kind.isInstrumentGti) {
        // The ends of these intervals come from the board's clock alone, so without it there is
        // nothing to compute. Other kinds go on with the counter only.
        logInfo(2) << "Received instrument GTI with no local time" << std::endl;
        kind.log();
        fail("Received instrument GTI with no local time... stopping");
    }
    if (!isAbsent(names.LTIME2EVT))
        columns.connect(qorfits::readOnly, names.LTIME2EVT, row.board, qorfits::ifNull(-1));
    // Intervals belong to the whole CCD and may do without a row of it.
    if (kind.optype == "ZRP" && (!kind.isInstrumentGti || qorfits::haveColumn(table, "RAWY")))
        columns.connect(qorfits::readOnly, "RAWY", row.rawy,
                        qorfits::ifNull(kind.isInstrumentGti ? 0 : -1));
}

void connectUtc(Connections& columns, TimeRow& row) {
    // All six share one null flag, so a row has either a whole date or none.
    int* values[] = {&row.year,   &row.dayOfYear, &row.hour,
                     &row.minute, &row.second,    &row.microsecond};
    for (size_t i = 0; i < std::size(values); ++i)
        columns.connect(qorfits::writeOnly, utcColumns[i], *values[i], &row.utcNull);
}

}  // namespace

bool hasUtcColumns(const ExtensionKind& kind, const Par& par) {
    return par.calcutc && kind.optype == "HK";
}

void connectColumns(qorfits::FilePtr table, const ExtensionKind& kind, const Par& par,
                    const ColumnNames& names, qorfits::Router& router, TimeRow& row) {
    // The table must have its final columns before any is bound.
    const std::string created = createColumns(table, kind, par);
    if (hasUtcColumns(kind, par))
        for (const char* column : utcColumns) allowNull(table, column);

    Connections columns(router);
    // Read as well as written, since without calctime its values are what gets converted.
    columns.connect(qorfits::readWrite, par.timecol, row.time, &row.timeNull);
    if (par.calctime) connectClocks(table, kind, par, names, columns, row);
    if (hasUtcColumns(kind, par)) connectUtc(columns, row);
    columns.connectStatus(row.procStatus);
    logInfo(2) << "Columns added:   " << created << std::endl;
    columns.log();
}

}  // namespace qortimelib
