/*
 * Turns the lines of a mission database into the geometry of one instrument. Each line is split
 * into an entry, and a Reader keeps the entries that fit the wanted instrument and collects
 * complaints instead of stopping at the first. Only when each keyword has been found exactly once,
 * and no scale is 0, are the other values derived, since that step divides by some of them. One
 * table of keywords drives storing, checking and listing, so these stay in step. With the debug
 * flag the result is also listed on the screen and in a file.
 */
#include "missiondatabase.h"

#include <array>
#include <cmath>
#include <cstdio>

#include "debugfile.h"
#include "simulation/failure.h"
#include "simulation/numerics.h"
#include "simulation/textlines.h"
#include "text/text.h"

using namespace simulation;

namespace tarnelc {
namespace {

// Decides three things about a keyword: whether its fraction is cut off when stored, whether 0 is
// refused, and how it is listed.
enum class Kind {
    real,
    scale,  ///< a size that others are divided by
    whole,
};

// The pointer to a member ties a name in the file to its field, so that loops over the table can
// read and write any s_mdb.
struct Keyword {
    const char* name;
    double s_mdb::* value;
    Kind kind = Kind::real;
};

// A row's place here is also its place in Reader::counts_. Adding a row makes the keyword
// compulsory: a database without it for the chosen instrument is refused.
constexpr Keyword keywords[] = {
    {"FOV_RADIUS", &s_mdb::FOV_RADIUS},
    {"FOCALLEN", &s_mdb::FOCALLEN, Kind::scale},
    {"PSF_FWHM", &s_mdb::PSF_FWHM},
    {"DET_XSCL", &s_mdb::DET_XSCL, Kind::scale},
    {"DET_YSCL", &s_mdb::DET_YSCL, Kind::scale},
    {"DET_XNPIX", &s_mdb::DET_XNPIX, Kind::whole},
    {"DET_YNPIX", &s_mdb::DET_YNPIX, Kind::whole},
    {"ZOV_XPIXSIZ", &s_mdb::ZOV_XPIXSIZ, Kind::scale},
    {"ZOV_YPIXSIZ", &s_mdb::ZOV_YPIXSIZ, Kind::scale},
    {"ZOV_XNPIX", &s_mdb::ZOV_XNPIX, Kind::whole},
    {"ZOV_YNPIX", &s_mdb::ZOV_YNPIX, Kind::whole},
    {"SKY_XPIXSIZ", &s_mdb::SKY_XPIXSIZ, Kind::scale},
    {"SKY_YPIXSIZ", &s_mdb::SKY_YPIXSIZ, Kind::scale},
    {"SKY_XNPIX", &s_mdb::SKY_XNPIX, Kind::whole},
    {"SKY_YNPIX", &s_mdb::SKY_YNPIX, Kind::whole},
    {"FOC_XPIXSIZ", &s_mdb::FOC_XPIXSIZ, Kind::scale},
    {"FOC_YPIXSIZ", &s_mdb::FOC_YPIXSIZ, Kind::scale},
    {"FOC_XNPIX", &s_mdb::FOC_XNPIX, Kind::whole},
    {"FOC_YNPIX", &s_mdb::FOC_YNPIX, Kind::whole},
    {"OPTAXIS_FOCX", &s_mdb::OPTAXIS_FOCX},
    {"OPTAXIS_FOCY", &s_mdb::OPTAXIS_FOCY},
    {"AIM_FOCX", &s_mdb::AIM_FOCX},
    {"AIM_FOCY", &s_mdb::AIM_FOCY},
    {"FOC_ROTD", &s_mdb::FOC_ROTD},
    {"FOC_XOFF", &s_mdb::FOC_XOFF},
    {"FOC_YOFF", &s_mdb::FOC_YOFF},
};

// Serves the debug file alone, in this order. A value newly computed in derive shows up there only
// if it gets a row here.
constexpr struct {
    const char* name;
    double s_mdb::* value;
} derivedValues[] = {
    {"plate_scale", &s_mdb::plate_scale},
    {"cdltx", &s_mdb::cdltx},
    {"cdlty", &s_mdb::cdlty},
    {"crpxx", &s_mdb::crpxx},
    {"crpxy", &s_mdb::crpxy},
    {"xmin", &s_mdb::xmin},
    {"xmax", &s_mdb::xmax},
    {"ymin", &s_mdb::ymin},
    {"ymax", &s_mdb::ymax},
    {"psf_fwhm", &s_mdb::psf_fwhm},
    {"cdltx_sky", &s_mdb::cdltx_sky},
    {"cdlty_sky", &s_mdb::cdlty_sky},
    {"crpxx_sky", &s_mdb::crpxx_sky},
    {"crpxy_sky", &s_mdb::crpxy_sky},
    {"xmin_sky", &s_mdb::xmin_sky},
    {"xmax_sky", &s_mdb::xmax_sky},
    {"ymin_sky", &s_mdb::ymin_sky},
    {"ymax_sky", &s_mdb::ymax_sky},
    {"resampx", &s_mdb::resampx},
    {"resampy", &s_mdb::resampy},
    {"cdltx_foc", &s_mdb::cdltx_foc},
    {"cdlty_foc", &s_mdb::cdlty_foc},
    {"crpxx_foc", &s_mdb::crpxx_foc},
    {"crpxy_foc", &s_mdb::crpxy_foc},
    {"xmin_foc", &s_mdb::xmin_foc},
    {"xmax_foc", &s_mdb::xmax_foc},
    {"ymin_foc", &s_mdb::ymin_foc},
    {"ymax_foc", &s_mdb::ymax_foc},
    {"FOC_ROTD_sin", &s_mdb::FOC_ROTD_sin},
    {"FOC_ROTD_cos", &s_mdb::FOC_ROTD_cos},
    {"crpxx_det", &s_mdb::crpxx_det},
    {"crpxy_det", &s_mdb::crpxy_det},
    {"cdltx_det", &s_mdb::cdltx_det},
    {"cdlty_det", &s_mdb::cdlty_det},
    {"xmin_det", &s_mdb::xmin_det},
    {"xmax_det", &s_mdb::xmax_det},
    {"ymin_det", &s_mdb::ymin_det},
    {"ymax_det", &s_mdb::ymax_det},
};

/// The instruments of this mission have more names than the file.
InstrumentChoice inFileNames(const InstrumentChoice& choice) {
    // Filter and mode are dropped in each case. For other missions the names pass as they are;
    // case doesn't matter, as applies ignores it too.
    if (!text::isEqualNoCase(choice.mission, "ZUB"))
        return {choice.mission, choice.instrument, "", ""};
    // These names share one set of entries: "pdro2" of ZUB is looked up as PDRO. A name that is in
    // neither this list nor the next line, PDRO itself included, is used unchanged.
    for (const char* name : {"DRO", "DRO1", "PDRO1", "DRO2", "PDRO2"})
        if (text::isEqualNoCase(choice.instrument, name)) return {"ZUB", "PDRO", "", ""};
    if (text::isEqualNoCase(choice.instrument, "QV")) return {"ZUB", "DQV", "", ""};
    return {"ZUB", choice.instrument, "", ""};
}

struct Entry {
    InstrumentChoice instrument;
    std::string keyword, value;
};

/// MISSION:INSTRUMENT:FILTER:MODE:KEYWORD VALUE, where the middle three may be left out.
Entry parsedEntry(const std::string& line) {
    // Starts with one empty field, and each colon opens another, so neighbouring colons give empty
    // fields and keep the places right. A value can't contain a colon, as it would be cut there.
    std::vector<std::string> fields(1);
    for (const char letter : line) letter == ':' ? fields.emplace_back() : fields.back() += letter;
    if (fields.size() < 2)
        throw Failure(1,
                      "ERROR: too few fields in mdb line format.\n"
                      "  Fields should be delimited by ':' marker.\n  " +
                          line + "\n");
    if (fields.size() > 5)
        throw Failure(1, "ERROR: too many fields in mdb line format:\n  " + line + "\n");
    // A copy, because the field is removed next. What is left is filled up to four:
    // "ZUB:PDRO:FOCALLEN 10" leaves ZUB and PDRO, and filter and mode become empty. With all five
    // fields nothing is added.
    const std::string assignment = fields.back();
    fields.pop_back();
    fields.resize(4);
    Entry entry{{fields[0], fields[1], fields[2], fields[3]}, "", ""};
    // The first word is the keyword and the second its value; further words are ignored and can
    // serve as a remark. The carriage return counts as a separator so that it doesn't end up in
    // the value.
    const auto words = split(assignment, " \t\r");
    if (!words.empty()) entry.keyword = words[0];
    if (words.size() > 1) entry.value = words[1];
    return entry;
}

// Entries for a particular filter or mode don't apply, whatever was wanted. They are passed over
// and not reported.
bool applies(const InstrumentChoice& entry, const InstrumentChoice& wanted) {
    return text::isEqualNoCase(entry.mission, wanted.mission) &&
           text::isEqualNoCase(entry.instrument, wanted.instrument) && entry.filter.empty() &&
           entry.mode.empty();
}

/// Takes the entries of one instrument, and counts each keyword.
class Reader {
public:
    explicit Reader(const InstrumentChoice& wanted) : wanted_(wanted) {}

    void take(const Entry& entry) {
        if (!applies(entry.instrument, wanted_)) return;
        // Set before the keyword is looked at, so that a known instrument with incomplete entries
        // isn't reported as one that doesn't exist.
        hasEntries_ = true;
        if (entry.keyword == mapKeyword) {
            // The map's name is text and has no row in the table. Its count has the extra place
            // behind the last row.
            store(entry, std::size(keywords));
            mdb.instmap_name = entry.value;
        }
        // Keywords are compared with their case, unlike the instrument's names. One that isn't in
        // the table is ignored.
        for (std::size_t i = 0; i < std::size(keywords); ++i)
            if (entry.keyword == keywords[i].name) {
                store(entry, i);
                const double value = leadingNumber(entry.value);
                // Whole numbers lose their fraction towards zero, so 1024.7 becomes 1024. A second
                // entry overwrites the first here, but requireComplete then refuses the database.
                mdb.*keywords[i].value =
                    keywords[i].kind == Kind::whole ? std::trunc(value) : value;
            }
    }

    // Must succeed before mdb is used. All complaints go into one Failure, so a faulty database
    // can be corrected in one go.
    void requireComplete() {
        if (!hasEntries_)
            problems_ += formatted(
                "\nError: this combination of mission/detector/filter/mode\n"
                "does not exist in the mission database.\n%s %s %s %s\n",
                wanted_.mission.c_str(), wanted_.instrument.c_str(), "", "");
        // Runs one step past the table, to the place of the map's name. The table must not be
        // indexed in that last step.
        for (std::size_t i = 0; i <= std::size(keywords); ++i) {
            const bool isMap = i == std::size(keywords);
            const char* name = isMap ? mapKeyword : keywords[i].name;
            if (counts_[i] == 0) tell("Missing mdb entry for", name);
            if (counts_[i] > 1) tell("Multiple mdb entries for", name);
            // Looked at only for a keyword found exactly once; a missing one still holds its
            // initial 0 and would be reported twice.
            if (counts_[i] == 1 && !isMap && keywords[i].kind == Kind::scale &&
                mdb.*keywords[i].value == 0)
                tell("A scale can't be 0:", name);
        }
        if (!problems_.empty()) throw Failure(1, problems_);
    }

    // Holds the values as read; the derived ones stay at their initial 0 until derive runs.
    s_mdb mdb;

private:
    static constexpr const char* mapKeyword = "INSTMAP";

    void store(const Entry& entry, std::size_t place) {
        ++counts_[place];
        // An entry without a value still counts as found, so it is reported for this reason and
        // not as missing.
        if (entry.value.empty()) tell("There is no value for", entry.keyword.c_str());
    }
    void tell(const char* what, const char* keyword) {
        problems_ += formatted("\nERROR: %s %s:%s:%s !!!\n", what, wanted_.mission.c_str(),
                               wanted_.instrument.c_str(), keyword);
    }

    const InstrumentChoice wanted_;
    std::array<int, std::size(keywords) + 1> counts_{};
    bool hasEntries_ = false;
    std::string problems_;
};

// Needs scales that aren't 0, which requireComplete ensures. crpxx and crpxy aren't set here and
// stay 0, as the pointing direction is pixel (0, 0).
void derive(s_mdb& mdb) {
    // Degrees per radian over the focal length, so a length in the focal plane times this is a
    // small angle in degrees. A focal length of 1000 gives about 0.0573 degrees per unit.
    mdb.plate_scale = 57.295779487363234 / mdb.FOCALLEN;
    mdb.cdltx = mdb.ZOV_XPIXSIZ;
    mdb.cdlty = mdb.ZOV_YPIXSIZ;
    mdb.xmax = 0.5 * mdb.ZOV_XNPIX;
    mdb.ymax = 0.5 * mdb.ZOV_YNPIX;
    // Symmetric about pixel 0: 1000 pixels reach from -500 to 500.
    mdb.xmin = -mdb.xmax;
    mdb.ymin = -mdb.ymax;
    mdb.psf_fwhm = mdb.PSF_FWHM;

    // Right ascension rises to the left.
    mdb.cdltx_sky = -mdb.SKY_XPIXSIZ;
    mdb.cdlty_sky = mdb.SKY_YPIXSIZ;
    mdb.cdltx_foc = -mdb.FOC_XPIXSIZ;
    mdb.cdlty_foc = mdb.FOC_YPIXSIZ;
    mdb.cdltx_det = -mdb.DET_XSCL * mdb.plate_scale;
    mdb.cdlty_det = mdb.DET_YSCL * mdb.plate_scale;
    // Uses values set just above, so these lines must stay below them. For positive sizes both x
    // steps are negative and the ratio is positive: -0.0002 over -0.0001 degrees gives 2
    // focal-plane pixels per detector pixel.
    mdb.resampx = mdb.cdltx_det / mdb.cdltx_foc;
    mdb.resampy = mdb.cdlty_det / mdb.cdlty_foc;

    mdb.xmin_sky = mdb.ymin_sky = mdb.xmin_foc = mdb.ymin_foc = mdb.xmin_det = mdb.ymin_det = 1;
    mdb.xmax_sky = mdb.SKY_XNPIX;
    mdb.ymax_sky = mdb.SKY_YNPIX;
    mdb.xmax_foc = mdb.FOC_XNPIX;
    mdb.ymax_foc = mdb.FOC_YNPIX;
    // The detector's extent in focal-plane pixels: 256 detector pixels at a ratio of 2 give 512.
    mdb.xmax_det = mdb.DET_XNPIX * mdb.resampx;
    mdb.ymax_det = mdb.DET_YNPIX * mdb.resampy;
    // The middle of pixels numbered from 1: 1024 pixels give 512.5, between two pixels, and 5 give
    // 3, the middle one.
    const auto centre = [](double pixels) { return (pixels + 1) * 0.5; };
    mdb.crpxx_sky = centre(mdb.xmax_sky);
    mdb.crpxy_sky = centre(mdb.ymax_sky);
    mdb.crpxx_foc = centre(mdb.xmax_foc);
    mdb.crpxy_foc = centre(mdb.ymax_foc);
    mdb.crpxx_det = centre(mdb.xmax_det);
    mdb.crpxy_det = centre(mdb.ymax_det);

    // Worked out once here so that rotations don't have to convert the angle again.
    mdb.FOC_ROTD_sin = std::sin(mdb.FOC_ROTD * radiansPerDegree);
    mdb.FOC_ROTD_cos = std::cos(mdb.FOC_ROTD * radiansPerDegree);
    // Says only that a map is named. Reading it is a separate step after this.
    mdb.instmap_flag = !text::isNone(mdb.instmap_name);
}

void listKeywords(const InstrumentChoice& choice, const s_mdb& mdb) {
    std::printf("\nFrom inside read_mdb:\n\nObservatory: %s  Detector: %s  Filter: %s  Mode:%s\n",
                choice.mission.c_str(), choice.instrument.c_str(), "", "");
    for (const Keyword& keyword : keywords) {
        const std::string label = std::string(keyword.name) + ":";
        const double value = mdb.*keyword.value;
        // Pixel sizes get 15 decimals because six would round them too much: 0.000136667 would
        // show as 0.000137. Whole numbers are shown without any.
        if (keyword.kind == Kind::whole)
            std::printf("    %-14s %.0f\n", label.c_str(), value);
        else if (label.find("PIXSIZ") != label.npos)
            std::printf("    %-14s %.15f\n", label.c_str(), value);
        else
            std::printf("    %-14s %f\n", label.c_str(), value);
    }
    std::printf("    INSTMAP:       %s\n", mdb.instmap_name.c_str());
}

void writeDebugFile(const s_mdb& mdb) {
    std::puts("Writing mdb debug file output/debug_mdb.txt.");
    DebugFile file("debug_mdb.txt");
    file.print("MISSION DATABASE PARAMETERS, AS READ:\n");
    // Leaves out the two pixel sizes of the sky image but keeps its pixel counts. The sizes still
    // appear among the derived values, as cdltx_sky and cdlty_sky.
    for (const Keyword& keyword : keywords)
        if (!std::string(keyword.name).starts_with("SKY_") || keyword.kind == Kind::whole)
            file.print("%-14s= %f\n", keyword.name, mdb.*keyword.value);
    file.print("\nMISSION DATABASE PARAMETERS, AS DERIVED:\n");
    for (const auto& [name, value] : derivedValues) file.print("%-14s= %f\n", name, mdb.*value);
    // The map hasn't been read at this point, so its two dimensions are still 0 in this file.
    file.print("instmap_name  = %s\ninstmap_flag  = %d\nnx_imap       = %ld\nny_imap       = %ld\n",
               mdb.instmap_name.c_str(), mdb.instmap_flag, mdb.nx_imap, mdb.ny_imap);
}

}  // namespace

s_mdb missionGeometry(const std::vector<std::string>& lines, const InstrumentChoice& choice,
                      bool debug) {
    Reader reader(inFileNames(choice));
    int entries = 0;
    for (const std::string& line : lines) {
        // Only a wholly empty line or a "!" in the first column is skipped. A line of blanks is
        // taken as an entry and refused for having too few fields.
        if (line.empty() || line.starts_with('!')) continue;
        ++entries;
        // Lines are split before the instrument is compared, so a malformed line of another
        // instrument ends the reading too.
        reader.take(parsedEntry(line));
    }
    reader.requireComplete();
    if (debug)
        std::printf("mdb: Read %d entry lines, %d comments/spaces.\n", entries,
                    static_cast<int>(lines.size()) - entries);
    else
        std::puts("...done.");
    derive(reader.mdb);
    return reader.mdb;
}

s_mdb read_mdb(const std::string& path, const InstrumentChoice& choice, bool debug) {
    if (debug)
        std::printf("Ignoring filter %s for mdb purposes.\nIgnoring mode %s for mdb purposes.\n",
                    choice.filter.c_str(), choice.mode.c_str());
    std::printf("Reading mission database file %s ...\n", path.c_str());
    std::vector<std::string> lines;
    try {
        lines = readLines(path);
    } catch (const Failure& failure) {
        // Any trouble with reading gets this heading and status 1, with the actual reason behind
        // it.
        throw Failure(1, std::string("Error: Mission database file not found.\n") + failure.what());
    }
    const s_mdb mdb = missionGeometry(lines, choice, debug);
    if (!debug) return mdb;
    // Translated again so that the listing shows the names that were looked up and not those the
    // user gave.
    listKeywords(inFileNames(choice), mdb);
    writeDebugFile(mdb);
    return mdb;
}

}  // namespace tarnelc
