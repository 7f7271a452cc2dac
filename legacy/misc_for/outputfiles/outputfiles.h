/// New files of the older tools. They replace an old one only where its name has a leading "!", or
/// where the parameter clobber is true. All do nothing when status isn't 0.
#pragma once

#include <string>

#pragma GCC visibility push(default)
namespace quvels {

/// Whether an old file of that name may be replaced; takes the "!" off the name.
bool mayReplace(std::string& name);

}  // namespace quvels

extern "C" {

/// Opens a text file as faopnw_ does. Its mode 1, for old files, replaces nothing.
void faopen_(const int* unit, char* name, const int* mode, const int* recordLength, int* status,
             int nameLength);
/// Creates a FITS file.
void ffinit_(int* unit, char* name, int* status, int nameLength);
/// Deletes the file, if there is one. status is 2 for what isn't a plain file, and 3 for one that
/// can't be deleted.
void clobber_(const char* name, int* status, int nameLength);
}
#pragma GCC visibility pop
