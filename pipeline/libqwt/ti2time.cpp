/*
 * Converts counter readings to mission time with a clock table. The state made by
 * norv_ti2time_init holds the open file, the loaded table and a search hint, and serves all later
 * calls until it is freed. Exceptions become -1, since C callers can't catch them.
 */
#include <cmath>
#include <cstdio>
#include <exception>
#include <memory>

#include "libqorfits_1.0/openfile.h"
#include "libqormission/timfile.h"
#include "missiontimes/clocktable.h"
#include "qwt.h"

struct norv_ti2time {
    explicit norv_ti2time(const char* name) : file(name) {}

    const qorfits::OpenFile file;  ///< at the clock table
    qormission::timfile::TimFileData clock;
    qormath::IndexType hint = 0;
};

int norv_ti2time_init(norv_ti2time** state, const char* timfile) {
    *state = nullptr;
    try {
        auto table = std::make_unique<norv_ti2time>(timfile);
        // If loading throws, the unique_ptr deletes the half-made state, and the caller's pointer
        // is still null.
        qormission::timfile::loadTimFile(table->file, table->clock);
        *state = table.release();
        return 0;
    } catch (const std::exception& error) {
        std::fprintf(stderr, "norv_ti2time: %s\n", error.what());
        return -1;
    }
}

// Looks up the table row for the reading near roughTime, then computes the time from that row.
// *time is written only on success, so after -1 it has its old value.
int norv_ti2time_dp_dbl(norv_ti2time* state, double ti, double roughTime, double* time) {
    try {
        const double reading = missiontimes::withinRound(ti);
        const missiontimes::ClockInterval found = missiontimes::findReading(
            state->clock, roughTime, reading, missiontimes::counterRound, state->hint);
        if (!found.usable) return -1;
        const double exact =
            missiontimes::timeOfReading(state->clock, found.row, reading, qormath::TWOPOINT);
        // Where the counter began anew, the table may know its value only from long before.
        if (std::abs(exact - roughTime) > missiontimes::farOff) return -1;
        *time = exact;
        return 0;
    } catch (const std::exception&) {
        return -1;
    }
}

fitsfile* norv_ti2time_table(const norv_ti2time* state) { return qorfits::cfitsio(state->file); }

// Deleting null does nothing, so the result of a failed init may be passed too.
void norv_ti2time_free(norv_ti2time* state) { delete state; }
