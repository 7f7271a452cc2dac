#pragma once

#include <map>
#include <string>

namespace qmvpixelmap {

/// By pixel.
struct DataType {
    std::map<int, int> xmside, xmpixel;
    std::map<int, int> spcquad;   ///< the group that a pixel is read out with
    std::map<int, int> spcpixel;  ///< its place there; numbers close to each other are neighbours
};

/// Replaces what the map holds by the file's PIXMAP table, which must have rows.
void load(const std::string& file, DataType& map);

// 0 for a pixel that the map doesn't hold.
double getXMSIDE(const DataType& map, int pixel);
double getXMPIXEL(const DataType& map, int pixel);
double getSPCQUAD(const DataType& map, int pixel);
double getSPCPIXEL(const DataType& map, int pixel);

}  // namespace qmvpixelmap
