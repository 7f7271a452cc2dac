/// Converts attitudes between quaternions, Euler angles and pointings: a column of a file, or one
/// attitude that is given as numbers.

#include <algorithm>
#include <filesystem>
#include <stdexcept>

#include "alignmentchoice.h"
#include "arithmetic/angles.h"
#include "editedcopy/editedcopy.h"
#include "fitscalls/fitscalls.h"
#include "libqorfits_1.0/openfile.h"
#include "libqorfits_1.0/readtable.h"
#include "libzwutils_2.7/inputnames.h"
#include "libzwutils_2.7/itemlist.h"
#include "libzwutils_2.7/outputs.h"
#include "outputforms.h"
#include "parametervalues/numberlist.h"
#include "qorlog.h"
#include "vuq.h"
#include "zwinitrun/olderrun.h"
#include "zwio.h"
#include "zwutils.h"

using attitudeform::AttitudeForm, attitudeform::AttitudeValues, attitudeform::elementCount;
using zwinitrun::readFileName;
using zwinitrun::readFlag;
using zwinitrun::readText;
using namespace drelvask;

namespace {

constexpr int longestName = 1023, longestColumn = 70;

// isFile decides which of the two groups below gets filled; the other keeps its defaults, so
// outputs is empty when one attitude is given as numbers.
struct DrelvaskParams {
    std::string input;
    AttitudeForm inform{};
    std::string alignfile;
    bool isFile = false;
    bool debug = false;
    // To convert one attitude:
    AttitudeValues values{};
    // To convert a file:
    std::string outfile, attext, incol;
    std::vector<OutputColumn> outputs;

    // Says whether the conversion of a column needs the alignment. It has no part between
    // quaternions and Euler angles, and initialize then makes do with NONE.
    bool usesPointing() const {
        return inform == AttitudeForm::pointing ||
               std::ranges::any_of(outputs, [](const OutputColumn& output) {
                   return output.form == AttitudeForm::pointing;
               });
    }
};

struct Run {
    DrelvaskParams par;
    // The deleter is a function pointer, so a unique_ptr of this type has no default constructor
    // and needs it named.
    AlignPtr align{nullptr, &destroyAlign};
    // Stays empty for one attitude, and for a file until initialize has passed checkFiles; cleanUp
    // has nothing to do then.
    std::optional<editedcopy::EditedCopy> output;
    bool isComplete = false;
};

AttitudeForm readForm() {
    const std::string name = readText("inform", longestColumn);
    const std::optional<AttitudeForm> form = attitudeform::findAttitudeForm(name);
    if (!form) throw std::runtime_error("Input attitude format '" + name + "' is not valid.");
    return *form;
}

/// One item is a file's name; as many as the form has elements are numbers. So are none, between
/// commas, which count as zeros.
void classifyInput(DrelvaskParams& par) {
    int status = 0;
    const std::vector<std::string> items = zwutils::itemsOf(par.input, ',', status);
    const int count = static_cast<int>(items.size());
    // With inform=EULER, "80,110,57" has 3 items and is an attitude, "att.fits" has 1 and is a
    // file, and "1,2" has 2 and is refused.
    const bool isAttitude = count == 0 || count == elementCount(par.inform);
    par.isFile = count == 1;
    if (par.input.empty() || status != 0 || !(par.isFile || isAttitude))
        throw std::runtime_error("Cannot understand input value \"" + par.input + "\". Quitting.");
    if (par.isFile) return;
    // The count was checked above, so this can't write beyond the form's elements. What isn't
    // written stays zero from the initializer.
    std::ranges::transform(items, par.values.begin(), [](const std::string& item) {
        return parametervalues::entryOf("input", item);
    });
    // Only quaternions and pointings are refused below, for instance 0,0,0,0 for the one and a
    // declination of 122 for the other.
    if (!attitudeform::isNullAttitude(par.inform, par.values)) return;
    if (par.inform == AttitudeForm::quat)
        throw std::runtime_error(
            "The input quaternion is the zero quaternion, which cannot be converted.");
    if (par.inform == AttitudeForm::pointing)
        throw std::runtime_error("The input declination is not from -90 to 90 degrees.");
}

void readFileParameters(DrelvaskParams& par) {
    par.outfile = readFileName("outfile");
    par.attext = readText("attext", longestColumn);
    par.incol = readText("incol", longestColumn);
    const std::string names = readText("outcol", longestName);
    par.outputs = pairOutputs(readText("outform", longestName), names, par.inform, par.incol);
}

// inform comes before classifyInput, which needs the form's number of elements to tell numbers
// from a file name. The parameters of a file are read only if the input is one.
void readParameters(Run& run) {
    DrelvaskParams& par = run.par;
    par.input = readText("input", longestName);
    par.inform = readForm();
    par.alignfile = readFileName("alignfile");
    classifyInput(par);
    if (par.isFile) readFileParameters(par);
    par.debug = readFlag("debug");
    qorlog::set_debug(par.debug);
}

// Runs before the copy is made, so a refusal here leaves no output. An alignfile that is also the
// input or the output is refused whatever clobber says; the checks after that apply only without
// clobber.
void checkFiles(const DrelvaskParams& par) {
    const std::string &input = par.input, &output = par.outfile;
    if (!std::filesystem::is_regular_file(zwutils::inputPath(input)))
        throw std::runtime_error("input file " + input + " does not exist.");
    if (zwutils::namesFile(par.alignfile, input))
        throw std::runtime_error("alignfile " + par.alignfile +
                                 " cannot be the same file as the input file.");
    if (zwutils::namesFile(par.alignfile, output))
        throw std::runtime_error("alignfile " + par.alignfile +
                                 " cannot be the same file as the output file.");
    if (qorfits::getClobber()) return;
    // This must come before the test for an existing output, which would catch the case too, but
    // with a message that doesn't name the cause.
    if (zwutils::namesFile(input, output))
        throw std::runtime_error(
            "Will not overwrite infile with outfile because they refer to the same file, and "
            "clobber is disabled.");
    if (std::filesystem::exists(output))
        throw std::runtime_error("Output file " + output +
                                 " already exists, and clobber is disabled.  Will not overwrite "
                                 "that file.");
}

bool isReal(qorfits::FilePtr file, const std::string& column) {
    const int type = qorfits::columnType(file, column);
    return type == 'D' || type == 'E';
}

// convertRows reads the column into one AttitudeValues, so the length must match the form exactly:
// a column of 3 elements under inform=QUAT, which needs 4, ends here.
void checkInputColumn(qorfits::FilePtr file, const DrelvaskParams& par) {
    const long long elements = qorfits::columnRepeat(file, par.incol);
    if (elements != elementCount(par.inform))
        throw std::runtime_error("Input attitude column " + par.incol + " has vectors of " +
                                 std::to_string(elements) + " elements, but the attitude format " +
                                 attitudeform::nameOf(par.inform) + " requires vectors with " +
                                 std::to_string(elementCount(par.inform)) + " elements.");
    if (!isReal(file, par.incol))
        throw std::runtime_error("Input attitude column " + par.incol +
                                 " is not of a floating-point type.");
}

// A column that is there is reused if its length is right, in single precision too, and its values
// are overwritten. A missing one is added in double precision right behind incol, as 4D for a
// quaternion. Of two new columns the one added last therefore stands first: with ANGLES before AIM
// in outputs, the file gets QPARAM, AIM, ANGLES.
void prepareOutputColumn(qorfits::FilePtr file, const std::string& incol,
                         const OutputColumn& output) {
    const int elements = elementCount(output.form);
    if (!qorfits::haveColumn(file, output.name))
        qorfits::insertColAfter(file, output.name, std::to_string(elements) + "D", incol);
    else if (qorfits::columnRepeat(file, output.name) != elements || !isReal(file, output.name))
        throw std::runtime_error(
            "Output attitude column '" + output.name +
            "' exists but is of the wrong vector type or has the wrong number of elements for "
            "attitude format '" +
            attitudeform::nameOf(output.form) +
            "'. Delete the column from the input file, or choose a new outcol name.");
}

/// Also of output columns that are there already.
void requireDegrees(const DrelvaskParams& par) {
    // This opens the input and not the copy, so a column that prepareOutputColumn has just added
    // isn't in it.
    const qorfits::OpenFile input(par.input, par.attext);
    const auto require = [&](AttitudeForm form, const std::string& column) {
        if (form != AttitudeForm::quat)
            fitscalls::requireUnit(qorfits::cfitsioForKeywords(input), {column.c_str()}, "deg");
    };
    require(par.inform, par.incol);
    for (const OutputColumn& output : par.outputs) require(output.form, output.name);
}

// The alignment comes first, so an unreadable alignfile fails before a copy exists. The columns
// are checked in the copy, after the move to attext; a failure from then on is left to cleanUp,
// which discards the copy.
void initialize(Run& run) {
    const DrelvaskParams& par = run.par;
    // One attitude is converted to all forms, pointing among them, so it needs the alignment. For
    // a column with only quaternions and Euler angles, the alignfile isn't read.
    const bool needsAlignment = !par.isFile || par.usesPointing();
    run.align = chooseAlignment(needsAlignment ? par.alignfile : "NONE");
    if (par.debug) printAlign(run.align.get(), stdout);
    if (!par.isFile) return;
    checkFiles(par);
    run.output.emplace(par.input, par.outfile);
    zovtaq_chat(3, "drelvask info: Input file %s copied as output file %s.\n", par.input.c_str(),
                run.output->outputName().c_str());
    const qorfits::FilePtr file = run.output->file();
    qorfits::move(file, par.attext);
    checkInputColumn(file, par);
    for (const OutputColumn& output : par.outputs) prepareOutputColumn(file, par.incol, output);
    requireDegrees(par);
}

// Connects the columns to given and found once; for each row, the conversion then fills found from
// given, and writeRow puts it into the file. A null attitude doesn't stop the run but comes out as
// NaN.
void convertRows(const DrelvaskParams& par, const ALIGN& align, qorfits::FilePtr file) {
    AttitudeValues given{};
    // Must keep its size from here on, because the router is given pointers to its elements.
    std::vector<AttitudeValues> found(par.outputs.size());
    qorfits::Router row(file);
    row.connectFixedLengthArray(qorfits::readOnly, par.incol, given.data());
    for (size_t i = 0; i < found.size(); ++i)
        row.connectFixedLengthArray(qorfits::writeOnly, par.outputs[i].name, found[i].data());
    qorfits::forEachRow(file, [&] {
        for (size_t i = 0; i < found.size(); ++i)
            found[i] = attitudeform::convertAttitude(given, par.inform, par.outputs[i].form, align);
        qorfits::writeRow(file);
    });
}

void finishHeader(qorfits::FilePtr file) {
    // The checksum must know the history.
    qorfits::disableParameterStamping(file);
    // Both calls share one status, and fits_write_chksum does nothing when it is already set, so
    // one test at the end catches either failure.
    int status = 0;
    ZWpar_stamp(qorfits::cfitsio(file), 0, &status);
    // The sums cover the current HDU only, and a later change to it would make them wrong.
    fits_write_chksum(qorfits::cfitsio(file), &status);
    if (status != 0)
        throw std::runtime_error("Could not write task parameters to attitude header of " +
                                 qorfits::fileName(file) + ".");
}

void saveResults(const AttitudeValues& quat, const AttitudeValues& euler,
                 const AttitudeValues& pointing) {
    const std::pair<const char*, double> results[] = {
        {"quatx", quat[0]},      {"quaty", quat[1]},     {"quatz", quat[2]},
        {"quatr", quat[3]},      {"eulerphi", euler[0]}, {"eulertheta", euler[1]},
        {"eulerpsi", euler[2]},  {"outra", pointing[0]}, {"outdec", pointing[1]},
        {"outroll", pointing[2]}};
    for (const auto& [name, value] : results)
        if (vuq_trad_set_double(name, value) != 0)
            throw std::runtime_error(
                "Could not save output quaternion, Euler angles, and pointing to output "
                "parameters.");
}

// Converts to all three forms, the input's own included, so a quaternion of another length is also
// brought to unit length before it is shown and saved.
void convertValues(const DrelvaskParams& par, const ALIGN& align) {
    const auto convert = [&](AttitudeForm form) {
        return attitudeform::convertAttitude(par.values, par.inform, form, align);
    };
    const AttitudeValues quat = convert(AttitudeForm::quat), euler = convert(AttitudeForm::euler);
    const AttitudeValues pointing = convert(AttitudeForm::pointing);
    const QUAT q{{quat[0], quat[1], quat[2], quat[3]}};
    // EULER takes radians where AttitudeValues has degrees, so 110 becomes about 1.92. POINTING
    // below stays in degrees, and saveResults gets the unconverted values.
    const EULER turns{angles::radians(euler[0]), angles::radians(euler[1]),
                      angles::radians(euler[2])};
    const POINTING direction{pointing[0], pointing[1], pointing[2]};
    std::printf("Quaternion     : ");
    printQuat(&q, stdout);
    std::printf("\nEuler angles   : ");
    printEulerDeg(&turns, stdout);
    std::printf("\nPointing angles: ");
    printPointing(&direction, stdout);
    std::printf("\n");
    saveResults(quat, euler, pointing);
}

// isComplete is set last, so an exception from the rows or the header leaves it false and cleanUp
// discards the copy. It stays false for one attitude as well, which has no effect without an
// output.
void process(Run& run) {
    if (!run.par.isFile) return convertValues(run.par, *run.align);
    convertRows(run.par, *run.align, run.output->file());
    finishHeader(run.output->file());
    run.isComplete = true;
}

void cleanUp(Run& run) {
    if (!run.output) return;
    // This may throw, for instance when the output's name has been taken meanwhile; then no
    // message of success follows, and attempt reports the error.
    run.output->finish(run.isComplete);
    const char* const name = run.output->outputName().c_str();
    if (run.isComplete)
        zovtaq_chat(1, "drelvask info: Output file %s is complete.\n", name);
    else if (run.par.debug)
        zovtaq_chat(1, "drelvask info: Incomplete temporary output file %s.tmp was written.\n",
                    name);
    else
        zovtaq_chat(1, "drelvask info: Output file %s was not created.\n", name);
}

// Turns an exception into a logged error and false, so that succeeds can go on to the clean-up.
// Anything not derived from std::exception passes through.
bool attempt(void (*step)(Run&), Run& run) {
    try {
        step(run);
        return true;
    } catch (const std::exception& error) {
        zovtaq_chat(0, "drelvask error: %s\n", error.what());
        return false;
    }
}

/// Runs the steps up to the first that fails, and always the clean-up.
bool succeeds(Run& run) {
    // The order is fixed: each step uses what the ones before it have put into run. The text
    // completes the sentence "Quitting due to problems".
    const struct {
        void (*step)(Run&);
        const char* failure;
    } steps[] = {{readParameters, "reading or using parameters"},
                 {initialize, "with initialization"},
                 {process, "processing the attitude data"}};
    bool isGood = true;
    for (const auto& [step, failure] : steps) {
        isGood = attempt(step, run);
        if (isGood) continue;
        zovtaq_chat(0, "drelvask error: Quitting due to problems %s.\n", failure);
        break;
    }
    // The call must stay on the left of &&: with isGood first, a failed step would skip the
    // clean-up. A clean-up that fails turns a good run into a failed one.
    return attempt(cleanUp, run) && isGood;
}

void convert() {
    zovtaq_chat(1, "drelvask info: Started.\n");
    Run run;
    const bool isGood = succeeds(run);
    zovtaq_chat(1, "drelvask info: Finished.\n");
    // The errors have been logged by now, so this only carries the exit status 1.
    if (!isGood) throw zwinitrun::ReportedFailure{1};
}

}  // namespace

int main(int argc, char** argv) { return zwinitrun::runOlderTool(argc, argv, convert); }
