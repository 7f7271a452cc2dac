/// Converting the events of a whole table: positions on the detector and in the sky, and PI.
///
/// Tools open the event file, read the calibration and gain files and, if there is one, the
/// attitude file, and then call the routine of the detector once. It rewrites the rows in their
/// place, and leaves the mean pointing and the optical axis in aspect_ and telescope_.
#pragma once

#pragma GCC visibility push(default)

/// A row's columns, without the time.
struct EventRow {
    int ele_x, ele_y, ccd_id, det_x, det_y, sky_x, sky_y, pha, pi, spare, rise_time, rti, spread;
};

extern "C" {

// Without an attitude file, att_unit is below 1; then only PI changes, and fixed_aspect becomes 1.
// With fixed_aspect the attitude is fixed_euler of aspect_.

/// With fov_check, events outside the field of view get X = Y = 1.
void kzh_ele2det_(const int* unit, const int* att_unit, int* fixed_aspect, const int* fov_check,
                  const int* verbose, int* status);
void wqj_ele2det_(const int* unit, const int* att_unit, int* fixed_aspect, const int* verbose,
                  int* status);

// These give the rows one after the other. A caller begins with flag = 0 and row = 1; flag becomes
// -1 behind the last row.

void kzh_record_(const int* unit, int* flag, int* row, double* time, EventRow* event, int* status);
void wqj_record_(const int* unit, int* flag, int* row, double* time, EventRow* event, int* status);

/// Write what the conversion changes.
void put_kzh_event_(const int* unit, const int* row, const double* time, const EventRow* event,
                    int* status);
void put_wqj_event_(const int* unit, const int* row, const double* time, const EventRow* event,
                    int* status);

/// The rise time without what depends on the place, which is given in pixels of the map.
int rt2rti_(const float* map_x, const float* map_y, const int* rise);
/// A CCD's pixel in the image of all four; (0, 0) for an unknown CCD.
void four_chip_image_(const int* raw_x, const int* raw_y, const int* chip, float* image_x,
                      float* image_y);
}
#pragma GCC visibility pop
