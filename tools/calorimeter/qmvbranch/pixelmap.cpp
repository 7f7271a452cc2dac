/*
 * Fills in the quadrant and the neighbours of each pixel from the PIXMAP table of a pixel map
 * file. All rows are read first, because a neighbour may stand in a later row; then findNeighbours
 * compares the places of every pair of pixels. The mask and the fractions in the PixelArray are
 * left untouched.
 */
#include "eventfile.h"
#include "libqorfits_1.0/openfile.h"
#include "libqorlog_1.0/report.h"
#include "pixelarray.h"

using qorlog::fail;
using qorqmv::pixelCount;

namespace branchlib {
namespace {

/// place is that of each pixel in its quadrant's chain.
void findNeighbours(const PixelNumbers& place, PixelArray& pixels) {
    for (int pixel = 0; pixel < pixelCount; ++pixel) {
        Neighbours& neighbours = pixels.proxMat[pixel];
        neighbours.fill(noNeighbour);
        for (int other = 0; other < pixelCount; ++other) {
            if (pixels.quadrant[other] != pixels.quadrant[pixel]) continue;
            // If pixel has place 4, another at place 3 gives -1 and is the one before it, and one
            // at place 6 gives 2 and goes to the last slot.
            switch (place[other] - place[pixel]) {
                case -1:
                    neighbours[0] = other;
                    break;
                case 1:
                    neighbours[1] = other;
                    break;
                case -2:
                    // The slot tells the distance reliably, the sign doesn't, since pixel 0 has no
                    // negative.
                    neighbours[2] = -other;
                    break;
                case 2:
                    neighbours[3] = -other;
                    break;
            }
        }
    }
}

}  // namespace

void mkproxmat(const std::string& fileName, PixelArray& pixels) {
    const qorfits::OpenFile file(fileName, "PIXMAP");
    checkInstrument(file);
    if (qorfits::numRows(file) != pixelCount)
        fail("The number of rows in the pixmap file does not match the number of qmv pixels.");
    // A pixel without a place in the chain keeps noNeighbour in all four slots: it is far from the
    // real places, and two such pixels differ by 0, which matches no case.
    constexpr int farAway = -1000;  // from all other places
    int number = 0, quadrant = 0, place = 0;
    qorfits::Router row(file);
    row.connectScalar(qorfits::readOnly, "PIXEL", number, qorfits::ifNull(-1));
    row.connectScalar(qorfits::readOnly, "SPCQUAD", quadrant);
    row.connectScalar(qorfits::readOnly, "SPCPIXEL", place, qorfits::ifNull(farAway));
    PixelNumbers places;
    for (int pixel = 0; pixel < pixelCount; ++pixel, qorfits::nextRow(file)) {
        qorfits::readRow(file);
        // From here on the row number serves as the index of the pixel, so the rows must be in
        // pixel order. A null number was read as -1 and fails here.
        if (number != pixel) fail("pixel number does not match the row number in pixel map file");
        pixels.quadrant[pixel] = quadrant;
        places[pixel] = place;
    }
    findNeighbours(places, pixels);
}

}  // namespace branchlib
