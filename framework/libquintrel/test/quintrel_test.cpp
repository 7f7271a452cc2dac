/*
 * Takes the parameter functions through one real parameter file: it reads each type, writes two
 * values, provokes a failure and looks at the saved file. The folder and the environment must be
 * ready before the file is opened, and the new values are looked for after it is closed.
 */
#include <cstdlib>
#include <gmock/gmock.h>

#include "libtessvar/readparam.h"
#include "testing/scratchfolder.h"
#include "ucl.h"

TEST(Quintrel, ReadsWritesAndExitsOnFailure) {
    const ScratchFolder folder;
    writeText(folder / "turn.par",
              "title,s,h,\"twelve chars\",,,\"\"\nangle,r,hl,1.5,,,\"\"\nsteps,i,hl,4,,,\"\"\n"
              "fast,b,h,yes,,,\"\"\n");
    setenv("PFILES", folder.path().c_str(), 1);
    setenv("ZOVTAQNOQUERY", "1", 1);
    char program[] = "turn";
    char* words[] = {program};
    OpenDefaultPF(1, words);

    // Old content must be fully replaced by the value.
    char title[20] = "old";
    read_string_param("title", title, sizeof title);
    EXPECT_STREQ(title, "twelve chars");
    read_string_param("title", title, 8);
    EXPECT_STREQ(title, "twelve") << "cut behind the blank, which goes too";
    EXPECT_EQ(read_double_param("angle"), 1.5);
    EXPECT_EQ(read_int_param("steps"), 4);
    EXPECT_EQ(read_boolean_param("fast"), 1);
    write_double_param("angle", 0.1);
    write_int_param("steps", 5);
    // Runs in a child process, as the call ends it; the test itself goes on with its parameters
    // still open.
    EXPECT_EXIT(read_int_param("absent"), testing::ExitedWithCode(20),
                "Couldn't read paramater absent status=20");
    CloseDefaultPF();
    EXPECT_THAT(readText(folder / "turn.par"),
                testing::HasSubstr("angle,r,hl,0.1,,,\"\"\nsteps,i,hl,5,"));
}
