#pragma once

#include <string>
#include <vector>

#include "testing/fitstable.h"

// Telescope definitions as files hold them. The first table is the primary header, where key()
// replaces keywords.

using Definition = std::vector<FitsTable>;

/// ZRP: four CCDs of 640 x 640 pixels, read in two segments each, next to each other in DET, which
/// has 1300 x 1300. From RAW to ACT the segment counts, from ACT to DET the CCD; WINOFF0 to WINOFF3
/// hold the CCDs' window offsets in y.
Definition ccdDefinition();
/// QMV: 6 x 6 pixels, numbered from 0 row by row, in the middle of 8 x 8 positions of ACT. In RAW
/// they are told apart by PIXEL.
Definition calorimeterDefinition();
/// JVD1 or JVD2: 128 x 128 strips, whose RAW positions move in ACT as the optical bench does. The
/// header also tells where the metrology cameras see them.
Definition imagerDefinition(int unit);

/// Writes them as zrp.teldef, qmv.teldef, jvd1.teldef and jvd2.teldef.
void writeDefinitions(const std::string& folder);
