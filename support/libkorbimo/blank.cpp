/*
 * Picks the integer that marks null pixels, so that it collides with none of the stored values in
 * the given set. Candidates are tried in order of preference, and an empty result means that the
 * whole range is taken.
 */
#include "blank.h"

#include <algorithm>
#include <climits>
#include <cstdio>

std::optional<int> korbimo::chooseBlank(const PixelImage& image, const IntNode* used) {
    const auto isFree = [&](int value) { return !nodeHasValue(used, value); };
    if (image.blankSet && isFree(image.blank)) return image.blank;
    if (image.dataType == BYTE_IMG) {
        for (int value = UCHAR_MAX; value >= 0; --value)
            if (isFree(value)) return value;
        return {};
    }
    constexpr int intBits = CHAR_BIT * sizeof(int);
    if (image.dataType > intBits)
        std::fprintf(stderr,
                     "WARNING: This code assumes int has at least %d bytes"
                     "but on this machine, ints are %d bytes\n",
                     image.dataType / CHAR_BIT, intBits / CHAR_BIT);
    // For 16 bits this gives 32767 and -32768. Wider types than int are cut to int's range, and
    // 1LL keeps the shift by 31 from overflowing.
    const int highest = static_cast<int>((1LL << (std::min(image.dataType, intBits) - 1)) - 1);
    const int lowest = -highest - 1;
    for (const int value : {-1, lowest, highest})
        if (isFree(value)) return value;
    for (int value = lowest + 1; value < highest; ++value)
        if (isFree(value)) return value;
    return {};
}
