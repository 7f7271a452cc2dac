#include "outputtable.h"

#include "qormission.h"

using outputcolumns::addColumns;
using outputcolumns::OutputColumn;

void jvdwkzevtid::createEventTable(qorfits::FilePtr input, const std::string& name,
                                   const std::vector<OutputColumn>& columns,
                                   qorfits::FilePtr& output) {
    qorfits::create(name, "", &output);
    qorfits::addEmptyTbl(output, "EVENTS");
    qormission::keyword::copyAllKeywords(input, output, qormission::keyword::events);
    addColumns(output, columns);
}
