/// Converts a vignetting table from text to FITS.

#include "texttables/conversion.h"

// Leaves the work to the shared converter: layout 2 keeps the text's column names, and OFFn keys
// are neither read nor written.
int main(int argc, char** argv) {
    return texttables::convertTextTable(argc, argv,
                                        {.program = "trumvelo",
                                         .shortName = "VIG",
                                         .extension = "VIGNETTE",
                                         .valueColumn = nullptr,
                                         .hasAngles = false});
}
