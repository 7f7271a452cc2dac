/*
 * Turns failures into exceptions and messages, and reads, asks for and shows the parameters of
 * analysis modules. A Value points to the caller's variable, and std::visit picks the overload for
 * its type in ParameterReader, Question or Shown, so a further type needs an overload in all
 * three. readSettings joins these parts: it fills the variables from the parameter file, or builds
 * a menu whose items work on the same pointers. The variables must therefore outlive the call.
 */
#include "modulework.h"

#include <cstdarg>
#include <cstdio>
#include <cstring>

#include "libqwt/qwt.h"
#include "libzwutils_2.7/outputs.h"
#include "qmb.h"

using modulework::FileName;
using modulework::Value;

namespace {

struct ParameterReader {
    const char* name;
    /// Without the check that a parameter's type asks for: one module may only read the file that
    /// another writes.
    bool operator()(FileName* value) const { return (*this)(&value->text); }
    bool operator()(std::string* value) const {
        // Read into a buffer of its own, so that the caller's text stays as it was when the read
        // fails.
        char text[QMBMAXLINE];
        if (QMBGetString(name, text) != 0) return false;
        *value = text;
        return true;
    }
    bool operator()(int* value) const { return QMBGetInt(name, value) == 0; }
    bool operator()(double* value) const { return QMBGetReal(name, value) == 0; }
    bool operator()(bool* value) const {
        // QMB writes an int here, for which a bool has no room.
        int answer = 0;
        if (QMBGetBool(name, &answer) != 0) return false;
        *value = answer != 0;
        return true;
    }
};

struct Question {
    const char* prompt;
    void operator()(FileName* value) const { (*this)(&value->text); }
    void operator()(std::string* value) const {
        // Starts with the present value. Filled with nulls and copied one character short of its
        // size, the buffer stays terminated even when a long text is cut.
        char buffer[QMBMAXLINE] = "";
        std::strncpy(buffer, value->c_str(), sizeof buffer - 1);
        CLtxtrd(prompt, buffer, sizeof buffer);
        *value = buffer;
    }
    void operator()(int* value) const { CLintrd(prompt, value); }
    void operator()(double* value) const { CLfdprd(prompt, value); }
    void operator()(bool* value) const {
        int answer = *value;
        CLlogrd(prompt, &answer);
        *value = answer != 0;
    }
};

struct Shown {
    const modulework::Setting& setting;
    std::string operator()(const FileName* value) const { return (*this)(&value->text); }
    std::string operator()(const std::string* value) const { return "'" + *value + "'"; }
    std::string operator()(const bool* value) const { return *value ? "YES" : "NO"; }
    std::string operator()(const int* value) const { return number(*value); }
    // The factor changes only what is shown: 0.002 with a factor of 1000 and the format "%.1f"
    // appears as 2.0.
    std::string operator()(const double* value) const { return number(*value * setting.factor); }

private:
    // The format has to suit the value's type. The default "%d" is for int, so a real number needs
    // a format of its own.
    template <typename Number>
    std::string number(Number value) const {
        char text[400];  // room for the largest number without an exponent
        std::snprintf(text, sizeof text, setting.format, value);
        return text;
    }
};

}  // namespace

void modulework::fail(const char* format, ...) {
    va_list arguments;
    va_start(arguments, format);
    const std::string text = text::formattedList(format, arguments);
    va_end(arguments);
    throw std::runtime_error(text);
}

// Any status but 0 throws, negative ones too. The meaning stands on a second line, behind the
// file's name and a colon if a file is given.
void modulework::check(int status, const std::string& call, const std::string& file) {
    if (status == 0) return;
    char meaning[FLEN_STATUS];
    fits_get_errstatus(status, meaning);
    fail("%s failed (%d)\n    %s%s%s", call.c_str(), status, file.c_str(), file.empty() ? "" : ": ",
         meaning);
}

// A ReportedFailure is not written again, but it makes the run fail like the others.
void modulework::reportFailure(const char* module, const std::exception& error) {
    qwt_flush();
    if (!dynamic_cast<const ReportedFailure*>(&error))
        std::fprintf(stderr, "%s: %s\n", module, zwutils::withFinalNames(error.what()).c_str());
    qwt_fail();
}

bool modulework::readParameter(const char* name, Value value) {
    return std::visit(ParameterReader{name}, value);
}

void modulework::askFor(const char* prompt, Value value) { std::visit(Question{prompt}, value); }

void modulework::runMenu(const char* title, const std::vector<MenuItem>& items) {
    std::vector<const char*> names, helps;
    for (const MenuItem& item : items) {
        names.push_back(item.name);
        helps.push_back(item.help);
    }
    const int count = items.size();
    // Replies count from 1. With four items, 4 leaves, 1 to 3 run items 0 to 2, and anything else
    // shows the menu again. The last item's empty function is thus never called.
    while (true) {
        int reply[2] = {};
        CMinquir(title, count, names.data(), helps.data(), 1, reply);
        if (reply[1] == count) return;
        if (reply[1] >= 1 && reply[1] < count) items[reply[1] - 1].choose();
    }
}

void modulework::showHeading(const char* module) {
    std::printf("\n%s: *** show parameter ***\n\n", module);
}

std::string modulework::shown(const Setting& setting) {
    return std::visit(Shown{setting}, setting.value);
}

void modulework::showSettings(const char* module, const std::vector<Setting>& settings) {
    showHeading(module);
    for (const Setting& setting : settings)
        std::printf("%20s   %s\n", setting.item, shown(setting).c_str());
}

void modulework::readSettings(const char* module, const std::vector<Setting>& settings, bool isMenu,
                              std::function<void()> show) {
    if (!isMenu) {
        // Stops at the first setting that can't be read; those before it have their new values
        // already.
        for (const Setting& setting : settings)
            if (!readParameter(setting.parameter, setting.value)) throw ReportedFailure();
        return;
    }
    if (!show) show = [&] { showSettings(module, settings); };
    std::vector<MenuItem> items{{"SHOW_PARAMETER", "show current setting", show}};
    // The reference leads to the element of settings, not to the loop's variable, and stays valid
    // because the menu ends within this call.
    for (const Setting& setting : settings)
        items.push_back({setting.item, setting.help, [&] { askFor(setting.item, setting.value); }});
    items.push_back({"EXIT", "exit from this menu", {}});
    runMenu(module, items);
}
