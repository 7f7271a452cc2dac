/// What the loading program supplies of the tool I/O and parameter libraries.
#pragma once

#pragma GCC visibility push(default)
extern "C" {

extern int zovtaq_chatpar;
int zovtaq_chat(int level, const char* format, ...) __attribute__((format(printf, 2, 3)));
[[noreturn]] void att_fatal(int code);
}
#pragma GCC visibility pop
