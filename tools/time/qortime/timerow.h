#pragma once

#include "qormission.h"

namespace qortimelib {

/// A row of any kind of table, as its columns are bound. A null flag of 1 means null.
struct TimeRow {
    long long ti = 0;  ///< the clock's counter
    double sTime = 0;  ///< rough time, s
    char tiNull = 0, sTimeNull = 0;
    double localTime = 0;  ///< counter of the board's own clock
    char localTimeNull = 0;

    // The same for the end of an interval or the trigger of a pulse.
    long long tiStop = 0;
    double sTimeStop = 0;
    char tiStopNull = 0, sTimeStopNull = 0;
    double localTime2 = 0;
    char localTime2Null = 0;

    long long board = 0;
    int rawy = 0;  ///< -1 is null

    double time = 0, start = 0, stop = 0, trigTime = 0;
    char timeNull = 0, startNull = 0, stopNull = 0, trigTimeNull = 0;
    int year = 0, dayOfYear = 0, hour = 0, minute = 0, second = 0, microsecond = 0;
    char utcNull = 0;

    qormission::ProcStatus procStatus;
};

struct Counters {
    long long nrows = 0, nextrap = 0, nbadstatus = 0, nnull = 0;

    Counters& operator+=(const Counters& other);
    void log() const;
};

/// Delays an interval's ends, where they aren't null.
void addDelayToStartStop(TimeRow& row, double delay);

}  // namespace qortimelib
