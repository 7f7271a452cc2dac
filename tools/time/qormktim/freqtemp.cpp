#include "freqtemp.h"

#include "libqorfits_1.0/openfile.h"
#include "libqorlog_1.0/report.h"
#include "qormath.h"

void freqtemp::load(const std::string& name, DataType& table) {
    table = {};
    const OpenFile file(name);
    const bool isTable = !qorfits::isPrimary(file) || qorfits::firstHDU(file, qorfits::binaryTable);
    if (!isTable || !qorfits::readOK(file))
        fail("failed to open frequency vs. temperature FITS file: " + name);
    double temperature = 0, frequency = 0;
    char temperatureNull = 0, frequencyNull = 0;
    qorfits::Router row(file);
    row.connectScalar(qorfits::readOnly, "FREQ", frequency, &frequencyNull);
    row.connectScalar(qorfits::readOnly, "TEMP", temperature, &temperatureNull);
    for (; qorfits::readOK(file); qorfits::nextRow(file)) {
        qorfits::readRow(file);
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
    if (extrapolated)
        logRow() << "*** extrapolating freq vs. temp data with a temperature of " << temperature
                 << '\n';
    return qormath::interpolate(temperature, table.temp.data(), table.freq.data(),
                                table.temp.size(), qormath::TWOPOINT, row);
}
