#pragma once

#include <fitsio.h>

#include "aperture.h"
#include "model/param.h"
#include "model/photons.h"
#include "model/telescope.h"
#include "pathstatistics.h"

/// Completes the header of the history table: the run's settings, and how many photons took which
/// kind of path.
void writeHistoryFileHeader(fitsfile* file, const model::Param& param,
                            const StatResults& statistics, const model::Photons& photons,
                            const model::Telescope& telescope, const Aperture& aperture);
