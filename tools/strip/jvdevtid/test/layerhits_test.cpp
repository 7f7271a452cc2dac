/*
 * Checks the reconstruction of single occurrences without any files. Imager holds a small
 * calibration in memory, and its reconstruct() puts signals into a row, separates them by layer,
 * checks the hits of the layers and classifies the event. Within a test the cases share one
 * Imager, whose row and layers are used again, so a case also fails if something of the one before
 * it remains.
 */
#include "layerhits.h"

#include <gmock/gmock.h>

#include <cmath>

#include "classification.h"

using namespace jvdevtidlib;
using testing::ElementsAre;
using testing::ElementsAreArray;

namespace {

constexpr double threshold = 5;  // keV
constexpr int strips = 128;

struct Signal {
    int readout;
    double energy;
};
// Strips count from 1 and channels from 0, so x(2, 10) is channel 521 and y(2, 20) is channel 659.
Signal x(int layer, int strip, double energy) { return {256 * layer + strip - 1, energy}; }
Signal y(int layer, int strip, double energy) { return {256 * layer + strips + strip - 1, energy}; }

/// Strip 128 of every side has no threshold, and channel 5000 lies in a sixth layer.
struct Imager {
    Imager() {
        for (int layer = 0; layer < layerCount; ++layer) {
            // The top side's energy may differ by 5 keV from the bottom side's, up to 100 keV.
            cuts.lower[layer] = {{0, 100}, {{-5, 1, 0, 0}}};
            cuts.upper[layer] = {{0, 100}, {{5, 1, 0, 0}}};
            for (int strip = 1; strip <= strips; ++strip) {
                const int readout = x(layer, strip, 0).readout;
                channels.add(readout, {.layer = layer, .rawx = strip, .rawy = 0});
                channels.add(readout + strips, {.layer = layer, .rawx = 0, .rawy = strip});
                // Without a threshold, strip 128 takes energies that would be too low elsewhere,
                // such as 0 or 0.07.
                if (strip == strips) continue;
                thresholds.add(readout, threshold);
                thresholds.add(readout + strips, threshold);
            }
        }
        // This layer is one past the last, so a signal here must be ignored like one of channel
        // 9999, which has no entry.
        channels.add(5000, {.layer = 5, .rawx = 1, .rawy = 0});
        // Beside a CdTe hit, a silicon hit counts as fluorescence from 22 to 24 keV: one with 23
        // and 22 does, one with 30 and 31 doesn't.
        lines.lines = {{"Si", "CdKa", 22, 24}};
    }

    OccurrenceResult reconstruct(const std::vector<Signal>& signals) {
        row.m_readout_id_rmap.count = row.m_epi.count = static_cast<long long>(signals.size());
        for (std::size_t i = 0; i < signals.size(); ++i) {
            row.m_readout_id_rmap.values[i] = signals[i].readout;
            row.m_epi.values[i] = signals[i].energy;
            row.m_epi_null[i] = std::isnan(signals[i].energy);
        }
        OccurrenceResult result;
        // The order matters: the layers are filled first, then their hits are checked, and the
        // event is made from what is in layers after that.
        separateSignalsByLayer(row, channels, thresholds, layers);
        checkLayerHits(1, cuts, layers, result);
        classifyEvent(1, layers, lines, result);
        return result;
    }

    jvdwkzevtid::remap::DataType channels;
    jvdwkzevtid::badpix::ThresholdTable thresholds;
    jvdwkzevtid::fluor::DataType lines;
    EnergyCuts cuts;
    jvdwkzevtid::SFFRowData row{"JVD"};
    Layers layers;
};

}  // namespace

TEST(Reconstruction, MakesAnEventOfItsHits) {
    // Energy comes from the top side in silicon and from the bottom side in CdTe, 31 and 30 for
    // like signals. The fluorescence case adds one of each, 40 + 22 = 62, and takes its position
    // from the CdTe layer. Neighbouring strips make one hit, placed at the stronger strip.
    const struct {
        const char* name;
        std::vector<Signal> signals;
        int category, layer, rawx, rawy;
        double energy;
    } cases[] = {
        {"silicon", {x(2, 10, 30), y(2, 20, 31)}, 1, 2, 10, 20, 31},
        {"CdTe", {x(4, 10, 30), y(4, 20, 31)}, 1, 4, 10, 20, 30},
        {"neighbours alike", {x(0, 38, 10), x(0, 37, 10), y(0, 1, 20)}, 1, 0, 38, 1, 20},
        {"the second stronger", {x(0, 37, 10), x(0, 38, 12), y(0, 1, 20)}, 1, 0, 38, 1, 20},
        {"bad signals too",
         {x(1, 50, NAN), x(1, 37, 10), x(1, 99, 4.9), x(1, 38, 9), y(1, 3, NAN), y(1, 7, 19)},
         1,
         1,
         37,
         7,
         19},
        {"at the threshold", {x(0, 1, 5), y(0, 2, 5)}, 1, 0, 1, 2, 5},
        {"no energy, no threshold", {x(0, 128, 0), y(0, 128, 0)}, 1, 0, 128, 128, 0},
        {"fluorescence into silicon",
         {x(4, 8, 40), y(4, 9, 41), x(1, 5, 23), y(1, 6, 22)},
         3,
         4,
         8,
         9,
         62},
        {"beside a layer that fails its cut",
         {x(2, 10, 30), y(2, 20, 31), x(3, 10, 30), y(3, 20, 40)},
         1,
         2,
         10,
         20,
         31},
        {"beside a layer with one side",
         {x(2, 10, 30), y(2, 20, 31), x(3, 10, 30)},
         1,
         2,
         10,
         20,
         31},
        {"beside signals of no layer",
         {{9999, 30}, x(2, 10, 30), {5000, 30}, y(2, 20, 31)},
         1,
         2,
         10,
         20,
         31},
    };
    Imager imager;
    for (const auto& test : cases) {
        const OccurrenceResult result = imager.reconstruct(test.signals);
        EXPECT_EQ(result.evtcat, test.category) << test.name;
        EXPECT_EQ(result.layer, test.layer) << test.name;
        EXPECT_EQ(result.rawx, test.rawx) << test.name;
        EXPECT_EQ(result.rawy, test.rawy) << test.name;
        EXPECT_EQ(result.eneTotal, test.energy) << test.name;
        EXPECT_EQ(result.pi, test.energy * 10) << test.name;
        EXPECT_EQ(result.isNull, 0) << test.name;
        EXPECT_EQ(result.recoStatus[9], 0) << test.name;
    }
}

TEST(Reconstruction, SaysWhyThereIsNoEvent) {
    // Strips 10 and 12 of wide add up to 30, which fits the 31 of the top side, so it is the gap
    // between them and not the energy cut that spoils the hit.
    const std::vector<Signal> hit = {x(2, 10, 30), y(2, 20, 31)},
                              wide = {x(1, 10, 15), x(1, 12, 15), y(1, 20, 31)};
    // The 1279 bottom signals add up to 89.53 keV, within 5 keV of the 90 at the top, so the
    // energy cut isn't what fails here.
    std::vector<Signal> noise(1280, x(0, strips, 0.07));
    noise.front() = y(0, strips, 90);
    const auto join = [](std::vector<std::vector<Signal>> parts) {
        std::vector<Signal> all;
        for (const auto& part : parts) all.insert(all.end(), part.begin(), part.end());
        return all;
    };
    const struct {
        const char* name;
        std::vector<Signal> signals;
        int category;
    } cases[] = {
        {"energy of no line", join({hit, {x(4, 8, 40), y(4, 9, 41)}}), 6},
        {"two silicon layers", join({hit, {x(0, 8, 23), y(0, 9, 23)}}), 7},
        {"distant strips beside a hit", join({hit, wide}), 8},
        {"distant strips", wide, 9},
        {"three strips", {x(1, 1, 10), x(1, 2, 10), x(1, 3, 10), y(1, 2, 30)}, 9},
        {"every channel", noise, 9},
        {"no layer", {{9999, 30}}, 9},
        {"three hits", join({hit, wide, {x(3, 1, 23), y(3, 1, 23), x(4, 1, 30), y(4, 1, 30)}}), 10},
    };
    Imager imager;
    for (const auto& [name, signals, category] : cases) {
        const OccurrenceResult result = imager.reconstruct(signals);
        EXPECT_EQ(result.evtcat, category) << name;
        EXPECT_EQ(result.isNull, 1) << name;
        EXPECT_EQ(result.piNull, 1) << name;
        EXPECT_EQ(result.recoStatus[9], 1) << name;
    }
}

TEST(LayerHits, DescribeEachLayerAndSide) {
    Imager imager;
    // Layer 1 is above its upper limit of 35 and gets 1, layer 2 passes with 14 + 15 = 29 at the
    // bottom and 25 at the top, layer 3 lies beyond the cut's 100 keV and is null, and layer 4 has
    // no bottom side and gets 4.
    const OccurrenceResult result =
        imager.reconstruct({x(1, 1, 30), y(1, 2, 36), x(2, 10, 14), x(2, 12, 15), y(2, 20, 25),
                            x(3, 1, 101), y(3, 2, 101), y(4, 1, 30), y(4, 2, 30)});
    EXPECT_THAT(result.validhits, ElementsAre(0, 2, 2, 2, 2));
    EXPECT_THAT(result.epicut, ElementsAre(3, 1, 0, 0, 4));
    EXPECT_THAT(result.epicutNull, ElementsAre(0, 0, 0, 1, 0));
    EXPECT_THAT(result.goodbad, ElementsAre(0, 0, 0, 0, 0, 0, 0, 0, 0, 3));
    // In lists of sides the top sides of the five layers come first. Layer 2 alone passes its cut,
    // so the others have 0; its bottom strips aren't neighbours, which leaves their position 0.
    EXPECT_THAT(result.signal, ElementsAre(0, 0, 1, 0, 0, 0, 0, 2, 0, 0));
    EXPECT_THAT(result.sigpos, ElementsAre(0, 0, 20, 0, 0, 0, 0, 0, 0, 0));
    EXPECT_THAT(result.sigepi, ElementsAre(0, 36, 25, 101, 0, 0, 30, 29, 101, 0));
    EXPECT_THAT(result.epitop, ElementsAre(0, 36, 25, 101, 0));
    EXPECT_THAT(result.epibot, ElementsAre(0, 30, 29, 101, 0));
}

TEST(EnergyCut, IncludesItsLimits) {
    // A bottom energy of 30 allows 25 to 35 at the top. The cut is 2 below that range and 1 above
    // it.
    const struct {
        double top;
        int cut;
    } cases[] = {{24.9, 2}, {25, 0}, {35, 0}, {35.1, 1}};
    Imager imager;
    for (const auto& [top, cut] : cases)
        EXPECT_EQ(imager.reconstruct({x(0, 1, 30), y(0, 1, top)}).epicut[0], cut) << top;
}

TEST(SideQuality, TellsWhyASideHasNoGoodSignal) {
    // 0 is a side with a good signal, whatever else it has; 1 has energies under the threshold, 2
    // only null ones, 3 no signals, and 4 both null and low ones.
    const struct {
        std::vector<double> energies;
        int quality;
    } cases[] = {{{30}, 0}, {{4, 3}, 1}, {{NAN, NAN}, 2}, {{}, 3}, {{NAN, 4}, 4}, {{NAN, 30}, 0}};
    Imager imager;
    for (const auto& bottom : cases)
        for (const auto& top : cases) {
            std::vector<Signal> signals;
            for (const double energy : bottom.energies) signals.push_back(x(0, 1, energy));
            for (const double energy : top.energies) signals.push_back(y(0, 1, energy));
            // A layer without signals on either side keeps 0 for both, not 3, as layer 0 does in
            // the test of each layer and side.
            if (signals.empty()) continue;
            PerSide<int> expected = {};
            expected[topSide(0)] = top.quality;
            expected[bottomSide(0)] = bottom.quality;
            EXPECT_THAT(imager.reconstruct(signals).goodbad, ElementsAreArray(expected));
        }
}
