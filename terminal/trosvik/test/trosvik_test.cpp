/*
 * Runs trosvik on a parameter file in a scratch folder and checks the printed text, then that an
 * unknown program gives a failing status.
 */
#include "testing/tooltest.h"

TEST(Trosvik, ShowsAProgramsParameters) {
    const ScratchFolder folder;
    writeText(folder / "fold.par", "period,r,a,2.5,0,,\"Period in seconds\"\n");
    const ProgramResult result = runProgram("trosvik", folder.path(), {"fold"});
    EXPECT_EQ(result.status, 0) << result.err;
    EXPECT_EQ(result.out, "period           Period in seconds\n                 = 2.5\n");
    EXPECT_NE(runProgram("trosvik", folder.path(), {"nothing"}).status, 0);
}
