/*
 * Collects the run's parameters into one Params. getPars starts the parameter library, asks for
 * the values one after the other and refuses them together if any of them failed. If the sample
 * list is wanted, it then replaces the source list, the output name and possibly the pointing, so
 * that step has to come last.
 */
#include "parameters.h"

#include <cstdio>
#include <filesystem>

#include "libvuq_2.9/parameterqueries.h"
#include "simulation/failure.h"
#include "simulation/startup.h"
#include "simulation/textlines.h"
#include "vuq.h"

using namespace simulation;

namespace tarnelc {
namespace {

/// The number in a comment "# !!! RA = 150.1 = right ascension", if the line starts so.
void readPointing(const std::string& line, const char* start, double& value) {
    if (!startsWithNoCase(line, start)) return;
    const std::size_t equals = line.find('=');
    // Takes what follows the first equals sign, so the text after a second one does no harm.
    // Without an equals sign the value stays as it was.
    if (equals != line.npos) value = leadingNumber(line.substr(equals + 1));
}

/// Puts a copy of the sample list into the working folder, for this run and to be changed. An older
/// one may have been changed already.
void installSample(Params& par) {
    const std::string name = "tarnel_source_sample.txt";
    if (std::filesystem::exists(name)) {
        std::printf("Taking the %s that is here.\n", name.c_str());
    } else {
        const std::string sample = expand_env_path("$ZEMP_DATA/" + name);
        std::printf("Copying %s to current directory.\n", sample.c_str());
        // With an error code copy_file doesn't throw for a failed copy, so the Failure below can
        // name the sample.
        std::error_code error;
        std::filesystem::copy_file(sample, name, error);
        if (error) throw Failure(-1, "ERROR: can't copy " + sample + ": " + error.message() + "\n");
    }
    par.insrcdeffile = name;
    // Replaces the user's output name, for example by output/ZUB_PDRO_source_sample.fits. Mission
    // and instrument must have been read before.
    par.outfile = "output/" + par.obs.mission + "_" + par.obs.instrume + "_source_sample.fits";
    // Read from the local copy, so a pointing changed there takes effect. A list without these
    // lines leaves the user's pointing.
    for (const std::string& line : readLines(name)) {
        readPointing(line, "# !!! RA", par.obs.pointing.ra);
        readPointing(line, "# !!! DEC", par.obs.pointing.dec);
    }
    std::printf("Overwriting pointing RA and Dec to [%f,%f].\n", par.obs.pointing.ra,
                par.obs.pointing.dec);
}

}  // namespace

Params getPars(int argc, char** argv) {
    if (vuq_trad_init(argc, argv))
        throw Failure(-1,
                      "tarnel: vuq_trad_init failed\n"
                      "tarnel: check PFILES paths for tarnelc.par\n");
    Params par;
    vuq::ParameterQueries queries(mostCharacters);
    queries.read("mission", par.obs.mission);
    queries.read("instrume", par.obs.instrume);
    queries.read("filter", par.obs.filter);
    queries.read("instmode", par.obs.instmode);
    queries.read("rapoint", par.obs.pointing.ra);
    queries.read("decpoint", par.obs.pointing.dec);
    queries.read("roll", par.obs.roll);
    queries.read("exposure", par.obs.exposure);
    queries.read("flagsubex", par.obs.flagsubex);
    // Asked for only if flagsubex is set, which must therefore be read first. Otherwise the field
    // keeps its default.
    par.obs.flagsubex ? queries.read("subexposure", par.obs.subexposure) : queries.skip();
    queries.read("resample", par.obs.resample);
    queries.read("skipfov", par.obs.skipfov);
    queries.read("skiprmf", par.obs.skiprmf);
    // Names of input files go through expand_env_path and may hold environment variables; outfile
    // is read without it.
    par.insrcdeffile = queries.text("insrcdeffile", expand_env_path);
    queries.read("outfile", par.outfile);
    par.calfiles.psffile = queries.text("psffile", expand_env_path);
    par.calfiles.vigfile = queries.text("vigfile", expand_env_path);
    par.calfiles.rmffile = queries.text("rmffile", expand_env_path);
    par.calfiles.arffile = queries.text("arffile", expand_env_path);
    queries.read("arfrmftol", par.calfiles.arfrmftol);
    par.calfiles.intbackfile = queries.text("intbackfile", expand_env_path);
    par.bgfiles.psbackfile = queries.text("psbackfile", expand_env_path);
    par.bgfiles.difbackfile = queries.text("difbackfile", expand_env_path);
    par.bgfiles.pszbackfile = queries.text("pszbackfile", expand_env_path);
    queries.read("dtpileup", par.obs.dtpileup);
    bool getinfile = false;
    queries.read("getinfile", getinfile);
    queries.read("seed", par.seed);
    par.mdbfile = queries.text("mdbfile", expand_env_path);
    queries.read("clobber", par.clobber);
    queries.read("debug", par.debug);
    queries.read("mode", par.mode);
    // Failed queries don't end the reading at once, so one message can name them all.
    std::string problems;
    for (const auto& [place, name] : queries.failures())
        problems += formatted("problem with entry number %d: %s!\n", place, name.c_str());
    if (!problems.empty()) throw Failure(-1, problems);
    // After the check, as it builds on the mission and instrument, and after all queries, which
    // would overwrite what it sets.
    if (getinfile) installSample(par);
    return par;
}

}  // namespace tarnelc
