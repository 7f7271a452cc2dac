/// Header cards that tools carry over from their input.
#pragma once

#pragma GCC visibility push(default)
extern "C" {

/// Adds the texts of the HISTORY cards to lines, which has room for maximum and holds count of
/// them. When there are more, the last line says so.
void fcrhky_(const int* unit, const int* maximum, int* count, char* lines, int* status,
             int lineLength);
}
#pragma GCC visibility pop
