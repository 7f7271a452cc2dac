#pragma once

#include "model/param.h"
#include "model/photons.h"

/// Reads and checks the parameters, finds the calibration files and logs it all.
void getPar(model::Param& param, model::Photons& photons);
