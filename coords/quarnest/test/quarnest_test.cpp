/*
 * Tests the parsing of UTC times directly, and the whole program by running it on orbit files made
 * for the purpose. The fixture supplies a position, a time and a circular orbit that covers the
 * time; each test changes some parameters and reads the result back from the parameter file. The
 * expected effect comes from an independent path: the corrected position, seen from the moving
 * observer, has to be the input again.
 */
#include <gmock/gmock.h>

#include <cmath>
#include <regex>

#include "testdata/orbittable.h"
#include "testdata/seenposition.h"
#include "testing/tooltest.h"
#include "utctime.h"

namespace {

TEST(UtcTime, MustStartWithADateOfTheCalendar) {
    // Missing fields of the time count as 0, and second 60 is allowed for leap seconds. 2015-02-29
    // fails because 2015 is no leap year.
    const struct {
        const char* text;
        std::vector<int> expected;  // up to the second; none for a bad one
    } cases[] = {
        {"2016-02-29T13:14:15", {2016, 2, 29, 13, 14, 15}},
        {"2016-02-29 13:14:15", {2016, 2, 29, 13, 14, 15}},
        {"2016-02-29T13:14", {2016, 2, 29, 13, 14, 0}},
        {"2016-12-31T23:59:60", {2016, 12, 31, 23, 59, 60}},
        {"2016-02-29", {2016, 2, 29, 0, 0, 0}},
        {"2015-02-29T13:14:15", {}},
        {"2016-13-01", {}},
        {"2016-02-29T24:00:00", {}},
        {"2016-02", {}},
        {"17/02/2016", {}},
        {"noon", {}},
        {"", {}},
    };
    for (const auto& [text, expected] : cases) {
        const std::optional<AtTimeD> time = quarnest::parseUtcTime(text);
        // Stays empty when nothing was parsed, which matches the empty list of a bad text.
        std::vector<int> found;
        if (time)
            found = {time->year, time->month, time->day, time->hour, time->minute, time->second};
        EXPECT_EQ(found, expected) << text;
    }
}

struct Quarnest : ToolTest {
    Quarnest()
        : ToolTest("quarnest", {"ra=80", "dec=-20", "time=2016-02-17T00:10:00",
                                "orbfile=orbit.fits", "leapsecfile=none"}) {
        // The table spans 6000 s from the start of 2016-02-17. The default time lies 600 s into
        // it, while 2016-02-18 is 86400 s on and so outside, as SaysWhatIsWrong needs.
        writeFits(folder / "orbit.fits", {orbitTable(orbit, start, start + 6000, 60)});
    }

    // Takes the value from a line such as "outra,r,hl,80,". If there is none the match is empty
    // and std::stod throws.
    double saved(const std::string& parameter) const {
        const std::string file = readText(folder / "quarnest.par");
        std::smatch value;
        std::regex_search(file, value, std::regex(parameter + ",r,hl,([^,]*),"));
        return std::stod(value[1]);
    }
    Position correct(const std::vector<std::string>& changes) const {
        const ProgramResult result = run(changes);
        EXPECT_EQ(result.status, 0) << result.err;
        return {saved("outra"), saved("outdec")};
    }

    const CircularOrbit orbit;
    /// 2016-02-17 in seconds since 2014, with the built-in table's leap seconds.
    const double start = 777 * 86400.0;
};

TEST_F(Quarnest, FindsThePositionWithoutTheMotion) {
    const struct {
        std::vector<std::string> changes;
        int annual, orbital;
    } cases[] = {
        {{"annaber=no"}, 0, 0},
        {{"annaber=yes"}, 1, 0},
        {{"annaber=yes", "orbfile=none"}, 1, 0},
        {{"annaber=invert"}, -1, 0},
        {{"annaber=y", "orbaber=n"}, 1, 0},
        {{"annaber=no", "orbaber=yes"}, 0, 1},
        {{"annaber=yes", "orbaber=yes"}, 1, 1},
        {{"annaber=yes", "orbaber=yes", "orbfile=shifted.fits"}, 1, 1},
    };
    // The same orbit, with its times counted from the start of the table. Its angle at zero is the
    // one that the first orbit has reached by then, and TIMEZERO makes up the difference in time.
    const CircularOrbit later{.angleAtZero = std::fmod(orbit.angularSpeed() * start, 360)};
    writeFits(folder / "shifted.fits", {orbitTable(later, 0, 6000, 60).key("TIMEZERO", start)});
    for (const auto& [changes, annual, orbital] : cases) {
        // The factor is 0 or 1 and drops the orbital velocity where the case doesn't correct for
        // it.
        std::array<double, 3> around = orbit.velocity(start + 600);
        for (double& component : around) component *= orbital;
        const Motion motion{57435 + 600 / 86400.0, annual, around};
        EXPECT_LT(distance(seenFrom(motion, correct(changes)), {80, -20}), 0.05)
            << testing::PrintToString(changes);
    }
}

TEST_F(Quarnest, InvertsItsCorrection) {
    const Position found = correct({"orbaber=yes"});
    // Without a clear shift in the first place, the way back would prove nothing.
    EXPECT_GT(distance(found, {80, -20}), 5);
    const Position back =
        correct({"annaber=invert", "orbaber=invert", "ra=" + std::to_string(found.ra),
                 "dec=" + std::to_string(found.dec)});
    EXPECT_LT(distance(back, {80, -20}), 0.05);
}

TEST_F(Quarnest, WhateverAnEarlierRunLeftAsResultDoesntCount) {
    // Neither nan nor an empty value may get into the result or stop the run.
    EXPECT_LT(distance(correct({"annaber=no", "outra=nan", "outdec="}), {80, -20}), 1e-6);
}

TEST_F(Quarnest, WithoutATimeThePositionStays) {
    EXPECT_LT(distance(correct({"time=9999-99-99T99:99:99"}), {80, -20}), 1e-6);
}

TEST_F(Quarnest, SaysWhatIsWrong) {
    // A good run leaves 1 in outra. The check at the end finds it unchanged, so none of the
    // failing runs has saved a position.
    correct({"ra=1", "annaber=no"});
    const struct {
        std::vector<std::string> changes;
        const char* message;
    } cases[] = {
        {{"time=yesterday"}, "The time 'yesterday' is no date"},
        {{"dec=100"}, "Error in parameter dec."},
        {{"leapsecfile=none.fits"}, "Unable to read the leap second file none.fits"},
        {{"leapsecfile=refdata"}, "Use of REFDATA requires ZEMP_DATA environment variable"},
        {{"orbaber=yes", "orbfile=none"}, "requested but no orbit file specified"},
        {{"orbaber=yes", "orbform=circle"}, "Invalid value of orbform: circle"},
        {{"orbaber=yes", "orbform=components", "orbcol=VX,VY"}, "Column name number 3"},
        {{"orbaber=yes", "time=2016-02-18"},
         "Orbit file orbit.fits has no velocity at the time 2016-02-18"},
    };
    for (const auto& [changes, message] : cases) expectError(changes, message);
    EXPECT_EQ(saved("outra"), 1);
}

}  // namespace
