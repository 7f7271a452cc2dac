/*
 * Tests the plot widget from outside, through xpaget, xpaset and the plotting program jqm. The
 * fixture moves each test into a scratch folder, which also holds the local sockets, and its
 * destructor ends the widget whose socket it finds there. Tests that need a window call
 * startDisplay first, which sets DISPLAY for the programs started afterwards. Since widgets start
 * in the background, the tests ask repeatedly until one answers.
 */
#include <signal.h>
#include <unistd.h>

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <filesystem>

#include "testing/tooltest.h"

// Xlib comes last, since its macros would break the other headers.
#include <X11/Xlib.h>

using testing::HasSubstr;

namespace {

/// Messages of its own, and a widget without a window, which ends with the test.
class Widget : public testing::Test {
protected:
    Widget() {
        // This program stands in the build's test folder.
        const auto tests = std::filesystem::read_symlink("/proc/self/exe").parent_path();
        // The build's own programs are found before installed ones of the same name.
        const std::string path = (tests / "../bin:").string() + std::getenv("PATH");
        setenv("PATH", path.c_str(), 1);
        setenv("XPA_METHOD", "local", 1);
        // A socket's path has room for 107 characters.
        std::filesystem::current_path(folder.path());
        // This relies on the working folder set above, which the started programs inherit.
        setenv("XPA_TMPDIR", ".", 1);
        setenv("ZJKNOREADLINE", "1", 1);
        // No test may open a window on the user's display; startDisplay sets another one where
        // it's needed.
        unsetenv("DISPLAY");
    }
    ~Widget() override {
        // Its socket is called ZUK_zuk.PROCESS.
        for (const auto& file : std::filesystem::directory_iterator(folder.path()))
            if (file.path().stem() == "ZUK_zuk")
                kill(std::stoi(file.path().extension().string().substr(1)), SIGTERM);
        // The member folder is destroyed after this body, so the process leaves it first.
        std::filesystem::current_path("/");
    }

    /// What a shell command writes, errors too.
    static std::string shown(const std::string& command) {
        std::string text;
        FILE* stream = popen((command + " 2>&1").c_str(), "r");
        for (int c = 0; (c = std::fgetc(stream)) != EOF;) text += static_cast<char>(c);
        pclose(stream);
        return text;
    }

    // The values come with their highest byte first. Reversing all bytes turns each value but also
    // their order, so that A B becomes B A; the second reversal puts the values back in order.
    static std::vector<float> array(const std::string& name) {
        std::string bytes = shown("xpaget zuk array " + name);
        std::vector<float> values(bytes.size() / sizeof(float));
        std::reverse(bytes.begin(), bytes.end());
        std::memcpy(values.data(), bytes.data(), values.size() * sizeof(float));
        std::reverse(values.begin(), values.end());
        return values;
    }

    /// For a widget with a window, with which the display ends.
    static void startDisplay() {
        // The server writes its number on the pipe that it inherits.
        FILE* server = popen("Xvfb -displayfd 1 -terminate 2>/dev/null &", "r");
        int number = -1;
        // This waits until the server has written its number, so the display can be used
        // afterwards.
        ASSERT_EQ(std::fscanf(server, "%d", &number), 1);
        // Waits for the shell alone, which has left the server in the background.
        pclose(server);
        setenv("DISPLAY", (":" + std::to_string(number)).c_str(), 1);
    }

    static void startWidget() {
        // Without the redirection the widget would keep the pipe open, and shown() would read on
        // until the widget ended.
        shown("ASAN_OPTIONS=detect_leaks=0 ZUKplot >/dev/null &");
        // Asks up to 300 times with a tenth of a second between, so it waits for at least 30
        // seconds before it gives up.
        for (int i = 0; i < 300 && shown("xpaget zuk version") != "1.0"; ++i) usleep(100000);
    }

    ProgramResult plot() const {
        writeText(folder / "data.jqm", "1 3e-12\n2 5e-12\n4 4e-12\n");
        return runProgram("jqm", folder.path(), {"data.jqm"}, {{"ASAN_OPTIONS", "detect_leaks=0"}},
                          "plot\nexit\n");
    }

    /// As a window manager does it.
    static void closeWindow() {
        Display* display = XOpenDisplay(nullptr);
        ASSERT_NE(display, nullptr);
        XEvent event{};
        event.xclient.type = ClientMessage;
        event.xclient.message_type = XInternAtom(display, "WM_PROTOCOLS", False);
        event.xclient.format = 32;
        event.xclient.data.l[0] =
            static_cast<long>(XInternAtom(display, "WM_DELETE_WINDOW", False));
        Window root = 0, parent = 0, *windows = nullptr;
        unsigned count = 0;
        XQueryTree(display, DefaultRootWindow(display), &root, &parent, &windows, &count);
        for (unsigned i = 0; i < count; ++i) {
            char* name = nullptr;
            if (!XFetchName(display, windows[i], &name)) continue;  // not the user's
            XFree(name);
            event.xclient.window = windows[i];
            // With an empty event mask the event goes to the client that made the window, whatever
            // events it has selected.
            XSendEvent(display, windows[i], False, NoEventMask, &event);
        }
        XFree(windows);
        // Closing the connection also sends the events that are still queued.
        XCloseDisplay(display);
    }

    const ScratchFolder folder;
};

}  // namespace

TEST_F(Widget, StartsForAPlotAndKeepsIt) {
    startDisplay();
    // On a busy machine the widget may start later than a plot waits for it.
    ProgramResult result{1, "", ""};
    for (int attempt = 0; attempt < 5 && result.status != 0; ++attempt) result = plot();
    ASSERT_EQ(result.status, 0) << result.err;
    const std::vector<float> x = array("pgCurveXData0_line"), y = array("pgCurveYData0_line");
    // The frame's five corners, a gap and the points.
    ASSERT_EQ(x.size(), 9);
    ASSERT_EQ(y.size(), 9);
    const float xs[] = {1, 2, 4}, ys[] = {3e-12F, 5e-12F, 4e-12F};
    for (int i = 0; i < 3; ++i) {
        EXPECT_NEAR(x[6 + i], xs[i], 1e-4);
        // The tolerance has to suit values near 1e-12; that of x would accept anything here.
        EXPECT_NEAR(y[6 + i], ys[i], 1e-16);
    }
    EXPECT_EQ(shown("printf 'bounds 0 0 1 1' | xpaset zuk tcl"), "");
    EXPECT_THAT(shown("printf 'create graph g' | xpaset zuk tcl"), HasSubstr("needs its size"));
    // Scripts from other programs mustn't reach commands that could run programs, read files or go
    // on without end.
    for (const std::string command : {"while", "exec", "source", "::tcl::string::repeat", "rename"})
        EXPECT_THAT(shown("printf '" + command + " 1 {}' | xpaset zuk tcl"),
                    HasSubstr("invalid command name \"" + command + "\""));
}

TEST_F(Widget, WithoutADisplayItHasToBeStartedByHand) {
    const ProgramResult failed = plot();
    EXPECT_EQ(failed.status, 1);
    EXPECT_THAT(failed.err, HasSubstr("\"device plot.png/png\""));
    // Only the version is looked for, as the wording of the error doesn't matter.
    EXPECT_EQ(shown("xpaget zuk version").find("1.0"), std::string::npos);
    startWidget();
    EXPECT_EQ(shown("xpaget zuk cursor"), "");
    EXPECT_EQ(plot().status, 0);
}

TEST_F(Widget, ListensToItsUserAlone) {
    // Keeps it apart from a window of the user's own.
    const std::string name = "test" + std::to_string(getpid());
    // These assignments stand before a shell command. env removes the fixture's XPA_TMPDIR, and
    // then becomes the program named behind it.
    const std::string settings = "TMPDIR=" + folder.path() + " ZUK_DISPLAY=" + name +
                                 " ASAN_OPTIONS=detect_leaks=0 XPA_METHOD=inet env -u XPA_TMPDIR ";
    // As env replaces itself, the number that the shell prints is the widget's own process.
    const int widget = std::stoi(shown(settings + "ZUKplot >/dev/null 2>&1 & echo $!"));
    writeText(folder / "data.jqm", "1 3\n2 5\n");
    const std::string plotting =
        "printf 'plot\nexit\n' | " + settings + "jqm data.jqm >/dev/null 2>&1; echo $?";
    std::string status;
    for (int i = 0; i < 300 && status != "0\n"; ++i) {
        status = shown(plotting);
        usleep(100000);
    }
    kill(widget, SIGTERM);
    EXPECT_EQ(status, "0\n");
    const std::string sockets = "/tmp/zuk-" + std::to_string(geteuid());
    // SIGTERM leaves the socket behind, and the fixture's destructor searches only the scratch
    // folder.
    std::filesystem::remove(sockets + "/xpa/ZUK_" + name + "." + std::to_string(widget));
    for (const std::string& closed : {folder.path(), sockets})
        EXPECT_EQ(std::filesystem::status(closed).permissions(), std::filesystem::perms::owner_all);
}

TEST_F(Widget, WaitsForAKeyOnlyAsLongAsSomebodyCanPressAndReceiveIt) {
    startDisplay();
    startWidget();
    // After a second timeout ends xpaget, and with it the connection that the widget watches.
    EXPECT_EQ(shown("timeout 1 xpaget zuk cursor"), "");
    EXPECT_EQ(shown("timeout 30 xpaget zuk version"), "1.0");
    FILE* waiting = popen("timeout 30 xpaget zuk cursor; echo $?", "r");
    // The request has to arrive before the window closes.
    usleep(500000);
    closeWindow();
    int status = -1;
    EXPECT_EQ(std::fscanf(waiting, "%d", &status), 1);
    // timeout returns 124 when it had to end the command.
    EXPECT_NE(status, 124) << "it was still waiting";
    pclose(waiting);
}
