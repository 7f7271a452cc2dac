/*
 * Checks arrangeRows on hand-made rows, without reading any file. The first test compares the
 * groups, layers and materials left in a Surface, and the second expects a std::runtime_error with
 * a fitting message for each faulty list of rows. Both go through arrange, which supplies the
 * weights of someElements.
 */
#include "surface.h"

#include <cmath>

#include <gmock/gmock.h>

using namespace vmqreftable;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::ThrowsMessage;

namespace {

// The index is the atomic number. Elements that aren't filled in here count as unknown to the
// tests, so a new material in the rows needs its symbol and weight here.
AtomicData someElements() {
    AtomicData atomic;
    atomic.m_symbol[6] = "C";
    atomic.m_weight[6] = 12;
    atomic.m_symbol[13] = "Al";
    atomic.m_weight[13] = 27;
    atomic.m_symbol[79] = "Au";
    atomic.m_weight[79] = 197;
    atomic.m_symbol[61] = "Pm";
    atomic.m_weight[61] = NAN;  // as a null is read
    return atomic;
}

// The file name only turns up in messages, which the cases below quote.
Surface arrange(const std::vector<SurfaceRow>& rows) {
    Surface surface;
    arrangeRows(rows, someElements(), "surface.fits", surface);
    return surface;
}

TEST(Surface, GroupsLayersAndCountsMaterials) {
    // A row holds group, layer, material, density, thickness and roughness. A negative layer
    // number marks a substrate, and its absolute value continues the count: 1, -2, -3.
    const Surface surface = arrange({{1, 1, "Au", 19.3, 100, 4},
                                     {1, -2, "Al", 2.7, 2e6, 5},
                                     {1, -3, "C", 2.2, 1e6, 0},
                                     {2, 1, "C", 2.1, 30, 4},
                                     {2, 2, "Au", 19.1, 100, 4},
                                     {2, -3, "Al", 2.6, 3e6, 5}});
    ASSERT_EQ(surface.m_groups.size(), 2u);
    EXPECT_EQ(surface.m_groups[0].m_numFilms, 1u);
    EXPECT_EQ(surface.m_groups[1].m_numFilms, 2u);
    // The first field is the index in m_materials, in order of first appearance: Au 0, Al 1, C 2.
    // Layers keep their own density, so carbon has 2.1 here but 2.2 as a material.
    EXPECT_THAT(surface.m_groups[1].m_layers,
                ElementsAre(testing::FieldsAre(2, 2.1, 30, 4), testing::FieldsAre(0, 19.1, 100, 4),
                            testing::FieldsAre(1, 2.6, 3e6, 5)));

    // Density and substrate thickness come from a material's first row: Al keeps 2.7 and 2e6
    // despite the later 2.6 and 3e6. C appears first as a substrate, so it doesn't start as a film
    // although group 2 has it as one.
    const struct {
        const char* name;
        double density;
        bool startsAsFilm;
        int films, substrates;
        double substrateThickness;
    } expected[] = {
        {"Au", 19.3, true, 2, 0, 0}, {"Al", 2.7, false, 0, 2, 2e6}, {"C", 2.2, false, 1, 1, 1e6}};
    ASSERT_EQ(surface.m_materials.size(), std::size(expected));
    for (size_t i = 0; i < std::size(expected); ++i) {
        const Material& material = surface.m_materials[i];
        EXPECT_EQ(material.m_name, expected[i].name);
        EXPECT_EQ(material.m_density, expected[i].density) << material.m_name;
        EXPECT_EQ(material.m_startsAsFilm, expected[i].startsAsFilm) << material.m_name;
        EXPECT_EQ(material.m_filmcount, expected[i].films) << material.m_name;
        EXPECT_EQ(material.m_substratecount, expected[i].substrates) << material.m_name;
        EXPECT_EQ(material.m_substratethickness, expected[i].substrateThickness) << material.m_name;
    }
}

TEST(Surface, RefusesIncompleteGroups) {
    const SurfaceRow film{1, 1, "Au", 19.3, 100, 4}, substrate{1, -2, "Al", 2.7, 1e6, 5};
    // Rows are counted from 1. A group without a substrate is noticed only when the next group
    // begins, yet the message names the group's last row.
    const struct {
        const char* problem;
        std::vector<SurfaceRow> rows;
    } cases[] = {
        {"surface.fits doesn't end in a substrate layer", {}},
        {"surface.fits doesn't end in a substrate layer", {film}},
        {"Row 1 of surface.fits ends a group that has no substrate layer",
         {film, {2, -1, "Al", 2.7, 1e6, 5}}},
        {"Row 1 of surface.fits has group 2 and layer 1 where group 1 and layer 1 are due",
         {{2, 1, "Au", 19.3, 100, 4}}},
        {"Row 3 of surface.fits has group 3 and layer -1 where group 2 and layer 1 are due",
         {film, substrate, {3, -1, "Al", 2.7, 1e6, 5}}},
        {"Row 2 of surface.fits has group 1 and layer 3 where group 1 and layer 2 are due",
         {film, {1, 3, "C", 2.2, 100, 4}}},
        {"Row 1 of surface.fits has group 1 and layer 0 where group 1 and layer 1 are due",
         {{1, 0, "Al", 2.7, 1e6, 5}}},
        {"Row 3 of surface.fits has a thin film below a substrate layer",
         {film, substrate, {1, 3, "Au", 19.3, 100, 4}}},
        {"Row 1 of surface.fits has a density, thickness or roughness that is missing",
         {{1, 1, "Au", NAN, 100, 4}}},
        {"The material 'C0' has no weight", {{1, -1, "C0", 2.7, 1e6, 5}}},
        {"The material '' has no weight", {{1, -1, "", 2.7, 1e6, 5}}},
        {"The material 'Pm' has no weight", {{1, -1, "Pm", 7.2, 1e6, 5}}},
    };
    for (const auto& [problem, rows] : cases)
        EXPECT_THAT([&] { arrange(rows); }, ThrowsMessage<std::runtime_error>(HasSubstr(problem)));
}

}  // namespace
