/*
 * Runs the file functions on real files in a scratch folder and compares what is left there. Each
 * test first calls startTool, which writes the parameter file and opens it, because the functions
 * may ask for the parameter clobber; openText and createFits then make a file and return the
 * status.
 */
#include "outputfiles/outputfiles.h"

#include <fitsio.h>
#include <gmock/gmock.h>
#include <sys/stat.h>

#include "libjyv/textunits.h"
#include "libvuq_2.9/ucl.h"
#include "testing/scratchfolder.h"

extern "C" void ftclos_(int* unit, int* status);

namespace {

/// A program whose parameter file may have the parameter clobber.
class OutputFiles : public testing::Test {
protected:
    // PFILES must name the folder before OpenDefaultPF looks for tool.par.
    OutputFiles() { setenv("PFILES", folder.path().c_str(), 1); }
    ~OutputFiles() override { CloseDefaultPF(); }

    void startTool(const std::string& parameters) {
        // With no parameters given, the file has only mode, so the question for clobber fails.
        writeText(folder / "tool.par", parameters + "mode,s,h,\"h\",,,\"\"\n");
        char name[] = "tool";
        char* arguments[] = {name, nullptr};
        OpenDefaultPF(1, arguments);
    }

    // name is a reference, so that a test sees what faopen_ wrote back into it.
    int openText(std::string& name, int mode) const {
        const int unit = 60, unused = 0;
        int status = 0;
        faopen_(&unit, name.data(), &mode, &unused, &status, static_cast<int>(name.size()));
        jyv::close(unit);
        return status;
    }

    int createFits(std::string name) const {
        int unit = 61, status = 0, closing = 0;
        ffinit_(&unit, name.data(), &status, static_cast<int>(name.size()));
        if (status) return status;
        // An image without axes gives the file a header and no data.
        fits_create_img(CUnit2FITS(unit), 8, 0, nullptr, &closing);
        ftclos_(&unit, &closing);
        return closing;
    }

    const ScratchFolder folder;
};

}  // namespace

TEST_F(OutputFiles, ReplaceOthersOnlyWhenAllowed) {
    startTool("");
    const std::string path = folder / "text";
    const int fresh = 2, old = 1;
    writeText(path, "old\n");
    std::string name = path, marked = "!" + path;
    testing::internal::CaptureStderr();
    EXPECT_EQ(openText(name, fresh), EEXIST);
    EXPECT_EQ(testing::internal::GetCapturedStderr(), "") << "tools needn't have the parameter";
    EXPECT_EQ(openText(marked, old), 0);
    // The name is one character shorter without its mark, and a blank fills the place.
    EXPECT_EQ(marked, path + " ");
    EXPECT_EQ(readText(path), "old\n");
    marked = "!" + path;
    EXPECT_EQ(openText(marked, fresh), 0);
    EXPECT_EQ(readText(path), "");
}

TEST_F(OutputFiles, OfTheFitsLibraryFollowTheSameRule) {
    startTool("");
    const std::string path = folder / (std::string(200, 'n') + ".fits");
    writeText(path, "old\n");
    EXPECT_EQ(createFits(path), FILE_NOT_CREATED);
    EXPECT_EQ(readText(path), "old\n");
    EXPECT_EQ(createFits("!" + path), 0);
    // One FITS block of 2880 bytes holds the header, and the four old bytes are gone.
    EXPECT_EQ(readText(path).size(), 2880);
}

TEST_F(OutputFiles, TheParameterAllowsAll) {
    startTool("clobber,b,h,yes,,,\"\"\n");
    const std::string path = folder / "new.fits";
    // The first path creates the file and the second replaces it.
    for (const std::string& name : {path, path, std::string("mem://"), "file://" + path})
        EXPECT_EQ(createFits(name), 0) << name;
}

TEST_F(OutputFiles, OnlyPlainFilesAreDeleted) {
    startTool("");
    const auto remove = [](const std::string& name) {
        int status = 0;
        clobber_(name.c_str(), &status, static_cast<int>(name.size()));
        return status;
    };
    mkdir((folder / "folder").c_str(), 0700);
    EXPECT_EQ(remove(folder / "missing"), 0);
    EXPECT_EQ(remove(folder / "folder"), 2);
    writeText(folder / "plain", "x");
    // Blanks at the end are padding and not part of the name.
    EXPECT_EQ(remove(folder / "plain  "), 0);
    struct stat found;
    EXPECT_EQ(stat((folder / "folder").c_str(), &found), 0);
    EXPECT_NE(stat((folder / "plain").c_str(), &found), 0);
}
