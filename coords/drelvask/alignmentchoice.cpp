/*
 * Turns the alignfile setting into an alignment that the caller owns, or throws. NONE, STANDARD
 * and the empty text go straight to readAlign, while a file name first passes guessKind, which
 * looks at one keyword. A telescope definition is read whole and the alignment of its last step
 * copied out, since the definition is destroyed on return. A file of unknown kind is tried as a
 * definition first and then as an alignment file.
 */
#include "alignmentchoice.h"

#include <stdexcept>

#include "libqorfits_1.0/openfile.h"
#include "libtrasvfits/alignmentfile.h"
#include "libtrasvfits/teldef.h"
#include "text/text.h"
#include "zwio.h"

namespace drelvask {
namespace {

enum class Kind { unknown, alignment, definition };

Kind guessKind(const std::string& name) {
    const qorfits::OpenFile file(name);
    qorfits::move(file, 1);
    const std::string content =
        qorfits::keywordExists(file, "CCNM0001") ? qorfits::getKeyValStr(file, "CCNM0001") : "";
    if (text::isEqualNoCase(content, "ALIGNMENT")) return Kind::alignment;
    if (text::isEqualNoCase(content, "TELDEF")) return Kind::definition;
    zovtaq_chat(1,
                "drelvask warning: Cannot determine if alignfile '%s' is an alignment file or "
                "TelDef file, so a guess will be made.  If the guess is wrong but the file can be "
                "successfully read, some harmless error messages may appear anyway.\n",
                name.c_str());
    return Kind::unknown;
}

AlignPtr copyFrom(const TELDEF2& teldef) {
    // The test for emptiness comes first because back() of an empty vector is undefined. The copy
    // below relies on the last step being of this type.
    if (teldef.trtypes.empty() || teldef.trtypes.back() != trSkyAtt)
        throw std::runtime_error("Alignment matrix or roll definition not found in TelDef file '" +
                                 teldef.filename + "'");
    AlignPtr align(allocateDefaultAlign(), &destroyAlign);
    copyAlign(align.get(), &teldef.steps.back().skyatt.align);
    return align;
}

}  // namespace

AlignPtr chooseAlignment(const std::string& name) {
    const char* const text = name.empty() ? "NONE" : name.c_str();
    const bool isFile = !text::isNone(text) && !text::isEqualNoCase(text, "STANDARD");
    const Kind kind = isFile ? guessKind(name) : Kind::alignment;
    if (kind != Kind::alignment) {
        TELDEF2* read = nullptr;
        readTelDef2(text, &read);
        const std::unique_ptr<TELDEF2, decltype(&destroyTelDef2)> teldef(read, &destroyTelDef2);
        if (teldef) return copyFrom(*teldef);
    }
    // A file known to be a definition gets no second try: the null pointer leads to the error
    // below.
    AlignPtr align(kind == Kind::definition ? nullptr : readAlign(text), &destroyAlign);
    if (!align)
        throw std::runtime_error("Cannot read alignment matrix and roll definition from " + name +
                                 ". Quitting.");
    return align;
}

}  // namespace drelvask
