/// Mission time: the seconds since an epoch, the MJD of a whole second of UTC, with the leap
/// seconds since then. The conventions of all functions are in kelvaro.h.
///
/// The process has one table of leap seconds. The first conversion loads it from the file that the
/// environment variable LEAPTABLE names, or else from leapsec.fits in the current folder, unless
/// atMissionTimeInit came before it.
#pragma once

#include "attime.h"

#pragma GCC visibility push(default)
extern "C" {

/// Loads the table from a file, or for "none" the built-in one, which ends in 2006. Returns the
/// name of the file in use, "none" for the built-in table, or null after a failure; without a name
/// it only tells which one is loaded. The text belongs to the library.
///
/// The file is either FITS, a binary table with the columns MJD (the day that begins after the leap
/// second) and LEAPSECS (+1 for an inserted second, -1 for a removed one, or 0), or text, with
/// year, month, day, hour, minute, second, fraction and step in each line. Its first 100 rows
/// count, in whatever order.
///
/// With bit 0 of mode set, the table is listed. A negative mode takes only a FITS file without any
/// fault, and none once a table is loaded; otherwise faulty rows are left out, and the built-in
/// table stands in for a file that has no good one.
const char* atMissionTimeInit(const char* name, int mode);
/// Back to the built-in table, which counts as not loaded.
void atMissionTimeResetTable();

/// Returns 0, or the step (+1 or -1) inside an inserted or removed second.
int atAtTimeDToMission(double epoch, const AtTimeD* time, double* mission);
int atMJDToMission(double epoch, double mjd, double* mission);
/// Returns 0, or 1 inside an inserted second: second 60 in the record; the MJD is then that of the
/// next day's start. No leap seconds count before the epoch.
int atMissionToAtTimeD(double epoch, double mission, AtTimeD* time);
int atMissionToMJD(double epoch, double mission, double* mjd);
}
#pragma GCC visibility pop
