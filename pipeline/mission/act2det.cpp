/*
 * Gives the offsets and factors that take active pixels to detector pixels for a turn of 0, 90,
 * -90 or 180 degrees; the last return serves 180. With 1024 pixels, active ones from 0 and
 * detector ones from 1, a turn of 0 makes y 1024 - y, so 0 becomes 1024 and 1023 becomes 1.
 */
#include "definition.h"

teldef_act2det pranzel::activeToDetector(const teldef_coord_system& act,
                                         const teldef_coord_system& det, double turn) {
    const int last = det.xsiz - 1;
    if (turn == 0) return {det.xpix1 - act.xpix1, 1, 0, last + act.ypix1 + det.ypix1, 0, -1};
    if (turn == 90)
        return {last + act.ypix1 + det.xpix1, 0, -1, last + act.xpix1 + det.ypix1, -1, 0};
    if (turn == -90) return {det.xpix1 - act.ypix1, 0, 1, det.ypix1 - act.xpix1, 1, 0};
    return {last + act.xpix1 + det.xpix1, -1, 0, det.ypix1 - act.ypix1, 0, 1};
}
