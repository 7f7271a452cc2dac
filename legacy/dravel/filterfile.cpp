/*
 * Writes the FILTER table: a row for each FilterRow, with the housekeeping values it refers to by
 * row number. The columns are laid out first, then variables are bound to them through a Router,
 * and each row is written by filling those variables. The header comes last, partly from the data
 * already read and partly copied from the input file, which is opened again for it.
 */
#include "filterfile.h"

#include <fitsio.h>

#include <algorithm>
#include <cmath>
#include <filesystem>
#include <iomanip>

#include "fitscalls/fitscalls.h"
#include "qorfits.h"
#include "taskrun/taskrun.h"

using taskrun::tell;

namespace dravel {
namespace {

// One output column and how to get its value from a row. The function is a plain pointer, so the
// lambdas can't capture anything. An empty unit or description is not written.
struct FilterColumn {
    const char *name, *format, *unit, *description;
    double (*value)(const FilterRow&);
};

// Columns are created in this order, after TIME, which is handled apart. Names must differ, as the
// Router binds by name. All values pass as double, also for the 1E and 1J columns. A row without a
// liveShare gets 0 as its LIVETIME.
constexpr FilterColumn columns[] = {
    {"FIELD_ANGLE", "1D", "deg", "From pointing to the magnetic field",
     [](const FilterRow& row) { return row.pointingToField; }},
    {"L_VALUE", "1D", "", "McIlwain L", [](const FilterRow& row) { return row.lValue; }},
    {"ZENITH_ANGLE", "1D", "deg", "From pointing to the satellite's zenith",
     [](const FilterRow& row) { return row.pointingToZenith; }},
    {"A_ZENITH_ANGLE", "1D", "deg", "From direction A to the zenith",
     [](const FilterRow& row) { return row.aToZenith; }},
    {"B_ANGLE", "1D", "deg", "From pointing to direction B",
     [](const FilterRow& row) { return row.pointingToB; }},
    {"A_ANGLE", "1D", "deg", "From pointing to direction A",
     [](const FilterRow& row) { return row.pointingToA; }},
    {"SAT_LON", "1E", "deg", "Geographic longitude",
     [](const FilterRow& row) { return row.longitude; }},
    {"SAT_LAT", "1E", "deg", "Geographic latitude",
     [](const FilterRow& row) { return row.latitude; }},
    {"MOTION_ANGLE", "1D", "deg", "From pointing to the way of flight",
     [](const FilterRow& row) { return row.pointingToMotion; }},
    {"SAT_RA", "1D", "deg", "Right ascension of the zenith",
     [](const FilterRow& row) { return row.satelliteRa; }},
    {"SAT_DEC", "1D", "deg", "Declination of the zenith",
     [](const FilterRow& row) { return row.satelliteDec; }},
    {"SPARE1", "1D", "", "Always 0", [](const FilterRow&) { return 0.; }},
    {"SPARE2", "1D", "", "Always 0", [](const FilterRow&) { return 0.; }},
    {"SPARE3", "1J", "", "Always 0", [](const FilterRow&) { return 0.; }},
    {"RA", "1D", "deg", "Pointing", [](const FilterRow& row) { return row.ra; }},
    {"DEC", "1D", "deg", "Pointing", [](const FilterRow& row) { return row.dec; }},
    {"RATE1", "1D", "count/s", "First event rate", [](const FilterRow& row) { return row.first; }},
    {"RATE4", "1D", "count/s", "Fourth event rate",
     [](const FilterRow& row) { return row.fourth; }},
    {"RATE3", "1D", "count/s", "Third event rate", [](const FilterRow& row) { return row.third; }},
    {"SA_RATE", "1D", "count/s", "", [](const FilterRow& row) { return row.sa; }},
    {"RATE4_COPY", "1D", "count/s", "Fourth event rate again",
     [](const FilterRow& row) { return row.fourth; }},
    {"A1AL_MV", "1D", "count/s", "", [](const FilterRow& row) { return row.a1al; }},
    {"A1_AH", "1D", "count/s", "", [](const FilterRow& row) { return row.a1ah; }},
    {"RATE_RATIO", "1D", "", "Second to third event rate, negative",
     [](const FilterRow& row) { return row.ratio; }},
    {"LIVETIME", "1E", "", "Share of the time without dead time",
     [](const FilterRow& row) { return row.liveShare.value_or(0); }},
};

// TELESCOP, INSTRUME, DETNAM and the reference day are not here because writeKeywords takes them
// from the data. IRAFNAME is copied but then replaced there.
constexpr const char* copiedKeywords[] = {
    "OBS_MODE", "IRAFNAME", "ZERODATE", "ZEROTIME", "RDF_VERS", "RDF_DATE", "PROC_SYS", "PROCDATE",
    "REVISION", "FILTER",   "OBJECT",   "RA_NOM",   "DEC_NOM",  "ROLL_NOM", "EQUINOX",  "OBS_ID",
    "ROR_NUM",  "OBSERVER", "SETUPID",  "DATE-OBS", "TIME-OBS", "DATE_END", "TIME_END", "MJD-OBS",
    "SCSEQBEG", "SCSEQEND", "NUM_OBIS", "LIVETIME", "DTCOR",    "ONTIME"};

/// Whatever can't be copied is told, and left out.
void copyKeywords(const std::string& infile, qorfits::FilePtr output) {
    qorfits::FilePtr input = nullptr;
    qorfits::open(infile, "", &input);
    qorfits::move(input, 2);
    for (const char* const keyword : copiedKeywords) {
        // A fresh status for each keyword keeps one failure from spoiling the copies after it.
        int status = 0;
        if (fitscalls::copyKey(qorfits::cfitsio(input), keyword, qorfits::cfitsio(output), keyword,
                               &status))
            tell(1, "Error copying ", std::left, std::setw(9), keyword, " keyword.");
    }
    qorfits::close(input);
}

void writeKeywords(const std::string& infile, const AncillaryData& data, qorfits::FilePtr table) {
    qorfits::writeKeyValStr(table, "TELESCOP", data.telescop, "Telescope");
    qorfits::writeKeyValStr(table, "INSTRUME", data.instrume, "Instrument");
    qorfits::writeKeyValStr(table, "DETNAM", data.detnam, "Detector");
    // A reference of 48043.25 is split into 48043 and 0.25. Rounding down keeps the fraction from
    // 0 to below 1.
    const double day = std::floor(data.mjdRef);
    qorfits::writeKeyValLLong(table, "MJDREFI", static_cast<long long>(day),
                              "Whole day that TIME counts from");
    qorfits::writeKeyValDbl(table, "MJDREFF", data.mjdRef - day, "Its fraction");
    copyKeywords(infile, table);
    qorfits::writeKeyValStr(table, "CREATOR", "DRAVEL", "s/w task which wrote this dataset");
    // Has to follow copyKeywords, or the name of the input would stand here instead of that of the
    // good times.
    qorfits::writeKeyValStr(table, "IRAFNAME", goodTimesName(infile), "IRAF file name");
    int status = 0;
    fits_write_date(qorfits::cfitsio(table), &status);
}

/// The values of a row of housekeeping, under names that tell its table.
class HousekeepingColumns {
public:
    // Creates the columns as well, so it must run before connect(). The source is kept by
    // reference and has to outlive this object.
    HousekeepingColumns(const Housekeeping& source, const std::string& prefix,
                        qorfits::FilePtr table)
        : source_(source), prefix_(prefix), values_(source.names.size()) {
        for (std::size_t i = 0; i < values_.size(); ++i) {
            qorfits::insertColAfter(table, name(i), "1J", "");
            // The same number that readHousekeeping puts in place of a null, so what was undefined
            // in the input is undefined in the output.
            qorfits::setTNull(table, name(i), Housekeeping::undefined);
            qorfits::setColumnDescription(table, name(i), source.names[i]);
        }
    }
    // The Router gets bound to the elements of values_, so this object must stay in place, and
    // values_ must keep its size, until the last row is written.
    void connect(qorfits::Router& row) {
        for (std::size_t i = 0; i < values_.size(); ++i)
            row.connectScalar(qorfits::writeOnly, name(i), values_[i]);
    }
    /// Numbers count from 1; 0 is that of an empty table.
    void take(long long number) {
        // Each row has as many values as there are names, so the assignment fills the bound
        // elements without moving them. With an empty table they keep their initial 0.
        if (number > 0) values_ = source_.rows[number - 1];
    }

private:
    // The number is that of the column in the input, where the first is the time: value 0 of HKP
    // becomes HKP2, and its five values end with HKP6.
    std::string name(std::size_t i) const { return prefix_ + std::to_string(i + 2); }

    const Housekeeping& source_;
    const std::string prefix_;
    std::vector<int> values_;
};

void writeRows(const AncillaryData& data, const std::vector<FilterRow>& rows,
               qorfits::FilePtr table) {
    qorfits::insertColAfter(table, "TIME", "1D", "");
    qorfits::setTUnit(table, "TIME", "s");
    for (const FilterColumn& column : columns) {
        qorfits::insertColAfter(table, column.name, column.format, "");
        if (*column.unit) qorfits::setTUnit(table, column.name, column.unit);
        if (*column.description)
            qorfits::setColumnDescription(table, column.name, column.description);
    }
    // Both add their columns here, before the Router below is made and connected.
    HousekeepingColumns hkp(data.hkp, "HKP", table), hksta(data.hksta, "HKSTA", table);

    // values runs parallel to columns: element i is bound to the column of the same index and
    // filled by its function.
    double time = 0, values[std::size(columns)] = {};
    qorfits::Router router(table);
    router.connectScalar(qorfits::writeOnly, "TIME", time);
    for (std::size_t i = 0; i < std::size(columns); ++i)
        router.connectScalar(qorfits::writeOnly, columns[i].name, values[i]);
    hkp.connect(router);
    hksta.connect(router);
    qorfits::firstRow(table);
    for (const FilterRow& row : rows) {
        // Everything bound must be set before writeRow, which takes the variables as they are at
        // that moment; nextRow then makes room for the following one.
        time = row.time;
        std::ranges::transform(columns, values,
                               [&](const FilterColumn& column) { return column.value(row); });
        hkp.take(row.hkpRow);
        hksta.take(row.hkstaRow);
        qorfits::writeRow(table);
        qorfits::nextRow(table);
    }
}

}  // namespace

std::string goodTimesName(const std::string& infile) {
    constexpr std::size_t longest = 63;
    const std::string name = std::filesystem::path(infile).filename();
    // The folder is dropped and the name cut after its first underscore: data/ab12_anc.fits gives
    // ab12_stdgti.tab. A name without one is kept whole, so anc.fits gives anc.fits_stdgti.tab.
    // The result is cut to 63 characters, which may take some of the ending.
    const std::size_t mark = name.find('_');
    const std::string stem = mark == name.npos ? name + "_" : name.substr(0, mark + 1);
    return (stem + "stdgti.tab").substr(0, longest);
}

void writeFilterFile(const std::string& infile, const std::string& outfile,
                     const AncillaryData& data, const std::vector<FilterRow>& rows) {
    tell(10, " ... using DRV_WT Ver 1.0.1");
    qorfits::FilePtr table = nullptr;
    qorfits::create(outfile, "", &table);
    qorfits::addEmptyTbl(table, "FILTER");
    // The rows only need the data in memory; infile is used for the header alone.
    writeRows(data, rows, table);
    writeKeywords(infile, data, table);
    qorfits::close(table);
}

}  // namespace dravel
