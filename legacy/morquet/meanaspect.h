/// The mean aspect of an observation.
#pragma once

#pragma GCC visibility push(default)
extern "C" {

/// Averages the attitudes of the events' time into aspect_, and chooses the nominal pointing: the
/// mean for the mode ATT or MEAN, the user's for USER, that of the event file for KEY.
///
/// unit is that of open_asp_file_. Records that move faster than max_rate, in degrees per second,
/// are manoeuvres; the mean pointing can leave them out, roll and offset contain them. A listing
/// goes to the text file on list_unit.
void nominal_aspect_(const int* unit, const int* list_unit, const float* user_ra,
                     const float* user_dec, const float* max_rate, const char* mode,
                     const int* verbose, const int* write_listing, const int* exclude_maneuvers,
                     int* status, int mode_length);

/// A line of the listing.
void write_aspect_(const int* list_unit, const float* offset_time, const float* phi,
                   const float* theta, const float* psi, const float* x_offset,
                   const float* y_offset, const int* sensor);

/// The date of mission seconds, without leap seconds.
void volqtout_(const double* time, int* year, int* month, int* day, int* hour, int* minute,
               float* second);

// Bits count from 0 on. One that no word has is 0, and can't be set.
void setbit_(int* word, const int* n);
int getbit_(const int* word, const int* n);
}
#pragma GCC visibility pop
