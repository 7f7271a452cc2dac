/// Calibration files of the two imagers. What they hold goes into the blocks of stateblocks.h.
///
/// Files must be of the instrument in operation_mode_, and the gas imager's also of its method to
/// determine positions. date becomes "NOT AVAILABLE" where a file has none. status is 0 before and
/// after a call that worked.
#pragma once

#pragma GCC visibility push(default)
extern "C" {

/// cal_x and cal_y are the calibration source's electronic position.
void read_kzh_cal_(const char* file, const int* unit, char* date, int* cal_x, int* cal_y,
                   int* status, int fileLength, int dateLength);
void read_wqj_cal_(const char* file, const int* unit, char* date, int* status, int fileLength,
                   int dateLength);

// These read the current header of an open file.

void parse_kzhcal_header_(const int* unit, char* date, int* cal_x, int* cal_y, int* status,
                          int dateLength);
void parse_wqj_cal_hdr_(const int* unit, char* date, int* status, int dateLength);

/// Reads an image of at most maxdim by maxdim pixels into an array of that size.
void read_binext_image_(const int* unit, const int* extno, const int* maxdim, int* nx, int* ny,
                        float* array, int* status);
}
#pragma GCC visibility pop
