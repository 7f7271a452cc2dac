/*
 * Runs oldersample once for each way its work can end: normally, by an exception of its own, and
 * by a parameter error.
 */
#include <gmock/gmock.h>

#include <filesystem>

#include "testing/program.h"
#include "testing/scratchfolder.h"

using testing::HasSubstr;

TEST(OlderRun, EndsAsTheWorkDoes) {
    const ScratchFolder folder;
    writeText(folder / "oldersample.par",
              "title,s,h,\"A rather long title, cut\",,,\"\"\nnumber,r,h,0,,9,\"\"\n"
              "chatter,i,h,1,0,3,\"\"\nmode,s,h,\"ql\",,,\"\"\n");
    // An exit status keeps only the low eight bits, so -3034 arrives as 38, which is -3034 + 12 *
    // 256. The title is cut to 20 characters, which ends it at the comma.
    const struct {
        const char* number;
        int status;
        const char *out, *err;
    } cases[] = {
        {"number=3", 0, "A rather long title, is 3\n", ""},
        {"number=-3", 1, "att_fatal: code=1\n",
         "A rather long title, can't be negative\nError 1\nTask "},
        {"number=10", -3034 & 0xff, "att_fatal: code=-3034\n", "above the maximum of 9\n"},
    };
    for (const auto& [number, status, out, err] : cases) {
        const ProgramResult result = runProgram("../test/oldersample", folder.path(), {number});
        EXPECT_EQ(result.status, status) << number;
        EXPECT_THAT(result.out, HasSubstr(out));
        EXPECT_THAT(result.err, HasSubstr(err));
        // remove() is true only if the file was there, and it clears the folder for the next case.
        // With -3 the output was finished before the exception, yet it mustn't appear.
        EXPECT_EQ(std::filesystem::remove(folder / "sample.txt"), status == 0) << number;
    }
}
