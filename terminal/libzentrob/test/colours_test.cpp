/*
 * Runs placeIn, chooseLevels and colourOf over tables of cases; the text behind << tells which
 * case failed.
 */
#include <gmock/gmock.h>

#include <cmath>

#include "../colours.h"

using namespace zentrob;

// Holds the edges: a value equal to a rising entry hasn't passed it, so 3 in {1, 2, 3} gives 2,
// and an empty table gives 0.
TEST(Levels, PlaceOfAValue) {
    const struct {
        std::vector<float> table;
        float x;
        int place;
    } cases[] = {{{1, 2, 3}, 1, 0},    {{1, 2, 3}, 1.5F, 1}, {{1, 2, 3}, 3, 2}, {{1, 2, 3}, 4, 3},
                 {{3, 2, 1}, 2.5F, 1}, {{10}, 5, 0},         {{10}, 15, 1},     {{}, 5, 0}};
    for (const auto& [table, x, place] : cases) EXPECT_EQ(placeIn(table, x), place) << x;
}

// 239 levels need 240 colours behind the first 16, just the 256 there are; one more level is cut
// back.
TEST(Levels, AreAsManyAsTheDeviceHasColours) {
    const struct {
        int colours, wanted;
        Supply supply;
        int levels;
    } cases[] = {{256, 239, Supply::enough, 239},
                 {256, 240, Supply::fewer, 239},
                 {2, 100, Supply::tooFewForImages, 1}};
    for (const auto& [colours, wanted, supply, levels] : cases) {
        const LevelChoice choice = chooseLevels(colours, wanted);
        EXPECT_EQ(choice.supply, supply) << wanted;
        EXPECT_EQ(choice.levels, levels) << wanted;
    }
}

// From 16 to 116 a colour is 16 plus the share in percent: the square root of 0.25 gives 66. The
// logarithmic 0.01 gives ln(651) / 11.08 = 0.585, so 74. The unknown transfer 7 gives the first
// colour.
TEST(Colours, OfPixels) {
    const std::vector<float> levels = {10, 20, 30};
    const struct {
        int transfer;
        float lowest, highest, value;
        int colour;
    } cases[] = {
        {linear, 0, 100, 50, 66},      {linear, 100, 0, 25, 91},
        {linear, 0, 100, 1e9F, 116},   {linear, 0, 100, NAN, 16},
        {linear, 5, 5, 5, 16},         {logarithmic, 0, 100, 0, 16},
        {logarithmic, 0, 1, 1, 116},   {logarithmic, 0, 1, 0.01F, 74},
        {squareRoot, 0, 1, 0.25F, 66}, {byLevels, 0, 100, 5, 16},
        {byLevels, 0, 100, 15, 17},    {byLevels, 0, 100, 35, 19},
        {byLevels, 0, 100, NAN, 3},    {7, 0, 100, 50, 16},
    };
    for (const auto& [transfer, lowest, highest, value, colour] : cases)
        EXPECT_EQ(Colouring({lowest, highest, 16, 116, transfer, levels, 3}).colourOf(value),
                  colour)
            << transfer << " " << value;
}
