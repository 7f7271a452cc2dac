/*
 * Opens a FITS file at its table, reads the header values and all times at once, and leaves the
 * other columns to be read row by row. The router ties those columns to the buffers in row_, so
 * each read overwrites the row before. Columns are found by position, and their names are looked
 * up in the header.
 */
#include "sciencearray.h"

#include "libqorfits_1.0/readtable.h"
#include "libqvz_6.19/events.h"
#include "parameters.h"

namespace quenlor {
namespace {

constexpr int tableNumber = 2;
// Counted from 1 like the TTYPE keywords, from which nameOf builds the column's name.
enum Column { time = 1, counts, spillage, modeSpecific };

qorfits::FilePtr open(const std::string& name) {
    qorfits::FilePtr file = nullptr;
    try {
        qorfits::open(name, "", &file);
        return file;
    } catch (const std::runtime_error& error) {
        throw Failure(std::string("Can't open data file, please check file names or blank lines in "
                                  "list files ! ") +
                      error.what());
    }
}

}  // namespace

ScienceArray::ScienceArray(const std::string& file) : name(file), file_(open(file)) {
    qorfits::move(file_.get(), tableNumber);
    if (qorfits::isImage(file_.get()))
        throw Failure("Can't read the science array from " + name, NOT_BTABLE);
    QVZ_Fcecho("Opened file:");
    QVZ_Fcecho(name.c_str());
    readHeader();
    times_ = qorfits::readColumn<double>(file_.get(), nameOf(time));
    connectColumns();
}

void ScienceArray::readHeader() {
    const auto number = [&](const char* key) { return qorfits::getKeyValDbl(file_.get(), key); };
    const auto text = [&](const char* key) { return qorfits::getKeyValStr(file_.get(), key); };
    rowCount = static_cast<long>(qorfits::numRows(file_.get()));
    startTime = number("TSTART");
    stopTime = number("TSTOP");
    timeStep = number("TIMEDEL");
    dataMode = text("DATAMODE");
    // The 2 is the position of the counts column, which this text describes.
    descriptor = text("TDDES2");
}

std::string ScienceArray::nameOf(int column) const {
    return qorfits::getKeyValStr(file_.get(), "TTYPE" + std::to_string(column));
}

void ScienceArray::connectColumns() {
    elementCount = static_cast<long>(qorfits::columnRepeat(file_.get(), nameOf(counts)));
    // Must come before connecting: the router is given the address of these elements, and a later
    // resize could move them.
    row_.counts.resize(elementCount);
    columns_ = std::make_unique<qorfits::Router>(file_.get());
    columns_->connectFixedLengthArray(qorfits::readOnly, nameOf(counts), row_.counts.data(),
                                      qorfits::ifNull(0), elementCount);
    columns_->connectScalar(qorfits::readOnly, nameOf(spillage), row_.spillage, qorfits::ifNull(0));
    columns_->connectScalar(qorfits::readOnly, nameOf(modeSpecific), row_.modeSpecific,
                            qorfits::ifNull(0));
}

// Can be const although row_ changes, since the router writes through the addresses it got in
// connectColumns.
const ScienceArray::Row& ScienceArray::read(long row) const {
    qorfits::gotoRow(file_.get(), row);
    qorfits::readRow(file_.get());
    return row_;
}

}  // namespace quenlor
