/*
 * Loads the instrument's response files and makes them fit each other. check_calfiles first looks
 * whether they exist; load_rmf and load_arf read matrix and areas, check_arf_rmf_compatibility
 * makes one energy grid of both, and separateArea moves what exceeds a probability of 1 from the
 * matrix into the areas. separateArea and rmf_energy_sensitivity take at least one row for
 * granted, which the compatibility check ensures. load_internal_background needs the loaded
 * Response, since its channels must agree with it, and leaves the conversion into rates to
 * backgroundRates.
 */
#include "responses.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <functional>

#include "fitscalls/fitscalls.h"
#include "libzwutils_2.7/inputfile.h"
#include "psf.h"
#include "release.h"
#include "simulation/failure.h"
#include "simulation/textlines.h"
#include "text/text.h"

using simulation::Failure;
using simulation::formatted;
using simulation::startsWithNoCase;

namespace tarnelc {
namespace {

void requireFile(const std::string& path, const char* kind) {
    if (!fitscalls::exists(path))
        throw Failure(-1, formatted("tarnel: problem accessing %s file %s\n", kind, path.c_str()));
}

/// Whether a table has these columns and no others.
bool hasTable(zwutils::InputFile& file, const char* extension,
              const std::vector<const char*>& columns) {
    const fitscalls::Quiet quiet;
    // A status of its own leaves file.status untouched when the table is missing. With the count
    // equal and each of the distinct names found, there is no room for another column.
    int count = 0, status = 0;
    fitscalls::moveToTable(file.handle, extension, &status);
    fits_get_num_cols(file.handle, &count, &status);
    return status == 0 && count == static_cast<int>(columns.size()) &&
           std::ranges::all_of(columns, [&](const char* column) {
               return fitscalls::findColumn(file.handle, column) > 0;
           });
}

void requireOpen(const zwutils::InputFile& file, const std::string& path) {
    if (file.status) throw Failure(file.status, "ERROR: can't open " + path + "\n");
}

/// Numbers that are none count as 0.
void replaceNan(std::vector<float>& values, const char* name) {
    for (std::size_t i = 0; i < values.size(); ++i)
        if (std::isnan(values[i])) {
            std::printf("RMF element %zu: %s is NULL, setting to 0.\n", i, name);
            values[i] = 0;
        }
}

/// A limit of the channels; without the keyword that is the first or the last one.
long readLimit(zwutils::InputFile& file, const char* keyword, bool isFirst) {
    // Both reads apply to the HDU that the file stands at, so the call must follow the loading of
    // the table concerned. An empty column gives 0.
    if (const auto limit = fitscalls::readKey<long long>(file.handle, keyword))
        return static_cast<long>(*limit);
    const auto channels = fitscalls::readColumn<long long>(file.handle, "CHANNEL", 0, &file.status);
    if (channels.empty()) return 0;
    return static_cast<long>(isFirst ? channels.front() : channels.back());
}

void printRows(const ArfRecord& area) {
    std::printf("\nARF File Debug:\n   ENERG_LO  ENERG_HI  SPECRESP\n");
    constexpr long listed = 10;
    for (long i = 0; i < area.NumberEnergyRows; ++i) {
        const bool isLast = i >= area.NumberEnergyRows - listed;
        if (i == listed) std::puts("...");
        if (i < listed || isLast)
            std::printf("%ld  %f  %f  %f\n", i, area.LowEnergy[i], area.HighEnergy[i],
                        area.EffArea[i]);
    }
    std::puts("");
}

void requireClose(const RmfRecord& matrix, const ArfRecord& area, double tolerance, long i) {
    const double low = area.LowEnergy[i], high = area.HighEnergy[i];
    const double matrixLow = matrix.LowEnergy[i], matrixHigh = matrix.HighEnergy[i];
    // A low limit of 0 in either file exempts the row. That is also what replaceNan makes of a
    // missing one in the RMF.
    if (low == 0 || matrixLow == 0) return;
    const double difference = std::max(std::abs(high - matrixHigh), std::abs(low - matrixLow));
    // The ARF's bin sets the scale: from 1 to 1.2 keV, a tolerance of 0.1 lets either edge differ
    // by up to 0.02 keV.
    const double allowed = tolerance * (high - low);
    if (allowed < difference)
        throw Failure(-1,
                      formatted("ERROR: ARF and RMF energy grid rance exceeds tolerance!\n"
                                "   delta_energy: %e    tolerance: %e\n"
                                "   ebin_lo[%ld]: %.10e     ebin_lo_rmf[%ld]: %.10e\n"
                                "   ebin_hi[%ld]: %.10e     ebin_hi_rmf[%ld]: %.10e\n",
                                difference, allowed, i, low, i, matrixLow, i, high, i, matrixHigh));
}

/// Calls a function with each value in a row of the matrix.
template <typename Matrix, typename Use>
void forEachValue(Matrix& matrix, long row, const Use& use) {
    // As Matrix is a template parameter, a const record hands out const values, while a mutable
    // one lets the function change them in place, as separateArea needs. A row's groups follow
    // each other from RowFirstGroup on.
    for (long i = 0; i < matrix.RowGroupCount[row]; ++i) {
        const long group = matrix.RowFirstGroup[row] + i;
        for (long j = 0; j < matrix.GroupChannelCount[group]; ++j)
            use(matrix.MatrixValues[matrix.GroupFirstElement[group] + j]);
    }
}

double rowSum(const RmfRecord& matrix, long row) {
    double sum = 0;
    forEachValue(matrix, row, [&](float value) { sum += value; });
    return sum;
}

/// What turns the area that a file's BACKSCAL counts in into a number of focal-plane pixels.
double backscalFactor(double first, const std::string& telescope, const s_mdb& mdb) {
    constexpr double mostPixels = 100;  // larger values of ZUB are in square arcseconds
    const bool isZub = text::isEqualNoCase(telescope, "zub");
    if (isZub && first == 0) std::puts("Resetting ZUB BACKSCAL from 0.0 to 1.0.");
    // Scales up to 100 stand as they are, for any telescope. A 0 passes here too, and
    // backgroundRates then divides by 1 instead.
    if (first <= mostPixels) return 1;
    if (!isZub)
        throw Failure(-1, formatted("ERROR: the background's BACKSCAL must be its share of the "
                                    "detector, not %g\n",
                                    first));
    // Counts the circle of the field of view in pixels: a FOV_RADIUS of 10 gives 600 arcsec and
    // about 1130973 square arcsec, and pixels of 0.001 degrees hold 12.96 each, so the factor is
    // about 87266.
    const double radius = 60 * mdb.FOV_RADIUS;
    const double factor =
        3.141592654 * radius * radius / (3600 * mdb.FOC_XPIXSIZ * 3600 * mdb.FOC_YPIXSIZ);
    std::printf("Rescaling ZUB BACKSCAL by factor = %e\n", factor);
    return factor;
}

}  // namespace

void check_calfiles(const s_calfiles& files) {
    requireFile(files.arffile, "ARF");
    requireFile(files.rmffile, "RMF");
    // ARF and RMF are required, but any name that begins with NONE stands for no file here. A
    // Gaussian PSF has no file to look for either.
    if (!startsWithNoCase(files.intbackfile, "NONE")) requireFile(files.intbackfile, "PHA");
    if (!startsWithNoCase(files.psffile, "NONE") && !isGaussian(files.psffile))
        requireFile(files.psffile, "PSF");
    if (!startsWithNoCase(files.vigfile, "NONE")) requireFile(files.vigfile, "Vignette");
    std::puts("All calibration files located successfully.\n");
}

Response load_rmf(const std::string& path, bool debug) {
    zwutils::InputFile file(path);
    requireOpen(file, path);
    if (!hasTable(file, "MATRIX",
                  {"ENERG_LO", "ENERG_HI", "N_GRP", "F_CHAN", "N_CHAN", "MATRIX"}) ||
        !hasTable(file, "EBOUNDS", {"CHANNEL", "E_MIN", "E_MAX"}))
        throw Failure(-1, "\n##### ERROR: #####  File " + path +
                              " is not a valid RMF file! It needs the tables MATRIX and EBOUNDS, "
                              "with six and three columns.\n\n");
    std::puts("Confirmed that supplied RMF file is a valid RMF file.");
    std::printf("Legacy ZOVSP reading RMF file into rmf_struct.......");
    Response response;
    file.status = C_SPII_load_matrix(file.handle, 0, &response.matrix);
    // Fills the same record, and only if the matrix was read. The limits come from where this
    // leaves the file, so they can't be read earlier.
    if (file.status == 0) file.status = C_SPII_load_ebounds(file.handle, 0, &response.matrix);
    response.TLMIN1 = readLimit(file, "TLMIN1", true);
    response.TLMAX1 = readLimit(file, "TLMAX1", false);
    if (file.status) throw Failure(file.status, "\nERROR: can't read " + path + "\n");
    std::puts("done.\n");
    replaceNan(response.matrix.LowEnergy, "LowEnergy");
    replaceNan(response.matrix.HighEnergy, "HighEnergy");
    if (debug)
        std::printf(
            "   RMF->FirstChannel = %ld\n   RMF->NumberChannels = %ld\n   ebounds_TLMIN1 = "
            "%ld\n   ebounds_TLMAX1 = %ld\n\n",
            response.matrix.FirstChannel, response.matrix.NumberChannels, response.TLMIN1,
            response.TLMAX1);
    return response;
}

ArfRecord load_arf(const std::string& path, bool debug) {
    zwutils::InputFile file(path);
    requireOpen(file, path);
    if (hasTable(file, "SPECRESP", {"ENERG_LO", "ENERG_HI", "SPECRESP"}))
        std::puts("Confirmed that supplied ARF file is a valid ARF file.");
    else
        std::printf("\n##### ERROR: #####  File %s is not a valid ARF file!\n\n", path.c_str());
    std::printf("Legacy ZOVSP reading ARF file into arf_struct.......");
    ArfRecord area;
    if (const int status = C_SPII_load_arf(file.handle, 0, &area))
        throw Failure(status, "\nERROR: can't read " + path + "\n");
    // A result of 0 means that all rows are usable; any other names the row at fault.
    if (const long row = settleAreas(&area))
        throw Failure(
            -1, formatted("\nERROR: row %ld of %s has no effective area\n", row, path.c_str()));
    std::puts("done.\n");
    if (debug) printRows(area);
    return area;
}

EnergyGrid check_arf_rmf_compatibility(const RmfRecord& matrix, const ArfRecord& area,
                                       double tolerance) {
    std::puts("Checking ARF/RMF compatibility...");
    // Equal counts let requireClose index both records with one number, and back() below needs a
    // row.
    if (matrix.NumberEnergyRows != area.NumberEnergyRows || area.NumberEnergyRows < 1)
        throw Failure(-1, formatted("ERROR: ARF and RMF have different number of energy bins!ARF: "
                                    "%ld   RMF: %ld\n",
                                    area.NumberEnergyRows, matrix.NumberEnergyRows));
    for (long i = 0; i < area.NumberEnergyRows; ++i) requireClose(matrix, area, tolerance, i);
    // The grid is the ARF's: each low limit and the last high one, so n rows give n + 1 edges.
    // Other high limits don't enter, so a gap between rows goes to the bin below it. Equal edges
    // fail the check that follows, as they would make a bin without width.
    std::vector<double> edges(area.LowEnergy.begin(), area.LowEnergy.end());
    edges.push_back(area.HighEnergy.back());
    // Nor may one be missing.
    if (std::ranges::adjacent_find(edges, std::not_fn(std::less())) != edges.end())
        throw Failure(-1, "ERROR: the energies of ARF and RMF must ascend\n");
    std::puts("ARF/RMF compatibiilty check passed successfully.\n");
    return EnergyGrid(std::move(edges));
}

void separateArea(RmfRecord& matrix, std::vector<double>& areas) {
    constexpr double rounding = 1e-4;  // by which the sum of probabilities may miss 1
    constexpr double mostCounts = 2;   // that a photon may leave
    // Tells whether the ARF holds real areas. It must be settled before the loop, which raises
    // areas: an area moved out of the matrix for one row would otherwise make the next row throw.
    const bool hasArea = std::ranges::max(areas) > mostCounts;
    for (long row = 0; row < matrix.NumberEnergyRows; ++row) {
        const double sum = rowSum(matrix, row);
        // Rows that sum to less than 1 stay so: at 0.8, a fifth of the photons leave no count.
        if (sum <= 1 + rounding) continue;
        if (hasArea && sum > mostCounts)
            throw Failure(-1,
                          "ERROR: the RMF holds an effective area, so the ARF's must be 1 cm**2\n");
        // Area times probability stays the same. With a sum of 150 and an area of 1, the row then
        // sums to 1 and the area is 150; a sum of 1.5 beside an area of 300 gives 450.
        forEachValue(matrix, row, [&](float& value) { value = static_cast<float>(value / sum); });
        areas[row] *= sum;
    }
}

EnergyRange rmf_energy_sensitivity(const RmfRecord& matrix) {
    const auto middle = [&](long row) {
        return (static_cast<double>(matrix.LowEnergy[row]) + matrix.HighEnergy[row]) / 2;
    };
    const long last = matrix.NumberEnergyRows - 1;
    long first = 0, end = last;
    while (first < last && rowSum(matrix, first) == 0) ++first;
    while (end > 0 && rowSum(matrix, end) == 0) --end;
    // This happens when all of several rows are empty: first has run up to the last row and end
    // down to 0. The whole range is returned then.
    if (first > end) return {middle(0), middle(last)};
    // Takes in one empty row on each side, if there is one: of rows 0 to 4 with only 2 and 3
    // filled, the range goes from the middle of row 1 to that of row 4.
    return {middle(std::max(first - 1, 0L)), middle(std::min(end + 1, last))};
}

InternalBackground backgroundRates(const PhaRecord& spectrum, long firstChannel,
                                   const std::string& telescope, const s_mdb& mdb) {
    // The first channel's scale decides for the whole spectrum, which therefore mustn't be empty.
    // load_internal_background makes sure of that before the call.
    const double factor = backscalFactor(spectrum.BackScaling.front(), telescope, mdb);
    // A spectrum marked RATE is per second already, so its exposure isn't looked at. The negated
    // test below refuses NaN along with 0 and less.
    const double exposure = spectrum.Hduclas3 == "RATE" ? 1 : spectrum.ExposureTime;
    if (!(exposure > 0)) throw Failure(-1, "ERROR: the internal background has no EXPOSURE\n");
    const std::vector<int>& numbers = spectrum.ChannelNumbers;
    // Whole spectra count as they stand, even where the first channel's number is wrong.
    const bool isWhole = std::ranges::adjacent_find(numbers, [](int channel, int next) {
                             return next != channel + 1;
                         }) == numbers.end();
    const std::size_t size = spectrum.ChannelValues.size();
    InternalBackground background{firstChannel, std::vector<double>(size)};
    for (std::size_t i = 0; i < size; ++i) {
        const double count = spectrum.ChannelValues[i], scale = spectrum.BackScaling[i];
        // With firstChannel 1, channel 3 goes to place 2. A channel below firstChannel gives a
        // negative difference, which turns into a huge unsigned place and so fails the test
        // against size.
        const std::size_t place = isWhole ? i : numbers[i] - firstChannel;
        // Adds, so that rows with the same channel sum up. 20 counts in 1000 s at a scale of 0.5
        // and a factor of 1 give 0.04 per second.
        if (place < size)
            background.rates[place] += count / exposure / (scale != 0 ? scale / factor : 1);
        else if (numbers[i] != 0 || count != 0)  // those follow the last row of a cut spectrum
            throw Failure(-1, formatted("ERROR: channel %d of the internal background isn't the "
                                        "response's\n",
                                        numbers[i]));
    }
    return background;
}

InternalBackground load_internal_background(const std::string& path, const s_mdb& mdb,
                                            const Response& response, bool debug) {
    zwutils::InputFile file(path);
    requireOpen(file, path);
    std::printf("Legacy ZOVSP reading PHA (internal background) file...");
    PhaRecord spectrum;
    if (const int status = C_SPII_load_pha(file.handle, 0, &spectrum))
        throw Failure(status, "\nERROR: can't read " + path + "\n");
    std::puts("done.");
    const long firstChannel = readLimit(file, "TLMIN1", true);
    const long channels = response.matrix.NumberChannels;
    // Must come before the debug listing and backgroundRates, which take the first elements
    // without asking whether there are any.
    if (spectrum.NumberChannels != channels || channels < 1)
        throw Failure(-1, formatted("ERROR: incorrect number of channels in background struct.\n"
                                    "  Try setting intbackfile = none\n"
                                    "  nchan: %ld  iback_pha_struct.NumberChannels: %ld\n",
                                    channels, spectrum.NumberChannels));
    if (file.status || firstChannel != response.TLMIN1)
        throw Failure(-1, formatted("ERROR: ib_firstchan does not match ebounds_TLMIN.\n"
                                    "  Try setting intbackfile = none\n"
                                    "  ib_firstchan = %ld,  ebounds_TLMIN = %ld\n",
                                    firstChannel, response.TLMIN1));
    std::puts("Populating ibspec and ib_backscal...done.\n");
    if (debug) {
        const std::vector<float>&counts = spectrum.ChannelValues, &scales = spectrum.BackScaling;
        std::printf(
            "PHA first and last values:\nibspec[0 and %ld]      = %f  %f\nib_backscal[0 and "
            "%ld] = %f  %f\n\n",
            channels - 1, counts.front(), counts.back(), channels - 1, scales.front(),
            scales.back());
    }
    const InternalBackground background =
        backgroundRates(spectrum, firstChannel, spectrum.Telescop, mdb);
    // Comes after backgroundRates, which needs the counts and the telescope's name. The spectrum
    // is empty from here on.
    release("PHA", spectrum);
    std::puts("");
    return background;
}

}  // namespace tarnelc
