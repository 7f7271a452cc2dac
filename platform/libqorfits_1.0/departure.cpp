/*
 * Completes a table with lists once, so that CFITSIO needn't go through its descriptors again when
 * the handle closes, writes checksums or goes to another HDU. renewListLengths comes first and
 * puts the longest list of each column into TFORM. The others rely on that and keep CFITSIO from
 * writing the table while they leave it.
 */
#include "departure.h"

#include "cfitsiostate/cfitsiostate.h"
#include "errors.h"
#include "libzwutils_2.7/outputs.h"
#include "variablecells.h"

namespace qorfits {
namespace {

/// Brings the current HDU to its final form, and says whether it is a changeable table with lists.
bool completeLists(fitsfile* fits, int* status) {
    int type = 0;
    fits_get_hdu_type(fits, &type, status);
    // False has two meanings: nothing to complete, or a failed step, so callers must look at
    // status as well.
    if (type != BINARY_TBL || cfitsiostate::bytesBehindRows(fits) == 0 ||
        !cfitsiostate::isWritable(fits))
        return false;
    fits_set_hdustruc(fits, status);
    cfitsiostate::fillLastBlock(fits, status);
    fits_flush_buffer(fits, 0, status);
    return *status == 0;
}

}  // namespace

void renewListLengths(fitsfile* table, const std::string& where) {
    int status = 0;
    if (!completeLists(table, &status)) return check(status, "completing " + where);
    const std::vector<long long> longest = longestCells(table, where);
    for (size_t i = 0; i < longest.size(); ++i) {
        // CFITSIO gives variable-length columns a negative type code, so fixed-length ones are
        // passed over.
        if (cfitsiostate::columns(table)[i].tdatatype >= 0) continue;
        const std::string key = "TFORM" + std::to_string(i + 1);
        char format[FLEN_VALUE];
        fits_read_key_str(table, key.c_str(), format, nullptr, &status);
        // 1PE(12) with a longest list of 40 becomes 1PE(40); a format without a parenthesis is
        // kept whole and gets one.
        const std::string old = format, type = old.substr(0, old.find('('));
        const std::string renewed = type + "(" + std::to_string(longest[i]) + ")";
        // The comment "&" makes CFITSIO leave the keyword's present comment.
        if (renewed != old) fits_modify_key_str(table, key.c_str(), renewed.c_str(), "&", &status);
    }
    check(status, "updating the lengths of lists in " + where);
}

Departure::Departure(fitsfile* fits) : fits_(fits) {
    int status = 0;
    isGuarded_ = completeLists(fits, &status);
    // Throws before the guard is set, since no destructor would run to lift it.
    check(status, "completing a table");
    if (isGuarded_) cfitsiostate::keepFromWriting(fits);
}

Departure::~Departure() {
    if (isGuarded_) cfitsiostate::letWriteAgain(fits_);
}

void closeFits(fitsfile* fits, int* status) {
    if (!cfitsiostate::isWritable(fits)) {
        fits_close_file(fits, status);
        return;
    }
    if (cfitsiostate::handleCount(fits) == 1 && completeLists(fits, status))
        cfitsiostate::keepFromWriting(fits);
    zwutils::closeWritten(fits, status);
}

void writeChecksums(fitsfile* fits, int* status) {
    if (!completeLists(fits, status)) {
        fits_write_chksum(fits, status);
        return;
    }
    unsigned long data = 0, all = 0;
    char now[FLEN_VALUE];
    int isLocal = 0;
    fits_get_chksum(fits, &data, &all, status);
    fits_get_system_time(now, &isLocal, status);
    // DATASUM goes in first, because fits_update_chksum takes it as right and renews CHECKSUM
    // alone.
    fits_update_key_str(fits, "DATASUM", std::to_string(data).c_str(),
                        (std::string("data unit checksum updated ") + now).c_str(), status);
    fits_update_chksum(fits, status);
}

}  // namespace qorfits
