/*
 * Fills the tables that relate a board's own clock to the mission clock. nameUnit must complete
 * the column names before a loader runs, as they are used to open the extension and find its
 * columns. Both loaders read through readPairs, which passes on good rows only, and collect the
 * pairs by LookupTable::append. They then check that there are rows, log them as read, and finally
 * let continueLocalTimes sort them and remove the wraps, for which all pairs must be present.
 */
#include "lookuploading.h"

#include <cmath>

#include "clockfiles/precise.h"
#include "libqorfits_1.0/openfile.h"
#include "libqorfits_1.0/readtable.h"
#include "libqorlog_1.0/report.h"
#include "qormission.h"
#include "text/text.h"

using clockfiles::Precise;
using qorlog::fail;
using qorlog::logInfo;
using timecoldef::ColumnNames;

namespace qortimelib {
namespace {

constexpr int badPacket = 1;  // flag of PROC_STATUS

// DETNAM must match as a whole: QK2 gives "2", while QK or QK22 ends the run.
std::string cameraNumber(const ExtensionHeader& header) {
    for (const char* number : {"1", "2", "3"})
        if (header.detnam == std::string("QK") + number) return number;
    fail("Expected DETNAM = QK1, QK2, or QK3 in extension " + header.extname +
         "; have DETNAM = " + header.detnam);
}

void logSource(const std::string& lookupfile, const ColumnNames& names) {
    logInfo(2) << "  filename, extension: " << lookupfile << ", " << names.HKEXTNAME << std::endl;
    logInfo(2) << "  TI, LOCAL_TIME column names: " << names.TI1HK << ", " << names.LTIME1HK
               << std::endl;
}

/// Calls take(ti, local time, board) for each good row; returns the number of all. A board column
/// that isn't there gives board 0.
template <typename LocalTime, typename Take>
long long readPairs(const std::string& lookupfile, const ColumnNames& names,
                    const std::string& boardColumn, Take take) {
    // Checked here because there is no default: a kind that needs this table can't be timed
    // without the file.
    if (text::isNone(lookupfile))
        fail("lookupfile must name the housekeeping file with the extension " + names.HKEXTNAME +
             ", not " + lookupfile);
    const qorfits::OpenFile file(lookupfile, names.HKEXTNAME);
    long long ti = 0;
    LocalTime local = 0;
    int board = 0;
    char tiNull = 0, localNull = 0;
    qormission::ProcStatus status;
    qorfits::Router row(file);
    row.connectScalar(qorfits::readOnly, names.TI1HK, ti, &tiNull);
    row.connectScalar(qorfits::readOnly, names.LTIME1HK, local, &localNull);
    // A null board becomes -1, which no table has, so that loadCalorimeterTables drops the row.
    // Without the column, board keeps its initial 0.
    if (!timecoldef::isAbsent(boardColumn))
        row.connectScalar(qorfits::readOnly, boardColumn, board, qorfits::ifNull(-1));
    status.connect(row, qorfits::readOnly);
    qorfits::forEachRow(file, [&] {
        if (!status.bits[badPacket] && !tiNull && !localNull) take(ti, local, board);
    });
    return qorfits::numRows(file);
}

/// Where a counter of that many bits wraps.
double roundOf(int bits) {
    // 32 bits give 4294967296. Up to 63 bits the counts fit a signed 64-bit integer.
    if (bits < 1 || bits > 63)
        fail("the column definitions give local times " + std::to_string(bits) + " bits");
    return std::ldexp(1.0, bits);
}

// Must come before the logs, which read the first and last pair, and before continueLocalTimes.
void requireRows(const LookupTable& table, const std::string& where) {
    if (table.empty())
        fail("can only allocate lookup tables with positive size; there are no good rows " + where);
}

/// The pairs of one of the calorimeter's boards, which housekeeping repeats until there is a new
/// one.
struct BoardPairs {
    double previousLocal = 0, previousTI = 0;
    long long rejected = 0;

    // A pair is new only if both clocks differ from the pair before, and that one counts even if
    // it was rejected. For TI and local time (100, 5), (101, 5), (102, 6), the second is rejected
    // and the third is new. As the fields begin at 0, a first pair with a 0 in it is rejected too.
    bool isNew(double ti, double local) {
        const bool repeats = local == previousLocal || ti == previousTI;
        previousLocal = local;
        previousTI = ti;
        rejected += repeats;
        return !repeats;
    }
};

void logTables(const std::array<LookupTable, 4>& boards, const std::array<BoardPairs, 4>& pairs) {
    logInfo(3) << "  QMV lookup tables: " << std::endl;
    logInfo(3) << "   ZJP      lookup size         # rejected" << std::endl;
    for (size_t board = 0; board < boards.size(); ++board)
        logInfo(3) << "   " << board << "         " << boards[board].l32ti.size()
                   << "                 " << pairs[board].rejected << std::endl;
    logInfo(3) << std::endl;
    logInfo(3) << "   ZJP               L32TI range                    LOCAL_TIME range"
               << std::endl;
    for (size_t board = 0; board < boards.size(); ++board) {
        const std::vector<double>&l32ti = boards[board].l32ti, &localTime = boards[board].localTime;
        logInfo(3) << "   " << board << "         " << Precise{l32ti.front()} << " : "
                   << Precise{l32ti.back()} << "        " << Precise{localTime.front()} << " : "
                   << Precise{localTime.back()} << std::endl;
    }
}

}  // namespace

// Replaces one "#" per call, so a name with two needs two calls. A name without any ends the run,
// so nameUnit can't be applied twice to the same names.
void hashReplace(std::string& text, const std::string& replacement) {
    const size_t hash = text.find('#');
    if (hash == std::string::npos) fail("failed to find hash character: " + text);
    text.replace(hash, 1, replacement);
}

void nameUnit(const ExtensionKind& kind, ColumnNames& names) {
    const std::string unit = kind.isSecondUnit() ? "2" : "1";
    for (std::string* name : {&names.HKEXTNAME, &names.TI1HK, &names.LTIME1HK})
        hashReplace(*name, unit);
    const bool isComptonScaler = kind.sysname == "HK_WKZ#_QK#_SCL";
    // The scalers' own local time column depends on the unit as well. For Compton cameras it has
    // two open places, the unit first and then the camera: with WKZ2 and QK3, "#_#" becomes "2_3".
    // Swapping these lines would swap the numbers.
    if (isComptonScaler || kind.sysname == "HK_JVD#_CAM_SCL") hashReplace(names.LTIME1EVT, unit);
    if (isComptonScaler) hashReplace(names.LTIME1EVT, cameraNumber(kind.header));
}

void loadImagerTable(const std::string& lookupfile, const ColumnNames& names, LookupTable& table) {
    logInfo(2) << "Load lookup table for JVD/WKZ" << std::endl;
    logSource(lookupfile, names);
    const int surplusBits = names.LTFACTBITS;
    // Keeps the shift below within the width of a long long.
    if (surplusBits < 0 || surplusBits > 62)
        fail("LTFACTBITS is " + std::to_string(surplusBits) + " in the column definitions");
    // Drops whatever the table held. The round is that of the shifted times: with BITS 36 and
    // LTFACTBITS 4 it is 2 to the power of 32.
    table = {.localTimeMax = roundOf(names.BITS - surplusBits)};
    // Read as integers, since the lowest bits are shifted out: 83 with 4 surplus bits becomes 5.
    // The board is ignored, as there is one table for the unit.
    const long long rows =
        readPairs<long long>(lookupfile, names, "", [&](long long ti, long long local, int) {
            table.append(convertTIToL32TI(ti), static_cast<double>(local >> surplusBits));
        });
    requireRows(table, "in " + lookupfile + ", extension " + names.HKEXTNAME);
    logInfo(2) << "  Number of total lookup rows: " << rows << std::endl;
    logInfo(2) << "  Number of lookup rows with good PROC_STATUS: " << table.l32ti.size()
               << std::endl;
    // First and last pair in the order of the file, before sorting, so they aren't necessarily the
    // smallest and largest.
    logInfo(2) << "  Range of L32TI:      " << Precise{table.l32ti.front()} << " : "
               << Precise{table.l32ti.back()} << std::endl;
    logInfo(2) << "  Range of LOCAL_TIME: " << Precise{table.localTime.front()} << " : "
               << Precise{table.localTime.back()} << std::endl;
    table.continueLocalTimes();
}

void loadCalorimeterTables(const std::string& lookupfile, const ColumnNames& names,
                           std::array<LookupTable, 4>& boards) {
    logInfo(2) << "Load lookup table for QMV" << std::endl;
    logSource(lookupfile, names);
    // All four boards share one width of local time, and each starts from an empty table.
    boards.fill({.localTimeMax = roundOf(names.BITS)});
    std::array<BoardPairs, 4> pairs;
    readPairs<double>(lookupfile, names, names.LTIME2, [&](long long ti, double local, int board) {
        if (board < 0 || board >= static_cast<int>(boards.size())) return;
        // Repeats are judged per board, because rows of different boards may alternate. The raw TI
        // is compared, before it is converted to the counter's units.
        if (pairs[board].isNew(static_cast<double>(ti), local))
            boards[board].append(convertTIToL32TI(ti), local);
    });
    // Every board must have a pair, even one from which the events have no rows; logTables reads
    // the ends of all four.
    for (size_t board = 0; board < boards.size(); ++board)
        requireRows(boards[board], "of board " + std::to_string(board) + " in " + lookupfile +
                                       ", extension " + names.HKEXTNAME);
    logTables(boards, pairs);
    for (LookupTable& board : boards) board.continueLocalTimes();
}

}  // namespace qortimelib
