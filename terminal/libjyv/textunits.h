/// Text files by unit number, as the older programs know them; one table for the process.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#pragma GCC visibility push(default)
namespace jyv {

enum class Mode {
    old,      ///< must exist; reading starts at its beginning
    fresh,    ///< must not exist
    unknown,  ///< an existing file, or else a new one
    append,   ///< the same, at its end
    scratch,  ///< a file without a name, which is gone when it is closed
};

/// 0, or the system's error number. A file that the unit had open is closed first. A file that may
/// only be read opens in the mode old.
int open(int unit, const std::string& name, Mode mode);
/// Nothing at the end of the file, and when the unit isn't open.
std::optional<std::string> readLine(int unit);
/// The line becomes the last one of the file. The first one that a unit loses, on a full disk or
/// because no file is open, is an error message.
void writeLine(int unit, std::string_view line);
bool isOpen(int unit);
/// As it was opened; empty when it isn't open.
std::string nameOf(int unit);
void close(int unit, bool deleteIt = false);
void rewind(int unit);
void goToEnd(int unit);

/// A free unit number from 49 down to 10; -1 when there is none. One whose file is still open isn't
/// free.
int take();
/// Others than 10 to 49 are ignored.
void giveBack(int unit);

}  // namespace jyv
#pragma GCC visibility pop
