#include <algorithm>
#include <string_view>

#include "qorlog.h"

namespace qorlog {
namespace {

/// Leaves what a reader knows a function by: not the unnamed namespace that it stands in, nor what
/// follows its argument list, such as "const" or the types of a template.
std::string plainSignature(std::string text) {
    for (std::string_view unnamed : {"{anonymous}::", "(anonymous namespace)::"})
        for (size_t at; (at = text.find(unnamed)) != text.npos;) text.erase(at, unnamed.size());
    for (std::string_view tail : {"::<lambda", " [with "})
        text.resize(std::min(text.find(tail), text.size()));
    const size_t lastClosing = text.rfind(')');
    if (lastClosing != text.npos) text.resize(lastClosing + 1);
    return text;
}

/// Replaces the argument list by "()". Groups nested in it go first, the innermost and leftmost
/// before the others.
std::string withoutArguments(std::string text) {
    for (size_t closing = 0; closing + 1 < text.size();) {
        closing = text.find(')');
        const size_t opening = closing == text.npos ? text.npos : text.rfind('(', closing);
        if (opening == text.npos) break;
        const std::string rest = closing + 1 == text.size() ? "()" : text.substr(closing + 1);
        text = text.substr(0, opening) + rest;
    }
    return text;
}

}  // namespace

std::string strip_path(const std::string& path) {
    return path.substr(path.find_last_of("/\\") + 1);
}

std::string strip_function(const std::string& signature) {
    std::string text = plainSignature(signature);
    if (text.find('(') == text.npos) text += "()";
    text = withoutArguments(text);
    // The return type. A blank at the very start has none before it.
    return text.substr(text.find(' ') + 1);
}

std::string prepend(const std::string& message, const std::string& signature) {
    return strip_function(signature) + " -> " + message;
}

}  // namespace qorlog
