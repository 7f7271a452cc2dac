/*
 * Prepares the heads' housekeeping tables and merges them. sortHeads runs an outside tool that
 * writes one sorted file for each head; mergeHeads opens these files, wraps each in a Head that
 * delivers rows by number, and lets the merge functions pull rows from them and push results into
 * a MergedTable. sortHeads has to run first, because the merge relies on rows in the order of
 * time. Files that are kept afterwards get their reference date in the primary header.
 */
#include "headtables.h"

#include <memory>
#include <optional>

#include "fitscalls/fitscalls.h"
#include "headmerge.h"
#include "highfits/cards.h"
#include "highfits/checkedfile.h"
#include "highfits/tablereader.h"
#include "mergedtable.h"
#include "reports/reports.h"
#include "stopping.h"

using highfits::TableReader;
using reports::Failure;
using reports::tell;

namespace zqsplitsc {
namespace {

// Heads count from 0 here but from 1 in the file: head 0 is CHU1.
std::string extensionOf(int head) { return "CHU" + std::to_string(head + 1); }

/// The sorted table of one head.
class Head {
public:
    Head(const std::string& name, int head) : name_(name), file_(name.c_str()) {
        const std::string extension = extensionOf(head);
        if (!file_) throw Failure().plain(" Couldn't open files '%s'\n", name.c_str());
        highfits::moveToExtension(file_, extension.c_str(), name.c_str());
        tell(2, "Info: Find '%s' extension in\n", extension.c_str());
        // Must come before the reader is made, so that it meets the columns with TIME already in
        // seconds.
        fitscalls::convertColumns(file_, {timeColumn}, "s");
        table_.emplace(file_);
        findColumns();
        day = referencePart("MJDREFI");
        fraction = referencePart("MJDREFF");
    }

    long count() const { return table_->rowCount(); }

    HeadRow read(long number) {
        // Rows are asked for one after another.
        if (number < blockStart_ || number >= blockStart_ + blockSize_) {
            blockStart_ = number;
            blockSize_ = table_->read(number);
        }
        // Within the block rows count from 0.
        const long row = number - blockStart_;
        HeadRow result;
        result.time = table_->number(time_, row);
        for (std::size_t i = 0; i < result.quaternion.size(); ++i)
            result.quaternion[i] = table_->number(quaternion_, row, unsigned(i));
        for (int i = 0; i < statusCount; ++i) result.status[i] = table_->whole(status_[i], row);
        return result;
    }

    // The reader works on the open file, so it goes first. No row can be read after this.
    void close() {
        table_.reset();
        highfits::closeFile(file_, name_.c_str());
    }

    double day = 0, fraction = 0;  ///< the date from which its times count

private:
    // A column with too few elements fails like a missing one, because read takes all four parts
    // of the quaternion without a further check.
    int find(const char* column, unsigned elements = 1) const {
        const int found = table_->find(column, TableReader::Case::isIgnored);
        if (found < 0 || table_->repeat(found) < elements)
            throw Failure()
                .plain("Error%s: '%s' column does not exist\n", column == timeColumn ? " CHU" : "",
                       column)
                .line("in '%s' file. \n", name_.c_str());
        return found;
    }

    void findColumns() {
        time_ = find(timeColumn);
        quaternion_ = find(quaternionColumn, 4);
        for (int i = 0; i < statusCount; ++i) status_[i] = find(statusColumns[i].name);
    }

    // A missing keyword is no error: it gives a warning and counts as 0.
    double referencePart(const char* keyword) const {
        const auto value = highfits::numberOf(table_->header(), keyword);
        if (!value) {
            tell(2, "Warning: %s keyword not found\n", keyword);
            tell(2, "Warning: in %s file.\n", name_.c_str());
        }
        return value.value_or(0);
    }

    std::string name_;
    highfits::ReportedFile file_;
    std::optional<TableReader> table_;
    int time_ = 0, quaternion_ = 0;
    std::array<int, statusCount> status_{};
    // The size of 0 puts each row outside the block, so the first read loads one.
    long blockStart_ = 1, blockSize_ = 0;
};

/// The primary header of a sorted table that stays gets the date from which its times count.
void addReferenceDate(const std::string& name, double day, double fraction) {
    const char* file = name.c_str();
    highfits::ReportedFile sorted(file, READWRITE);
    if (!sorted) throw Failure().line("Unable to create\n").line("'%s' file. \n", file);
    if (!sorted.moveTo(1))
        throw Failure().line("Unable to move in primary header\n").line("in '%s' file.\n", file);
    FitsHeader header = RetrieveFitsHeader(sorted);
    // The card takes a whole number, so the day is cut to an integer; its fraction has a card of
    // its own.
    const auto wholeDay = static_cast<std::int64_t>(day);
    AddCard(&header, "MJDREFI", valueInteger, &wholeDay,
            "MJD reference day 01 Jan 2010 00:00:00 UTC");
    AddCard(&header, "MJDREFF", valueDouble, &fraction,
            "Fractional part of MJD ref (32.184secs+34 leap)");
    // The result is kept until the header is released, so that a failure doesn't leak it.
    const int failed = WriteUpdatedHeader(sorted, &header);
    ReleaseBintable(&header, nullptr);
    if (failed)
        throw Failure().line("Unable to update primary HDU\n").line("in '%s' file.\n", file);
    // Has to follow the change of the header, which makes older checksums wrong.
    highfits::renewChecksums(sorted, file);
    highfits::closeFile(sorted, file);
}

}  // namespace

// The names in headFiles are those that mergeHeads opens later, in the same order of heads.
// Existing files are overwritten, and the first command that fails ends the run.
void sortHeads(const SplitRun& run) {
    for (int head = 0; head < headCount; ++head) {
        const std::string extension = extensionOf(head);
        const Command command = {"brovent",
                                 "infile=" + run.par.chu123hkfile + "[" + extension + "]",
                                 "outfile=" + run.headFiles[head],
                                 "columns=TIME",
                                 "method=heap",
                                 "memory=YES",
                                 "unique=YES",
                                 "copyall=NO",
                                 "clobber=YES",
                                 "chatter=1",
                                 "history=NO"};
        if (!execute(command))
            throw Failure().line("unable to create temporary CHU File for extension '%s'\n",
                                 extension.c_str());
    }
}

void mergeHeads(const SplitRun& run) {
    // The functions in tables keep references to the heads, so these live on the heap at fixed
    // addresses and are declared first, to outlast the tables.
    std::array<std::unique_ptr<Head>, headCount> heads;
    HeadTables tables;
    for (int i = 0; i < headCount; ++i) {
        heads[i] = std::make_unique<Head>(run.headFiles[i], i);
        tables[i] = {heads[i]->count(), [&head = *heads[i]](long row) { return head.read(row); }};
    }
    MergedTable merged(run.mergedFile, run.par.chu123hkfile);
    const auto write = [&](double time, const HeadRows& rows) {
        // Asked before each merged row, so a long merge can be stopped between two rows.
        endIfAsked();
        merged.write(time, rows);
    };
    (run.par.timecut ? mergeCommonTimes : mergeAllTimes)(tables, write);
    merged.finish();
    for (int i = 0; i < headCount; ++i) {
        heads[i]->close();
        // The file is opened again for writing, so the head must have closed it. With cleanup the
        // date isn't added.
        if (!run.par.cleanup) addReferenceDate(run.headFiles[i], heads[i]->day, heads[i]->fraction);
    }
}

}  // namespace zqsplitsc
