/*
 * Writes spectra into FITS files, either one to a table with a row for each channel, or several to
 * a table with a row for each spectrum. Both faces pack the caller's pointers into Arguments,
 * spectraOf checks them and makes a Spectra, startTable writes the headers, and writeSpectrum or
 * writeRows fills the columns. The caller keeps unit and isCreated between calls: the first call
 * creates the file, later ones append to it. Object and instrument are taken from the shared block
 * gtinfo_. Good times are joined and written by separate calls that take the unit.
 */
#include "spectra.h"

#include <fitsio.h>

#include <algorithm>
#include <climits>
#include <cmath>
#include <numeric>
#include <optional>
#include <string>
#include <vector>

#include "blocks.h"
#include "cfaces/cfaces.h"
#include "goodtimewriter.h"
#include "inputs.h"
#include "keywords.h"
#include "libjyv/messages.h"
#include "messages/messages.h"
#include "observation.h"
#include "outputheaders.h"
#include "outputunits.h"
#include "reports.h"

namespace qvz {
namespace {

constexpr int realDecimals = 14;
constexpr std::size_t longestName = 160;

/// What the counts become.
struct Type {
    // column and unit describe the table's column of values, kind and comment go into the last
    // HDUCLASn keyword. isRate makes valuesOf divide by the exposure, isMean by the divisors;
    // requireType sets at most one of them.
    std::string column, unit, kind, comment;
    bool isRate = false, isMean = false;
};

// Names have to match exactly, in capitals. An unknown one throws while spectraOf runs, ahead of
// startTable, so no file has been created for it yet.
Type requireType(const std::string& name) {
    if (name == "SUM" || name == "EVENT_SUM")
        return {"COUNTS", "count", "COUNT", "Extension contains counts"};
    if (name == "RATE" || name == "EVENT_RATE")
        return {"RATE", "count/s", "RATE", "Extension contains rate", true};
    if (name == "MEAN") return {"MEAN", "count", "MEAN", "Extension contains mean", false, true};
    throw cfaces::Failure(1, "A spectrum can't have the type " + name);
}

struct AddedKey {
    std::string name;
    float value;
    bool isMean;
};

/// What both kinds of tables need.
struct Spectra {
    std::vector<std::string> inputs;
    std::string name;
    Type type;
    int channelCount;
    // Set only if the caller asks for it, and then written as TNULL. nullValue holds the caller's
    // number in either case, because valuesOf puts it in place of values above nullAbove even
    // where no TNULL is written.
    std::optional<float> null;
    double nullValue, nullAbove;
    double startTime, stopTime, timeStep;
    // These stay the caller's arrays and aren't copied. They may hold several spectra one after
    // the other; an offset tells where one begins.
    const double *counts, *divisors;
    std::string channels;
    std::vector<AddedKey> keys;
};

/// A caller's text, or several of the same length.
struct Texts {
    // Only a pointer into the caller's memory, which has to stay in place until one or all has
    // made strings of it.
    const char* first;
    int length;

    std::string one() const { return cfaces::fromPadded(first, length); }
    std::vector<std::string> all(int count) const { return fromPaddedArray(first, count, length); }
};

/// What both faces receive.
struct Arguments {
    // Both faces fill this with designated initializers, which C++ accepts only in the order of
    // declaration. Whoever moves a member here has to move it in both faces too.
    Texts files, root, type, extension, channels, otherChannels, keyNames;
    const int *fileCount, *channelCount, *hasNull, *keyCount, *keysAreMeans;
    const float *null, *keyValues;
    const double *startTime, *stopTime, *timeStep, *nullAbove, *counts, *divisors;
};

std::vector<AddedKey> addedKeys(const Arguments& from) {
    std::vector<AddedKey> keys;
    for (const std::string& name : from.keyNames.all(*from.keyCount)) {
        // The size before the insertion is the index of the current name, which keeps names,
        // values and flags in step.
        const std::size_t i = keys.size();
        keys.push_back({name, from.keyValues[i], from.keysAreMeans[i] != 0});
    }
    return keys;
}

void requirePlaces(long long count, const char* what) {
    // Channel and spectrum numbers are written as short. Channels run from 0 and spectra from 1,
    // so 32767 spectra just fit, while one more would overflow the row number in writeRows. A
    // count of 0 passes.
    if (count < 0 || count > SHRT_MAX)
        throw cfaces::Failure(1,
                              "A table of spectra has no room for " + std::to_string(count) + what);
}

Spectra spectraOf(const Arguments& from) {
    // Stands first so that a bad count is refused before it sizes a vector or a column.
    requirePlaces(*from.channelCount, " channels");
    // null is read below even when hasNull is 0, so it has to point to a number in either case.
    // The initializers follow the order of the members in Spectra.
    return {.inputs = from.files.all(*from.fileCount),
            .name = from.root.one() + from.extension.one(),
            .type = requireType(from.type.one()),
            .channelCount = *from.channelCount,
            .null = *from.hasNull ? std::optional(*from.null) : std::nullopt,
            .nullValue = *from.null,
            .nullAbove = *from.nullAbove,
            .startTime = *from.startTime,
            .stopTime = *from.stopTime,
            .timeStep = *from.timeStep,
            .counts = from.counts,
            .divisors = from.divisors,
            .channels = chosenText(from.channels.one(), from.otherChannels.one()),
            .keys = addedKeys(from)};
}

struct Values {
    std::vector<double> values, errors;
};

Values valuesOf(const Spectra& spectra, int offset, double exposure) {
    Values found;
    // Only a rate depends on the exposure. 100 counts in 50 s give a value of 2 and an error of 10
    // / 50 = 0.2.
    const double divisor = spectra.type.isRate ? exposure : 1;
    for (int i = offset; i < offset + spectra.channelCount; ++i) {
        // The index includes the offset for the divisors too, so both arrays need the same layout.
        // For types other than a mean the divisors aren't read.
        const double counts =
            spectra.type.isMean ? spectra.counts[i] / spectra.divisors[i] : spectra.counts[i];
        // The limit applies to the finished value, after the division, not to the raw counts. With
        // a limit of 5, the 100 counts in 50 s above stay, as their rate is 2.
        const bool isNull = counts / divisor > spectra.nullAbove;
        found.values.push_back(isNull ? spectra.nullValue : counts / divisor);
        // The error is the square root of the counts, scaled like the value. For a mean it is the
        // root of the mean itself: 12 with a divisor of 4 gives 3 and an error of about 1.73. The
        // absolute value keeps the root real for counts below 0.
        found.errors.push_back(isNull ? spectra.nullValue : std::sqrt(std::abs(counts)) / divisor);
    }
    return found;
}

// Channels count from 0, so 4 channels are 0, 1, 2 and 3. This has to agree with the limits TLMIN
// and TLMAX in writeChannels.
std::vector<short> numbersUpTo(int count) {
    std::vector<short> numbers(count);
    std::iota(numbers.begin(), numbers.end(), short{0});
    return numbers;
}

// --- Headers ---

void writePrimary(fitsfile* file, const Observation& observation, const Spectra& spectra,
                  const char* origin) {
    int status = 0;
    // FITS allows tables only as extensions, so the file begins with an image without axes that
    // carries just keywords. A failure here is reported but doesn't throw, so the work goes on.
    if (fits_create_img(file, FLOAT_IMG, 0, nullptr, &status))
        reportError("Error writing initial KEYWORDS for outfi", status);
    HeaderWriter header(file);
    header.text("CONTENT", "SPECTRUM", "light spectrum file");
    header.text("ORIGIN", origin, "origin of fits file");
    writeCreator(header);
    header.date();
    header.text("TELESCOP", observation.telescope, "Telescope (mission) name");
    header.text("INSTRUME", cfaces::fromPadded(gtinfo_.instrume, 80),
                "Instrument used for observation");
    writeReferenceDate(header);
    header.real("TSTART", spectra.startTime, realDecimals, "Observation start time");
    header.real("TSTOP", spectra.stopTime, realDecimals, "Observation stop time");
    header.text("OBJECT", cfaces::fromPadded(gtinfo_.object, 80),
                "OBJECT from the FIRST input file");
    writePointing(header, "RA_OBJ", "DEC_OBJ");
    writeDates(header, DateOrder::byMoment);
    header.text("TIMESYS", cfaces::fromPadded(gtinfo_.timesys, 40), "The time system");
    header.text("PHAVERSN", "1992a", "OGIP memo number for file format");
}

/// Where the two kinds of tables differ.
struct Variant {
    bool isMultiple;
    // Empty if the spectra differ in exposure; the header then has no EXPOSURE keyword, and each
    // row tells its own in a column.
    std::optional<double> exposure;  ///< that of all spectra
    // The names for the ROWID keywords of a single spectrum. A table of several passes none, since
    // it has a ROWID column.
    std::vector<std::string> columns;

    std::string numbered(const char* root) const {
        // The digit is the number of the CHANNEL column, which is the first in a single spectrum
        // and the second, behind SPEC_NUM, in a table of several. So "TLMIN" becomes "TLMIN1" or
        // "TLMIN2". A change in the order of columns has to be followed here.
        return root + std::string(isMultiple ? "2" : "1");
    }
};

void writeClass(HeaderWriter& header, const Type& type, bool isMultiple) {
    constexpr char standard[] = "format conforms to OGIP/VZOD standards";
    constexpr char spectralStandard[] = "format conforms to OGIP/VZOD Spectral standards";
    header.text("HDUCLASS", "OGIP", isMultiple ? spectralStandard : standard);
    if (isMultiple)
        header.text("HDUDOC", "OGIP/92-007 on spectra in rows (TYPE:II PHA)", spectralStandard);
    header.text("HDUCLAS1", "SPECTRUM", "Extension contains a Spectrum");
    header.text("HDUCLAS2", "TOTAL", "Extension contains a Spectrum");
    if (isMultiple) header.text("HDUCLAS3", "TYPE:II", "Multiple PHA file contained");
    // With several spectra HDUCLAS3 is already taken by "TYPE:II", so the kind of the values moves
    // on to HDUCLAS4.
    header.text(isMultiple ? "HDUCLAS4" : "HDUCLAS3", type.kind, type.comment.c_str());
    header.text("HDUVERS1", "1.1.0", "Version number of the format");
}

void writeQuality(HeaderWriter& header, const Observation& observation, const Spectra& spectra,
                  bool isMultiple) {
    constexpr int decimals = 10;
    for (const AddedKey& key : spectra.keys)
        header.shortReal(
            key.name.c_str(), key.value, decimals,
            key.isMean ? "MEAN value for this column" : "SUM of values for this column");
    if (observation.isBarycentric) header.flag("FXBARY", true, "BARYCENTER corrected file");
    // Tells of a corrected TIME column only where the data are barycentric at all, so FXTIME
    // doesn't appear without FXBARY.
    if (observation.isBarycentric && observation.hasCorrectedColumn)
        header.flag("FXTIME", true, "TIME column was barycenter corrected");
    // The errors are given in the STAT_ERR column, so readers needn't derive them from the counts.
    header.flag("POISSERR", false,
                isMultiple ? "Are Poisson Distribution errors assumed"
                           : "Are Poisson Distribution errors assumed.");
    header.integer("SYS_ERR", 0, "No systematic error was specified");
    header.integer("GROUPING", 0, "No grouping data has been specified");
    header.integer("QUALITY", 0, "No data quality information specified");
}

void writeInstrument(HeaderWriter& header, const Observation& observation, const Variant& variant) {
    constexpr int decimals = 8;
    const std::string none = variant.isMultiple ? "none" : "NONE";
    header.text("TELESCOP", observation.telescope, "Telescope (mission) name");
    header.text("INSTRUME", cfaces::fromPadded(gtinfo_.instrume, 80), "Instrument name");
    header.text("FILTER", none, "Instrument filter in use");
    if (variant.exposure) header.real("EXPOSURE", *variant.exposure, realDecimals, "Exposure time");
    // Factors of 1 leave the spectrum as it is, and a correlation scale of 0 goes with the absent
    // correlation file below.
    header.shortReal("AREASCAL", 1, decimals, "Nominal effective area");
    header.shortReal("BACKSCAL", 1, decimals, "Background scale factor");
    header.shortReal("CORRSCAL", 0, decimals, "Correlation scale factor");
    header.text("BACKFILE", none, "Background FITS file for this object");
    header.text("CORRFILE", none, "Correlation FITS file for this object");
    header.text("RESPFILE", none, "Redistribution matrix file (RMF)");
    header.text("ANCRFILE", none, "Ancillary response file (ARF)");
    header.text("XFLT0001", none, "ZIRVO selection filter description");
}

void writeChannels(fitsfile* file, HeaderWriter& header, const Spectra& spectra,
                   const Variant& variant) {
    header.text("CHANTYPE", "PHA", "Channels assigned by detector electronics");
    header.integer("DETCHANS", spectra.channelCount, "Total number of detector channels available");
    header.integer(variant.numbered("TLMIN").c_str(), 0, "Lowest Legal channel number");
    // The highest number is one less than the count because the lowest is 0: 256 channels end at
    // 255.
    header.integer(variant.numbered("TLMAX").c_str(), spectra.channelCount - 1,
                   "Highest Legal channel number");
    writeComments(file);
    if (!spectra.channels.empty())
        header.longText(variant.numbered("CPIX"), spectra.channels,
                        "Channel binning of CHANNEL column");
}

void writeSource(HeaderWriter& header, const Spectra& spectra, const Variant& variant) {
    header.text("OBJECT", cfaces::fromPadded(gtinfo_.object, 80),
                "OBJECT from the FIRST input file");
    header.texts("ROWID", variant.columns, "Column Name processed");
    header.longTexts("FILEN", spectra.inputs, "Input files input to produce this file");
    header.text("ORIGIN", "QURM/VZOD", "origin of fits file");
    writeCreator(header);
    header.date();
    writePointing(header, "RA_OBJ", "DEC_OBJ");
}

void writeTimes(HeaderWriter& header, const Observation& observation, const Spectra& spectra,
                bool isMultiple) {
    constexpr int decimals = 8;
    header.shortReal("DROLLANG", 0, decimals, "Mean roll angle");
    header.text("PHAVERSN", "1992a", "OGIP memo number for file format");
    writeDates(header, isMultiple ? DateOrder::byKind : DateOrder::byMoment);
    header.text("TIMESYS", cfaces::fromPadded(gtinfo_.timesys, 40), "The time system is MJD");
    header.flag("GAINAPP", observation.isGainApplied, "Gain all ready subracted");
    header.text("TIMEUNIT", "s", "unit for TSTARTI/F and TSTOPI/F, TIMEZERO");
    writeReferenceDate(header);
    header.real("TSTART", spectra.startTime, realDecimals, "Observation start time");
    header.real("TSTOP", spectra.stopTime, realDecimals, "fractional observation stop time");
    header.real("TIMEDEL", spectra.timeStep, realDecimals, "integration time");
    if (spectra.null) header.shortReal("TNULL", *spectra.null, decimals, "TNULL value");
}

// --- Files ---

/// Appends a table whose rows are still to be written.
void startTable(int* unit, bool isCreated, const Spectra& spectra, const Variant& variant,
                long long rows, const std::vector<fitscalls::Column>& columns) {
    // Comes before the output is created, and is repeated for each table that is appended, as
    // nothing of it is kept between calls.
    const Observation observation = readObservation(spectra.inputs, Product::spectrum);
    if (!isCreated) {
        // Checked only for a new file; when a table is appended the name isn't used, because the
        // unit already stands for the file.
        if (spectra.name.size() > longestName)
            throw cfaces::Failure(1, "The output's name is too long: " + spectra.name);
        // The unit is stored for the caller as soon as the file exists. If a later step throws,
        // reported finds it there and can give the file up.
        echo({" ", "Creating output spectral file:", spectra.name});
        *unit = createOutput(spectra.name, spectra.inputs, "Error cannot write SPECTRUM file");
        writePrimary(CUnit2FITS(*unit), observation, spectra,
                     variant.isMultiple ? "QURM/VZOD" : "QURM/VZOD/QVZ/QGV");
    }
    fitsfile* file = CUnit2FITS(*unit);
    HeaderWriter header(file);
    // Has to come before the new table is appended: it concerns the HDU that is current until
    // then, which is the primary one in a file just created.
    header.checksum();
    int status = 0;
    // Unlike errors in writing the columns, this one throws, since without the table the keywords
    // that follow would land in another header.
    if (fitscalls::appendTable(file, "SPECTRUM", rows, columns, &status))
        throw cfaces::Failure(status, "Error in writing header information");
    writeClass(header, spectra.type, variant.isMultiple);
    writeQuality(header, observation, spectra, variant.isMultiple);
    writeInstrument(header, observation, variant);
    writeChannels(file, header, spectra, variant);
    writeSource(header, spectra, variant);
    writeTimes(header, observation, spectra, variant.isMultiple);
}

void writeSpectrum(int unit, const Spectra& spectra, int offset, double exposure) {
    fitsfile* file = CUnit2FITS(unit);
    const int count = spectra.channelCount;
    std::vector<short> channels = numbersUpTo(count);
    // Not const, as fits_write_col takes its data through a pointer to non-const.
    Values found = valuesOf(spectra, offset, exposure);
    int status = 0;
    // Each column holds one number to a row, so writing count elements from row 1 on fills count
    // rows. The column numbers 1 to 3 follow the list of columns in wrtphafile_.
    fits_write_col(file, TSHORT, 1, 1, 1, count, channels.data(), &status);
    fits_write_col(file, TDOUBLE, 2, 1, 1, count, found.values.data(), &status);
    fits_write_col(file, TDOUBLE, 3, 1, 1, count, found.errors.data(), &status);
    // The calls above do nothing once status is set, so one test at the end reports the first
    // failure. It doesn't throw: the file is kept and counts as created.
    if (status) reportError("Error in writing information to file", status);
}

std::vector<fitscalls::Column> rowColumns(const Spectra& spectra, bool hasExposures) {
    // Each cell holds a whole spectrum, so the count goes into the format: 256 channels give
    // "256I" and "256D".
    const std::string count = std::to_string(spectra.channelCount);
    std::vector<fitscalls::Column> columns{{"SPEC_NUM", "I", ""},
                                           {"CHANNEL", count + "I", "channel"},
                                           {spectra.type.column, count + "D", spectra.type.unit},
                                           {"STAT_ERR", count + "D", spectra.type.unit},
                                           {"ROWID", "20A", ""}};
    // The optional column stands last so that the others keep the numbers 1 to 5 that writeRows
    // uses.
    if (hasExposures) columns.push_back({"EXPOSURE", "1D", "s"});
    return columns;
}

struct Row {
    std::string name;
    // Where the row's spectrum begins in the caller's counts; rows needn't follow each other
    // there.
    int offset;
    double exposure;
};

void writeRows(int unit, const Spectra& spectra, const std::vector<Row>& rows, bool hasExposures) {
    fitsfile* file = CUnit2FITS(unit);
    const int count = spectra.channelCount;
    std::vector<short> channels = numbersUpTo(count);
    int status = 0;
    short number = 0;
    for (const auto& [name, offset, exposure] : rows) {
        // Raised before its use, because FITS counts rows from 1. The same number is the content
        // of SPEC_NUM.
        ++number;
        Values found = valuesOf(spectra, offset, exposure);
        // For strings CFITSIO takes an array of pointers to char that aren't const, here an array
        // of one. The text itself is only read, so the cast does no harm to the name.
        char* text = const_cast<char*>(name.c_str());
        float shortExposure = static_cast<float>(exposure);
        fits_write_col(file, TSHORT, 1, number, 1, 1, &number, &status);
        fits_write_col(file, TSHORT, 2, number, 1, count, channels.data(), &status);
        fits_write_col(file, TDOUBLE, 3, number, 1, count, found.values.data(), &status);
        fits_write_col(file, TDOUBLE, 4, number, 1, count, found.errors.data(), &status);
        fits_write_col(file, TSTRING, 5, number, 1, 1, &text, &status);
        // The column holds doubles, but the value passes through float and keeps only that
        // precision. Rates aren't affected, since valuesOf got the exposure as a double.
        if (hasExposures) fits_write_col(file, TFLOAT, 6, number, 1, 1, &shortExposure, &status);
    }
    if (status) reportError("Error in writing information to file", status);
}

/// A file that was created but not begun is given up.
template <typename Call>
void reported(int* unit, int* isCreated, Call call) {
    int failed = 0;
    // Clears whatever the caller left in the unit, so that after a failure a value other than 0
    // proves that this call created a file.
    if (!*isCreated) *unit = 0;
    cfaces::guarded(&failed, call, [](const std::exception& error) { jyv::error(error.what()); });
    quvels::reportFitsStatus(failed);
    // Success marks the file as created, and the caller's next call appends to it. If a table
    // fails in a file from an earlier call, neither branch applies: unit and mark stay, and the
    // file isn't given up.
    if (failed == 0) {
        *isCreated = 1;
    } else if (!*isCreated && *unit != 0) {
        abandonOutput(*unit);
        *unit = 0;
    }
}

}  // namespace
}  // namespace qvz

void wrtphafile_(const char* files, const char* root, int* unit, const int* channelCount,
                 const int* fileCount, const char* type, const char* extension, const int* hasNull,
                 const float* null, const double* startTime, const double* stopTime,
                 const double* timeStep, const double* exposure, const double* counts,
                 const double* divisors, const double* nullAbove, const int* offset,
                 const int* columnCount, const char* columns, const char* channels,
                 const char* otherChannels, const float* keyValues, const int* keyCount,
                 const char* keyNames, const int* keysAreMeans, const void*, int* isCreated,
                 int filesLength, int rootLength, int typeLength, int extensionLength,
                 int columnsLength, int channelsLength, int otherChannelsLength,
                 int keyNamesLength) {
    const qvz::Arguments arguments{.files = {files, filesLength},
                                   .root = {root, rootLength},
                                   .type = {type, typeLength},
                                   .extension = {extension, extensionLength},
                                   .channels = {channels, channelsLength},
                                   .otherChannels = {otherChannels, otherChannelsLength},
                                   .keyNames = {keyNames, keyNamesLength},
                                   .fileCount = fileCount,
                                   .channelCount = channelCount,
                                   .hasNull = hasNull,
                                   .keyCount = keyCount,
                                   .keysAreMeans = keysAreMeans,
                                   .null = null,
                                   .keyValues = keyValues,
                                   .startTime = startTime,
                                   .stopTime = stopTime,
                                   .timeStep = timeStep,
                                   .nullAbove = nullAbove,
                                   .counts = counts,
                                   .divisors = divisors};
    qvz::reported(unit, isCreated, [&] {
        const qvz::Spectra spectra = qvz::spectraOf(arguments);
        const std::string& unitName = spectra.type.unit;
        const qvz::Texts names{columns, columnsLength};
        // The exposure serves twice, as the EXPOSURE keyword here and as the divisor of a rate in
        // writeSpectrum. There is a row for each channel, so the channel count is the number of
        // rows.
        qvz::startTable(unit, *isCreated != 0, spectra, {false, *exposure, names.all(*columnCount)},
                        *channelCount,
                        {{"CHANNEL", "1I", ""},
                         {spectra.type.column, "1D", unitName},
                         {"STAT_ERR", "1D", unitName}});
        qvz::writeSpectrum(*unit, spectra, *offset, *exposure);
    });
}

void wrtmultphafile_(const char* files, const char* root, int* unit, const int* channelCount,
                     const int* spectrumCount, const int* fileCount, const char* type,
                     const char* extension, const int* hasNull, const float* null,
                     const double* startTime, const double* stopTime, const double* timeStep,
                     const double* exposures, const double* counts, const double* divisors,
                     const double* nullAbove, const void*, const void*, const char* rowNames,
                     const int* offsets, const void*, const void*, const void*,
                     const char* channels, const char* otherChannels, const float* keyValues,
                     const int* keyCount, const char* keyNames, const int* keysAreMeans,
                     const void*, int* isCreated, int filesLength, int rootLength, int typeLength,
                     int extensionLength, int rowNamesLength, int channelsLength,
                     int otherChannelsLength, int keyNamesLength) {
    const qvz::Arguments arguments{.files = {files, filesLength},
                                   .root = {root, rootLength},
                                   .type = {type, typeLength},
                                   .extension = {extension, extensionLength},
                                   .channels = {channels, channelsLength},
                                   .otherChannels = {otherChannels, otherChannelsLength},
                                   .keyNames = {keyNames, keyNamesLength},
                                   .fileCount = fileCount,
                                   .channelCount = channelCount,
                                   .hasNull = hasNull,
                                   .keyCount = keyCount,
                                   .keysAreMeans = keysAreMeans,
                                   .null = null,
                                   .keyValues = keyValues,
                                   .startTime = startTime,
                                   .stopTime = stopTime,
                                   .timeStep = timeStep,
                                   .nullAbove = nullAbove,
                                   .counts = counts,
                                   .divisors = divisors};
    qvz::reported(unit, isCreated, [&] {
        const qvz::Spectra spectra = qvz::spectraOf(arguments);
        // The row number is a short as well. The test comes before the names are read and before a
        // file is created.
        qvz::requirePlaces(*spectrumCount, " spectra");
        std::vector<qvz::Row> rows;
        // The size of rows is the index of the row to come, so names, offsets and exposures are
        // taken from the same place.
        for (const std::string& name : qvz::Texts{rowNames, rowNamesLength}.all(*spectrumCount))
            rows.push_back({name, offsets[rows.size()], exposures[rows.size()]});
        // Compares exactly with the first row. Exposures of 100 and 100 give one keyword, 100 and
        // 99.5 give a column. Without rows the condition isn't evaluated, so rows[0] isn't
        // touched.
        const bool hasExposures = std::ranges::any_of(
            rows, [&](const qvz::Row& row) { return row.exposure != rows[0].exposure; });
        qvz::startTable(unit, *isCreated != 0, spectra,
                        {true, hasExposures ? std::nullopt : std::optional(*exposures), {}},
                        *spectrumCount, qvz::rowColumns(spectra, hasExposures));
        qvz::writeRows(*unit, spectra, rows, hasExposures);
    });
}

void wrtphagti_(const int* unit, int* count, double* starts, double* stops, const double* startTime,
                const double* stopTime, const double* onTime) {
    // The function called ignores its last two arguments, so null pointers do. The capacity is
    // that of the shared block.
    double* none = nullptr;
    wrtphagti_root_(unit, count, starts, stops, startTime, stopTime, onTime, &gtiinfo_.maxgti, none,
                    none);
}

void wrtphagti_root_(const int* unit, int* count, double* starts, double* stops,
                     const double* startTime, const double* stopTime, const double* onTime,
                     const int* capacity, double*, double*) {
    // Comes before the loop, which reads as many starts and stops as count tells.
    qvz::requireGoodTimeCapacity(*unit, *count, *capacity);
    qvz::Intervals joined;
    for (int i = 0; i < *count; ++i) {
        // Joins an interval to the one before if it begins exactly where that ends: 0-10, 10-20
        // and 30-40 become 0-20 and 30-40. Only neighbours are compared, so the order matters, and
        // gaps or overlaps stay. The first has no predecessor, hence the test of i.
        if (i > 0 && starts[i] == joined.back().stop)
            joined.back().stop = stops[i];
        else
            joined.push_back({starts[i], stops[i]});
    }
    // The caller's arrays and count are overwritten with the joined list, which is never longer
    // than the given one and so has room. Places behind the new count keep their old values.
    qvz::deliver(joined, starts, stops, count);
    qvz::finishWithGoodTimes(*unit,
                             {joined, *startTime, *stopTime, *onTime, qvz::DateOrder::byMoment});
}
