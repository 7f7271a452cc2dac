/// Makes an attitude file of measured image offsets, with which the coordinates of events are
/// corrected for the motion of the optical bench.

#include <strings.h>

#include <memory>
#include <stdexcept>

#include "fitscalls/fitscalls.h"
#include "fitscalls/times.h"
#include "keywordcheck/keywordcheck.h"
#include "libqorfits_1.0/openfile.h"
#include "libtrasvfits/attitudeoutput.h"
#include "libtrasvfits/teldef.h"
#include "libvuq_2.9/parameters.h"
#include "libzwutils_2.7/calibrationsearch.h"
#include "offsetattitude.h"
#include "text/text.h"
#include "zwinitrun/olderrun.h"
#include "zwio.h"
#include "zwutils.h"

using zwinitrun::readFileName;
using zwinitrun::readFlag;
using zwinitrun::readText;
using namespace skelvon;

namespace {

using TelDefPtr = std::unique_ptr<TELDEF2, decltype(&destroyTelDef2)>;
using AttitudeOutPtr = std::unique_ptr<ATTOUT, decltype(&closeAttOut)>;

// The parameters as read, except that teldeffile may ask for a search until resolveDefinition puts
// the path found in its place.
struct SkelvonParams {
    std::string infile, outfile, teldeffile, startsys;
    bool debug = false;
    std::string deltaxcol, deltaycol, sincol, coscol;
};

SkelvonParams readParams() {
    SkelvonParams par;
    par.infile = readFileName("infile");
    par.outfile = readFileName("outfile");
    par.teldeffile = readFileName("teldeffile");
    par.startsys = readText("startsys", 70);
    par.debug = readFlag("debug");
    par.deltaxcol = readText("deltaxcol", 70);
    par.deltaycol = readText("deltaycol", 70);
    par.sincol = readText("sincol", 70);
    par.coscol = readText("coscol", 70);
    return par;
}

/// The rows of the input that have a time and an offset.
class OffsetInput {
public:
    // Leaves the file at its first row, with the columns connected, so that read can be called at
    // once. A missing table, column or unit of seconds ends the run here, before an output file
    // exists.
    explicit OffsetInput(const SkelvonParams& par) : file_(par.infile), row_(file_) {
        // The search for a table starts only from the primary HDU; a file that opens at another
        // extension stays there.
        if (qorfits::isPrimary(file_) && !qorfits::firstHDU(file_, qorfits::binaryTable))
            throw std::runtime_error("Can't open infile " + par.infile + ": it has no table");
        const auto has = [this](const std::string& name) {
            return qorfits::haveColumn(file_, name);
        };
        if (!has(par.deltaxcol) || !has(par.deltaycol) || !has("TIME"))
            throw std::runtime_error("Could not find columns " + par.deltaxcol + ", " +
                                     par.deltaycol + ", or TIME in " + par.infile);
        fitscalls::requireUnit(keywords(), {"TIME"}, "s");
        keywordcheck::requireTimes(file_, par.infile);
        connect("TIME", offset_.time, timeIsNull_);
        connect(par.deltaxcol, offset_.x, xIsNull_);
        connect(par.deltaycol, offset_.y, yIsNull_);
        // Both columns are needed. With one alone neither is connected, so offset_ keeps the sine
        // 0 and cosine 1 that it starts with, and its null flags stay 0: each row then has a shift
        // but no turn.
        if (has(par.sincol) && has(par.coscol)) {
            connect(par.sincol, offset_.sine, sineIsNull_);
            connect(par.coscol, offset_.cosine, cosineIsNull_);
        } else {
            zovtaq_chat(4,
                        "Warning: Could not find one or both of the input file columns containing "
                        "the cosine or sine of the rotation angle.\nContinuing by assuming that no "
                        "time-dependent rotation is involved.\n");
        }
        qorfits::firstRow(file_);
    }

    /// To look at the header with.
    fitsfile* keywords() const { return qorfits::cfitsioForKeywords(file_); }
    /// False behind the last one.
    bool read(Offset& offset) {
        // The row to be read next is the current one on entry. The loop's own step passes over
        // rows that are left out, while a good row must be passed before the return, or the next
        // call would give it again.
        for (; qorfits::readOK(file_); qorfits::nextRow(file_)) {
            qorfits::readRow(file_);
            if (timeIsNull_ || xIsNull_ || yIsNull_) continue;
            // The caller gets a copy, so that replacing a null angle below doesn't change the
            // connected members.
            offset = offset_;
            // One null is enough to drop the turn, since half a pair is no rotation: a null sine
            // with cosine 1 gives 0 and 1.
            if (sineIsNull_ || cosineIsNull_) {
                offset.sine = 0;
                offset.cosine = 1;
            }
            qorfits::nextRow(file_);
            return true;
        }
        return false;
    }

private:
    // Reading a row fills value and isNull through the references given here. They are members, so
    // an OffsetInput must not be copied or moved after it is built.
    void connect(const std::string& column, double& value, char& isNull) {
        row_.connectScalar(qorfits::readOnly, column, value, &isNull);
    }

    // Must be declared before row_, which is built from it.
    qorfits::OpenFile file_;
    qorfits::Router row_;
    Offset offset_{};
    char timeIsNull_ = 0, xIsNull_ = 0, yIsNull_ = 0, sineIsNull_ = 0, cosineIsNull_ = 0;
};

// Replaces a teldeffile that begins with QUIRN, in upper or lower case, by the path of the best
// match in the calibration database, and leaves other values as they are. The query is made from
// infile.
void resolveDefinition(SkelvonParams& par) {
    if (strncasecmp(par.teldeffile.c_str(), "QUIRN", 5) != 0) return;
    try {
        calibration::Query query = calibration::queryFor(par.infile, "TELDEF");
        query.fileType = "TelDef";
        par.teldeffile = calibration::findBest(query).path;
    } catch (const std::runtime_error& failure) {
        throw std::runtime_error("teldef_path=\nunable to resolve teldeffile=" + par.teldeffile +
                                 ": " + failure.what());
    }
    // The parameter itself gets the path too, so that it agrees with par from here on.
    vuq::set("teldeffile", par.teldeffile);
    ZWpar_note("teldeffile", "%s", par.teldeffile.c_str());
}

// The caller owns the definition, which destroyTelDef2 frees when the pointer goes.
TelDefPtr openDefinition(const SkelvonParams& par) {
    TELDEF2* teldef = nullptr;
    if (readTelDef2(par.teldeffile.c_str(), &teldef) != 0)
        throw std::runtime_error("Can't open teldef " + par.teldeffile);
    if (par.debug) printTelDef2(teldef, stdout);
    return {teldef, &destroyTelDef2};
}

/// Definitions that don't tell the types of their steps have one kind of attitude, that of the sky.
constexpr double formatWithStepTypes = 0.2;

// Gives the index of the system in which the offsets were measured. Step i leads from system i to
// system i + 1, so the index is also that of the step that the attitudes are for. SKY_FROM stands
// for the system before the sky and is taken only where the definition has no step types, as
// otherwise several steps may use attitudes.
int findSystem(const SkelvonParams& par, const TELDEF2& teldef, bool hasStepTypes) {
    const bool isSkyFrom = text::isEqualNoCase(par.startsys, "SKY_FROM");
    if (isSkyFrom && hasStepTypes)
        throw std::runtime_error(
            "Please specify an originating coordinate system name in the startsys parameter.  "
            "'SKY_FROM' is not compatible with the TelDef file.");
    const int number = isSkyFrom ? teldef.sky_coordsys - 1
                                 : getCoordSystemNumberFromName(&teldef, par.startsys.c_str());
    const auto refuse = [&](const std::string& what) {
        throw std::runtime_error("startsys '" + par.startsys + "' is not a " + what + " for " +
                                 teldef.mission + " " + teldef.instrument +
                                 " found in TelDef file " + par.teldeffile + ".");
    };
    // Comes before the number is used as an index below.
    if (number < 0) refuse("coordinate system");
    // No step leads out of the last system: with 4 steps the systems are 0 to 4, and 4 is refused.
    // This also keeps trtypes[number] here and systems[number + 1] in writeKeywords within range.
    if (number == std::ssize(teldef.steps)) refuse("possible originating coordinate system");
    if (hasStepTypes && teldef.trtypes[number] != trSkyAtt)
        throw std::runtime_error(
            "startsys '" + par.startsys +
            "' is not associated with a subsequent coordinate transformation involving an attitude "
            "file.");
    return number;
}

// Collects what findAttitude needs: the centre of the turn, the scale and the alignment.
OriginatingSystem describeSystem(const TELDEF2& teldef, int number, bool hasStepTypes) {
    const COORDDEF& system = teldef.systems[number];
    const bool leadsToLast = number == std::ssize(teldef.steps) - 1;
    // Without step types the scale and alignment come from the step to the sky, whichever system
    // startsys names.
    const TRSKYATT& step = teldef.steps[hasStepTypes ? number : teldef.sky_coordsys - 1].skyatt;
    // The step to the last system has its scale ready. For an earlier one it follows from the
    // focal length and the size of a pixel in the same unit: 10000 / 0.05 gives 200000 pixels a
    // radian.
    const double scale =
        leadsToLast ? step.pixels_per_radian : step.focal_length / teldef.pixel_scales[number];
    return {system.x_center, system.y_center, scale, step.align};
}

void printQuatLine(const char* name, const QUAT& q) {
    std::printf("%s = (", name);
    printQuat(&q, stdout);
    std::printf(")\n");
}

void printSteps(const Offset& offset, const OffsetAttitude& found, const ALIGN& align) {
    std::printf("\ntime=%f\n", offset.time);
    const struct {
        const char* name;
        const XFORM2D& xform;
    } xforms[] = {
        {"xf_trans:", found.translation}, {"xf_rot:", found.rotation}, {"xf_final:", found.final}};
    for (const auto& [name, xform] : xforms) {
        std::printf("%s\n", name);
        printXform2d(&xform, stdout);
    }
    const EULER angles = toEulerAngles(found.change);
    printQuatLine("delta_q    ", found.change);
    std::printf("phi=%g theta=%g psi=%g\n", angles.phi, angles.theta, angles.psi);
    printQuatLine("alignment_q", align.quat);
    printQuatLine("delta_q    ", found.change);
    // The first three components, the vector part, are the ones that findAttitude turns into the
    // satellite's frame.
    const double* v = found.attitude.p;
    std::printf("q_out       = [%f %f %f]\n", v[0], v[1], v[2]);
}

// What convertRows has written. Without rows all stay 0, and so do the time keywords made from
// them.
struct Span {
    long rows = 0;
    double start = 0, stop = 0;
};

// Writes one attitude for each row that read gives, in the order of the input. The span runs from
// the first of these rows to the last, so it covers all of them only if the times ascend.
Span convertRows(OffsetInput& input, const OriginatingSystem& system, bool debug, ATTOUT* output) {
    Span span;
    Offset offset{};
    while (input.read(offset)) {
        zovtaq_chat(5, "time=%.17g deltax=%.17g deltay=%.17g sin_angle=%.17g cos_angle=%.17g\n",
                    offset.time, offset.x, offset.y, offset.sine, offset.cosine);
        const OffsetAttitude found = findAttitude(offset, system);
        if (debug) printSteps(offset, found, system.align);
        addAttOutRow(output, &found.attitude, offset.time);
        // Counts the row and, as the old count is compared, sets the start for the first one only.
        if (span.rows++ == 0) span.start = offset.time;
        span.stop = offset.time;
    }
    return span;
}

// CFITSIO calls do nothing once the status is non-zero, so the first error stays in output->status
// through all of these.
void writeKeywords(const Span& span, const TELDEF2& teldef, int system, ATTOUT* output) {
    const auto write = [output](const char* key, const std::string& name, const char* comment) {
        fits_update_key_str(output->fits, key, name.c_str(), comment, &output->status);
    };
    const auto writeTime = [output](const char* key, double time, const char* comment) {
        // A positive number makes CFITSIO write an exponent form, here with 16 significant digits:
        // for a time near 1e8 s that is a resolution of 1e-7 s.
        constexpr int decimals = 15;
        fits_update_key_dbl(output->fits, key, time, decimals, comment, &output->status);
    };
    write("ORIGSYS", teldef.systems[system].name, "Originating coordinate system");
    write("DESTSYS", teldef.systems[system + 1].name, "Destination coordinate system");
    writeTime("TSTART", span.start, "Start time");
    writeTime("TSTOP", span.stop, "Stop time");
    writeTime("TELAPSE", span.stop - span.start, "Elapsed time");
}

// Checks the input, definition and startsys before it creates the output, so that a wrong
// parameter leaves no file behind.
void makeAttitudes() {
    SkelvonParams par = readParams();
    OffsetInput input(par);
    resolveDefinition(par);
    const double version = getTelDefFormatVersion(par.teldeffile.c_str());
    const bool hasStepTypes = version >= formatWithStepTypes;
    const TelDefPtr teldef = openDefinition(par);
    const int number = findSystem(par, *teldef, hasStepTypes);
    const OriginatingSystem system = describeSystem(*teldef, number, hasStepTypes);

    // Closes the file also when a later step throws.
    AttitudeOutPtr output(createAttOut(par.outfile.c_str()), &closeAttOut);
    if (!output) throw std::runtime_error("Can't open output file " + par.outfile);
    setAttOutMission(output.get(), teldef->mission.c_str());
    fitscalls::copyTimeKeywords(input.keywords(), output->fits, &output->status);
    const Span span = convertRows(input, system, par.debug, output.get());
    // Files made with a definition without step types get no DESTSYS; tavrend's readDestination
    // then takes them to lead to the highest system.
    if (hasStepTypes) writeKeywords(span, *teldef, number, output.get());
    ZWpar_stamp(output->fits, 0, &output->status);
    // Closed by hand, since a deleter can't report a failure; release keeps it from being closed
    // twice.
    if (closeAttOut(output.release()) != 0)
        throw std::runtime_error("Can't write output file " + par.outfile);
    zovtaq_chat(0, "skelvon finished processing %ld rows.\n", span.rows);
    zovtaq_chat(1, "skelvon tstart = %.15g; tstop = %.15g; telapse = %.15g\n", span.start,
                span.stop, span.stop - span.start);
}

}  // namespace

int main(int argc, char** argv) { return zwinitrun::runOlderTool(argc, argv, makeAttitudes); }
