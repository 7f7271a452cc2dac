#pragma once

#include <string>
#include <vector>

#include "testdata/clocktables.h"
#include "testing/scratchfolder.h"

/// An observation from mission time 1000 to 3000 s, with all instruments. The mission clock's
/// counter wraps at 2000 s.
namespace observation {

inline const SimulatedClock onboard{2000};

/// A row is sent this long after it was taken; rough times are worse. s
constexpr double packetLag = 0.5;
/// The delays of the first and second unit of every system, s.
constexpr double delay1 = 0.25, delay2 = 0.375;
/// The offset of metrology rows with LOCAL_TIME 7, s.
constexpr double metrologyOffset = 0.125;

/// A board's own clock: 1024 counts a second, a round of 16 s.
double boardCount(double time);

/// The columns of every kind of table; the other cells are null or 0.
struct Row {
    double time = 0;    ///< when it was taken, s
    double end = time;  ///< of the interval, or the trigger; s
    int board = 0;
    int rawy = 0;  ///< -1 is null
    std::vector<int> procStatus = {};
    bool hasLocalTime = true, hasEnd = true, hasRoughTime = true;
};

/// A table of any instrument, by its header.
FitsTable table(const std::string& extname, const std::string& instrume, const std::string& detnam,
                const std::string& datamode, const std::vector<Row>& rows);

/// clock.fits, lookup.fits, coldef.fits, delay.fits and offset.fits. The clock's row at 2600 s is
/// illegal.
void writeCalibration(const ScratchFolder& folder);

}  // namespace observation
