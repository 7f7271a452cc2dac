/// Energy calibration of the coded-mask telescope's detectors, the energy bins of its tools, and a
/// singular value decomposition.
///
/// Status values are those of CFITSIO, or -1; functions that find a non-zero one return it at once.
/// Errors are written to the standard error stream, progress through zovtaq_chat.
#pragma once

#include <fitsio.h>

#pragma GCC visibility push(default)
#ifdef __cplusplus
extern "C" {
#endif

// --- Calibration ---

/* Detectors, and pixels of the detector plane's image with its gaps. */
enum { ZNQ_DETECTORS = 32768, ZNQ_PIXELS = 286 * 173 };

/* How pulse heights become energies. */
enum {
    ZNQ_ANY_METHOD, /* what the residual file says */
    ZNQ_FLIGHT_ONLY,
    ZNQ_QUADRATIC,
    ZNQ_CUBIC,
    ZNQ_FIXEDDAC,
    ZNQ_DIRECTCUBIC
};

/* Maps hold one value a pixel, row after row. */
typedef struct energy_cal_coefficients {
    float resid_gain[ZNQ_PIXELS]; /* the residual polynomial's linear coefficient */
    float resid_gain2[ZNQ_PIXELS];
    float resid_gain3[ZNQ_PIXELS];
    float resid_offset[ZNQ_PIXELS];
    float lin_gain[ZNQ_PIXELS];
    float lin_offset[ZNQ_PIXELS];
    float flight_gain[ZNQ_PIXELS];
    float flight_offset[ZNQ_PIXELS];
    float fltpul_gain[ZNQ_PIXELS];
    float fltpul_offset[ZNQ_PIXELS];
    float gndpul_gain[ZNQ_PIXELS];
    float gndpul_offset[ZNQ_PIXELS];
    int offpulse;
    float spare_map[ZNQ_PIXELS];
    int pixel_index[ZNQ_DETECTORS]; /* each detector's pixel */
    int gainind;
    int offindex;
    int method;
    int null_value; /* of undefined flight gains and offsets */
} energy_cal_coefficients;

/* Block, module, detector in the module, row and column of n detector identifiers. */
void znqidconvert(int n, const unsigned short* ids, short* block, short* dm, short* det,
                  short* dety, short* detx);

/* Fills the record for data of a time in mission elapsed seconds. Extensions count from 0; a
   negative one is found by its name. *calmode and cal->method ask for a method and receive the one
   that is used. Maps that it doesn't need become 0. */
int znq_read_cal_coeff(const char* gofile, const char* resfile, int resext, const char* pulfile,
                       int pulext, const char* fltpulfile, int fltpulext, double time, int* calmode,
                       energy_cal_coefficients* cal);
/* With mode 1, residuals become relative to a pulser gain of 10, flight values whole steps; with
   mode 2, pulser gains become their reciprocals. Returns 0. */
int znq_caldata_adjust(energy_cal_coefficients* cal, int mode);

/* Energies of n pulse heights of one detector: g and o are its flight gain and offset, a to p the
   scales and references, r0 to r3 the residual polynomial, l0 and l1 offset and gain of the linear
   fit. With flag set, residuals are scaled by a, otherwise by c. */
int znq_pha_to_energy(const float* pha, float* energy, int n, int method, int flag, int* status,
                      float g, float o, float a, float b, float c, float d, float p, float r0,
                      float r1, float r2, float r3, float l0, float l1);
/* The reverse of the linear conversion; with flag set, to the centre of the channel. Returns 0. */
int znq_flight_energy_to_pha(const float* energy, float* pha, int n, int flag, float g, float o);

// --- Calibration database ---

typedef struct quirn_parms {
    char telscop[80], instrume[80], detnam[80], filter[80];
    char strtdate[80], strttime[80], stopdate[80], stoptime[80];
} quirn_parms;

/* Takes what to search for from a header, where it has that. With init 1 the record first gets the
   telescope's name and the present time. fptr may be null. */
int znqkw_to_quirn_parms(fitsfile* fptr, quirn_parms* parms, int init, int* status);
/* Finds calibration files as ZWgtcalf does; extra are buffers of 20 bytes. Status -1 means that
   there are none. */
int znq_quirn_search(const quirn_parms* parms, const char* codenam, const char* expr, int max_files,
                     int name_size, char** file_names, long* ext_numbers, char** extra, int* nret,
                     int* nfound, int* status);

// --- Energy bins; fewer than nmax are accepted ---

/* Reads one range: 3 for "15-25", 1 for "15-", 2 for "-25", 0 for "-", otherwise 126. */
int parse_frange(const char* text, float* lo, float* hi);
/* Reads ranges between commas and returns their number; 0 for a text that is no such list. */
int parse_franges(const char* text, float* lo, float* hi, int nmax, float default_lo,
                  float default_hi);
int read_ebounds(fitsfile* fptr, long* nrows, int nmax, float* lo, float* hi, int* status);
/* Reads a list of ranges, or the file of that name with an EBOUNDS table or a list. Returns the
   number of ranges, 0 after an error. colname is the column that they are for. */
int read_ebins(const char* spec, float* lo, float* hi, int nmax, const char* colname);

// --- Singular values ---

/* Decomposes a, of m rows and n <= m columns, into u diag(q) v'. Matrices are stored row after row;
   q and the work array e have n elements. flags ask for v (1) and u (2), which always has room for
   m rows. eps is the relative precision. Returns 0, -1 when m < n, 1 for a matrix that doesn't
   converge. */
int svd(const double* a, int m, int n, double* u, double* q, double* v, double eps, int flags,
        double* e);
/* Prints the beginning of an array at chatter 6. */
void parray(const char* label, const double* values, int ncols, int nrows);

#ifdef __cplusplus
}
#endif
#pragma GCC visibility pop
