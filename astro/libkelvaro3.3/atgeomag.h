/// The Earth's magnetic field by the IGRF for 2005 to 2010, in gauss. The conventions of all
/// functions are in kelvaro.h.
#pragma once

#include "atvector.h"

#pragma GCC visibility push(default)
extern "C" {

/// Sets the date for the whole process; the model changes evenly with time, beyond its years too.
/// All degrees count, whatever the first argument. Returns 0.
int atGeomagSet(int degrees, double mjd);

/// The field in one position that is given twice: Earth-fixed in polar form, and in the frame in
/// which the field is wanted. Status -11 next to the poles, with field left as it was. Before the
/// first atGeomagSet the field is 0.
int atGeomag(const AtPolVect* earthFixed, const AtVect* position, AtVect* field);
}
#pragma GCC visibility pop
