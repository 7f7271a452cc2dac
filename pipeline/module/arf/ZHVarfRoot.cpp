/*
 * Adds the choice of pixels to the general root. The choice comes as text from the parameter or
 * the menu, is kept as flags in selected_, and is turned back into text for the display, the
 * history and the menu. shareRegion() puts the flags into the bank, from which ZHVcalcExposure
 * takes them.
 */
#include "arfroot.h"
#include "mokvar.h"
#include "pixelselection.h"

namespace {

/// For the microcalorimeter: the light is counted on selected pixels.
class ZhvRoot : public arf::Root {
public:
    ZhvRoot(const char* name, const char* version) : Root(name, version, "ZHV", "POINT_ZHVXY") {}

private:
    void readRegion() override {
        std::string text;
        read("pixel_select", &text);
        selected_ = arf::parsePixels(text);
    }

    std::vector<modulework::MenuItem> regionMenu() override {
        return {{"PIXEL_SELECT", "Specify the ZHV pixels to use", [this] {
                     std::string text = arf::pixelText(selected_);
                     modulework::askFor("PIXEL_SELECT", &text);
                     selected_ = arf::parsePixels(text);
                 }}};
    }

    void showRegion() const override {
        arf::showText("PIXEL_SELECT", "[" + arf::pixelText(selected_) + "]");
        for (const std::string& row : arf::pixelPicture(selected_)) arf::showText("", row);
    }

    // The bank gets the bytes of the flags themselves, so whoever reads the key must ask for the
    // same type.
    void shareRegion() const override { share("NORVARF:PIXEL_SELECT", selected_); }

    std::vector<std::string> regionHistory() const override {
        std::vector<std::string> lines{"  pixel_select=[" + arf::pixelText(selected_) + "]"};
        // The 15 blanks are as wide as "  pixel_select=" (2 + 12 + 1), which puts the picture
        // right below the opening bracket.
        for (const std::string& row : arf::pixelPicture(selected_))
            lines.push_back(std::string(15, ' ') + row);
        return lines;
    }

    /// Pixel 2 is the calibration pixel, outside the array.
    arf::PixelFlags selected_ = arf::parsePixels("0-1,3-31");
};

}  // namespace

ARF_DEFINE_MODULE(ZHVarfRoot, "version 1.4", ZhvRoot)
