/// Attitude, astronomy and time. This header includes the others, apart from fk4fk5.h, which has
/// conventions of its own.
///
/// Arguments are inputs first, outputs last; records are the caller's. Functions that return an int
/// give 0 for success, -1 for an input that they can't work on (a zero vector, say) and what their
/// comments add. Where nothing else is said, angles are radians, longitudes come out in [0, 2 pi),
/// latitudes in [-pi/2, pi/2], times are Modified Julian Dates and lengths are kilometres.
///
/// Some functions keep state for the process, as their comments tell: use them from one thread.
#pragma once

#include "atangletext.h"
#include "atearth.h"
#include "atelevation.h"
#include "atframes.h"
#include "atgeomag.h"
#include "atmissiontime.h"
#include "atorbit.h"
#include "atpathnumber.h"
#include "atrigidity.h"
#include "atrotation.h"
#include "atsaa.h"
#include "atsolarsystem.h"
#include "atspline.h"
#include "attime.h"
#include "atvector.h"
