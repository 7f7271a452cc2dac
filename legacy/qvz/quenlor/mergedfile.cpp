/*
 * Writes the merged file: a primary HDU copied from one input, a new table with the sums, and a
 * last HDU copied from an input, with good times cut to what the inputs share. In the table the
 * keywords go before the rows, because RowWriter fills in the checksums that writeHeader leaves
 * places for. writeRows takes one input's times and lets sumAt collect the rows of the same step.
 * An input's file has one current HDU, which copyHdu and commonGoodTimes set back to the science
 * array when they are done.
 */
#include "mergedfile.h"

#include <algorithm>
#include <bit>
#include <cstdint>
#include <cstring>
#include <numeric>

#include "arithmetic/intervals.h"
#include "fitscalls/fitscalls.h"
#include "fitscalls/times.h"
#include "libzwutils_2.7/outputfile.h"
#include "parameters.h"

namespace quenlor {
namespace {

// CFITSIO's routines do nothing once status is set, so one check behind a series of them is
// enough.
void require(int status, const char* message) {
    if (status) throw Failure(message, status);
}

// --- Header ---

/// Where a keyword's value comes from: start and stop are those of the time that all inputs cover.
enum class Source { last, start, stop, text, dataMode, descriptor };

struct Keyword {
    const char *name, *comment;  ///< without a comment it takes that of the inputs' TDDES2
    Source source = Source::last;
    const char* text = "";
};

// The cards are written in this order. correctTimes goes through the same list, so an entry with
// Source::start or Source::stop also changes the copied HDUs.
constexpr Keyword keywords[] = {
    {"TDDES1", nullptr},
    {"TDDES2", nullptr, Source::descriptor},
    {"1CDLT2", nullptr},
    {"1CTYP2", nullptr, Source::text, "TIME"},
    {"ORIGIN", " ", Source::text, "QVZ-SOC"},
    {"HDUCLASS", "format conforms to OGIP/VZOD standards", Source::text, "OGIP"},
    {"HDUCLAS1", "An array merged from concurrent data", Source::text, "ARRAY"},
    {"HDUCLAS2", " ", Source::text, "TOTAL"},
    {"HDUCLAS3", " ", Source::text, "COUNT"},
    {"DATE", "FITS file creation date (dd/mm/yy)"},
    {"DATE-OBS", "Start date for data", Source::start},
    {"TIME-OBS", "Start time for data", Source::start},
    {"DATE-END", "End date for data", Source::stop},
    {"TIME-END", "End time for data", Source::stop},
    {"TIMESYS", "QVZ time will be TT (Terrestrial Time)"},
    {"MJDREFI", "1994.0(UTC) expressed in TT (integer part)"},
    {"MJDREFF", "1994.0(UTC) expressed in TT (fractional part)"},
    {"MJDREF", "1994.0(UTC) expressed in TT"},
    {"TIMEZERO", "Clock correction"},
    {"TIMEZERI", "Clock correction (integer part)"},
    {"TIMEZERF", "Clock correction (fractional part)"},
    {"TIMEUNIT", " "},
    {"TIMEREF", "Where the times are those of"},
    {"TASSIGN", "Where the times were assigned"},
    {"TSTART", "As in the TIME column: raw spacecraft clock", Source::start},
    {"TSTOP", "add TIMEZERO and MJDREF for absolute TT", Source::stop},
    {"OBJECT", "Source information block"},
    {"OBSERVER", "Observation information block"},
    {"OBS_ID", "<proposal>-<target>-<viewing>-<seq no><type>"},
    {"TELESCOP", " "},
    {"INSTRUME", " "},
    {"OBS_MODE", "Pointing, slew, or scan"},
    {"TIMEDEL", "Time resolution"},
    {"DELTAT", "Telemetry interval"},
    {"GAINAPP", "Ph analyzer gain correction applied?"},
    {"TDDES", "Root: Root data descriptor"},
    {"DATAMODE", "Combined SB mode", Source::dataMode},
    {"TIERRELA", "Short-term clock stability"},
    {"TIERABSO", "Absolute precision of clock correction"},
    {"RA_PNT", "Nominal pointing"},
    {"DEC_PNT", "Nominal pointing"},
    {"EQUINOX", "J2000.0"},
    {"RADECSYS", "Julian coordinate reference frame"},
};

// A card has 80 characters, of which the name with "= " takes 10 and the quotes 2.
constexpr std::size_t longestCard = 68;

void writeText(fitsfile* file, const char* name, const std::string& text, const char* comment,
               int* status) {
    if (text.size() > longestCard) fits_write_key_longwarn(file, status);
    fitscalls::writeText(file, name, text.c_str(), comment, status);
}

/// One that the input lacks is left out.
void copyKey(fitsfile* from, fitsfile* to, const char* name, const char* comment, int* status) {
    const fitscalls::Quiet quiet;
    const auto text = fitscalls::readKey<std::string>(from, name);
    // A long text fills more than one card, so it is read whole and written anew.
    if (text && text->size() > longestCard) return writeText(to, name, *text, comment, status);
    fitscalls::copyKey(from, name, to, name, status);
    // Set back, so that the keywords after a lacking one are still written.
    if (*status == KEY_NO_EXIST)
        *status = 0;
    else
        fits_modify_comment(to, name, comment, status);
}

/// None for a text.
const ScienceArray* inputOf(Source source, const Merged& merged) {
    return source == Source::last    ? merged.lastGiven
           : source == Source::start ? merged.startsLast
           : source == Source::stop  ? merged.stopsFirst
                                     : nullptr;
}

void writeHeader(fitsfile* file, const Merged& merged) {
    char value[FLEN_VALUE], descriptorComment[FLEN_COMMENT] = "";
    int status = 0;
    fits_read_keyword(merged.lastGiven->file(), "TDDES2", value, descriptorComment, &status);
    for (const auto& [name, ownComment, source, text] : keywords) {
        const char* comment = ownComment ? ownComment : descriptorComment;
        if (const ScienceArray* const input = inputOf(source, merged))
            copyKey(input->file(), file, name, comment, &status);
        else
            writeText(file, name,
                      source == Source::text       ? text
                      : source == Source::dataMode ? merged.dataMode
                                                   : merged.descriptor,
                      comment, &status);
    }
    // Places for what is only known behind the rows, which would have to move for new cards then.
    writeText(file, "DATASUM", "0", "checksum of the rows", &status);
    // An encoded checksum has 16 characters, so finish can replace this text without changing the
    // header's size.
    writeText(file, "CHECKSUM", std::string(16, '0'), "checksum of the whole HDU", &status);
    require(status, "Can't write the keywords of the merged table");
}

// --- Rows ---

/// Rows as the file holds them: the highest byte of each number first. They are written in blocks,
/// and their checksum is found on the way: to read them again takes longer than to merge them.
class RowWriter {
public:
    // rowSize must be exactly the number of bytes that the calls of add give for one row. The
    // spare bytes lie behind the block, for the padding in flush.
    RowWriter(fitsfile* file, std::size_t rowSize)
        : file_(file),
          rowSize_(rowSize),
          bytes_(blockSize(rowSize) + spare),
          next_(bytes_.data()) {}

    // FITS wants the highest byte first, and swapping gives that on a little-endian machine.
    void add(double value) {
        next_ = stored(__builtin_bswap64(std::bit_cast<std::uint64_t>(value)), next_);
    }
    void add(unsigned char value) { next_ = stored(value, next_); }
    /// As numbers of 16 bits. False when one doesn't fit.
    template <typename Number>
    bool add(const std::vector<Number>& values) {
        // A local place stays in a register, which this loop needs to be quick.
        unsigned char* place = next_;
        bool isAnyCut = false;
        for (const Number value : values) {
            const auto cut = static_cast<std::int16_t>(value);
            // As 16 bits 40000 becomes -25536, which differs and so marks it. The cut number is
            // stored all the same, so the caller has to stop then.
            isAnyCut |= cut != value;
            place = stored(__builtin_bswap16(cut), place);
        }
        next_ = place;
        return !isAnyCut;
    }
    void endRow() {
        // A block is a whole number of rows, so the sizes meet exactly. With a wrong rowSize they
        // could miss each other, and add would write beyond the buffer.
        if (size() + spare == bytes_.size()) flush();
    }
    /// Writes the last rows, and the checksums with them.
    void finish() {
        flush();
        // The order matters: flush completes sum_, DATASUM takes it, and fits_update_chksum relies
        // on DATASUM instead of reading the rows. "&" keeps the card's comment.
        fits_modify_key_str(file_, "DATASUM", std::to_string(sum_).c_str(), "&", &status);
        fits_update_chksum(file_, &status);
    }
    int status = 0;

private:
    static constexpr std::size_t word = 4, spare = word - 1;

    /// Only the last block may end within a word.
    static std::size_t blockSize(std::size_t rowSize) {
        constexpr std::size_t usual = 1 << 19;
        // Gives whole rows and whole words: a row of 274 bytes leads to 1096 * 478 = 523888 bytes,
        // which are 1912 rows. Where four rows exceed the usual size, a block is just these four.
        return word * rowSize * std::max<std::size_t>(usual / (word * rowSize), 1);
    }
    template <typename Value>
    static unsigned char* stored(Value value, unsigned char* place) {
        std::memcpy(place, &value, sizeof value);
        return place + sizeof value;
    }
    std::size_t size() const { return next_ - bytes_.data(); }

    void flush() {
        // finish comes here with nothing left when the last row has filled a block.
        if (size() == 0) return;
        fits_write_tblbytes(file_, nextRow_, 1, static_cast<LONGLONG>(size()), bytes_.data(),
                            &status);
        nextRow_ += static_cast<long>(size() / rowSize_);
        // FITS fills the data up with zeros, so an unfinished last word counts with zeros too: 822
        // bytes are 205 words and 2 bytes, and 2 zeros complete the next word.
        std::fill_n(next_, spare, 0);
        for (const unsigned char* place = bytes_.data(); place < next_; place += word) {
            std::uint32_t value;
            std::memcpy(&value, place, word);
            // The carries gather in the upper half of sum_ until the block ends: 0x100000002 then
            // becomes 3.
            sum_ += __builtin_bswap32(value);
        }
        // What is carried over comes back at the low end.
        while (sum_ >> 32) sum_ = (sum_ & 0xffffffff) + (sum_ >> 32);
        next_ = bytes_.data();
    }

    fitsfile* file_;
    std::size_t rowSize_;
    std::vector<unsigned char> bytes_;
    unsigned char* next_;
    long nextRow_ = 1;
    std::uint64_t sum_ = 0;
};

struct Sums {
    std::vector<int> elements;
    std::vector<long long> inputs;
    // No sums: they are those of the last input, in the order of the merge, that has a row for the
    // time.
    unsigned char spillage, modeSpecific;
};

/// Inputs without a row for this time add nothing.
void sumAt(double step, const std::vector<const ScienceArray*>& arrays,
           std::vector<RisingSearch>& searches, Sums& sums) {
    std::ranges::fill(sums.elements, 0);
    std::ranges::fill(sums.inputs, 0);
    for (std::size_t i = 0; i < arrays.size(); ++i) {
        // searches[i] belongs to arrays[i], and step must rise from call to call, as rowAt doesn't
        // go back.
        const auto found = searches[i].rowAt(step);
        if (!found) continue;
        const ScienceArray::Row& row = arrays[i]->read(*found);
        long long total = 0;
        for (std::size_t element = 0; element < row.counts.size(); ++element) {
            sums.elements[element] += row.counts[element];
            total += row.counts[element];
        }
        sums.inputs[i] = total;
        sums.spillage = row.spillage;
        sums.modeSpecific = row.modeSpecific;
    }
}

/// One row for each of the shortest input that counts, at its time.
void writeRows(fitsfile* file, const Merged& merged, const ScienceArray& shortest) {
    const int inputCount = static_cast<int>(merged.arrays.size());
    Sums sums{std::vector<int>(merged.arrays[0]->elementCount), std::vector<long long>(inputCount),
              0, 0};
    std::vector<int> channels(inputCount);
    std::iota(channels.begin(), channels.end(), 1);
    // The time takes 8 bytes, an element 2, an entry in the two lists of inputs 2, and the last
    // two columns 1 each: 128 elements and 2 inputs give 8 + 2 * (128 + 4) + 2 = 274.
    RowWriter writer(file,
                     sizeof(double) + 2 * (sums.elements.size() + 2 * sums.inputs.size()) + 2);
    std::vector<RisingSearch> searches;
    // The searches point into times() and rows, which mustn't change until the loop ends.
    for (const ScienceArray* array : merged.arrays)
        searches.emplace_back(array->times(), array->rows, merged.steps);
    // shortest is one of merged.arrays, so a step finds at least its own row, and its sorted list
    // without twins gives the rising steps that the searches need.
    for (const long row : shortest.rows) {
        const double time = shortest.times()[row - 1];
        sumAt(merged.steps.at(time), merged.arrays, searches, sums);
        // The order of these calls is that of the columns in createTable.
        writer.add(time);
        if (!writer.add(sums.elements) || !writer.add(sums.inputs))
            throw Failure("The counts at time " + std::to_string(time) +
                          " are too many for 16 bits");
        writer.add(channels);
        writer.add(sums.spillage);
        writer.add(sums.modeSpecific);
        writer.endRow();
        if (writer.status) break;
    }
    writer.finish();
    require(writer.status, "Can't write the rows of the merged table");
}

// --- File ---

constexpr int primary = 1, scienceArray = 2, behindArray = 3;  // HDUs of an input

/// Moves to the table, and returns its HDU; 0 where there is none.
int findGoodTimes(const ScienceArray& input) {
    int hdu = 0, status = 0;
    // The lack of such a table is no failure. The file stays at a table that was found, so the
    // callers have to move it back.
    if (fitscalls::moveToGoodTimes(input.file(), &status) == BAD_HDU_NUM) return 0;
    require(status, ("Can't find the good times of " + input.name).c_str());
    return fits_get_hdu_num(input.file(), &hdu);
}

bool tellsGoodTimes(fitsfile* table) {
    return fitscalls::findColumn(table, "START") && fitscalls::findColumn(table, "STOP");
}

/// What the good times of all inputs cover, in seconds. Those of one may lack a part of the
/// others'.
std::vector<intervals::Interval> commonGoodTimes(const Merged& merged) {
    const Window window = merged.common();
    // This is cut down input by input, and one without a table of good times leaves it as it is.
    // 100 to 200, with 90 to 150 and 160 to 210 from one input and 120 to 300 from another,
    // becomes 120 to 150 and 160 to 200.
    std::vector<intervals::Interval> common = {{window.first, window.last}};
    for (const ScienceArray* const input : merged.arrays) {
        int status = 0;
        if (findGoodTimes(*input) && tellsGoodTimes(input->file()))
            common = intervals::common(common, fitscalls::readIntervals(input->file(), &status));
        fits_movabs_hdu(input->file(), scienceArray, nullptr, &status);
        require(status, ("Can't read the good times of " + input->name).c_str());
    }
    return common;
}

/// The keywords that tell when one input begins and ends become those of all.
void correctTimes(fitsfile* copy, const ScienceArray& input, const Merged& merged, int* status) {
    for (const auto& [name, comment, source, text] : keywords) {
        const ScienceArray* const other = inputOf(source, merged);
        // The input that the value comes from needs no change, and a keyword is replaced only
        // where both files have it, not added.
        if ((source == Source::start || source == Source::stop) && other != &input &&
            fitscalls::readKey<std::string>(copy, name) &&
            fitscalls::readKey<std::string>(other->file(), name))
            fitscalls::copyKey(other->file(), name, copy, name, status);
    }
}

void copyHdu(const ScienceArray& input, int hdu, const Merged& merged, fitsfile* output) {
    int status = 0;
    fits_movabs_hdu(input.file(), hdu, nullptr, &status);
    // A damaged size would fill the disk.
    if (status == 0 && !fitscalls::isComplete(input.file())) status = END_OF_FILE;
    fits_copy_hdu(input.file(), output, 0, &status);
    correctTimes(output, input, merged, &status);
    // Must come behind the copying, since commonGoodTimes moves the inputs' files, this one among
    // them.
    if (tellsGoodTimes(output)) fitscalls::writeIntervals(output, commonGoodTimes(merged), &status);
    // Behind the changes above, since the checksum covers keywords and rows.
    fits_write_chksum(output, &status);
    fits_movabs_hdu(input.file(), scienceArray, nullptr, &status);
    require(status, ("Can't copy HDU " + std::to_string(hdu) + " of " + input.name).c_str());
}

void createTable(fitsfile* file, const Merged& merged, long rowCount) {
    const std::string elements = std::to_string(merged.arrays[0]->elementCount) + "I",
                      inputs = std::to_string(merged.arrays.size()) + "I";
    int status = 0;
    fitscalls::appendTable(file, "QVZ_SA", rowCount,
                           {{"Time", "D", "s"},
                            {"XeCnt", elements, "Count"},
                            {"Counts", inputs, "Count"},
                            {"Channel", inputs, " "},
                            {"Spillage", "B", "Count"},
                            {"ModeSpecific", "B", "Count"}},
                           &status);
    require(status, "Error creating binary table extension");
}

void writeAll(fitsfile* file, const Merged& merged) {
    const auto& arrays = merged.arrays;
    copyHdu(**std::ranges::min_element(arrays, {}, &ScienceArray::rowCount), primary, merged, file);
    // Only its rows become rows of the table, so steps that it lacks are dropped even where others
    // have them. It may be another input than that of the primary HDU, which is chosen by
    // rowCount.
    const auto fewest = std::ranges::min_element(
        arrays, {}, [](const ScienceArray* array) { return array->rows.size(); });
    createTable(file, merged, std::ssize((*fewest)->rows));
    writeHeader(file, merged);
    writeRows(file, merged, **fewest);
    const int goodTimes = findGoodTimes(*arrays[0]);
    // Without good times HDU 3 of the same input is copied, and it is a failure if that doesn't
    // exist.
    copyHdu(*arrays[0], goodTimes ? goodTimes : behindArray, merged, file);
}

std::unique_ptr<zwutils::OutputFile> create(const std::string& name) {
    try {
        return std::make_unique<zwutils::OutputFile>(name);
    } catch (const std::runtime_error& error) {
        throw Failure(std::string("Check the destination file, it may already exist ! ") +
                      error.what());
    }
}

}  // namespace

void writeMerged(const std::string& name, const Merged& merged) {
    const auto file = create(name);
    writeAll(*file, merged);
    file->finish(0);
}

}  // namespace quenlor
