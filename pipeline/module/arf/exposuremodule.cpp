/*
 * Turns an image of the point-spread function into one factor for the effective area. The
 * parameters or the menu set the image's name and pixel size; start then reads the image, lets the
 * derived class load its tables and compute the exposure, keeps the share and writes the map.
 * After that, factor hands out the stored share without computing anything. The derived classes
 * supply readTables, tableHistory and expose.
 */
#include "exposuremodule.h"

#include <algorithm>
#include <cmath>
#include <cstdio>

#include "libqwt/qwt.h"
#include "libzwutils_2.7/inputfile.h"

using arf::ExposureModule;
using modulework::fail;

namespace {

/// Returns the number of axes of the first image that has any, from the current HDU on.
int moveToImage(zwutils::InputFile& file) {
    // Tables and images without axes, such as an empty primary HDU, leave axes at 0 and are passed
    // over. If no image follows, the move past the last HDU sets the status and ends the loop.
    int type = 0, axes = 0;
    fits_get_hdu_type(file.handle, &type, &file.status);
    while (file.status == 0) {
        if (type == IMAGE_HDU) fits_get_img_dim(file.handle, &axes, &file.status);
        if (axes > 0) break;
        fits_movrel_hdu(file.handle, 1, &type, &file.status);
    }
    return axes;
}

/// A pixel that is no number holds no light.
arf::Psf readPsf(const std::string& name, double pixelSize) {
    zwutils::InputFile file(name);
    const int axes = moveToImage(file);
    // CFITSIO calls do nothing once the status is set, so this one check covers both the opening
    // and the search for an image.
    if (file.status != 0) fail("VMQ image file '%s' open failed", name.c_str());
    long sizes[2] = {};
    fits_get_img_size(file.handle, 2, sizes, &file.status);
    if (file.status != 0 || axes != 2) fail("no image data in '%s'", name.c_str());

    arf::Psf psf{static_cast<int>(sizes[0]), static_cast<int>(sizes[1]), pixelSize, {}};
    // The cast comes before the product, so that large sizes aren't multiplied as int.
    const std::size_t count = std::size_t(psf.nx) * psf.ny;
    try {
        psf.pixels.resize(count);
    } catch (const std::exception&) {
        fail("%dx%d image malloc failed for '%s'", psf.nx, psf.ny, name.c_str());
    }
    // Undefined pixels are read as NaN, so the replacement below turns them to 0 together with the
    // NaNs stored in the image itself.
    float undefined = NAN;
    int isAnyUndefined = 0;
    fits_read_img(file.handle, TFLOAT, 1, static_cast<long long>(count), &undefined,
                  psf.pixels.data(), &isAnyUndefined, &file.status);
    if (file.status != 0) fail("%dx%d image read error for '%s'", psf.nx, psf.ny, name.c_str());
    std::ranges::replace_if(psf.pixels, [](float pixel) { return std::isnan(pixel); }, 0.0F);
    return psf;
}

/// The map is in the HDU before the table, which stays current.
void writeMap(std::vector<float>& map) {
    fitsfile* const file = arf::arfFile();
    int status = 0;
    fits_movrel_hdu(file, -1, nullptr, &status);
    fits_write_img(file, TFLOAT, 1, static_cast<long long>(map.size()), map.data(), &status);
    fits_movrel_hdu(file, 1, nullptr, &status);
    if (status != 0) fail("writing WMAP failed for '%s'", arf::arfName().c_str());
}

}  // namespace

void ExposureModule::read(const char* parameter, modulework::Value value) const {
    // Throwing here keeps readParameters from going on to the next parameter after a failed one.
    if (!modulework::readParameter(parameter, value)) throw modulework::ReportedFailure();
}

void ExposureModule::readParameters() {
    read("psf_file", &psfFile_);
    read("psf_pixel_size", &pixelSize_);
}

void ExposureModule::runMenu() {
    modulework::runMenu(name(), {{"SHOW", "Show current settings", [this] { showSettings(); }},
                                 {"IMAGE_file", "VMQ image file name",
                                  [this] { modulework::askFor("IMAGE_file", &psfFile_); }},
                                 {"PIXEL_SIZE", "VMQ image pixel size (mm)",
                                  [this] { modulework::askFor("PIXEL_SIZE", &pixelSize_); }},
                                 {"EXIT", "Exit from this menu", {}}});
}

void ExposureModule::showSettings() const {
    showHeading(name());
    showFile("IMAGE_file", psfFile_.text);
    showLength("PIXEL_SIZE", pixelSize_);
}

void ExposureModule::start() {
    showSettings();
    std::printf("\n%s: reading IMAGE file '%s'\n", name(), psfFile_.text.c_str());
    qwt_flush();
    const Psf psf = readPsf(psfFile_.text, pixelSize_);
    // Written as a negation so that a NaN is refused too.
    if (!(pixelSize_ > 0)) fail("invalid pixel size (%.6f mm)", pixelSize_);
    // The tables are loaded before tableHistory and expose are called, so overrides of those two
    // may rely on them.
    readTables();
    std::vector<std::string> lines{"  psf_file=" + psfFile_.text,
                                   modulework::formatted("  psf_pixel_size=%.6f (mm)", pixelSize_)};
    for (std::string& line : tableHistory()) lines.push_back(std::move(line));
    writeHistory(lines);

    std::printf("%s: calculating exposure\n", name());
    qwt_flush();
    if (const int type = shared<int>("NORVARF:POS:TYPE"); type != 0)
        fail("POSITION_TYPE (%d) not supported", type);
    Exposure exposure = expose(psf, shared<const teldef_coord_record*>("NORVARF:TELDEF"));
    // Negative pixels in the image can pull the sum below 0, and a negative share must not become
    // a factor.
    if (exposure.share < 0) fail("the image '%s' holds less than no light", psfFile_.text.c_str());
    share_ = exposure.share;
    writeMap(exposure.map);
}

// The share doesn't depend on energy, so the bin's bounds are ignored. It is 0 until start has set
// it.
double ExposureModule::factor(double, double) { return share_; }
