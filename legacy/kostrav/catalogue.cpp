/*
 * Finds calibration files by event selection, and reads viewing periods and scale factors from
 * FITS tables. senstv1_ builds a selection and has ctalog_ look it up in the text file "catlog",
 * once for each kind of file; the version found becomes the suffix of the file's name. readtable
 * and ReadScaleFactors look for a period in a table's first column and take the other columns from
 * the same row. Their variants with an underscore convert the padded folder name and then call
 * them.
 */
#include <fitsio.h>

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <fstream>
#include <functional>
#include <vector>

#include "cfaces/cfaces.h"
#include "editdescriptors/editdescriptors.h"
#include "enter.h"
#include "fitscalls/fitscalls.h"
#include "kostrav.h"
#include "libzwutils_2.7/inputfile.h"
#include "messages/messages.h"

using kostrav::enter;

namespace {

// The number of selection fields in a line of the catalogue, behind kind and version.
constexpr int selectionSize = 29;
constexpr int wallType = 7;  ///< from 1 on
constexpr int vertexBeamDistance = 120;

// These values are compared with the first field of a catalogue line.
enum FileKind { energyDispersion = 0, sensitiveArea = 2 };
// close means that all compared fields but the wall type agree; otherKind means that the selection
// was found, but just for another kind of file.
enum Found { exact = 0, close = 1, missing = 2, otherKind = 99 };

struct CatalogueLine {
    int kind, version;
    std::vector<short> selection;
};

/// Fields of three columns; what a short line lacks is 0.
CatalogueLine parseLine(const std::string& line, const std::string& name) {
    constexpr std::size_t width = 3;
    std::vector<int> fields;
    for (std::size_t start = 0; fields.size() < 2 + selectionSize; start += width) {
        // substr() would throw for a start behind the end of the line, so a short line gives empty
        // fields instead.
        const std::string field = start < line.size() ? line.substr(start, width) : "";
        const std::optional<int> value = editdescriptors::readInteger("(I3)", field);
        if (!value) kostrav::stop("ERROR: \"" + field + "\" in " + name + " is no whole number");
        fields.push_back(*value);
    }
    // Three columns hold 999 at most, which fits a short.
    return {fields[0], fields[1], std::vector<short>(fields.begin() + 2, fields.end())};
}

std::string beforeBlank(const std::string& text) { return text.substr(0, text.find(' ')); }

void listSelection(const char* title, int parameter, int level, short typeMode, int wallDistance,
                   int tasc, int caltbl) {
    std::printf("%s\n", title);
    std::printf(" selected  parameter  :%6d\n selection   level    :%6d\n", parameter, level);
    // Without the cast a negative value would be widened with its sign: -1 would print as
    // ZFFFFFFFF and not as ZFFFF.
    std::printf(" type mode combination: Z%04X\n", static_cast<unsigned short>(typeMode));
    std::printf(" wall   distance      :%6d\n vertex-beam  distance:%6d\n", wallDistance,
                vertexBeamDistance);
    std::printf(" TASC in coincidence  :%6d\n CALTBL               :%6d\n", tasc, caltbl);
}

/// The first column of a table that lists viewing periods.
std::vector<int> readPeriods(zwutils::InputFile& table) {
    const long rows = zwutils::countRows(table);
    return fitscalls::readCells<int>(table.handle, 1, 1, rows, 0, &table.status);
}

void readFloat(zwutils::InputFile& table, int column, long long row, float* value) {
    const auto values =
        fitscalls::readCells<float>(table.handle, column, row, 1, NAN, &table.status);
    // When no value comes back, the caller's variable keeps what it had.
    if (!values.empty()) *value = values[0];
}

/// Calls with a terminated text in place of a padded one, and gives it back.
void withTerminated(char* text, int length, const std::function<void(char*)>& call) {
    // The copy has room for its own length and the terminating zero, so the call must not write a
    // longer text into it.
    std::string copy = cfaces::fromPadded(text, length);
    call(copy.data());
    cfaces::toPadded(copy.c_str(), text, length);
}

}  // namespace

void cmpare_(const short* a, const int* countA, const short* b, const int* countB, int* match) {
    enter(__func__);
    *match = std::equal(a, a + std::max(0, std::min(*countA, *countB)), b);
}

void ctalog_(const char* folder, const int* kind, const short* selection, const int* count,
             char* suffix, int* found, int folderLength, int suffixLength) {
    enter(__func__);
    const std::string whole(folder, folderLength);
    // The folder ends at its first blank, and what stands before it must bring its own slash.
    // Without a blank no folder is used.
    const std::size_t blank = whole.find(' ');
    const std::string name = (blank == whole.npos ? "" : whole.substr(0, blank)) + "catlog";
    // The caller may offer more than a line holds: senstv1_ passes 30, and 29 are compared.
    const int compared = std::min(*count, selectionSize);
    std::ifstream catalogue(name);
    *found = missing;
    // A close match doesn't end the search, since an exact one may follow; of several close ones
    // the last one counts.
    for (std::string text; *found != exact && std::getline(catalogue, text);) {
        CatalogueLine line = parseLine(text, name);
        // The test of compared comes first, so that a shorter selection is not read beyond its
        // end.
        const bool isSameWall =
            compared < wallType || line.selection[wallType - 1] == selection[wallType - 1];
        // Taking over the wanted wall type lets cmpare_ judge the remaining fields alone.
        if (!isSameWall) line.selection[wallType - 1] = selection[wallType - 1];
        int match = 0;
        cmpare_(line.selection.data(), &compared, selection, &compared, &match);
        if (!match) continue;
        if (line.kind != *kind) {
            // Another kind is only noted while nothing better is known, so it doesn't replace a
            // close match.
            if (*found == missing) *found = otherKind;
            continue;
        }
        *found = isSameWall ? exact : close;
        char version[8];
        // Version 7 becomes "07". Without a match suffix is left untouched.
        std::snprintf(version, sizeof version, "%02d", line.version);
        cfaces::toPadded(version, suffix, suffixLength);
    }
    enter(__func__);
}

void senstv1_(const char* folder, const int* parameter, const int* level, const short* typeMode,
              const int* wallDistance, const int* /*unused*/, const int* tasc, char* suffix,
              char* names, int* status, const int* caltbl, int folderLength, int /*suffixLength*/,
              int nameLength) {
    enter(__func__);
    constexpr int size = selectionSize + 1;
    // The first field is 1, and those not set below stay 0.
    short selection[size] = {1};
    // Places count from 1, as wallType does.
    const std::pair<int, int> settings[] = {
        {5, *level}, {6, *parameter}, {wallType, 74}, {8, *wallDistance}, {9, vertexBeamDistance},
        {10, *tasc}, {28, *caltbl}};
    for (const auto& [place, value] : settings) selection[place - 1] = static_cast<short>(value);

    // The order fixes the caller's layout: the suffix and name of the sensitive area come first,
    // those of the energy dispersion second.
    const struct {
        int kind;
        const char *stem, *title, *complaint;
    } files[] = {{sensitiveArea, "sarfil", "SARFILE",
                  " SENSITIVE AREA CALIBRATION FILE DOES NOT EXIST FOR EVENT SELECTION:"},
                 {energyDispersion, "edpfil", "EDPFILE",
                  " ENERGY DISPERSION CALIBRATION FILE DOES NOT EXIST FOR EVENT SELECTION:"}};
    *status = 0;
    for (const auto& [kind, stem, title, complaint] : files) {
        int found = 0;
        ctalog_(folder, &kind, selection, &size, suffix, &found, folderLength, 2);
        // A close match is good enough. A file that isn't found sets status, but the other kind is
        // still looked up.
        if (found == missing || found == otherKind) {
            listSelection(complaint, *parameter, *level, *typeMode, *wallDistance, *tasc, *caltbl);
            *status = 1;
        } else {
            const std::string version(suffix, 2);
            std::printf(" Using %s with suffix:%s\n", title, version.c_str());
            // With the suffix "07" the stem "sarfil" gives "sarfil07.fits".
            const std::string name = beforeBlank(stem + version) + ".fits";
            if (!cfaces::toPadded(name, names, nameLength))
                kostrav::stop("ERROR: there is no room for the name " + name);
        }
        // suffix therefore needs four characters, and names twice nameLength.
        suffix += 2;
        names += nameLength;
    }
    enter(__func__);
}

void readtable(const char* folder, const int* period, float* start, float* stop, float* xRa,
               float* xDec, float* zRa, float* zDec, const int* pointing, int* status) {
    enter(__func__);
    // The environment variable takes precedence over folder and gets a slash added; folder must
    // end with its own.
    const char* const dataFolder = std::getenv("ZEMP_DATA");
    const std::string path =
        (dataFolder ? dataFolder + std::string("/") : std::string(folder)) + "vp_list.fits";
    zwutils::InputFile table(path);
    fitscalls::moveToTable(table.handle, "VP_Table", &table.status);
    const std::vector<int> periods = readPeriods(table);
    // They stand in rising order.
    const auto place = std::ranges::find_if(periods, [&](int other) { return other >= *period; });
    // The search stops at the first period that isn't smaller, which may be a later one, hence the
    // second comparison.
    if (table.status == 0 && (place == periods.end() || *place != *period)) {
        const std::string message =
            "viewPer# " + std::to_string(*period) + " does not exist in VP_Table extension";
        fcerr_(message.c_str(), static_cast<int>(message.size()));
        *status = 1;
        return;
    }
    // Rows count from 1: the period at index 4 is in row 5.
    const long long row = place - periods.begin() + 1;
    readFloat(table, 4, row, start);
    readFloat(table, 7, row, stop);
    if (table.status == 0)
        std::printf("vp: %d tjdStart: %f tjdStop: %f \n", *period, *start, *stop);
    // Only whether the pointer is null matters; the value behind it is not read.
    if (pointing) {
        // The table has the z axis first, in columns 8 and 9, unlike the parameters.
        float* const values[] = {zRa, zDec, xRa, xDec};
        for (int i = 0; i < 4; ++i) readFloat(table, 8 + i, row, values[i]);
        if (table.status == 0)
            std::printf("zra: %f zdec: %f xra: %f xdec: %f \n", *zRa, *zDec, *xRa, *xDec);
    }
    *status = table.status;
    if (*status) fits_report_error(stderr, *status);
}

void readtable_(char* folder, const int* period, float* start, float* stop, float* xRa, float* xDec,
                float* zRa, float* zDec, const int* pointing, int* status, int folderLength) {
    withTerminated(folder, folderLength, [&](char* name) {
        readtable(name, period, start, stop, xRa, xDec, zRa, zDec, pointing, status);
    });
}

void ReadScaleFactors(const char* folder, const int* period, float* factors, int* status) {
    enter(__func__);
    const std::string path = std::string(folder) + "scale.factor.fits";
    zwutils::InputFile table(path);
    if (table.status) {
        std::fprintf(stderr, "Cannot open %s\n", path.c_str());
        *status = table.status;
        return;
    }
    fits_movabs_hdu(table.handle, 2, nullptr, &table.status);
    const std::vector<int> periods = readPeriods(table);
    // Unlike in readtable, no order of the periods is assumed.
    const auto place = std::ranges::find(periods, *period);
    // The ten factors stand in columns 2 to 11. For a period that the table lacks, factors keeps
    // the caller's values, and status tells only how the reading went.
    if (place != periods.end())
        for (int i = 0; i < 10; ++i)
            readFloat(table, 2 + i, place - periods.begin() + 1, &factors[i]);
    *status = table.status;
}

void read_scale_factors_(char* folder, const int* period, float* factors, int* status,
                         int folderLength) {
    withTerminated(folder, folderLength,
                   [&](char* name) { ReadScaleFactors(name, period, factors, status); });
}
