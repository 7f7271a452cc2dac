/*
 * Tests the response files as a whole: files are written with the library, then inspected column
 * by column and key by key, and read back through the library. Other files are put together from
 * FitsTable objects, to cover column formats, channel numbering and missing keywords that the
 * library's own writer doesn't produce. The rest covers log messages, copies of the structure and
 * calls that must be refused. The files live in a scratch folder that belongs to the fixture.
 */
#include <gmock/gmock.h>

#include <functional>

#include "qorlog.h"
#include "testing/fitstable.h"
#include "testing/scratchfolder.h"
#include "vosket.h"

using testing::ElementsAre;
using testing::EndsWith;
using testing::HasSubstr;
using testing::Not;
using testing::ThrowsMessage;
using vosket::RMFData;

namespace {
using Values = std::vector<double>;

// Holds a small response of two input bins and five channels, with helpers to write it and to read
// a file back.
class RmfFile : public testing::Test {
protected:
    /// Ready for its rows; its channels count from firstChannel. 2 input bins, 5 channels.
    void begin(RMFData& rmf, int firstChannel = 0) {
        rmf.output = {.telescop = "MISSION",
                      .instrume = "CAMERA",
                      .filter = "",
                      .detnam = "PIXEL",
                      .loThres = 0.1,
                      .chantype = "PI",
                      .cvsd0001 = "2016-03-01",
                      .cvst0001 = "12:30:00",
                      .matrixCdes0001 = "a matrix",
                      .eboundsCdes0001 = "the channels"};
        rmf.channelMax = 4;
        // Only the numbers in F_CHAN shift with firstChannel; the CHANNEL column counts from 0
        // either way.
        rmf.firstChannelMin = firstChannel;
        rmf.firstChannelMax = firstChannel + 4;
        Values low{1, 2}, high{2, 3}, mid{1.5, 2.5};
        // The midpoints of the channels may stay 0 because they aren't written to the file.
        Values channelLow{0, 1, 2, 3, 4}, channelHigh{1, 2, 3, 4, 5}, channelMid(5);
        // The calls stand in the order that the writer needs: the file, the grids, then the tables
        // that use them. The matrix table comes last so that it is the current one for the rows.
        createRMFFile(&rmf, path_);
        setInputEnergies(&rmf, low.data(), high.data(), mid.data(), 2);
        setChannelEnergies(&rmf, channelLow.data(), channelHigh.data(), channelMid.data(), 5);
        writeEboundsHDU(&rmf);
        createMatrixHDU(&rmf);
    }

    // With scale 2 the first row is stored as 1, 0.5, 0.5 in two groups. The second lies wholly
    // below the threshold of 0.1 and becomes a row without groups.
    void write(int firstChannel = 0) {
        RMFData rmf;
        begin(rmf, firstChannel);
        writeMatrixRow(&rmf, first_.data(), 5, 0, 2);
        writeMatrixRow(&rmf, second_.data(), 5, 1, 1);
        closeRMFFile(&rmf);
    }

    std::vector<Values> read(const std::string& path, const std::string& extension = "MATRIX") {
        RMFData rmf;
        openRMFFile(&rmf, path, extension);
        // The -1 would remain visible in a channel that readMatrixRow didn't set.
        std::vector<Values> rows(rmf.numEnergies, Values(rmf.numChannels, -1));
        // Going backwards shows that a row is found by its index and not by reading on from the
        // one before.
        for (long row = rmf.numEnergies - 1; row >= 0; --row)
            readMatrixRow(&rmf, rows[row].data(), rmf.numChannels, row);
        closeRMFFile(&rmf);
        return rows;
    }

    Values column(const char* extension, const char* name) const {
        return readColumn(path_, extension, name);
    }

    ScratchFolder folder_;
    const std::string path_ = folder_ / "test.rmf";
    // Sums of powers of two are exact in the 32-bit columns, so the tests can compare for
    // equality.
    Values first_{0, 0.5, 0.25, 0, 0.25}, second_{0, 0, 0, 0, 0.0625};
};

/// A response file as others write them, without the optional keywords.
std::vector<FitsTable> foreignFile(const std::string& groups, const std::string& elements,
                                   bool countsFromOne = true) {
    FitsTable ebounds("EBOUNDS", {{"CHANNEL", "I"}, {"E_MIN", "E", "keV"}, {"E_MAX", "E", "keV"}});
    // Neither the name of the extension nor the spelling of the unit is what the library writes
    // itself.
    FitsTable matrix("RMF_LAYER0", {{"ENERG_LO", "E", "kev"},
                                    {"ENERG_HI", "E", "kev"},
                                    {"N_GRP", "I"},
                                    {"F_CHAN", groups},
                                    {"N_CHAN", groups},
                                    {"MATRIX", elements}});
    // Pointers make the loop add the keys to the tables themselves; a list of tables would hold
    // copies.
    for (FitsTable* table : {&ebounds, &matrix}) {
        for (const char* key : {"TELESCOP", "INSTRUME", "CHANTYPE", "HDUCLASS", "HDUCLAS1",
                                "HDUCLAS3", "HDUVERS", "HDUVERS1", "HDUVERS2", "CCLS0001",
                                "CCNM0001", "CDTP0001", "CVSD0001", "CVST0001", "CDES0001"})
            table->key(key, std::string("any"));
        table->key("DETCHANS", 3);
    }
    ebounds.key("HDUCLAS2", std::string("EBOUNDS"));
    matrix.key("HDUCLAS2", std::string("RSP_MATRIX")).key("LO_THRES", 0.0);
    // F_CHAN is the fourth column, so this key says that its channels count from 1. Without it
    // they count from 0.
    if (countsFromOne) matrix.key("TLMIN4", 1);
    // Channel 1 reaches from 1 to 2, channel 2 from 2 to 3 and channel 3 from 3 to 4.
    for (int channel = 1; channel <= 3; ++channel) ebounds.row({channel, channel, channel + 1});
    return {ebounds, matrix};
}
}  // namespace

TEST_F(RmfFile, HoldsTheTablesOfTheConvention) {
    write();
    EXPECT_THAT(columnNames(path_, "EBOUNDS"), ElementsAre("CHANNEL", "E_MIN", "E_MAX"));
    EXPECT_THAT(column("EBOUNDS", "CHANNEL"), ElementsAre(0, 1, 2, 3, 4));
    EXPECT_THAT(column("EBOUNDS", "E_MIN"), ElementsAre(0, 1, 2, 3, 4));
    EXPECT_THAT(column("EBOUNDS", "E_MAX"), ElementsAre(1, 2, 3, 4, 5));

    EXPECT_THAT(columnNames(path_, "MATRIX"),
                ElementsAre("ENERG_LO", "ENERG_HI", "N_GRP", "F_CHAN", "N_CHAN", "MATRIX"));
    EXPECT_THAT(column("MATRIX", "ENERG_LO"), ElementsAre(1, 2));
    EXPECT_THAT(column("MATRIX", "ENERG_HI"), ElementsAre(2, 3));
    // The second row has no groups, so the variable-length columns below hold only what the first
    // row put there.
    EXPECT_THAT(column("MATRIX", "N_GRP"), ElementsAre(2, 0));
    EXPECT_THAT(column("MATRIX", "F_CHAN"), ElementsAre(1, 4));
    EXPECT_THAT(column("MATRIX", "N_CHAN"), ElementsAre(2, 1));
    // These are 0.5, 0.25 and 0.25 times the scale of 2; the zeros between the groups aren't
    // stored.
    EXPECT_THAT(column("MATRIX", "MATRIX"), ElementsAre(1, 0.5, 0.5));
}

TEST_F(RmfFile, HasTheKeywordsOfTheConvention) {
    write();
    // NUMGRP and NUMELT count over all rows: two groups and three elements from the first, none
    // from the second. The numbers at the end of the TLMIN, TLMAX and TUNIT keys are places of
    // columns, so a key that is right in one table may be missing in the other.
    const struct {
        const char *key, *inEbounds, *inMatrix;  // null where it is missing
    } cases[] = {
        {"TELESCOP", "MISSION", "MISSION"},
        {"INSTRUME", "CAMERA", "CAMERA"},
        {"FILTER", "", ""},
        {"DETNAM", "PIXEL", "PIXEL"},
        {"CHANTYPE", "PI", "PI"},
        {"DETCHANS", "5", "5"},
        {"HDUCLASS", "OGIP", "OGIP"},
        {"HDUCLAS1", "RESPONSE", "RESPONSE"},
        {"HDUCLAS2", "EBOUNDS", "RSP_MATRIX"},
        {"HDUCLAS3", nullptr, "REDIST"},
        {"HDUVERS", "1.2.0", "1.3.0"},
        {"LO_THRES", nullptr, "0.1"},
        {"NUMGRP", nullptr, "2"},
        {"NUMELT", nullptr, "3"},
        {"CVSD0001", "2016-03-01", "2016-03-01"},
        {"CVST0001", "12:30:00", "12:30:00"},
        {"CDES0001", "the channels", "a matrix"},
        {"TLMIN1", "0", nullptr},
        {"TLMAX1", "4", nullptr},
        {"TLMIN4", nullptr, "0"},
        {"TLMAX4", nullptr, "4"},
        {"TUNIT2", "keV", "keV"},
    };
    // A missing key and a null expectation both become "none", so the same comparison covers keys
    // that must not be there.
    for (const auto& [key, inEbounds, inMatrix] : cases) {
        EXPECT_EQ(readKey(path_, "EBOUNDS", key).value_or("none"), inEbounds ? inEbounds : "none")
            << key;
        EXPECT_EQ(readKey(path_, "MATRIX", key).value_or("none"), inMatrix ? inMatrix : "none")
            << key;
    }
}

TEST_F(RmfFile, IsReadBackAsItWasWritten) {
    // The stored channel numbers differ between the two passes, 1 and 4 against 2 and 5, but the
    // rows read back must be the same, because the reader subtracts the first channel.
    for (const int firstChannel : {0, 1}) {
        write(firstChannel);
        EXPECT_THAT(column("MATRIX", "F_CHAN"), ElementsAre(firstChannel + 1, firstChannel + 4));
        EXPECT_THAT(read(path_), ElementsAre(Values{0, 1, 0.5, 0, 0.5}, Values(5, 0)));
        // The next pass creates a file of the same name.
        std::remove(path_.c_str());
    }
}

TEST_F(RmfFile, NumbersManyChannelsInFull) {
    // These are the two sides of the limit: the last channel is 32767 in the first case and 32768
    // in the second, which a 16-bit column can't hold.
    for (const auto& [channels, format] : {std::pair(32768, "I"), {32769, "J"}}) {
        RMFData rmf;
        // The exclamation mark lets the second pass replace the file of the first.
        createRMFFile(&rmf, "!" + path_);
        Values energies(channels, 1);
        setChannelEnergies(&rmf, energies.data(), energies.data(), energies.data(), channels);
        writeEboundsHDU(&rmf);
        closeRMFFile(&rmf);
        EXPECT_THAT(*readKey(path_, "EBOUNDS", "TFORM1"), EndsWith(format));
        EXPECT_EQ(column("EBOUNDS", "CHANNEL").back(), channels - 1);
    }
}

TEST_F(RmfFile, WritesNothingOfARowWithTooManyGroups) {
    RMFData rmf;
    createRMFFile(&rmf, path_);
    // Every other value is a peak, from index 0 to 80, which makes 41 groups, one more than a row
    // can have.
    Values peaks(81);
    for (std::size_t i = 0; i < peaks.size(); i += 2) peaks[i] = 1;
    // One input bin is enough here; its energies don't matter, so the peaks serve for them too.
    setInputEnergies(&rmf, peaks.data(), peaks.data(), peaks.data(), 1);
    setChannelEnergies(&rmf, peaks.data(), peaks.data(), peaks.data(), 81);
    rmf.output.loThres = 0.5;
    createMatrixHDU(&rmf);
    EXPECT_THAT([&] { writeMatrixRow(&rmf, peaks.data(), 81, 0, 1); },
                ThrowsMessage<std::runtime_error>(HasSubstr("exceeds the MAX_NGRP variable")));
    closeRMFFile(&rmf);
    EXPECT_EQ(countRows(path_, "MATRIX"), 0);
    // The refused row must not have been counted either.
    EXPECT_EQ(readKey(path_, "MATRIX", "NUMGRP"), "0");
}

TEST_F(RmfFile, TellsOfWhatTheThresholdCutsOff) {
    const std::string log = folder_ / "run.log";
    qorlog::setup("tool", log, 0, false);
    RMFData rmf;
    begin(rmf);
    // Of the first row 1 out of 1.05 is kept, which has to be told. The empty row gives 0 / 0 and
    // the last one exactly 1, and both must stay silent.
    Values most{1, 0.05, 0, 0, 0}, nothing(5, 0), all{1, 0, 0, 0, 0};
    writeMatrixRow(&rmf, nothing.data(), 5, 0, 1);
    // Both silent rows use index 0 and the one with a loss uses index 1, so the index in the log
    // tells which row caused a message.
    writeMatrixRow(&rmf, all.data(), 5, 0, 1);
    writeMatrixRow(&rmf, most.data(), 5, 1, 1);
    // The log is closed first so that its text is complete when it is read.
    qorlog::shutdown();
    const std::string text = readText(log);
    EXPECT_THAT(text, HasSubstr("With this threshold, matrix is not normalized to one part in 10^6 "
                                "for index 1 (row 2)\n"));
    EXPECT_THAT(text, Not(HasSubstr("index 0")));
}

TEST_F(RmfFile, IsReadInEveryFormOfItsColumns) {
    // The channels count from 1 in all three forms. Entries beyond N_GRP have no effect: the 99 in
    // the fixed cells and the single 0 in the cells of a row without groups. In the scalar form
    // one group of two channels from channel 2 puts 7 and 9 at the indexes 1 and 2.
    const struct {
        const char *columns, *groups, *elements;
        std::vector<Cell> first, second;
        std::vector<Values> rows;
    } cases[] = {
        {"variable length",
         "PJ",
         "PE",
         {1, 2, 2, Values{1, 3}, Values{1, 1}, Values{7, 9}},
         {2, 3, 0, Values{0}, Values{0}, Values{}},
         {{7, 0, 9}, {0, 0, 0}}},
        {"fixed length",
         "2J",
         "3E",
         {1, 2, 2, Values{1, 3}, Values{1, 1}, Values{7, 9, 0}},
         {2, 3, 1, Values{2, 99}, Values{2, 99}, Values{4, 5, 0}},
         {{7, 0, 9}, {0, 4, 5}}},
        {"scalar",
         "J",
         "3E",
         {1, 2, 1, 2, 2, Values{7, 9, 0}},
         {2, 3, 0, 0, 0, Values{0, 0, 0}},
         {{0, 7, 9}, {0, 0, 0}}},
    };
    for (const auto& expected : cases) {
        auto tables = foreignFile(expected.groups, expected.elements);
        // The second table is the matrix, and its rows follow the order of the columns in
        // foreignFile.
        tables[1].row(expected.first).row(expected.second);
        writeFits(path_, tables);
        EXPECT_EQ(read(path_, "RMF_LAYER0"), expected.rows) << expected.columns;
    }
}

TEST_F(RmfFile, IsReadWithARecordThatServedAnother) {
    RMFData rmf;
    // The first file has TLMIN4 and the second doesn't. If the 1 of the first stayed in the
    // record, the group at channel 1 would land at index 0 again instead of index 1.
    for (const bool countsFromOne : {true, false}) {
        auto tables = foreignFile("J", "3E", countsFromOne);
        tables[1].row({1, 2, 1, 1, 2, Values{7, 9, 0}});
        writeFits(path_, tables);
        openRMFFile(&rmf, path_, "RMF_LAYER0");
        Values row(3);
        readMatrixRow(&rmf, row.data(), 3, 0);
        EXPECT_EQ(row, countsFromOne ? (Values{7, 9, 0}) : (Values{0, 7, 9}));
        closeRMFFile(&rmf);
    }
}

TEST_F(RmfFile, TellsWhatIsMissingWhenItIsOpened) {
    // No matrix rows are needed, as the messages come while the file is opened.
    writeFits(path_, foreignFile("J", "3E"));
    const std::string log = folder_ / "run.log";
    qorlog::setup("tool", log, 0, false);
    RMFData rmf;
    openRMFFile(&rmf, path_, "RMF_LAYER0");
    qorlog::shutdown();
    const std::string text = readText(log);
    // DETNAM is expected for the matrix alone, since it isn't looked for in EBOUNDS.
    for (const char* missing :
         {"FILTER keyword missing from EBOUNDS", "RMFVERSN keyword missing from EBOUNDS",
          "DETNAM keyword missing from RMF_LAYER0", "FILTER keyword missing from RMF_LAYER0",
          "RMFVERSN keyword missing from RMF_LAYER0", "NUMGRP keyword missing from RMF_LAYER0",
          "NUMELT keyword missing from RMF_LAYER0"})
        EXPECT_THAT(text, HasSubstr(missing + std::string(" extension; proceeding anyway\n")));
    EXPECT_THAT(text, HasSubstr("F_CHAN column is scalar; proceeding anyway\n"));
    EXPECT_THAT(text, HasSubstr("N_CHAN column is scalar; proceeding anyway\n"));

    // The file says "kev", so this holds only if case is ignored.
    EXPECT_TRUE(rmf.energyUnitIsKeV);
    EXPECT_EQ(rmf.matrixHeader.hduclas2, "RSP_MATRIX");
    EXPECT_EQ(rmf.eboundsHeader.hduclas2, "EBOUNDS");
    // The file has no midpoints; these are computed from the bounds 1 to 2, 2 to 3 and 3 to 4.
    EXPECT_THAT(rmf.channelMid, ElementsAre(1.5, 2.5, 3.5));
}

TEST_F(RmfFile, RefusesGroupsBeyondItsChannels) {
    auto tables = foreignFile("PJ", "PE");
    // Two channels from channel 3 would need a channel 4, but there are three.
    tables[1].row({1, 2, 1, Values{3}, Values{2}, Values{7, 9}});
    writeFits(path_, tables);
    EXPECT_THAT([&] { read(path_, "RMF_LAYER0"); },
                ThrowsMessage<std::runtime_error>(HasSubstr("groups in row 1 of the matrix in")));
    tables = foreignFile("PJ", "PE");
    // The 41 groups are all empty and would fit the channels; only their number is too large. The
    // row already fails when the F_CHAN cell is read, hence the different message.
    tables[1].row({1, 2, 41, Values(41, 1), Values(41, 0), Values{}});
    writeFits(path_, tables);
    EXPECT_THAT([&] { read(path_, "RMF_LAYER0"); },
                ThrowsMessage<std::runtime_error>(HasSubstr("F_CHAN")));
}

TEST_F(RmfFile, CanBeWrittenFromACopy) {
    write();
    // The copy is declared outside the block because it has to outlive the source and its file.
    RMFData copy;
    {
        RMFData source;
        openRMFFile(&source, path_, "MATRIX");
        copyRMFData(&copy, &source);
        // Closing one copy must not close the file that the source still reads from.
        RMFData unused;
        copyRMFData(&unused, &source);
        closeRMFFile(&unused);
        Values row(5);
        readMatrixRow(&source, row.data(), 5, 0);  // the file is still open
        closeRMFFile(&source);
    }
    // The copy still points to the source's file, which is closed by now, and createRMFFile
    // refuses a structure that has a file.
    copy.file = nullptr;
    copy.writeMode = true;
    createRMFFile(&copy, folder_ / "copy.rmf");
    // No setter is called before this: the grids, channel ranges and header texts all come from
    // the copy.
    writeEboundsHDU(&copy);
    createMatrixHDU(&copy);
    writeMatrixRow(&copy, first_.data(), 5, 0, 2);
    writeMatrixRow(&copy, second_.data(), 5, 1, 1);
    closeRMFFile(&copy);
    // Both files got the same values and scales, so any difference would come from what the copy
    // carries.
    EXPECT_EQ(read(folder_ / "copy.rmf"), read(path_));
    for (const char* key : {"TELESCOP", "DETNAM", "CDES0001", "LO_THRES", "NUMELT", "TLMAX4"})
        EXPECT_EQ(readKey(folder_ / "copy.rmf", "MATRIX", key), readKey(path_, "MATRIX", key))
            << key;
}

TEST_F(RmfFile, RefusesCallsOutOfPlace) {
    write();
    // These stand for three states: never opened, open for reading, and created but without
    // energies or matrix columns.
    RMFData idle, reading, writing;
    openRMFFile(&reading, path_, "MATRIX");
    createRMFFile(&writing, folder_ / "other.rmf");
    Values row(5);
    double* values = row.data();
    // Each call must get past the checks that come before the one it aims at. That is why
    // writeMatrixRow gets n = 0 for the new file: it equals the number of channels there, so the
    // missing router is what fails.
    const struct {
        const char* message;
        std::function<void()> call;
    } cases[] = {
        {"creatermffile called with unallocated RMFData structure",
         [&] { vosket::createRMFFile(nullptr, "x"); }},
        {"createRMFFile called with RMFData structure that is already in use",
         [&] { createRMFFile(&reading, folder_ / "x"); }},
        {"openRMFFile called with RMFData structure already in use",
         [&] { openRMFFile(&reading, path_, "MATRIX"); }},
        {"setInputEnergies called for RMF file that is open for reading only",
         [&] { setInputEnergies(&reading, values, values, values, 5); }},
        {"The number of input energy bins is less than one",
         [&] { setInputEnergies(&writing, values, values, values, 0); }},
        {"writeMatrixRow called for RMF file that is open for reading only",
         [&] { writeMatrixRow(&reading, values, 5, 0, 1); }},
        {"writeMatrixRow called before createMatrixHDU",
         [&] { writeMatrixRow(&writing, values, 0, 0, 1); }},
        {"Number of elements for output energy mesh does not match expected value",
         [&] { readMatrixRow(&reading, values, 4, 0); }},
        {"Row index 2 is outside range 0 - 1", [&] { readMatrixRow(&reading, values, 5, 2); }},
        {"readMatrixRow called with unallocated RMFData structure",
         [&] { readMatrixRow(&idle, values, 5, 0); }},
        {"closeRMFFile called with unallocated RMFData structure",
         [&] { vosket::closeRMFFile(nullptr); }},
    };
    // The text of an error begins with the place where it arose, so only the part after the arrow
    // is compared.
    for (const auto& [message, call] : cases)
        EXPECT_THAT(call,
                    ThrowsMessage<std::runtime_error>(EndsWith(" -> " + std::string(message))));
    // Closing a structure that was never opened is no error, unlike closing a null pointer.
    closeRMFFile(&idle);
}
