/// How code that calls CFITSIO itself gets into a file and finds its way there. Calls with a status
/// do nothing when it isn't 0, and return it. Messages are the callers' own.
///
/// A program opens its inputs with zwutils::openInput (inputnames.h), which stands on this: outputs
/// then spare them, and find those that the run has made already.
#pragma once

#include <fitsio.h>

#include <functional>
#include <optional>
#include <string>
#include <vector>

namespace fitscalls {

/// While it lives, CFITSIO's messages are dropped.
class Quiet {
public:
    Quiet() { fits_write_errmark(); }
    ~Quiet() { fits_clear_errmark(); }
    Quiet(const Quiet&) = delete;
    Quiet& operator=(const Quiet&) = delete;
};

/// What a function with a status argument returns at once, 0 if it may begin. needed is a pointer
/// that it can't do without.
inline int refusal(const void* needed, int* status) {
    if (!status) return NULL_INPUT_PTR;
    if (*status == 0 && !needed) *status = NULL_INPUT_PTR;
    return *status;
}
inline int refusal(const void* needed, const void* alsoNeeded, int* status) {
    return refusal(needed ? alsoNeeded : nullptr, status);
}

// --- Names ---

/// A name as users give it: a file's, then perhaps an extension and filters in brackets. The file's
/// own name may have brackets, too.
struct Name {
    std::string path;
    std::string selection;  ///< from the first bracket behind the file's name on
};
bool isFile(const std::string& path);
/// The longest beginning that is a file counts as its name. Throws std::runtime_error for a name
/// that CFITSIO can't understand.
Name split(const std::string& name,
           const std::function<bool(const std::string&)>& isFileThere = isFile);
/// True when a selection leaves out parts of the file, or changes it.
bool isFiltered(const std::string& selection);
/// Whether there is a file of that name, packed or not. A selection doesn't count.
bool exists(const std::string& name);

/// A file's name for functions of CFITSIO that take no fitsfile, such as fits_read_rgnfile, and
/// would take brackets in it for a selection, or "~" for a user's home. Good while the object
/// lives.
class PlainName {
public:
    explicit PlainName(const std::string& path, int mode = READONLY);
    ~PlainName();
    PlainName(const PlainName&) = delete;
    PlainName& operator=(const PlainName&) = delete;

    const std::string& text() const { return text_; }
    /// Whether it is another one than the file's own.
    bool isOther() const { return descriptor_ >= 0; }

private:
    int descriptor_ = -1;
    std::string text_;
};

// --- Files ---

/// Opens a file, for READONLY or READWRITE, at the HDU that its name selects, or else at the first.
int openNamed(const std::string& name, int mode, fitsfile** file, int* status);
/// The same, but without a selection at the first HDU that holds data: a table, whatever it is
/// called, or pixels.
int openData(const std::string& name, int mode, fitsfile** file, int* status);
/// The same, at the first HDU with pixels. A selected one must have them, too.
int openImage(const std::string& name, int mode, fitsfile** file, int* status);
/// For a name that has been split.
int openNamed(const Name& name, int mode, fitsfile** file, int* status);

/// Creates an empty file under just that name, brackets and all; ".gz" at its end packs it. A "!"
/// before the name allows to replace an old file.
int createNamed(const std::string& path, fitsfile** file, int* status);

/// For callers that know open files by unit numbers, of which the unit must be a free one.
int openUnit(int unit, const std::string& name, int mode, int* status);
int createUnit(int unit, const std::string& path, int* status);

/// Moves to the first HDU that holds data. Without one it stays at the file's first.
int moveToData(fitsfile* file, int* status);

// --- Keywords of the current HDU ---

/// A text of any length, a number (int, long long, float, double) or a bool. Nothing when it is
/// missing or can't be read as such; then *reason, if asked for, is CFITSIO's status, otherwise 0.
template <typename T>
std::optional<T> readKey(fitsfile* file, const std::string& name, int* reason = nullptr);

/// A number that may also stand in two parts, as MJDREF in MJDREFI and MJDREFF, of which a missing
/// one is 0.
std::optional<double> readSplitKey(fitsfile* file, const std::string& name, int* reason = nullptr);

/// False when the times in two tables count from different dates (MJDREF and TIMEZERO, by more than
/// a second). A table that tells neither is trusted; where one has only TIMEZERO, that is compared.
bool haveSameEpoch(fitsfile* table, fitsfile* other);

/// Copies the keywords that say what times mean: their system, unit and zero point.
int copyTimeKeywords(fitsfile* from, fitsfile* to, int* status);

// --- The current table ---

/// The number of the first column whose name fits, whatever the case of letters; it may have
/// wildcards. 0 without one.
int findColumn(fitsfile* file, const std::string& name);

/// END_OF_FILE where the file is too short for what its header promises. It then can't be written
/// any more.
long long countRows(fitsfile* file, int* status);
/// Whether the data of the current HDU, image or table, are there to their end.
bool isComplete(fitsfile* file);

/// The first element of each row's cell: texts, int, long long, float or double. ifNull stands for
/// undefined ones. Fails with COL_NOT_FOUND, or END_OF_FILE where rows are missing, before it takes
/// memory for them.
template <typename T>
std::vector<T> readColumn(fitsfile* file, const std::string& name, T ifNull, int* status);
/// The same for some rows of a column that was found before; the first row is 1.
template <typename T>
std::vector<T> readCells(fitsfile* file, int column, long long firstRow, long long count, T ifNull,
                         int* status);

}  // namespace fitscalls
