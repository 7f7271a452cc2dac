#include "gtbuf.h"

#include <algorithm>
#include <cmath>

#include "cfaces/cfaces.h"
#include "commandbuffer.h"
#include "jyv.h"
#include "words.h"

namespace {

jyv::CommandBuffer& buffer() { return jyv::CommandBuffer::instance(); }

/// The value of the next word as an expression, or the old one.
std::optional<double> nextValue(double old) {
    const std::string word = buffer().nextWord();
    return word.empty() ? old : jyv::evaluate(word);
}

}  // namespace

void gtbuf_(const char* prompt, int* status, int length) {
    *status = buffer().readLine(cfaces::fromPadded(prompt, length));
}

void gtchar_(char* word, int* wordLength, int wordRoom) {
    const std::string found = buffer().nextWord();
    cfaces::toPadded(found, word, wordRoom);
    *wordLength = std::min(static_cast<int>(found.size()), wordRoom);
}
void gtint_(int* value, int* status) {
    const std::optional<double> found = nextValue(*value);
    const std::optional<int> whole = jyv::toInteger(std::round(found.value_or(NAN)));
    *status = whole ? 0 : 1;
    *value = whole.value_or(*value);
}
void gtreal_(float* value, int* status) {
    const std::optional<double> found = nextValue(*value);
    *status = found ? 0 : 1;
    if (found) *value = static_cast<float>(*found);
}
void gtdble_(double* value, int* status) {
    const std::optional<double> found = jyv::toNumber(buffer().nextWord());
    *status = found ? 0 : 1;
    *value = found.value_or(*value);
}
void gtpeek_(char* characters, int* count, int room) {
    buffer().skipBlanks();
    const std::string_view next = buffer().rest().substr(0, 2);
    const bool isSingle = next.size() == 2 && (next[1] == ' ' || next[1] == ',');
    *count = isSingle ? 1 : static_cast<int>(next.size());
    cfaces::toPadded(next.substr(0, *count), characters, room);
}
void gtrest_(char* rest, int* restLength, int room) {
    *restLength = static_cast<int>(buffer().rest().size());
    cfaces::toPadded(buffer().rest(), rest, room);
    buffer().skipAll();
}

void ldbuf_(const char* lines, const int* count, int* status, int lineLength) {
    std::vector<std::string> all;
    for (int i = 0; i < *count; ++i)
        all.push_back(
            cfaces::fromPadded(lines + static_cast<std::ptrdiff_t>(i) * lineLength, lineLength));
    *status = buffer().load(all);
}
void ldbuf1_(const char* line, int* status, int length) {
    *status = buffer().hold(cfaces::fromPadded(line, length)) ? 0 : 1;
}
void stwarn_(const int* flag) {
    buffer().warnLevel.reset();
    if (*flag >= 1) buffer().warnLevel = buffer().level();
}

void gtlev_(int* level) {
    *level = buffer().level();
    buffer().endFirstCall();
}
void xnewcm_() { buffer().suspend(); }
void xrmvcm_() { buffer().resume(); }
void gtdest_() { buffer().endScripts(); }
void gtbufstopscript_() {
    if (buffer().level() > 0) buffer().endScripts();
}

void gtmode_(int* mode) { std::swap(*mode, buffer().mode); }
void gtseco_() { buffer().endFirstCall(); }
void xgetin_(char* extension, int room) {
    cfaces::toPadded(buffer().scriptExtension, extension, room);
}
void xsetin_(const char* extension, int length) {
    buffer().scriptExtension = cfaces::fromPadded(extension, length);
}
void gtbufstand_() { buffer().isStanding = true; }
void gtbufnotstand_() { buffer().isStanding = false; }
void gtbufexpandat_() { buffer().isExpanding = true; }
void gtbufnoexpandat_() { buffer().isExpanding = false; }
void gtbufsetcmdline_(const char* line, int length) {
    buffer().givenArguments = cfaces::fromPadded(line, length);
}
void gtbufinlen_(int* length) { *length = static_cast<int>(buffer().typedLength); }
