/*
 * Creates a file with an EVENTS table that has the input's keywords and the caller's columns, and
 * leaves it open in output.
 */
#include "outputtable.h"

#include "occurrencerow.h"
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
    const char* livetime = "LIVETIME";
    long long null = 0;
    // The input's own null number is not carried over: connectOccurrence has already turned such
    // cells into noLivetime.
    if (qorfits::haveColumn(output, livetime) && qorfits::columnNull(input, livetime, null))
        qorfits::setTNull(output, livetime, noLivetime);
}
