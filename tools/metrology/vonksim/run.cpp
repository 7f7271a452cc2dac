/*
 * Prepares a run: picks the units that take part, reads the definitions of units and cameras,
 * copies the event files and creates the camera files. initialize calls the steps in the order in
 * which they depend on one another, and they pass their results on through the Run. A unit takes
 * part as long as its infile isn't empty; chooseInputs settles this and the later steps ask for
 * it. The output files stay open in the Run, so that their rows can be written afterwards.
 */
#include "run.h"

#include <algorithm>

#include "keywordcheck/keywordcheck.h"
#include "libqorfits_1.0/openfile.h"
#include "libqorfits_1.0/selecttable.h"
#include "libqorgen_1.0/qorrandom.h"
#include "libqorlog_1.0/report.h"
#include "libqormission/vonkio.h"
#include "libzwutils_2.7/outputs.h"
#include "parametervalues/steplimit.h"
#include "qorapp.h"
#include "qorgen.h"
#include "qormission.h"
#include "text/text.h"

using opticalbench::resolveDefinition;
using qorlog::fail;
using qorlog::logInfo;

namespace vonksim {

// Index 0 stands for JVD1 and VONK1, index 1 for JVD2 and VONK2. The names stay like this even if
// a file's header says otherwise.
Run::Run() {
    for (int i = 0; i < 2; ++i) {
        units[i].name = "JVD" + std::to_string(i + 1);
        cameras[i].name = "VONK" + std::to_string(i + 1);
    }
}

namespace {

/// The unit that an event file's header names.
std::string readInstrument(const std::string& infile) {
    const qorfits::OpenFile events(infile);
    qorfits::selectTable(events, "EVENTS");
    qormission::checkEmptyTable(events, infile);
    // In upper case, so that a header with jvd1 is accepted too.
    const std::string instrument = qorgen::strtoupper(qorfits::getKeyValStr(events, "INSTRUME"));
    if (instrument != "JVD1" && instrument != "JVD2")
        fail("INSTRUME keyword in inputfile should be JVD1 or JVD2, not " + instrument + ".");
    return instrument;
}

/// Decides which units take part. Of two files of the same unit, the one in its own place does.
void chooseInputs(const Params& par, std::array<Unit, 2>& units) {
    // Comes before the comparison, which would otherwise report two equal "none" values as the
    // same file.
    if (text::isNone(par.infile1) && text::isNone(par.infile2)) fail("No input JVD files.");
    if (par.infile1 == par.infile2) fail("JVD FITS input files are the same.");
    std::array<std::string, 2> instruments;
    for (int i = 0; i < 2; ++i) {
        const std::string& infile = i == 0 ? par.infile1 : par.infile2;
        if (text::isNone(infile)) continue;
        units[i].infile = infile;
        instruments[i] = readInstrument(infile);
        opticalbench::warnOfOtherInstrument(instruments[i], units[i].name, "file " + infile);
    }
    // With two JVD1 files the second place is cleared, with two JVD2 files the first. A place
    // without a file has an empty instrument, which never equals the other one, because at least
    // one file was given. Swapped files differ as well, so both stay where they are, with a
    // warning.
    if (instruments[0] == instruments[1]) units[instruments[0] == "JVD1" ? 1 : 0].infile.clear();
    if (!units[0].isUsed() || !units[1].isUsed())
        logInfo(2) << "Only one JVD input file" << std::endl;
}

/// Finds the file of a unit's or camera's definition and reads it.
template <typename Definition>
void readDefinition(const char* parameter, const std::string& value, const std::string& name,
                    int unit, std::string& file, Definition& definition) {
    // Stored in the unit or camera, because readDefinitions needs the first unit's file name again
    // for the coordinates.
    file = resolveDefinition(parameter, value, name);
    logInfo(2) << "Reading " << name << " TelDef file " << file << "." << std::endl;
    definition = Definition(file, unit);
    opticalbench::warnOfOtherInstrument(definition.instrument, name, "TelDef file " + file);
    logInfo(3) << "\n\n" << name << " TelDef structure:\n" << definition << std::endl;
}

void readDefinitions(const Params& par, Run& run) {
    for (int i = 0; i < 2; ++i) {
        Unit& unit = run.units[i];
        // A unit that takes no part needs no definition, so its parameter may be "none". The
        // cameras are both read in any case.
        if (!unit.isUsed()) continue;
        const std::string& value = i == 0 ? par.jvd1teldef : par.jvd2teldef;
        if (text::isNone(value)) fail("No input " + unit.name + " TelDef file.");
        readDefinition(i == 0 ? "jvd1teldef" : "jvd2teldef", value, unit.name, i + 1, unit.teldef,
                       unit.definition);
    }
    // Has to follow the loop above, which fills in teldef.
    const std::string& file = run.firstUnit().teldef;
    run.coordinates = opticalbench::readCoordinateDefinition(file, file);
    for (int i = 0; i < 2; ++i) {
        Camera& camera = run.cameras[i];
        readDefinition(i == 0 ? "vonk1teldef" : "vonk2teldef",
                       i == 0 ? par.vonk1teldef : par.vonk2teldef, camera.name, i + 1,
                       camera.teldef, camera.definition);
    }
}

void nameOutputs(const Params& par, Run& run) {
    // The number is that of the place, not a count: with the root "moved", a second unit alone
    // still gives moved2.fits. Both camera files get a name, whichever units take part.
    for (int i = 0; i < 2; ++i) {
        const std::string ending = std::to_string(i + 1) + ".fits";
        run.cameras[i].outfile = zwutils::madeUpName(par.outrootvonk + ending);
        if (run.units[i].isUsed())
            run.units[i].outfile = zwutils::madeUpName(par.outrootjvd + ending);
    }
}

/// Says whether the output had the column.
bool announceColumn(const Unit& unit, const std::string& column) {
    const bool isThere = qorfits::haveColumn(unit.events, column);
    if (isThere)
        logInfo(2) << "Overwrite " << unit.outfile << " column " << column << std::endl;
    else
        logInfo(2) << "Adding column to " << unit.outfile << ": " << column << std::endl;
    return isThere;
}

void copyEvents(Unit& unit) {
    logInfo(2) << "Creating output file " << unit.outfile << std::endl;
    // The handle stays open in the unit. findTimes, compareEpochs, createVONKFile and moveEvents
    // go on working with this copy, so the input itself isn't written to.
    qorfits::clone(unit.infile, unit.outfile, &unit.events, true);
    qorfits::move(unit.events, "EVENTS");
    for (const char* column : {"ACTX", "ACTY", "TIME"})
        if (!qorfits::haveColumn(unit.events, column))
            fail("FITS file lacks " + std::string(column) + " column");
    keywordcheck::requireTimes(unit.events, unit.infile);
    // RAWX must be in place before RAWY, which is put right after it. If both are new, the order
    // becomes RAWX, RAWY, ACTX.
    if (!announceColumn(unit, "RAWX")) qorfits::insertColBefore(unit.events, "RAWX", "1I", "ACTX");
    if (!announceColumn(unit, "RAWY")) qorfits::insertColAfter(unit.events, "RAWY", "1I", "RAWX");
    // Set for columns that were already there, too, because moveEvents may write a null into any
    // row.
    for (const char* column : {"RAWX", "RAWY"}) qorfits::setTNull(unit.events, column, -1000);
}

void compareEpochs(const std::array<Unit, 2>& units) {
    if (!units[0].isUsed() || !units[1].isUsed()) return;
    const qorfits::OpenFile second(units[1].infile);
    qorfits::selectTable(second, "EVENTS");
    keywordcheck::requireSameEpoch(units[0].events, second);
}

/// The time that all event files cover.
void findTimes(Run& run) {
    bool isFirst = true;
    for (const Unit& unit : run.units) {
        if (!unit.isUsed()) continue;
        const double start = qorfits::getKeyValDbl(unit.events, "TSTART");
        const double stop = qorfits::getKeyValDbl(unit.events, "TSTOP");
        // The latest start and the earliest stop. Files from 100.7 to 110 and from 50 to 102 give
        // 100.7 to 102. The first used unit sets both values, since the zeros in Run are no real
        // times.
        run.tstart = isFirst ? start : std::max(run.tstart, start);
        run.tstop = isFirst ? stop : std::min(run.tstop, stop);
        isFirst = false;
    }
}

/// Each step adds five rows to both cameras' streams.
void checkSteps(double interval, const Run& run) {
    // With five rows a step, this allows up to 5e7 rows for each camera.
    constexpr double most = 1e7;  // some gigabytes
    parametervalues::requireSteps("deltatvonk from TSTART to TSTOP", run.tstop - run.tstart,
                                  interval, most);
}

void seedRandom(double seed, double tstop) {
    // The fraction is dropped, so 7.8 and 7 give the same run. Whatever becomes 0, such as -0.5,
    // is replaced by the whole seconds of the stop time.
    const auto whole = static_cast<long long>(seed);
    qorgen::seedRandom(whole != 0 ? whole : static_cast<long long>(tstop));
}

void createVONKFile(Camera& camera, qorfits::FilePtr events) {
    qorfits::create(camera.outfile, "", &camera.stream);
    qorfits::addEmptyTbl(camera.stream, "VONK_DATA");
    qormission::keyword::copyAllKeywords(events, camera.stream, qormission::keyword::events);
    // Written after the keywords copied from the events, so that the camera's name stands and not
    // that of an imager unit.
    qorfits::writeKeyValStr(camera.stream, "INSTRUME", camera.name, "");
    constexpr const char* columns[][2] = {{"TIME", "1D"},        {"X_RAW", "1I"}, {"Y_RAW", "1I"},
                                          {"X", "1E"},           {"Y", "1E"},     {"QUALITY", "1I"},
                                          {"PROC_STATUS", "32X"}};
    for (const auto& [name, format] : columns)
        qorfits::insertColAfter(camera.stream, name, format, "");
    // The same value that StreamWriter writes for a reading out of range; the two must stay equal
    // for the row to count as null.
    for (const char* column : {"X_RAW", "Y_RAW"})
        qorfits::setTNull(camera.stream, column, qormission::vonkio::noPosition);
}

}  // namespace

// The order matters. The definitions depend on which units are used, and the copies on the names.
// findTimes reads the copies' headers, and both checkSteps and seedRandom need the times it finds.
// The step limit is checked before the camera files are created, and these take their keywords
// from the first used unit's open copy.
void initialize(const Params& par, Run& run) {
    chooseInputs(par, run.units);
    readDefinitions(par, run);
    nameOutputs(par, run);
    for (Unit& unit : run.units)
        if (unit.isUsed()) copyEvents(unit);
    compareEpochs(run.units);
    findTimes(run);
    checkSteps(par.deltatvonk, run);
    seedRandom(par.seed, run.tstop);
    for (Camera& camera : run.cameras) createVONKFile(camera, run.firstUnit().events);
    qorapp::writeParametersToLog();
}

}  // namespace vonksim
