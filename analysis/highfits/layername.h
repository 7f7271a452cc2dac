#pragma once

namespace highfits {

/// Where messages about large allocations say that they come from. Each library that is made of
/// this layer has its own.
struct LayerName {
    const char* file;
    int tableLine, imageLine;
};
extern const LayerName layerName;

}  // namespace highfits
