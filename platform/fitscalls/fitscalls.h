/// How code that calls CFITSIO itself gets into a file and finds its way there. Calls with a status
/// do nothing when it isn't 0, and return it. Messages are the callers' own.
///
/// This is for reading some keywords or columns. Who goes through rows, or changes or copies a
/// table, takes qorfits.
///
/// A program opens its inputs with zwutils::InputFile or openInput (inputnames.h), which stand on
/// this: outputs then spare them, and find those that the run has made already.
#pragma once

#include <fitsio.h>

#include <functional>
#include <initializer_list>
#include <optional>
#include <span>
#include <string>
#include <string_view>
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

/// What a status means, for a call that has just failed. CFITSIO calls a full disk by several
/// names, a reading error among them; here it is always called so.
std::string statusText(int status);

// --- Names ---

/// A name as users give it: a file's, then perhaps an extension and filters in brackets. The file's
/// own name may have brackets, too.
struct Name {
    std::string path;
    std::string selection;  ///< from the first bracket behind the file's name on
};
bool isFile(const std::string& path);
/// The longest beginning that is a file, packed or not, counts as its name. Nothing where none is.
std::optional<Name> splitFile(const std::string& name,
                              const std::function<bool(const std::string&)>& isFileThere = isFile);
/// The same, also for a file that isn't there. Throws std::runtime_error for a name that CFITSIO
/// can't understand.
Name split(const std::string& name,
           const std::function<bool(const std::string&)>& isFileThere = isFile);
/// True when a selection leaves out parts of the file, or changes it.
bool isFiltered(const std::string& selection);
/// Whether CFITSIO would write a file where it reads one of that name: the one in parentheses of
/// "in.gz(notes.txt)", also in a name that a filter holds. Files from others may give such names,
/// so none is opened.
bool createsFile(const std::string& name);
/// The same for a filter, or a condition on rows.
bool filterCreatesFile(std::string_view filter);
/// Whether CFITSIO would ask a server for a file of that name, or the standard input; also for one
/// that a filter in it names.
bool leavesDisk(const std::string& name);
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
    /// Whether the text is another name than the file's own.
    bool isOther() const { return descriptor_ >= 0; }

private:
    int descriptor_ = -1;
    std::string text_;
};

// --- Files ---

/// An open file, closed with the object. Calls pass status on and look at it last.
struct File {
    fitsfile* handle = nullptr;
    int status = 0;

    File() = default;
    ~File() {
        int closed = 0;
        if (handle) fits_close_file(handle, &closed);
    }
    File(const File&) = delete;
    File& operator=(const File&) = delete;
};

/// Opens a file, for READONLY or READWRITE, at the HDU that its name selects, or else at the first.
/// One that is cut short isn't opened for writing, which would fill it up: END_OF_FILE.
int openNamed(const std::string& name, int mode, fitsfile** file, int* status);
/// The same, but without a selection at the first HDU that holds data: a table, whatever it is
/// called, or pixels.
int openData(const std::string& name, int mode, fitsfile** file, int* status);
/// The same, at the first HDU with pixels. A selected one must have them, too.
int openImage(const std::string& name, int mode, fitsfile** file, int* status);
/// For a name that has been split.
int openNamed(const Name& name, int mode, fitsfile** file, int* status);

/// Creates an empty file under just that name, brackets and all; ".gz" at its end packs it. A "!"
/// before the name allows to replace an old file. "-", "stdout" and names with a type, such as
/// "mem://", mean what CFITSIO takes them for.
int createNamed(const std::string& path, fitsfile** file, int* status);

/// For callers that know open files by unit numbers, of which the unit must be a free one.
int openUnit(int unit, const std::string& name, int mode, int* status);
int createUnit(int unit, const std::string& path, int* status);

// --- HDUs, which count from 1 ---

/// False behind the last HDU; one that can't be read is an error that names its number. Behind data
/// that are cut short, HDUs are lost, not absent: END_OF_FILE.
///
///     for (int hdu = 2; fitscalls::moveTo(file, hdu, &status); ++hdu) ...
///
/// A broken HDU thus only matters to those who go that far.
bool moveTo(fitsfile* file, int hdu, int* status);
/// To the first table of that name; a primary header called so doesn't count. BAD_HDU_NUM, and no
/// move, when there is none.
int moveToTable(fitsfile* file, const std::string& name, int* status);
/// Whether the current HDU has that EXTNAME or HDUNAME, in any case of letters.
bool isCalled(fitsfile* file, const std::string& name);
/// Moves to the first HDU that holds data. Without one it stays at the file's first.
int moveToData(fitsfile* file, int* status);

// --- Keywords of the current HDU ---

/// A text of any length, a number (int, long long, float, double) or a bool. Nothing when it is
/// missing or can't be read as such; then *reason, if asked for, is CFITSIO's status, otherwise 0.
/// Of a keyword that stands twice, the first one counts.
template <typename T>
std::optional<T> readKey(fitsfile* file, const std::string& name, int* reason = nullptr);
/// The same into a variable, which keeps its value when there is nothing.
template <typename T>
int readKey(fitsfile* file, const std::string& name, T& value, int* status) {
    if (*status) return *status;
    if (const auto found = readKey<T>(file, name, status)) value = *found;
    return *status;
}

/// A number that may also stand in two parts, as MJDREF in MJDREFI and MJDREFF, of which a missing
/// one is 0.
std::optional<double> readSplitKey(fitsfile* file, const std::string& name, int* reason = nullptr);

/// Copies a keyword as it stands, digits, comment and a text of any length, in place of one that is
/// called so there. KEY_NO_EXIST where it is missing.
int copyKey(fitsfile* from, const std::string& name, fitsfile* to, const std::string& newName,
            int* status);
/// Writes a number in place of an old one, with the fewest digits that read back as the same. A
/// null comment leaves the old one.
int updateKey(fitsfile* file, const std::string& name, double value, const char* comment,
              int* status);

/// Write a text of any length, updateText in place of an old one. A comment is cut where the text's
/// card ends; a null one leaves the old one. CFITSIO's functions for long texts let a comment go on
/// in a further card, so that programs that know no such cards read "TIME    &" for "TIME", and
/// delete a keyword that is to become empty.
int writeText(fitsfile* file, const char* name, const char* text, const char* comment, int* status);
int updateText(fitsfile* file, const char* name, const char* text, const char* comment,
               int* status);

/// Says that the sky coordinates are those of 2000, unless a keyword tells their equinox or frame:
/// image viewers else take them for those of 1950.
int addEquinox(fitsfile* file, int* status);

// --- The current table ---

/// The number of the first column whose name fits, whatever the case of letters; it may have
/// wildcards. 0 without one.
int findColumn(fitsfile* file, const std::string& name);

/// END_OF_FILE where the data aren't complete.
long long countRows(fitsfile* file, int* status);
/// Whether the data of the current HDU, image or table, are there to their end, and a heap lies
/// where it can. While a file may be written, rows can be missing because they aren't written yet.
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
/// So many numbers of one cell. BAD_ELEM_NUM where it holds fewer.
template <typename T>
std::vector<T> readCell(fitsfile* file, int column, long long row, long long count, T ifNull,
                        int* status);

/// Throws std::runtime_error, "FILE is packed; funpack unpacks it", for a table that fpack has
/// compressed: CFITSIO finds its columns, but not their values.
void requireUnpacked(fitsfile* table);

/// Rounds numbers that will be written to the current image, or to that column of the current
/// table, if it holds whole numbers without a scale: CFITSIO would cut them.
template <typename T>  // float or double
void roundForWriting(fitsfile* file, std::span<T> values, int column = 0);

struct Column {
    std::string name, format, unit;
};
/// Adds a binary table at the file's end.
int appendTable(fitsfile* file, const std::string& name, long long rows,
                const std::vector<Column>& columns, int* status);

// --- Units ---

/// As unitFactor for what a file says; place is where, as in "image.fits: CUNIT1". A warning tells
/// of a unit that can't be read. Throws std::runtime_error for another kind, as in "image.fits:
/// CUNIT1 must be in deg, not keV".
double requireFactor(const std::string& place, std::string_view given, std::string_view wanted);
/// What the values of a column, which must be there, are multiplied by to be in that unit. Times
/// without a TUNITn that can be read have TIMEUNIT. Warns and throws as requireFactor.
double columnFactor(fitsfile* table, const char* name, const char* unit);
/// From now on the columns of the current table give their values in that unit, whoever reads them,
/// until the file moves to another HDU. For files that are only read. Columns that aren't there are
/// passed over. Warns and throws as columnFactor.
void convertColumns(fitsfile* table, std::initializer_list<const char*> names, const char* unit);
/// Does the same unless the columns have that unit, or none.
void requireUnit(fitsfile* table, std::initializer_list<const char*> names, const char* unit);

}  // namespace fitscalls
