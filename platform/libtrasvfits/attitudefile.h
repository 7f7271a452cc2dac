/// Attitude files: tables with a TIME and a quaternion (scalar part last) or z-y-z Euler angles
/// (degrees) a row.
///
/// Look-ups take the rows on either side of a time, in whatever order they stand. Those without an
/// attitude, a null quaternion or NaN, count as missing, and so do those whose time is out of the
/// order of all others. One handle serves one reader at a time; look-ups in the order of time are
/// the cheapest. They throw a std::runtime_error where the rows can't be read: the run can't go on.
/// Other failures are told through the parameter library's error hook.
#pragma once

#include <fitsio.h>

#include <cstdio>

#include "rotation.h"

struct AttitudeTable;

#pragma GCC visibility push(default)
extern "C" {

/// An open attitude table.
struct ATTFILE {
    fitsfile* fits;      ///< for reading the table's keywords
    const char* name;    ///< the file's
    char mission[72];    ///< TELESCOP, or "UNKNOWN"
    long rows;           ///< counted from 1
    double start, stop;  ///< the first and last time with an attitude; NaN when there is none
    double extrapolated_start, extrapolated_stop;
    double max_distance;  ///< from a row with an attitude, s; negative for any
    AttitudeTable* table;
};

// The plain reader takes a file's table ATTITUDE with a column QPARAM or EULER, or its table PACKED
// ATTITUDE with a column EULER.

ATTFILE* openAttFile(const char* name);  ///< null on failure
void closeAttFile(ATTFILE* file);        ///< accepts a null pointer
/// What isInExtrapolatedAttFile accepts before the first and behind the last attitude; 32 s when
/// the file is opened.
void resetAttFileExtrapolationLimits(ATTFILE* file, double margin);
int isInExtrapolatedAttFile(const ATTFILE* file, double time);
/// From now on a time further than this from each row with an attitude has none; a negative
/// distance lifts that.
void requireTimeNearAttFileRecord(ATTFILE* file, double distance);

/// The attitude at a time, between two rows and beyond the ends on the shortest way. Returns 0, or
/// -1 with a null quaternion.
int findQuatInAttFile(ATTFILE* file, QUAT* q, double time);

// One row as it is, also without an attitude. These return 0 for success.
int readTimeFromAttFile(ATTFILE* file, double* time, long row);
int readQuatFromAttFile(ATTFILE* file, QUAT* q, long row);

/// An attitude table of any name, with the column and the kind of look-up that its user chose.
struct GENATTFILE {
    ATTFILE* file;
    int interpolates;  ///< 0: an attitude holds until the next row
};

/// Serves times from marginBefore seconds before the first attitude to marginAfter behind the last
/// one. With checksGaps, no time between them may be further than the margin from the nearest. Null
/// on failure, also for a table without an attitude.
GENATTFILE* openGenAttFile(const char* name, const char* extension, const char* column, int isEuler,
                           int interpolates, int checksGaps, double marginBefore,
                           double marginAfter);
void closeGenAttFile(GENATTFILE* attitude);  ///< accepts a null pointer
void printGenAttFile(const GENATTFILE* attitude, FILE* stream);
/// Non-zero when there is an attitude at that time; otherwise the quaternion is null.
int findQuatInGenAttFile(GENATTFILE* attitude, QUAT* q, double time);
}
#pragma GCC visibility pop
