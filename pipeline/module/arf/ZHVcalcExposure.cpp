/*
 * Works out the light on the selected pixels and weakens it by four energy-dependent tables. The
 * settings of the base class and the file names in layers_ are read first; readTables() then loads
 * a table for each layer that has a file. expose() takes the target and the pixels from the bank,
 * where the ZHV root must have put them before. For an energy bin, factor() multiplies the base
 * class's factor by the average of each loaded table.
 */
#include <cstdio>

#include "energytablefile.h"
#include "exposuremodule.h"
#include "libqwt/qwt.h"
#include "mokvar.h"
#include "text/text.h"

namespace {

/// What the light passes on its way into a pixel.
struct Layer {
    // In this order: the word for progress messages, the parameter's name, the name on the
    // display, and the table's column to read.
    const char *label, *parameter, *item, *column;
    modulework::FileName file{"none"};
    arf::EnergyTable transmission = {};  ///< without a point when all light passes
};

/// For the microcalorimeter: the light on the selected pixels, as far as it passes the filter
/// wheel, the gate valve and the blocking filters and is then detected.
class ZhvExposure : public arf::ExposureModule {
public:
    using ExposureModule::ExposureModule;

private:
    void readParameters() override {
        ExposureModule::readParameters();
        for (Layer& layer : layers_) read(layer.parameter, &layer.file);
    }

    void showSettings() const override {
        ExposureModule::showSettings();
        for (const Layer& layer : layers_) arf::showFile(layer.item, layer.file.text);
    }

    void readTables() override {
        for (Layer& layer : layers_) {
            const std::string& file = layer.file.text;
            // Leaves the transmission empty, which factor() takes as letting all light pass.
            if (text::isNone(file)) continue;
            qwt_flush();
            std::printf("%s: reading %s file '%s'\n", name(), layer.label, file.c_str());
            qwt_flush();
            layer.transmission =
                arf::readEnergyTable(file, "ENERGY", layer.column,
                                     {"ZHV FW/GV transmission '" + file + "' open failed",
                                      "no transmission data in '" + file + "'",
                                      "ENERGY/TRANSMIS/QE column read error for '" + file + "'"});
        }
    }

    std::vector<std::string> tableHistory() const override {
        std::vector<std::string> lines;
        for (const Layer& layer : layers_)
            lines.push_back(std::string("  ") + layer.parameter + "=" + layer.file.text);
        return lines;
    }

    arf::Exposure expose(const arf::Psf& psf, const teldef_coord_record* teldef) override {
        // The keys and their types must match what Root::shareFiles() and ZhvRoot::shareRegion()
        // store.
        const arf::Place target{shared<double>("NORVARF:POS:ZHV_XMM"),
                                shared<double>("NORVARF:POS:ZHV_YMM")};
        return arf::exposePixels(psf, teldef, target,
                                 shared<arf::PixelFlags>("NORVARF:PIXEL_SELECT"));
    }

    double factor(double low, double high) override {
        // With 0.8 from the base class, layers of 0.9 and 0.5 and two without a file, the result
        // is 0.36.
        double product = ExposureModule::factor(low, high);
        for (const Layer& layer : layers_)
            if (!layer.transmission.isEmpty()) product *= layer.transmission.average(low, high);
        return product;
    }

    // The file and transmission of each entry keep their defaults: no file, no table.
    Layer layers_[4] = {{"FW", "fw_file", "FW_FILE", "TRANSMIS"},
                        {"GV", "gv_file", "GV_FILE", "TRANSMIS"},
                        {"BF", "bf_file", "BF_FILE", "TRANSMIS"},
                        {"QE", "qe_file", "QE_FILE", "QE"}};
};

}  // namespace

ARF_DEFINE_MODULE(ZHVcalcExposure, "version 2.00", ZhvExposure)
