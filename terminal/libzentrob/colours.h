#pragma once

#include <span>

namespace zentrob {

/// How colours follow from an image's pixels, as xpgsitf_ takes it.
enum Transfer { linear = 0, logarithmic = 1, squareRoot = 2, byLevels = 10 };

/// After how many of the table's values x comes, in the table's direction.
int placeIn(std::span<const float> table, float x);

struct Colouring {
    float lowest, highest;  ///< the values of the first and the last colour
    int first, last;
    int transfer;
    std::span<const float> levels = {};
    int null = 0;  ///< for pixels without a value, by levels

    int colourOf(float value) const;
};

/// The image colours begin here; those before are for lines and texts.
inline constexpr int firstImageColour = 16;

enum class Supply { enough, tooFewForImages, fewer };
struct LevelChoice {
    Supply supply;
    int levels;
};
/// How many of the wanted levels a device with so many colours can show.
LevelChoice chooseLevels(int colourCount, int wantedLevels);

}  // namespace zentrob
