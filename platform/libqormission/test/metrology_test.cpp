/*
 * Checks what is read for the metrology system: the definitions of cameras and imager, the stream
 * of laser spot positions and the time offsets of the local clock. Each test writes its own FITS
 * files and reads them through the library. The stream is also written back, and the copy is then
 * read independently to see what reached the file.
 */
#include <gmock/gmock.h>

#include <cmath>
#include <memory>
#include <sstream>

#include "metrologyteldef.h"
#include "testdata/cameradefinition.h"
#include "testdata/definition.h"
#include "testing/fitstable.h"
#include "testing/scratchfolder.h"
#include "vonkio.h"
#include "vonkstoffset.h"

using testing::ElementsAre;
using testing::HasSubstr;
using testing::ThrowsMessage;

TEST(MetrologyTelDef, IsReadFromThePrimaryHeader) {
    const ScratchFolder folder;
    const FitsTable details("DETAILS", {{"ROW", "1J"}});
    writeFits(folder / "camera.fits",
              {cameraDefinition(2).key("X_SIGN", -1).key("ROT_ANGL", -90.0).key("Y_CEN", 511.0),
               details});
    // The name selects DETAILS, which has none of these keywords; the values must come from the
    // primary header all the same.
    const qormission::teldef::VONKTelDef camera(folder / "camera.fits[1]", 2);
    EXPECT_EQ(camera.instrument, "VONK2");
    EXPECT_EQ(camera.unit, 2);
    EXPECT_THAT((std::vector{camera.x_pos, camera.y_pos, camera.z_pos, camera.rot_angle,
                             camera.pix_size, camera.x_cen, camera.y_cen}),
                ElementsAre(-600, 100, 10000, -90, 0.001, 0, 511));
    EXPECT_THAT((std::vector{camera.x_sign, camera.y_sign}), ElementsAre(-1, 1));
    std::ostringstream text;
    text << camera;
    EXPECT_THAT(text.str(), HasSubstr("  pix_size: 0.001\n"));

    writeFits(folder / "imager.fits", imagerDefinition(1));
    const qormission::teldef::JVDTelDef imager(folder / "imager.fits", 1);
    EXPECT_THAT((std::vector{imager.x_pos, imager.y_pos, imager.z_pos, imager.rot_angle,
                             imager.x_size, imager.y_size}),
                ElementsAre(500, 300, 11000, 22.5, 32, 32));

    // The imager's header lacks the camera's keywords, so reading it as a camera must fail and
    // name the missing one rather than go on with a default.
    EXPECT_THAT([&] { qormission::teldef::VONKTelDef(folder / "imager.fits", 1); },
                ThrowsMessage<std::runtime_error>(HasSubstr("X_SIGN")));
}

TEST(VonkStream, RowsAreWrittenAndReadThroughOneRecord) {
    const ScratchFolder folder;
    const std::string path = folder / "stream.fits";
    // The two raw columns have different null values, 32767 and -1, and both are null in the row,
    // as is TIME. This shows whether nulls are recognised by each column's own value.
    writeFits(path, {FitsTable("VONK_DATA", {{"TIME", "1D"},
                                             {"X_RAW", "1I", "", 32767},
                                             {"Y_RAW", "1I", "", -1},
                                             {"X", "1E"},
                                             {"Y", "1E"},
                                             {"QUALITY", "1I"},
                                             {"PROC_STATUS", "32X"}})
                         .row({null, null, null, 1.5, 2.5, 3, std::vector<double>(32)})});
    qorfits::FilePtr file = nullptr;
    qorfits::clone(path, folder / "copy.fits", &file, false);
    qorfits::move(file, "VONK_DATA");
    // Declared outside the block, because the router refers to its members and must go first. The
    // block's end also deletes the router before the file is closed.
    qormission::vonkio::UnitDataRow row;
    {
        const std::unique_ptr<qorfits::Router> binding(
            row.connectColumns(file, qorfits::readWrite));
        qorfits::readRow(file);
        EXPECT_TRUE(std::isnan(row.TIME));
        // Both nulls arrive as noPosition, also the one that the file stores as -1.
        EXPECT_THAT((std::vector{row.X_RAW, row.Y_RAW}),
                    testing::Each(qormission::vonkio::noPosition));
        EXPECT_THAT((std::vector{row.X, row.Y}), ElementsAre(1.5, 2.5));
        EXPECT_EQ(row.QUALITY, 3);
        // Only these three members change; the rest goes back as it was read. Bit 31 is the last
        // of PROC_STATUS, so an array or a column cut short would show.
        row.TIME = 100;
        row.X_RAW = -12;
        row.PROC_STATUS[31] = 1;
        qorfits::writeRow(file);
    }
    qorfits::close(file);
    EXPECT_THAT(readColumn(folder / "copy.fits", "VONK_DATA", "X_RAW"), ElementsAre(-12));
    // The member still held noPosition, 32767, but the file must get the column's own null value
    // back.
    EXPECT_THAT(readColumn(folder / "copy.fits", "VONK_DATA", "Y_RAW"), ElementsAre(-1));
    EXPECT_EQ(readColumn(folder / "copy.fits", "VONK_DATA", "PROC_STATUS").back(), 1);
}

TEST(VonkOffsets, BelongToTheCountsOfTheLocalClock) {
    const ScratchFolder folder;
    const std::string path = folder / "offsets.fits";
    writeFits(path, {FitsTable("TIME_OFFSET", {{"LOCAL_TIME", "1J"}, {"OFFSET", "1D", "s"}})
                         .key("PERIOD", 1.5)
                         .row({0, 0.25})
                         .row({13, 0.5})});
    qormission::vonkstoffset::Offsets offsets;
    qormission::vonkstoffset::load(path, offsets);
    EXPECT_EQ(qormission::vonkstoffset::get_period(offsets), 1.5);
    EXPECT_EQ(qormission::vonkstoffset::get_offset(offsets, 13), 0.5);
    // Count 12 lies between the rows of 0 and 13, yet nothing is interpolated and no neighbour is
    // taken: only a count that the file lists has an offset.
    EXPECT_TRUE(std::isnan(qormission::vonkstoffset::get_offset(offsets, 12)));
}
