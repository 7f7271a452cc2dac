/// Texts, lists of them, dates and numbers as texts.
#pragma once

#include <cstdint>

#pragma GCC visibility push(default)
extern "C" {

// --- Letters: the text is changed and returned ---

char* toup(char* s);
char* tolo(char* s);
/// All capitals when the first letter is a small one, and the reverse.
char* ChangeCase(char* s);
/// Without the white space at its end.
char* StrRed(char* s);

/// A copy that the caller frees.
char* StrDup(const char* s);
/// As strcmp, whatever the case of letters.
int stricmp(const char* a, const char* b);

// --- The place in a list, or -1 ---

/// The list ends after n entries or at a null one; n = 0 leaves it to the null one.
int StrVecMatch(const char* s, const char* const* list, unsigned n);
int StrVecMatchI(const char* s, const char* const* list, unsigned n);  ///< whatever the case

// --- The present date, into the caller's buffer ---

void GetDate(char* buf);     ///< 31/12/99, local
void GetNewDate(char* buf);  ///< 1999-12-31, local
void GetTime(char* buf);     ///< 23:59:59, local
void GetYear(char* buf);     ///< 1999, local

// --- Numbers. buf may be null, but for FormatDouble ---

/// The upper and the lower 16 bits.
char* Unsigned2DecHex(std::uint32_t value, char* buf);
/// The whole part's lower 16 bits and 16 bits of the fraction.
char* Double2DecHex(double value, char* buf);
/// 15 digits, with a decimal point.
char* FormatDouble(char* buf, double value);

/// 1 on a machine that stores a number's highest byte first.
int BigEndianMachine();
}
#pragma GCC visibility pop
