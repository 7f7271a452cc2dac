/// Messages of the older tools. Plain lines and errors are written with jyv::echo and jyv::error.
#pragma once

#include <string_view>

#pragma GCC visibility push(default)
namespace quvels {

/// A caller's padded text as it is.
inline std::string_view wholeText(const char* text, int length) {
    return {text, static_cast<std::size_t>(length > 0 ? length : 0)};
}
/// Without the blanks and zero bytes at its end.
std::string_view significant(std::string_view text);

/// For a status from 1 to 505 of the FITS library: writes its number, its text and the library's
/// messages as errors, and makes it the program status. Others do nothing.
void reportFitsStatus(int status);
/// Writes the FITS library's messages as errors, and empties their stack.
void reportFitsMessages();

}  // namespace quvels

extern "C" {

void fcecho_(const char* message, int length);
/// The whole line, with the task's name, is cut at 1024 characters.
void fcerr_(const char* message, int length);
void fcerrm_(const int* status);
void fitsdstk_();
/// The length without the blanks and zero bytes at the end.
int fcstln_(const char* text, int length);
/// name has room for 40 characters, whatever the length says.
void gtaskn_(char* name, int length);
void ptaskn_(const char* name, int length);
}
#pragma GCC visibility pop
