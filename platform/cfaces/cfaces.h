/// What the interfaces for C and older callers have in common. Names that end in an underscore take
/// all arguments by address. Their texts are padded with blanks and have no end mark; the length of
/// each is an int by value behind all other arguments. Arrays run column by column.
#pragma once

#include <algorithm>
#include <cstddef>
#include <cstring>
#include <exception>
#include <stdexcept>
#include <string>
#include <string_view>

namespace cfaces {

/// A caller's text, up to a zero byte and without its trailing blanks.
inline std::string fromPadded(const char* text, int length) {
    const std::string_view whole(text, strnlen(text, std::max(length, 0)));
    return std::string(whole.substr(0, whole.find_last_not_of(' ') + 1));
}

/// Fills length bytes with the text, padded with blanks. False means that it was cut. A buffer that
/// holds just that is left alone: it may be a constant of the caller's program.
inline bool toPadded(std::string_view text, char* buffer, int length) {
    const std::size_t room = std::max(length, 0), used = std::min(text.size(), room);
    const std::string_view held(buffer, room);
    if (!held.starts_with(text.substr(0, used)) || held.find_first_not_of(' ', used) != held.npos) {
        std::copy_n(text.data(), used, buffer);
        std::fill_n(buffer + used, room - used, ' ');
    }
    return text.size() <= room;
}

/// A text for a callee that reads so many characters, whatever length it is told. A longer one
/// stays whole.
inline std::string padded(std::string text, std::size_t length) {
    text.resize(std::max(text.size(), length), ' ');
    return text;
}

/// Copies the text into a buffer of size bytes, at least 1, and ends it with a zero byte. False
/// means that it was cut.
inline bool toTerminated(std::string_view text, char* buffer, std::size_t size) {
    const std::size_t used = std::min(text.size(), size - 1);
    std::copy_n(text.data(), used, buffer);
    buffer[used] = '\0';
    return text.size() < size;
}

/// A caller's array whose first index runs fastest. Both indices count from 1.
template <typename T>
class ColumnMajor {
public:
    ColumnMajor(T* values, int rows) : values_(values), rows_(rows) {}
    T& operator()(int i, int j) const {
        return values_[static_cast<std::ptrdiff_t>(j - 1) * rows_ + (i - 1)];
    }

private:
    T* values_;
    std::ptrdiff_t rows_;
};

/// An error that a face hands on as its status.
class Failure : public std::runtime_error {
public:
    Failure(int failed, const std::string& message) : std::runtime_error(message), status(failed) {}
    const int status;
};

/// Makes the call for a face, which no exception leaves: report receives it, and the status becomes
/// that of a Failure, or 1.
template <typename Call, typename Report>
void guarded(int* status, Call call, Report report) {
    try {
        call();
    } catch (const Failure& failure) {
        *status = failure.status;
        report(failure);
    } catch (const std::exception& error) {
        *status = 1;
        report(error);
    }
}

/// The same for a face whose status says all.
template <typename Call>
void guarded(int* status, Call call) {
    guarded(status, call, [](const std::exception&) {});
}

}  // namespace cfaces
