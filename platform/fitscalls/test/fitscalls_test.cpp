#include "fitscalls/fitscalls.h"

#include <gmock/gmock.h>

#include <cmath>
#include <filesystem>
#include <fstream>
#include <memory>

#include "testing/fitstable.h"
#include "testing/scratchfolder.h"

using testing::ElementsAre;
namespace fs = std::filesystem;

namespace {

struct Closer {
    void operator()(fitsfile* file) const {
        int status = 0;
        fits_close_file(file, &status);
    }
};
using OpenFile = std::unique_ptr<fitsfile, Closer>;

class FitsCalls : public testing::Test {
protected:
    const ScratchFolder folder;
    int status = 0;

    FitsCalls() { fs::current_path(folder.path()); }
    ~FitsCalls() { fs::current_path("/"); }

    OpenFile open(const std::string& name, int mode = READONLY) {
        fitsfile* file = nullptr;
        fitscalls::openNamed(name, mode, &file, &status);
        return OpenFile(status ? nullptr : file);
    }
    std::string extension(const OpenFile& file) {
        return fitscalls::readKey<std::string>(file.get(), "EXTNAME").value_or("");
    }
};

FitsTable goodTimes(double start) {
    return FitsTable("GTI", {{"START", "1D"}, {"STOP", "1D"}}).row({start, start + 1});
}

void pack(const std::string& path) { ASSERT_EQ(std::system(("gzip '" + path + "'").c_str()), 0); }

}  // namespace

TEST_F(FitsCalls, NamesMayHoldWhatSelectionsAreWrittenWith) {
    const struct {
        const char *file, *selection;
        bool isPacked = false;
    } cases[] = {
        {"plain/x.fits", ""},        {"~t/x.fits", ""},
        {"~t/x.fits", "[GTI]"},      {"run [1]/x.fits", ""},
        {"run [1]/x.fits", "[GTI]"}, {"run[1]/x.fits", "[GTI][START > 0]"},
        {"copy (1)/x.fits", "[1]"},  {"x(1).fits", ""},
        {"a+1.fits", "[GTI]"},       {"b[GTI].fits", "[GTI]"},
        {"run[2]/x.fits", "", true}, {"run[3]/x.fits", "[GTI]", true},
        {"run[4]/x.fits", "+1"},     {"run[5]/x.fits", "+1", true},
        {"y.fits ", "[GTI]"},
    };
    double start = 1;
    for (const auto& [file, selection, isPacked] : cases) {
        const std::string name = std::string(file) + selection;
        fs::create_directories(fs::absolute(file).parent_path());
        writeFits(file, {goodTimes(++start)});
        if (isPacked) pack(file);
        for (const int mode : {READONLY, READWRITE}) {
            if (isPacked && mode == READWRITE) continue;
            const OpenFile opened = open(name, mode);
            ASSERT_EQ(status, 0) << name;
            if (*selection == '\0') fits_movabs_hdu(opened.get(), 2, nullptr, &status);
            EXPECT_THAT(fitscalls::readColumn<double>(opened.get(), "START", 0, &status),
                        ElementsAre(start))
                << name;
        }
        EXPECT_TRUE(fitscalls::exists(name)) << name;
    }
}

TEST_F(FitsCalls, WhatIsNotThereIsAnError) {
    for (const char* name :
         {"~nosuchuser/x.fits", "~nosuchuser/x.fits[1]", "~", "run[1]/x.fits", "x"}) {
        status = 0;
        EXPECT_EQ(open(name), nullptr) << name;
        EXPECT_EQ(status, FILE_NOT_OPENED) << name;
        EXPECT_FALSE(fitscalls::exists(name)) << name;
    }
}

/// Also of a single letter, which the type holds, too.
TEST_F(FitsCalls, NamesMayBeginWithTheirType) {
    writeFits("f", {goodTimes(1)});
    EXPECT_EQ(extension(open("file://f[1]")), "GTI");
    const fitscalls::Name remote = fitscalls::split("http://host/x.fits[GTI]");
    EXPECT_EQ(remote.path, "http://host/x.fits");
    EXPECT_EQ(remote.selection, "[GTI]");
}

TEST_F(FitsCalls, AFileIsWrittenOnceHoweverOftenItIsOpen) {
    for (const std::string name : {"x.fits", "run[1]/x.fits", "~t/x(1).fits"}) {
        fs::create_directories(fs::absolute(name).parent_path());
        writeFits(name, {goodTimes(1)});
        const OpenFile whole = open(name, READWRITE), table = open(name + "[GTI]", READWRITE),
                       again = open(name + "[GTI]", READWRITE);
        fits_insert_rows(table.get(), 1, 5, &status);
        EXPECT_EQ(fitscalls::countRows(again.get(), &status), 6) << name;
        EXPECT_EQ(status, 0);
    }
}

TEST_F(FitsCalls, FilesWithBracketsStayApart) {
    fs::create_directories("run[1]");
    writeFits("run[1]/a.fits", {goodTimes(1)});
    writeFits("run[1]/b.fits", {goodTimes(2)});
    const OpenFile a = open("run[1]/a.fits[GTI]"), b = open("run[1]/b.fits[GTI]");
    EXPECT_THAT(fitscalls::readColumn<int>(a.get(), "START", 0, &status), ElementsAre(1));
    EXPECT_THAT(fitscalls::readColumn<int>(b.get(), "START", 0, &status), ElementsAre(2));
    char name[FLEN_FILENAME] = "";
    fits_file_name(b.get(), name, &status);
    EXPECT_STREQ(name, "run[1]/b.fits");
}

TEST_F(FitsCalls, CreatesFilesUnderTheirFullNames) {
    fs::create_directories("data (copy)");
    fs::create_directories("~t");
    for (const std::string path : {"x(1).fits", "data (copy)/b[1].fits", "~t/x.fits",
                                   "y(1).fits.gz", "data (copy)/z.fits.gz", " x.fits"}) {
        fitsfile* file = nullptr;
        fitscalls::createNamed(path, &file, &status);
        goodTimes(5).write(file);
        fits_close_file(file, &status);
        ASSERT_EQ(status, 0) << path;
        EXPECT_EQ(std::ifstream(path).get(), path.ends_with(".gz") ? 0x1f : 'S') << path;
        EXPECT_EQ(extension(open(path + "[1]")), "GTI") << path;

        EXPECT_EQ(fitscalls::createNamed(path, &file, &status), FILE_NOT_CREATED) << path;
        status = 0;
        fitscalls::createNamed("!" + path, &file, &status);
        goodTimes(6).write(file);
        fits_close_file(file, &status);
        EXPECT_EQ(status, 0) << path;
        status = 0;
    }
    const auto files = std::distance(fs::directory_iterator("."), {});
    EXPECT_EQ(files, 5) << "there are no others beside them";
}

TEST_F(FitsCalls, UnitNumbersTellOpenFiles) {
    writeFits("x(1).fits", {goodTimes(1)});
    EXPECT_EQ(fitscalls::openUnit(17, "x(1).fits", READONLY, &status), 0);
    EXPECT_EQ(fitscalls::openUnit(17, "x(1).fits", READONLY, &status), BAD_FILEPTR);
    status = 0;
    const OpenFile file(CUnit2FITS(17));
    EXPECT_EQ(fits_movabs_hdu(file.get(), 2, nullptr, &status), 0);
}

TEST_F(FitsCalls, FindsTheFirstHduWithDataWhateverItsName) {
    writeFits("inverse.gti", {goodTimes(1), FitsTable("LATER", {{"A", "1D"}})});
    writeFits("image.fits", {goodTimes(1), FitsTable::image("IMAGE", {{1, 2}})});
    fitsfile* file = nullptr;
    fitscalls::openData("inverse.gti", READONLY, &file, &status);
    EXPECT_EQ(extension(OpenFile(file)), "GTI");
    fitscalls::openData("inverse.gti[LATER]", READONLY, &file, &status);
    EXPECT_EQ(extension(OpenFile(file)), "LATER");
    fitscalls::openImage("image.fits", READONLY, &file, &status);
    EXPECT_EQ(extension(OpenFile(file)), "IMAGE");
    EXPECT_EQ(status, 0);
    EXPECT_EQ(fitscalls::openImage("image.fits[GTI]", READONLY, &file, &status), NOT_IMAGE);
}

TEST_F(FitsCalls, KeywordsAreReadWhole) {
    const std::string longText(150, 'x');
    writeFits("x.fits", {FitsTable("TIMES", {{"TIME", "1D"}})
                             .key("LONG", longText)
                             .key("EMPTY", "")
                             .key("MJDREFI", 56658)
                             .key("TIMEZERO", 1.5)});
    const OpenFile file = open("x.fits[TIMES]", READWRITE);
    fits_write_key_null(file.get(), "NOVALUE", nullptr, &status);
    EXPECT_FALSE(fitscalls::readKey<std::string>(file.get(), "NOVALUE"));
    EXPECT_EQ(fitscalls::readKey<std::string>(file.get(), "LONG"), longText);
    EXPECT_EQ(fitscalls::readKey<std::string>(file.get(), "EMPTY"), "");
    EXPECT_EQ(fitscalls::readKey<int>(file.get(), "MJDREFI"), 56658);
    EXPECT_EQ(fitscalls::readSplitKey(file.get(), "MJDREF"), 56658) << "the fraction is missing";
    EXPECT_EQ(fitscalls::readSplitKey(file.get(), "TIMEZERO"), 1.5);
    int reason = 0;
    EXPECT_FALSE(fitscalls::readSplitKey(file.get(), "TSTART", &reason));
    EXPECT_EQ(reason, KEY_NO_EXIST);
    EXPECT_FALSE(fitscalls::readKey<double>(file.get(), "LONG", &reason));
    EXPECT_NE(reason, 0);
}

TEST_F(FitsCalls, CellsComeByTheirFirstElements) {
    const std::vector<double> two{1, 2}, three{3, 4, 5};
    writeFits(
        "x.fits",
        {FitsTable("T", {{"NUMBER", "1J", "", -9}, {"PAIR", "2E"}, {"LIST", "1PJ"}, {"NAME", "5A"}})
             .row({7, two, three, "one"})
             .row({null, two, std::vector<double>{}, "two"})});
    const OpenFile file = open("x.fits[T]");
    EXPECT_THAT(fitscalls::readColumn<double>(file.get(), "number", 0, &status), ElementsAre(7, 0));
    EXPECT_THAT(fitscalls::readColumn<float>(file.get(), "PAIR", 0, &status), ElementsAre(1, 1));
    EXPECT_THAT(fitscalls::readColumn<int>(file.get(), "LIST", -1, &status), ElementsAre(3, -1));
    EXPECT_THAT(fitscalls::readColumn<std::string>(file.get(), "NAME", "", &status),
                ElementsAre("one", "two"));
    EXPECT_EQ(status, 0);
    fitscalls::readColumn<int>(file.get(), "OTHER", 0, &status);
    EXPECT_EQ(status, COL_NOT_FOUND);
}

TEST_F(FitsCalls, RowsThatTheFileHasNoRoomForAreRefused) {
    writeFits("x.fits", {goodTimes(1)});
    {
        const OpenFile file = open("x.fits[GTI]", READWRITE);
        EXPECT_EQ(fitscalls::countRows(file.get(), &status), 1);
        fits_insert_rows(file.get(), 1, 1000, &status);
        EXPECT_EQ(fitscalls::countRows(file.get(), &status), 1001) << "not written yet";
    }
    ASSERT_EQ(status, 0);
    constexpr int size = 2880 * 3;
    fs::resize_file("x.fits", size);
    for (const int mode : {READONLY, READWRITE}) {
        status = 0;
        const OpenFile file = open("x.fits[GTI]", mode);
        fitscalls::readColumn<double>(file.get(), "START", 0, &status);
        EXPECT_EQ(status, END_OF_FILE);
    }
    EXPECT_EQ(fs::file_size("x.fits"), size);
}
