/*
 * Holds an annulus on the detector, in millimetres, as the region in which light is counted.
 * QpwRoot fills in the hooks of arf::Root, and they all work on one region_: the parameters or the
 * menu set it, and the const methods show it, share it with other modules and list it for the
 * history.
 */
#include "arfroot.h"
#include "mokvar.h"

namespace {

/// For a CCD camera: the light is counted within an annulus.
class QpwRoot : public arf::Root {
public:
    QpwRoot(const char* name, const char* version) : Root(name, version, "QPW", "POINT_QPWXY_MM") {}

private:
    // The one accepted type. Parameter, menu, display and history use this same constant, so they
    // can't drift apart.
    static constexpr char regionType[] = "QPWXYRmiRma_MM";

    void readRegion() override {
        // The type is required before the numbers are read, so those of another shape aren't taken
        // for an annulus.
        requireType("region_type", regionType);
        read("reg_xcen", &region_.centre.x);
        read("reg_ycen", &region_.centre.y);
        read("reg_rmin", &region_.inner);
        read("reg_rmax", &region_.outer);
    }

    std::vector<modulework::MenuItem> regionMenu() override {
        // Captures this and writes straight into region_, so the menu items mustn't outlive the
        // module.
        const auto askForRegion = [this] {
            modulework::askFor("QPW_XMM", &region_.centre.x);
            modulework::askFor("QPW_YMM", &region_.centre.y);
            modulework::askFor("QPW_Rmi", &region_.inner);
            modulework::askFor("QPW_Rma", &region_.outer);
        };
        // Captures by copy, because askForRegion is a local that is gone by the time the menu runs
        // this.
        return {{"REGION_TYPE", "Select a type of the integration region specification", [=] {
                     chooseOnlyType(
                         "********** Region Type **********",
                         {regionType, "Specify X, Y, Rmi, Rma in the QPW detector coordinates (mm)",
                          askForRegion});
                 }}};
    }

    void showRegion() const override {
        arf::showText("REGION_TYPE", regionType);
        arf::showLength("    QPW_XMM", region_.centre.x);
        arf::showLength("    QPW_YMM", region_.centre.y);
        arf::showLength("    QPW_RMI", region_.inner);
        arf::showLength("    QPW_RMA", region_.outer);
    }

    void shareRegion() const override {
        // 0 stands for the annulus. QPWcalcExposure refuses other numbers and reads the four
        // lengths by exactly these names.
        share("NORVARF:REG:TYPE", 0);
        share("NORVARF:REG:QPW_XMM", region_.centre.x);
        share("NORVARF:REG:QPW_YMM", region_.centre.y);
        share("NORVARF:REG:QPW_RMI", region_.inner);
        share("NORVARF:REG:QPW_RMA", region_.outer);
    }

    std::vector<std::string> regionHistory() const override {
        using modulework::formatted;
        return {std::string("  region_type=") + regionType,
                formatted("  reg_xcen=%.6f (mm)", region_.centre.x),
                formatted("  reg_ycen=%.6f (mm)", region_.centre.y),
                formatted("  reg_rmin=%.6f (mm)", region_.inner),
                formatted("  reg_rmax=%.6f (mm)", region_.outer)};
    }

    arf::Annulus region_;
};

}  // namespace

ARF_DEFINE_MODULE(QPWarfRoot, "version 1.4", QpwRoot)
