/// Orbit files: tables with a TIME and the satellite's position, its velocity or its orbital
/// elements a row, in a celestial frame about the Earth's centre.
///
/// Between two rows the path bends as an orbit does. The rows may stand in any order. Those without
/// data, zeros or NaN, count as missing, and so do those whose time is out of the order of all
/// others. One handle serves one reader at a time; look-ups in the order of time are the cheapest.
/// They throw a std::runtime_error where the rows can't be read: the run can't go on. Other
/// failures are told through the parameter library's error hook.
#pragma once

struct OrbitTable;

#pragma GCC visibility push(default)
extern "C" {

/// What the columns hold, and how many there are. Where they have other units, they are converted.
enum ORBITFORM {
    ORBIT_POSITION_COMPONENTS = 3,  ///< three, km
    ORBIT_POSITION_VECTOR = 4,      ///< one of three elements, km
    ORBIT_VELOCITY_COMPONENTS = 5,  ///< three, km/s
    ORBIT_VELOCITY_VECTOR = 6,      ///< one of three elements, km/s
    /// Six, km and degrees: semi-major axis, eccentricity, inclination, ascending node, argument of
    /// perigee, mean anomaly.
    ORBIT_KEPLERIAN = 7
};

struct GENORBFILE {
    double mjdref;       ///< MJD of time 0, in the file's time system
    double start, stop;  ///< the first and last time with data
    OrbitTable* table;
};

struct ORBPOSITION {
    double position[3];  ///< km
};

/// Null on failure. columns holds as many names as the form has. Callers pass 1 last.
GENORBFILE* openGenOrbFile(const char* name, const char* extension, const char* const* columns,
                           int form, int);
void closeGenOrbFile(GENORBFILE* orbit);  ///< accepts a null pointer
/// Non-zero from the first to the last time with data.
int isTimeWithinGenOrbFile(const GENORBFILE* orbit, double time);

ORBPOSITION* allocateOrbPosition();
void destroyOrbPosition(ORBPOSITION* position);

// These return 0, or non-zero with the results unchanged: for a null handle, a time outside the
// file, or a form that doesn't tell. Elements tell both position and velocity.
int findOrbPositionInGenOrbFile(GENORBFILE* orbit, ORBPOSITION* position, double time);
/// Speed in km/s and unit direction.
int findSplitOrbVelocityInGenOrbFile(GENORBFILE* orbit, double* speed, double* direction,
                                     double time);
}
#pragma GCC visibility pop
