/// Messages, header records and 16-bit images for tools that work on images of a detector.
#pragma once

#include <fitsio.h>
#include <stdint.h>

#pragma GCC visibility push(default)
#ifdef __cplusplus
extern "C" {
#endif

/* Messages in printf's manner. Errors and warnings go to the error stream, the two others to the
   terminal, and only after report_set_verbose(1). */
void report_error(const char* format, ...) __attribute__((format(printf, 1, 2)));
void report_warning(const char* format, ...) __attribute__((format(printf, 1, 2)));
void report_status(const char* format, ...) __attribute__((format(printf, 1, 2)));
void report_verbose(const char* format, ...) __attribute__((format(printf, 1, 2)));
void report_set_verbose(int on);

/* The records of one header. */
typedef struct HeaderRecords HeaderRecords;

/* Keeps only records of the given classes of fits_get_keyclass, ended by 0; all for a null list. */
HeaderRecords* create_header(const int* classes);
void release_header(HeaderRecords* header);
/* Both work on the file's current HDU and return 0 or a status of CFITSIO. */
int fetch_header_records_fits(HeaderRecords* header, fitsfile* file);
int update_header_records_fits(const HeaderRecords* header, fitsfile* file);
/* A keyword's value. Return 0, or a status of CFITSIO when it is missing or of another type. The
   last argument has no meaning. A text has room for FLEN_VALUE characters. */
int get_header_key_long(const HeaderRecords* header, const char* name, long* value, int unused);
int get_header_key_double(const HeaderRecords* header, const char* name, double* value, int unused);
int get_header_key_string(const HeaderRecords* header, const char* name, char* value, int unused);

/* A window of a detector, perhaps binned, row by row. Its maker owns the pixels. */
typedef struct {
    int x0, y0;        /* RAW coordinates of pixel (0, 0) */
    double binx, biny; /* RAW pixels for each pixel */
    int reportOutside; /* whether an access outside the image is reported */
    int verbose;       /* whether changes of the record are reported */
    int width, height;
    uint16_t* pixels;
} SImage;

/* Return 0, or 1 outside the image. */
int simage_get(const SImage* image, int x, int y, uint16_t* value);
int simage_set(SImage* image, int x, int y, uint16_t value);

#ifdef __cplusplus
}
#endif
#pragma GCC visibility pop
