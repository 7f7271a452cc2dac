/*
 * Checks how load_saa_data turns a vertex table into polygons and which faults make it throw. Both
 * tests build a small table with writeOutline, save it in a scratch folder and load it into a
 * fresh vector of saaRegionCount regions. Faults are told apart by a piece of the exception's
 * text, which the cases spell out.
 */
#include <gmock/gmock.h>

#include <cmath>

#include "saa.h"
#include "testing/fitstable.h"
#include "testing/scratchfolder.h"

using testing::ElementsAre;
using testing::HasSubstr;

namespace {

using Place = std::vector<double>;
const Place absent{-1000, -1000};

/// A file in which only ZRP has an outline.
void writeOutline(const std::string& path, const std::vector<Place>& vertices, int count) {
    FitsTable table("SAA_VERTICES", {{"JVD1_SAA", "2D"},
                                     {"JVD2_SAA", "2D"},
                                     {"WKZ1_SAA", "2D"},
                                     {"WKZ2_SAA", "2D"},
                                     {"ZRP_SAA", "2D"},
                                     {"QMV_SAA", "2D"}});
    for (const char* key : {"JV1NVERT", "JV2NVERT", "WK1NVERT", "WK2NVERT", "QMVNVERT"})
        table.key(key, 0);
    // The count is given apart from the rows, so that a case can make the two disagree.
    table.key("ZRPNVERT", count);
    for (const Place& vertex : vertices)
        table.row({absent, absent, absent, absent, vertex, absent});
    writeFits(path, {table});
}

}  // namespace

TEST(SaaFile, GivesTheOutlines) {
    const ScratchFolder folder;
    const std::string path = folder / "saa.fits";
    writeOutline(path, {{90, -20}, absent, {10, -1000}, {-1000, 20}, {90, -20}}, 3);
    SAADataVec regions(saaRegionCount);
    load_saa_data(path, regions);
    // The row with both values at -1000 adds no point. A lone -1000 stands for the lower limit:
    // {10, -1000} becomes (10, -180) and {-1000, 20} becomes (-90, 20). The last row, equal to the
    // first, isn't in the result.
    EXPECT_THAT(regions[6].polygon.x, ElementsAre(90, 10, -90));
    EXPECT_THAT(regions[6].polygon.y, ElementsAre(-20, -180, 20));
    EXPECT_EQ(regions[7].polygon.npts, 0);
}

TEST(SaaFile, IsRefusedWithItsFault) {
    const ScratchFolder folder;
    const std::string path = folder / "saa.fits";
    const std::string outOfRange = "ZRP SAA coordinates out of range (lat,lon): (";
    // Five vertices fail at row 5 because the edge from (0,20) to (30,10) cuts the edge at 20 near
    // 13.3. With four, only the closing edge from (30,10) to (0,0) cuts it, near 6.7.
    const struct {
        std::vector<Place> vertices;
        int count;
        std::string message;
    } cases[] = {
        {{}, 0, "failed to open SAA file"},
        {{{1, 2}, {90.5, 0}}, 2, outOfRange + "90.5,0) (" + path + ": row 2)"},
        {{{0, 180.5}}, 1, outOfRange + "0,180.5)"},
        {{{NAN, 0}}, 1, outOfRange + "nan,0)"},
        {{{0, NAN}}, 1, outOfRange + "0,nan)"},
        {{{1, 2}, {3, 4}}, 3, "Invalid number of points for instrument for instrument ZRP"},
        {{{0, 0}, {20, 0}, {20, 20}, {0, 20}, {30, 10}}, 5, "ZRP SAA outline: "},
        {{{0, 0}, {20, 0}, {20, 20}, {0, 20}, {30, 10}}, 5, "saa.fits: row 5)"},
        {{{0, 0}, {20, 0}, {20, 20}, {30, 10}}, 4, "from its last vertex to the first crosses"},
    };
    for (const auto& [vertices, count, message] : cases) {
        writeOutline(path, vertices, count);
        SAADataVec regions(saaRegionCount);
        try {
            load_saa_data(path, regions);
            // Reached only when nothing was thrown; the failure is not fatal, so the remaining
            // cases still run.
            ADD_FAILURE() << message;
        } catch (const std::runtime_error& error) {
            EXPECT_THAT(error.what(), HasSubstr(message));
        }
    }
}
