/*
 * Creates a response matrix file and fills its tables from an RMFData structure. createRMFFile
 * adds both tables empty, and the two setters take the energy grids. writeEboundsHDU then writes
 * the channels in one go, whereas createMatrixHDU only prepares columns, keywords and router,
 * after which writeMatrixRow appends one row per call. The channel energies must be set before
 * either of these, and the MATRIX table must stay the current one until the last row is written.
 */
#include <numeric>

#include "channelgroups.h"
#include "libqorlog_1.0/report.h"
#include "outputcolumns/outputcolumns.h"
#include "vosket.h"

using outputcolumns::addColumns;
using qorlog::fail;

namespace vosket {
namespace {

// The default argument is evaluated where the function is called, so a failure is reported with
// the place in the public function and not with a line in here.
void requireWriting(const RMFData* rmf, const std::string& operation,
                    std::source_location where = std::source_location::current()) {
    if (!rmf) fail(operation + " called with unallocated RMFData structure", where);
    if (!rmf->writeMode)
        fail(operation + " called for RMF file that is open for reading only", where);
}

// These are the keywords that readRange looks for when the file is read again.
void setRange(qorfits::FilePtr file, const char* column, long long lowest, long long highest) {
    qorfits::setTLmin(file, column, lowest);
    qorfits::setTLmax(file, column, highest);
}

// Most texts are the same in both tables; isMatrix chooses the class, the versions and the
// description, and adds HDUCLAS3 and LO_THRES. NUMGRP and NUMELT aren't written here, as their
// values are known only after the last row.
void writeHeader(qorfits::FilePtr file, const RMFOutputHeader& values, bool isMatrix) {
    const std::string general = "Keyword information for Trebonu Software";
    const std::string obsolete = "Obsolete";
    const auto write = [&](const char* key, const std::string& value, const std::string& comment) {
        qorfits::writeKeyValStr(file, key, value, comment);
    };
    write("TELESCOP", values.telescop, "Telescope mission name");
    write("INSTRUME", values.instrume, "Instrument name");
    write("DETNAM", values.detnam, "Detector subsystem");
    write("FILTER", values.filter, "Filter name used");
    write("CHANTYPE", values.chantype, "Type of channels (PHA, PI etc)");
    write("HDUCLASS", "OGIP", "Format conforms to OGIP standards");
    write("HDUCLAS1", "RESPONSE", general);
    write("HDUCLAS2", isMatrix ? "RSP_MATRIX" : "EBOUNDS", general);
    if (isMatrix) write("HDUCLAS3", "REDIST", general);
    write("HDUVERS", isMatrix ? "1.3.0" : "1.2.0", general);
    write("HDUVERS1", "1.1.0", obsolete);
    write("HDUVERS2", "1.2.0", obsolete);
    write("RMFVERSN", "1992a", obsolete);
    if (isMatrix)
        qorfits::writeKeyValDbl(file, "LO_THRES", values.loThres,
                                "Lower probability density threshold for matrix");
    write("CCLS0001", "CPF", general);
    write("CCNM0001", isMatrix ? "MATRIX" : "EBOUNDS", general);
    write("CDTP0001", "DATA", general);
    write("CVSD0001", values.cvsd0001, general);
    write("CVST0001", values.cvst0001, general);
    write("CDES0001", isMatrix ? values.matrixCdes0001 : values.eboundsCdes0001, general);
}

// The router takes whatever the three variables hold at the moment of writeRow. The loop counter
// is itself the CHANNEL cell, so the channels are numbered from 0.
void writeChannels(const RMFData& rmf) {
    int channel = 0;
    double low = 0, high = 0;
    qorfits::Router row(rmf.file);
    row.connectScalar(qorfits::writeOnly, "CHANNEL", channel);
    row.connectScalar(qorfits::writeOnly, "E_MIN", low);
    row.connectScalar(qorfits::writeOnly, "E_MAX", high);
    for (; channel < rmf.numChannels; ++channel, qorfits::nextRow(rmf.file)) {
        low = rmf.channelLow[channel];
        high = rmf.channelHigh[channel];
        qorfits::writeRow(rmf.file);
    }
}

// While writing, both group columns take their length from nGrp, for each group has one entry in
// either. The reader instead keeps a length for each column, since the cells of a file may hold
// more entries than N_GRP says.
void bindMatrixRow(RMFMatrixRowVars& row, qorfits::FilePtr file) {
    row.router = std::make_shared<qorfits::Router>(file);
    row.router->connectScalar(qorfits::readWrite, "ENERG_LO", row.energLo);
    row.router->connectScalar(qorfits::readWrite, "ENERG_HI", row.energHi);
    row.router->connectScalar(qorfits::readWrite, "N_GRP", row.nGrp);
    row.router->connectVariableLengthArray(qorfits::readWrite, "F_CHAN", row.fChan.data(),
                                           row.nGrp);
    row.router->connectVariableLengthArray(qorfits::readWrite, "N_CHAN", row.nChan.data(),
                                           row.nGrp);
    row.router->connectVariableLengthArray(qorfits::readWrite, "MATRIX", row.matrix.data(),
                                           row.nElements);
}

// Compares the sum of the whole row with the sum of what the threshold left. With a threshold of
// 0.1 the row 1, 0.05, 0 keeps 1 of 1.05, and the ratio 1.05 is told. An empty row gives 0 / 0,
// which compares as false and stays silent. The stored elements must not be scaled yet, or the two
// sums couldn't be compared.
void warnOfLostPart(const double* values, int count, const RMFMatrixRowVars& row, int index) {
    const auto stored = row.matrix.begin();
    const double all = std::accumulate(values, values + count, 0.0);
    const double kept = std::accumulate(stored, stored + row.nElements, 0.0);
    if (all / kept > 1.000001)
        qorlog::macro_info(3, "writeMatrixRow").prefix()
            << "With this threshold, matrix is not normalized to one part in 10^6 for index "
            << index << " (row " << index + 1 << ")" << std::endl;
}

}  // namespace

// Accepts a structure without an open file, even one with contents from a copy. Dropping its old
// router makes writeMatrixRow refuse to work until createMatrixHDU has connected a new one.
void createRMFFile(RMFData* rmf, std::string fileName) {
    if (!rmf) fail("creatermffile called with unallocated RMFData structure");
    if (rmf->file) fail("createRMFFile called with RMFData structure that is already in use");
    rmf->writeMode = true;
    rmf->sharesFile = false;
    rmf->row.router.reset();
    qorfits::create(fileName, "", &rmf->file);
    // As both tables exist from the start, the later functions can move to theirs by name.
    qorfits::addEmptyTbl(rmf->file, "MATRIX");
    qorfits::addEmptyTbl(rmf->file, "EBOUNDS");
}

// Copies n values from each array, so the caller may reuse them. The new numEnergies limits the
// index in writeMatrixRow.
void setInputEnergies(RMFData* rmf, double* low, double* high, double* mid, int n) {
    requireWriting(rmf, "setInputEnergies");
    if (n < 1) fail("The number of input energy bins is less than one");
    rmf->energyLow.assign(low, low + n);
    rmf->energyHigh.assign(high, high + n);
    rmf->energyMid.assign(mid, mid + n);
    rmf->numEnergies = n;
}

// Must come before createMatrixHDU, which sizes the row buffer by numChannels. The midpoints stay
// in the structure; only the bounds go to the file.
void setChannelEnergies(RMFData* rmf, double* low, double* high, double* mid, int n) {
    requireWriting(rmf, "setChannelEnergies");
    if (n < 1) fail("The number of output energy channels is less than one");
    rmf->channelLow.assign(low, low + n);
    rmf->channelHigh.assign(high, high + n);
    rmf->channelMid.assign(mid, mid + n);
    rmf->numChannels = n;
}

void writeEboundsHDU(RMFData* rmf) {
    requireWriting(rmf, "writeEboundsHDU");
    constexpr int shortLimit = 32768;
    qorfits::move(rmf->file, "EBOUNDS");
    addColumns(rmf->file,
               {{"CHANNEL", rmf->numChannels > shortLimit ? "J" : "I", "Detector channel number"},
                {"E_MIN", "E", "Low energy bound", "keV"},
                {"E_MAX", "E", "High energy bound", "keV"}});
    setRange(rmf->file, "CHANNEL", rmf->channelMin, rmf->channelMax);
    writeChannels(*rmf);
    writeHeader(rmf->file, rmf->output, false);
}

void createMatrixHDU(RMFData* rmf) {
    requireWriting(rmf, "createMatrixHDU");
    qorfits::move(rmf->file, "MATRIX");
    // The P formats give the last three columns cells of variable length, so a row takes only the
    // space of its own groups. The order counts too: F_CHAN is the fourth column, and its range
    // goes to TLMIN4 and TLMAX4.
    addColumns(rmf->file, {{"ENERG_LO", "E", "Low energy bound", "keV"},
                           {"ENERG_HI", "E", "High energy bound", "keV"},
                           {"N_GRP", "I", "Number of channel subsets"},
                           {"F_CHAN", "PJ", "First channel in each subset"},
                           {"N_CHAN", "PJ", "Number chans in each subset"},
                           {"MATRIX", "PE", "(non-zero) Matrix elements"}});
    setRange(rmf->file, "F_CHAN", rmf->firstChannelMin, rmf->firstChannelMax);
    writeHeader(rmf->file, rmf->output, true);
    // The structure may still hold the totals of another file.
    rmf->totalGroups = rmf->totalElements = 0;
    // The buffer gets its full size before its address is given to the router; it must not be
    // resized afterwards.
    rmf->row.matrix.assign(rmf->numChannels, 0);
    bindMatrixRow(rmf->row, rmf->file);
}

// Compresses a row into groups and appends it to the table. The index chooses the energies but not
// the place in the table, so the rows have to be written in ascending order of index, or
// readMatrixRow will find other energies than it expects. The threshold applies to the values
// before scaling: 0, 0.5, 0.25, 0, 0.25 with threshold 0.1 and scale 2 is stored as 1, 0.5, 0.5 in
// two groups.
void writeMatrixRow(RMFData* rmf, double* values, int n, int index, double scale) {
    requireWriting(rmf, "writeMatrixRow");
    if (n != rmf->numChannels)
        fail("Number of elements for output energy mesh does not match expected value");
    RMFMatrixRowVars& row = rmf->row;
    if (!row.router) fail("writeMatrixRow called before createMatrixHDU");
    if (index < 0 || index >= rmf->numEnergies)
        fail("Row index " + std::to_string(index) + " is outside range 0 - " +
             std::to_string(rmf->numEnergies - 1));
    // This check comes before anything is written, so a row with too many groups leaves neither a
    // table row nor a change in the totals.
    if (!groupChannels(values, n, rmf->output.loThres, rmf->firstChannelMin, row))
        fail(
            "The number of escape peaks + 1 exceeds the MAX_NGRP variable in vosket, please "
            "increase the value of this variable");
    warnOfLostPart(values, n, row, index);

    // Only the first nElements belong to this row; what follows in the buffer is not written.
    for (long long i = 0; i < row.nElements; ++i) row.matrix[i] *= scale;
    row.energLo = rmf->energyLow[index];
    row.energHi = rmf->energyHigh[index];
    // One step beyond the last row is where a new row is appended, however many there are.
    qorfits::lastRow(rmf->file);
    qorfits::nextRow(rmf->file);
    qorfits::writeRow(rmf->file);
    rmf->totalGroups += row.nGrp;
    rmf->totalElements += row.nElements;
}

}  // namespace vosket
