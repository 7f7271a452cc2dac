/// What the pipeline's modules know of their mission: telescope definitions and the coordinates
/// that follow from them, times, attitudes, packets, names and random numbers. This header includes
/// the others.
///
/// Arguments are inputs first, outputs last. Functions that return an int give 0 for success, and
/// otherwise leave their outputs as they were, unless their comments say so. Angles are degrees
/// apart from attitudes, which are Euler angles in radians. Messages go to standard error. The
/// library keeps state for the process: one thread at a time.
///
/// Some of its names (openAttFile, mjd2volq) are also those of other libraries of the suite, which
/// therefore can't be loaded with it.
#pragma once

#include "hrndm.h"
#include "norvattitude.h"
#include "norvbytes.h"
#include "norvcoord.h"
#include "norvids.h"
#include "norvpackets.h"
#include "norvrandom.h"
#include "norvsensors.h"
#include "norvteldef.h"
#include "norvtime.h"
