#include "linetau.h"

#include "libqorfits_1.0/openfile.h"
#include "libqorlog_1.0/report.h"
#include "responsematrix/energytable.h"

using qorlog::fail;
using qorlog::logInfo;

namespace qmvrmf_tau {
namespace {

constexpr double keV = 0.001;

std::vector<double> readPeakEnergies(qorfits::FilePtr table) {
    const long long count = qorfits::getKeyValLLong(table, "NPEAK");
    logInfo(3) << "Number of escape peaks: " << count << std::endl;
    logInfo(3) << "Escape peak energies: " << std::endl;
    std::vector<double> energies;
    for (long long peak = 1; peak <= count; ++peak) {
        energies.push_back(qorfits::getKeyValDbl(table, "EP" + std::to_string(peak)) * keV);
        logInfo(3) << energies.back() << std::endl;
    }
    logInfo(3) << std::endl;
    return energies;
}

}  // namespace

DataType load(const std::string& file) {
    const OpenFile table(file, "LINETAU");
    logInfo(2) << "Opened " << file << " extension LINETAU" << std::endl;
    if (!qorfits::readOK(table)) fail("Tau QUIRN file " + file + " has no data");
    DataType data;
    data.rangeTau = responsematrix::readRange(table, "RANGETAU");
    logInfo(3) << "Number of linetau energies: " << qorfits::numRows(table) << std::endl;
    logInfo(3) << "Range of exponential: " << data.rangeTau << std::endl;
    data.peakEnergy = readPeakEnergies(table);

    double energy = 0, tau = 0, fracTau = 0, fracElc = 0;
    std::vector<double> fracPeak(data.peakEnergy.size());
    qorfits::Router row(table);
    row.connectScalar(qorfits::readOnly, "Energy", energy);
    row.connectScalar(qorfits::readOnly, "TAU", tau);
    row.connectScalar(qorfits::readOnly, "F_TAU", fracTau);
    row.connectScalar(qorfits::readOnly, "F_ELC", fracElc);
    for (size_t peak = 0; peak < fracPeak.size(); ++peak)
        row.connectScalar(qorfits::readOnly, "F_EP" + std::to_string(peak + 1), fracPeak[peak]);

    data.fracPeak.resize(fracPeak.size());
    for (qorfits::firstRow(table); qorfits::readOK(table); qorfits::nextRow(table)) {
        qorfits::readRow(table);
        data.energy.push_back(energy * keV);
        data.tau.push_back(tau * keV);
        data.fracTau.push_back(fracTau);
        data.fracElc.push_back(fracElc);
        for (size_t peak = 0; peak < fracPeak.size(); ++peak)
            data.fracPeak[peak].push_back(fracPeak[peak]);
    }
    responsematrix::checkEnergies(data.energy, "LINETAU of " + file);
    return data;
}

}  // namespace qmvrmf_tau
