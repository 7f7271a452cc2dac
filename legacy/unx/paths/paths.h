/// Paths from folder variables, unit numbers for text files, and today's date.
#pragma once

#include <optional>
#include <string>

namespace quvels {

/// Without the blanks at its end; empty where the variable isn't set. For this library alone.
std::string environmentValue(const std::string& name);

}  // namespace quvels

#pragma GCC visibility push(default)
namespace quvels {

/// The file in a folder of a device, which is an environment variable or else a folder of the root.
/// Without a file, the folder.
std::string pathOf(const std::string& device, const std::string& folder, const std::string& file);

/// A number that neither a text file nor a FITS file has. It isn't reserved: open the file before
/// asking for another.
std::optional<int> freeUnit();

}  // namespace quvels

extern "C" {

/// An environment variable's value and its length, 0 when it isn't set. A value that doesn't fit is
/// an error, and not returned.
void ctrlog_(const char* name, const int* nameLength, char* value, int* valueLength, int nameRoom,
             int valueRoom);
/// Puts device and folder in front of the file's name. status becomes 1 where the path doesn't fit;
/// file is left as it was then.
void cpthnm_(const char* device, const char* folder, char* file, int* status, int deviceLength,
             int folderLength, int fileRoom);
/// The same for a device behind a mark, as in "$QUIRN", whose variable may be in upper or lower
/// case, too. Ends the program where the path doesn't fit.
void cptend_(const char* disk, const char* folder, char* file, int diskLength, int folderLength,
             int fileRoom);
/// Does nothing here; on other systems it made a path's form that of the system.
void cconc_(char* path, int length);

/// freeUnit; -99 when there is none.
void cbrunzel_(int* unit);
/// Gives a number back, and complains when its text file is still open.
void cfrelun_(const int* unit);
/// Opens a text file: 1 an old one, 2 a new one, 3 either, 4 either at its end. status is 0 or the
/// system's error number.
void faopnw_(const int* unit, const char* name, const int* mode, const int* unused, int* status,
             int nameLength);

void gtdati_(int* day, int* month, int* year);
}
#pragma GCC visibility pop
