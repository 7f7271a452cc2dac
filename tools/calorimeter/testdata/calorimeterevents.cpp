/*
 * Makes event tables for tests from lists of values, with a default for each column, so that a
 * test names only what matters to it. Both kinds of table get the same observation keywords and
 * differ in their columns and detector name.
 */
#include "calorimeterevents.h"

namespace {

// The start and stop enclose the default event time of 1500.
FitsTable withObservation(FitsTable table, const char* detector) {
    return table.key("TELESCOP", "QORVAN")
        .key("INSTRUME", "QMV")
        .key("DETNAM", detector)
        .key("DATE-OBS", "2016-03-01T00:00:00")
        .key("TSTART", 1000.0)
        .key("TSTOP", 2000.0);
}

}  // namespace

FitsTable calorimeterEvents(const std::vector<EventValues>& events) {
    // The energy columns start as null, so a value found there later must have come from the tool
    // or the test.
    const std::vector<EventColumn> columns = {
        {{"TIME", "1D", "s"}, 1500.0},
        {{"PIXEL", "1B", "", 255}, 0},
        {{"PHA", "1J", "chan", -9999}, 12000},
        {{"ITYPE", "1B", "", 255}, 0},
        {{"RISE_TIME", "1B"}, 50},
        {{"DERIV_MAX", "1I"}, 1000},
        {{"QUICK_DOUBLE", "1X"}, 0},
        {{"SLOPE_DIFFER", "1X"}, 0},
        {{"EL_LOST_CNT", "1I"}, 0},
        {{"UPI", "1D", "eV"}, null},
        {{"EPI", "1D", "eV"}, null},
        {{"PI", "1J", "chan", -1}, null, LegalRange{0, 32767}},
        {{"STATUS", "16X"}, bitCell(16)},
        {{"PROC_STATUS", "32X"}, bitCell(32)},
    };
    return withObservation(eventTable(columns, events), "PIXEL");
}

FitsTable anticoEvents(const std::vector<EventValues>& events) {
    // The default sample maximum of 1000 less the pedestal of 100 gives the pulse of 900.
    const std::vector<EventColumn> columns = {
        {{"TIME", "1D", "s"}, 1500.0},
        {{"ZJP_ID", "1B", "", 255}, 0},
        {{"ADC_SAMPLE_MAX", "1K"}, 1000},
        {{"ADC_SAMPLE_PEDESTAL", "1I", "", -1}, 100},
        {{"DURATION", "1I", "", -1}, 10},
        {{"FLG_BASELINE", "1X"}, 0},
        {{"FLG_EVENT_LOST", "1X"}, 0},
        {{"PHA", "1J", "chan", -9999}, null, LegalRange{0, 12200}},
        {{"PI", "1J", "chan", -9999}, null, LegalRange{0, 12200}},
        {{"PROC_STATUS", "32X"}, bitCell(32)},
    };
    return withObservation(eventTable(columns, events), "ANTICO");
}
