/// Extracts from a telescope definition the one transform that leads from one of its coordinate
/// systems to another; where one of them is the sky, at one time's attitude.

#include <algorithm>
#include <memory>
#include <optional>
#include <stdexcept>

#include "arithmetic/day.h"
#include "ephemeris.h"
#include "fitscalls/fitscalls.h"
#include "libtrasvfits/attitudefile.h"
#include "libtrasvfits/xformfile.h"
#include "libzwutils_2.7/outputs.h"
#include "steps.h"
#include "zwinitrun/olderrun.h"
#include "zwio.h"
#include "zwutils.h"

using zwinitrun::readFileName;
using zwinitrun::readFlag;
using zwinitrun::readNumber;
using zwinitrun::readText;
using zwinitrun::readWhole;
using namespace venquor;

namespace {

using TelDefPtr = std::unique_ptr<TELDEF, decltype(&destroyTelDef)>;
using ComboPtr = std::unique_ptr<COMBOXFORM, decltype(&destroyComboXform)>;
using AttitudePtr = std::unique_ptr<ATTFILE, decltype(&closeAttFile)>;

struct SkyParams {
    double ra, dec, time;
    std::string attfile;
    double timemargin;
    std::optional<double> mjdref;  ///< only with aberration
};

struct XformParams {
    std::string teldefName, outfile;
    TelDefPtr teldef{nullptr, &destroyTelDef};
    int from = 0, to = 0;  ///< systems' numbers
    bool image = false;
    int segment = 0;
    std::optional<SkyParams> sky;
};

int findSystem(const TELDEF& teldef, const std::string& name) {
    const auto found = std::find_if(teldef.systems.begin(), teldef.systems.end(),
                                    [&](const COORDDEF& system) { return system.name == name; });
    if (found == teldef.systems.end()) throw std::runtime_error("Unknown coordinate type " + name);
    return static_cast<int>(found - teldef.systems.begin());
}

int readSegment(const TELDEF& teldef) {
    const auto [first, count] = findSegments(teldef);
    if (count < 2) return first;
    const int segment = readWhole("segment"), last = first + count - 1;
    zovtaq_chat(1, "Assuming RAW coordinate segment %d for all data\n", segment);
    if (segment < first || segment > last)
        throw std::runtime_error("Invalid segment number " + std::to_string(segment) +
                                 ", must be between " + std::to_string(first) + " and " +
                                 std::to_string(last));
    return segment;
}

SkyParams readSkyParams() {
    SkyParams sky{readNumber("ra"),        readNumber("dec"),        readNumber("time"),
                  readFileName("attfile"), readNumber("timemargin"), {}};
    if (readFlag("aberration")) sky.mjdref = readNumber("mjdref");
    return sky;
}

XformParams readXformParams() {
    XformParams par;
    par.teldefName = readFileName("teldef");
    par.teldef.reset(readTelDef(par.teldefName.c_str()));
    if (!par.teldef)
        throw std::runtime_error("Could not read telescope definition " + par.teldefName);
    par.outfile = readFileName("outfile");
    const std::string from = readText("from", 3), to = readText("to", 3);
    par.from = findSystem(*par.teldef, from);
    par.to = findSystem(*par.teldef, to);
    if (par.from == par.to) return par;
    par.image = readFlag("image");
    if (std::min(par.from, par.to) == 0) par.segment = readSegment(*par.teldef);
    if (std::max(par.from, par.to) == par.teldef->sky_coordsys) par.sky = readSkyParams();
    return par;
}

QUAT findAttitude(const SkyParams& sky, const TELDEF& teldef) {
    const char* const name = sky.attfile.c_str();
    const AttitudePtr file(openAttFile(name), &closeAttFile);
    if (!file) throw std::runtime_error("Could not open attitude file " + sky.attfile);
    resetAttFileExtrapolationLimits(file.get(), sky.timemargin);
    if (!isInExtrapolatedAttFile(file.get(), sky.time))
        std::printf("Warning: Time %.14g not covered by attitude file %s\n", sky.time, name);
    QUAT attitude;
    if (findQuatInAttFile(file.get(), &attitude, sky.time) != 0)
        throw std::runtime_error("There is no attitude in " + sky.attfile);
    const auto [ra, dec, roll] = trasv::toPointing(attitude, teldef.steps.back().skyatt.align);
    zovtaq_chat(1, "Using %s %s pointing RA=%f Dec=%f Roll=%f at time %.14g\n",
                teldef.mission.c_str(), teldef.instrument.c_str(), ra, dec, roll, sky.time);
    return attitude;
}

/// From the highest system below SKY, with the definition's step set for that attitude.
const XFORM2D& findStepToSky(const SkyParams& sky, const QUAT& attitude, TELDEF& teldef) {
    double speed = 0, direction[3] = {1, 0, 0}, x = 0, y = 0;
    if (sky.mjdref)
        speed = earth_velocity(earth_longitude(*sky.mjdref + sky.time / day::seconds), direction);
    setSkyCoordCenterInTeldef(&teldef, sky.ra, sky.dec, 0);
    if (convertDetectorToSkyUsingTeldef(&teldef, &x, &y, &attitude, direction, 0, 0, speed) != 0)
        throw std::runtime_error("The telescope points too far from the sky image's centre");
    return teldef.det_to_sky;
}

ComboPtr findTransform(const XformParams& par, const std::optional<QUAT>& attitude) {
    TELDEF& teldef = *par.teldef;
    ComboPtr combo(allocateComboXform(), &destroyComboXform);
    if (par.from == par.to) return combo;
    const int low = std::min(par.from, par.to), high = std::max(par.from, par.to);
    if (par.image) *combo->linear = fromImage(teldef.systems[low]);
    appendSteps(*combo, teldef, low, high - (attitude ? 1 : 0), par.segment);
    if (attitude)
        applyXform2dAfterComboXform(combo.get(), &findStepToSky(*par.sky, *attitude, teldef));
    const XFORM2D last = toImage(teldef.systems[high]);
    if (par.image) applyXform2dAfterComboXform(combo.get(), &last);
    if (par.from > par.to && invertComboXform(combo.get(), combo.get()) != 0)
        throw std::runtime_error("Could not determine transform: it has no inverse");
    return combo;
}

void writeSkyQuat(fitsfile* file, double time, const QUAT& attitude, int* status) {
    constexpr int decimals = 15;
    fits_update_key_dbl(file, "SKYTIME", time, decimals, "Time of QWXQn", status);
    for (int i = 0; i < 4; ++i)
        fits_update_key_dbl(file, ("QWXQ" + std::to_string(i)).c_str(), attitude.p[i], decimals,
                            "Attitude at SKYTIME", status);
}

void writeOutput(const XformParams& par, const COMBOXFORM& combo,
                 const std::optional<QUAT>& attitude) {
    zwutils::OutputDraft output(par.outfile);
    if (writeComboXform(&combo, output.path().c_str()) != 0)
        throw std::runtime_error("Could not write " + output.name());
    fitsfile* file = nullptr;
    int status = 0, closing = 0;
    fitscalls::openNamed(output.path(), READWRITE, &file, &status);
    if (attitude) writeSkyQuat(file, par.sky->time, *attitude, &status);
    ZWpar_stamp(file, 0, &status);
    fits_write_chksum(file, &status);
    if (file) zwutils::closeWritten(file, &closing);
    if (status || closing) throw std::runtime_error("Could not write " + output.name());
    output.finish();
}

void extract() {
    set_toolversion("0.0.0");
    const XformParams par = readXformParams();
    zwutils::checkOutput(par.outfile);
    std::optional<QUAT> attitude;
    if (par.sky) attitude = findAttitude(*par.sky, *par.teldef);
    const ComboPtr combo = findTransform(par, attitude);
    const auto& [rot, xshift, yshift] = *combo->linear;
    zovtaq_chat(1, "Extracted the following transform:\n");
    zovtaq_chat(1, "x' = %g * x + %g * y + %g\n", rot[0][0], rot[0][1], xshift);
    zovtaq_chat(1, "y' = %g * x + %g * y + %g\n", rot[1][0], rot[1][1], yshift);
    writeOutput(par, *combo, attitude);
}

}  // namespace

int main(int argc, char** argv) { return zwinitrun::runOlderTool(argc, argv, extract); }
