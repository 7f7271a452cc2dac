/*
 * Writes out sources and their images for debugging. listImage puts an image's grid and cumulative
 * shares into a text file of its own and a summary on standard output, where printSource lists a
 * source's parameters.
 */
#include "listings.h"

#include <cstdio>

#include "debugfile.h"

void tarnelc::listImage(const SourceImage& image, const Source& source, std::size_t index) {
    const SkyGrid& grid = image.grid;
    // The index counts from 0 and the names from 1, so source 0 goes to debug_cprob_src1.txt.
    DebugFile file("debug_cprob_src" + std::to_string(index + 1) + ".txt");
    file.print("crvl1_img = %f\ncrvl2_img = %f\ncrpx1_img = %f\ncrpx2_img = %f\n",
               grid.reference.ra, grid.reference.dec, grid.referencePixel.x, grid.referencePixel.y);
    file.print("cdlt1_img = %f\ncdlt2_img = %f\nnel_subimg = %zu\n\ncprob matrix:\n\n",
               grid.pixelSize.x, grid.pixelSize.y, image.cumulative.size());
    // Splits the index as sample_image_position does, so both must change together: with 5 rows
    // from column 1 and row 1, index 7 is column 2, row 3.
    for (std::size_t i = 0; i < image.cumulative.size(); ++i)
        file.print("%f  %f  %f\n", image.cumulative[i],
                   static_cast<double>(image.firstColumn + static_cast<long>(i) / image.rows),
                   static_cast<double>(image.firstRow + static_cast<long>(i) % image.rows));
    std::printf("doWork.c: nel_subimg = %zu\nImage: RA: %f  DEC: %f   xs: %f  ys: %f\n",
                image.cumulative.size(), source.ra, source.dec, 0.0, 0.0);
}

void tarnelc::printSource(const Source& source) {
    // printf converts nothing by the format, so a field whose type changes needs another specifier
    // here.
    std::printf("   ra_src:   %f\n   dec_src:  %f\n   nh:       %f\n   zred:     %f\n", source.ra,
                source.dec, source.nh, source.zred);
    std::printf("   nhint:    %f\n   sptype:   %d\n   spar:     %f\n   fpar:     %f\n",
                source.nhint, source.spec_type, source.spec_par, source.flux_par);
    std::printf("   bpass_lo: %f\n   bpass_hi: %f\n   sform:    %d\n   sun:      %d\n",
                source.band_lower, source.band_upper, source.spec_format, source.units);
}
