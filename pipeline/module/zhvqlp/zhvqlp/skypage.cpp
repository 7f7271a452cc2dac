/*
 * Shows the event footprints as a PGPLOT page and saves them as a FITS image. Drawing goes from
 * the page's labels to the image and contours in cell coordinates, and only then to the sky axes,
 * which replace the window's coordinates. Where the sky can't be shown on straight axes, a pixel
 * scale and a warning take their place. Writing puts the header first, then keywords that describe
 * the binned cells, then the data, with one status that is judged at the end.
 */
#include "skypage.h"

#include <cpgplot.h>

#include <array>
#include <cmath>
#include <optional>

#include "drawing.h"
#include "fitscalls/fitscalls.h"
#include "libzwutils_2.7/outputfile.h"
#include "messages.h"

using quicklook::Cells;
using quicklook::EventImages;
using quicklook::SkyAxis;
using quicklook::SkyDirection;

namespace {

/// The sixth of the field in its middle.
Cells shownCells(int binning) {
    // A twelfth of the image's 1536 pixels is 128, so the range from 5 to 7 of them is the middle
    // sixth. Binning 4 gives 32 cells for each, hence cells 161 to 224, counted from 1 with both
    // ends included.
    const double sixths = 128.0 / binning;
    return {static_cast<int>(1 + 5 * sixths), static_cast<int>(7 * sixths)};
}

/// The package fills the colours of images from a table. On a dark device they go from black, else
/// from white.
void setColours() {
    // Colour indices below 16 are the package's own for lines and text, so the image's table
    // starts behind them.
    constexpr int first = 16, count = 32;
    std::array<float, count> level, red, green, blue;
    float background = 0, ignored = 0;
    // Only the red part of the background is looked at: 0 counts as dark.
    cpgqcr(0, &background, &ignored, &ignored);
    for (int i = 0; i < count; ++i) {
        const auto step = static_cast<float>(i), last = static_cast<float>(count - 1);
        // A parabola that is 0 at both ends and reaches 1 at steps 15 and 16, as 15 * 16 / 240 =
        // 1. On a dark device the colours therefore pass through green to red, on a light one
        // through blue to magenta.
        const float hill = step * (last - step) / 240;
        const bool isDark = background == 0;
        level[i] = step / last;
        red[i] = isDark ? step / last : 1 - hill;
        green[i] = isDark ? hill : (last - step) / last;
        blue[i] = isDark ? 0 : 1;
    }
    cpgscir(first, first + count - 1);
    cpgsitf(0);
    // Contrast 1 and brightness 0.5 use the table unchanged.
    cpgctab(level.data(), red.data(), green.data(), blue.data(), count, 1, 0.5F);
}

void drawImage(const EventImages& images, const Cells& cells) {
    if (images.footprintRange.isEmpty()) return;
    const auto [lowest, high] = images.footprintRange;
    // If all painted cells hold 3, the scale runs from 0 to 3 rather than from 3 to 3, which would
    // leave no range to spread colours over.
    const float low = lowest < high ? lowest : 0;  // equal counts stand out from empty cells
    const std::vector<float> part = images.footprints.part(cells.first, cells.last);
    const int side = cells.last - cells.first + 1;
    const auto offset = static_cast<float>(cells.first - 1);
    // Maps the part's indices, which start at 1, to cell numbers: with first cell 161 the offset
    // is 160, and index 1 lands on 161. The image and contours then share the window's
    // coordinates.
    const float transform[] = {offset, 1, 0, offset, 0, 1};
    setColours();
    cpgimag(part.data(), side, side, 1, side, 1, side, low, high, transform);
    quicklook::drawColourScale(low, high, "counts/sky-pixel");
}

std::optional<SkyDirection> directionAt(const SkyAxis& x, const SkyAxis& y, double place) {
    // The same number serves for X and Y, so the point lies on the image's diagonal. The status is
    // local: a failed projection only costs the sky axes, not the page.
    SkyDirection direction{};
    int status = 0;
    fits_pix_to_world(place, place, x.reference, y.reference, x.referencePixel, y.referencePixel,
                      x.increment, y.increment, y.rotation, const_cast<char*>("-TAN"),
                      &direction.ra, &direction.dec, &status);
    if (status) return std::nullopt;
    return direction;
}

void drawPixelAxes(const char* reason) {
    quicklook::echo("### Warning ###");
    quicklook::echo(reason);
    quicklook::echo("Coordinate grids are not drawn.");
    // Ticks and numbers go to the top and right edges only, because drawSky has the bottom and
    // left ones drawn for either kind of axes.
    cpgbox("cmst", 0, 0, "cmst", 0, 0);
    cpgmtxt("t", 2.5F, 0.5F, 0.5F, "Sky Coordinate X (pixel)");
    cpgmtxt("r", 3, 0.5F, 0.5F, "Sky Coordinate Y (pixel)");
}

void drawSkyAxes(const SkyDirection& first, const SkyDirection& last) {
    constexpr double secondsOfTime = 240, arcseconds = 3600;
    // Across the 0 of right ascension, the field's other side has negative ones.
    const double circle = std::abs(first.ra - last.ra) > 180 ? 360 : 0;
    // With corners at 0.05 and 359.98 degrees, the second becomes -0.02, so the axis runs from 12
    // to -4.8 seconds of time instead of almost round the whole circle.
    const auto place = [&](double ra) {
        return static_cast<float>((ra > 180 ? ra - circle : ra) * secondsOfTime);
    };
    // From here on the window is in seconds of time and of arc, the units that cpgtbox needs for
    // its labels. Anything placed by cell number must be drawn before. Linear axes also suppose
    // that north is up.
    cpgswin(place(first.ra), place(last.ra), static_cast<float>(first.dec * arcseconds),
            static_cast<float>(last.dec * arcseconds));
    cpgmtxt("t", 2.5F, 0.5F, 0.5F, "Right Ascension (J2000)");
    cpgmtxt("r", 3, 0.5F, 0.5F, "Declination (J2000)");
    // The field is four arcminutes high; by itself the package numbers each half of them.
    constexpr float minute = 60;
    cpgtbox("czhmst", 0, 0, "czdmst", minute, 4);
    // The grid is dotted; the full line style is restored for whatever is drawn next.
    cpgsls(4);
    cpgtbox("zg", 0, 0, "zg", minute, 4);
    cpgsls(1);
}

void drawLabels(const std::string& title, int binning) {
    cpgmtxt("t", 4, 0.5F, 0.5F, title.c_str());
    cpgmtxt("b", 2.2F, 0.5F, 0.5F, "Sky Coordinate X (pixel)");
    cpgmtxt("l", 2.5F, 0.5F, 0.5F, "Sky Coordinate Y (pixel)");
    // The smaller letters are for the note on pixel size alone, so the size is set back below.
    cpgsch(0.7F);
    cpgmtxt("bv", 6.4F, 1.02F, 0, "Sky pixel size:");
    const double size = quicklook::arcminutesPerPixel * binning;
    cpgmtxt("bv", 7.6F, 1.02F, 0, quicklook::written("(f6.4,a)", {size, " arcmin"}).c_str());
    cpgsch(1);
}

void writeKeywords(fitsfile* file, int binning, const SkyAxis& x, const SkyAxis& y,
                   const std::string& events, int* status) {
    constexpr int decimals = 9;
    fits_write_key_str(file, "CREATOR", "zhvqlp", "Creator of the file", status);
    fitscalls::writeText(file, "INPUT", events.c_str(), "zhvqlp input file", status);
    fits_write_key_lng(file, "BINNING", binning, "Sky image binning factor", status);
    fits_write_key_str(file, "CTYPE1", "RA---TAN", "Projection method", status);
    fits_write_key_str(file, "CTYPE2", "DEC--TAN", "Projection method", status);
    const auto writeReal = [&](const char* key, double value, const char* comment) {
        fits_write_key_fixdbl(file, key, value, decimals, comment, status);
    };
    // Pixel centres have whole numbers, so a cell's edges lie at halves. With binning 4, pixels 1
    // to 4 make up cell 1: their middle, 2.5, gives (2.5 - 0.5) / 4 + 0.5 = 1. Dividing by the
    // binning alone would shift the image on the sky.
    const auto cellOf = [&](double pixel) { return (pixel - 0.5) / binning + 0.5; };
    writeReal("CRPIX1", cellOf(x.referencePixel), "X center Pixel");
    writeReal("CRPIX2", cellOf(y.referencePixel), "Y center Pixel");
    writeReal("CRVAL1", x.reference, "Center Right Ascension");
    writeReal("CRVAL2", y.reference, "Center Declination");
    // A cell spans as many pixels as the binning, so the increments grow by that factor, while the
    // reference direction stays.
    writeReal("CDELT1", x.increment * binning, "X increment (deg/pixel)");
    writeReal("CDELT2", y.increment * binning, "Y increment (deg/pixel)");
    writeReal("CROTA2", y.rotation, "Sky rotation (deg)");
    fitscalls::addEquinox(file, status);
    fits_write_key_str(file, "CUNIT1", "deg", "X in degree", status);
    fits_write_key_str(file, "CUNIT2", "deg", "Y in degree", status);
    fits_write_date(file, status);
}

}  // namespace

void quicklook::drawSky(const EventImages& images, const SkyAxis& x, const SkyAxis& y,
                        const std::string& title, int smoothWidth,
                        const std::vector<float>& levels) {
    const Cells cells = shownCells(images.binning);
    // Half a cell more on each side shows the outermost cells whole.
    const float low = static_cast<float>(cells.first) - 0.5F,
                high = static_cast<float>(cells.last) + 0.5F;
    cpgpage();
    cpgsvp(0.1F, 0.9F, 0.15F, 0.88F);
    cpgwnad(low, high, low, high);
    drawLabels(title, images.binning);
    drawCaption(images.painted, images.binning, smoothWidth);
    drawImage(images, cells);
    drawContours(images.sky, cells, levels, 0, 1, arcminutesPerPixel * images.binning);
    cpgbox("bnst", 0, 0, "bnst", 0, 0);
    // The upper edge of a cell in unbinned pixels, which the SkyAxis refers to. For binning 4,
    // cells 160 and 224 give 640.5 and 896.5, the two ends of the window.
    const auto edgeBehind = [&](int cell) { return cell * images.binning + 0.5; };
    const auto first = directionAt(x, y, edgeBehind(cells.first - 1)),
               last = directionAt(x, y, edgeBehind(cells.last));
    // Rotation is tested first, since drawSkyAxes takes the edges for lines of equal right
    // ascension and declination. Opposite corners with nearly the same declination, as on both
    // sides of a pole, would give an axis without height.
    if (y.rotation != 0)
        drawPixelAxes("North isn't up in the sky image.");
    else if (first && last && std::abs(first->dec - last->dec) >= 0.001)
        drawSkyAxes(*first, *last);
    else
        drawPixelAxes("It seems like the sky image includes North or South pole.");
}

void quicklook::writeSkyFile(const EventImages& images, const SkyAxis& x, const SkyAxis& y,
                             const std::string& events, const std::string& name) {
    zwutils::OutputFile file(name);
    const CountImage& image = images.footprints;
    long axes[] = {image.side(), image.side()};
    int status = 0;
    // CFITSIO needs the size and type of the image before further keywords and data can follow.
    fits_write_grphdr(file, true, FLOAT_IMG, 2, axes, 0, 1, false, &status);
    writeKeywords(file, images.binning, x, y, events, &status);
    // The cast is there because CFITSIO takes a pointer to writable data, though it only reads
    // from it here.
    fits_write_img(file, TFLOAT, 1, static_cast<LONGLONG>(axes[0]) * axes[1],
                   const_cast<float*>(image.data()), &status);
    file.finish(status);
}
