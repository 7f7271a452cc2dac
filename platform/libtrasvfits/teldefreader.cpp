/*
 * Builds a telescope definition from a FITS file, starting with its primary header. The systems
 * are read first, because the later parts look them up by name or number; the steps come next, and
 * SKY gets its scale and centre from the last of them. The telescope and the random systems
 * follow. Errors are thrown, and the record is held by a unique_ptr meanwhile, so a caller gets a
 * whole record or none.
 */
#include "teldefreader.h"

#include "arithmetic/angles.h"
#include "definitionkeywords.h"
#include "libqorfits_1.0/openfile.h"
#include "stepreader.h"
#include "text/text.h"

using trasvfits::DefinitionKeywords;

namespace {

COORDDEF readSystem(const DefinitionKeywords& keys, int number) {
    COORDDEF system{};
    const std::string name = system.name = keys.text("COORD" + std::to_string(number));
    if (name.empty()) keys.fail("COORD" + std::to_string(number) + " is empty");
    system.x_size = keys.count(name + "_XSIZ");
    system.y_size = keys.count(name + "_YSIZ");
    system.first_x = keys.whole(name + "XPIX1");
    system.first_y = keys.whole(name + "YPIX1");
    // The last pixel is inclusive and the edges lie half a pixel outside: 256 pixels from 1 on end
    // at 256, with edges at 0.5 and 256.5 and a default centre of 128.5.
    system.last_x = system.first_x + system.x_size - 1;
    system.last_y = system.first_y + system.y_size - 1;
    system.min_x = system.first_x - 0.5;
    system.min_y = system.first_y - 0.5;
    system.max_x = system.last_x + 0.5;
    system.max_y = system.last_y + 0.5;
    system.x_center = keys.number(name + "_XCEN", (system.min_x + system.max_x) / 2);
    system.y_center = keys.number(name + "_YCEN", (system.min_y + system.max_y) / 2);
    system.x_scale = keys.positive(name + "_XSCL", 1);
    system.y_scale = keys.positive(name + "_YSCL", 1);
    // SKY has plain X and Y as its default columns, while DET would have DETX and DETY.
    const std::string stem = text::isEqualNoCase(name, "SKY") ? "" : name;
    system.x_column = keys.text(name + "_XCOL", stem + "X");
    system.y_column = keys.text(name + "_YCOL", stem + "Y");
    system.unit = keys.text(name + "XUNIT", "");
    // first_segment is still 0 from the initialisation, so a system starts out with the one
    // segment 0.
    system.segments = 1;
    return system;
}

void readSystems(const DefinitionKeywords& keys, TELDEF2& teldef) {
    const int count = keys.count("NCOORDS");
    for (int i = 0; i < count; ++i) {
        teldef.systems.push_back(readSystem(keys, i));
        // Taken before setSkyScale turns the scale of SKY into degrees, so this list stays in mm.
        teldef.pixel_scales.push_back(teldef.systems.back().x_scale);
    }
    // Later code takes systems.back() and steps.back() for SKY and the step into it, which holds
    // only if SKY is last.
    const int sky = getCoordSystemNumberFromName(&teldef, "SKY");
    if (sky >= 0 && sky != count - 1) keys.fail("SKY must be the last coordinate system");
    teldef.sky_coordsys = sky < 0 ? -9999 : sky;
}

void readSteps(qorfits::FilePtr file, TELDEF2& teldef) {
    const int count = static_cast<int>(teldef.systems.size()) - 1;
    teldef.steps.resize(count);
    for (int i = 0; i < count; ++i) {
        teldef.trtypes.push_back(trasvfits::readStepType(file, teldef, i));
        // i + 1 is the step's higher system. The code that scales and centres SKY uses the skyatt
        // record of this step, which another type would leave unfilled.
        if (i + 1 == teldef.sky_coordsys && teldef.trtypes[i] != trSkyAtt)
            DefinitionKeywords(file).fail("only a SKYATT step leads into SKY");
        trasvfits::readStep(file, teldef, i);
    }
}

// The result can be used as an index, since an unknown name fails here. readSystems must have run
// before.
int findSystem(const DefinitionKeywords& keys, const TELDEF2& teldef, const std::string& key) {
    const std::string name = keys.text(key);
    const int number = getCoordSystemNumberFromName(&teldef, name.c_str());
    if (number < 0) keys.fail(key + " names no coordinate system: " + name);
    return number;
}

/// -1 where the keyword is missing or NONE.
int findRandomSystem(const DefinitionKeywords& keys, const TELDEF2& teldef,
                     const std::string& key) {
    // A name that is given but matches no system is an error and doesn't count as missing.
    return text::isNone(keys.text(key, "NONE")) ? -1 : findSystem(keys, teldef, key);
}

TRTELESCOPE readTelescope(const DefinitionKeywords& keys, const TELDEF2& teldef) {
    // What remains where there is no OPTCOORD: an unknown system, a scale of 1, no turn and no
    // flips.
    TRTELESCOPE telescope{-999, 0, 0, 1, 0, 1, 1};
    if (!keys.has("OPTCOORD")) return telescope;
    telescope.optcoord_sysnum = findSystem(keys, teldef, "OPTCOORD");
    telescope.x_axis = keys.number("OPTAXISX");
    telescope.y_axis = keys.number("OPTAXISY");
    // Not the system's x_scale, which for SKY is in degrees by now.
    telescope.scale = teldef.pixel_scales[telescope.optcoord_sysnum];
    telescope.rotation = keys.number("OPT_ROTD", 0);
    telescope.x_flip = keys.flip("OPTXFLIP", 1);
    telescope.y_flip = keys.flip("OPTYFLIP", 1);
    return telescope;
}

/// A sky image's pixels have their size in degrees, unlike those of the steps' systems.
void setSkyScale(TELDEF2& teldef) {
    if (teldef.sky_coordsys < 1) return;
    COORDDEF& sky = teldef.systems.back();
    const TRSKYATT& step = teldef.steps.back().skyatt;
    // Pixel size over focal length is a small angle in radians: 0.05 mm at 10000 mm is 5e-6, or
    // about 0.000286 degrees.
    sky.x_scale = angles::degrees(step.x_high);
    sky.y_scale = angles::degrees(step.y_high);
    sky.unit = "deg";
}

}  // namespace

std::unique_ptr<TELDEF2> trasvfits::readDefinition(const std::string& filename) {
    const qorfits::OpenFile file(filename);
    qorfits::move(file, 1);
    const DefinitionKeywords keys(file);
    auto teldef = std::make_unique<TELDEF2>();
    teldef->filename = filename;
    teldef->mission = keys.text("TELESCOP");
    teldef->instrument = keys.text("INSTRUME");
    readSystems(keys, *teldef);
    readSteps(file, *teldef);
    setSkyScale(*teldef);
    // Must follow readSteps, as it fills in the nominal frame of the last step.
    setSkyCoordCenterInTelDef2(teldef.get(), 0, 0, 0);
    teldef->telescope = readTelescope(keys, *teldef);
    teldef->rand_coordsys = findRandomSystem(keys, *teldef, "RANDSYS");
    teldef->rand_scale_coordsys = findRandomSystem(keys, *teldef, "RANDSCAL");
    // A shift by nothing, the identity, until a conversion to SKY replaces it.
    teldef->det_to_sky = plane::translation(0, 0);
    return teldef;
}

double trasvfits::readFormatVersion(const std::string& filename) {
    const qorfits::OpenFile file(filename);
    qorfits::move(file, 1);
    const DefinitionKeywords keys(file);
    const int steps = keys.count("NCOORDS") - 1;
    // A single STEPn is enough for 0.2. The search ends at the first missing COORDn, even if
    // NCOORDS promises more systems.
    for (int i = 0; i < steps && keys.has("COORD" + std::to_string(i)); ++i)
        if (keys.has("STEP" + std::to_string(i))) return 0.2;
    return 0.1;
}
