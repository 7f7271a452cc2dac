// Where photons come from and when, and what the telescope and the detector do to them.

#include <gmock/gmock.h>

#include <cmath>

#include "simulation/failure.h"
#include "tarnelc/channels.h"
#include "tarnelc/extendedsources.h"
#include "tarnelc/pileup.h"
#include "tarnelc/psf.h"
#include "tarnelc/variability.h"
#include "tarnelc/vignetting.h"
#include "testing/fitstable.h"
#include "testing/scratchfolder.h"

using namespace tarnelc;
using simulation::Random;
using testing::AllOf;
using testing::DoubleNear;
using testing::Each;
using testing::ElementsAre;
using testing::Ge;
using testing::Le;

namespace {

constexpr int many = 20000;
// A share of one half varies most, by sqrt(0.25 / 20000) = 0.0035. Whoever changes the number of
// draws has to change this limit too.
constexpr double manyError = 0.015;  // four standard deviations of a share

/// The share of draws for which the condition holds.
template <typename Draw, typename Condition>
double shareOf(const Draw& draw, const Condition& holds) {
    int count = 0;
    for (int i = 0; i < many; ++i) count += holds(draw());
    return static_cast<double>(count) / many;
}

}  // namespace

TEST(ArrivalTimes, FollowThePulse) {
    // The rate goes as 1 + fraction * sin(2 pi t / period), with t counted from the start of the
    // exposure and not of the slice, so the slice from 5 on begins with the trough. For one and a
    // half periods the first 7.5 s hold 7.5 + 5 / pi and all 15 s hold 15 + 10 / pi. A period of 0
    // means a steady source, whatever its fraction.
    const struct {
        const char* what;
        Slice slice;
        double period, fraction;
        double firstHalf;  ///< of the photons, in the slice's first half
    } cases[] = {
        {"steady", {100, 10}, 0, 0.9, 0.5},
        {"one period", {0, 10}, 10, 0.5, 0.5 + 0.5 / M_PI},
        {"one period from its middle on", {5, 10}, 10, 0.5, 0.5 - 0.5 / M_PI},
        {"one and a half", {0, 15}, 10, 1, (7.5 + 5 / M_PI) / (15 + 10 / M_PI)},
        {"far longer than the slice", {0, 10}, 1e9, 1, 0.5},
    };
    for (const auto& [what, slice, period, fraction, firstHalf] : cases) {
        Random random(1);
        const ArrivalTimes times = pulse_times(slice, period, fraction);
        const auto draw = [&] {
            const double time = times.draw(random);
            EXPECT_THAT(time, AllOf(Ge(slice.start), Le(slice.stop()))) << what;
            return time;
        };
        const double middle = slice.start + slice.length / 2;
        EXPECT_NEAR(shareOf(draw, [&](double time) { return time < middle; }), firstHalf, manyError)
            << what;
    }
}

TEST(Bursts, HaveTheirShareOfThePhotons) {
    constexpr double exposure = 1000;
    // The steady rate is 1, and the burst adds a linear rise to burst_rat and an exponential
    // decay. The narrow burst adds 0.01 * 1e5 / 2 = 500 while rising and 0.1 * 1e5 = 10000 while
    // decaying. The first half then holds 500 + 10500 photons at a rate of 22, the second has a
    // rate of 1, and the mean is 11.5. Rates are relative to that mean, so a burst in one half
    // lowers the other.
    const struct {
        const char* what;
        double tburst, trise, tdecay, burst_rat;
        double before, after;  ///< mean rates of the exposure's halves
    } cases[] = {
        {"after the exposure", 2000, 10, 10, 99, 1, 1},
        {"rising for the second half", 500, 500, 10, 2, 2 / 3., 4 / 3.},
        {"decaying at once", 500, 0, 10, 100, 0.5, 1.5},
        {"without width", 500, 0, 0, 100, 1, 1},
        {"narrow and bright", 100, 0.01, 0.1, 1e5, 22 / 11.5, 1 / 11.5},
    };
    for (const auto& [what, tburst, trise, tdecay, burst_rat, before, after] : cases) {
        const Source source{
            .tburst = tburst, .trise = trise, .tdecay = tdecay, .burst_rat = burst_rat, .iz = 1};
        const BurstTable bursts{burstCurve(source, exposure, 1000)};
        EXPECT_NEAR(relativeRate(source, {0, 500}, bursts, exposure), before, 1e-3) << what;
        EXPECT_NEAR(relativeRate(source, {500, 500}, bursts, exposure), after, 1e-3) << what;
        Random random(1);
        const ArrivalTimes times = arrivalTimes(source, {0, exposure}, bursts, exposure);
        // The two rates are relative to a mean of 1 and add up to 2, so half of the first one is
        // the share of photons before 500 s. Thus the times drawn have to agree with relativeRate.
        EXPECT_NEAR(
            shareOf([&] { return times.draw(random); }, [](double time) { return time < 500; }),
            before / 2, manyError)
            << what;
    }
}

TEST(ExtendedSources, HaveTheirProfiles) {
    // Rows hold numbers prepared for drawing and not the user's parameters. A flat disc has its
    // inner radius squared and the difference of the squares, so {4, 0} is a thin ring at 2. For a
    // power law with slope 3 between 1 and 4, the photons within r go as 1 - 1 / r, which gives (1
    // / 2) / (3 / 4) = 2 / 3 within 2. Slope 2 needs a logarithm, ln 2 / ln 4 = 0.5, and a steep
    // law that starts at 0 puts all photons into the centre.
    const struct {
        const char* what;
        SpatialRow row;
        double radius, within;  ///< the share of photons within it
    } cases[] = {
        {"point", {pointSource}, 0, 1},
        {"Gauss", {gaussianDisc, 2, 2, 1, 0}, 2 * 1.17741, 0.5},
        {"ring", {flatDisc, 4, 0}, 1.999, 0},
        {"disc", {flatDisc, 0, 4}, 1, 0.25},
        {"steep peak", {powerLawDisc, 3, 0, 4, 0}, 0, 1},
        {"steep ring", {powerLawDisc, 3, 1, 4, 0.25}, 2, 2 / 3.},
        {"inverse square", {powerLawDisc, 2, 1, 4, 0.25}, 2, 0.5},
        {"shallow", {powerLawDisc, 1, 2, 4, 0.5}, 3, 0.5},
        {"beta",
         {betaModel, -1 / 0.5, 1, 1, 1, 0, 1, std::pow(26, -0.5)},
         1,
         (1 - std::sqrt(0.5)) / (1 - std::pow(26, -0.5))},
        {"beta, logarithmic",
         {betaModel, 0, 1, 1, 1, 0, 0, std::log(26)},
         1,
         std::log(2) / std::log(26)},
    };
    for (const auto& [what, row, radius, within] : cases) {
        Random random(1);
        const auto distance = [&] {
            const plane::Vector offset = sample_extended_offsets(row, random);
            return std::hypot(offset.x, offset.y);
        };
        EXPECT_NEAR(shareOf(distance, [&](double value) { return value <= radius; }), within,
                    manyError)
            << what;
    }
}

TEST(ExtendedSources, PointAlongTheirAngle) {
    Random random(1);
    for (int i = 0; i < 100; ++i) {
        // An axis ratio of 0 squeezes the ellipse into a line. Its points must then lie along the
        // cosine and sine given in the row, 0.6 and 0.8.
        const auto [x, y] = sample_extended_offsets({ellipse, 0, 0.6, 0.8, 0, 9}, random);
        EXPECT_NEAR(x / 0.6, y / 0.8, 1e-9);
    }
}

TEST(SourceImages, ScatterPhotonsOverTheirPixels) {
    const ScratchFolder folder;
    std::vector<std::vector<double>> pixels(7, std::vector<double>(4, 0));
    // Index [5][2] is column 3 in row 6, as FITS counts from 1. The second bright pixel, column 4
    // in row 7, lies outside the columns 2 to 3 and rows 5 to 6 of the cut below and must not send
    // photons.
    pixels[5][2] = pixels[6][3] = 1;
    writeFits(folder / "image.fits", {FitsTable::image("", pixels)
                                          .key("CUNIT1", std::string("arcminutes"))
                                          .key("CRVAL1", 600.0)
                                          .key("CRVAL2", 0.0)
                                          .key("CRPIX1", 1.0)
                                          .key("CRPIX2", 1.0)
                                          .key("CDELT1", -6.0)
                                          .key("CDELT2", 0.1)});
    const SourceImage image =
        process_image(folder / "image.fits", {imageSource, 2, 3, 5, 6}, false);
    Random random(1);
    // The first axis is in arcminutes: 600 are 10 degrees and a step is -0.1, so column 3 is at 10
    // - 0.2 = 9.8. The second axis has no unit and counts as degrees, which puts row 6 at 0.5. The
    // limit is half a pixel and a little for rounding.
    for (int i = 0; i < 100; ++i) {  // all in column 3, row 6
        const auto [ra, dec] = sample_image_position(image, random);
        EXPECT_NEAR(ra, 9.8, 0.0501);
        EXPECT_NEAR(dec, 0.5, 0.0501);
    }
}

// Expected directions are astropy's, of the fourth pixel in an ARC projection.
TEST(SourceImages, MayBeTurnedOrInOtherFrames) {
    const ScratchFolder folder;
    const double half = std::sqrt(0.5);
    // In the plain case the fourth pixel is 3 steps of -0.1 degrees from the reference, and at
    // declination 20 this is 0.3 / cos(20) = 0.319 in right ascension. The other cases change one
    // part of the header each and must find the same pixel elsewhere. The value NAN stands for a
    // keyword that is left out.
    const struct {
        const char* what;
        std::string type;
        std::map<std::string, double> keys;
        double ra, dec;
    } cases[] = {
        {"plain", "RA---ARC", {}, 9.680747, 19.999714},
        {"turned", "RA---ARC", {{"CROTA2", 30}}, 9.723781, 19.849786},
        {"turned by a matrix",
         "RA---ARC",
         {{"PC1_1", half}, {"PC1_2", -half}, {"PC2_1", half}, {"PC2_2", half}},
         9.773948,
         20.211988},
        {"turned by a matrix with the sizes of pixels",
         "RA---ARC",
         {{"CD1_1", -0.1 * half},
          {"CD1_2", 0.1 * half},
          {"CD2_1", 0.1 * half},
          {"CD2_2", 0.1 * half}},
         9.773948,
         20.211988},
        {"turned by a matrix alone",
         "RA---ARC",
         {{"CD1_1", -0.1 * half},
          {"CD1_2", 0.1 * half},
          {"CD2_1", 0.1 * half},
          {"CD2_2", 0.1 * half},
          {"CDELT1", NAN},
          {"CDELT2", NAN}},
         9.773948,
         20.211988},
        {"galactic", "GLON-ARC", {{"CRVAL1", 121}, {"CRVAL2", -43}}, 11.038658, 19.839356},
        {"of 1950", "RA---ARC", {{"EQUINOX", 1950}}, 10.339163, 20.273857},
        {"of 1950, in an old file", "RA---ARC", {{"EPOCH", 1950}}, 10.339163, 20.273857},
        {"cut from a mosaic", "RA---TAN", {{"CRPIX1", 104}}, 20.521880, 19.689757},
        {"cut from a cube", "RA---TAN", {{"CRPIX1", 104}, {"CDELT3", 0}}, 20.521880, 19.689757},
        {"by Fortran", "RA---TAN", {{"CRPIX1", -19996}, {"CDELT1", -5e-5}}, 8.935945, 19.996825},
        {"around a pole", "RA---ZEA", {{"CRVAL2", 90}, {"CRPIX2", 501}}, 189.656229, 38.258797},
    };
    for (const auto& [what, type, keys, ra, dec] : cases) {
        FitsTable image = FitsTable::image("", {{0, 0, 0, 1, 0}});
        image.key("CTYPE1", type);
        // Without it, CTYPE1 tells no projection.
        if (!type.ends_with("ARC")) image.key("CTYPE2", "DEC--" + type.substr(5));
        std::map<std::string, double> header{{"CRVAL1", 10}, {"CRVAL2", 20},   {"CRPIX1", 1},
                                             {"CRPIX2", 1},  {"CDELT1", -0.1}, {"CDELT2", 0.1}};
        // Keys of the case replace the defaults, and this has to come before NAN values are
        // dropped, or a default CDELT would stay in the header.
        for (const auto& [key, value] : keys) header[key] = value;
        for (const auto& [key, value] : header)
            if (!std::isnan(value)) image.key(key, value);
        writeFits(folder / "image.fits", {image});
        std::string text = readText(folder / "image.fits");
        // Turns an exponent such as the one of -5e-5 into the D that Fortran writes. Exchanging a
        // single character keeps the length of the header's fixed records, so the file stays
        // readable.
        if (const auto exponent = text.find("E-05"); exponent != text.npos) text[exponent] = 'D';
        writeText(folder / "image.fits", text);
        const SourceImage source = process_image(folder / "image.fits", {imageSource}, false);
        Random random(1);
        // Single photons scatter over a pixel 0.1 degrees wide, with a deviation of 0.03. The mean
        // of 20000 is good to about 2e-4, so the limit of 1e-3 leaves room. A plain mean of right
        // ascensions works because no case lies near the jump from 360 to 0.
        double sumRa = 0, sumDec = 0;
        for (int i = 0; i < many; ++i) {
            const SkyDirection direction = sample_image_position(source, random);
            sumRa += direction.ra / many;
            sumDec += direction.dec / many;
        }
        EXPECT_NEAR(sumRa, ra, 1e-3) << what;
        EXPECT_NEAR(sumDec, dec, 1e-3) << what;
    }
}

TEST(Psf, SpreadsHalfOfAGaussWithinHalfItsWidth) {
    s_psf psf;
    psf.psftype = gaussianPsf;
    // The width is in arcseconds and shifts are in arcminutes, so half the width is 0.5. In two
    // dimensions the share within r is 1 - exp(-r^2 / (2 sigma^2)), which is exactly one half at
    // the radius where the profile falls to half its peak.
    psf.fwhm = 60;
    Random random(1);
    const auto distance = [&] {
        const plane::Vector shift = sample_psf_offset(psf, 1, {3, 4}, 1, random);
        return std::hypot(shift.x, shift.y);
    };
    EXPECT_NEAR(shareOf(distance, [](double value) { return value < 0.5; }), 0.5, manyError);
}

TEST(Psf, TakesTheNearestProfile) {
    s_psf psf;
    psf.psftype = textPsf;
    // Each puts all photons at a radius of its own.
    psf.profiles = {{60, 120, 180, 240},
                    {1, 1, 6, 6},
                    {0, 10, 0, 4},
                    {{1, 1, 1, 1}, {0, 1, 1, 1}, {0, 0, 1, 1}, {0, 0, 0, 1}}};
    psf.largestAngle = 10;
    // The energy is matched before the angle. At 10 arcmin and 6 keV the fourth profile is taken,
    // though its angle is 6 arcmin off and the second has the exact angle at an energy only 5 keV
    // away. Energies and angles beyond the last entry use the nearest one.
    const struct {
        plane::Vector offAxis;
        double energy, least, most;
    } cases[] = {{{0, 0}, 1, 1, 1},
                 {{0.3, 0.4}, 1.2, 1, 1},
                 {{6, 8}, 1, 1, 2},
                 {{1, 0}, 9, 2, 3},
                 {{6, 8}, 6, 3, 4}};
    Random random(1);
    for (const auto& [offAxis, energy, least, most] : cases) {
        const auto [x, y] = sample_psf_offset(psf, 1, offAxis, energy, random);
        EXPECT_THAT(std::hypot(x, y), AllOf(Ge(least - 1e-9), Le(most + 1e-9))) << energy;
    }
}

TEST(Psf, ReadsImagesFromTheirPixelsCentres) {
    s_psf psf;
    psf.psftype = imagePsf;
    // The second of two pixels, 1 arcmin wide, has the photons; the reference is its centre.
    psf.images = {{2, {{0, 0}, {2, 1}, {1 / 60., 1 / 60.}}, 1, {0, 0}, {0, 1}}};
    Random random(1);
    const auto draw = [&] { return sample_psf_offset(psf, 1, {0, 0}, 1, random); };
    // Photons fill the reference pixel evenly from -0.5 to 0.5 arcmin on both axes. If its edge
    // were taken for its centre, all shifts in x would have the same sign and the share would be 0
    // or 1.
    EXPECT_NEAR(shareOf(draw, [](plane::Vector shift) { return shift.x < 0; }), 0.5, manyError);
    EXPECT_NEAR(shareOf(draw, [](plane::Vector shift) { return std::abs(shift.y) < 0.25; }), 0.5,
                manyError);
}

TEST(Vignetting, DependsOnAngleAndEnergy) {
    s_vig table;
    table.vigtype = textVignetting;
    // Angles are 0 and 10 arcmin, energies 1 and 6 keV, with a row of shares for each energy. The
    // nearest energy is taken and the angle interpolated: 9 keV at 5 arcmin gives (0.8 + 0) / 2 =
    // 0.4. At 3.5 keV both energies are equally near and the lower one wins.
    table.table = {{0, 10}, {1, 6}, {0, 0}, {{1, 0.5}, {0.8, 0}}};
    s_vig images;
    images.vigtype = imageVignetting;
    images.vig_energies = {1};
    images.vig_images = {{3, 1, {0.1, 0.2, 0.3}}};
    images.grid = {{2, 0}, {2, 1}, {0.5, 0.5}};  // the middle pixel is at a length of 2
    // Images aren't interpolated. Pixels are 0.5 degrees wide, so the first two meet at 1.75
    // degrees or 105 arcmin, and 104 and 106 fall on different sides. Angles outside the image,
    // such as 0, let nothing through.
    const struct {
        const s_vig* vignetting;
        plane::Vector offAxis;
        double energy, share;
    } cases[] = {
        {&table, {6, 8}, 2, 0.5},     {&table, {0, 0}, 3.5, 1},    {&table, {0, 5}, 9, 0.4},
        {&images, {120, 0}, 1, 0.2},  {&images, {106, 0}, 1, 0.2}, {&images, {104, 0}, 1, 0.1},
        {&images, {150, 14}, 1, 0.3}, {&images, {0, 0}, 1, 0},
    };
    for (const auto& [vignetting, offAxis, energy, share] : cases) {
        EXPECT_NEAR(transmission(*vignetting, 1, offAxis, energy), share, 1e-12) << offAxis.x;
        Random random(1);
        EXPECT_NEAR(
            shareOf([&] { return reject_by_vignetting(*vignetting, 1, offAxis, energy, random); },
                    [](bool isLost) { return isLost; }),
            1 - share, manyError);
    }
}

namespace {

/// One energy row from 1 to 2 keV. Channels count from 5.
RmfRecord testMatrix() {
    RmfRecord matrix;
    matrix.NumberChannels = 10;
    matrix.NumberEnergyRows = 1;
    matrix.FirstChannel = 5;
    // The groups are stored out of order, as a matrix may have them: first channel 14 with 0.4,
    // then channels 5 and 6 with 0 and 0.4. The row adds up to only 0.8, so a fifth of the photons
    // must get no channel at all.
    matrix.RowGroupCount = {2};
    matrix.RowFirstGroup = {0};
    matrix.GroupFirstChannel = {14, 5};
    matrix.GroupChannelCount = {1, 2};
    matrix.GroupFirstElement = {0, 1};
    matrix.LowEnergy = {1};
    matrix.HighEnergy = {2};
    matrix.MatrixValues = {0.4f, 0, 0.4f};
    return matrix;
}

}  // namespace

TEST(Channels, FollowTheMatrix) {
    const ChannelSampler sampler(testMatrix());
    Random random(1);
    const auto shareIn = [&](long channel) {
        return shareOf([&] { return sampler.draw(1.5, random); },
                       [&](long drawn) { return drawn == channel; });
    };
    EXPECT_NEAR(shareIn(6), 0.4, manyError);
    EXPECT_NEAR(shareIn(14), 0.4, manyError);
    EXPECT_NEAR(shareIn(ChannelSampler::undetected), 0.2, manyError);
    // Energies below or above the matrix's rows are no error: such photons count as undetected.
    for (const float energy : {0.9f, 2.1f})
        EXPECT_EQ(sampler.draw(energy, random), ChannelSampler::undetected);
}

TEST(Channels, AreThoseOfTheDetector) {
    // The channels run from 5 to 14. A group of two that starts at 4 begins too early, and one
    // that starts at 14 would end at 15. Both must be refused when the sampler is made, before any
    // draw.
    for (const long first : {4, 14}) {
        RmfRecord matrix = testMatrix();
        matrix.GroupFirstChannel[1] = first;
        EXPECT_THROW(ChannelSampler{matrix}, simulation::Failure) << first;
    }
}

namespace {

// One character for each event, so that a failed comparison shows the whole pattern at once.
std::string marks(const std::vector<Event>& events) {
    std::string marks;
    for (const Event& event : events) marks += event.isPiledUp ? '1' : '0';
    return marks;
}

}  // namespace

TEST(PileUp, CountsFromTheFirstEventOfAPixel) {
    std::vector<Event> events;
    // In pixel 1 the event at 0 opens a window of length 1 that takes in 0.6, and both are
    // flagged. The one at 1.2 lies outside and opens a new window, although only 0.6 has passed
    // since the event before it. In pixel 3 only 5 and 5.5 belong together.
    for (const auto& [time, pixel] : std::vector<std::pair<double, int>>{
             {0, 1}, {0.1, 2}, {0.6, 1}, {1.2, 1}, {1.3, 3}, {5, 3}, {5.5, 3}})
        events.push_back({time, {}, pixel, 0});
    EXPECT_EQ(flag_pileup(events, 1), 4);
    EXPECT_EQ(marks(events), "1010011");
}

TEST(PileUp, IsTheSameHoweverTheExposureIsCut) {
    constexpr double exposure = 100, window = 1;
    std::vector<Event> all;
    Random random(1);
    // With 100 pixels and 100 s there is on average one event a second in each pixel, as long as
    // the window, so single events and groups of several are both common.
    for (int i = 0; i < 10000; ++i)
        all.push_back(
            {exposure * random.uniform(), {}, static_cast<int>(100 * random.uniform()), 0});
    sort_events_by_time(all);
    std::vector<Event> whole = all;
    const long flagged = flag_pileup(whole, window);
    for (const double length : {0.3, 1., 7.}) {
        // Goes through the exposure as a run in slices does: add the events of a slice, flag, then
        // hand over only those whose mark can't change any more. A length of 0.3 is shorter than
        // the window, so events wait for several rounds.
        std::vector<Event> waiting, written;
        long count = 0;
        std::size_t next = 0;
        for (double stop = length; next < all.size(); stop += length) {
            while (next < all.size() && all[next].time < stop) waiting.push_back(all[next++]);
            // Events that stay behind are examined again in the next round. The sum equals the
            // count for the whole exposure only if each call returns the newly flagged events
            // alone.
            count += flag_pileup(waiting, window);
            // The iterator points into waiting and is lost with the erase, so the events have to
            // be copied first.
            const auto settled = waiting.begin() + countSettled(waiting, stop, window);
            written.insert(written.end(), waiting.begin(), settled);
            waiting.erase(waiting.begin(), settled);
        }
        // Nothing follows the last slice, so the events that still wait are final as they are.
        written.insert(written.end(), waiting.begin(), waiting.end());
        EXPECT_EQ(count, flagged) << length;
        EXPECT_EQ(marks(written), marks(whole)) << length;
    }
}
