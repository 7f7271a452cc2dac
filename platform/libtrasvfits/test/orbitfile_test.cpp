/*
 * Checks how orbit tables are read through the GENORBFILE functions and, apart from files, how
 * propagate moves a set of orbital elements in time. The file tests write a small table into a
 * scratch folder, open it through the helper open in one of five forms, and ask for a position or
 * velocity at chosen times. Expected values come from CircularOrbit or from rows simple enough to
 * work out by hand. The find functions return 0 on success. The error test takes over the message
 * handler of the process and must give it back.
 */
#include "orbitfile.h"

#include <gmock/gmock.h>

#include <cmath>
#include <memory>
#include <numbers>
#include <vector>

#include "orbitmotion.h"
#include "testdata/orbittable.h"
#include "testing/scratchfolder.h"
#include "vuq.h"

using testing::HasSubstr;
using trasvfits::propagate;

namespace {
using Orbit = std::unique_ptr<GENORBFILE, decltype(&closeGenOrbFile)>;
using Columns = std::vector<const char*>;

// The handle closes the file when it goes out of scope, and a failed open gives an empty handle.
// Just the address of the names is handed over, not their count, so columns must hold as many
// names as the form takes.
Orbit open(const std::string& path, int form, const Columns& columns) {
    return {openGenOrbFile(path.c_str(), "ORBIT", columns.data(), form, 1), closeGenOrbFile};
}

// A form that holds one quantity must refuse the other, so the two flags state which calls have to
// succeed. Keplerian elements give both.
const struct {
    int form;
    Columns columns;
    bool hasPosition, hasVelocity;
} forms[] = {
    {ORBIT_POSITION_COMPONENTS, {"X", "Y", "Z"}, true, false},
    {ORBIT_POSITION_VECTOR, {"POSITION"}, true, false},
    {ORBIT_VELOCITY_COMPONENTS, {"VX", "VY", "VZ"}, false, true},
    {ORBIT_VELOCITY_VECTOR, {"VELOCITY"}, false, true},
    {ORBIT_KEPLERIAN, {"A", "E", "I", "AN", "AP", "MA"}, true, true},
};
}  // namespace

TEST(OrbitFile, FollowsACircularOrbitInEveryForm) {
    const ScratchFolder folder;
    const CircularOrbit orbit;
    writeFits(folder / "orbit.fits", {orbitTable(orbit, 1000, 20000, 60)});
    for (const auto& [form, columns, hasPosition, hasVelocity] : forms) {
        const Orbit file = open(folder / "orbit.fits", form, columns);
        ASSERT_TRUE(file) << form;
        EXPECT_NEAR(file->mjdref, 56658.0007775925926, 1e-9);
        // The times include the first row, a moment 30 after it, and the very end of the file,
        // which still counts as inside.
        for (const double time : {1000.0, 1030.0, 1060.0, 15017.0, 7345.6, 7400.0, file->stop}) {
            ORBPOSITION position{};
            ASSERT_EQ(findOrbPositionInGenOrbFile(file.get(), &position, time) == 0, hasPosition);
            const auto expected = orbit.position(time);
            for (int i = 0; hasPosition && i < 3; ++i)
                EXPECT_NEAR(position.position[i], expected[i], 1e-6) << form << " at " << time;

            double speed = 0, direction[3] = {};
            ASSERT_EQ(findSplitOrbVelocityInGenOrbFile(file.get(), &speed, direction, time) == 0,
                      hasVelocity);
            const auto velocity = orbit.velocity(time);
            for (int i = 0; hasVelocity && i < 3; ++i)
                EXPECT_NEAR(speed * direction[i], velocity[i], 1e-9) << form << " at " << time;
        }
        // NaN compares false with everything, so a check written as "before the start or after the
        // stop" would let it through.
        for (const double time : {999.0, file->stop + 1, double(NAN)}) {
            double speed = -1, direction[3];
            EXPECT_FALSE(isTimeWithinGenOrbFile(file.get(), time));
            EXPECT_NE(findSplitOrbVelocityInGenOrbFile(file.get(), &speed, direction, time), 0);
            // A failed call must leave the caller's speed as it was.
            EXPECT_EQ(speed, -1);
        }
    }
}

TEST(OrbitFile, MayHaveOtherUnits) {
    const ScratchFolder folder;
    FitsTable table("ORBIT", {{"TIME", "1D"},
                              {"POSITION", "3D", "meter"},
                              {"VELOCITY", "3D", "m/s"},
                              {"A", "1D", "m"},
                              {"ZERO", "1D"},
                              {"MA", "1D", "rad"}});
    table.key("MJDREF", 56658.0).key("TIMEUNIT", "min");
    // 343e9 is 7000 cubed, so the root is the mean motion in radians a second, and the factor 60
    // turns the row's minute into seconds. The second row thus describes the same orbit as the
    // first. At time 0 the mean anomaly is a quarter turn, which puts the satellite on the y axis
    // at 7000 km.
    for (const double time : {0, 1})
        table.row({time, std::vector<double>{0, 7e6, 0}, std::vector<double>{0, 7500, 0}, 7e6, 0,
                   std::numbers::pi / 2 + time * 60 * std::sqrt(398600.4418 / 343e9)});
    writeFits(folder / "orbit.fits", {table});
    const Orbit positions = open(folder / "orbit.fits", ORBIT_POSITION_VECTOR, {"POSITION"});
    const Orbit velocities = open(folder / "orbit.fits", ORBIT_VELOCITY_VECTOR, {"VELOCITY"});
    const Orbit elements =
        open(folder / "orbit.fits", ORBIT_KEPLERIAN, {"A", "ZERO", "ZERO", "ZERO", "ZERO", "MA"});
    // An Orbit can't be copied into the list, so the list holds references.
    for (const Orbit& file : {std::cref(positions), std::cref(elements)}) {
        ORBPOSITION position{};
        EXPECT_EQ(findOrbPositionInGenOrbFile(file.get(), &position, 0), 0);
        EXPECT_NEAR(position.position[1], 7000, 1e-6);
        // The second row is at 1 minute, and stop is in seconds.
        EXPECT_EQ(file->stop, 60);
    }
    double speed = 0, direction[3];
    EXPECT_EQ(findSplitOrbVelocityInGenOrbFile(velocities.get(), &speed, direction, 0), 0);
    EXPECT_NEAR(speed, 7.5, 1e-9);
}

TEST(OrbitFile, PassesOverADamagedRow) {
    const ScratchFolder folder;
    FitsTable table("ORBIT", {{"TIME", "1D"}, {"A", "1D"}, {"ZERO", "1D"}});
    table.key("MJDREF", 56658.0).row({0, 7000, 0}).row({1, 8e80, 0}).row({2, 7000, 0});
    writeFits(folder / "orbit.fits", {table});
    for (const auto& [form, columns] :
         {std::pair(ORBIT_POSITION_COMPONENTS, Columns{"A", "ZERO", "ZERO"}),
          std::pair(ORBIT_KEPLERIAN, Columns{"A", "ZERO", "ZERO", "ZERO", "ZERO", "ZERO"})}) {
        // The time asked for is that of the damaged row, so the answer has to come from its
        // neighbours. With elements the satellite moves on for a second from the x axis, which
        // lowers x by about 0.004 km; the tolerance leaves room for that.
        ORBPOSITION position{};
        EXPECT_EQ(findOrbPositionInGenOrbFile(open(folder / "orbit.fits", form, columns).get(),
                                              &position, 1),
                  0);
        EXPECT_NEAR(position.position[0], 7000, 0.1) << form;
    }
}

TEST(OrbitFile, TellsWhyItCantBeOpened) {
    const ScratchFolder folder;
    const std::string path = folder / "orbit.fits";
    // Being static, this can be reached from the handler, a lambda that captures nothing.
    static std::string errors;
    vuq_msg_set_err_handler([](const char* message) { errors += message; });
    const auto errorOf = [&](int form, const Columns& columns) {
        errors.clear();
        EXPECT_FALSE(open(path, form, columns));
        return errors;
    };
    writeFits(path, {FitsTable("ORBIT", {{"TIME", "1D"}, {"POSITION", "3D"}})
                         .row({0, std::vector<double>{7000, 0, 0}})});
    EXPECT_THAT(errorOf(ORBIT_POSITION_VECTOR, {"POSITION"}), HasSubstr("no keyword MJDREF"));
    // The table still has no MJDREF here and in the next check, so the wrong column and the wrong
    // form must be named in spite of that.
    EXPECT_THAT(errorOf(ORBIT_POSITION_VECTOR, {"PLACE"}), HasSubstr("PLACE"));
    EXPECT_THAT(errorOf(8, {"POSITION"}), HasSubstr("no form 8"));
    writeFits(path, {orbitTable({}, 1, 0, 1)});
    EXPECT_THAT(errorOf(ORBIT_POSITION_VECTOR, {"POSITION"}),
                HasSubstr("orbit.fits: no row of ORBIT has orbit data"));
    // Without this, messages of later tests would go on ending up in errors.
    vuq_msg_set_err_handler(nullptr);

    double speed, direction[3];
    EXPECT_NE(findSplitOrbVelocityInGenOrbFile(nullptr, &speed, direction, 0), 0);
}

// Both quantities that stay the same on an ellipse, and what the velocity is to the position.
TEST(Propagate, KeepsToAnEllipse) {
    const trasvfits::OrbitElements elements{26600, 0.7, 63.4, 120, 270, 350};
    // The specific orbital energy is -mu / 2a, here about -7.49 km²/s², whatever the time.
    const double energy = -398600.4418 / (2 * elements.semiMajorAxis);
    // A revolution takes about 43175 s, so these times reach from almost one revolution before the
    // epoch to 23 after it.
    for (const double time : {-40000.0, -1.0, 0.0, 500.0, 12345.0, 1e6}) {
        const auto [position, velocity] = propagate(elements, time);
        const double speed = length(velocity);
        EXPECT_NEAR(speed * speed / 2 - 398600.4418 / length(position), energy, 1e-9) << time;
        const vector3::Vector before = propagate(elements, time - 0.1).position;
        const vector3::Vector after = propagate(elements, time + 0.1).position;
        for (int i = 0; i < 3; ++i)
            EXPECT_NEAR((after[i] - before[i]) / 0.2, velocity[i], 1e-6) << time;
    }
    // The perigee distance is 7000 * (1 - 0.1) = 6300 km. On a polar orbit, a perigee 90 degrees
    // past the ascending node has its whole distance in z.
    const vector3::Vector start = propagate({7000, 0.1, 90, 90, 90, 0}, 0).position;
    EXPECT_NEAR(start[2], 6300, 1e-9) << "the perigee is above the north pole";
}
