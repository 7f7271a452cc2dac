#pragma once

#include <string>

namespace zqsplitsc {

/// The first part of output files' names: stemout, or if that is "DEFAULT" the first 13 letters of
/// the source's name.
std::string stemFor(const std::string& source, const std::string& stemout);

/// The module's letter, by its instrument; 0 for another instrument.
char moduleOf(const std::string& instrument);

/// An output event file's name, without its folder.
std::string eventFileName(const std::string& stem, char module, int combination, bool isStrict);

}  // namespace zqsplitsc
