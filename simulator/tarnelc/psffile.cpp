/*
 * Reads a telescope's PSF from a Gaussian's name, a FITS file or a text, and prepares it for
 * sampling. read_psf settles the Gaussian and the absent PSF itself; otherwise readFile tries FITS
 * and falls back on text, and readFits chooses between images, one table and several. readFile
 * then turns profiles into shares that end at 1 and finds the largest off-axis angle, the unit in
 * which sampling compares distances.
 */
#include <algorithm>
#include <cmath>
#include <cstdio>

#include "psf.h"
#include "simulation/failure.h"
#include "simulation/numerics.h"
#include "simulation/textlines.h"
#include "text/text.h"

using simulation::Failure;

namespace tarnelc {
namespace {

constexpr ProfileFormat format{"EEF",
                               "PSFRAD",
                               "arcsec",
                               "EEF",
                               "ENGOFF",
                               true,
                               "PSF ERROR: could not find correct matrix dimension keywords!\n",
                               "Could not find HDU extension called EEF.\n",
                               "ERROR: read_psf ENERGY/OFFAXIS keywords could not be found.\n",
                               "Treating FITS_EEF_TYPE2 as FITS_EEF_TYPE1."};

// Indexed by psftype, so the order must be that of PsfType.
constexpr const char* descriptions[] = {"none",      "EEF_FITS_1", "EEF_FITS_2",
                                        "PSF_IMAGE", "EEF_TEXT_1", "GAUSSIAN"};

/// Makes the last share 1. Shares that fall are no distribution.
void normalize(std::vector<double>& cumulative) {
    const double most = std::ranges::max(cumulative);
    constexpr double noise = 0.01;  // by which measured shares may fall
    double last = 0;
    for (double& share : cumulative) {
        // Falls of up to 1% of the largest share are levelled: 0, 50, 49.5, 100 becomes 0, 0.5,
        // 0.5, 1, while 48 in place of 49.5 throws. The negated test also refuses NaN, which
        // compares as false.
        if (!(most > 0 && share >= last - noise * most))
            throw Failure(-1, "ERROR: the PSF's shares must rise above 0\n");
        last = std::max(last, share);
        share = last / most;
    }
}

PsfImage readImage(zwutils::InputFile& file) {
    PsfImage image;
    const Pixels pixels = readPixels(file);
    image.nx = pixels.nx;
    image.grid = readGrid(file, focalUnit);
    image.energy = readNumber(file, "ENERGY");
    const double azimuth = readNumber(file, "AZIMUTH") * simulation::radiansPerDegree;
    // The off-axis angle is laid along the first axis and turned by the azimuth, so an azimuth of
    // 0 gives {OFFAXIS, 0}.
    image.offAxis = readNumber(file, "OFFAXIS") * plane::turnByRadians(azimuth)({1, 0});
    if (file.status) throw Failure(file.status, "ERROR: could not read a PSF image.\n");
    image.cumulative = cumulativeShares(pixels.values);
    return image;
}

std::vector<PsfImage> read_psf_images(zwutils::InputFile& file, const std::string& path,
                                      bool debug) {
    fitscalls::moveToTable(file.handle, "PSF", &file.status);
    // The table's rows set the number of images. These must follow it directly, as each step below
    // moves on by one HDU.
    const long count = countRows(file);
    if (file.status || count < 1)
        throw Failure(file.status ? file.status : -1,
                      "ERROR: the PSF images need a table PSF with a row for each.\n");
    if (debug)
        std::printf("In file %s:\n   There are %ld image extensions.\n\n", path.c_str(), count);
    std::vector<PsfImage> images;
    for (long i = 0; i < count; ++i) {
        std::printf("   Reading image %ld...\n", i);
        fits_movrel_hdu(file.handle, 1, nullptr, &file.status);
        images.push_back(readImage(file));
    }
    return images;
}

void readFits(zwutils::InputFile& file, const std::string& path, bool debug, s_psf& psf) {
    const HduCounts counts = countHdus(file, {"EEF", "PSF", "IMAGE_PSF"});
    if (debug)
        std::printf(
            "%d of %d HDU entries is EEF, PSF, or PSF_IMAGE\n%d of those PSF HDUs are "
            "BINARY_TBL.\n%d of those PSF HDUs are IMAGE_HDU.\n\n",
            counts.all, counts.inFile, counts.tables, counts.images);
    if (counts.all == 0)
        throw Failure(-1,
                      "ERROR: At least one fits extention must be EEF.\n"
                      "Please set header keyword EXTNAME to EEF in psf file.\n");
    // Images take precedence even where tables were counted too, since the table PSF that comes
    // with them is one of those.
    if (counts.images > 0) {
        psf.images = read_psf_images(file, path, debug);
        psf.psftype = imagePsf;
    } else if (counts.tables == 1) {
        psf.profiles = readTable(file, format);
        psf.psftype = oneTablePsf;
    } else if (counts.tables > 1) {
        psf.profiles = readTables(file, format, counts.tables);
        psf.psftype = tablesPsf;
    } else {
        throw Failure(-1, "ERROR: the PSF must be in binary tables or images.\n");
    }
}

void readFile(const std::string& path, bool debug, s_psf& psf) {
    const HduName name(path);
    std::puts("Reading PSF file...");
    if (debug) std::printf("starting from HDU header %d\n", name.number);
    zwutils::InputFile file(name.path);
    // What doesn't open as FITS is taken for a text. Clearing CFITSIO's messages keeps this
    // expected failure out of later error reports.
    if (file.status) {
        fits_clear_errmsg();
        psf.profiles = textProfiles(simulation::readLines(name.path), format);
        psf.psftype = textPsf;
    } else {
        readFits(file, name.path, debug, psf);
    }
    // Comes before normalize, so the listing shows the values as they were read.
    if (debug && (psf.psftype == oneTablePsf || psf.psftype == tablesPsf))
        writeDebugFile(psf.profiles, format, "debug_psf.txt", psf.psftype == oneTablePsf);
    for (auto& profile : psf.profiles.columns) normalize(profile);
    // If no angle is above 0, largestAngle stays 0 and nearest goes by energy alone.
    for (const double angle : psf.profiles.angles)
        psf.largestAngle = std::max(psf.largestAngle, angle);
    for (const PsfImage& image : psf.images)
        psf.largestAngle = std::max(psf.largestAngle, std::hypot(image.offAxis.x, image.offAxis.y));
}

}  // namespace

bool isGaussian(std::string_view name) {
    // A dot or slash makes it a path: GAUSS means the Gaussian, gauss.fits a file.
    return simulation::startsWithNoCase(name, "GAUS") && name.find_first_of("./") == name.npos;
}

s_psf read_psf(const std::string& path, double fwhm, bool debug) {
    s_psf psf;
    psf.fwhm = fwhm;
    // Tested before readFile, so a Gaussian's name isn't looked for on disk.
    if (isGaussian(path))
        psf.psftype = gaussianPsf;
    else if (!text::isNone(path))
        readFile(path, debug, psf);
    psf.type_desc = descriptions[psf.psftype];
    if (debug) std::printf("\nPSF file is type %d: %s\n", psf.psftype, psf.type_desc.c_str());
    std::puts("...done.");
    return psf;
}

}  // namespace tarnelc
