/// The module that begins a chain: it creates the ARF and gives each energy bin as an event.
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "arffile.h"
#include "arfmodule.h"
#include "energygrid.h"
#include "psf.h"

namespace arf {

/// What both cameras' roots do. The rest of their settings are in the derived classes.
class Root : public Module {
public:
    Root(const char* name, const char* version, const char* sensor, const char* positionType);

protected:
    // --- What a sensor adds ---

    virtual void readRegion() = 0;
    virtual std::vector<modulework::MenuItem> regionMenu() = 0;
    virtual void showRegion() const = 0;
    /// Defines and fills the sensor's own keys; the first names that of the target.
    virtual void shareRegion() const = 0;
    virtual std::vector<std::string> regionHistory() const = 0;

    /// A choice with only one way, whose settings are asked for.
    static void chooseOnlyType(const char* title, const modulework::MenuItem& type);
    /// A parameter that may only have this value.
    void requireType(const char* parameter, const char* type) const;
    void read(const char* parameter, modulework::Value value) const;
    template <typename T>
    static void share(const char* key, const T& value) {
        BnkDef(key, sizeof value);
        BnkPut(key, sizeof value, &value);
    }

    Place target_;  ///< on the detector, in mm

private:
    void readParameters() final;
    void runMenu() final;
    void start() final;
    int process(int status) final;
    void finish() final;

    void showSettings() const;
    void defineRowKeys() const;
    void readTeldef();
    void shareFiles() const;
    std::vector<std::string> history() const;

    struct FreeTeldef {
        void operator()(teldef_coord_record* teldef) const { norv_coord_free(teldef); }
    };

    const std::string sensor_, positionType_;
    modulework::FileName telescop_{"PRUVEK"}, instrume_, teldefFile_{"QUIRN"}, rmfFile_{"none"},
        arfFile_{"none"};
    bool clobber_ = false;
    std::string foundTeldef_;  ///< in the calibration database

    std::unique_ptr<teldef_coord_record, FreeTeldef> teldef_;
    std::vector<EnergyBin> bins_;
    std::optional<ArfFile> arf_;
    std::size_t issued_ = 0;
    bool hasArea_ = false;
    brekton::Key<int> row_{"NORVARF:ROW"};
    brekton::Key<double> low_{"NORVARF:ENERG_LO"}, high_{"NORVARF:ENERG_HI"};
    brekton::Key<double> specresp_{"NORVARF:SPECRESP"}, effarea_{"NORVARF:EFFAREA"},
        exposure_{"NORVARF:EXPOSURE"};
};

}  // namespace arf
