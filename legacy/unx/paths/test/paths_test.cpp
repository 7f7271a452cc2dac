/*
 * Calls the path and unit functions the way a Fortran caller does: text is padded with blanks
 * instead of ending in a zero, and its length follows by value after the other arguments. The path
 * tests set PATHS_TEST in the process's environment and compare the buffer afterwards, padding
 * included where it matters. The unit tests open files in a scratch folder, and their order of
 * steps matters, because a number counts as taken only once a file is open under it.
 */
#include "paths/paths.h"

#include <fitsio.h>
#include <gmock/gmock.h>

#include "libjyv/messages.h"
#include "libjyv/textunits.h"
#include "testing/captured.h"
#include "testing/scratchfolder.h"

// The Fortran entry points of CFITSIO, which fitsio.h doesn't declare. Arguments go by address,
// except for the length of the name, which comes last and by value.
extern "C" void ftgiou_(int* unit, int* status);
extern "C" void ftinit_(int* unit, const char* name, int* blockSize, int* status, long length);
extern "C" void ftclos_(int* unit, int* status);

namespace {

struct Path {
    int status;
    std::string file;
};

// Returns the whole buffer of room characters with its blanks, so that tests can also see what was
// written behind the path.
Path pathName(const std::string& device, const std::string& folder, std::string file, int room) {
    int status = 0;
    file.resize(room, ' ');
    cpthnm_(device.c_str(), folder.c_str(), file.data(), &status, static_cast<int>(device.size()),
            static_cast<int>(folder.size()), room);
    return {status, file};
}

// The folder's length of 4 includes its blank, which must not show up in the path. The result
// loses its padding; a buffer of nothing but blanks would become an empty string, as npos + 1 is
// 0.
std::string markedPath(const std::string& disk, std::string file, int room) {
    file.resize(room, ' ');
    cptend_(disk.c_str(), "sub ", file.data(), static_cast<int>(disk.size()), 4, room);
    return std::string(file, 0, file.find_last_not_of(' ') + 1);
}

}  // namespace

TEST(Paths, StartWithTheDevice) {
    setenv("PATHS_TEST", "/data/one", 1);
    // The path has 24 characters and just fits.
    EXPECT_EQ(pathName("PATHS_TEST ", "sub/x ", "idx.fits", 24).file, "/data/one/sub/x/idx.fits");
    // Without a file there is no slash at the end: 13 characters, then two blanks of padding.
    EXPECT_EQ(pathName("PATHS_TEST", "sub", "", 15).file, "/data/one/sub  ");
    EXPECT_EQ(pathName("NO_SUCH", "sub", "f", 14).file, "/NO_SUCH/sub/f");
    testing::internal::CaptureStderr();
    // One character less than the path needs. The buffer keeps its 8 characters of name and 15
    // blanks.
    const Path cut = pathName("PATHS_TEST", "sub/x", "idx.fits", 23);
    EXPECT_EQ(cut.status, 1);
    EXPECT_EQ(cut.file, "idx.fits" + std::string(15, ' '));
    EXPECT_THAT(testing::internal::GetCapturedStderr(),
                testing::AllOf(testing::HasSubstr("  23 bytes allocated, need   24 bytes\n"),
                               testing::HasSubstr("/data/one/sub/x/idx.fits\n")));
}

TEST(Paths, MarkedDevicesAreFoundInAnyCase) {
    setenv("PATHS_TEST", "/data/one", 1);
    EXPECT_EQ(markedPath("$paths_test", "f", 40), "/data/one/sub/f");
    // Where no variable is found, the mark stays part of the folder's name.
    EXPECT_EQ(markedPath("$NO_SUCH", "f", 40), "/$NO_SUCH/sub/f");
    jyv::resetStatus();
    // The path needs 15 characters. The call ends its process, so it runs in a child process of
    // the test's own.
    EXPECT_EXIT(markedPath("$PATHS_TEST", "f", 14), testing::ExitedWithCode(1),
                "CPTEND error, not enough room to create filename.");
}

TEST(Paths, VariablesAreReadWholeOrNotAtAll) {
    const struct {
        const char *value, *expected;
        int length;
    } cases[] = {{"/one  ", "/one    ", 4},
                 {"", "        ", 0},
                 {"  ", "        ", 0},
                 {"/too/long", "        ", 0}};
    // Just the first 10 of the 19 characters are the variable's name; the rest must be ignored.
    const int nameLength = 10;
    for (const auto& [value, expected, length] : cases) {
        setenv("PATHS_TEST", value, 1);
        // Eight characters of room and a closing zero beyond it, which the function isn't told of
        // and which lets the result be compared as a C string.
        char found[9] = "????????";
        int foundLength = -1;
        const std::string errors = errorsOf(
            [&] { ctrlog_("PATHS_TEST_AND_MORE", &nameLength, found, &foundLength, 19, 8); });
        EXPECT_STREQ(found, expected) << value;
        EXPECT_EQ(foundLength, length) << value;
        // "/too/long" has 9 characters and is the one case that may print an error.
        EXPECT_EQ(errors.empty(), std::string(value).size() <= 8) << value;
    }
}

TEST(Units, HaveNoOpenFile) {
    const ScratchFolder folder;
    const std::string name = folder / "text";
    const int fresh = 2, old = 1, append = 4, unused = 0;
    const auto open = [&](int unit, int mode, int status = 0) {
        faopnw_(&unit, name.c_str(), &mode, &unused, &status, static_cast<int>(name.size()));
        return status;
    };
    int first = 0, second = 0;
    cbrunzel_(&first);
    EXPECT_EQ(open(first, old), ENOENT);
    // A status that isn't 0 on entry comes back as it was, and nothing is opened.
    EXPECT_EQ(open(first, fresh, 7), 7);
    EXPECT_FALSE(jyv::isOpen(first));
    ASSERT_EQ(open(first, fresh), 0);
    jyv::writeLine(first, "one");
    // Asked for after the first file was opened; before that, the same number could have come
    // back.
    cbrunzel_(&second);
    EXPECT_NE(second, first);
    testing::internal::CaptureStderr();
    cfrelun_(&first);
    EXPECT_THAT(testing::internal::GetCapturedStderr(), testing::HasSubstr(name));
    jyv::close(first);
    // Mode 4 keeps the line already there, so that the file ends up with both.
    ASSERT_EQ(open(second, append), 0);
    jyv::writeLine(second, "two");
    jyv::close(second);
    EXPECT_EQ(readText(name), "one\ntwo\n");
}

TEST(Units, OfOpenFitsFilesStayTheirs) {
    const ScratchFolder folder;
    const std::string name = folder / "new.fits";
    int unit = 0, status = 0, blockSize = 1;
    ftgiou_(&unit, &status);
    ftinit_(&unit, name.c_str(), &blockSize, &status, static_cast<long>(name.size()));
    ASSERT_EQ(status, 0);
    // Has to leave the number with its FITS file, which is still open.
    cfrelun_(&unit);
    ASSERT_NE(CUnit2FITS(unit), nullptr);
    fits_create_img(CUnit2FITS(unit), 8, 0, nullptr, &status);
    ftclos_(&unit, &status);
    EXPECT_EQ(status, 0);
    // With the file closed, the number does go back, and no file is found under it any more.
    cfrelun_(&unit);
    EXPECT_EQ(CUnit2FITS(unit), nullptr);
}
