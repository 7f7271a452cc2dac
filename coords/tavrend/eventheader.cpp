/*
 * Reads from the event table's header what the conversion needs besides the rows: window offsets,
 * properties of MULTISEG steps, names, pointing and dates. readMultisegment joins the first two
 * and puts fixed property values straight into an event's cells. The functions for dates build on
 * one another, from MJDREF to the start of the observation. Some missing keywords have a
 * substitute, such as an offset of 0; for the others the run fails with a message that names them.
 */
#include "eventheader.h"

#include "arithmetic/day.h"
#include "coordchain/definitionfile.h"
#include "fitscalls/times.h"
#include "libqorlog_1.0/report.h"
#include "text/text.h"

using qorlog::fail;
using qorlog::logInfo;

namespace tavrend {
namespace {

long long readOffset(const EventTable& events, const std::string& key, const char* axis) {
    if (qorfits::keywordExists(events, key)) return qorfits::getKeyValLLong(events, key);
    logInfo(2) << "Windowing " << axis << "-offset keyword " << key
               << " is missing from the event file; the offset is 0." << std::endl;
    return 0;
}

// Gives no offsets without a keyword stem, a single one for all events when property is negative,
// and otherwise one for each value that the property may have.
WindowOffsets readWindow(const EventTable& events, const std::string& stem, int property,
                         const TRMULTISEG& multiseg, const char* axis, const std::string& step) {
    WindowOffsets window;
    if (text::isNone(stem)) return window;
    if (property < 0) {
        window.offsets = {readOffset(events, stem, axis)};
        logInfo(2) << "Using a uniform windowing " << axis << "-offset = " << window.offsets[0]
                   << " in transformation " << step << "." << std::endl;
        return window;
    }
    const MULTISEGPROPERTY& chooser = multiseg.properties[property];
    window = {property, chooser.min, {}};
    // offsets[0] belongs to chooser.min: with a stem of WIN and values from 2 to 4, the keywords
    // WIN2, WIN3 and WIN4 go to indexes 0 to 2.
    for (long long value = chooser.min; value <= chooser.max; ++value)
        window.offsets.push_back(readOffset(events, stem + std::to_string(value), axis));
    logInfo(2) << "Using multiple windowing " << axis << "-offsets from the " << stem
               << "# keywords depending on the " << chooser.name << " values in transformation "
               << step << "." << std::endl;
    return window;
}

int readProperty(const EventTable& events, const std::string& name, const TELDEF2& teldef) {
    if (!qorfits::keywordExists(events, name))
        fail("Cannot find column or keyword called " + name + " in event extension of " +
             events.input + ".\nThis column/keyword is prescribed in the TelDef file " +
             teldef.filename + ".");
    const long long value = qorfits::getKeyValLLong(events, name);
    // The comparison shows whether the cast lost anything: 4294967301 would turn into 5 and is
    // refused.
    if (value != static_cast<int>(value)) fail("Keyword " + name + " is out of range.");
    return static_cast<int>(value);
}

double readTime(const EventTable& events, const char* key, const std::string& reason) {
    const auto time = fitscalls::readTimeKey(qorfits::cfitsioForKeywords(events), key);
    if (!time)
        fail(std::string("Cannot read necessary ") + key + " keyword(s) from " + events.input +
             ". (" + reason + ")");
    return *time;
}

}  // namespace

std::string readName(const EventTable& events, const std::string& key) {
    return qorfits::keywordExists(events, key) ? qorfits::getKeyValStr(events, key) : "";
}

// The order of keys is their precedence. The names are gathered only for the message in case none
// is there.
double readFirst(const EventTable& events, const std::vector<std::string>& keys) {
    std::string names;
    for (const std::string& key : keys) {
        if (qorfits::keywordExists(events, key)) return qorfits::getKeyValDbl(events, key);
        names += (names.empty() ? "" : " or ") + key;
    }
    fail("Cannot find " + names + " keywords in event file " + events.input + " extension header.");
}

// MJDREF counts in days and must be there. TIMEZERO counts in seconds and may be missing; a value
// of 43200 adds half a day.
double readReferenceDate(const EventTable& events, const std::string& reason) {
    const auto timeZero = fitscalls::readTimeKey(qorfits::cfitsioForKeywords(events), "TIMEZERO");
    return readTime(events, "MJDREF", reason) + timeZero.value_or(0) / day::seconds;
}

// MJD-OBS goes before the sum of reference date and TSTART. With MJDREF = 50814, no TIMEZERO and
// TSTART = 86400, that sum is 50815.
double readObservationDate(const EventTable& events) {
    if (qorfits::keywordExists(events, "MJD-OBS")) return qorfits::getKeyValDbl(events, "MJD-OBS");
    const std::string reason = "aberration=yes followsun=no MJD-OBS=missing";
    return readReferenceDate(events, reason) + readTime(events, "TSTART", reason) / day::seconds;
}

// header.columns and cells.properties grow together, one entry for each property in the
// definition's order, and the column plan relies on their equal length. This has to run before
// planning, which takes the addresses of the cells.
Multisegment readMultisegment(const EventTable& events, const TELDEF2& teldef, const Route& route,
                              int system, SystemCells& cells) {
    const TRMULTISEG& multiseg = teldef.steps[system].multiseg;
    const std::string step = stepName(teldef, route, system);
    Multisegment header{
        readWindow(events, multiseg.x_offset_stem, multiseg.x_window_property, multiseg, "x", step),
        readWindow(events, multiseg.y_offset_stem, multiseg.y_window_property, multiseg, "y", step),
        {}};
    cells.properties.clear();
    for (const MULTISEGPROPERTY& property : multiseg.properties) {
        const bool isColumn = qorfits::haveColumn(events, property.name);
        header.columns.push_back(isColumn ? property.name : "");
        // The 0 for a column is replaced with each row that is read; a keyword's value stays for
        // the whole run.
        cells.properties.push_back(isColumn ? 0 : readProperty(events, property.name, teldef));
        logInfo(2) << step << " MULTISEG property " << property.name << " will be read from a "
                   << (isColumn ? "column" : "keyword") << " in the event file." << std::endl;
    }
    return header;
}

}  // namespace tavrend
