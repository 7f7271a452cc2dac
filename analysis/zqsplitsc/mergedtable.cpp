/*
 * Builds the CHU123 table in a new file and fills it through a buffer. The constructor copies the
 * primary header, defines the columns and copies the keywords that concern the observation; write
 * then collects rows in memory and empties the buffer when it is full; finish writes the rest and
 * closes the file. The order of columns in addColumns and the order in which write fills them have
 * to agree, as columns are found by position alone.
 */
#include "mergedtable.h"

#include <algorithm>

#include "highfits/cards.h"
#include "highfits/checkedfile.h"
#include "reports/reports.h"
#include "zwio.h"

using reports::Failure;
using reports::tell;

namespace zqsplitsc {
namespace {

// Serves both as the size asked for the buffers and as the count at which write empties them; the
// two must stay equal.
constexpr long rowsAtOnce = 1000;

// The comment of a TTYPE card describes its column. Without the card the comment is empty and the
// run goes on.
std::string commentOf(const FitsHeader& header, int column) {
    const std::string keyword = "TTYPE" + std::to_string(column);
    if (const FitsCard* card = highfits::findCard(header, keyword.c_str())) return card->comment;
    zovtaq_chat(2, "%s: NOT FOUND colKeyName=%s \n", reports::toolName().c_str(), keyword.c_str());
    return "";
}

/// Whether a record tells of the observation, and not of its own table.
bool isAboutData(char* record) { return fits_get_keyclass(record) > TYP_WCS_KEY; }

// CFITSIO calls do nothing once status is set, so a single check at the end catches the first
// error.
void copyKeywords(fitsfile* from, fitsfile* to, const std::string& name) {
    int count = 0, status = 0;
    fits_get_hdrspace(from, &count, nullptr, &status);
    for (int i = 1; i <= count; ++i) {
        char record[FLEN_CARD] = "";
        fits_read_record(from, i, record, &status);
        if (isAboutData(record)) fits_write_record(to, record, &status);
    }
    if (status)
        throw Failure().line("Unable to copy keywords to\n").line("'%s' file.\n", name.c_str());
}

}  // namespace

MergedTable::MergedTable(const std::string& name, const std::string& housekeeping)
    : name_(name), file_(highfits::ReportedFile::create(name.c_str())) {
    highfits::ReportedFile heads(housekeeping.c_str());
    if (!heads)
        throw Failure().line("Unable to open\n").line("'%s' file. \n", housekeeping.c_str());
    if (!file_) throw Failure().line("Unable to create\n").line("'%s' file. \n", name.c_str());
    if (CopyHdu(heads, file_, 1))
        throw Failure()
            .line("Unable to copy primary header to\n")
            .line("'%s' file.\n", name.c_str());
    if (!heads.moveTo(2))
        throw Failure()
            .line("Unable to move in primary header\n")
            .line("in '%s' file.\n", housekeeping.c_str());
    header_ = NewBintableHeader(rowsAtOnce, &table_);
    AddCard(&header_, "EXTNAME", valueText, "CHU123", "name of this binary table extension");
    // The first table's header supplies the comments for the columns of all three heads.
    FitsHeader first = RetrieveFitsHeader(heads);
    addColumns(first);
    ReleaseBintable(&first, nullptr);
    EndBintableHeader(&header_, &table_);
    FinishBintableHeader(file_, &header_, &table_);
    // Must follow the finished header: the records are added to the extension where the file now
    // stands.
    copyKeywords(heads, file_, name);
}

// In the housekeeping table column 1 is the time, 2 the quaternion and 3 onwards the status
// values. The new table has the time once and then 14 columns for each head, so the second
// quaternion, CHUQ2, has index 15 in table_.data.
void MergedTable::addColumns(const FitsHeader& housekeeping) {
    const auto add = [&](const std::string& name, const std::string& comment, const char* format,
                         const char* unit) {
        AddColumn(&header_, &table_, name.c_str(), comment.c_str(), format, columnUnit, unit,
                  "physical unit of field");
    };
    std::string timeComment;
    for (int head = 0; head < headCount; ++head) timeComment += commentOf(housekeeping, 1) + " ";
    add(timeColumn, timeComment, "D", "s");
    AddComment(&header_, "TIME refers to the midpoint of the starlight integration-interval.");
    AddComment(&header_, "For the heads' status see the star tracker's user manual");
    AddComment(&header_, "and its interface control document.");
    for (int head = 1; head <= headCount; ++head) {
        const std::string number = std::to_string(head);
        add(quaternionColumn + number, commentOf(housekeeping, 2), "4D", "NA");
        for (int i = 0; i < statusCount; ++i)
            add(statusColumns[i].name + number, commentOf(housekeeping, 3 + i),
                statusColumns[i].format, statusColumns[i].unit);
    }
}

void MergedTable::write(double time, const HeadRows& rows) {
    // Emptied before the new row is stored, so a full buffer is never overrun; the last rows wait
    // for finish.
    if (buffered_ == rowsAtOnce) {
        WriteFastBintable(file_, &table_, buffered_, 0);
        buffered_ = 0;
    }
    static_cast<double*>(table_.data[0])[buffered_] = time;
    int column = 1;
    for (const HeadRow& head : rows) {
        // A quaternion takes four places in each row, so buffered row 3 starts at element 12.
        std::ranges::copy(head.quaternion,
                          static_cast<double*>(table_.data[column++]) + 4 * buffered_);
        for (const int value : head.status) {
            void* data = table_.data[column];
            // The buffer's element size follows the column's format: "I" holds 16 bits and "B" one
            // byte. Writing with the wrong size would spoil neighbouring rows.
            if (table_.type[column++] == valueShort)
                static_cast<std::int16_t*>(data)[buffered_] = static_cast<std::int16_t>(value);
            else
                static_cast<unsigned char*>(data)[buffered_] = static_cast<unsigned char>(value);
        }
    }
    ++buffered_;
}

// To be called once, after the last write. Without it the buffered rows are lost, as the
// destructor releases memory but writes nothing.
void MergedTable::finish() {
    const long rows = WriteFastBintable(file_, &table_, buffered_, 1);
    tell(2, "Info: Write '%d' rows in file '%s'.\n", int(rows), name_.c_str());
    highfits::renewChecksums(file_, name_.c_str());
    highfits::closeFile(file_, name_.c_str());
}

}  // namespace zqsplitsc
