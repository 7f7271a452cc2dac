/*
 * Checks the input files, reads instrument and dates from the event file, and finds the range
 * calibration file. The dates link the last two steps: readObservation stores them, and
 * findRangeFile passes them to the calibration database if the user named no file. Each input that
 * is found is also noted, whichever way its name was obtained, so that outputs can be kept from
 * replacing it.
 */
#include "observation.h"

#include "belvordas/calibrationdatabase.h"
#include "highfits/cards.h"
#include "highfits/checkedfile.h"
#include "libzwutils_2.7/outputs.h"
#include "names.h"
#include "qmb.h"
#include "reports/reports.h"
#include "text/text.h"
#include "vmqmisc/filenames.h"

using reports::Failure;

namespace zqsplitsc {
namespace {

// This word, in upper or lower case, asks for a search in the database instead of naming a file.
bool isFromDatabase(const Params& par) { return text::isEqualNoCase(par.chu123rangefile, "QUIRN"); }

/// No output may replace it.
void checkInput(const std::string& name, const char* what) {
    if (!FileExists(name.c_str()))
        throw Failure().line("Unable to open input %s\n", what).line("'%s' file.\n", name.c_str());
    zwutils::noteInput(name);
}

// Copies the header while the file is open and closes the file at once; later lookups need just
// the copy. It owns that copy, hence no copying of the object, and it borrows the name, which must
// outlive it.
class EventsHeader {
public:
    explicit EventsHeader(const char* name) : name_(name) {
        highfits::ReportedFile file(name);
        highfits::checkOpened(file, name);
        highfits::moveToExtension(file, "EVENTS", name);
        header_ = RetrieveFitsHeader(file);
    }
    ~EventsHeader() { ReleaseBintable(&header_, nullptr); }
    EventsHeader(const EventsHeader&) = delete;
    EventsHeader& operator=(const EventsHeader&) = delete;

    std::string text(const char* keyword) const {
        const char* value = highfits::textOf(header_, keyword);
        if (!value)
            throw Failure().line("%s keyword not found\n", keyword).line("in %s file.\n", name_);
        return value;
    }

    /// Nothing where the date holds the time.
    std::optional<std::string> timeFor(const std::string& date, const char* keyword) const {
        // "2015-01-02T03:04:05" needs no second keyword; "2015-01-02" does, and then a missing one
        // is an error.
        if (date.find('T') != date.npos) return std::nullopt;
        return text(keyword);
    }

private:
    const char* name_;
    FitsHeader header_{};
};

void readDates(const EventsHeader& events, Observation& observation) {
    observation.startDate = events.text("DATE-OBS");
    observation.startTime = events.timeFor(observation.startDate, "TIME-OBS");
    observation.stopDate = events.text("DATE-END");
    observation.stopTime = events.timeFor(observation.stopDate, "TIME-END");
}

// The pointer is valid as long as the optional it came from; null stands for a time that is part
// of the date.
const char* pointerTo(const std::optional<std::string>& text) {
    return text ? text->c_str() : nullptr;
}

}  // namespace

void checkInputs(const Params& par) {
    checkInput(par.infile, "SCIENCE_SC(06) FITS Event File");
    checkInput(par.chu123hkfile, "CHU123 Housekeeping FITS File");
    checkInput(par.hkfile, "Housekeeping FITS File");
    // A file from the database isn't known yet at this point; findRangeFile notes it later.
    if (!isFromDatabase(par)) checkInput(par.chu123rangefile, "fits CHU123RANGE file");
}

Observation readObservation(const Params& par) {
    const EventsHeader events(par.infile.c_str());
    Observation observation;
    observation.instrument = events.text("INSTRUME");
    // Another instrument is refused here, so an Observation that is returned has one of the two
    // modules.
    if (!moduleOf(observation.instrument))
        throw Failure()
            .line("INSTRUME is '%s', neither QZRA nor QZRB\n", observation.instrument.c_str())
            .line("in %s file.\n", par.infile.c_str());
    try {
        readDates(events, observation);
    } catch (Failure& failure) {
        failure.line("Unable to get info from %s file.\n", par.chu123rangefile.c_str());
        // Passes on the same failure, now with the added line.
        throw;
    }
    return observation;
}

// Returns the user's file unchanged. Otherwise the file must suit the whole observation, so both
// its start and its end go into the search, and finding none ends the run.
std::string findRangeFile(const Params& par, const Observation& observation) {
    if (!isFromDatabase(par)) return par.chu123rangefile;
    char name[QMBMAXLINE] = "";
    long extension = -1;
    if (CalGetFileName(1, observation.startDate.c_str(), pointerTo(observation.startTime),
                       observation.stopDate.c_str(), pointerTo(observation.stopTime), "chu123range",
                       name, "data.eq.chu23", &extension, "QZR", "-"))
        throw Failure().line(
            "Unable to find the file for the '%s' parameter in the calibration database.\n",
            "chu123rangefile");
    zwutils::noteInput(name);
    return name;
}

}  // namespace zqsplitsc
