#include "columnbounds.h"

#include <cstdlib>
#include <sstream>

#include "libqorlog_1.0/report.h"

using qorlog::fail;

namespace zrpphaslib {

ColumnBounds parseColumnBounds(const std::string& text) {
    ColumnBounds bounds;
    const struct {
        const char* name;
        short& value;
    } fields[] = {{"TNULL", bounds.tnull}, {"TLMIN", bounds.tlmin}, {"TLMAX", bounds.tlmax}};
    std::istringstream items(text);
    std::string item;
    for (const auto& [name, value] : fields) {
        if (!std::getline(items, item, ',')) break;
        const long long number = std::strtoll(item.c_str(), nullptr, 10);
        if (number < -32768 || number > 32767)
            fail(std::string(name) + " should be between -32768 and 32767");
        value = static_cast<short>(number);
    }
    return bounds;
}

}  // namespace zrpphaslib
