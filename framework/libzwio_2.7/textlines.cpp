#include <cstring>
#include <optional>
#include <string>

#include "zwio.h"

namespace {

/// The text of a caller who passes characters and their number. Four zero bytes stand for no text
/// at all.
std::optional<std::string> fromPadded(const char* text, int length) {
    if (length >= 4 && std::memcmp(text, "\0\0\0", 4) == 0) return std::nullopt;
    const size_t used = strnlen(text, length);
    std::string result(text, used);
    if (used == static_cast<size_t>(length)) result.erase(result.find_last_not_of(' ') + 1);
    return result;
}

const char* pointerTo(const std::optional<std::string>& text) {
    return text ? text->c_str() : nullptr;
}

}  // namespace

void zovtaq_f77echo(const char* text) {
    if (text) std::fprintf(zovout, "%s\n", text);
}
void zovtaq_f77err(const char* text) {
    if (text) std::fprintf(zoverr, "%s\n", text);
}
void zovtaq_f77chat(int level, const char* text) {
    if (text) zovtaq_chat(level, "%s\n", text);
}

void zwecho_(const char* text, int length) { zovtaq_f77echo(pointerTo(fromPadded(text, length))); }
void zwerr_(const char* text, int length) { zovtaq_f77err(pointerTo(fromPadded(text, length))); }
void zwchat_(const int* level, const char* text, int length) {
    zovtaq_f77chat(*level, pointerTo(fromPadded(text, length)));
}
