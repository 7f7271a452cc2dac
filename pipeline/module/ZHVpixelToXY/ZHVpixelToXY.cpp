/// Gives each event its place on the detector, in the focal plane and on the sky.

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <limits>
#include <memory>

#include "arithmetic/angles.h"
#include "columnkeywords.h"
#include "coordinates.h"
#include "eventbank/eventbank.h"
#include "eventbank/tablecolumns.h"
#include "fitscalls/fitscalls.h"
#include "fitscalls/times.h"
#include "libqwt/qwt.h"
#include "libzwutils_2.7/outputs.h"
#include "modulework/modulework.h"
#include "qmb.h"
#include "text/text.h"
#include "zandrok.h"

using eventbank::Key;
using modulework::askFor;
using modulework::enter;
using modulework::fail;
using modulework::FileName;
using modulework::formatted;
using modulework::readParameter;

const char ZHVpixelToXY_version[] = "version 1.8";

namespace {

const char* const name = "ZHVpixelToXY";

struct Parameters {
    // The text is KEY, USER or else the name of a file, and the two functions below compare
    // exactly, so the word must be in capitals by then.
    FileName teldef, attitude{"KEY"};  ///< the attitude may also be USER
    // Phi, theta and psi in degrees. Unless the user gives them, the start fills them from the
    // event file.
    double eulerAngles[3] = {};
    std::string pointing = "KEY";
    // Alpha, delta and roll in degrees, from the user or from the event file, depending on the
    // pointing.
    double skyReference[3] = {};
    bool correctsAberration = true;

    bool hasUserAttitude() const { return attitude.text == "USER"; }
    bool hasKeyAttitude() const { return attitude.text == "KEY"; }
};
Parameters par;

struct Run {
    // Each pointer is tested because the start may fail between opening one and the other.
    ~Run() {
        if (teldef) norv_coord_free(teldef);
        if (attitudeFile) norv_att_close(attitudeFile);
    }
    teldef_coord_record* teldef = nullptr;
    att_file_record* attitudeFile = nullptr;  ///< null where all events have the mean attitude
    AtEuler meanAttitude{};
    zhvcoordinates::Epoch epoch{};
    int largestPlace = 0;  ///< that the columns X and Y hold
    Key<double> time{"ZHV:TIME"}, roll{"ZHV:ROLL"};
    Key<int> pixel{"ZHV:PIXEL"}, detx{"ZHV:DETX"}, dety{"ZHV:DETY"}, focx{"ZHV:FOCX"},
        focy{"ZHV:FOCY"}, x{"ZHV:X"}, y{"ZHV:Y"};
};
std::unique_ptr<Run> run;

/// The two words count in any case, a file's name stays as it is.
void recogniseWords() {
    for (const char* word : {"KEY", "USER"}) {
        if (text::isEqualNoCase(par.attitude.text, word)) par.attitude.text = word;
        if (text::isEqualNoCase(par.pointing, word)) par.pointing = word;
    }
}
bool isPointingKnown() { return par.pointing == "KEY" || par.pointing == "USER"; }

std::string formattedAngles(const char* format, const double values[3]) {
    return formatted(format, values[0], values[1], values[2]);
}

void show() {
    const auto line = [](const char* item, const std::string& value) {
        std::printf("%20s   %s\n", item, value.c_str());
    };
    modulework::showHeading(name);
    line("ZHV_TELDEF", "'" + par.teldef.text + "'");
    line("ATTITUDE", "'" + par.attitude.text + "'");
    // With an attitude file the angles are left out here, though the history tells them as the
    // mean.
    if (par.hasUserAttitude() || par.hasKeyAttitude())
        line("", formattedAngles("(%.4f, %.4f, %.4f)", par.eulerAngles));
    line("POINTING", "'" + par.pointing + "'");
    line("SKYREF", formattedAngles("(%.4f, %.4f, %.1f)", par.skyReference));
    line("ABERRATION", par.correctsAberration ? "YES" : "NO");
}

void askForAttitude() {
    askFor("ATTITUDE", &par.attitude);
    recogniseWords();
}

void askForPointing() {
    askFor("POINTING", &par.pointing);
    recogniseWords();
    // The menu goes on with KEY after an unknown word, whereas reading the parameters fails on
    // one.
    if (isPointingKnown()) return;
    std::fprintf(stderr, "%s: POINTING=%s not supported, KEY assumed\n", name,
                 par.pointing.c_str());
    par.pointing = "KEY";
}

void askForEulerAngles() {
    askFor("EULER  phi  (deg)", &par.eulerAngles[0]);
    askFor("EULER theta (deg)", &par.eulerAngles[1]);
    askFor("EULER  psi  (deg)", &par.eulerAngles[2]);
    // Typed angles imply USER. With any other attitude the start would overwrite them with those
    // of the event file.
    par.attitude.text = "USER";
}

void askForSkyReference() {
    askFor("SKYREF alpha (deg)", &par.skyReference[0]);
    askFor("SKYREF delta (deg)", &par.skyReference[1]);
    askFor("SKYREF roll  (deg)", &par.skyReference[2]);
    // As with the Euler angles: under KEY the start would replace the position by the nominal one.
    par.pointing = "USER";
}

void runMenu() {
    modulework::runMenu(
        name, {{"SHOW_PARAMETER", "show current setting", show},
               {"ZHV_TELDEF", "teldef file name", [] { askFor("ZHV_TELDEF", &par.teldef); }},
               {"ATTITUDE", "attitude file name", askForAttitude},
               {"POINTING", "pointing type", askForPointing},
               {"EULER", "euler angles in degree", askForEulerAngles},
               {"SKYREF", "sky reference position", askForSkyReference},
               {"ABERRATION", "correct aberration",
                [] { askFor("ABERRATION", &par.correctsAberration); }},
               {"EXIT", "exit from this menu", {}}});
}

void read(const char* parameter, modulework::Value value) {
    if (!readParameter(parameter, value)) throw modulework::ReportedFailure();
}

// Both lists of names serve for reading the parameters and for storing angles found in the event
// file, and their order is that of the arrays in par.
const char* const eulerParameters[] = {"ea1", "ea2", "ea3"};
const char* const referenceParameters[] = {"ref_alpha", "ref_delta", "ref_roll"};

void readParameters() {
    read("zhv_teldef", &par.teldef);
    read("attitude", &par.attitude);
    // Needed before the next test, which decides whether the three angles are read at all.
    recogniseWords();
    if (par.hasUserAttitude())
        for (int i = 0; i < 3; ++i) read(eulerParameters[i], &par.eulerAngles[i]);
    read("pointing", &par.pointing);
    recogniseWords();
    if (!isPointingKnown()) fail("POINTING=%s not supported", par.pointing.c_str());
    if (par.pointing == "USER")
        for (int i = 0; i < 3; ++i) read(referenceParameters[i], &par.skyReference[i]);
    read("aberration", &par.correctsAberration);
}

/// Angles that the event file tells are kept in the parameter file, too.
void readMeanAttitude() {
    const char* const keys[] = {"MEAN_EA1", "MEAN_EA2", "MEAN_EA3"};
    for (int i = 0; i < 3; ++i) {
        const auto angle = fitscalls::readKey<double>(eventbank::inputFile(), keys[i]);
        if (!angle) fail("fits_read_key('%s') failed", keys[i]);
        par.eulerAngles[i] = *angle;
        QMBPutReal(eulerParameters[i], par.eulerAngles[i]);
    }
}

void readSkyReference() {
    const std::string file = eventbank::inputName();
    std::printf("%s: reading RA_NOM, DEC_NOM from '%s'\n", name, file.c_str());
    const char* const keys[] = {"RA_NOM", "DEC_NOM"};
    // Just two keywords are read; the roll has none and is set to 0 below, which also replaces a
    // value from an earlier use.
    for (int i = 0; i < 2; ++i) {
        const auto angle = fitscalls::readKey<double>(eventbank::inputFile(), keys[i]);
        if (!angle) fail("'%s' not found in '%s'", keys[i], file.c_str());
        par.skyReference[i] = *angle;
    }
    par.skyReference[2] = 0;
    for (int i = 0; i < 3; ++i) QMBPutReal(referenceParameters[i], par.skyReference[i]);
}

// Opens what the events need and completes the parameters. The epoch and the angles come from the
// event file, so that file must be open already.
void start() {
    run = std::make_unique<Run>();
    zwutils::noteInput(par.teldef.text);
    run->teldef = norv_coord_init(nullptr, "ZHV", par.teldef.text.c_str());
    if (!run->teldef) fail("norv_coord_init('%s') failed", par.teldef.text.c_str());
    // Only a text that is neither of the two words names a file. Otherwise attitudeFile stays null
    // and each event gets the mean attitude.
    if (!par.hasUserAttitude() && !par.hasKeyAttitude()) {
        zwutils::noteInput(par.attitude.text);
        run->attitudeFile = norv_att_init(par.attitude.text.c_str());
        if (!run->attitudeFile) fail("norv_att_init('%s') failed", par.attitude.text.c_str());
        if (run->attitudeFile->fits)  // no text
            eventbank::requireSameEpoch(run->attitudeFile->fits, par.attitude.text);
    }
    const auto reference = fitscalls::readTimeKey(eventbank::inputFile(), "MJDREF");
    if (!reference) fail("fits_read_key('MJDREFI') failed");
    // Splits the reference into whole days and the rest: 58484.25 becomes 58484 and 0.25.
    run->epoch.mjdrefi = static_cast<int>(*reference);
    run->epoch.mjdreff = *reference - run->epoch.mjdrefi;
    // Read for an attitude file, too, as the column keywords and the history use the mean angles
    // even then.
    if (!par.hasUserAttitude()) readMeanAttitude();
    // The parameters are in degrees and the coordinates need radians. This must follow the reading
    // above, which may replace the angles.
    run->meanAttitude = {angles::radians(par.eulerAngles[0]), angles::radians(par.eulerAngles[1]),
                         angles::radians(par.eulerAngles[2])};
    if (par.pointing == "KEY") readSkyReference();
    // Comes last, so that it shows the angles really used rather than those first given.
    show();
}

std::vector<std::string> historyLines() {
    std::vector<std::string> lines{"  zhv_teldef='" + par.teldef.text + "'"};
    if (par.hasUserAttitude()) {
        lines.push_back(formattedAngles("  attitude=(%.4f, %.4f, %.4f)", par.eulerAngles));
    } else {
        // This branch serves KEY and a file alike; both take their mean angles from the event
        // file.
        lines.push_back("  attitude='" + par.attitude.text + "'");
        lines.push_back(formattedAngles("    (mean)=(%.4f, %.4f, %.4f)", par.eulerAngles));
    }
    lines.push_back(formatted("  pointing=%s, aberration=%s", par.pointing.c_str(),
                              par.correctsAberration ? "yes" : "no"));
    lines.push_back(formattedAngles("  skyref=(%.4f, %.4f, %.1f)", par.skyReference));
    return lines;
}

// A column of 16 bits holds up to 32767. Any other type, and also a column whose type can't be
// found, gets the limit of an int, which in effect sets no bound.
int largestIn(fitsfile* events, const char* column) {
    const fitscalls::Quiet quiet;
    int type = 0, status = 0;
    fits_get_eqcoltype(events, zhvevents::columnNumber(events, column), &type, nullptr, nullptr,
                       &status);
    return status == 0 && type == TSHORT ? std::numeric_limits<short>::max()
                                         : std::numeric_limits<int>::max();
}

void beginRun() {
    fitsfile* const output = eventbank::outputFile();
    // Here an output file is required, as the keywords of its columns have to be written.
    if (!output) fail("there is no output file for the coordinates");
    eventbank::writeHistory(name, ZHVpixelToXY_version, historyLines());
    // One limit serves for both coordinates, so the narrower column decides.
    run->largestPlace = std::min(largestIn(output, "X"), largestIn(output, "Y"));
    // Relies on the start having set the mean attitude and the sky reference.
    zhvcoordinates::writeColumnKeywords(output, *run->teldef, run->meanAttitude, par.skyReference);
}

AtEuler attitudeAt(double time) {
    AtEuler attitude = run->meanAttitude;
    // Without a file the lookup isn't tried and the mean attitude is returned. With one, a result
    // of 0 means that the angles for this time have been filled in.
    if (!run->attitudeFile || norv_att_euler(time, &attitude) == 0) return attitude;
    // Two ways to fail: for a time in the extrapolated part of the file no message is added here,
    // for any other the time and the file are told.
    if (isInExtrapolatedAttFile(run->attitudeFile, time)) throw modulework::ReportedFailure();
    fail("t=%.3f out of range of attfile '%s'", time, par.attitude.text.c_str());
}

void convertEvent() {
    const double time = run->time.get();
    const int pixel = run->pixel.get();
    // Must be set before the place is computed, which gets a pointer to this epoch if aberration
    // is corrected.
    run->epoch.time = time;
    zhvcoordinates::EventPlace place =
        pixel == run->teldef->mission->calpixel
            ? zhvcoordinates::calibrationPlace(*run->teldef)
            : zhvcoordinates::placeOf(*run->teldef, pixel, attitudeAt(time), par.skyReference,
                                      par.correctsAberration ? &run->epoch : nullptr);
    // While the satellite turns, events may lie far beside the image.
    if (std::max(std::abs(place.x), std::abs(place.y)) > run->largestPlace) place.x = place.y = 0;
    run->detx.put(place.detx);
    run->dety.put(place.dety);
    run->focx.put(place.focx);
    run->focy.put(place.focy);
    run->x.put(place.x);
    run->y.put(place.y);
    run->roll.put(place.roll);
}

}  // namespace

void ZHVpixelToXY_startup(int* status) {
    par = {};
    *status = 0;
}
void ZHVpixelToXY_com(int* status) {
    // Read before enter, which gets the same status for its result: zero on entry leads to the
    // menu, anything else to the parameter file.
    const bool isMenu = *status == 0;
    enter(name, status, isMenu ? runMenu : readParameters);
}
void ZHVpixelToXY_init(int* status) { enter(name, status, start); }
void ZHVpixelToXY_his(int* status) { *status = 0; }
void ZHVpixelToXY_bgnrun(int* status) { enter(name, status, beginRun); }
void ZHVpixelToXY_ana(int, int, int* status) { enter(name, status, convertEvent); }
void ZHVpixelToXY_endrun(int* status) { *status = 0; }
void ZHVpixelToXY_exit(int* status) {
    // Frees the telescope definition and closes the attitude file by way of the destructor. It
    // does no harm if the start was never reached.
    run.reset();
    *status = 0;
}
