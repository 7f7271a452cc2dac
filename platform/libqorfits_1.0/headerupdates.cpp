/*
 * Collects for each HDU what has changed, and later visits the noted HDUs to write the parameter
 * history where it was asked for and to renew checksums. An HDU with neither DATASUM nor CHECKSUM
 * gets none.
 */
#include "headerupdates.h"

#include "departure.h"
#include "errors.h"
#include "fitscalls/fitscalls.h"
#include "headercopy.h"
#include "zwutils.h"

namespace qorfits {
void HeaderUpdates::note(int hdu, Part changed, bool stamp) {
    Update& update = updates_[hdu];
    // Flags are only switched on here: a later change of keywords doesn't hide that rows have
    // changed.
    update.rows |= changed == Part::all;
    update.stamp |= stamp;
}

void HeaderUpdates::carryOut(fitsfile* fits, const std::string& path) const {
    int status = 0;
    for (const auto& [hdu, update] : updates_) {
        const std::string where = "HDU " + std::to_string(hdu) + " of " + path;
        const bool isThere = fitscalls::moveTo(Departure(fits), hdu, &status);
        check(status, "completing " + where);
        if (!isThere) break;  // deleted since
        carryOut(fits, update, where);
    }
}

void HeaderUpdates::carryOut(fitsfile* fits, const Update& update, const std::string& where) {
    int status = 0;
    // The history comes before the checksums, as its cards change the header that they cover.
    if (update.stamp && ZWpar_stamp(fits, 0, &status) != 0)
        fail("the parameter history can't be written into " + where);
    const bool hasDataSum = !findCard(fits, "DATASUM").empty();
    if (hasDataSum || !findCard(fits, "CHECKSUM").empty()) {
        // fits_update_chksum() relies on the DATASUM that is there, so it will do only while the
        // data are unchanged.
        if (update.rows || !hasDataSum)
            writeChecksums(fits, &status);
        else
            fits_update_chksum(fits, &status);
    }
    check(status, "updating the checksums of " + where);
}

}  // namespace qorfits
