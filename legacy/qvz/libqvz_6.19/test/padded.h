/// Texts as the library's callers have them.
#pragma once

#include <string>
#include <vector>

/// One of a fixed length, padded with blanks.
struct Padded {
    explicit Padded(std::string value = "", std::size_t size = 160) : text(std::move(value)) {
        text.resize(size, ' ');
    }
    char* data() { return text.data(); }
    int size() const { return static_cast<int>(text.size()); }
    std::string trimmed() const { return text.substr(0, text.find_last_not_of(' ') + 1); }

    std::string text;
};

/// Several of one length, one behind the other.
struct PaddedArray {
    explicit PaddedArray(const std::vector<std::string>& values, std::size_t size = 160)
        : length(static_cast<int>(size)) {
        for (const std::string& value : values) texts += Padded(value, size).text;
    }
    char* data() { return texts.data(); }
    std::string at(int i) const {
        return Padded(texts.substr(static_cast<std::size_t>(i) * length, length), length).trimmed();
    }

    std::string texts;
    int length;
};
