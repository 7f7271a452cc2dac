/*
 * Gathers what the headers of the first and last input say about an observation. Most of it goes
 * into the shared block gtinfo_, from which the output headers are written later; the rest is
 * returned. Start, pointing and instrument come from the first file, the end from the last.
 * Missing keywords get defaults, whereas an empty list or a file that can't be opened ends in an
 * exception. A new call overwrites the block, so its values must be used before.
 */
#include "observation.h"

#include <fitsio.h>

#include "blocks.h"
#include "cfaces/cfaces.h"
#include "inputs.h"
#include "keywords.h"
#include "reports.h"

namespace qvz {
namespace {

// The width is deduced from the array, so the padding fits each member of the block.
template <std::size_t size>
void set(char (&place)[size], const std::string& text) {
    cfaces::toPadded(text, place, size);
}

// timesys and timeunit are left out on purpose: a caller's values there survive a file without
// these keywords. mjdrefi must be 0 here, since readReferenceDate doesn't touch it when it finds a
// whole reference.
void resetBlock() {
    gtinfo_.mjdref = gtinfo_.mjdrefi = 0;
    gtinfo_.ra_pnt = gtinfo_.dec_pnt = gtinfo_.equinox = 0;
    for (auto* text : {&gtinfo_.date_obs, &gtinfo_.time_obs, &gtinfo_.date_end, &gtinfo_.time_end,
                       &gtinfo_.instrume, &gtinfo_.object, &gtinfo_.radecsys})
        set(*text, "");
}

/// Leaves the place as it is where the keyword is missing.
template <std::size_t size>
void readText(fitsfile* file, const std::string& name, char (&place)[size], bool hasStatus = true) {
    int status = 0;
    if (const auto value = readKey<std::string>(file, name, &status)) return set(place, *value);
    // Without hasStatus the problem is reported with 0 in place of the FITS status.
    reportProblem("Could not find keyword " + name, hasStatus ? status : 0);
}

/// The angle in the first of the keywords that is there.
float readAngle(fitsfile* file, const std::string& stem, const char* complaint, bool hasStatus) {
    // The order is a ranking: with RA_NOM and RA_OBJ present, RA_NOM is taken. The result 0 for a
    // missing angle looks the same as a real 0.
    for (const char* kind : {"_PNT", "_NOM", "_OBJ", "_OBS"})
        if (const auto angle = readKey<float>(file, stem + kind)) return *angle;
    reportProblem(complaint, hasStatus ? KEY_NO_EXIST : 0);
    return 0;
}

// number is only the wording of the message; the value itself is Value{}, so the text must denote
// zero.
template <typename Value>
Value readOrTell(fitsfile* file, const char* name, const std::string& told, const char* number) {
    const auto value = readKey<Value>(file, name);
    if (!value)
        echo({"Could not find reference for " + told,
              "Proceeding with " + std::string(name) + " set to " + number});
    return value.value_or(Value{});
}

void readReferenceDate(fitsfile* file, Product product) {
    // A whole reference leaves mjdrefi at 0, by which writeReferenceDate later knows that mjdref
    // isn't just a fraction. Otherwise day 50000.25 is kept as mjdrefi 50000 and mjdref 0.25. The
    // product only changes the names in the messages.
    if (const auto whole = readWholeReference(file)) {
        gtinfo_.mjdref = *whole;
        return;
    }
    const bool isSpectrum = product == Product::spectrum;
    gtinfo_.mjdrefi = readOrTell<int>(file, "MJDREFI", isSpectrum ? "MJDREFI" : "MJDREF", "0");
    gtinfo_.mjdref =
        readOrTell<double>(file, "MJDREFF", isSpectrum ? "MJDREFF" : "MJDREF", "0.0d0");
}

void readPointing(fitsfile* file, Product product) {
    gtinfo_.ra_pnt = readAngle(file, "RA", "Could not find RA_NOM, RA_PNT, RA_OBJ, o", true);
    gtinfo_.dec_pnt = readAngle(file, "DEC", "Could not find DEC_NOM, DEC_PNT, DEC_OBJ",
                                product == Product::lightCurve);
    const auto equinox = readKey<float>(file, "EQUINOX");
    if (!equinox) echo({"Could not find EQUINOX setting to 0.0"});
    gtinfo_.equinox = equinox.value_or(0);
    const auto frame = readKey<std::string>(file, "RADECSYS");
    if (!frame) echo({"Could not find RADECSYS setting to FK5"});
    set(gtinfo_.radecsys, frame.value_or("FK5"));
}

// A missing flag counts as false, without a message.
bool readFlag(fitsfile* file, const char* name) {
    return readKey<bool>(file, name).value_or(false);
}

// TIMEREF and TASSIGN fall back silently on the defaults of Observation, whereas the two errors
// are reported when missing.
Observation readAccuracy(fitsfile* file) {
    Observation found;
    found.timeReference = readKey<std::string>(file, "TIMEREF").value_or(found.timeReference);
    found.assignment = readKey<std::string>(file, "TASSIGN").value_or(found.assignment);
    found.isClockApplied = readFlag(file, "CLOCKAPP");
    found.relativeError = readOrTell<double>(file, "TIERRELA", "TIERRELA", "0.0d0");
    found.absoluteError = readOrTell<double>(file, "TIERABSO", "TIERABSO", "0.0d0");
    return found;
}

Observation readFirst(fitsfile* file, Product product) {
    readText(file, "DATE-OBS", gtinfo_.date_obs);
    readText(file, "TIME-OBS", gtinfo_.time_obs);
    readText(file, "TIMESYS", gtinfo_.timesys);
    readText(file, "TIMEUNIT", gtinfo_.timeunit);
    // This replaces the whole object, so it has to come before the flags are set. A spectrum keeps
    // the defaults for the clock and the accuracy of times.
    Observation found = product == Product::lightCurve ? readAccuracy(file) : Observation();
    readReferenceDate(file, product);
    found.isGainApplied = readFlag(file, "GAINAPP");
    found.isBarycentric = readFlag(file, "FXBARY");
    found.hasCorrectedColumn = readFlag(file, "FXTIME");
    readText(file, "OBJECT", gtinfo_.object);
    readPointing(file, product);
    // Starts empty, because readText leaves it alone when the keyword is missing; the telescope is
    // then an empty text.
    char telescope[80] = "";
    readText(file, "TELESCOP", telescope);
    found.telescope = cfaces::fromPadded(telescope, sizeof telescope);
    readText(file, "INSTRUME", gtinfo_.instrume);
    return found;
}

void requireOpen(const InputExtension& file, const std::string& name, const char* complaint) {
    if (!file.isOpen()) {
        echo({name});
        throw cfaces::Failure(file.status, complaint);
    }
    // The file is open here, but its extension wasn't reached; this goes to reportError instead of
    // the exception for unopened files.
    if (file.status) reportError("Error moving to extnum+1", file.status);
}

}  // namespace

Observation readObservation(const std::vector<std::string>& inputs, Product product) {
    // Comes before the checks, so that after an exception no values of an earlier observation
    // remain.
    resetBlock();
    if (inputs.empty()) throw cfaces::Failure(FILE_NOT_OPENED, "There is no input file");
    const InputExtension first(splitName(inputs.front(), "Could not parse the first file name"));
    requireOpen(first, inputs.front(),
                product == Product::lightCurve ? "Failure to open initial input file - aborting"
                                               : "Failure to open initial input file - abo");
    // With a single input this is the same file as the first. Both are open before any keyword is
    // read, so a bad last file leaves the block blank.
    const InputExtension last(splitName(inputs.back(), "unable to parse last file name in infile"));
    requireOpen(last, inputs.back(), "unable to open last file in infile");
    const Observation found = readFirst(first.handle, product);
    readText(last.handle, "DATE-END", gtinfo_.date_end, false);
    readText(last.handle, "TIME-END", gtinfo_.time_end, false);
    return found;
}

}  // namespace qvz
