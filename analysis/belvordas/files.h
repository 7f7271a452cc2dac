/// Files and extensions, as the hard X-ray telescope's tools handle them. Functions with a result
/// return 0, or 1 after a message. HDUs count from 1, the primary one.
#pragma once

#pragma GCC visibility push(default)
extern "C" {

/// Appends a copy of an extension to another file.
int CopyHDUExt(const char* inName, const char* outName, const char* extName);
int GetHDUExtNum(const char* name, const char* extName, int* hduNumberOut);
/// Removes the rows whose TIME is in none of the good-time intervals.
int FilterTimesByGTI(const char* infile, const char* extname, const char* gtifile,
                     const char* gtiextname);

/// Also to another file system.
int RenameFile(const char* from, const char* to);
/// A link to the target's full path.
int CreateAbsSymbolicLink(const char* target, const char* link);
void RemoveTrailingSlash(char* path);

/// Into a buffer of at least 25 bytes.
void GetBeLVORDASVersion(char* buffer);
}
#pragma GCC visibility pop
