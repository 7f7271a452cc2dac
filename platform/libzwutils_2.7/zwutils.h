/// The general utility library. It owns the state that a process has once: the tool's name and
/// version, the history and clobber settings, the error stack.
///
/// Status arguments follow CFITSIO: 0 is success, a call that finds one non-zero returns it at
/// once.
#pragma once

#include <fitsio.h>

#include <cstdio>

#pragma GCC visibility push(default)
extern "C" {

// --- The running tool ---

/// Room for a name or version, the ending zero included.
enum { ZW_MAXNAME = 128 };
void set_toolname(const char* name);
void set_toolversion(const char* version);
/// Writes at most ZW_MAXNAME bytes.
void get_toolname(char* name);
void get_toolversion(char* version);
/// Name and version joined by "_"; the name alone when there is no version. At most ZW_MAXNAME
/// bytes.
void get_toolnamev(char* name);
// For callers whose texts are padded with blanks and come with their length.
void zwnameset_(const char* name, int length);
void zwverset_(const char* version, int length);
/// The part behind the last "/", inside path; null for a null path.
char* zwbasename(char* path);

/// Whether parameter history goes into output headers; a negative value is off.
void set_history(int on);
/// Sets *on to 0 or 1.
void get_history(int* on);

/// Non-zero when existing output files may be replaced.
extern int zovtaq_clobpar;
/// Removes the file so named if zovtaq_clobpar or a leading "!" allows it. Returns 0 when no file
/// of that name is left. What is written as outputs.h tells doesn't need it, and keeps the old file
/// until the new one is complete.
int zovtaq_clobberfile(const char* name);

// --- Error stack ---

/// With silent, a failing program ends without a word. Errors that are on the stack stay there.
/// Returns 0.
int ZWerror_init(int silent);
/// Puts an error on the stack and returns its status; 0 is none. message and source may be null.
int ZWerror_throw(const char* message, const char* source, int line, int status);
/// The status of the newest error, 0 when the stack is empty.
int ZWerror_get();
/// Writes the stack, oldest first, and empties it.
void ZWerror_dump(FILE* stream);
int ZWerror_dump_is_silent();
/// What is known of a status: whose it is, its number as text and its message, each at most
/// ZW_MAXNAME bytes and empty when there is none. *known is 0 or 1.
void ZWerror_get_info(int status, int* known, char* name, char* code, char* message);

// --- Parameters ---

/// Writes the running tool's parameters as HISTORY into an HDU of the file (0: the current one).
/// Nothing is written when the history setting is off.
int ZWpar_stamp(fitsfile* file, int hdu, int* status);
/// Adds a line about one parameter, such as the file that its value stood for, to later stamps.
void ZWpar_note(const char* parameter, const char* format, ...)
    __attribute__((format(printf, 2, 3)));
/// The file-access check of the parameter interface: 0 when the file may be used so. access holds
/// "r" or "e" for a file that must exist, "w" for one that will be written.
int ZWfile_check(char* name, char* access);

/// Splits text into *count items; the result is one block that the caller frees. trim drops the
/// white space around an item, skipempty drops empty items, and with guard a separator inside
/// parentheses is text. *status becomes 0, or non-zero for a list that can't be split: no text, or
/// with guard unbalanced parentheses; the result is then null.
char** expand_item_list(const char* text, int* count, char separator, int trim, int skipempty,
                        int guard, int* status);

// --- Calibration database ---

/// Finds the calibration files that are valid at the start, best first, as calibrationsearch.h
/// tells. "-" stands for any value and, like "now", for the present date; the stop isn't looked at.
/// files are maxFiles buffers of fileLength bytes; extensions count from 0, the primary HDU; online
/// buffers have 20 bytes and receive "ONLINE" or, for a missing file, "OFFLINE"; either array may
/// be null. *found may exceed *returned. Nothing found is no failure; what is one goes to the
/// parameter library's error hook, and *status becomes 1.
int ZWgtcalf(const char* telescope, const char* instrument, const char* detector,
             const char* filter, const char* codeName, const char* startDate, const char* startTime,
             const char* stopDate, const char* stopTime, const char* expression, int maxFiles,
             int fileLength, char** files, long* extensions, char** online, int* returned,
             int* found, int* status);

struct ZWquirn_query {
    const char* codename;
    const char* infile;  ///< its headers tell telescope, instrument and date
};
/// The best calibration file for the data in a file. Returns 0 and the name, or 1 and an empty one
/// when there is none; the reason goes to the parameter library's error hook. path has length
/// bytes.
int simple_quirn_query(const ZWquirn_query* query, char* path, int length);

// --- Random numbers ---

struct ZWmt_state;
ZWmt_state* ZWmt_srand(unsigned long seed);
/// Uniform in [0, 1).
double ZWmt_drand(ZWmt_state* state);
void ZWmt_destroy_state(ZWmt_state* state);
/// Uniform in [-0.5, 0.5), from a generator of its own that every run starts alike.
double get_random();

// --- Times and fits ---

/// Good-time intervals, [start, stop), in rising order and apart from each other.
struct ZWgti {
    long count;
    double* start;
    double* stop;
};
/// Reads the columns START and STOP of an extension; release the result with ZWgti_free. Callers
/// pass null for the four pointers.
int ZWgti_read(const char* file, ZWgti* intervals, const char* extension, void*, void*, void*,
               void*, int* status);
/// For each time the index of the interval that holds it, or -1.
int ZWgti_where(const ZWgti* intervals, long count, const double* times, long* where, int* status);
void ZWgti_free(ZWgti* intervals);

/// A keyword's value, or the sum of its two parts where it is split, as MJDREF in MJDREFI and
/// MJDREFF. With neither, *status is the missing keyword's.
double ZWget_frac_time(fitsfile* file, const char* keyword, int* status);

/// Least-squares polynomial; coefficients (degree + 1 of them) come lowest power first. With too
/// few different x for the degree, the highest coefficients are 0. Returns 0, or 1 for no points or
/// values that aren't finite; the coefficients are then NaN.
int ZWpoly_fit(const double* x, const double* y, double* coefficients, int count, int degree);
}
#pragma GCC visibility pop
