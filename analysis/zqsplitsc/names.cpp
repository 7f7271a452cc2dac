/*
 * Derives the names of output files and the module's letter from plain text, without looking at
 * any file.
 */
#include "names.h"

#include <algorithm>

#include "text/text.h"

std::string zqsplitsc::stemFor(const std::string& source, const std::string& stemout) {
    if (!text::isEqualNoCase(stemout, "DEFAULT")) return stemout;
    constexpr std::size_t length = 13;
    const std::string name = source.substr(source.rfind('/') + 1);
    // A short name gets its last part once more.
    const std::size_t lastPart = std::min(name.rfind('_'), name.size());
    return (name.substr(0, length) + name.substr(lastPart)).substr(0, length);
}

char zqsplitsc::moduleOf(const std::string& instrument) {
    if (text::isEqualNoCase(instrument, "QZRA")) return 'A';
    return text::isEqualNoCase(instrument, "QZRB") ? 'B' : '\0';
}

// Stem "x", module A, combination 4 and strict give "xA06_chu4_S_cl.evt".
std::string zqsplitsc::eventFileName(const std::string& stem, char module, int combination,
                                     bool isStrict) {
    return stem + module + "06_chu" + std::to_string(combination) + (isStrict ? "_S" : "_N") +
           "_cl.evt";
}
