/*
 * Checks that status 0 passes quietly, and that a later nonzero status throws a message with the
 * name set beforehand, the action and the file.
 */
#include "fitscheck.h"

#include <gmock/gmock.h>

using testing::ThrowsMessage;

TEST(FITSCheck, NamesToolActionAndFile) {
    mirrortools::checkForFITSError(0, "opening", "x.fits");
    mirrortools::nameInFITSErrors("raytrace");
    EXPECT_THAT([] { mirrortools::checkForFITSError(104, "opening", "x.fits"); },
                ThrowsMessage<std::runtime_error>("mirrortools::checkForFITSError() -> raytrace "
                                                  "error: FITSIO error while opening file x.fits"));
}
