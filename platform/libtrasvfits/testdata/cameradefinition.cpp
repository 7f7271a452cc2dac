/*
 * Builds a camera's header from its number: 1 selects the positive X_POS and the turned pixels,
 * and another number gets the values of the second camera.
 */
#include "cameradefinition.h"

#include "missionkeywords.h"

FitsTable cameraDefinition(int unit) {
    FitsTable header;
    addMissionKeywords(header).key("INSTRUME", "VONK" + std::to_string(unit));
    header.key("CCNM0001", "TELDEF");
    header.key("X_POS", unit == 1 ? 600.0 : -600.0).key("Y_POS", 100.0).key("Z_POS", 10000.0);
    header.key("ROT_ANGL", unit == 1 ? -90.0 : 0.0).key("X_SIGN", 1).key("Y_SIGN", 1);
    return header.key("PIX_SIZE", 0.001).key("X_CEN", 0.0).key("Y_CEN", 0.0);
}
