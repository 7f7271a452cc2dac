/*
 * Records in an event table's header what the converted columns mean and how they were made.
 * writeResultKeywords writes the pointing and aberration if the route reaches the highest system,
 * then walks the route and describes the columns of each system that has coordinates, and finally
 * adds the history. The helpers write through Keywords objects, each with its own CFITSIO status:
 * after a failure the later writes of that object do nothing, and the error shows only when check
 * is called. A group of writes therefore has to end in a check.
 */
#include "resultkeywords.h"

#include "columnplan.h"
#include "eventconversion.h"
#include "fitscalls/fitscalls.h"
#include "libqorlog_1.0/report.h"

using qorlog::fail;
using qorlog::logInfo;

namespace tavrend {
namespace {

/// Replaces keywords of a header, through CFITSIO until the first failure.
class Keywords {
public:
    // Only the handle is kept and nothing here closes it, so the file must stay open for as long
    // as this object is used.
    explicit Keywords(qorfits::FilePtr file) : fits_(qorfits::cfitsio(file)) {}

    void logical(const std::string& key, bool value, const std::string& comment) {
        fits_update_key_log(fits_, key.c_str(), value, comment.c_str(), &status_);
    }
    void whole(const std::string& key, long long value, const std::string& comment) {
        fits_update_key_lng(fits_, key.c_str(), value, comment.c_str(), &status_);
    }
    void text(const std::string& key, const std::string& value, const std::string& comment) {
        fits_update_key_str(fits_, key.c_str(), value.c_str(), comment.c_str(), &status_);
    }
    /// An angle or a place, where an exponent would leave too few digits behind the point.
    void place(const std::string& key, double value, const std::string& comment) {
        // Fixed notation with six digits behind the point, so 83.6330833 becomes 83.633083.
        fits_update_key_fixdbl(fits_, key.c_str(), value, decimals, comment.c_str(), &status_);
    }
    /// A small number, of which only an exponent keeps the digits.
    void scale(const std::string& key, double value, const std::string& comment) {
        // 0.00013666667 becomes 1.366667E-04 here, while place would leave 0.000137 of it.
        fits_update_key_dbl(fits_, key.c_str(), value, decimals, comment.c_str(), &status_);
    }
    void addEquinox() { fitscalls::addEquinox(fits_, &status_); }
    void history(const std::string& text) { fits_write_history(fits_, text.c_str(), &status_); }
    void check(const std::string& message) const {
        // Returns quietly if all writes so far went well. Otherwise the caller's message gets
        // CFITSIO's short text for the first failure.
        if (status_ == 0) return;
        char reason[FLEN_STATUS] = "";
        fits_get_errstatus(status_, reason);
        fail(message + " (" + reason + ")");
    }

private:
    // For an angle in degrees the last of six decimals is 0.0036 arcseconds.
    static constexpr int decimals = 6;
    fitsfile* fits_;
    // Handed to every call and never reset. CFITSIO routines return at once when it is already
    // above 0, which keeps the first error for check.
    int status_ = 0;
};

void writePointing(qorfits::FilePtr events, const Params& par, const EarlierCorrection& earlier) {
    // A correction counts whether this run or an earlier one asked for it: with annaber NO now but
    // a wanted earlier annual correction, ABERRAT is still written as true.
    const bool annual = par.annual.isWanted || earlier.annual.isWanted;
    const bool orbital = par.orbital.isWanted || earlier.orbital.isWanted;
    Keywords keys(events);
    // Some may be missing, but must not stay as an earlier run left them.
    const auto writeIfTrue = [&](const char* key, bool value, const char* comment) {
        if (value || qorfits::keywordExists(events, key)) keys.logical(key, value, comment);
    };
    keys.place("RA_NOM", par.ra, "R. A. of nominal aspect point");
    keys.place("DEC_NOM", par.dec, "Dec. of nominal aspect point");
    keys.logical("ABERRAT", annual, "Was an aberration correction applied to sky coords.?");
    writeIfTrue("ABERORB", orbital, "Was an orbital aberration correction applied to sky coords.?");
    keys.logical("FOLOWSUN", par.followsun || earlier.followsun,
                 "Was the Sun position recalculated for each event?");
    // An inversion means something only together with its correction, so isInverted alone doesn't
    // make the keyword true.
    writeIfTrue("INVABERR", annual && (par.annual.isInverted || earlier.annual.isInverted),
                "Was the aberration correction inverted?");
    writeIfTrue("INVOABER", orbital && (par.orbital.isInverted || earlier.orbital.isInverted),
                "Was the orbital aberration correction inverted?");
    keys.check("Could not update aspecting keywords in the event extension header.");
}

/// One axis of a system, as its column's keywords tell it.
struct Axis {
    std::string column;
    int first, last;
    // center is the reference pixel, value the coordinate at that pixel, and scale the step from
    // one pixel to the next.
    double center, value, scale;
    std::string type, unit;
};

// number is the column's number as text and ends each keyword: column 5 gets TLMIN5, TCRPX5 and so
// on.
void writeAxis(Keywords& keys, const std::string& number, const Axis& axis) {
    const std::string& column = axis.column;
    keys.whole("TLMIN" + number, axis.first, "Minimum value for " + column + " column");
    keys.whole("TLMAX" + number, axis.last, "Maximum value for " + column + " column");
    keys.place("TCRPX" + number, axis.center, column + " image ref. pixel");
    keys.place("TCRVL" + number, axis.value,
               column + " image ref. pixel coord. (" + axis.unit + ")");
    keys.scale("TCDLT" + number, axis.scale, column + " image scale (" + axis.unit + "/pixel)");
    keys.text("TCTYP" + number, axis.type, column + " coordinate type");
    keys.text("TCUNI" + number, axis.unit, column + " units");
    // Checking after each axis lets the message name the column. For the first axis it also
    // reports a failure among the sky keywords that describeSystem wrote before through the same
    // object.
    keys.check("Cannot update coordinate keywords for " + column + " column.");
}

struct ColumnNumbers {
    std::string x, y;
};

// The suffix is part of the looked-up name, because a float column has a number of its own and
// needs its own set of keywords.
ColumnNumbers findColumns(qorfits::FilePtr events, const COORDDEF& system,
                          const std::string& suffix) {
    return {std::to_string(qorfits::name2Num(events, system.x_column + suffix)),
            std::to_string(qorfits::name2Num(events, system.y_column + suffix))};
}

void describeSystem(qorfits::FilePtr events, const Params& par, const TELDEF2& teldef, int number,
                    const std::string& suffix) {
    const COORDDEF& system = teldef.systems[number];
    const ColumnNumbers columns = findColumns(events, system, suffix);
    // Outside the sky the coordinates are linear, with the value 0 at the center and the system's
    // name plus X or Y as the type. The sky system replaces some of this below.
    Axis x{system.x_column + suffix, system.first_x,    system.last_x, system.x_center, 0,
           system.x_scale,           system.name + "X", system.unit};
    Axis y{system.y_column + suffix, system.first_y,    system.last_y, system.y_center, 0,
           system.y_scale,           system.name + "Y", system.unit};
    Keywords keys(events);
    if (number == teldef.sky_coordsys) {
        x.value = par.ra;
        y.value = par.dec;
        // Right ascension grows towards the left of an image with north up, against the direction
        // of x.
        x.scale = -x.scale;
        x.type = "RA---TAN";
        y.type = "DEC--TAN";
        // The last step of the chain is the one into the sky, and its alignment says how the roll
        // is counted.
        const ALIGN& align = teldef.steps.back().skyatt.align;
        // With a roll_sign of -1, a roll of 30 and a roll_offset of 90 this gives -120.
        const double roll = align.roll_sign * (par.roll + align.roll_offset);
        // A negative sign times a sum of 0 gives -0.0, which compares equal to 0 and is replaced
        // here by a plain 0. The rotation belongs to the pair of axes and is stored under the
        // number of the y column.
        keys.place("TCROT" + columns.y, roll == 0 ? 0 : roll, "Sky coordinate roll (deg)");
        // By default it is 0 for an image that is centred on the celestial pole.
        keys.place("LONP" + columns.y, 180, "Native longitude of the celestial pole (deg)");
        keys.addEquinox();
    }
    writeAxis(keys, columns.x, x);
    writeAxis(keys, columns.y, y);
}

std::string columnPair(const COORDDEF& system, const std::string& suffix) {
    return system.x_column + suffix + " " + system.y_column + suffix;
}

// CFITSIO sets the flag when it could get only local time, so UTC is added just when the flag is
// 0.
std::string now() {
    char date[FLEN_VALUE] = "";
    int isLocal = 0, status = 0;
    fits_get_system_time(date, &isLocal, &status);
    return date + std::string(isLocal ? "" : " UTC");
}

std::string describeStart(const Params& par, const TELDEF2& teldef, const Route& route) {
    // A start without coordinates has no column pair to name. The step that leads up from it knows
    // the segment column that was read instead.
    if (!hasCoordinates(teldef, route.start))
        return "using input pixel column " + teldef.steps[route.start].rawtodet.segment_column;
    return "using input coordinate columns " +
           columnPair(teldef.systems[route.start], par.startwithfloat ? par.floatcolsuffix : "");
}

std::string describeAttitudes(const TELDEF2& teldef, const Route& route,
                              const AttitudeChoice& attitudes) {
    if (!attitudes.isNeeded) return "and no attitude files.";
    std::string text = "and attitude file(s)";
    // The index of a source is that of its step, which is also the index of the step's lower
    // system, as stepName expects. Steps without a file are passed over.
    for (size_t i = 0; i < attitudes.sources.size(); ++i)
        if (attitudes.sources[i].file)
            text += " " + attitudes.sources[i].name + " (" +
                    stepName(teldef, route, static_cast<int>(i)) + ")";
    return text;
}

}  // namespace

void writeResultKeywords(qorfits::FilePtr events, const Params& par, const TELDEF2& teldef,
                         const Route& route, const AttitudeChoice& attitudes, bool usesOrbit) {
    logInfo(2) << "Updating aspecting and coordinate keywords and history in header." << std::endl;
    // On a way that doesn't lead to the sky nobody has looked at the pointing.
    const bool reachesHighest = route.stop == std::ssize(teldef.steps);
    if (reachesHighest && attitudes.isNeeded && !par.attfile.empty())
        writePointing(events, par, attitudes.earlier);
    std::string written;
    const int direction = route.way() == coordchain::Way::up ? 1 : -1;
    // The index moves before it is used, so the start is left out and the stop is included: 0 to 2
    // describes 1 and 2, and 2 to 0 describes 1 and 0. The columns that were only read keep their
    // keywords.
    for (int number = route.start; number != route.stop;) {
        number += direction;
        if (!hasCoordinates(teldef, number)) continue;
        std::vector<std::string> suffixes{""};
        // Exact values stand in a second pair of columns, which is described like the first but
        // under the suffixed names.
        if (writesExact(par, teldef, number)) suffixes.push_back(par.floatcolsuffix);
        for (const std::string& suffix : suffixes) {
            describeSystem(events, par, teldef, number, suffix);
            written += columnPair(teldef.systems[number], suffix) + " ";
        }
    }
    Keywords keys(events);
    // written ends in a blank after each pair, so two systems may give "The DETX DETY X Y
    // columns". CFITSIO spreads a text that is too long for one HISTORY record over several.
    keys.history("The " + written + "columns");
    keys.history("were updated by tavrend on " + now());
    keys.history(describeStart(par, teldef, route));
    keys.history("and using TelDef file " + teldef.filename);
    keys.history(describeAttitudes(teldef, route, attitudes));
    keys.history(usesOrbit ? "and orbit file " + par.orbfile : "and no orbit file.");
    keys.check("Error writing HISTORY keywords to event header.");
}

}  // namespace tavrend
