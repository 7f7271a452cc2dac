/*
 * Puts the descriptive keywords into the headers of the event file: one set for the primary HDU,
 * one for EVENTS and one for GTI. The constructor fixes what they share, such as the names in
 * capitals, the dates and the reference day, so that the three agree. Each describe method writes
 * to the HDU that is current and must come after its creation. The keywords pass through a small
 * chaining writer with one status, so the first error stops the rest and the caller needs to check
 * only once.
 */
#include "eventkeywords.h"

#include <cstdio>

#include "arithmetic/day.h"
#include "text/text.h"

namespace tarnelc {
namespace {

// UTC, without a mark for the zone: 0 gives 1970-01-01T00:00:00. These 19 characters and the final
// null fit the buffer.
std::string dateText(std::time_t time) {
    char text[32];
    std::tm fields{};
    gmtime_r(&time, &fields);
    std::strftime(text, sizeof text, "%Y-%m-%dT%H:%M:%S", &fields);
    return text;
}

/// Adds keywords to a header, one after the other.
class Header {
public:
    // Holds just two pointers. A copy therefore writes to the same header and status, which lets
    // the functions below take it by value.
    Header(fitsfile* file, int* status) : file_(file), status_(status) {}

    Header& text(const char* key, const std::string& value, const char* comment) {
        fits_write_key_str(file_, key, value.c_str(), comment, status_);
        return *this;
    }
    // The cast cuts off a fraction: 5.9 becomes 5, and -5.9 becomes -5.
    Header& whole(const char* key, double value, const char* comment) {
        fits_write_key_lng(file_, key, static_cast<long long>(value), comment, status_);
        return *this;
    }
    // Fixed notation in double precision: an exposure of 1000.5 is written as 1000.500000.
    Header& real(const char* key, double value, const char* comment) {
        fits_write_key_fixdbl(file_, key, value, decimals, comment, status_);
        return *this;
    }
    // In single precision.
    Header& single(const char* key, double value, const char* comment) {
        // A float has about seven digits. Between 256 and 360 its steps are 3e-5, so a right
        // ascension there is kept to about 0.05 arcseconds.
        fits_write_key_fixflt(file_, key, static_cast<float>(value), decimals, comment, status_);
        return *this;
    }
    Header& exponential(const char* key, double value, const char* comment) {
        // Small increments need the exponent: 0.000138889 is written as 1.388889E-04, where six
        // fixed decimals would leave 0.000139.
        fits_write_key_flt(file_, key, static_cast<float>(value), decimals, comment, status_);
        return *this;
    }
    /// Changes the comment of a keyword that is there.
    Header& comment(const char* key, const char* text) {
        // For a keyword that isn't there CFITSIO sets an error, and the calls after it do nothing.
        // So the table must exist, with a unit for each column, before its header is described.
        fits_modify_comment(file_, key, text, status_);
        return *this;
    }

private:
    static constexpr int decimals = 6;
    fitsfile* file_;
    int* status_;
};

// The 2 in each key is the number of the column X in the table that EventFile creates. Together
// the keywords map pixels to the sky: at TCRPX2 the right ascension is that of the pointing, and
// each further pixel is a step of TCDLT2 degrees in the tangent plane. TLMIN2 and TLMAX2 bound the
// values, for programs that bin the events into an image.
void describeX(Header header, const s_mdb& mdb, double ra) {
    header.text("TCTYP2", "RA---TAN", "Coord type: RA tangent plane projection")
        .text("TCUNI2", "deg", "Units for RA tanget plane projection")
        .single("TCRPX2", mdb.crpxx_sky, "X-axis reference pixel of projected image")
        .single("TCRVL2", ra, "Sky coord (deg) at X-axis ref pixel")
        .exponential("TCROT2", 0, "Rotation angle (degrees)")
        .whole("TLMIN2", mdb.xmin_sky, "Minimum legal image X axis value")
        .whole("TLMAX2", mdb.xmax_sky, "Maximum legal image X axis value")
        .exponential("TCDLT2", mdb.cdltx_sky, "X increment (deg/pixel) at ref pixel")
        .comment("TFORM2", "data format of field: 4-byte INTEGER")
        .comment("TTYPE2", "Sky X")
        .comment("TUNIT2", "physical unit of field");
}

// The same for column 3 and the declination. If a column moves in EventFile, the digits here have
// to move with it.
void describeY(Header header, const s_mdb& mdb, double dec) {
    header.text("TCTYP3", "DEC--TAN", "Coord type: Dec tangent plane projection")
        .text("TCUNI3", "deg", "Units for Dec tangent plane projection")
        .single("TCRPX3", mdb.crpxy_sky, "Y-axis reference pixel of projected image")
        .single("TCRVL3", dec, "Sky coord (deg) at Y-axis ref pixel")
        .exponential("TCDLT3", mdb.cdlty_sky, "Y increment (deg/pixel) at ref pixel")
        .exponential("TCROT3", 0, "Rotation angle (degrees)")
        .whole("TLMIN3", mdb.ymin_sky, "Minimum legal image Y axis value")
        .whole("TLMAX3", mdb.ymax_sky, "Maximum legal image Y axis value")
        .comment("TFORM3", "data format of field: 4-byte INTEGER")
        .comment("TTYPE3", "Sky Y")
        .comment("TUNIT3", "physical unit of field");
}

// Columns 4 and 5. The channel limits pass through a double on their way to whole, which leaves
// integers up to 2^53 unchanged.
void describeChannelAndFlag(Header header, const ChannelLimits& channels) {
    header.whole("TLMIN4", static_cast<double>(channels.first), "Minimum legal PI channel value")
        .whole("TLMAX4", static_cast<double>(channels.last), "Maximum legal PI channel value")
        .comment("TTYPE4", "Pulse invariant event energy")
        .comment("TFORM4", "data format of field: 4-byte INTEGER")
        .comment("TUNIT4", "physical unit of field")
        .whole("TLMIN5", 0, "Minimum legal pileup flag value")
        .whole("TLMAX5", 1, "Maximum legal pileup flag value")
        .comment("TTYPE5", "Pileup flag")
        .comment("TUNIT5", "physical unit of field");
}

}  // namespace

// The start also serves as the file's creation date. The end adds whole seconds only: an exposure
// of 1500.7 s ends 1500 s after the start.
EventKeywords::EventKeywords(const s_obs& observation, const std::string& version,
                             std::time_t start)
    : observation_(observation),
      origin_("TARNel " + version),
      start_(dateText(start)),
      end_(dateText(start + static_cast<std::time_t>(observation.exposure))) {
    // Changes the copy, not the caller's observation. describeEvents relies on the capitals when
    // it compares the instrument's name.
    for (std::string* name : {&observation_.mission, &observation_.instrume, &observation_.filter})
        *name = text::upperCase(*name);
    constexpr double mjdOf1970 = 40587;
    // The start as a modified Julian date: 1.5 days after the beginning of 1970 it is 40588.5,
    // which is split into 40588 and 0.5. The day is taken off before the cast to float, because
    // near 40588 the steps of a float are 0.004 days, more than 5 minutes.
    const double mjd = mjdOf1970 + static_cast<double>(start) / day::seconds;
    mjdDay_ = static_cast<long>(mjd);
    mjdFraction_ = static_cast<float>(mjd - static_cast<double>(mjdDay_));
}

void EventKeywords::printDates() const {
    std::printf(
        "Formatting current date:\n  Exposure start date  = %s\n  Exposure end date    = "
        "%s\n  File creation date   = %s\n",
        start_.c_str(), end_.c_str(), start_.c_str());
}

void EventKeywords::describePrimary(fitsfile* file, int* status) const {
    Header(file, status)
        .text("ORIGIN", origin_, " ")
        .text("DATE", start_, "Date and time of creation")
        .text("CREATOR", origin_, "Name of code that generated this file")
        .text("TELESCOP", observation_.mission, "Name of the Mission ***  ")
        .text("INSTRUME", observation_.instrume, "Name of the instrument ***  ")
        .text("FILTER", observation_.filter, "Filter")
        .text("DATE-OBS", start_, "UT date and time of observation start")
        .text("DATE-END", end_, "UT date and time of observation end")
        .text("DATAMODE", "STANDARD", "Datamode all set to STANDARD ***  ")
        .text("OBS_MODE", "POINTING", "Pointing or Slew ***  ");
}

void EventKeywords::describeEvents(fitsfile* file, const s_mdb& mdb, const ChannelLimits& channels,
                                   int* status) const {
    const auto& [ra, dec] = observation_.pointing;
    Header header(file, status);
    header.text("HDUCLASS", "OGIP", "format conforms to OGIP standard")
        .text("HDUCLAS1", "EVENTS", "Photon event file (OGIP memo OGIP-92-007)")
        .text("CREATOR", origin_, "Name of code that generated this file")
        .text("TELESCOP", observation_.mission, "Name of the Mission ***  ")
        .text("INSTRUME", observation_.instrume, "Name of the instrument ***  ")
        .text("FILTER", observation_.filter, "Filter")
        .text("DATAMODE", "STANDARD", "Datamode all set to STANDARD ***  ")
        .text("OBS_MODE", "POINTING", "Pointing or Slew ***  ");
    // This optional keyword sits in the middle of the header, which is why the chain is
    // interrupted here and the writer has a name.
    if (observation_.instrume == "DQV" || observation_.instrume == "QV")
        header.text("QV-MODE", observation_.instmode, "QV mode");
    // Event times are seconds after MJDREFI + MJDREFF and run from TSTART, 0, to TSTOP, the
    // exposure. Six decimals of a day give MJDREFF steps of 0.09 s.
    header.text("RADECSYS", "FK5", "Celestrial coord system")
        .whole("EQUINOX", 2000, "Equinox of celestial coord system")
        .whole("MJDREFI", static_cast<double>(mjdDay_), "MJD reference day")
        .single("MJDREFF", mjdFraction_, "MJD reference fraction of day")
        .text("TIMESYS", "TT", "Fundamental time system: Terrestrial Time")
        .text("TIMEUNIT", "s", "Unit for TSTART, TSTOP, TIMEZERO, TELPASE")
        .text("TIMEREF", "LOCAL", "spatial reference frame")
        .text("TASSIGN", "SATELLITE", "location of time assignment")
        .single("TIMEZERO", 0, "Offset for TIME column")
        .real("TSTART", 0, "Start time ***")
        .real("TSTOP", observation_.exposure, "Stop Time ***")
        .single("RA_NOM", ra, "Nominal Right Ascension (deg)")
        .single("DEC_NOM", dec, "Nominal Declination (deg)")
        .single("PA_NOM", observation_.roll, "Nominal ROLL (deg CCW North)")
        .text("DATE", start_, "Date and time of file creation")
        .text("DATE-OBS", start_, "UT date and time of observation start")
        .text("DATE-END", end_, "UT date and time of observation end")
        .single("EXPOSURE", observation_.exposure, "Simulated exposure time")
        .comment("NAXIS2", "Number of events")
        .comment("TFORM1", "data format of field: 8-byte DOUBLE")
        .comment("TTYPE1", "Time of event arrival")
        .comment("TUNIT1", "physical unit of field");
    describeX(header, mdb, ra);
    describeY(header, mdb, dec);
    describeChannelAndFlag(header, channels);
}

void EventKeywords::describeGti(fitsfile* file, int* status) const {
    // The time keywords repeat those of EVENTS, so that the interval from 0 to the exposure
    // applies to the event times. MJDREFF is written by real here and by single there, but from
    // the same float and with the same decimals, so the digits agree.
    Header(file, status)
        .comment("TTYPE1", "label for field 1")
        .comment("TTYPE2", "label for field 2")
        .text("HDUCLASS", "OGIP", "File conforms to OGIP/VZOD conventions")
        .text("HDUCLAS1", "GTI", "File contains Good Time Intervals")
        .text("TELESCOP", observation_.mission, "Name of the Mission  ***")
        .text("INSTRUME", observation_.instrume, "Name of the instrument  ***")
        .text("FILTER", observation_.filter, "Filter")
        .text("DATE-OBS", start_, "UT date and time of observation start")
        .text("DATE-END", end_, "UT date and time of observation end")
        .text("DATAMODE", "STANDARD", "Datamode all set to STANDARD")
        .text("OBJECT", "SIMULATION", "Name of the Object ***")
        .text("OBS_MODE", "POINTING", "Pointing or Slew")
        .text("CREATOR", origin_, "Name of code that generated this file")
        .whole("MJDREFI", static_cast<double>(mjdDay_), "MJD integer SC clock start")
        .real("MJDREFF", mjdFraction_, "MJD fraction SC clock start")
        .text("TIMESYS", "TT", "fundamental time system: Terrestial Time")
        .text("TIMEUNIT", "s", "unit for TSTART, TSTOP, TIMEZERO, TELPASE")
        .text("TIMEREF", "LOCAL", "spatial reference frame")
        .text("TASSIGN", "SATELLITE", "location of time assignment")
        .real("TIMEZERO", 0, "Offset for the TIME column ***")
        .real("TSTART", 0, "Start time ***")
        .real("TSTOP", observation_.exposure, "Stop Time ***")
        .text("DATE", start_, "file creation date (YYYY-MM-DDThh:mm:ss UT)");
}

}  // namespace tarnelc
