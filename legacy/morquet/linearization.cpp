/*
 * Converts the rows of an event table, for the gas imagers and for the CCD cameras: raw positions
 * become places on the detector and in the sky, and PI is computed. An entry point describes the
 * sky image in aspect_ and starts a Run, which reads events in batches, passes each through the
 * detector's converter and the sky projection, and writes them back. The projection's statistics
 * then give the mean pointing and the place of the optical axis. Input and results are shared
 * through global blocks such as transform_, telescope_ and aspect_, so the order of these steps
 * matters.
 */
#include "linearization.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <string>

#include "eventtable.h"
#include "gain.h"
#include "libjyv/messages.h"
#include "skyprojection.h"
#include "unitfile.h"

using morquet::Event;
using morquet::EventTable;
using morquet::Pixel;
using morquet::PointingStatistics;
using morquet::SkyProjection;
using morquet::truncated;

namespace {

constexpr int mapSize = 256;

// All random numbers here are drawn with the one seed in cal_, so a draw that is added, dropped or
// moved changes the numbers that later positions get.
float uniform() { return random_(&cal_.seed); }

/// Below the limit, but at least the lowest, even where the limit is lower still.
int within(int value, int lowest, int limit) { return std::max(std::min(value, limit), lowest); }

/// The number of the pixel that a place lies in.
int pixelNumber(double place, float firstPixel, int last) {
    // The limits keep the sum below within an int: two terms of at most 2^24 make at most 2^25,
    // however far off the place is.
    constexpr int far = 1 << 24;
    const int first = truncated(firstPixel, -far, far);
    // With a first pixel of 1 and a last of 256, place 10.7 lies in pixel 11, place 300 is held to
    // 256 and place -5 to 1.
    return within(truncated(place, -far, far) + first, first, last);
}

/// The geometry of the detector while a run converts its events.
struct Geometry {
    // These are copies from the time of construction. A Geometry that is made after
    // describeBinnedDetector has changed transform_ would hold binned pixels.
    Pixel scale{transform_.det_x_scl, transform_.det_y_scl};
    Pixel centre{transform_.det_x_cen, transform_.det_y_cen};
    plane::Turn turn = plane::turnByDegrees(telescope_.det_rot);

    /// Turned into the telescope's axes, with y reversed.
    Pixel turned(Pixel place) const {
        const auto [x, y] = turn(place);
        return {x, -y};
    }
    // In pixels, while telescope_ holds the axis in the unit of the scale, relative to the centre.
    // The describe functions overwrite those fields with pixels, so this gives the right place
    // just until then.
    Pixel opticalAxis() const {
        return {telescope_.opt_axis_det_x / scale.x + centre.x,
                -telescope_.opt_axis_det_y / scale.y + centre.y};
    }
};

// Gives the sky image the detector's size, centre and pixel scale. It has to run before the events
// are converted, since setSky takes its upper limits from here.
void describeSky() {
    AspectBlock& aspect = aspect_;
    aspect.equinox = 2000;
    aspect.sky_x_size = truncated(transform_.det_x_siz);
    aspect.sky_y_size = truncated(transform_.det_y_siz);
    aspect.sky_x_ref_pix = transform_.det_x_cen;
    aspect.sky_y_ref_pix = transform_.det_y_cen;
    // Right ascension grows to the left.
    aspect.sky_x_scale = -(telescope_.fc_x_scl * transform_.det_x_scl / 60);
    aspect.sky_y_scale = telescope_.fc_y_scl * transform_.det_y_scl / 60;
}

// With scale 1 and zero 0, CFITSIO hands over the stored numbers as they are. The header's
// keywords don't change. A failure is reported but not thrown: status stays set, and convertEvents
// then reads nothing.
void resetScaling(int unit, int* status) {
    fitsfile* table = CUnit2FITS(unit);
    int columns = 0;
    fits_get_num_cols(table, &columns, status);
    // CFITSIO would set the scale of columns that aren't there, too.
    for (int column = 1; column <= std::min(columns, operation_mode_.n_columns); ++column)
        fits_set_tscale(table, column, 1, 0, status);
    if (*status) jyv::error("Error resetting TSCALE/TZERO values");
}

/// Warns of events that are earlier than the one before them.
class OrderCheck {
public:
    void see(double time, int row) {
        // Comparisons with NaN are false, so an event without a time neither warns nor becomes the
        // time to compare with. After 10, 8 and 9 there is one warning, for 8, because 9 is
        // compared with 8.
        if (time < last_) {
            char line[160];
            std::snprintf(line, sizeof line, "WARNING: event# %8d out of time order: %20.8f", row,
                          time);
            jyv::error(line);
        }
        if (!std::isnan(time)) last_ = time;
    }

private:
    double last_ = -1;
};

/// What both detectors do with their events.
struct Run {
    int unit, attitudeUnit;
    bool isFixed;
    morquet::DetectorType detector;
    // How many of the converter's pixels make one pixel of the sky columns, along each axis. It
    // stays 1 for the CCD cameras; the gas imager passes det_scale.
    double binFactor = 1;
    // Also the position in the table: converted + 1 is the row that comes next.
    int converted = 0;

    bool hasSky() const { return attitudeUnit > 0; }

    /// Calls convert(event) for each event, which gives its place on the detector, or nothing where
    /// it shall have none in the sky.
    template <typename Convert>
    void convertEvents(SkyProjection& sky, Convert convert, int* status) {
        EventTable table(unit, detector);
        OrderCheck order;
        // Each round starts at the first row that hasn't been converted yet. Rows are written
        // before the next batch is read.
        while (*status == 0) {
            int done = 0;
            for (Event& event : table.read(converted + 1, status)) {
                order.see(event.time, converted + 1);
                // The conversion is needed even without an attitude, because it sets PI as well;
                // just the sky columns are then left alone.
                const std::optional<Pixel> place = convert(event);
                if (hasSky())
                    setSky(event, place ? sky.place(event.time, *place, status) : std::nullopt);
                // The event at which the projection fails is not counted, so done covers just the
                // finished events before it.
                if (*status) break;
                ++done;
                ++converted;
            }
            // An empty batch is the end of the table. Without this the loop would go on forever,
            // as status is still 0.
            if (done == 0) break;
            table.write(done, status);
        }
    }

    void setSky(Event& event, std::optional<Pixel> place) const {
        // Pixel (1, 1) marks events without a place in the sky, so it is set before anything can
        // return.
        event.row.sky_x = event.row.sky_y = 1;
        if (!place) return;
        // The place comes in unbinned pixels. With a binFactor of 2 and a first pixel of 1, place
        // 200.5 becomes 100.25 and lies in pixel 101.
        event.row.sky_x =
            pixelNumber(place->x / binFactor, transform_.det_x_pix1, aspect_.sky_x_size);
        event.row.sky_y =
            pixelNumber(place->y / binFactor, transform_.det_y_pix1, aspect_.sky_y_size);
    }

    void report(const PointingStatistics& statistics) const;
};

std::string numbersBehind(const std::string& text, std::initializer_list<double> values) {
    std::string line = text;
    for (const double value : values) {
        // The largest double has 309 digits before the point; with blank, sign, point and 8
        // decimals that makes 320 characters, so nothing is cut off.
        char number[400];
        std::snprintf(number, sizeof number, " %14.8f", value);
        line += number;
    }
    return line;
}

// Takes the pointing from aspect_, not from the statistics, so storeMeanPointing has to come
// first.
void Run::report(const PointingStatistics& statistics) const {
    const AspectBlock& aspect = aspect_;
    const auto& [mean, sigma, covariance, meanRoll, rollSigma, lastRoll, isFormed] = statistics;
    const std::string pointing =
        numbersBehind(" Binned RA/DEC/ROLL (degs) : ",
                      {aspect.bin_mean_ra, aspect.bin_mean_dec, aspect.bin_mean_roll});
    const auto echo = [](std::initializer_list<std::string> lines) {
        for (const std::string& line : lines) jyv::echo(line);
    };
    // A fixed attitude has no offsets to average, so just the pointing is shown. Without an
    // attitude, the number of events is all there is to tell.
    if (hasSky() && isFixed)
        echo({" ", pointing});
    else if (hasSky())
        echo({" ", " MEAN ASPECT AND OFFSET FOR FILE EVENTS:", " ",
              numbersBehind(" Binned RA/DEC offset means (pix) : ", {mean.x, mean.y}),
              numbersBehind(" Binned RA/DEC offset sigma (pix) : ", {sigma.x, sigma.y}), " ",
              pointing,
              numbersBehind(" Binned RA/DEC/ROLL (sigma): ",
                            {aspect.ra_sigma, aspect.dec_sigma, aspect.roll_sigma})});
    char count[20];
    std::snprintf(count, sizeof count, "%10d", converted);
    echo({" ", " Number of EVENT records processed  = " + std::string(count)});
}

/// Converts gas-imager positions and rise times.
class GasImager {
public:
    GasImager(bool setsDetector, bool checksField)
        : setsDetector_(setsDetector), checksField_(checksField) {}

    // The raw place becomes millimetres, is corrected with the maps, turned, and counted in
    // unbinned pixels again. The result stays unbinned; the division by det_scale follows where a
    // column is filled, here and in Run::setSky.
    std::optional<Pixel> operator()(Event& event) const {
        EventRow& row = event.row;
        const int channels = operation_mode_.pha_channels;
        const Pixel linear = linearPlace(row);
        // The place in map pixels, which is linear / scale + centre. With scale 0.25 and centre
        // 128, 1 mm lies at (1 + 32) / 0.25 = 132.
        const Pixel onMap = {
            (linear.x + geometry_.centre.x * geometry_.scale.x) / geometry_.scale.x,
            (linear.y + geometry_.centre.y * geometry_.scale.y) / geometry_.scale.y};
        // Counted from 1 and held inside the map, since correction uses them as indices.
        const int x = truncated(onMap.x, 1, mapSize), y = truncated(onMap.y, 1, mapSize);
        const Pixel turned = geometry_.turned(linear + correction(linear, x, y));
        const Pixel place = {turned.x / geometry_.scale.x + geometry_.centre.x,
                             turned.y / geometry_.scale.y + geometry_.centre.y};
        // False without an attitude; the detector columns and the rise-time channel then keep what
        // was read.
        if (setsDetector_) {
            row.det_x = pixelNumber(place.x / transform_.det_scale, transform_.det_x_pix1, mapSize);
            row.det_y = pixelNumber(place.y / transform_.det_scale, transform_.det_y_pix1, mapSize);
            row.rti = riseTimeChannel(row.rise_time, onMap);
        }
        // A copy held to the valid channels; the row's own pha is not changed.
        const int pha = within(row.pha, 0, channels - 1);
        const auto detX = static_cast<float>(place.x), detY = static_cast<float>(place.y);
        row.pi = kzh_pi_(&pha, &x, &y, &event.time, &detX, &detY);
        // Outside the field of view just the sky place is withheld. The detector columns and PI
        // are already set and will be written.
        return checksField_ && isOutside(place - geometry_.centre) ? std::nullopt
                                                                   : std::optional(place);
    }

private:
    /// In mm.
    static Pixel linearPlace(const EventRow& row) {
        // The random part spreads events over their raw pixel, so that binning leaves no pattern.
        // det_scale then stretches the raw range to 256: with 64 raw bins it is 4, and raw pixel
        // 10 with a draw of 0.5 gives 42.
        const float u =
            (static_cast<float>(within(row.ele_x, 0, 255)) + uniform()) * transform_.det_scale;
        const float v =
            (static_cast<float>(within(row.ele_y, 0, 255)) + uniform()) * transform_.det_scale;
        const auto& [xa, xb, xc, ya, yb, yc] = cal_.pos_coef;
        return {xa + xb * u + xc * v, ya + yb * u + yc * v};
    }

    /// The maps' correction, spread over the step to the neighbour that is farther outside.
    static Pixel correction(Pixel linear, int x, int y) {
        // Indices from 0. At the map's edge the neighbour is the pixel itself: x = 256 gives index
        // 255 again, the step is 0, and there is no dither.
        const int besideX = within(linear.x < 0 ? x - 1 : x + 1, 1, mapSize) - 1,
                  besideY = within(linear.y < 0 ? y - 1 : y + 1, 1, mapSize) - 1;
        const float errorX = cal_.x_err_map[y - 1][x - 1], errorY = cal_.y_err_map[y - 1][x - 1];
        constexpr float spread = 4;
        // A step of 0.1 and a draw of 0.25 give 0.1 * 4 * 0.25 = 0.1. A draw of 0.5 adds nothing.
        const auto dither = [&](float step) {
            return std::abs(step) * spread * (0.5F - uniform());
        };
        // Drawn before the y dither; the order decides which random number each axis gets.
        const float ditherX = dither(cal_.x_err_map[y - 1][besideX] - errorX);
        return {errorX + ditherX, errorY + dither(cal_.y_err_map[besideY][x - 1] - errorY)};
    }

    // With at most one rti channel there is no correction for the place, and the rise time itself
    // is returned, held to its bins. Otherwise the corrected value is held to the rti channels.
    static int riseTimeChannel(int riseTime, Pixel onMap) {
        const int rise = within(riseTime, 0, operation_mode_.rise_bins - 1);
        if (transform_.rti_channels <= 1) return rise;
        const auto x = static_cast<float>(onMap.x), y = static_cast<float>(onMap.y);
        return within(rt2rti_(&x, &y, &rise), 0, transform_.rti_channels - 1);
    }

    bool isOutside(Pixel offset) const {
        return offset.x * offset.x + offset.y * offset.y > squaredRadius_;
    }

    Geometry geometry_;
    // The product of the half widths in unbinned pixels. A field of 50 by 50 mm at 0.25 mm per
    // pixel gives 2500 / 0.25 / 0.25 / 4 = 10000, a radius of 100 pixels. geometry_ has to stay
    // declared before this, as members are initialised in that order.
    double squaredRadius_ =
        transform_.fov_x_mm * transform_.fov_y_mm / geometry_.scale.x / geometry_.scale.y / 4;
    bool setsDetector_, checksField_;
};

/// Converts CCD positions.
class Ccds {
public:
    explicit Ccds(bool setsDetector) : setsDetector_(setsDetector) {}

    std::optional<Pixel> operator()(Event& event) const {
        EventRow& row = event.row;
        const int channels = operation_mode_.pha_channels;
        const Pixel place = detectorPlace(row);
        if (setsDetector_) {
            constexpr int last = 1280;
            row.det_x = pixelNumber(place.x, transform_.det_x_pix1, last);
            row.det_y = pixelNumber(place.y, transform_.det_y_pix1, last);
        }
        // In data mode 1 PI is not computed, and the row keeps the value it was read with.
        if (operation_mode_.data_mode != 1) {
            const int pha = within(row.pha, 0, channels - 1);
            row.pi = wqj_pi_(&pha, &row.ele_x, &row.ele_y, &row.ccd_id, nullptr, &event.time);
        }
        return place;
    }

private:
    Pixel detectorPlace(const EventRow& row) const {
        float x = 0, y = 0;
        four_chip_image_(&row.ele_x, &row.ele_y, &row.ccd_id, &x, &y);
        // Scatters the event around its pixel, by the difference of a draw from 0.5. An unknown
        // CCD starts from (0, 0) and goes through the same steps.
        x = (x + 0.5F - uniform()) * transform_.det_scale;
        y = (y + 0.5F - uniform()) * transform_.det_scale;
        // Turns about the centre and not about the origin. Without rotation and with the centre at
        // (640, 640), (700, 600) has the offset (60, -40); with y reversed it lands at (700, 680).
        return geometry_.centre + geometry_.turned(Pixel{x, y} - geometry_.centre);
    }

    Geometry geometry_;
    bool setsDetector_;
};

/// The gas imager's geometry becomes that of its binned pixels.
void describeBinnedDetector(const PointingStatistics& statistics) {
    const float bin = transform_.det_scale;
    // Both are found before anything is rescaled, as Geometry reads transform_ and the statistics
    // belong to unbinned pixels.
    const Pixel axis = Geometry().opticalAxis(), skyAxis = morquet::meanSkyPlace(statistics, axis);
    // Lengths in pixels shrink by the factor by which the scales below grow, so sizes in mm stay:
    // with bin 4, 256 pixels of 0.25 mm become 64 of 1 mm.
    for (float* const length : {&transform_.det_x_siz, &transform_.det_y_siz, &transform_.det_x_cen,
                                &transform_.det_y_cen})
        *length /= bin;
    for (float* const scale :
         {&transform_.det_x_scl, &transform_.det_y_scl, &aspect_.sky_x_scale, &aspect_.sky_y_scale})
        *scale *= bin;
    telescope_.opt_axis_det_x = static_cast<float>(axis.x / bin);
    telescope_.opt_axis_det_y = static_cast<float>(axis.y / bin);
    telescope_.opt_axis_sky_x = static_cast<float>(skyAxis.x / bin);
    telescope_.opt_axis_sky_y = static_cast<float>(skyAxis.y / bin);
    // Taken again from transform_, because describeSky stored the unbinned values.
    aspect_.sky_x_size = truncated(transform_.det_x_siz);
    aspect_.sky_y_size = truncated(transform_.det_y_siz);
    aspect_.sky_x_ref_pix = transform_.det_x_cen;
    aspect_.sky_y_ref_pix = transform_.det_y_cen;
}

// CCD places aren't binned, so the sizes and scales from describeSky stay valid and just the axis
// is stored, now in pixels.
void describeCcdAxis(const PointingStatistics& statistics) {
    const Pixel axis = Geometry().opticalAxis(), skyAxis = morquet::meanSkyPlace(statistics, axis);
    telescope_.opt_axis_det_x = static_cast<float>(axis.x);
    telescope_.opt_axis_det_y = static_cast<float>(axis.y);
    telescope_.opt_axis_sky_x = static_cast<float>(skyAxis.x);
    telescope_.opt_axis_sky_y = static_cast<float>(skyAxis.y);
}

void report(const std::exception& error) { jyv::error(error.what()); }

}  // namespace

int rt2rti_(const float* map_x, const float* map_y, const int* rise) {
    // A rise time of 0 stays 0 wherever the event lies.
    if (*rise == 0) return 0;
    const float x = *map_x + 0.5F, y = *map_y + 0.5F;
    // Each has a neighbour in the map.
    const auto cell = [](float place, float size) {
        // The cell ends at index 255 at most, because map[j] and map[j][i] are read as well.
        const int last = std::min(truncated(size - 1), mapSize - 1);
        return within(truncated(place, 1, last), 1, last);
    };
    const int i = cell(x, transform_.det_x_siz), j = cell(y, transform_.det_y_siz);
    // The place between the cell's corners. Map place 10.75 gives x = 11.25, i = 11 and right =
    // 0.25, so index 10 weighs 0.75 and index 11 weighs 0.25. Beyond the held cells this leaves 0
    // to 1, and the map is continued in a straight line.
    const float right = x - static_cast<float>(i), up = y - static_cast<float>(j);
    const auto& map = cal_.rt_map;
    const float mapped = map[j - 1][i - 1] * (1 - right) * (1 - up) +
                         map[j - 1][i] * right * (1 - up) + map[j][i - 1] * (1 - right) * up +
                         map[j][i] * right * up;
    // The mapped value is subtracted, so a place where the map is higher gives a lower channel for
    // the same rise time.
    return truncated(cal_.rti_offset - mapped +
                     (static_cast<float>(*rise) * cal_.rt_bin_factor + cal_.rt_lower_disc));
}

void four_chip_image_(const int* raw_x, const int* raw_y, const int* chip, float* image_x,
                      float* image_y) {
    *image_x = *image_y = 0;
    // The number is an index into the four sets of coefficients, so it is checked first; the
    // outputs are already 0 by then.
    if (*chip < 0 || *chip > 3) return;
    const auto& [xa, xb, xc, ya, yb, yc] = transform_.coe[*chip];
    const auto x = static_cast<float>(*raw_x), y = static_cast<float>(*raw_y);
    *image_x = xa + xb * x + xc * y;
    *image_y = ya + yb * x + yc * y;
}

void kzh_ele2det_(const int* unit, const int* att_unit, int* fixed_aspect, const int* fov_check,
                  const int* verbose, int* status) {
    *status = 0;
    // Has to be set before the run, since the converter, the binning of the sky columns and the
    // final description use it. 64 raw bins give 4.
    transform_.det_scale = 256.F / static_cast<float>(operation_mode_.raw_bins);
    describeSky();
    // Written back, so the caller sees it, too.
    if (*att_unit < 1) *fixed_aspect = 1;
    // Runs under guarded, so that a Failure ends as a status and a message and doesn't leave
    // through the C interface.
    const auto convert = [&] {
        if (operation_mode_.data_mode != 1 && operation_mode_.data_mode != 2)
            throw morquet::Failure(1, "Error: data mode not supported");
        resetScaling(*unit, status);
        SkyProjection sky(*att_unit, *fixed_aspect != 0,
                          {misalignment_.gas_off_x, misalignment_.gas_off_y},
                          "Error: EULER2VMQ: phi/psi inconsistency");
        Run run{*unit, *att_unit, *fixed_aspect != 0, morquet::gasImager, transform_.det_scale};
        run.convertEvents(sky, GasImager(run.hasSky(), *fov_check != 0), status);
        const PointingStatistics statistics = sky.statistics();
        morquet::storeMeanPointing(statistics);
        // Changes transform_ to binned pixels, so it has to wait until the events and the mean
        // place are done.
        describeBinnedDetector(statistics);
        if (*verbose) run.report(statistics);
    };
    cfaces::guarded(status, convert, report);
}

void wqj_ele2det_(const int* unit, const int* att_unit, int* fixed_aspect, const int* verbose,
                  int* status) {
    *status = 0;
    describeSky();
    if (*att_unit < 1) *fixed_aspect = 1;
    const auto convert = [&] {
        if (operation_mode_.data_mode < 1 || operation_mode_.data_mode > 3)
            throw morquet::Failure(1, "ERROR: WQJ_ELE2DET: non-imaging data mode!");
        resetScaling(*unit, status);
        SkyProjection sky(*att_unit, *fixed_aspect != 0,
                          {misalignment_.ccd_off_x, misalignment_.ccd_off_y},
                          "ERROR: EULER2VMQ: phi/psi inconsistency");
        // binFactor keeps its default of 1, as CCD places are used unbinned.
        Run run{*unit, *att_unit, *fixed_aspect != 0, morquet::ccdCamera};
        run.convertEvents(sky, Ccds(run.hasSky()), status);
        const PointingStatistics statistics = sky.statistics();
        morquet::storeMeanPointing(statistics);
        // Where no mean was formed, the last roll takes its place. This has to follow
        // storeMeanPointing to have the last word.
        if (!statistics.isFormed) aspect_.mean_roll = static_cast<float>(statistics.lastRoll);
        describeCcdAxis(statistics);
        if (*verbose) run.report(statistics);
    };
    cfaces::guarded(status, convert, report);
}
