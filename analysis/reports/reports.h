/// How the code behind the libraries' C functions reports: it throws a Failure, which becomes lines
/// through zovtaq_chat and a status where the function returns.
#pragma once

#include <cstdarg>
#include <exception>
#include <string>
#include <vector>

namespace reports {

std::string toolName();

/// Writes the text behind the tool's name at a chatter level.
void tell(int level, const char* format, ...) __attribute__((format(printf, 2, 3)));

class Failure : public std::exception {
public:
    explicit Failure(int level = 2) : level_(level) {}

    /// A line to write behind the tool's name and "Error".
    Failure& line(const char* format, ...) __attribute__((format(printf, 2, 3)));
    /// The same without "Error".
    Failure& plain(const char* format, ...) __attribute__((format(printf, 2, 3)));
    /// The chatter level of the next lines.
    Failure& at(int level);

    void report() const;
    const char* what() const noexcept override;

private:
    struct Line {
        int level;
        std::string text;
    };
    int level_;
    std::vector<Line> lines_;
};

/// Reports the exception that is being handled.
void reportCurrent(const char* routine);

/// Makes a C function's call. Returns its status: 0, or 1 for a failure that was reported.
template <typename Call>
int statusOf(const char* routine, Call call) {
    try {
        call();
        return 0;
    } catch (...) {
        reportCurrent(routine);
        return 1;
    }
}

}  // namespace reports
