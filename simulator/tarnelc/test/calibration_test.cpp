// Files of calibration in all their layouts.

#include <gmock/gmock.h>

#include <fstream>

#include "simulation/failure.h"
#include "tarnelc/channels.h"
#include "tarnelc/psf.h"
#include "tarnelc/responses.h"
#include "tarnelc/vignetting.h"
#include "testing/fitstable.h"
#include "testing/scratchfolder.h"

using namespace tarnelc;
using simulation::Failure;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::ThrowsMessage;

namespace {

// Gives each test a folder of its own. Both write functions reuse one fixed name, so a path holds
// its contents only until the next call of the same kind; a FITS file and a text may exist side by
// side.
struct CalibrationFiles : testing::Test {
    std::string write(const std::vector<FitsTable>& tables) const {
        writeFits(folder / "file.fits", tables);
        return folder / "file.fits";
    }
    std::string write(const std::string& text) const {
        // The stream is a temporary that closes at the end of this statement, so the text is on
        // disk before a reader gets the path.
        std::ofstream(folder / "file.txt") << text;
        return folder / "file.txt";
    }

    const ScratchFolder folder;
};

// The 9s in ERROR are there to be noticed: they would show up among the shares if a reader took
// the wrong column.
FitsTable vignettingTable(double energy, double share) {
    return FitsTable("VIGNETTE", {{"OFFAXIS", "1D"}, {"VIG", "1D"}, {"ERROR", "1D"}})
        .key("ENERGY", energy)
        .row({0, 1, 9})
        .row({10, share, 9});
}

// The last share is 0.98, not 1, so that tests can see the profile being divided by it: a share of
// 0.49 must come out as 0.5.
FitsTable psfTable(double energy, double angle, double share) {
    return FitsTable("EEF", {{"PSFRAD", "1D"}, {"EEF", "1D"}})
        .key("ENERGY", energy)
        .key("OFFAXIS", angle)
        .row({0, 0})
        .row({5, share})
        .row({10, 0.98});
}

// The position keywords describe a source 3 from the axis at an azimuth of 90 degrees, thus on the
// y axis. CRVAL1 differs from CRVAL2 so that swapped coordinates would be noticed.
FitsTable image(const std::string& name, const std::vector<std::vector<double>>& pixels) {
    return FitsTable::image(name, pixels)
        .key("CRVAL1", 0.5)
        .key("CRVAL2", 0.0)
        .key("CRPIX1", 1.0)
        .key("CRPIX2", 1.0)
        .key("CDELT1", 0.1)
        .key("CDELT2", 0.1)
        .key("ENERGY", 2.0)
        .key("AZIMUTH", 90.0)
        .key("OFFAXIS", 3.0);
}

}  // namespace

TEST_F(CalibrationFiles, TellVignetting) {
    // The name is in lower case and the columns are numbered VIG001 while the energies are ENG1,
    // so the reader must match both loosely.
    const FitsTable manyEnergies =
        FitsTable("vignette", {{"OFFAXIS", "1D"}, {"VIG001", "1D"}, {"VIG002", "1D"}})
            .key("ENG1", 1.0)
            .key("ENG2", 6.0)
            .row({0, 1, 1})
            .row({10, 0.7, 0.4});
    // In the text, "ENG 002" with its blank must still give the second column 6 keV, and ENG2UNIT
    // must not pass for an energy. ENG9 has no column, since TFIELDS = 3 leaves two beside the
    // angle, so the first energy stays 0. TFIELDS also outranks NAXIS1 = 5, and the empty line
    // between the data is skipped.
    const struct {
        std::string path;
        int type;
        std::vector<double> energies, shares;  ///< at 10 arcmin
    } cases[] = {
        {"None", noVignetting, {}, {}},
        {write({FitsTable(), manyEnergies}), oneTableVignetting, {1, 6}, {0.7, 0.4}},
        {write("EXTNAME = 'VIG' / name\nNAXIS1 = 5\nTFIELDS = 3\nNAXIS2 = 2\nENG 002 = 6\nENG2UNIT "
               "= keV\n"
               "ENG9 = 1\nEND\n0 1 1\n\n10 0.7 0.4\n20 0 0\n"),
         textVignetting,
         {0, 6},
         {0.7, 0.4}},
    };
    for (const auto& [path, type, energies, shares] : cases) {
        const s_vig vignetting = read_vignette(path, false);
        EXPECT_EQ(vignetting.vigtype, type);
        EXPECT_EQ(vignetting.table.energies, energies) << path;
        // Index 1 is the row at 10 arcmin. The loop runs over the expected shares, so the case
        // without vignetting compares none.
        for (std::size_t i = 0; i < shares.size(); ++i)
            EXPECT_EQ(vignetting.table.columns[i][1], shares[i]) << path;
    }
}

TEST_F(CalibrationFiles, MayHaveOneTableForEachEnergy) {
    // The primary header bears the name of the tables too but holds no table, so it must not add
    // an energy.
    const FitsTable header = FitsTable().key("EXTNAME", "VIGNETTE");
    const s_vig one = read_vignette(write({header, vignettingTable(2, 0.5)}), false);
    EXPECT_THAT(one.table.energies, ElementsAre(2));
    EXPECT_THAT(one.table.columns, ElementsAre(ElementsAre(1, 0.5)));
    const s_vig two = read_vignette(
        write({FitsTable(), vignettingTable(2, 0.5), vignettingTable(4, 0.3)}), false);
    EXPECT_EQ(two.vigtype, tablesVignetting);
    EXPECT_THAT(two.table.energies, ElementsAre(2, 4));
    EXPECT_THAT(two.table.columns, ElementsAre(ElementsAre(1, 0.5), ElementsAre(1, 0.3)));
    // The tables differ in both energy and angle. Divided by the last share, 0.49 / 0.98 gives
    // 0.5, while the second table's 0 stays 0.
    const s_psf psf =
        read_psf(write({FitsTable(), psfTable(2, 0, 0.49), psfTable(4, 7, 0)}), 0, false);
    EXPECT_EQ(psf.psftype, tablesPsf);
    EXPECT_THAT(psf.profiles.angles, ElementsAre(0, 7));
    EXPECT_EQ(psf.largestAngle, 7);
    EXPECT_THAT(psf.profiles.columns, ElementsAre(ElementsAre(0, 0.5, 1), ElementsAre(0, 0, 1)));
}

TEST_F(CalibrationFiles, TellTheirUnits) {
    const auto inUnit = [](const char* unit) {
        return FitsTable("VIGNETTE", {{"OFFAXIS", "1D", unit}, {"VIG", "1D"}})
            .key("ENERGY", 1.0)
            .row({0, 1})
            .row({0.25, 0.5});
    };
    const s_vig vignetting = read_vignette(write({FitsTable(), inUnit("deg")}), false);
    // The axis is kept in arcmin: 0.25 degrees are 15.
    EXPECT_THAT(vignetting.table.axis, ElementsAre(0, 15));
    EXPECT_THAT([&] { read_vignette(write({FitsTable(), inUnit("mm")}), false); },
                ThrowsMessage<std::runtime_error>(HasSubstr("OFFAXIS must be in arcmin, not mm")));
    const auto text = [&](const char* unit) {
        return write("EXTNAME = EEF\nNAXIS1 = 2\nNAXIS2 = 1\nTUNIT1 = '" + std::string(unit) +
                     "' / radius\nEND\n0.5 1\n");
    };
    // Unlike vignetting, a PSF's radii are kept in arcsec, so 0.5 arcmin becomes 30.
    EXPECT_THAT(read_psf(text("arcmin"), 0, false).profiles.axis, ElementsAre(30));
    EXPECT_THAT([&] { read_psf(text("mm"), 0, false); },
                ThrowsMessage<std::runtime_error>(HasSubstr("TUNIT1 must be in arcsec, not mm")));
    // CUNIT2 is mm in both cases, so CUNIT1 alone decides whether the file is refused.
    const auto images = [](const char* unit) {
        return image("VIGNETTE", {{1, 2}}).key("CUNIT1", unit).key("CUNIT2", "mm");
    };
    EXPECT_NO_THROW(read_vignette(write({FitsTable(), images("mm")}), false));
    EXPECT_THAT([&] { read_vignette(write({FitsTable(), images("cm")}), false); },
                ThrowsMessage<Failure>(HasSubstr("CUNIT1 must be mm, not cm")));
}

TEST_F(CalibrationFiles, MayHaveChannelsFrom0) {
    // Both F_CHAN and CHANNEL start from 0, and no TLMIN keyword is written, so the first channel
    // has to follow from the data.
    const std::string path =
        write({FitsTable(),
               FitsTable("MATRIX", {{"ENERG_LO", "1E"},
                                    {"ENERG_HI", "1E"},
                                    {"N_GRP", "1I"},
                                    {"F_CHAN", "1I"},
                                    {"N_CHAN", "1I"},
                                    {"MATRIX", "2E"}})
                   .key("DETCHANS", 2)
                   .row({1, 2, 1, 0, 2, std::vector<double>{1, 0}}),
               FitsTable("EBOUNDS", {{"CHANNEL", "1I"}, {"E_MIN", "1E"}, {"E_MAX", "1E"}})
                   .row({0, 1, 1.5})
                   .row({1, 1.5, 2})});
    const Response response = load_rmf(path, false);
    EXPECT_EQ(response.TLMIN1, 0);
    simulation::Random random(1);
    // Channel 0 has the whole share of the row from 1 to 2 keV, so the result doesn't hang on the
    // random number. Counting from 1 would give 1.
    EXPECT_EQ(ChannelSampler(response.matrix).draw(1.5, random), 0);
}

TEST_F(CalibrationFiles, MayComeFromTheirConverter) {
    // The column of shares is called ENGOFF here instead of EEF and must be taken all the same.
    const FitsTable table = FitsTable("EEF", {{"PSFRAD", "1E"}, {"ENGOFF", "1E"}})
                                .key("ENERGY", 2.0)
                                .key("OFFAXIS", 0.0)
                                .row({0, 0})
                                .row({5, 1});
    EXPECT_THAT(read_psf(write({FitsTable(), table}), 0, false).profiles.columns,
                ElementsAre(ElementsAre(0, 1)));
}

TEST_F(CalibrationFiles, MeasuredSharesMayFallALittle) {
    // The last share is 0.5% below the one before it. A cumulative profile can't fall, so it must
    // end flat at 1 instead of being refused.
    const s_psf psf = read_psf(
        write("EXTNAME = EEF\nNAXIS1 = 2\nNAXIS2 = 3\nEND\n0 0\n1 0.8\n2 0.796\n"), 0, false);
    EXPECT_THAT(psf.profiles.columns, ElementsAre(ElementsAre(0, 1, 1)));
}

TEST_F(CalibrationFiles, MayHoldImages) {
    const s_vig vignetting = read_vignette(
        write({FitsTable(), image("VIGNETTE", {{1, 2}}), image("VIGNETTE", {{3, 4}})}), false);
    EXPECT_EQ(vignetting.vigtype, imageVignetting);
    EXPECT_EQ(vignetting.grid.reference.ra, 0.5);
    // The second image is checked, which shows that the images keep the file's order.
    EXPECT_THAT(vignetting.vig_images[1].values, ElementsAre(3, 4));
    // The list has one row for each image that follows, two in all.
    const FitsTable list = FitsTable("PSF", {{"ENERGY", "1D"}}).row({2}).row({2});
    const s_psf psf = read_psf(write({FitsTable(), list, image("IMAGE_PSF", {{1, 0}, {3, -1}}),
                                      image("IMAGE_PSF", {{5}})}),
                               0, false);
    EXPECT_EQ(psf.psftype, imagePsf);
    // Stops the test here if an image is missing, as the next lines index the vector.
    ASSERT_EQ(psf.images.size(), 2);
    // The negative pixel counts as 0, so the sum is 1 + 0 + 3 + 0 = 4 and the running shares are
    // 1/4, 1/4, 4/4 and 4/4.
    EXPECT_THAT(psf.images[0].cumulative, ElementsAre(0.25, 0.25, 1, 1));
    // The place comes from an angle by trigonometry, hence the tolerance.
    EXPECT_NEAR(psf.images[0].offAxis.y, 3, 1e-9);
    EXPECT_NEAR(psf.largestAngle, 3, 1e-9);
}

TEST_F(CalibrationFiles, NeedNoFileForAGauss) {
    // The name stands in place of a path, and the second argument becomes the width.
    const s_psf psf = read_psf("gaussian", 12, false);
    EXPECT_EQ(psf.psftype, gaussianPsf);
    EXPECT_EQ(psf.fwhm, 12);
}

TEST_F(CalibrationFiles, TellWhatIsWrong) {
    const FitsTable other("OTHER", {{"A", "1D"}});
    // Each case breaks one rule. The row at 5 follows the one at 10 and so breaks the ascent; the
    // row at 20 ascends but exists in the second table only, so the two no longer share an axis.
    const struct {
        std::vector<FitsTable> tables;
        const char* message;
    } cases[] = {
        {{FitsTable(), other}, "At least one fits extention must be VIGNETTE."},
        {{FitsTable(), vignettingTable(1, 0), other, vignettingTable(2, 0)},
         "VIGNETTE extensions must appear consecutively"},
        {{FitsTable(), vignettingTable(1, 0), image("VIGNETTE", {{1}})},
         "Cannot use both IMAGE_HDU and BINARY_TBL"},
        {{FitsTable(), FitsTable("VIGNETTE", {{"OFFAXIS", "1D"}, {"VIG", "1D"}}).row({0, 1})},
         "ENERGY keywords could not be found"},
        {{FitsTable(), vignettingTable(1, 0).row({5, 1, 1})}, "values of OFFAXIS must ascend"},
        {{FitsTable(), vignettingTable(1, 0), vignettingTable(2, 0).row({20, 0, 0})},
         "the tables have different values of OFFAXIS"},
    };
    for (const auto& [tables, message] : cases)
        EXPECT_THAT([&] { read_vignette(write(tables), false); },
                    ThrowsMessage<Failure>(HasSubstr(message)));
    const struct {
        const char *text, *message;
    } texts[] = {
        {"EXTNAME = OTHER\nNAXIS1 = 2\nNAXIS2 = 1\nEND\n0 1", "matrix dimension keywords"},
        {"EXTNAME = EEF\nNAXIS1 = 2\nNAXIS2 = 2\n", "the header has no END"},
        {"EXTNAME = EEF\nNAXIS1 = 2\nNAXIS2 = 2\nEND\n0 0\n", "there are 1 data lines, not 2"},
        {"EXTNAME = EEF\nNAXIS1 = 3\nNAXIS2 = 1\nEND\n0 0\n", "line 5 has 2 values, not 3"},
        {"EXTNAME = EEF\nNAXIS1 = 2\nNAXIS2 = 2\nEND\n0 1\n1 0\n", "must rise above 0"},
    };
    for (const auto& [text, message] : texts)
        EXPECT_THAT([&] { read_psf(write(text), 0, false); },
                    ThrowsMessage<Failure>(HasSubstr(message)));
}

namespace {

/// Energies from 1 to 3 keV in two bins.
template <typename Record>
Record withEnergies(float middle) {
    Record record;
    record.NumberEnergyRows = 2;
    // The middle edge ends the first bin and starts the second, so the bins touch whatever value a
    // test passes.
    record.LowEnergy = {1, middle};
    record.HighEnergy = {middle, 3};
    return record;
}

}  // namespace

TEST(Responses, ShareTheirEnergies) {
    // The matrix's middle edge is 0.0005 off and passes a tolerance of 1e-3; 0.002 off doesn't.
    // The exact 2 in the grid shows that the edges come from the area's record, not from the
    // matrix.
    const auto area = withEnergies<ArfRecord>(2);
    const EnergyGrid grid =
        check_arf_rmf_compatibility(withEnergies<RmfRecord>(2.0005f), area, 1e-3);
    EXPECT_THAT(grid.edges, ElementsAre(1, 2, 3));
    EXPECT_THAT(grid.centres, ElementsAre(1.5, 2.5));
    EXPECT_THAT([&] { check_arf_rmf_compatibility(withEnergies<RmfRecord>(2.002f), area, 1e-3); },
                ThrowsMessage<Failure>(HasSubstr("energy grid rance exceeds tolerance")));
    // A default record has no bins against the area's two; even a tolerance of 1 must not hide
    // that.
    EXPECT_THAT([&] { check_arf_rmf_compatibility(RmfRecord(), area, 1); },
                ThrowsMessage<Failure>(HasSubstr("different number of energy bins")));
    // An edge of 1 makes the first bin empty, and NaN can't be ordered at all. Both records get
    // the same value and a wide tolerance, so for 1 only the test of the order can object.
    for (const float middle : {1.F, NAN})
        EXPECT_THAT(([=] {
                        check_arf_rmf_compatibility(withEnergies<RmfRecord>(middle),
                                                    withEnergies<ArfRecord>(middle), 1);
                    }),
                    ThrowsMessage<Failure>(HasSubstr("must ascend")));
}

TEST(Responses, MayHoldTheArea) {
    // Row 0 is one group of three channels with the sum 10 + 0 + 30 = 40, more than shares can
    // have, so it must hold an area. Row 1 has one channel with 0.5, which may be a plain
    // efficiency.
    RmfRecord matrix = withEnergies<RmfRecord>(2);
    matrix.RowGroupCount = {1, 1};
    matrix.RowFirstGroup = {0, 1};
    matrix.GroupChannelCount = {3, 1};
    matrix.GroupFirstElement = {0, 3};
    matrix.MatrixValues = {10, 0, 30, 0.5};
    std::vector<double> areas{50, 50};
    EXPECT_THAT([&] { separateArea(matrix, areas); },
                ThrowsMessage<Failure>(HasSubstr("the ARF's must be 1 cm**2")));
    // Only the areas are set anew: the matrix is used again, so the refused call must have left it
    // as it was.
    areas = {0.5, 0.5};
    separateArea(matrix, areas);
    // Row 0's sum moves into the area, 0.5 * 40 = 20, and its values become shares, 10 / 40 = 0.25
    // and 30 / 40 = 0.75. Row 1 keeps its 0.5 and its area, so the product of area and matrix is
    // the same as before in both rows.
    EXPECT_THAT(areas, ElementsAre(20, 0.5));
    EXPECT_THAT(matrix.MatrixValues, ElementsAre(0.25, 0, 0.75, 0.5));
}

TEST(Responses, StartBehindTheirEmptyRows) {
    RmfRecord matrix;
    matrix.NumberEnergyRows = 5;
    matrix.LowEnergy = {0, 1, 2, 3, 4};
    matrix.HighEnergy = {1, 2, 3, 4, 5};
    matrix.GroupChannelCount = {1, 1};
    matrix.GroupFirstElement = {0, 1};
    matrix.MatrixValues = {1, 0};
    // In the first case only the row from 2 to 3 keV has a group, and the range reaches the
    // centres of its neighbours, 1.5 and 3.5. With the first row filled there is none below, so
    // the range starts at that row's own centre, 0.5. Without any group it spans all the centres,
    // 0.5 to 4.5.
    const struct {
        std::vector<long> counts;  ///< of groups in each row
        double low, high;
    } cases[] = {
        {{0, 0, 1, 0, 0}, 1.5, 3.5}, {{1, 0, 0, 0, 0}, 0.5, 1.5}, {{0, 0, 0, 0, 0}, 0.5, 4.5}};
    for (const auto& [counts, low, high] : cases) {
        matrix.RowGroupCount = counts;
        // Empty rows point to group 0 as well, so only the counts can tell them from filled ones.
        matrix.RowFirstGroup = {0, 0, 0, 0, 0};
        const EnergyRange range = rmf_energy_sensitivity(matrix);
        EXPECT_EQ(range.low, low);
        EXPECT_EQ(range.high, high);
    }
}
