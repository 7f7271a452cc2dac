/// Converts a point-spread function's encircled-energy fractions from text to FITS.

#include "texttables/conversion.h"

int main(int argc, char** argv) {
    return texttables::convertTextTable(argc, argv,
                                        {.program = "pendrolu",
                                         .shortName = "PSF",
                                         .extension = "EEF",
                                         .valueColumn = "ENGOFF",
                                         .hasAngles = true});
}
