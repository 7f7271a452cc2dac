/*
 * Fills an RmfRecord from a response matrix and from the table of its channels' energies. Each
 * step gives the sizes for the next: the rows tell how many groups they have, the groups how many
 * channels, and the channels how many matrix values a row's cell holds. One CFITSIO status runs
 * through these steps and stops them at the first error. C_SPII_load_ebounds works on the same
 * record after C_SPII_load_matrix, and checks the groups again because it may change the number of
 * channels.
 */
#include <cstdio>
#include <numeric>
#include <optional>

#include "fitscalls/fitscalls.h"
#include "fitscalls/unittexts.h"
#include "spectralfiles/reading.h"
#include "spectralfiles/spectralfiles.h"
#include "zwio.h"

using namespace spectralfiles;

namespace {

// A column whose cells begin with as many values as other columns tell.
class CellColumn {
public:
    CellColumn(fitsfile* file, const char* name, int* status)
        : file_(file), status_(status), column_(fitscalls::findColumn(file, name)) {
        // A column number of 0 means that there is none. An earlier error is kept, and the pointer
        // to the caller's status stays in use for later appends.
        if (*status == 0 && column_ == 0) *status = COL_NOT_FOUND;
    }

    template <typename T>
    void append(long row, long count, std::vector<T>& values) {
        using Value = std::conditional_t<std::is_same_v<T, long>, long long, T>;
        // A row without groups has a count of 0 and adds nothing.
        if (*status_ != 0 || count == 0) return;
        const auto cell = fitscalls::readCell<Value>(
            file_, column_, row, count, std::numeric_limits<Value>::quiet_NaN(), status_);
        // Counts come from the file and may be negative. They end in the same error as a cell that
        // is too short, which stops the callers' loops over the rows.
        if (count < 0) *status_ = BAD_ELEM_NUM;
        if (*status_ == BAD_ELEM_NUM)
            std::fprintf(stderr, "Row %ld has no %ld values in column %d\n", row, count, column_);
        values.insert(values.end(), cell.begin(), cell.end());
    }

private:
    fitsfile* file_;
    int* status_;
    int column_;
};

int moveToMatrix(fitsfile* file, int extensionVersion) {
    constexpr const char* longName = "SPECRESP MATRIX";
    const fitscalls::Quiet quiet;
    // Files may have one under each name.
    const bool isChosen = extensionVersion == 0 && isAt(file, longName);
    // When this search fails, moveTo brings the file back to where it was, so the search for the
    // long name starts from the same place and prefers the same version.
    if (!isChosen && moveTo(file, "MATRIX", extensionVersion) == 0) return 0;
    return moveTo(file, longName, extensionVersion);
}

// Files before the standard's first version name it differently.
std::string readVersion(fitsfile* file, const char* olderKeyword) {
    const std::string version = readFirstText(file, {"HDUVERS", "HDUVERS2"});
    if (version != "UNKNOWN") return version;
    // The older keyword only has to be there; its own text is dropped.
    return readText(file, olderKeyword) == "UNKNOWN" ? version : "1.0.0";
}

void readDescription(fitsfile* file, RmfRecord& record) {
    record.RmfExtname = readText(file, "EXTNAME");
    record.Hduclas3 = readText(file, "HDUCLAS3");
    record.Chantype = readText(file, "CHANTYPE");
    record.RmfVersion = readVersion(file, "RMFVERSN");
    readInstrument(file, record);
    record.Detnam = readText(file, "DETNAM");
    const float one = 1;
    // The status is ignored, since a missing keyword has already set the field to 1.
    C_SPII_get_key(file, TFLOAT, "EFFAREA", &record.AreaScaling, &one);
    C_SPII_get_key(file, TFLOAT, "LO_THRES", &record.LowThreshold, &one);
}

void readEnergies(fitsfile* file, RmfRecord& record, int* status) {
    const long rows = record.NumberEnergyRows;
    zovtaq_chat(5, "Allocating %ld for energy bins\n", rows);
    // The conversion affects later reads, so it has to come before the energy columns are read.
    convert(file, {"ENERG_LO", "ENERG_HI"}, "keV", status);
    readColumn(file, "ENERG_LO", rows, record.LowEnergy, status);
    if (*status == 0) record.EnergyUnit = readUnit(file, "ENERG_LO");
    // The values are in keV by now. A unit with the factor 1 keeps the file's spelling, others are
    // replaced to match the values.
    if (fitscalls::unitFactor(record.EnergyUnit, "keV") != 1) record.EnergyUnit = "keV";
    record.MatrixUnit = "";
    readColumn(file, "ENERG_HI", rows, record.HighEnergy, status);
    readColumn(file, "N_GRP", rows, record.RowGroupCount, status);
}

// The first group that reaches beyond the channels, or as many as there are.
size_t findOutside(const RmfRecord& record) {
    const long first = record.FirstChannel, end = first + record.NumberChannels;
    size_t group = 0;
    for (; group < record.GroupChannelCount.size(); ++group) {
        const long from = record.GroupFirstChannel[group], count = record.GroupChannelCount[group];
        // Comparing with end - count avoids the sum of two numbers from the file, which could
        // overflow. With 1024 channels from 1 on, end is 1025: a group from 1000 with 25 channels
        // fits, as 1000 is not above 1000, but one with 26 doesn't. Empty groups pass whatever
        // their first channel is, and negative counts fail.
        if (count < 0 || (count > 0 && (from < first || from > end - count))) break;
    }
    return group;
}

// The number that the table of the channels' energies gives the first one, if there is any. The
// file stays where it is.
std::optional<long long> firstBoundedChannel(fitsfile* file) {
    const fitscalls::Quiet quiet;
    int matrix = 0, status = 0;
    // The matrix's place is kept because the caller goes on reading its columns.
    fits_get_hdu_num(file, &matrix);
    std::vector<long long> first;
    if (moveTo(file, "EBOUNDS", 0) == 0)
        first = fitscalls::readCells<long long>(file, fitscalls::findColumn(file, "CHANNEL"), 1, 1,
                                                1, &status);
    // The way back has its own status: CFITSIO wouldn't move with the error of a failed read.
    int back = 0;
    fits_movabs_hdu(file, matrix, nullptr, &back);
    return status == 0 && !first.empty() ? std::optional(first.front()) : std::nullopt;
}

// Without a keyword the groups count like the table of energies, unless they don't fit in then.
void readFirstChannel(fitsfile* file, RmfRecord& record) {
    const int column = fitscalls::findColumn(file, "F_CHAN");
    // The keyword ends in the column's number, so it is TLMIN4 if F_CHAN is the fourth column. Its
    // value isn't tried against the groups here; checkGroups does that later.
    if (const auto first = fitscalls::readKey<long long>(file, "TLMIN" + std::to_string(column))) {
        record.FirstChannel = static_cast<long>(*first);
        zovtaq_chat(5, "TLMIN for F_CHAN column = %ld\n", record.FirstChannel);
        return;
    }
    record.FirstChannel = static_cast<long>(firstBoundedChannel(file).value_or(1));
    // findOutside uses the FirstChannel just set. If the energies' table starts at 0 with 1024
    // channels, it covers 0 to 1023; a group that reaches 1024 doesn't fit, and counting from 1 is
    // taken instead. If that doesn't fit either, checkGroups reports it.
    if (findOutside(record) < record.GroupChannelCount.size()) record.FirstChannel = 1;
    zovtaq_chat(5, "Failed to read TLMIN for F_CHAN column - setting FirstChannel to %ld\n",
                record.FirstChannel);
}

// One value for each group, row after row.
void readGroupColumn(fitsfile* file, const char* name, const RmfRecord& record,
                     std::vector<long>& values, int* status) {
    CellColumn column(file, name, status);
    values.clear();
    // CFITSIO counts rows from 1, the vectors from 0. A missing column has already set the status,
    // so the loop doesn't start and the values stay empty.
    for (long row = 0; row < record.NumberEnergyRows && *status == 0; ++row)
        column.append(row + 1, record.RowGroupCount[row], values);
}

// The totals that keywords tell are only believed where they are right.
void setTotal(const char* name, long sum, long& total) {
    if (total == 0) zovtaq_chat(5, "Setting %s to %ld\n", name, sum);
    total = sum;
}

void readGroups(fitsfile* file, RmfRecord& record, int* status) {
    record.RowFirstGroup.resize(record.RowGroupCount.size());
    // Each row's first group is the sum of the counts before it: counts of 2, 0 and 3 give 0, 2
    // and 2.
    std::exclusive_scan(record.RowGroupCount.begin(), record.RowGroupCount.end(),
                        record.RowFirstGroup.begin(), 0L);
    readGroupColumn(file, "F_CHAN", record, record.GroupFirstChannel, status);
    readGroupColumn(file, "N_CHAN", record, record.GroupChannelCount, status);
    // Both group columns must be complete before this, since findOutside goes through them side by
    // side.
    if (*status == 0) readFirstChannel(file, record);
    setTotal("NumberTotalGroups", static_cast<long>(record.GroupFirstChannel.size()),
             record.NumberTotalGroups);
}

void readElements(fitsfile* file, RmfRecord& record, int* status) {
    // checkGroups has to pass before this: a negative size would spoil the offsets and the total
    // that is reserved. Sizes of 3, 2 and 4 give the first elements 0, 3 and 5 and a total of 9.
    const std::vector<long>& sizes = record.GroupChannelCount;
    record.GroupFirstElement.resize(sizes.size());
    std::exclusive_scan(sizes.begin(), sizes.end(), record.GroupFirstElement.begin(), 0L);
    setTotal("NumberTotalElements", std::accumulate(sizes.begin(), sizes.end(), 0L),
             record.NumberTotalElements);
    convertAreas(file, "MATRIX", status);
    CellColumn column(file, "MATRIX", status);
    record.MatrixValues.clear();
    record.MatrixValues.reserve(record.NumberTotalElements);
    auto group = sizes.begin();
    for (long row = 0; row < record.NumberEnergyRows && *status == 0; ++row) {
        // The groups of a row lie next to each other, so group moves on by the row's count. With 2
        // groups and then 1, of sizes 3, 2 and 4, the first row reads 5 values and the second 4.
        const auto next = group + record.RowGroupCount[row];
        column.append(row + 1, std::accumulate(group, next, 0L), record.MatrixValues);
        group = next;
    }
}

void readOrders(fitsfile* file, RmfRecord& record) {
    const fitscalls::Quiet quiet;
    // The column is optional, so its status stays here and doesn't fail the matrix. Orders from a
    // read that broke off are dropped, so HasOrder and the vector agree.
    int status = 0;
    readGroupColumn(file, "ORDER", record, record.GroupOrder, &status);
    record.HasOrder = status == 0;
    if (status != 0) record.GroupOrder.clear();
}

// Callers add groups to arrays of all channels.
int checkGroups(const RmfRecord& record) {
    const size_t group = findOutside(record);
    if (group == record.GroupChannelCount.size()) return 0;
    std::fprintf(stderr, "The matrix has %ld channels from %ld on, outside of its %ld to %ld\n",
                 record.GroupChannelCount[group], record.GroupFirstChannel[group],
                 record.FirstChannel, record.FirstChannel + record.NumberChannels - 1);
    return BAD_ELEM_NUM;
}

int readMatrix(fitsfile* file, RmfRecord& record) {
    int status = 0;
    // The order matters: N_GRP is read with the energies and sizes the groups, and the groups must
    // be checked before their sizes are used for the elements.
    readEnergies(file, record, &status);
    if (status == 0) readGroups(file, record, &status);
    if (status == 0) status = checkGroups(record);
    if (status == 0) readElements(file, record, &status);
    if (status == 0) readOrders(file, record);
    return status;
}

}  // namespace

int C_SPII_load_matrix(fitsfile* file, int extensionVersion, RmfRecord* record) {
    int status = moveToMatrix(file, extensionVersion);
    if (status != 0) {
        zovtaq_chat(1, "***Cannot find MATRIX or SPECRESP MATRIX extension...\n");
        zovtaq_chat(1, "   FITS status = %d\n", status);
        return status;
    }
    zovtaq_chat(5, "Found MATRIX or SPECRESP MATRIX extension...\n");
    readDescription(file, *record);
    const long none = 0;
    status = C_SPII_get_key(file, TLONG, "DETCHANS", &record->NumberChannels, &none);
    if (status != 0) return status;
    status = C_SPII_get_key(file, TLONG, "NAXIS2", &record->NumberEnergyRows, &none);
    if (status != 0) return status;
    // Both totals may be missing. They are 0 then, and setTotal tells the sums that replace them.
    C_SPII_get_key(file, TLONG, "NUMGRP", &record->NumberTotalGroups, &none);
    C_SPII_get_key(file, TLONG, "NUMELT", &record->NumberTotalElements, &none);
    return reportStatus(withinMemory([&] { return readMatrix(file, *record); }));
}

int C_SPII_load_ebounds(fitsfile* file, int extensionVersion, RmfRecord* record) {
    int status = moveTo(file, "EBOUNDS", extensionVersion);
    zovtaq_chat(5, "Found EBOUNDS extension...\n");
    record->EbdExtname = readText(file, "EXTNAME");
    record->Chantype = readText(file, "CHANTYPE");
    record->EbdVersion = readVersion(file, "EBDVERSN");
    readInstrument(file, *record);
    // Without DETCHANS here the number from the matrix stays.
    const long channels = record->NumberChannels;
    C_SPII_get_key(file, TLONG, "DETCHANS", &record->NumberChannels, &channels);
    if (status != 0) return status;
    zovtaq_chat(5, "Allocating %ld for channels\n", record->NumberChannels);
    return reportStatus(withinMemory([&] {
        convert(file, {"E_MIN", "E_MAX"}, "keV", &status);
        readColumn(file, "E_MIN", record->NumberChannels, record->ChannelEmin, &status);
        readColumn(file, "E_MAX", record->NumberChannels, record->ChannelEmax, &status);
        // DETCHANS of this table may differ from the matrix's, so the groups are held against the
        // new number. A record without groups passes.
        return status == 0 ? checkGroups(*record) : status;
    }));
}
