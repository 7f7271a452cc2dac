/*
 * Reads how the response divides into tail, continuum and escape peaks at each energy of a table.
 * The header gives the tail's reach and the number and energies of the peaks; that number then
 * decides which peak columns are read. Energies and tail lengths are turned into keV, while the
 * shares are taken as they stand.
 */
#include "linetau.h"

#include "libqorfits_1.0/openfile.h"
#include "libqorfits_1.0/readtable.h"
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
    // The keywords count from 1 and the vector from 0, so EP1 lands at index 0. With NPEAK at 0
    // the list stays empty and load reads no F_EP column.
    for (long long peak = 1; peak <= count; ++peak) {
        energies.push_back(qorfits::getKeyValDbl(table, "EP" + std::to_string(peak)) * keV);
        logInfo(3) << energies.back() << std::endl;
    }
    logInfo(3) << std::endl;
    return energies;
}

/// A column of energies, in eV unless it tells another unit, as keV.
std::vector<double> readEnergies(qorfits::FilePtr table, const std::string& column) {
    qorfits::convertColumns(table, {column.c_str()}, "eV");
    std::vector<double> energies = qorfits::readColumn<double>(table, column);
    for (double& energy : energies) energy *= keV;
    return energies;
}

}  // namespace

DataType load(const std::string& file) {
    const qorfits::OpenFile table(file, "LINETAU");
    logInfo(2) << "Opened " << file << " extension LINETAU" << std::endl;
    if (!qorfits::readOK(table)) fail("Tau QUIRN file " + file + " has no data");
    DataType data;
    data.rangeTau = responsematrix::readRange(table, "RANGETAU");
    logInfo(3) << "Number of linetau energies: " << qorfits::numRows(table) << std::endl;
    logInfo(3) << "Range of exponential: " << data.rangeTau << std::endl;
    data.peakEnergy = readPeakEnergies(table);

    data.energy = readEnergies(table, "Energy");
    data.tau = readEnergies(table, "TAU");
    data.fracTau = qorfits::readColumn<double>(table, "F_TAU");
    data.fracElc = qorfits::readColumn<double>(table, "F_ELC");
    // Peaks are matched by position alone: fracPeak[0] from F_EP1 belongs to peakEnergy[0] from
    // EP1, so both loops must run in the same order.
    for (size_t peak = 1; peak <= data.peakEnergy.size(); ++peak)
        data.fracPeak.push_back(qorfits::readColumn<double>(table, "F_EP" + std::to_string(peak)));
    responsematrix::checkEnergies(data.energy, "LINETAU of " + file);
    return data;
}

}  // namespace qmvrmf_tau
