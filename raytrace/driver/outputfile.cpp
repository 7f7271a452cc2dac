/*
 * Creates the FITS outputs and writes the keywords their headers have in common. A file starts
 * with createOutput; after that, writeKeywords fills the current HDU from a list such as the one
 * missionKeywords returns. writeStandardKeywords comes last for an HDU, because it computes the
 * checksums.
 */
#include "outputfile.h"

#include <filesystem>

#include "fitscalls/fitscalls.h"
#include "libqorlog_1.0/report.h"
#include "mirrortools/fitscheck.h"
#include "zwutils.h"

using mirrortools::checkForFITSError;
using qorlog::fail;
using qorlog::logInfo;

// A leading "!" permits replacing the file, as clobber does. For "!psf.fits" the checks on disk
// use "psf.fits", while create still gets the name with its "!".
void createOutput(const std::string& name, qorfits::FilePtr* file) {
    const bool mayReplace = qorfits::getClobber() || name.starts_with("!");
    const std::string path = name.substr(name.starts_with("!"));
    mirrortools::requireDiskFile(path);
    if (std::filesystem::exists(path) && !mayReplace)
        fail(
            "File already exists, but clobber was set to no.  Either delete the file or set "
            "clobber to yes.");
    qorfits::create(name, "", file);
    // The parameters are written with the standard keywords.
    qorfits::disableParameterStamping(*file);
    logInfo(2) << "Creating file: " << name << std::endl;
}

// CFITSIO calls do nothing once status is positive, so the caller can check it once after the
// whole list.
void writeKeywords(fitsfile* file, const std::vector<Keyword>& keywords, Decimals form,
                   int* status) {
    // With 6 decimals, 1.5 becomes 1.500000 in fixed form and 1.500000E+00 in exponential form.
    const auto writeReal = form == Decimals::fixed ? fits_update_key_fixdbl : fits_update_key_dbl;
    for (const auto& [name, value, comment] : keywords) {
        // Given a null comment, the CFITSIO update calls keep the comment a keyword already has.
        const char* const about = comment.empty() ? nullptr : comment.c_str();
        if (const auto* text = std::get_if<std::string>(&value))
            fitscalls::updateText(file, name.c_str(), text->c_str(), about, status);
        else if (const auto* real = std::get_if<double>(&value))
            writeReal(file, name.c_str(), *real, 6, about, status);
        else
            fits_update_key_lng(file, name.c_str(), std::get<long>(value), about, status);
    }
}

std::vector<Keyword> missionKeywords(const model::Param& param,
                                     const model::GenTelescope& telescope) {
    return {{"TELESCOP", telescope.m_telescop, "Mission name"},
            {"INSTRUME", telescope.m_instrume, "Instrument name"},
            {"DETNAM", telescope.m_detnam, "Telescope name"},
            {"CVSD0001", param.m_validdate, "UTC date when file should be first used"},
            {"CVST0001", param.m_validtime, "UTC time when file should be first used"}};
}

void writeStandardKeywords(fitsfile* file) {
    int status = 0, isHistoryWanted = 0;
    fits_update_key_str(file, "VERSION", "v1.09.2", "Version number of vmqraytrace code", &status);
    checkForFITSError(status, "writing VERSION keyword in", "output file");
    fits_write_date(file, &status);
    checkForFITSError(status, "writing DATE keyword in", "output file");
    get_history(&isHistoryWanted);
    if (isHistoryWanted) ZWpar_stamp(file, 0, &status);
    checkForFITSError(status, "writing param history keywords to", "output file");
    // Must stay the last write: changing the header afterwards would make CHECKSUM stale.
    fits_write_chksum(file, &status);
    checkForFITSError(status, "writing DATASUM and CHECKSUM keywords in", "output file");
}
