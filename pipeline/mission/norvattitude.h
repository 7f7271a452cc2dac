/// Attitude files, and the one that the process follows at present. The conventions are in
/// pranzel.h; times are mission seconds.
///
/// A file is a FITS table ATTITUDE with quaternions (TIME, QPARAM) or PACKED ATTITUDE with Euler
/// angles in degrees (TIME, EULER), or a text with either behind the time in each line. Rows
/// without a time or an attitude, such as a quaternion of zeros, count as missing.
#pragma once

#include <fitsio.h>

#include "atrotation.h"

enum att_file_format { ATT_FILE_QPARAM, ATT_FILE_EULER, ATT_FILE_TEXT };

struct att_file_text_row {
    double time;
    AtQuat quaternion;
};

/// An open file with the rows around the last time that was asked for.
struct att_file_record {
    char* telescope;  ///< null when the file doesn't name it
    char telescope_text[64];
    char* filename;
    long rows;
    int format;
    fitsfile* fits;  ///< null for a text
    double first_time, last_time;
    double lower_limit, upper_limit;  ///< how far attitudes are extrapolated
    long row;                         ///< the lower one of the pair, from 1
    double time0;
    AtQuat quaternion0;
    double time1;
    AtQuat quaternion1;
    double result_time;
    AtQuat result;
    AtEuler euler;
    double euler_time;
    int time_column, attitude_column;
    att_file_text_row* text_rows;
};

#pragma GCC visibility push(default)
extern "C" {

/// Null after a failure.
att_file_record* openAttFile(const char* filename);
void closeAttFile(att_file_record* file);

// Rows count from 1; status is CFITSIO's, in and out.
double readTimeFromAttFile(att_file_record* file, long row, int* status);
int readQuatFromAttFile(att_file_record* file, long row, AtQuat* quaternion, int* status);

int isInAttFile(const att_file_record* file, double time);
int isInExtrapolatedAttFile(const att_file_record* file, double time);
/// By how many seconds attitudes may be extrapolated at both ends; 32 in a file just opened.
void resetAttFileExtrapolationLimits(att_file_record* file, double margin);

/// The row before the time, or the nearest that has a next one; -1 after a failure.
long findTimeInAttFile(att_file_record* file, double time);
/// Interpolates, and extrapolates without limits.
int findQuatInAttFile(att_file_record* file, double time, AtQuat* quaternion);

// --- The attitude that the process follows ---

/// Opens the file and makes it the present one; the one before stays open. Null after a failure.
att_file_record* norv_att_init(const char* filename);
void norv_att_close(att_file_record* file);
att_file_record* norv_att_attfile();
/// The present file's attitude; -1 beyond the limits of extrapolation, or without such a file.
int norv_att_euler(double time, AtEuler* euler);
int norv_att_ea(att_file_record* file, double time, AtEuler* euler);
}
#pragma GCC visibility pop
