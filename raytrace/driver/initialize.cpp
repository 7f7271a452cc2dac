/*
 * Prepares a run before the first photon is traced. Starting from the parameters already in Run,
 * initialize seeds the random numbers, sets up the photons, builds the telescope, reads the
 * reflectivity tables, makes the aperture and opens the outputs. The helpers pass data through the
 * shared Run, so their order matters: the surfaces need the telescope, and the photon energies can
 * depend on the energy grid that comes with the surfaces. Input that can't be used ends in fail.
 */
#include <algorithm>
#include <cmath>

#include "libqorgen_1.0/qorrandom.h"
#include "libqorlog_1.0/report.h"
#include "model/telescopesetup.h"
#include "model/utilities.h"
#include "parametervalues/numberlist.h"
#include "photongrid.h"
#include "run.h"
#include "text/text.h"

using model::isGiven, model::isNearlyEqual, model::Misalignment, model::Param, model::Photons,
    model::vector1Ddbl;
using qorlog::fail;

namespace {

// The text holds three tilt flags and then three twist flags, each in the order precollimator,
// primary, secondary. A negative number switches a misalignment off; zero or more switches it on.
// With "-1 0 0 -1 -1 1" the primary and secondary are tilted and only the secondary is twisted.
Misalignment parseMisalignment(const std::string& text) {
    vector1Ddbl flags;
    parametervalues::listStringsToDoubles(text, flags);
    if (flags.size() != 6)
        fail(
            "A flag is needed for each of the misalignments in the 'misalign' paramter: (pcol "
            "tilt, primary tilt, secondary tilt, pcol twist, primary twist, secondary twist)");
    Misalignment misalign;
    for (int housing = model::PCOL; housing <= model::SECONDARY; ++housing) {
        misalign.m_doTilt[housing] = flags[housing] >= 0;
        misalign.m_doTwist[housing] = flags[housing + 3] >= 0;
    }
    return misalign;
}

/// The reflectivity file's energies within the limits of the parameter.
void takeEnergiesFromGrid(const Param& param, const vector1Ddbl& grid, Photons& photons) {
    // The tolerance at both limits keeps a grid energy that differs from a limit only by rounding.
    const auto isWithin = [&param](double energy) {
        return (param.m_minEnergy <= energy && energy <= param.m_maxEnergy) ||
               isNearlyEqual(energy, param.m_minEnergy, model::sameEnergy) ||
               isNearlyEqual(energy, param.m_maxEnergy, model::sameEnergy);
    };
    for (const double energy : grid)
        if (isWithin(energy)) photons.m_photonEnergies.push_back(energy);
    if (photons.m_photonEnergies.empty())
        fail("The reflectivity file has no energies from " + model::toString(param.m_minEnergy) +
             " to " + model::toString(param.m_maxEnergy) + " keV");
    // The count and the extremes are derived from the list, so they have to be set after it is
    // filled.
    photons.m_numPhotonEnergies = photons.m_photonEnergies.size();
    photons.m_minPhotonEnergy = model::getMinValue(photons.m_photonEnergies);
    photons.m_maxPhotonEnergy = model::getMaxValue(photons.m_photonEnergies);
}

// Each photon energy needs a grid energy that isNearlyEqual accepts with 0.001. The list is tested
// for being empty first because all_of is true for an empty list.
void requireGridEnergies(const Photons& photons, const vector1Ddbl& grid) {
    const auto isInGrid = [&grid](double energy) {
        return std::any_of(grid.begin(), grid.end(),
                           [energy](double other) { return isNearlyEqual(energy, other, 0.001); });
    };
    const vector1Ddbl& energies = photons.m_photonEnergies;
    if (!energies.empty() && std::all_of(energies.begin(), energies.end(), isInGrid)) return;
    fail(
        "For multilayer reflectivity all ray-trace energies must exactly match one of the energies "
        "in the reflectivity file grid. At least one of your ray-trace energies does not match. "
        "Please re-define your ray-trace energy grid and start over. (For example, you could make "
        "a custom reflectivity file using vmqreftable based on your current energy grid, or you "
        "could specify '-1 minEnergy maxEnergy' in the .par file energy grid line to select a "
        "subset of the current reflectivity file grid.");
}

/// What each part lets pass, by energy.
model::vector2Ddbl transmission(const model::ExternalObjectsStructure& parts,
                                const model::ReflectTransGrids& grids) {
    const double cmPermm = 0.1;
    model::vector2Ddbl probability(grids.m_numFrontEnergies,
                                   vector1Ddbl(parts.m_numExtObjectParts));
    // Attenuation is exp(-thickness * density * coefficient), with the thickness turned from mm
    // into cm. A thickness of 1, a density of 2 and a coefficient of 10 give exp(-2), about 0.135.
    // Material numbers start at 1, hence the column material - 1; a part with material 0 or less
    // keeps the initial probability of 0.
    for (int part = 0; part < parts.m_numExtObjectParts; ++part) {
        const int material = parts.m_mabsIndex[part];
        if (material > grids.m_numMaterials)
            fail(
                "The values of MABSINDEX in the AZIMUTHALSTRUCT extension of the TDF exceed the "
                "number of materials in the reflectivity file, given by the NMATERIA keyword in "
                "the front reflection extension");
        if (material <= 0) continue;  // lets nothing pass
        for (long energy = 0; energy < grids.m_numFrontEnergies; ++energy)
            probability[energy][part] =
                std::exp(-cmPermm * parts.m_thickness[part] * parts.m_density[part] *
                         grids.m_massAbsCoeff[energy][material - 1]);
    }
    return probability;
}

// Fills the grids first, as the transmission tables take their energies and absorption
// coefficients from them.
void readSurfaces(Run& run) {
    model::ReflectTransGrids& grids = run.grids;
    run.surfaces = model::readReflectTrans(run.param, run.photons, run.telescope, grids);
    if (!run.surfaces.m_shellGroup.empty())
        model::setSurfaceGroups(run.surfaces.m_shellGroup, run.telescope);
    grids.m_numBackPcolAngles = grids.m_numBackAngles;
    grids.m_numTopExtObjectParts = run.telescope.m_topExtObjects.m_numExtObjectParts;
    grids.m_numBottomExtObjectParts = run.telescope.m_bottomExtObjects.m_numExtObjectParts;
    grids.m_topExtObjectsTransProb = transmission(run.telescope.m_topExtObjects, grids);
    grids.m_bottomExtObjectsTransProb = transmission(run.telescope.m_bottomExtObjects, grids);

    // Energies taken from the grid match it by construction, so only energies chosen otherwise are
    // checked, and only for multilayers.
    if (run.param.m_useRefEnergyRange)
        takeEnergiesFromGrid(run.param, grids.m_frontReflEnergies, run.photons);
    else if (run.surfaces.m_isMultilayer)
        requireGridEnergies(run.photons, grids.m_frontReflEnergies);
}

// Called as the last step of initialize, so that input rejected earlier stops the run before these
// outputs are created.
void createOutputs(Run& run) {
    const Param& param = run.param;
    if (param.m_writeHistory) run.history = std::make_unique<HistoryFile>(param);
    if (isGiven(param.m_outpsffile)) createOutput(param.m_outpsffile, &run.psfFile);
    if (isGiven(param.m_outeafile)) createOutput(param.m_outeafile, &run.eaFile);
}

}  // namespace

// The misalignment text is parsed before the files are read, so a bad list fails early. The
// scattering tables must be in place before vmqSetup, which receives them.
void initialize(Run& run) {
    Param& param = run.param;
    qorgen::seedRandom(param.m_seed);
    const Misalignment misalign = parseMisalignment(param.m_misalign);
    initializePhotons(param, run.photons);
    if (!text::isNone(param.m_scattermode)) model::readScatteringFile(param, run.scattering);
    run.telescope = model::vmqSetup(param, run.scattering, misalign);
    readSurfaces(run);
    run.aperture = makeAperture(param, run.telescope);
    createOutputs(run);
}
