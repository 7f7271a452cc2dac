/// What the value of an input parameter stands for.
#pragma once

#include <fitsio.h>

#include <string>
#include <vector>

#pragma GCC visibility push(default)

namespace zwutils {

/// The file on disk that a name stands for, without extension and filters.
std::string inputPath(const std::string& name);
/// What a name says behind the file's: an extension, filters.
std::string inputSelection(const std::string& name);
/// True when filters in a name leave out parts of the file, or change it.
bool isFiltered(const std::string& name);
/// An output's name without an extension at its end; brackets within it stay.
std::string outputPath(const std::string& name);

/// Opens a FITS file for reading, as fits_open_file does, at the HDU that its name selects. But the
/// file's own name may have brackets in it, an output of this run is found before it has its name,
/// and the run's later outputs spare the file. Returns the status.
int openInput(const std::string& name, fitsfile** file, int* status);

/// "@name" stands for the names in the file so called, one a line; other texts for the names they
/// hold, separated by commas or blanks. Throws std::runtime_error for a list that can't be read.
std::vector<std::string> expandFileList(const std::string& value);

}  // namespace zwutils

#pragma GCC visibility pop
