/// Turns the spots that the two metrology cameras see into what corrects the positions of a unit of
/// the hard X-ray imager for the motion of the optical bench.

#include "camerastream.h"
#include "displacements.h"
#include "keywordcheck/keywordcheck.h"
#include "libqorgen_1.0/qorfile.h"
#include "libzwutils_2.7/outputs.h"
#include "offsetswriter.h"
#include "opticalbench/definitions.h"
#include "parameters.h"
#include "qorapp.h"
#include "qormission.h"
#include "toolrun/toolrun.h"

using qorlog::fail;
using qorlog::logDebug;
using qorlog::logInfo;
using qorlog::logOut;
using namespace vonk2det;
using opticalbench::CoordinateDefinition;
using qormission::teldef::JVDTelDef;
using qormission::teldef::VONKTelDef;

namespace {

// What the steps of the run hand on to each other. A camera without data keeps its null file
// pointer, and copyKeywords and doWork tell from that which streams there are.
struct Run {
    VONKTelDef vonk1, vonk2;
    JVDTelDef jvd;
    CoordinateDefinition teldef;
    qorfits::FilePtr outfp = nullptr, vonk1fp = nullptr, vonk2fp = nullptr;
};

/// Reads one metrology definition; shownName is the parameter as the user gave it.
template <typename Definition>
Definition readDefinition(const std::string& file, int unit, const char* reading,
                          const std::string& shownName, const char* title) {
    logInfo(2) << "Reading " << reading << " TelDef file " << shownName << "." << std::endl;
    const Definition definition(file, unit);
    logDebug() << "\n\n" << title << " structure:\n" << definition << std::endl;
    return definition;
}

// All three names are resolved before the first file is read. The messages about reading show the
// parameters as given, while the warnings about a wrong instrument name the resolved files.
void readDefinitions(const Params& par, Run& run) {
    using opticalbench::resolveDefinition;
    const std::string vonk1 = resolveDefinition("vonk1teldef", par.vonk1teldef, "VONK1");
    const std::string vonk2 = resolveDefinition("vonk2teldef", par.vonk2teldef, "VONK2");
    const std::string jvd = resolveDefinition("jvdteldef", par.jvdteldef, par.instrume);
    run.vonk1 = readDefinition<VONKTelDef>(vonk1, 1, "VONK1", par.vonk1teldef, "VONK1 TelDef");
    run.vonk2 = readDefinition<VONKTelDef>(vonk2, 2, "VONK2", par.vonk2teldef, "VONK2 TelDef");
    run.jvd = readDefinition<JVDTelDef>(jvd, par.jvdunit, "JVD", par.jvdteldef, "JVD TelDef-extra");
    // The imager's file is read a second time, now for its coordinate systems; JVDTelDef holds the
    // metrology values of the one unit.
    run.teldef = opticalbench::readCoordinateDefinition(jvd, par.jvdteldef);
    opticalbench::warnOfOtherInstrument(run.vonk1.instrument, "VONK1", "TelDef file " + vonk1);
    opticalbench::warnOfOtherInstrument(run.vonk2.instrument, "VONK2", "TelDef file " + vonk2);
    opticalbench::warnOfOtherInstrument(run.jvd.instrument, par.instrume, "TelDef file " + jvd);
}

// Has to run before the output is created, since creating it could already destroy an existing
// file.
void checkOutput(const Params& par) {
    if (!qorgen::isFileClobbered(par.outfilename, qorfits::getClobber()) &&
        qorgen::fileExists(par.outfilename))
        fail("Clobbering disabled, but the output file " + par.outfilename + " already exists.");
    // This holds even where clobbering is allowed, because the output would then replace the data
    // still to be read. The bang is stripped so that the bare file names are compared.
    for (const std::string& input : {par.infile1name, par.infile2name})
        if (zwutils::namesFile(input, qorgen::stripBang(par.outfilename)))
            fail("Output filename same as one of the input filenames.");
}

// Leaves the file at the extension, where later steps read its keywords and rows. A foreign
// TELESCOP is only logged, whereas a missing column or an empty table ends the run.
void openVONKDataExtension(qorfits::FilePtr file, const std::string& name,
                           const std::string& extension, const std::string& unit) {
    qorfits::move(file, extension);
    const std::string place = "extension " + extension + " of file " + name;
    const std::string telescope = qorfits::getKeyValStr(file, "TELESCOP");
    if (telescope != qormission::getTELESCOPString())
        logInfo(2) << "TELESCOP = '" << telescope << "' in " << place << ", but only "
                   << qormission::getTELESCOPString() << " files may be used." << std::endl;
    opticalbench::warnOfOtherInstrument(qorfits::getKeyValStr(file, "INSTRUME"), unit, place);

    // Checked by name at the start, so that a missing column shows up before any row has been
    // written.
    for (const char* column : {"TIME", "X_RAW", "Y_RAW", "X", "Y", "QUALITY", "PROC_STATUS"})
        if (!qorfits::haveColumn(file, column))
            fail("Cannot find column '" + std::string(column) + "' in " + extension +
                 " extension of file " + name + ".");
    if (qorfits::numRows(file) < 1)
        fail("No rows found in " + extension + " extension of file " + name + ".");
    keywordcheck::requireTimes(file, name);
    logInfo(3) << "Opened " << extension << " extension of VONK data file " << name << "."
               << std::endl;
    logInfo(3) << "All required input columns have been located in that extension." << std::endl;
}

// The file itself has been opened by now; for a camera in use this moves to its data extension,
// and for the other it only leaves a note in the log.
void openStream(const Params& par, bool isUsed, const std::string& name, const std::string& unit,
                qorfits::FilePtr file) {
    if (isUsed)
        openVONKDataExtension(file, name, par.inext, unit);
    else
        logInfo(2) << "Not using any data from " << unit << ".  No " << unit
                   << " data file was specified." << std::endl;
}

/// From the first stream that there is.
void copyKeywords(const Run& run, const char* header, qormission::keyword::Filetype kind) {
    if (run.vonk1fp)
        logInfo(3) << "Copying " << header << " keywords from VONK1 input file." << std::endl;
    // VONK1 wins if both are there. The keywords come from wherever the input stands at the
    // moment, so the same call serves the primary header and, after openStream, the extension. At
    // least one stream must be open.
    qormission::keyword::copyAllKeywords(run.vonk1fp ? run.vonk1fp : run.vonk2fp, run.outfp, kind);
}

// Called once the table exists and the input's keywords have been copied, so that these values go
// into the table's header and are the last ones written.
void writeOrigin(const Params& par, qorfits::FilePtr output) {
    // With VONK1 alone, CAM1DATA becomes YES with "Data from VONK1 included", and CAM2DATA becomes
    // NO with "Data from VONK2 NOT included".
    const auto writeCamera = [&](const char* key, bool isUsed, const std::string& unit) {
        qorfits::writeKeyValStr(output, key, isUsed ? "YES" : "NO",
                                "Data from " + unit + (isUsed ? " included" : " NOT included"));
    };
    writeCamera("CAM1DATA", par.usevonk1(), "VONK1");
    writeCamera("CAM2DATA", par.usevonk2(), "VONK2");
    qorfits::writeKeyValStr(output, "ORIGSYS", par.startsys, "Originating coordinate system");
    qorfits::writeKeyValStr(output, "DESTSYS", "ACT", "Destination coordinate system");
    qorfits::writeKeyComment(output,
                             "ORIGSYS/DESTSYS keywords indicate the coordinate system\n"
                             "transformation ORIGSYS->DESTSYS for which the DELTARAWX\n"
                             "and DELTARAWY offsets are calculated.");
    qorfits::writeKeyValStr(output, "INSTRUME", par.instrume, "Instrument name");
}

// The order matters: the output is checked before it is created, the primary keywords are copied
// before openStream moves the inputs to their extensions, and the table is there before its
// columns and keywords are written.
void initialize(const Params& par, Run& run) {
    readDefinitions(par, run);
    checkOutput(par);
    if (par.usevonk1()) qorfits::open(par.infile1name, "", &run.vonk1fp);
    if (par.usevonk2()) qorfits::open(par.infile2name, "", &run.vonk2fp);

    qorfits::create(par.outfilename, "", &run.outfp);
    copyKeywords(run, "primary header", qormission::keyword::primary);
    // Follows the copying, since the keywords come from a camera's file while the output belongs
    // to the imager unit.
    qorfits::writeKeyValStr(run.outfp, "INSTRUME", par.instrume, "Instrument name");

    openStream(par, par.usevonk1(), par.infile1name, "VONK1", run.vonk1fp);
    openStream(par, par.usevonk2(), par.infile2name, "VONK2", run.vonk2fp);
    // Rows are matched by comparing their TIME values directly, which means something only if both
    // files count from the same epoch.
    if (par.usevonk1() && par.usevonk2()) keywordcheck::requireSameEpoch(run.vonk1fp, run.vonk2fp);
    qorfits::addEmptyTbl(run.outfp, par.outext);
    defineOutputColumns(run.outfp);
    copyKeywords(run, "extension", qormission::keyword::extension);
    writeOrigin(par, run.outfp);
    qorapp::writeParametersToLog();
}

Bench describeBench(const Params& par, const Run& run) {
    // Doesn't check the number it gets, so it may be called only after the geometry has been
    // built, as in the return statement below.
    const auto scaleOf = [&](const char* system) {
        const int number = getCoordSystemNumberFromName(run.teldef.get(), system);
        const COORDDEF& coordinates = run.teldef->systems[number];
        return Vector{coordinates.x_scale, coordinates.y_scale};
    };
    // The geometry sees to it that both systems are there.
    const VONKJVDGeometry geometry(run.vonk1, run.vonk2, run.jvd, *run.teldef, par.startsys,
                                   par.jvdteldef);
    // The values fill Bench by position and must follow the order of its members; the RAW and FOC
    // scales share a type and could be swapped unnoticed.
    return {run.vonk1,      run.vonk2,     run.jvd, geometry, par.startsys == "RAW",
            scaleOf("RAW"), scaleOf("FOC")};
}

// Each pass holds at most one row from each camera and either writes one output row or skips. The
// loop goes on while either stream still has a row, so the longer one is used up to its end.
void doWork(const Params& par, const Run& run) {
    const Bench bench = describeBench(par, run);
    CameraStream vonk1("VONK1", run.vonk1fp), vonk2("VONK2", run.vonk2fp);
    OffsetsWriter offsets(bench, par.flipfactor, run.outfp);
    logInfo(3) << "Matching times between VONK data and calculating offsets..." << std::endl;

    long long iterations = 0;
    // Both streams are asked each time.
    for (; vonk1.fetch(iterations) | vonk2.fetch(iterations); ++iterations) {
        // Matching compares just the two rows at hand, so it would miss partners if a stream ran
        // backwards in time. A single stream has nothing to be matched with and isn't held to
        // this.
        if (run.vonk1fp && run.vonk2fp) {
            vonk1.requireOrder();
            vonk2.requireOrder();
        }
        if (qorlog::get_debug()) {
            vonk1.logHeldRow();
            vonk2.logHeldRow();
        }
        // The single bar calls reject on both streams even if the first already says yes; one
        // rejection is enough for the pass to write nothing.
        if (!(vonk1.reject() | vonk2.reject()))
            offsets.write(vonk1, vonk2, iterations);
        else if (qorlog::get_debug())
            logDebug() << "No computation. Skipping to next row.  iter = " << iterations
                       << "; VONK1 row number = " << vonk1.rowsRead()
                       << "; VONK2 row number = " << vonk2.rowsRead() << std::endl;
    }

    logInfo(2) << "Finished calculating positions." << std::endl;
    logInfo(2) << "VONK1 data file:        " << par.infile1name << std::endl;
    logInfo(2) << "VONK2 data file:        " << par.infile2name << std::endl;
    logInfo(2) << "Output file:            " << par.outfilename << std::endl;
    vonk1.logCounts();
    vonk2.logCounts();
    offsets.logCounts();
    // Skipped passes count too: 10 iterations of which 2 were rejected leave 8 rows written.
    logInfo(2) << "Number of iterations of main loop:        " << iterations << std::endl;
    // Waits until after the loop because the time of the last row is known only then.
    offsets.writeTimes();
    writeLegends(run.outfp);
}

// Takes the output first and then the inputs; the pointer of a camera without data is still null
// here.
void finalize(Run& run) {
    qorfits::close(run.outfp);
    qorfits::close(run.vonk1fp);
    qorfits::close(run.vonk2fp);
    logOut() << "Finished vonk2det." << std::endl;
}

}  // namespace

// par and run live here because the four steps share them by reference: the first fills par,
// initialize fills run, and the work and the closing build on both.
int main(int argc, char** argv) {
    Params par;
    Run run;
    return toolrun::runTool(
        argc, argv, [&] { par = getPar(); }, [&] { initialize(par, run); },
        [&] { doWork(par, run); }, [&] { finalize(run); });
}
