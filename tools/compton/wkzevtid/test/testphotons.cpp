/*
 * Makes the input for the reconstruction tests: what a simulated photon deposits, the two
 * probability files, and parameters, camera and occurrences in memory. Pixels become read-out
 * numbers and positions through the same test data as the strip calibration. mergedOccurrence
 * builds on screenedOccurrence, so a test can start before or after the merging of signals.
 */
#include "testphotons.h"

#include <cmath>

#include "testdata/stripcalibration.h"

using wkzevtidlib::Vector;

int readoutOf(const Pixel& pixel) { return comptonReadout(pixel.layer, pixel.rawx, pixel.rawy); }

Vector positionOf(const Pixel& pixel) {
    return vector3::fromArray(comptonPosition(pixel.layer, pixel.rawx, pixel.rawy).data());
}

namespace {
// Needs two vectors of nonzero length, so successive hits must not coincide.
double cosine(const Vector& a, const Vector& b) { return dot(a, b) / (length(a) * length(b)); }
}  // namespace

std::vector<double> deposits(double energy, const std::vector<Vector>& hits, const Vector* escape) {
    std::vector<double> result;
    Vector direction{0, 0, -1};
    for (std::size_t i = 0; i < hits.size(); ++i) {
        // The last hit has a next point only if the photon escapes. Then the deposits add up to
        // less than the energy given.
        const Vector* next = i + 1 < hits.size() ? &hits[i + 1] : escape;
        if (!next) {
            result.push_back(energy);
            break;
        }
        const Vector way = *next - hits[i];
        // A photon of 511 keV scattered by a right angle keeps 511 / (1 + 1), half of its energy,
        // and deposits the other half.
        const double left = energy / (1 + energy / 510.998928 * (1 - cosine(direction, way)));
        result.push_back(energy - left);
        energy = left;
        direction = way;
    }
    return result;
}

namespace {
// Adds two rows for each type, absorbed and escaped, then goes deeper with the longer sequence
// until it has 4 hits. The types 2, 0 give the code 10 * 3 + 1 = 31, negative in the escaped row.
// Called with an empty sequence and 0 it writes 2 * (3 + 9 + 27 + 81) = 240 rows.
void addSequences(FitsTable& table, std::vector<double> sequence, int mechanism) {
    for (int type = 0; type < 3; ++type) {
        std::vector<double> longer = sequence;
        longer.push_back(type);
        const int hits = static_cast<int>(longer.size()), code = 10 * mechanism + type + 1;
        std::vector<double> cell = longer;
        cell.resize(5, -1);
        table.row({hits, cell, longer[0] == 2 ? 0 : 0.5, code, "kept"});
        // There are at most 4 hits, so the fifth element is free for the mark of an escape.
        cell[4] = 3;
        table.row({hits, cell, longer[0] == 2 ? 0 : 0.5, -code, "escaped"});
        if (hits < 4) addSequences(table, longer, code);
    }
}
}  // namespace

void writeProbabilities(const std::string& folder) {
    FitsTable sequences("PROB_SEQUENCE", {{"NUMHITS", "1I"},
                                          {"SEQUENCE", "5I"},
                                          {"PROBHITS", "1D"},
                                          {"MECHANISM", "1I"},
                                          {"MECHANISM1", "10A"}});
    addSequences(sequences, {}, 0);
    writeFits(folder + "/probseq.fits", {sequences});

    std::vector<FitsTable> tables{
        FitsTable("LIKELIHOOD", {{"LIKELIHOOD", "1E"}}).row({0.25}).row({0.75}).row({0.5})};
    const char* names[] = {"ENE_TOTAL", "COMPTON_TH", "COMPTON_PH", "CAMERAX",
                           "CAMERAY",   "CAMERAZ",    "DISTANCE0",  "OFFAXIS"};
    // The likelihood table needs one row for each combination of grid values. Just OFFAXIS has
    // more than one value, so its index alone selects among the three rows.
    for (int i = 0; i < 8; ++i) {
        tables[0].key("PARAM" + std::to_string(i), std::string(names[i]));
        FitsTable grid(names[i], {{"VALUE", "1D"}});
        if (i == 7)
            grid.row({-30}).row({0}).row({30});
        else
            grid.row({0});
        tables.push_back(grid);
    }
    writeFits(folder + "/probfov.fits", tables);
}

wkzevtidlib::Par testParameters() {
    wkzevtidlib::Par par{};
    par.numsignal = wkzevtidlib::maxSignals;
    par.d10 = 3.3;
    par.d1a1a = 10;
    par.d1a1b = 4;
    par.d1a2 = 7;
    par.d1a3 = 5.5;
    par.a = par.b = 3;
    // So far away that the photons arrive practically parallel, from straight above.
    par.distz = 1e9;
    par.paraoffset0 = par.paraoffset1 = par.paraoffset2 = 1;
    par.weight0 = par.weight1 = par.weight2 = par.weight3 = 1;
    return par;
}

wkzevtidlib::Camera testCamera() {
    wkzevtidlib::Camera camera;
    camera.lines.lines = {
        {"Si", "CdKa", 22, 24}, {"CdTe btm", "TeKa", 26, 28}, {"CdTe side", "TeKa", 26, 28}};
    // Indexed by layer type; the variance is a polynomial in the energy, for type 1 it is 2 + 0.02
    // * E.
    camera.lines.variances = {{{1, 0.01, 0}, {2, 0.02, 0}, {3, 0.03, 0.0001}}};
    camera.geometry.layers = {200, 210, 220, 230, 100};
    camera.geometry.siliconDepthError = 0.3;
    camera.geometry.cdteDepthError = 0.4;
    camera.geometry.planeError = 1;
    return camera;
}

wkzevtidlib::Occurrence screenedOccurrence(const std::vector<Deposit>& deposits) {
    wkzevtidlib::Occurrence occurrence;
    for (const auto& [pixel, energy] : deposits) {
        wkzevtidlib::Signal& signal = occurrence.signals.add();
        signal.readout = readoutOf(pixel);
        signal.rawx = pixel.rawx;
        signal.rawy = pixel.rawy;
        signal.layer = pixel.layer;
        // Integer division: layers below 100 are type 0, those from 100 type 1, and 200 to 230
        // type 2.
        signal.layerType = pixel.layer / 100;
        signal.position = positionOf(pixel);
        signal.epi = signal.energy = energy;
        signal.good = signal.hit = true;
        // A signal that belongs to no other refers to itself.
        signal.mergedInto = occurrence.signals.size() - 1;
    }
    return occurrence;
}

wkzevtidlib::Occurrence mergedOccurrence(const std::vector<Deposit>& deposits) {
    wkzevtidlib::Occurrence occurrence = screenedOccurrence(deposits);
    for (wkzevtidlib::Signal& signal : occurrence.signals.all()) {
        signal.variance = testCamera().lines.variances[signal.layerType].at(signal.energy);
        // The count goes on beyond the array, so that an occurrence with too many hits can be
        // recognised without writing past its end.
        if (occurrence.hits.count < wkzevtidlib::maxHits)
            occurrence.hits.hits[occurrence.hits.count] = {occurrence.hits.count, signal.energy,
                                                           std::sqrt(signal.variance)};
        ++occurrence.hits.count;
    }
    return occurrence;
}
