/*
 * Fills in the photon settings of a run before tracing starts: energies, source angles with their
 * sines and cosines, and the photon count. Sources that are drawn take their energies from the
 * 'energy' parameter and their positions from the grid of off-axis and roll angles. Sources in a
 * table take the count and the energy range from that table and count as a single position. Input
 * that can't be used ends in fail. sourcePositions later turns the finished grid into pairs of
 * indices, so initializePhotons has to run first.
 */
#include "photongrid.h"

#include <cmath>

#include "libqorlog_1.0/report.h"
#include "libzwutils_2.7/inputfile.h"
#include "mirrortools/inputtable.h"
#include "model/geometry.h"
#include "model/reflectivitytables.h"
#include "model/utilities.h"
#include "parametervalues/numberlist.h"

using model::Param, model::Photons;
using qorlog::fail;

namespace {

// Opens the file just to read its status, and the temporary object is gone at the end of the
// condition. Another status passes here, and readEnergies then opens the table itself.
void requireExtension(const std::string& name) {
    if (zwutils::InputFile(name).status == BAD_HDU_NUM)
        fail("The extension name specificed for the energy file '" + name +
             "' does not match an extension in the file");
}

void readEnergies(const std::string& name, Photons& photons) {
    requireExtension(name);
    const mirrortools::InputTable table(name);
    table.columnNumber("ENERGY", "getting energy column number in");
    photons.m_photonEnergies = table.energies("ENERGY", "keV");
}

void setRange(double lowest, double highest, Photons& photons) {
    photons.m_minPhotonEnergy = lowest;
    photons.m_maxPhotonEnergy = highest;
}

// The parameter is a file name, a list of energies, or a range marked by a negative first number.
// For example "-1 2 10" isn't three energies but the range from 2 to 10.
void getInputEnergies(Param& param, Photons& photons) {
    photons.m_energiesFromList = !mirrortools::isDiskFile(param.m_energy);
    if (photons.m_energiesFromList) {
        parametervalues::listStringsToDoubles(param.m_energy, param.m_energyVec);
        const model::vector1Ddbl& numbers = param.m_energyVec;
        // The test for an empty list has to come first, as numbers[0] doesn't exist then. An empty
        // list goes on to the failure below.
        param.m_useRefEnergyRange = !numbers.empty() && numbers[0] < 0;
        if (param.m_useRefEnergyRange) {
            if (numbers.size() < 3)
                fail(
                    "If the first value in the 'energy' parameter is negative, there must be two "
                    "more numbers, representing the min and max energy values to search for inside "
                    "the reflectivty file");
            param.m_minEnergy = numbers[1];
            param.m_maxEnergy = numbers[2];
            setRange(param.m_minEnergy, param.m_maxEnergy, photons);
            // With a range there is no list yet, so this must leave before the check that refuses
            // an empty one.
            return;
        }
        photons.m_photonEnergies = numbers;
    } else {
        readEnergies(param.m_energy, photons);
    }
    photons.m_numPhotonEnergies = photons.m_photonEnergies.size();
    // Stands before the minimum and maximum, which an empty list doesn't have.
    if (photons.m_photonEnergies.empty()) fail("There are no energies in the 'energy' parameter");
    setRange(model::getMinValue(photons.m_photonEnergies),
             model::getMaxValue(photons.m_photonEnergies), photons);
}

void openPhotonFile(Param& param, Photons& photons) {
    const mirrortools::InputTable table(param.m_psrcfile);
    table.requireRows();
    photons.m_photonsFromFile = true;
    photons.m_nphotons = table.rowCount();
    // One angle each, so that sourcePositions gives the single pair (0, 0).
    photons.m_nthetain = photons.m_nrollin = 1;
    const std::vector<std::string> columns =
        param.m_sourceType == model::PHOTONLIST
            ? std::vector<std::string>{"ENERGY", "THETA", "PHI"}
            : std::vector<std::string>{"ENERGY", "X", "Y", "Z", "UNITX", "UNITY", "UNITZ"};
    for (const std::string& column : columns) table.columnNumber(column);
    setRange(table.number("MINENERG"), table.number("MAXENERG"), photons);
    photons.m_haveEnergyGrid = table.flag("UNQELIST");
    // The order matters: this replaces the range just taken from the table's header with that of
    // the 'energy' parameter.
    if (photons.m_haveEnergyGrid) getInputEnergies(param, photons);
}

void setSourcePositions(Param& param, Photons& photons) {
    photons.m_offaxisArcmin = param.m_offaxisVec;
    photons.m_rollAnglesDeg = param.m_rollVec;
    photons.m_nthetain = photons.m_offaxisArcmin.size();
    photons.m_nrollin = photons.m_rollAnglesDeg.size();
    if (photons.m_nthetain == 0 || photons.m_nrollin == 0)
        fail("The 'offaxis' and 'roll' parameters need at least one angle each");
    // The sign of the first roll angle selects pairing. It has to be read here because the loop
    // below removes the signs.
    param.m_pairedOffaxisRoll = photons.m_rollAnglesDeg[0] < 0;
    if (param.m_pairedOffaxisRoll && photons.m_nrollin != photons.m_nthetain)
        fail(
            "In this mode, the number of off-axis angles ('offaxis' parameter) must be equal to "
            "the number of azimuthal angles('roll' parameter)");

    // The lists are appended to and share the index of the angle, so a second call for the same
    // photons would put them out of step.
    for (const double arcmin : photons.m_offaxisArcmin) {
        const double theta = arcmin * model::singleRadiansPerArcmin;
        photons.m_offaxisThetaRad.push_back(theta);
        photons.m_cosOffaxis.push_back(std::cos(theta));
        photons.m_sinOffaxis.push_back(std::sin(theta));
    }
    for (double& degrees : photons.m_rollAnglesDeg) {
        // Brings the angle into 0 up to but not including 360, and stores it back: -450 becomes
        // 450 and then 90.
        degrees = std::fmod(std::fabs(degrees), 360);
        const double roll = degrees * model::singleRadiansPerDegree;
        photons.m_rollAnglesRad.push_back(roll);
        photons.m_cosRoll.push_back(std::cos(roll));
        photons.m_sinRoll.push_back(std::sin(roll));
    }
}

}  // namespace

void initializePhotons(Param& param, Photons& photons) {
    if (param.m_sourceType == model::PHOTONLIST || param.m_sourceType == model::GROUNDMODEL) {
        openPhotonFile(param, photons);
        return;
    }
    photons.m_extendedSource =
        param.m_sourceType == model::FLATCIRCLE || param.m_sourceType == model::BETAMODEL;
    photons.m_haveEnergyGrid = true;
    getInputEnergies(param, photons);
    setSourcePositions(param, photons);
    photons.m_nphotons = param.m_numphoton;
}

std::vector<SourcePosition> sourcePositions(const Photons& photons, bool arePaired) {
    std::vector<SourcePosition> positions;
    // Off-axis angles change fastest. Two of them with two rolls give, as (offaxis, roll), (0,0),
    // (1,0), (0,1), (1,1); paired, just (0,0) and (1,1).
    for (int roll = 0; roll < photons.m_nrollin; ++roll)
        for (int offaxis = 0; offaxis < photons.m_nthetain; ++offaxis)
            if (!arePaired || offaxis == roll) positions.push_back({offaxis, roll});
    return positions;
}
