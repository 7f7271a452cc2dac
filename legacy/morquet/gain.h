/// Gain histories, and pulse heights turned into PI channels with them.
///
/// The readers keep what covers the events' time in start_stop_, with a minute before and after. A
/// file named "NONE" or none that covers the events gives a history that makes every PI 0, with
/// warnings and a status of 0; gain_file and date_text then say so.
#pragma once

#pragma GCC visibility push(default)
extern "C" {

/// The gas imager's. cal_raw_x and cal_raw_y are the calibration source's electronic position. The
/// file stays open on the unit.
void read_gain_hist_(char* gain_file, const int* unit, char* date_text, const int* cal_raw_x,
                     const int* cal_raw_y, int* status, int gain_file_length, int date_text_length);

/// The CCDs'. nominal_gain is the width of a PI channel in eV, negative for that of the file. With
/// first_entry_only the gain stays as it was in the beginning.
void read_wqj_gain_file_(char* gain_file, const int* unit, char* date_text,
                         const float* nominal_gain, const float* pi_offset_kev,
                         const int* first_entry_only, int* status, int gain_file_length,
                         int date_text_length);

/// Means of bin by bin pixels of a gain map, from the pixel start on. What lies outside the map
/// adds nothing. A file with other names than expected gives warnings.
void gtgmap_(const int* unit, const char* cal_file, const int* nx, const int* ny, const int* bin,
             const int* start, const char* expected_instrume, const char* expected_ccnm, float* map,
             int* status, int cal_file_length, int instrume_length, int ccnm_length);

// Times outside the history are reported with each call.

/// PI of a gas-imager event at a place in the gain map; the detector position is in pixels. 0
/// outside the history.
int kzh_pi_(const int* pha, const int* map_x, const int* map_y, const double* time,
            const float* det_x, const float* det_y);
/// The calibration source's pulse height; 1 outside the history.
float get_cal_peak_(const double* time);
/// 0 outside the history.
float get_gain_norm_(const double* time);

/// PI of a CCD event; 0 outside the history and for an unknown CCD.
int wqj_pi_(const int* pha, const int* raw_x, const int* raw_y, const int* ccd_id,
            const void* spare, const double* time);
/// eV per channel and eV; both 0 outside the history.
void get_wqj_gain_(const int* raw_x, const int* raw_y, const int* ccd_id, const void* spare,
                   const double* time, float* gain, float* offset, int* spare_out);
/// Turns a pulse height into eV, unless the time is outside the history.
void adjust_wqj_gain_(const int* raw_x, const int* raw_y, const int* ccd_id, const void* spare,
                      const double* time, float* value, int* spare_out);

/// The next number between 0 and 1. All of the library's draws keep their state in seed of cal_.
float random_(int* seed);
}
#pragma GCC visibility pop
