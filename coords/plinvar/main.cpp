/// Converts a position, or the shapes of a region file, from one coordinate system of a telescope
/// definition to another, to equatorial coordinates or to those of the telescope.

#include <fstream>

#include "coordchain/definitionfile.h"
#include "coordchain/properties.h"
#include "journey.h"
#include "libqorlog_1.0/report.h"
#include "libzwutils_2.7/itemlist.h"
#include "libzwutils_2.7/outputs.h"
#include "parameters.h"
#include "pixels.h"
#include "regionreader.h"
#include "regionwriter.h"
#include "text/text.h"
#include "vuq.h"
#include "zwapprun/recordrun.h"
#include "zwapprun/zwapprun.h"
#include "zwutils.h"

using coordchain::Properties;
using qorlog::fail;
using qorlog::logError;
using qorlog::logInfo;
using qorlog::logWarning;
using namespace plinvar;

namespace {

// The state that the steps of a run hand on to each other, filled roughly from top to bottom.
// conditions holds bare pointers into properties, so the inner vectors must neither change nor go
// away once chooseSegment has stored their addresses. The journey in doWork copies the conditions
// but still points into this object.
struct Run {
    Params par;
    coordchain::DefinitionPtr teldef{nullptr, &destroyTelDef2};
    Route route;
    std::vector<coordchain::StepConditions> conditions;
    std::vector<std::vector<int>> properties;  ///< of the MULTISEG steps, for their conditions
    std::optional<SkyImage> image;
    std::vector<Shape> shapes;
    // Stays empty for region files, and for a position until doWork has converted it; finalize
    // tells these cases apart.
    std::optional<coordchain::Position> result;
};

void openDefinition(Run& run) {
    const Params& par = run.par;
    // QUIRN is resolved by telescope and instrument, so one of them being NULL is enough to refuse
    // it. Any other entry for the definition skips this test.
    if (text::isEqualNoCase(par.teldeffile, "QUIRN") &&
        (text::isEqualNoCase(par.telescop, "NULL") || text::isEqualNoCase(par.instrume, "NULL")))
        fail("Teldef specified as QUIRN, but TELESCOPE and INSTRUMENT not found");
    run.teldef = coordchain::readDefinition(
        coordchain::resolveDefinition(par.teldeffile, par.telescop, par.instrume));
    if (!run.teldef) fail("Could not read TELDEF file");
    if (!text::isEqualNoCase(run.teldef->instrument, par.instrume))
        fail("Instrument in TELDEF file is " + run.teldef->instrument +
             "\nInstrument parameter is " + par.instrume +
             "\nInstrument specified does not match TELDEF file.");
    if (qorlog::get_debug()) printTelDef2(run.teldef.get(), stderr);
}

void checkPixelInput(const Run& run) {
    if (!run.par.input.pixel) return;
    const TELDEF2& teldef = *run.teldef;
    const End& start = run.route.start;
    // The tests run from left to right and their order matters: a start at the topmost system has
    // no step above it, so it has to be ruled out before trtypes and steps are indexed with it.
    // With 4 steps, for example, system 4 is the top and index 4 is past their end.
    if (start.kind != EndKind::chain || start.system == std::ssize(teldef.steps) ||
        !text::isEqualNoCase(teldef.systems[start.system].name, "RAW") ||
        teldef.trtypes[start.system] != trRawToDet ||
        !text::isEqualNoCase(teldef.steps[start.system].rawtodet.segment_column, "PIXEL"))
        fail(
            "When PIXEL input specified, the starting coord sys must be RAW with segment column "
            "PIXEL");
}

/// Where the telescope points, and where the sky image has its centre.
void findPointings(Run& run) {
    TELDEF2& teldef = *run.teldef;
    // Attitude and image matter only to routes with an end at the sky system or right beside it.
    // For others this returns early, so missing pointings go unnoticed and run.image stays empty.
    if (teldef.sky_coordsys < 1 || !run.route.touches(teldef.sky_coordsys)) return;
    const Pointing& actual = run.par.actual;
    // This asks whether the angles are there, not whether they differ from zero; a declination of
    // 0 passes.
    if (!actual.ra || !actual.dec || !actual.roll)
        fail("Actual pointing (attitude) missing or incomplete (RA, DEC, ROLL)");
    // The sky step is taken to be the last of the chain, hence back() on both sides. The
    // conditions must already have one entry per step here.
    run.conditions.back().attitude = trasv::toQuaternion({*actual.ra, *actual.dec, *actual.roll},
                                                         teldef.steps.back().skyatt.align);

    // A copy, so that run.par keeps what was entered while the placeholders are replaced below.
    Pointing nominal = run.par.nominal;
    if (!nominal.ra || !nominal.dec || !nominal.roll)
        fail("Nominal pointing missing or incomplete (RA_NOM, DEC_NOM, ROLL_NOM)");
    constexpr double sameAsActual = -999;
    // Each angle is replaced on its own: with RA_NOM at -999, an actual RA of 83.5 and DEC_NOM at
    // 20, the image is centred on 83.5 and 20.
    if (nominal.ra == sameAsActual) nominal.ra = actual.ra;
    if (nominal.dec == sameAsActual) nominal.dec = actual.dec;
    if (nominal.roll == sameAsActual) nominal.roll = actual.roll;
    logInfo(3) << "Effective values of nominal pointing parameters: " << *nominal.ra << ", "
               << *nominal.dec << ", " << *nominal.roll << std::endl;
    // This changes the definition itself, so it has to happen before anything is converted with
    // it. The image gets the same three angles, which keeps both centres in agreement.
    setSkyCoordCenterInTelDef2(&teldef, *nominal.ra, *nominal.dec, *nominal.roll);
    run.image = makeSkyImage(teldef, *nominal.ra, *nominal.dec, *nominal.roll);
}

std::vector<int> parseProperties(const std::string& text) {
    int status = 0;
    std::vector<int> values;
    for (const std::string& item : zwutils::itemsOf(text, ',', status)) {
        char* end = nullptr;
        // Base 0 accepts C notation: 0x10 is 16, but 010 is octal and gives 8.
        const long value = std::strtol(item.c_str(), &end, 0);
        // The first test refuses trailing characters as in "3a", the second a long that loses its
        // value when narrowed to int.
        if (*end != '\0' || value != static_cast<int>(value))
            fail("Could not convert CSV list item to property value: " + item);
        values.push_back(static_cast<int>(value));
    }
    return values;
}

/// The values of the parameter, by the names of the first MULTISEG step that takes as many and has
/// such a segment.
Properties nameGivenProperties(const Run& run, const std::vector<int>& values) {
    Properties named;
    for (const int system : run.route.steps()) {
        const TRMULTISEG& multiseg = run.teldef->steps[system].multiseg;
        // findMultisegRow gets a bare pointer without a length, so the number of values has to be
        // compared first. Two values, for example, never reach a step that has three properties.
        if (run.teldef->trtypes[system] != trMultiseg ||
            multiseg.properties.size() != values.size() ||
            findMultisegRow(run.teldef.get(), system, values.data()) < 0)
            continue;
        named.merge(coordchain::nameProperties(multiseg, values));
    }
    return named;
}

/// A MULTISEG step takes the properties that were given, and its default ones for others.
void chooseSegment(Run& run, int system, const Properties& given) {
    const TRMULTISEG& multiseg = run.teldef->steps[system].multiseg;
    // A reference to the entry in run, not to a local copy, because the conditions keep a pointer
    // to its data after this method returns.
    std::vector<int>& values = run.properties[system];
    values = coordchain::chooseProperties(multiseg, given);
    for (size_t i = 0; i < values.size(); ++i)
        logInfo(2) << "using MULTISEG properties: sys=" << system << ", "
                   << multiseg.properties[i].name << "=" << values[i] << std::endl;
    // Given and default values may be mixed within one step, and such a combination need not have
    // a row, even if the given values matched one in another step.
    if (findMultisegRow(run.teldef.get(), system, values.data()) < 0)
        fail("Neither the user-specified nor default MULTISEG coeffs were found");
    coordchain::StepConditions& conditions = run.conditions[system];
    conditions.properties = values.data();
    // Window offsets go only to axes for which the definition names an offset stem; otherwise the
    // condition keeps the value it had.
    if (!text::isNone(multiseg.x_offset_stem)) conditions.xWindowOffset = run.par.winoffsetx;
    if (!text::isNone(multiseg.y_offset_stem)) conditions.yWindowOffset = run.par.winoffsety;
}

void chooseSegments(Run& run) {
    const TELDEF2& teldef = *run.teldef;
    const Properties given = nameGivenProperties(run, parseProperties(run.par.multisegpar));
    // Indexed by step like conditions, with empty entries for steps that aren't MULTISEG or aren't
    // on the route. It is sized before the loop because chooseSegment writes to its entries.
    run.properties.resize(teldef.steps.size());
    for (const int system : run.route.steps()) {
        if (teldef.trtypes[system] == trMultiseg) chooseSegment(run, system, given);
        if (teldef.trtypes[system] != trRawToDet) continue;
        // For this variant the segment is the pixel's number, or 0 when a point or region was
        // given. For other variants it comes from the rawtodetseg parameter.
        const bool hasPixels = teldef.steps[system].rawtodet.variant == 1;
        run.conditions[system].segment =
            hasPixels ? run.par.input.pixel.value_or(0) : run.par.rawtodetseg;
    }
}

// The order counts: the route is looked up in the definition, findPointings writes to the last of
// the conditions and so needs them sized, and reading a region in equatorial coordinates needs the
// image that findPointings makes.
void initialize(Run& run) {
    openDefinition(run);
    run.route = findRoute(*run.teldef, run.par.start, run.par.stop);
    checkPixelInput(run);
    run.conditions.resize(run.teldef->steps.size());
    findPointings(run);
    const std::string& region = run.par.input.regionFile;
    if (!region.empty()) {
        const bool isOnSky = run.route.start.kind == EndKind::radec;
        run.shapes = readRegion(region, isOnSky ? &*run.image : nullptr);
    }
    chooseSegments(run);
    writeParametersToLog();
}

void checkOutput(const std::string& name) {
    // A leading "!" asks for overwriting, as in CFITSIO, and isn't part of the name. The bool
    // serves as offset: "!out.reg" is cut at 1 to "out.reg", a plain name at 0 stays whole.
    const std::string plain = name.substr(name.starts_with('!'));
    if (!name.starts_with('!') && !zovtaq_clobpar && std::ifstream(plain))
        fail("Output region file exists but clobber not enabled");
}

/// The shapes that have a place beyond the journey; at least one.
std::vector<Shape> convertShapes(const std::vector<Shape>& shapes, Journey& journey) {
    constexpr size_t mostVertices = 5;
    std::vector<Shape> converted;
    for (const Shape& shape : shapes) {
        // Parameters hold an x and a y for each vertex, so 5 vertices make 10 numbers; a hexagon
        // with 12 is refused.
        if (shape.type == poly_rgn && shape.parameters.size() > 2 * mostVertices)
            fail("Too many points in polygon");
        converted.push_back(journey.convert(shape));
        if (!converted.back().isNull()) continue;
        logWarning(1) << "A " << kindOf(shape.type).name
                      << " of the region can't be converted and is left out." << std::endl;
        converted.pop_back();
    }
    // convertRegion relies on this when it takes the first of the shapes for writePixels.
    if (converted.empty()) fail("No shape of the region can be converted.");
    return converted;
}

void convertRegion(const Run& run, Journey& journey) {
    // This shortens the journey and so has to come before any shape is converted. The shapes then
    // end in the system above the pixels, where findPixels expects them, while run.route still
    // names the pixels' own system.
    const bool listsPixels = journey.stopAbovePixels();
    const std::vector<Shape> shapes = convertShapes(run.shapes, journey);
    checkOutput(run.par.outfile);
    zwutils::OutputDraft output(run.par.outfile);
    std::ofstream file(output.path());
    if (listsPixels)
        writePixels(file,
                    findPixels(*run.teldef, run.route.stop.system, shapes,
                               parsePixelTest(run.par.pixeltest)),
                    shapes.front());
    else
        writeRegion(file, shapes, run.route.stop.kind == EndKind::radec ? &*run.image : nullptr);
    // Closing flushes what is buffered, so a failure to write shows in the stream's state before
    // the draft is finished. Left to the destructor, it would go unnoticed.
    file.close();
    if (!file) fail("Could not write output region file " + output.name());
    output.finish();
}

// A pixel's number doesn't travel as a position: chooseSegments has put it into the conditions of
// its step, so every pixel starts from the same 1, 1.
void doWork(Run& run) {
    Journey journey(*run.teldef, run.route, run.conditions, run.image);
    const Input& input = run.par.input;
    if (!input.regionFile.empty())
        convertRegion(run, journey);
    else
        run.result = journey.convert(input.pixel ? coordchain::Position{1, 1} : *input.point);
}

// An empty value is stored as the text INDEF. A failure is only logged, so that the other output
// is still set.
void setOutput(const char* name, const std::optional<double>& value) {
    const int status =
        value ? vuq_trad_set_double(name, *value) : vuq_trad_set_string(name, "INDEF");
    if (status != 0) logError() << "Could not set " << name << " parameter" << std::endl;
}

/// Scripts read the result from the parameter file.
void finalize(const Run& run) {
    if (!run.par.input.regionFile.empty()) return;
    // No position was computed, which differs from one that was computed but is null: the first
    // gives INDEF, the second DOUBLENULLVALUE.
    if (!run.result) {
        setOutput("outx", {});
        setOutput("outy", {});
        return;
    }
    const auto [x, y] = *run.result;
    const bool isNull = run.result->isNull();
    setOutput("outx", isNull ? DOUBLENULLVALUE : x);
    setOutput("outy", isNull ? DOUBLENULLVALUE : y);
    if (isNull)
        logWarning(1) << "The position can't be converted: outx and outy are null." << std::endl;
    else
        qorlog_out("finalize", "OUTX OUTY=%14.8f %14.8f\n", x, y);
}

}  // namespace

int main(int argc, char** argv) {
    // Declared outside the steps because they all capture it by reference and pass their results
    // on through it.
    Run run;
    return zwapprun::runSteps(
        argc, argv, [&] { run.par = getPar(); }, [&] { initialize(run); }, [&] { doWork(run); },
        [&] { finalize(run); });
}
