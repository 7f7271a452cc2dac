/// What the debug flag shows of sources.
#pragma once

#include "extendedsources.h"

namespace tarnelc {

void printSource(const Source& source);
/// Sources count from 0. The image's pixels go to output/debug_cprob_srcN.txt.
void listImage(const SourceImage& image, const Source& source, std::size_t index);

}  // namespace tarnelc
