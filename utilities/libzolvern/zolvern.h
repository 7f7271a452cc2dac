/// A detector's list of bad pixels, and how its entries mark an image of quality bits.
#pragma once

#include "imagerecords.h"

#pragma GCC visibility push(default)
#ifdef __cplusplus
extern "C" {
#endif

/* Each entry flags a vertical run of RAW pixels from a time on. The arrays are the list's; start
   with a list of zeros. */
typedef struct {
    int count;
    char path[1024]; /* of the file */
    int32_t* rawx;
    int32_t* rawy;    /* the run's top row */
    int32_t* ylength; /* its pixels, downwards */
    int32_t* quality; /* the bits to set */
    double* time;
} BadPixelList;

void release_bad_pixel_list(BadPixelList* list);
/* Reads the table in the HDU behind the one that the path selects. Returns 0 or a status; after a
   failure the list is empty. */
int load_bad_pixel_list(BadPixelList* list, const char* path);
/* Sets the bits of all entries that hold at the time. Returns 0. */
int apply_bad_pixel_list(const BadPixelList* list, SImage* image, double time);

#ifdef __cplusplus
}
#endif
#pragma GCC visibility pop
