/*
 * Fills the output tables that initialize prepared and logs what goes into them. writeStreams
 * walks through time in steps, lets EOBmotion and invVONK work out each sample and hands it to one
 * StreamWriter per camera. moveEvents walks through a unit's event table and replaces the RAW
 * positions there. Both take the motion at a row's absolute time, so cameras and events see the
 * same motion if they get the same model. Both also draw from the process's one random generator,
 * so the order in which they are called affects the numbers.
 */
#include "rows.h"

#include <cmath>
#include <memory>

#include "libqorfits_1.0/readtable.h"
#include "libqorlog_1.0/report.h"
#include "libqormission/vonkio.h"

using qorlog::logRow;

namespace vonksim {

namespace {

/// The rows of one camera.
class StreamWriter {
public:
    explicit StreamWriter(qorfits::FilePtr stream)
        : stream_(stream), router_(row_.connectColumns(stream_, qorfits::writeOnly)) {
        qorfits::firstRow(stream_);
    }

    void write(double time, Vector reading) {
        constexpr int none = qormission::vonkio::noPosition;
        // One coordinate out of range makes both raw columns null, while X and Y still keep the
        // reading. The check also has to come before the casts, as a NaN or a huge value can't be
        // converted to int.
        const bool isSeen = isInRange(reading);
        row_.TIME = time;
        row_.X_RAW = isSeen ? static_cast<int>(reading.x) : none;
        row_.Y_RAW = isSeen ? static_cast<int>(reading.y) : none;
        row_.X = reading.x;
        row_.Y = reading.y;
        qorfits::writeRow(stream_);
        qorfits::nextRow(stream_);
    }

private:
    qorfits::FilePtr stream_;
    qormission::vonkio::UnitDataRow row_;
    // Tied to the fields of row_, so row_ must be declared, and thereby constructed, before it.
    std::unique_ptr<qorfits::Router> router_;
};

void logSample(double time, const Motion& motion, const CameraSample& sample) {
    logRow() << "EOBmotion: time=" << time << ", delta_x=" << motion.shift.x
             << ", delta_y=" << motion.shift.y << ", gamma=" << motion.twist << '\n';
    logRow() << "invVONK:   time=" << time << ", X1=" << sample.vonk1.x << ", Y1=" << sample.vonk1.y
             << ", X2=" << sample.vonk2.x << ", Y2=" << sample.vonk2.y
             << ", tnull1=" << !isInRange(sample.vonk1) << ", tnull2=" << !isInRange(sample.vonk2)
             << '\n';
}

/// A row of an event table.
struct EventRow {
    double time = 0;
    Pixel act{}, raw{};
    // Both RAW columns share rawNull, so an event has a whole position or none.
    char timeNull = 0, actxNull = 0, actyNull = 0, rawNull = 0;

    void connect(qorfits::Router& router) {
        router.connectScalar(qorfits::readOnly, "TIME", time, &timeNull);
        router.connectScalar(qorfits::readOnly, "ACTX", act.x, &actxNull);
        router.connectScalar(qorfits::readOnly, "ACTY", act.y, &actyNull);
        router.connectScalar(qorfits::writeOnly, "RAWX", raw.x, &rawNull);
        router.connectScalar(qorfits::writeOnly, "RAWY", raw.y, &rawNull);
    }
    bool isComplete() const { return !timeNull && !actxNull && !actyNull && std::isfinite(time); }
};

}  // namespace

void writeStreams(const Run& run, double interval, const Cameras& cameras,
                  const MotionModel& model) {
    StreamWriter vonk1(run.cameras[0].stream), vonk2(run.cameras[1].stream);
    const double start = std::trunc(run.tstart);
    double previous = 0;
    // Ends after the first step that is at or past tstop + interval. With a start of 100, a stop
    // of 102 and an interval of 1, the steps are at 100, 101, 102 and 103, which makes 20 rows.
    for (long long step = 0; previous < run.tstop + interval; ++step) {
        // Multiplied rather than summed up, so that rounding errors don't pile up over a long run.
        const double stepTime = start + step * interval;
        // The cameras take five samples in a row, then pause.
        for (int i = 0; i < 5; ++i) {
            // With an interval of 1 the samples are 0.203125 s apart, the last one 0.8125 s after
            // the step.
            const double time = stepTime + i * 13 * interval / 64;
            const Motion motion = EOBmotion(model, time);
            const CameraSample sample = invVONK(cameras, motion, time);
            logSample(time, motion, sample);
            vonk1.write(time, sample.vonk1);
            vonk2.write(time, sample.vonk2);
        }
        previous = stepTime;
    }
}

void moveEvents(const Unit& unit, const Detector& detector, const MotionModel& model) {
    EventRow event;
    qorfits::Router router(unit.events);
    event.connect(router);
    // Run's constructor sets the names, so the last character is 1 or 2.
    const char number = unit.name.back();
    qorfits::forEachRow(unit.events, [&] {
        // Also for incomplete events, so that they don't change the random numbers of the others.
        const auto raw = processEvent(detector, EOBmotion(model, event.time), event.act);
        // processEvent gives nothing for an event beside the detector; such a row becomes null
        // just like an incomplete one.
        event.rawNull = !raw || !event.isComplete();
        if (!event.rawNull) event.raw = *raw;
        logRow() << "processEvent: l_timeh" << number << "=" << event.time << ", l_actxh" << number
                 << "=" << event.act.x << ", l_actyh" << number << "=" << event.act.y << ", l_rawxh"
                 << number << "=" << event.raw.x << ", l_rawyh" << number << "=" << event.raw.y
                 << ", tnull=" << int{event.rawNull} << '\n';
        qorfits::writeRow(unit.events);
    });
}

}  // namespace vonksim
