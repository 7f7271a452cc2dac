/*
 * Opens and checks what the run reads, then settles its time range and mean pointing. openInputs
 * goes through the steps in an order in which later ones build on earlier ones: the observation
 * date selects calibration files, the attitude file supplies a default range, and the range and
 * the TelDef serve the mean pointing. The resolved file names stay in Inputs::files for the
 * output's header. Problems found on the way end the run through fail. attitudeAt and alignment
 * are used here and again for each row.
 */
#include "inputs.h"

#include <cmath>

#include "fitscalls/fitscalls.h"
#include "keywordcheck/keywordcheck.h"
#include "libqorfits_1.0/openfile.h"
#include "libqorlog_1.0/report.h"
#include "libvuq_2.9/errortexts.h"
#include "libvuq_2.9/parameters.h"
#include "parametervalues/calibrationparameter.h"
#include "parametervalues/steplimit.h"
#include "qorgen.h"
#include "qormission.h"
#include "text/numbers.h"

using parametervalues::resolveParameter;
using qorlog::fail;
using qorlog::logDebug;
using qorlog::logInfo;
using vuq::ErrorTexts;

namespace {

std::string readObservationDate(const Param& par) {
    const qorfits::OpenFile file(par.attfile, par.attext);
    return qorfits::getKeyValStr(file, "DATE-OBS");
}

void loadLeapSeconds(const Param& par, Inputs& inputs) {
    inputs.files.leapSeconds =
        resolveParameter("leapsecfile", par.leapsecfile, parametervalues::leapSecondQuery);
    qortime::leapsec::load(inputs.files.leapSeconds, inputs.leapSeconds);
    logInfo(3) << "Leap second file loaded" << std::endl;
}

/// The map of a number, 2 or 3; the date tells them apart in the calibration database.
auto loadRigidityMap(const std::string& number, const std::string& value, const std::string& date,
                     std::string& file) {
    // The number 2 leads to the parameter cor2file and the file type "COR2 rigidity".
    const std::string name = "COR" + number;
    file = resolveParameter("cor" + number + "file", value,
                            {.fileType = name + " rigidity",
                             .instrument = "INS",
                             .codeName = "RIGIDITY",
                             .date = date,
                             .telescope = "GEN"});
    // Starts as null so that a failed atRigSet2 can be told by the pointer alone.
    AtRigData2* map = nullptr;
    atRigSet2(&map, file.c_str());
    if (map == nullptr) fail("Could not open " + name + " file: " + file);
    logInfo(3) << "Rigidity file opened" << std::endl;
    // From here on the handle owns the map and frees it with atRigFree2.
    return Handle<AtRigData2, atRigFree2>(map);
}

void loadOutlines(const Param& par, const std::string& date, Inputs& inputs) {
    inputs.files.saa = resolveParameter(
        "saafile", par.saafile,
        {.fileType = "saa data", .instrument = "GEN", .codeName = "SAA", .date = date});
    load_saa_data(inputs.files.saa, inputs.saa);
    logInfo(2) << "SAA data loaded" << std::endl;
}

void loadTelDef(const Param& par, const std::string& date, Inputs& inputs) {
    std::string& file = inputs.files.teldef;
    file = resolveParameter(
        "teldeffile", par.teldeffile,
        {.fileType = "zrp teldef", .instrument = "ZRP", .codeName = "TELDEF", .date = date});
    logInfo(2) << "TELDEF file is " << file << std::endl;
    // Made before the file is read, as it is asked afterwards for the error text of that attempt.
    const ErrorTexts errors;
    TELDEF2* teldef = nullptr;
    readTelDef2(file.c_str(), &teldef);
    // The handle takes the pointer before the checks, so ownership is settled whichever way they
    // go.
    inputs.teldef.reset(teldef);
    if (!teldef) fail("Could not open TelDef file: " + errors.text(file));
    // alignment takes steps[sky_coordsys - 1] and addOpticalAxes converts from system sky_coordsys
    // - 1; a value of 0 would make that index -1.
    if (teldef->sky_coordsys < 1) fail("no step leads into SKY in the TelDef file " + file);
    logInfo(3) << "TELDEF file opened" << std::endl;
}

void openAttitude(const Param& par, Inputs& inputs) {
    // Upper case, so that "quat" and "Euler" are accepted as well.
    const std::string form = qorgen::strtoupper(par.attform);
    if (form != "QUAT" && form != "EULER")
        fail("Invalid attitude format specified: " + par.attform);
    // The range is rounded outwards to whole seconds, and the last row may lie bintime behind it.
    const double spacing = par.bintime > 0 ? par.bintime : 0;
    // With textend 100 and bintime 60 the margin is 161 on either side of the file's records. A
    // bintime that isn't positive, possible with a reference file, adds nothing.
    const double margin = par.textend + spacing + 1;
    const ErrorTexts errors;
    inputs.attitude.reset(openGenAttFile(par.attfile.c_str(), par.attext.c_str(),
                                         par.attcol.c_str(), form == "EULER", 1, 0, margin,
                                         margin));
    if (!inputs.attitude) fail("Could not open attitude file: " + errors.text(par.attfile));
    requireTimeNearAttFileRecord(inputs.attitude->file, -1);
    logInfo(2) << "Attitude file opened" << std::endl;
}

ORBITFORM orbitForm(const Param& par) {
    const std::string form = qorgen::strtoupper(par.orbform);
    if (form == "KEPLERIAN") return ORBIT_KEPLERIAN;
    if (form == "COMPONENTS") return ORBIT_POSITION_COMPONENTS;
    if (form == "VECTOR") return ORBIT_POSITION_VECTOR;
    // Ends the run, which is why no return follows.
    fail("Invalid orbit format specified: " + par.orbform);
}

void openOrbit(const Param& par, Inputs& inputs) {
    const ORBITFORM form = orbitForm(par);
    // Six columns for the Keplerian elements, three for separate x, y and z, and one where a
    // single column holds the whole vector.
    const size_t count = form == ORBIT_KEPLERIAN ? 6 : form == ORBIT_POSITION_COMPONENTS ? 3 : 1;
    const std::vector<std::string> names = orbitColumns(par, count);
    // Holds pointers into the strings of names, so names must stay unchanged until openGenOrbFile
    // has returned.
    std::vector<const char*> columns;
    for (const std::string& name : names) {
        if (qorlog::get_debug())
            logDebug() << "Orbit column name " << columns.size() << " parsed:  " << name
                       << std::endl;
        columns.push_back(name.c_str());
    }
    const ErrorTexts errors;
    inputs.orbit.reset(
        openGenOrbFile(par.orbfile.c_str(), par.orbext.c_str(), columns.data(), form, 1));
    if (!inputs.orbit) fail("Could not open orbit file: " + errors.text(par.orbfile));
    logInfo(3) << "Orbit file opened" << std::endl;
}

void settleRange(Param& par, const ATTFILE& attitude) {
    // Takes the user's range only when both ends are positive: a tstart of 1000 with a tstop of 0
    // is ignored, and both ends come from the attitude file.
    const bool isGiven = par.tstart > 0 && par.tstop > 0;
    // Widened first and rounded outwards afterwards: with textend 100, a range from 1000.4 to
    // 2000.2 becomes 900 to 2101.
    par.tstart_actual = std::floor((isGiven ? par.tstart : attitude.start) - par.textend);
    par.tstop_actual = std::ceil((isGiven ? par.tstop : attitude.stop) + par.textend);
    // Puts the settled range back into the parameters; par.tstart and par.tstop keep what was
    // given.
    vuq::set("tstart", par.tstart_actual);
    vuq::set("tstop", par.tstop_actual);
}

void requireRows(const Param& par) {
    constexpr double most = 1e7;  // some gigabytes
    // A day in steps of 60 s makes 1440 steps, far below the limit; a tiny bintime over a long
    // range is what this stops.
    parametervalues::requireSteps("bintime from tstart to tstop",
                                  par.tstop_actual - par.tstart_actual, par.bintime, most);
}

void openReference(Param& par, qorfits::FilePtr& reference) {
    logInfo(2) << "Reference file is " << par.reference << std::endl;
    qorfits::open(par.reference, "", &reference);
    // A name that leads to the primary HDU moves on to the first binary table; one that already
    // selects another HDU is left there.
    if (qorfits::isPrimary(reference) && !qorfits::firstHDU(reference, qorfits::binaryTable))
        fail("no binary table in the reference file " + par.reference);
    qormission::checkEmptyTable(reference, par.reference);
    logInfo(3) << "   reference file opened" << std::endl;
    // Binds the time column, so it has to wait until the file stands at the right table.
    ReferenceTimes times(par, reference);
    qorfits::firstRow(reference);
    // Replaces the range from settleRange with the times of the first and last rows, without
    // rounding or textend.
    par.tstart_actual = times.read();
    logInfo(3) << "   first row time = " << text::precise(par.tstart_actual) << std::endl;
    qorfits::lastRow(reference);
    par.tstop_actual = times.read();
    logInfo(3) << "   last row time = " << text::precise(par.tstop_actual) << std::endl;
}

/// The rows' times are looked up in all of these.
void compareEpochs(const Param& par, qorfits::FilePtr reference) {
    const qorfits::OpenFile attitude(par.attfile, par.attext);
    keywordcheck::requireSameEpoch(attitude, par.orbfile, par.orbext);
    // Without a reference file the pointer is null and only attitude and orbit are compared.
    if (reference) keywordcheck::requireSameEpoch(attitude, reference);
}

/// Whether the attitude table's header tells the nominal pointing.
bool readNominalPointing(fitsfile* table, POINTING& pointing) {
    // Stands for a missing keyword. A header that itself holds -999 is treated in the same way.
    constexpr double unknown = -999;
    const auto read = [&](const char* key) {
        return fitscalls::readKey<double>(table, key).value_or(unknown);
    };
    pointing = {read("RA_NOM"), read("DEC_NOM"), read("PA_NOM")};
    // One missing keyword is enough to reject all three.
    return pointing.ra != unknown && pointing.dec != unknown && pointing.roll != unknown;
}

void settleMeanPointing(const Param& par, Inputs& inputs) {
    POINTING& mean = inputs.meanPointing;
    // Writes into mean even when it returns false; the other branch then replaces the whole
    // pointing.
    if (readNominalPointing(inputs.attitude->file->fits, mean)) {
        logInfo(3) << "*** RA_NOM, DEC_NOM, and PA_NOM found in attitude file header" << std::endl;
    } else {
        logInfo(3) << "*** Valid RA_NOM, DEC_NOM, and ROLL_NOM not found in attitude file header"
                   << std::endl;
        logInfo(3) << "Using attitude at 0.5*(TSTART+TSTOP)" << std::endl;
        // A range from 900 to 2101 gives 1500.5. The attitude file must cover this middle, or
        // attitudeAt ends the run.
        const QUAT quaternion =
            attitudeAt(inputs.attitude.get(), 0.5 * (par.tstart_actual + par.tstop_actual));
        mean = trasv::toPointing(quaternion, alignment(*inputs.teldef));
    }
    logInfo(2) << "Mean pointing:" << std::endl;
    logInfo(2) << "   alpha = " << text::precise(mean.ra) << std::endl;
    logInfo(2) << "   delta = " << text::precise(mean.dec) << std::endl;
    logInfo(2) << "   roll  = " << text::precise(mean.roll) << std::endl;
}

}  // namespace

ReferenceTimes::ReferenceTimes(const Param& par, qorfits::FilePtr reference)
    : par_(par), reference_(reference), row_(reference) {
    // Binds the members time_ and isNull_, which readRow then fills; the object must stay in place
    // as long as it is used for reading.
    row_.connectScalar(qorfits::readOnly, par.timecol, time_, &isNull_);
}

// Reads the row at which the file stands and doesn't move on: the caller chooses the row first, as
// openReference does with firstRow and lastRow.
double ReferenceTimes::read() {
    qorfits::readRow(reference_);
    // A null, NaN or infinite time ends the run here, before it can become an end of the range.
    if (isNull_ || !std::isfinite(time_))
        fail(par_.timecol + " is null in row " + std::to_string(qorfits::currentRow(reference_)) +
             " of the reference file " + par_.reference);
    return time_;
}

void openInputs(Param& par, Inputs& inputs) {
    // With a reference file the rows come from there and bintime isn't checked. Otherwise the
    // comparison also turns away NaN, and isfinite turns away infinity.
    if (!usesReference(par) && !(par.bintime > 0 && std::isfinite(par.bintime)))
        fail("bintime must be a positive number, not " + text::precise(par.bintime));
    loadLeapSeconds(par, inputs);
    inputs.cor2 = loadRigidityMap("2", par.cor2file, "2005-01-01", inputs.files.cor2);
    inputs.cor3 = loadRigidityMap("3", par.cor3file, "2016-01-01", inputs.files.cor3);
    const std::string date = readObservationDate(par);
    loadOutlines(par, date, inputs);
    loadTelDef(par, date, inputs);
    openAttitude(par, inputs);
    openOrbit(par, inputs);
    // Needs the open attitude file for its start and stop.
    settleRange(par, *inputs.attitude->file);
    // After settleRange, since a reference file overrides the range; the limit on the number of
    // rows applies only to rows made from bintime.
    if (usesReference(par))
        openReference(par, inputs.reference);
    else
        requireRows(par);
    compareEpochs(par, inputs.reference);
    // Comes last because it may need the final range, the attitude and the TelDef's alignment.
    settleMeanPointing(par, inputs);
}

void closeInputs(Inputs& inputs) {
    if (inputs.reference) {
        qorfits::close(inputs.reference);
        logInfo(3) << "Reference file closed" << std::endl;
    }
    qortime::leapsec::clear(inputs.leapSeconds);
    logInfo(3) << "Leap second data cleared" << std::endl;
    // The handles are emptied one by one, not left to their destructors, so that each log line
    // follows the release it reports.
    inputs.cor2.reset();
    logInfo(3) << "Rigidity2 data cleared" << std::endl;
    inputs.cor3.reset();
    logInfo(3) << "Rigidity3 data cleared" << std::endl;
    logInfo(3) << "Mean pointing data cleared" << std::endl;
    inputs.teldef.reset();
    logInfo(3) << "TELDEF data cleared" << std::endl;
    inputs.orbit.reset();
    logInfo(3) << "Orbit file closed" << std::endl;
    const ErrorTexts errors;
    inputs.attitude.reset();
    logInfo(3) << "Attitude file closed" << std::endl;
}

QUAT attitudeAt(GENATTFILE* attitude, double time) {
    QUAT quaternion;
    // A nonzero result means success here, the opposite of the orbit lookup in Flight::position.
    if (findQuatInGenAttFile(attitude, &quaternion, time)) return quaternion;
    // Prints the attitude file's details to standard output before the run ends, to help find out
    // why the time isn't covered.
    printGenAttFile(attitude, stdout);
    fail("Time " + text::precise(time) + " not found in attitude file");
}

const ALIGN& alignment(const TELDEF2& teldef) {
    // Refers into teldef, so it is valid only as long as that is. loadTelDef has made sure that
    // the index isn't negative.
    return teldef.steps[teldef.sky_coordsys - 1].skyatt.align;
}
