/// Simulates an observation: makes a list of events from a list of sources and the calibration of
/// an instrument.

#include <algorithm>
#include <cstdio>
#include <ctime>

#include "core.h"
#include "eventfile.h"
#include "instrumentmap.h"
#include "libzwutils_2.7/outputs.h"
#include "qxmodels/qxmodels.h"
#include "release.h"
#include "simulation/failure.h"
#include "simulation/startup.h"
#include "text/text.h"
#include "vuq.h"

using namespace tarnelc;

namespace {

/// Ends the run, after the step has said why.
struct Stop {};

// A simulation::Failure brings its whole text, prefix and line end included, so it is printed as
// it stands and its own status is returned. Any other exception gets "ERROR: " and a line end
// here, and counts as -1.
int tellFailure(const std::exception& error) {
    const auto* failure = dynamic_cast<const simulation::Failure*>(&error);
    if (failure)
        std::printf("%s", zwutils::withFinalNames(error.what()).c_str());
    else
        std::printf("ERROR: %s\n", zwutils::withFinalNames(error.what()).c_str());
    return failure ? failure->status : -1;
}

/// Runs a step that the run can't do without. Its failure ends in the summary.
template <typename Step>
auto require(const std::string& summary, const Step& step) {
    try {
        // The return type is deduced, so one template serves both the steps that hand back a value
        // and those that just do something.
        return step();
    } catch (const std::exception& error) {
        const int status = tellFailure(error);
        std::printf("errstatus %d, %s\n", status, summary.c_str());
        // Stop isn't a std::exception, so it passes the handlers for those on its way out and main
        // adds no second message.
        throw Stop();
    }
}

// These are the values the run really uses: when the sample list was asked for, getPars has
// already replaced the pointing by the time this prints.
void echoInputs(const Params& par) {
    const s_calfiles& files = par.calfiles;
    const s_obs& observation = par.obs;
    std::printf("\n Input Calibration files\n   intbackfile  = %s\n   psffile      = %s\n",
                files.intbackfile.c_str(), files.psffile.c_str());
    std::printf("   vigfile      = %s\n   arffile      = %s\n   rmffile      = %s\n",
                files.vigfile.c_str(), files.arffile.c_str(), files.rmffile.c_str());
    std::printf("\n Global simulation info \n   Pointing Direction (RA, DEC, ROLL): %f, %f, %f\n",
                observation.pointing.ra, observation.pointing.dec, observation.roll);
    std::printf("   Exposure Time (s): %f\n   Mission:           %s\n   Instrument:        %s\n",
                observation.exposure, observation.mission.c_str(), observation.instrume.c_str());
    std::printf("   dtpileup:          %f\n   flagsubex:         %d\n   subexposure:       %f\n",
                observation.dtpileup, observation.flagsubex, observation.subexposure);
    std::printf("   resample:          %d\n   skipfov:           %d\n   skiprmf:           %d\n",
                observation.resample, observation.skipfov, observation.skiprmf);
    std::printf("\n Debugging mode: %s\n\n", par.debug ? "Engaged" : "Disengaged");
}

// A seed of 0 asks for the clock, so 0 itself can't be chosen as a fixed seed. A negative seed is
// accepted and wraps round in the conversion: -1 becomes the largest unsigned long.
unsigned long chooseSeed(long seed) {
    if (seed == 0) {
        std::puts(" User input seed is zero, seeding with system time.\n");
        return simulation::seed_from_clock();
    }
    std::printf(" Using user input seed = %ld\n\n", seed);
    return static_cast<unsigned long>(seed);
}

/// What the steps before the simulation gather for it.
class Run {
public:
    // Keeps a reference to the parameters, which must therefore outlive this object. The
    // observation is copied into the inputs at once, since doWork gets those and not the
    // parameters.
    explicit Run(const Params& par) : par_(par) { inputs_.observation = par.obs; }

    // The order of the steps matters. The mission's geometry comes first because the internal
    // background, the source check, the event file and the PSF take it, and the event file also
    // needs the channel limits from the response. Apart from the instrument map, a step that fails
    // leaves this method by an exception, so nothing after it runs.
    void simulate() {
        simulation::Random random(chooseSeed(par_.seed));
        protectInputs();
        readMission();
        readResponses();
        readSources();
        // The event file is set up before the optics are read and the simulation starts, so an
        // output that can't be created ends the run before that work is done.
        EventFile output = require("could not setup/save output file.", [&] {
            const EventKeywords keywords(par_.obs, simulation::read_revision_date(),
                                         std::time(nullptr));
            return EventFile(par_.outfile, par_.clobber, keywords, inputs_.mdb,
                             {inputs_.response.TLMIN1, inputs_.response.TLMAX1}, par_.debug);
        });
        readOptics();
        require("problem in doWork.", [&] {
            prepareSpectra();
            // doWork doesn't know the file: it hands over its events in batches through this
            // function, and each batch is appended. The function refers to output, which outlives
            // the call.
            const EventWriter write = [&](std::span<const Event> events) { output.append(events); };
            doWork(inputs_, random, write, par_.debug);
            // Reached only if doWork returns normally. After an exception neither finish nor
            // endRun is called, and the run ends in the summary above.
            output.finish();
            zwutils::endRun();
        });
        // The event file is complete by now, so the inputs can go. The steps above must not be
        // repeated after this without reading them again.
        releaseInputs();
        std::printf("\nTarnel finished %s, output file: %s\n\n",
                    lacksMap_ ? "without its instrument map" : "with no errors",
                    output.name().c_str());
    }

private:
    /// From the output, where names in parameters hold variables.
    void protectInputs() const {
        // Names that stand for "no file" are left out, as there is nothing to protect. An input
        // file added to the parameters has to be added to this list as well.
        const s_calfiles& files = par_.calfiles;
        for (const std::string& name :
             {files.psffile, files.vigfile, files.arffile, files.rmffile, files.intbackfile,
              par_.bgfiles.psbackfile, par_.bgfiles.difbackfile, par_.bgfiles.pszbackfile,
              par_.insrcdeffile, par_.mdbfile})
            if (!text::isNone(name)) zwutils::noteInput(name);
    }

    void readMission() {
        const s_obs& observation = par_.obs;
        s_mdb& mdb = inputs_.mdb;
        mdb = require("problem reading MDB file!", [&] {
            return read_mdb(par_.mdbfile,
                            {observation.mission, observation.instrume, observation.filter,
                             observation.instmode},
                            par_.debug);
        });
        // The map serves the field-of-view test, so it isn't read when the database names none or
        // skipfov is set. With skipfov the flag stays true although no map was loaded, so the flag
        // alone doesn't tell that instmap is filled.
        if (!mdb.instmap_flag || observation.skipfov) return;
        try {
            read_instmap(mdb, par_.debug);
        } catch (const std::exception& error) {
            // tellFailure is an argument here and so runs first: the reason is printed before this
            // line. Unlike the other failures in this class, this one doesn't end the run; the
            // flag is cleared so that the rest goes on without a map, and the closing message
            // mentions it.
            std::printf("    errstatus %d, could not read instrument map.\n", tellFailure(error));
            std::puts("    Resetting s_mdb.instmap_flag to 0.\n");
            mdb.instmap_flag = false;
            lacksMap_ = true;
        }
    }

    void readResponses() {
        const s_calfiles& files = par_.calfiles;
        require("could not find one or more calibration files.", [&] { check_calfiles(files); });
        // Loading and comparing form one step, so a response or area file that can't be loaded
        // ends in this summary too, after its own message.
        require("ARF/RMF failed compatibility check.", [&] {
            inputs_.response = load_rmf(files.rmffile, par_.debug);
            const RmfRecord& matrix = inputs_.response.matrix;
            const ArfRecord area = load_arf(files.arffile, par_.debug);
            if (par_.debug)
                std::printf(
                    "nebin(arf): %ld   nebin(rmf): %ld   nchan: %ld\nebounds_TLMIN1 and "
                    "TLMAX1: %ld %ld\n\n",
                    area.NumberEnergyRows, matrix.NumberEnergyRows, matrix.NumberChannels,
                    inputs_.response.TLMIN1, inputs_.response.TLMAX1);
            inputs_.energies = check_arf_rmf_compatibility(matrix, area, files.arfrmftol);
            // The loaded record lives only inside this step; the simulation works with this copy
            // of its areas.
            inputs_.area.assign(area.EffArea.begin(), area.EffArea.end());
            const auto [low, high] = rmf_energy_sensitivity(matrix);
            std::printf("Nonzero RMF Energy Sensitivity: %f - %f %s.\n\n", low, high,
                        matrix.EnergyUnit.c_str());
            // Listed before separateArea gets the same matrix, so the values shown are those that
            // were loaded.
            if (par_.debug) printEnds(area, matrix);
            separateArea(inputs_.response.matrix, inputs_.area);
        });
        // Without such a file inputs_.background keeps its initial state.
        if (text::isNone(files.intbackfile)) return;
        require("could not read internal background.", [&] {
            inputs_.background = load_internal_background(files.intbackfile, inputs_.mdb,
                                                          inputs_.response, par_.debug);
        });
    }

    // Needs lists with at least one value, since it takes the first, the last and size - 1. The
    // blanks after the bracket fill each name up to 13 characters, for example 9 for "area" and 2
    // for "ebin_lo_rmf", so the equals signs line up when the lists' last indexes have equally
    // many digits.
    void printEnds(const ArfRecord& area, const RmfRecord& matrix) const {
        constexpr int nameWidth = 13;
        const auto print = [](const std::string& name, const auto& values) {
            std::printf("%s[0 and %zu]%*s= %f  %f\n", name.c_str(), values.size() - 1,
                        nameWidth - static_cast<int>(name.size()), "", values.front(),
                        values.back());
        };
        std::puts("ARF/RMF first and last values:");
        print("ebin_lo", area.LowEnergy);
        print("ebin_hi", area.HighEnergy);
        print("ebin_mid", inputs_.energies.centres);
        print("area", area.EffArea);
        print("ebin_lo_rmf", matrix.LowEnergy);
        print("ebin_hi_rmf", matrix.HighEnergy);
        print("emin", matrix.ChannelEmin);
        print("emax", matrix.ChannelEmax);
        // Starts as a copy of the upper limits; taking off the lower ones leaves each channel's
        // width. A channel from 2.00 to 2.05 gives 0.05.
        std::vector<float> widths = matrix.ChannelEmax;
        for (std::size_t i = 0; i < widths.size(); ++i) widths[i] -= matrix.ChannelEmin[i];
        print("edelt", widths);
        std::puts("");
    }

    // A name that stands for "no file" gives an empty list, which adds nothing when appended. A
    // file that is named but can't be read ends the run with the caller's summary.
    SourceList readList(const std::string& path, const char* summary) const {
        if (text::isNone(path)) return {};
        return require(summary, [&] { return read_source_list(path, par_.debug); });
    }

    void readSources() {
        const s_bgfiles& files = par_.bgfiles;
        sources_ = readList(par_.insrcdeffile, "problem reading source data.");
        const SourceList points =
            readList(files.psbackfile, "problem reading point source background data.");
        const SourceList diffuse =
            readList(files.difbackfile, "problem reading diffuse source background data.");
        // Taken before anything is appended, because it marks both the end of the user's own
        // sources and the start of the point background. With 3 listed, 4 point and 2 diffuse
        // sources it is 3: the points take places 3 to 6 and the diffuse ones 7 and 8.
        const std::size_t firstPoint = inputs_.listed = sources_.sources.size();
        sources_.append(points);
        sources_.append(diffuse);
        if (par_.debug) printSpatialRows("CONCATENATED SD MATRIX:", sources_.sources);
        inputs_.bursts = populate_bursts(sources_, par_.obs.exposure, 1000);
        // Redshifts belong to the point background alone, hence its first place and its count.
        // Appending in another order would give them to the wrong sources.
        if (!text::isNone(files.pszbackfile)) readRedshifts(firstPoint, points.sources.size());
        if (!par_.obs.skipfov) checkSources();
    }

    void readRedshifts(std::size_t first, std::size_t count) {
        const std::string& path = par_.bgfiles.pszbackfile;
        // Doesn't use require, because the last line here names the file instead of a status. The
        // Stop leads to the same end.
        try {
            read_redshift_list(path, first, count, sources_.sources, par_.debug);
        } catch (const std::exception& error) {
            tellFailure(error);
            std::printf("ERROR: problem reading redshift file %s, exiting.\n", path.c_str());
            throw Stop();
        }
    }

    void checkSources() const {
        const s_obs& observation = par_.obs;
        std::printf(
            "\nChecking if sources fall within %s %s detector (set debug=yes for more "
            "detail)...\nPointing:  RA = %f   Dec = %f\n",
            observation.mission.c_str(), observation.instrume.c_str(), observation.pointing.ra,
            observation.pointing.dec);
        // Covers the background sources too, as they have been appended by now. It needs the
        // geometry, and the instrument map if there is one, from readMission.
        check_sources_on_detector(inputs_.mdb,
                                  Frames(inputs_.mdb, observation.pointing, observation.roll),
                                  sources_.sources, par_.debug);
    }

    void readOptics() {
        const s_calfiles& files = par_.calfiles;
        inputs_.vignetting = require("could not read vignetting file " + files.vigfile,
                                     [&] { return read_vignette(files.vigfile, par_.debug); });
        inputs_.psf = require("could not read PSF file " + files.psffile, [&] {
            // The width comes from the mission database, so readMission must have run.
            return read_psf(files.psffile, inputs_.mdb.psf_fwhm, par_.debug);
        });
        if (par_.debug) listOptics();
    }

    // The tables are listed only if the file gave a type; without one there is nothing to show.
    void listOptics() const {
        const s_vig& vignetting = inputs_.vignetting;
        if (vignetting.vigtype != noVignetting)
            std::printf(
                "Vignette data:\n s_vig.ncol = %ld\n s_vig.nrow = %ld\n s_vig.vigtype = "
                "%d\n s_vig.type_desc = %s\n\n",
                vignetting.table.columnCount(), vignetting.table.rowCount(), vignetting.vigtype,
                vignetting.type_desc.c_str());
        const s_psf& psf = inputs_.psf;
        if (psf.psftype != noPsf)
            std::printf(
                "PSF data:\n s_psf.ncol = %ld\n s_psf.nrow = %ld\n s_psf.psftype = %d\n "
                "s_psf.type_desc = %s\n\n",
                psf.profiles.columnCount(), psf.profiles.rowCount(), psf.psftype,
                psf.type_desc.c_str());
    }

    void prepareSpectra() {
        std::puts("\nInitializing Zirvo models:");
        FNINIT();
        std::puts("Done initializing Zirvo models.\n");
        // doWork reads this list and not sources_, so whatever changes the sources, such as the
        // redshifts, has to happen before this line.
        inputs_.sources = sources_.sources;
        const auto needsTemplates = [](const Source& source) {
            return source.spec_type > userSpectrum;
        };
        // The torus tables are loaded only if at least one source has a spectrum type above
        // userSpectrum. An empty source list ends here too.
        if (std::ranges::none_of(inputs_.sources, needsTemplates)) return;
        std::puts("\nPopulating torus structs...");
        try {
            loadTorus(inputs_.torus.grid, inputs_.torus.spectra);
        } catch (const simulation::Failure& failure) {
            // Keeps the status and the first message and adds the context behind it. The require
            // around this method then prints both. Exceptions of other types pass through
            // unchanged.
            throw simulation::Failure(
                failure.status, failure.what() + std::string("ERROR: failed to populate torus.\n"));
        }
        std::puts("...done populating torus structs.");
    }

    // The conditions mirror what was loaded: optics without a type and an empty burst list are
    // passed over.
    void releaseInputs() {
        release("bin", inputs_.energies);
        release("source", inputs_.sources);
        release("RMF", inputs_.response);
        release("ARF", inputs_.area);
        if (inputs_.vignetting.vigtype != noVignetting) release("vignette", inputs_.vignetting);
        if (inputs_.psf.psftype != noPsf) release("psf", inputs_.psf);
        if (!inputs_.bursts.empty()) release("burst", inputs_.bursts);
    }

    const Params& par_;
    // What doWork gets. The steps fill it piece by piece, and it is complete after prepareSpectra.
    Inputs inputs_;
    SourceList sources_;
    // Set when a map was named but couldn't be read; it changes only the closing message.
    bool lacksMap_ = false;
};

void runTarnel(int argc, char** argv) {
    std::printf("\n  Running TARNel, v. %s\n\n", simulation::read_revision_date().c_str());
    const Params par = require("getPars failed.", [&] { return getPars(argc, argv); });
    zwutils::startRun();
    echoInputs(par);
    // par is a local variable of this function and so outlives the temporary Run that refers to
    // it.
    Run(par).simulate();
}

}  // namespace

int main(int argc, char** argv) {
    int status = 0;
    try {
        runTarnel(argc, argv);
    } catch (const Stop&) {
        // The reason has already been printed where Stop was thrown, so only the status is left to
        // set. The step's own status appears in the text; the process ends with 0 or -1.
        status = -1;
    } catch (const std::exception& error) {
        tellFailure(error);
        status = -1;
    }
    // Comes after both success and failure. By now the stack has been unwound, so the event file
    // and the inputs are gone.
    simulation::closeParameters();
    return status;
}
