/// Where the photons of a telescope land on its detector.
#pragma once

namespace photonhistory {

/// How the telescope's focal plane lies on the detector.
struct FocalPlane {
    double optaxisx = 0, optaxisy = 0;  ///< DET pixel of the optical axis
    double detxscl = 1, detyscl = 1;    ///< mm per pixel; negative for an axis that runs back
    double optxflip = 1, optyflip = 1;  ///< 1 or -1
    double rotation = 0;                ///< degrees
};

struct DetPosition {
    double x = 0, y = 0;
};
class DetTransform {
public:
    explicit DetTransform(const FocalPlane& plane = {});
    /// x and y are mm from the optical axis.
    DetPosition operator()(double x, double y) const;

private:
    FocalPlane plane_;
    double sine_, cosine_;
};

}  // namespace photonhistory
