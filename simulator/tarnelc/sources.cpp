/*
 * Reads lists of sky sources, one per line, into Source records that have passed their range
 * checks. A line is cut into ten fields and an optional term such as pulse(10,0.5), which adds a
 * pulse, a burst, a spatial model or an image. Fields are checked before the term is read, and
 * each stage gathers its problems into one Failure. A spatial model becomes a SpatialRow whose
 * first entry tells the model and so what the others mean. Bursts are numbered through the list's
 * nburst, and redshifts come from a second file, matched by order.
 */
#include "sources.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdio>
#include <filesystem>
#include <utility>

#include "libzwutils_2.7/outputs.h"
#include "simulation/failure.h"
#include "simulation/numerics.h"
#include "simulation/spectralmodel.h"
#include "simulation/textlines.h"
#include "text/text.h"

using namespace simulation;

namespace tarnelc {
namespace {

// In order: RA, DEC, NH, spectral model, its parameter, flux, band, spectrum file, format and
// units. Code below uses these places as plain indices, so a new field must go behind them or
// shift them all.
constexpr std::size_t fieldCount = 10;

// Names of emissions are tried first. Behind "user" further text is allowed, while the torus names
// must match as a whole. An unknown name isn't an error here; checkFields reports it together with
// the line's other problems.
int spectralType(std::string_view name) {
    if (const Emission emission = emissionNamed(name)) return emission;
    if (startsWithNoCase(name, "user")) return userSpectrum;
    if (text::isEqualNoCase(name, "torus") || text::isEqualNoCase(name, "tor")) return torusWhole;
    if (text::isEqualNoCase(name, "gilli_thick")) return torusThick;
    if (text::isEqualNoCase(name, "gilli_mild")) return torusMild;
    return unknownEmission;
}

struct Line {
    std::vector<std::string> fields;
    std::string term;  ///< empty without one
};

// Runs of commas count as one and blank fields are dropped, so "a,,b" holds two fields, and a
// value can't be left out by leaving its place empty. The loop stops after ten fields, which keeps
// the commas inside the term's parentheses from being taken for separators.
Line splitLine(std::string_view text) {
    Line line;
    while (line.fields.size() < fieldCount) {
        text.remove_prefix(std::min(text.find_first_not_of(','), text.size()));
        if (text.empty()) return line;
        const std::size_t end = std::min(text.find(','), text.size());
        const std::string_view field = text::trimmed(text.substr(0, end));
        if (!field.empty()) line.fields.emplace_back(field);
        // The comma itself stays in front of the text; the next round, or the line behind the
        // loop, skips it.
        text.remove_prefix(end);
    }
    text.remove_prefix(std::min(text.find_first_not_of(','), text.size()));
    // A bar ends the term, and what follows it is dropped. Without a bar, find gives npos and
    // substr takes the whole rest.
    line.term = text::trimmed(text.substr(0, text.find('|')));
    return line;
}

/// What a line's checks find.
class Checks {
public:
    // A failed check doesn't stop the caller, which goes on computing with the bad value until
    // finish() throws. The format is printf's, so strings must be passed as c_str().
    template <typename... Values>
    void require(bool isGood, const char* format, const Values&... values) {
        if (!isGood) problems_ += formatted(format, values...);
    }
    void finish() const {
        if (!problems_.empty()) throw Failure(-1, problems_);
    }

private:
    // The messages one after another, each with its own line end. Empty as long as nothing has
    // failed.
    std::string problems_;
};

bool isTerm(std::string_view name) {
    return std::ranges::any_of(std::array{"pulse", "burst", "extmod", "image"},
                               [&](auto known) { return text::isEqualNoCase(name, known); });
}

/// A name and the arguments in parentheses behind it. Further text is a note.
struct Term {
    // "pulse(10,0.5)" gives the name "pulse" and the arguments "10" and "0.5". Without an opening
    // parenthesis the search for the closing one starts at npos and fails too, so the whole text
    // becomes the name and isComplete stays false.
    explicit Term(const std::string& text) {
        const std::size_t open = text.find('('), close = text.find(')', open);
        name = text.substr(0, open);
        if (close == text.npos) return;
        isComplete = true;
        std::string argument;
        // Empty arguments are kept so that later ones hold their places: "image(a,,5)" has three.
        // Since the last is added behind the loop, even "()" has one, and a complete term can be
        // asked for arguments[0].
        for (std::size_t at = open + 1; at < close; ++at)
            text[at] == ',' ? arguments.push_back(std::exchange(argument, ""))
                            : argument.push_back(text[at]);
        arguments.push_back(argument);
        // A note may contain parentheses; only a known name directly before one counts as a second
        // term. In "pulse(1,0.5),burst(2,3)" the part "burst(2" sets hasOther.
        for (const std::string_view part : split(std::string_view(text).substr(close + 1), ",;+")) {
            const std::size_t next = part.find('(');
            hasOther = hasOther || (next != part.npos && isTerm(part.substr(0, next)));
        }
    }

    int count() const { return static_cast<int>(arguments.size()); }
    // Place 0 is the first argument, which for extmod and image is a name. A missing argument
    // reads as 0, so the readers below can fetch their numbers before the count is checked.
    double number(std::size_t place) const {
        return place < arguments.size() ? leadingNumber(arguments[place]) : 0;
    }
    bool is(const char* other) const { return text::isEqualNoCase(name, other); }

    std::string name;
    bool isComplete = false;
    bool hasOther = false;  ///< a second term behind it
    std::vector<std::string> arguments;
};

// A period of 0 passes. The values are stored even if a check fails, as readTerm throws before the
// source gets into the list.
void readPulse(const Term& term, int number, Source& source, Checks& checks) {
    checks.require(term.count() == 2,
                   "Error: Source %d pulse should have exactly 2 arguments: %d\n", number,
                   term.count());
    source.period = term.number(0);
    source.pulse_fraction = term.number(1);
    checks.require(source.period >= 0, "Error: Source %d pulse period must be >= 0: %f\n", number,
                   source.period);
    checks.require(
        source.pulse_fraction >= 0 && source.pulse_fraction <= 1,
        "Error: Source pulse fraction must be between zero and one.  Current value: %f\n",
        source.pulse_fraction);
}

// The burst's number, iz, has already been given by readTerm; this fills in only its shape. All
// five checks run, so a wrong count of arguments is reported along with the values it made zero or
// shifted.
void readBurst(const Term& term, int number, bool debug, Source& source, Checks& checks) {
    source.tburst = term.number(0);
    source.trise = term.number(1);
    source.tdecay = term.number(2);
    source.burst_rat = term.number(3);
    if (debug)
        std::printf("  Burst params: tburst = %f, trise = %f, tdecay = %f, burst_rat = %f\n",
                    source.tburst, source.trise, source.tdecay, source.burst_rat);
    checks.require(source.trise >= 0, "Error: Source %d trise must be >= 0: %f\n", number,
                   source.trise);
    checks.require(source.tdecay >= 0, "Error: Source %d tdecay must be >= 0: %f\n", number,
                   source.tdecay);
    checks.require(source.burst_rat >= 0, "Error: Source %d burst_rat must be >= 0: %f\n", number,
                   source.burst_rat);
    checks.require(term.count() == 4,
                   "Error: Source %d burst should have exactly 4 arguments: %d\n", number,
                   term.count());
    checks.require(source.tburst >= 0, "Error: Source %d tburst should be >= 0: %f\n", number,
                   source.tburst);
}

plane::Turn positionTurn(double degrees) {
    return plane::turnByRadians(degrees * radiansPerDegree);
}

// The name in the message counts the term's arguments from one, the model's name included: "p4" is
// number(3).
void requireAngle(double angle, const char* name, int number, Checks& checks) {
    checks.require(angle >= 0 && angle <= 360,
                   "Source %d position angle is out of bounds (0 <= %s <= 360): %f\n", number, name,
                   angle);
}

/// "subject" stands before the radii's names in messages.
void requireRing(double rmin, double rmax, const char* subject, int number, Checks& checks) {
    checks.require(rmin >= 0, "Error: Source %d %srmin must be >= 0: %f\n", number, subject, rmin);
    checks.require(rmax > 0, "Error: Source %d %srmax must be > 0: %f\n", number, subject, rmax);
}

// The two widths are given as full widths at half maximum, 2.35482 standard deviations of a
// Gaussian, and stored as deviations: 23.5482 becomes 10. Messages show the converted values, not
// those in the list.
SpatialRow readGauss(const Term& term, int number, Checks& checks) {
    constexpr double widthOfDeviation = 2.35482;
    const double major = term.number(1) / widthOfDeviation;
    const double minor = term.number(2) / widthOfDeviation;
    const double angle = term.number(3);
    checks.require(major >= 0, "Source %d stdev_maj must be >= 0: %f\n", number, major);
    checks.require(minor >= 0, "Source %d stdev_min must be >= 0: %f\n", number, minor);
    requireAngle(angle, "p4", number, checks);
    checks.require(term.count() == 4,
                   "Error: Source %d gauss should have exactly 4 arguments: %d\n", number,
                   term.count());
    // Cosine and sine are stored in place of the angle, so whoever uses the row needs no
    // trigonometry for it.
    const plane::Turn turn = positionTurn(angle);
    return {gaussianDisc, major, minor, turn.cosine, turn.sine};
}

// Unlike the ellipse and the flat disc, this needs rmin to be truly less than rmax. With rmax 0
// the ratio in the row isn't finite, but requireRing has then noted a problem and the row is never
// used.
SpatialRow readPower(const Term& term, int number, Checks& checks) {
    const double rmin = term.number(2), rmax = term.number(3);
    requireRing(rmin, rmax, "powerlaw ", number, checks);
    checks.require(rmax > rmin, "Error: Source %d powerlaw must have rmin < rmax: %f, %f\n", number,
                   rmin, rmax);
    checks.require(term.count() == 4,
                   "Error: Source %d powerlaw should have exactly 4 arguments: %d\n", number,
                   term.count());
    return {powerLawDisc, term.number(1), rmin, rmax, rmin / rmax};
}

SpatialRow readEllipse(const Term& term, int number, Checks& checks) {
    const double ellipticity = term.number(1), angle = term.number(2);
    const double rmin = term.number(3), rmax = term.number(4);
    checks.require(ellipticity >= 0, "Error: Source %d ellipticity must be >= 0: %f\n", number,
                   ellipticity);
    requireRing(rmin, rmax, "", number, checks);
    checks.require(rmax >= rmin, "Error: Source %d rmax must be > rmin: %f, %f\n", number, rmax,
                   rmin);
    requireAngle(angle, "p3", number, checks);
    checks.require(term.count() == 5,
                   "Error: Source %d ellipse should have exactly 5 arguments: %d\n", number,
                   term.count());
    const plane::Turn turn = positionTurn(angle);
    // The squares suit a uniform spread over area: the radius whose square is rmin^2 + u (rmax^2 -
    // rmin^2) encloses the share u of the ring. For radii 3 and 5 the row holds 9 and 16, and half
    // of the area lies within the root of 17, about 4.12.
    return {ellipse, ellipticity, turn.cosine, turn.sine, rmin * rmin, rmax * rmax - rmin * rmin};
}

SpatialRow readBeta(const Term& term, int number, Checks& checks) {
    const double beta = term.number(1), core = term.number(2), ellipticity = term.number(3);
    const double angle = term.number(4);
    // Both radii are turned into multiples of the core radius, and the checks and messages below
    // use these ratios. A core of 0 makes them infinite or NaN, which does no harm as the check of
    // the core then fails.
    const double inner = term.number(5) / core, outer = term.number(6) / core;
    checks.require(beta >= 0, "Error: Source %d beta must be >= 0: %f\n", number, beta);
    checks.require(core > 0, "Error Source %d r_core must be > 0: %f\n", number, core);
    checks.require(ellipticity >= 0, "Error: Source %d ellipticity must be >= 0: %f\n", number,
                   ellipticity);
    requireAngle(angle, "p5", number, checks);
    checks.require(inner >= 0, "Error: Source %d rat_min must be >= 0: %f\n", number, inner);
    checks.require(outer > 0, "Error: Source %d rat_max must be > 0: %f\n", number, outer);
    checks.require(outer >= inner, "Error: Source %d rat_max must be > rat_min: %f, %f\n", number,
                   outer, inner);
    checks.require(term.count() == 7, "Error: Source %d beta should have exactly 7 arguments: %d\n",
                   number, term.count());
    const plane::Turn turn = positionTurn(angle);
    // The photons within a radius grow as a power of 1 + r^2, or as its logarithm.
    const double exponent = 1.5 - 3 * beta;
    // For beta 2/3 the exponent is -0.5, so radius 0 gives 1 and radius 1.732 gives 4^-0.5 = 0.5.
    // A negative exponent makes the value fall outwards, so the outer one may be the smaller. Beta
    // 0.5 makes the exponent exactly 0, where the power would be 1 at every radius; the logarithm
    // takes its place.
    const auto share = [&](double radius) {
        const double square = 1 + radius * radius;
        return exponent == 0 ? std::log(square) : std::pow(square, exponent);
    };
    // The second entry undoes share(): with -2, a value of 0.5 becomes 0.5^-2 = 4, and 4 - 1 = 3
    // is the squared radius in core radii. Since 1 / exponent can't be 0 for a finite exponent, 0
    // marks the logarithm, which exp() undoes.
    return {betaModel,    exponent == 0 ? 0 : 1 / exponent,
            core,         ellipticity,
            turn.cosine,  turn.sine,
            share(inner), share(outer)};
}

// A round ring, stored as the ellipse's radii are: the inner square, then the difference of the
// squares. Equal radii are accepted and make that difference 0.
SpatialRow readFlat(const Term& term, int number, Checks& checks) {
    const double rmin = term.number(1), rmax = term.number(2);
    requireRing(rmin, rmax, "", number, checks);
    checks.require(rmax >= rmin, "Error: Source %d rmax must be > rmin: %f, %f\n", number, rmax,
                   rmin);
    checks.require(term.count() == 3, "Error: Source %d should have exactly 3 arguments: %d\n",
                   number, term.count());
    return {flatDisc, rmin * rmin, rmax * rmax - rmin * rmin};
}

constexpr struct {
    const char* name;  ///< what follows it doesn't matter
    // Gets the whole term, so argument 0 is still the model's name and the parameters start at 1.
    // It notes problems in the Checks but doesn't throw, and the returned row counts only once
    // those are finished.
    SpatialRow (*read)(const Term&, int, Checks&);
} spatialModels[] = {
    {"gauss", readGauss}, {"pow", readPower}, {"ellip", readEllipse},
    {"beta", readBeta},   {"flat", readFlat},
};

// Needs a complete term, as it takes arguments[0] unasked. The first entry of the table that fits
// wins, so a new name must not begin with one that stands before it; "powerlaw" and "power" both
// find "pow".
SpatialRow readExtended(const Term& term, int number, Checks& checks) {
    const std::string& name = term.arguments[0];
    for (const auto& [known, read] : spatialModels)
        if (startsWithNoCase(name, known)) return read(term, number, checks);
    checks.require(false,
                   "Error: Source %d unrecognized extmod argument: %s\n"
                   "Error: Could not recognize source %d extmod/pulse/image argument: %s\n",
                   number, name.c_str(), number, name.c_str());
    // This empty row goes no further, because the failed check above makes readTerm throw.
    return {};
}

// Bounds that are left out become 0. A term with just the file's name therefore stores four zeros,
// which process_image takes as the whole image. The bounds aren't compared here, since the image's
// size is known only once it is read.
void readImage(const Term& term, bool debug, Source& source) {
    source.image_file = term.arguments[0];
    source.sdmat = {imageSource, term.number(1), term.number(2), term.number(3), term.number(4)};
    if (!debug) return;
    std::printf("Reading image info...\nImage file: %s\n", source.image_file.c_str());
    const char* names[] = {"xmin", "xmax", "ymin", "ymax"};
    for (int i = 0; i < 4; ++i)
        std::printf("Image pixel %s: %.0f\n", names[i], std::trunc(source.sdmat[i + 1]));
    std::puts("");
}

void readTerm(const std::string& text, int number, bool debug, SourceList& list, Source& source) {
    const Term term(text);
    Checks checks;
    const auto tell = [&](const char* what) {
        if (debug) std::printf("Processing %s info.\n", what);
    };
    const bool isKnown = isTerm(term.name);
    checks.require(isKnown,
                   "Error: Could not recognize source %d type (extmod, pulse, or image): %s \n",
                   number, term.name.c_str());
    // An unknown name is reported once, without a second message about its arguments.
    checks.require(!isKnown || term.isComplete, "Error: Source %d has no arguments in (): %s\n",
                   number, text.c_str());
    checks.require(!term.hasOther,
                   "Error: Source %d can have only one of pulse, burst, extmod and image: %s\n",
                   number, text.c_str());
    // Must come before the readers: they rely on a complete term for arguments[0], and the last
    // branch takes whatever is left to be an image.
    checks.finish();
    if (term.is("pulse")) {
        tell("pulse");
        readPulse(term, number, source, checks);
    } else if (term.is("burst")) {
        tell("burst");
        // Numbers start at 1, which leaves 0 for sources without a burst; append() relies on that.
        source.iz = ++list.nburst;
        readBurst(term, number, debug, source, checks);
    } else if (term.is("extmod")) {
        tell("external model");
        source.sdmat = readExtended(term, number, checks);
    } else {
        readImage(term, debug, source);
    }
    checks.finish();
}

void checkFields(const Source& source, const std::string& model, int number) {
    Checks checks;
    checks.require(source.ra >= 0 && source.ra <= 360,
                   "Error: Source %d RA out of bounds (0 <= RA <= 360): %f\n", number, source.ra);
    checks.require(source.dec >= -90 && source.dec <= 90,
                   "Error: Source %d DEC out of bounds (-90 <= DEC <= 90): %f\n", number,
                   source.dec);
    checks.require(source.nh >= 0, "Error: Source %d column density out of bounds (NH >= 0): %f\n",
                   number, source.nh);
    checks.require(source.spec_type != unknownEmission,
                   "Error: Did not recognize source %d spectral model: %s\n", number,
                   model.c_str());
    // A user's spectrum is spared the checks of parameter, flux and band. For the others, a band
    // such as "8-0.5" fails, and so does a single number, whose upper end readSource sets to 0.
    if (source.spec_type != userSpectrum) {
        checks.require(source.spec_par >= 0,
                       "Error: Source %d spectral parameter (specpar) must be >= 0: %f\n", number,
                       source.spec_par);
        checks.require(source.flux_par > 0,
                       "Error: Source %d flux parameter (fluxpar) must be > 0: %f\n", number,
                       source.flux_par);
        checks.require(source.band_lower >= 0 && source.band_upper > 0 &&
                           source.band_lower < source.band_upper,
                       "Error: Source %d bandpass must be positve and have band_lo < band_hi: "
                       "%f-%f\n",
                       number, source.band_lower, source.band_upper);
    }
    checks.require(source.spec_format == 1 || source.spec_format == 2,
                   "Error: Source %d spectral format flag must be either 1 or 2: %d\n", number,
                   source.spec_format);
    checks.require(source.units >= 1 && source.units <= 9,
                   "Error: Source %d spectral flux unit flag must be in range [1,9]: %d\n", number,
                   source.units);
    checks.finish();
}

/// A user's spectrum has its own parameter and flux.
void requireNumbers(const std::vector<std::string>& fields, int number) {
    Checks checks;
    const bool isUser = spectralType(fields[3]) == userSpectrum;
    // Place 3 is the model's name, and the band, file and flags behind place 5 aren't looked at
    // here. For a user's spectrum, places 4 and 5 may hold any text, but the position and column
    // density must still be numbers.
    for (const int place : {0, 1, 2, 4, 5})
        checks.require(isNumber(fields[place]) || (isUser && place > 3),
                       "Error: Source %d has a field that isn't a number: %s\n", number,
                       fields[place].c_str());
    checks.finish();
}

void printSource(const Source& source, const std::string& term, int number) {
    std::printf("Source Number =      %d\nSource RA =          %f\nSource DEC =         %f\n",
                number, source.ra, source.dec);
    std::printf("Source NH =          %e\nSource spec_type =   %d\nSource spec_par =    %e\n",
                source.nh, source.spec_type, source.spec_par);
    std::printf("Source flux_par =    %e\nSource band_lower =  %f\nSource band_upper =  %f\n",
                source.flux_par, source.band_lower, source.band_upper);
    std::printf("Source spec_file =   %s\nSource spec_format = %d\nSource units =       %d\n",
                source.spec_file.c_str(), source.spec_format, source.units);
    if (!term.empty()) std::printf("Source extra =       %s\n", term.c_str());
    std::puts("");
}

// The steps build on each other: the count of fields makes the indices valid, requireNumbers sees
// the texts before they are converted, and checkFields sees the results. The first bad source ends
// the reading, so later lines aren't reported.
void readSource(const std::string& text, int number, bool debug, SourceList& list) {
    const auto [fields, term] = splitLine(text);
    if (fields.size() < fieldCount)
        throw Failure(-1, formatted("Error: Source %d has %zu fields, not %zu: %s\n", number,
                                    fields.size(), fieldCount, text.c_str()));
    requireNumbers(fields, number);
    // "0.5-8" gives 0.5 and 8. An end that is missing counts as 0.
    const auto band = split(fields[6], "-");
    Source source{.ra = leadingNumber(fields[0]),
                  .dec = leadingNumber(fields[1]),
                  .nh = leadingNumber(fields[2]),
                  .spec_type = spectralType(fields[3]),
                  .spec_par = leadingNumber(fields[4]),
                  .flux_par = leadingNumber(fields[5]),
                  .band_lower = !band.empty() ? leadingNumber(band[0]) : 0,
                  .band_upper = band.size() > 1 ? leadingNumber(band[1]) : 0,
                  .spec_file = fields[7],
                  .spec_format = leadingInteger(fields[8]),
                  .units = leadingInteger(fields[9])};
    if (debug) std::printf("band = %s\nsfilename = %s\n", fields[6].c_str(), fields[7].c_str());
    if (!text::isNone(source.spec_file)) std::printf("sformat = %d\n", source.spec_format);
    checkFields(source, fields[3], number);
    if (debug) printSource(source, term, number);
    if (!term.empty()) readTerm(term, number, debug, list, source);
    // Comes last, so the list holds only sources that passed, with the values from their term.
    list.sources.push_back(source);
}

/// A file that isn't where its name says may have moved with the list that names it.
std::string found(const std::string& name, const std::filesystem::path& list) {
    if (text::isNone(name)) return name;
    const std::filesystem::path folder = list.parent_path(), file = name;
    // The name as given comes first, then the same path under the list's folder, then the bare
    // file name there. For the list /data/run/list.txt and the name in/a.txt these are in/a.txt,
    // /data/run/in/a.txt and /data/run/a.txt. An absolute name stays itself when joined to a
    // folder.
    for (const auto& place : {file, folder / file, folder / file.filename()})
        if (std::filesystem::exists(place)) return place;
    // Nothing was found, so the name stays as the list has it.
    return name;
}

}  // namespace

// Keeps burst numbers unique in the joined list: with 3 bursts here, the other's 1 and 2 become 4
// and 5. The count may grow only after the loop, which needs the old one. A list can't be appended
// to itself, as adding sources would invalidate the loop's iterators.
void SourceList::append(const SourceList& other) {
    for (Source source : other.sources) {
        if (source.iz > 0) source.iz += nburst;
        sources.push_back(source);
    }
    nburst += other.nburst;
}

void printSpatialRows(const char* title, const std::vector<Source>& sources) {
    std::puts(title);
    for (const Source& source : sources) {
        const SpatialRow& row = source.sdmat;
        std::printf("%f %f %f %f %f %f %f %f\n", row[0], row[1], row[2], row[3], row[4], row[5],
                    row[6], row[7]);
    }
    std::puts("");
}

// Blank lines and those that start with # are dropped before numbering, so the number in a message
// counts sources, not lines of the file. The path serves only for the message.
SourceList parsedSources(const std::vector<std::string>& lines, const std::string& path,
                         bool debug) {
    std::vector<std::string> texts;
    for (const std::string& line : lines) {
        const std::string text = withoutBlanks(line);
        if (!text.empty() && !text.starts_with('#')) texts.push_back(text);
    }
    std::printf("Found %zu valid sources in file %s\n", texts.size(), path.c_str());
    SourceList list;
    int number = 0;
    for (const std::string& text : texts) readSource(text, ++number, debug, list);
    debug ? printSpatialRows("SD MATRIX:", list.sources) : void(std::puts("...done.\n"));
    return list;
}

SourceList read_source_list(const std::string& path, bool debug) {
    std::puts("Reading input file...");
    if (!std::filesystem::exists(path))
        throw Failure(-1, "Error: cannot find source file " + path + ", exiting.\n");
    SourceList list = parsedSources(readLines(path), path, debug);
    // Paths are settled before the inputs are noted, so the spectrum files are noted under the
    // paths where they were found.
    for (Source& source : list.sources) source.spec_file = found(source.spec_file, path);
    for (const Source& source : list.sources)
        for (const std::string& name : {source.spec_file, source.image_file})
            if (!text::isNone(name)) zwutils::noteInput(name);
    return list;
}

// Fills sources[first] to sources[first + count - 1], which must exist already; nothing here
// checks that. Lines belong to sources by order alone.
void read_redshift_list(const std::string& path, std::size_t first, std::size_t count,
                        std::vector<Source>& sources, bool debug) {
    if (!std::filesystem::exists(path))
        throw Failure(-1, "Error: cannot find redshift file " + path + ", exiting.\n");
    const std::vector<std::string> lines = readDataLines(path, debug);
    // With a wrong count no line can be matched to its source for sure, so none is used and the
    // sources stay untouched. This is only a warning, while a file that doesn't exist is a
    // Failure.
    if (lines.size() != count) {
        std::printf(
            "WARNING: incorrect number of lines in redshift file %s.  Expected %zu, found "
            "%zu.\nKeeping all redshifts and intabs set to zero, and continuing.\n",
            path.c_str(), count, lines.size());
        return;
    }
    std::puts("Reading redshift file...");
    for (std::size_t i = 0; i < count; ++i) {
        const std::string line = withoutBlanks(lines[i]);
        // "0.5,1e21" sets zred to 0.5 and nhint to 1e21. Without a comma the whole line is the
        // redshift, and the second min keeps the start of the empty rest within the line, where
        // substr would otherwise throw.
        const std::size_t comma = std::min(line.find(','), line.size());
        sources[first + i].zred = leadingNumber(line.substr(0, comma));
        sources[first + i].nhint = leadingNumber(line.substr(std::min(comma + 1, line.size())));
    }
    std::puts("...done.");
}

}  // namespace tarnelc
