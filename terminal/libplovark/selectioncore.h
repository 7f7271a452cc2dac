/// What the program that loads the selection shell brings.
#pragma once

#include <tcl.h>

#pragma GCC visibility push(default)
extern "C" {

extern Tcl_Interp* jlv_interp;

/// Starts the program's work: fills the prompt, its length and plov_zjk_.
void plov_common_init_(char* prefix, int* prefixLength, int room);
/// Runs a command. An error that it leaves pending is plov3i_'s element 506.
void plov_proc_command_(const char* command, const int* isBatch, const int* isParsed, int length);

void log_terminal(const char* text, int level);
void prompt_cmd(const char* prompt, const char* value);
/// The answer has room for 1000 bytes. 0 is success.
int receive_ans(const char* type, char* answer);
void c_fcerr(const char* message);

// The tables of commands, keywords, parameter positions and the user's own names. status is 0 or 1.
void zjktbldcm_(const char* file, int* status, int length);
void tbldkw1_(const char* file, int* status, int length);
void tbldky_(const char* file, int* status, int length);
void tbldal_(const char* file, int* status, int length);

// One entry at a time. index starts at 1 and becomes negative with the last one.

void tbgtky_(int* index, char* command, char* parameter, int* position, int* unused, int* unused2,
             int commandRoom, int parameterRoom);
void tbgtpr_(int* index, char* name, char* prompt, char* type, char* minimum, char* maximum,
             char* value, char* mode, int nameRoom, int promptRoom, int typeRoom, int minimumRoom,
             int maximumRoom, int valueRoom, int modeRoom);

// Captures a command's parameters, which typed reads then return.
void yinit_();
void ycapcmd_(const char* command, int length);
void ycappar_(const char* name, int length);
void ycapval_(const char* value, int length);

// The log of the parameter interface.
void zjkopenlog_();
void zjkcloselog_();
}
#pragma GCC visibility pop
