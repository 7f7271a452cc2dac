/// Simulates a motion of the optical bench: writes what the metrology cameras would see of it and
/// moves the events of the hard X-ray imager as it would.

#include <numbers>

#include "rows.h"
#include "toolrun/toolrun.h"

using qorlog::fail;
using qorlog::logInfo;
using namespace vonksim;
using qormission::teldef::JVDTelDef;
using qormission::teldef::VONKTelDef;

namespace {

// Gathers what the simulated cameras need. The pixel size of VONK1 serves for both cameras.
Cameras describeCameras(const Params& par, const std::array<Camera, 2>& cameras) {
    const VONKTelDef &vonk1 = cameras[0].definition, &vonk2 = cameras[1].definition;
    // Put as a negation so that NaN is refused along with zero and negative sizes.
    if (!(vonk1.pix_size > 0)) fail("Invalid VONK pixel size.");
    return {.vonk1 = {vonk1.x_pos, vonk1.y_pos},
            .vonk2 = {vonk2.x_pos, vonk2.y_pos},
            .errors = {.random = par.randerr,
                       .sinusoidal = par.consterr,
                       .constant = par.sinerr,
                       .frequency = par.freqerr},
            .pixelSize = vonk1.pix_size};
}

/// What both units share.
Detector describeDetector(const Run& run) {
    const TELDEF2& coordinates = *run.coordinates;
    const int raw = getCoordSystemNumberFromName(&coordinates, "RAW");
    // The lookup gives a negative number for an unknown name, which must not be used as an index.
    if (raw < 0) fail("Cannot find RAW coordinate system in JVD TelDef file.");
    if (!(coordinates.systems[raw].x_scale > 0)) fail("Invalid JVD pixel size.");
    // The system after RAW is read next, so RAW must not be the last one.
    if (raw + 1 == static_cast<int>(coordinates.systems.size()))
        fail("No coordinate system follows RAW in JVD TelDef file.");
    const COORDDEF& act = coordinates.systems[raw + 1];
    const JVDTelDef& definition = run.firstUnit().definition;

    // Position, mounting and height factor differ between the units and are left for doWork to
    // set. The sizes come from the first unit and hold for both.
    Detector detector;
    detector.pixelSize = coordinates.systems[raw].x_scale;
    detector.size = {definition.x_size, definition.y_size};
    detector.actPixels = {static_cast<double>(act.x_size), static_cast<double>(act.y_size)};
    return detector;
}

// Frequencies become angular ones by a factor of 2 pi: 0.5 turns into about 3.14. Amplitudes and
// twists go through unchanged.
MotionModel describeMotion(const Params& par) {
    const double circle = 2 * std::numbers::pi;
    return {par.typemotion,
            {circle * par.freq1, {par.xamp1, par.yamp1}, par.ramp1},
            {circle * par.freq2, {par.xamp2, par.yamp2}, par.ramp2}};
}

void logConstants(const MotionModel& model, const Cameras& cameras, double seed) {
    // The names are bound by position, so they must keep the order of MotionModel's members, the
    // same one that describeMotion fills.
    const auto& [type, first, second] = model;
    logInfo(3) << "EOBmotion constants: AX1=" << first.amplitude.x << ", AX2=" << second.amplitude.x
               << ", AY1=" << first.amplitude.y << ", AY2=" << second.amplitude.y
               << ", Agamma1=" << first.twistAmplitude << ", Agamma2=" << second.twistAmplitude
               << ", omega1=" << first.omega << ", omega2=" << second.omega << ", type=" << type
               << std::endl;
    // The zeros are fixed text: the positions have only x and y.
    logInfo(3) << "invVONK constants: r_vonk1[0]=" << cameras.vonk1.x
               << ", r_vonk1[1]=" << cameras.vonk1.y << ", r_vonk1[2]=0"
               << ", r_vonk2[0]=" << cameras.vonk2.x << ", r_vonk2[1]=" << cameras.vonk2.y
               << ", r_vonk2[2]=0, error_amp[0]=" << cameras.errors.random
               << ", error_amp[1]=" << cameras.errors.sinusoidal
               << ", error_amp[2]=" << cameras.errors.constant
               << ", freqerr=" << cameras.errors.frequency
               << ", vonk_pix_size=" << cameras.pixelSize << ", seed=" << seed << std::endl;
}

// Useful only once doWork has set the unit's own values in the detector. The halves of its size
// are the way from a corner to its centre.
void logDetector(const Unit& unit, const Detector& detector) {
    logInfo(3) << "processEvent constants for " << unit.name << ": r_jvd=" << detector.position.x
               << ", " << detector.position.y << ", r_off_jvd=" << 0.5 * detector.size.x << ", "
               << 0.5 * detector.size.y << ", jvd_pix_size=" << detector.pixelSize
               << ", r_size_jvd=" << detector.size.x << ", " << detector.size.y
               << ", r_act_size_jvd=" << detector.actPixels.x << ", " << detector.actPixels.y
               << ", height_factor=" << detector.heightFactor << std::endl;
}

// Writes the camera streams first and then moves the events of each unit, both with the same
// motion model, so that the streams describe the motion that the events undergo.
void doWork(const Params& par, const Run& run) {
    const Cameras cameras = describeCameras(par, run.cameras);
    Detector detector = describeDetector(run);
    const MotionModel model = describeMotion(par);
    // Heights are measured against the mean of both cameras. A unit at 11000 over cameras at 10000
    // gets a factor of 1.1, by which a motion seen by the cameras grows at the imager.
    const double cameraHeight =
        0.5 * (run.cameras[0].definition.z_pos + run.cameras[1].definition.z_pos);
    logInfo(3) << "JVD X and Y offsets = " << 0.5 * detector.size.x << ", " << 0.5 * detector.size.y
               << std::endl;
    logInfo(3) << "Mean Z(VONK) = " << cameraHeight << std::endl;
    // Lists all units, including those that the loop below skips.
    for (const Unit& unit : run.units)
        logInfo(3) << unit.name << " height factor = " << unit.definition.z_pos / cameraHeight
                   << std::endl;
    logConstants(model, cameras, par.seed);
    writeStreams(run, par.deltatvonk, cameras, model);

    for (const Unit& unit : run.units) {
        if (!unit.isUsed()) continue;
        logInfo(2) << "Processing jvd " << unit.name.back() << std::endl;
        // One detector is reused for all units. These three values have to be replaced before each
        // call of moveEvents, or a unit would be moved with the place, angle or height of the one
        // before.
        detector.position = {unit.definition.x_pos, unit.definition.y_pos};
        detector.mounting = plane::turnByDegrees(unit.definition.rot_angle);
        detector.heightFactor = unit.definition.z_pos / cameraHeight;
        logDetector(unit, detector);
        moveEvents(unit, detector, model);
    }
}

// Goes through all units and cameras, also those that were not used in this run.
void finalize(Run& run) {
    for (Unit& unit : run.units) qorfits::close(unit.events);
    for (Camera& camera : run.cameras) qorfits::close(camera.stream);
    logInfo(2) << "Finished." << std::endl;
}

}  // namespace

// The steps share par and run by reference, so both are declared here and outlive them. Each step
// builds on the one before: initialize needs the parameters, doWork the opened run, and finalize
// closes what is left open.
int main(int argc, char** argv) {
    Params par;
    Run run;
    return toolrun::runTool(
        argc, argv, [&] { par = getPar(); }, [&] { initialize(par, run); },
        [&] { doWork(par, run); }, [&] { finalize(run); });
}
