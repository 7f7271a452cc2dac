/*
 * Answers opcode 1 with an empty name; any other gets a message on stderr and a count of -1.
 */
#include "trelzik.h"

#include <cstdio>

#include "cfaces/cfaces.h"

void tkdriv_(const int* opcode, float*, int* valueCount, char* text, int* textLength,
             int textRoom) {
    if (*opcode == 1) {
        cfaces::toPadded("", text, textRoom);
        *textLength = 0;
        return;
    }
    std::fprintf(stderr, "/XTK: Unexpected opcode=%d in stub driver.\n", *opcode);
    *valueCount = -1;
}
