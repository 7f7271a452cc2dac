#pragma once

#include <string>

#include "keywords.h"
#include "parameters.h"
#include "qorfits.h"

namespace vendasklib {

/// Reads the header of the event table; throws where it lacks something.
Keywords readKeywords(qorfits::FilePtr events, const Params& par);

/// Whole numbers out of a text such as "(0,1,0,1)". The last one also stands for those that are
/// missing.
void parseIntegerList(const std::string& text, int count, int* values);

}  // namespace vendasklib
