/// What the analysis host gives to the modules that it runs, and to the libraries beside them.
/// Functions that return an int return 0, or another value for a failure, unless they say more.
#pragma once

#include "libqwt/fitshelpers.h"

#pragma GCC visibility push(default)
extern "C" {

// --- The run ---

/// The texts belong to the host.
const char* qwt_task_name();
const char* qwt_task_version();
/// How much appears on the terminal; 1 in a program that has no chatter parameter.
int qwt_msg_chatter();
/// Writes out what waits in the output streams.
void qwt_flush();
/// Makes the run a failure. A module says so itself when its _ana gives -1, which may also be the
/// end of a table; after -1 from its other entry points the host knows.
void qwt_fail();
int qwt_has_failed();

// --- Menus and questions ---

/// Shows the items with their help texts and lets the user choose. reply[1] is the item's number,
/// from 1. At the end of input that is "EXIT" or, without one, the last.
int CMinquir(const char* title, int count, const char* const* items, const char* const* helps,
             int replies, int reply[2]);
// These show the current value; an empty answer and the end of input keep it.
/// A text that needs more than size bytes, the ending zero included, is asked for again.
int CLtxtrd(const char* prompt, char* text, int size);
int CLintrd(const char* prompt, int* value);
int CLfdprd(const char* prompt, double* value);
int CLlogrd(const char* prompt, int* value);  ///< yes is 1, no is 0
/// 0 when the texts are equal but for the case of letters.
int CLstricmp(const char* a, const char* b);
void CLstrupc(char* text);  ///< to capitals

// --- Event flags: how often each is raised is told at the end, from chatter 2 on ---

void EvsDef(const char* name);
void EvsSet(const char* name);
/// The same with a number that the caller keeps, 0 at first, which spares the search for the name.
void EvsfSet(const char* name, int* cache);

// --- Calibration files ---

struct norv_quirn_record {
    const char *telescope, *instrument, *detector, *filter;
    const char* codename;
    const char *date, *time;  ///< UTC
    const char* expression;   ///< as in "ENERGY.eq.6.4"
    int status;               ///< 0, or 1 when the database can't be searched
    int nfound;
    const char* const* files;  ///< best first, without extension; they stay as long as the process
};
/// Asks for any file of the mission that is valid now.
void norv_quirn_init(norv_quirn_record* record);
/// Fills in the last three members, and returns the status.
int norv_quirn_get(norv_quirn_record* record);

// --- Mission time of the time indicator, the on-board clock's counter ---

struct norv_ti2time;
/// Reads a clock table. On failure *state becomes null.
int norv_ti2time_init(norv_ti2time** state, const char* timfile);
/// The counter may have a fraction. It starts anew after 2^32, so a rough time selects the round.
int norv_ti2time_dp_dbl(norv_ti2time* state, double ti, double roughTime, double* time);
/// Open as long as the state.
fitsfile* norv_ti2time_table(const norv_ti2time* state);
void norv_ti2time_free(norv_ti2time* state);
}
#pragma GCC visibility pop
