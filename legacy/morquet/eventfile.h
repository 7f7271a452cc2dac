/// Opening event files. What their headers tell goes into the blocks of stateblocks.h.
///
/// The file stays open on the unit for reading and writing, at its event table, whose integer
/// columns then give and take what is stored. It may name the table's extension. status is 0 before
/// and after a call that worked.
#pragma once

#pragma GCC visibility push(default)
extern "C" {

/// For tools that convert events.
void open_volq_data_(const char* file, char* tlm_file, char* creator, const int* unit,
                     int* extension, char* instrume, char* pos_det, const char* time_column,
                     const char* ele_x_column, const char* ele_y_column, const char* ccdid_column,
                     const char* det_x_column, const char* det_y_column, const char* unused_1,
                     const char* unused_2, const char* pha_column, const char* pi_column,
                     const void* unused_3, int* status, int file_length, int tlm_file_length,
                     int creator_length, int instrume_length, int pos_det_length, int time_length,
                     int ele_x_length, int ele_y_length, int ccdid_length, int det_x_length,
                     int det_y_length, int unused_1_length, int unused_2_length, int pha_length,
                     int pi_length);

/// For tools that analyse converted events: also reads the CCDs' settings, the sky coordinates and
/// the pointing. It leaves the CCDs' numbers of channels and their PI column as they are.
void read_volq_data_(const char* file, char* tlm_file, char* creator, char* object, char* seqnum,
                     const int* unit, int* extension, char* instrume, char* pos_det,
                     const char* time_column, const char* ele_x_column, const char* ele_y_column,
                     const char* ccdid_column, const char* det_x_column, const char* det_y_column,
                     const char* unused_1, const char* unused_2, const char* pha_column,
                     const char* pi_column, const void* unused_3, int* status, int file_length,
                     int tlm_file_length, int creator_length, int object_length, int seqnum_length,
                     int instrume_length, int pos_det_length, int time_length, int ele_x_length,
                     int ele_y_length, int ccdid_length, int det_x_length, int det_y_length,
                     int unused_1_length, int unused_2_length, int pha_length, int pi_length);
}
#pragma GCC visibility pop
