/*
 * Turns the rows of an event table into images and counts in one pass. Each row refills the
 * reader's event, which the painter adds to the sky and detector images, to its pixel's grade
 * counts and to the footprint image, stopping early if the position or pixel is out of range. A
 * footprint is the pixel's outline, turned by the roll and scaled to binned cells. Results are
 * added to what the images hold, and their binning has to be set before.
 */
#include "eventimages.h"

#include <cmath>
#include <numeric>

#include "arithmetic/angles.h"
#include "libqorfits_1.0/readtable.h"
#include "messages.h"

using quicklook::Corners;
using quicklook::EventImages;
using quicklook::EventSource;
using quicklook::GradeCounts;
using quicklook::PixelCorners;

namespace {

constexpr int missing = 999;  ///< in place of an undefined whole number

struct Event {
    double x, y, roll;
    int detx, dety, pixel, low, medium, secondary;
};

/// Binds the event's members.
class EventReader {
public:
    explicit EventReader(qorfits::FilePtr events) : row_(events) {
        // The painter turns the roll from degrees into radians, so it has to arrive in degrees.
        qorfits::convertColumns(events, {"ROLL"}, "deg");
        for (const auto& [column, value] :
             {std::pair{"X", &event.x}, {"Y", &event.y}, {"ROLL", &event.roll}})
            row_.connectScalar(qorfits::readOnly, column, *value);
        for (const auto& [column, value] : {std::pair{"DETX", &event.detx},
                                            {"DETY", &event.dety},
                                            {"PIXEL", &event.pixel},
                                            {"FLAG_LOWRES", &event.low},
                                            {"FLAG_MIDRES", &event.medium},
                                            {"FLAG_SECONDARY", &event.secondary}})
            row_.connectScalar(qorfits::readOnly, column, *value, qorfits::ifNull(missing));
    }
    // Rows are read straight into these members, so the reader has to stay in place while they are
    // bound. Declared before row_, the event is also destroyed after it.
    Event event{};

private:
    qorfits::Router row_;
};

struct Point {
    double x, y;
};

/// Counts the event's grade.
void count(const Event& event, GradeCounts& counts) {
    const bool isSecondary = event.secondary != 0;
    ++counts.total;
    // The grades are tested separately: an event with neither flag adds to the total alone, and a
    // secondary one is noted only under a flagged grade.
    if (event.low) {
        ++counts.low;
        counts.lowSecondary += isSecondary;
    }
    if (event.medium) {
        ++counts.medium;
        counts.mediumSecondary += isSecondary;
    }
}

class Painter {
public:
    Painter(EventSource source, double skyRotation, const PixelCorners& corners,
            EventImages& images)
        : source_(source), skyRotation_(skyRotation), corners_(corners), images_(images) {}

    void add(const Event& event) {
        // The negated form also rejects a position that is NaN. Such an event enters neither the
        // images nor the counts.
        if (!(event.x >= 1 && event.x <= skySide && event.y >= 1 && event.y <= skySide)) return;
        const int x = cellOf(event.x), y = cellOf(event.y);
        if (images_.sky.holds(x, y)) ++images_.sky.at(x, y);
        if (images_.detector.holds(event.detx, event.dety))
            ++images_.detector.at(event.detx, event.dety);
        // This guards the index into the counts; the sky and detector images already have the
        // event.
        if (event.pixel < 0 || event.pixel >= quicklook::pixels) return;
        count(event, images_.counts[event.pixel]);
        if (!quicklook::isDrawn(event.pixel, corners_)) return;
        images_.footprints.addFootprint(
            footprintOf(event), quicklook::footprintArea(images_.binning), images_.footprintRange);
        ++images_.painted;
        images_.paintedLow += event.low != 0;
    }

private:
    static constexpr int skySide = quicklook::skySide;
    static constexpr double skyCentre = (1 + skySide) / 2.0;

    // With binning 4, places from 0.5 up to 4.5 fall into cell 1, and place 5 into cell 2. The
    // cast rounds down here, as add lets only places from 1 on through.
    int cellOf(double place) const { return static_cast<int>(1 + (place - 0.5) / images_.binning); }

    Corners footprintOf(const Event& event) const {
        const Corners& pixel = corners_[event.pixel];
        const double angle = angles::radians(event.roll + skyRotation_), cosine = std::cos(angle),
                     sine = std::sin(angle);
        // An observed event's pixel is turned about its own centre and moved to the event's place.
        // Otherwise it is turned about the origin of the corners' coordinates, and the event's
        // position plays no part.
        const bool isObserved = source_ == EventSource::observed;
        const Point centre = isObserved ? centreOf(pixel) : Point{0, 0};
        const Point place =
            isObserved ? Point{event.x - skyCentre, event.y - skyCentre} : Point{0, 0};
        // With this middle, a corner at sky place p comes out at 0.5 + (p - 0.5) / binning, which
        // agrees with cellOf: for binning 4, place 4 gives 1.375, nearest to cell 1.
        const double binning = images_.binning, middle = (1 + skySide / binning) / 2;
        Corners footprint;
        for (int corner = 0; corner < 4; ++corner) {
            const double dx = pixel.x[corner] - centre.x, dy = pixel.y[corner] - centre.y;
            // A rotation keeps the corners' clockwise order, on which addFootprint relies.
            footprint.x[corner] =
                static_cast<float>((dx * cosine - dy * sine + place.x) / binning + middle);
            footprint.y[corner] =
                static_cast<float>((dx * sine + dy * cosine + place.y) / binning + middle);
        }
        return footprint;
    }
    static Point centreOf(const Corners& pixel) {
        return {std::accumulate(pixel.x.begin(), pixel.x.end(), 0.0) / 4,
                std::accumulate(pixel.y.begin(), pixel.y.end(), 0.0) / 4};
    }

    EventSource source_;
    double skyRotation_;
    // Corners and images are held by reference, so both have to outlive the painter.
    const PixelCorners& corners_;
    EventImages& images_;
};

}  // namespace

GradeCounts& GradeCounts::operator+=(const GradeCounts& other) {
    total += other.total;
    low += other.low;
    lowSecondary += other.lowSecondary;
    medium += other.medium;
    mediumSecondary += other.mediumSecondary;
    return *this;
}

void quicklook::readEvents(qorfits::FilePtr events, EventSource source, double skyRotation,
                           const PixelCorners& corners, EventImages& images) {
    constexpr long long reportedRows = 10000;
    EventReader reader(events);
    Painter painter(source, skyRotation, corners, images);
    qorfits::forEachRow(events, [&] {
        painter.add(reader.event);
        const long long row = qorfits::currentRow(events);
        // Progress is told at rows 1, 10001, 20001 and so on.
        if (row % reportedRows == 1) echo(written("(a,i7)", {"Number of events read : ", row}));
    });
}
