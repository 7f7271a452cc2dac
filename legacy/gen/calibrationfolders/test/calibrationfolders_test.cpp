/*
 * Checks the folder functions with buffers whose lengths are chosen to just fit or just miss. The
 * tests set the environment variables themselves, and these stay set in the process afterwards.
 */
#include "calibrationfolders/calibrationfolders.h"

#include <gmock/gmock.h>

#include <cstdlib>

using std::string;

namespace {

using Result = std::pair<string, int>;

// The names are copies because gcfdir_ writes their usual forms back into them.
Result indexFolder(string telescope, string instrument, int room) {
    string folder(room, ' ');
    int used = 0, status = -1;
    gcfdir_(telescope.data(), instrument.data(), folder.data(), &used, &status,
            static_cast<int>(telescope.size()), static_cast<int>(instrument.size()), room);
    return {folder.substr(0, used), status};
}

// Returns the whole buffer, padding included. status starts at 0 because fmpfdr_ leaves it alone
// on success.
Result changedFolder(string folder) {
    int status = 0;
    fmpfdr_(folder.data(), &status, static_cast<int>(folder.size()));
    return {folder, status};
}

}  // namespace

TEST(CalibrationFolders, IndexOfAnInstrument) {
    setenv("QORVJVD", "/data/jvd", 1);
    setenv("GENINS", "/data/gen  ", 1);
    unsetenv("QORVZRP");
    EXPECT_EQ(indexFolder("QORVAN", "JVD-1", 20), Result("/data/jvd", 0));
    EXPECT_EQ(indexFolder("GENERIC", "INS ", 20), Result("/data/gen", 0));
    // /data/jvd has 9 characters, one more than the room.
    EXPECT_EQ(indexFolder("QORVAN", "JVD1", 8), Result("", 3));
    EXPECT_EQ(indexFolder("QORVAN", "ZRP", 20), Result("", 3));
    EXPECT_EQ(indexFolder("QORVAN", "XYZ", 20), Result("", 2));
    EXPECT_EQ(indexFolder("qorvan", "JVD1", 20), Result("", 1));
}

TEST(CalibrationFolders, ReferenceData) {
    int status = -1;
    // /opt/r/leap.fits takes 16 of the 17 characters, while /opt/refs/leap.fits would need 19.
    string path(17, '?');
    const auto fill = [&](const char* value) {
        setenv("ZEMP_DATA", value, 1);
        fgfcal_(path.data(), "leap.fits ", &status, 17, 10);
        return Result(path, status);
    };
    const string blank(17, ' ');
    EXPECT_EQ(fill("/opt/r"), Result("/opt/r/leap.fits ", 0));
    EXPECT_EQ(fill("/opt/r/"), Result("/opt/r/leap.fits ", 0));
    EXPECT_EQ(fill("/opt/refs"), Result(blank, 3));
    EXPECT_EQ(fill(" "), Result(blank, 1));
    setenv("ZEMP_DATA", "/opt/r", 1);
    // The value alone would fill the 6 characters, but the added slash makes it 7.
    fgrfdr_(path.data(), &status, 6);
    EXPECT_EQ(status, 3);
}

TEST(CalibrationFolders, BesideTheParameterFiles) {
    EXPECT_EQ(changedFolder("/a/pfiles/  "), Result("/a/refdata/ ", 0));
    // Without a slash at the end the result is the same, and its 11 characters fill the buffer
    // exactly.
    EXPECT_EQ(changedFolder("/a/pfiles  "), Result("/a/refdata/", 0));
    EXPECT_EQ(changedFolder("/a/pfiles "), Result("/a/pfiles ", 20));
    EXPECT_EQ(changedFolder("pfiles/   "), Result("pfiles/   ", 10));
}
