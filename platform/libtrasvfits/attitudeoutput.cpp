/*
 * Writes an attitude table row by row into a new FITS file. The CFITSIO status stays in the
 * handle: once it is set, later writes do nothing, and closeAttOut passes it to the draft's
 * finish.
 */
#include "attitudeoutput.h"

#include <memory>

#include "attempt.h"
#include "fitscalls/fitscalls.h"
#include "libzwutils_2.7/outputfile.h"

struct AttitudeDraft : zwutils::OutputFile {
    using OutputFile::OutputFile;
};

namespace {
enum Column { timeColumn = 1, quatColumn = 2 };
}

ATTOUT* createAttOut(const char* name) {
    return trasvfits::attempt(nullptr, [&] {
        auto file = std::make_unique<AttitudeDraft>(name);
        int status = 0;
        // A FITS table can't be the first unit of a file, so an empty primary one goes before it.
        fits_create_img(*file, BYTE_IMG, 0, nullptr, &status);
        fitscalls::appendTable(*file, "ATTITUDE", 0, {{"TIME", "1D", "s"}, {"QPARAM", "4D", ""}},
                               &status);
        if (status) file->finish(status);
        fitsfile* const fits = *file;
        return new ATTOUT{fits, 0, 0, file.release()};
    });
}

int setAttOutMission(ATTOUT* out, const char* mission) {
    int table = 0;
    fits_get_hdu_num(out->fits, &table);
    // The table comes last, so that the file stands there again for the rows that follow.
    for (const int hdu : {1, table}) {
        fits_movabs_hdu(out->fits, hdu, nullptr, &out->status);
        fits_update_key_str(out->fits, "TELESCOP", mission, "Telescope or mission", &out->status);
    }
    return out->status;
}

int addAttOutRow(ATTOUT* out, const QUAT* q, double time) {
    const long row = out->rows + 1;
    fits_write_col_dbl(out->fits, timeColumn, row, 1, 1, &time, &out->status);
    fits_write_col_dbl(out->fits, quatColumn, row, 1, 4, const_cast<double*>(q->p), &out->status);
    // A row counts once both columns are written.
    if (out->status == 0) out->rows = row;
    return out->status;
}

int closeAttOut(ATTOUT* handle) {
    if (!handle) return 0;
    // Both records are owned from here on, so they are freed even when finish throws.
    const std::unique_ptr<ATTOUT> out(handle);
    const std::unique_ptr<AttitudeDraft> draft(out->draft);
    return trasvfits::attempt(1, [&] {
        draft->finish(out->status);
        return 0;
    });
}
