/*
 * Logs a heading and then one line for each layer, numbered from 0, zero counts included.
 */
#include "layercounts.h"

#include "libqorlog_1.0/report.h"

using qorlog::logInfo;

void occurrencefiles::logLayerCounts(const LayerCounts& counts) {
    logInfo(2) << "  COUNTS PER LAYER" << std::endl;
    for (std::size_t layer = 0; layer < counts.size(); ++layer)
        logInfo(2) << "    LAYER " << layer << ":  " << counts[layer] << std::endl;
}
