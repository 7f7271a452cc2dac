/*
 * Runs jqm as a user would: the tests write small files into a scratch folder, send commands to
 * its input and judge its exit status, its messages and the plots it leaves. All of them go
 * through run(). Where the drawing itself matters, lines() turns the paths of an SVG plot into
 * permille of the frame, and lettersBesideThePlot() gives the heights of the letters at its left.
 * With axes from 0 to 10 a value of 4 thus stands at 400.
 */
#include <fcntl.h>
#include <sys/resource.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cmath>
#include <csignal>
#include <filesystem>
#include <regex>

#include "testing/tooltest.h"

using testing::ElementsAreArray;
using testing::HasSubstr;

namespace {

class Jqm : public testing::Test {
protected:
    ProgramResult run(const std::string& commands, const std::string& file = "data.jqm") const {
        // The font library keeps its tables until the end.
        return runProgram("jqm", folder.path(), {file},
                          {{"ZJKNOREADLINE", "1"}, {"ASAN_OPTIONS", "detect_leaks=0"}}, commands);
    }

    /// The lines of the plot, as "x y, x y", in permille of the frame's sides from its lower left.
    std::vector<std::string> lines(const std::string& commands) const {
        // The ranges come before the caller's commands, so a case can replace them with its own.
        const ProgramResult result =
            run("device plot.svg/svg\nrange x 0 10\nrange y 0 10\n" + commands + "plot\nexit\n");
        EXPECT_EQ(result.status, 0) << result.err;
        const std::string picture = readText(folder / "plot.svg");
        std::vector<std::string> found;
        // Matches the paths drawn with full opacity, whether it is given as a style or as an
        // attribute.
        const std::regex path("stroke-opacity(?::|=\")1[^>]* d=\"M ([^\"]*)\"");
        for (std::sregex_iterator at(picture.begin(), picture.end(), path), end; at != end; ++at)
            found.push_back(inFrame((*at)[1]));
        // What comes before the frame's line are ticks.
        const auto frame = std::ranges::find(found, "0 0, 1000 0, 1000 1000, 0 1000, 0 0");
        // Without a frame all paths are returned, so that a failing comparison shows them.
        return frame == found.end() ? found : std::vector(frame + 1, found.end());
    }

    /// How far down the page each letter left of the frame stands, in the order of drawing.
    std::vector<double> lettersBesideThePlot(const std::string& commands) const {
        EXPECT_EQ(run(commands + "device plot.svg/svg\nplot\nexit\n").status, 0);
        const std::string picture = readText(folder / "plot.svg");
        const std::regex letter("#glyph[^ ]* x=\"([0-9.]+)\" y=\"([0-9.]+)\"");
        std::vector<double> places;
        // The frame begins at 0.12 of the width, which is 73.44 points, and ends 0.88 of the way
        // down, at 403.92. Letters below that belong to the horizontal axis.
        for (std::sregex_iterator at(picture.begin(), picture.end(), letter), end; at != end; ++at)
            if (std::stod((*at)[1]) < 0.12 * pageWidth && std::stod((*at)[2]) < 0.88 * pageHeight)
                places.push_back(std::stod((*at)[2]));
        return places;
    }

    const ScratchFolder folder;
    static constexpr double pageWidth = 612, pageHeight = 459;

private:
    /// The page has 612 by 459 points, the frame the share that the plotter gives it.
    static std::string inFrame(const std::string& path) {
        const std::regex point("([0-9.]+) ([0-9.]+)");
        std::string text;
        for (std::sregex_iterator at(path.begin(), path.end(), point), end; at != end; ++at) {
            // SVG counts y from the top, the plot from the bottom.
            const double x = std::stod((*at)[1]) / pageWidth,
                         y = 1 - std::stod((*at)[2]) / pageHeight;
            // The frame starts at 0.12 of both sides and takes 0.83 of the width and 0.8 of the
            // height. The point "327.42 220.32" lies at 0.535 and 0.52 of the page and so becomes
            // "500 500".
            text += (text.empty() ? "" : ", ") + std::to_string(std::lround((x - 0.12) / 0.83e-3)) +
                    " " + std::to_string(std::lround((y - 0.12) / 0.8e-3));
        }
        return text;
    }
};

}  // namespace

// The word "no" leaves a gap in the first curve, so its point at x = 1 has no neighbour to join.
// Steps change halfway between the columns' x: between 4 and 6 at 5, which is 500. On the
// logarithmic axes from 1 to 100, 4 stands at half of its logarithm 0.602, which is 301.
TEST_F(Jqm, PlotsColumnsAgainstTheFirst) {
    writeText(folder / "data.jqm", "! x y error\n1 5 1\n2 no 1\n4 8 2\n6 2 1\n");
    const struct {
        const char* commands;
        std::vector<std::string> lines;
    } cases[] = {
        {"", {"400 800, 600 200", "100 100, 200 100, 400 200, 600 100"}},
        {"errors 2\n",
         {"400 800, 600 200", "100 400, 100 600", "400 600, 400 1000", "600 100, 600 300"}},
        {"errors 2\nsteps\n",
         {"50 500, 150 500", "300 800, 500 800, 500 200, 700 200", "100 400, 100 600",
          "400 600, 400 1000", "600 100, 600 300"}},
        {"errors 2\nrange x 1 100\nlog x\nrange y 1 100\nlog y\n",
         {"301 452, 389 151", "0 301, 0 389", "301 389, 301 500", "389 0, 389 239"}},
    };
    for (const auto& [commands, expected] : cases)
        EXPECT_THAT(lines(commands), ElementsAreArray(expected)) << commands;
}

// As a spectrum runs over its wavelengths.
TEST_F(Jqm, StepsOfAFallingCurveDoNotTurnBack) {
    // The second column is the error of x, so the steps reach from 7 to 5 and from 5 to 3, and
    // share the edge at 500.
    writeText(folder / "data.jqm", "6 1 2\n4 1 8\n");
    EXPECT_EQ(lines("errors 1\nsteps\n").front(), "700 200, 500 200, 500 800, 300 800");
}

TEST_F(Jqm, NumbersOnLogarithmicAxesKeepApart) {
    writeText(folder / "data.jqm", "1 1e-30\n2 1\n");
    // Read upwards, each begins behind the last one.
    const std::vector<double> beginnings = lettersBesideThePlot("log y\n");
    // Makes sure that there are enough letters for the order to mean something.
    EXPECT_GT(beginnings.size(), 10);
    // Heights count down the page, so they fall from letter to letter as one reads upwards.
    // Overlapping numbers would break the order.
    EXPECT_TRUE(std::ranges::is_sorted(beginnings, std::greater()));
}

TEST_F(Jqm, WhatMayBeZeroHardlyStretchesLogarithmicAxes) {
    const auto numbers = [&](const std::string& least) {
        writeText(folder / "data.jqm", "1 " + least + " 2\n2 100 1\n");
        return lettersBesideThePlot("errors 2\nlog y\n");
    };
    // With an error of 2 both values may be zero, so a tenfold difference between them mustn't
    // move the axis. 1.9 reaches up to 3.9, and is more than a tenth of that, so it has to count.
    EXPECT_EQ(numbers("1e-9"), numbers("1e-8"));
    EXPECT_NE(numbers("1e-8"), numbers("1.9")) << "more than a tenth of its upper end";
}

TEST_F(Jqm, AxesHaveSeveralNumbers) {
    writeText(folder / "data.jqm", "1 1\n2 1\n");
    // The minus sign is a letter too, which makes four.
    EXPECT_EQ(lettersBesideThePlot("range y -3.9 3.9\n").size(), 4) << "-2, 0 and 2";
}

TEST_F(Jqm, PlotsIntoPipes) {
    writeText(folder / "data.jqm", "1 1\n2 3\n");
    ASSERT_EQ(mkfifo((folder / "plot.png").c_str(), 0600), 0);
    // The reading end is opened first, and without waiting for a writer; otherwise jqm would wait
    // for a reader. Nobody reads before jqm has ended, so the plot has to fit into the pipe's
    // buffer.
    const int pipe = open((folder / "plot.png").c_str(), O_RDONLY | O_NONBLOCK);
    EXPECT_EQ(run("device plot.png/png\nplot\nexit\n").status, 0);
    char beginning[4] = "";
    EXPECT_EQ(read(pipe, beginning, 4), 4);
    // A PNG file has one other byte before these letters.
    EXPECT_EQ(std::string(beginning + 1, 3), "PNG");
    close(pipe);
}

TEST_F(Jqm, TakesTheLookFromTheFileAndReadsOnesAfterIt) {
    writeText(folder / "data.jqm", "errors 1\nylabel Counts\n5 1 2 7\n6 1 3 8\n");
    writeText(folder / "next.jqm", "1,1\n2,1d1\n");
    // The second picture shows that "new" led to the next file, which has commas between its
    // columns and writes ten as 1d1.
    const ProgramResult result =
        run("panels on\ndevice a.png/png\nplot\nnew\nnext.jqm\n"
            "device b.png/png\nplot\nexit\nplot\n");
    EXPECT_EQ(result.status, 0) << result.err;
    EXPECT_THAT(readText(folder / "a.png"), HasSubstr("PNG"));
    EXPECT_THAT(readText(folder / "b.png"), HasSubstr("PNG"));
}

TEST_F(Jqm, FilesOfAnyNameAreRead) {
    // As commands these names would run a shell command, call a script or fall apart at the blank
    // and the quote.
    for (const std::string name : {"$false", "@a", "a b\"c.jqm"}) {
        writeText(folder / name, "1 1\n2 3\n");
        EXPECT_EQ(run("device plot.png/png\nplot\nexit\n", name).status, 0) << name;
        // This fails if no plot was made, and clears the way for the next name's.
        EXPECT_TRUE(std::filesystem::remove(folder / "plot.png")) << name;
    }
}

TEST_F(Jqm, APlotThatNobodyNamedReplacesNoOtherFile) {
    writeText(folder / "data.jqm", "1 1\n2 3\n");
    writeText(folder / "notes.txt", "mine");
    // Without a name the plot goes to giza.png. Written through this link, it would replace the
    // notes.
    std::filesystem::create_symlink("notes.txt", folder / "giza.png");
    EXPECT_EQ(run("device /png\nplot\nexit\n").status, 0);
    EXPECT_EQ(readText(folder / "notes.txt"), "mine");
    EXPECT_THAT(readText(folder / "giza.png"), HasSubstr("PNG"));
}

TEST_F(Jqm, TellsWhatFailed) {
    const struct {
        const char *contents, *commands, *message;
    } cases[] = {
        {"1 2\n3\n", "", "line 2 has 1 values, those before it 2"},
        {"1 2\n3 x\n", "", "line 2 has \"x\" among its numbers"},
        {"title none\n", "", "No data found."},
        {"", "", "No data found."},
        {"1 2\n", "device none/a.png/png\nplot\n", "none/a.png can't be written"},
        {"1 2\n", "device ?\nplot\n", "no terminal to choose a plot device"},
        {"1 2\n", "device a.png/none\nplot\n", "a.png/none can't be opened"},
        {"1 2\n", "range x 2 1\ndevice a.png\nplot\n", "has no room from 2"},
        {"1 2\n", "errors 2\n", "No column follows \"2\""},
        {"device a.png/png\n1 2\n", "", "\"device a.png/png\" is no command here"},
    };
    for (const auto& [contents, commands, message] : cases) {
        writeText(folder / "data.jqm", contents);
        const ProgramResult result = run(commands);
        EXPECT_EQ(result.status, 1) << message;
        // Both streams are searched, since a message may come on either.
        EXPECT_THAT(result.out + result.err, HasSubstr(message));
    }
    EXPECT_EQ(run("", "missing.jqm").status, 1);
}

TEST_F(Jqm, APlotThatIsCutShortLeavesTheOldOne) {
    writeText(folder / "data.jqm", "1 1\n2 3\n");
    rlimit usual{};
    getrlimit(RLIMIT_FSIZE, &usual);
    // Only the soft limit falls; with a lower hard limit an ordinary user couldn't raise it again.
    const rlimit small{3000, usual.rlim_max};
    // The limit is like a full disk where its signal is ignored; else it ends the program.
    const struct {
        std::string plot;
        __sighandler_t handler;
        std::string message;
    } cases[] = {
        {"plot.svg", SIG_IGN, "plot.svg can't be written"},
        {"plot.png", SIG_IGN, "plot.png can't be written"},
        {"plot.ps", SIG_DFL, ""},
    };
    for (const auto& [plot, handler, message] : cases) {
        writeText(folder / plot, "old");
        // The program inherits both the limit and an ignored signal. Ignored, the signal gives way
        // to a failed write, which can be reported; by default it ends the program without a
        // message.
        const auto former = std::signal(SIGXFSZ, handler);
        setrlimit(RLIMIT_FSIZE, &small);
        const ProgramResult result = run("device " + plot + "\nplot\nexit\n");
        // The test's own files need the usual limit again.
        setrlimit(RLIMIT_FSIZE, &usual);
        std::signal(SIGXFSZ, former);
        EXPECT_NE(result.status, 0) << plot;
        EXPECT_THAT(result.err, HasSubstr(message));
        EXPECT_EQ(readText(folder / plot), "old");
    }
    // A half-written file left beside the old plots would raise this count.
    const std::filesystem::directory_iterator files(folder.path());
    EXPECT_EQ(std::distance(begin(files), end(files)), 4) << "the data and three plots";
}
