/*
 * Writes the results into FITS files that the caller has opened and will close: effective areas,
 * an image or encircled energies, and the size of the source grid. The three writers of extensions
 * work in the same order: append the extension, which becomes the current one, then write its
 * keywords, its data and the standard keywords. Keywords are collected as lists and joined before
 * they are written. One CFITSIO status runs through each writer; the library's calls do nothing
 * once it is set, so it is checked after each step to name the one that failed.
 */
#include "resultfiles.h"

#include "fitscalls/fitscalls.h"
#include "mirrortools/fitscheck.h"
#include "model/utilities.h"

using mirrortools::checkForFITSError;
using model::GenTelescope, model::Param, model::vector1Ddbl;

namespace {

// The first list is taken by value and extended, so the caller's own stays as it was. The order of
// the keywords is kept.
std::vector<Keyword> joined(std::vector<Keyword> keywords, const std::vector<Keyword>& more) {
    keywords.insert(keywords.end(), more.begin(), more.end());
    return keywords;
}

std::vector<Keyword> labelKeywords(const ResultLabel& label) {
    return {{"OFFAXIS", label.offaxis, "[arcmin] Source off-axis angle"},
            {"AZIMUTH", label.azimuth, "[deg] Source rotational (azimuthal) angle"}};
}

std::vector<Keyword> scaleKeywords(const ImageScale& scale) {
    // The inverse of the scale: 4 mm per arcminute gives 0.25. The scale must be set beforehand,
    // since its default of 0 would make this infinite.
    return {{"FPMM2AM", 1 / scale.mmPerArcmin, "Focal Plane (mm) to arcminutes scale factor"},
            {"XCENTER", scale.centreX, "Source center X-coordinate"},
            {"YCENTER", scale.centreY, "Source center Y-coordinate"}};
}

std::vector<Keyword> axisKeywords(const std::string& axis, const std::string& name,
                                  const FocalImage& image) {
    // FITS counts pixels from 1. A width of 5 gives 3, the middle pixel; a width of 4 also gives
    // 3, the first pixel past the middle.
    const long centre = image.width() / 2 + 1;
    return {{"CTYPE" + axis, name, "Source of " + name + "-axis"},
            {"CRPIX" + axis, centre, name + "-axis reference pixel"},
            {"CRVAL" + axis, 0.0, name + "-coordinate at the reference pixel"},
            {"CDELT" + axis, image.step(), name + "-axis increment"},
            {"CUNIT" + axis, std::string("arcsec"), name + "-axis unit"}};
}

// Refers to the numbers without copying them, so they must outlive the column.
struct ResultColumn {
    const char *name, *unit;
    const vector1Ddbl& values;
};

// The place in the list decides the column, which CFITSIO counts from 1. The list must therefore
// be the one that createTable was given, in the same order. Columns without values are skipped.
void writeColumns(fitsfile* file, const std::vector<ResultColumn>& columns, int* status) {
    for (size_t i = 0; i < columns.size(); ++i)
        if (!columns[i].values.empty())
            fits_write_col(file, TDOUBLE, i + 1, 1, 1, columns[i].values.size(),
                           const_cast<double*>(columns[i].values.data()), status);
}

// The format "1D" is one double per row, as writeColumns supplies. The number of values isn't
// needed yet, because CFITSIO lengthens a table when a write goes past its last row.
void createTable(fitsfile* file, const std::string& extension,
                 const std::vector<ResultColumn>& columns, int* status) {
    std::vector<fitscalls::Column> layout;
    for (const ResultColumn& column : columns) layout.push_back({column.name, "1D", column.unit});
    fitscalls::appendTable(file, extension, 0, layout, status);
}

}  // namespace

void writeEAExtension(qorfits::FilePtr file, const Param& param, const GenTelescope& telescope,
                      int index, const ResultLabel& label, const vector1Ddbl& energies,
                      const vector1Ddbl& areas) {
    // Serves the error messages alone; the data go to the open file.
    const std::string& name = param.m_outeafile;
    const std::vector<ResultColumn> columns{{"Energy", "keV", energies},
                                            {"EFFAREA", "cm**2", areas}};
    fitsfile* const fits = qorfits::cfitsio(file);
    int status = 0;
    // The index keeps the extensions of several source positions apart: position 2 gets EFFAREA2,
    // while its column is still called EFFAREA.
    createTable(fits, "EFFAREA" + model::toString(index), columns, &status);
    checkForFITSError(status, "creating EFFAREA extension in", name);
    // TTYPE2 repeats the name that createTable gave the second column, this time with a
    // description.
    writeKeywords(
        fits,
        joined(joined(joined({{"TTYPE2", std::string("EFFAREA"), "Effective Area per energy"}},
                             missionKeywords(param, telescope)),
                      labelKeywords(label)),
               {{"NUMPHOT", long(param.m_numphoton), "Number of photons per energy"},
                {"Energy", label.energy, "[keV] Energy or energy range of image"}}),
        Decimals::fixed, &status);
    checkForFITSError(status, "writing keywords in EFFAREA extension in", name);
    writeColumns(fits, columns, &status);
    checkForFITSError(status, "writing data to EA extension in", name);
    writeStandardKeywords(fits);
}

void writePSFImage(qorfits::FilePtr file, const Param& param, const GenTelescope& telescope,
                   const ResultLabel& label, const ImageScale& scale, const FocalImage& image) {
    const std::string& name = param.m_outpsffile;
    fitsfile* const fits = qorfits::cfitsio(file);
    int status = 0;
    // The image is square, so pixels() must hold width times width numbers.
    long size[] = {image.width(), image.width()};
    fits_create_img(fits, DOUBLE_IMG, 2, size, &status);
    checkForFITSError(status, "creating image extension in", name);
    // A new image has no name of its own, unlike the tables, whose name goes to createTable.
    std::vector<Keyword> keywords{{"EXTNAME", std::string("PSFIMG"), "Extension name"}};
    for (const auto& more : {missionKeywords(param, telescope),
                             labelKeywords(label),
                             {{"Energy", label.energy, "[keV] Energy or energy range of image"},
                              {"TOTCTS", image.photonsInImage(), "Total pixel counts in image"}},
                             scaleKeywords(scale),
                             axisKeywords("1", "X", image),
                             axisKeywords("2", "Y", image)})
        keywords = joined(keywords, more);
    writeKeywords(fits, keywords, Decimals::fixed, &status);
    checkForFITSError(status, "writing keywords in PSF extension in", name);
    // Starts at pixel 1 and writes all of them in one go. In FITS the first axis runs fastest, so
    // the pixels must be stored with X changing fastest to match the axis keywords.
    fits_write_img(fits, TDOUBLE, 1, image.pixels().size(),
                   const_cast<double*>(image.pixels().data()), &status);
    checkForFITSError(status, "creating PSF image extension in", name);
    writeStandardKeywords(fits);
}

void writeEEFExtension(qorfits::FilePtr file, const Param& param, const GenTelescope& telescope,
                       const ResultLabel& label, const ImageScale& scale, const FocalImage& image) {
    const std::string& name = param.m_outpsffile;
    // Kept in a variable because the column below only refers to it.
    const vector1Ddbl shares = image.encircledEnergy();
    const std::vector<ResultColumn> columns{{"Radius", "arcsec", image.radii()},
                                            {"EEF", "", shares}};
    fitsfile* const fits = qorfits::cfitsio(file);
    int status = 0;
    createTable(fits, "EEF", columns, &status);
    checkForFITSError(status, "creating EEF extension in", name);
    std::vector<Keyword> keywords{{"TTYPE1", std::string("Radius"), "Enclosed Radius"},
                                  {"TTYPE2", std::string("EEF"), "Enclosed Energy Function"}};
    // TOTCTS counts the photons within the radii here, and those in the image in writePSFImage, so
    // the two can differ for the same photons. The last group describes the radius as an axis:
    // pixel 1 lies at 0 and, with a step of 2 arcsec, pixel 4 at 6.
    for (const auto& more :
         {missionKeywords(param, telescope),
          labelKeywords(label),
          {{"Energy", label.energy, "[keV] Energy or energy range of image"},
           {"TOTCTS", image.photonsWithinRadii(), "Total number of photons in EEF"}},
          scaleKeywords(scale),
          {{"1CTYP1", std::string("Radial distance"), "Radial distance from peak"},
           {"1CUNI1", std::string("arcsec"), "Units of radial distance from peak"},
           {"1CRPX1", 1L, "reference pixel corresponding to start radius"},
           {"1CRVL1", 0.0, "Radial distance at the reference pixel"},
           {"1CDLT1", image.step(), "Radial distance increment per pixel"}}})
        keywords = joined(keywords, more);
    writeKeywords(fits, keywords, Decimals::fixed, &status);
    checkForFITSError(status, "writing keywords in EEF extension in", name);
    writeColumns(fits, columns, &status);
    checkForFITSError(status, "writing data to EEF extension in", name);
    writeStandardKeywords(fits);
}

void writeSourceGridKeywords(qorfits::FilePtr file, const std::string& name,
                             const model::Photons& photons) {
    fitsfile* const fits = qorfits::cfitsio(file);
    int status = 0;
    // CFITSIO counts from 1, the primary header. The file stays there afterwards, so whatever is
    // next written to the current extension goes there too.
    fits_movabs_hdu(fits, 1, nullptr, &status);
    checkForFITSError(status, "moving to primary extension in", name);
    // Exponential, unlike the other writers: with fixed decimals 1e30 would need 31 digits before
    // the point.
    writeKeywords(fits,
                  {{"NOFFAXIS", long(photons.m_nthetain), "Number off-axis angles"},
                   {"NAZIMUTH", long(photons.m_nrollin), "Number azimuthal angles"},
                   {"NORMRAD", 1e30, "Normalization radius"}},
                  Decimals::exponential, &status);
    checkForFITSError(status, "writing keywords to primary extension in", name);
}
