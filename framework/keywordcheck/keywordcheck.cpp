#include "keywordcheck.h"

#include <algorithm>

#include "libqorlog_1.0/report.h"

std::string requireKeyword(qorfits::FilePtr file, const std::string& keyword,
                           const std::vector<std::string>& legal, const std::string& place,
                           std::source_location where) {
    const std::string value = qorfits::getKeyValStr(file, keyword);
    if (std::ranges::find(legal, value) == legal.end())
        fail(keyword + " keyword in " + place + " should be " + alternatives(legal) + ", not " +
                 value,
             where);
    return value;
}

std::string alternatives(const std::vector<std::string>& names) {
    std::string text = names.front();
    for (std::size_t i = 1; i < names.size(); ++i) {
        text += names.size() > 2 ? ", " : " ";
        if (i + 1 == names.size()) text += "or ";
        text += names[i];
    }
    return text;
}
