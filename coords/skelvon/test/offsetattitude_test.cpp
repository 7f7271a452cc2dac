/*
 * Puts an attitude from findAttitude through the coordinate library's own sky step and compares
 * the pixel that comes out with plane geometry.
 */
#include "offsetattitude.h"

#include <gmock/gmock.h>

#include <cmath>

#include "libtrasvfits/teldef.h"
#include "testdata/alignment.h"
#include "testdata/definition.h"
#include "testing/scratchfolder.h"

using namespace skelvon;

/// The coordinate layer must move positions by the offset and then turn them, whatever angle there
/// is between telescope and satellite.
TEST(OffsetAttitude, MovesPositionsAsTheOffsetSays) {
    for (const double tilt : {0, 25}) {
        const ScratchFolder folder;
        Definition definition = ccdDefinition();
        addAlignment(definition[0], tilt, 2 * tilt);
        writeFits(folder / "zrp.teldef", definition);
        TELDEF2* teldef = nullptr;
        ASSERT_EQ(readTelDef2((folder / "zrp.teldef").c_str(), &teldef), 0);
        const int foc = 3;
        // Step 3 leads out of system 3, so its scale and alignment belong to offsets measured
        // there.
        const TRSKYATT& step = teldef->steps[foc].skyatt;
        QUAT still;
        setQuatToIdentity(&still);
        double ra = 0, dec = 0, roll = 0;
        // The sky's centre is set to where the telescope points with an identity attitude. The
        // attitude found is then the only thing that moves a position.
        convertQuatToRADecRoll(&step.align, &ra, &dec, &roll, &still);
        setSkyCoordCenterInTelDef2(teldef, ra, dec, roll);

        const Offset offset{0, 12, -7, std::sin(0.02), std::cos(0.02)};
        const OffsetAttitude found =
            findAttitude(offset, {800.5, 800.5, step.pixels_per_radian, step.align});
        const double none[3] = {}, x = 900, y = 750;
        double xOut = 0, yOut = 0;
        convertToHigherCoordSkyAtt(teldef, &xOut, &yOut, foc, &found.attitude, none, x, y, 0);
        // Shift first, then turn about 800.5: (900, 750) is moved to (111.5, -57.5) from the
        // centre and comes out near (913.13, 745.24).
        const double xMoved = x + 12 - 800.5, yMoved = y - 7 - 800.5;
        EXPECT_NEAR(xOut, 800.5 + offset.cosine * xMoved - offset.sine * yMoved, 1e-3) << tilt;
        EXPECT_NEAR(yOut, 800.5 + offset.sine * xMoved + offset.cosine * yMoved, 1e-3) << tilt;
        destroyTelDef2(teldef);
    }
}
