/*
 * Checks the conversion of calibration files, the sensitivities computed from them, the search in
 * the catalogue and the tables of viewing periods. The tests write small FITS and text files into
 * a scratch folder, call the functions as an outside caller would, with string lengths as trailing
 * arguments, and compare files, outputs and messages. The made-up calibrations follow simple
 * formulas, so that expected values can be worked out independently. Fatal conversion errors end
 * the process and are tested in a child process.
 */
#include <fitsio.h>
#include <gmock/gmock.h>

#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <fstream>

#include "kostrav.h"
#include "testing/captured.h"
#include "testing/fitstable.h"
#include "testing/scratchfolder.h"

using testing::ElementsAre;
using testing::HasSubstr;

namespace {

// The groups in an old calibration: 74 type modes * 9 inclinations * 3 azimuths = 1998 records of
// 20 grid energies.
constexpr int oldCount = 39960, gridSize = 20;

// Writes the pixels as a one-dimensional primary array, followed by a table of ID and LAST unless
// valuesPerCell is 0. CFITSIO routines do nothing once status is set, so the one check at the end
// covers the whole sequence.
void writeCalibration(const std::string& path, const char* kind, std::vector<float> pixels,
                      int valuesPerCell) {
    fitsfile* file = nullptr;
    int status = 0;
    long axis = std::ssize(pixels);
    fits_create_diskfile(&file, path.c_str(), &status);
    fits_create_img(file, FLOAT_IMG, 1, &axis, &status);
    const std::pair<const char*, const char*> keys[] = {
        {"TELESCOP", "ZHQ"}, {"INSTRUME", "QUELD"}, {"PRIMTYPE", kind}};
    for (const auto& [key, value] : keys) fits_write_key_str(file, key, value, nullptr, &status);
    fits_write_img(file, TFLOAT, 1, axis, pixels.data(), &status);
    if (valuesPerCell) {
        // The same 39960 numbers are spread over rows of one or more values, so the layout of the
        // table must not change the converted file.
        const std::string wholes = std::to_string(valuesPerCell) + "J",
                          reals = std::to_string(valuesPerCell) + "E";
        const char *names[] = {"ID", "LAST"}, *forms[] = {wholes.c_str(), reals.c_str()};
        std::vector<float> numbers(oldCount);
        for (int i = 0; i < oldCount; ++i) numbers[i] = static_cast<float>(i + 1);
        fits_create_tbl(file, BINARY_TBL, oldCount / valuesPerCell, 2, const_cast<char**>(names),
                        const_cast<char**>(forms), nullptr, nullptr, &status);
        // Writing runs on from row to row. CFITSIO converts the floats to integers for ID, which
        // loses nothing for numbers this small.
        for (const int column : {1, 2})
            fits_write_col(file, TFLOAT, column, 1, 1, oldCount, numbers.data(), &status);
    }
    fits_close_file(file, &status);
    // A failed ASSERT leaves this helper but not the test that called it.
    ASSERT_EQ(status, 0);
}

/// The area at an energy is 10 times its number in the grid; dispersions are broad peaks.
std::vector<float> areas() {
    // The values repeat every 20, so all records are alike and any filled cell of the table can
    // stand for the others.
    std::vector<float> values(oldCount);
    for (int i = 0; i < oldCount; ++i) values[i] = 10.f * static_cast<float>(i % gridSize + 1);
    return values;
}
// The peak has height 1 at bin 50 and falls to half at bins 40 and 60. The added 0.01 per grid
// energy makes neighbouring dispersions differ, so mixing up the cross terms would show.
std::vector<float> dispersions() {
    std::vector<float> values;
    values.reserve(oldCount * 100);
    for (int i = 0; i < oldCount; ++i)
        for (int bin = 1; bin <= 100; ++bin) {
            const double offset = (bin - 50) / 10.;
            values.push_back(static_cast<float>(1 / (1 + offset * offset) + 0.01 * (i % gridSize)));
        }
    return values;
}

// Counts floats from 1, so first = 1 is the start of the file.
std::vector<float> readFloats(const std::string& path, std::size_t first, std::size_t count) {
    std::vector<float> values(count);
    std::ifstream stream(path, std::ios::binary);
    stream.seekg(static_cast<std::streamoff>((first - 1) * sizeof(float)));
    stream.read(reinterpret_cast<char*>(values.data()),
                static_cast<std::streamsize>(count * sizeof(float)));
    return values;
}

// The target is taken by value because fits2cal_ wants a writable buffer.
void convert(const std::string& version, const std::string& from, std::string to) {
    fits2cal_(version.c_str(), from.c_str(), to.data(), static_cast<int>(version.size()),
              static_cast<int>(from.size()), static_cast<int>(to.size()));
}

// GoogleTest builds a new fixture for each test, so no test sees another's files.
struct Calibration : testing::Test {
    const ScratchFolder folder;
};

TEST_F(Calibration, BecomesPlainValues) {
    for (const int valuesPerCell : {1, 2}) {
        const std::string name = folder / "edp" + std::to_string(valuesPerCell);
        writeCalibration(name + ".fits", "QUELD_EDPCAL", dispersions(), valuesPerCell);
        convert("10", name + ".fits", name);
        // The same as 1998 records of 8160 bytes, 16303680 in all.
        EXPECT_EQ(std::filesystem::file_size(name), 11322 * 1440);
        // A group is 102 values, so value 307 = 3 * 102 + 1 begins the fourth. Its ID and LAST are
        // 4, and bin 50 holds the peak plus 3 * 0.01 = 1.03.
        const std::vector<float> group = readFloats(name, 307, 102);
        int identifier = 0;
        // The first value holds the bits of an integer, which must be copied rather than
        // converted.
        std::memcpy(&identifier, group.data(), sizeof identifier);
        EXPECT_EQ(identifier, 4);
        EXPECT_FLOAT_EQ(group[50], 1.03f);
        EXPECT_EQ(group[101], 4);
    }
}

TEST_F(Calibration, EndsTheProcessWhenItCannotBeConverted) {
    // Three pixels are too few for a calibration, yet enough to get past the checks on the
    // keywords.
    writeCalibration(folder / "short.fits", "QUELD_SARCAL", {1, 2, 3}, 0);
    writeCalibration(folder / "bare.fits", "QUELD_EDPCAL", {1, 2, 3}, 0);
    writeCalibration(folder / "other.fits", "IMAGE", {1, 2, 3}, 0);
    writeFits(folder / "foreign.fits", {FitsTable().key("TELESCOP", std::string("ABC"))});
    writeFits(folder / "hidden.fits", {FitsTable().key("FILENAME", ".profile")});
    writeFits(folder / "away.fits", {FitsTable().key("FILENAME", "../new")});
    writeText(folder / "old", "old");
    // A blank target asks for the name in the FILENAME keyword, which must not lead to a hidden
    // file or another folder. The case with version ab also shows that the version is checked
    // before the array is read, since short.fits would fail there too.
    const struct {
        const char *version, *from, *to, *message;
    } cases[] = {
        {"10", "none.fits", "new", "FITS file not found"},
        {"10", "foreign.fits", "new", "FITS file not a ZHQ file"},
        {"10", "other.fits", "new", "FITS file not a calibration file"},
        {"ab", "short.fits", "new", "version is no number"},
        {"10", "short.fits", "new", "cannot read the primary array"},
        {"10", "bare.fits", "new", "binary table not found"},
        {"10", "short.fits", "old", "cannot create"},
        {"10", "short.fits", "   ", "no FILENAME keyword found"},
        {"10", "hidden.fits", "   ", "must be a plain name, not .profile"},
        {"10", "away.fits", "   ", "must be a plain name, not ../new"},
    };
    for (const auto& [version, from, to, message] : cases) {
        // The blank target is passed on as it is; joined to the folder it would no longer be
        // blank.
        const std::string target = std::string(to) == "   " ? to : std::string(folder / to);
        EXPECT_EXIT(convert(version, folder / from, target), testing::ExitedWithCode(1), message);
    }
    // No failure may leave a new file behind or touch the one that was there.
    EXPECT_FALSE(std::filesystem::exists(folder / "new"));
    EXPECT_EQ(readText(folder / "old"), "old");
}

/// From a numerical integral of the spectrum, the interpolated area and dispersion.
TEST_F(Calibration, GivesTheSensitivity) {
    writeCalibration(folder / "edpfil05.fits", "QUELD_EDPCAL", dispersions(), 1);
    writeCalibration(folder / "sarfil05.fits", "QUELD_SARCAL", areas(), 0);
    // The blank ends the name, as in a padded string.
    const std::string calibrations = std::string(folder / "") + " ", converted = folder / "tmp_ ";
    // Two fields of 15 characters, the area file first.
    const std::string names = "sarfil05.fits  edpfil05.fits  ";
    const auto compute = [&](const std::vector<float>& energies, const std::vector<float>& gamma,
                             std::vector<float>& table) {
        const int count = static_cast<int>(gamma.size()), caltbl = 0;
        std::vector<float> integrals(count);
        // The -1 shows which cells were never written, and a status of -1 that the function did
        // not set it.
        table.assign(count * 74 * 9 * 3, -1);
        int status = -1;
        outputOf([&] {
            senstv2_(calibrations.c_str(), converted.c_str(), energies.data(), &count, gamma.data(),
                     "0505", table.data(), integrals.data(), &status, &caltbl, names.c_str(),
                     static_cast<int>(calibrations.size()), static_cast<int>(converted.size()), 4,
                     15);
        });
        return status;
    };
    std::vector<float> table;
    // The intervals touch without overlapping, so the spectrum stays continuous where gamma
    // changes at 200 MeV. The first has its middle at 50 MeV and so takes the low-energy
    // correction; the last runs past 10000 MeV into the exponential tail.
    ASSERT_EQ(compute({40, 60, 100, 200, 200, 1000, 1000, 20000}, {2, 2, 2.5, 2.5}, table), 0);
    const float expected[] = {709.756932f, 2481.18008f, 3297.46038f, 4841.90816f};
    // The last cell is type mode 74, inclination 8 and azimuth 2, which is cell 73 + 74 * (8 + 9 *
    // 2) = 1997.
    const std::size_t last = table.size() - 4;
    for (int k = 0; k < 4; ++k) {
        EXPECT_NEAR(table[last + k], expected[k], 1e-5 * expected[k]) << k;
        EXPECT_EQ(table[k], -1);  // no calibration holds type mode 1
    }
    // These overlap between 200 and 300 MeV, so each has a spectrum of its own. The gamma of 1
    // also leads to the logarithm in powerIntegral.
    ASSERT_EQ(compute({100, 300, 200, 400}, {2, 1}, table), 0);
    EXPECT_NEAR(table[table.size() - 2], 2686.65036, 0.02);
    EXPECT_NEAR(table[table.size() - 1], 3868.21208, 0.03);
    // Both bounds are raised to 15 MeV, which leaves no width.
    EXPECT_EQ(compute({10, 14}, {2}, table), 2);
    // Too high an energy is refused rather than lowered to the limit.
    EXPECT_EQ(compute({100, 200000}, {2}, table), 2);
    EXPECT_FALSE(std::filesystem::exists(folder / "tmp_edpfil05"));
}

// Builds 31 numbers of three characters each; those not set here stay 0. In these tests kind 2
// leads to the area file and kind 0 to the dispersion file.
std::string catalogueLine(int kind, int version, int wall, int level = 3) {
    std::vector<int> fields(31);
    fields[0] = kind;
    fields[1] = version;
    const std::pair<int, int> selection[] = {{1, 1},  {5, level}, {6, 2},  {7, wall},
                                             {8, 50}, {9, 120},   {10, 1}, {28, 0}};
    // Places count from the field after the version, hence the + 1: the wall, at place 7, goes to
    // fields[8].
    for (const auto& [place, value] : selection) fields[place + 1] = value;
    std::string line;
    for (const int field : fields) {
        char text[8];
        std::snprintf(text, sizeof text, "%3d", field);
        line += text;
    }
    return line + "\n";
}

TEST_F(Calibration, IsFoundInTheCatalogue) {
    const std::string name = std::string(folder / "") + " ";
    const int parameter = 2, level = 3, wall = 50, unused = 0, tasc = 1, caltbl = 0;
    const short typeMode = 0x1f;
    std::string suffix, names;
    int status = -1;
    // The outputs are filled with dots first, so that characters left untouched can be told apart.
    const auto look = [&](const std::string& lines) {
        writeText(folder / "catlog", lines);
        suffix = "....";
        names = std::string(30, '.');
        return outputOf([&] {
            senstv1_(name.c_str(), &parameter, &level, &typeMode, &wall, &unused, &tasc,
                     suffix.data(), names.data(), &status, &caltbl, static_cast<int>(name.size()),
                     4, 15);
        });
    };
    // Wall 74 wins over the earlier line with 73, and of the two lines that fit equally the first
    // is taken, version 7 rather than 8.
    look(catalogueLine(2, 4, 73) + catalogueLine(0, 12, 74) + catalogueLine(2, 7, 74) +
         catalogueLine(2, 8, 74));
    EXPECT_EQ(status, 0);
    EXPECT_EQ(suffix, "0712");
    EXPECT_EQ(names, "sarfil07.fits  edpfil12.fits  ");
    // Another type of wall will do, but no other kind of file.
    look(catalogueLine(2, 4, 73) + catalogueLine(0, 12, 74));
    EXPECT_EQ(suffix, "0412");
    // The area line has level 9 where 3 is asked for, and unlike the wall this is not overlooked.
    // The dispersion version is still filled in, so the suffix becomes ..12.
    EXPECT_THAT(look(catalogueLine(0, 12, 74) + catalogueLine(2, 4, 74, 9)),
                HasSubstr(" SENSITIVE AREA CALIBRATION FILE DOES NOT EXIST"));
    EXPECT_EQ(status, 1);
    EXPECT_EQ(suffix, "..12");
    writeText(folder / "catlog", "  2 xy\n");
    EXPECT_EXIT(look("  2 xy\n"), testing::ExitedWithCode(1), "is no whole number");
}

TEST_F(Calibration, HasTablesOfViewingPeriods) {
    FitsTable periods("VP_Table", {{"VP", "1I"},
                                   {"A", "1E"},
                                   {"B", "1E"},
                                   {"START", "1E"},
                                   {"C", "1E"},
                                   {"D", "1E"},
                                   {"STOP", "1E"},
                                   {"ZRA", "1E"},
                                   {"ZDEC", "1E"},
                                   {"XRA", "1E"},
                                   {"XDEC", "1E"}});
    periods.row({10, 0, 0, 8000, 0, 0, 8010, 1, 2, 3, 4});
    periods.row({12, 0, 0, 8020, 0, 0, 8030, 5, 6, 7, 8});
    writeFits(folder / "vp_list.fits", {periods});
    std::vector<Column> columns{{"VP", "1I"}};
    // The braces make one cell that holds the period 12, not twelve cells. With the ten factors
    // that follow, the row fits the eleven columns.
    std::vector<Cell> factors{12};
    for (int i = 1; i <= 10; ++i) {
        columns.push_back({"F" + std::to_string(i), "1E"});
        factors.emplace_back(i / 10.);
    }
    writeFits(folder / "scale.factor.fits", {FitsTable("FACTORS", columns).row(factors)});

    ::unsetenv("ZEMP_DATA");
    const std::string name = folder / "";
    float values[6] = {}, scale[10] = {};
    const auto read = [&](int period) {
        int status = -1;
        const int pointing = 1;
        readtable(name.c_str(), &period, &values[0], &values[1], &values[2], &values[3], &values[4],
                  &values[5], &pointing, &status);
        return status;
    };
    outputOf([&] { EXPECT_EQ(read(12), 0); });
    // XRA and XDEC come out before ZRA and ZDEC, the other way round than in the table.
    EXPECT_THAT(values, ElementsAre(8020, 8030, 7, 8, 5, 6));
    // Period 11 lies between the two rows, so a search that settled for the nearest one would fail
    // here.
    EXPECT_THAT(errorsOf([&] { EXPECT_EQ(read(11), 1); }),
                HasSubstr("viewPer# 11 does not exist in VP_Table extension"));
    int status = -1;
    const int period = 12;
    ReadScaleFactors(name.c_str(), &period, scale, &status);
    EXPECT_EQ(status, 0);
    // The tenth factor is 10 / 10, which shows that the row was read to its end.
    EXPECT_FLOAT_EQ(scale[9], 1);
}

}  // namespace
