/// Calculates how likely a telescope's mirrors reflect and transmit X-rays, for each energy and
/// grazing angle, from what their surfaces are made of.

#include <algorithm>
#include <optional>

#include "atomicdata.h"
#include "grids.h"
#include "libqorlog_1.0/report.h"
#include "mirrortools/mirrorrun.h"
#include "multilayer.h"
#include "opticalconstants.h"
#include "outputtables.h"
#include "parameters.h"
#include "scattering.h"
#include "surface.h"

using qorlog::logOut;
using namespace vmqreftable;

namespace {

// What the steps of a run share. getPar fills param, initialize the rest, and doWork calculates
// from it and writes to output. The output is optional because it can be made only when the other
// members are ready.
struct Run {
    Param param;
    AtomicData atomic;
    Scattering scattering;
    Surface surface;
    Energy energy;
    Angle angle;
    std::optional<Output> output;
};

// The order matters: the surface needs the atomic data, and the output needs the parameters, both
// grids and the surface.
void initialize(Run& run) {
    Param& param = run.param;
    initialize_atomic(param.m_atomicfile, run.atomic);
    // Stored in param before initialize_output, which is given the whole of param.
    param.m_atmsctng = initialize_scattering(param.m_atmscafile, run.scattering);
    initialize_surface(param.m_mirrorfile, param.m_telescop, param.m_instrume, run.atomic,
                       run.surface);
    initialize_energy(param.m_energyfile, run.energy);
    initialize_angle(param.m_anglefile, run.angle);
    run.output = initialize_output(param, run.energy, run.angle, run.surface);
}

// count selects the counter that decides, so one loop serves both films and substrates. A material
// used as both appears in both lists.
void logMaterials(const std::vector<Material>& materials, int Material::* count) {
    for (const Material& material : materials)
        if (material.*count > 0) logOut() << "     " << material.m_name << std::endl;
}

void logSummary(const Run& run) {
    const std::vector<Material>& materials = run.surface.m_materials;
    const std::string line(37, '*');
    logOut() << line << std::endl;
    logOut() << "SUMMARY OF INPUT DATA FOR VMQREFTABLE" << std::endl;
    logOut() << line << std::endl;
    logOut() << "Number of energies to loop over: " << run.energy.m_photons.size() << std::endl;
    logOut() << "Number of angles to loop over: " << run.angle.m_angle.size() << std::endl;
    logOut() << "Number of groups of materials on this surface: " << run.surface.m_groups.size()
             << std::endl;
    logOut() << "The following layer counts do not include substrate layers." << std::endl;
    // Groups are numbered from 1 in the log, from 0 in the code.
    for (size_t i = 0; i < run.surface.m_groups.size(); ++i)
        logOut() << "Group " << i + 1 << " has " << run.surface.m_groups[i].m_numFilms << " layers"
                 << std::endl;
    logOut() << "Number of unique materials found in thin films: "
             << std::ranges::count_if(materials, &Material::m_startsAsFilm) << std::endl;
    logMaterials(materials, &Material::m_filmcount);
    // The pointer to member is the predicate here: a material counts when its number is not 0.
    logOut() << "Number of unique materials found in substrates: "
             << std::ranges::count_if(materials, &Material::m_substratecount) << std::endl;
    logMaterials(materials, &Material::m_substratecount);
    logOut() << line << std::endl;
}

// Optical constants depend on energy and material but not on angle or group, so they are worked
// out once for each energy. constants[i] belongs to m_photons[i], and the loop below relies on
// that.
void doWork(Run& run) {
    logSummary(run);
    std::vector<std::vector<OpticalConstants>> constants;
    for (const Photon& photon : run.energy.m_photons)
        constants.push_back(calcsf1sf2materials(photon, run.scattering, run.surface.m_materials));
    writeMassAbsorption(run.energy, constants, *run.output);

    const RoughnessModel model = findRoughnessModel(run.param.m_roughmodel);
    ReflectivityFile& file = run.output->m_file;
    // Follows writeMassAbsorption, so that the reflectivity extension is the current one when the
    // loop starts. The check comes right after the move, so that an error names this step.
    file.moveTo(run.output->m_reflectivityHDU);
    file.check("moving to reflectivity extension in");
    for (size_t i = 0; i < constants.size(); ++i) {
        // Holds the results of one energy, with one entry for each group in the surface's order,
        // and starts empty for the next energy.
        std::vector<Probabilities> groups;
        for (size_t group = 0; group < run.surface.m_groups.size(); ++group)
            groups.push_back(multilayerRefl(run.energy.m_photons[i], group, run.surface, run.angle,
                                            model, constants[i]));
        writeProbabilities(run.energy, i, run.angle, groups, *run.output);
    }
    // Has to come after the last row, since checksums cover the data as they are then.
    file.writeDateAndChecksums();
}

void finalize(Run& run) {
    // The output is empty until initialize has got through, and a run that stops before that has
    // no file to close here.
    if (run.output) run.output->m_file.close();
}

}  // namespace

int main(int argc, char** argv) {
    // The steps below capture this by reference, so it has to live until runMirrorTool returns.
    Run run;
    return mirrortools::runMirrorTool(
        argc, argv, "vmqreftable", [&] { getPar(run.param); }, [&] { initialize(run); },
        [&] { doWork(run); }, [&] { finalize(run); });
}
