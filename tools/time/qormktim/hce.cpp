/*
 * Gives the clock's temperature at a time from the two samples around the reading position.
 * Opening creates the reader, each search moves it forwards, and closing destroys it, so searches
 * are valid only between the two.
 */
#include "hce.h"

#include <cmath>
#include <stdexcept>

#include "debugmessage.h"
#include "libqorfits_1.0/openfile.h"

using qorlog::fail;
using qormktim::debugMessage;

void hce::openHCE(const std::string& file, const std::string& extension,
                  const std::string& timeColumn, const std::string& temperatureColumn, HCE& hce) {
    const qorfits::OpenFile table(file, extension);
    hce.samples =
        std::make_unique<clockfiles::ClockTemperature>(table, timeColumn, temperatureColumn);
    if (hce.samples->sampleCount() == 0)
        fail("no clock temperature in " + file + "[" + extension + "]");
}

double hce::searchHCE(HCE& hce, double time) {
    if (!hce.samples)
        fail<std::logic_error>("cannot search for TEMPERATURE; HCE structure not set up");
    hce.samples->advanceTo(time);
    const auto& previous = hce.samples->previous();
    const auto& current = hce.samples->current();
    // A time behind the last sample is no error: it's logged and still gets a temperature.
    if (time > current.time)
        debugMessage("HK GPS S_TIME (", time, ") larger than last HK HCE S_TIME (", current.time,
                     ")");
    // The comparison is strict so that a tie goes to the later sample: between 10 and 20, time 15
    // gives 5 > 5, which is false.
    const bool isPreviousNearer = std::abs(current.time - time) > std::abs(time - previous.time);
    return isPreviousNearer ? previous.temperature : current.temperature;
}

void hce::closeHCE(HCE& hce) { hce.samples.reset(); }
