/// Looks up the column density of galactic hydrogen towards a position, as the average of a map's
/// pixels around it.

#include <algorithm>
#include <cmath>

#include "editdescriptors/editdescriptors.h"
#include "himap.h"
#include "libvuq_2.9/parameters.h"
#include "position.h"
#include "taskrun/taskrun.h"

using namespace zarquen;
using taskrun::Failure, taskrun::tell;

namespace {

/// Chatter levels of messages.
enum Chatter { errors = 1, results = 4, progress = 5, points = 8, pixels = 15 };

// The formats are Fortran edit descriptors: f7.4 is a number of seven characters with four
// decimals.
void tellValues(int chatter, const char* format,
                std::initializer_list<editdescriptors::Value> values) {
    taskrun::tellLine(chatter, editdescriptors::write(format, values).value());
}

// The members stand in the order in which getParams() lists its values. Neighbours of the same
// type, such as ra and dec, could be swapped in one of the two places without an error from the
// compiler.
struct ZarquenParams {
    double equinox;
    std::string ra, dec;
    double size, disio;
    std::string map, altmap;
    int usemap, terminalChatter, logChatter;
};

ZarquenParams getParams() try {
    using taskrun::ask;
    // The braces guarantee the order, in which the user is prompted.
    return {ask(vuq::queryDouble, "equinox", "Error reading EQUINOX"),
            ask(vuq::queryText, "ra", "Error reading RA"),
            ask(vuq::queryText, "dec", "Error reading DEC"),
            ask(vuq::queryDouble, "size", "Error reading SIZE"),
            ask(vuq::queryDouble, "disio", "Error reading DISIO"),
            ask(vuq::queryText, "map", "Error reading input MAP"),
            ask(vuq::queryText, "altmap", "Error reading input ALTMAP"),
            ask(vuq::queryInt, "usemap", "Could not get USEMAP parameter"),
            ask(vuq::queryInt, "tchat", "Could not get TCHAT parameter"),
            ask(vuq::queryInt, "lchat", "Could not get LCHAT parameter")};
} catch (const std::exception& error) {
    // The message that names the parameter is told here, as the Failure thrown next only carries
    // the closing status line.
    taskrun::tellError(error, errors);
    throw Failure(" Status from zarqueninit:   -1");
}

/// A pixel's place, and what the map has there.
struct Point {
    // For the equinox that the user gave, like the requested position, so that the two can be
    // compared.
    Equatorial position;
    // The distance is in degrees from the requested position. The density is 0 where the map is
    // undefined.
    double distance, density;
};

// The zeros are also what a lookup returns when no pixel counts, and what a map that isn't looked
// at gets.
struct Averages {
    double plain = 0, weighted = 0;
};

// Both texts are parsed anew for each map, so with two maps a bad one is reported twice.
Equatorial parsePosition(const ZarquenParams& par) {
    const std::optional<double> ra = parseRightAscension(par.ra);
    if (!ra) throw Failure("  parsera: Error traslate RA string \"" + par.ra + "\"");
    const std::optional<double> dec = parseDeclination(par.dec);
    if (!dec) throw Failure("  parsdec: Error traslate DEC string \"" + par.dec + "\"");
    return {*ra, *dec};
}

/// The pixel there. Places that no whole number holds are as far outside any map as this.
long pixelAt(double place) {
    // The result of lround is unspecified for numbers that a long can't hold, while 1e15 fits one
    // of 64 bits. It is still far beyond any axis, so that clipping leaves an empty box.
    constexpr double farOutside = 1e15;
    return std::lround(std::clamp(place, -farOutside, farOutside));
}

// The size is the side of the box in degrees. With 20 degrees and pixels of 2, the side is 10
// pixels and half is 4.5, so a centre at 122.5 gives the columns 118 to 127. A size below one
// pixel still gives the pixel at the centre. The count comes from the pixel height and holds for
// both directions.
PixelBox findBox(const HiMap& map, const Pixel& centre, double size) {
    const double half = (std::max(1., std::trunc(size / map.pixelHeight())) - 1) / 2;
    const PixelBox box{pixelAt(centre.x - half), pixelAt(centre.y - half), pixelAt(centre.x + half),
                       pixelAt(centre.y + half)};
    // Told before clipping, so the bounds may lie outside the map.
    tellValues(pixels, "('   Bounds',2i4,2x,'XY1',2i4,2x,'XY2')", {box.x1, box.x2, box.y1, box.y2});
    const PixelBox clipped = map.clipped(box);
    if (clipped.isEmpty()) throw Failure(" The requested position is outside the map");
    return clipped;
}

// Turns each pixel of the box into a point with its distance. The points aren't filtered by
// distance or density yet, because tellNothingFound() needs the rejected ones too.
std::vector<Point> readPoints(HiMap& map, const PixelBox& box, const GalacticFrame& frame,
                              const Equatorial& position) {
    const std::vector<float> values = map.read(box);
    tell(pixels, "   LII     BII    XPIX  YPIX    Dist      zarquen");
    std::vector<Point> found;
    for (long k = 0; k < std::ssize(values); ++k) {
        // The values come row after row: in a box 10 wide, k = 23 is the fourth column of the
        // third row, x1 + 3 and y1 + 2.
        const long x = box.x1 + k % box.width(), y = box.y1 + k / box.width();
        const std::optional<Galactic> sky =
            map.toSky({static_cast<double>(x), static_cast<double>(y)});
        // Some projections leave parts of the image without a place on the sky. Such a pixel is
        // told and passed over, and the lookup goes on.
        if (!sky) {
            tellValues(pixels, "(' ZARQUEN is not defined for pixel',i5,3x,i5)", {x, y});
            continue;
        }
        const Equatorial place = frame.toEquatorial(*sky);
        found.push_back({place, flatDistance(position, place), values[k]});
        tellValues(pixels, "(1x,2f7.2,2x,2i5,2x,f7.4,2x,1pe10.2)",
                   {sky->l, sky->b, x, y, found.back().distance, values[k]});
    }
    return found;
}

// The circle itself belongs to the selection, a distance of exactly 0 doesn't. Asking for a
// density above 0 drops the undefined pixels, which HiMap::read() gives as 0, as well as negative
// fill values.
std::vector<Point> select(const std::vector<Point>& found, double radius) {
    std::vector<Point> selected;
    std::ranges::copy_if(found, std::back_inserter(selected), [&](const Point& point) {
        return point.distance > 0 && point.distance <= radius && point.density > 0;
    });
    return selected;
}

// Needs at least one point, since it divides by their number. As select() takes distances above 0
// and up to the radius, a selected point also implies a radius above 0.
Averages average(const std::vector<Point>& selected, double radius) {
    tell(points, "     RA       DEC      Dist        zarquen ");
    double sum = 0, weightedSum = 0, weights = 0;
    for (const auto& [position, distance, density] : selected) {
        tellValues(points, "(2x,f8.4,1x,f8.4,2x,f7.4,2x,1pe10.2)",
                   {position.ra, position.dec, distance, density});
        // The weight falls evenly from 1 at the centre to 0 on the circle. With a radius of 3,
        // densities of 30 at distance 1 and 60 at distance 2 weigh 2/3 and 1/3, which makes a
        // weighted average of 40 against a plain one of 45.
        const double weight = (radius - distance) / radius;
        sum += density;
        weightedSum += density * weight;
        weights += weight;
    }
    const double plain = sum / static_cast<double>(selected.size());
    // All of them may lie on the circle itself.
    return {plain, weights > 0 ? weightedSum / weights : plain};
}

void tellNothingFound(const std::vector<Point>& found, double radius) {
    tellValues(results, "('  No points are within ',f7.4,' deg. from input position')", {radius});
    tellValues(results, "('  Try with a distance larger than',f7.4,' deg')", {radius});
    // Above any flatDistance(), which stays below 255 degrees as neither of its parts exceeds 180.
    // It is what is told if no pixel of the box was on the sky.
    double nearest = 300;
    for (const Point& point : found) nearest = std::min(nearest, point.distance);
    tellValues(results, "('  First good point is at distance',f7.4,' deg')", {nearest});
}

// The box is the clipped one, so near an edge of the map its sides can be shorter than the
// requested size.
void tellBox(const HiMap& map, const PixelBox& box, double radius) {
    tellValues(points, "('  Search zarquen in',i3,'  X',i3,' box')", {box.width(), box.height()});
    tellValues(points, "('  Each pixel is ',f6.3,' deg ',f5.3,' deg')",
               {map.pixelWidth(), map.pixelHeight()});
    tell(points, "  zarquen calculated using all points within");
    tellValues(points, "('  ',f7.4,' deg from input position')", {radius});
}

/// 0 without a pixel that counts.
Averages lookUp(const ZarquenParams& par, const std::string& name, const std::string& label) {
    // The texts are parsed before the map is opened, so a bad position is reported even if the
    // file is bad as well.
    const Equatorial position = parsePosition(par);
    const GalacticFrame frame(par.equinox);
    const Galactic galactic = frame.toGalactic(position);
    tellValues(progress, "('  LII , BII',1x,f10.6,1x,f11.6)", {galactic.l, galactic.b});
    HiMap map(name);
    const Pixel centre = map.toPixel(galactic);
    tellValues(points, "('  Requested position at X and Y pixel  ',f7.2,3x,f7.2)",
               {centre.x, centre.y});
    // disio has two uses: it can enlarge the box, and it is the radius that select() applies
    // within it. With size=20 and disio=3 the box has 20 degrees, of which the circle takes the
    // inner part.
    const PixelBox box = findBox(map, centre, std::max(par.size, par.disio));
    tellBox(map, box, par.disio);
    const std::vector<Point> found = readPoints(map, box, frame, position);
    const std::vector<Point> selected = select(found, par.disio);
    // Finding nothing is a result and not a failure: the zeros are stored like other averages.
    if (selected.empty()) {
        tellNothingFound(found, par.disio);
        return {};
    }
    const Averages averages = average(selected, par.disio);
    tellValues(results, "(a,' >> Average zarquen (cm**-2)',1pe10.2)", {label, averages.plain});
    tellValues(results, "(a,' >> Weighted average zarquen (cm**-2)',1pe10.2)",
               {label, averages.weighted});
    return averages;
}

/// The second map is also looked at when the first one can't be used.
void run() {
    const ZarquenParams par = getParams();
    // The levels are parameters themselves, so they can't be set before all parameters are read.
    taskrun::setChatter(par.terminalChatter, par.logChatter);
    bool hasFailed = false;
    // Looks at one map and holds back its failure, so that the other map still gets its turn. The
    // flag makes the run fail afterwards.
    const auto pass = [&](const std::string& announcement, const std::string& name,
                          const std::string& label) -> Averages {
        tell(progress, announcement);
        try {
            return lookUp(par, name, label);
        } catch (const std::exception& error) {
            taskrun::tellError(error, errors);
            hasFailed = true;
            return {};
        }
    };
    Averages primary, alternative;
    // With usemap 0 only the first map is looked at, with 1 only the second, and with any other
    // number both.
    if (par.usemap != 1)
        primary = pass("  >> Leiden/Argentine/Bonn (LAB) Survey of Galactic HI", par.map, "  LAB");
    if (par.usemap == 2) tell(results, " ");
    if (par.usemap != 0)
        alternative = pass("  >> Alternative survey of Galactic HI", par.altmap, "  ALT");
    // One failed map is enough to leave all four results unset, even if the other map gave
    // averages.
    if (hasFailed) throw Failure(" Status from zarquenmake:   -1");
    vuq::set("avzarquen", primary.plain);
    vuq::set("avwzarquen", primary.weighted);
    vuq::set("alzarquen", alternative.plain);
    vuq::set("alwzarquen", alternative.weighted);
}

}  // namespace

int main(int argc, char** argv) { return taskrun::run(argc, argv, "zarquen", errors, run); }
