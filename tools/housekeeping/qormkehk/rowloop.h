#pragma once

#include "inputs.h"

/// Writes the rows and the range of time that they cover.
void doWork(const Param& par, Inputs& inputs, qorfits::FilePtr output);
