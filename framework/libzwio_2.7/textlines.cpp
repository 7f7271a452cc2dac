#include <cstring>
#include <optional>
#include <string>

#include "cfaces/cfaces.h"
#include "zwio.h"

namespace {

/// The text of a caller who passes characters and their number. Four zero bytes stand for no text
/// at all.
std::optional<std::string> passedText(const char* text, int length) {
    if (length >= 4 && std::memcmp(text, "\0\0\0", 4) == 0) return std::nullopt;
    return cfaces::fromPadded(text, length);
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

void zwecho_(const char* text, int length) { zovtaq_f77echo(pointerTo(passedText(text, length))); }
void zwerr_(const char* text, int length) { zovtaq_f77err(pointerTo(passedText(text, length))); }
void zwchat_(const int* level, const char* text, int length) {
    zovtaq_f77chat(*level, pointerTo(passedText(text, length)));
}
