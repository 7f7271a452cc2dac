/// What the entry points of analysis modules have in common: failures, parameters and menus.
#pragma once

#include <functional>
#include <stdexcept>
#include <string>
#include <type_traits>
#include <variant>
#include <vector>

#include "text/formatted.h"

namespace modulework {

using text::formatted;

/// A failure whose message has been written already; its text is empty.
struct ReportedFailure : std::runtime_error {
    ReportedFailure() : std::runtime_error("") {}
};
/// Ends an entry point with a message, which is written behind the module's name.
[[noreturn]] void fail(const char* format, ...) __attribute__((format(printf, 1, 2)));

/// Ends it for a CFITSIO status other than 0, with the call that failed, the status and its
/// meaning.
void check(int status, const std::string& call, const std::string& file = "");

/// Writes the message and makes the run a failure.
void reportFailure(const char* module, const std::exception& error);

/// An entry point's work. The status becomes what the work returns, or 0; after an exception it is
/// -1.
template <typename Work>
void enter(const char* module, int* status, Work work) {
    try {
        if constexpr (std::is_void_v<std::invoke_result_t<Work>>) {
            work();
            *status = 0;
        } else {
            *status = work();
        }
    } catch (const std::exception& error) {
        reportFailure(module, error);
        *status = -1;
    }
}

// --- Parameters ---

struct FileName {
    std::string text;

    /// An output's name without the "!" that lets it replace a file.
    const char* plain() const { return text.c_str() + text.starts_with('!'); }
};
using Value = std::variant<FileName*, std::string*, int*, double*, bool*>;

/// Reads one from the parameter file. False when it can't be read; the value then stays.
bool readParameter(const char* name, Value value);
/// Asks for one at the terminal.
void askFor(const char* prompt, Value value);

// --- Menus ---

struct MenuItem {
    const char* name;
    const char* help;
    std::function<void()> choose;  ///< the last item has none: it leaves the menu
};
void runMenu(const char* title, const std::vector<MenuItem>& items);

// --- Modules whose parameters are plain values ---

struct Setting {
    const char* parameter;
    const char* item;  ///< its name in the menu
    const char* help;
    Value value;
    const char* format = "%d";  ///< of a number, as it is shown
    double factor = 1;          ///< by which a real number is multiplied then
};

/// "*** show parameter ***" and a line for each.
void showHeading(const char* module);
/// What stands behind the name there: texts in quotes, YES or NO, numbers in their format.
std::string shown(const Setting& setting);
void showSettings(const char* module, const std::vector<Setting>& settings);

/// The work of NAME_com. The menu's first item shows all settings, or does what show tells.
void readSettings(const char* module, const std::vector<Setting>& settings, bool isMenu,
                  std::function<void()> show = {});

}  // namespace modulework
