/*
 * Supplies the mirror's effective area as a factor for an energy band. The file's name comes from
 * a parameter or the menu, start reads the table from it, and factor averages that table over the
 * band. start has to run before factor, as area_ is empty until then.
 */
#include <cstdio>

#include "arfmodule.h"
#include "energytablefile.h"
#include "mokvar.h"

namespace {

/// The mirror's effective area.
class EffectiveArea : public arf::FactorModule {
public:
    EffectiveArea(const char* name, const char* version)
        : FactorModule(name, version, "NORVARF:EFFAREA") {}

private:
    void readParameters() override {
        if (!modulework::readParameter("ea_file", &file_)) throw modulework::ReportedFailure();
    }

    void runMenu() override {
        modulework::runMenu(name(), {{"SHOW", "Show current settings", [this] { showSettings(); }},
                                     {"AREA_file", "VMQ effective area table file name",
                                      [this] { modulework::askFor("AREA_file", &file_); }},
                                     {"EXIT", "Exit from this menu", {}}});
    }

    void showSettings() const {
        arf::showHeading(name());
        arf::showFile("AREA_file", file_.text);
    }

    void start() override {
        // Shown before the file is read, so the log names it even if reading fails.
        showSettings();
        const std::string& file = file_.text;
        std::printf("\n%s: reading AREA file '%s'\n", name(), file.c_str());
        // The three texts are for a file that doesn't open, one without data and a column that
        // can't be read.
        area_ = arf::readEnergyTable(file, "Energy", "Area",
                                     {"VMQ effective area table '" + file + "' open failed",
                                      "no effective area data in '" + file + "'",
                                      "Energy/Area column read error for '" + file + "'"});
        writeHistory({"  ea_file=" + file});
    }

    // An average between low and high, not the value at one energy, so the area's changes within
    // the band count.
    double factor(double low, double high) override { return area_.average(low, high); }

    modulework::FileName file_{"none"};
    arf::EnergyTable area_;  ///< cm2 by keV
};

}  // namespace

ARF_DEFINE_MODULE(VMQeffectiveArea, "version 1.20", EffectiveArea)
