#include "eventfile.h"

#include <algorithm>
#include <cstdio>
#include <ctime>
#include <filesystem>
#include <utility>
#include <vector>

#include "simulation/failure.h"
#include "simulation/textlines.h"

using simulation::Failure;
using simulation::formatted;

namespace tarnelc {
namespace {

constexpr int decimals = 6;

s_obs withUpperCase(s_obs observation) {
    for (std::string* name : {&observation.mission, &observation.instrume, &observation.filter})
        simulation::upcase_string(*name);
    return observation;
}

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
    Header(fitsfile* file, int* status) : file_(file), status_(status) {}

    Header& text(const char* key, const std::string& value, const char* comment) {
        fits_write_key_str(file_, key, value.c_str(), comment, status_);
        return *this;
    }
    Header& whole(const char* key, double value, const char* comment) {
        fits_write_key_lng(file_, key, static_cast<long long>(value), comment, status_);
        return *this;
    }
    // In fixed notation, the first and last.
    Header& single(const char* key, double value, const char* comment) {
        fits_write_key_fixflt(file_, key, static_cast<float>(value), decimals, comment, status_);
        return *this;
    }
    Header& exponential(const char* key, double value, const char* comment) {
        fits_write_key_flt(file_, key, static_cast<float>(value), decimals, comment, status_);
        return *this;
    }
    Header& real(const char* key, double value, const char* comment) {
        fits_write_key_fixdbl(file_, key, value, decimals, comment, status_);
        return *this;
    }
    Header& comment(const char* key, const char* text) {
        fits_modify_comment(file_, key, text, status_);
        return *this;
    }

private:
    fitsfile* file_;
    int* status_;
};

}  // namespace

std::string eventFileName(const std::string& outfile) {
    if (outfile.find_first_not_of(' ') >= std::min<std::size_t>(outfile.size(), 3)) return "";
    const std::string extension = ".fits";
    std::filesystem::path path(outfile);
    std::string name = path.filename();
    for (std::size_t at = 0; (at = name.find(extension, at)) != name.npos;)
        name.erase(at, extension.size());
    return path.replace_filename(name + extension);
}

EventFile::Dates EventFile::datesOf(double exposure) {
    const std::time_t now = std::time(nullptr);
    constexpr double secondsPerDay = 86400;
    const double mjd = 40587 + static_cast<double>(now) / secondsPerDay;
    const long day = static_cast<long>(mjd);
    return {dateText(now), dateText(now + static_cast<std::time_t>(exposure)), day,
            static_cast<float>(mjd - static_cast<double>(day))};
}

EventFile::EventFile(const std::string& outfile, bool clobber, const std::string& version,
                     const s_obs& observation, const s_mdb& mdb, const ChannelLimits& channels,
                     bool debug)
    : observation_(withUpperCase(observation)),
      origin_("TARNel " + version),
      dates_(datesOf(observation.exposure)) {
    std::puts("\nInitializing output FITS file...");
    create(outfile, clobber);
    if (debug) {
        std::printf("Check output filenames:\n  base = %s\n  outfile = %s\n", outfile.c_str(),
                    name_.c_str());
        std::printf(
            "Formatting current date:\n  Exposure start date  = %s\n  Exposure end date    = "
            "%s\n  File creation date   = %s\n",
            dates_.start.c_str(), dates_.end.c_str(), dates_.start.c_str());
    }
    writePrimary();
    insertEvents(mdb, channels);
    std::puts("...done.\n");
}

EventFile::~EventFile() {
    int status = 0;
    if (file_) fits_close_file(file_, &status);
}

void EventFile::create(const std::string& outfile, bool clobber) {
    const bool mayReplace = clobber || outfile.starts_with('!');
    const std::string name = eventFileName(outfile.substr(outfile.starts_with('!')));
    if (!name.empty() && (mayReplace || !std::filesystem::exists(name)) &&
        createAt((mayReplace ? "!" : "") + name))
        return;
    constexpr int mostNumbered = 98;
    for (int number = 0; number <= mostNumbered; ++number) {
        const std::string other =
            number == 0 ? std::string("sim_output.fits") : formatted("sim_output%02d.fits", number);
        if (!std::filesystem::exists(other) && createAt(other)) return;
    }
    throw Failure(status_, formatted("Failure on photon event file open statement\nCFITSIO status: "
                                     "%d\n",
                                     status_));
}

/// Throws std::runtime_error for a file that the run has read.
bool EventFile::createAt(const std::string& name) {
    draft_.reset();
    draft_ = std::make_unique<zwutils::OutputDraft>(name);
    name_ = draft_->name();
    status_ = 0;
    return fits_create_diskfile(&file_, draft_->path().c_str(), &status_) == 0;
}

void EventFile::check(const char* step) {
    if (status_ == 0) return;
    fits_report_error(stderr, status_);
    throw Failure(status_, std::string(step) + ": \n");
}

void EventFile::writePrimary() {
    fits_create_img(file_, BYTE_IMG, 0, nullptr, &status_);
    Header(file_, &status_)
        .text("ORIGIN", origin_, " ")
        .text("DATE", dates_.start, "Date and time of creation")
        .text("CREATOR", origin_, "Name of code that generated this file")
        .text("TELESCOP", observation_.mission, "Name of the Mission ***  ")
        .text("INSTRUME", observation_.instrume, "Name of the instrument ***  ")
        .text("FILTER", observation_.filter, "Filter")
        .text("DATE-OBS", dates_.start, "UT date and time of observation start")
        .text("DATE-END", dates_.end, "UT date and time of observation end")
        .text("DATAMODE", "STANDARD", "Datamode all set to STANDARD ***  ")
        .text("OBS_MODE", "POINTING", "Pointing or Slew ***  ");
    fits_write_chksum(file_, &status_);
    check("Create fits output file");
}

void EventFile::insertEvents(const s_mdb& mdb, const ChannelLimits& channels) {
    const char* names[] = {"TIME", "X   ", "Y   ", "PI  ", "PILEUP"};
    const char* formats[] = {"1D", "1J", "1J", "1J", "1I"};
    const char* units[] = {"s      ", "       ", "       ", "       ", "       "};
    fits_insert_btbl(file_, 0, std::size(names), const_cast<char**>(names),
                     const_cast<char**>(formats), const_cast<char**>(units), "EVENTS", 0, &status_);
    check("Create binary table");
    const SkyDirection& pointing = observation_.pointing;
    Header header(file_, &status_);
    header.text("HDUCLASS", "OGIP", "format conforms to OGIP standard")
        .text("HDUCLAS1", "EVENTS", "Photon event file (OGIP memo OGIP-92-007)")
        .text("CREATOR", origin_, "Name of code that generated this file")
        .text("TELESCOP", observation_.mission, "Name of the Mission ***  ")
        .text("INSTRUME", observation_.instrume, "Name of the instrument ***  ")
        .text("FILTER", observation_.filter, "Filter")
        .text("DATAMODE", "STANDARD", "Datamode all set to STANDARD ***  ")
        .text("OBS_MODE", "POINTING", "Pointing or Slew ***  ");
    if (observation_.instrume == "DQV" || observation_.instrume == "QV")
        header.text("QV-MODE", observation_.instmode, "QV mode");
    header.text("RADECSYS", "FK5", "Celestial coord system")
        .whole("EQUINOX", 2000, "Equinox of celestial coord system")
        .whole("MJDREFI", static_cast<double>(dates_.mjdDay), "MJD reference day")
        .single("MJDREFF", dates_.mjdFraction, "MJD reference fraction of day")
        .text("TIMESYS", "TT", "Fundamental time system: Terrestrial Time")
        .text("TIMEUNIT", "s", "Unit for TSTART, TSTOP, TIMEZERO, TELPASE")
        .text("TIMEREF", "LOCAL", "spatial reference frame")
        .text("TASSIGN", "SATELLITE", "location of time assignment")
        .single("TIMEZERO", 0, "Offset for TIME column")
        .real("TSTART", 0, "Start time ***")
        .real("TSTOP", observation_.exposure, "Stop Time ***")
        .single("RA_NOM", pointing.ra, "Nominal Right Ascension (deg)")
        .single("DEC_NOM", pointing.dec, "Nominal Declination (deg)")
        .single("PA_NOM", observation_.roll, "Nominal ROLL (deg CCW North)")
        .text("DATE", dates_.start, "Date and time of file creation")
        .text("DATE-OBS", dates_.start, "UT date and time of observation start")
        .text("DATE-END", dates_.end, "UT date and time of observation end")
        .single("EXPOSURE", observation_.exposure, "Simulated exposure time")
        .comment("NAXIS2", "Number of events")
        .comment("TFORM1", "data format of field: 8-byte DOUBLE")
        .comment("TTYPE1", "Time of event arrival")
        .comment("TUNIT1", "physical unit of field");
    check("Column 1 TIME");
    header.text("TCTYP2", "RA---TAN", "Coord type: RA tangent plane projection")
        .text("TCUNI2", "deg", "Units for RA tanget plane projection")
        .single("TCRPX2", mdb.crpxx_sky, "X-axis reference pixel of projected image")
        .single("TCRVL2", pointing.ra, "Sky coord (deg) at X-axis ref pixel")
        .exponential("TCROT2", 0, "Rotation angle (degrees)")
        .whole("TLMIN2", mdb.xmin_sky, "Minimum legal image X axis value")
        .whole("TLMAX2", mdb.xmax_sky, "Maximum legal image X axis value")
        .exponential("TCDLT2", mdb.cdltx_sky, "X increment (deg/pixel) at ref pixel")
        .comment("TFORM2", "data format of field: 4-byte INTEGER")
        .comment("TTYPE2", "Sky X")
        .comment("TUNIT2", "physical unit of field");
    check("Column 2 X");
    header.text("TCTYP3", "DEC--TAN", "Coord type: Dec tangent plane projection")
        .text("TCUNI3", "deg", "Units for Dec tangent plane projection")
        .single("TCRPX3", mdb.crpxy_sky, "Y-axis reference pixel of projected image")
        .single("TCRVL3", pointing.dec, "Sky coord (deg) at Y-axis ref pixel")
        .exponential("TCDLT3", mdb.cdlty_sky, "Y increment (deg/pixel) at ref pixel")
        .exponential("TCROT3", 0, "Rotation angle (degrees)")
        .whole("TLMIN3", mdb.ymin_sky, "Minimum legal image Y axis value")
        .whole("TLMAX3", mdb.ymax_sky, "Maximum legal image Y axis value")
        .comment("TFORM3", "data format of field: 4-byte INTEGER")
        .comment("TTYPE3", "Sky Y")
        .comment("TUNIT3", "physical unit of field");
    check("Column 3 Y");
    header.whole("TLMIN4", static_cast<double>(channels.first), "Minimum legal PI channel value")
        .whole("TLMAX4", static_cast<double>(channels.last), "Maximum legal PI channel value")
        .comment("TTYPE4", "Pulse invariant event energy")
        .comment("TFORM4", "data format of field: 4-byte INTEGER")
        .comment("TUNIT4", "physical unit of field");
    check("Column 4 PI");
    header.whole("TLMIN5", 0, "Minimum legal pileup flag value")
        .whole("TLMAX5", 1, "Maximum legal pileup flag value")
        .comment("TTYPE5", "Pileup flag")
        .comment("TUNIT5", "physical unit of field");
    check("Column 5 PileUp Flag");
}

void EventFile::append(std::span<const Event> events) {
    if (events.empty()) return;
    if (rows_ == 0) firstTime_ = events.front().time;
    lastTime_ = events.back().time;
    long most = 0;  // rows that CFITSIO keeps in memory, so that five columns go out together
    fits_get_rowsize(file_, &most, &status_);
    while (!events.empty() && status_ == 0) {
        const auto block = events.first(std::min(events.size(), static_cast<std::size_t>(most)));
        const long count = static_cast<long>(block.size());
        std::vector<double> times;
        std::vector<int> numbers[4];
        for (const Event& event : block) {
            times.push_back(event.time);
            const int values[] = {event.sky.x, event.sky.y, event.channel, event.isPiledUp};
            for (int i = 0; i < 4; ++i) numbers[i].push_back(values[i]);
        }
        fits_write_col_dbl(file_, 1, rows_ + 1, 1, count, times.data(), &status_);
        for (int i = 0; i < 4; ++i)
            fits_write_col_int(file_, i + 2, rows_ + 1, 1, count, numbers[i].data(), &status_);
        rows_ += count;
        events = events.subspan(block.size());
    }
    check("Write events");
}

void EventFile::write_gti() {
    if (rows_ < 1) {
        std::puts("No events to use, skipping GTI population.");
        return;
    }
    const char *names[] = {"START", "STOP"}, *formats[] = {"1D", "1D"}, *units[] = {"s", "s"};
    fits_insert_btbl(file_, 0, 2, const_cast<char**>(names), const_cast<char**>(formats),
                     const_cast<char**>(units), "GTI", 0, &status_);
    Header(file_, &status_)
        .comment("TTYPE1", "label for field 1")
        .comment("TTYPE2", "label for field 2")
        .text("HDUCLASS", "OGIP", "File conforms to OGIP/VZOD conventions")
        .text("HDUCLAS1", "GTI", "File contains Good Time Intervals")
        .text("TELESCOP", observation_.mission, "Name of the Mission  ***")
        .text("INSTRUME", observation_.instrume, "Name of the instrument  ***")
        .text("FILTER", observation_.filter, "Filter")
        .text("DATE-OBS", dates_.start, "UT date and time of observation start")
        .text("DATE-END", dates_.end, "UT date and time of observation end")
        .text("DATAMODE", "STANDARD", "Datamode all set to STANDARD")
        .text("OBJECT", "SIMULATION", "Name of the Object ***")
        .text("OBS_MODE", "POINTING", "Pointing or Slew")
        .text("CREATOR", origin_, "Name of code that generated this file")
        .whole("MJDREFI", static_cast<double>(dates_.mjdDay), "MJD integer SC clock start")
        .real("MJDREFF", dates_.mjdFraction, "MJD fraction SC clock start")
        .text("TIMESYS", "TT", "fundamental time system: Terrestial Time")
        .text("TIMEUNIT", "s", "unit for TSTART, TSTOP, TIMEZERO, TELPASE")
        .text("TIMEREF", "LOCAL", "spatial reference frame")
        .text("TASSIGN", "SATELLITE", "location of time assignment")
        .real("TIMEZERO", 0, "Offset for the TIME column ***")
        .real("TSTART", 0, "Start time ***")
        .real("TSTOP", observation_.exposure, "Stop Time ***")
        .text("DATE", dates_.start, "file creation date (YYYY-MM-DDThh:mm:ss UT)");
    fits_write_col_dbl(file_, 1, 1, 1, 1, &firstTime_, &status_);
    fits_write_col_dbl(file_, 2, 1, 1, 1, &lastTime_, &status_);
}

void EventFile::write_checksums() {
    int count = 0;
    fits_get_num_hdus(file_, &count, &status_);
    for (int number = 1; number <= count; ++number) {
        fits_movabs_hdu(file_, number, nullptr, &status_);
        fits_write_chksum(file_, &status_);
    }
}

void EventFile::finish() {
    write_gti();
    write_checksums();
    zwutils::closeWritten(std::exchange(file_, nullptr), &status_);
    check("End state");
    draft_->finish();
}

}  // namespace tarnelc
