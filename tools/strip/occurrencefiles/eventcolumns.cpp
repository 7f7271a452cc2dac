/*
 * Builds the column lists for tables of events and creates the files that hold them. A list starts
 * with the columns taken over from the occurrence, whose widths and descriptions depend on the
 * family, and ends with the caller's own. The finished list goes to jvdwkzevtid together with the
 * input, whose current table supplies the header.
 */
#include "eventcolumns.h"

using outputcolumns::OutputColumn;

namespace occurrencefiles {
namespace {

Columns occurrenceColumns(const std::string& family) {
    // The match is exact: every other string, "wkz" included, gets the strip imager's layout.
    const bool isWKZ = family == "WKZ";
    // Picks the bit count by family, so FLAG_HITPAT asks for 2 bits with JVD and 4 with WKZ.
    const auto bits = [isWKZ](const char* name, int imager, int compton, const char* description) {
        return OutputColumn{name, jvdwkzevtid::getColumnFormat(isWKZ ? compton : imager, "X"),
                            description};
    };
    Columns columns{
        {"TIME", "1D", "Seconds from 01 Jan 2014 00:00:00", "s"},
        {"OCCURRENCE_ID", "1J", "Sequential Number for occurrence"},
        {"CATEGORY", "1B", "Data recorder priority"},
        bits("FLAG_SEU", 5, 1, isWKZ ? "0=ok 1=single event upset" : "1-4 Si 5 CdTE SEU flag"),
        bits("FLAG_LCHK", 5, 1, isWKZ ? "0=ok 1=length error" : "1-4 Si 5 CdTE Length Chk flag"),
        {"FLAG_TRIG", isWKZ ? "1B" : "8X", "Trigger origin"},
        bits("FLAG_TRIGPAT", 8, 31, "Trigger pattern"),
        bits("FLAG_HITPAT", 2, 4, "BGO shield hit pattern"),
        bits("FLAG_FASTBGO", 2, 4, "Fast BGO shield hit pattern"),
        {"LIVETIME", "1V", "Time since previous occurrence"},
        {"PROC_STATUS", "32X", "Record bad telemetry or bad values"},
        {"STATUS", "8X", "Occurrence status Flags"},
    };
    // These are appended, so the shared columns keep the same positions in both families.
    if (isWKZ)
        columns.insert(columns.end(), {{"FLAG_LCHKQXO", "1X", "0=ok 1=error QXO received data"},
                                       {"FLAG_CCBUSY", "3X", "1=CC busy 0=CC not busy"},
                                       {"FLAG_HITPAT_CC", "3X", "CC hit pattern"},
                                       {"FLAG_CALMODE", "1X", "1=calibration mode 0=other"}});
    return columns;
}

}  // namespace

void createOutput(qorfits::FilePtr input, const std::string& name, const std::string& family,
                  const Columns& ownColumns, qorfits::FilePtr& output) {
    Columns columns = occurrenceColumns(family);
    columns.insert(columns.end(), ownColumns.begin(), ownColumns.end());
    jvdwkzevtid::createEventTable(input, name, columns, output);
}

OutputColumn coordinateColumn(const std::string& name, const std::string& axis,
                              const std::string& system, int highest) {
    // The null value -1 lies below the lowest legal pixel, 1, so it can't be taken for a position.
    return {.name = name,
            .format = "1I",
            .description = "Pixel " + axis + " on " + system + "-coordinate",
            .null = -1,
            .lowest = 1,
            .highest = highest};
}

}  // namespace occurrencefiles
