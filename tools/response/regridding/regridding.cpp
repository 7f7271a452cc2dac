/*
 * Moves the pixels of one image onto the grid of another by overlapping area, and logs the
 * transforms involved. Callers create the output with newImage and give regridByArea a transform
 * that counts from 1, which it adapts to the image arrays' count from 0. The logging functions
 * change nothing and can be called at any point.
 */
#include "regridding.h"

#include <cstdio>
#include <string>

#include "libqorlog_1.0/report.h"

using qorlog::logInfo;

namespace regridding {
namespace {

/// The same transform for coordinates that count from 0.
XFORM2D countedFromZero(XFORM2D transform) {
    // Put x + 1 and y + 1 into the transform and take 1 from the result: the shift grows by the
    // row's sum less 1. A half turn with shift 3 gets 3 - 1 + 0 - 1 = 1, which swaps pixels 0 and
    // 1.
    transform.xshift += transform.rot[0][0] + transform.rot[0][1] - 1;
    transform.yshift += transform.rot[1][0] + transform.rot[1][1] - 1;
    return transform;
}

struct ReleaseCombo {
    void operator()(COMBOXFORM* combo) const { destroyComboXform(combo); }
};

std::string pointingText(const char* name, double ra, double dec, double roll) {
    char text[160];
    std::snprintf(text, sizeof text, "%s pointing RA=%.15g Dec=%.15g Roll=%.15g", name, ra, dec,
                  roll);
    return text;
}

}  // namespace

ImagePointer newImage(long width, long height) {
    return ImagePointer(allocateImage(width, height, DOUBLE_IMG));
}

void regridByArea(const PixelImage& input, PixelImage& output, const XFORM2D& transform) {
    // The pointer owns the transform and must outlive the call below, as regridding merely borrows
    // it.
    const std::unique_ptr<COMBOXFORM, ReleaseCombo> combo(allocateComboXform());
    *combo->linear = countedFromZero(transform);
    ImageTransform regridding{};
    regridding.combo = combo.get();
    transform_by_area(&input, &output, &regridding);
}

void logTransform(const char* title, const XFORM2D& transform, std::source_location where) {
    const auto& [rot, xshift, yshift] = transform;
    logInfo(3, where) << title << std::endl;
    for (const auto& [label, value] : {std::pair{"rot[0][0] = ", rot[0][0]},
                                       {"rot[1][0] = ", rot[1][0]},
                                       {"rot[0][1] = ", rot[0][1]},
                                       {"rot[1][1] = ", rot[1][1]},
                                       {"xshift    = ", xshift},
                                       {"yshift    = ", yshift}})
        logInfo(3, where) << label << value << std::endl;
}

void logWayToSky(const SKYVIEW& sky, const DETTOSKY& steps, std::source_location where) {
    logInfo(3, where) << pointingText("NOM", sky.ra_nom, sky.dec_nom, 0) << std::endl;
    logInfo(3, where) << pointingText("EXP", sky.ra, sky.dec, sky.roll) << std::endl;
    for (const auto& [label, quat] : {std::pair{"nom. pointing q0    = [", &steps.nominal},
                                      {"att q               = [", &steps.exposure},
                                      {"delta q             = [", &steps.change}})
        logInfo(3, where) << label << quat->p[0] << " " << quat->p[1] << " " << quat->p[2] << " "
                          << quat->p[3] << "]" << std::endl;
    // Hands the caller's location on; the default argument would name this function instead.
    logTransform("Xform2d for EXP to NOM:", steps.foc_to_sky, where);
}

}  // namespace regridding
