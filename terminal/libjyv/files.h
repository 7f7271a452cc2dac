/// Names of files as the older programs give them.
#pragma once

#include <string>

namespace jyv {

/// The value of an environment variable; empty when it isn't set.
std::string environmentValue(const std::string& name);

/// A path below the folder that an environment variable names, given behind a mark as in "$ZOVTAQ".
std::string pathBelow(const std::string& markedVariable, const std::string& folder,
                      const std::string& file);

/// A name of three words, folder variable, folder and file, as the path that it means; any other as
/// it is.
std::string translatedName(const std::string& name);

/// Gives a name without an extension this one, in lower case; behind a point it replaces the
/// name's.
std::string withExtension(const std::string& name, const std::string& extension);

/// Opens a unit on a name that a user gave, which becomes the full one. status is that of an open
/// statement; a "+" before the name, or an "E" in the access, continues the file. Asks before a new
/// file replaces one. 0, the system's error number, or -1 when nobody answered.
int openByName(int unit, std::string& name, const std::string& status, std::string access);

}  // namespace jyv
