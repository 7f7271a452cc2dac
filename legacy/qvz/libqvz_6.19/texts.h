/// Texts that users and headers give, and numbers as texts.
#pragma once

#pragma GCC visibility push(default)
extern "C" {

/// Replaces a value such as "!OBJECT", with its double quotes, by that keyword of the current HDU.
void parsemacro_(const int* unit, char* value, int valueLength);
/// What stands between the next pair of delimiters behind a keyword. count is one less than its
/// length.
void scnstrforint_(const char* text, const char* keyword, const char* opening, const char* closing,
                   char* found, int* count, int* isFound, int textLength, int keywordLength,
                   int openingLength, int closingLength, int foundLength);
/// Orders texts by their keys; equal ones change their order. Texts keep 40 characters.
void sortit_(char* entries, int* keys, const int* count, int entryLength);

/// An angle in degrees: decimal, or whole degrees with minutes and seconds behind blanks, which are
/// hours in mode 1. isWrong becomes 1 when something else stands behind it.
void Pars_deg(const char* text, double* degrees, int mode, int* isWrong);
void parsedeg_(const char* text, double* degrees, const int* mode, int* isWrong, int textLength);

/// The label and the number, in a text of 80 characters.
void comnum_(char* result, int resultLength, const char* label, const double* value,
             int labelLength);
/// Writes the digits to the text's beginning; the rest stays.
void cint2char_(const int* value, char* text, int* length, int* isWrong, int textLength);

/// Which elements of a column with several dimensions a text such as "[1:10:2,20-30;*]" selects:
/// for each dimension up to 15 ranges, whose first, last and step have a column of 15 each. A first
/// of 0 is the beginning. status is 10 for what can't be read, 11 for too many ranges and 12 for
/// another number of dimensions; otherwise it stays.
void qvzcolparse_(const char* text, const int* dimensionCount, const int* sizes, int* counts,
                  int* firsts, int* lasts, int* steps, int* status, int textLength);
}
#pragma GCC visibility pop
