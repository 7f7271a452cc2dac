/// Light curves from event lists and binned time series. A program fills a task record and calls,
/// in this order, qyinit, qygetparams, qysetupfrm, qygetintv for each interval and qywroutf; at the
/// end qyrelease. Each returns the status that it leaves in its last argument; a call that finds
/// one does nothing. Failures stand on the error stack of zwutils.h.
///
/// Times are days, truncated Julian ones where the files name their time system; durations and the
/// widths of bins are seconds.
#pragma once

#include <fitsio.h>
#include <stdint.h>

#pragma GCC visibility push(default)
#ifdef __cplusplus
extern "C" {
#endif

/* What a number holds that isn't there; compared exactly. */
#define TIMING_UNDEFINED (-9.1191291391491e-36)

/* --- Records -------------------------------------------------------------------------------- */

typedef struct {
    const char *name, *version;
    const char* kind; /* its first two letters end a default output name */
    int read_newbin;  /* whether there are a newbin time and time breaks */
    int power_of_two; /* newbins per interval are a power of two */
    int spare;
    int keep_nbint;
    int want_output;
    int read_gapfill, read_errorbars, read_flatexpo, read_nintfm, read_rebin;
    int newbin_multiple; /* the newbin time is a multiple of the smallest one */
    int max_newbins;
} timing_task;

enum { timing_linear = 1, timing_log = 2, timing_counts = 3, timing_bayes = 4 };

/* From its time on, bins are made with these settings. */
typedef struct timing_break {
    double time;
    int binmode;
    double dtnb;
    int logbase;
    double cntbin, gapintv;
    struct timing_break* next;
} timing_break;

typedef struct {
    int is_set;
    union {
        int whole;
        double real;
    };
} timing_option;
enum { timing_option_count = 33 };

enum { timing_events = 1, timing_binned = 2, timing_gtis = 4 };

typedef struct {
    int number;
    char* name;
    int data_ext, data_kind;
    int64_t nrows, first_row, last_row;
    char *object, *extname, *ra, *dec, *telescop, *instrume, *detname, *filter;
    int time_col, rate_col, error_col, dead_col, timedel_col, fracexp_col, channel_col;
    int time_system; /* -1 none, 0 from a reference date, 1 MJD, 2 JD, 3 TJD */
    int header_unit, column_unit;
    double timezero;
    double timedel; /* -1 for events without one */
    double day_offset, start, stop, pixel_shift;
    int clockapp, vignapp;
    double vignet;
    int deadapp;
    double deadc, deaderr;
    int backapp;
    double backv;
    int gti_ext; /* 0: none */
    char* gti_extname;
    int64_t gti_nrows;
    int gti_start_col, gti_stop_col, gti_unit;
    double gti_timezero, gti_start, gti_stop;
    timing_option options[timing_option_count];
    int holds_counts; /* the rate column counts per bin */
    int half_widths;  /* the column of widths holds half of them */
    int width_unit;   /* of that column */
} timing_file;

typedef struct {
    int number, data_kind, nfiles, nfiles_alloc;
    timing_file** files;
    double span, start, stop;
    double bin_time;
    double bin_window[2], newbin_window[2], interval_window[2];
} timing_input_series;

typedef struct {
    int gapfill, forcestart, errorbars, exposure, normalization, simultaneous;
    double spwinbefore, spwinafter, rescale, offset;
    int fast, flatexpo;
    int nser, nser_alloc;
    timing_input_series** series;
    double total_span, start, stop, min_newbin;
    int binmode;
    double dtnb;
    int logbase, nbint;
    double cntbin, gapintv;
    timing_break* breaks;
    int evtcell, binblock;
    double logncp;
    int nintv, nintfm, nframes;
    double rebin;
    char *outfileroot, *outfile; /* an empty outfile: no output */
} timing_params;

/* A light curve: summed counts and their errors, exposures, widths and centres of bins. */
typedef struct {
    int64_t capacity, count;
    float *counts, *error, *exposure;
    double *width, *time;
    double span, start, stop, min_newbin;
} timing_series;

typedef struct {
    int number, nser, nser_alloc;
    timing_series** series; /* the same for every interval, since all hold the same bins */
    int max_bins;
} timing_interval;

typedef struct {
    int current, count, count_alloc;
    timing_interval** intervals;
} timing_frame;

typedef struct {
    int mode, nfiles;
    timing_file** files;
    int next_file;
    timing_file* file;
    fitsfile* fits;
    int64_t row;
    int at_end;
    void* reader; /* the library's own */
} timing_read_buffer;

typedef struct {
    int valid, null_rate, is_event;
    double rate, error;
    double dt, exposure;
    double time; /* of the centre */
} timing_point;

typedef struct {
    int valid;
    double start, duration, weight;
} timing_gti;

typedef struct {
    int mode, nbins, npoints;
    double sum, sum_var;
    double span, exposure;
    double bin_start, bin_end;
    double dtnb;
    int logbase, cntbin;
    double gapintv;
    timing_break* breaks;
    int is_open;      /* whether there is an open bin */
    int first_bin;    /* of the current settings */
    double row_start; /* of the equal bins that the open one continues */
    int row_bins;     /* how many of them are before it */
    double accuracy;  /* of the input's times, days; what is shorter belongs to the bin before it */
} timing_bin_state;

/* --- A run ---------------------------------------------------------------------------------- */

int qyinit(const timing_task* task, int* status);
int qygetparams(const timing_task* task, timing_params* params, int* status);
int qysetupfrm(const timing_task* task, const timing_params* params, timing_frame* frame,
               int* status);
/* The interval frame->current, which the program counts up from 0. */
int qygetintv(const timing_task* task, const timing_params* params, timing_frame* frame,
              int* status);
int qywroutf(const timing_task* task, const timing_params* params, timing_frame* frame,
             int* status);
/* Gives back all that the two records own. */
void qyrelease(timing_params* params, timing_frame* frame);
int qyverboselogger(char* message);

/* --- Parameters ----------------------------------------------------------------------------- */

int qygetnser(const timing_task* task, timing_params* params, int* status);
int qygetfiles(const timing_task* task, timing_params* params, int* status);
/* The items first to last, counted from 0, become the series' files. */
int qystorefilenames(timing_input_series* series, char** items, int first, int last, int* status);
int qyparseopt(const char* item, timing_file* file, int* status);
/* Whether the token is this option, whose value then stands in the pair. */
int qymatchopt_bool(const char* token, const char* option, timing_option* pair);
int qymatchopt_int(const char* token, const char* option, timing_option* pair);
int qymatchopt_dbl(const char* token, const char* option, timing_option* pair);
int qygetwin(const timing_task* task, timing_params* params, int* status);
int qygetfout(const timing_task* task, timing_params* params, int* status);
int qygindefdbl(const char* name, double* value, double otherwise);
int qygindefint(const char* name, int otherwise, int* value);
char* stralloc(const char* text);
char* strcatalloc(const char* first, const char* second);

int qygetbinmode(const timing_task* task, timing_params* params, int* status);
int qygettime(const timing_task* task, timing_params* params, int* status);
int qygettimebreak(const timing_task* task, timing_params* params, int* status);
int qygetnbin(const timing_task* task, timing_params* params, int* status);
int qyparsebinmode(char* text, int* mode, int* status);
timing_break* qynewtimebreak(double time, const timing_params* params);

/* --- Input files ---------------------------------------------------------------------------- */

int qyskimfiles(const timing_task* task, timing_params* params, int* status);
int qyftgext(fitsfile* fits, timing_file* file, int* status);
int qyftgcol(fitsfile* fits, timing_file* file, int* status);
int qyftgdes(fitsfile* fits, timing_file* file, int* status);
int qyftgtcor(fitsfile* fits, timing_file* file, int* status);
int qysummfile(const timing_file* file, int* status);
int qyupdtser(const timing_file* file, timing_input_series* series, int* status);
int qyftgtky(fitsfile* fits, timing_file* file, int* status);
int qyftgtgti(fitsfile* fits, timing_file* file, int* status);
int qyftgtunit(fitsfile* fits, int time_system, int column, int* header_unit, int* column_unit,
               int* status);
int qyftgdky(fitsfile* fits, const char* int_key, const char* frac_key, const char* key,
             double* value, int* status);
int qydectun(const char* text);
/* to is 1, seconds, or 2, days. */
int qycnvtun(double value, int from, int to, double* result, int* status);
/* text has room for 81 characters. */
int qydaytostr(double days, int decimals, char* text, int* status);

int qyftbufinit(timing_read_buffer* buffer, int mode, int nfiles, timing_file** files, int* status);
/* The point is a timing_gti in a buffer of good-time intervals, or else a timing_point. */
int qyftbufgetpnt(timing_read_buffer* buffer, void* point, int* status);
int qyftdatapnt(timing_read_buffer* buffer, timing_point* point, int* status);
int qyftexpopnt(timing_read_buffer* buffer, timing_gti* gti, int* status);
int qyftbufclean(timing_read_buffer* buffer, int* status);

/* --- Bins ----------------------------------------------------------------------------------- */

int qybininit(timing_bin_state* state, const timing_params* params, int* status);
int qybinseries(timing_bin_state* state, const timing_input_series* input, timing_series* table,
                int* status);
/* Bins what lies from t0 to t1 of a point. With hold, t1 has moved to where the open bin ended, and
   the rest is to come. t0 becomes t1. */
int qybinpnt(timing_bin_state* state, const timing_point* point, const timing_gti* gti, double* t0,
             double* t1, int* hold, timing_series* table, int* status);
int qymergebin(timing_bin_state* state, timing_series* table, int* status);
int qyaddnewbin(timing_bin_state* state, timing_series* table, int* status);
int qyallocser(int64_t index, timing_series* table, int* status);
int qyfreeser(timing_series* table, int* status);
int qyupdtexpo(const timing_gti* next_gti, timing_gti* gti, int64_t* index, double* t,
               timing_series* table, int* status);
double qybbcost_bininfpri(double length, double counts);
double qybbcost_maxlike(double length, double counts);
/* Turns a table of cells into a state whose breaks are the blocks' limits, and empties the table.
   The caller frees the breaks. */
int qybayesblock(const timing_params* params, timing_series* table, timing_bin_state* state,
                 int* status);

#ifdef __cplusplus
}
#endif
#pragma GCC visibility pop
