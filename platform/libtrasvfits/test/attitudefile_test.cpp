/*
 * Tests how attitude files are opened, searched and written, and how alignments are read. The
 * attitude tests write tables that follow one slew, whose right ascension grows steadily with
 * time. A quaternion that was found can therefore be turned back into a time by slewTime, and
 * expectTime compares this with the time expected, an empty optional standing for no attitude.
 * Messages are collected by errorsOf, which clears a shared string, hooks itself in for one task
 * and unhooks again.
 */
#include "attitudefile.h"

#include <gmock/gmock.h>

#include <cmath>
#include <functional>
#include <memory>
#include <numbers>
#include <numeric>
#include <optional>
#include <random>
#include <ranges>

#include "alignmentfile.h"
#include "attitudeoutput.h"
#include "testdata/alignment.h"
#include "testdata/attitudetable.h"
#include "testing/scratchfolder.h"
#include "vuq.h"
#include "zwutils.h"

using testing::ElementsAre;
using testing::HasSubstr;

namespace {
/// Along the equator, where the shortest way between two directions is a steady change of the right
/// ascension.
Direction slew(double time) { return {10 + 0.02 * time, 0, 30}; }

// Keeps the order and the duplicates of the times, which some tests depend on.
std::vector<Attitude> slewAt(const std::vector<double>& times) {
    std::vector<Attitude> attitudes;
    for (const double time : times) attitudes.push_back({time, slew(time)});
    return attitudes;
}

/// The slew's time at which it has this attitude; nothing for a null quaternion.
std::optional<double> slewTime(const QUAT& q) {
    if (isQuatNull(&q)) return {};
    const std::unique_ptr<ALIGN, decltype(&destroyAlign)> align(readAlign("STANDARD"),
                                                                destroyAlign);
    POINTING pointing;
    convertQuatToPointing(&pointing, &q, align.get());
    // The time is worked out from the right ascension alone, so an attitude off the slew's path
    // has to be caught here.
    EXPECT_NEAR(pointing.dec, 0, 1e-10);
    EXPECT_NEAR(pointing.roll, 30, 1e-10);
    // The inverse of slew: a right ascension of 12 gives (12 - 10) / 0.02 = 100.
    return (pointing.ra - 10) / 0.02;
}

void expectTime(const QUAT& q, std::optional<double> expected, const std::string& what) {
    const std::optional<double> found = slewTime(q);
    // ASSERT_EQ leaves this function on a mismatch, so found is never read below while it is
    // empty.
    ASSERT_EQ(found.has_value(), expected.has_value()) << what;
    if (!expected) return;
    // At 0.02 degrees for a unit of time, this tolerance is 2e-10 degrees.
    EXPECT_NEAR(*found, *expected, 1e-8) << what;
}

using General = std::unique_ptr<GENATTFILE, decltype(&closeGenAttFile)>;
using Plain = std::unique_ptr<ATTFILE, decltype(&closeAttFile)>;

/// What a task tells through the error hook.
std::string errors;
std::string errorsOf(const std::function<void()>& task) {
    errors.clear();
    // The lambda captures nothing and reaches its string as a global. Messages are appended, so a
    // task that reports several leaves them all.
    vuq_msg_set_err_handler([](const char* message) { errors += message; });
    task();
    vuq_msg_set_err_handler(nullptr);
    return errors;
}

class AttitudeFile : public testing::Test {
protected:
    General open(const char* column, int isEuler, int interpolates, int checksGaps = 0,
                 double before = 5, double after = 5) {
        return {openGenAttFile(path.c_str(), "ATTITUDE", column, isEuler, interpolates, checksGaps,
                               before, after),
                closeGenAttFile};
    }
    static QUAT at(const General& attitude, double time) {
        // Neither null nor a rotation, so a search that finds nothing and fails to clear q is
        // noticed by the check below.
        QUAT q{{9, 9, 9, 9}};
        const int found = findQuatInGenAttFile(attitude.get(), &q, time);
        // Either the result is nonzero and q is usable, or it is 0 and q is null.
        // findQuatInAttFile has it the other way round: there 0 means success.
        EXPECT_NE(found != 0, isQuatNull(&q) != 0);
        return q;
    }

    // Must stay ahead of path, which is built from it; members are initialised in the order of
    // their declaration.
    const ScratchFolder folder;
    const std::string path = folder / "attitude.fits";
};
}  // namespace

TEST_F(AttitudeFile, GivesTheAttitudeAtATime) {
    // The two rows at 110 make an interval of length zero, which interpolation must not divide by;
    // 120 to 200 is a gap much wider than the limits of 5.
    writeFits(path, {attitudeTable(slewAt({100, 110, 110, 120, 200}))});
    const General quaternions = open("QPARAM", 0, 1), angles = open("EULER", 1, 1);
    // Without interpolation the row before the time is held: 117 gives 110 and 196 gives 120.
    // Ahead of the first row there is none, so 95.5 gives 100. With gaps checked, 160 has no
    // attitude, being 40 from both neighbours, while 124 and 196 are 4 from a row.
    const General held = open("QPARAM", 0, 0), withoutGaps = open("EULER", 1, 1, 1);
    const std::optional<double> none;
    const struct {
        double time;
        std::optional<double> interpolated, held, withoutGaps;
    } cases[] = {
        {100, 100, 100, 100},    {104, 104, 100, 104},     {110, 110, 110, 110},
        {117, 117, 110, 117},    {124, 124, 120, 124},     {160, 160, 120, none},
        {196, 196, 120, 196},    {200, 200, 200, 200},     {204.5, 204.5, 200, 204.5},
        {95.5, 95.5, 100, 95.5}, {94.5, none, none, none}, {205.5, none, none, none},
        {NAN, none, none, none},
    };
    // NAN compares false with everything, so the search must turn it down without relying on a
    // limit being exceeded.
    for (const auto& expected : cases) {
        const std::string what = std::to_string(expected.time);
        expectTime(at(quaternions, expected.time), expected.interpolated, what);
        expectTime(at(angles, expected.time), expected.interpolated, what + " from angles");
        expectTime(at(held, expected.time), expected.held, what + " held");
        expectTime(at(withoutGaps, expected.time), expected.withoutGaps, what + " near rows");
    }
    // A negative distance lifts the demand that checksGaps made, and 160 is then interpolated
    // across the gap.
    requireTimeNearAttFileRecord(withoutGaps->file, -1);
    expectTime(at(withoutGaps, 160), 160, "no demand any more");
}

TEST_F(AttitudeFile, KnowsUnits) {
    const double radian = 180 / std::numbers::pi;
    FitsTable table("ATTITUDE", {{"TIME", "1D"}, {"EULER", "3D", "rad"}, {"WRONG", "3D", "km"}});
    for (const double time : {100, 110}) {
        const auto [ra, dec, roll] = slew(time);
        // The table's angles are the right ascension, 90 - dec and 90 - roll: at time 100 they are
        // 12, 90 and 60 degrees, here divided into radians.
        const std::vector<double> angles{ra / radian, (90 - dec) / radian, (90 - roll) / radian};
        // WRONG gets the same numbers as EULER, so its unit is the sole reason to refuse it.
        table.row({time, angles, angles});
    }
    writeFits(path, {table});
    expectTime(at(open("EULER", 1, 1), 105), 105, "radians");
    EXPECT_THAT(errorsOf([&] { EXPECT_FALSE(open("WRONG", 1, 1)); }),
                HasSubstr("WRONG must be in deg, not km"));
}

TEST_F(AttitudeFile, PassesOverRowsWithoutAnAttitude) {
    const auto quat = [](double time) { return quaternionOf(slew(time)); };
    const std::vector<double> zeros(4), unknown(4, NAN);
    // The rows to pass over have zeros or NAN for a quaternion, or no time. The one without a time
    // has an attitude far along the slew, which would spoil the results if it were used. Rows 100,
    // 120 and 130 remain.
    writeFits(path, {FitsTable("ATTITUDE", {{"TIME", "1D"}, {"QPARAM", "4D"}})
                         .row({90, zeros})
                         .row({100, quat(100)})
                         .row({110, zeros})
                         .row({null, quat(500)})
                         .row({115, unknown})
                         .row({120, quat(120)})
                         .row({130, quat(130)})
                         .row({140, unknown})});
    const General attitude = open("QPARAM", 0, 1, 1, 7, 7);
    // The rows at 90 and 140 have no attitude and so don't widen the range.
    EXPECT_THAT((std::vector{attitude->file->start, attitude->file->stop}), ElementsAre(100, 130));
    // 115 is 5 from the row at 120, within the limit of 7, and is interpolated between 100 and
    // 120. 110 is 10 from both: its own row has no attitude and doesn't count as near.
    expectTime(at(attitude, 115), 115, "between missing rows");
    expectTime(at(attitude, 110), {}, "too far from those that aren't missing");
    expectTime(at(attitude, 135), 135, "behind the last one");
    expectTime(at(attitude, 95), 95, "before the first one");
}

TEST_F(AttitudeFile, IsSearchedInAnyOrder) {
    // A fixed seed gives the same times and searches in each run.
    std::mt19937 random(3);
    std::vector<double> times;
    // About one step in 200 is 100 long instead of 0.25, so a row's number isn't proportional to
    // its time.
    for (double time = 0; times.size() < 5000; time += random() % 200 ? 0.25 : 100)
        times.push_back(time);
    writeFits(path, {attitudeTable(slewAt(times))});
    const General attitude = open("QPARAM", 0, 1);
    for (int i = 0; i < 1000; ++i) {
        // The fraction stays below 1, so no time lies beyond the last row. Successive times jump
        // both ways, which a search that merely moves on from its last place would not survive.
        const double time = times.back() * (random() % 1'000'000) / 1e6;
        expectTime(at(attitude, time), time, std::to_string(time));
    }
}

TEST_F(AttitudeFile, RowsMayHaveAnyOrder) {
    const auto seconds = [](int first, int last) {
        std::vector<double> times(last - first + 1);
        std::iota(times.begin(), times.end(), first);
        return times;
    };
    // Rows 100 and 200 get times far too early and far too late, but keep the attitudes that
    // belong to 100 and 200.
    std::vector<double> damaged = seconds(0, 299);
    damaged[100] = 0;
    damaged[200] = 1e9;
    const struct {
        const char* name;
        std::vector<std::vector<double>> parts;
    } cases[] = {
        {"wrong times", {damaged}},
        {"parts that overlap", {seconds(0, 170), seconds(130, 299)}},
        {"a part that came late", {seconds(0, 99), seconds(150, 299), seconds(100, 149)}},
    };
    for (const auto& [name, parts] : cases) {
        std::vector<Attitude> attitudes;
        // In the single damaged part the row's number gives the attitude, because two of its times
        // are wrong. In the other cases the times are right and give it themselves.
        for (std::size_t i = 0; const double time : parts | std::views::join)
            attitudes.push_back({time, slew(parts.size() == 1 ? i++ : time)});
        writeFits(path, {attitudeTable(attitudes)});
        const General attitude = open("QPARAM", 0, 1);
        // The wrong time 1e9 must not become the end of the range.
        EXPECT_THAT((std::vector{attitude->file->start, attitude->file->stop}),
                    ElementsAre(0, 299));
        // The last time, 299.5, lies behind the last row and is extrapolated.
        for (double time = 0; time < 300; time += 0.5)
            expectTime(at(attitude, time), time, name + (" at " + std::to_string(time)));
    }
}

TEST_F(AttitudeFile, IsReadPlainly) {
    writeFits(path, {attitudeTable(slewAt({100, 110}))});
    const Plain file(openAttFile(path.c_str()), closeAttFile);
    EXPECT_STREQ(file->mission, "QORVAN");
    EXPECT_EQ(file->rows, 2);
    // With the limits a file has when opened, 32 ahead of the first row is still inside and 32.5
    // behind the last one is not.
    EXPECT_TRUE(isInExtrapolatedAttFile(file.get(), 68));
    EXPECT_FALSE(isInExtrapolatedAttFile(file.get(), 142.5));
    resetAttFileExtrapolationLimits(file.get(), 1);
    // 98.5 is 1.5 ahead of the first row, more than the new limit of 1.
    EXPECT_FALSE(isInExtrapolatedAttFile(file.get(), 98.5));
    QUAT q;
    // The search itself doesn't apply the limits: 150 is 40 behind the last row and still gets an
    // attitude.
    EXPECT_EQ(findQuatInAttFile(file.get(), &q, 150), 0);
    expectTime(q, 150, "beyond the limits");

    int status = 0, day = 0;
    // Uses the handle that the searches share; the next search must work all the same.
    fits_read_key(file->fits, TINT, "MJDREFI", &day, nullptr, &status);
    EXPECT_EQ(day, 56658);
    EXPECT_EQ(findQuatInAttFile(file.get(), &q, 104), 0);
    expectTime(q, 104, "after reading a keyword");

    double time = 0;
    // Rows count from 1, so row 2 is the last one here and row 3 fails below.
    EXPECT_EQ(readTimeFromAttFile(file.get(), &time, 2), 0);
    EXPECT_EQ(readQuatFromAttFile(file.get(), &q, 2), 0);
    expectTime(q, time, "row 2");
    EXPECT_THAT(errorsOf([&] { EXPECT_NE(readTimeFromAttFile(file.get(), &time, 3), 0); }),
                HasSubstr("row 3"));
}

TEST_F(AttitudeFile, TellsWhyItCantBeRead) {
    writeFits(path, {attitudeTable({})});
    // A table without rows can be opened plainly, and it is the search that fails; openGenAttFile
    // refuses the same table.
    const Plain empty(openAttFile(path.c_str()), closeAttFile);
    // Not null at first, so the null found below must come from the failed search.
    QUAT q{{1, 0, 0, 0}};
    EXPECT_EQ(empty->rows, 0);
    EXPECT_EQ(findQuatInAttFile(empty.get(), &q, 100), -1);
    EXPECT_TRUE(isQuatNull(&q));
    EXPECT_THAT(errorsOf([&] { EXPECT_EQ(open("QPARAM", 0, 1), nullptr); }),
                HasSubstr("no row of ATTITUDE has an attitude in QPARAM"));
    // The Euler column is asked for as quaternions, as isEuler is 0.
    EXPECT_THAT(errorsOf([&] { EXPECT_EQ(open("EULER", 0, 1), nullptr); }),
                HasSubstr("EULER has 3 numbers a row instead of 4"));
    // Two halves of equal length in the wrong order are refused, whereas RowsMayHaveAnyOrder has a
    // shorter late part accepted.
    writeFits(path, {attitudeTable(slewAt({200, 210, 100, 110}))});
    EXPECT_THAT(errorsOf([&] { EXPECT_EQ(open("QPARAM", 0, 1), nullptr); }),
                HasSubstr("attitude.fits: the rows aren't in the order of TIME"));
    // The quaternion is a proper one, so the message must blame the time.
    writeFits(path, {FitsTable("ATTITUDE", {{"TIME", "1D"}, {"QPARAM", "4D"}})
                         .row({NAN, std::vector<double>{0, 0, 0, 1}})});
    EXPECT_THAT(errorsOf([&] { EXPECT_EQ(open("QPARAM", 0, 1), nullptr); }),
                HasSubstr("attitude.fits: no row of ATTITUDE has a TIME"));
    writeFits(path, {FitsTable("ATTITUDE", {{"TIME", "1D"}})});
    EXPECT_THAT(errorsOf([&] { EXPECT_EQ(openAttFile(path.c_str()), nullptr); }),
                HasSubstr("attitude.fits has no table ATTITUDE with a column QPARAM or EULER"));
}

TEST_F(AttitudeFile, IsWritten) {
    ATTOUT* out = createAttOut(path.c_str());
    ASSERT_EQ(setAttOutMission(out, "QORVAN"), 0);
    for (const double time : {100, 110}) {
        const auto q = quaternionOf(slew(time));
        const QUAT written{{q[0], q[1], q[2], q[3]}};
        EXPECT_EQ(addAttOutRow(out, &written, time), 0);
    }
    int status = 0;
    // Goes straight through the handle while the file is still being written, and must end up in
    // the header of ATTITUDE.
    fits_update_key_str(out->fits, "ORIGSYS", "RAW", nullptr, &status);
    EXPECT_EQ(closeAttOut(out), 0);

    EXPECT_EQ(readKey(path, "ATTITUDE", "ORIGSYS"), "RAW");
    EXPECT_EQ(readKey(path, "", "TELESCOP"), "QORVAN");
    expectTime(at(open("QPARAM", 0, 1), 105), 105, "read back");

    EXPECT_THAT(errorsOf([&] { EXPECT_EQ(createAttOut(path.c_str()), nullptr); }),
                HasSubstr("attitude.fits exists"));
    // The leading ! allows an existing file to be replaced, but the old one stays readable with
    // its 2 rows until closeAttOut puts the empty table in its place.
    ATTOUT* replacement = createAttOut(("!" + path).c_str());
    EXPECT_EQ(countRows(path, "ATTITUDE"), 2);
    EXPECT_EQ(closeAttOut(replacement), 0);
    EXPECT_EQ(countRows(path, "ATTITUDE"), 0);
}

TEST(AlignmentFile, TellsMatrixAndRoll) {
    const ScratchFolder folder;
    const std::string path = folder / "align.fits";
    const auto read = [](const std::string& name) {
        return std::unique_ptr<ALIGN, decltype(&destroyAlign)>(readAlign(name.c_str()),
                                                               destroyAlign);
    };

    writeFits(path, {alignmentHeader(30, 90)});
    ROTMATRIX matrix;
    // The temporary that read returns lives until the end of the full expression, so the pointer
    // into it holds for the call.
    convertQuatToRotMatrix(&matrix, &read(path)->quat);
    // Tells the matrix from its transpose. The first row is 0, 1, 0 and the second has 0.5 at its
    // end, so its first element, which a transpose would put here, is about 0.87 in size.
    EXPECT_NEAR(matrix.elem[0][1], 1, 1e-12);
    EXPECT_NEAR(matrix.elem[1][2], 0.5, 1e-12);
    EXPECT_NEAR(matrix.elem[2][0], 0.5, 1e-12);
    // Without the keywords the sign is -1 and the offset 0.
    EXPECT_EQ(read(path)->roll_sign, -1);
    EXPECT_EQ(read(path)->roll_offset, 0);

    writeFits(path, {alignmentHeader().key("ROLLSIGN", 1).key("ROLLOFF", 12.5)});
    EXPECT_EQ(read(path)->roll_sign, 1);
    EXPECT_EQ(read(path)->roll_offset, 12.5);
    // These names stand for alignments that need no file and differ in their sign. slewTime writes
    // STANDARD in capitals, so case doesn't matter.
    EXPECT_EQ(read("none")->roll_sign, 1);
    EXPECT_EQ(read("Standard")->roll_sign, -1);

    // The first row already has a 1 in second place; another at its start makes it longer than 1,
    // which no rotation allows.
    writeFits(path, {alignmentHeader(30, 90).key("ALIGNM11", 1.0)});
    EXPECT_THAT(errorsOf([&] { EXPECT_EQ(read(path), nullptr); }),
                HasSubstr("align.fits: ALIGNM11 to ALIGNM33 are no rotation matrix"));
    // With no matrix at all, the message names the first element that is missing.
    writeFits(path, {FitsTable().key("CCNM0001", "ALIGNMENT")});
    EXPECT_THAT(errorsOf([&] { EXPECT_EQ(read(path), nullptr); }), HasSubstr("ALIGNM11"));
}
