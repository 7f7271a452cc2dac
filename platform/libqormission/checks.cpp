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
    const auto isZero = [](char bit) { return bit == 0; };
    return std::all_of(bits, bits + outOfOrder, isZero) &&
           std::all_of(bits + outOfOrder + 1, bits + bitCount, isZero);
}
