/*
 * Completes the header of the photon-history table with the settings and results of a run. Small
 * functions turn the parameters, telescope, aperture and statistics into lists of keywords, and
 * writeHistoryFileHeader writes them group by group, in the order in which they appear in the
 * header. Each fraction is a count divided by the total number of photons, so this has to be
 * called after tracing, when the statistics are final and the total is set. One status runs
 * through all the writing and is checked near the end.
 */
#include "historyheader.h"

#include "mirrortools/fitscheck.h"
#include "model/utilities.h"
#include "outputfile.h"
#include "qorlog.h"

using model::Param, model::Photons, model::Telescope;

namespace {

/// A number of photons and the comments of its keyword and of that for its fraction, whose names
/// differ in their first letter.
struct Statistic {
    std::string name;  ///< without that letter
    long count;
    const char *comment, *fractionComment;
};

// Names have at most seven characters, since FITS keywords have eight and the N or F takes one.
// Comments have to be short too: keyword, value and comment share a card of 80 characters, and
// what doesn't fit is cut off.
std::vector<Statistic> statisticsOf(const StatResults& s) {
    // 1MFONLY has no counter of its own and is the sum of the two before it: 30 primary and 12
    // secondary reflections give 42.
    return {
        {"ZFMREFL", s.m_nzfmrefl, "RP impacts with no front-side reflection",
         "Fractional RP impacts with no front-side refl."},
        {"DBLREFL", s.m_ndblrefl, "RP imp. front refl. 1 pri, 1 sec",
         "Frac. RP imp. front refl. 1 pri, 1 sec"},
        {"1P1SFRL", s.m_n1p1sfrl, "RP imp. front refl. 1 pri, 1 sec, 0 pcol",
         "Frac. RP front-side, 2 refl. 1 pri + 1 sec"},
        {"1PFONLY", s.m_n1pfonly, "RP impacts with 1 refl. (front-side primary)",
         "Frac. RP impacts with 1 refl. (front-side pri)"},
        {"1SFONLY", s.m_n1sfonly, "RP impacts with 1 refl. (front-side secondary)",
         "Frac. RP impacts, 1 refl. (front-side sec)"},
        {"1MFONLY", s.m_n1pfonly + s.m_n1sfonly, "RP impacts 1 front-side refl. only, pri or sec",
         "Frac RP, 1 front-side refl. only, pri or sec"},
        {"MFGT2", s.m_nmfgt2, "RP imp. with > 2 front-side refl., pri/sec",
         "Frac. RP, with > 2 front-side refl. pri/sec"},
        {"1MBREFL", s.m_n1mbrefl, "1 reflection on back-sides of mirrors ",
         "Frac. with 1 refl. on back-sides of mirrors"},
        {"MGT2BRF", s.m_nmgt2brf, "Number with >1 reflection on mirror back-sides ",
         "Frac. with >1 reflection on mirror back-sides"},
        {"MEDGE", s.m_nmedge, "Number with impacts on a mirror edge",
         "Fraction with impacts on a mirror edge"},
        {"CREFLZM", s.m_ncreflzm, "RP impacts & refl. on p-col, no mirror refl.",
         "Frac. RP impacts & refl. on p-col, not mirror"},
        {"CREFL1M", s.m_ncrefl1m, "RP imp. & refl. on p-col, 1 front mirror refl.",
         "Frac. RP with p-col & 1 front mirror refl."},
        {"CREFL2M", s.m_ncrefl2m, "RP imp. & refl. on p-col, 2 front mirror refl.",
         "Frac. RP with p-col & 2 front mirror refl."},
        {"CRFGT2M", s.m_ncrfgt2m, "RP imp. & p-col refl. & > 2 front mirror refl.",
         "Frac. RP & p-col refl., > 2 front mirror refl."},
        {"CEDGE", s.m_ncedge, "Impacts on a pre-collimator edge",
         "Fraction with impacts on a pre-collimator edge"},
        {"SCATTER", s.m_nscatter, "RP impacts with scattering",
         "Fraction with RP impacts with scattering"},
        {"FRNTSCT", s.m_nfrntsct, "RP imp. with scattering & front mirror refl.",
         "Frac. RP with scattering & front mirror refl."},
        {"GE1TRAN", s.m_nge1tran, "Number with at least 1 transmission event",
         "Frac. with at least 1 transmission event"},
        {"RPGE1TR", s.m_nrpge1tr, "RP impacts at least 1 trans. event",
         "Fraction RP impacts at least 1 trans. event"},
        {"MIRTRAN", s.m_nmirtran, "At least 1 mirror transmission event",
         "Frac. with at least 1 mirror transmission event"},
        {"MRPTRAN", s.m_nmrptran, "RP impacts with at least 1 trans. event",
         "Fraction RP least 1 mirror transmission event"},
        {"COLTRAN", s.m_ncoltran, "Number with >=1 p-col transmission event",
         "Fraction with >= 1 p-col transmission event"},
        {"CRPTRAN", s.m_ncrptran, "RP impacts with >=1 p-col transmission event",
         "Frac. RP with >= 1 p-col trans. event"},
        {"TOTABSD", s.m_ntotabsd, "Total number of photons absorbed", "Fraction photons absorbed"},
        {"ABOBSTR", s.m_nabobstr, "Absorbed in a support structure",
         "Fraction absorbed in a support structure"},
        {"ABSDWLL", s.m_nabsdwll, "Number that impacted a sector side wall",
         "Fraction that impacted a sector side wall"},
        {"INRHSNG", s.m_ninrhsng, "Number of photon impacts on the inner housing",
         "Fraction with impacts on the inner housing"},
        {"OUTHSNG", s.m_nouthsng, "Number of photon impacts on the outer housing",
         "Fraction with impacts on the outer housing"},
        {"ABFRNTM", s.m_nabfrntm, "Absorbed on the front-side of mirrors",
         "Fraction absorbed on the front-side of mirrors"},
        {"ABBACKM", s.m_nabbackm, "Absorbed on the back-side of mirrors",
         "Fraction absorbed on the back-side of mirrors"},
        {"ABEDGEM", s.m_nabedgem, "Absorbed after impacting mirror edge",
         "Fraction absorbed after impacting mirror edge"},
        {"ABPCOLL", s.m_nabpcoll, "Absorbed on back or front of p-col",
         "Fraction absorbed on back or front of p-col"},
        {"ABEDGEC", s.m_nabedgec, "Absorbed on pre-collimator blade edge",
         "Fraction absorbed on pre-collimator blade edge"},
    };
}

std::vector<Keyword> geometryKeywords(const Telescope& telescope, const Aperture& aperture) {
    // FPMM2AM is the inverse of the millimetres per arcminute: a focal length of 10000 mm gives
    // 2.909 mm, so a factor of about 0.344. The full area is kept in square millimetres and
    // divided by 100, so that 150000 mm^2 become 1500 cm^2, the unit of the run's own area.
    const double focalLength = telescope.m_general.m_focalLength;
    return {{"SFPXC", 0.0, "[mm] Focal Plane X Center"},
            {"SFPYC", 0.0, "[mm] Focal Plane Y Center"},
            {"DFLMM", focalLength, "[mm] Design Focal length"},
            {"FPMM2AM", 1 / (focalLength * model::singleRadiansPerArcmin),
             "Focal Plane (mm) to arcminutes scale factor"},
            {"FGEOAREA", aperture.m_fullAreaSqmm / 100, "[cm**2] Full telescope geometric area"},
            {"GEOMAREA", aperture.m_geometricAreaSqcm,
             "[cm**2] Telescope aperture geometric area for this run"},
            {"ZAPRTURE", aperture.m_z, "z-coordinate of telescope aperture"}};
}

/// A file's name, and what it is in a comment of its own: the name may need the whole line.
void writeFileName(fitsfile* file, const std::string& keyword, const std::string& name,
                   const std::string& comment, int* status) {
    // Only the name without its folders is stored, and the keyword's comment stays empty. The
    // explanation follows in a COMMENT card that repeats the keyword, such as "TDFN: Telescope
    // Description filename".
    writeKeywords(file, {{keyword, qorlog::strip_path(name), ""}}, Decimals::exponential, status);
    fits_write_comment(file, (keyword + ": " + comment).c_str(), status);
}

std::vector<Keyword> sourceKeywords(const Param& param, const Photons& photons) {
    // The model's name is always written. The keywords after it depend on the source, so a reader
    // must expect any of them to be absent.
    std::vector<Keyword> keywords{
        {"SRCMDL", param.m_source, "Photon source model selected for this run"}};
    if (param.m_sourceType == model::BETAMODEL)
        keywords.push_back({"BETAPARS", param.m_betapars,
                            "core radius (arcmin), beta index, max radius (arcmin)"});
    if (param.m_sourceType == model::FLATCIRCLE)
        keywords.push_back(
            {"FLATRAD", param.m_flatradius, "[arcmin] Radius of source in FLATCIRCLE model"});
    if (photons.m_photonsFromFile)
        keywords.push_back({"SRCFILE", qorlog::strip_path(param.m_psrcfile),
                            "File containing input photon attributes"});
    if (param.m_sourceType == model::DIAGNOSTICMODE)
        keywords.push_back({"DIAGPARS", param.m_diagpars, "Input parameters for diagnostic mode"});
    // A single angle fits in a keyword, but a grid of them doesn't, so it is left out. Testing for
    // exactly one angle also makes reading element 0 valid.
    if (!photons.m_photonsFromFile && photons.m_nthetain == 1)
        keywords.push_back({"OFFAXIS", photons.m_offaxisArcmin[0],
                            "[arcmin] Photon source center off-axis angle"});
    // Tested apart from the off-axis angle: one off-axis angle with four roll angles gives OFFAXIS
    // but no AZIMUTH.
    if (!photons.m_photonsFromFile && photons.m_nrollin == 1)
        keywords.push_back(
            {"AZIMUTH", photons.m_rollAnglesDeg[0], "[deg] Photon source center rotation angle"});
    return keywords;
}

std::vector<Keyword> treatmentKeywords(const Param& param, const Photons& photons,
                                       const Telescope& telescope) {
    const std::string isMisaligned = telescope.m_transforms.m_doTransforms ? "YES" : "NO";
    // For a source model NUMPHOT is the number for one energy at one position, and TOTNPHOT is
    // that times all energies and positions: 1000 photons, 5 energies and 3 positions give 15000.
    // With photons from a file the two are equal.
    return {{"ENERGIES", param.m_energy, "Energy grid input filename or energy list"},
            {"NUMPHOT", photons.m_nphotons, "Input photons for each E, off-axis, roll"},
            {"TOTNPHOT", photons.m_totalPhotons, "Total number of input photons"},
            {"RANSEED", long(param.m_seed), "Random number seed"},
            {"TRANMODE", param.m_transmode, "VMQ transmission treatment option"},
            {"SCATMODE", param.m_scattermode, "VMQ scattering treatment option"},
            {"DOTRNSFM", isMisaligned, "Misalignment offsets & rotations on?"}};
}

std::vector<Keyword> apertureKeywords(const Param& param, bool isAnnulus) {
    const std::string shape = isAnnulus ? "Annulus" : "Rectangle";
    // Exactly one of ANNUPARS and RECTPARS is written, so APERTURE tells a reader which of them to
    // look for.
    return {{"APERTURE", shape, "Aperture shape (Annulus/Rectangle)"},
            isAnnulus ? Keyword{"ANNUPARS", param.m_annulus, "Annular aperture parameters"}
                      : Keyword{"RECTPARS", param.m_rectangle, "Rectangular aperture parameters"}};
}

std::vector<Keyword> outputKeywords(const Param& param, const model::GenTelescope& telescope) {
    // Wraps the text in std::string, so that the keyword receives text and not a bare character
    // pointer.
    const auto yesOrNo = [](bool value) { return std::string(value ? "Yes" : "No"); };
    return {{"PSFPARS", param.m_psfpars, "PSF parmaters"},
            {"RESLTSPZ", param.m_resultsplanez, "Results plane z-coordinate (0.0=focal plane)"},
            {"RSLPONLY", yesOrNo(param.m_resplaneonly), "Only results-plane events or not"},
            {"PHSTTYPE", param.m_phisttype, "Type of history file (full/basic/brief)"},
            {"EXTNOBJS", param.m_externobjects, "Which external VMQ objects included"},
            {"FASTMODE", yesOrNo(param.m_fastMode), "Raytracing run in fastmode or not"},
            {"PMINRAD", telescope.m_innerhousingradius, "[mm] Inner housing unit radius"},
            {"PMAXRAD", telescope.m_outerhousingradius, "[mm] Outer housing unit radius"}};
}

std::vector<Keyword> statisticsKeywords(const StatResults& statistics, long totalPhotons,
                                        double area, bool isComplete) {
    // The conversion to double comes before the division; with whole numbers 250 of 1000 would
    // give 0 instead of 0.25. The total must not be 0.
    const auto share = [totalPhotons](long count) { return double(count) / totalPhotons; };
    // MNEFAREA takes the whole run together: 500 cm^2 with 400 double reflections among 1000
    // photons give 200 cm^2, averaged over all energies and positions. The areas for single
    // energies are in the effective-area file.
    std::vector<Keyword> keywords{
        {"NRESPLN", statistics.m_nrespln, "Total impacts on results plane (RP)"},
        {"FRESPLN", share(statistics.m_nrespln), "Fractional number of impacts on RP"},
        {"NNZRSPLN", statistics.m_nnzrspln, "RP impacts with no error (zero error flag)"},
        {"MNEFAREA", area * share(statistics.m_ndblrefl),
         "Mean eff area cm^2 dbl refl. for all energies"},
        {"NPERROR", statistics.m_nperror, "RP impacts with non-zero error flag"}};
    // In super-fast mode the header ends with the five keywords above, and none of the detailed
    // counts appear.
    if (!isComplete) return keywords;
    // The names are bound by position, so their order has to match the fields of Statistic. MEDGE,
    // for example, becomes NMEDGE with the count and FMEDGE with its share of the total.
    for (const auto& [name, count, comment, fractionComment] : statisticsOf(statistics)) {
        keywords.push_back({"N" + name, count, comment});
        keywords.push_back({"F" + name, share(count), fractionComment});
    }
    return keywords;
}

}  // namespace

void writeHistoryFileHeader(fitsfile* file, const Param& param, const StatResults& statistics,
                            const Photons& photons, const Telescope& telescope,
                            const Aperture& aperture) {
    // CFITSIO functions do nothing once the status they are given shows an error, so the first
    // failure is kept through the later calls until it is checked.
    int status = 0;
    const auto write = [&](const std::vector<Keyword>& keywords) {
        writeKeywords(file, keywords, Decimals::exponential, &status);
    };
    // Keywords are appended in the order of these calls, so moving a call moves its group in the
    // header.
    write(missionKeywords(param, telescope.m_general));
    write(geometryKeywords(telescope, aperture));
    writeFileName(file, "TDFN", param.m_mirrorfile, "Telescope Description filename", &status);
    writeFileName(file, "RTFN", param.m_frontreffile,
                  "Reflectivity and transmission table filename", &status);
    writeFileName(file, "SCFN", param.m_scatterfile, "Scattering profiles filename", &status);
    // Reads the total number of photons, which has to be set by then.
    write(treatmentKeywords(param, photons, telescope));
    write(sourceKeywords(param, photons));
    write(apertureKeywords(param, aperture.m_isAnnulus));
    // These three names come from the parameters and are written whether or not the effective-area
    // and PSF files were asked for.
    writeFileName(file, "PHFN", param.m_outphistfile,
                  "Photon History output file name from vmqraytrace", &status);
    writeFileName(file, "EAFILE", param.m_outeafile,
                  "Effective area output file name from vmqraytrace", &status);
    writeFileName(file, "PSFFILE", param.m_outpsffile, "PSF output file name from vmqraytrace",
                  &status);
    write(outputKeywords(param, telescope.m_general));
    // These lines explain the N and F prefixes, so they have to stand directly before the
    // statistics.
    for (const char* comment :
         {"Following keywords that begin with N are photon numbers",
          "Following kewords that begin with F are photon numbers as a fraction of",
          "the total number of input photons TOTNPHOT",
          "RP == Results Plane (focal plane by default, at z=0)"})
        fits_write_comment(file, comment, &status);
    write(statisticsKeywords(statistics, photons.m_totalPhotons, aperture.m_geometricAreaSqcm,
                             !param.m_superFastMode));
    // Has to follow the last call that uses the status, or a failure in a later one would go
    // unnoticed. The standard keywords come after it, without this status.
    mirrortools::checkForFITSError(status, "writing keywords to header in", "history file");
    writeStandardKeywords(file);
}
