#include <cstdio>
#include <exception>

#include "libqormission/timfile.h"
#include "missiontimes/clocktable.h"
#include "qwt.h"

struct norv_ti2time {
    qormission::timfile::TimFileData clock;
    qormath::IndexType hint = 0;
};

int norv_ti2time_init(norv_ti2time** state, const char* timfile) {
    *state = nullptr;
    auto* const table = new norv_ti2time;
    try {
        qormission::timfile::loadTimFile(timfile, table->clock);
        *state = table;
        return 0;
    } catch (const std::exception& error) {
        std::fprintf(stderr, "norv_ti2time: %s\n", error.what());
        delete table;
        return -1;
    }
}

int norv_ti2time_dp_dbl(norv_ti2time* state, double ti, double roughTime, double* time) {
    try {
        const double reading = missiontimes::withinRound(ti);
        const missiontimes::ClockInterval found = missiontimes::findReading(
            state->clock, roughTime, reading, missiontimes::counterRound, state->hint);
        if (!found.usable) return -1;
        *time = missiontimes::timeOfReading(state->clock, found.row, reading, qormath::TWOPOINT);
        return 0;
    } catch (const std::exception&) {
        return -1;
    }
}

void norv_ti2time_free(norv_ti2time* state) { delete state; }
