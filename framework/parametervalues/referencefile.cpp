/*
 * Replaces the word REFDATA by a path below the folder in ZEMP_DATA and passes other values
 * through unchanged, blanks included.
 */
#include "referencefile.h"

#include <cstdlib>

#include "libqorlog_1.0/report.h"
#include "text/text.h"

using qorlog::fail;

std::string parametervalues::findReferenceFile(const std::string& value, const std::string& name) {
    if (!text::isEqualNoCase(value, "REFDATA")) return value;
    const char* const folder = std::getenv("ZEMP_DATA");
    if (!folder) fail("Use of REFDATA requires ZEMP_DATA environment variable");
    return std::string(folder) + "/" + name;
}
