/// Redistribution-matrix files in the OGIP convention: the table MATRIX, one row for each bin of
/// input energies with its response as groups of channels, and the table EBOUNDS, the energies of
/// the detector's channels.
///
/// Writing: fill output and the channel numbers of an RMFData; then createRMFFile,
/// setInputEnergies, setChannelEnergies, writeEboundsHDU, createMatrixHDU, writeMatrixRow for each
/// bin in turn, and closeRMFFile. Reading: openRMFFile, readMatrixRow in any order, closeRMFFile.
/// Failures are std::runtime_error.
#pragma once

#include <array>
#include <memory>
#include <string>
#include <vector>

#include "qorfits.h"

#pragma GCC visibility push(default)
namespace vosket {

/// The groups of channels that a row can have.
inline constexpr int MAX_NGRP = 40;

/// Names of the error numbers that programs around response files use.
inline constexpr const char* errorNames[] = {"OK",
                                             "NoSuchFile",
                                             "NoData",
                                             "NoChannelData",
                                             "NoStatError",
                                             "CannotCreate",
                                             "NoEnergLo",
                                             "NoEnergHi",
                                             "NoSpecresp",
                                             "NoEboundsExt",
                                             "NoEmin",
                                             "NoEmax",
                                             "NoMatrixExt",
                                             "NoNgrp",
                                             "NoFchan",
                                             "NoNchan",
                                             "NoMatrix",
                                             "CannotCreateMatrixExt",
                                             "CannotCreateEboundsExt",
                                             "InconsistentGrouping",
                                             "InconsistentEnergies",
                                             "InconsistentChannels",
                                             "InconsistentUnits",
                                             "UnknownXUnits",
                                             "UnknownYUnits",
                                             "InconsistentNumelt",
                                             "InconsistentNumgrp"};

/// The row of MATRIX that is read or written.
struct RMFMatrixRowVars {
    double energLo = 0, energHi = 0;
    long long nGrp = 0;
    long long nElements = 0;            ///< of matrix, over all groups
    std::array<int, MAX_NGRP> fChan{};  ///< first channel of each group, as the file numbers them
    std::array<int, MAX_NGRP> nChan{};  ///< number of channels of each group
    std::vector<double> matrix;         ///< has room for every channel
    std::shared_ptr<qorfits::Router> router;

    // How many elements the row's cells hold; more than nGrp in a table with cells of fixed length.
    long long fChanLength = 0, nChanLength = 0;
};

/// Keyword values as read. EBOUNDS has no detnam, hduclas3, loThres, numgrp and numelt.
struct RMFHeader {
    std::string telescop, instrume, detnam, filter, chantype;
    std::string hduclass, hduclas1, hduclas2, hduclas3, hduvers, hduvers1, hduvers2, rmfversn;
    double loThres = 0;
    std::string ccls0001, ccnm0001, cdtp0001, cvsd0001, cvst0001, cdes0001;
    long detchans = 0, numgrp = 0, numelt = 0;
};

/// Keyword values to write.
struct RMFOutputHeader {
    std::string telescop, instrume, filter, detnam;
    double loThres = 0;  ///< smaller elements of the matrix are left out
    std::string chantype, cvsd0001, cvst0001;
    std::string matrixCdes0001, eboundsCdes0001;
};

/// The state of one response file. It can be used again after closeRMFFile.
struct RMFData {
    RMFData() = default;
    RMFData(const RMFData&) = delete;
    /// Closes a file that is still open, but without the counts that closeRMFFile adds.
    ~RMFData();

    qorfits::FilePtr file = nullptr;
    bool sharesFile = false;  ///< the file is that of the record which this one was copied from
    bool writeMode = false;

    // Lower bounds, upper bounds and centres.
    long numEnergies = 0;
    std::vector<double> energyLow, energyHigh, energyMid;
    long numChannels = 0;
    std::vector<double> channelLow, channelHigh, channelMid;

    long totalGroups = 0, totalElements = 0;

    RMFHeader matrixHeader, eboundsHeader;
    RMFOutputHeader output;

    /// The declared range of CHANNEL in EBOUNDS, which itself always counts from 0.
    long long channelMin = 0, channelMax = 0;
    /// The range of F_CHAN in MATRIX, which counts from the first of them.
    long long firstChannelMin = 0, firstChannelMax = 0;
    std::string channelEnergyUnit, energyUnit;  ///< as read
    bool energyUnitIsKeV = false;

    RMFMatrixRowVars row;

private:
    RMFData& operator=(const RMFData&) = default;
    friend void copyRMFData(RMFData* destination, RMFData* source);
};

// --- Writing ---

/// Makes the file with its two tables, still empty.
void createRMFFile(RMFData* rmf, std::string fileName);
// The record keeps copies of the n values in each array, in keV.
void setInputEnergies(RMFData* rmf, double* low, double* high, double* mid, int n);
void setChannelEnergies(RMFData* rmf, double* low, double* high, double* mid, int n);
void writeEboundsHDU(RMFData* rmf);
void createMatrixHDU(RMFData* rmf);
/// Appends the response of input bin index, from 0; values has one for each of the n channels.
/// Groups of channels begin above the output's loThres and end below it; the others are left out.
/// What is kept is multiplied by scale.
void writeMatrixRow(RMFData* rmf, double* values, int n, int index, double scale);

// --- Reading ---

/// matrixExtension is the name of the table that holds the matrix.
void openRMFFile(RMFData* rmf, std::string fileName, std::string matrixExtension);
/// Fills values with the response of input bin index, from 0, in each of the n channels.
void readMatrixRow(RMFData* rmf, double* values, int n, int index);

/// Completes a written file and releases all arrays. Header values and counts stay.
void closeRMFFile(RMFData* rmf);

/// The copy can write a file like the source's: set file to null and writeMode to true, then begin
/// with createRMFFile. Until then it shares the source's file, which the source alone closes.
void copyRMFData(RMFData* destination, RMFData* source);
void copyRMFMatrixRowVars(RMFMatrixRowVars* destination, RMFMatrixRowVars* source);

// --- Model responses: each sets all of row to 0, then fills channels first to last, from 0 ---

/// The channel that holds an energy, or the nearest one.
void energy2Chan(double energy, double firstEnergy, double width, int numChannels, int& channel);
/// The density of a normal distribution. Adds the values to sum.
void gaussianPeak(double centre, int first, int last, int numChannels, double fwhm,
                  double* channelEnergy, double* row, double& sum);
/// Falls towards lower energies, by a factor e for each step of scale. Leaves sum alone.
void exponentialShoulder(double referenceEnergy, int first, int last, int numChannels, double scale,
                         double* channelEnergy, double* row, double& sum);
/// 1 in each channel. Adds the number of channels to sum.
void continuumPeak(double energy, int first, int last, int numChannels, double* channelEnergy,
                   double* row, double& sum);

}  // namespace vosket
#pragma GCC visibility pop
