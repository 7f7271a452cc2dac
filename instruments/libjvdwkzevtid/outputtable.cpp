/*
 * Creates a file with an empty EVENTS table that takes over the input's keywords and has the given
 * columns, and leaves it open in output for the caller to fill.
 */
#include "outputtable.h"

#include "qormission.h"

void jvdwkzevtid::createEventTable(qorfits::FilePtr input, const std::string& name,
                                   const std::vector<OutputColumn>& columns,
                                   qorfits::FilePtr& output) {
    qorfits::create(name, "", &output);
    qorfits::addEmptyTbl(output, "EVENTS");
    qormission::keyword::copyAllKeywords(input, output, qormission::keyword::events);
    for (const OutputColumn& column : columns) {
        // The column comes first because its attributes find it by name. Those that may be absent
        // are tested for presence, so a limit of 0 is written too.
        qorfits::insertColAfter(output, column.name, column.format, "");
        if (!column.unit.empty()) qorfits::setTUnit(output, column.name, column.unit);
        if (column.null) qorfits::setTNull(output, column.name, *column.null);
        if (column.lowest) qorfits::setTLmin(output, column.name, *column.lowest);
        if (column.highest) qorfits::setTLmax(output, column.name, *column.highest);
        qorfits::setColumnDescription(output, column.name, column.description);
    }
}
