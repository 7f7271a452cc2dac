/*
 * Creates the clock table and the interval file, and appends rows to them. Each writer connects
 * its member variables to the columns once, on construction. A write then sets these members,
 * writes the row and moves on to the next, so it has to fill all of them before the row goes out.
 */
#include "timoutputs.h"

#include "missiontimes/clocktable.h"
#include "outputcolumns/outputcolumns.h"
#include "qormission.h"

using outputcolumns::addColumns;

namespace qormktim {

void createTIMTable(qorfits::FilePtr file, const std::string& extension,
                    const std::string& smuUnit) {
    qorfits::addEmptyTbl(file, extension);
    addColumns(file, {{"TIME", "1D", "qormktim", "s"},
                      {"L32TI", "1D", "qormktim"},
                      {"STATUS", "10X", "qormktim"}});
    qorfits::writeKeyValStr(file, "SMUUNIT", smuUnit, "");
}

void createGTIFile(const std::string& name, qorfits::FilePtr& file) {
    // This sets the caller's file pointer, which the calls below and later the caller go on using.
    qorfits::create(name, "", &file);
    qorfits::addEmptyTbl(file, "GTIGPS");
    qorfits::writeKeyValStr(file, "TELESCOP", qormission::getTELESCOPString(), "");
    addColumns(file, {{"START", "1D", "qormktim"}, {"STOP", "1D", "qormktim"}});
}

TimRows::TimRows(qorfits::FilePtr table) : table_(table), row_(table) {
    row_.connectScalar(qorfits::writeOnly, "TIME", time_);
    row_.connectScalar(qorfits::writeOnly, "L32TI", counter_);
    row_.connectBits(qorfits::writeOnly, "STATUS", status_);
}

void TimRows::write(double time, double counter, const CharVector& status) {
    time_ = time;
    counter_ = missiontimes::withinRound(counter);
    status_ = status;
    qorfits::writeRow(table_);
    qorfits::nextRow(table_);
    // Repetitions get their row but don't count: after one at 5 s and rows at 6, 7 and 8 s, the
    // first time is 6 and the last 8. A table with nothing but repetitions still passes as empty.
    if (isRepetition(status)) return;
    if (count_++ == 0) firstTime_ = time;
    lastTime_ = time;
}

GtiRows::GtiRows(qorfits::FilePtr table) : table_(table), row_(table) {
    row_.connectScalar(qorfits::writeOnly, "START", start_);
    row_.connectScalar(qorfits::writeOnly, "STOP", stop_);
}

void GtiRows::write(double start, double stop) {
    start_ = start;
    stop_ = stop;
    qorfits::writeRow(table_);
    qorfits::nextRow(table_);
}

}  // namespace qormktim
