#include "faces.h"

#include <algorithm>
#include <cstring>

#include "terminal.h"

namespace vuq {

Engine& engine() {
    static Engine instance(askOnTerminal);
    return instance;
}

int statusOf(const std::function<void()>& call, const std::function<void(const Error&)>& report) {
    try {
        call();
        return VUQ_OK;
    } catch (const Error& error) {
        report(error);
        return error.status;
    } catch (const std::exception& error) {
        report(Error(VUQ_INTERNAL_ERROR, error.what()));
        return VUQ_INTERNAL_ERROR;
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
