/*
 * Loads effective areas into an ArfRecord and spectra into a PhaRecord. Both kinds of spectrum go
 * through load, which finds the table, reads its keywords and then its channels. They differ in
 * the readQuantity function they hand to it, which tells whether a column counts with its first
 * row or channel by channel. The keywords must come first, as they give the number of channels
 * that sizes the vectors and tell whether errors are Poisson. ChannelTable brings columns shorter
 * than that number to full length.
 */
#include <algorithm>
#include <cmath>
#include <cstdio>

#include "fitscalls/fitscalls.h"
#include "spectralfiles/reading.h"
#include "spectralfiles/spectralfiles.h"
#include "zwio.h"

using namespace spectralfiles;

namespace {

int readArea(fitsfile* file, ArfRecord& record) {
    const long rows = record.NumberEnergyRows;
    int status = 0;
    // Conversions come before the reads, since they change what the columns give from then on.
    convert(file, {"ENERG_LO", "ENERG_HI"}, "keV", &status);
    convertAreas(file, "SPECRESP", &status);
    readColumn(file, "ENERG_LO", rows, record.LowEnergy, &status);
    readColumn(file, "ENERG_HI", rows, record.HighEnergy, &status);
    readColumn(file, "SPECRESP", rows, record.EffArea, &status);
    return status;
}

bool has(fitsfile* file, const std::string& keyword) {
    return fitscalls::readKey<std::string>(file, keyword).has_value();
}

std::string filterKeyword(int number) {
    char name[FLEN_KEYWORD];
    std::snprintf(name, sizeof name, "XFLT%04d", number);
    return name;
}

// Most files have none, so the second ten are only looked for behind a full first ten.
void readFilterKeywords(fitsfile* file, PhaRecord& record) {
    // XFLT0009 decides: without it the numbers 0 to 8 are looked for, with it those up to 99, the
    // last that Xflt has room for.
    const int last = has(file, filterKeyword(9)) ? 99 : 8;
    for (int number = 0; number <= last; ++number) {
        const std::string keyword = filterKeyword(number);
        // Asking first avoids readText's message about a missing keyword for each number, and
        // leaves the other entries as they are.
        if (has(file, keyword)) record.Xflt[number] = readText(file, keyword.c_str(), "");
    }
}

// Returns the status of the number of channels.
int readDescription(fitsfile* file, PhaRecord& record) {
    record.Chantype = readText(file, "CHANTYPE");
    record.PhaVersion = readFirstText(file, {"HDUVERS", "HDUVERS1"});
    readInstrument(file, record);
    record.Detnam = readText(file, "DETNAM");
    record.Datamode = readText(file, "DATAMODE");
    const long none = 0;
    const int status = C_SPII_get_key(file, TLONG, "DETCHANS", &record.NumberChannels, &none);
    // Without a number of channels nothing can be sized, so the rest isn't read.
    if (status != 0) return status;
    constexpr long most = 10'000'000;  // more is a broken header, and would take all memory
    // This bound also keeps the number within an int for ChannelCount. A count of 0 is allowed.
    if (record.NumberChannels < 0 || record.NumberChannels > most) return BAD_DIMEN;
    record.ChannelCount = static_cast<int>(record.NumberChannels);
    record.Hduclas2 = readText(file, "HDUCLAS2", "TOTAL");
    // This is provisional: readValues replaces it by the kind of column that it really reads.
    record.Hduclas3 = readText(file, "HDUCLAS3", "COUNT");
    record.Respfile = readText(file, "RESPFILE", "NONE");
    record.Ancrfile = readText(file, "ANCRFILE", "NONE");
    record.Backfile = readText(file, "BACKFILE", "NONE");
    record.Corrfile = readText(file, "CORRFILE", "NONE");
    const float one = 1, unknown = 0;
    const int no = 0;
    C_SPII_get_key(file, TFLOAT, "CORRSCAL", &record.CorrectionScale, &one);
    C_SPII_get_key(file, TFLOAT, "EXPOSURE", &record.ExposureTime, &unknown);
    C_SPII_get_key(file, TINT, "POISSERR", &record.PoissonErrors, &no);
    readFilterKeywords(file, record);
    return 0;
}

// The table's rows, one for each channel; a spectrum may leave out some at its end.
class ChannelTable {
public:
    /// The status is END_OF_FILE when the file has no room for the rows.
    ChannelTable(fitsfile* file, long channels, int* status) : file_(file), channels_(channels) {
        const auto rows = static_cast<long>(fitscalls::countRows(file, status));
        // Rows beyond the channels are ignored. With 4000 rows for 4096 channels, 4000 are read
        // and read fills the last 96 with its fallback.
        rows_ = std::min(rows, channels);
    }

    /// Values that the file doesn't have are the fallback. Without the column, the status is 0.
    template <typename T>
    int read(const char* name, T fallback, std::vector<T>& values) const {
        int status = 0;
        values.clear();
        if (fitscalls::findColumn(file_, name)) readColumn(file_, name, rows_, values, &status);
        // Whatever happened before, the vector has one value a channel afterwards. A missing
        // column gives the fallback for all of them; undefined cells inside the table stay as
        // readColumn gives them, NaN or 0.
        values.resize(channels_, fallback);
        return status;
    }

    /// From a keyword or, channel by channel, a column.
    template <typename T>
    void readQuantity(const char* name, T fallback, std::vector<T>& values) const {
        T common{};
        // The keyword goes before the column. What it leaves in common is used only if it was
        // read; otherwise the fallback goes to read.
        if (C_SPII_get_key(file_, datatypeOf<T>, name, &common, &fallback) == 0)
            values.assign(channels_, common);
        else
            read(name, fallback, values);
    }

    /// The same, where a column's first row counts for all.
    template <typename T>
    void readFirst(const char* name, const char* field, std::vector<T>& values) const {
        zovtaq_chat(5, "Allocating %ld for %s\n", channels_, field);
        values.assign(channels_, 0);
        // C_SPII_read_col uses the first element even for an n of 0, so an empty vector must not
        // be handed to it.
        if (channels_ > 0) C_SPII_get_col(file_, datatypeOf<T>, name, rows_, values.data());
    }

private:
    fitsfile* file_;
    long channels_;
    long rows_ = 0;
};

void readChannelNumbers(fitsfile* file, const ChannelTable& table, PhaRecord& record) {
    const int column = fitscalls::findColumn(file, "CHANNEL");
    const std::string keyword = "TLMIN" + std::to_string(column);
    record.FirstChannel =
        static_cast<long>(column ? fitscalls::readKey<long long>(file, keyword).value_or(1) : 1);
    // If the column is missing or can't be read, the numbers are counted on from FirstChannel
    // instead: from 0 on, three channels are 0, 1 and 2.
    if (column && table.read("CHANNEL", 0, record.ChannelNumbers) == 0) return;
    record.ChannelNumbers.resize(record.NumberChannels);
    for (long i = 0; i < record.NumberChannels; ++i)
        record.ChannelNumbers[i] = static_cast<int>(record.FirstChannel + i);
}

// Returns the status of the read, since zeros in place of counts would look like a spectrum.
int readValues(fitsfile* file, const ChannelTable& table, PhaRecord& record) {
    // COUNTS goes before RATE. The first column that is there decides, even if reading it fails,
    // and a successful read sets Hduclas3 whatever the keyword said.
    for (const auto& [column, kind] : {std::pair{"COUNTS", "COUNT"}, {"RATE", "RATE"}}) {
        if (!fitscalls::findColumn(file, column)) continue;
        const int status = table.read(column, 0.F, record.ChannelValues);
        if (status == 0) record.Hduclas3 = kind;
        return status;
    }
    std::printf("Input spectrum has no channels!\n");
    record.ChannelValues.assign(record.NumberChannels, 0);
    return 0;
}

// readQuantity gets the table, a keyword or column, its field's name, its value where the file has
// none, and the field.
template <typename ReadQuantity>
int readChannels(fitsfile* file, PhaRecord& record, const ReadQuantity& readQuantity) {
    int status = 0;
    const ChannelTable table(file, record.NumberChannels, &status);
    if (status != 0) return status;
    readChannelNumbers(file, table, record);
    // An error here doesn't stop the other columns from being read, so the vectors still get their
    // full length. The status is returned at the end.
    const int valueStatus = readValues(file, table, record);
    // StatError needs its zeros here because Poisson errors skip the read below.
    record.StatError.assign(record.NumberChannels, 0);
    if (!record.PoissonErrors) readQuantity(table, "STAT_ERR", "StatError", 0.F, record.StatError);
    zovtaq_chat(5, "Allocating %ld for SysError\n", record.NumberChannels);
    // Just the column is looked for; loadSpectrum adds the keyword afterwards.
    const int errorStatus = table.read("SYS_ERR", 0.F, record.SysError);
    readQuantity(table, "QUALITY", "Quality", 0, record.Quality);
    readQuantity(table, "GROUPING", "Grouping", 0, record.Grouping);
    readQuantity(table, "AREASCAL", "AreaScaling", 1.F, record.AreaScaling);
    readQuantity(table, "BACKSCAL", "BackScaling", 1.F, record.BackScaling);
    // An error in the values counts before one in SYS_ERR.
    return valueStatus ? valueStatus : errorStatus;
}

template <typename ReadQuantity>
int load(fitsfile* file, int extensionVersion, PhaRecord& record,
         const ReadQuantity& readQuantity) {
    // The file stays on this table, and the reads below rely on that.
    int status = moveTo(file, "SPECTRUM", extensionVersion);
    if (status != 0) {
        zovtaq_chat(1, "***Cannot find SPECTRUM extension...\n");
        return status;
    }
    zovtaq_chat(5, "Found SPECTRUM extension...\n");
    status = readDescription(file, record);
    if (status != 0) return status;
    // The vectors are sized from numbers in the file, so running out of memory becomes a status
    // here.
    return reportStatus(withinMemory([&] { return readChannels(file, record, readQuantity); }));
}

}  // namespace

int C_SPII_load_arf(fitsfile* file, int extensionVersion, ArfRecord* record) {
    int status = moveTo(file, "SPECRESP", extensionVersion);
    if (status != 0) {
        zovtaq_chat(1, "***Cannot find SPECRESP extension...\n");
        zovtaq_chat(1, "   FITS status = %d\n", status);
        return status;
    }
    zovtaq_chat(5, "Found SPECRESP extension...\n");
    record->ArfExtname = readText(file, "EXTNAME");
    record->ArfVersion = readFirstText(file, {"HDUVERS", "HDUVERS2"});
    readInstrument(file, *record);
    record->Detnam = readText(file, "DETNAM");
    const long none = 0;
    // NAXIS2 is the table's number of rows, one for each energy bin.
    status = C_SPII_get_key(file, TLONG, "NAXIS2", &record->NumberEnergyRows, &none);
    if (status != 0) return status;
    zovtaq_chat(5, "Allocating %ld for energy bins\n", record->NumberEnergyRows);
    return reportStatus(withinMemory([&] { return readArea(file, *record); }));
}

long settleAreas(ArfRecord* record) {
    std::vector<float>& areas = record->EffArea;
    // Missing areas are NaN, which readColumn puts in for undefined cells.
    const auto isThere = [](float area) { return !std::isnan(area); };
    const auto first = std::ranges::find_if(areas, isThere);
    // Without any number there are no ends to fill, so the first row is named as missing. An empty
    // table has nothing missing.
    if (first == areas.end()) return areas.empty() ? 0 : 1;
    const auto missing = std::find_if_not(first, areas.end(), isThere);
    // A number behind the gap means that the gap lies inside the range. Areas of 5, NaN and 7
    // return 2, the row counted from 1, and nothing is changed.
    if (std::any_of(missing, areas.end(), isThere)) return missing - areas.begin() + 1;
    // What is missing now lies at the ends: NaN, 5, 7 and NaN become 0, 5, 7 and 0.
    std::fill(areas.begin(), first, 0);
    std::fill(missing, areas.end(), 0);
    return 0;
}

int C_SPII_load_pha(fitsfile* file, int extensionVersion, PhaRecord* record) {
    return load(file, extensionVersion, *record,
                [](const ChannelTable& table, const char* name, const char* field, auto,
                   auto& values) { table.readFirst(name, field, values); });
}

int loadSpectrum(fitsfile* file, int extensionVersion, PhaRecord* record) {
    const int status =
        load(file, extensionVersion, *record,
             [](const ChannelTable& table, const char* name, const char*, auto fallback,
                auto& values) { table.readQuantity(name, fallback, values); });
    // A column has already been read channel by channel, so the keyword is looked for only without
    // it.
    if (status != 0 || fitscalls::findColumn(file, "SYS_ERR")) return status;
    // SysError has its full length of zeros from readChannels by now. The keyword's value replaces
    // them, and without the keyword they stay 0.
    const auto common = fitscalls::readKey<double>(file, "SYS_ERR").value_or(0);
    std::ranges::fill(record->SysError, static_cast<float>(common));
    return 0;
}
