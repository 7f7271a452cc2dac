/// Images of a rectangular window of a detector's RAW pixels, perhaps binned: which window it is,
/// where the name of its file points to, and new files with its primary header. Every function
/// returns 0 for success, or else a status of CFITSIO or 1.
#pragma once

#include "imagerecords.h"

#pragma GCC visibility push(default)
#ifdef __cplusplus
extern "C" {
#endif

/* The parts of a FITS file name. */
typedef struct {
    int hdu; /* counts from 1; -1 for a named extension; left alone without an extension */
    char urltype[1025], infile[1025], outfile[1025], extspec[1025], rowfilter[1025], binspec[1025],
        colspec[1025];
} FileSpec;

int file_parse_path(const char* path, FileSpec* spec);
/* Finds the number of a named extension. The file stays at its HDU. */
int file_resolve_hdu(FileSpec* spec, fitsfile* file);

typedef struct {
    int x0, y0;        /* RAW coordinates of the lower left pixel */
    int width, height; /* in RAW pixels */
    int binx, biny;    /* RAW pixels for each pixel */
    int fromWcs;       /* out: the window keywords are missing, and the RAW axes told it */
    int noWcs;         /* in: that isn't allowed */
    int writeWcs;      /* in: save_raw_window describes the RAW axes, too */
} RawWindow;

/* Of the file's current HDU. */
int load_raw_window(fitsfile* file, RawWindow* window);
int parse_raw_window(const HeaderRecords* header, RawWindow* window);
int save_raw_window(fitsfile* file, const RawWindow* window);

/* Makes an empty primary HDU with the input's keywords, but those that describe its data. The input
   stays at its HDU. */
int file_create_primary(fitsfile* in, fitsfile* out);

#ifdef __cplusplus
}
#endif
#pragma GCC visibility pop
