/*
 * Builds a synthetic event table for tests. The column list gives every column its format and the
 * value that an ordinary event has there, and eventTable() combines it with the events passed in.
 * The header keywords go on last, so a caller gets a complete table and can still replace single
 * keywords.
 */
#include "ccdevents.h"

namespace {

using Numbers = std::vector<double>;

// The values fit together: RAWX 99 counts from 0 and ACTX 100 from 1, so both name the same column
// when segment 0 is read at node 0, and RAWY 199 and ACTY 200 name the same row. The neighbours in
// PHAS_INNER3X3 hold their own index, 1 to 8, so that a mixed-up pixel shows in a result.
std::vector<EventColumn> eventColumns() {
    const LegalRange position{0, 4095};
    return {
        {{"TIME", "1D", "s"}, 1500.0},
        {{"S_TIME", "1D", "s"}, 1500.0},
        {{"S_TIME5X5", "1D", "s"}, 1500.0},
        {{"ADU_CNT", "1J"}, 1},
        {{"ADU_CNT5X5", "1J"}, 1},
        {{"CATEGORY", "1B"}, 200},
        {{"CATEGORY5X5", "1B"}, 200},
        {{"L32TI", "1V"}, 4000000000LL},
        {{"L32TI5X5", "1V"}, 4000000000LL},
        {{"SEQSTARTTIME", "1V"}, 4000000000LL},
        {{"EVENTNUMBER", "1J"}, 1},
        {{"EVENTNUMBER5X5", "1J"}, 1},
        {{"CCD_ID", "1B", "", 255}, 0, LegalRange{0, 3}},
        {{"SEGMENT", "1B", "", 255}, 0, LegalRange{0, 1}},
        {{"READNODE", "1B", "", 255}, 0, LegalRange{0, 1}},
        {{"ADCAVE", "1B", "", 255}, 10},
        {{"RAWX", "1I", "", -1}, 99, LegalRange{0, 319}},
        {{"RAWY", "1I", "", -1}, 199, LegalRange{0, 639}},
        {{"ACTX", "1I", "", -1}, 100, LegalRange{1, 640}},
        {{"ACTY", "1I", "", -1}, 200, LegalRange{1, 640}},
        {{"DETX", "1I", "", -1}, 700, position},
        {{"DETY", "1I", "", -1}, 800, position},
        {{"FOCX", "1I", "", -1}, 900, position},
        {{"FOCY", "1I", "", -1}, 1000, position},
        {{"X", "1I", "", -1}, 1100, position},
        {{"Y", "1I", "", -1}, 1200, position},
        {{"PHAS_INNER3X3", "9I", "", -4096}, Numbers{1000, 1, 2, 3, 4, 5, 6, 7, 8}},
        {{"PHAS_OUTER5X5", "16I", "", -4096}, Numbers(16, 0)},
        {{"P_OUTER_MOST", "1I"}, 0},
        {{"SUM_OUTER_MOST", "1I"}, 0},
        {{"PHAS", "9I", "", -32768}, null},
        {{"PHASALL", "25I", "", -32768}, null},
        {{"PHAS_MASK", "9I"}, Numbers(9, 0)},
        {{"PHA", "1I", "", 4096}, null},
        {{"PI", "1I", "", 4096}, null},
        {{"GRADE", "1I", "", -1}, null},
        {{"PROC_STATUS", "32X"}, procStatus()},
        {{"STATUS", "48X"}, statusFlags()},
    };
}

void addObservationKeys(FitsTable& table) {
    table.key("TELESCOP", "QORVAN").key("INSTRUME", "ZRP").key("DETNAM", "CCD");
    table.key("DATAMODE", "WINDOW1").key("TSTART", 1000.0).key("TSTOP", 2000.0);
    table.key("WIN_ST", 1).key("WIN_SIZE", 640);
    // Status 0 means no injection, whatever the other three say. With status 1 they would put
    // injected rows at 1, 161, 321 and 481.
    table.key("CISTATUS", 0).key("CIPERIOD", 160).key("CIOFFSET", 0).key("CIFIRST", 1);
    table.key("HUCLEGTH", "(8,8,8,8,8,8,8,8)").key("VUCHEGHT", "(10,10,10,10,10,10,10,10)");
    table.key("IMGHEGHT", "(640,640,640,640,640,640,640,640)");
    table.key("ACTVNODE", "(0,1,0,1,0,1,0,1)").key("EVENTTHR", "(20,20,20,20,20,20,20,20)");
    // With the suffix these make names of eight characters, the most that a standard FITS keyword
    // holds.
    for (const char* segment : {"C0S0", "C0S1", "C1S0", "C1S1", "C2S0", "C2S1", "C3S0", "C3S1"}) {
        table.key(std::string(segment) + "ARON", "(0,0,0,0,0)");
        table.key(std::string(segment) + "ARIN", "(-1,-1,-1,-1)");
        table.key(std::string(segment) + "AROU", "(-1,-1,-1,-1)");
    }
}

}  // namespace

// The width has to match the 48X of the STATUS column.
std::vector<double> statusFlags(const std::vector<int>& flags) { return bitCell(48, flags); }

std::vector<double> procStatus(const std::vector<int>& set) { return bitCell(32, set); }

FitsTable ccdEvents(const std::vector<CcdEvent>& events) {
    FitsTable table = eventTable(eventColumns(), events);
    addObservationKeys(table);
    return table;
}
