/*
 * Sends a line to the error stream or the terminal, where even a blank one keeps one character.
 */
#include <algorithm>

#include "jyv.h"

void kwandel_(const char* line, const int* stream, const int*, int* status, int declaredLength) {
    const int used = std::max(lenact_(line, declaredLength), 1);
    if (*stream == 2)
        cstderrwrt_(line, declaredLength);
    else
        tvorel_(line, &used, declaredLength);
    *status = 0;
}
