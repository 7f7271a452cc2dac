/*
 * Draws random detector channels for photons from the response matrix in a FITS file.
 * HrndmRMF_init reads the channel count and the lowest channel energy from EBOUNDS, turns each
 * matrix row into a table of running sums, and then indexes the rows by energy. That order
 * matters: the matrix is checked against the channel count, and the index needs the complete rows.
 * HrndmRMF finds the photon's row through the index, draws from that row's table and interpolates
 * the response between neighbouring rows. Reading gives up by way of Failed, which HrndmRMF_init
 * turns into null.
 */
#include <fitsio.h>

#include <algorithm>
#include <cmath>
#include <memory>
#include <numeric>
#include <string>

#include "failure.h"
#include "fitscalls/fitscalls.h"
#include "fitstables.h"
#include "hrndm.h"
#include "matrixrow.h"
#include "samplingtable.h"

using namespace pranzel;

namespace {

struct RmfRow {
    double low, high;                       ///< energies
    int firstChannel;                       ///< from 0
    std::unique_ptr<sampling_table> table;  ///< null when the photon reaches no channel

    double middle() const { return (low + high) / 2; }
};

}  // namespace

// The rows stay in order: their lows never fall and their highs strictly rise. readMatrix enforces
// this, and the search in rowFor relies on it.
struct rmf_sampler {
    std::vector<RmfRow> rows;
    // E_MIN of the first EBOUNDS row, the fixed point from which HrndmRMF stretches the channels.
    double firstChannelEnergy = 0;
    /// For equal steps of energy, the first row that reaches it.
    std::vector<int> quick;

    double firstEnergy() const { return rows.front().low; }
    double span() const { return rows.back().high - rows.front().low; }
    int steps() const { return static_cast<int>(quick.size()) - 1; }
    // Usable only once quick has its size, because the number of steps comes from there.
    double stepOf(double energy) const { return (energy - firstEnergy()) * steps() / span(); }
};

namespace {

// --- Reading ---

long keyword(fitsfile* file, const char* name, const char* message) {
    int status = 0;
    const auto value = fitscalls::readKey<long long>(file, name, &status);
    if (!value) fail(status, "HrndmRMF: %s\n", message);
    return static_cast<long>(*value);
}

long countRows(fitsfile* file, const char* extension) {
    int status = 0;
    const long long rows = fitscalls::countRows(file, &status);
    if (status != 0) fail(status, "HrndmRMF: %s is cut short (%d)\n", extension, status);
    return static_cast<long>(rows);
}

int requiredColumn(fitsfile* file, const char* name, const std::string& message) {
    int status = 0;
    const int column = findColumn(file, name, 0, &status);
    if (status != 0) fail(status, "HrndmRMF: %s\n", message.c_str());
    return column;
}

/// A name may have chosen any HDU.
void moveToStart(fitsfile* file) {
    int status = 0;
    fits_movabs_hdu(file, 1, nullptr, &status);
}

/// The next HDU's type; false behind the last one.
bool moveToNext(fitsfile* file, int& type, std::string& extension) {
    const fitscalls::Quiet quiet;
    int status = 0;
    if (fits_movrel_hdu(file, 1, &type, &status) != 0) return false;
    // An HDU without EXTNAME gets an empty name, which matches no wanted extension, so the search
    // goes on.
    extension = fitscalls::readKey<std::string>(file, "EXTNAME").value_or("");
    return true;
}

void moveToBounds(fitsfile* file) {
    int type = 0;
    moveToStart(file);
    // The name starts empty, so the loop moves at least once and the primary HDU is never
    // considered.
    for (std::string extension; extension != "EBOUNDS";)
        if (!moveToNext(file, type, extension)) fail(-1, "HrndmRMF: EBOUNDS extension not found\n");
    // These energies and those of the matrix need one unit, since HrndmRMF subtracts the lowest
    // channel energy from a row's middle.
    pranzel::convertColumns(file, {"E_MIN", "E_MAX"}, "keV");
}

void moveToMatrix(fitsfile* file) {
    int type = 0;
    moveToStart(file);
    // Unlike the search for EBOUNDS, this one also ends at the first extension that isn't a binary
    // table.
    for (std::string extension; extension != "MATRIX" && extension != "SPECRESP MATRIX";)
        if (!moveToNext(file, type, extension) || type != BINARY_TBL)
            fail(-1, "HrndmRMF: [SPECRESP] MATRIX extension not found\n");
    pranzel::convertColumns(file, {"ENERG_LO", "ENERG_HI"}, "keV");
}

/// Returns the number of channels, and where the first of them begins.
long readBounds(fitsfile* file, double& firstEnergy) {
    moveToBounds(file);
    const long rows = countRows(file, "EBOUNDS");
    const long channels = keyword(file, "DETCHANS", "DETCHANS keyword not found in EBOUNDS");
    if (channels != rows || channels < 1)
        fail(-1, "HrndmRMF: DETCHANS (%ld) != NAXIS2 (%ld) in EBOUNDS\n", channels, rows);
    int column = 0, status = 0;
    // All three columns must exist, but only the last one's number remains in column. E_MIN has to
    // stay last, as its first cell is read below.
    for (const char* name : {"CHANNEL", "E_MAX", "E_MIN"})
        column = requiredColumn(file, name, std::string(name) + " column not found in EBOUNDS");
    const auto first = fitscalls::readCells<double>(file, column, 1, 1, NAN, &status);
    if (status != 0) fail(status, "HrndmRMF: error in reading EBOUNDS\n");
    firstEnergy = first.front();
    return channels;
}

/// The current table's cells, by the names of their columns.
class Matrix {
public:
    Matrix(fitsfile* file, int channels) : file_(file), channels_(channels) {
        for (Cell* cell : {&low_, &high_, &groups_, &firsts_, &counts_, &values_})
            cell->column = requiredColumn(file, cell->name,
                                          "'" + std::string(cell->name) + "' keyword not found");
        // F_CHAN counts from its column's TLMIN, or from 1 without that keyword. With a TLMIN of
        // 1, an F_CHAN of 5 means channel 4.
        const std::string limit = "TLMIN" + std::to_string(firsts_.column);
        firstNumber_ = fitscalls::readKey<int>(file, limit).value_or(1);
    }

    RmfRow readRow(long row) const {
        const double low = read<double>(low_, row, 1)[0];
        const double high = read<double>(high_, row, 1)[0];
        const std::vector<ChannelGroup> groups = readGroups(row);
        // The MATRIX cell is read as one run of values for all groups, so their sizes add up to
        // its length.
        const int stored = std::accumulate(
            groups.begin(), groups.end(), 0,
            [](int sum, const ChannelGroup& group) { return sum + group.channels; });
        const ReachedChannels reached = reachedChannels(groups, read<float>(values_, row, stored));
        const int count = static_cast<int>(reached.values.size());
        // Without edges, bin i reaches from i to i + 1, so a draw gives a fractional channel
        // counted from reached.first. An index of 101 entries has 100 steps.
        return {low, high, reached.first,
                makeTable<float>(count, nullptr, reached.values.data(), 101)};
    }

private:
    struct Cell {
        const char* name;
        int column = 0;
    };

    template <typename Number>
    std::vector<Number> read(const Cell& cell, long row, int count) const {
        int status = 0;
        // An undefined number isn't above 0, and leads outside the channels.
        const Number undefined = std::is_same_v<Number, int> ? -1 : NAN;
        const auto values =
            fitscalls::readCell<Number>(file_, cell.column, row, count, undefined, &status);
        if (status != 0)
            fail(status, "HrndmRMF: fits_read_col('%s') failed at irow=%ld (%d)\n", cell.name, row,
                 status);
        return values;
    }

    std::vector<ChannelGroup> readGroups(long row) const {
        const int count = read<int>(groups_, row, 1)[0];
        // An undefined N_GRP arrives as -1 and is refused here as well, while 0 passes and gives
        // no groups.
        if (count < 0 || count > 9)
            fail(-1, "HrndmRMF: too big N_GRP(%d) at line %ld\n", count, row);
        const std::vector<int> firsts = read<int>(firsts_, row, count);
        const std::vector<int> counts = read<int>(counts_, row, count);
        // Nine counts near the limit of int would overflow an int, hence the wider sum.
        long long total = 0;
        std::vector<ChannelGroup> groups;
        for (int i = 0; i < count; ++i) {
            total += counts[i];
            // Subtracting in 64 bits can't overflow, and the clamped value still lies outside when
            // the original did. With 1024 channels and a TLMIN of 1, an F_CHAN of 5000 becomes
            // 1024, one past the last channel.
            const long long first = static_cast<long long>(firsts[i]) - firstNumber_;
            // Beyond the channels it makes no difference how far.
            groups.push_back(
                {static_cast<int>(std::clamp(first, -1LL, channels_ + 0LL)), counts[i]});
        }
        if (total > channels_) fail(-1, "HrndmRMF: too big N_CHAN at line %ld\n", row);
        if (!areSound(groups, channels_))
            fail(-1, "HrndmRMF: F_CHAN and N_CHAN lead outside the channels at line %ld\n", row);
        return groups;
    }

    fitsfile* file_;
    int channels_, firstNumber_ = 1;
    Cell low_{"ENERG_LO"}, high_{"ENERG_HI"}, groups_{"N_GRP"}, firsts_{"F_CHAN"},
        counts_{"N_CHAN"}, values_{"MATRIX"};
};

void readMatrix(fitsfile* file, long channels, rmf_sampler& sampler) {
    moveToMatrix(file);
    const long rows = countRows(file, "MATRIX");
    const long matrixChannels = keyword(file, "DETCHANS", "'DETCHANS' keyword not found");
    if (matrixChannels != channels)
        fail(-1, "HrndmRMF: DETCHANS (%ld) != DETCHANS (%ld) in EBOUNDS\n", matrixChannels,
             channels);
    if (rows < 1) fail(-1, "HrndmRMF: the matrix has no rows\n");
    const Matrix matrix(file, static_cast<int>(channels));
    for (long row = 1; row <= rows; ++row) {
        RmfRow next = matrix.readRow(row);
        // Rows may touch, overlap or leave gaps: 0.2 to 0.3 may follow 0.1 to 0.2, but 0.05 to 0.3
        // may not. An undefined energy is NaN, fails a comparison and is refused.
        const bool rises = next.high > next.low &&
                           (sampler.rows.empty() || (next.low >= sampler.rows.back().low &&
                                                     next.high > sampler.rows.back().high));
        if (!rises) fail(-1, "HrndmRMF: ENERG_LO and ENERG_HI don't rise at line %ld\n", row);
        sampler.rows.push_back(std::move(next));
    }
}

// Each row claims the steps up to its high that no earlier row has claimed. Rows from 0 to 1 and
// from 1 to 4 give 4 steps and the entries 0, 0, 1, 1, 1.
void fillQuickIndex(rmf_sampler& sampler) {
    const int rows = static_cast<int>(sampler.rows.size());
    // The size must be set before the loop, because stepOf depends on it. An entry that no row
    // claims keeps the value rows, which starts the search at its end.
    sampler.quick.assign(std::min(2 * rows, 65535) + 1, rows);
    int filled = 0;
    for (int row = 0; row < rows; ++row) {
        const int reached =
            std::min(static_cast<int>(sampler.stepOf(sampler.rows[row].high)), sampler.steps());
        for (; filled <= reached; ++filled) sampler.quick[filled] = row;
    }
}

// --- Drawing ---

/// The row for the energy, or null.
const RmfRow* rowFor(const rmf_sampler& sampler, double energy) {
    const double step = sampler.stepOf(energy);
    // The cast below cuts towards 0, so an energy less than one step under the first row still
    // gets that row. NaN fails the comparisons and gives null.
    if (!(step > -1 && step < sampler.steps())) return nullptr;
    const auto first = sampler.rows.begin() + sampler.quick[static_cast<int>(step)];
    // The index gives only a starting point, since a row may end inside the step. An energy on a
    // shared edge belongs to the upper row, and one in a gap to the row above it.
    const auto row = std::find_if(first, sampler.rows.end(),
                                  [&](const RmfRow& candidate) { return candidate.high > energy; });
    return row == sampler.rows.end() || row->table == nullptr ? nullptr : &*row;
}

/// Between the middles of two rows the sum changes evenly.
double responseAt(const rmf_sampler& sampler, const RmfRow& row, double energy) {
    const double middle = row.middle(), total = row.table->total();
    // The position comes from the address, so row must be an element of sampler.rows and not a
    // copy.
    const auto number = &row - sampler.rows.data() + (energy < middle ? -1 : 1);
    // Outside the first and last middles there is nothing to interpolate with, so the row's own
    // total stands.
    if (number < 0 || number >= std::ssize(sampler.rows)) return total;
    const RmfRow& neighbour = sampler.rows[number];
    if (neighbour.table == nullptr) return total;
    // With the neighbour below instead of above, numerator and denominator both change sign, so
    // one formula serves both sides. Middles 1 and 3 with totals 10 and 20 give 12.5 at energy
    // 1.5. The divisor can't be 0, as the middles strictly rise.
    return (neighbour.table->total() * (middle - energy) + total * (energy - neighbour.middle())) /
           (middle - neighbour.middle());
}

}  // namespace

rmf_sampler* HrndmRMF_init(const char* filename) {
    try {
        fitscalls::File file;
        if (fitscalls::openNamed(filename, READONLY, &file.handle, &file.status))
            fail(file.status, "HrndmRMF: RMF file '%s' open error\n", filename);
        // The unique_ptr frees a half-filled sampler when reading fails. After release the caller
        // owns it and hands it to HrndmRMF_free.
        auto sampler = std::make_unique<rmf_sampler>();
        const long channels = readBounds(file.handle, sampler->firstChannelEnergy);
        readMatrix(file.handle, channels, *sampler);
        fillQuickIndex(*sampler);
        return sampler.release();
    } catch (const Failed&) {
        return nullptr;
    }
}

// Only a null sampler gives -1, and then the results stay untouched. A u outside [0, 1) or an
// energy without a usable row returns 0 with both results 0. Drawing writes lastBin in the row's
// table, so calls on one sampler mustn't run at the same time.
int HrndmRMF(rmf_sampler* sampler, double* channel, double* response, double energy, double u) {
    if (sampler == nullptr) return -1;
    *channel = *response = 0;
    if (!(u >= 0 && u < 1)) return 0;
    const RmfRow* row = rowFor(*sampler, energy);
    if (row == nullptr) return 0;
    // With a lowest energy of 0, a row's middle at 2 and a photon of 2.02, a drawn channel of
    // 120.5 becomes 121.705.
    const double lowest = sampler->firstChannelEnergy;
    // Within a row the spectrum moves with the photon's energy.
    *channel =
        (row->firstChannel + row->table->draw(u)) * (energy - lowest) / (row->middle() - lowest);
    *response = responseAt(*sampler, *row, energy);
    return 0;
}

void HrndmRMF_free(rmf_sampler* sampler) { delete sampler; }
