/*
 * Checks the correction of light curves for a collimator, and the reading and copying of their
 * files. One fixture writes a response table made from a simple formula and collects attitudes, so
 * that corrected rates must be 8 divided by a response known beforehand; it runs one of three
 * methods on them. The other writes light curves with times in seconds, or in days without a time
 * column, and compares what comes back. An undefined input rate is marked by -100, and a rate
 * without a correction by -99.
 */
#include <gmock/gmock.h>

#include <cmath>

#include "attitudes.h"
#include "lightcurvecorrections.h"
#include "padded.h"
#include "testing/captured.h"
#include "testing/fitstable.h"
#include "testing/fitsunit.h"
#include "testing/scratchfolder.h"

using testing::ElementsAre, testing::FloatNear, testing::HasSubstr;

namespace {

// The quaternion parts are columns of this length, whatever the number of attitudes.
constexpr int room = 250000;

/// A collimator whose response is 1 - |y| - |z| / 2, and a source along the X axis that small turns
/// about Z move by as much in y.
class Collimator : public testing::Test {
protected:
    Collimator() { writeTable(1); }

    void writeTable(double scale, int responseCount = 9) const {
        FitsTable table("COLLIMATOR", {{"ENERGY", "1E"},
                                       {"Y", "3E"},
                                       {"Z", "3E"},
                                       {"RESPONSE", std::to_string(responseCount) + "E"}});
        using List = std::vector<double>;
        const List grid{-1, 0, 1};
        // The rows for the two energies lie 0.1 above and below the response, so their mean is the
        // response itself.
        for (const double change : {0.1, -0.1}) {
            List response;
            for (const double z : grid)
                for (const double y : grid)
                    response.push_back(scale * (1 - std::abs(y) - std::abs(z) / 2 + change));
            response[0] = NAN;  // undefined where nobody points
            // y runs fastest in the nine values. A smaller responseCount cuts the last ones off,
            // which leaves the grid incomplete.
            response.resize(responseCount);
            table.row({5 + change, grid, grid, response});
        }
        writeFits(folder / "col", {table});
    }

    // A positive y needs a negative turn, as the axes are turned and not the source. The sign
    // negates the quaternion, which leaves the attitude as it is.
    void add(double time, double y, double sign = 1) {
        const double half = -std::asin(y) / 2;
        times.push_back(time);
        const int i = static_cast<int>(times.size()) - 1;
        parts[i + 2 * room] = static_cast<float>(sign * std::sin(half));
        parts[i + 3 * room] = static_cast<float>(sign * std::cos(half));
    }

    enum Method { one, interpolated, means };
    /// Corrects rates of 8 with errors of 2 from 0 to 200.
    std::vector<float> correct(Method method, const std::vector<double>& rowTimes) {
        const FitsUnit file(folder / "col" + "[1]");
        const int count = static_cast<int>(times.size()), rows = static_cast<int>(rowTimes.size()),
                  chatter = 0;
        const float source[] = {1, 0, 0}, low = -0.9F, high = 0.9F;
        const double start = 0, stop = 200, size = 1;
        std::vector<float> rates(rows, 8), errors(rows, 2), newRates(rows), newErrors(rows);
        // This is the mark that readlc_ gives to undefined rates. The second row must therefore
        // come out as -99 from both methods that take many attitudes.
        if (rows > 1 && method != one) rates[1] = -100;
        // A response that is still -5 afterwards wasn't set by the call.
        responses.assign(rows, -5);
        const int* unit = &file.number;
        output = outputOf([&] {
            // onequat_ takes the new rates before the errors, the other two take the errors before
            // the new rates. The types are the same, so a mix-up would compile.
            if (method == one)
                onequat_(unit, source, parts.data(), &low, &high, "Y", &low, &high, "Z", &rows,
                         &start, &stop, rowTimes.data(), rates.data(), newRates.data(),
                         errors.data(), newErrors.data(), responses.data(), &chatter, &status, 1,
                         1);
            else if (method == interpolated)
                manyquat1_(unit, source, &low, &high, "Y", &low, &high, "Z", &count, times.data(),
                           parts.data(), &rows, &start, &stop, rowTimes.data(), rates.data(),
                           errors.data(), newRates.data(), newErrors.data(), responses.data(),
                           &chatter, &status, 1, 1);
            else
                manyquat2_(unit, source, &low, &high, "Y", &low, &high, "Z", &count, times.data(),
                           parts.data(), &rows, &size, &start, &stop, rowTimes.data(), rates.data(),
                           errors.data(), newRates.data(), newErrors.data(), responses.data(),
                           &chatter, &status, 1, 1);
        });
        // Rate and error are divided by the same response, so the error stays a quarter of the
        // rate, as 2 is of 8.
        for (int i = 0; i < rows && status == 0; ++i)
            EXPECT_FLOAT_EQ(newErrors[i], newRates[i] > 0 ? newRates[i] / 4 : -99);
        return newRates;
    }

    const ScratchFolder folder;
    std::vector<double> times;
    std::vector<float> parts = std::vector<float>(4 * room), responses;
    int status = -1;
    std::string output;
};

auto near(double value) { return FloatNear(static_cast<float>(value), 1e-4F); }

}  // namespace

TEST_F(Collimator, CorrectsForOneAttitude) {
    add(0, 0.5);
    // The response at y = 0.5 is 0.5, and 8 / 0.5 = 16. The end at 200 belongs to the range. The
    // row at 6 is within it too, but stands behind one past the end and gets no rate.
    EXPECT_THAT(correct(one, {-1, 5, 200, 201, 6}), ElementsAre(-99, near(16), near(16), -99, -99));
    EXPECT_EQ(status, 0);
    EXPECT_FLOAT_EQ(responses[0], 0.5);
    // This empties just the times, so the next attitude goes to place 0 again. Its 0.95 is above
    // the limit of 0.9.
    times.clear();
    add(0, 0.95);
    correct(one, {5});
    EXPECT_EQ(status, 1);
    EXPECT_THAT(output, HasSubstr("Coord-1 out-of-range"));
}

TEST_F(Collimator, MustLetSomethingThrough) {
    add(0, 0.5);
    writeTable(0);
    // Nothing can be divided by a response of 0: the row is marked, yet the call succeeds. An
    // incomplete grid is an error instead.
    EXPECT_THAT(correct(one, {5}), ElementsAre(-99));
    EXPECT_EQ(status, 0);
    writeTable(1, 8);
    EXPECT_THAT(errorsOf([&] { correct(one, {5}); }), HasSubstr("no response on rising grids"));
    EXPECT_EQ(status, 1);
}

/// The second attitude is written with the other sign.
TEST_F(Collimator, CorrectsBetweenAttitudes) {
    add(0, 0.02);
    add(10, 0.04, -1);
    add(20, 0.95);
    // At 5 the y halfway is 0.03 and the response 0.97. If the signs weren't made equal first, the
    // two quaternions would nearly cancel out there. At 19.9 y is above the limit of 0.9, so there
    // is no rate and the response is 0. The undefined rate at 6 still gets its response, 1 -
    // 0.032.
    EXPECT_THAT(correct(interpolated, {5, 6, 10, 19.9}),
                ElementsAre(near(8 / 0.97), -99, near(8 / 0.96), -99));
    EXPECT_THAT(responses, ElementsAre(near(0.97), near(0.968), near(0.96), 0));
    EXPECT_THAT(output, HasSubstr("Coord-1 out of range at t =        19.900000"));
}

TEST_F(Collimator, GoesOnBehindAGap) {
    for (int i = 0; i <= 20; ++i) add(0.5 * i, 0.2, i % 2 ? 1 : -1);
    for (int i = 0; i <= 20; ++i) add(100 + 0.5 * i, 0.4);
    // The quaternions are 0.5 apart, so a bin of size 1 has several to average, with differing
    // signs in the first block. None is near 50: that row is marked and its response stays unset,
    // while those behind the gap are corrected as usual, to 8 / 0.6.
    EXPECT_THAT(correct(means, {5, 6, 50, 105, 106}),
                ElementsAre(near(10), -99, -99, near(8 / 0.6), near(8 / 0.6)));
    EXPECT_EQ(responses[2], -5);
    EXPECT_THAT(output, HasSubstr("no quats for        50.000000\n... Inserting"));
}

namespace {

class LightCurve : public testing::Test {
protected:
    // The reference day is there twice: MJDREFI and MJDREFF add up to 49353.25, while MJDREF is
    // slightly off, which shows up a reader that prefers it. The second rate is undefined, stored
    // as -1 if the column holds whole counts.
    FitsTable table(const std::string& rate = "RATE", const std::string& timeUnit = "s") const {
        const Column whole{rate, "1J", "", -1}, real{rate, "1E", "count/s"};
        return FitsTable("RATE",
                         {{"TIME", "1D", "s"}, rate == "COUNTS" ? whole : real, {"ERROR", "1E"}})
            .key("TIMEUNIT", timeUnit)
            .key("TIMEDEL", 2.0)
            .key("TIMEZERO", 43200.0)
            .key("MJDREFI", 49353)
            .key("MJDREFF", 0.25)
            .key("MJDREF", 49353.2)  // rounded
            .key("VIGNAPP", 0)
            .row({86400, 1, 0.5})
            .row({86402, null, 0.5})
            .row({86404, 3, 0.5});
    }

    const ScratchFolder folder;
};

}  // namespace

TEST_F(LightCurve, IsReadWithItsDays) {
    writeFits(folder / "lc", {table()});
    writeFits(folder / "word", {table("RATE", "seconds")});
    writeFits(folder / "days", {FitsTable("RATE", {{"RATE", "1E", "count/s"}})
                                    .key("TIMEUNIT", "d")
                                    .key("TIMEDEL", 0.5)
                                    .key("TIMEZERO", 1.0)
                                    .row({1})
                                    .row({2})});
    // Start and stop are in days: (86400 + 43200) / 86400 = 1.5 for the first row. The zero and
    // the bin size keep the file's unit. Where mostRows is 2, the last row is dropped. Without a
    // TIME column the times follow from TIMEZERO and TIMEDEL: 1 and 1 + 0.5.
    const struct {
        std::string file, timeColumn;
        int mostRows, rows, hasTimes;
        double start, stop, zero, binSize;
    } cases[] = {{"lc", "TIME", 9, 3, 1, 1.5, 1.5 + 4 / 86400.0, 43200, 2},
                 {"lc", "TIME", 2, 2, 1, 1.5, 1.5 + 2 / 86400.0, 43200, 2},
                 {"word", "TIME", 9, 3, 1, 1.5, 1.5 + 4 / 86400.0, 43200, 2},
                 {"days", "TIME", 9, 2, 0, 1, 1.5, 1, 0.5}};
    for (const auto& [file, timeColumn, mostRows, rows, hasTimes, start, stop, zero, binSize] :
         cases) {
        const std::string name = folder / file + "[1]";
        int unit = 0, status = 0, isOpen = 0, block = 0, found = 0, withTimes = 0, isMissing = 1;
        double first = 0, last = 0, times[9], size = 0, timeZero = 0, mjdRef = -1;
        float rates[9], errors[9];
        Padded rateUnit("", 8), timeUnit("", 8);
        // The caller provides the unit and has to close and free it, as the reading leaves the
        // file open.
        ftgiou_(&unit, &status);
        errorsOf([&] {
            readlc2_(&unit, name.c_str(), &isOpen, &block, &found, &first, &last,
                     timeColumn.c_str(), "RATE", "ERROR", &withTimes, times, rates, errors, &size,
                     rateUnit.data(), timeUnit.data(), &timeZero, &mjdRef, &mostRows, &isMissing,
                     static_cast<int>(name.size()), 4, 4, 5, 8, 8);
        });
        ftclos_(&unit, &status);
        ftfiou_(&unit, &status);
        EXPECT_EQ(isOpen, 1);
        EXPECT_EQ(isMissing, 0);
        EXPECT_EQ(found, rows);
        EXPECT_EQ(withTimes, hasTimes);
        EXPECT_DOUBLE_EQ(first, start);
        EXPECT_DOUBLE_EQ(last, stop);
        EXPECT_EQ(timeZero, zero);
        EXPECT_EQ(size, binSize);
        EXPECT_EQ(rateUnit.trimmed(), "count/s");
        EXPECT_EQ(mjdRef, hasTimes ? 49353.25 : 0);
    }
}

TEST_F(LightCurve, HasMarksForWhatIsUndefined) {
    writeFits(folder / "lc", {table()});
    const std::string name = folder / "lc";
    const auto read = [&](const std::string& error, float* rates) {
        int unit = 0, status = 0, isOpen = 0, block = 0, rows = 0, hasTimes = 0, isMissing = 0;
        const int most = 9;
        double start = 0, stop = 0, times[9], size = 0, zero = 0;
        float errors[9];
        Padded rateUnit("", 8), timeUnit("", 8);
        ftgiou_(&unit, &status);
        errorsOf([&] {
            readlc_(&unit, name.c_str(), &isOpen, &block, &rows, &start, &stop, "TIME", "RATE",
                    error.c_str(), &hasTimes, times, rates, errors, &size, rateUnit.data(),
                    timeUnit.data(), &zero, &most, &isMissing, static_cast<int>(name.size()), 4, 4,
                    static_cast<int>(error.size()), 8, 8);
        });
        ftclos_(&unit, &status);
        ftfiou_(&unit, &status);
        // Unlike readlc2_, this call adds the reference day to the start: 49353.25 + 1.5. With the
        // column missing, the start holds just the reference day and TIMEZERO, which is half a
        // day.
        EXPECT_DOUBLE_EQ(start, isMissing ? 49353.75 : 49354.75);
        return isMissing;
    };
    float rates[9] = {};
    EXPECT_EQ(read("ERROR", rates), 0);
    EXPECT_EQ(rates[1], -100);
    EXPECT_EQ(read("OTHER", rates), 1);
}

namespace {

/// Leaves the input to be closed by the call.
void copyCorrected(const std::string& from, const std::string& to, int mode) {
    const float rates[] = {2, -99, 5.75}, errors[] = {1, 1, 1}, corrections[] = {0.5, 0.25, 0.5};
    const int rows = 3, yes = 1;
    int unit = 0, status = 0, access = READONLY;
    ftgiou_(&unit, &status);
    ftnopn_(&unit, from.c_str(), &access, &status, static_cast<long>(from.size()));
    wt_clrsplc_(&unit, from.c_str(), &yes, "cube", to.c_str(), &rows, rates, errors, &mode,
                corrections, nullptr, static_cast<int>(from.size()), 4,
                static_cast<int>(to.size()));
}

}  // namespace

TEST_F(LightCurve, IsCopiedWithItsCorrection) {
    writeFits(folder / "lc", {FitsTable().key("AUTHOR", "x"), table("COUNTS")});
    // CFITSIO's extended syntax gives parentheses in a name a meaning of their own, so this one
    // must be taken literally. The old text there has to give way to the copy.
    const std::string copy = folder / "copy(1).fits";
    writeText(copy, "old");
    copyCorrected(folder / "lc", copy, 2);
    // -99 becomes the column's null value, -1, and 5.75 is rounded to 6 instead of cut.
    EXPECT_THAT(readColumn(copy, "RATE", "COUNTS"), ElementsAre(2, -1, 6));
    EXPECT_THAT(readColumn(copy, "RATE", "COLLIMAT"), ElementsAre(0.5, 0.25, 0.5));
    EXPECT_EQ(readKey(copy, "RATE", "VIGNAPP"), "T");
    EXPECT_EQ(readKey(copy, "", "AUTHOR"), "QVZCOL" + std::string(15, ' ') + "/QVZ/QGV");
    // Mode 2 wrote a column with a correction for each row. Mode 1 writes a single one as a
    // keyword.
    copyCorrected(folder / "lc", copy, 1);
    EXPECT_EQ(readKey(copy, "RATE", "COLL_CORR"), "5.0000E-01");

    const std::string before = readText(folder / "lc");
    // Input and output are the same file here, and the call must leave it as it is.
    errorsOf([&] { copyCorrected(folder / "lc", folder / "lc", 1); });
    EXPECT_EQ(readText(folder / "lc"), before) << "the input";
    writeFits(folder / "bare", {FitsTable("RATE", {{"RATE", "1E"}}).row({1})});
    EXPECT_THAT(errorsOf([&] { copyCorrected(folder / "bare", copy, 1); }),
                HasSubstr("unable to get column number for ERROR"));
    EXPECT_EQ(readKey(copy, "RATE", "COLL_CORR"), "5.0000E-01") << "the old file stays";
}

TEST_F(LightCurve, LendsItsPrimaryHeader) {
    writeFits(folder / "lc", {FitsTable().key("CREATOR", "x").key("OBJECT", "CRAB"), table()});
    const FitsUnit input(folder / "lc");
    const auto start = [&](const std::string& name) {
        int unit = 0, status = 0, isOpen = 0;
        const int no = 0;
        ftgiou_(&unit, &status);
        wrtprim_(&input.number, &unit, &no, &isOpen, name.c_str(), "TOOL  ",
                 static_cast<int>(name.size()), 6);
        ftclos_(&unit, &status);
        ftfiou_(&unit, &status);
        return isOpen;
    };
    // Brackets would select an extension in CFITSIO's syntax, but here they belong to the name.
    writeText(folder / "copy[1].fits", "old");
    EXPECT_EQ(start(folder / "copy[1].fits"), 1);
    EXPECT_EQ(readKey(folder / "copy[1].fits", "", "CREATOR"), "TOOL  /QVZ/QGV");
    EXPECT_EQ(readKey(folder / "copy[1].fits", "", "OBJECT"), "CRAB");
    // The output can't replace the input that is still open: isOpen stays 0 and the input keeps
    // its rows.
    EXPECT_THAT(errorsOf([&] { EXPECT_EQ(start(folder / "lc"), 0); }),
                HasSubstr("unable to open outfile"));
    EXPECT_EQ(countRows(folder / "lc", "RATE"), 3);
}
