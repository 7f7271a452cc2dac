#include <cstdio>
#include <cstdlib>
#include <fstream>
#include <string>

#include "cfaces/cfaces.h"
#include "plovark.h"
#include "selectioncore.h"

int termchat = 6, logchat = 10;
int jlv_interrupt = 0;
Tcl_Channel Jlv_Log_Chan = nullptr;

void writelog(const char* text, int level) {
    if (!text) return;
    if (level >= 1 && level <= termchat) log_terminal(text, level);
    if (std::abs(level) <= logchat) log_file(text);
}
void plovwrite_(const char* text, const int* level, int length) {
    writelog(cfaces::fromPadded(text, length).c_str(), *level);
}

void log_file(const char* text) {
    if (!Jlv_Log_Chan) return;
    std::string line = text;
    if (!line.ends_with('\n')) line += '\n';
    Tcl_WriteChars(Jlv_Log_Chan, line.c_str(), -1);
    Tcl_Flush(Jlv_Log_Chan);
}

void copylog(const char* path, int isShown) {
    std::ifstream file(path);
    if (!file) std::fprintf(stderr, "%s does not exist \n", path);
    for (std::string line; std::getline(file, line);) writelog(line.c_str(), isShown ? 5 : -2);
}

int plovopenlog(const char* path) {
    plovcloselog();
    Jlv_Log_Chan = Tcl_OpenFileChannel(jlv_interp, path, "w", 0666);
    if (!Jlv_Log_Chan) {
        std::fprintf(stderr, "can not open the log file %s.\n", path);
        return 1;
    }
    writelog(("The log file is set to be " + std::string(path) + ".").c_str(), 5);
    return 0;
}
void plovcloselog() {
    if (Jlv_Log_Chan) Tcl_Close(jlv_interp, Jlv_Log_Chan);
    Jlv_Log_Chan = nullptr;
}

void setterm(int level) { termchat = level; }
void plovsetterm_(const int* level) { setterm(*level); }
int toterm() { return termchat > 4; }

int qinter() {
    const int found = jlv_interrupt ? -1 : 0;
    jlv_interrupt = 0;
    return found;
}
int plovqinter_() { return qinter(); }
void handler() { jlv_interrupt = 1; }
