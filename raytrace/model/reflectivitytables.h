/// Readers of the tables that tell how the faces reflect that aren't mirrors.
#pragma once

#include "mirrortools/fitscheck.h"
#include "mirrortools/inputtable.h"
#include "param.h"
#include "photons.h"
#include "reflecttransgrids.h"

namespace model {

/// The rows, counted from 1, that bracket the run's energies, and those of the table there. Throws
/// when the table doesn't reach that far, or when its energies don't ascend.
vector1Ddbl getRowsInEnergyRange(const mirrortools::InputTable& table, const Photons& photons,
                                 long& firstRow, long& lastRow);

/// Throws for a probability above 1, but for rounding; column and file are for the message.
void checkProbabilities(const vector1Ddbl& values, const std::string& column,
                        const std::string& file);

/// The back sides of mirror foils.
void getMirrorBackData(const Param& param, const Photons& photons, ReflectTransGrids& grids);
/// The blades of the pre-collimator, whose angles must be those of the back sides.
void getMirrorPcolData(const Param& param, const Photons& photons, ReflectTransGrids& grids);

}  // namespace model
