/*
 * Computes how strongly a collimator with a triangular response sees a position on the sky, and
 * subtracts a modelled background from a rate. colresp_ finds the spin pole for the date and its
 * bearing, then hands over to colcalc_, which splits the offset of the pointing into two
 * perpendicular parts and multiplies their responses. azim_ and pole_ offer the bearing and the
 * pole on their own. background_ is independent of the rest. Angles are in degrees at the
 * interfaces and in radians only inside the trigonometry.
 */
#include <algorithm>
#include <cmath>
#include <iterator>

#include "arithmetic/angles.h"
#include "skarvel.h"

namespace {

/// The satellite's spin pole, from its attitude solutions.
constexpr struct PoleRow {
    // Must ascend, because findPole takes the first row that isn't before the day. The spacing is
    // uneven, so the interpolation uses the dates of both neighbours.
    int mjd;
    // The right ascensions stay between 289 and 330 degrees, so they can be interpolated without
    // care for the step from 360 to 0. A new row beyond that step would break this.
    double ra, dec;
} poles[] = {{40368, 329.492, -6.56},  {40380, 329.404, -6.216}, {40410, 329.249, -5.735},
             {40440, 329.197, -5.291}, {40470, 329.132, -4.971}, {40500, 328.918, -4.785},
             {40531, 328.518, -4.62},  {40560, 328.137, -4.276}, {40590, 327.926, -3.818},
             {40620, 327.885, -3.344}, {40650, 327.897, -3.018}, {40680, 327.651, -2.864},
             {40710, 327.156, -2.685}, {40740, 326.769, -2.317}, {40770, 326.601, -1.848},
             {40800, 326.579, -1.407}, {40840, 326.377, -1.026}, {40870, 326.111, -0.859},
             {40900, 325.764, -0.747}, {40930, 325.358, -0.364}, {40960, 325.132, 0.134},
             {40990, 325.125, 0.544},  {41020, 324.998, 0.752},  {41050, 324.636, 0.851},
             {41080, 324.249, 1.107},  {41110, 323.906, 1.515},  {41140, 323.696, 2.077},
             {41170, 323.656, 2.454},  {41202, 323.447, 2.575},  {41230, 323.117, 2.683},
             {41260, 322.633, 2.845},  {41290, 322.288, 3.253},  {41320, 322.293, 3.774},
             {41350, 322.222, 4.132},  {41380, 321.998, 4.316},  {41410, 321.61, 4.418},
             {41440, 321.063, 4.606},  {41470, 320.723, 5.009},  {41500, 320.584, 5.408},
             {41541, 320.439, 5.868},  {41576, 320.094, 6.007},  {41600, 319.764, 6.076},
             {41630, 319.27, 6.317},   {41660, 318.952, 6.745},  {41690, 318.832, 7.206},
             {41720, 318.709, 7.484},  {41750, 318.424, 7.592},  {41780, 317.985, 7.736},
             {41810, 317.531, 8.008},  {41840, 317.219, 8.373},  {41870, 317.009, 8.758},
             {41900, 316.84, 9.051},   {41930, 316.595, 9.209},  {41960, 316.209, 9.325},
             {41990, 315.748, 9.514},  {42020, 315.349, 9.843},  {42050, 315.118, 10.257},
             {42080, 314.962, 10.593}, {42110, 314.692, 10.749}, {42140, 314.278, 10.812},
             {42170, 313.772, 10.989}, {42200, 313.344, 11.335}, {42230, 313.123, 11.739},
             {42270, 312.899, 12.06},  {42301, 312.54, 12.193},  {42330, 312.098, 12.262},
             {42362, 311.559, 12.441}, {42391, 311.183, 12.857}, {42420, 311.007, 13.234},
             {42451, 310.807, 13.484}, {42480, 310.464, 13.529}, {42510, 309.962, 13.562},
             {42540, 309.444, 13.779}, {42570, 309.038, 14.161}, {42600, 308.827, 14.541},
             {42631, 308.661, 14.778}, {42660, 308.297, 14.796}, {42690, 307.743, 14.772},
             {42721, 307.202, 14.995}, {42750, 306.827, 15.462}, {42782, 306.627, 15.82},
             {42810, 306.42, 15.989},  {42840, 305.98, 15.978},  {42870, 305.43, 15.987},
             {42901, 304.873, 16.26},  {42940, 304.398, 16.676}, {42974, 304.16, 17.011},
             {43060, 302.883, 17.087}, {43151, 301.743, 18.072}, {43240, 300.326, 18.101},
             {43330, 299.185, 18.934}, {43420, 297.831, 19.005}, {43514, 296.5, 19.803},
             {43600, 295.165, 19.753}, {43700, 293.749, 20.454}, {43790, 292.252, 20.416},
             {43880, 290.924, 21.024}, {43970, 289.397, 20.869}};

/// Where the response along the scan and across it falls to zero.
constexpr double halfWidth = 6.1;

// In degrees: the azimuth from -180 to 180, the distance from 0 to 180.
struct Bearing {
    double azimuth, distance;
};

// Gives the direction and distance of the second position as seen from the first. x points to
// north and y to growing right ascension, so from (0, 0) the position (0, 1) has azimuth 0 and (1,
// 0) has azimuth 90, both at distance 1.
Bearing findBearing(double ra0, double dec0, double ra, double dec) {
    using angles::radians;
    const double s = std::sin(radians(dec)), c = std::cos(radians(dec));
    const double s0 = std::sin(radians(dec0)), c0 = std::cos(radians(dec0));
    const double difference = radians(ra - ra0);
    const double x = s * c0 - c * s0 * std::cos(difference), y = c * std::sin(difference);
    // Together these are the sine and cosine of the distance. Using both keeps small distances
    // accurate, where an arc cosine alone would lose digits.
    const double across = std::hypot(x, y), along = s0 * s + c0 * c * std::cos(difference);
    // The azimuth is undefined when the positions coincide or are opposite, and is set to 0.
    return {across == 0 ? 0 : angles::degrees(std::atan2(y, x)),
            angles::degrees(std::atan2(across, along))};
}

struct Pole {
    double ra, dec;
};

// Interpolates linearly between the neighbouring rows. Day 40374 lies halfway between 40368 and
// 40380, which gives 329.448 and -6.388.
Pole findPole(double mjd) {
    // The fraction is dropped, so the pole stays the same throughout a day.
    const double day = std::trunc(mjd);
    const auto next =
        std::ranges::find_if(poles, [&](const PoleRow& row) { return row.mjd >= day; });
    // Outside the table the nearest end row holds. Both ends must be handled before the
    // interpolation, which needs a row on either side.
    if (next == std::end(poles)) return {std::prev(next)->ra, std::prev(next)->dec};
    if (next == std::begin(poles)) return {next->ra, next->dec};
    const PoleRow& before = *std::prev(next);
    const double share = (day - before.mjd) / (next->mjd - before.mjd);
    return {std::lerp(before.ra, next->ra, share), std::lerp(before.dec, next->dec, share)};
}

// 1 at the centre, 0.5 at an offset of 3.05 and 0 from 6.1 on, the same on both sides.
double triangle(double offset) { return std::max(0., 1 - std::abs(offset) / halfWidth); }

/// From 0 to the offset.
double triangleIntegral(double offset) {
    // Beyond the half width nothing more is added, so the integral stays at 3.05. Without the
    // limit the square would make it fall again.
    const double inside = std::min(std::abs(offset), halfWidth);
    // The triangle is symmetric, so its integral only changes sign with the offset.
    return std::copysign(inside - inside * inside / (2 * halfWidth), offset);
}

/// The mean over the offsets that the detector sweeps.
double sweptTriangle(double offset, double sweep) {
    // An interval without width would divide 0 by 0; the mean then is the value itself.
    if (sweep == 0) return triangle(offset);
    // The sweep reaches equally far to both sides, so it is half of the interval. At offset 0 with
    // a sweep of 6.1 this is (3.05 + 3.05) / 12.2 = 0.5.
    return (triangleIntegral(offset + sweep) - triangleIntegral(offset - sweep)) / (2 * sweep);
}

}  // namespace

void azim_(const float* ra0, const float* dec0, const float* ra, const float* dec, float* azimuth,
           float* distance) {
    const Bearing bearing = findBearing(*ra0, *dec0, *ra, *dec);
    *azimuth = static_cast<float>(bearing.azimuth);
    *distance = static_cast<float>(bearing.distance);
}

void pole_(const double* mjd, float* ra, float* dec) {
    const Pole pole = findPole(*mjd);
    *ra = static_cast<float>(pole.ra);
    *dec = static_cast<float>(pole.dec);
}

void colcalc_(const float* rmax, const int* check, float* response, const float* ras,
              const float* decs, const float* rap, const float* decp, const float* poleAzimuth,
              const float* /*poleDistance*/, const float* n) {
    const Bearing pointing = findBearing(*ras, *decs, *rap, *decp);
    // The angle at ras, decs between the directions to the pointing and to the pole, so both
    // azimuths must be measured from that position.
    const double difference = angles::radians(pointing.azimuth - *poleAzimuth);
    // The part of the offset towards the pole; the next one is perpendicular to it. This treats
    // the offset as flat, which suits small distances.
    const double across = pointing.distance * std::cos(difference);
    const double along = pointing.distance * std::sin(difference);
    // The limit applies only when check isn't 0, and a distance of exactly rmax still counts.
    const bool isTooFar = *check != 0 && pointing.distance > *rmax;
    *response =
        isTooFar ? 0 : static_cast<float>(triangle(along) * sweptTriangle(across, 180. / *n));
}

void colresp_(const double* mjd, const float* rmax, float* response, const float* ras,
              const float* decs, const float* rap, const float* decp, const float* n) {
    const Pole pole = findPole(*mjd);
    // Measured from ras, decs like the pointing's bearing in colcalc_, which makes their azimuths
    // comparable.
    const Bearing bearing = findBearing(*ras, *decs, pole.ra, pole.dec);
    const auto azimuth = static_cast<float>(bearing.azimuth);
    const auto distance = static_cast<float>(bearing.distance);
    // Turns the limit rmax on, which callers of colcalc_ can choose themselves.
    const int check = 1;
    colcalc_(rmax, &check, response, ras, decs, rap, decp, &azimuth, &distance, n);
}

// Subtracts the background from the rate in place, but overwrites the variance with that of the
// model, so the caller has to add the rate's own. Modes other than 1 and 2 leave both untouched.
void background_(float* rate, const float* model, const float* variances, float* variance,
                 const int* mode, const int* day, const float* period) {
    // These stay 0 in mode 1, which leaves just the constant term.
    double cosine = 0, sine = 0;
    if (*mode == 2) {
        // Only mode 2 uses the period, which must not be 0 then. Day 10 of a period of 40 is a
        // quarter turn, so the sine term counts fully and the cosine term vanishes.
        const double phase = angles::twoPi * *day / *period;
        cosine = std::cos(phase);
        sine = std::sin(phase);
    } else if (*mode != 1) {
        return;
    }
    *rate = static_cast<float>(*rate - (model[0] * cosine + model[1] * sine + model[2]));
    *variance = static_cast<float>(variances[0] * cosine * cosine + variances[1] * sine * sine +
                                   variances[2]);
}
