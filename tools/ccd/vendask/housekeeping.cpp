/*
 * Loads the video temperatures of the four CCDs from the housekeeping file for use by time. loadHK
 * works out the column names, checks instrument and time span against the observation, and then
 * reads the columns. All of them are put in the same time order, so one index stands for one
 * moment in every list.
 */
#include "libqorfits_1.0/openfile.h"
#include "libqorfits_1.0/readtable.h"
#include "libqorlog_1.0/report.h"
#include "loaders.h"
#include "timedrows/strays.h"

using qorlog::fail;
using qorlog::logInfo;

namespace vendasklib {
namespace {

/// The columns of the video temperatures of CCD 0 to 3.
std::array<std::string, 4> temperatureColumns(const Params& par) {
    // One letter for each CCD, in order. CCD 0 and 1 belong to QXO1, CCD 2 and 3 to QXO2; a letter
    // A for CCD 2 gives the stem followed by QXO2_VT_A_CAL.
    const std::vector<char>& ids = par.hkvideoidlist;
    if (ids.size() < 4)
        fail("hkvideoid should name the video of each of the four CCDs, not \"" + par.hkvideoid +
             "\"");
    const auto column = [&par](const char* unit, char id) {
        return par.hkcolstem + unit + "_VT_" + id + "_CAL";
    };
    return {column("QXO1", ids[0]), column("QXO1", ids[1]), column("QXO2", ids[2]),
            column("QXO2", ids[3])};
}

// Fails only when the spans are apart. Housekeeping from 100 to 200 is accepted for an observation
// from 150 to 250, with a message that some events may go without.
void checkOverlap(qorfits::FilePtr table, const Observation& observation) {
    const double start = qorfits::getKeyValDbl(table, "TSTART");
    const double stop = qorfits::getKeyValDbl(table, "TSTOP");
    if (start > observation.stop || stop < observation.start) fail("HK and event do not overlap");
    if (start <= observation.start && stop >= observation.stop)
        logInfo(2) << "HK and event overlap" << std::endl;
    else
        logInfo(2) << "HK and event files overlap, but some events in certain preiods may lack "
                      "corresponding HK."
                   << std::endl;
}

}  // namespace

void loadHK(const Params& par, const Observation& observation, HKData& hk) {
    // The lists are filled by appending, so rows of an earlier load have to go first.
    hk = {};
    const std::array<std::string, 4> columns = temperatureColumns(par);
    logInfo(2) << "Opening HK file " << par.hkfile << std::endl;
    const qorfits::OpenFile table(par.hkfile, par.hkext);
    if (qorfits::numRows(table) == 0) fail("No rows in input HK file");
    const std::string instrument = qorfits::getKeyValStr(table, "INSTRUME");
    if (instrument != "ZRP")
        fail("In file " + par.hkfile + " INSTRUME keyword should be ZRP, not " + instrument);
    logInfo(3) << "Using columns, " << columns[0] << ", " << columns[1] << ", " << columns[2]
               << ", " << columns[3] << "from HK file" << std::endl;
    checkOverlap(table, observation);

    const auto times = qorfits::readColumn<double>(table, "TIME");
    // Times and temperatures must go through this same order; otherwise m_time[i] and m_vt[ccd][i]
    // would come from different rows.
    const std::vector<std::size_t> order = timedrows::sortRows(times, par.hkfile);
    for (const std::size_t row : order) hk.m_time.push_back(times[row]);
    for (size_t ccd = 0; ccd < columns.size(); ++ccd) {
        const auto temperatures = qorfits::readColumn<double>(table, columns[ccd]);
        for (const std::size_t row : order) hk.m_vt[ccd].push_back(temperatures[row]);
    }
}

}  // namespace vendasklib
