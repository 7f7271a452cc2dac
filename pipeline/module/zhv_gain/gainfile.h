/// The gain of each calorimeter pixel: how pulse heights become energies.
#pragma once

/// Valid from start to stop, both included, or at any time where both are 0.
struct zhv_gain {
    double start, stop;
    int pixel;
    int method;  ///< 0 is a polynomial
    int np;      ///< its degree, at most 8
    double* p;   ///< nine coefficients, lowest power first
};

/// One block of memory, which the caller frees.
struct zhv_gains {
    char* filename;
    double pi_escal;  ///< energy of a PI channel
    int n;
    zhv_gain* gains;
};

#pragma GCC visibility push(default)
extern "C" {

extern const char zhv_gain_version[];

/// Reads a FITS table or, where that can't be opened, a text with a line for each of the 32 pixels:
/// its number and up to four coefficients, P1 first. Null after a failure, which has been told;
/// status, where it isn't null, then becomes CFITSIO's or the system's, or -1.
zhv_gains* zhv_gain_file_read(const char* path, int* status);

/// The first entry for a pixel at a time. Null with status 1 when there is none, and with -1
/// without gains; status may be null.
const zhv_gain* zhv_gain_param_get(const zhv_gains* gains, int pixel, double time, int* status);
}
#pragma GCC visibility pop
