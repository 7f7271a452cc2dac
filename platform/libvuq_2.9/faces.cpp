#include "faces.h"

#include <algorithm>
#include <cstring>

#include "fault.h"
#include "terminal.h"

namespace vuq {

Engine& engine() {
    static Engine instance(askOnTerminal);
    return instance;
}

int statusOf(const std::function<void()>& call,
             const std::function<void(const std::string&)>& report) {
    try {
        call();
        return 0;
    } catch (const Error& error) {
        if (error.fault != Fault::Undefined) report(error.what());
        return static_cast<int>(error.fault);
    } catch (const std::exception& error) {
        report(error.what());
        return static_cast<int>(Fault::Internal);
    }
}

std::string fromPadded(const char* text, int length) {
    std::string result(text, strnlen(text, length));
    result.erase(result.find_last_not_of(' ') + 1);
    return result;
}

void toPadded(const std::string& text, char* buffer, int length) {
    const size_t used = std::min(text.size(), static_cast<size_t>(length));
    std::memset(buffer, ' ', length);
    std::memcpy(buffer, text.data(), used);
}

}  // namespace vuq
