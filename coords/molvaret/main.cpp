/// Corrects the attitudes of a file for the aberration of light: where the telescope seems to point
/// becomes where it points.

#include <memory>
#include <optional>
#include <sstream>

#include "arithmetic/day.h"
#include "attitudeform/attitudeform.h"
#include "editedcopy/editedcopy.h"
#include "fitscalls/fitscalls.h"
#include "fitscalls/times.h"
#include "keywordcheck/keywordcheck.h"
#include "libqorfits_1.0/openfile.h"
#include "libqorfits_1.0/readtable.h"
#include "libqorlog_1.0/report.h"
#include "libtrasvfits/alignmentfile.h"
#include "libvuq_2.9/parameterqueries.h"
#include "satellitevelocity/orbitchoice.h"
#include "satellitevelocity/satellitevelocity.h"
#include "velocitytable.h"
#include "zwapprun/recordrun.h"
#include "zwapprun/zwapprun.h"

using attitudeform::AttitudeForm, attitudeform::AttitudeValues, attitudeform::elementCount;
using qorlog::fail;
using qorlog::logInfo;
using satellitevelocity::Aberration, satellitevelocity::SatelliteVelocity;
using namespace molvaret;

namespace {

using AlignPtr = std::unique_ptr<ALIGN, decltype(&destroyAlign)>;

// The parameters as entered, except that the two aberrations are parsed already. The names of
// files, columns and forms are checked only in initialize.
struct MolvaretParams {
    std::string infile, outfile, orbfile, alignfile;
    Aberration annual, orbital;
    std::string attext, attcol, attform;
    std::string orbext, orbcol, orbform;
};

/// What has been done to the attitudes, by whatever runs.
struct Corrections {
    Aberration annual, orbital;
};

// What the four steps of main share. getPar fills par, initialize the rest up to result, and
// doWork sets isComplete at its very end. The orbit stays null unless the orbital correction is
// wanted.
struct Run {
    MolvaretParams par;
    std::optional<editedcopy::EditedCopy> output;
    AttitudeForm form{};
    std::string oldColumn;
    AlignPtr align{nullptr, &destroyAlign};
    satellitevelocity::OrbitPtr orbit{nullptr, &closeGenOrbFile};
    double mjdref = 0;  ///< when TIME is 0
    Corrections result;
    bool isComplete = false;
};

MolvaretParams getPar() {
    vuq::ParameterQueries ask;
    MolvaretParams par;
    par.infile = ask.text("infile");
    par.outfile = ask.text("outfile");
    par.orbfile = ask.text("orbfile");
    par.alignfile = ask.text("alignfile");
    par.annual = satellitevelocity::findAberration("annaber", ask.text("annaber"));
    par.orbital = satellitevelocity::findAberration("orbaber", ask.text("orbaber"));
    par.attext = ask.text("attext");
    par.attcol = ask.text("attcol");
    par.attform = ask.text("attform");
    par.orbext = ask.text("orbext");
    par.orbcol = ask.text("orbcol");
    par.orbform = ask.text("orbform");
    zwapprun::requireAll(ask);
    return par;
}

/// The two parts of MJDREF, whose sum has fewer digits than they have.
struct ReferenceDate {
    double days, fraction;
    bool operator==(const ReferenceDate&) const = default;
};

ReferenceDate readReferenceDate(qorfits::FilePtr file) {
    return {qorfits::getKeyValDbl(file, "MJDREFI"), qorfits::getKeyValDbl(file, "MJDREFF")};
}

// Makes sure that TIME and the attitude column are there and have the shape and units that
// correctRows relies on, and returns the form that attform names.
AttitudeForm checkAttitudeColumn(qorfits::FilePtr file, const MolvaretParams& par) {
    if (!qorfits::haveColumn(file, "TIME")) fail("Could not find TIME column in attitude file.");
    if (!qorfits::haveColumn(file, par.attcol))
        fail("Could not find attitude column name " + par.attcol + ".");
    const std::optional<AttitudeForm> form = attitudeform::findAttitudeForm(par.attform);
    if (!form) fail("Attitude format must be QUAT, EULER, or POINTING.");
    // D is double precision. The count must fit as well, since correctRows reads into an array of
    // fixed length: 4 numbers for a quaternion, 3 for Euler angles.
    if (qorfits::columnType(file, par.attcol) != 'D' ||
        qorfits::columnRepeat(file, par.attcol) != elementCount(*form)) {
        // The index is the form's number less one, so that the names have to stay in the order of
        // the enumerators, which count from 1.
        const char* const names[] = {"quaternion", "Euler angle", "pointing"};
        fail("Format of attitude " + std::string(names[static_cast<int>(*form) - 1]) +
             " column is not " + std::to_string(elementCount(*form)) + "D.");
    }
    const qorfits::OpenFile input(par.infile, par.attext);  // whose name messages should tell
    fitsfile* const fits = qorfits::cfitsioForKeywords(input);
    fitscalls::requireUnit(fits, {"TIME"}, "s");
    // A quaternion has no unit to check.
    if (*form != AttitudeForm::quat) fitscalls::requireUnit(fits, {par.attcol.c_str()}, "deg");
    return *form;
}

// A keyword that is missing counts as false, so that a file without these four has had no
// correction.
Corrections readEarlierCorrections(qorfits::FilePtr file) {
    const auto read = [fits = qorfits::cfitsioForKeywords(file)](const char* key) {
        return fitscalls::readKey<bool>(fits, key).value_or(false);
    };
    return {{read("ABERRAT"), read("INVABERR")}, {read("ABERORB"), read("INVOABER")}};
}

/// Runs keep the old values of a column that they change. One without them, beside others that have
/// them, can be uncorrected whatever the keywords tell.
bool isBesideCorrected(qorfits::FilePtr file, const std::string& attitudes) {
    std::vector<std::string> changed;
    return qorfits::searchColumn(file, "*_OLD", changed) > 0 &&
           !qorfits::haveColumn(file, attitudes + "_OLD");
}

/// What two corrections leave in the attitudes. One and an inverted one undo each other.
Aberration combine(const Aberration& earlier, const Aberration& added) {
    // After an annual yes, invert gives no correction at all, while invert on attitudes without
    // one leaves an inverted one. A run that doesn't want the correction keeps what was there.
    if (!added.isWanted) return earlier;
    return earlier.isWanted && earlier.isInverted != added.isInverted ? Aberration{} : added;
}

// Refuses to apply the same correction twice and otherwise tells what the keywords must say after
// the run. The annual and the orbital correction are judged apart, but one that repeats is enough
// to fail.
Corrections findResult(qorfits::FilePtr file, const MolvaretParams& par) {
    const auto& [annual, orbital] = readEarlierCorrections(file);
    const bool repeats = (par.annual.isWanted && par.annual == annual) ||
                         (par.orbital.isWanted && par.orbital == orbital);
    // With QPARAM corrected, QPARAM_OLD exists but EULER_OLD doesn't. A run on EULER may then go
    // on, although ABERRAT is already true.
    if (repeats && !isBesideCorrected(file, par.attcol))
        fail("The attitudes of " + par.infile +
             " have such a correction already, as ABERRAT and ABERORB tell.");
    return {combine(annual, par.annual), combine(orbital, par.orbital)};
}

/// The column for the attitudes as they were, which an earlier run may have made.
std::string prepareOldColumn(qorfits::FilePtr file, const std::string& attitudes,
                             AttitudeForm form) {
    const std::string name = attitudes + "_OLD";
    // A column from an earlier run is used again and its values are overwritten, so that it holds
    // the attitudes before the latest run and not the first ones. Its type and count must
    // therefore fit the form of this run.
    if (!qorfits::haveColumn(file, name))
        qorfits::insertColAfter(file, name, std::to_string(elementCount(form)) + "D", attitudes);
    else if (qorfits::columnType(file, name) != 'D' ||
             qorfits::columnRepeat(file, name) != elementCount(form))
        fail("The column " + name + " of the attitude file can't hold the old attitudes.");
    return name;
}

// The times of the attitudes are looked up in the orbit as they are, so that both files have to
// count them from the same moment. Both parts of the date are compared exactly.
void openOrbitOfRun(Run& run) {
    const MolvaretParams& par = run.par;
    run.orbit =
        satellitevelocity::openRequiredOrbit(par.orbfile, par.orbext, par.orbform, par.orbcol);
    const qorfits::OpenFile orbit(par.orbfile, par.orbext);
    if (readReferenceDate(orbit) != readReferenceDate(run.output->file()))
        fail("MJDREFI or MJDREFF not equal in attitude and orbit files.");
    keywordcheck::requireSameEpoch(run.output->file(), orbit);
}

// Checks the input and prepares everything that the rows need. The output is made first, and the
// checks then read its file. The move to the attitude extension has to come before the keywords
// and columns are read, as they belong to that extension.
void initialize(Run& run) {
    const MolvaretParams& par = run.par;
    run.output.emplace(par.infile, par.outfile);
    const qorfits::FilePtr file = run.output->file();
    qorfits::move(file, par.attext);
    logInfo(2) << "Input attitude file:      " << par.infile << std::endl;
    logInfo(2) << "Input attitude extension: " << par.attext << std::endl;
    logInfo(2) << "Input attitude format:    " << par.attform << std::endl;
    const ReferenceDate date = readReferenceDate(file);
    const auto timeZero = fitscalls::readTimeKey(qorfits::cfitsioForKeywords(file), "TIMEZERO");
    // TIMEZERO is in seconds and the dates in days: 7776000 s move the start by 90 days. Without
    // the keyword nothing is added.
    run.mjdref = date.days + date.fraction + timeZero.value_or(0) / day::seconds;
    run.form = checkAttitudeColumn(file, par);
    run.result = findResult(file, par);
    keywordcheck::requireTimes(file, par.infile);
    // This has to follow findResult, which looks for columns ending in _OLD. One that was inserted
    // before would hide that this column is still uncorrected.
    run.oldColumn = prepareOldColumn(file, par.attcol, run.form);
    if (par.orbital.isWanted) openOrbitOfRun(run);
    run.align.reset(readAlign(par.alignfile.c_str()));
    if (!run.align) fail("Could not read alignment file " + par.alignfile + ".");
    writeParametersToLog();
}

[[noreturn]] void failWithoutVelocity(double time, const std::string& orbfile) {
    std::ostringstream text;
    // With the usual 6 digits a time of 7655221.1 would read 7.65522e+06, too coarse to find the
    // row.
    text.precision(15);
    text << "Orbit file " << orbfile << " has no velocity at the time " << time
         << " of the attitude file.";
    fail(text.str());
}

// Goes through right ascension and declination whatever the form of the column is, since the shift
// applies to these two, and then back to that form. The roll is kept as it is.
AttitudeValues correctAttitude(const Run& run, double time, const AttitudeValues& attitude,
                               SatelliteVelocity& velocity) {
    AttitudeValues pointing =
        attitudeform::convertAttitude(attitude, run.form, AttitudeForm::pointing, *run.align);
    // These are references, so that correctPosition changes the pointing itself. A pointing has
    // three numbers, and the fourth place of the array has no meaning here.
    auto& [ra, dec, roll, unused] = pointing;
    SatelliteVelocity::Shift shift;
    if (!velocity.find(time, shift)) failWithoutVelocity(time, run.par.orbfile);
    // The table lists the uncorrected pointing, so that this has to come before correctPosition.
    // The velocity of the Earth needs a date, hence the seconds of time become days after mjdref.
    if (qorlog::get_debug()) logVelocity(time, run.mjdref + time / day::seconds, shift, ra, dec);
    satellitevelocity::correctPosition(shift, ra, dec);
    return attitudeform::convertAttitude(pointing, AttitudeForm::pointing, run.form, *run.align);
}

// Corrects the attitude column in place, row by row, and keeps the values it had in the old
// column. The velocity is set up once and then asked for the time of each attitude that isn't
// null.
void correctRows(const Run& run, qorfits::FilePtr file) {
    SatelliteVelocity velocity;
    velocity.followAnnual(run.par.annual, run.mjdref);
    velocity.setOrbital(run.par.orbital, run.orbit.get());

    double time = 0;
    char timeIsNull = 0;
    AttitudeValues attitude{}, old{};
    // The router ties the columns to the variables above by their addresses: the loop reads and
    // changes them without naming a column again, and they have to live as long as it does.
    qorfits::Router row(file);
    row.connectScalar(qorfits::readOnly, "TIME", time, &timeIsNull);
    row.connectFixedLengthArray(qorfits::readWrite, run.par.attcol, attitude.data());
    row.connectFixedLengthArray(qorfits::writeOnly, run.oldColumn, old.data());
    qorfits::forEachRow(file, [&] {
        // The copy comes before the correction and also for a null attitude, so that the old
        // column is complete. A null one is written back unchanged and needs no velocity.
        old = attitude;
        if (!attitudeform::isNullAttitude(run.form, attitude))
            attitude = correctAttitude(run, timeIsNull ? 0 : time, attitude, velocity);
        qorfits::writeRow(file);
    });
}

// Writes the state of the attitudes after this run, not what this run did: an inversion that
// undoes an earlier correction sets ABERRAT to false. The keywords of inverted corrections are
// written when they are true or present already, so that an old true can't remain and other files
// don't get them.
void writeKeywords(const Corrections& result, qorfits::FilePtr file) {
    // CFITSIO does nothing when it is called with an error status, so that one variable for the
    // whole series keeps the first error until the check at the end.
    int status = 0;
    const auto write = [&](const char* key, bool value, const char* comment) {
        fits_update_key_log(qorfits::cfitsio(file), key, value, comment, &status);
    };
    const auto& [annual, orbital] = result;
    write("ABERRAT", annual.isWanted, "Was aberration correction applied to sky coords");
    write("ABERORB", orbital.isWanted, "Was orbital aberr corr applied to sky coords?");
    write("FOLOWSUN", annual.isWanted, "Was the Sun position recalculated for each evt?");
    // An earlier run may have left these.
    if (annual.isInverted || qorfits::keywordExists(file, "INVABERR"))
        write("INVABERR", annual.isInverted, "Was the aberration correction inverted?");
    if (orbital.isInverted || qorfits::keywordExists(file, "INVOABER"))
        write("INVOABER", orbital.isInverted, "Was the orbital aberration correction inverted?");
    if (status != 0) fail("Could not write the aberration keywords to the attitude file.");
}

void doWork(Run& run) {
    const qorfits::FilePtr file = run.output->file();
    if (qorlog::get_debug()) logVelocityHeader();
    correctRows(run, file);
    writeKeywords(run.result, file);
    logInfo(3) << qorfits::numRows(file) << " attitude file rows edited." << std::endl;
    // This stays last: when a row or a keyword fails, finalize gets false.
    run.isComplete = true;
}

// The output is still empty when the parameters or the copy of the input failed.
void finalize(Run& run) {
    if (run.output) run.output->finish(run.isComplete);
}

}  // namespace

int main(int argc, char** argv) {
    Run run;
    return zwapprun::runSteps(
        argc, argv, [&] { run.par = getPar(); }, [&] { initialize(run); }, [&] { doWork(run); },
        [&] { finalize(run); });
}
