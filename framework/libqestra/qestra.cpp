#include "qestra.h"

#pragma GCC visibility push(default)
/// The terminal library's writer, which the loading program brings.
extern "C" void cxwrite(const char* text, int level);
#pragma GCC visibility pop

namespace {
int chatterLevel = 10;
}

void astPutErr_(int, const char* message) { cxwrite(message, chatterLevel); }

void setastchat(int level) { chatterLevel = level; }
int getastchat() { return chatterLevel; }
