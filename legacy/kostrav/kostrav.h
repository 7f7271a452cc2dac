/// Records, calibration and sensitivity of an archived gamma-ray telescope, for its older tools.
///
/// Arguments go by address; texts are padded with blanks, and their lengths follow by value behind
/// all other arguments. A function that gives a text gets the room for it first. Units that the
/// library opens are files of its own: only the numbers of FITS units are the FITS library's.
#pragma once

#pragma GCC visibility push(default)

/// A file of records while it is open.
struct UnitControlBlock;

extern "C" {

/// The name of the routine that was called last.
extern char id_[80];

// --- Files of records: fixed (F, or FB with several in a block), variable (V, VB) or undefined
// (U) lengths. A status is one of those whose texts ftio_errmsg_ writes. Units are 1 to 150; a
// negative number stands for the same unit. ---

/// mode 1 reads, 3 reads and writes, all others write; writing doesn't shorten an old file. A unit
/// that is still open is closed first. tape other than 0 opens no file.
int fopen_(const int* mode, const int* unit, const char* name, const int* tape, const char* format,
           const int* blockSize, const int* recordLength, int nameLength, int formatLength);
/// The next record. With a negative unit only its length comes out. At the end of the file the
/// status is 1 for F and U, 10 for V.
int fread_(char* record, const int* unit, int* length);
/// length counts for V and U.
int fwrite_(const char* record, const int* unit, const int* length);
int rewind_(const int* unit);
/// -1 when the system fails to close the file.
int fclose_(const int* unit);

// A block between the file and the unit's buffer.

int read_fbdisk(UnitControlBlock* unit);
int read_vbdisk(UnitControlBlock* unit);
int read_udisk(UnitControlBlock* unit);
int write_fbudisk(UnitControlBlock* unit);
int write_vbdisk(UnitControlBlock* unit);

// A record between the unit's buffer and the caller's. A null pointer skips one.

int read_frec(UnitControlBlock* unit, char* record, int* length);
int read_vrec(UnitControlBlock* unit, char* record, int* length);
int write_frec(UnitControlBlock* unit, const char* record);
int write_vrec(UnitControlBlock* unit, const char* record, int length);

// The same with numbers from a list of free ones. A number stays taken until ftio_close_, also when
// its file couldn't be opened.

void free_ftiounit_(int* unit, int* status);
void ftio_open_(const int* mode, const char* name, const int* tape, const char* format,
                const int* blockSize, const int* recordLength, int* unit, int* status,
                int nameLength, int formatLength);
/// Of a record longer than the buffer, as much as fits comes out, and the status is 1.
void ftio_read_(const int* unit, const int* bufferLength, char* buffer, int* length, int* status);
void ftio_write_(const int* unit, const int* length, const char* record, int* status);
void ftio_rewind_(const int* unit, int* status);
void ftio_close_(const int* unit, int* status);

void ftio_errmsg_(const int* status);
void ftn_errmsg_(const int* status);

/// The highest number from 99 to 7 without an open text file; see textunits.h. Without one the
/// process ends.
int newunit_();
/// Tapes are gone: these do nothing.
void topen_();
void tclose_();
void tread_();
void twrite_();

// --- Calibration files ---

/// Converts a FITS file into the plain values that senstv2_ reads. A blank calname is replaced by
/// the name that the file tells, which has no "/" and doesn't begin with a ".". Whatever fails ends
/// the process with a message.
void fits2cal_(const char* version, const char* fitsName, char* calName, int versionLength,
               int fitsNameLength, int calNameLength);
// The two steps of it, for a sensitive area and for the other files. They only work inside it.
void fits2sar_(int* recordLength, const char* machine, const int* verbose, const int* count,
               int machineLength);
void fits2oth_(int* recordLength, const char* machine, const int* verbose, const int* count,
               float* reals, int* integers, int machineLength);

/// match is 1 when the values are equal as far as both lists have some.
void cmpare_(const short* a, const int* countA, const short* b, const int* countB, int* match);
/// The version of the calibration that the catalogue of a folder tells for a selection. found is 0;
/// 1 for one that suits all but the wall's type (value 7); 99 when only another kind of file suits;
/// 2 when none does. The last two leave the suffix as it was.
void ctalog_(const char* folder, const int* kind, const short* selection, const int* count,
             char* suffix, int* found, int folderLength, int suffixLength);
/// The names of the sensitive-area and the energy-dispersion file for a selection, and both their
/// versions as the suffix. status is 1 when one is missing, whose name stays as it was.
void senstv1_(const char* folder, const int* parameter, const int* level, const short* typeMode,
              const int* wallDistance, const int* unused, const int* tasc, char* suffix,
              char* names, int* status, const int* caltbl, int folderLength, int suffixLength,
              int nameLength);

/// Time and pointing of a viewing period. Without pointing only the times come out. status is 1 for
/// a period that isn't in the table, or that of the FITS library.
void readtable(const char* folder, const int* period, float* start, float* stop, float* xRa,
               float* xDec, float* zRa, float* zDec, const int* pointing, int* status);
void readtable_(char* folder, const int* period, float* start, float* stop, float* xRa, float* xDec,
                float* zRa, float* zDec, const int* pointing, int* status, int folderLength);
/// Ten factors. They stay as they were for a period that isn't in the table.
void ReadScaleFactors(const char* folder, const int* period, float* factors, int* status);
void read_scale_factors_(char* folder, const int* period, float* factors, int* status,
                         int folderLength);

// --- Sensitivity, for up to ten intervals of measured energy, each with the index gamma of the
// source's spectrum there. Energies are in MeV. ---

/// The integral of energy^(power - 1).
float intgrl_(const float* energy, const float* power);
/// The energy where a bound's ratio comes to the lower edge of its bin; highest for the first bin.
float enxt_(const int* bin, const float* bound, const float* highest);
/// The integral of exp(-energy / 36000) energy^power.
float extrp_(const float* from, const float* to, const float* power);
/// What the products of sensitive areas and energy dispersions count: weights and crossWeights have
/// 10 x 20 x 76 elements, integrals one an interval. Intervals that don't fit give NaN.
void weight_(float* weights, float* crossWeights, const float* intervals, const int* count,
             const float* gamma, float* integrals, const float* grid, const int* gridCount);
/// The sensitivity for each interval, type mode (74), inclination (9) and azimuth (16, or 3 for a
/// caltbl up to 4). status is 1 when a calibration file can't be opened, 2 for intervals that can't
/// be used and 3 when the calibration can't be read.
void senstv2_(const char* folder, const char* prefix, const float* intervals, const int* count,
              const float* gamma, const char* suffix, float* sensitivity, float* integrals,
              int* status, const int* caltbl, const char* names, int folderLength, int prefixLength,
              int suffixLength, int nameLength);

void intrpl_(float* y, const float* x, const float* x1, const float* x2, const float* y1,
             const float* y2);
/// Folds a direction into the first eighth of azimuth, and the type mode with it.
void map_(const float* theta, const float* phi, const int* code, float* foldedTheta,
          float* foldedPhi, int* foldedCode);
/// The sensitivities for a direction in degrees; NaN for a type mode that the table doesn't hold.
void senstv3_(const int* count, const int* code, const float* theta, const float* phi,
              const float* sensitivity, float* values, const int* caltbl);
/// Puts three values at equal distances on their best straight line.
void fitazi_(float* values);
/// Smooths small inclinations over three azimuths: by their mean (1) or a line (0), of logarithms.
/// Values that have none stay.
void smooth_(const int* mode, float* sensitivity, const int* intervals, const int* modes,
             const int* inclinations);

// --- Dates. A truncated Julian day is MJD - 40000; times are milliseconds. ---

/// status is 1 for a date and 2 for a time that doesn't exist; nothing else comes out then. Years
/// that 4 divides are leap years here.
void grdtjd_(int* day, int* milliseconds, const int* year, const int* month, const int* dayOfMonth,
             const int* hour, const int* minute, const int* second, const int* millisecond,
             int* status);
/// status is 1 for a time outside the day.
void tjdgrd_(const int* day, const int* milliseconds, int* year, int* month, int* dayOfMonth,
             int* hour, int* minute, int* second, int* millisecond, int* status);
/// Both as one number of days.
double convrt_(const int* day, const int* milliseconds);
/// "yyyy-mm-dd" from a text such as "1999:365"; blank for one that is no date.
void ddmmyy_(char* result, int resultLength, const char* date, int dateLength);
/// "hh:mm:ss.mmm" from a number of seconds, whose last three digits are decimals if it has no
/// point.
void hhmmss_(char* result, int resultLength, const char* seconds, int secondsLength);
/// Today's day, month and year.
void gidate_(int* date);

// --- Files, keywords and bytes ---

/// Empties a name that stands for no file: one that begins with "-" or a blank, or is "none".
/// Deletes an existing file, with noquery 0 only if the user agrees; otherwise status becomes 1.
void FileExists(char* name, const int* noquery, int* status);
void fileexists_(char* name, const int* noquery, int* status, int nameLength);
/// In bytes; -1 when it can't be known.
int file_size_(const char* name, int nameLength);
/// status is 0 or the system's error number, which zhq_unlink_ doesn't report.
void remove_(const char* name, int* status, int nameLength);
void zhq_unlink_(const char* name, int* status);
/// The values of two parameters.
void getfilenames_(const char* name1, const char* name2, char* value1, char* value2, int* status,
                   int name1Length, int name2Length, int value1Length, int value2Length);

/// Puts the result of a function of a text keyword's value into a keyword of another file. Values
/// have 68 characters.
void chcard_(const int* from, const char* fromKey, const int* to, const char* toKey,
             void (*change)(char* result, int resultLength, const char* value, int valueLength),
             const char* comment, int* status, int fromKeyLength, int toKeyLength, int changeLength,
             int commentLength);
/// Copies a keyword with its comment.
void xferkey_(const int* from, const char* fromKey, const int* to, const char* toKey, int* status,
              int fromKeyLength, int toKeyLength);
/// The name of a path's file; without its extension where keepExtension is 0.
void fname_(char* result, int resultLength, const char* path, const int* keepExtension,
            int pathLength);

void bcopy_(const void* from, void* to, const int* count);
/// Positions count from 1. Bytes that are moved onto each other to the right repeat the first ones.
void kmvc_(char* to, const int* toPosition, const char* from, const int* fromPosition,
           const int* count);
/// 0 for equal bytes; 1 when a's first different one is lower than b's, 2 when it is higher.
int kclc_(const char* a, const int* aPosition, const char* b, const int* bPosition,
          const int* count);
/// To ASCII with a negative direction, to EBCDIC with others. left counts bytes without a code.
void aecon_(const int* direction, unsigned char* bytes, const int* count, int* left);
/// Turns round the bytes of each number of so many.
void refl_(char* bytes, const int* size, const int* total);
void sunlinux_(char* record, const int* fieldCount, const int* sizes);
}
#pragma GCC visibility pop
