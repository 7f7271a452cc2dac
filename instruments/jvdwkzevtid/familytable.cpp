/*
 * Opens a calibration file at the right table and refuses one for another family or without rows,
 * so that the loaders can read on without checking again.
 */
#include "familytable.h"
#include "libqorfits_1.0/selecttable.h"
#include "text/text.h"

#include <stdexcept>

namespace jvdwkzevtid {

FamilyTable::FamilyTable(const std::string& name, const std::string& family)
    : qorfits::OpenFile(name) {
    // The base class has opened the file by now. If a check throws, the base is still destroyed,
    // though this class's destructor doesn't run.
    const qorfits::FilePtr file = *this;
    qorfits::selectTable(file);
    const std::string instrument = qorfits::getKeyValStr(file, "INSTRUME");
    if (!text::isEqualNoCase(instrument, family))
        throw std::runtime_error(name + " is for INSTRUME " + instrument + ", not " + family);
    if (qorfits::numRows(file) == 0) throw std::runtime_error(name + ": the table has no rows");
}

// For one digit only: 5 gives LAYER05, but 10 would give LAYER010.
std::string keywordName(const std::string& stem, int number) {
    return stem + "0" + std::to_string(number);
}

}  // namespace jvdwkzevtid
