/*
 * Loads a vignetting description and records in vigtype which form it has, which later decides
 * whether transmission looks at the images or the table. A path that counts as none leaves the
 * default record. Otherwise the file is tried as FITS first and read as text if it can't be opened
 * that way. Within a FITS file the number and kind of the VIGNETTE extensions choose between
 * images, one table and several tables.
 */
#include <cstdio>

#include "simulation/failure.h"
#include "simulation/textlines.h"
#include "text/text.h"
#include "vignetting.h"

using simulation::Failure;

namespace tarnelc {
namespace {

constexpr ProfileFormat format{"VIGNETTE",
                               "OFFAXIS",
                               "arcmin",
                               "VIG",
                               "VIG",
                               false,
                               "VIG ERROR: could not find correct matrix dimension keywords!\n",
                               "Could not move to HDU extension called VIGNETTE.\n",
                               "ERROR: read_vignette ENERGY keywords could not be found.\n",
                               "Treating VIG_FITS_TYPE2 as VIG_FITS_TYPE1."};

// Indexed by vigtype, so the order has to follow VignettingType.
constexpr const char* descriptions[] = {"none", "VIG_FITS_1", "VIG_FITS_2", "VIG_IMAGE  (untested)",
                                        "VIG_TEXT_1"};

void readImages(zwutils::InputFile& file, int firstHdu, int count, s_vig& vignetting) {
    fits_movabs_hdu(file.handle, firstHdu, nullptr, &file.status);
    const auto telescope = fitscalls::readKey<std::string>(file.handle, "TELESCOP");
    std::printf("Using a PSF image from %s.\n", telescope.value_or("").c_str());
    // The grid is taken from the first image and serves for the others too.
    vignetting.grid = readGrid(file, focalUnit);
    for (int i = 0; i < count; ++i) {
        // The first image's HDU is current already; a move before it would skip it.
        if (i > 0) moveToNext(file, format.extension);
        // Energies and images grow in step, because transmission uses the place of the nearest
        // energy as the index of the image.
        vignetting.vig_energies.push_back(readNumber(file, "ENERGY"));
        vignetting.vig_images.push_back(readPixels(file));
    }
    // CFITSIO's calls do nothing once the status is set, so a failed move to the first HDU is
    // still reported here.
    if (file.status) throw Failure(file.status, "ERROR: could not read the vignetting images.\n");
}

void readFits(zwutils::InputFile& file, int firstHdu, bool debug, s_vig& vignetting) {
    const HduCounts counts = countHdus(file, {format.extension});
    if (debug)
        std::printf(
            "\n%d of %d HDU entries is VIGNETTE.\n%d of those VIG HDUs are BINARY_TBL.\n%d "
            "of those VIG HDUs are IMAGE_HDU.\n",
            counts.all, counts.inFile, counts.tables, counts.images);
    if (counts.all == 0)
        throw Failure(-1,
                      "ERROR: At least one fits extention must be VIGNETTE.\n"
                      "Please set header keyword EXTNAME to VIGNETTE in vignette file.\n");
    // One vigtype describes the whole file, so a mixture couldn't be represented.
    if (counts.tables > 0 && counts.images > 0)
        throw Failure(-1, "ERROR: Cannot use both IMAGE_HDU and BINARY_TBL as vignette.\n");
    if (counts.images > 0) {
        // A number of 2 or more in the file's name sets the HDU to start from; a lower one means
        // the first image that was counted.
        readImages(file, firstHdu >= 2 ? firstHdu : counts.firstImage, counts.images, vignetting);
        vignetting.vigtype = imageVignetting;
    } else if (counts.tables == 1) {
        vignetting.table = readTable(file, format);
        vignetting.vigtype = oneTableVignetting;
    } else if (counts.tables > 1) {
        vignetting.table = readTables(file, format, counts.tables);
        vignetting.vigtype = tablesVignetting;
    } else {
        // Reached when extensions have the right name but none counts as a table or an image.
        throw Failure(-1,
                      "ERROR: Vig file is a FITS file, but does not match vignette "
                      "requirements.\n");
    }
}

void readFile(const std::string& path, bool debug, s_vig& vignetting) {
    const HduName name(path);
    std::puts("Reading vignette file...");
    if (debug) std::printf("starting from HDU header %d\n", name.number);
    zwutils::InputFile file(name.path);
    if (file.status) {
        // Failing to open as FITS is expected for a text file, so CFITSIO's messages about it are
        // dropped lest a later error report show them.
        fits_clear_errmsg();
        vignetting.table = textProfiles(simulation::readLines(name.path), format);
        vignetting.vigtype = textVignetting;
        return;
    }
    readFits(file, name.number, debug, vignetting);
    // Images leave the table empty, so there would be nothing to write.
    if (debug && vignetting.vigtype != imageVignetting)
        writeDebugFile(vignetting.table, format, "debug_vignette.txt",
                       vignetting.vigtype == oneTableVignetting);
}

}  // namespace

s_vig read_vignette(const std::string& path, bool debug) {
    s_vig vignetting;
    if (!text::isNone(path)) readFile(path, debug, vignetting);
    vignetting.type_desc = descriptions[vignetting.vigtype];
    if (debug)
        std::printf("\nVignette file is type %d: %s\n", vignetting.vigtype,
                    vignetting.type_desc.c_str());
    std::puts("...done.");
    return vignetting;
}

}  // namespace tarnelc
