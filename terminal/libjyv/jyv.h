/// The terminal library as the oldest programs call it. Arguments go by address; texts are padded
/// with blanks, and their lengths follow by value behind all other arguments. Names without an
/// underscore take values and zero-terminated texts.
#pragma once

#pragma GCC visibility push(default)
extern "C" {

// Messages. Where fxwrite_ writes is told in messages.h. The others take a level, whose sign
// doesn't matter and 0 writes nothing: xaerror_ writes an error, xwrite_ a line, where the chatter
// levels of the terminal and the log are at least as high.

void xaerror_(const char* message, const int* level, int length);
void xwrite_(const char* message, const int* level, int length);
void fxwrite_(const char* message, const int* unitCode, int length);
/// Sets the chatter levels. They are 0 before, which suppresses all; a negative one stands for 10.
void morvek_(const int* terminal, const int* log);

/// One line to the error stream (2) or the terminal (others). status becomes 0.
void kwandel_(const char* line, const int* stream, const int* unused, int* status, int lineLength);
/// A terminal line of so many characters; a negative count leaves out the blanks at its end. While
/// line editing is on, the first character isn't shown: "0" stands for an empty line before it.
void tvorel_(const char* line, const int* count, int lineLength);
/// 1: on the terminal, a line feed ends a line.
void fortyp_(int* mode);
/// A line to standard output, or at the end of the file that QUVELSOUTPUT names.
void cputs_(const char* text, const int* count, int unused);
void cstderrwrt(const char* text);
void cstderrwrt_(const char* text, int length);
/// Straight to the terminal, as putc_ and getc_. Those return what the system call does.
void putstr_(const char* text, const int* count, int length);
int putc_(const char* character, int length);
int getc_(char* character, int length);

// The program status; messages.h tells more.

void ResetZOVStatus();
void SetZOVStatus(int status);
/// copy may be null.
int GetZOVStatus(int* copy);
/// Ends the process unless the status is 0.
void ZOVTermination();
void resetzovstatus_();
void setzovstatus_(const int* status);
void getzovstatus_(int* status);
void zovtermination_();

// Terminal input.

/// Reads a line with editing and history, or, where ZJKNOREADLINE is set, without. status is 1 at
/// the end of input and -1 for a line of more than 999 characters; line stays as it was then.
void freadline_(const char* prompt, const int* unused, char* line, int* lineLength, int* status,
                int promptRoom, int lineRoom);
/// line has room for 1000 bytes.
void freadline(const char* prompt, int unused, char* line, int* lineLength, int* status);
/// Shows the help of the task that blocks.h names.
int zjk_rl_help();
/// Puts the terminal into the raw mode of line editing, and back. 0, or -1 when that failed.
int ttinit_();
int ttrset_();
/// Size of the terminal; 24 rows of 80 columns when it isn't one.
void cpgsze_(int* rows, int* columns);
/// Carries out words that control line editing: ON, OFF, SAV and RES around a prompt, VER, ?, and a
/// function's letter with that of its new control key.
void edicom_(const char* words, const int* count, int length);
/// One blank, the text (its first count characters; 0 for all) and one blank, without a line end.
void prompt_(const char* text, const int* count, int length);

// Unit numbers for text files; textunits.h tells more.

/// -1 when none is left.
void brunzel_(int* unit);
/// -1 frees all.
void frelun_(const int* unit);
/// Takes one for 0, else as frelun_.
void lunlst_(int* unit);
/// Reads a line. atEnd is 1 behind the last one; status is 0 or the system's error number.
void rdulkc_(const int* unit, char* line, int* atEnd, int* status, int lineRoom);

// System services.

/// An environment variable's value and its length, 0 when it isn't set.
void trlog_(const char* name, const int* nameLength, char* value, int* valueLength, int nameRoom,
            int valueRoom);
/// The user's name; status 1 when it isn't known.
void getuse_(char* user, int* status, int length);
/// The home folder, with a "/" behind it.
void getrot_(char* folder, int length);
/// The working folder; blank where it doesn't fit.
void getdir_(char* folder, int length);
void xgtcwd_(char* folder, const int* size, int length);
char* xgtcwd(char* folder, int size);
/// Runs a shell command of so many characters; without any, the user's shell.
void spawn_(const char* command, const int* count, int* status, int length);
void xcopy_(const char* from, const char* to, int fromLength, int toLength);
/// Lists the working folder's files with this extension.
void dirimg_(const char* extension, int length);
/// 0 or -1, for names that end with a zero byte.
int rename_(const char* old, const char* renamed, int oldLength, int newLength);
void unlink_(const char* name, int length);
int getpid_();
/// Sets PGPLOT_TYPE to a text that ends with a zero byte.
void setenv_(const char* value, int length);
/// The program's arguments, with blanks between.
void rdforn_(char* line, int* lineLength, int lineRoom);
void leave_();
void unlock_();
void debugh_();
void vkbter_();

// Local time; the year has two digits.

void gtstime(int* hour, int* minute, int* second);
void gtstime_(int* hour, int* minute, int* second);
void gtsdate(int* year, int* month, int* day);
void gtsdate_(int* year, int* month, int* day);
/// As 09:05:07.
void gettim_(char* text, int length);
/// Seconds since 1970, UTC.
long jyvtime();
long time_();
/// Starts the timing that sttime_ and getts_ refer to: clock and processor time in seconds.
void initts_();
void sttime_(int* clock, float* processor);
/// Hundredths of a second since: clock, processor, and three zeros.
void getts_(int* times);

/// Uniform from 0 up to but not including 1. Only the first seed counts.
float getran(int seed);
float getran_(const int* seed);
void movbyt_(const int* count, const char* from, char* to);
/// Read as unsigned.
int i2conv_(const short* value);
int i4conv_(const int* value);

// The fit model of users. A program brings its own in place of these.

float ufny_(const float* x, const float* parameters, const int* index, const int* count);
void ulimit_(float* parameters, const float* limits, const int* index, const int* count);
void uinfo_(const int* which, char* name, int* parameterCount, int length);
/// Numerical derivatives for count parameters from index on. limits has three values for each; a
/// negative first one leaves it out.
void uderiv_(const float* x, float* parameters, const float* limits, float* derivatives,
             const int* index, const int* count);

// Texts, words and numbers; words.h tells more. Places count the characters before them.

int lenact_(const char* text, int length);
void upc_(char* text, int length);
void locase_(char* text, int length);
void conc_(char* text, int length);
void alfsks_(const char* line, const int* count, int* place, int length);
void alf_(const char* line, const int* count, int* place, char* word, int* wordLength, int length,
          int wordRoom);
/// -1 for yes.
int isnum_(const char* text, const int* count, int length);
/// status is 0 or 1.
float fpnum_(const char* text, const int* count, int* status, int length);
/// A number as text, and its length.
void xistr_(const int* number, char* text, int* textLength, int room);
/// Whether a value stands for none.
int isrnull_(const float* value);
/// Reads "3..7", "3..", "..7" or "3". status is 1 where an end is no integer.
void irange_(const char* text, const int* count, const int* defaultFirst, const int* defaultLast,
             int* first, int* last, int* status, int length);

// Files by name.

/// The end of the folder in a path, and 1 when there is one.
void dirpos_(const char* name, int* first, int* last, int length);
/// Puts a folder variable, as in "$ZOVTAQ", and a folder in front of the file's name.
void ptend_(const char* variable, const char* folder, char* file, int variableLength,
            int folderLength, int fileRoom);
void trfnam_(char* result, int resultRoom, const char* name, int length);
/// Opens a text unit as an open statement does. The access may hold D, U, F and E (append);
/// carriage "L" opens the terminal for a blank name. status is 0, the system's error number, or -1
/// when the question whether to replace a file got no answer.
void openwr_(const int* unit, char* file, const char* state, const char* access,
             const char* carriage, const int* recordLength, const int* unused, int* status,
             int fileRoom, int stateLength, int accessLength, int carriageLength);
void xtend_(char* file, const char* extension, int fileRoom, int extensionLength);

// Recorders of messages and of commands. function: 1 sets the default name, 2 queries unit and
// name, 3 opens, 4 closes (text says KEEP or DELETE), 5 writes a line, 6 queries the log's name.

void logger_(const int* function, float* unit, int* result, char* text, int* count, int length);
void script_(const int* function, float* unit, int* result, char* text, int* count, int length);
void xwrcmd_(const int* depth, const char* prompt, const int* promptCount, const char* command,
             const int* commandCount, int promptLength, int commandLength);
/// Opens the log; only the name counts.
void setlog_(const char* name, const char* text, const int* number, const char* flag,
             int nameLength, int textLength, int flagLength);
}
#pragma GCC visibility pop
