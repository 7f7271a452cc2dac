/*
 * Writes binned counts as a FITS light curve table, in one call or in several that append to it.
 * wrtlcfile_ picks how counts become values, creates the file if asked to or if there is no unit
 * yet, adds a row for each bin with exposure and then updates the row count, the time on source
 * and, as a rule, the stop time. Between calls the caller keeps the unit, the first bin's index
 * and the rows written so far; times and row places are reckoned from them. Bin size, zero time
 * and the global offset_value_ have to stay the same as well.
 */
#include <fitsio.h>

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstdint>
#include <cstring>
#include <optional>
#include <string>
#include <vector>

#include "blocks.h"
#include "cfaces/cfaces.h"
#include "inputs.h"
#include "keywords.h"
#include "libjyv/messages.h"
#include "libjyv/words.h"
#include "lightcurves.h"
#include "messages/messages.h"
#include "observation.h"
#include "outputheaders.h"
#include "outputunits.h"
#include "ranges.h"
#include "reports.h"

namespace qvz {
namespace {

// With 84 bands a table has 3 * 84 + 1 = 253 columns.
constexpr int mostBands = 84, realDecimals = 14;
constexpr std::size_t longestName = 160;

/// What a bin's counts become.
struct Mode {
    // The views point to the string literals in findMode, so a Mode stays valid after that call.
    // Text built at run time would be gone by the time the headers are written.
    std::string_view column, unit, kind, comment, extension;
    bool isRate = false, isMean = false;
};

// The names with and without EVENT_ give the same result. For an unknown name there is no mode,
// which requireMode turns into a failure before the mode is used.
std::optional<Mode> findMode(const std::string& name) {
    if (name == "RATE" || name == "EVENT_RATE")
        return Mode{"RATE", "counts/s", "RATE", "Extension contains rate", "RATE", true};
    if (name == "SUM" || name == "EVENT_SUM")
        return Mode{"COUNTS", "counts", "COUNT", "Extension contains counts", "COUNTS"};
    if (name == "MEAN")
        return Mode{"MEAN", "counts", "MEAN", "Extension contains mean", "COUNTS", false, true};
    return std::nullopt;
}

/// What the times in the file count from.
struct TimeReference {
    bool isFirstBin = false;
    double time = 0;  ///< of the first bin, or the number that the user has set
};

// FLOAT makes times count from the first bin. Otherwise the first word is the number to count
// from; INDEF and text that is no number give 0.
TimeReference findTimeReference(double firstTime) {
    const std::string value = cfaces::fromPadded(offset_value_, sizeof offset_value_);
    if (value == "FLOAT") return {true, firstTime};
    std::size_t place = 0;
    return {false, value == "INDEF" ? 0 : jyv::toNumber(jyv::nextWord(value, place)).value_or(0)};
}

// Borrowed arrays of the caller, valid for one call. exposures, divisors and numbers have an entry
// for each bin. counts holds one band after the other, countsRoom entries apart, which may be more
// than count. Bin numbers start at 1, and bin 1 begins at zeroTime.
struct Bins {
    int count, bandCount;
    const double *counts, *exposures, *divisors, *numbers;
    int countsRoom;
    double size, zeroTime;
};

/// Rows of numbers, written in blocks: cell by cell they take ten times as long.
class RowWriter {
public:
    // firstRow counts from 1, as in CFITSIO. The buffer holds whole rows: with 7 columns 32768 / 7
    // = 4681 rows fit, or 32767 numbers. The maximum keeps room for one row even if there were
    // more columns than blockSize.
    RowWriter(fitsfile* file, int columns, long long firstRow)
        : file_(file),
          columns_(columns),
          next_(firstRow),
          numbers_(static_cast<std::size_t>(columns) * std::max(blockSize / columns, 1)) {}

    // A row needs exactly as many calls as there are columns, then endRow; the buffer isn't
    // checked here.
    void add(double value) {
        // FITS stores numbers with the highest byte first. The bytes are swapped here, for a
        // little-endian machine, because fits_write_tblbytes writes them as they are.
        numbers_[count_++] = __builtin_bswap64(std::bit_cast<std::uint64_t>(value));
    }
    // The test for equality works because the buffer's size is a multiple of the row's length, so
    // a full buffer coincides with the end of a row.
    void endRow() {
        if (count_ == numbers_.size()) flush();
    }
    // Has to be called once more after the last row, as the destructor doesn't write what is left.
    // It may be called between whole rows, or else the division below would lose part of a row.
    void flush() {
        if (count_ == 0) return;
        // CFITSIO does nothing once status is positive, so after a failure later blocks are
        // skipped and the first error is kept for the caller to look at.
        fits_write_tblbytes(file_, next_, 1, static_cast<LONGLONG>(count_ * sizeof numbers_[0]),
                            reinterpret_cast<unsigned char*>(numbers_.data()), &status);
        next_ += static_cast<long long>(count_) / columns_;
        count_ = 0;
    }
    int status = 0;

private:
    static constexpr int blockSize = 1 << 15;  // numbers
    fitsfile* file_;
    int columns_;
    long long next_;
    std::vector<std::uint64_t> numbers_;  ///< as the file holds them
    std::size_t count_ = 0;
};

// Adds the band's three cells in the order of tableColumns: value, error and share of the bin that
// was exposed. For 64 counts in a bin of 16 s with 8 s of exposure, a rate is 64 / 8 = 8, its
// error sqrt(64) / 8 = 1 and the share 0.5.
void addBand(RowWriter& rows, const Mode& mode, const Bins& bins, int bin, int band) {
    constexpr int shareDecimals = 9;
    const double counts = bins.counts[static_cast<std::ptrdiff_t>(band) * bins.countsRoom + bin];
    const double exposure = bins.exposures[bin];
    // Exposure can't be zero here, since writeRows skips such bins.
    const double divisor = mode.isRate ? exposure : 1;
    // The error of a mean is the root of the mean itself, not of the counts: 50 counts with a
    // divisor of 2 give 25 and an error of 5.
    const double value = mode.isMean ? counts / bins.divisors[bin] : counts;
    rows.add(value / divisor);
    rows.add(std::sqrt(std::abs(value)) / divisor);
    rows.add(roundedTo(shareDecimals, exposure / bins.size));
}

struct Written {
    int rows = 0;
    double lastTime = 0;  ///< since the first bin of the file
};

// Appends the bins after rowsBefore rows. Say zeroTime is 100, the bin size 2 and firstBin 4, so
// the first bin starts at 108. Bin number 8 then lies 8 - 1 - 4 = 3 bins or 6 s later: its time is
// 6 when counted from the first bin, and 108 + 6 - 100 = 14 when counted from 100.
Written writeRows(fitsfile* file, const Mode& mode, const Bins& bins, double firstBin,
                  int rowsBefore) {
    const double firstTime = bins.zeroTime + firstBin * bins.size;
    const TimeReference reference = findTimeReference(firstTime);
    RowWriter rows(file, 3 * bins.bandCount + 1, rowsBefore + 1);
    Written written;
    for (int bin = 0; bin < bins.count; ++bin) {
        // Written this way round, the test skips bins whose exposure is NaN, too. They leave a gap
        // in the times, not an empty row.
        if (!(bins.exposures[bin] > 0)) continue;
        // Reckoned from the bin's own number, not from its place in the array, so the times go on
        // correctly in later calls and after gaps.
        written.lastTime = wholePart(bins.numbers[bin] - 1 - firstBin) * bins.size;
        rows.add(reference.isFirstBin ? written.lastTime
                                      : firstTime + written.lastTime - reference.time);
        for (int band = 0; band < bins.bandCount; ++band) addBand(rows, mode, bins, bin, band);
        rows.endRow();
        ++written.rows;
    }
    rows.flush();
    // One check after the last flush covers the earlier blocks as well, because the status stays
    // set.
    if (rows.status) reportError("Error in writing information to file", rows.status);
    return written;
}

// --- Creation ---

struct NewFile {
    std::vector<std::string> inputs, columns;
    std::string name, channels;
    double startTime, stopTime, onTime;
    int minChannel, maxChannel;
    std::optional<float> null;
};

// The empty image has to come first, since the keywords need an HDU to go to.
void writePrimary(fitsfile* file, const Observation& observation, const NewFile& output) {
    int status = 0;
    if (fits_create_img(file, BYTE_IMG, 0, nullptr, &status))
        reportProblem("Error writing initial KEYWORDS for outfile", status);
    HeaderWriter header(file);
    header.text("CONTENT", "LIGHT CURVE", "light curve file");
    header.text("ORIGIN", "QURM/VZOD/QVZ/QGV", "origin of fits file");
    header.date();
    header.text("TELESCOP", observation.telescope, "Telescope (mission) name");
    header.text("INSTRUME", cfaces::fromPadded(gtinfo_.instrume, 80),
                "Instrument used for observation");
    writeReferenceDate(header);
    writeDates(header, DateOrder::byMoment);
    header.text("TIMESYS", cfaces::fromPadded(gtinfo_.timesys, 40), "The time system used was");
    header.text("TIMEUNIT", "s", "unit for TSTARTI/F and TSTOPI/F, TIMEZERO");
    header.real("TSTART", output.startTime, realDecimals, "Observation start time");
    header.real("TSTOP", output.stopTime, realDecimals, "Observation stop time");
    header.text("OBJECT", cfaces::fromPadded(gtinfo_.object, 80),
                "OBJECT from the FIRST input file");
    writePointing(header, "RA_PNT", "DEC_PNT");
    header.text("TIMVERSN", "OGIP/93-003", "OGIP memo number for file format");
    writeCreator(header);
    // Comes last because a FITS checksum covers the header as it stands.
    header.checksum();
}

// The first band has no number: RATE, ERROR, FRACEXP, then RATE2, ERROR2, FRACEXP2. Order and
// count have to match what writeRows adds. Each column is an 8-byte double, so a row has no other
// bytes between its numbers and can be written as a plain block.
std::vector<fitscalls::Column> tableColumns(const Mode& mode, int bandCount) {
    std::vector<fitscalls::Column> columns{{"TIME", "1D", "s"}};
    for (int band = 1; band <= bandCount; ++band) {
        const std::string suffix = band == 1 ? "" : std::to_string(band), unit(mode.unit);
        columns.push_back({std::string(mode.column) + suffix, "1D", unit});
        columns.push_back({"ERROR" + suffix, "1D", unit});
        columns.push_back({"FRACEXP" + suffix, "1D", ""});
    }
    return columns;
}

void writeClass(HeaderWriter& header, const Mode& mode) {
    header.text("HDUCLASS", "OGIP", "format conforms to OGIP/VZOD standards");
    header.text("HDUCLAS1", "LIGHTCURVE", "Extension contains a Light Curve");
    header.text("HDUCLAS2", "TOTAL", "Extension contains a Light Curve");
    header.text("HDUCLAS3", std::string(mode.kind), std::string(mode.comment).c_str());
    header.text("HDUVERS1", "1.1.0", "Version number of the format");
    header.text("TIMVERSN", "OGIP/93-003", "OGIP memo number for file format");
}

// Start and stop are written relative to TIMEZER, which holds the reference itself. If the first
// bin starts at 108, bins last 2 s and stopTime is 120, counting from the first bin gives start 0,
// stop 122 - 110 = 12 and zero 108; counting from 100 gives 8, 22 and 100. updateStopTime later
// replaces the stop by one taken from the rows.
void writeTimes(HeaderWriter& header, const Observation& observation, const NewFile& output,
                const Bins& bins, double firstBin) {
    const double firstTime = bins.zeroTime + firstBin * bins.size;
    const TimeReference reference = findTimeReference(firstTime);
    const double stopTime = output.stopTime + bins.size;
    header.text("TASSIGN", observation.assignment, "where time is assigned");
    header.split("TSTART", firstTime - reference.time, realDecimals,
                 "integer portion of start time", "fractional observation start time");
    header.split(
        "TSTOP",
        reference.isFirstBin ? stopTime - (firstTime + bins.size) : stopTime - reference.time,
        realDecimals, "integer observation stop time", "fractional observation stop time");
    // The name lacks its last letter because a FITS keyword has at most 8, and one more is needed
    // to tell the whole part from the fraction.
    header.split("TIMEZER", reference.time, realDecimals, "integer zerotime to calculate t(n) bin",
                 "fractional zerotime to calculate t(n) bin");
    header.real("TIMEDEL", bins.size, realDecimals, "integration time");
    header.real("TIERRELA", observation.relativeError, realDecimals, "relative time error");
    header.real("TIERABSO", observation.absoluteError, realDecimals, "absolute time error");
    header.real("ONTIME", output.onTime, realDecimals, "time on source");
}

void writeCorrections(HeaderWriter& header, const Observation& observation) {
    header.flag("BACKAPP", false, "background is subtracted");
    header.flag("DEADAPP", false, "deadtime correction applied");
    header.flag("VIGNAPP", false, "vignetting or collimator applied");
    header.flag("GAINAPP", observation.isGainApplied, "Gain all ready subracted");
    header.flag("CLOCKAPP", observation.isClockApplied, "Clock correction applied");
    // What follows concerns barycentric times, so hasCorrectedColumn counts for nothing here
    // without them.
    if (!observation.isBarycentric) return;
    header.flag("FXBARY", true, "BARYCENTER corrected file");
    if (!observation.hasCorrectedColumn) return;
    header.flag("FXTIME", true, "TIME column was barycenter corrected");
    // writeTableHeader writes TIMEREF for observations without a corrected column, so the two
    // places exclude each other.
    header.text("TIMEREF", "SOLARSYSTEM", "barycentric correction applied to times");
}

void writeOrigin(HeaderWriter& header, const Observation& observation, const NewFile& output) {
    if (!output.channels.empty())
        header.longText("CPIX", output.channels, "Channel binning of CHANNEL column");
    header.integer("MINCHAN", output.minChannel, "minimum channel included in bin");
    header.integer("MAXCHAN", output.maxChannel, "maximum channel include in bin");
    header.text("TELESCOP", observation.telescope, "Telescope (mission) name");
    header.text("INSTRUME", cfaces::fromPadded(gtinfo_.instrume, 80), "Instrument name");
    header.text("OBJECT", cfaces::fromPadded(gtinfo_.object, 80),
                "OBJECT from the FIRST input file");
    writePointing(header, "RA", "DEC");
    header.texts("ROWID", output.columns, "Column Name processed");
    header.longTexts("FILEN", output.inputs, "Input files input to produce this file");
    header.text("ORIGIN", "QURM/VZOD", "origin of fits file");
    writeCreator(header);
    header.date();
}

// Writes to the current HDU, which has to be the new table.
void writeTableHeader(fitsfile* file, const Mode& mode, const Observation& observation,
                      const NewFile& output, const Bins& bins, double firstBin) {
    constexpr int nullDecimals = 8;
    HeaderWriter header(file);
    writeClass(header, mode);
    header.text("TIMESYS", cfaces::fromPadded(gtinfo_.timesys, 40), "The time system used was");
    writeDates(header, DateOrder::byMoment);
    header.text("TIMEUNIT", "s", "unit for TSTARTI/F and TSTOPI/F, TIMEZERO");
    // Zero fits the times of writeRows, which are those of a bin's start: number - 1 bins after
    // the zero time.
    header.fixed("TIMEPIXR", 0, 1, "Timestamps give leading edge of bin");
    if (!observation.hasCorrectedColumn)
        header.text("TIMEREF", observation.timeReference, "No path length corrections");
    writeReferenceDate(header);
    if (output.null) header.shortReal("TNULL", *output.null, nullDecimals, "TNULL value");
    writeTimes(header, observation, output, bins, firstBin);
    writeCorrections(header, observation);
    writeComments(file);
    writeOrigin(header, observation, output);
}

/// Returns the unit.
int create(const NewFile& output, const Mode& mode, const Bins& bins, double firstBin) {
    // Tested before anything is created: 160 characters pass, 161 don't.
    if (output.name.size() > longestName)
        throw cfaces::Failure(FILE_NOT_CREATED, "The output's name is too long: " + output.name);
    const Observation observation = readObservation(output.inputs, Product::lightCurve);
    echo({" ", "Creating output light curve file:", output.name});
    const int unit =
        createOutput(output.name, output.inputs, "Error cannot write  LIGHTCURVE file");
    fitsfile* file = CUnit2FITS(unit);
    writePrimary(file, observation, output);
    int status = 0;
    // The table grows with its rows.
    if (fitscalls::appendTable(file, std::string(mode.extension), 0,
                               tableColumns(mode, bins.bandCount), &status)) {
        // The unit is given up here because the caller doesn't get to know it when this throws.
        abandonOutput(unit);
        throw cfaces::Failure(status, "Error in writing header information");
    }
    writeTableHeader(file, mode, observation, output, bins, firstBin);
    return unit;
}

// Puts the end of the last written bin into the header. With a first bin at 108, bins of 2 s and
// lastTime 6, the stop is 8 counted from the first bin and 108 + 8 - 100 = 16 counted from 100.
// The reference is worked out anew, so offset_value_ must still be what it was at creation.
void updateStopTime(fitsfile* file, const Bins& bins, double firstBin, double lastTime) {
    const double firstTime = bins.zeroTime + firstBin * bins.size;
    const TimeReference reference = findTimeReference(firstTime);
    const double end = bins.size + lastTime;
    const double stop = reference.isFirstBin ? end : firstTime + end - reference.time;
    constexpr int decimals = 8;
    // The whole part and the fraction have a keyword each, which keeps digits that one number
    // would lose: 16.25 becomes 16 and 0.25.
    const double whole = std::trunc(stop);
    int status = 0;
    if (fits_modify_key_lng(file, "TSTOPI", std::llrint(whole), "integer observation stop time",
                            &status))
        reportProblem("Error updating keyword TSTOPI", status);
    // Cleared so that a failure with the first keyword doesn't make CFITSIO skip the second.
    status = 0;
    if (fits_modify_key_dbl(file, "TSTOPF", roundedTo(decimals, stop - whole), realDecimals,
                            "fractional observation stop time", &status))
        reportProblem("Error updating keyword TSTOPF", status);
}

// rows is the total over the calls, not what the last one added. Failures are shown but don't stop
// the others, hence the status that starts from 0 again.
void updateHeader(fitsfile* file, int rows, double onTime) {
    int status = 0;
    if (fits_modify_key_lng(file, "NAXIS2", rows, "number of rows in table", &status))
        echo({"ERROR in updating number of rows in LIGHTCURVE"});
    status = 0;
    if (fits_modify_key_dbl(file, "ONTIME", onTime, realDecimals, "time on source", &status))
        echo({"ERROR in updating ONTIME in LIGHTCURVE"});
    status = 0;
    // Comes after NAXIS2 is set, because CFITSIO takes its idea of the table's structure from the
    // header's keywords.
    if (fits_set_hdustruc(file, &status)) echo({"ERROR in Redefining the LIGHTCURVE output file"});
}

// The message has the limit as text, so it must change together with mostBands.
void requireMode(const std::optional<Mode>& mode, const std::string& name, int bandCount) {
    if (!mode) throw cfaces::Failure(1, "A light curve can't have the type " + name);
    if (bandCount < 1 || bandCount > mostBands)
        throw cfaces::Failure(
            1, "A light curve has from 1 to 84 bands, not " + std::to_string(bandCount));
}

}  // namespace
}  // namespace qvz

using cfaces::fromPadded;

// Does nothing if status is already set, and sets it to 1 for a failure of whatever kind. onTime
// comes back rounded to 8 decimals. firstBin and writtenRows are results of a call that creates,
// and inputs of one that appends.
void wrtlcfile_(const char* files, const char* root, int* unit, const int* binCount,
                const int* fileCount, const char* modeName, const char* extension,
                const double* zeroTime, const double* startTime, const double* stopTime,
                double* onTime, const double* binSize, const int* bandCount, const int* countsRoom,
                const int* hasNull, const float* null, const int* columnCount, const char* columns,
                const double* counts, const double* exposures, const double* divisors,
                const double* binNumbers, const void*, const int* minChannel, const int* maxChannel,
                const char* otherChannels, const char* channels, const int*, const void*,
                const int* shallCreate, double* firstBin, int* writtenRows, int* status,
                int filesLength, int rootLength, int modeLength, int extensionLength,
                int columnsLength, int otherChannelsLength, int channelsLength) {
    constexpr int decimals = 8;
    if (*status != 0) return;
    // Settled before create runs, which changes the unit.
    const bool isNew = *shallCreate == 1 || *unit == 0;
    if (!isNew && *writtenRows < 0) {
        qvz::echo({" ", "    ********Error**********    ",
                   " Attempting to move to a negative row! ", " Cannot continue aborting "});
        *status = 1;
        return;
    }
    const qvz::Bins bins{*binCount,  *bandCount,  counts,   exposures, divisors,
                         binNumbers, *countsRoom, *binSize, *zeroTime};
    *onTime = qvz::roundedTo(decimals, *onTime);
    const auto create = [&](const qvz::Mode& mode) {
        *unit = *writtenRows = 0;
        // Bin number 5 gives 4 bins to leave out before the first row. Without bins, or with a
        // first number below 2, the count starts at zeroTime itself.
        const double first = *binCount > 0 ? qvz::wholePart(binNumbers[0] - 1) : 0;
        *firstBin = first < 1 ? 0 : first;
        const qvz::NewFile output{
            qvz::fromPaddedArray(files, *fileCount, filesLength),
            qvz::fromPaddedArray(columns, *columnCount, columnsLength),
            fromPadded(root, rootLength) + fromPadded(extension, extensionLength),
            qvz::chosenText(fromPadded(channels, channelsLength),
                            fromPadded(otherChannels, otherChannelsLength)),
            *startTime,
            *stopTime,
            *onTime,
            *minChannel,
            *maxChannel,
            *hasNull ? std::optional(*null) : std::nullopt};
        *unit = qvz::create(output, mode, bins, *firstBin);
    };
    // The mode is checked first, so a wrong type or number of bands leaves no new file behind. A
    // call that creates then goes on to write its own rows.
    const auto write = [&] {
        const std::string name = fromPadded(modeName, modeLength);
        const auto mode = qvz::findMode(name);
        qvz::requireMode(mode, name, *bandCount);
        if (isNew) create(*mode);
        fitsfile* file = CUnit2FITS(*unit);
        const qvz::Written written = qvz::writeRows(file, *mode, bins, *firstBin, *writtenRows);
        *writtenRows += written.rows;
        qvz::updateHeader(file, *writtenRows, *onTime);
        // lastTime is 0 if no rows were added or the last one is the file's first bin; the stop in
        // the header then stays.
        if (written.lastTime != 0) qvz::updateStopTime(file, bins, *firstBin, written.lastTime);
    };
    int failed = 0;
    cfaces::guarded(&failed, write, [](const std::exception& error) { jyv::error(error.what()); });
    quvels::reportFitsStatus(failed);
    if (failed) *status = 1;
}
