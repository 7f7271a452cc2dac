/// Turns each event's pulse height into an energy and its channel.

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <memory>

#include "drifttable.h"
#include "eventbank/eventbank.h"
#include "libqwt/fitshelpers.h"
#include "modulework/modulework.h"
#include "pranzel.h"
#include "text/text.h"
#include "zandrok.h"
#include "zhv_gain/pulseheight.h"

using eventbank::Key;
using modulework::enter;
using modulework::FileName;
using modulework::formatted;
using modulework::Setting;

const char ZHVphaToPI_version[] = "version 1.7";

namespace {

const char* const name = "ZHVphaToPI";
// The limits are inclusive: both numbers can be put out as channels.
constexpr double lowestChannel = -16384, highestChannel = 32767;

struct Parameters {
    FileName gainfile, driftfile{"none"};
    zhvgain::Spread spread;
    double gainTrim = 1;
};
Parameters par;

// The table keeps addresses of members of par, so par has to stay the same object. New defaults
// are assigned into it, as the startup does.
const std::vector<Setting> settings{
    {"gainfile", "GAINFILE", "gain file name", &par.gainfile},
    {"driftfile", "DRIFTFILE", "gain history file name", &par.driftfile},
    {"rand_seed", "RAND_SEED", "random number seed", &par.spread.seed},
    {"rand_skip", "RAND_SKIP", "random number skip count", &par.spread.skipped, "%.0f"},
    {"gain_trim", "GAIN_TRIM", "gain trimming factor", &par.gainTrim, "%.6f"}};

struct Run {
    // The pointer is given back with free, not delete, and that deleter must go with it whenever
    // the gains are replaced.
    zhvgain::Gains gains{nullptr, std::free};
    zhvpi::DriftTable drift;
    Key<double> time{"ZHV:TIME"};
    Key<int> pixel{"ZHV:PIXEL"}, pulseHeight{"ZHV:PHA"}, channel{"ZHV:PI"};
    Key<double> uncorrected{"ZHV:UPI"}, energy{"ZHV:EPI"};
};
std::unique_ptr<Run> run;

void start() {
    modulework::showSettings(name, settings);
    std::puts("");
    run = std::make_unique<Run>();
    run->gains = zhvgain::readGains(par.gainfile.text);
    // Without a file the default table stays, which multiplies by 1 but still refuses pixels
    // outside its range.
    if (!text::isNone(par.driftfile.text)) run->drift = zhvpi::DriftTable(par.driftfile.text);
    par.spread.start(name);
}

void beginRun() {
    fitsfile* const output = eventbank::outputFile();
    // A run without an output file is no failure here: the events are still converted, just no
    // history or keyword is written.
    if (!output) return;
    eventbank::writeHistory(
        name, ZHVphaToPI_version,
        {"  gainfile='" + par.gainfile.text + "'", "  driftfile='" + par.driftfile.text + "'",
         formatted("  rand_seed=%d", par.spread.seed),
         formatted("  rand_skip=%.0f", par.spread.skipped),
         formatted("  gain_trim=%.6f", par.gainTrim)});
    int status = 0;
    zjfits_del_write_key_fixdbl(output, "PI_ESCAL", run->gains->pi_escal, 4,
                                "energy scale of PI [eV/chan]", &status);
    modulework::check(status, "zjfits_del_write_key_fixdbl('PI_ESCAL')");
}

/// A value that is no number gets the lowest channel.
int channelOf(double energy) {
    // Rounds down, also below zero: at 0.5 eV a channel, 10.2 eV gives 20 and -0.1 eV gives -1,
    // not 0.
    const double channel = std::floor(energy / run->gains->pi_escal);
    // The comparison is false for NaN, so NaN takes the last branch and never reaches the
    // conversion to int, which would be undefined for it. An infinite energy ends at one of the
    // two limits.
    return channel > lowestChannel ? std::min(channel, highestChannel) : lowestChannel;
}

void convertEvent() {
    const double time = run->time.get();
    const int pixel = run->pixel.get(), pulseHeight = run->pulseHeight.get();
    const zhv_gain* const gain = zhv_gain_param_get(run->gains.get(), pixel, time, nullptr);
    if (!gain) throw modulework::ReportedFailure();
    // A time or pixel without a drift factor ends the conversion here, before any of the three
    // results is put.
    const double factor = run->drift.factor(pixel, time);
    const double uncorrected = par.gainTrim * zhvgain::evaluate(*gain, par.spread(pulseHeight));
    const double energy = uncorrected * factor;
    run->channel.put(channelOf(energy));
    // This energy contains the trim factor but not the drift. The channel and ZHV:EPI contain
    // both.
    run->uncorrected.put(uncorrected);
    run->energy.put(energy);
}

void finish() {
    // Nothing is told if the start never got as far as making a run.
    if (!run) return;
    run.reset();
    // The generator's own count takes the place of the skip count that was set, so the parameter
    // no longer holds the user's value after this.
    par.spread.skipped = norv_drndtsn_gen();
    std::printf("%s: number of Random number generated = %.0f\n", name, par.spread.skipped);
}

}  // namespace

void ZHVphaToPI_startup(int* status) {
    par = {};
    *status = 0;
}
void ZHVphaToPI_com(int* status) {
    // The status is an input here, zero on entry choosing the menu, and must be read before enter
    // gets the same pointer for its result.
    const bool isMenu = *status == 0;
    enter(name, status, [&] { modulework::readSettings(name, settings, isMenu); });
}
void ZHVphaToPI_init(int* status) { enter(name, status, start); }
void ZHVphaToPI_his(int* status) { *status = 0; }
void ZHVphaToPI_bgnrun(int* status) { enter(name, status, beginRun); }
void ZHVphaToPI_ana(int, int, int* status) { enter(name, status, convertEvent); }
void ZHVphaToPI_endrun(int* status) { *status = 0; }
void ZHVphaToPI_exit(int* status) { enter(name, status, finish); }
