/*
 * Collects the target's position and the annulus from shared values and has arf::exposeAnnulus
 * work out the exposure for them. The region's names must match those that QPWarfRoot shares.
 */
#include "exposuremodule.h"
#include "mokvar.h"

namespace {

/// For a CCD camera: the light within the annulus.
class QpwExposure : public arf::ExposureModule {
public:
    using ExposureModule::ExposureModule;

private:
    arf::Exposure expose(const arf::Psf& psf, const teldef_coord_record* teldef) override {
        // Tested before the radii are fetched, since they describe an annulus only for type 0. The
        // values are fetched anew at each call.
        if (const int type = shared<int>("NORVARF:REG:TYPE"); type != 0)
            modulework::fail("REGION_TYPE (%d) not supported", type);
        const arf::Place target{shared<double>("NORVARF:POS:QPW_XMM"),
                                shared<double>("NORVARF:POS:QPW_YMM")};
        const arf::Annulus region{
            {shared<double>("NORVARF:REG:QPW_XMM"), shared<double>("NORVARF:REG:QPW_YMM")},
            shared<double>("NORVARF:REG:QPW_RMI"),
            shared<double>("NORVARF:REG:QPW_RMA")};
        return arf::exposeAnnulus(psf, teldef, target, region);
    }
};

}  // namespace

ARF_DEFINE_MODULE(QPWcalcExposure, "version 1.20", QpwExposure)
