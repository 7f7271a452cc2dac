#include "calibrationtable.h"

#include <algorithm>
#include <stdexcept>

void qormission::moveToTable(qorfits::FilePtr file, const std::string& extension,
                             const std::vector<std::pair<std::string, std::string>>& keywords) {
    const auto serves = [file](const auto& keyword) {
        const auto& [key, value] = keyword;
        return !qorfits::keywordExists(file, key) || qorfits::getKeyValStr(file, key) == value;
    };
    for (bool found = qorfits::firstHDU(file, qorfits::binaryTable); found;
         found = qorfits::nextHDU(file, qorfits::binaryTable))
        if (qorfits::keywordExists(file, "EXTNAME") &&
            qorfits::getKeyValStr(file, "EXTNAME") == extension &&
            std::ranges::all_of(keywords, serves))
            return;
    std::string wanted;
    for (const auto& [key, value] : keywords) wanted += " " + value;
    throw std::runtime_error(qorfits::fileName(file) + " has no table " + extension + " for" +
                             wanted);
}
