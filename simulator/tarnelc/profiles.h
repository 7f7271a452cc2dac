/// Tables of calibration that hold one column for each energy, and maybe off-axis angle: how a
/// telescope dims or spreads light. They come as text, as one FITS table or as one for each column.
///
///     EXTNAME = VIGNETTE / a comment
///     NAXIS1 = 3 / columns; TFIELDS takes precedence
///     NAXIS2 = 2 / rows
///     ENG1 = 1.5 / energy of the first column behind the axis
///     ENG2 = 6.4
///     END
///     0 1 1
///     10 0.7 0.6
#pragma once

#include <string>
#include <vector>

#include "libzwutils_2.7/inputfile.h"

namespace tarnelc {

struct Profiles {
    std::vector<double> axis;
    std::vector<double> energies;  ///< of each column, keV
    std::vector<double> angles;    ///< off-axis, of each column, arcmin
    std::vector<std::vector<double>> columns;

    long rowCount() const { return static_cast<long>(axis.size()); }
    long columnCount() const { return static_cast<long>(columns.size()) + 1; }
};

/// How one kind of file is written.
struct ProfileFormat {
    const char* extension;
    const char* axis;        ///< the axis column
    const char* unit;        ///< of the axis
    const char* value;       ///< other columns' names; several are numbered from 001 on
    const char* otherValue;  ///< another name that an only one may have
    bool hasAngles;          ///< OFF1, OFF2, ... or OFFAXIS beside the energies

    // What is said of a text without its sizes, without the extension, without the keywords of an
    // only column, and when the table has only one.
    const char *textError, *extensionError, *keywordError, *singleNote;
};

/// Throws a Failure, as the next ones do.
Profiles textProfiles(const std::vector<std::string>& lines, const ProfileFormat& format);

/// Reads the extension's only table. Without numbered energies (for files with angles: without
/// numbered angles) it has one column.
Profiles readTable(zwutils::InputFile& file, const ProfileFormat& format);
/// Reads several tables that follow each other.
Profiles readTables(zwutils::InputFile& file, const ProfileFormat& format, int count);

/// How many HDUs have one of the names.
struct HduCounts {
    int all = 0, tables = 0, images = 0, inFile = 0;
    int firstImage = 0;  ///< the number of the first one that is an image
};
HduCounts countHdus(zwutils::InputFile& file, const std::vector<std::string>& names);

/// Moves on, to an HDU that must have the name.
void moveToNext(zwutils::InputFile& file, const std::string& name);

/// Writes the listing output/NAME.
void writeDebugFile(const Profiles& profiles, const ProfileFormat& format, const std::string& name,
                    bool isSingleTable);

}  // namespace tarnelc
