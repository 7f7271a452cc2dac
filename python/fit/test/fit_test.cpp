/*
 * Runs fit.py on made-up spectra and checks the groups, statistics, errors and messages it prints.
 * The fixture writes even.rmf, a response for 100 channels of 0.1 keV; a test then writes
 * source.pha, which names a response and perhaps a background, and calls run(). That call has
 * fixed file names and energy ranges, with 1 to 9 keV for the fit, so source.pha must exist before
 * it.
 */
#include <gmock/gmock.h>

#include <cmath>
#include <functional>
#include <regex>

#include "testdata/responsematrix.h"
#include "testing/program.h"
#include "testing/scratchfolder.h"

using testing::HasSubstr, testing::Not;

namespace {

// Channel i reaches from (i + 1) * 0.1 to (i + 2) * 0.1 keV, so channel 9 starts at 1 keV, channel
// 89 at 9 keV, and 9 to 88 are the 80 that a fit from 1 to 9 keV uses.
constexpr int channels = 100;

/// Channels of 0.1 keV, with these columns behind the counts.
FitsTable spectrum(const std::vector<std::string>& others,
                   const std::function<std::vector<Cell>(int channel)>& rowOf,
                   const Column& counts = {"COUNTS", "1J"}) {
    std::vector<Column> columns{{"CHANNEL", "1J"}, counts};
    for (const std::string& name : others) columns.push_back({name, "1E"});
    FitsTable table("SPECTRUM", columns);
    for (int channel = 0; channel < channels; ++channel) {
        std::vector<Cell> row{channel};
        for (const Cell& cell : rowOf(channel)) row.push_back(cell);
        table.row(row);
    }
    return table.key("DETCHANS", channels)
        .key("EXPOSURE", 10.0)
        .key("RESPFILE", std::string("even.rmf"));
}

FitsTable flat() {
    return spectrum({}, [](int) -> std::vector<Cell> { return {100}; });
}

class Fit : public testing::Test {
protected:
    Fit() {
        std::vector<double> edges;
        for (int i = 0; i <= channels; ++i) edges.push_back((i + 1) * 0.1);
        writeFits(folder / "even.rmf", responseMatrix(edges, "keV"));
    }

    /// With the sanitizers, the module needs a program that has them, too.
    ProgramResult run(std::vector<std::string> arguments = {}) const {
        arguments.insert(arguments.begin(),
                         {BUILD "/bin/fit.py", "source.pha", "1-9", "2-10", "source.png"});
        // numpy loses some memory.
        return runProgram("../test/pythonhost", folder.path(), arguments,
                          {{"ASAN_OPTIONS", "detect_leaks=0"}});
    }

    const ScratchFolder folder;
};

double statisticIn(const std::string& output) {
    // The name of the statistic stands between the two texts, as in "cash: ". If either is
    // missing, find() gives npos and the result is NAN, which fails the comparisons with bounds,
    // so a fit without a statistic can't pass.
    const std::size_t at = output.find(": ", output.find("Fit statistic "));
    return at == output.npos ? NAN : std::stod(output.substr(at + 2));
}

}  // namespace

TEST_F(Fit, TakesWhatTheSpectrumSaysOfItsChannelsAndLeavesItAsItWas) {
    // Every second channel has a half more; one is bad, and those from 9 keV on aren't fitted.
    const auto rowOf = [](int channel) -> std::vector<Cell> {
        if (channel == 50) return {1000000, 5, 0, 1};
        if (channel >= 89) return {1000000, 0, 0, 1};
        return {channel % 2 ? 300 : 450, 0, 0.2, channel % 2 ? 1 : -1};
    };
    writeFits(folder / "source.pha", {spectrum({"QUALITY", "SYS_ERR", "GROUPING"}, rowOf)
                                          .key("GROUPING", 0)
                                          .key("THEAP", 2000)});
    const std::string before = readText(folder / "source.pha");
    // With 300 counts to a group, each good channel is a group of its own. 300 and 450 lie 75 from
    // their mean, close to their errors of 60 and 90, so the 79 channels left add about 1 each.
    // With Poisson errors alone the sum would pass 1000; with channels paired as the GROUPING
    // column says, the pattern would vanish.
    const ProgramResult result = run({"--counts", "300"});
    EXPECT_EQ(result.status, 0) << result.err;
    // 20 % of each count are uncertain, as are the two sides of the mean.
    EXPECT_THAT(statisticIn(result.out), testing::AllOf(testing::Gt(20), testing::Lt(150)))
        << result.out;
    EXPECT_EQ(readText(folder / "source.pha"), before);
}

TEST_F(Fit, TheFormOfASpectrumMakesNoDifference) {
    const auto fitted = [&](const char* format, int from, const std::string& background) {
        FitsTable table("SPECTRUM", {{"CHANNEL", format}, {"COUNTS", format}});
        for (int channel = from; channel < channels; ++channel) {
            // The bumps of 0 to 60 counts keep the statistic from vanishing, and the slope ends at
            // about 118, so no count is negative.
            const int irregular = channel % 7 * 10;
            table.row({channel, 1000 - 9 * channel + irregular});
        }
        writeFits(folder / "source.pha", {table.key("DETCHANS", channels)
                                              .key("EXPOSURE", 10.0)
                                              .key("RESPFILE", std::string("even.rmf"))
                                              .key("BACKFILE", background)});
        return statisticIn(run().out);
    };
    const double usual = fitted("1J", 0, "NONE");
    EXPECT_GT(usual, 0);
    EXPECT_EQ(fitted("1V", 0, ""), usual) << "unsigned numbers, which are stored with an offset";
    EXPECT_EQ(fitted("1J", 5, "none"), usual) << "without the channels that aren't fitted";
}

TEST_F(Fit, GroupsSuitTheErrors) {
    const struct {
        double counts;  ///< in each of 50 channels from 1 keV on; the other 30 are empty
        double error;
        const char *background, *size, *result;
        Column column{"COUNTS", "1J"};
    } cases[] = {
        {1, 0, "NONE", "50 counts in groups of 5\n", "cash: "},
        {1, 0, "same.pha", "has only 50 counts from 1 to 9 keV, too few for 5 groups of 20", ""},
        {8, 0, "longer[1].pha[SPECTRUM]", "400 counts in groups of 6\n", "cash: "},
        {8, 0, "shorter.pha", "400 counts in groups of 80\n", "cash: "},
        {8, 0, "uncertain.pha", "400 counts in groups of 80\n", "chi: "},
        {8, 0, "unseen.pha", "unseen.pha has an EXPOSURE of 0", ""},
        {60, 8, "NONE", "3000 counts in groups of 300\n", " for 10 channels"},
        {6, 0.8, "NONE", "3000 counts in groups of 300\n", " for 10 channels", {"RATE", "1E"}},
        {1800, 42, "NONE", "90000 counts in groups of 1200\n", " for 50 channels"}};
    const auto empty = [](int) -> std::vector<Cell> { return {0}; };
    writeFits(folder / "same.pha", {spectrum({}, empty)});
    // Exposure times scales is 50 * 20 * 0.1 = 100 here against 10 for the source, which sets no
    // scales. The brackets in this name belong to the file, unlike the [SPECTRUM] that its case
    // adds.
    writeFits(
        folder / "longer[1].pha",
        {spectrum({}, empty).key("EXPOSURE", 50.0).key("BACKSCAL", 20.0).key("AREASCAL", 0.1)});
    writeFits(folder / "shorter.pha", {spectrum({}, empty).key("EXPOSURE", 2.5)});
    writeFits(folder / "uncertain.pha", {spectrum({}, empty).key("SYS_ERR", 0.1)});
    writeFits(folder / "unseen.pha", {spectrum({}, empty).key("EXPOSURE", 0.0)});
    for (const auto& [counts, error, background, size, result, column] : cases) {
        const auto rowOf = [&](int channel) -> std::vector<Cell> {
            // Channels 9 to 58 lie in the fitted range: 50 * 60 = 3000 counts, five channels to a
            // group of 300, hence 10 groups. A RATE of 6 over the exposure of 10 s is the same 60
            // counts, while 1800 in one channel exceed 1200 at once and leave 50 groups.
            return {channel < 59 ? counts : 0, error};
        };
        writeFits(folder / "source.pha",
                  {spectrum({"STAT_ERR"}, rowOf, column).key("BACKFILE", std::string(background))});
        const ProgramResult fit = run();
        EXPECT_THAT(fit.out + fit.err, AllOf(HasSubstr(size), HasSubstr(result)));
    }
}

// Groups that ended there would be small.
TEST_F(Fit, GroupsGoOnAcrossBadChannels) {
    // The good channels in range are the 40 even ones from 10 to 88. Eight of them with 20 counts
    // make a group of 160, so their 800 counts give 5 groups, each reaching over the odd channels
    // between.
    writeFits(folder / "source.pha", {spectrum({"QUALITY"}, [](int channel) -> std::vector<Cell> {
                  return {channel % 2 ? 1000000 : 20, channel % 2};
              })});
    const ProgramResult result = run({"--counts", "160"});
    EXPECT_THAT(result.out,
                AllOf(HasSubstr("800 counts in groups of 160\n"), HasSubstr(" for 5 channels")));
    EXPECT_LT(statisticIn(result.out), 1);
}

TEST_F(Fit, TellsWhatItsErrorsCantTell) {
    const auto write = [&](const std::string& name, int more) {
        writeFits(folder / name, {spectrum({}, [&](int channel) -> std::vector<Cell> {
                                      return {100 + more + channel % 3};
                                  }).key("BACKFILE", std::string(more ? "back.pha" : "NONE"))});
    };
    write("back.pha", 0);
    write("source.pha", 1);
    EXPECT_THAT(run().out, HasSubstr("This is no detection"));
    // Over the 80 channels the source now has 4079 counts and the background 8079. The difference
    // of 4000 divided by its error, sqrt(4079 + 8079) = 110.3, is 36.3. One count more in each
    // channel, as before, is only 80 / 127 = 0.6 errors.
    write("source.pha", -50);
    EXPECT_THAT(run().err, HasSubstr("The background is brighter than the source, by 36."));
    write("source.pha", 200);
    // What rises towards low energies isn't absorbed.
    const ProgramResult result = run({"--model", "absorption*power"});
    EXPECT_THAT(result.out, HasSubstr("nH lies at its limit, 0, so it has no error."));
    EXPECT_THAT(result.out, Not(HasSubstr("no detection")));
    EXPECT_THAT(result.out, HasSubstr("Flux from 2 to 10 keV:\nmodel"));
    // The constant and the norm multiply each other, so the counts fix only their product.
    EXPECT_THAT(run({"--model", "constant*power"}).out,
                HasSubstr("norm isn't determined by itself, so it has no error."));
}

TEST_F(Fit, RefusesAFileOfSeveralSpectra) {
    // One cell holds all the counts, in a column of fixed or of variable length, so two rows are
    // two spectra.
    const std::vector<double> counts(channels, 100);
    for (const char* format : {"100J", "1PJ(100)"}) {
        writeFits(folder / "source.pha", {FitsTable("SPECTRUM", {{"COUNTS", format}})
                                              .row({counts})
                                              .row({counts})
                                              .key("RESPFILE", std::string("even.rmf"))});
        EXPECT_THAT(run().err, HasSubstr("source.pha has a spectrum in each row")) << format;
    }
}

TEST_F(Fit, TakesWhatASpectrumNamesFromTheDisk) {
    for (const char* key : {"BACKFILE", "RESPFILE"}) {
        // CFITSIO itself would fetch such a name from the network; the expected message is that of
        // looking it up as a file.
        writeFits(folder / "source.pha", {flat().key(key, std::string("http://localhost/x.pha"))});
        EXPECT_THAT(run().err, HasSubstr("http://localhost/x.pha can't be read: No such file"));
    }
    writeFits(folder / "source.pha", {flat().key("RESPFILE", std::string("file://even.rmf"))});
    EXPECT_EQ(run().status, 0);
}

TEST_F(Fit, NeedsAnArea) {
    FitsTable area("SPECRESP", {{"ENERG_LO", "1E"}, {"ENERG_HI", "1E"}, {"SPECRESP", "1E"}});
    for (int channel = 0; channel < channels; ++channel)
        area.row({(channel + 1) * 0.1, (channel + 2) * 0.1, 0});
    writeFits(folder / "none.arf", {area});
    writeFits(folder / "back.pha", {flat()});
    writeFits(
        folder / "source.pha",
        {flat().key("ANCRFILE", std::string("none.arf")).key("BACKFILE", std::string("back.pha"))});
    const ProgramResult result = run();
    EXPECT_EQ(result.status, 1);
    EXPECT_THAT(result.err, HasSubstr("Has the response an area from 1 to 9 keV?"));
    EXPECT_THAT(result.out, AllOf(HasSubstr("This is no detection"), Not(HasSubstr("Flux from"))))
        << "a likelier reason";
}

TEST_F(Fit, HelpListsTheComponentsOfModels) {
    writeFits(folder / "source.pha", {flat()});
    // The message for an unknown model lists the components after "only " up to a full stop. Since
    // C++17 the second find() runs after the first erase(), so it meets the stop behind the list.
    // Then "a, b, c" becomes "a, b and c", as in the help, whose line breaks are made spaces.
    std::string known = run({"--model", "none"}).err;
    known.erase(0, known.find("only ") + 5).erase(known.find('.'));
    known.replace(known.rfind(","), 1, " and");
    const std::string help = std::regex_replace(run({"--help"}).out, std::regex("\\s+"), " ");
    EXPECT_THAT(help, HasSubstr("of " + known + " --start"));
}

// Alone, the fit would take the stronger one.
TEST_F(Fit, FindsALineNearWhereItIsToldToStart) {
    writeFits(folder / "source.pha", {spectrum({}, [](int channel) -> std::vector<Cell> {
                  const double energy = (channel + 1.5) * 0.1;
                  const auto line = [&](double middle) {
                      // This is a Gaussian with a sigma of 0.1 keV, since 2 * 0.1 * 0.1 = 0.02.
                      return std::exp(-std::pow(energy - middle, 2) / 0.02);
                  };
                  return {100 + std::lround(4000 * line(1.3) + 2000 * line(4))};
              })});
    const auto lineIn = [&](const std::string& start) {
        const std::string output = run({"--model", "power+line", "--start", start}).out;
        const std::size_t at = output.find("keV", output.find("LineE "));
        return at == output.npos ? NAN : std::stod(output.substr(at + 3));
    };
    EXPECT_NEAR(lineIn("LineE=4.1"), 4, 0.01);
    EXPECT_NEAR(lineIn("3=4.1"), 4, 0.01) << "by the parameter's number";
    EXPECT_THAT(run({"--start", "LineE=3.1"}).err, HasSubstr("The model has no parameter LineE"));
}
