/*
 * Picks a table by name and keywords, going through the binary tables once from the first and
 * preferring a match at or after the current HDU.
 */
#include "calibrationtable.h"

#include <algorithm>
#include <stdexcept>

#include "libqorfits_1.0/selecttable.h"

void qormission::moveToTable(qorfits::FilePtr file, const std::string& extension,
                             const std::vector<std::pair<std::string, std::string>>& keywords) {
    const auto serves = [file](const auto& keyword) {
        const auto& [key, value] = keyword;
        return !qorfits::keywordExists(file, key) || qorfits::getKeyValStr(file, key) == value;
    };
    const int selected = qorfits::hduNumber(file);
    int match = 0;
    for (bool found = qorfits::firstHDU(file, qorfits::binaryTable); found && match < selected;
         found = qorfits::nextHDU(file, qorfits::binaryTable)) {
        const int number = qorfits::hduNumber(file);
        // The first match before the selected HDU is kept in case no later one turns up. With 3
        // selected and matches in 2 and 4, match becomes 2, then 4, which ends the loop.
        if ((match == 0 || number >= selected) && qorfits::keywordExists(file, "EXTNAME") &&
            qorfits::getKeyValStr(file, "EXTNAME") == extension &&
            std::ranges::all_of(keywords, serves))
            match = number;
    }
    // The scan has already tried to go on past the match, so it must move back.
    if (match != 0) return qorfits::move(file, match);
    std::string wanted;
    for (const auto& [key, value] : keywords) wanted += " " + value;
    throw std::runtime_error(qorfits::fileName(file) + " has no table " + extension + " for" +
                             wanted);
}
