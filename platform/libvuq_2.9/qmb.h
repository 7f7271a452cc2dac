/// The parameter library as the older programs call it. Every function returns 0 or a status from
/// -3042 to -3000.
#pragma once

#pragma GCC visibility push(default)
extern "C" {

/// Room that a caller of QMBGetString and QMBGetFname provides, the ending zero included.
enum { QMBMAXLINE = 2000 };

int QMBInit(int argc, char** argv);
/// Saves and closes the parameter file; with a non-zero status it is closed unsaved.
int QMBClose(int status);

int QMBGetBool(const char* name, int* value);
int QMBGetInt(const char* name, int* value);
int QMBGetReal(const char* name, double* value);
int QMBGetString(const char* name, char* value);
int QMBGetFname(const char* name, char* value);
/// The value as text, without its conversion to the parameter's type.
int QMBGetAsString(const char* name, char* value);

int QMBPutBool(const char* name, int value);
int QMBPutInt(const char* name, int value);
int QMBPutReal(const char* name, double value);
int QMBPutString(const char* name, const char* value);

enum { QMBNoQuery = 0, QMBQueryDefault = 1 };
/// QMBNoQuery ends all prompting, until a call with QMBQueryDefault.
void QMBOverrideQueryMode(int mode);
int QMBGetQueryMode();

/// Receives this interface's error texts, without an ending newline. Null silences them; before the
/// first call they go where the errors of vuq.h go.
int QMBSetLoggerFunction(int (*logger)(char* message));
/// Tests the value of a file parameter: access is a combination of "r", "w" and "e".
int QMBSetFileAccessFunction(int (*check)(char* name, char* access));

// Arguments by address, text lengths by value behind all others; texts come back padded with
// blanks.
int qmbgetbool_(const char* name, int* value, int nameLength);
int qmbgetint_(const char* name, int* value, int nameLength);
int qmbgetreal_(const char* name, double* value, int nameLength);
int qmbgetstring_(const char* name, char* value, int nameLength, int valueLength);
int qmbgetfname_(const char* name, char* value, int nameLength, int valueLength);
}
#pragma GCC visibility pop
