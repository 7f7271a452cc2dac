/*
 * Sends the library's messages to the user and formats numbers to a fixed width; stop prints its
 * lines before it ends the program, and stopIfWanted does so only if bail_ is set.
 */
#include "reports.h"

#include <algorithm>

#include "blocks.h"
#include "libjyv/messages.h"
#include "messages/messages.h"

void qvz::echo(Lines lines) {
    for (const std::string_view line : lines) jyv::echo(line);
}

void qvz::reportError(const std::string& message, int status) {
    jyv::error(message);
    quvels::reportFitsStatus(status);
}

void qvz::reportProblem(const std::string& message, int status) {
    jyv::echo(message);
    quvels::reportFitsStatus(status);
}

void qvz::stop(Lines lines) {
    echo(lines);
    jyv::stop();
}

void qvz::stopIfWanted() {
    if (bail_ != 0) stop({" ", "You have the bailout option set!", "Aborting..."});
}

namespace {

constexpr std::size_t fieldWidth = 20;

std::string rightAligned(std::string text) {
    // Taking the smaller size keeps the unsigned difference from wrapping: "42" gets 18 blanks,
    // and a text longer than 20 characters stays whole.
    text.insert(0, fieldWidth - std::min(text.size(), fieldWidth), ' ');
    return text;
}

}  // namespace

std::string qvz::fixedText(double value, int decimals) {
    return rightAligned(formatted("%.*f", decimals, value));
}

std::string qvz::integerText(long long value) { return rightAligned(std::to_string(value)); }
