/// How the older tools write on the terminal: lines of 80 characters, indented by level, and blocks
/// that name the routine and its version.
#pragma once

#include <string_view>

#pragma GCC visibility push(default)
namespace quvels {

/// Writes the message behind the mark of its level, 0 to 3, broken between words.
void writeInfo(int indent, std::string_view message);
void writeError(std::string_view routine, std::string_view version, std::string_view message);
void writeWarning(std::string_view routine, std::string_view version, std::string_view message);

}  // namespace quvels

// Where chatter and level are given, a message appears when chatter is at least as high.
extern "C" {

/// Sets the task's name to name and version, and writes it. Both lose their leading blanks.
void wtbegm_(char* name, char* version, const int* chatter, int nameLength, int versionLength);
/// Says how the task ended. Both lose their leading blanks.
void wtendm_(char* name, char* version, const int* status, const int* chatter, int nameLength,
             int versionLength);
void wtinfo_(const int* chatter, const int* level, const int* indent, const char* message,
             int length);
void wtout_(const int* indent, const char* message, int length);
void wterrm_(const char* routine, const char* version, const char* message, int routineLength,
             int versionLength, int messageLength);
void wtwarm_(const char* routine, const char* version, const int* chatter, const int* level,
             const char* message, int routineLength, int versionLength, int messageLength);

// With what the FITS library says about a status; nothing for 0.
void wtferr_(const char* routine, const char* version, const int* status, const char* message,
             int routineLength, int versionLength, int messageLength);
void wtfwrn_(const char* routine, const char* version, const int* chatter, const int* level,
             const int* status, const char* message, int routineLength, int versionLength,
             int messageLength);
void wt_ferrmsg_(const int* status, const char* message, int length);

/// The length without the blanks at the end.
int clenact_(const char* text, int length);
/// Removes the leading blanks.
void crmvlbk_(char* text, int length);
/// Removes all blanks.
void crmvblk_(char* text, int length);
void clocase_(char* text, int length);
}
#pragma GCC visibility pop
