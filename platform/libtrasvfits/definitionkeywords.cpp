/*
 * Reads keywords of a header and checks their ranges, so that callers get usable values or an
 * exception. The checks build on each other: count and flip go through whole, and failed checks
 * end in fail, which puts the file's name before the message.
 */
#include "definitionkeywords.h"

#include <limits>
#include <stdexcept>

using trasvfits::DefinitionKeywords;

bool DefinitionKeywords::has(const std::string& key) const {
    return qorfits::keywordExists(file_, key);
}

std::string DefinitionKeywords::text(const std::string& key) const {
    return qorfits::getKeyValStr(file_, key);
}
std::string DefinitionKeywords::text(const std::string& key, const std::string& otherwise) const {
    return has(key) ? text(key) : otherwise;
}

double DefinitionKeywords::number(const std::string& key) const {
    return qorfits::getKeyValDbl(file_, key);
}
double DefinitionKeywords::number(const std::string& key, double otherwise) const {
    return has(key) ? number(key) : otherwise;
}

double DefinitionKeywords::positive(const std::string& key) const {
    const double value = number(key);
    // Negated so that NaN is refused along with 0 and negative values.
    if (!(value > 0)) fail(key + " must be positive, not " + std::to_string(value));
    return value;
}
double DefinitionKeywords::positive(const std::string& key, double otherwise) const {
    // The value to fall back on is for a missing keyword and isn't checked itself; a keyword that
    // is present but not positive still throws.
    return has(key) ? positive(key) : otherwise;
}

int DefinitionKeywords::whole(const std::string& key) const {
    const long long value = qorfits::getKeyValLLong(file_, key);
    // Half the range leaves room for sums.
    constexpr int limit = std::numeric_limits<int>::max() / 2;
    // The check is made on the long long, before narrowing. With a 32-bit int the limit is
    // 1073741823, and two such values add up to 2147483646, which still fits.
    if (value < -limit || value > limit) fail(key + " is out of range: " + std::to_string(value));
    return static_cast<int>(value);
}

int DefinitionKeywords::count(const std::string& key) const {
    // Going through whole applies the upper limit as well.
    const int value = whole(key);
    if (value < 1) fail(key + " must be at least 1, not " + std::to_string(value));
    return value;
}

int DefinitionKeywords::flip(const std::string& key) const {
    const int value = whole(key);
    if (value != 1 && value != -1) fail(key + " must be 1 or -1, not " + std::to_string(value));
    return value;
}
int DefinitionKeywords::flip(const std::string& key, int otherwise) const {
    return has(key) ? flip(key) : otherwise;
}

void DefinitionKeywords::fail(const std::string& problem) const {
    throw std::runtime_error(qorfits::fileName(file_) + ": " + problem);
}
