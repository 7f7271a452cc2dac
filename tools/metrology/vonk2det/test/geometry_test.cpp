/*
 * Checks what VONKJVDGeometry derives from the definitions of the cameras and the imager: the
 * detector's centre, the way from the imager to the middle of the cameras, and the baseline
 * between them. Each test changes a fresh set of definitions and builds the geometry from it,
 * since errors in the coordinate systems show up as exceptions during construction.
 */
#include "geometry.h"

#include <gmock/gmock.h>

#include <sstream>

using testing::HasSubstr;
using testing::ThrowsMessage;
using vonk2det::VONKJVDGeometry;

namespace {

/// 256 pixels in 64 mm; FOC lies 3 and -2 pixels of DET off it, and turned.
struct Definitions {
    qormission::teldef::VONKTelDef vonk1, vonk2;
    qormission::teldef::JVDTelDef jvd;
    TELDEF2 teldef{};

    Definitions() {
        vonk1.x_pos = 600;
        vonk2.x_pos = -600;
        vonk1.y_pos = vonk2.y_pos = 100;
        jvd.x_pos = 500;
        jvd.x_size = jvd.y_size = 64;
        for (const char* name : {"RAW", "DET", "FOC"}) {
            COORDDEF system{};
            system.name = name;
            system.x_size = system.y_size = 256;
            system.x_scale = system.y_scale = 0.25;
            teldef.systems.push_back(system);
        }
        teldef.steps.resize(2);
        // The second step leads from DET to FOC: shifts in x and y, then an angle in degrees.
        teldef.steps[1].basic = {3, -2, 90};
    }
    VONKJVDGeometry geometry(const std::string& startsys) const {
        return {vonk1, vonk2, jvd, teldef, startsys, "jvd.teldef"};
    }
};

}  // namespace

TEST(Geometry, FindsTheDetectorsCentre) {
    // For pixels counted from 0 the centre is 127.5; times 0.25 mm that is 31.875 mm, 0.125 mm
    // short of half the detector's 64 mm. For FOC, 3 and -2 pixels are 0.75 and -0.5 mm, which a
    // quarter turn makes 0.5 and 0.75.
    const struct {
        const char *name, *startsys;
        int firstPixel;
        double angle, x, y;
    } cases[] = {
        {"pixels counted from 0", "RAW", 0, 0, -0.125, -0.125},
        {"turned by a quarter", "RAW", 0, 90, 0.125, -0.125},
        {"pixels counted from 1", "RAW", 1, 90, 0, 0},
        {"from FOC, whatever RAW is", "FOC", 0, 90, 0.5, 0.75},
    };
    for (const auto& [name, startsys, firstPixel, angle, x, y] : cases) {
        SCOPED_TRACE(name);
        Definitions definitions;
        definitions.jvd.rot_angle = angle;
        definitions.teldef.systems[0].first_x = definitions.teldef.systems[0].first_y = firstPixel;
        const VONKJVDGeometry geometry = definitions.geometry(startsys);
        EXPECT_NEAR(geometry.offset_mm.x, x, 1e-12);
        EXPECT_NEAR(geometry.offset_mm.y, y, 1e-12);
        // The middle of the cameras is at 0, 100 and the imager at 500, 0, which leaves -500 and
        // 100 before the detector's offset is taken off.
        EXPECT_NEAR(geometry.cam_jvd.x, -500 - x, 1e-12);
        EXPECT_NEAR(geometry.cam_jvd.y, 100 - y, 1e-12);
        EXPECT_EQ(geometry.r12.x, -1200);
    }
}

TEST(Geometry, NeedsItsCoordinateSystems) {
    const auto expectError = [](const Definitions& definitions, const std::string& startsys,
                                const std::string& message) {
        EXPECT_THAT([&] { definitions.geometry(startsys); },
                    ThrowsMessage<std::runtime_error>(HasSubstr(message)));
    };
    for (int i = 0; i < 3; ++i) {
        Definitions definitions;
        const std::string name = std::exchange(definitions.teldef.systems[i].name, "OTHER");
        // DET is no valid start either, yet the missing system is what gets reported: the systems
        // are looked up before the start is judged.
        expectError(definitions, "DET",
                    "Cannot find " + name + " coordinate system in JVD TelDef file jvd.teldef.");
    }
    // All three names are present here, but in the order RAW, FOC, DET.
    Definitions reversed;
    std::swap(reversed.teldef.systems[1].name, reversed.teldef.systems[2].name);
    expectError(reversed, "RAW", "FOC does not follow DET");
    expectError({}, "DET", "Starting coordinate system DET is not supported.");
}

TEST(Geometry, ListsWhatItDerived) {
    std::ostringstream text;
    text << Definitions().geometry("RAW");
    EXPECT_THAT(text.str(),
                HasSubstr("properties:\n  r12x: -1200\n  r12y: 0\n  raw_xcen: 127.5\n"));
    // These are -500 and 100, each less the offset of -0.125.
    EXPECT_THAT(text.str(), HasSubstr("  x_cam_jvd: -499.875\n  y_cam_jvd: 100.125\n"));
}
