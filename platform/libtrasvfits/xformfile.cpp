/*
 * Writes the linear part of a combined transform to a new FITS file as a table of one row, with
 * failures turned into a status by attempt().
 */
#include "xformfile.h"

#include "attempt.h"
#include "qorfits.h"

int writeComboXform(const COMBOXFORM* combo, const char* filename) {
    return trasvfits::attempt(1, [&] {
        XFORM2D linear = *combo->linear;
        qorfits::FilePtr file = nullptr;
        qorfits::create(filename, "", &file);
        qorfits::disableParameterStamping(file);  // that is up to the tool
        qorfits::addEmptyTbl(file, "COMBOXFORM");
        qorfits::insertColAfter(file, "ROT", "4D", "");
        qorfits::insertColAfter(file, "SHIFT", "2D", "ROT");
        qorfits::Router row(file);
        row.connectFixedLengthArray(qorfits::writeOnly, "ROT", &linear.rot[0][0]);
        // SHIFT takes two numbers from xshift on, so the y shift must follow it directly in
        // memory.
        row.connectFixedLengthArray(qorfits::writeOnly, "SHIFT", &linear.xshift);
        qorfits::writeRow(file);
        qorfits::close(file);
        return 0;
    });
}
