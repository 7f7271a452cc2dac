/*
 * Checks the C_SPII loaders of response matrices, channel bounds, effective areas and spectra
 * against FITS files written on the spot. A test describes tables with FitsTable, open() writes
 * them to a file and opens it, a loader fills a record from it, and the expectations compare the
 * record's flat arrays. The bounds loader gets the record that the matrix loader has already
 * filled, so the matrix comes first. Refusals are judged by a nonzero status and by the text
 * captured from the error stream. Further tests go below the loaders, to the reading of single
 * keywords and columns and to settleAreas, which needs no file.
 */
#include "spectralfiles/spectralfiles.h"

#include <gmock/gmock.h>

#include <cmath>
#include <cstring>
#include <filesystem>
#include <fstream>

#include "testing/captured.h"
#include "testing/fitstable.h"
#include "testing/scratchfolder.h"
#include "zwio.h"

using testing::Each;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

namespace {

// Owns the folder, the file in it and the handle. Tests use the handle but must not close it, as
// the fixture does so itself.
class SpectralFiles : public testing::Test {
protected:
    // path_ is a bare name, so it leads into the folder just as long as the process stays in this
    // directory.
    SpectralFiles() { std::filesystem::current_path(folder_.path()); }
    // The body runs before folder_ is destroyed, so by then the file is closed and the process no
    // longer stands in the folder.
    ~SpectralFiles() override {
        int status = 0;
        if (file_) fits_close_file(file_, &status);
        std::filesystem::current_path("/");
    }

    // Replaces the file, so a test has one file at a time. A handle from an earlier call is closed
    // on the way and must not be used again.
    fitsfile* open(const std::vector<FitsTable>& tables) {
        writeFits(path_, tables);
        return reopen();
    }
    // Opens what is on the disk now, without writing it anew, which lets a test change the bytes
    // first. fits_open_table moves on to the first table, so the loaders don't start at the
    // primary header unless a test goes back there.
    fitsfile* reopen() {
        int status = 0;
        if (file_) fits_close_file(file_, &status);
        // CFITSIO does nothing when status is already set, so a failed close shows up in the
        // expectation below as well.
        fits_open_table(&file_, path_.c_str(), READONLY, &status);
        EXPECT_EQ(status, 0);
        return file_;
    }

    const ScratchFolder folder_;
    // Without its folder, since CFITSIO breaks long messages into lines.
    const std::string path_ = "file.fits";

private:
    fitsfile* file_ = nullptr;
};

// The order of the columns matters: F_CHAN is the fourth, to which TLMIN4 and the messages about
// column 4 refer, and MATRIX is the sixth. The default format holds up to two 16-bit numbers of
// variable count per cell. The matrix's own format doesn't change with channelFormat.
FitsTable matrix(const std::string& name = "MATRIX", const std::string& channelFormat = "1PI(2)") {
    return FitsTable(name, {{"ENERG_LO", "1E", "keV"},
                            {"ENERG_HI", "1E", "keV"},
                            {"N_GRP", "1I"},
                            {"F_CHAN", channelFormat},
                            {"N_CHAN", channelFormat},
                            {"MATRIX", "1PE(3)"}});
}

// Three energies, of which the second reaches no channel.
FitsTable smallMatrix() {
    // The first row has two groups, channel 0 alone and channels 3 to 4, which share out its three
    // values as 0.5 and 0.2, 0.3. The last row has channel 5 alone. TLMIN4 lets the six channels
    // count from 0, so 5 is the highest one allowed.
    return matrix()
        .key("DETCHANS", 6)
        .key("TLMIN4", 0)
        .row({0.1, 0.2, 2, std::vector<double>{0, 3}, std::vector<double>{1, 2},
              std::vector<double>{0.5, 0.2, 0.3}})
        .row({0.2, 0.3, 0, std::vector<double>{}, std::vector<double>{}, std::vector<double>{}})
        .row({0.3, 0.4, 1, std::vector<double>{5}, std::vector<double>{1},
              std::vector<double>{0.9}});
}

FitsTable bounds() {
    return FitsTable("EBOUNDS", {{"CHANNEL", "1I"}, {"E_MIN", "1E"}, {"E_MAX", "1E"}});
}

// Without the messages about missing columns.
template <typename Call>
void silently(Call call) {
    // Both streams are captured and their texts dropped. The outer capture takes the errors, the
    // inner one the ordinary output.
    errorsOf([&] { outputOf(call); });
}

}  // namespace

TEST_F(SpectralFiles, MatrixKeepsItsGroups) {
    RmfRecord record;
    ASSERT_EQ(C_SPII_load_matrix(open({smallMatrix()}), 0, &record), 0);
    EXPECT_EQ(record.NumberChannels, 6);
    EXPECT_EQ(record.NumberEnergyRows, 3);
    EXPECT_EQ(record.NumberTotalGroups, 3);
    EXPECT_EQ(record.NumberTotalElements, 4);
    EXPECT_EQ(record.FirstChannel, 0);
    EXPECT_EQ(record.EnergyUnit, "keV");
    EXPECT_EQ(record.Telescop, "UNKNOWN");
    EXPECT_THAT(record.HighEnergy, ElementsAre(0.2f, 0.3f, 0.4f));
    EXPECT_THAT(record.RowGroupCount, ElementsAre(2, 0, 1));
    // A row without groups still gets an index, the one at which the next row's groups begin:
    // after the first row's two groups, both the second and the third row tell 2.
    EXPECT_THAT(record.RowFirstGroup, ElementsAre(0, 2, 2));
    EXPECT_THAT(record.GroupFirstChannel, ElementsAre(0, 3, 5));
    EXPECT_THAT(record.GroupChannelCount, ElementsAre(1, 2, 1));
    // The sum of the channel counts before: 0, then 0 + 1 = 1, then 1 + 2 = 3. With the last
    // group's single channel that makes the 4 elements in total.
    EXPECT_THAT(record.GroupFirstElement, ElementsAre(0, 1, 3));
    EXPECT_THAT(record.MatrixValues, ElementsAre(0.5f, 0.2f, 0.3f, 0.9f));
    EXPECT_EQ(record.HasOrder, 0);
}

TEST_F(SpectralFiles, MatrixOfFixedCellsUnderItsOtherName) {
    RmfRecord record;
    // Fixed cells have room for two groups where N_GRP tells one, so the second number in them is
    // padding and must not become a group. NUMELT is wrong on purpose: the total has to come from
    // the rows, which have 2 elements, and not from the header.
    const FitsTable table = matrix("SPECRESP MATRIX", "2I")
                                .key("DETCHANS", 2)
                                .key("NUMELT", 700)
                                .key("RMFVERSN", "1992a")
                                .row({1, 2, 1, std::vector<double>{1, 0}, std::vector<double>{2, 0},
                                      std::vector<double>{0.4, 0.6}});
    ASSERT_EQ(C_SPII_load_matrix(open({table}), 0, &record), 0);
    // Nothing in this table tells the lowest channel, and then they count from 1.
    EXPECT_EQ(record.FirstChannel, 1);
    EXPECT_EQ(record.RmfVersion, "1.0.0");
    EXPECT_EQ(record.NumberTotalElements, 2);
    EXPECT_THAT(record.GroupChannelCount, ElementsAre(2));
}

// Each case breaks one rule that keeps later indexing within the arrays: groups must lie within
// the channels, and cells must have as many values as the counts before them promise. Two channels
// from 4 on would end at 5, beyond the last of 4. 9223372036854774784 is the largest double below
// 2^63, so adding 2000 to it would overflow 64 bits, and a check by the sum alone could let it
// pass.
TEST_F(SpectralFiles, BrokenMatricesAreRefused) {
    using List = std::vector<double>;
    const struct {
        const char* name;
        FitsTable table;
        const char* message;
    } cases[] = {
        {"no number of channels", matrix().row({1, 2, 0, List{}, List{}, List{}}), ""},
        {"channels beyond the last",
         matrix().key("DETCHANS", 4).row({1, 2, 1, List{4}, List{2}, List{1, 1}}),
         "2 channels from 4 on, outside of its 1 to 4"},
        {"an end beyond all numbers",
         matrix("MATRIX", "1PK(1)")
             .key("DETCHANS", 4)
             .row({1, 2, 1, List{9223372036854774784.}, List{2000}, List{1}}),
         "2000 channels from 9223372036854774784 on"},
        {"fewer groups than told",
         matrix().key("DETCHANS", 4).row({1, 2, 3, List{1}, List{1}, List{1}}),
         "Row 1 has no 3 values in column 4"},
        {"fewer elements than channels",
         matrix().key("DETCHANS", 4).row({1, 2, 1, List{1}, List{3}, List{1}}),
         "Row 1 has no 3 values in column 6"},
        {"no matrix", bounds().key("DETCHANS", 4), ""},
    };
    for (const auto& test : cases) {
        RmfRecord record;
        fitsfile* file = open({test.table});
        // An empty message is part of any text, so for those cases just the status counts.
        EXPECT_THAT(errorsOf([&] { EXPECT_NE(C_SPII_load_matrix(file, 0, &record), 0); }),
                    HasSubstr(test.message))
            << test.name;
    }
}

TEST_F(SpectralFiles, ChannelBoundsFollowTheMatrix) {
    RmfRecord record;
    FitsTable table = bounds().key("CHANTYPE", "PI").key("HDUVERS", "1.2.0");
    // Channel i reaches from i / 2 to i / 2 + 0.5, so the last one, 5, ends at 3.
    for (int i = 0; i < 6; ++i) table.row({i, i * 0.5, i * 0.5 + 0.5});
    fitsfile* file = open({smallMatrix(), table});
    ASSERT_EQ(C_SPII_load_matrix(file, 0, &record), 0);
    ASSERT_EQ(C_SPII_load_ebounds(file, 0, &record), 0);
    EXPECT_EQ(record.NumberChannels, 6);
    EXPECT_EQ(record.Chantype, "PI");
    EXPECT_EQ(record.EbdVersion, "1.2.0");
    EXPECT_EQ(record.ChannelEmax.size(), 6u);
    EXPECT_EQ(record.ChannelEmax[5], 3);
}

// Without a TLMIN the file doesn't say whether channels count from 0 or 1. The bounds decide,
// unless the matrix contradicts them. Its group has two channels of three: from 1 on it covers 1
// to 2, which fits into 0 to 2, but from 2 on it covers 2 to 3, which fits just into 1 to 3.
TEST_F(SpectralFiles, ChannelsCountLikeTheirBoundsIfTheyFit) {
    const struct {
        const char* name;
        double firstGroup, firstBound;
        long firstChannel;
    } cases[] = {{"from 0", 0, 0, 0},
                 {"from 0, the lowest without photons", 1, 0, 0},
                 {"from 1 in spite of the bounds", 2, 0, 1},
                 {"from 1", 1, 1, 1}};
    for (const auto& [name, firstGroup, firstBound, firstChannel] : cases) {
        RmfRecord record;
        const FitsTable table =
            matrix()
                .key("DETCHANS", 3)
                .row({1, 2, 1, std::vector{firstGroup}, std::vector{2.0}, std::vector{0.5, 0.5}});
        FitsTable energies = bounds().key("DETCHANS", 3);
        for (int i = 0; i < 3; ++i) energies.row({firstBound + i, i, i + 1});
        fitsfile* file = open({table, energies});
        ASSERT_EQ(C_SPII_load_matrix(file, 0, &record), 0) << name;
        // Checked before the bounds are loaded: the matrix loader has to settle the first channel
        // itself.
        EXPECT_EQ(record.FirstChannel, firstChannel) << name;
        // Even bounds that count from 0 are accepted for a matrix that counts from 1.
        EXPECT_EQ(C_SPII_load_ebounds(file, 0, &record), 0) << name;
    }
}

TEST_F(SpectralFiles, APrimaryHeaderOfThatNameIsNoMatrix) {
    fitsfile* file = open({FitsTable().key("EXTNAME", "MATRIX"), smallMatrix()});
    int status = 0;
    // Opening went past the primary header to the table. This goes back, so that the search begins
    // at a header whose name fits but which has no columns.
    fits_movabs_hdu(file, 1, nullptr, &status);
    RmfRecord record;
    EXPECT_EQ(C_SPII_load_matrix(file, 0, &record), 0);
}

TEST_F(SpectralFiles, OfSeveralMatricesTheOneWhereTheFileIsCounts) {
    // The energy serves as a mark by which the expectations tell which table was read. A row
    // without groups is enough for a valid matrix.
    const auto matrixFrom = [](double energy, int version, const char* name) {
        const std::vector<double> none;
        return matrix(name)
            .key("DETCHANS", 1)
            .key("EXTVER", version)
            .row({energy, 9, 0, none, none, none});
    };
    const auto boundsFrom = [](double energy, int version) {
        return bounds().key("DETCHANS", 1).key("EXTVER", version).row({1, energy, 9});
    };
    fitsfile* file =
        open({matrixFrom(1, 1, "MATRIX"), matrixFrom(2, 2, "MATRIX"),
              matrixFrom(3, 1, "SPECRESP MATRIX"), boundsFrom(4, 1), boundsFrom(5, 2)});
    // The primary header is 1, so the matrices are 2 to 4. From the primary header the first
    // matrix is taken, otherwise the one where the file is. The bounds follow by EXTVER: the
    // second matrix has version 2 and gets those that begin at 5, while the third has version 1
    // and gets those at 4.
    const struct {
        int hdu;
        float energy, channelEnergy;
    } cases[] = {{1, 1, 4}, {3, 2, 5}, {4, 3, 4}};
    for (const auto& [hdu, energy, channelEnergy] : cases) {
        int status = 0;
        fits_movabs_hdu(file, hdu, nullptr, &status);
        RmfRecord record;
        ASSERT_EQ(C_SPII_load_matrix(file, 0, &record), 0);
        ASSERT_EQ(C_SPII_load_ebounds(file, 0, &record), 0);
        EXPECT_THAT(record.LowEnergy, ElementsAre(energy));
        EXPECT_THAT(record.ChannelEmin, ElementsAre(channelEnergy));
    }
}

// The matrix would reach beyond arrays of the channels.
TEST_F(SpectralFiles, BoundsOfFewerChannelsAreRefused) {
    RmfRecord record;
    fitsfile* file =
        open({smallMatrix(), bounds().key("DETCHANS", 2).row({0, 0, 1}).row({1, 1, 2})});
    // The matrix by itself is valid with its six channels. The contradiction comes to light when
    // the bounds tell two, counted from the same first channel 0.
    ASSERT_EQ(C_SPII_load_matrix(file, 0, &record), 0);
    EXPECT_THAT(errorsOf([&] { EXPECT_NE(C_SPII_load_ebounds(file, 0, &record), 0); }),
                HasSubstr("outside of its 0 to 1"));
}

TEST_F(SpectralFiles, EffectiveArea) {
    const std::vector<Column> columns{{"ENERG_LO", "1E"}, {"ENERG_HI", "1E"}, {"SPECRESP", "1E"}};
    ArfRecord record;
    const FitsTable table =
        FitsTable("SPECRESP", columns).key("TELESCOP", "SCOPE").row({1, 2, 300}).row({2, 3, 400});
    ASSERT_EQ(C_SPII_load_arf(open({table}), 0, &record), 0);
    EXPECT_EQ(record.NumberEnergyRows, 2);
    EXPECT_THAT(record.EffArea, ElementsAre(300, 400));
    EXPECT_EQ(record.Telescop, "SCOPE");
    // A file whose tables have another name is refused, and so is the right table below when it
    // lacks a column.
    errorsOf([&] { EXPECT_NE(C_SPII_load_arf(open({bounds()}), 0, &record), 0); });
    const FitsTable bare = FitsTable("SPECRESP", {{"ENERG_LO", "1E"}}).row({1});
    EXPECT_THAT(errorsOf([&] { C_SPII_load_arf(open({bare}), 0, &record); }),
                HasSubstr("There is no column ENERG_HI"));
}

TEST_F(SpectralFiles, EnergiesAreInKeVWhateverTheFileHas) {
    ArfRecord area;
    // Half a square metre is 5000 cm², while an area per photon that is already in cm² stays as it
    // is. The energies go from 2000 eV to 2 keV in both.
    for (const auto& [unit, squareCentimetres] :
         {std::pair{"m**2", 5000.0}, {"cm**2 count/photon", 0.5}}) {
        const FitsTable table = FitsTable("SPECRESP", {{"ENERG_LO", "1E", "eV"},
                                                       {"ENERG_HI", "1E", "eV"},
                                                       {"SPECRESP", "1E", unit}})
                                    .row({1000, 2000, 0.5});
        ASSERT_EQ(C_SPII_load_arf(open({table}), 0, &area), 0) << unit;
        EXPECT_THAT(area.HighEnergy, ElementsAre(2));
        EXPECT_THAT(area.EffArea, ElementsAre(squareCentimetres));
    }
    // A wavelength can't be scaled to an energy by a factor, so its unit is refused. The table
    // lacks ENERG_HI too, but the message has to name the unit.
    const FitsTable wavelengths = FitsTable("SPECRESP", {{"ENERG_LO", "1E", "nm"}}).row({1});
    EXPECT_THAT(errorsOf([&] { C_SPII_load_arf(open({wavelengths}), 0, &area); }),
                HasSubstr("ENERG_LO must be in keV, not nm"));
}

TEST_F(SpectralFiles, HeadersDoNotTakeAllMemory) {
    writeFits(path_, {FitsTable("SPECRESP", {{"ENERG_LO", "1E"}}).row({1})});
    const std::string rows = "NAXIS2  =       ", text = readText(path_);
    // Writes over part of the card, so nothing behind it moves and the file stays readable except
    // for its row count. Opening for both input and output keeps the contents, and the temporary
    // stream closes at the end of the statement, before CFITSIO opens the file.
    std::fstream(path_, std::ios::in | std::ios::out).seekp(text.find(rows) + rows.size())
        << "4000000000000";
    ArfRecord area;
    // It has to be reopen(), as open() would write the file anew with its true count. The loader
    // must notice that the file ends too early before it makes arrays for all those rows.
    errorsOf([&] { EXPECT_EQ(C_SPII_load_arf(reopen(), 0, &area), END_OF_FILE); });
    PhaRecord spectrum;
    // Two billion channels would take 8 GB for one array of floats, though the table has no row at
    // all.
    fitsfile* file =
        open({FitsTable("SPECTRUM", {{"COUNTS", "1E"}}).key("DETCHANS", 2'000'000'000)});
    EXPECT_EQ(C_SPII_load_pha(file, 0, &spectrum), BAD_DIMEN);
}

TEST_F(SpectralFiles, Spectrum) {
    // Three rows for four channels, so the last channel shows what the loaders fill in. HDUCLAS3
    // contradicts the RATE column, and the column wins.
    const FitsTable table = FitsTable("SPECTRUM", {{"CHANNEL", "1J"},
                                                   {"RATE", "1E"},
                                                   {"STAT_ERR", "1E"},
                                                   {"GROUPING", "1I"},
                                                   {"BACKSCAL", "1E"}})
                                .key("DETCHANS", 4)
                                .key("EXPOSURE", 1000.0)
                                .key("QUALITY", 2)
                                .key("HDUCLAS3", "COUNT")
                                .key("XFLT0002", "key: 1")
                                .row({0, 0.5, 0.1, 1, 3})
                                .row({1, 1.5, 0.2, -1, 4})
                                .row({2, 2.5, 0.3, 1, 5});
    fitsfile* file = open({table});

    PhaRecord simulation;
    // ASSERT_EQ leaves just the lambda, so the expectations below run even after a failure.
    silently([&] { ASSERT_EQ(C_SPII_load_pha(file, 0, &simulation), 0); });
    EXPECT_THAT(simulation.ChannelValues, ElementsAre(0.5, 1.5, 2.5, 0));
    EXPECT_EQ(simulation.Hduclas3, "RATE");
    EXPECT_EQ(simulation.ExposureTime, 1000);
    EXPECT_EQ(simulation.Respfile, "NONE");
    // The number in the keyword is the index, so XFLT0002 goes to 2 and the missing first one
    // stays empty.
    EXPECT_EQ(simulation.Xflt[2], "key: 1");
    EXPECT_EQ(simulation.Xflt[1], "");
    // This loader takes the first row's scaling for all rows and leaves 0 for the channel without
    // a row. loadSpectrum below reads the scaling of each row and fills the last channel with 1,
    // and it applies the QUALITY keyword to that channel too.
    EXPECT_THAT(simulation.BackScaling, ElementsAre(3, 3, 3, 0));
    EXPECT_THAT(simulation.Quality, ElementsAre(2, 2, 2, 0));

    PhaRecord fit;
    // Optional columns that are missing, such as the one for the area scaling, must not be
    // reported here, unlike in the loader above.
    EXPECT_THAT(outputOf([&] { ASSERT_EQ(loadSpectrum(file, 0, &fit), 0); }), IsEmpty());
    EXPECT_THAT(fit.StatError, ElementsAre(0.1f, 0.2f, 0.3f, 0));
    EXPECT_THAT(fit.Grouping, ElementsAre(1, -1, 1, 0));
    EXPECT_THAT(fit.BackScaling, ElementsAre(3, 4, 5, 1));
    EXPECT_THAT(fit.AreaScaling, Each(1));
    EXPECT_THAT(fit.Quality, Each(2));
}

TEST(EffectiveAreas, MayOnlyBeMissingAtTheEnds) {
    // Areas that are NaN before the first number or after the last become 0. One between numbers
    // can't be settled, and the result is its row counted from 1: in the second case the NaN at
    // index 2 gives 3. Without any number it is the first row, and 0 means that all is settled.
    const struct {
        std::vector<float> areas, settled;
        long missing;
    } cases[] = {
        {{NAN, 0, 5, NAN, NAN}, {0, 0, 5, 0, 0}, 0},
        {{NAN, 4, NAN, 5}, {}, 3},
        {{NAN, NAN}, {}, 1},
        {{}, {}, 0},
    };
    for (const auto& [areas, settled, missing] : cases) {
        ArfRecord record;
        record.EffArea = areas;
        EXPECT_EQ(settleAreas(&record), missing);
        if (missing == 0) {
            EXPECT_EQ(record.EffArea, settled);
        }
    }
}

TEST_F(SpectralFiles, SpectrumOfCountsWithoutChannelNumbers) {
    // With its 165 characters the path is longer than the 68 that one FITS card can hold, so it
    // has to be put together from several.
    const std::string response = "/" + std::string(150, 'r') + "/response.fits";
    // The third row is beyond DETCHANS and must be dropped. POISSERR makes the loader pass over
    // the errors in the column, which are 9, and leave 0.
    const FitsTable table = FitsTable("SPECTRUM", {{"COUNTS", "1J"}, {"STAT_ERR", "1E"}})
                                .key("DETCHANS", 2)
                                .key("POISSERR", 1)
                                .key("RESPFILE", response)
                                .row({7, 9})
                                .row({8, 9})
                                .row({100, 9});
    PhaRecord record;
    fitsfile* file = open({table});
    silently([&] { ASSERT_EQ(C_SPII_load_pha(file, 0, &record), 0); });
    EXPECT_THAT(record.ChannelValues, ElementsAre(7, 8));
    // Without a CHANNEL column the rows are numbered from 1.
    EXPECT_THAT(record.ChannelNumbers, ElementsAre(1, 2));
    EXPECT_THAT(record.StatError, Each(0));
    EXPECT_EQ(record.Respfile, response);
}

TEST_F(SpectralFiles, KeywordsAndColumns) {
    fitsfile* file =
        open({FitsTable("TABLE", {{"ONE", "1J"}, {"MANY", "3E"}, {"NAME", "4A"}, {"LONG", "99A"}})
                  .key("NUMBER", 5)
                  .key("WORD", "a text that is longer than any number")
                  .row({11, std::vector<double>{1, 2, 3}, "abcd", ""})
                  .row({12, std::vector<double>{4, 5, 6}, "efgh", std::string(99, 'x')})});
    int number = 0;
    const int fallback = -1;
    EXPECT_EQ(C_SPII_get_key(file, TINT, "NUMBER", &number, &fallback), 0);
    EXPECT_EQ(number, 5);
    EXPECT_EQ(C_SPII_read_key(file, TINT, "ONE", 2, &number, &fallback), 0);
    EXPECT_EQ(number, 12);
    // C_SPII_get_key looks at keywords alone, so the column ONE doesn't help it, while
    // C_SPII_read_key found it above. On failure the fallback replaces the 12 from before.
    EXPECT_NE(C_SPII_get_key(file, TINT, "ONE", &number, &fallback), 0);
    EXPECT_EQ(number, -1);
    EXPECT_NE(C_SPII_get_key(file, TINT, "WORD", &number, &fallback), 0);
    char name[FLEN_VALUE];
    EXPECT_EQ(C_SPII_read_key(file, TSTRING, "NAME", 2, name, "none"), 0);
    EXPECT_STREQ(name, "efgh");
    // 99 characters don't fit into a buffer of FLEN_VALUE, which is 71. The fallback is given
    // instead of a shortened text.
    EXPECT_NE(C_SPII_read_key(file, TSTRING, "LONG", 2, name, "none"), 0);
    EXPECT_STREQ(name, "none");

    // One element more than is asked for, so that writing beyond the count would show.
    std::vector<float> values(4, -1);
    // A keyword and a column with one number per row repeat it for all elements asked for. A
    // column of arrays gives its first ones: row 2 changes two elements to 4 and 5 and leaves the
    // third at 11.
    EXPECT_EQ(C_SPII_read_col(file, TFLOAT, "NUMBER", 1, 3, values.data()), 0);
    EXPECT_THAT(values, ElementsAre(5, 5, 5, -1));
    EXPECT_EQ(C_SPII_get_col(file, TFLOAT, "ONE", 3, values.data()), 0);
    EXPECT_THAT(values, ElementsAre(11, 11, 11, -1));
    EXPECT_EQ(C_SPII_read_col(file, TFLOAT, "MANY", 2, 2, values.data()), 0);
    EXPECT_THAT(values, ElementsAre(4, 5, 11, -1));
    errorsOf([&] {
        EXPECT_EQ(outputOf([&] { C_SPII_get_col(file, TFLOAT, "NONE", 1, values.data()); }),
                  "***C_SPII_read_col: Failed to find column or keyword named NONE\n\n");
    });
}

TEST_F(SpectralFiles, ReadersTellWhatTheyFind) {
    fitsfile* file = open({FitsTable("TABLE", {{"ONE", "1J"}}).key("NUMBER", 5).row({11})});
    // A global that other tests see too. It goes back to 0 at the end, which is reached even after
    // a failure, as EXPECT_EQ doesn't leave the test.
    zovtaq_chatpar = 5;
    long value = 7;
    EXPECT_EQ(outputOf([&] {
                  // The second call shows the order of the search: first the keyword, for which
                  // the 5 left by the first call is the fallback, then the column, whose 11
                  // replaces it.
                  C_SPII_get_col(file, TLONG, "NUMBER", 1, &value);
                  C_SPII_get_col(file, TLONG, "ONE", 1, &value);
              }),
              " NUMBER = 5\nNUMBER = 5 read from keyword\n"
              "***C_SPII_read_key: Cannot find ONE keyword - setting it to 5\n"
              "ONE = 11 read from scalar column 1\n");
    zovtaq_chatpar = 0;
}
