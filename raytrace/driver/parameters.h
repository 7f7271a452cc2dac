#pragma once

#include "param.h"
#include "photons.h"

/// Reads and checks the parameters, finds the calibration files and logs it all.
void getPar(Param& param, Photons& photons);
