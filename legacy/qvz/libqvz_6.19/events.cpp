/*
 * Reads lists of events from table rows, regroups the 16-bit words of events by unit and time, and
 * writes rows of a time and bits through CFITSIO. Files are named by unit numbers, which
 * CUnit2FITS translates at each access. Read_Line takes a row's columns in order through a
 * RowReader, and Reorder_Events rests on ZWU_ID and Check_Time. Failures in Read_Line and
 * Add_Event_X print a complaint and end the process with 1, so their callers get no error back,
 * whereas int2log_ leaves its status to the caller.
 */
#include "events.h"

#include <fitsio.h>

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <string>
#include <vector>

#include "fitsunits/fitsunits.h"
#include "libjyv/messages.h"
#include "messages/messages.h"
#include "reports.h"

namespace {

using qvz::echo;

void requireRead(int status, const char* complaint) {
    if (status == 0) return;
    echo({" "});
    qvz::reportProblem(complaint, status);
    std::exit(1);
}

/// A row's fields, one after the other.
class RowReader {
public:
    // Starts from the caller's status: CFITSIO does nothing when it is already nonzero, and the
    // first call of next then reports it.
    RowReader(int unit, long long row, int status)
        : file_(CUnit2FITS(unit)), row_(row), status_(status) {}

    template <typename Value>
    void next(int type, Value* values, long long count, const char* complaint) {
        // Each call moves on by one column, so the calls must follow the table's column order. The
        // null value pointer is null, so CFITSIO doesn't check for undefined cells.
        fits_read_col(file_, type, column_++, row_, 1, count, nullptr, values, nullptr, &status_);
        requireRead(status_, complaint);
    }

private:
    fitsfile* file_;
    long long row_;
    int status_, column_ = 1;
};

// The rows of a list are numbered from 1. Another number means that the rows are out of order, and
// the events would land in the wrong places.
void requireSequence(int place, int expected, long long row, int rows, int events, int rowSize) {
    if (place == expected) return;
    echo({" ", "ERROR!!! PartRowSeq and icount do not agree!",
          "This indicates that a ROW is out of ORDER!",
          "Cannot continue... Check data.... Aborting!!!!"});
    std::printf("Icount is %i and PartRowSeq[0] is %i\n", expected, place);
    std::printf("The row that we are reading is %lld\n", row);
    std::printf("Max count is %i, number of Events %i, rount is %i \n", rows, events, rowSize);
    std::exit(1);
}

}  // namespace

int Read_Line(int unit, int* row, double* time, int* lost, unsigned char* trigger,
              unsigned char* spillage, int* events, int rowSize, int columnCount, int* status) {
    constexpr int largestRow = 16384, columnsWithLost = 7;
    if (rowSize < 1 || rowSize > largestRow) {
        echo({" ", "Rows can't have " + std::to_string(rowSize) + " events"});
        std::exit(1);
    }
    // A row is read whole into this buffer, as the last one may be only partly filled and its rest
    // mustn't reach events.
    std::vector<int> rowEvents(rowSize);
    int count = 0, rows = 1;
    // The first pass sets the true number of rows from the count: 250 events at 100 a row give
    // (250 + 99) / 100 = 3.
    for (int k = 1; k <= rows; ++k) {
        const long long number = *row + static_cast<long long>(k);
        int place = 0;
        RowReader reader(unit, number, *status);
        reader.next(TDOUBLE, time, 1, "Could not get Timestamp");
        reader.next(TINT, &count, 1, "Could not get number of Events");
        *lost = 0;
        // Without this column the later ones move up by one, which works because the reader counts
        // just the columns it reads.
        if (columnCount >= columnsWithLost)
            reader.next(TINT, lost, 1, "Could not get Lost Event Counts");
        // The spillage comes before the trigger in the table, unlike in the parameters.
        reader.next(TBYTE, spillage, 1, "Could not get read SpillageFlag");
        reader.next(TBYTE, trigger, 1, "Could not get read triggerFlags");
        // A list without events takes a row, too.
        if (k == 1) rows = std::max((std::max(count, 0) + rowSize - 1) / rowSize, 1);
        reader.next(TINT, &place, 1, "Could not get PartRowSeq value");
        requireSequence(place, k, number, rows, count, rowSize);
        reader.next(TINT, rowEvents.data(), rowSize, "Could not get eventList");
        // With 250 events at 100 a row, the third row has 200 before it and copies 50. The clamp
        // also turns a negative count into no copy.
        const int before = (k - 1) * rowSize;
        std::copy_n(rowEvents.begin(), std::clamp(count - before, 0, rowSize), events + before);
    }
    echo({"Searching data. Reading rows: " + std::to_string(*row + 1) + " to " +
          std::to_string(*row + rows) + ", from input unit:" + std::to_string(unit)});
    *status = 0;
    *row += rows - 1;
    // *row has moved on by one less than the rows read: from 5, a list in rows 6 to 8 leaves 7. A
    // caller must add 1 to get to the next list.
    return count;
}

namespace {

// The highest bit marks the word, the three below it hold the unit's number and the lowest twelve
// the time tag.
constexpr unsigned short marked = 0x8000, tagBits = 0x0fff;

int timeTag(unsigned short word) { return word & marked ? word & tagBits : 0; }

}  // namespace

// 0xB005 is marked and gives 3, as 0xB & 7 is 3.
int ZWU_ID(unsigned short word) { return word & marked ? word >> 12 & 7 : -1; }

// Two unmarked words agree. Otherwise the tags may differ by 1, or by 4095, since the 12-bit
// counter wraps and 0xfff is next to 0. An unmarked word counts as tag 0 against a marked one.
int Check_Time(unsigned short a, unsigned short b) {
    if (!((a | b) & marked)) return 1;
    const int difference = std::abs(timeTag(a) - timeTag(b));
    return difference <= 1 || difference == tagBits;
}

int Reorder_Events(unsigned short** words, unsigned short first, int count, int wordCount) {
    constexpr int largestGroup = 10;
    // Groups outside these limits return 0 untouched.
    if (count > largestGroup || wordCount > largestGroup || wordCount < 1) return 0;
    // The reference for the whole group. It can't change during the exchanges, as these start with
    // the second word.
    const int id = ZWU_ID(words[0][first]);
    // What the exchanges are decided by stays as it was.
    const std::vector<unsigned short> last(words[wordCount - 1] + first,
                                           words[wordCount - 1] + first + std::max(count, 1));
    // The copy above holds at least one word, so last[0] exists even for a count of 0. Times are
    // compared by the last word of each event.
    for (int k = 1; k < wordCount; ++k) {
        if (ZWU_ID(words[k][first]) == id) continue;
        for (int j = 1; j < count - 1; ++j)
            if (ZWU_ID(words[k][first + j]) == id && Check_Time(last[0], last[j])) {
                // Exchanges this one word and leaves the events' other words in place, so each
                // word finds its own partner.
                std::swap(words[k][first], words[k][first + j]);
                break;
            }
    }
    // A failure here leaves the exchanges made so far in place.
    for (int k = 0; k < wordCount; ++k)
        if (ZWU_ID(words[k][first]) != id) {
            std::printf("Switching failed %i %i %i \n", k, id, words[k][first]);
            return 0;
        }
    return 1;
}

namespace {

// Closes the output first, so that the rows written before the failure are kept, and exits with 1
// even if closing succeeds.
[[noreturn]] void endWriting(int unit) {
    if (const int status = qvz::closeUnit(unit)) {
        echo({" "});
        qvz::reportProblem("Could not close output file", status);
    }
    std::exit(1);
}

/// The table ends before the row then.
void dropFrom(int unit, int row) {
    fitsfile* file = CUnit2FITS(unit);
    const auto report = [](const char* complaint, int status) {
        if (status == 0) return false;
        echo({" "});
        qvz::reportProblem(complaint, status);
        return true;
    };
    // One status runs through all three calls, and CFITSIO skips those after a failure, so a
    // single check is enough. With 100 rows and row 98, 3 rows go and NAXIS2 becomes 97.
    int status = 0;
    LONGLONG rows = 0;
    fits_get_num_rowsll(file, &rows, &status);
    fits_delete_rows(file, row, rows - row + 1, &status);
    fits_modify_key_lng(file, "NAXIS2", row - 1, " Number of rows ", &status);
    if (report("Could not update total number of rows output in output file", status)) std::exit(1);
    // Makes CFITSIO take up the table's structure again from the header, where NAXIS2 was set
    // directly.
    fits_set_hdustruc(file, &status);
    if (report("Could not update structure of output in output file", status)) std::exit(1);
}

}  // namespace

void Add_Event_X(int unit, int row, int* bits, double time) {
    constexpr int bitCount = 24, column = 2;
    int status = 0;
    if (fits_write_col(CUnit2FITS(unit), TDOUBLE, 1, row, 1, 1, &time, &status)) {
        echo({" "});
        qvz::reportProblem("Could not put TIME information into outputfile", status);
        endWriting(unit);
    }
    // Takes pointers because int2log_ can be called from Fortran, too.
    int2log_(&unit, &column, &row, &bitCount, bits, &status);
    if (status == 0) return;
    echo({" ", "Could not put BIT information into outputfile"});
    std::printf("Status returned was %i\n", status);
    quvels::reportFitsStatus(status);
    // The time is already in the row by now, so the row is cut off before closing. Otherwise the
    // file would end with a time without its bits.
    dropFrom(unit, row);
    endWriting(unit);
}

void int2log_(const int* unit, const int* column, const int* row, const int* count,
              const int* values, int* status) {
    std::vector<char> bits(std::max(*count, 0));
    // Reverses the order and sets a bit just for the value 1: the values 1, 0, 0 are written as 0,
    // 0, 1. A negative count writes nothing.
    for (std::size_t i = 0; i < bits.size(); ++i) bits[i] = values[bits.size() - 1 - i] == 1;
    fits_write_col_bit(CUnit2FITS(*unit), *column, *row, 1, std::ssize(bits), bits.data(), status);
}

void printerror(int status) {
    char text[FLEN_STATUS], message[FLEN_ERRMSG];
    if (status) echo({"\n*** Error occurred during program execution ***"});
    fits_get_errstatus(status, text);
    echo({"\nstatus = " + std::to_string(status) + ": " + text});
    // Each call takes one message off CFITSIO's stack and returns 0 once it is empty, so the
    // heading appears only if there is a message.
    for (bool isFirst = true; fits_read_errmsg(message); isFirst = false) {
        if (isFirst) echo({"\nError message stack:"});
        echo({std::string(" ") + message});
    }
    std::exit(status);
}

void QVZ_Fcecho(const char* text) { echo({text}); }
