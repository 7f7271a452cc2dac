#pragma once

#include <fitsio.h>

#include "aperture.h"
#include "param.h"
#include "pathstatistics.h"
#include "photons.h"
#include "telescope.h"

/// Completes the header of the history table: the run's settings, and how many photons took which
/// kind of path.
void writeHistoryFileHeader(fitsfile* file, const Param& param, const StatResults& statistics,
                            const Photons& photons, const Telescope& telescope,
                            const Aperture& aperture);
