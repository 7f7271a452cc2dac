/*
 * Checks the standard keywords of a header: which are written, how they are copied, how a table is
 * completed, and how the name of the first output file follows from the telemetry file. The
 * fixture makes a table of two rows, opens it for writing and fills the keys with their defaults.
 * Tests change single values, call the function, close the file and read the keywords back by
 * path.
 */
#include <gmock/gmock.h>

#include "brekton.h"
#include "testing/fitstable.h"
#include "testing/scratchfolder.h"
#include "zandrok.h"

namespace {

/// A table whose header the test writes.
class StandardKeywords : public testing::Test {
protected:
    StandardKeywords() {
        int status = 0;
        writeFits(path(), {FitsTable("T", {{"TIME", "1D"}}).row({0}).row({0})});
        fits_open_file(&file_, (path() + "[T]").c_str(), READWRITE, &status);
        zhvSetDefaultKeywordValues(&keys_);
    }
    ~StandardKeywords() override { close(); }

    std::string path() const { return folder_ / "table.fits"; }
    void close() {
        int status = 0;
        if (file_) fits_close_file(file_, &status);
        // The null lets the destructor call this again after a test has already closed the file.
        file_ = nullptr;
    }
    std::optional<std::string> key(const char* name) const { return readKey(path(), "T", name); }

    const ScratchFolder folder_;
    fitsfile* file_ = nullptr;
    zhv_std_keys keys_;
};

}  // namespace

TEST_F(StandardKeywords, LeaveOutWhatSaysNothing) {
    // Without HDUCLAS1 the three class keywords are left out together. DATAMODE is skipped for its
    // default HOUSEKEEPING, ORIGIN for its null, and MTYPE1 is left to zhvWriteDMcoorKeys().
    // RA_OBJ does appear, but without a value.
    keys_.value[ZHV_HDUCLAS1].text = nullptr;
    EXPECT_EQ(zhvWriteStdKeys(file_, &keys_), 0);
    close();
    EXPECT_EQ(key("INSTRUME"), "ZHV");
    EXPECT_EQ(key("RA_OBJ"), "");
    for (const char* missing : {"DATAMODE", "HDUCLASS", "ORIGIN", "MTYPE1"})
        EXPECT_EQ(key(missing), std::nullopt) << missing;
    EXPECT_EQ(zhvWriteStdKeys(nullptr, &keys_), -1);
}

TEST_F(StandardKeywords, HoldAndCopyTextsOfAnyLength) {
    // These 94 characters don't fit on one card of 80, so both writing and copying have to carry
    // the text over several cards.
    const std::string longName = std::string(90, 'x') + ".rpt", copy = folder_ / "copy.fits";
    keys_.value[ZHV_TLM_FILE].text = longName.c_str();
    EXPECT_EQ(zhvWriteStdKeys(file_, &keys_), 0);
    writeFits(copy, {FitsTable("T", {{"TIME", "1D"}})});
    fitsfile* other = nullptr;
    int status = 0;
    fits_open_file(&other, (copy + "[T]").c_str(), READWRITE, &status);
    EXPECT_EQ(zhvCopyStdKeys(file_, other, &keys_), 0);
    fits_close_file(other, &status);
    close();
    EXPECT_EQ(key("TLM_FILE"), longName);
    EXPECT_EQ(readKey(copy, "T", "TLM_FILE"), longName);
}

TEST_F(StandardKeywords, CompleteATable) {
    // The mission's time counts from the start of 2000, so 86400 seconds lead to January 2nd. The
    // quarter second isn't in TIME-OBS, but it is in ONTIME: 86410 - 86400.25 = 9.75.
    keys_.value[ZHV_TSTART].real = 86400.25;
    keys_.value[ZHV_TSTOP].real = 86410;
    EXPECT_EQ(zhvFinalizeStdKeys(file_, &keys_, 1, "test"), 0);
    close();
    EXPECT_EQ(countRows(path(), "T"), 1);
    EXPECT_EQ(key("DATE-OBS"), "2000-01-02");
    EXPECT_EQ(key("TIME-OBS"), "00:00:00");
    EXPECT_EQ(std::stod(*key("ONTIME")), 9.75);
    int data = 0, whole = 0, status = 0;
    fits_open_file(&file_, (path() + "[T]").c_str(), READONLY, &status);
    fits_verify_chksum(file_, &data, &whole, &status);
    // CFITSIO gives 1 for a sum that is right, 0 for a missing one and -1 for a wrong one.
    EXPECT_EQ(data, 1);
    EXPECT_EQ(whole, 1);
}

TEST(FirstFile, TakesItsNameFromTheTelemetry) {
    zhv_std_keys keys;
    zhvSetDefaultKeywordValues(&keys);
    char name[80];
    zhvGetFFFname(&keys, name, sizeof name, ".fff");
    EXPECT_STREQ(name, "zj_zhv.fff");

    BnkIni(1000);
    BnkDef("NORV:RPT:IFILE_NAME:PTR", sizeof(char*));
    const struct {
        const char *telemetry, *name;
    } cases[] = {{"in/20050101_1234.rpt", "20050101_1230_zhv.fff"},
                 {"in/20050101_1234_a.rpt", "20050101_1234_a_zhv.fff"}};
    for (const auto& [telemetry, expected] : cases) {
        // The bank holds the pointer itself, not the characters, hence the address of telemetry
        // and the size of a pointer.
        BnkPut("NORV:RPT:IFILE_NAME:PTR", sizeof telemetry, &telemetry);
        zhvGetFFFname(&keys, name, sizeof name, ".fff");
        EXPECT_STREQ(name, expected);
    }
    char small[8];
    zhvGetFFFname(&keys, small, sizeof small, ".fff");
    // Eight bytes hold seven characters and the terminator; the rest of the name is cut off.
    EXPECT_STREQ(small, "2005010");
    BnkEnd();
}
