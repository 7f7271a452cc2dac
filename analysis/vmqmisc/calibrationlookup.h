#pragma once

#include <string>
#include <vector>

namespace vmqmisc {

struct CalibrationQuery {
    int most;  ///< files to return
    /// Dates may hold the times, behind "T", which may then be null. "now" is the present.
    const char *startDate, *startTime, *stopDate, *stopTime;
    const char *telescope, *instrument, *detector, *dataSet, *expression;
    /// What messages tell of the selection, without and with several files found.
    std::vector<std::string> errorLines, warningLines;
};

/// The work of each library's CalGetFileName.
int findCalibrationFile(const CalibrationQuery& query, char* fileName, long* extensions);

}  // namespace vmqmisc
