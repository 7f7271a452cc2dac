/*
 * Reads a telescope definition from a FITS file and refuses one that the conversions couldn't use.
 * findHdu picks the HDU, and the keyword reads that follow depend on it staying the current one.
 * The coordinate systems are read in the file's order and then copied to their roles, after which
 * the reader for the kind of sensor takes the rest. The calorimeter and the hard X-ray detector
 * also need a table from another HDU; finding it moves the file on, so that step comes last.
 * Whatever is wrong ends in fail, with CFITSIO's status or -1.
 */
#include <fitsio.h>

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstdio>
#include <cstring>
#include <numeric>
#include <set>
#include <string>

#include "celltexts/celltexts.h"
#include "definition.h"
#include "failure.h"
#include "fitscalls/fitscalls.h"
#include "fitstables.h"
#include "norvids.h"

using namespace pranzel;

namespace {

// The array's size comes from its type, so a longer text is cut to fit and still ends in a zero
// byte. The text goes in as an argument, not as the format, because it may contain a percent sign.
template <std::size_t size>
void store(char (&target)[size], const std::string& text) {
    std::snprintf(target, size, "%s", text.c_str());
}

/// The file, with the keywords of the current HDU.
class DefinitionFile {
public:
    explicit DefinitionFile(const char* path) : name(path) {
        if (const int status = fitscalls::openNamed(path, READONLY, &file_.handle, &file_.status))
            fail(status, "norv_coord: fits_open_file('%s') failed (%d)\n", path, status);
    }

    fitsfile* get() const { return file_.handle; }

    /// Leaves the value alone, and returns CFITSIO's status, where the keyword can't be read.
    template <typename Number>
    int read(const std::string& keyword, Number& value) const {
        // A fresh status for each keyword: CFITSIO functions do nothing when they are given one
        // that isn't 0, so one missing keyword would otherwise spoil the reads after it.
        int status = 0;
        if (const auto number = fitscalls::readKey<Number>(get(), keyword, &status))
            value = *number;
        return status;
    }
    template <std::size_t size>
    int read(const std::string& keyword, char (&value)[size]) const {
        int status = 0;
        if (const auto text = fitscalls::readKey<std::string>(get(), keyword, &status))
            store(value, *text);
        return status;
    }

    // For keywords without which the definition is of no use. Those with a default go through
    // read, whose status the caller may ignore.
    template <typename Value>
    void require(const std::string& keyword, Value& value) const {
        if (const int status = read(keyword, value); status != 0)
            fail(status, "norv_coord: %s keyword not found in '%s' (%d)\n", keyword.c_str(), name,
                 status);
    }

    // The caller's pointer and not a copy, so the path has to outlive this object. It is there for
    // the messages.
    const char* const name;

private:
    fitscalls::File file_;
};

// --- The header ---

/// Moves on to the first HDU that is for the telescope and instrument.
void findHdu(const DefinitionFile& file, Definition& definition, const char* telescop,
             const char* instrume) {
    // The current HDU is tested before the first move, so the one the file opens at counts too. An
    // HDU that lacks a keyword is passed over like one that doesn't match. The loop ends at the
    // latest when there is no next HDU to move to. Afterwards the definition holds the names from
    // the file and not the patterns, and isTable relies on that.
    while (file.read("TELESCOP", definition.telescop) != 0 ||
           file.read("INSTRUME", definition.instrume) != 0 ||
           match_name(definition.telescop, telescop) != 0 ||
           match_name(definition.instrume, instrume) != 0) {
        int status = 0;
        fits_movrel_hdu(file.get(), 1, nullptr, &status);
        if (status != 0)
            fail(status, "norv_coord: TELESCOP and INSTRUME keywords not found in '%s' (%d)\n",
                 file.name, status);
    }
    // A pattern such as "*" lets foreign names through, so what was found still has to be one that
    // is known. The search doesn't go on after an unknown name: the first match decides.
    if (!isKnownTelescope(definition.telescop))
        fail(-1, "norv_coord: TELESCOP='%s' not supported\n", definition.telescop);
    definition.sensor_id = norv_instrume_id(definition.instrume);
    if (sensorKind(definition.sensor_id) == Sensor::other)
        fail(-1, "norv_coord: INSTRUME='%s' not supported\n", definition.instrume);
}

template <std::size_t size>
void readOptional(const DefinitionFile& file, const char* keyword, char (&value)[size]) {
    if (const int status = file.read(keyword, value); status != 0)
        std::fprintf(stderr, "norv_coord: %s keyword not found in '%s' (%d), ignored\n", keyword,
                     file.name, status);
}

int readVersion(const DefinitionFile& file) {
    char text[FLEN_VALUE] = {};
    int version = 0;
    file.require("CBD10001", text);
    // "FORMAT_VERSION(2)" gives 2. The text has to begin with the word, and what follows the
    // number isn't looked at.
    if (std::sscanf(text, "FORMAT_VERSION(%d", &version) != 1)
        fail(-1, "norv_coord: 'FORMAT_VERSION(n)' not found in %s keyword\n", "CBD10001");
    return version;
}

// The value of COORDn is the stem of the other keywords: with "DET" they are DET_XSIZ, DETXPIX1,
// DET_XCEN and so on. Size and first pixel are required, and the rest have defaults.
teldef_coord_system readSystem(const DefinitionFile& file, const std::string& number) {
    teldef_coord_system system{};
    file.require("COORD" + number, system.name);
    const std::string name = system.name;
    file.require(name + "_XSIZ", system.xsiz);
    file.require(name + "_YSIZ", system.ysiz);
    file.require(name + "XPIX1", system.xpix1);
    file.require(name + "YPIX1", system.ypix1);
    // Pixel centres lie at whole numbers, so a frame of 1024 pixels that starts at 1 has its
    // centre at 1 + 1023 / 2.0 = 512.5. Dividing by 2 as an integer would lose the half.
    system.xcen = system.xpix1 + (system.xsiz - 1) / 2.0;
    system.ycen = system.ypix1 + (system.ysiz - 1) / 2.0;
    system.xscl = system.yscl = 1;
    // Sky columns are plain X and Y, while those of other systems carry the name, as in DETX.
    const std::string column = name == "SKY" ? "" : name;
    store(system.xcol, column + "X");
    store(system.ycol, column + "Y");
    // The status of these reads is dropped on purpose: a missing keyword leaves the default set
    // above, or an empty unit.
    file.read(name + "_XCEN", system.xcen);
    file.read(name + "_YCEN", system.ycen);
    file.read(name + "_XSCL", system.xscl);
    file.read(name + "_YSCL", system.yscl);
    file.read(name + "_XCOL", system.xcol);
    file.read(name + "_YCOL", system.ycol);
    file.read(name + "XUNIT", system.xunit);
    file.read(name + "YUNIT", system.yunit);
    return system;
}

void readSystems(const DefinitionFile& file, Definition& definition) {
    int count = 0;
    file.require("NCOORDS", count);
    // Six is the longest list of roles, that of a version 2 camera. Whether the number suits the
    // sensor is left to assignSystems.
    if (count < 0 || count > 6)
        fail(-1, "norv_coord: NCOORDS=%d too many in '%s'\n", count, file.name);
    for (int i = 0; i < count; ++i)
        definition.systems.push_back(readSystem(file, std::to_string(i)));
}

/// The systems in their roles, which their order tells and not their names.
void assignSystems(const DefinitionFile& file, const Definition& definition, const char* kind,
                   std::initializer_list<teldef_coord_system*> roles) {
    // The loop below doesn't watch for the end of the systems, so the numbers must agree before it
    // runs. It makes copies: later changes to a role don't show in the list that the record offers
    // as coords.
    if (definition.systems.size() != roles.size())
        fail(-1, "norv_coord: NCOORDS=%zu not valid for %s TELDEF ver.%d in '%s'\n",
             definition.systems.size(), kind, definition.format_version, file.name);
    auto system = definition.systems.begin();
    for (teldef_coord_system* role : roles) *role = *system++;
}

// --- What all sensors have ---

void readFocalPlane(const DefinitionFile& file, teldef_coord_mission& m) {
    file.require("FOC_XOFF", m.foc_xoff);
    file.require("FOC_YOFF", m.foc_yoff);
    file.require("FOC_ROTD", m.foc_rotd);
    file.require("FOCALLEN", m.focallen);
    // Indices count from 0 here and from 1 in the file, so row 0, column 1 is ALIGNM12.
    for (int row = 0; row < 3; ++row)
        for (int column = 0; column < 3; ++column)
            file.require("ALIGNM" + std::to_string(row + 1) + std::to_string(column + 1),
                         m.alignm[row][column]);
    // Only read here. finishDefinition tests the values of SKY_FROM and OPTCOORD, for built-in
    // definitions as well.
    file.require("SKY_FROM", m.sky_from);
    file.require("OPTCOORD", m.optcoord);
    file.require("OPTAXISX", m.optaxisx);
    file.require("OPTAXISY", m.optaxisy);
}

void requireSegments(const DefinitionFile& file, const teldef_coord_mission& m, const char* kind,
                     int count) {
    if (m.seg_num != count)
        fail(-1, "norv_coord: SEG_NUM=%d invalid for %s in '%s'\n", m.seg_num, kind, file.name);
}

// One pair of values is accepted, 1 for x and -1 for y, so a definition with another orientation
// is refused instead of being converted wrongly.
void requireFlips(const DefinitionFile& file, const teldef_coord_mission& m, const char* kind) {
    if (m.detxflip != 1)
        fail(-1, "norv_coord: DETXFLIP=%d invalid for %s in '%s'\n", m.detxflip, kind, file.name);
    if (m.detyflip != -1)
        fail(-1, "norv_coord: DETYFLIP=%d invalid for %s in '%s'\n", m.detyflip, kind, file.name);
}

// --- CCD cameras ---

void readSegments(const DefinitionFile& file, teldef_coord_mission& m) {
    file.require("SEG_COL", m.seg_col);
    file.require("SEG_NUM", m.seg_num);
    for (int segment = 0; segment < 4; ++segment)
        for (int term = 0; term < 3; ++term) {
            // Makes the keywords COE_X0_A to COE_Y3_C. The letter is a single character picked
            // from "ABC" by the term.
            const std::string end = std::to_string(segment) + "_" + "ABC"[term];
            file.require("COE_X" + end, m.coe_x[segment][term]);
            file.require("COE_Y" + end, m.coe_y[segment][term]);
        }
}

/// Columns may only depend on columns, and lines stay what they are.
void checkSegments(const DefinitionFile& file, const teldef_coord_mission& m) {
    for (int segment = 0; segment < 4; ++segment) {
        // Terms A and B of X aren't listed, so they are free for each segment. Y must have exactly
        // 0, 0 and 1. Comparing doubles for equality works here because 0 and 1 are represented
        // exactly.
        const struct {
            const char *axis, *term;
            double value, wanted;
        } fixed[] = {{"X", "C", m.coe_x[segment][2], 0},
                     {"Y", "A", m.coe_y[segment][0], 0},
                     {"Y", "B", m.coe_y[segment][1], 0},
                     {"Y", "C", m.coe_y[segment][2], 1}};
        for (const auto& [axis, term, value, wanted] : fixed)
            if (value != wanted)
                fail(-1, "norv_coord: COE_%s%d_%s=%.1f invalid for QPW in '%s'\n", axis, segment,
                     term, value, file.name);
    }
}

// Together these make ACT and DET squares of the same size. A quarter turn swaps the axes, so with
// unequal sides some active pixels would land outside the detector.
void checkSizes(const DefinitionFile& file, const teldef_coord_mission& m) {
    const struct {
        const char* sizes;
        int first, second;
    } equal[] = {{"ACT_XSIZ != DET_XSIZ", m.act.xsiz, m.det.xsiz},
                 {"ACT_YSIZ != DET_YSIZ", m.act.ysiz, m.det.ysiz},
                 {"DET_XSIZ != DET_YSIZ", m.det.xsiz, m.det.ysiz}};
    for (const auto& [sizes, first, second] : equal)
        if (first != second) fail(-1, "norv_coord: %s invalid for QPW in '%s'\n", sizes, file.name);
}

void assignCcdSystems(const DefinitionFile& file, Definition& definition) {
    teldef_coord_mission& m = definition.values;
    // Version 2 lists PPU as a system of its own and gives the offsets of RAW in it. Version 1
    // starts at RAW, and the rest of this method makes up what it leaves out.
    if (definition.format_version == 2) {
        assignSystems(file, definition, "QPW", {&m.ppu, &m.raw, &m.act, &m.det, &m.foc, &m.sky});
        file.require("RAW_XOFF", m.raw_xoff);
        file.require("RAW_YOFF", m.raw_yoff);
        return;
    }
    assignSystems(file, definition, "QPW", {&m.raw, &m.act, &m.det, &m.foc, &m.sky});
    // Two columns on each side are never sent to the ground.
    m.raw_xoff = 2;
    // Needs RAW in place, so it follows assignSystems. Lines are the same in both frames, so only
    // the columns change: a RAW width of 256 becomes 260, and the centre moves by half of the 4
    // added columns because the first pixel keeps its number.
    m.ppu = m.raw;
    store(m.ppu.name, "PPU");
    m.ppu.xsiz += 4;
    m.ppu.xcen += 2;
    store(m.ppu.xcol, "PPUX");
    store(m.ppu.ycol, "PPUY");
}

void readCcd(const DefinitionFile& file, Definition& definition) {
    teldef_coord_mission& m = definition.values;
    assignCcdSystems(file, definition);
    readSegments(file, m);
    file.require("ACTXFLIP", m.actxflip);
    file.require("ACTYFLIP", m.actyflip);
    file.require("DETXFLIP", m.detxflip);
    file.require("DETYFLIP", m.detyflip);
    file.require("DET_ROTD", m.det_rotd);
    readFocalPlane(file, m);
    // The checks wait until the keywords are read, so a missing keyword is reported before a wrong
    // value.
    requireSegments(file, m, "QPW", 4);
    checkSegments(file, m);
    requireFlips(file, m, "QPW");
    checkSizes(file, m);
    // act2det works with whole numbers, and only quarter turns take whole pixels to whole pixels.
    // The values are compared as written, so a turn of 270 degrees has to be given as -90.
    if (m.det_rotd != 0 && m.det_rotd != 90 && m.det_rotd != -90 && m.det_rotd != 180)
        fail(-1, "norv_coord: DET_ROTD=%.1f invalid for QPW in '%s'\n", m.det_rotd, file.name);
    m.act2det = activeToDetector(m.act, m.det, m.det_rotd);
}

// --- Microcalorimeter and hard X-ray detector ---

/// What both have: four systems and an internal frame.
void readInternalFrame(const DefinitionFile& file, Definition& definition, const char* kind) {
    teldef_coord_mission& m = definition.values;
    // These sensors have no PPU or ACT frame, so those two roles aren't filled.
    assignSystems(file, definition, kind, {&m.raw, &m.det, &m.foc, &m.sky});
    file.require("SEG_COL", m.seg_col);
    file.require("SEG_NUM", m.seg_num);
    file.require("INT_XCEN", m.int_xcen);
    file.require("INT_YCEN", m.int_ycen);
    file.require("DET_SCAL", m.det_scal);
    file.require("DET_XOFF", m.det_xoff);
    file.require("DET_YOFF", m.det_yoff);
    file.require("DETXFLIP", m.detxflip);
    file.require("DETYFLIP", m.detyflip);
    readFocalPlane(file, m);
}

void readCalibrationPixel(const DefinitionFile& file, teldef_coord_mission& m) {
    // No pixel has the number -1, so without a calibration pixel readPixelMap demands the corners
    // of all 32. A failed read leaves the value alone, which keeps the -1.
    m.calpixel = -1;
    if (file.read("CALPIXEL", m.calpixel) != 0) return;
    // Once CALPIXEL is there, none of its companions may be missing.
    file.require("CAL_DETX", m.cal_detx);
    file.require("CAL_DETY", m.cal_dety);
    file.require("CAL_FOCX", m.cal_focx);
    file.require("CAL_FOCY", m.cal_focy);
    file.require("CAL_X", m.cal_x);
    file.require("CAL_Y", m.cal_y);
    file.require("CAL_ROLL", m.cal_roll);
}

/// A table of places, one a row.
struct PlaceTable {
    const char* extension;
    const char* who;  ///< the column that tells for which part the place is
    const char *x, *y;
    int places;  ///< in each cell

    // Filled in by the search: isTable sets the columns, and findTable the number of rows.
    int whoColumn = 0, xColumn = 0, yColumn = 0;
    long rows = 0;
};

/// Whether the current HDU is the table, for the definition's telescope and instrument.
bool isTable(const DefinitionFile& file, const Definition& definition, PlaceTable& table) {
    // Not initialised, which is all right because of the order below: a text is compared only
    // after its read has succeeded.
    char extension[FLEN_VALUE], telescop[FLEN_VALUE], instrume[FLEN_VALUE];
    if (file.read("EXTNAME", extension) != 0 || file.read("TELESCOP", telescop) != 0 ||
        file.read("INSTRUME", instrume) != 0 || std::strcmp(extension, table.extension) != 0 ||
        std::strcmp(telescop, definition.telescop) != 0 ||
        std::strcmp(instrume, definition.instrume) != 0)
        return false;
    int status = 0;
    // A table with the right names but without a fitting column isn't an error yet. It counts as
    // no match, and findTable goes on to the next HDU.
    table.whoColumn = findColumn(file.get(), table.who, 1, &status);
    table.xColumn = findColumn(file.get(), table.x, table.places, &status);
    table.yColumn = findColumn(file.get(), table.y, table.places, &status);
    return status == 0;
}

void checkRead(const DefinitionFile& file, const PlaceTable& table, int status) {
    if (status != 0)
        fail(status, "norv_coord: %s read error in '%s' (%d)\n", table.extension, file.name,
             status);
}

void findTable(const DefinitionFile& file, const Definition& definition, PlaceTable& table) {
    // Starts again at the first HDU, so the table may lie before or after the one with the
    // keywords. The loop ends with the table found or with the failure to move past the last HDU.
    // On return the table is the current HDU, and a keyword read from then on would come from its
    // header.
    for (int hdu = 1;; ++hdu) {
        int status = 0, type = 0;
        fits_movabs_hdu(file.get(), hdu, &type, &status);
        if (status != 0)
            fail(status, "norv_coord: %s extension not found in '%s' (%d)\n", table.extension,
                 file.name, status);
        if (type != BINARY_TBL || !isTable(file, definition, table)) continue;
        table.rows = static_cast<long>(fitscalls::countRows(file.get(), &status));
        checkRead(file, table, status);
        // Has to come before any cell is read, since pixels and units are kept in mm.
        convertColumns(file.get(), {table.x, table.y}, "mm");
        return;
    }
}

/// Reads the places of a row. One that isn't needed may be missing, and is NaN then.
void readPlaces(const DefinitionFile& file, const PlaceTable& table, long row, bool isNeeded,
                double* x, double* y) {
    int status = 0;
    // First the x column, then the y column. Both targets need room for table.places values: four
    // corners for a pixel, a single number for a unit.
    for (const auto& [column, values] : {std::pair{table.xColumn, x}, {table.yColumn, y}}) {
        const auto cell =
            fitscalls::readCell<double>(file.get(), column, row, table.places, NAN, &status);
        checkRead(file, table, status);
        if (isNeeded && std::ranges::any_of(cell, [](double place) { return std::isnan(place); }))
            fail(-1, "norv_coord: row %ld of %s lacks a place in '%s'\n", row, table.extension,
                 file.name);
        std::ranges::copy(cell, values);
    }
}

void readPixelMap(const DefinitionFile& file, Definition& definition) {
    PlaceTable map{"PIXEL_MAP", "PIXEL", "PIXELX", "PIXELY", 4};
    findTable(file, definition, map);
    // With 32 rows, numbers from 0 to 31 and no number twice, each pixel is set exactly once. None
    // of the three checks would be enough alone.
    if (map.rows != 32)
        fail(-1, "norv_coord: NAXIS2=%ld in PIXEL_MAP invalid for ZHV in '%s'\n", map.rows,
             file.name);
    std::set<int> known;
    for (long row = 1; row <= map.rows; ++row) {
        int status = 0;
        teldef_zhv_pixel pixel{};
        // An empty cell is read as -1, which the range check then refuses.
        const auto cell = fitscalls::readCells<int>(file.get(), map.whoColumn, row, 1, -1, &status);
        checkRead(file, map, status);
        const int number = cell.front();
        if (number < 0 || number > 31)
            fail(-1, "norv_coord: PIXEL=%d in PIXEL_MAP invalid for ZHV in '%s'\n", number,
                 file.name);
        if (!known.insert(number).second)
            fail(-1, "norv_coord: PIXEL=%d in PIXEL_MAP duplicated in '%s'\n", number, file.name);
        // The calibration pixel may lack its corners. They are NaN then, and so is its centre.
        const bool seesTheSky = number != definition.values.calpixel;
        readPlaces(file, map, row, seesTheSky, pixel.xcorner, pixel.ycorner);
        // The start value 0.0 makes the sum a double; with 0 it would be cut to an integer at each
        // step. Corners at 1, 2, 2 and 1 give 1.5.
        pixel.x = std::accumulate(pixel.xcorner, pixel.xcorner + 4, 0.0) / 4;
        pixel.y = std::accumulate(pixel.ycorner, pixel.ycorner + 4, 0.0) / 4;
        definition.values.pixel[number] = pixel;
    }
}

void readCalorimeter(const DefinitionFile& file, Definition& definition) {
    readInternalFrame(file, definition, "ZHV");
    // Must precede readPixelMap for two reasons: the map needs calpixel to know which pixel may
    // lack a place, and looking for the map leaves the HDU that has these keywords.
    readCalibrationPixel(file, definition.values);
    requireSegments(file, definition.values, "ZHV", 32);
    requireFlips(file, definition.values, "ZHV");
    readPixelMap(file, definition);
}

/// The unit that a text such as "PIN12" names; null for other texts.
teldef_jqt_unit* unitNamed(const DefinitionFile& file, teldef_coord_mission& m,
                           const std::string& text) {
    const bool isGso = text.starts_with("GSO"), isPin = text.starts_with("PIN");
    if (!isGso && !isPin) return nullptr;
    const int units = isGso ? 16 : 64;
    // from_chars leaves this alone when no digits follow or the number is too large, so "PIN"
    // alone is refused by the range check. "PIN12" gives 12, and "GSO16" is one too many.
    int number = -1;
    std::from_chars(text.data() + 3, text.data() + text.size(), number);
    if (number < 0 || number >= units)
        fail(-1, "norv_coord: %s invalid in '%s'\n", text.c_str(), file.name);
    return &(isGso ? m.gso : m.pin)[number];
}

std::string readText(const DefinitionFile& file, int column, long row, int& status) {
    const auto texts = celltexts::read(file.get(), column, row, 1, 1, "", &status);
    // Guards front() against a read that yields no text. readUnits tests the status before it uses
    // the result.
    return texts.empty() ? "" : texts.front();
}

void readUnits(const DefinitionFile& file, Definition& definition) {
    PlaceTable table{"JQT_ALIGNMENT", "DETECTOR", "INTX", "INTY", 1};
    findTable(file, definition, table);
    // 16 GSO and 64 PIN units, one a row.
    if (table.rows != 80)
        fail(-1, "norv_coord: NAXIS2=%ld in JQT_ALIGNMENT invalid in '%s'\n", table.rows,
             file.name);
    // Holds the units themselves and not their texts, so "PIN7" and "PIN07" count as the same one.
    std::set<const teldef_jqt_unit*> known;
    for (long row = 1; row <= table.rows; ++row) {
        int status = 0;
        const std::string detector = readText(file, table.whoColumn, row, status);
        checkRead(file, table, status);
        teldef_jqt_unit* unit = unitNamed(file, definition.values, detector);
        // A row that names neither kind of unit is passed over without a message.
        if (unit == nullptr) continue;
        if (!known.insert(unit).second)
            fail(-1, "norv_coord: %s duplicated in '%s'\n", detector.c_str(), file.name);
        readPlaces(file, table, row, true, &unit->intx, &unit->inty);
    }
}

void readHardXrayDetector(const DefinitionFile& file, Definition& definition) {
    readInternalFrame(file, definition, "JQT");
    requireSegments(file, definition.values, "JQT", 80);
    readUnits(file, definition);
}

}  // namespace

void pranzel::readDefinition(Definition& definition, const char* telescop, const char* instrume) {
    // The name was put into the definition when it was made, and it lasts as long as the
    // definition, as DefinitionFile needs.
    const DefinitionFile file(definition.filename);
    findHdu(file, definition, telescop, instrume);
    readOptional(file, "FILENAME", definition.file_keyword);
    readOptional(file, "DATE", definition.date);
    const int version = definition.format_version = readVersion(file);
    // Comes before the choice of reader, because assignSystems takes the systems from this list.
    readSystems(file, definition);
    const Sensor kind = sensorKind(definition.sensor_id);
    // Version 2 exists for the cameras alone. Any other pairing of sensor and version ends in the
    // failure below, before a keyword of the particular sensor is read.
    if (kind == Sensor::qpw && (version == 1 || version == 2))
        readCcd(file, definition);
    else if (kind == Sensor::zhv && version == 1)
        readCalorimeter(file, definition);
    else if (kind == Sensor::jqt && version == 1)
        readHardXrayDetector(file, definition);
    else
        fail(-1, "norv_coord: '%s' '%s' TELDEF version %d not supported in '%s'\n",
             definition.telescop, definition.instrume, version, file.name);
}
