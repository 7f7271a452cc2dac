/*
 * Runs the driver through its single entry point, zkdriv_, with XPA replaced by functions that
 * keep what is sent and hand back prepared answers. Each test feeds opcodes through call() and
 * looks for pieces of the collected messages. The driver's state lasts as long as the process, so
 * colours, line width and the numbers in object names carry over from test to test. The expected
 * texts therefore leave those numbers out.
 */
#include "../zkdriv.h"

#include <gmock/gmock.h>
#include <xpa.h>

#include <cstring>
#include <string>

using testing::ElementsAre;
using testing::HasSubstr;

namespace {

/// What reached the widget: commands with their data, and scripts.
std::vector<std::string> sent;
// Set before opcode 17; other requests get "100", which also passes for the version that opening
// asks for.
std::string cursorReply;

int keep(const char* parameters, const char* bytes, std::size_t size) {
    const std::string command = parameters, data(bytes, size);
    // Tcl commands are kept bare, so expected texts can match them directly; data keep their
    // command in front.
    sent.push_back(command == "tcl" ? data : command + ": " + data);
    return 1;
}

std::string all() {
    std::string text;
    for (const std::string& message : sent) text += message + "\n";
    return text;
}

}  // namespace

// The widget's side of the messages. They take the place of the message library's.
#pragma GCC visibility push(default)
extern "C" {
XPA XPAOpen(char*) { return nullptr; }
void XPAClose(XPA) {}
int XPASet(XPA, char*, char* parameters, char*, char* bytes, std::size_t size, char** names,
           char** messages, int) {
    *names = *messages = nullptr;
    return keep(parameters, bytes, size);
}
int XPAGet(XPA, char*, char* parameters, char*, char** reply, std::size_t* length, char** names,
           char** messages, int) {
    *names = *messages = nullptr;
    const std::string request = parameters;
    const std::string answer = request == "cursor" ? cursorReply : "100";
    *reply = strdup(answer.c_str());
    *length = answer.size();
    return 1;
}
}
#pragma GCC visibility pop

namespace {

std::vector<float> call(int opcode, std::vector<float> values = {}, char* key = nullptr) {
    // The driver reads and writes values without knowing their number, so short lists get room for
    // at least 8. The 13 values that begin an image must be given in full.
    values.resize(std::max<std::size_t>(values.size(), 8));
    int count = 0, length = 0;
    char text = ' ';
    zkdriv_(&opcode, values.data(), &count, &text, &length, 1);
    if (key) *key = text;
    return values;
}

/// A page of 100 by 100 pixels, whose plot coordinates are tenths of them.
class Driver : public testing::Test {
protected:
    Driver() {
        call(9);
        // The scaling has to follow the page, since the driver only takes it while the bounds are
        // pending.
        call(11, {100, 100});
        call(27, {0, 10, 0, 10});
        // Forgets only what was sent; the commands of the new page still wait in the driver's
        // queue and come with the first message.
        sent.clear();
    }
    ~Driver() override {
        // Sends what is left before the page ends, so no points reach the next test.
        call(16);
        call(14);
        call(10);
    }
};

std::string bigEndian(const std::vector<float>& values) {
    std::string bytes;
    for (const float value : values) {
        char raw[sizeof value];
        std::memcpy(raw, &value, sizeof raw);
        // Turning the bytes round gives big-endian order on a little-endian machine.
        bytes.append(std::rbegin(raw), std::rend(raw));
    }
    return bytes;
}

}  // namespace

TEST_F(Driver, JoinsLinesAndSeparatesOthers) {
    constexpr float gap = 3.4028235e+38F;
    // After division by 10 the second line starts at (1, 2), where the first ended, so it adds one
    // point; the third needs a gap. The last two have no length and make a single dot at (7, 8).
    for (const auto& ends : std::vector<std::vector<float>>{
             {0, 0, 10, 20}, {10, 20, 20, 0}, {50, 50, 60, 60}, {70, 80, 70, 80}, {70, 80, 70, 80}})
        call(12, ends);
    call(16);
    const std::string messages = all();
    EXPECT_THAT(messages, HasSubstr("bounds 0 0 10 10"));
    EXPECT_THAT(messages,
                HasSubstr("_line -32 bigEndian: " + bigEndian({0, 1, 2, gap, 5, 6}) + "\n"));
    EXPECT_THAT(messages,
                HasSubstr("_line -32 bigEndian: " + bigEndian({0, 2, 0, gap, 5, 6}) + "\n"));
    EXPECT_THAT(messages, HasSubstr("_pnts -32 bigEndian: " + bigEndian({7}) + "\n"));
}

TEST_F(Driver, SendsCurvesAsTheyWereDrawn) {
    // 0.5 becomes 127, or 7F; style 5 is the last entry of the dashes; width 10 gives 3.6 pixels,
    // rounded to 4.
    call(21, {2, 1, 0.5, 0});
    call(15, {2});
    call(19, {5});
    call(22, {10});
    call(12, {0, 0, 10, 10});
    call(15, {0});  // sends the line, but the colour stays
    EXPECT_THAT(all(), HasSubstr("curve pDisp No pColor \"#FF7F00\" lDisp Yes lWidth 4 lStyle "
                                 "{15 10 4 10 4 10 4 10} lColor \"#FF7F00\""));
    sent.clear();
    call(19, {1});
    call(13, {5, 5});
    call(16);
    EXPECT_THAT(all(), HasSubstr("pDisp Yes pColor \"#FF7F00\" lDisp No lWidth 4 lStyle { } "));
}

TEST_F(Driver, PlacesATurnedImageInPlotCoordinates) {
    // Columns run up the page, 16 pixels each, and rows to the left, 8 each, from (56, 24) on.
    call(27, {0, 8, 0, 8});
    // The dot sends the bounds. Without it the image would be the first thing on the page and
    // would drop the scale of 8.
    call(13, {0, 0});
    call(26, {0, 2, 1, 0, 100, 0, 100, 0, -0.125F, 0.0625F, 0, -1.5F, 7});
    call(26, {2, 3, 7});
    call(26, {-1});
    const std::string messages = all();
    EXPECT_THAT(messages, HasSubstr(" 8: \x03\x07\n"));
    EXPECT_THAT(messages, HasSubstr("{{7 3} {0.5 0.5} {0 2 -1 0} {X Y} none}"));
    EXPECT_THAT(messages,
                HasSubstr("   0 255   0   0   0 255   5   5   5   6   6   6   7   7   7\n"));
    EXPECT_THAT(messages, HasSubstr("colormap -current scale linear 3 7"));
}

TEST_F(Driver, ReadsTheCursor) {
    const struct {
        const char* reply;
        // A negative code carries the key itself, so -113 is q; an empty reply must leave the
        // place as it was passed in.
        char key;
    } cases[] = {{"2 3 -113", 'q'}, {"2 3 1", 'A'}, {"2 3 2", 'D'}, {"2 3 0", 'X'}, {"", 'X'}};
    for (const auto& [reply, key] : cases) {
        cursorReply = reply;
        char found = ' ';
        const std::vector<float> place = call(17, {20, 30}, &found);
        EXPECT_EQ(found, key) << reply;
        EXPECT_THAT(std::vector(place.begin(), place.begin() + 2), ElementsAre(20, 30)) << reply;
    }
}
