/// The parameter library: a program's parameter file, the name=value arguments that override it,
/// and the prompts for what is still missing. qmb.h and ucl.h are other faces of the same engine;
/// all share one open file.
///
/// Every function returns 0 or one of the statuses below, unless its comment says otherwise. A
/// string that comes back through a char** was allocated with malloc; the caller frees it.
#pragma once

#pragma GCC visibility push(default)
extern "C" {

enum VuqStatus {
    VUQ_OK = 0,
    VUQ_INTERNAL_ERROR = 1,
    VUQ_NOT_OPEN = 2,
    VUQ_NO_PARAMETER_FILE = 3,
    VUQ_BAD_PARAMETER_FILE = 4,
    VUQ_CANNOT_WRITE = 5,
    VUQ_BAD_ARGUMENT = 6,
    VUQ_TOO_LONG = 7,
    VUQ_NO_SUCH_PARAMETER = 20,
    VUQ_WRONG_TYPE = 30,
    VUQ_NOT_IN_LIST = 33,
    VUQ_BELOW_MINIMUM = 34,
    VUQ_ABOVE_MAXIMUM = 35,
    VUQ_NO_ACCESS = 36,
    VUQ_UNDEFINED = 41,  ///< a number left empty or INDEF; no message tells of it
    VUQ_NO_ANSWER = 42,
};

/// Opens the parameter file of the program argv[0] and takes over the other arguments.
int vuq_trad_init(int argc, char** argv);
/// Saves the file if asked to, then closes it. Without an open file nothing is written. That it
/// can't be saved is only a warning, since the run's work is complete, unless the program has put
/// results there.
int vuq_trad_close(int save);

// Queries prompt where the parameter's mode asks for it. A bool is one byte, 0 or 1.
int vuq_trad_query_bool(const char* name, char* value);
int vuq_trad_query_int(const char* name, int* value);
int vuq_trad_query_long(const char* name, long* value);
int vuq_trad_query_double(const char* name, double* value);
int vuq_trad_query_string(const char* name, char** value);
int vuq_trad_query_file_name(const char* name, char** value);

/// The current value as text; never prompts.
int vuq_trad_get_string(const char* name, char** value);
/// The parameters' names in file order, ended by a null pointer.
int vuq_trad_get_par_names(char*** names);

// The value counts for this run, its log and its history. It is the next run's default only where
// the parameter's mode has an "l", and never in place of "QUIRN". So a result that scripts read
// back from the parameter file needs the mode "hl".
int vuq_trad_set_bool(const char* name, char value);
int vuq_trad_set_int(const char* name, int value);
int vuq_trad_set_double(const char* name, double value);
int vuq_trad_set_string(const char* name, const char* value);

// What the library has to say goes through these hooks; a null hook restores the terminal.
using VuqTextHandler = void (*)(const char* message);
using VuqLevelHandler = void (*)(int level, const char* message);
VuqTextHandler vuq_msg_get_out_handler();
VuqTextHandler vuq_msg_get_err_handler();
VuqLevelHandler vuq_msg_get_info_handler();
VuqLevelHandler vuq_msg_get_warn_handler();
void vuq_msg_set_out_handler(VuqTextHandler handler);
void vuq_msg_set_err_handler(VuqTextHandler handler);
void vuq_msg_set_info_handler(VuqLevelHandler handler);
void vuq_msg_set_warn_handler(VuqLevelHandler handler);
void vuq_msg_warn(int level, const char* message);

int vuq_util_copy_string(const char* text, char** copy);
int vuq_util_cat_string(const char* first, const char* second, char** joined);
void vuq_util_free_string_array(char** strings);
}
#pragma GCC visibility pop
