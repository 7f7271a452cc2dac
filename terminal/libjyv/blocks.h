/// Data that older programs share with this library by name.
#pragma once

#pragma GCC visibility push(default)

struct ParserBlock {
    int others[139];
    int terminalChatter, logChatter;  ///< 0 suppresses all
    int more[5];
};

struct EditingBlock {
    int keys[9];       ///< control keys of the editing functions U D L R B E W X Z; 1 is control-A
    int lineFeedMode;  ///< negative: before a line, positive: after it, 0: none
    int isOn;          ///< the terminal then needs a carriage return for each line
};

extern "C" {
__attribute__((weak)) ParserBlock xparsc_;
__attribute__((weak)) EditingBlock edicmn_;
/// The running task's name, which the parameter library fills in.
__attribute__((weak)) char zjktaskname[1000];
}
#pragma GCC visibility pop
