/*
 * Gives an output file an empty primary HDU and copies chosen classes of records from the input's
 * primary header to it. The input is moved to its first HDU for this and back afterwards, also
 * when the copying failed.
 */
#include <memory>

#include "maskrev.h"

namespace {

// Structural keywords such as NAXIS are left out, so they can't overwrite those of the new, empty
// HDU.
constexpr int copiedClasses[] = {TYP_REFSYS_KEY, TYP_USER_KEY, TYP_COMM_KEY, TYP_CONT_KEY, 0};

int copyPrimary(fitsfile* in, fitsfile* out) {
    const std::unique_ptr<HeaderRecords, decltype(&release_header)> header(
        create_header(copiedClasses), &release_header);
    if (const int status = fetch_header_records_fits(header.get(), in)) return status;
    int status = 0;
    // The new HDU becomes the output's current one, which the update below writes to.
    if (fits_create_img(out, BYTE_IMG, 0, nullptr, &status)) {
        report_warning("unable to create null primary image [%d]\n", status);
        return 1;
    }
    return update_header_records_fits(header.get(), out);
}

}  // namespace

int file_create_primary(fitsfile* in, fitsfile* out) {
    int before = 0, status = 0;
    fits_get_hdu_num(in, &before);
    if (before != 1 && fits_movabs_hdu(in, 1, nullptr, &status))
        report_error("unable to move to HDU %d [%d]\n", 1, status);
    int result = status ? 1 : copyPrimary(in, out);
    // Cleared because CFITSIO wouldn't move the input back with an error still set.
    status = 0;
    if (before != 1 && fits_movabs_hdu(in, before, nullptr, &status)) {
        report_warning("unable to reposition input to HDU %d [%d]\n", before, status);
        result = 1;
    }
    return result;
}
