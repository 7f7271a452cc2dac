/*
 * Makes the FITS tables of an invented observation, both event rows and the calibration files
 * needed to time them. Everything starts from true mission times: onboard gives the mission
 * clock's counter and boardCount() the board's, for events and housekeeping alike. The two sides
 * therefore agree, and timing the counters should lead back to the time a row was made from, apart
 * from delays and offsets. A change to a clock's round or to a column's name has to be made on
 * both sides.
 */
#include "observation.h"

#include <cmath>

namespace observation {
namespace {

// The round is 2 to the power of localBits, 16384 = 2^14, so these two change together. The
// surplus bits are extra low bits that only the units' housekeeping has.
constexpr double boardRound = 16384, localBits = 14, surplusBits = 3;

FitsTable columnDefinitions() {
    FitsTable table("TIMECOLDEF", {{"SYSTEM", "20A"},
                                   {"SciTI", "20A"},
                                   {"SciS_Time", "20A"},
                                   {"LTIME1EVT", "20A"},
                                   {"BITS", "1J"},
                                   {"LTIME2EVT", "20A"},
                                   {"HKEXTNAME", "20A"},
                                   {"LTIME1HK", "20A"},
                                   {"LTIME2", "20A"},
                                   {"TI1HK", "20A"},
                                   {"LTFACTHK", "1J"},
                                   {"LTFACTBITS", "1J"},
                                   {"LTRESEVT", "1D"},
                                   {"LTRESHK", "1D"}});
    // The arguments fill the text columns from LTIME1EVT on, with BITS set in between; cells match
    // columns by position only. A # in a name stands where a number goes, as in HK_UNIT1.
    const auto add = [&](const char* system, const char* local, const char* board,
                         const char* extension, const char* hkLocal, const char* hkBoard,
                         const char* hkTI) {
        const bool hasUnits = std::string(extension) == "HK_UNIT#";
        // Systems with unit housekeeping get 17 for BITS and 3 for LTFACTBITS, the others 14 and
        // 0. This must match the factor in unitHousekeeping().
        const double surplus = hasUnits ? surplusBits : 0;
        table.row({system, "L32TI", "S_TIME", local, localBits + surplus, board, extension, hkLocal,
                   hkBoard, hkTI, 0, surplus, 0, 0});
    };
    for (const char* system : {"JVD_CAMERA", "JVD_SHIELDGRB", "WKZ_QK", "WKZ_SHIELD2GRB"})
        add(system, "BOARD_TIME", "NA", "HK_UNIT#", "LOCAL#", "NA", "TI#");
    add("HK_WKZ#_QK#_SCL", "BOARD_TIME_#_#", "NA", "HK_UNIT#", "LOCAL#", "NA", "TI#");
    for (const char* system : {"QMV_PIXEL", "QMV_ANTICO"})
        add(system, "PIXEL_TIME", "BOARD", "HK_BOARDS", "LOCAL", "BOARD", "TI");
    add("ZRP", "SEQ_TIME", " ", "NA", "NA", "NA", "NA");
    add("VONK", "PHASE", "NA", "NA", "NA", "NA", "NA");
    for (const char* system : {"HK", "JVD_SHIELD1RATE"})
        add(system, "NA", "", "NA", "NA", "NA", "NA");
    return table;
}

/// Counters of the mission clock's TI and the board's own clock, whose round has more bits here.
FitsTable unitHousekeeping(const std::string& unit) {
    FitsTable table("HK_UNIT" + unit,
                    {{"TI" + unit, "1K"}, {"LOCAL" + unit, "1K"}, {"PROC_STATUS", "32X"}});
    for (double time : evenTimes(1000, 3000, 4)) {
        // TI counts 1 where L32TI counts 64, so up to 63 counts are lost here.
        const long long ti = onboard.counter(time) / 64;
        // At time 1000 the board's count is 1024000 mod 16384 = 8192, written as 8192 * 8 + 5 =
        // 65541. The 5 fills the surplus bits, so the count returns only if they are scaled away.
        table.row({ti, boardCount(time) * std::exp2(surplusBits) + 5, flags()});
        // A second row with a count that fits no clock, marked in PROC_STATUS. Using it would
        // spoil the lookup table.
        table.row({ti + 1, 77, flags({1})});
    }
    return table;
}

/// Each board's clock is ahead by its number of seconds. Packets repeat.
FitsTable boardHousekeeping() {
    FitsTable table("HK_BOARDS",
                    {{"TI", "1K"}, {"LOCAL", "1D"}, {"BOARD", "1J"}, {"PROC_STATUS", "32X"}});
    // Board 0 comes twice with equal values, which gives the repeated packet, and board 7 lies
    // beyond the four that have a lookup table. At time 1000, board 3 shows the count of 1003,
    // 11264, where board 0 shows 8192.
    for (double time : evenTimes(1000, 3000, 4))
        for (int board : {0, 1, 2, 3, 0, 7})
            table.row({onboard.counter(time) / 64, boardCount(time + board), board, flags()});
    return table;
}

// Every system has the same two delays, so an expected time depends only on which unit a row
// belongs to.
FitsTable delays() {
    FitsTable table("DELAY",
                    {{"SYSTEM", "8A"}, {"TIME", "1D"}, {"DELAY1", "1D"}, {"DELAY2", "1D"}});
    for (const char* system : {"JVD", "WKZ", "ZRP", "QMV", "VONK", "FW"})
        table.row({system, 0, delay1, delay2});
    return table;
}

Cell orNull(bool isThere, double value) { return isThere ? Cell(value) : Cell(null); }

}  // namespace

// At 1024 counts a second a round lasts 16 s: time 17 gives 17408 - 16384 = 1024, the same as time
// 1. The board's count alone therefore can't tell rounds apart.
double boardCount(double time) { return std::fmod(time * 1024, boardRound); }

// Every table gets the columns of all instruments, so one layout serves each of them, and the
// keywords decide how it is read. The cells of a row must stay in the order of this list.
FitsTable table(const std::string& extname, const std::string& instrume, const std::string& detnam,
                const std::string& datamode, const std::vector<Row>& rows) {
    FitsTable result(extname, {{"TIME", "1D", "s"},
                               {"START", "1D", "s"},
                               {"STOP", "1D", "s"},
                               {"S_TIME", "1D", "s"},
                               {"S_TIMESP", "1D", "s"},
                               {"L32TI", "1V"},
                               {"L32TISP", "1V"},
                               {"BOARD_TIME", "1J", "", -1},
                               {"BOARD_TIME1", "1J", "", -1},
                               {"BOARD_TIME2", "1J", "", -1},
                               {"BOARD_TIME_2_3", "1J", "", -1},
                               {"PIXEL_TIME", "1D"},
                               {"PIXEL_TIMETRIG", "1D"},
                               {"PIXEL_TIME1", "1D"},
                               {"PIXEL_TIME2", "1D"},
                               {"SEQ_TIME", "1D"},
                               {"SEQ_TIME1", "1D"},
                               {"SEQ_TIME2", "1D"},
                               {"PHASE", "1J", "", -1},
                               {"BOARD", "1J"},
                               {"RAWY", "1I", "", -1},
                               {"YYYY", "1I"},
                               {"DDD", "1I"},
                               {"HH", "1B"},
                               {"MM", "1B"},
                               {"SS", "1B"},
                               {"US", "1J"},
                               {"PROC_STATUS", "32X"}});
    for (const Row& row : rows) {
        // The pixel counts run ahead by the board's number of seconds, just as in
        // boardHousekeeping(); the plain board counts don't.
        const Cell board = orNull(row.hasLocalTime, boardCount(row.time)),
                   boardEnd = orNull(row.hasEnd, boardCount(row.end)),
                   pixel = orNull(row.hasLocalTime, boardCount(row.time + row.board)),
                   pixelEnd = orNull(row.hasEnd, boardCount(row.end + row.board));
        const auto sequence = [](double time) {
            // The sequence time has 256 steps to one count of the mission clock and wraps at 2^32,
            // that is every 16777216 counts.
            return std::fmod(onboard.exactCounter(time) * 256, 4294967296);
        };
        // The first three cells are the times to be found. S_TIME is 0.8 s late and the counter is
        // read packetLag after the event, so neither gives the true time by itself; the local
        // counts, taken at the event, supply the rest.
        result.row({null,
                    null,
                    null,
                    orNull(row.hasRoughTime, row.time + 0.8),
                    row.end + 0.8,
                    onboard.counter(row.time + packetLag),
                    onboard.counter(row.end + packetLag),
                    board,
                    board,
                    boardEnd,
                    board,
                    pixel,
                    pixelEnd,
                    pixel,
                    pixelEnd,
                    orNull(row.hasLocalTime, sequence(row.time)),
                    orNull(row.hasLocalTime, sequence(row.time)),
                    orNull(row.hasEnd, sequence(row.end)),
                    orNull(row.hasLocalTime, 7),
                    row.board,
                    row.rawy,
                    0,
                    0,
                    0,
                    0,
                    0,
                    0,
                    flags(row.procStatus)});
    }
    // Four exposures of a second, each of 160 rows; times are those of their middle.
    result.key("TIMEDEL", 1.0).key("TIMEPIXR", 0.5).key("NOMEXPO", 4.0).key("CCDSIZE", 640);
    result.key("LASTDEL", 1.0);
    for (const char* key : {"TIMTRANB", "EXPDEADB", "TIMTRANA", "EXPDEADA", "FLUSHIMB", "LASTDEAD"})
        result.key(key, 0.0);
    result.key("INSTRUME", instrume).key("DETNAM", detnam).key("DATAMODE", datamode);
    return withEpoch(result);
}

void writeCalibration(const ScratchFolder& folder) {
    // The clock table's limits, 1050 and 2950, lie inside the 1000 and 3000 used for the
    // housekeeping.
    writeFits(folder / "clock.fits", {timTable(onboard, evenTimes(1050, 2950, 50), {2600})});
    writeFits(folder / "lookup.fits",
              {unitHousekeeping("1"), unitHousekeeping("2"), boardHousekeeping()});
    writeFits(folder / "coldef.fits", {columnDefinitions()});
    writeFits(folder / "delay.fits", {delays()});
    // The one row is for count 7, the PHASE that table() writes. Its offset includes the period,
    // which is subtracted again when the offset is applied, so that metrologyOffset remains.
    writeFits(folder / "offset.fits", {FitsTable("OFFSET", {{"LOCAL_TIME", "1J"}, {"OFFSET", "1D"}})
                                           .key("PERIOD", 0.0625)
                                           .row({7, metrologyOffset + 0.0625})});
}

}  // namespace observation
