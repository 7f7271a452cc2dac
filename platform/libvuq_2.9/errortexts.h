#pragma once

#include <string>

#include "vuq.h"

namespace vuq {

/// Collects what libraries tell through the error hook while it lives, so that their caller's own
/// message can give the reason. Only one at a time.
class ErrorTexts {
public:
    ErrorTexts() : handler_(vuq_msg_get_err_handler()) {
        texts_.clear();
        vuq_msg_set_err_handler([](const char* text) { texts_ += text; });
    }
    ~ErrorTexts() { vuq_msg_set_err_handler(handler_); }
    ErrorTexts(const ErrorTexts&) = delete;
    ErrorTexts& operator=(const ErrorTexts&) = delete;

    /// Without the last line's end; the substitute when nothing was told.
    std::string text(const std::string& substitute) const {
        return texts_.empty() ? substitute : texts_.substr(0, texts_.find_last_not_of('\n') + 1);
    }

private:
    static inline std::string texts_;
    const VuqTextHandler handler_;
};

}  // namespace vuq
