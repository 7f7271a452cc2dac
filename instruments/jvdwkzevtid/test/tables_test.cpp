/*
 * Checks the loaders of the remapping, bad channel and fluorescence tables against small FITS
 * files in a scratch folder. Each test writes its files, loads a table from them and then queries
 * it. writeStripCalibration supplies a family's files; tests of null cells, of table selection and
 * of missing rows write their own tables. Several tests load twice into the same object, which
 * shows that a load replaces what was there.
 */
#include <gmock/gmock.h>

#include <cmath>

#include "jvdwkzevtid.h"
#include "testdata/stripcalibration.h"
#include "testing/scratchfolder.h"

using testing::ElementsAre;
using testing::HasSubstr;
using testing::ThrowsMessage;
using namespace jvdwkzevtid;

TEST(Remapping, TellsWhereAReadoutLies) {
    const ScratchFolder folder;
    writeStripCalibration(folder.path(), "WKZ");
    remap::DataType table;
    remap::load(folder / "remapping.fits", "WKZ", table);
    // The number of the channel at layer 201, RAWX 4 and RAWY 2, which the getters below must give
    // back.
    const int readout = comptonReadout(201, 4, 2);
    EXPECT_EQ(remap::getASIC_ID(table, readout), 8);
    EXPECT_EQ(remap::getREADOUT_ID(table, readout), 16);
    EXPECT_EQ(remap::getSENSOR_ID(table, readout), 9);
    EXPECT_EQ(remap::getLAYER(table, readout), 201);
    EXPECT_EQ(remap::getRAWX(table, readout), 4);
    EXPECT_EQ(remap::getRAWY(table, readout), 2);
    EXPECT_EQ(remap::getCAMERAX(table, readout), 14);
    EXPECT_EQ(remap::getCAMERAY(table, readout), 3.2);
    EXPECT_EQ(remap::getCAMERAZ(table, readout), -13.2);
    // A readout that the table does not know gives -999 for an integer and NaN for a coordinate.
    EXPECT_EQ(remap::getLAYER(table, 9999), -999);
    EXPECT_TRUE(std::isnan(remap::getCAMERAX(table, 9999)));

    remap::GeomKeywords geometry;
    remap::loadGeomWKZ(folder / "remapping.fits", "WKZ", geometry);
    EXPECT_THAT(geometry.layers, ElementsAre(200, 210, 220, 230, 100));
    EXPECT_THAT(geometry.distances, ElementsAre(3.3, 10, 4, 7, 5.5));
    EXPECT_EQ(geometry.siliconDepthError, 0.3);
    EXPECT_EQ(geometry.cdteDepthError, 0.4);
    EXPECT_EQ(geometry.planeError, 1);

    writeStripCalibration(folder.path(), "JVD");
    // Loads into the table that held WKZ. With 1280 channels in five layers, each layer has 256,
    // so 256 + 128 lies in layer 1, and the remaining 128 is expected at RAWX 0, RAWY 1.
    remap::load(folder / "remapping.fits", "JVD", table);
    EXPECT_EQ(remap::getLAYER(table, 256 + 128), 1);
    EXPECT_EQ(remap::getRAWX(table, 256 + 128), 0);
    EXPECT_EQ(remap::getRAWY(table, 256 + 128), 1);
}

TEST(Remapping, KeepsWhatIsKnownOfAChannel) {
    const ScratchFolder folder;
    // The 7 given for LAYER is the number that marks a null in that integer column. CAMERAX alone
    // is in cm.
    FitsTable channels("REMAPPING", {{"READOUT_ID_RMAP", "1I"},
                                     {"READOUT_ID", "1I"},
                                     {"ASIC_ID", "1I"},
                                     {"LAYER", "1I", "", 7},
                                     {"RAWX", "1I"},
                                     {"RAWY", "1I"},
                                     {"SENSOR_ID", "1I"},
                                     {"CAMERAX", "1D", "cm"},
                                     {"CAMERAY", "1D"},
                                     {"CAMERAZ", "1D"}});
    channels.key("INSTRUME", "WKZ");
    // Channel 1 is complete, and its 2 cm must come out as 20. Channel 2 lacks only CAMERAY and
    // must keep its layer. Channel 3 lacks the layer, which becomes unknown.
    channels.row({1, 1, 1, 5, 1, 1, 1, 2, 3, 4})
        .row({2, 1, 1, 5, 1, 1, 1, 2, null, 4})
        .row({3, 1, 1, null, 1, 1, 1, 2, 3, 4});
    writeFits(folder / "remapping.fits", {channels});
    remap::DataType table;
    remap::load(folder / "remapping.fits", "WKZ", table);
    EXPECT_EQ(remap::getLAYER(table, 1), 5);
    EXPECT_EQ(remap::getCAMERAX(table, 1), 20);
    EXPECT_EQ(remap::getLAYER(table, 2), 5);
    EXPECT_TRUE(std::isnan(remap::getCAMERAY(table, 2)));
    EXPECT_EQ(remap::getLAYER(table, 3), remap::unknown);
}

TEST(Remapping, ReadsTheTableThatTheNameSelects) {
    const ScratchFolder folder;
    writeFits(folder / "remapping.fits",
              {imagerRemapping(), comptonRemapping().key("INSTRUME", "wkz")});
    remap::DataType table;
    // [2] selects the second extension, the Compton table, whose lower-case "wkz" must be
    // accepted. Without a selection the first table is taken, and that one belongs to JVD.
    remap::load(folder / "remapping.fits[2]", "WKZ", table);
    EXPECT_EQ(remap::getLAYER(table, comptonReadout(201, 4, 2)), 201);
    EXPECT_THAT([&] { remap::load(folder / "remapping.fits", "WKZ", table); },
                ThrowsMessage<std::runtime_error>(HasSubstr("is for INSTRUME JVD, not WKZ")));
}

TEST(BadChannels, AreThoseOfTheDataMode) {
    const ScratchFolder folder;
    writeStripCalibration(folder.path(), "WKZ");
    const std::string file = folder / "badpix.fits";
    badpix::ThresholdTable thresholds;
    badpix::ActiveChanTable active;
    int fullReadout = 0;
    // NORMAL2 comes first, so the second round has to replace the threshold 50 by 5 in the same
    // table.
    for (const auto& [mode, threshold] : {std::pair{"NORMAL2", 50}, {"NORMAL1", 5}}) {
        badpix::loadThreshold(file, "WKZ1", "QK1", mode, thresholds, fullReadout);
        EXPECT_EQ(thresholds[0], threshold);
        EXPECT_EQ(fullReadout, 250);
    }
    badpix::loadActiveChan(file, "WKZ1", "QK1", "NORMAL1", active);
    // Three channels with three different states; a loader that kept only yes or no would lose the
    // 2.
    EXPECT_EQ(active[comptonReadout(0, 5, 5)], 0);
    EXPECT_EQ(active[comptonReadout(0, 1, 1)], 1);
    EXPECT_EQ(active[comptonReadout(0, 5, 4)], 2);
    // Only the detector differs from the load that worked, so all three names must take part in
    // the search.
    EXPECT_THAT([&] { badpix::loadActiveChan(file, "WKZ1", "QK2", "NORMAL1", active); },
                ThrowsMessage<std::runtime_error>(
                    HasSubstr("badpix.fits has no table BADPIX for WKZ1 QK2 NORMAL1")));

    // Replaces the file with a table that is given neither keywords nor rows. The error expected
    // is about the rows, not about a missing table.
    writeFits(file, {FitsTable("BADPIX", {{"READOUT_ID_RMAP", "1I"}, {"ACTIVE", "1B"}})});
    EXPECT_THAT(
        [&] { badpix::loadActiveChan(file, "WKZ1", "QK1", "NORMAL1", active); },
        ThrowsMessage<std::runtime_error>(HasSubstr("BADPIX for WKZ1 QK1 NORMAL1 has no rows")));
}

TEST(BadChannels, AreAlsoThoseOfUnknownState) {
    const ScratchFolder folder;
    writeFits(folder / "badpix.fits",
              {FitsTable("BADPIX", {{"READOUT_ID_RMAP", "1I"}, {"ACTIVE", "1B", "", 255}})
                   .key("INSTRUME", "WKZ1")
                   .key("DETNAM", "QK1")
                   .key("DATAMODE", "NORMAL1")
                   .row({1, 1})
                   .row({2, null})});
    badpix::ActiveChanTable active;
    badpix::loadActiveChan(folder / "badpix.fits", "WKZ1", "QK1", "NORMAL1", active);
    EXPECT_EQ(active[1], 1);
    // The null cell is stored as 255 but must load as 0, not as 255.
    EXPECT_EQ(active[2], 0);
}

// 24 keV still matches and 24.001 does not, as the upper end is included. 27 keV is a line of
// "CdTe btm" but not of "Si", so energy alone does not decide.
TEST(FluorescenceLines, BelongToAMaterial) {
    const ScratchFolder folder;
    writeStripCalibration(folder.path(), "WKZ");
    fluor::DataType data;
    fluor::load(folder / "lines.fits", "WKZ", data);
    const struct {
        const char* material;
        double energy;
        const char* line;
    } cases[] = {{"Si", 22, "CdKa"}, {"Si", 24, "CdKa"},       {"Si", 24.001, ""},
                 {"Si", 27, ""},     {"CdTe btm", 27, "TeKa"}, {"CdTe side", NAN, ""}};
    for (const auto& [material, energy, line] : cases) {
        // New in each round, so a name found for one case cannot satisfy the next.
        std::string name;
        EXPECT_EQ(fluor::hasMatch(material, energy, data, name), *line != 0) << energy;
        EXPECT_EQ(name, line) << energy;
    }
    // At 100 keV the coefficients weigh 1, 100 and 10000, so swapping two unequal ones would
    // change the sum.
    EXPECT_DOUBLE_EQ(data.variances[cdteSide].at(100), 7);
}
