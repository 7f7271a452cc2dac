/// Files and their names. Callers provide the buffers: a file name can have 32768 bytes, an
/// extension 4096. Where one may be null, the result lies in a buffer that the next call changes.
#pragma once

#pragma GCC visibility push(default)
extern "C" {

/// 1 when the file, or a folder, can be opened for reading.
int FileExists(const char* name);
/// Returns 0, or 1 unless the copy is complete. A file isn't copied onto itself.
int CopyFile(const char* from, const char* to);
/// Replaces a letter and the name of a list file behind it by the names in that file, parted by
/// blanks. The buffer has 32768 bytes; the program ends when they don't suffice.
void ReadInFileNamesFile(char* arg);

/// Cuts the name at its last dot, wherever that stands.
char* StripExtension(char* name);
/// What stands behind the last dot. ext may be null.
char* GetFilenameExtension(const char* name, char* ext);
/// Puts the suffix before the extension, and drops "gz" and "Z".
char* DeriveFileName(const char* name, char* out, const char* suffix);
/// Both outputs may be null; dir ends in a slash or is empty.
char* SplitFilePath(const char* path, char* dir, char* file);

/// The version of the older tools, as their parameter file tells; empty when it doesn't. The buffer
/// has at least 32 bytes.
void GetQUVELSVersion(char* buf);
}
#pragma GCC visibility pop
