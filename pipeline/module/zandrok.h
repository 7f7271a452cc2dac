/// The calorimeter's analysis modules, as chain.h describes them, and what they share with
/// programs.
///
/// A chain starts with ZHVeventFitsRD, which reads the events, and ends with ZHVeventFitsWT, which
/// writes them. In between each module takes values of the current event from the bank, and puts
/// its own there.
#pragma once

#include <fitsio.h>

#include "libqwt/chain.h"
#include "zhvFitsHeaderUtil/zhvheader.h"
#include "zhv_gain/gainfile.h"
#include "zhv_tick2ti/tick2ti.h"
#include "zhvimage/imagemaker.h"
#include "zhvqlp/zhvqlp/quicklook.h"

#pragma GCC visibility push(default)

QWT_DECLARE_MODULE(ZHVeventFitsRD)
QWT_DECLARE_MODULE(ZHVeventFitsWT)
QWT_DECLARE_MODULE(ZHVtimeSet)
QWT_DECLARE_MODULE(ZHVdriftMake)
QWT_DECLARE_MODULE(ZHVphaToPI)
QWT_DECLARE_MODULE(ZHVpixelCoincidence)
QWT_DECLARE_MODULE(ZHVpixelToXY)

/// The input of ZHVpixelCoincidence while it sorts the events, else null.
extern "C" fitsfile* ifp_base;

#pragma GCC visibility pop
