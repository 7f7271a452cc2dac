/*
 * Reads a table of clock frequencies by temperature from a FITS file and looks up the frequency
 * for a given temperature. The table is kept as two vectors whose equal indices belong together.
 * It must be loaded before the first lookup, and loading makes sure that it has the two points
 * that an interpolation needs.
 */
#include "freqtemp.h"

#include "libqorfits_1.0/openfile.h"
#include "libqorfits_1.0/selecttable.h"
#include "libqorlog_1.0/report.h"
#include "qormath.h"
using qorlog::fail;
using qorlog::logInfo;
using qorlog::logRow;
using qorlog::logWarning;

namespace {

/// The first table, with a warning where others follow: a new one stands behind that which it is to
/// replace.
bool moveToFirst(qorfits::FilePtr file, const std::string& name) {
    int count = 0, last = 0;
    for (bool isTable = qorfits::firstHDU(file, qorfits::binaryTable); isTable;
         isTable = qorfits::nextHDU(file, qorfits::binaryTable)) {
        if (!qorfits::keywordExists(file, "EXTNAME")) continue;
        if (qorfits::getKeyValStr(file, "EXTNAME") != "FVT") continue;
        ++count;
        last = qorfits::hduNumber(file);
    }
    // HDU numbers count the primary one as 1, but the brackets behind a file name count it as 0,
    // so HDU 3 is shown as [2].
    if (count > 1)
        logWarning(1) << name << " has " << count << " tables FVT, of which the first counts; "
                      << name << "[" << last - 1 << "] is the newest" << std::endl;
    // The walk above has moved the file on through its tables, so it has to go back. False means
    // that there is no table at all.
    return qorfits::firstHDU(file, qorfits::binaryTable);
}

}  // namespace

void freqtemp::load(const std::string& name, DataType& table) {
    // Loading again replaces the old points instead of adding to them.
    table = {};
    const qorfits::OpenFile file(name);
    // A file that is already open at an extension stays there; only one at its primary HDU is
    // moved.
    const bool isTable = !qorfits::isPrimary(file) || moveToFirst(file, name);
    if (!isTable || !qorfits::readOK(file))
        fail("failed to open frequency vs. temperature FITS file: " + name);
    double temperature = 0, frequency = 0;
    char temperatureNull = 0, frequencyNull = 0;
    qorfits::Router row(file);
    row.connectScalar(qorfits::readOnly, "FREQ", frequency, &frequencyNull);
    row.connectScalar(qorfits::readOnly, "TEMP", temperature, &temperatureNull);
    for (; qorfits::readOK(file); qorfits::nextRow(file)) {
        qorfits::readRow(file);
        // A row counts only with both values, which keeps the two vectors equally long. The points
        // stay in the file's order, in which getFrequency() searches them.
        if (temperatureNull || frequencyNull) continue;
        table.temp.push_back(temperature);
        table.freq.push_back(frequency);
    }
    if (table.temp.size() < 2) fail("fewer than two frequencies in " + name);
    logInfo(3) << "Frequency vs. temperature QUIRN file loaded with " << table.temp.size()
               << " points." << std::endl;
}

double freqtemp::getFrequency(DataType& table, double temperature) {
    bool extrapolated = false;
    const auto row =
        qormath::search(temperature, table.temp.data(), table.temp.size(), extrapolated, 0);
    // A temperature outside the table is no error: it is reported, and a frequency is still
    // returned.
    if (extrapolated)
        logRow() << "*** extrapolating freq vs. temp data with a temperature of " << temperature
                 << '\n';
    // Between 64.001 at 10 and 64.003 at 20, a temperature of 15 gives 64.002.
    return qormath::interpolate(temperature, table.temp.data(), table.freq.data(),
                                table.temp.size(), qormath::TWOPOINT, row);
}
