/*
 * Builds small FITS files for the tests, with headers, events, attitude, calibration and gain, and
 * wraps the library's Fortran-style calls that read them. The values are simple and mostly
 * constant, so that a test can work out its results by hand. The files belong together: their
 * times lie around the same start, and the calibration and event files of an instrument bear the
 * same name. The table builders return tables without rows, to which the caller adds events in the
 * order of the columns before writing them.
 */
#include "missionfiles.h"

#include <cmath>

#include "attitudefile.h"
#include "calibrationfiles.h"
#include "eventfile.h"
#include "gain.h"
#include "testing/fitsunit.h"

namespace missionfiles {
namespace {

// Seconds by which the gain files reach beyond the start on either side; the events' 100 seconds
// lie well within.
constexpr double margin = 1000;

int length(const std::string& text) { return static_cast<int>(text.size()); }

// Takes exactly six values, three for X and then three for Y. For set 1 the value at index 4
// becomes COE_Y1_B.
FitsTable& addCoefficients(FitsTable& header, int set, const std::vector<double>& values) {
    for (int i = 0; i < 6; ++i)
        header.key((i < 3 ? "COE_X" : "COE_Y") + std::to_string(set) + "_" + "ABC"[i % 3],
                   values[i]);
    return header;
}

// Pixels count from 1, so the centre of 256 is 128.5, halfway between 1 and 256. The field is the
// size times the scale, 256 * 0.25 = 64.
FitsTable& addDetector(FitsTable& header, double size, double scale) {
    // A std::string and not a pointer, as two literals cannot be joined with +.
    for (const std::string axis : {"X", "Y"})
        header.key("DET_" + axis + "SIZ", size)
            .key("DET_" + axis + "CEN", size / 2 + 0.5)
            .key("DET" + axis + "PIX1", 1.0)
            .key("DET_" + axis + "SCL", scale)
            .key("FOV_" + axis + "_MM", size * scale);
    return header.key("DET_SCAL", 1.0).key("RAN_SEED", -7.0);
}

// The chain ends in a reference to the local header, so this has to return by value.
FitsTable eventHeader(const std::string& instrument, double ra, double dec) {
    FitsTable header;
    return header.key("TELESCOP", std::string("VOLQ"))
        .key("INSTRUME", instrument)
        .key("TLM_FILE", std::string("ft930301"))
        .key("CREATOR", std::string("maker"))
        .key("RA_NOM", ra)
        .key("DEC_NOM", dec);
}

FitsTable& addTimes(FitsTable& table) {
    return table.key("TSTART", start).key("TSTOP", start + 100);
}

}  // namespace

FitsTable& addGeometry(FitsTable& header) {
    // The cosine and sine of 10 degrees. The row comes first in the key: ALIGNM12 is 0.1736 and
    // ALIGNM21 is -0.1736.
    const double alignment[3][3] = {
        {0.984807753012, 0.173648177667, 0}, {-0.173648177667, 0.984807753012, 0}, {0, 0, 1}};
    for (int i = 0; i < 3; ++i)
        for (int j = 0; j < 3; ++j)
            header.key("ALIGNM" + std::to_string(i + 1) + std::to_string(j + 1), alignment[i][j]);
    return header.key("FC_X_SCL", 0.98)
        .key("FC_Y_SCL", 0.98)
        .key("FOCALLEN", 3500.0)
        .key("OPTAXISX", 0.5)
        .key("OPTAXISY", -0.25);
}

// The scalar part comes last, and the squares add up to 1 for any angles. With ra 0, dec 90 and
// roll 0, theta is 0 and psi 45 degrees, which gives {0, 0, 0.7071, 0.7071}, a quarter turn about
// z.
std::vector<double> pointing(double ra, double dec, double roll) {
    // A quaternion holds half angles, so this turns degrees into radians and halves them at once.
    const double half = std::acos(-1) / 360;
    const double phi = ra * half, theta = (90 - dec) * half, psi = (roll + 90) * half;
    return {std::sin(theta) * std::sin(psi - phi), std::sin(theta) * std::cos(psi - phi),
            std::cos(theta) * std::sin(psi + phi), std::cos(theta) * std::cos(psi + phi)};
}

// Needs at least one record, as front() and back() of an empty vector are undefined. The records
// should be in order of time, since the first and the last give MTIME0 and MTIME1.
void writeAttitude(const std::string& path, const std::vector<Attitude>& records, int sensor) {
    FitsTable table("ATTITUDE", {{"TIME", "1D"}, {"QPARAM", "4D"}, {"SENSOR", "3J"}});
    table.key("MTIME0", records.front().time).key("MTIME1", records.back().time);
    // The sensor number is split into bytes, the lowest first: 258 becomes 2, 1, 0.
    for (const auto& [time, quaternion] : records)
        table.row({time, quaternion,
                   std::vector<double>{double(sensor % 256), double(sensor / 256 % 256), 0.}});
    writeFits(path, {FitsTable(), table});
}

FitsTable gasEventHeader(double ra, double dec) {
    return eventHeader("KZH2", ra, dec).key("RT_LD", 0).key("RT_B_CD", 0);
}

// The raw positions are unsigned bytes, which hold 0 to 255 and so just suffice for 256 bins. The
// CCD table below has 16 bits for them.
FitsTable gasEvents(int rawBins) {
    FitsTable table("EVENTS", {{"TIME", "1D"},
                               {"X", "1I"},
                               {"Y", "1I"},
                               {"PHA", "1I"},
                               {"PI", "1I"},
                               {"DETX", "1I"},
                               {"DETY", "1I"},
                               {"RAWX", "1B"},
                               {"RAWY", "1B"},
                               {"SPREAD", "1B"},
                               {"RISE_TIME", "1B"},
                               {"RTI", "1B"}});
    return addTimes(table)
        .key("DATAMODE", std::string("PH"))
        .key("BIT_RATE", std::string("HIGH"))
        .key("PHA_BINS", 1024)
        .key("RISEBINS", 256)
        .key("SP_BINS", 256)
        .key("RAWXBINS", rawBins)
        .key("RAWYBINS", rawBins)
        .key("POS_DET", std::string("POW2"));
}

void writeGasCalibration(const std::string& path) {
    FitsTable header;
    header.key("INSTRUME", std::string("KZH2")).key("POS_DET", std::string("POW2"));
    addDetector(addGeometry(header).key("DET_ROTD", 30.0), 256, 0.25);
    // The offset -32 is minus half of the field of 256 * 0.25 = 64, which puts the middle of the
    // detector near 0.
    for (int set = 1; set < 3; ++set) addCoefficients(header, set, {-32, 0.25, 0, -32, 0, 0.25});
    // readGasGain passes the same position, 200 and 100, so change them together.
    header.key("CAL_XO", 200).key("CAL_YO", 100).key("CAL_KEV", 5.9).key("CAL_ADU", 500.0);
    header.key("CAL_NORM", 1.0).key("CALRATIO", 1.0);
    std::vector<FitsTable> parts = {header};
    // The header is the first part, so the index of a map in parts is also the number of its
    // extension.
    for (int extension = 1; extension <= 7; ++extension) {
        const double value = extension == 2 ? 1 : extension == 7 ? 118.5 : 0;
        // Maps 2, 4, 6 and 7 have the full 256 by 256 pixels, with 1, 0, 0 and 118.5 throughout.
        // The others are a single 0, which keeps the numbering without filling the file.
        const bool isUsed = extension % 2 == 0 || extension == 7;
        const std::size_t size = isUsed ? 256 : 1;
        parts.push_back(FitsTable::image("MAP" + std::to_string(extension),
                                         std::vector(size, std::vector(size, value))));
    }
    writeFits(path, parts);
}

// The peak of 500 equals CAL_ADU in the calibration file, and its three rows differ in time only,
// so the choice of row does not alter the gain.
void writeGasGain(const std::string& path) {
    FitsTable table("GAIN", {{"CAL_START", "1D"},
                             {"CAL_STOP", "1D"},
                             {"TEMP_S2", "1E"},
                             {"FE55_PEAK_S2", "1E"},
                             {"RT_PEAK_S2", "1E"},
                             {"HV_LOW_S2", "1J"},
                             {"HV_HIGH_S2", "1J"}});
    table.key("TELESCOP", std::string("VOLQ"))
        .key("INSTRUME", std::string("KZH"))
        .key("VERSION", 4)
        .key("GMAPCDIM", 0)
        .key("GMAPC0S2", 1.0)
        .key("TSTART", start - margin)
        .key("TSTOP", start + margin);
    // Each row covers 500 seconds. The events from start to start + 100 fall into the middle one,
    // and there are gaps between the rows.
    for (const double time : {-margin, 0., margin})
        table.row({start + time, start + time + 500, 20, 500, 128, 3, 3});
    writeFits(path, {FitsTable(), table});
}

FitsTable ccdEventHeader(double ra, double dec) {
    // The only 1 stands at place 1, counted from 0. Set 1 is also the one to which
    // writeCcdCalibration gives offsets of its own.
    return eventHeader("WQJ0", ra, dec).key("S0CCDPOW", std::string("0100"));
}

FitsTable ccdEvents(const std::string& dataMode) {
    FitsTable table("EVENTS", {{"TIME", "1D"},
                               {"X", "1I"},
                               {"Y", "1I"},
                               {"PHA", "1I"},
                               {"PI", "1I"},
                               {"DETX", "1I"},
                               {"DETY", "1I"},
                               {"RAWX", "1I"},
                               {"RAWY", "1I"},
                               {"CCDID", "1B"}});
    return addTimes(table).key("DATAMODE", dataMode).key("BIT_RATE", std::string("HIGH"));
}

void writeCcdCalibration(const std::string& path) {
    FitsTable header;
    header.key("INSTRUME", std::string("WQJ0"));
    addDetector(addGeometry(header).key("DET_ROTD", 0.0), 1280, 0.027);
    // Only set 1 is shifted, by 650 and 20, so that a mix-up of the sets shows in the positions.
    for (int set = 0; set < 4; ++set)
        addCoefficients(header, set, {set == 1 ? 650.0 : 0.0, 1, 0, set == 1 ? 20.0 : 0.0, 0, 1});
    for (const char* key : {"N_ROWS", "N_COLS", "ROW_SIZE", "COL_SIZE", "ROW_GAP", "COL_GAP",
                            "R_WIDTH", "C_WIDTH", "R_DEAD", "C_DEAD"})
        header.key(key, 1.0);
    writeFits(path, {header});
}

void writeCcdGain(const std::string& path) {
    FitsTable table(
        "PH2PI_T1",
        {{"TIME", "1D"}, {"S0C0", "6E"}, {"S0C1", "6E"}, {"S0C2", "6E"}, {"S0C3", "6E"}});
    table.key("XFORMTYP", 3).key("VERSION", 2).key("NOM_GAIN", 3.65);
    // The first coefficient equals NOM_GAIN and the others are 0. Both rows are the same, so
    // interpolating between their times changes nothing.
    const std::vector<double> gain = {3.65, 0, 0, 0, 0, 0};
    for (const double time : {-margin, margin}) table.row({start + time, gain, gain, gain, gain});
    writeFits(path, {FitsTable(), table});
}

// The lengths of the texts follow after the status, by value and in the order of the texts. A
// changed column name needs its length changed too: CCDID has 5, PI has 2. The null pointer is no
// text and has no length.
int openEvents(const std::string& path, int unit) {
    // One buffer serves all four text arguments, as nothing here reads it afterwards.
    char text[80];
    int extension = 0, status = 0;
    open_volq_data_(path.c_str(), text, text, &unit, &extension, text, text, "TIME", "RAWX", "RAWY",
                    "CCDID", "DETX", "DETY", "", "", "PHA", "PI", nullptr, &status, length(path),
                    80, 80, 80, 80, 4, 4, 4, 5, 4, 4, 0, 0, 3, 2);
    return status;
}

int openAttitude(const std::string& path, int unit) {
    char date[20];
    int status = 0;
    open_asp_file_(path.c_str(), &unit, date, "TIME", "QPARAM", "SENSOR", &status, length(path), 20,
                   4, 6, 6);
    return status;
}

int readGasCalibration(const std::string& path, int unit) {
    char date[20];
    int x = 0, y = 0, status = 0;
    read_kzh_cal_(path.c_str(), &unit, date, &x, &y, &status, length(path), 20);
    return status;
}

int readGasGain(const std::string& path, int unit) {
    // The routine wants a pointer to writable characters, so it gets a copy and the caller's path
    // stays as it is.
    std::string name = path;
    char date[20];
    const int x = 200, y = 100;
    int status = 0;
    read_gain_hist_(name.data(), &unit, date, &x, &y, &status, length(name), 20);
    return status;
}

int readCcdCalibration(const std::string& path, int unit) {
    char date[20];
    int status = 0;
    read_wqj_cal_(path.c_str(), &unit, date, &status, length(path), 20);
    return status;
}

int readCcdGain(const std::string& path, int unit) {
    std::string name = path;
    char date[80];
    const float nominal = -1, offset = 0;
    const int firstOnly = 0;
    int status = 0;
    read_wqj_gain_file_(name.data(), &unit, date, &nominal, &offset, &firstOnly, &status,
                        length(name), 80);
    return status;
}

// The status is dropped, so a test does not notice if closing fails.
void close(int unit) {
    int status = 0;
    ftclos_(&unit, &status);
}

}  // namespace missionfiles
