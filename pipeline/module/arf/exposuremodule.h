/// What the exposure modules of both cameras have in common.
#pragma once

#include "arfmodule.h"
#include "psf.h"

namespace arf {

/// Multiplies by the share of a point source's light that is counted, and writes where it falls
/// into the map of the ARF.
class ExposureModule : public FactorModule {
public:
    ExposureModule(const char* name, const char* version)
        : FactorModule(name, version, "NORVARF:EXPOSURE") {}

protected:
    void readParameters() override;
    void runMenu() override;
    virtual void showSettings() const;
    double factor(double low, double high) override;

    virtual void readTables() {}
    virtual std::vector<std::string> tableHistory() const { return {}; }
    virtual Exposure expose(const Psf& psf, const teldef_coord_record* teldef) = 0;

    void read(const char* parameter, modulework::Value value) const;
    template <typename T>
    static T shared(const char* key) {
        return brekton::Key<T>(key).get();
    }

private:
    void start() override;

    modulework::FileName psfFile_{"none"};
    double pixelSize_ = 0.024;  ///< mm
    double share_ = 0;
};

}  // namespace arf
