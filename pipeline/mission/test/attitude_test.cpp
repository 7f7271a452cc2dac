/*
 * Checks how attitude files, as FITS tables or as text, are opened, searched by time and
 * interpolated. The tests write small files into a scratch folder, open them with norv_att_init or
 * openAttFile, and compare the attitude found with the angles written. The fixture's file member
 * holds the open record and TearDown closes it, so a test that closes it earlier must set it to
 * null or replace it.
 */
#include "norvattitude.h"

#include <gmock/gmock.h>

#include <cmath>

#include "testing/captured.h"
#include "testing/fitstable.h"
#include "testing/scratchfolder.h"

using testing::HasSubstr;

namespace {

/// Turned by an angle around z, in degrees.
std::vector<double> turned(double angle) {
    // A quaternion holds the sine and cosine of half the angle, hence 360 instead of 180.
    return {0, 0, std::sin(angle * M_PI / 360), std::cos(angle * M_PI / 360)};
}

// Undoes turned, but only up to whole turns: 319 degrees may come back as -41.
double turnOf(const AtQuat& q) { return 2 * std::atan2(q.q2, q.q3) * 180 / M_PI; }

/// The z axis's longitude moves by a degree each 10 s, from 20 degrees at 1000 s on.
class AttitudeFile : public testing::Test {
protected:
    const ScratchFolder folder;
    att_file_record* file = nullptr;

    // The file is still null when a test never opened one, so norv_att_close has to accept null.
    void TearDown() override { norv_att_close(file); }
    void openQuaternions(int rows) {
        FitsTable table("ATTITUDE", {{"TIME", "1D"}, {"QPARAM", "4D"}});
        // Row i + 1 holds the angle 20 + i, so the expected turn at any time is 20 + (time - 1000)
        // / 10.
        for (int i = 0; i < rows; ++i) table.row({1000.0 + 10 * i, turned(20 + i)});
        writeFits(folder / "att.fits", {FitsTable().key("TELESCOP", "PRUVEK"), table});
        file = norv_att_init((folder / "att.fits").c_str());
    }
};

TEST_F(AttitudeFile, IsInterpolatedAndExtrapolated) {
    openQuaternions(300);
    ASSERT_NE(file, nullptr);
    EXPECT_STREQ(file->telescope, "PRUVEK");
    // Rows count from 1 and name the earlier one of the pair used. Time 2503 lies after row 151,
    // at 2500 s and 170 degrees, so the turn is 170.3. The last row has no successor, so 3990 and
    // 4000 use row 299, and 990 is extrapolated back from row 1.
    const struct {
        double time, turn;
        long row;
    } cases[] = {{1005, 20.5, 1},    {3990, 319, 299}, {990, 19, 1}, {4000, 320, 299},
                 {2503, 170.3, 151}, {2500, 170, 151}, {1020, 22, 3}};
    for (const auto& [time, turn, row] : cases) {
        AtQuat quaternion{};
        EXPECT_EQ(findTimeInAttFile(file, time), row) << time;
        EXPECT_EQ(findQuatInAttFile(file, time, &quaternion), 0);
        // The remainder compares angles modulo a full turn, as turnOf may differ from the expected
        // value by 360.
        EXPECT_NEAR(std::remainder(turnOf(quaternion) - turn, 360), 0, 1e-9) << time;
    }
    EXPECT_EQ(isInAttFile(file, 999), 0);
    EXPECT_EQ(isInExtrapolatedAttFile(file, 968), 1);
}

TEST_F(AttitudeFile, IsSearchedWithoutItsMissingRowsAndWithEqualTimes) {
    FitsTable table("ATTITUDE", {{"TIME", "1D"}, {"QPARAM", "4D"}});
    const std::vector<double> zeros(4);
    // Rows with an all-zero quaternion or without a time must be passed over. The 90 degrees in
    // the row without a time would spoil the result if it were used.
    table.row({990, zeros}).row({1000, turned(20)}).row({1010, zeros}).row({null, turned(90)});
    table.row({1030, turned(23)}).row({1040, turned(24)}).row({1040, turned(24)});
    table.row({1050, turned(25)}).row({0, zeros});
    writeFits(folder / "att.fits", {FitsTable(), table});
    file = norv_att_init((folder / "att.fits").c_str());
    ASSERT_NE(file, nullptr);
    // The row at 990 has only zeros, so the file begins at 1000.
    EXPECT_EQ(isInAttFile(file, 999), 0);
    AtQuat quaternion{};
    // The times jump back and forth, so no lookup may depend on the one before. At 1010 the
    // neighbours are 1000 and 1030, giving 20 + 3 / 3 = 21 degrees, and at 1040 two equal times
    // mustn't lead to a division by 0.
    for (const double time : {1000, 1010, 1020, 1045, 1060, 990, 1035, 1040}) {
        EXPECT_EQ(findQuatInAttFile(file, time, &quaternion), 0);
        EXPECT_NEAR(turnOf(quaternion), 20 + (time - 1000) / 10, 1e-9) << time;
    }
}

TEST_F(AttitudeFile, IsRefusedWhereTimesRunBackwards) {
    FitsTable table("ATTITUDE", {{"TIME", "1D"}, {"QPARAM", "4D"}});
    // The time 0 in the third row has a valid quaternion, {0, 0, 0, 1}, so unlike a row of zeros
    // it counts and breaks the order.
    for (const double time : {1000, 1010, 0, 1030, 1040, 1050})
        table.row({time, turned(time / 100)});
    writeFits(folder / "att.fits", {FitsTable(), table});
    file = norv_att_init((folder / "att.fits").c_str());
    AtQuat quaternion{};
    // The file still opens, and only lookups that meet the break fail; 1045 lies beyond it and is
    // answered.
    for (const double time : {1012, 1025}) {
        EXPECT_THAT(errorsOf([&] { EXPECT_EQ(findQuatInAttFile(file, time, &quaternion), -1); }),
                    HasSubstr("aren't in the order of TIME"))
            << time;
    }
    EXPECT_EQ(findQuatInAttFile(file, 1045, &quaternion), 0);
}

TEST_F(AttitudeFile, IsFollowedWithinItsLimits) {
    // The nines show that a failed call leaves the result alone.
    AtEuler euler{9, 9, 9};
    EXPECT_EQ(norv_att_euler(1000, &euler), -1) << "without a file";
    openQuaternions(3);
    // norv_att_euler takes no file: it uses the one that norv_att_init opened, until that is
    // closed.
    EXPECT_EQ(norv_att_attfile(), file);
    EXPECT_EQ(norv_att_euler(960, &euler), -1);
    EXPECT_EQ(euler.phi, 9);
    EXPECT_EQ(norv_att_euler(970, &euler), 0);
    // For a turn around z alone only the sum of phi and psi is determined. At 970 it is 20 - 3 =
    // 17 degrees.
    EXPECT_NEAR(euler.phi + euler.psi, 17 * M_PI / 180, 1e-9);
    norv_att_close(file);
    file = nullptr;
    EXPECT_EQ(norv_att_attfile(), nullptr);
}

TEST_F(AttitudeFile, MayHaveEulerAngles) {
    const AtEuler wanted{40 * M_PI / 180, 60 * M_PI / 180, 75 * M_PI / 180};
    // The second case stores the same attitude in other units: 10 s as 10000 ms and 40 degrees as
    // 2400 arcmin.
    const struct {
        const char *extension, *timeUnit, *unit;
        double second, degree;
    } cases[] = {{"ATTITUDE", "", "deg", 1, 1}, {"PACKED ATTITUDE", "ms", "arcmin", 1000, 60}};
    for (const auto& [extension, timeUnit, unit, second, degree] : cases) {
        FitsTable table(extension, {{"TIME", "1D", timeUnit}, {"EULER", "3D", unit}});
        for (const double time : {10, 20, 30})
            table.row({time * second, std::vector{40 * degree, 60 * degree, 75 * degree}});
        writeFits(folder / extension, {FitsTable(), table});
        norv_att_close(file);
        file = norv_att_init((folder / extension).c_str());
        ASSERT_NE(file, nullptr) << extension;
        AtEuler euler;
        // Time 15 falls between the first two rows only if TIME has been converted to seconds.
        EXPECT_EQ(norv_att_euler(15, &euler), 0);
        EXPECT_NEAR(euler.phi, wanted.phi, 1e-9);
        EXPECT_NEAR(euler.theta, wanted.theta, 1e-9);
        EXPECT_NEAR(euler.psi, wanted.psi, 1e-9);
    }
}

TEST_F(AttitudeFile, MayBeAText) {
    // Three lines count: two with a time and three angles, and one with a time and a quaternion,
    // whose trailing words are ignored. The heading and the line with only three numbers are
    // skipped.
    writeText(folder / "att.txt",
              "time and angles\n10 40 60 75\n1 2 3\n20 40 60 75\n"
              "30 0 0 0 1 a quaternion\n");
    file = norv_att_init((folder / "att.txt").c_str());
    ASSERT_NE(file, nullptr);
    EXPECT_EQ(file->rows, 3);
    EXPECT_EQ(file->telescope, nullptr);
    AtEuler euler;
    EXPECT_EQ(norv_att_euler(12, &euler), 0);
    EXPECT_NEAR(euler.theta, 60 * M_PI / 180, 1e-9);
    int status = 0;
    // Row 4 is one past the end, and the failure shows only in status because 0 could also be a
    // time.
    EXPECT_EQ(readTimeFromAttFile(file, 4, &status), 0);
    EXPECT_EQ(status, BAD_ROW_NUM);
}

TEST_F(AttitudeFile, WithAFaultIsRefused) {
    writeText(folder / "short", "10 40 60 75\n20 40 60 75\n");
    writeFits(folder / "other", {FitsTable(), FitsTable("EVENTS", {{"TIME", "1D"}})});
    writeFits(folder / "angles", {FitsTable(), FitsTable("ATTITUDE", {{"TIME", "1D"}})});
    // QPARAM has one number per row instead of four, so the table is refused for its columns
    // although it has rows.
    writeFits(folder / "narrow",
              {FitsTable(), FitsTable("ATTITUDE", {{"TIME", "1D"}, {"QPARAM", "1D"}})
                                .row({1, 0})
                                .row({2, 0})
                                .row({3, 0})
                                .row({4, 0})
                                .row({5, 0})});
    writeFits(folder / "turns",
              {FitsTable(), FitsTable("ATTITUDE", {{"TIME", "1D"}, {"EULER", "3D", "keV"}})});
    writeFits(folder / "empty",
              {FitsTable(), FitsTable("ATTITUDE", {{"TIME", "1D"}, {"QPARAM", "4D"}})});
    // The file "none" is never written, so opening it must fail. Two lines of text are too few,
    // while the three in MayBeAText are enough.
    const struct {
        const char *name, *message;
    } cases[] = {{"none", "opening attitude file in"},       {"short", "only 2 lines in file"},
                 {"other", "finding ATTITUDE extension in"}, {"angles", "locating columns in"},
                 {"narrow", "locating columns in"},          {"empty", "reading last row in"},
                 {"turns", "EULER must be in deg, not keV"}};
    for (const auto& [name, message] : cases)
        EXPECT_THAT(
            errorsOf([&, path = folder / name] { EXPECT_EQ(openAttFile(path.c_str()), nullptr); }),
            HasSubstr(message))
            << name;
}

}  // namespace
