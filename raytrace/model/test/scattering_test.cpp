/*
 * Checks how model::readScatteringFile() turns the tables of a FITS file into a Scattering.
 * segmentTable() makes one table extension out of profiles, and read() writes such tables to a
 * scratch folder and reads them back. The first test looks at what is stored for an extension,
 * column, energy and incident angle, the second at the error message for each spoilt table. A
 * TestProfile with nothing but a name is accepted, so a test sets only what it is about.
 */
#include "scattering.h"

#include <gmock/gmock.h>

#include <cmath>

#include "testing/fitstable.h"
#include "testing/scratchfolder.h"

using model::Scattering;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::ThrowsMessage;

namespace {

/// A profile column with 5 scattering and 2 incident angles, and what its cells hold.
struct TestProfile {
    std::string name;
    std::vector<double> cell{-1, 2, 4, 0, -1, -1, -1, -1, -1, -1};
    double scatteringStep = 0.5, incidentStart = 0.1;
    std::string shape = "(5,2)";
};

// Column 1 holds the energies, so the profile at index i is column i + 2 and its axis keywords end
// in that number: the first profile has TDIM2 and 1CDLT2. Both rows, for the energies 1 and 2, get
// the same cells.
FitsTable segmentTable(const std::vector<TestProfile>& profiles,
                       const std::string& firstColumn = "ENERGY", bool hasRows = true) {
    std::vector<Column> columns{{firstColumn, "1D", "keV"}};
    for (const TestProfile& profile : profiles) columns.push_back({profile.name, "10D"});
    FitsTable table("SCATTERING", columns);
    table.key("TELESCOP", std::string("QORVAN")).key("INSTRUME", std::string("XRT1"));
    std::vector<Cell> first{1}, second{2};
    for (size_t i = 0; i < profiles.size(); ++i) {
        const std::string number = std::to_string(i + 2);
        table.key("TDIM" + number, profiles[i].shape)
            .key("1CRVL" + number, -1.0)
            .key("1CDLT" + number, profiles[i].scatteringStep)
            .key("2CRVL" + number, profiles[i].incidentStart)
            .key("2CDLT" + number, 0.1);
        first.push_back(profiles[i].cell);
        second.push_back(profiles[i].cell);
    }
    return hasRows ? table.row(first).row(second) : table;
}

// The default telescope is in lower case while the table's TELESCOP is QORVAN, so each successful
// read also shows that case doesn't matter.
Scattering read(const std::vector<FitsTable>& tables, const std::string& telescope = "qorvan") {
    const ScratchFolder folder;
    writeFits(folder / "scatter.fits", tables);
    model::Param param;
    // As a calibration database names it.
    param.m_scatterfile = folder / "scatter.fits[1]";
    param.m_telescop = telescope;
    param.m_instrume = "XRT1";
    Scattering scattering;
    model::readScatteringFile(param, scattering);
    return scattering;
}

}  // namespace

TEST(ScatteringFile, HasATableForEachSegment) {
    TestProfile front{"FRONT_A"};
    // A third axis of length 1 leaves the layout of 5 by 2 as it is and must be accepted.
    front.shape = "(5,2,1)";
    const Scattering scattering =
        read({segmentTable({front, {"Back"}}),
              segmentTable({{"FRONT_B", {-1, 0, 2, 0, -1, -1, 2, NAN, 2, -1}}, {"BACK"}})});
    EXPECT_THAT(scattering.m_energies, ElementsAre(1, 2));
    EXPECT_THAT(scattering.m_columnNames,
                ElementsAre(ElementsAre("FRONT_A", "Back"), ElementsAre("FRONT_B", "BACK")));
    // This is column FRONT_B of the second extension. Each cell of 2 adds 2 * 0.5 = 1 to the
    // running sum, so the second incident angle has 0, 1, 1, 2 and then 0 again in the padding.
    const model::ScatteringProfile& profile = scattering.m_profiles.at(1).at(0);
    EXPECT_EQ(profile.m_scatteringAngles.m_first, -1);
    EXPECT_EQ(profile.m_incidentAngles.m_delta, 0.1);
    // Entries run over the two incident angles within each energy. Counting from 0, the cells -1,
    // 0, 2, 0, -1 have their only probability at 2, while -1, 2, NAN, 2, -1 have theirs from 1 to
    // 3.
    EXPECT_THAT(profile.m_firstNonZeroScatProb, ElementsAre(2, 1, 2, 1));
    EXPECT_THAT(profile.m_lastNonZeroScatProb, ElementsAre(2, 3, 2, 3));
    // The sum goes on through a bin without probability.
    EXPECT_THAT(std::vector<double>(profile.m_cumScatProb.end() - 10, profile.m_cumScatProb.end()),
                ElementsAre(0, 0, 1, 0, 0, 0, 1, 1, 2, 0));
}

TEST(ScatteringFile, MustBeLaidOutRightly) {
    const TestProfile front{"FRONT"}, back{"BACK"}, pcol{"PCOL"};
    const TestProfile coarseBack{"BACK", back.cell, 0.6}, laterFront{"OTHER", front.cell, 0.5, 0.2};
    // Cells left out are filled with -1, so a run of five sets the first incident angle and leaves
    // the second as padding alone. The column follows FRONT and is therefore column 3 in the
    // messages.
    const auto cellError = [&](std::vector<double> run) {
        run.resize(10, -1);
        return std::vector<FitsTable>{segmentTable({front, {"BAD", run}})};
    };
    const struct {
        std::vector<FitsTable> tables;
        const char* message;
    } cases[] = {
        {{segmentTable({front}, "PHOTONS")}, "while getting energy column number in file"},
        {{segmentTable({front}, "ENERGY", false)}, "There are no rows in"},
        {{segmentTable({front, back}), segmentTable({front, pcol})},
         "A column for the back of the foils must be in each extension if it is in any extension."},
        {{segmentTable({front, back}), segmentTable({front, coarseBack})},
         "All back-side scattering angle delta values, in keyword 1CDLTnn, must match."},
        {{segmentTable({front, laterFront})},
         "All front-side incident angle start values, in keyword 2CRVLnn, must match."},
        {cellError({2, 4, 0, -1, -1}),
         "  Extension 2, column 3 does not have any '-1' values to pad before the angle bins for "
         "incident angle bin 1"},
        {cellError({-1, -1, -1, -1, -1, -1, -1, -1, 2, 4}),
         "Extension 2, column 3 does not have any '0' then '-1' values to pad after the angle bins "
         "for incident angle bin 2"},
        {cellError({-1, 0, 0, 0, -1}), "Incorrect scattering file format (too many zeros)"},
        {cellError({-1, 2, INFINITY, 2, -1}), "Column 3 has an infinite probability."},
        {{segmentTable({{"FRONT", front.cell, 0.5, 0.1, "(10)"}})},
         "Column 2 needs an axis of scattering angles and one of incident angles."},
    };
    for (const auto& [tables, message] : cases)
        EXPECT_THAT([&tables = tables] { read(tables); },
                    ThrowsMessage<std::runtime_error>(HasSubstr(message)));
    EXPECT_THAT([&] { read({segmentTable({front})}, "OTHER"); },
                ThrowsMessage<std::runtime_error>(
                    HasSubstr("TELESCOP keyword in scattering file (QORVAN, in file ")));
}
