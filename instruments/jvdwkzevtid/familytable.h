#pragma once

#include <string>

#include "libqorfits_1.0/openfile.h"

namespace jvdwkzevtid {

/// A calibration file open at the table that its name selects, or at the first one, which must be
/// for the family and have rows.
class FamilyTable : public qorfits::OpenFile {
public:
    FamilyTable(const std::string& file, const std::string& family);
};

/// The number behind keywords such as LAYER01.
std::string keywordName(const std::string& stem, int number);

}  // namespace jvdwkzevtid
