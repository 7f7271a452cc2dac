#include <gmock/gmock.h>

#include <cmath>

#include "fitstable.h"
#include "qorfits.h"
#include "scratchfolder.h"

using testing::ElementsAre;

class Rows : public testing::Test {
protected:
    ScratchFolder folder;
    qorfits::FilePtr file = nullptr;

    void TearDown() override { qorfits::close(file); }
};

TEST_F(Rows, LoopChangesACopyInPlace) {
    writeFits(folder / "in.fits",
              {FitsTable("EVENTS", {{"TIME", "1D", "s"}, {"PHA", "1J", "", -999}})
                   .row({100.5, 12})
                   .row({101.5, null})
                   .row({102.5, 14})});
    qorfits::clone(folder / "in.fits", folder / "out.fits", &file, true);
    qorfits::move(file, "EVENTS");
    qorfits::insertColAfter(file, "PI", "1I", "TIME");
    qorfits::setTNull(file, "PI", -1);
    double time = 0;
    int pha = 0, pi = 0;
    char nullPha = 7, nullPi = 0;
    qorfits::Router router(file);
    router.connectScalar(qorfits::readOnly, "TIME", time);
    router.connectScalar(qorfits::readOnly, "PHA", pha, &nullPha);
    router.connectScalar(qorfits::writeOnly, "PI", pi, &nullPi);
    for (qorfits::firstRow(file); qorfits::readOK(file); qorfits::nextRow(file)) {
        qorfits::readRow(file);
        pi = 2 * pha + static_cast<int>(time);
        nullPi = nullPha;
        qorfits::writeRow(file);
    }
    qorfits::close(file);
    EXPECT_THAT(columnNames(folder / "out.fits", "EVENTS"), ElementsAre("TIME", "PI", "PHA"));
    EXPECT_THAT(readColumn(folder / "out.fits", "EVENTS", "PI"), ElementsAre(124, -1, 130));
    EXPECT_THAT(readColumn(folder / "out.fits", "EVENTS", "PHA"), ElementsAre(12, -999, 14));
}
