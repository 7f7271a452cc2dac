/// Readers of response matrices, effective areas and spectra.
///
/// Files are open CFITSIO files, left on the extension that was read. Functions return 0 or a
/// CFITSIO status. Messages go through zovtaq_chat, at level 1 for what is missing and 5 for what
/// is read; CFITSIO's own errors go to the standard error stream. An extension's version of 0
/// stands for any. A text that is missing reads "UNKNOWN", unless said otherwise.
#pragma once

#include <fitsio.h>

#include <array>
#include <string>
#include <vector>

/// A response matrix as its file stores it. Energies (keV) have rows; a row's photons reach groups
/// of neighbouring channels: group g has GroupChannelCount[g] of them, from GroupFirstChannel[g]
/// on, with the values from MatrixValues[GroupFirstElement[g]] on.
struct RmfRecord {
    long NumberChannels = 0;
    long NumberEnergyRows = 0;
    long NumberTotalGroups = 0;
    long NumberTotalElements = 0;
    long FirstChannel = 1;  ///< its number in GroupFirstChannel
    long HasOrder = 0;      ///< 1 if GroupOrder is there

    std::vector<long> RowGroupCount, RowFirstGroup;
    std::vector<long> GroupFirstChannel, GroupChannelCount, GroupFirstElement, GroupOrder;
    std::vector<float> LowEnergy, HighEnergy;  ///< of each row
    std::vector<float> MatrixValues;
    std::vector<float> ChannelEmin, ChannelEmax;

    float AreaScaling = 1;
    float LowThreshold = 1;
    std::string EnergyUnit, MatrixUnit;
    std::string Chantype, RmfVersion, EbdVersion, Telescop, Instrume, Detnam, Filter, Hduclas3;
    std::string RmfExtname, EbdExtname;
};

struct ArfRecord {
    long NumberEnergyRows = 0;
    std::vector<float> LowEnergy, HighEnergy;  ///< keV
    std::vector<float> EffArea;                ///< cm2
    std::string ArfVersion, Telescop, Instrume, Detnam, Filter, ArfExtname;
};

/// A spectrum; the vectors hold one value a channel.
struct PhaRecord {
    long NumberChannels = 0;
    long FirstChannel = 1;
    std::vector<float> ChannelValues;  ///< counts, or counts/s where Hduclas3 is "RATE"
    std::vector<float> StatError, SysError;
    std::vector<int> Quality, Grouping, ChannelNumbers;
    std::vector<float> AreaScaling, BackScaling;
    float ExposureTime = 0;  ///< seconds
    float CorrectionScale = 1;
    int ChannelCount = 0;
    int PoissonErrors = 0;  ///< not 0: the counts tell their errors, StatError is 0
    std::string Hduclas3, Hduclas2;
    std::string Respfile, Ancrfile, Backfile, Corrfile;  ///< "NONE" if missing
    std::string Chantype, PhaVersion, Telescop, Instrume, Detnam, Filter, Datamode;
    std::array<std::string, 100> Xflt;  ///< of the keywords XFLT0000 to XFLT0099
};

// Values are those of CFITSIO's TSTRING (a buffer of at least FLEN_VALUE characters), TINT, TLONG
// and TFLOAT.

/// A keyword, or else the first element of the column of that name in the row (from 1; 0: only the
/// keyword), or else the default, with the status of what failed.
int C_SPII_read_key(fitsfile* file, int datatype, const char* keyname, long row, void* value,
                    const void* defaultValue);
/// Only the keyword.
int C_SPII_get_key(fitsfile* file, int datatype, const char* keyname, void* value,
                   const void* defaultValue);
/// n values: the keyword's for all, or else the cell's in the row: one for all, or one for each. An
/// n of 0 still receives the first.
int C_SPII_read_col(fitsfile* file, int datatype, const char* name, long row, long n, void* array);
/// From the first row.
int C_SPII_get_col(fitsfile* file, int datatype, const char* name, long n, void* array);

/// The matrix first, then the channels' energies, into the same record.
int C_SPII_load_matrix(fitsfile* file, int extensionVersion, RmfRecord* record);
int C_SPII_load_ebounds(fitsfile* file, int extensionVersion, RmfRecord* record);
int C_SPII_load_arf(fitsfile* file, int extensionVersion, ArfRecord* record);
/// Areas that aren't numbers become 0 at the table's ends: some files have none beyond the mirrors'
/// range. Returns the row, from 1 on, of one that is missing elsewhere, or 0.
long settleAreas(ArfRecord* record);

/// A spectrum for simulations: STAT_ERR, QUALITY, GROUPING, AREASCAL and BACKSCAL count with their
/// column's first row for all channels.
int C_SPII_load_pha(fitsfile* file, int extensionVersion, PhaRecord* record);
/// A spectrum for fits: these columns count channel by channel, and SYS_ERR may be a keyword.
int loadSpectrum(fitsfile* file, int extensionVersion, PhaRecord* record);
