#pragma once

namespace branchlib {

/// The pixel on which an event falls whose sky position is known in whole sky pixels; it is spread
/// over its sky pixel at random. roll is the telescope's in degrees, refX and refY the place of the
/// optical axis.
int convertSkyXYtoPIXEL(double x, double y, double roll, double refX, double refY);

}  // namespace branchlib
