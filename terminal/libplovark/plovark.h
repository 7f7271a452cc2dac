/// The command shell of the event-selection program. It makes the program's commands those of a Tcl
/// interpreter, asks for the parameters that a command line leaves out, and keeps a log.
/// selectioncore.h is what the program brings.
///
/// Names with an underscore at the end take arguments by address and texts padded with blanks, with
/// their lengths behind all others.
#pragma once

#include <tcl.h>

#pragma GCC visibility push(default)

/// Flags and numbers that the shell shares with the program. Elements that the shell doesn't use
/// are the program's own. Numbers of elements count from 1.
struct SelectionNumbers {
    int elements[515];  ///< 506 a pending error, 507 the tables' status, 515 the argument count
};
struct SelectionTables {  ///< where the tables lie, as ptend_ takes it
    char folderVariable[255], folder[255], stem[255];
};
struct PlotWindow {
    char name[80], background[6];
};
struct PositionalParameters {
    char names[100][30];
    int given[100];
    int count;
};

extern "C" {

__attribute__((weak)) int plov_log_data_[19];
__attribute__((weak)) int plov_log_prod_[21];
__attribute__((weak)) int plov_log_filt_[14];
__attribute__((weak)) int plov_log_gen_[5];
__attribute__((weak)) int plov_control_;  ///< whether a pending error ends the process
__attribute__((weak)) SelectionNumbers plov3i_;
__attribute__((weak)) SelectionTables plov_zjk_;
__attribute__((weak)) PlotWindow plov_qlrp_;
__attribute__((weak)) int plov_qj_;
__attribute__((weak)) PositionalParameters cmdpar_;

extern int termchat, logchat;  ///< highest levels that reach the terminal, and the log
extern int ftout_buffer;       ///< whether the output of shell scripts is shown only when they end
extern int jlv_interrupt;
extern Tcl_Channel Jlv_Log_Chan;  ///< null while there is no log
extern char jlv_pfix[256];        ///< the prompt
extern const char* othercmd[5];   ///< the shell's own commands
extern int nothercmd;

/// Makes the commands of jlv_interp. Always TCL_OK.
int Common_AppInit();
void plov_init_(char* prefix, int* prefixLength, int room);
/// Reads the names of the program's commands, at most 100. status, also returned, is 0 or 1.
int plov_read_cmd(char (*names)[17], int* count, int* status);
/// Runs a command unless an error is pending.
void plov_cmd_(const char* command, const int* count, int length);

// Tcl's procedures for commands: those of the program, and the shell's own.
int JLVCmd(ClientData data, Tcl_Interp* interpreter, int count, const char* words[]);
int JLVXlog(ClientData data, Tcl_Interp* interpreter, int count, const char* words[]);
int JLVLparm(ClientData data, Tcl_Interp* interpreter, int count, const char* words[]);
int JLVLcmd(ClientData data, Tcl_Interp* interpreter, int count, const char* words[]);
int JLVScript(ClientData data, Tcl_Interp* interpreter, int count, const char* words[]);
int JLVTerm(ClientData data, Tcl_Interp* interpreter, int count, const char* words[]);

// Messages. From level 1 to termchat they reach the terminal; up to logchat, whatever their sign,
// the log.
void writelog(const char* text, int level);
void plovwrite_(const char* text, const int* level, int length);
void log_file(const char* text);
/// Writes a file line by line, at level 5 or else only to the log.
void copylog(const char* path, int isShown);
/// 0, or 1 when the file can't be opened.
int plovopenlog(const char* path);
void plovcloselog();

void setterm(int level);
void plovsetterm_(const int* level);
int toterm();
/// -1 after an interrupt, which is then forgotten.
int qinter();
int plovqinter_();
void handler();

// The program's state as elements of the global Tcl array JLVCTRLFLAG.
void cset_plov_ctrl(const char* name, int flag);
void set_plov_ctrl_(const char* name, const int* flag, int length);
void set_plov_tarray(const char* array, const char* element, const char* value);
void plov_set_control_();

/// Runs a shell script, whose output also goes to the log; only its owner may read and run it from
/// then on. flag says whether its lines are shown first, and becomes its wait status.
void jlv_runcc(const char* path, int* flag);
void jlv_runcc_(const char* path, int* flag, int length);
void jlv_runcf_(const char* path, const int* isShown, int* status, int length);
void xset_qlorpwin_(const char* window, const char* background, const int* viewer, int windowLength,
                    int backgroundLength);

// Parameters of the running command.

/// Forgets the last command's.
void ldpospar_(const char* command, int length);
/// Takes argument number i: name=value, or the value of the parameter with that position.
void ldcmdpar_(const int* i, const char* text, int length);
void fnpospar_(const int* i, char* name, int room);
/// Makes sure that a parameter has its value: from the command line, from the parameter file for
/// hidden ones, or from the user. 0; 1 without an answer; -1 for no parameter or an interrupt.
int read_zjk_buffer_(const char* name, int length);
/// The parameter's record in the parameter file. found is 1 for a hidden one, 0 for others, -1 for
/// none.
void fndfilpar_(const char* name, char* prompt, char* type, char* minimum, char* maximum,
                char* value, int* found, int nameLength, int promptRoom, int typeRoom,
                int minimumRoom, int maximumRoom, int valueRoom);
/// Asks the user. value is the default and becomes the answer; it has room for 200 characters. 0,
/// or 1 without an answer or where it has no room.
int get_val_(const char* prompt, const char* type, char* value, int promptLength, int typeLength,
             int valueRoom);
int cget_val(const char* prompt, const char* type, char* value);
/// Puts a Tcl variable's value in place of the reference at this position in an answer of 200
/// characters. 0; 1 without such a variable, or where the value has no room.
int expand_pval(char* position, int* failed);
/// Lists a command's parameters.
void prparm_(const char* command, int length);

// These make sure of the value, then read it; or write it.
void jlv_uclgsb_(const char* name, int* value, int* status, int nameLength);
void jlv_uclgsi_(const char* name, int* value, int* status, int nameLength);
void jlv_uclgsr_(const char* name, float* value, int* status, int nameLength);
void jlv_uclgsd_(const char* name, double* value, int* status, int nameLength);
void jlv_uclgst_(const char* name, char* value, int* status, int nameLength, int valueLength);
void jlv_uclgstd_(const char* name, char* value, int* status, int nameLength, int valueLength);
void jlv_uclpsb_(const char* name, const int* value, int* status, int nameLength);
void jlv_uclpsi_(const char* name, const int* value, int* status, int nameLength);
void jlv_uclpsr_(const char* name, const float* value, int* status, int nameLength);
void jlv_uclpsd_(const char* name, const double* value, int* status, int nameLength);
void jlv_uclpst_(const char* name, const char* value, int* status, int nameLength, int valueLength);
}
#pragma GCC visibility pop
