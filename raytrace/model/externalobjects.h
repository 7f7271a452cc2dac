#pragma once

#include "param.h"
#include "telescope.h"

namespace model {

/// Reads the structures outside the mirrors, where the parameters ask for them, and sorts them by
/// where they are. Switches off in param what there isn't.
void setupExternalObjects(Param& param, Telescope& telescope);

}  // namespace model
