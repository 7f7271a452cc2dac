/*
 * Checks typed parameter access against a real parameter file, and where a failed read leads. Each
 * test gets a fresh turn.par in its own folder, which PFILES names before QMBInit opens it.
 * Failures are tried without a saved point, where the process ends, and inside runTask, where
 * control comes back with the code.
 */
#include "tessvar.h"

#include <cstdlib>
#include <gmock/gmock.h>

#include "qmb.h"
#include "testing/scratchfolder.h"
#include "zwio.h"

using testing::HasSubstr;
using testing::internal::CaptureStdout;
using testing::internal::GetCapturedStdout;

namespace {

class Tessvar : public testing::Test {
protected:
    Tessvar() {
        writeText(folder / "turn.par",
                  "title,s,h,\"twelve chars\",,,\"\"\nangle,r,hl,1.5,,,\"\"\nsteps,i,hl,4,,,\"\"\n"
                  "fast,b,h,yes,,,\"\"\nmode,s,h,\"ql\",,,\"\"\n");
        setenv("PFILES", folder.path().c_str(), 1);
        setenv("ZOVTAQNOQUERY", "1", 1);
        char program[] = "turn";
        char* words[] = {program};
        if (QMBInit(1, words) != 0) throw std::runtime_error("no parameter file");
        zovtaq_chatpar = 1;
    }
    const ScratchFolder folder;
};

/// A task as tools have them; status 0 when it comes to its end.
int runTask(const char* parameter) {
    // The first pass gets 0 and goes on; a failed read comes back here with its code, such as
    // -3019, which becomes the result.
    if (const int status = setjmp(*att_fatal_jump_buffer())) return status;
    read_int_param(parameter);
    return 0;
}

}  // namespace

TEST_F(Tessvar, ReadsAndWritesEachType) {
    EXPECT_EQ(read_double_param("angle"), 1.5);
    EXPECT_EQ(read_int_param("steps"), 4);
    EXPECT_EQ(read_boolean_param("fast"), 1);
    write_double_param("angle", 0.1);
    write_int_param("steps", 5);
    QMBClose(0);
    EXPECT_THAT(readText(folder / "turn.par"), HasSubstr("angle,r,hl,0.1,,,\"\"\nsteps,i,hl,5,"));
}

TEST_F(Tessvar, CutsATextThatIsTooLongAndSaysSo) {
    char title[13] = "";
    CaptureStdout();
    read_string_param("title", title, 13);
    EXPECT_STREQ(title, "twelve chars");
    // The size counts the terminating zero: 13 just holds the twelve characters, 10 leaves nine of
    // them.
    read_string_param("title", title, 10);
    EXPECT_STREQ(title, "twelve ch");
    EXPECT_EQ(GetCapturedStdout(), "Warning truncated title to 'twelve ch'\n");
}

TEST_F(Tessvar, AFailureReturnsToTheSavedPoint) {
    EXPECT_EXIT(read_int_param("absent"), testing::ExitedWithCode(-3019 & 0xff), "")
        << "no point is saved yet";
    // The lowest byte of 256 is 0, which would look like success, so 1 is expected.
    EXPECT_EXIT(att_fatal(256), testing::ExitedWithCode(1), "");
    CaptureStdout();
    EXPECT_EQ(runTask("steps"), 0);
    EXPECT_EQ(runTask("absent"), -3019);
    EXPECT_EQ(GetCapturedStdout(),
              "Couldn't read parameter absent status=-3019\natt_fatal: code=-3019\n");
}
