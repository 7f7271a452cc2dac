/*
 * Creates the ARF with its two HDUs and closes it at the end. The map comes first and the table
 * second, so the table is the current HDU when the constructor returns, and rows and history lines
 * go there. One status runs through all the steps: after an error the CFITSIO calls that follow
 * return at once, and the constructor turns the error into a failure with a message.
 */
#include "arffile.h"

#include <cstdint>
#include <exception>
#include <initializer_list>

#include "fitscalls/fitscalls.h"
#include "modulework/modulework.h"

using arf::ArfFile;

namespace {

struct Keyword {
    const char *name, *value, *comment;
};

// Writes into the current HDU, so it must directly follow the creation of the HDU it describes.
void writeKeywords(fitsfile* file, const teldef_coord_record* teldef,
                   std::initializer_list<Keyword> keywords, int* status) {
    fits_write_key_str(file, "TELESCOP", teldef->telescop, "mission/satellite name", status);
    fits_write_key_str(file, "INSTRUME", teldef->instrume, "instrument/detector name", status);
    for (const auto& [name, value, comment] : keywords)
        fits_write_key_str(file, name, value, comment, status);
}

void createMap(fitsfile* file, const teldef_coord_record* teldef, int* status) {
    const teldef_coord_system& det = teldef->mission->det;
    // As long, so that the product below is not computed in int. A map of 65536 x 32768 has
    // 2147483648 pixels, one more than INT32_MAX, and is refused.
    long sizes[] = {det.xsiz, det.ysiz};
    // CFITSIO takes larger ones, and fails with the next HDU.
    if (det.xsiz < 1 || det.ysiz < 1 || sizes[0] * sizes[1] > INT32_MAX) *status = BAD_NAXES;
    fits_create_img(file, FLOAT_IMG, 2, sizes, status);
    writeKeywords(file, teldef,
                  {{"CTYPE1", "DETX", "X axis definition"},
                   {"CTYPE2", "DETY", "Y axis definition"},
                   {"HDUCLASS", "OGIP", "format conforms to OGIP standard"},
                   {"HDUCLAS1", "IMAGE", "dataset relates to spectral response"},
                   {"HDUVERS1", "1.0.0", "Version of family of formats"},
                   {"HDUCLAS2", "WMAP", "dataset contains Weighted Map Image"},
                   {"HDUVERS2", "1.0.0", "Version of format"}},
                  status);
}

void createTable(fitsfile* file, const teldef_coord_record* teldef, long rows, int* status) {
    // arfbuild.cpp writes the columns by number, so a new or moved one must be matched there.
    fitscalls::appendTable(file, "SPECRESP", rows,
                           {{"ENERG_LO", "1E", "keV"},
                            {"ENERG_HI", "1E", "keV"},
                            {"SPECRESP", "1E", "cm**2"},
                            {"EFFAREA", "1E", "cm**2"},
                            {"EXPOSURE", "1E", ""}},
                           status);
    writeKeywords(file, teldef,
                  {{"ARFVERSN", "1992a", "OGIP classification of FITS format"},
                   {"HDUCLASS", "OGIP", "format conforms to OGIP standard"},
                   {"HDUCLAS1", "RESPONSE", "dataset relates to spectral response"},
                   {"HDUVERS1", "1.0.0", "Version of family of formats"},
                   {"HDUCLAS2", "SPECRESP", "dataset contains spectral response"},
                   {"HDUVERS2", "1.1.0", "Version of format (OGIP memo CAL/GEN/92-002a)"}},
                  status);
}

}  // namespace

ArfFile::ArfFile(const std::string& name, bool clobber, const teldef_coord_record* teldef,
                 long rows) {
    // The optional member lets the file be opened inside the try block, where an error can be
    // reported with the ARF's name.
    try {
        file_.emplace(name, clobber);
    } catch (const std::exception& error) {
        modulework::fail("creating ARF file '%s' failed\n%s", name.c_str(), error.what());
    }
    int status = 0;
    createMap(*file_, teldef, &status);
    // Taken between the two steps, because the shared status can no longer tell afterwards which
    // of them failed.
    const bool hasMap = status == 0;
    createTable(*file_, teldef, rows, &status);
    // The failure is thrown from the constructor, so file_ is destroyed without finish() having
    // been called.
    if (status != 0)
        modulework::fail(hasMap ? "header write error for '%s'" : "creating WMAP failed for '%s'",
                         name.c_str());
}

void ArfFile::close() {
    try {
        // Only a WriteFailure gets the message below; any other exception passes through
        // unchanged.
        file_->finish(0);
    } catch (const zwutils::WriteFailure&) {
        modulework::fail("closing file failed for '%s'", file_->name().c_str());
    }
}
