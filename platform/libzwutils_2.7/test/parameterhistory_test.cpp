/*
 * Starts a tool's parameter interface by hand, stamps its parameters into one extension of a
 * two-table file and reads the HISTORY of both tables back.
 */
#include <cstdlib>
#include <gmock/gmock.h>

#include "testing/fitstable.h"
#include "testing/scratchfolder.h"
#include "vuq.h"
#include "zwutils.h"

using testing::ElementsAre;
using testing::IsEmpty;
using testing::StartsWith;

TEST(ParameterHistory, GoesIntoTheHduThatIsNamed) {
    const ScratchFolder folder;
    writeText(folder / "fold.par", "period,r,a,4,0.1,10,\"Period\"\nmode,s,h,\"ql\",,,\"\"\n");
    // Both variables have to be set before vuq_trad_init, which finds fold.par through PFILES.
    setenv("PFILES", folder.path().c_str(), 1);
    setenv("ZOVTAQNOQUERY", "1", 1);
    char program[] = "fold", argument[] = "period=2.5";
    char* arguments[] = {program, argument};
    ASSERT_EQ(vuq_trad_init(2, arguments), 0);
    set_toolname("fold");
    set_toolversion("1.0");
    ZWpar_note("period", "taken from row %d", 7);

    const std::string path = folder / "out.fits";
    writeFits(path, {FitsTable("ONE", {{"X", "1J"}}), FitsTable("TWO", {{"X", "1J"}})});
    fitsfile* file = nullptr;
    int status = 0, hdu = 0;
    fits_open_file(&file, path.c_str(), READWRITE, &status);
    fits_movabs_hdu(file, 2, nullptr, &status);
    // HDU 1 is the primary, so the file now stands at ONE. A stamp that ignored the setting would
    // land there and break the IsEmpty check below.
    set_history(0);
    EXPECT_EQ(ZWpar_stamp(file, 0, &status), 0);
    set_history(1);
    EXPECT_EQ(ZWpar_stamp(file, 3, &status), 0);
    // Stamping HDU 3 has to leave the caller's position at 2.
    EXPECT_EQ(fits_get_hdu_num(file, &hdu), 2);
    fits_close_file(file, &status);

    EXPECT_THAT(readHistory(path, "ONE"), IsEmpty());
    EXPECT_THAT(readHistory(path, "TWO"),
                ElementsAre(StartsWith("Parameters of fold_1.0 at 20"), "  period = 2.5",
                            "  mode = ql", "  period: taken from row 7"));
    vuq_trad_close(0);
}
