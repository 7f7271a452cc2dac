/// What the time columns of each system's files are called, as a calibration file tells it.
#pragma once

#include <map>
#include <string>

namespace timecoldef {

/// Names are of columns unless said otherwise. "" and "NA" mean that there is none; "#" stands for
/// a unit's number.
struct ColumnNames {
    std::string SciTI, SciS_Time;  ///< the clock's counter and the rough time
    std::string LTIME1EVT;         ///< the board's own clock
    int BITS = 0;                  ///< width of that clock's counter in housekeeping
    std::string LTIME2EVT;         ///< the board's number
    std::string HKEXTNAME;         ///< extension with pairs of both counters
    std::string LTIME1HK, LTIME2, TI1HK;
    int LTFACTHK = 0;
    int LTFACTBITS = 0;  ///< its lowest bits, which only housekeeping has
    double LTRESEVT = 0, LTRESHK = 0;
};

using ColDefInfo = std::map<std::string, ColumnNames>;  ///< by SYSTEM

/// Adds the rows of the file's TIMECOLDEF extension. The last row of a system counts.
void load(const std::string& filename, ColDefInfo& info);
void get(const ColDefInfo& info, const std::string& system, ColumnNames& names);

bool isAbsent(const std::string& name);

}  // namespace timecoldef
