/// Names and numbers of the mission and its instruments. The conventions are in pranzel.h.
#pragma once

/// A sensor's number; the tables of names in norvids.cpp have the others of the mission.
enum norv_sensor_id {
    NORV_QPW0 = 3800,  ///< the CCD cameras
    NORV_QPW1,
    NORV_QPW2,
    NORV_QPW3,
    NORV_ZHV,  ///< the microcalorimeter
    NORV_JQT   ///< the hard X-ray detector
};

#pragma GCC visibility push(default)
extern "C" {

/// What TELESCOP says in the mission's files.
const char* norv_telescop();
/// The number of the mission, for its present name and both earlier ones; -1 for others.
int norv_telescop_id(const char* name);

/// Null for an unknown number.
const char* norv_instrume(int id);
/// Takes names with and without the dash before a number, in capitals; -1 for others.
int norv_instrume_id(const char* name);
}
#pragma GCC visibility pop
