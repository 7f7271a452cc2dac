/// Gives each row of a table the value that the on-board clock's counter had at its S_TIME: the
/// reverse of time assignment.

#include "clockfiles/timepackets.h"
#include "keywordcheck/keywordcheck.h"
#include "libqorfits_1.0/openfile.h"
#include "libqorfits_1.0/readtable.h"
#include "libqorfits_1.0/selecttable.h"
#include "qorapp.h"
#include "qormath.h"
#include "toolrun/toolrun.h"

using clockfiles::TimePackets;
using qorlog::fail;

namespace {

struct Par {
    std::string infile, outfile, timfile, l32ticol;
    int interpType = 0;
};

// The interp text becomes a number here, and later code passes on only that.
Par getPar() {
    // The braces make the parameters be asked for in this order.
    return Par{qorapp::getParString("infile"), qorapp::getParString("outfile"),
               qorapp::getParString("timfile"), qorapp::getParString("l32ticol"),
               qormath::interpolation_type(qorapp::getParString("interp"))};
}

void addColumn(const Par& par, qorfits::FilePtr output) {
    if (qorfits::haveColumn(output, par.l32ticol))
        fail("Output column, " + par.l32ticol +
             ", already exists in file. Either rename this column in the input file or use the "
             "l32ticol parameter to specify another output column name.");
    // A J column holds signed 32-bit integers; with the zero point 2147483648, a counter of 0 is
    // stored as -2147483648 and 4294967295 as 2147483647.
    qorfits::insertColAfter(output, par.l32ticol, "J", "");
    // The upper half of the counter's range needs an unsigned column.
    qorfits::setTZero(output, par.l32ticol, 2147483648);
}

// The packets are read into memory, so the file is needed only within this function. The epochs
// must agree because S_TIME values of both files are later set against each other directly.
TimePackets loadTimePackets(const std::string& timfile, qorfits::FilePtr rows) {
    const qorfits::OpenFile file(timfile);
    qorfits::selectTable(file, "TIME_PACKETS");
    keywordcheck::requireSameEpoch(rows, file);
    TimePackets packets = clockfiles::readTimePackets(file);
    // Interpolation needs two points to make a line.
    if (packets.sTimes.size() < 2) fail("fewer than two time packets in " + timfile);
    return packets;
}

void initialize(const Par& par, qorfits::FilePtr& output, TimePackets& packets) {
    qorfits::clone(par.infile, par.outfile, &output, true);
    // A clone that stands at its primary HDU is moved to the first binary table; one that already
    // stands at an extension stays there.
    if (qorfits::isPrimary(output) && !qorfits::firstHDU(output, qorfits::binaryTable))
        fail("no binary table in " + par.infile);
    // The column must exist before doWork connects to it by name.
    addColumn(par, output);
    packets = loadTimePackets(par.timfile, output);
    qorapp::writeParametersToLog();
}

/// The counter at times that are asked for in about their order.
class CounterTable {
public:
    // Keeps a reference, so the packets must outlive this object.
    CounterTable(TimePackets& packets, int interpType)
        : packets_(packets), interpType_(interpType) {}

    long long at(double time) {
        // The same round as that of the other readers of these packets.
        constexpr double round = 4294967295.0;
        double* times = packets_.sTimes.data();
        double* counters = packets_.l32tis.data();
        const size_t count = packets_.sTimes.size();
        bool extrapolated = false;
        // The index found last is handed to the next search as its starting point, which suits
        // times that come nearly in order.
        index_ =
            qormath::search_sawX2Y(time, times, counters, count, extrapolated, interpType_, index_);
        const double counter =
            qormath::interpolate_sawX2Y(time, round, times, counters, count, interpType_, index_);
        // Adding 0.5 before the cut rounds to the nearest count: 41.6 becomes 42.1 and then 42.
        return static_cast<long long>(counter + 0.5);
    }

private:
    TimePackets& packets_;
    const int interpType_;
    qormath::IndexType index_ = 0;
};

// Fills the new column row by row: reading puts S_TIME in time, at() turns it into counter, and
// writeRow stores that. A null time ends the run, as it has no counter value.
void doWork(const Par& par, qorfits::FilePtr output, TimePackets& packets) {
    long long counter = 0;
    double time = 0;
    char timeNull = 0;
    qorfits::Router row(output);
    row.connectScalar(qorfits::writeOnly, par.l32ticol, counter);
    row.connectScalar(qorfits::readOnly, "S_TIME", time, &timeNull);
    CounterTable table(packets, par.interpType);
    qorfits::forEachRow(output, [&] {
        if (timeNull) fail("S_TIME is null in row " + std::to_string(qorfits::currentRow(output)));
        counter = table.at(time);
        qorfits::writeRow(output);
    });
}

}  // namespace

int main(int argc, char** argv) {
    // The stages below share these by reference: getPar fills par, initialize opens output and
    // loads packets, and doWork needs all three.
    Par par;
    TimePackets packets;
    qorfits::FilePtr output = nullptr;
    return toolrun::runTool(
        argc, argv, [&] { par = getPar(); }, [&] { initialize(par, output, packets); },
        [&] { doWork(par, output, packets); }, [&] { qorfits::close(output); });
}
