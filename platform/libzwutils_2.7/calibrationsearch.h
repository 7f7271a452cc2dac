/// The search of the calibration database. It stands on text files, one entry a line, words
/// separated by blanks, "#" in front of a comment, names without regard to case:
///
/// - $QUIRNCONFIG, seven words: telescope, instrument; device, folder and name of the index file;
///   device and folder of the calibration files. A device is an environment variable that holds a
///   folder, such as QUIRN, or a folder. The first line for an instrument counts.
/// - $QUIRNALIAS, three words: telescope, another name of an instrument, its name in the two files
///   above and below. Without the variable there are no other names.
///
/// An index is a FITS file. Its first table has one row a calibration set:
///
///     TELESCOP, INSTRUME, DETNAM, FILTER, CODENAME   what the set is for; "-" fits everything
///     FILE, EXTENSION   name below the folder of calibration files; its HDU, 0 the primary one
///     VALIDFROM         UTC date, or date and time, as 2016-02-17T12:30:00
///     QUALITY           0 for a good set; others are never taken
///     BOUNDARY          conditions as in "ENERGY(0.5:10.0)keV;DATAMODE(WINDOW1,WINDOW2)"
#pragma once

#include <string>
#include <vector>

#pragma GCC visibility push(default)
namespace calibration {

/// "-" takes any.
struct Query {
    std::string fileType = "calibration";  ///< what messages call the file
    std::string instrument, codeName;
    std::string date = "now";      ///< as in DATE-OBS; "now", "-" and "" are this moment
    std::string expression = "-";  ///< as in "DATAMODE.eq.WINDOW1.and.CISTATUS.eq.0"
    std::string telescope = "QORVAN";
    std::string detector = "-", filter = "-";
};

/// For the observation in a file: its headers tell telescope, instrument and date.
Query queryFor(const std::string& infile, const std::string& codeName);

struct File {
    std::string path;
    long extension;
    /// Both, as in "gain.fits[2]".
    std::string name() const;
};

/// The good sets that are valid at the query's date and meet its expression, newest first, without
/// those that a newer one for the same conditions replaces, or one further down in the index from
/// the same moment on. Throws std::runtime_error when it can't search.
std::vector<File> find(const Query& query);

/// The first of them. That there is none is an error, too; the message repeats what was asked for.
File findBest(const Query& query);

/// The name of the file that a parameter's value stands for: the value itself or, for "QUIRN", that
/// of the best one with its extension.
std::string resolve(const std::string& value, const Query& query);

}  // namespace calibration
#pragma GCC visibility pop
