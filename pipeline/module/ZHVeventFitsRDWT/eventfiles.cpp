/*
 * Moves events between FITS tables and the EventColumn objects, one row at a time. openInput()
 * checks the file and binds the columns it has; then createOutput() clones it to a new file, or
 * editInput() makes one handle serve as input and output. For each event readRow() fills the
 * columns, and writeRow() stores those that changed, copying the stored row first if its number
 * differs. written_ remembers the current output bindings from row to row. As an edited file has
 * one handle for both roles, closeInput() leaves it open and closeOutput() closes it.
 */
#include "eventfiles.h"

#include <cstdio>
#include <exception>

#include "eventbank/tablecolumns.h"
#include "fitscalls/rows.h"
#include "libqorfits_1.0/cloneinplace.h"
#include "libzwutils_2.7/inputfile.h"
#include "libzwutils_2.7/inputnames.h"
#include "modulework/modulework.h"

using modulework::check;
using zhvevents::EventColumn;
using zhvevents::EventFiles;
using zhvevents::EventValue;
using zhvevents::Kind;

namespace {

// HDUs count from 1, which is the primary one.
constexpr int eventHdu = 2, intervalHdu = 3;

/// Says what is wrong with a file before anything is made of it.
void checkInput(const std::string& name) {
    zwutils::InputFile file(name);
    check(file.status, "fits_open_file", name);
    int type = 0;
    check(fits_movabs_hdu(file.handle, eventHdu, &type, &file.status), "fits_movabs_hdu", name);
    if (type != BINARY_TBL) modulework::fail("hdutype is not BINARY_TBL (%d)", file.status);
    zwutils::countRows(file);
    check(file.status, "fits_read_key('NAXIS2')", name);
    fitscalls::requireUnit(file.handle, {"TIME", "S_TIME"}, "s");
    fitscalls::requireUnit(file.handle, {"EPI"}, "eV");
    fitscalls::requireUnit(file.handle, {"ROLL"}, "deg");
}

bool hasColumn(fitsfile* file, const char* name) {
    // The status stays local: a missing column is reported and then left out, and doesn't end the
    // run.
    int status = 0;
    zhvevents::columnNumber(file, name, &status);
    if (status != 0)
        std::fprintf(stderr,
                     "ZHVeventFitsRDWT: fits_get_colnum('%s') failed (%d)\n"
                     "ZHVeventFitsRDWT: this column ignored.\n",
                     name, status);
    return status == 0;
}

// The router keeps the addresses of value and null flag, so both must stay in place while it is
// bound. An array of bytes gets no null flag, which leaves isRowNull at 0 for it.
void connect(qorfits::Router& row, int mode, const EventColumn& column, EventValue& value,
             char* isNull) {
    switch (column.kind()) {
        case Kind::real:
            return row.connectScalar(mode, column.name(), value.real, isNull);
        case Kind::whole:
            return row.connectScalar(mode, column.name(), value.whole, isNull);
        case Kind::counter:
            return row.connectScalar(mode, column.name(), value.counter, isNull);
        case Kind::grade:
            return row.connectScalar(mode, column.name(), value.text, isNull);
        case Kind::bytes:
            return row.connectFixedLengthArray(mode, column.name(), value.bytes.data(), nullptr,
                                               value.bytes.size());
    }
}

/// Whether a value that was read and is written back leaves the cell as it was.
bool isExact(qorfits::FilePtr file, const EventColumn& column) {
    // Scaling may round, so a column with its own TSCAL keyword doesn't count as exact.
    std::string scale;
    qorfits::formColumnAttribute(file, "TSCAL", column.name(), scale);
    if (qorfits::keywordExists(file, scale)) return false;
    // The bank holds two characters of a grade; a wider cell would lose the rest.
    if (column.kind() == Kind::grade) return qorfits::columnLength(file, column.name()) <= 2;
    // A floating-point cell read as a whole number loses its fraction: 2.7 would not come back as
    // 2.7.
    const int type = qorfits::columnType(file, column.name());
    return column.kind() == Kind::real || (type != 'D' && type != 'E');
}

/// A new output has the primary HDU, the events and their good-time intervals. Moves to the events.
void dropOtherHdus(qorfits::FilePtr file) {
    fitsfile* const handle = qorfits::cfitsio(file);
    // Finds the last HDU by trying the next one: with five, the moves to 4 and 5 succeed, 6 fails
    // and last is 5.
    int last = intervalHdu, status = 0;
    while (fitscalls::moveTo(handle, last + 1, &status)) ++last;
    // Deleting from the end keeps the numbers of the earlier HDUs valid: first 5, then 4.
    for (; last > intervalHdu; --last) {
        fits_movabs_hdu(handle, last, nullptr, &status);
        fits_delete_hdu(handle, nullptr, &status);
    }
    fits_movabs_hdu(handle, eventHdu, nullptr, &status);
    check(status, "fits_copy_hdu()");
}

}  // namespace

EventFiles::~EventFiles() {
    // A run that ended before its modules could close them has left both.
    reader_.reset();
    // The routers work on the open files and must go before these are closed.
    writer_.reset();
    // An exception that left a destructor would terminate the program, so it is just reported.
    try {
        closeInput();
        closeOutput();
    } catch (const std::exception& error) {
        std::fprintf(stderr, "%s\n", error.what());
    }
}

void EventFiles::openInput(const std::string& name) {
    checkInput(name);
    // Kept because createOutput() and editInput() open the file again by its name.
    name_ = name;
    qorfits::open(name, "", &input_);
    qorfits::move(input_, eventHdu);
    for (EventColumn& column : columns_)
        column.isInFile = hasColumn(qorfits::cfitsio(input_), column.name());
    bindInput();
}

void EventFiles::bindInput() {
    // Runs a second time from editInput(), when the handle is a new one. Which columns exist is
    // still known from openInput().
    rows_ = qorfits::numRows(input_);
    reader_.emplace(input_);
    for (EventColumn& column : columns_)
        if (column.isInFile)
            connect(*reader_, qorfits::readOnly, column, column.row, &column.isRowNull);
}

void EventFiles::bindOutput() {
    qorfits::setParameterStamping(output_, false);
    writer_.emplace(output_);
    // Parallel to columns_, with nothing bound yet; the first changed value leads to the first
    // binding.
    written_.assign(columns_.size(), {});
    for (std::size_t i = 0; i < columns_.size(); ++i)
        if (columns_[i].isInFile) written_[i].isExact = isExact(output_, columns_[i]);
}

void EventFiles::createOutput(const std::string& name) {
    qorfits::clone(name_, name, &output_, true);
    // Leaves the file at the event table, where bindOutput() looks up the column attributes.
    dropOtherHdus(output_);
    bindOutput();
}

void EventFiles::editInput() {
    if (zwutils::isFiltered(name_))
        modulework::fail(
            "infile selects a part of the events, but only a whole file can be changed");
    // The reader is bound to the old handle, so it goes first; the file is closed before it is
    // cloned onto its own path.
    reader_.reset();
    qorfits::close(input_);
    const std::string path = zwutils::inputPath(name_);
    qorfits::cloneInPlace(path, path, &input_, true);
    qorfits::move(input_, eventHdu);
    // Equal handles are what isEdited() recognises this mode by.
    output_ = input_;
    bindOutput();
    bindInput();
}

void EventFiles::readRow(long long row) {
    qorfits::gotoRow(input_, row);
    qorfits::readRow(input_);
}

bool EventFiles::chooseWritten() {
    bool isAny = false, isOther = false;
    for (std::size_t i = 0; i < columns_.size(); ++i) {
        if (!columns_[i].isInFile) continue;
        auto& [isBound, isColumnExact] = written_[i];
        // Has to run for each column in the file, also for one already bound, since it refreshes
        // the output value that the router will write.
        const bool isChanged = columns_[i].get();
        // Say PHA changes in row 5 for the first time: it gets bound. In row 6 it is unchanged; if
        // exact, it is written again and the bindings stay, otherwise it is dropped and they are
        // rebuilt.
        const bool isWritten = isChanged || (isBound && isColumnExact);
        isOther |= isWritten != isBound;
        isAny |= isWritten;
        isBound = isWritten;
    }
    if (!isOther) return isAny;
    // Connections are cleared all at once, so the columns that stay are connected anew as well.
    writer_->clearConnections();
    for (std::size_t i = 0; i < columns_.size(); ++i)
        if (written_[i].isBound)
            connect(*writer_, qorfits::writeOnly, columns_[i], columns_[i].output,
                    &columns_[i].isOutputNull);
    return isAny;
}

void EventFiles::copyRow(long long from, long long to) {
    int status = 0;
    // Copies the row as stored, including columns that have no EventColumn.
    check(fitscalls::copyRows(inputHandle(), {&from, 1}, outputHandle(), to, &status),
          "copying an event");
}

void EventFiles::writeRow(long long row) {
    const long long source = qorfits::currentRow(input_);
    // The clone already has each row at its old number. After discarded events the numbers differ:
    // if row 7 is the fifth to be written, it is copied over row 5. This must precede writeRow(),
    // or it would overwrite the new values.
    if (source != row) copyRow(source, row);
    if (!chooseWritten()) return;
    qorfits::gotoRow(output_, row);
    qorfits::writeRow(output_);
}

fitsfile* EventFiles::inputHandle() const { return input_ ? qorfits::cfitsio(input_) : nullptr; }
fitsfile* EventFiles::outputHandle() const { return output_ ? qorfits::cfitsio(output_) : nullptr; }

bool EventFiles::hasIntervals() {
    int status = 0;
    const bool isThere = fitscalls::moveTo(outputHandle(), intervalHdu, &status);
    // The test may have left the events, and later calls expect them to be current.
    qorfits::move(output_, eventHdu);
    return isThere;
}

void EventFiles::keepRows(long long count) {
    qorfits::move(output_, eventHdu);
    const long long rows = qorfits::numRows(output_);
    int status = 0;
    // With count 8 and 10 rows, two rows are deleted from row 9 on.
    if (rows > count) fits_delete_rows(outputHandle(), count + 1, rows - count, &status);
    check(status, "fits_delete_rows()");
}

void EventFiles::closeInput() {
    reader_.reset();
    if (!isEdited()) qorfits::close(input_);
}

void EventFiles::closeOutput() {
    // Makes a second call harmless, such as the destructor's after a regular end.
    if (!output_) return;
    reader_.reset();
    writer_.reset();
    // Must come before closing, as input_ would otherwise point to a closed file.
    if (isEdited()) input_ = nullptr;
    // The modules may have changed any HDU; each that is asked for gets new checksums.
    int status = 0;
    for (int hdu = 1; fitscalls::moveTo(outputHandle(), hdu, &status); ++hdu)
        qorfits::move(output_, hdu);
    check(status, "renewing the checksums");
    qorfits::close(output_);
}
