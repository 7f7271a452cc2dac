/*
 * Writes the times in which LEDs were on or pulsed as good-time tables, one extension for each
 * LED. create_gti_file comes first and makes all extensions without rows; writeGti then finds one
 * by name and fills in its keywords and rows. Both build that name from the kind and the LED
 * number, so they must be given the same kind for the same file. Coarse tables get a row for each
 * period, fine ones a row for each pulse within the periods.
 */
#include "gtifiles.h"

#include <algorithm>

#include "libqorlog_1.0/report.h"
#include "outputcolumns/outputcolumns.h"
#include "qormission.h"

using outputcolumns::addColumns;
using qorlog::logInfo;

namespace zdqtime {
namespace {

// LED 2 gives GTIZDQCSON2 in a coarse file and GTIZDQFNON2 in a fine one.
std::string extensionName(GtiKind kind, int led) {
    return (kind == GtiKind::coarse ? "GTIZDQCSON" : "GTIZDQFNON") + std::to_string(led);
}

void add_gti_extension(qorfits::FilePtr file, const std::string& name, GtiKind kind,
                       qorfits::FilePtr housekeeping) {
    qorfits::addEmptyTbl(file, name);
    qorfits::writeKeyValStr(file, "TELESCOP", qormission::getTELESCOPString(),
                            "Telescope mission name");
    addColumns(file, {{"START", "1D", "Start interval time", "s"},
                      {"STOP", "1D", "Stop interval time", "s"}});
    if (kind == GtiKind::coarse)
        addColumns(file, {{"PLSLEN", "1D", "ZDQ pulse length", "s"},
                          {"PLSSPC", "1D", "ZDQ pulse spacing", "s"}});
    // Copied before DETNAM and HDUCLAS1 are written, so that the values set here prevail over
    // those of the housekeeping.
    qormission::keyword::copyAllKeywords(housekeeping, file, qormission::keyword::events);
    qorfits::writeKeyValStr(file, "DETNAM", "PIXEL", "Detector subsystem");
    qorfits::writeKeyValStr(file, "HDUCLAS1", "GTI", "Extension contains Good Time Intervals");
}

void writeCoarseRows(qorfits::FilePtr file, const std::vector<OnPeriod>& periods) {
    // The columns are bound to the members of this one object, so each period has to be copied
    // into it before its row is written. Binding to the loop variable would not work.
    OnPeriod period;
    qorfits::Router row(file);
    row.connectScalar(qorfits::writeOnly, "START", period.start);
    row.connectScalar(qorfits::writeOnly, "STOP", period.stop);
    row.connectScalar(qorfits::writeOnly, "PLSLEN", period.settings.length);
    row.connectScalar(qorfits::writeOnly, "PLSSPC", period.settings.spacing);
    for (const OnPeriod& next : periods) {
        period = next;
        qorfits::writeRow(file);
        qorfits::nextRow(file);
    }
}

void writeFineRows(qorfits::FilePtr file, const std::vector<OnPeriod>& periods) {
    double start = 0, stop = 0;
    qorfits::Router row(file);
    row.connectScalar(qorfits::writeOnly, "START", start);
    row.connectScalar(qorfits::writeOnly, "STOP", stop);
    for (const OnPeriod& period : periods) {
        const PulseTrain& pulses = period.pulses;
        for (long long pulse = 0; pulse < pulses.count; ++pulse) {
            // Computed from the pulse number instead of adding up spacings, so rounding errors
            // don't grow along a long train. With start 100, spacing 0.5 and length 0.1, pulse 3
            // lasts from 101.5 to 101.6.
            start = pulses.start + pulse * pulses.spacing;
            stop = start + pulses.length;
            qorfits::writeRow(file);
            qorfits::nextRow(file);
        }
    }
}

/// The setting of the first period, negative when another one differs.
double commonSetting(const std::vector<OnPeriod>& periods, double PulseSettings::* setting) {
    // Lengths of 0.01 and 0.01 give 0.01, while 0.01 and 0.02 give -0.01. Zero means that there
    // was no period.
    if (periods.empty()) return 0;
    const double first = periods[0].settings.*setting;
    const bool isCommon = std::ranges::all_of(
        periods, [&](const OnPeriod& period) { return period.settings.*setting == first; });
    return isCommon ? first : -first;
}

// The extremes are searched for, so the periods needn't be in order. Without periods both times
// are 0, and the dates are those of mission time 0.
void writeTimeKeys(qorfits::FilePtr file, const std::vector<OnPeriod>& periods,
                   Calendar& calendar) {
    double start = 0, stop = 0;
    if (!periods.empty()) {
        start = std::ranges::min(periods, {}, &OnPeriod::start).start;
        stop = std::ranges::max(periods, {}, &OnPeriod::stop).stop;
    }
    const auto date = [&](double time) {
        return qortime::calcDateObs(time, calendar.epoch, calendar.leapSeconds);
    };
    qorfits::writeKeyValDbl(file, "TSTART", start, "Start time");
    qorfits::writeKeyValDbl(file, "TSTOP", stop, "Stop time");
    qorfits::writeKeyValStr(file, "DATE-OBS", date(start), "Start Date");
    qorfits::writeKeyValStr(file, "DATE-END", date(stop), "Stop Date");
}

// An active LED 2 gives ZDQON2, ON and 2; an inactive one ZDQOFF, OFF and NONE.
void writeLedKeys(qorfits::FilePtr file, int led, bool wasActive) {
    const std::string number = std::to_string(led);
    qorfits::writeKeyValStr(file, "DATAMODE", wasActive ? "ZDQON" + number : "ZDQOFF",
                            "Data acquisition mode");
    qorfits::writeKeyValStr(file, "ZDQONOFF", wasActive ? "ON" : "OFF",
                            "If ZDQ is ON OFF or UNKNOWN");
    qorfits::writeKeyValStr(file, "ZDQTYPE", wasActive ? number : "NONE",
                            "Which ZDQ is or else NONE");
}

}  // namespace

void create_gti_file(const std::string& name, GtiKind kind, qorfits::FilePtr housekeeping,
                     qorfits::FilePtr& file) {
    qorfits::create(name, "", &file);
    for (int led = 1; led <= ledCount; ++led)
        add_gti_extension(file, extensionName(kind, led), kind, housekeeping);
    logInfo(2) << "Created output GTI file: " << qorfits::fileName(file) << std::endl;
}

// The move has to come first, since all keywords and rows go to the current extension. A fine
// table also takes TSTART and TSTOP from the periods, not from its first and last pulse.
void writeGti(const Par& par, GtiKind kind, int led, const std::vector<OnPeriod>& periods,
              Calendar& calendar, qorfits::FilePtr file) {
    qorfits::move(file, extensionName(kind, led));
    writeTimeKeys(file, periods, calendar);
    writeLedKeys(file, led, !periods.empty());
    if (kind == GtiKind::coarse) {
        const std::string key = "LED" + std::to_string(led);
        qorfits::writeKeyValDbl(file, key + "LEN", commonSetting(periods, &PulseSettings::length),
                                "Pulse length [s]");
        qorfits::writeKeyValDbl(file, key + "SPC", commonSetting(periods, &PulseSettings::spacing),
                                "Pulse spacing [s]");
        writeCoarseRows(file, periods);
    } else {
        // The key appears only if the afterglow is taken into account.
        if (par.afterglow)
            qorfits::writeKeyValDbl(file, "DTDECAY", par.afterglowTime, "ZDQ afterglow time");
        writeFineRows(file, periods);
    }
}

}  // namespace zdqtime
