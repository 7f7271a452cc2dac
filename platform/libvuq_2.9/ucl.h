/// The parameter library as the oldest programs call it: arguments by address, text lengths by
/// value behind all others, texts padded with blanks. status is left alone on success; a call that
/// finds it non-zero does nothing.
#pragma once

#pragma GCC visibility push(default)
extern "C" {

/// Opens the parameter file of the program argv[0]; ends the process when that fails.
void OpenDefaultPF(int argc, char** argv);
/// Saves and closes it.
void CloseDefaultPF();

void uclgsb_(const char* name, int* value, int* status, int nameLength);
void uclgsi_(const char* name, int* value, int* status, int nameLength);
void uclgsr_(const char* name, float* value, int* status, int nameLength);
void uclgsd_(const char* name, double* value, int* status, int nameLength);
void uclgst_(const char* name, char* value, int* status, int nameLength, int valueLength);
/// The same as uclgst_.
void uclgstd_(const char* name, char* value, int* status, int nameLength, int valueLength);

void uclpsb_(const char* name, const int* value, int* status, int nameLength);
void uclpsi_(const char* name, const int* value, int* status, int nameLength);
void uclpsr_(const char* name, const float* value, int* status, int nameLength);
void uclpsd_(const char* name, const double* value, int* status, int nameLength);
void uclpst_(const char* name, const char* value, int* status, int nameLength, int valueLength);
}
#pragma GCC visibility pop
