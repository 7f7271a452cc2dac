/*
 * Splits packed detector identifiers into block, module and detector numbers and derives each
 * detector's row and column in the image with gaps, one identifier at a time.
 */
#include "detectorplane/detectorplane.h"
#include "jorvask.h"

void znqidconvert(int n, const unsigned short* ids, short* block, short* dm, short* det,
                  short* dety, short* detx) {
    for (int i = 0; i < n; ++i) {
        const int detector = ids[i] & 127, module = ids[i] >> 7 & 15, number = ids[i] >> 11;
        const int half = detector >> 6;  // of the module
        // The other half of the plane is this one turned by 180 degrees.
        const bool isTurned = number >= 8;
        const int column =
            36 * (isTurned ? 15 - number : number) + 18 * (module >> 3) + 15 - (detector >> 3);
        // Modules swap places in pairs: module 0 starts at row 161, module 1 at 161 - 11 + 22 =
        // 172, module 2 at 139.
        const int row =
            161 - 11 * (module % 8) + 22 * (module % 2) - (half ? 7 - detector % 8 : detector % 8);
        block[i] = number;
        dm[i] = module;
        det[i] = detector;
        detx[i] = isTurned ? detectorplane::columns - 1 - column : column;
        dety[i] = isTurned ? detectorplane::rows - 1 - row : row;
    }
}
