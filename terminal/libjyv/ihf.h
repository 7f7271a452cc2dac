/// The help browser. Its file lists topics: a line with the level and a name, then the text. The
/// level is a number, 1 for the first topic and 2 for those below it, or else as many stars as
/// topics lie above. A backslash at the start of a line only says that it is text.
#pragma once

#pragma GCC visibility push(default)
extern "C" {

/// Shows the file's topics until the user leaves; first those named in topics, which may be null.
void ihf(const char* helpFile, const char* topics);
void f_ihf_(const char* helpFile, const char* topics, int helpFileLength, int topicsLength);
}
#pragma GCC visibility pop
