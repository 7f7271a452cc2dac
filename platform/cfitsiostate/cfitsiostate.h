/// What CFITSIO knows about an open file but has no functions for. All of it depends on the inside
/// of its release, which nothing else in the suite may touch; the test tells whether another
/// release still behaves so.
///
/// Handles on one file share this state. It describes the HDU that was used last, by whichever of
/// them.
#pragma once

#include <fitsio.h>

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <span>
#include <string>

// CFITSIO exports these, but C++ can't include the header that declares them.
extern "C" int ffiblk(fitsfile* fits, long blocks, int behindData, int* status);
extern "C" int ffdblk(fitsfile* fits, long blocks, int* status);
extern "C" int ffpdfl(fitsfile* fits, int* status);
extern "C" int ffgbyt(fitsfile* fits, LONGLONG count, void* bytes, int* status);
extern "C" int ffseek(FITSfile* file, LONGLONG place);
extern "C" int ffread(FITSfile* file, long count, void* bytes, int* status);
extern "C" int ffimport_file(char* path, char** text, int* status);
extern "C" fitsfile* gFitsFiles[];

namespace cfitsiostate {

// The file

/// Gone with the last handle.
inline const char* fileName(const fitsfile* file) { return file->Fptr->filename; }
/// From now on CFITSIO takes it for that file, for one thing when it is opened once more.
inline void setFileName(fitsfile* file, const std::string& path) {
    std::free(file->Fptr->filename);
    file->Fptr->filename = ::strdup(path.c_str());
    file->Fptr->noextsyntax = 1;  // brackets belong to the name
}
/// Bytes without those that wait in CFITSIO's buffers; of a packed file, unpacked.
inline long long fileSize(const fitsfile* file) { return file->Fptr->filesize; }
/// The same with the bytes that wait.
inline long long finalFileSize(const fitsfile* file) { return file->Fptr->logfilesize; }
/// Reads bytes as they lie in the file, or wait in the buffers for it.
inline void readBytes(fitsfile* file, long long place, std::span<char> bytes, int* status) {
    constexpr int reportEnd = 0;
    ffmbyt(file, place, reportEnd, status);
    ffgbyt(file, std::ssize(bytes), bytes.data(), status);
}
/// The same for the part of a block with which a file may end: CFITSIO's buffers take only whole
/// ones.
inline void readLastBytes(fitsfile* file, long long place, std::span<char> bytes, int* status) {
    ffseek(file->Fptr, place);
    ffread(file->Fptr, std::ssize(bytes), bytes.data(), status);
    file->Fptr->io_pos = place + std::ssize(bytes);
    if (*status == END_OF_FILE) *status = 0;  // so it reports a single byte of filling
}
inline int handleCount(const fitsfile* file) { return file->Fptr->open_count; }

inline bool isWritable(const fitsfile* file) { return file->Fptr->writemode == READWRITE; }
/// CFITSIO then takes the table that it leaves for unchanged.
inline void keepFromWriting(fitsfile* file) { file->Fptr->writemode = READONLY; }
inline void letWriteAgain(fitsfile* file) { file->Fptr->writemode = READWRITE; }

// Filters

/// The text that "@" and the file's name stand for in a filter. Empty when it can't be read.
inline std::string readFilter(const std::string& path) {
    std::string name = path;
    char* read = nullptr;
    int status = 0;
    ffimport_file(name.data(), &read, &status);
    const std::string text = read ? read : "";
    std::free(read);
    return text;
}

// Unit numbers, by which older callers know open files

inline bool isFreeUnit(int unit) {
    constexpr int unitCount = 10000;
    // Units handed out by ftgiou_ hold a 1 until a file is opened on them.
    return unit > 0 && unit < unitCount && reinterpret_cast<std::size_t>(gFitsFiles[unit]) <= 1;
}
inline void setUnit(int unit, fitsfile* file) { gFitsFiles[unit] = file; }

// The HDU. It starts with its header and ends with a full block.

inline bool isLastHdu(const fitsfile* file) { return file->Fptr->lasthdu != 0; }
inline long long hduStart(const fitsfile* file) {
    return file->Fptr->headstart[file->Fptr->curhdu];
}
inline long long dataStart(const fitsfile* file) { return file->Fptr->datastart; }
inline long long hduEnd(const fitsfile* file) {
    return file->Fptr->headstart[file->Fptr->curhdu + 1];
}

/// Adds blocks at its end. What lies behind moves.
inline void addBlocks(fitsfile* file, long long blocks, int* status) {
    ffiblk(file, static_cast<long>(blocks), 1, status);
}
/// Removes the last ones, which bytesBehindRows must still count.
inline void removeBlocks(fitsfile* file, long long blocks, int* status) {
    ffdblk(file, static_cast<long>(blocks), status);
}
/// With zeros, behind the data.
inline void fillLastBlock(fitsfile* file, int* status) { ffpdfl(file, status); }

// The table. Only fits_set_hdustruc brings its header up to these numbers.

inline long long rowLength(const fitsfile* table) { return table->Fptr->rowlength; }
inline long long storedRows(const fitsfile* table) { return table->Fptr->numrows; }
/// tdatatype is negative for lists, and tnull is noNull without TNULL.
inline std::span<const tcolumn> columns(const fitsfile* table) {
    return {table->Fptr->tableptr, static_cast<std::size_t>(table->Fptr->tfield)};
}
constexpr long long noNull = 1234554321;

/// How many bytes behind the start of the first row the heap begins.
inline long long heapStart(const fitsfile* table) { return table->Fptr->heapstart; }
/// The heap with the gap that may lie before it.
inline long long bytesBehindRows(const fitsfile* table) { return table->Fptr->heapsize; }
inline void setBytesBehindRows(fitsfile* table, long long bytes) { table->Fptr->heapsize = bytes; }

/// Holds what broken numbers multiply to.
__extension__ typedef __int128 Size;

/// The bytes of all rows, or of an image.
inline Size mainDataSize(const fitsfile* file) {
    if (file->Fptr->hdutype == IMAGE_HDU) return heapStart(file);
    return static_cast<Size>(storedRows(file)) * rowLength(file);
}
/// The bytes of the heap without the gap before it.
inline long long heapSize(const fitsfile* table) {
    return static_cast<long long>(
        std::max<Size>(0, mainDataSize(table) + bytesBehindRows(table) - heapStart(table)));
}
/// Where the data end by their header.
inline Size dataEnd(const fitsfile* file) {
    return dataStart(file) + mainDataSize(file) + bytesBehindRows(file);
}

}  // namespace cfitsiostate
