/*
 * Stores the two chatter levels, with 10 in place of a negative one.
 */
#include "blocks.h"
#include "jyv.h"

void morvek_(const int* terminal, const int* log) {
    const int usual = 10;
    xparsc_.terminalChatter = *terminal < 0 ? usual : *terminal;
    xparsc_.logChatter = *log < 0 ? usual : *log;
}
