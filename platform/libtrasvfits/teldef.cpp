/*
 * Joins the C interface to the C++ reader. The reading functions run inside trasvfits::attempt and
 * fall back to null or -1 when it fails; records they return are released to the caller, who gives
 * them back through a destroy function. The rest works on a record already read: it finds a
 * system's number by name, centres the sky image by changing the last step, and builds the
 * transform to mm from the optical axis.
 */
#include "teldef.h"

#include <fitsio.h>

#include "attempt.h"
#include "stepreader.h"
#include "teldefreader.h"
#include "text/text.h"

int readTelDef2(const char* filename, TELDEF2** teldef) {
    *teldef = readTelDef(filename);
    return *teldef ? 0 : READ_ERROR;
}

TELDEF* readTelDef(const char* filename) {
    return trasvfits::attempt(nullptr,
                              [&] { return trasvfits::readDefinition(filename).release(); });
}

void destroyTelDef2(TELDEF2* teldef) { delete teldef; }
void destroyTelDef(TELDEF* teldef) { delete teldef; }

double getTelDefFormatVersion(const char* filename) {
    return trasvfits::attempt(-1, [&] { return trasvfits::readFormatVersion(filename); });
}

int getCoordSystemNumberFromName(const TELDEF2* teldef, const char* name) {
    for (size_t i = 0; i < teldef->systems.size(); ++i)
        if (text::isEqualNoCase(teldef->systems[i].name, name)) return static_cast<int>(i);
    return -1;
}

void setSkyCoordCenterInTelDef2(TELDEF2* teldef, double ra, double dec, double roll) {
    // Below 1 there is no SKY (-9999), or SKY is the sole system and no step leads into it;
    // steps.back() would then have nothing to return.
    if (teldef->sky_coordsys < 1) return;
    TRSKYATT& sky = teldef->steps.back().skyatt;
    sky.nominal = trasv::toQuaternion({ra, dec, roll}, sky.align).then(sky.align.quat);
}
void setSkyCoordCenterInTeldef(TELDEF* teldef, double ra, double dec, double roll) {
    setSkyCoordCenterInTelDef2(teldef, ra, dec, roll);
}

XFORM2D* getXform2dFromTrTelescopeParameters(const COORDDEF* optcoord,
                                             const TRTELESCOPE* telescope) {
    // telescope->scale is the size of a pixel along x, so the ratio of the two scales corrects it
    // for y: 0.1 mm with scales 0.1 and 0.2 gives 0.2 mm.
    const double yScale = telescope->scale * optcoord->y_scale / optcoord->x_scale;
    // The axis moves to the origin first, so that the flips, scales and the turn after it leave it
    // there.
    XFORM2D* xform = allocateXform2d();
    *xform =
        plane::translation(-telescope->x_axis, -telescope->y_axis)
            .then(plane::scaling(telescope->x_flip * telescope->scale, telescope->y_flip * yScale))
            .then(plane::rotation(plane::turnByDegrees(-telescope->rotation)));
    return xform;
}
