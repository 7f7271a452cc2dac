/// Reconstructs the occurrences of the Compton camera: finds the hits of a photon among the signals
/// of its read-out channels and the order in which it met them, and writes an event for each.

#include "jvdwkzevtid.h"
#include "libqorfits_1.0/selecttable.h"
#include "libqorgen_1.0/qorrandom.h"
#include "occurrencefiles/inputcheck.h"
#include "occurrenceloop.h"
#include "parametervalues/calibrationparameter.h"
#include "qorapp.h"
#include "qorgen.h"
#include "text/text.h"
#include "toolrun/toolrun.h"

using qorlog::logInfo;
using namespace wkzevtidlib;

namespace {

/// The detector unit and data mode that the calibration files are chosen by.
struct Observation {
    // As examineInput fills it, instrument and detector are in capitals, the date is as in the
    // file, and dataMode holds a suffix of at most seven characters rather than the keyword's
    // value.
    std::string instrument, detector, date, dataMode;
};

// The parameter wins unless it is empty or stands for none.
std::string effectiveDataMode(const Par& par, const std::string& keyword) {
    if (par.datamode.empty() || text::isNone(par.datamode)) {
        logInfo(2) << "DATAMODE taken from event file:  " << keyword << std::endl;
        return keyword;
    }
    logInfo(2) << "DATAMODE in event file=" << keyword
               << "; overridden with parameter: " << par.datamode << std::endl;
    return par.datamode;
}

Observation examineInput(const Par& par, qorfits::FilePtr input) {
    const std::string instrument = qorfits::getKeyValStr(input, "INSTRUME");
    const std::string detector = qorfits::getKeyValStr(input, "DETNAM");
    // Capitals are needed before the checks, whose lists are in capitals; the calibration files
    // are then chosen by the same spelling.
    Observation observation{.instrument = qorgen::strtoupper(instrument),
                            .detector = qorgen::strtoupper(detector),
                            .date = qorfits::getKeyValStr(input, "DATE-OBS"),
                            .dataMode = ""};
    logInfo(2) << "Input file:  " << par.infile << std::endl;
    occurrencefiles::checkKeyword("INSTRUME", observation.instrument, {"WKZ1", "WKZ2"});
    occurrencefiles::checkKeyword("DETNAM", observation.detector, {"QK1", "QK2", "QK3"});
    const std::string dataMode = qorfits::getKeyValStr(input, "DATAMODE");
    logInfo(2) << "INSTRUME:  " << instrument << "  DETNAM:  " << detector << std::endl;
    constexpr std::size_t longestMode = 7;  // in the files of bad channels
    // The suffix is formed first and cut afterwards. A shorter one stays as it is.
    observation.dataMode =
        jvdwkzevtid::dataModeSuffix(effectiveDataMode(par, dataMode)).substr(0, longestMode);
    return observation;
}

/// Distances below the camera's own make no sense.
void raiseDistances(const jvdwkzevtid::remap::GeomKeywords& geometry, Par& par) {
    // The order matters: entry i is compared with geometry.distances[i], which the message calls
    // DISTAN0 with i + 1, so d1a1a belongs to DISTAN02.
    const std::pair<const char*, double*> distances[] = {{"d10", &par.d10},
                                                         {"d1a1a", &par.d1a1a},
                                                         {"d1a1b", &par.d1a1b},
                                                         {"d1a2", &par.d1a2},
                                                         {"d1a3", &par.d1a3}};
    for (std::size_t i = 0; i < std::size(distances); ++i) {
        const auto& [name, distance] = distances[i];
        // The parameter is only ever raised. With a minimum of 0.5, a value of 0.3 becomes 0.5,
        // while 0.5 or 0.8 stays without a message.
        if (geometry.distances[i] <= *distance) continue;
        *distance = geometry.distances[i];
        logInfo(2) << "Effective value of " << name << " parameter changed to " << *distance
                   << " to match minimum given by DISTAN0" << i + 1 << " in remapping QUIRN file."
                   << std::endl;
    }
}

void loadFieldOfView(const std::string& file, wkzprobfov::DataType& table) {
    // Each event needs one row from anywhere in a large table.
    const int buffer = qorfits::getBuffer();
    qorfits::setBuffer(0);
    wkzprobfov::load(file, false, table);
    qorfits::setBuffer(buffer);
}

// Besides loading, this changes par: the file parameters are replaced by the resolved names and
// the distances may grow. It therefore has to run before the reconstruction reads par.
void loadCalibration(const Observation& observation, Par& par, Calibration& calibration) {
    using namespace jvdwkzevtid;
    const auto& [instrument, detector, date, dataMode] = observation;
    // Writes the resolved name back into the parameter, from which the load calls take it; each
    // must follow its resolve. The defaults are for files that serve the whole instrument, and
    // only the bad pixel file is chosen by unit and detector.
    const auto resolve = [&observation](const char* parameter, std::string& file,
                                        const char* fileType, const char* codeName,
                                        const std::string& unit = "WKZ",
                                        const std::string& ofDetector = "-") {
        file = parametervalues::resolveParameter(parameter, file,
                                                 {.fileType = fileType,
                                                  .instrument = unit,
                                                  .codeName = codeName,
                                                  .date = observation.date,
                                                  .detector = ofDetector});
    };
    Camera& camera = calibration.camera;
    resolve("remapfile", par.remapfile, "remapping", "REMAPPING");
    remap::load(par.remapfile, "WKZ", calibration.remapping);
    remap::loadGeomWKZ(par.remapfile, "WKZ", camera.geometry);
    // Needs the geometry just loaded.
    raiseDistances(camera.geometry, par);

    resolve("fluorefile", par.fluorefile, "fluorescence", "LINE_ENERGY");
    fluor::load(par.fluorefile, "WKZ", camera.lines);

    resolve("badpixfile", par.badpixfile, "bad pixel", "BADPIX", instrument, detector);
    // Thresholds and active channels come from the same file, for the same data mode, so it is
    // resolved once.
    badpix::loadThreshold(par.badpixfile, instrument, detector, dataMode, calibration.thresholds,
                          calibration.fullReadout);
    badpix::loadActiveChan(par.badpixfile, instrument, detector, dataMode,
                           calibration.activeChannels);

    resolve("probseqfile", par.probseqfile, "sequence probability", "PROB_SEQUENCE");
    wkzprobseq::load(par.probseqfile, camera.sequences);

    resolve("probfovfile", par.probfovfile, "FOV probability", "LIKELIHOOD");
    loadFieldOfView(par.probfovfile, calibration.fieldOfView);
}

// The outputs are created after the calibration has been loaded, so an exception there leaves no
// new event file behind. The random numbers are seeded before the first occurrence is merged,
// since merging draws from them.
void initialize(Par& par, Calibration& calibration, Files& files) {
    qorfits::open(par.infile, "", &files.input);
    qorfits::selectTable(files.input, "EVENTS");
    loadCalibration(examineInput(par, files.input), par, calibration);
    createEventFile(files.input, par.outfile, files.output);
    // Without writetrace, files.trace stays as Files set it up.
    if (par.writetrace) createTraceFile(files.input, par.outtracefile, files.trace);
    qorgen::seedRandom(static_cast<unsigned long>(par.seed));
    qorapp::writeParametersToLog();
}

void finalize(Files& files) {
    qorfits::close(files.input);
    qorfits::close(files.output);
    qorfits::close(files.trace);
}

}  // namespace

// The steps share these three objects by reference: getPar fills par, initialize completes it and
// loads the rest, the reconstruction uses them, and finalize closes the files. The objects must
// outlive runTool, which is why they are declared here.
int main(int argc, char** argv) {
    Par par;
    Calibration calibration;
    Files files;
    return toolrun::runTool(
        argc, argv, [&] { par = getPar(); }, [&] { initialize(par, calibration, files); },
        [&] { reconstructOccurrences(par, calibration, files); }, [&] { finalize(files); });
}
