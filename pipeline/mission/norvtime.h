/// Mission time: seconds with leap seconds since the start of 2000 (norv) or, for the mission
/// before, of 1993 (volq), both in UTC. The conventions are in pranzel.h.
#pragma once

#include "attime.h"

#pragma GCC visibility push(default)
extern "C" {

/// Loads the leap seconds as atMissionTimeInit does; without it they are loaded on first use.
/// Returns the file's name, or null after a failure. Without a name it only tells what is loaded.
const char* mission_time_init(const char* leapSecondFile);

double mjd2norv(double mjd);
double norv2mjd(double time);
double attimeD2norv(const AtTimeD* date);
double attime2norv(AtTime date);
// Status 1 inside an inserted leap second, which is second 60.
int norv2attimeD(double time, AtTimeD* date);
int norv2attime(double time, AtTime* date);

double mjd2volq(double mjd);
double volq2mjd(double time);
double attimeD2volq(const AtTimeD* date);
double attime2volq(AtTime date);
int volq2attimeD(double time, AtTimeD* date);
int volq2attime(double time, AtTime* date);

// Terrestrial Time, on the scale of MJDREFI and MJDREFF in event files; norv_mjdrefi and
// norv_mjdreff are the mission's.
int norv_mjdrefi();
double norv_mjdreff();
double mjdtt2norv(double mjdTT, int mjdrefi, double mjdreff);
double norv2mjdtt(double time, int mjdrefi, double mjdreff);
}
#pragma GCC visibility pop
