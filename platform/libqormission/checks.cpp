/*
 * Checks that tools make on their inputs: the telescope's name, tables without rows and the status
 * bits of a row.
 */
#include <algorithm>
#include <stdexcept>

#include "qormission.h"

std::string qormission::getTELESCOPString() { return "QORVAN"; }

bool qormission::isValidTELESCOP(const std::string& telescope) {
    return telescope == getTELESCOPString();
}

void qormission::checkEmptyTable(qorfits::FilePtr file, const std::string& fileName) {
    if (qorfits::numRows(file) > 0) return;
    const bool isNamed = qorfits::keywordExists(file, "EXTNAME");
    throw std::runtime_error(fileName + ": the table " +
                             (isNamed ? qorfits::getKeyValStr(file, "EXTNAME") + " " : "") +
                             "has no rows");
}

bool procstatus::processRow(const char* bits) {
    static constexpr char clear[bitCount] = {};  // compared as whole words
    // Bits 0 to 20 and 22 to 31 must be zero bytes, not the character '0'; bit 21 is skipped, so a
    // row that is only out of order passes.
    return std::equal(bits, bits + outOfOrder, clear) &&
           std::equal(bits + outOfOrder + 1, bits + bitCount, clear);
}
