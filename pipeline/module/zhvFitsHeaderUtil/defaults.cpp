/*
 * Fills a set of standard keywords with names, comments and starting values from one constant
 * table. The type of each value in the table decides, through std::visit and Setter, which field
 * of the key's value is filled. Telescope and instrument are set last, from functions that give
 * the names. The functions in zhvheader.cpp later read the same fields, so a type here must agree
 * with the form in which the keyword is written there.
 */
#include <variant>

#include "pranzel.h"
#include "zhvheader.h"

namespace {

struct Default {
    const char* name;
    // The type is part of the meaning: EQUINOX is the int 2000 because it is written from whole.
    // As 2000.0 it would land in real, where the writer doesn't look for it.
    std::variant<const char*, double, int> value;
    const char* comment;
};

// Stands for a text that nobody has set yet; unlike a null it is written to the header as it is.
constexpr const char* unknown = "DEFAULT";
// Lies outside the range of an angle. Standard headers don't show it, as these keywords are
// written there without a value.
constexpr double unknownAngle = -999;

// The place in this list is the keyword's number, so the order must be that of zhv_keyword; a row
// out of place gives a keyword the name and value of another. A missing row at the end still
// compiles and leaves a null name. The nulls of TELESCOP and INSTRUME are replaced on filling,
// while that of ORIGIN stays and keeps the keyword out of the header until someone sets it.
// MJDREFF is 64.184 / 86400 of a day.
const Default defaults[ZHV_KEYWORDS] = {
    {"TELESCOP", nullptr, "telescope (mission) name"},
    {"INSTRUME", nullptr, "instrument name"},
    {"OBS_MODE", unknown, "observation mode"},
    {"DATAMODE", "HOUSEKEEPING", "ZHV standard datamode"},
    {"FILTER", unknown, "filter wheel used"},
    {"GATEVALV", unknown, "whether gate valve of Ne dewar is OPEN or CLOSED"},
    {"OBJECT", unknown, "name of observed object"},
    {"OBSERVER", unknown, "Principal Investigator"},
    {"DATE-OBS", unknown, "start date of observations (UT)"},
    {"TIME-OBS", unknown, "start time of observations (UT)"},
    {"DATE-END", unknown, "end date of observations (UT)"},
    {"TIME-END", unknown, "end time of observations (UT)"},
    {"TSTART", 0.0, "time start"},
    {"TSTOP", 0.0, "time stop"},
    {"TELAPSE", 0.0, "elapsed time = TSTOP - TSTART"},
    {"ONTIME", 0.0, "on time = sum of all GTIs"},
    {"RADECSYS", "FK5", "World Coordinate System"},
    {"EQUINOX", 2000, "equinox for coordinate system"},
    {"RA_OBJ", unknownAngle, "planned target R.A.(deg)"},
    {"DEC_OBJ", unknownAngle, "planned target DEC.(deg)"},
    {"RA_PNT", unknownAngle, "average optical axis location R.A.(deg)"},
    {"DEC_PNT", unknownAngle, "average optical axis location DEC.(deg)"},
    {"RA_NOM", unknownAngle, "nominal satellite pointing direction R.A.(deg)"},
    {"DEC_NOM", unknownAngle, "nominal satellite pointing direction DEC.(deg)"},
    {"PA_NOM", unknownAngle, "nominal position angle from north to DETY(deg)"},
    {"MEAN_EA1", unknownAngle, "mean of the 1st ZYZ-Euler angle (deg)"},
    {"MEAN_EA2", unknownAngle, "mean of the 2nd ZYZ-Euler angle (deg)"},
    {"MEAN_EA3", unknownAngle, "mean of the 3rd ZYZ-Euler angle (deg)"},
    {"MJDREFI", 51544, "integer part of the MJD reference (2000.0 UT)"},
    {"MJDREFF", 0.00074287037037037, "fractional part of the MJD reference (64.184 s)"},
    {"TIMEREF", "LOCAL", "LOCAL: barycentric correction not applied"},
    {"TIMESYS", "TT", "time system (TT:Terrestrial Time)"},
    {"TIMEUNIT", "s", "unit for the time related keywords"},
    {"TASSIGN", "SATELLITE", "SATELLITE: times assigned on satellite"},
    {"CLOCKAPP", 1, "clock correction applied or not"},
    {"TIMEDEL", 5.08626e-06, "finest time resolution (time between frames)"},
    {"TIMEPIXR", 0.5, "0:times refer to beginning of bin, 0.5:mid"},
    {"TIERRELA", 0.0, "short-term clock stability"},
    {"TIERABSO", 0.0, "absolute precision of the clock"},
    {"CREATOR", unknown, "software that created this file"},
    {"ORIGIN", nullptr, "origin of FITS file"},
    {"TLM_FILE", unknown, "name of input telemetry file"},
    {"TIM_FILE", unknown, "name of the time assignment file"},
    {"ATT_FILE", unknown, "name of the satellite attitude file"},
    {"ORB_FILE", unknown, "name of the satellite orbit file"},
    {"TELDEF", unknown, "name of the telescope definition file"},
    {"HDUCLASS", "OGIP", "format conforms to OGIP/VZOD conventions"},
    {"HDUCLAS1", "TEMPORALDATA", "type of data (e.g. EVENTS/TEMPORALDATA)"},
    {"HDUCLAS2", "HKP", "housekeeping parameters"},
    {"MTYPE1", "DET", "DM keyword: DET coordinates"},
    {"MFORM1", "DETX,DETY", "DM keyword: DET X and Y coordinates"},
    {"MTYPE2", "FOC", "DM keyword: FOC coordinates"},
    {"MFORM2", "FOCX,FOCY", "DM keyword: FOC X and Y coordinates"},
    {"MTYPE3", "SKY", "DM keyword: SKY coordinates"},
    {"MFORM3", "X,Y", "DM keyword: SKY X and Y coordinates"},
};

// Has one overload for each type of the variant, so a new type there doesn't compile without a new
// one here. It refers to the value in place, which must outlive the visit.
struct Setter {
    zhv_key_value& value;
    void operator()(const char* text) const { value.text = text; }
    void operator()(double real) const { value.real = real; }
    void operator()(int whole) const { value.whole = whole; }
};

}  // namespace

// One set for the whole program. It is all zero, with null names, until
// zhvSetDefaultKeywordValues() is called on it.
zhv_std_keys stdkeys;

void zhvSetDefaultKeywordValues(zhv_std_keys* keys) {
    *keys = {};
    for (int i = 0; i < ZHV_KEYWORDS; ++i) {
        keys->name[i] = defaults[i].name;
        keys->comment[i] = defaults[i].comment;
        // Texts are stored as pointers and not copied. The defaults are literals and last for the
        // whole run; whoever puts another text there must keep it alive as long as the keys are
        // used.
        std::visit(Setter{keys->value[i]}, defaults[i].value);
    }
    // Must follow the loop, which would otherwise put the nulls of the table back.
    keys->value[ZHV_TELESCOP].text = norv_telescop();
    keys->value[ZHV_INSTRUME].text = norv_instrume(NORV_ZHV);
}
