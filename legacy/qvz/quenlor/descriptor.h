/// The text that describes a science array: its channels and times among other things, as in
/// "D[0~4] & E[X1L] & C[0~13] & T[0.0;0.5]".
#pragma once

#include <string>
#include <vector>

namespace quenlor {

/// Where the part begins in the text; -1 where it doesn't occur.
int find_substring(const std::string& text, const std::string& part);

/// The descriptor of several arrays merged: the last one's, with the channels of all. step is the
/// time of one element in seconds. Throws std::runtime_error when the first or the last one tells
/// no channels.
std::string mergedDescriptor(const std::vector<std::string>& descriptors, float step,
                             long elementCount);

}  // namespace quenlor
