/*
 * Opens a response matrix file for reading and hands out its matrix one row at a time. openRMFFile
 * takes headers, channel range and energy grid from EBOUNDS, then the same from the matrix
 * extension, and last connects a router to the row variables inside the RMFData structure.
 * readMatrixRow goes to a table row, lets the router fill those variables and spreads the stored
 * groups over one value per channel. It moves to no extension itself, so the matrix extension has
 * to stay the current one between the calls.
 */
#include <limits>

#include "channelgroups.h"
#include "libqorfits_1.0/readtable.h"
#include "libqorlog_1.0/report.h"
#include "text/text.h"
#include "vosket.h"

using qorlog::fail;

namespace vosket {
namespace {

// The messages carry the name of openRMFFile, whichever helper finds something to tell.
void inform(const std::string& text) {
    qorlog::macro_info(3, "openRMFFile").prefix() << text << std::endl;
}

/// Whether an optional keyword can be read; its absence is told.
bool hasOptional(qorfits::FilePtr file, const std::string& key, const std::string& extension) {
    if (qorfits::keywordExists(file, key)) return true;
    inform(key + " keyword missing from " + extension + " extension; proceeding anyway");
    return false;
}

// Ties a keyword to the header member that takes its text, so that one table serves both
// extensions. With inEbounds false the keyword isn't even looked for in EBOUNDS. A required one is
// read without asking first whether it exists; an optional one that is missing is told and leaves
// its member as it was.
struct TextKeyword {
    const char* key;
    std::string RMFHeader::* value;
    bool inEbounds, required;
};
// DETNAM and HDUCLAS3 are looked for in the matrix extension alone: the first is optional there,
// the second required.
constexpr TextKeyword textKeywords[] = {
    {"TELESCOP", &RMFHeader::telescop, true, true},  {"INSTRUME", &RMFHeader::instrume, true, true},
    {"DETNAM", &RMFHeader::detnam, false, false},    {"FILTER", &RMFHeader::filter, true, false},
    {"CHANTYPE", &RMFHeader::chantype, true, true},  {"HDUCLASS", &RMFHeader::hduclass, true, true},
    {"HDUCLAS1", &RMFHeader::hduclas1, true, true},  {"HDUCLAS2", &RMFHeader::hduclas2, true, true},
    {"HDUCLAS3", &RMFHeader::hduclas3, false, true}, {"HDUVERS", &RMFHeader::hduvers, true, true},
    {"HDUVERS1", &RMFHeader::hduvers1, true, true},  {"HDUVERS2", &RMFHeader::hduvers2, true, true},
    {"RMFVERSN", &RMFHeader::rmfversn, true, false}, {"CCLS0001", &RMFHeader::ccls0001, true, true},
    {"CCNM0001", &RMFHeader::ccnm0001, true, true},  {"CDTP0001", &RMFHeader::cdtp0001, true, true},
    {"CVSD0001", &RMFHeader::cvsd0001, true, true},  {"CVST0001", &RMFHeader::cvst0001, true, true},
    {"CDES0001", &RMFHeader::cdes0001, true, true},
};

// Expects EBOUNDS to be the current extension. What isn't read from there, such as detnam,
// hduclas3, loThres, numgrp and numelt, keeps the value of a fresh RMFHeader.
RMFHeader readEboundsHeader(qorfits::FilePtr file) {
    RMFHeader header;
    for (const TextKeyword& text : textKeywords)
        if (text.inEbounds && (text.required || hasOptional(file, text.key, "EBOUNDS")))
            header.*text.value = qorfits::getKeyValStr(file, text.key);
    header.detchans = qorfits::getKeyValLLong(file, "DETCHANS");
    return header;
}

// The extension's name only serves the messages; the file must have been moved there before.
RMFHeader readMatrixHeader(qorfits::FilePtr file, const std::string& extension) {
    RMFHeader header;
    for (const TextKeyword& text : textKeywords)
        if (text.required || hasOptional(file, text.key, extension))
            header.*text.value = qorfits::getKeyValStr(file, text.key);
    header.loThres = qorfits::getKeyValDbl(file, "LO_THRES");
    header.detchans = qorfits::getKeyValLLong(file, "DETCHANS");
    // Both counts may be missing; openRMFFile then passes on the values of a fresh header as its
    // totals.
    if (hasOptional(file, "NUMGRP", extension))
        header.numgrp = qorfits::getKeyValLLong(file, "NUMGRP");
    if (hasOptional(file, "NUMELT", extension))
        header.numelt = qorfits::getKeyValLLong(file, "NUMELT");
    return header;
}

// Collects the values that writeHeader in the writer needs to write the same data again. They come
// from the matrix header, except for the description of EBOUNDS, which differs between the two
// extensions.
RMFOutputHeader outputHeader(const RMFHeader& matrix, const RMFHeader& ebounds) {
    return {.telescop = matrix.telescop,
            .instrume = matrix.instrume,
            .filter = matrix.filter,
            .detnam = matrix.detnam,
            .loThres = matrix.loThres,
            .chantype = matrix.chantype,
            .cvsd0001 = matrix.cvsd0001,
            .cvst0001 = matrix.cvst0001,
            .matrixCdes0001 = matrix.cdes0001,
            .eboundsCdes0001 = ebounds.cdes0001};
}

/// A range may lack one end, which then stays as it is.
void readRange(qorfits::FilePtr file, const std::string& column, long long& lowest,
               long long& highest) {
    // The key depends on the place of the column in the table: TLMIN for F_CHAN becomes TLMIN4
    // where F_CHAN is the fourth column. It is therefore formed anew for each file.
    const auto read = [&](const std::string& attribute, long long& value) {
        std::string key;
        qorfits::formColumnAttribute(file, attribute, column, key);
        if (qorfits::keywordExists(file, key)) value = qorfits::getKeyValLLong(file, key);
    };
    read("TLMIN", lowest);
    read("TLMAX", highest);
}

// The three run in parallel, with one entry for each row of the table.
struct EnergyGrid {
    std::vector<double> low, high, mid;
};

// The midpoints are computed, not read: the bounds 1 and 2 give 1.5. Both columns belong to the
// current table and so have equally many rows, which lets the index of low serve for high too.
EnergyGrid readGrid(qorfits::FilePtr file, const std::string& lowColumn,
                    const std::string& highColumn) {
    EnergyGrid grid{qorfits::readColumn<double>(file, lowColumn),
                    qorfits::readColumn<double>(file, highColumn),
                    {}};
    for (size_t i = 0; i < grid.low.size(); ++i)
        grid.mid.push_back(0.5 * (grid.low[i] + grid.high[i]));
    return grid;
}

// The number of channels is the number of rows in E_MIN, not the DETCHANS keyword, and the CHANNEL
// column itself isn't read.
void readEbounds(RMFData& rmf) {
    qorfits::move(rmf.file, "EBOUNDS");
    rmf.eboundsHeader = readEboundsHeader(rmf.file);
    readRange(rmf.file, "CHANNEL", rmf.channelMin, rmf.channelMax);
    rmf.channelEnergyUnit = qorfits::columnUnits(rmf.file, "E_MIN");
    EnergyGrid grid = readGrid(rmf.file, "E_MIN", "E_MAX");
    // The size has to be taken before the vector is moved away in the next line.
    rmf.numChannels = static_cast<long>(grid.low.size());
    rmf.channelLow = std::move(grid.low);
    rmf.channelHigh = std::move(grid.high);
    rmf.channelMid = std::move(grid.mid);
}

// Makes the matrix extension the current one, which bindMatrixRow and readMatrixRow rely on later.
void readMatrixBins(RMFData& rmf, const std::string& extension) {
    qorfits::move(rmf.file, extension);
    rmf.matrixHeader = readMatrixHeader(rmf.file, extension);
    // Without a range the channels count from 0.
    rmf.firstChannelMin = rmf.firstChannelMax = 0;
    readRange(rmf.file, "F_CHAN", rmf.firstChannelMin, rmf.firstChannelMax);
    rmf.energyUnit = qorfits::columnUnits(rmf.file, "ENERG_LO");
    // Files differ in how they spell the unit, so "kev" counts as well as "keV".
    rmf.energyUnitIsKeV = text::isEqualNoCase(rmf.energyUnit, "KEV");
    EnergyGrid grid = readGrid(rmf.file, "ENERG_LO", "ENERG_HI");
    rmf.numEnergies = static_cast<long>(grid.low.size());
    rmf.energyLow = std::move(grid.low);
    rmf.energyHigh = std::move(grid.high);
    rmf.energyMid = std::move(grid.mid);
}

/// For an undefined number of groups or channels, or the place of one: more than there can be.
const qorfits::NullMark tooMany = qorfits::ifNull(std::numeric_limits<int>::max());

// Connects F_CHAN or N_CHAN. A type above 0 means that the cells have a fixed length; this is told
// but no error, for such cells are read through the same call. For each row, length gets the
// number of entries in the cell, which may differ from N_GRP. A cell with more than MAX_NGRP
// entries has no room in values and is refused.
void bindGroups(RMFMatrixRowVars& row, const std::string& column, qorfits::FilePtr file,
                std::array<int, MAX_NGRP>& values, long long& length) {
    if (qorfits::columnType(file, column) > 0)
        inform(column + " column is " +
               (qorfits::columnRepeat(file, column) == 1 ? "scalar" : "fixed-length array") +
               "; proceeding anyway");
    row.router->connectVariableLengthArray(qorfits::readOnly, column, values.data(), length,
                                           tooMany, values.size());
}

// The router keeps the addresses of these variables and fills them at each readRow. The row must
// therefore stay where it is, and its matrix must have its final size before this call, since a
// later resize could move the elements.
void bindMatrixRow(RMFMatrixRowVars& row, qorfits::FilePtr file) {
    row.router->connectScalar(qorfits::readOnly, "ENERG_LO", row.energLo);
    row.router->connectScalar(qorfits::readOnly, "ENERG_HI", row.energHi);
    row.router->connectScalar(qorfits::readOnly, "N_GRP", row.nGrp, tooMany);
    bindGroups(row, "F_CHAN", file, row.fChan, row.fChanLength);
    bindGroups(row, "N_CHAN", file, row.nChan, row.nChanLength);
    row.router->connectVariableLengthArray(qorfits::readOnly, "MATRIX", row.matrix.data(),
                                           row.nElements, nullptr, row.matrix.size());
}

}  // namespace

// The structure must be idle, with neither a file nor a router. EBOUNDS is read first and the
// matrix extension second, because the latter has to be current when the router is connected and
// the rows are read.
void openRMFFile(RMFData* rmf, std::string fileName, std::string matrixExtension) {
    if (!rmf) fail("openRMFFile called with unallocated RMFData structure");
    if (rmf->file || rmf->row.router)
        fail("openRMFFile called with RMFData structure already in use");
    rmf->writeMode = false;
    qorfits::open(fileName, "", &rmf->file);
    readEbounds(*rmf);
    readMatrixBins(*rmf, matrixExtension);
    rmf->output = outputHeader(rmf->matrixHeader, rmf->eboundsHeader);
    rmf->totalGroups = rmf->matrixHeader.numgrp;
    rmf->totalElements = rmf->matrixHeader.numelt;
    // No row can have more elements than there are channels, so this size suffices. It needs
    // numChannels from EBOUNDS and must be set before the matrix is bound.
    rmf->row.matrix.assign(rmf->numChannels, 0);
    rmf->row.router = std::make_shared<qorfits::Router>(rmf->file);
    bindMatrixRow(rmf->row, rmf->file);
}

// Fills values with the row of one input energy bin. The caller provides exactly numChannels
// places, index counts from 0, and the rows may be asked for in any order.
void readMatrixRow(RMFData* rmf, double* values, int n, int index) {
    if (!rmf || !rmf->file) fail("readMatrixRow called with unallocated RMFData structure");
    if (n != rmf->numChannels)
        fail("Number of elements for output energy mesh does not match expected value");
    if (index < 0 || index >= rmf->numEnergies)
        fail("Row index " + std::to_string(index) + " is outside range 0 - " +
             std::to_string(rmf->numEnergies - 1));
    // Rows in FITS tables count from 1, so index 0 is row 1.
    qorfits::gotoRow(rmf->file, index + 1);
    qorfits::readRow(rmf->file);
    const RMFMatrixRowVars& row = rmf->row;
    // Both sides come from the same cells, once read as whole columns and once with the row, so an
    // exact comparison is right here. A difference means that the grid and the current table no
    // longer belong together.
    if (row.energLo != rmf->energyLow[index] || row.energHi != rmf->energyHigh[index])
        fail("ENERG_LO and ENERG_HI in MATRIX row out of sync with RMFData structure");
    // The first channel is subtracted from the stored numbers: if the channels count from 1, a
    // group that begins at channel 4 goes to values[3].
    if (!spreadGroups(row, rmf->firstChannelMin, values, n))
        fail("The channel groups in row " + std::to_string(index + 1) + " of the matrix in " +
             qorfits::fileName(rmf->file) + " don't fit its elements or the channels");
}

}  // namespace vosket
