/// The clock table: mission time against the on-board clock's 32-bit counter.
#pragma once

#include <array>
#include <string>
#include <vector>

#include "qorfits.h"

#pragma GCC visibility push(default)
namespace qormission::timfile {

constexpr double ticksPerSecond = 64, counterRound = 4294967296;
/// How many seconds the counter gained on time between two readings, whole rounds aside: about 0
/// while the clock runs on, any number where it began anew or was set right.
double secondsGained(double ticks, double seconds);

/// The first flags of a row's STATUS, one byte each, 0 or 1.
using TimStatus = std::array<char, 5>;

struct TimFileData {
    long long rowCount = 0;         ///< rows of the tables, also those left out below
    std::vector<double> time;       ///< s; the rows without a null value, in their order
    std::vector<double> l32ti;      ///< their counter values, a saw-tooth from 0 to 2^32 - 1
    std::vector<TimStatus> status;  ///< their flags
};

/// Reads the table that the file's name selects, else all that have the columns TIME, L32TI and
/// STATUS: a clock table is extended by appending a new one. Where two cover a time, the later one
/// in the file counts. Throws where the times of rows that may be used run backwards in what is
/// left.
void loadTimFile(const std::string& file, TimFileData& data);
/// The same for an open file, which stays at the last of these tables; times are as there.
void loadTimFile(qorfits::FilePtr file, TimFileData& data);

/// True when a row must not be used.
bool isTimStatusIllegal(const char* status);

}  // namespace qormission::timfile
#pragma GCC visibility pop
