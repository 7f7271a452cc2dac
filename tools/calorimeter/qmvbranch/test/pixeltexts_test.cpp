/*
 * Checks how the texts with one line per pixel are read, as a mask of 0 and 1 or as fractions that
 * are scaled to a sum of 1. Each test writes a text to a scratch folder and reads it back. Faulty
 * texts must fail with a message that says what or which line is wrong.
 */
#include <gmock/gmock.h>

#include <functional>

#include "pixelarray.h"
#include "testing/scratchfolder.h"

using namespace branchlib;
using testing::HasSubstr;
using testing::ThrowsMessage;

namespace {

/// A line for each pixel, but for one with a text of its own.
std::string pixelLines(const std::string& value, int special = -1, const std::string& line = "") {
    std::string text;
    // An empty line for the special pixel leaves it out of the text altogether.
    for (int pixel = 0; pixel < 36; ++pixel)
        text += pixel == special ? line : std::to_string(pixel) + "  " + value + "\n";
    return text;
}

}  // namespace

TEST(PixelTexts, GiveMaskAndFractions) {
    const ScratchFolder folder;
    const std::string file = folder / "pixels.txt";
    // Lines ahead of pixel 0's are skipped, even one that starts with a number, and so is text
    // after the value.
    writeText(file, "Pixel 0 is the first\n36 1\n" + pixelLines("0", 12, "12 1 off\n") + "\n");
    PixelNumbers mask;
    mask.fill(1);
    mask[12] = 0;
    EXPECT_EQ(readMask(file), mask);

    // Pixel 12 doesn't count, so the sum is 34 * 2 + 12 = 80 and pixel 7 gets 12 / 80 = 0.15.
    writeText(file, pixelLines("2.0", 7, "7 12 # bright\n"));
    const PixelValues fractions = readFractions(file);
    EXPECT_DOUBLE_EQ(fractions[7], 0.15);
    EXPECT_DOUBLE_EQ(fractions[35], 0.025);
    EXPECT_EQ(fractions[12], 0);
}

TEST(PixelTexts, MustBeComplete) {
    const ScratchFolder folder;
    const std::string file = folder / "pixels.txt";
    const std::function<void()> mask = [&] { readMask(file); },
                                fractions = [&] { readFractions(file); };
    const struct {
        // A reference, so the two functions above must outlive the cases.
        const std::function<void()>& read;
        std::string text;
        const char* message;
    } cases[] = {
        {mask, pixelLines("0", 7, "7 2\n"), "Error pixmask values can only be 0 or 1"},
        {mask, pixelLines("0", 1, ""), "Error incorrect pixel number in pixmask file"},
        {mask, pixelLines("0") + "36 0\n", "Error incorrect pixel number in pixmask file"},
        {mask, pixelLines("0", 35, ""), "Error not every pixel was assigned a mask value"},
        {mask, pixelLines("0", 4, "4\n"), "pixels.txt, line 5"},
        {mask, pixelLines("0", 0, "0 off\n"), "pixels.txt, line 1"},
        {fractions, pixelLines("1", 4, "4 nan\n"), "pixels.txt, line 5"},
        {fractions, pixelLines("1", 7, "7 -1\n"), "Error incorrect pixel number in pixfrac file"},
        {fractions, "", "Error not every pixel was assigned a fraction value"},
        {fractions, pixelLines("0", 12, "12 1\n"), "no pixel has a fraction above 0"},
    };
    for (const auto& [read, text, message] : cases) {
        writeText(file, text);
        EXPECT_THAT(read, ThrowsMessage<std::runtime_error>(HasSubstr(message))) << message;
    }
}
