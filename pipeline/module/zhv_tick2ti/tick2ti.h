/// From the pixels' own tick counters to the time indicator (TI), the on-board clock's counter: a
/// tick is 4096 units of it. The housekeeping table ZHV_CDP_TICK tells how far the two are apart.
#pragma once

#include <cstdint>

struct zhv_tick2ti_state;

#pragma GCC visibility push(default)
extern "C" {

extern const char zhv_tick2ti_version[];

/// Reads the table. Returns 0, or -1 or CFITSIO's status after a message; *state is null then.
int zhv_tick2ti_init(zhv_tick2ti_state** state, const char* filename);

/// The TI of an event's tick, of which the counter has the last tick_bits. packet_ti and s_time, in
/// seconds, are those of its packet, margin is how far they may disagree. quality is one digit, 0
/// the best, 8 and 9 without help from the table. Returns -1 when there is no answer.
int zhv_tick2ti(zhv_tick2ti_state* state, std::uint32_t packet_ti, int pixel, int tick,
                int tick_bits, std::uint32_t* ti, double s_time, double margin, int* quality);

/// -1 for null.
int zhv_tick2ti_free(zhv_tick2ti_state* state);
}
#pragma GCC visibility pop
