/// More on files and their names, as vmqmisc/filenames.h has it.
#pragma once

#pragma GCC visibility push(default)
extern "C" {

/// What stands behind the last "_". It shares the buffer of GetFilenameExtension.
char* GetExtFilenameExt(const char* name, char* ext);
/// Ends a folder's name with a slash.
char* CheckPathName(char* dir);
/// Looks for the file as named, then in the folders of a list, parted by ":", ";" or blanks.
/// Returns 1 and the folder, with its slash, when it is there.
int FileExistsOnPath(const char* name, const char* dirlist, char* dir);

// Versions, into a buffer of at least 32 bytes.
void GetQWVMQDASVersion(char* buf);
void GetZOVTAQVersion(char* buf);
}
#pragma GCC visibility pop
