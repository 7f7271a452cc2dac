#pragma once

#include <string>

#include "qorfits.h"

namespace trasvfits {

/// The keywords of a telescope definition. One that is missing is an error unless there is a value
/// to take in its place.
class DefinitionKeywords {
public:
    explicit DefinitionKeywords(qorfits::FilePtr file) : file_(file) {}

    bool has(const std::string& key) const;
    std::string text(const std::string& key) const;
    std::string text(const std::string& key, const std::string& otherwise) const;
    double number(const std::string& key) const;
    double number(const std::string& key, double otherwise) const;
    double positive(const std::string& key) const;
    double positive(const std::string& key, double otherwise) const;
    int whole(const std::string& key) const;
    int count(const std::string& key) const;  ///< at least 1
    int flip(const std::string& key) const;   ///< 1 or -1
    int flip(const std::string& key, int otherwise) const;

    /// Throws a message that names the file.
    [[noreturn]] void fail(const std::string& problem) const;

private:
    qorfits::FilePtr file_;
};

}  // namespace trasvfits
