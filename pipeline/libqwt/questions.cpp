/// Menus and questions at the terminal.

#include <algorithm>
#include <charconv>
#include <cstdlib>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <system_error>

#include "cfaces/cfaces.h"
#include "qwt.h"
#include "text/text.h"
#include "zwio.h"

namespace {

/// A line without the blanks around it; nothing at the end of input.
std::optional<std::string> readLine() {
    char* line = nullptr;
    std::size_t size = 0;
    const ssize_t length = getline(&line, &size, zovin);
    // getline may allocate even when it fails, so the buffer gets its owner before the length is
    // checked.
    const std::unique_ptr<char, decltype(&std::free)> owner(line, std::free);
    if (length < 0) return std::nullopt;
    return std::string(text::trimmed({line, static_cast<std::size_t>(length)}));
}

/// Asks until the answer is accepted, or empty.
void ask(const char* prompt, const std::string& current,
         const std::function<bool(const std::string&)>& accept) {
    // Storing the value is up to accept. Leaving without calling it is what keeps the current
    // value.
    while (true) {
        std::fprintf(zovprom, "%s [%s] ", prompt, current.c_str());
        qwt_flush();
        const std::optional<std::string> answer = readLine();
        if (!answer || answer->empty() || accept(*answer)) return;
        std::fprintf(zovprom, "'%s' can't be used here\n", answer->c_str());
    }
}

// Takes the answer only if all of it is a number in range: "12x", and "3.5" for an int, are
// refused. The value changes only on success.
template <typename Number>
bool readNumber(const std::string& answer, Number& value) {
    Number number{};
    const char* const end = answer.data() + answer.size();
    const auto [stop, error] = std::from_chars(answer.data(), end, number);
    if (error != std::errc{} || stop != end) return false;
    value = number;
    return true;
}

/// The item that an answer names by number or name, which may be cut where it stays clear; 0 for
/// none.
int findItem(const std::string& answer, int count, const char* const* items) {
    int number = 0;
    // A number is never tried as a name: 7 in a menu of five items gives 0.
    if (readNumber(answer, number)) return number >= 1 && number <= count ? number : 0;
    int found = 0, matches = 0;
    for (int i = 0; i < count; ++i) {
        // A full name wins at once, even if other items begin with it. With READ and READALL,
        // "read" gives the first, while "rea" fits both and gives 0.
        if (text::isEqualNoCase(items[i], answer)) return i + 1;
        if (text::findNoCase(items[i], answer) != 0) continue;
        found = i + 1;
        ++matches;
    }
    return matches == 1 ? found : 0;
}

// Gives the number, from 1, of the item called EXIT in any case of letters, or count if there is
// none.
int exitItem(int count, const char* const* items) {
    const auto found = std::find_if(
        items, items + count, [](const char* item) { return text::isEqualNoCase(item, "EXIT"); });
    return found == items + count ? count : found - items + 1;
}

}  // namespace

int CMinquir(const char* title, int count, const char* const* items, const char* const* helps,
             int /*replies*/, int reply[2]) {
    std::fprintf(zovprom, "\n%s\n", title);
    for (int i = 0; i < count; ++i)
        std::fprintf(zovprom, "%3d  %-20s  %s\n", i + 1, items[i], helps[i]);
    // Asks again as long as the item is 0. The count must be at least 1, since at the end of input
    // exitItem has to give a number that ends the loop. reply[0] isn't touched.
    for (reply[1] = 0; reply[1] == 0;) {
        std::fprintf(zovprom, "%s> ", title);
        qwt_flush();
        const std::optional<std::string> answer = readLine();
        reply[1] = answer ? findItem(*answer, count, items) : exitItem(count, items);
    }
    return 0;
}

// The buffer must already hold a terminated text, which is shown as the current value. With a size
// of 8 an answer may have up to seven bytes, which leaves one for the zero.
int CLtxtrd(const char* prompt, char* buffer, int size) {
    ask(prompt, buffer, [&](const std::string& answer) {
        return answer.size() < static_cast<std::size_t>(size) &&
               cfaces::toTerminated(answer, buffer, size);
    });
    return 0;
}

int CLintrd(const char* prompt, int* value) {
    ask(prompt, std::to_string(*value),
        [&](const std::string& answer) { return readNumber(answer, *value); });
    return 0;
}

int CLfdprd(const char* prompt, double* value) {
    char current[32];
    // Fifteen digits show 0.1 as 0.1, where seventeen would show 0.10000000000000001. Only the
    // shown text is rounded: an empty answer keeps the value in full.
    std::snprintf(current, sizeof current, "%.15g", *value);
    ask(prompt, current, [&](const std::string& answer) { return readNumber(answer, *value); });
    return 0;
}

int CLlogrd(const char* prompt, int* value) {
    ask(prompt, *value ? "yes" : "no", [&](const std::string& answer) {
        // The answer may be any beginning of the word: "y", "YE" and "yes" give 1, "n" and "no"
        // give 0, and others are asked again.
        const bool isYes = text::findNoCase("yes", answer) == 0;
        if (!isYes && text::findNoCase("no", answer) != 0) return false;
        *value = isYes;
        return true;
    });
    return 0;
}

int CLstricmp(const char* a, const char* b) { return strcasecmp(a, b); }

// Writes no more than the old length, so the ending zero stays in place.
void CLstrupc(char* text) { text::upperCase(text).copy(text, std::strlen(text)); }
