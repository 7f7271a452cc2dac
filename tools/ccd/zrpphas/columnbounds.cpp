/*
 * Reads the null value and legal range from a comma-separated text, through a table that ties each
 * position to its member.
 */
#include "columnbounds.h"

#include <sstream>

#include "libqorlog_1.0/report.h"
#include "parametervalues/numberlist.h"

using qorlog::fail;

namespace zrpphaslib {

ColumnBounds parseColumnBounds(const std::string& text) {
    ColumnBounds bounds;
    const struct {
        const char* name;
        // A reference, so the loop writes straight into bounds.
        short& value;
    } fields[] = {{"TNULL", bounds.tnull}, {"TLMIN", bounds.tlmin}, {"TLMAX", bounds.tlmax}};
    std::istringstream items(text);
    std::string item;
    for (const auto& [name, value] : fields) {
        if (!std::getline(items, item, ',')) break;
        const double number = parametervalues::entryOf("colbound", item);
        // Must precede the cast, which is undefined for a double beyond short.
        if (number < -32768 || number > 32767)
            fail(std::string(name) + " should be between -32768 and 32767");
        value = static_cast<short>(number);
    }
    return bounds;
}

}  // namespace zrpphaslib
