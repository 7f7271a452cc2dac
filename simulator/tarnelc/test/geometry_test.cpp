/*
 * Tests how the mission database becomes the geometry of one instrument, and how positions pass
 * between sky, focal plane and detector. missionGeometry picks an instrument's entries from text
 * lines, and Frames, built from that geometry, a pointing and a roll angle, converts positions by
 * it. The field of view and the instrument map then decide which focal positions count. Most
 * conversions are checked by going there and back, so an error in one direction shows unless the
 * other direction shares it.
 */
#include "tarnelc/geometry.h"

#include <gmock/gmock.h>

#include <cmath>

#include "simulation/failure.h"
#include "testmission.h"

using namespace tarnelc;
using simulation::Failure;
using testing::AllOf;
using testing::HasSubstr;
using testing::Optional;
using testing::ThrowsMessage;

TEST(MissionDatabase, TakesTheEntriesOfOneInstrument) {
    // The instrument is found whatever the case of its letters. Entries of another instrument and
    // unknown names are passed over, and the entry for FILTER1 doesn't replace the general focal
    // length of 100. The plate scale is the angle of one unit of length at that distance in
    // degrees, 180 / pi / 100.
    std::vector<std::string> lines = missionLines({{"FOCALLEN", "100"}});
    lines.push_back("TEST:CAM:FILTER1:FOCALLEN 1");
    lines.push_back("TEST:OTHER:FOCALLEN 2");
    lines.push_back("TEST:CAM:UNKNOWN 3");
    const s_mdb mdb = missionGeometry(lines, {"Test", "Cam", "FILTER1", "MODE"}, false);
    EXPECT_EQ(mdb.FOCALLEN, 100);
    EXPECT_NEAR(mdb.plate_scale, 0.57295779, 1e-8);
    EXPECT_FALSE(mdb.instmap_flag);
    EXPECT_EQ(testMission({{"INSTMAP", "map.fits[2]"}}).instmap_name, "map.fits[2]");
}

TEST(MissionDatabase, KnowsOtherNamesOfInstruments) {
    std::vector<std::string> lines = missionLines();
    // Both names have eight characters, so only the instrument changes and the rest of each entry
    // stays in place.
    for (std::string& line : lines)
        if (line.starts_with("TEST:CAM")) line.replace(0, 8, "ZUB:PDRO");
    EXPECT_EQ(missionGeometry(lines, {"zub", "dro2", "", ""}, false).DET_XNPIX, 50);
}

TEST(MissionDatabase, NamesAllFaults) {
    std::vector<std::string> lines = missionLines({{"DET_XSCL", "0"}, {"PSF_FWHM", ""}});
    lines.push_back("TEST:CAM:FOCALLEN 3");
    // Erases only a line that equals this text exactly, so it has to match the way missionLines
    // writes the entry. All four faults must stand in a single message, which lets a user mend the
    // database in one go.
    std::erase(lines, "TEST:CAM:FOC_ROTD 0");
    EXPECT_THAT(
        ([&] { missionGeometry(lines, {"TEST", "CAM", "", ""}, false); }),
        ThrowsMessage<Failure>(AllOf(HasSubstr("Multiple mdb entries for TEST:CAM:FOCALLEN"),
                                     HasSubstr("Missing mdb entry for TEST:CAM:FOC_ROTD"),
                                     HasSubstr("scale can't be 0: TEST:CAM:DET_XSCL"),
                                     HasSubstr("no value for TEST:CAM:PSF_FWHM"))));
    const struct {
        const char *line, *message;
    } cases[] = {
        {"  ", "too few fields"},
        {"TEST:CAM:A:B:C:FOCALLEN 1", "too many fields"},
        {"OTHER:CAM:FOCALLEN 1", "this combination of mission/detector/filter/mode"},
    };
    for (const auto& [line, message] : cases)
        EXPECT_THAT(([&] { missionGeometry({line}, {"TEST", "CAM", "", ""}, false); }),
                    ThrowsMessage<Failure>(HasSubstr(message)));
}

TEST(Frames, BringSourcesBackToTheirPlaceOnTheSky) {
    const s_mdb square = testMission({{"AIM_FOCX", "60"}});
    const s_mdb oblong = testMission({{"ZOV_YPIXSIZ", "0.002"}, {"FOC_YPIXSIZ", "0.01"}});
    for (const s_mdb* mdb : {&square, &oblong})
        for (const double roll : {0., 35., 90., 200.}) {
            // The source lies 0.0501 degrees east of the pointing, across the jump from 360 to 0,
            // and 0.0801 north. With pixels of 0.0005 degrees that is 100.2 and 160.2 pixels from
            // the central pixel 501, and x falls towards the east. The fifth of a pixel to spare
            // keeps rounding errors from changing the result. Roll and oblong pixels must cancel
            // out on the way back.
            const Frames frames(*mdb, {359.99, 0}, roll);
            const auto focal = frames.focalPosition(frames.skyOffset({0.0401, 0.0801}));
            EXPECT_THAT(frames.skyPixel(focal), Optional(Pixel{501 - 100, 501 + 160})) << roll;
        }
}

// Expected pixels are astropy's.
TEST(Frames, CrossThePoles) {
    // The pole is 0.5 degrees or 50 pixels above the reference pixel. The first direction lies 0.2
    // degrees beyond it on the opposite meridian, so y is 10 + 50 + 20 = 80. Distances from the
    // reference stay true to scale: a tangent projection would give 0.0035 pixels more, far
    // outside the tolerance.
    const SkyGrid grid{{20, 89.5}, {10, 10}, {-0.01, 0.01}};
    const struct {
        SkyDirection direction;
        plane::Vector pixel;
    } cases[] = {{{200, 89.8}, {10, 80}},
                 {{21, 89}, {8.2548258, -39.98477106}},
                 {{110, 89.9}, {-1.2692e-4, 59.9999492}}};
    for (const auto& [direction, pixel] : cases) {
        const auto [x, y] = sky_to_offset_pixels(direction, grid);
        EXPECT_NEAR(x, pixel.x, 1e-6) << direction.ra;
        EXPECT_NEAR(y, pixel.y, 1e-6) << direction.ra;
    }
}

TEST(Frames, SpreadEventsWithinTheirDetectorPixel) {
    const s_mdb mdb = testMission({{"FOC_ROTD", "30"}, {"FOC_XOFF", "3"}, {"FOC_YOFF", "-7"}});
    const Frames frames(mdb, {0, 0}, 0);
    // Shares close to 0 and 1 put the event just inside the edges of its pixel, where a wrong
    // order of shift and rotation or a shift by half a pixel would move it to a neighbour.
    for (const Pixel pixel : {Pixel{1, 1}, {25, 30}, {50, 2}})
        for (const double share : {0.001, 0.4, 0.999})
            EXPECT_THAT(frames.detectorPixel(frames.insidePixel(pixel, {share, 1 - share})),
                        Optional(pixel));
}

TEST(FieldOfView, IsACircleAroundTheDetector) {
    const s_mdb mdb = testMission(
        {{"FOC_ROTD", "30"}, {"FOC_XOFF", "8"}, {"FOC_YOFF", "-7"}, {"FOV_RADIUS", "6"}});
    const Frames frames(mdb, {0, 0}, 0);
    // The detector has 50 pixels in x, so its middle is at 25.5. Pixel 34 is 8.5 pixels from it
    // and seen, while 37 is 11.5 away and not. The circle has to follow the detector's offset and
    // rotation for this to hold.
    const struct {
        Pixel pixel;
        bool isSeen;
    } cases[] = {{{25, 25}, true}, {{34, 26}, true}, {{37, 26}, false}, {{25, 14}, false}};
    for (const auto& [pixel, isSeen] : cases)
        EXPECT_EQ(in_field_of_view(mdb, frames.insidePixel(pixel, {0.5, 0.5})), isSeen)
            << pixel.x << ", " << pixel.y;
    EXPECT_FALSE(in_field_of_view(testMission(), {101.6, 51}));
    EXPECT_TRUE(in_field_of_view(testMission(), {2, 51}));
}

TEST(InstrumentMap, EndsAtItsEdges) {
    s_mdb mdb = testMission();
    // Pixels are centred on whole numbers from 1 on and x runs fastest, so the dead second entry
    // is pixel (2, 1), which {2.4, 1.4} hits. A coordinate of 2.5 already belongs to a third pixel
    // outside the map. The position 1e300 doesn't fit an integer and must be refused before any
    // conversion to one.
    mdb.instmap = {true, false, true, true};
    mdb.nx_imap = mdb.ny_imap = 2;
    const struct {
        plane::Vector focal;
        bool isLive;
    } cases[] = {{{1, 1}, true},    {{2.4, 1.4}, false}, {{2, 1.6}, true},
                 {{0.4, 1}, false}, {{2.5, 2}, false},   {{1e300, 1}, false}};
    for (const auto& [focal, isLive] : cases)
        EXPECT_EQ(in_instrument_map(mdb, focal), isLive) << focal.x << ", " << focal.y;
}
