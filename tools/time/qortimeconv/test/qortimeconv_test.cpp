/*
 * Runs the tool as a program and checks what it prints and what it leaves in its parameter file.
 * The first test compares conversions with reference values, the second looks at the forms of
 * mission time and of UTC, and the third goes through wrong input. The tests share an epoch, the
 * start of 2014 in UTC, unless a run overrides it.
 */
#include <gmock/gmock.h>

#include <regex>

#include "testing/tooltest.h"

using testing::DoubleNear;
using testing::HasSubstr;
using testing::Not;

namespace {

class QortimeconvTest : public ToolTest {
protected:
    // The chatter of 3 is needed for the lines with all forms, which the tool logs at that level.
    QortimeconvTest()
        : ToolTest("qortimeconv",
                   {"leapsecfile=" + leapSecondFile(), "epochtime=2014-01-01T00:00:00",
                    "epochsys=utc", "epochform=c1", "chatter=3"}) {}
    /// The value that the tool left in its parameter file.
    std::string parameter(const std::string& name) {
        // Kept in a variable because the match refers to this text and doesn't copy it.
        const std::string file = readText(folder / "qortimeconv.par");
        std::smatch match;
        // A line holds name, type, mode and value, separated by commas. The value is taken without
        // its quotes and ends at the next quote or comma. If the name isn't found, the result is
        // an empty string.
        std::regex_search(file, match, std::regex("(?:^|\n)" + name + ",\\w+,\\w+,\"?([^\",]*)"));
        return match[1];
    }
};

}  // namespace

TEST_F(QortimeconvTest, AgreesWithAstropy) {
    // Mission times include leap seconds: the 1096 days from 2014 to 2017 are 94694400 s, and
    // those of June 2015 and December 2016 make it 94694402.
    const struct {
        const char *system, *time, *utc, *tt;
        double utcJd, ttMjd, gps, missionTime;
    } cases[] = {
        {"U", "2016-03-01T12:34:56.25", "2016-03-01T12:34:56.250", "2016-03-01T12:36:04.434",
         2457449.0242621526, 57448.525051319444, 1140870913.25, 68301297.25},
        {"U", "2017-01-01T00:00:00", "2017-01-01T00:00:00", "2017-01-01T00:01:09.184", 2457754.5,
         57754.000800740741, 1167264018, 94694402},
        {"T", "2014-06-30T23:59:59.5", "2014-06-30T23:58:52.316", "2014-06-30T23:59:59.500",
         2456839.4992166203, 56838.999994212963, 1088207948.316, 15638332.316},
        // Within a leap second, of which JD knows nothing.
        {"U", "2015-06-30T23:59:60.5", "2015-06-30T23:59:60.500", "2015-07-01T00:01:07.684",
         2457204.5, 57204.000783379630, 1119744016.5, 47174400.5},
    };
    for (const auto& expected : cases) {
        const auto convert = [&](const std::string& system, const std::string& format) {
            const ProgramResult result = run(
                {std::string("intime=") + expected.time, std::string("insys=") + expected.system,
                 "inform=c1", "outsys=" + system, "outform=" + format, "numdigits=3"});
            EXPECT_EQ(result.status, 0) << result.err;
            return parameter("outtime");
        };
        EXPECT_EQ(convert("U", "c1"), expected.utc);
        EXPECT_EQ(convert("T", "c1"), expected.tt);
        // The tolerance of 2e-9 days is about 0.17 ms. Mission time is given with three digits
        // only and so may be off by up to a millisecond.
        EXPECT_THAT(std::stod(convert("U", "j")), DoubleNear(expected.utcJd, 2e-9));
        EXPECT_THAT(std::stod(convert("T", "m")), DoubleNear(expected.ttMjd, 2e-9));
        EXPECT_THAT(std::stod(convert("M", "s")), DoubleNear(expected.missionTime, 1.1e-3));
        // Left by the last conversion above, but any of them would do, as the GPS time follows
        // from the input.
        EXPECT_THAT(std::stod(parameter("gpstime")), DoubleNear(expected.gps, 1e-6));
    }
}

TEST_F(QortimeconvTest, ReportsMissionTimeInAllForms) {
    // The leap second of June 2015 counts in the seconds of UTC, but not in its days.
    ProgramResult result =
        run({"intime=63072001.5", "insys=met", "inform=s", "outsys=U", "outform=s", "numdigits=1"});
    ASSERT_EQ(result.status, 0) << result.err;
    // The input is 730 days and 1.5 s after the epoch. One of these seconds is the leap second, so
    // the clock shows half a second past midnight.
    for (const char* line : {"SECONDS: 63072001.5\n", "DAYS:    730.0000057\n",
                             "CAL1:    2016-01-01T00:00:00.5\n", "CAL2:    2016:001:00:00:00.5\n",
                             "input time:  63072001.5  input time system:  T  input format:  s\n",
                             "output time: 63072001.5  output time system: U  output format: s\n"})
        EXPECT_THAT(result.out, HasSubstr(line));

    // As a difference, the same span is two years, no months, no days and a second. Its fields
    // count from 0, hence 0002-00-00 and day 000.
    result = run({"intime=63072001", "insys=met", "inform=s", "outsys=met", "outform=c2"});
    ASSERT_EQ(result.status, 0) << result.err;
    for (const char* line : {"SECONDS: 63072001\n", "CAL1:    0002-00-00T00:00:01\n",
                             "JD:      +730.000011574074\n", "output time: 0002:000:00:00:01  "})
        EXPECT_THAT(result.out, HasSubstr(line));
}

TEST_F(QortimeconvTest, SaysWhatIsWrong) {
    // A run that succeeds leaves 5 as outtime. The last check of this test finds it again, which
    // shows that none of the failing runs in between stored a result.
    ASSERT_EQ(run({"intime=5", "insys=M", "inform=s", "outsys=M", "outform=s"}).status, 0);
    const struct {
        std::vector<std::string> arguments;
        const char* message;
    } cases[] = {
        {{"insys=M", "inform=c1", "intime=2014-01-02T00:00:00"},
         "input MET times must be in (s)econds or (d)ays"},
        {{"insys=U", "inform=c1", "intime=2013-12-31T23:59:59"},
         "first time is larger than second"},
        {{"insys=U", "inform=c1", "intime=today"}, "date/time format not understood"},
        {{"insys=M", "inform=s", "intime=1", "leapsecfile=none.fits"}, "none.fits"},
        {{"insys=M", "inform=s", "intime=1", "epochsys=M"}, "trying to convert to/from MET system"},
    };
    // The arguments are copied, so that the output parameters common to all cases can be appended.
    for (auto [arguments, message] : cases) {
        arguments.insert(arguments.end(), {"outsys=T", "outform=c1"});
        expectError(arguments, message);
    }
    // Three values are wrong at once, numdigits by just one, and each must be named in the same
    // run. The valid outsys must not be.
    const ProgramResult result =
        run({"intime=5", "insys=X", "inform=cal", "outsys=T", "outform=c1", "numdigits=19"});
    EXPECT_EQ(result.status, 1);
    EXPECT_THAT(result.out, HasSubstr("insys parameter has invalid value; must be M, T, or U"));
    EXPECT_THAT(result.out, HasSubstr("inform parameter has invalid value"));
    EXPECT_THAT(result.out, HasSubstr("numdigits cannot be more than 18"));
    EXPECT_THAT(result.out, Not(HasSubstr("outsys parameter")));
    EXPECT_THAT(result.err, HasSubstr("invalid value for parameter"));
    EXPECT_EQ(parameter("outtime"), "5");
}
