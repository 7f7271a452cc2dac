/*
 * Keeps the log and the script of an interactive run in two Recorder objects, each made at its
 * first use. A recorder has at most one open unit, and writing without one does nothing. The entry
 * points at the end turn padded text into strings and reach the same two objects, so a log opened
 * by openLog is also the one that logger_ writes to and closes.
 */
#include "recorders.h"

#include <algorithm>
#include <cstdio>

#include "cfaces/cfaces.h"
#include "files.h"
#include "jyv.h"
#include "recorder.h"
#include "text/text.h"
#include "words.h"

namespace jyv {

bool Recorder::open(std::string name, int unit) {
    name = name.empty() ? defaultName_ : withExtension(name, extension_);
    // The earlier file is closed before the new one is tried, so a failure leaves none open.
    close();
    const bool isOurs = unit == 0;
    if (isOurs) unit = take();
    const int failed = openByName(unit, name, name.starts_with('+') ? "UNKNOWN" : "NEW", "");
    if (failed && isOurs) giveBack(unit);
    unit_ = failed ? 0 : unit;
    return !failed;
}

void Recorder::close(bool deleteIt) {
    if (!unit_) return;
    jyv::close(unit_, deleteIt);
    giveBack(unit_);
    unit_ = 0;
}

// With 79 as the longest, a line of 100 characters becomes pieces of 79 and 21. The test stands at
// the end of the loop so that an empty line is written too.
void Recorder::write(std::string_view line) {
    if (!unit_) return;
    do {
        writeLine(unit_, line.substr(0, longestLine_));
        line.remove_prefix(std::min(longestLine_, line.size()));
    } while (!line.empty());
}

Recorder& logRecorder() {
    static Recorder recorder("LOG", "LOG.LOG", 79);
    return recorder;
}
Recorder& scriptRecorder() {
    // Without a limit each command stays on one line; one that was split would not run again.
    static Recorder recorder("ZCO", "SCRIPT.ZCO", std::string::npos);
    return recorder;
}

bool openLog(const std::string& name) { return logRecorder().open(name); }
void closeLog() { logRecorder().close(); }
bool isLogOpen() { return logRecorder().unit(); }

void recordCommand(int depth, std::string_view prompt, std::string_view command) {
    // The comments of short commands stand in one column.
    const std::size_t column = 30, longestDepth = 16;
    std::string line(std::min<std::size_t>(std::max(depth, 0), longestDepth), '!');
    line += command;
    // Shorter lines are filled up to 30 characters, while one of 35 becomes 36, so a blank always
    // stands before the comment.
    line.resize(std::max(column, line.size() + 1), ' ');
    scriptRecorder().write(line + "! " + std::string(prompt));
}

namespace {

void query(const Recorder& recorder, float* unit, int* result, char* text, int* count, int length) {
    *unit = static_cast<float>(recorder.unit());
    *result = 1;
    // Without room for the name, text and count stay as they were.
    if (length <= 0) return;
    cfaces::toPadded(recorder.name(), text, length);
    *count = lenact_(text, length);
}

// A unit of 0 lets the recorder take one. The unit in use, or 0 after a failure, goes back through
// the same float.
void open(Recorder& recorder, float* unit, int* result, const std::string& name) {
    *result = recorder.open(name, static_cast<int>(*unit)) ? 0 : -1;
    *unit = static_cast<float>(recorder.unit());
}

void runFunction(Recorder& recorder, const char* driver, int function, float* unit, int* result,
                 char* text, int* count, int length) {
    const std::string value = cfaces::fromPadded(text, length);
    switch (function) {
        case 1:
            if (!value.empty()) recorder.setDefaultName(value);
            return;
        case 2:
            return query(recorder, unit, result, text, count, length);
        case 3:
            return open(recorder, unit, result, *count < 1 ? "" : value);
        case 4:
            return recorder.close(text::isEqualNoCase(value, "DELETE"));
        case 5:
            // A count of 0 writes the text as fromPadded gives it. Others are held within the
            // text: 200 with a length of 80 writes 80 characters.
            return recorder.write(
                *count == 0 ? value
                            : std::string(text, std::clamp(*count, 0, std::max(length, 0))));
        default:
            std::printf("Unimplemented function in %s device driver:%5d\n", driver, function);
            *result = -1;
    }
}

}  // namespace
}  // namespace jyv

// Function 6 is known to the log alone: it gives the name of the open log and leaves the text
// unchanged when there is none.
void logger_(const int* function, float* unit, int* result, char* text, int* count, int length) {
    jyv::Recorder& log = jyv::logRecorder();
    if (*function != 6)
        jyv::runFunction(log, "LOGGER", *function, unit, result, text, count, length);
    else if (log.unit())
        cfaces::toPadded(log.name(), text, length);
}
void script_(const int* function, float* unit, int* result, char* text, int* count, int length) {
    jyv::runFunction(jyv::scriptRecorder(), "SCRIPT", *function, unit, result, text, count, length);
}

void xwrcmd_(const int* depth, const char* prompt, const int* promptCount, const char* command,
             const int* commandCount, int promptLength, int commandLength) {
    // Holds the count between 0 and the text's length, so that the view can't reach beyond the
    // text.
    const auto first = [](const char* text, int count, int length) {
        return std::string_view(text, std::clamp(count, 0, std::max(length, 0)));
    };
    jyv::recordCommand(*depth, first(prompt, *promptCount, promptLength),
                       first(command, *commandCount, commandLength));
}

void setlog_(const char* name, const char*, const int*, const char*, int nameLength, int, int) {
    jyv::openLog(cfaces::fromPadded(name, nameLength));
}
