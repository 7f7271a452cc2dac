#include <cpgplot.h>
#include <gmock/gmock.h>

#include <vector>

#include "../zentrob.h"
#include "plotdevices/plotdevices.h"
#include "testing/scratchfolder.h"

namespace {

/// What the drawing routines send to the device.
std::vector<std::vector<float>> calls;

}  // namespace

// In place of the device's own.
#pragma GCC visibility push(default)
void grexec_(const int*, const int*, float* values, int* valueCount, char*, int*, int) {
    calls.emplace_back(values, values + *valueCount);
}
// The font library keeps its tables until the end.
extern "C" const char* __lsan_default_suppressions() { return "leak:libfontconfig"; }
#pragma GCC visibility pop

TEST(Images, LieAtTheSamePlaceOnBothKindsOfDevice) {
    const ScratchFolder folder;
    const std::string device = folder / "image.png/png";
    ASSERT_GT(pgopen_(device.data(), static_cast<int>(device.size())), 0);
    // A turned image of 4 by 3 pixels, of which the first column is left out.
    const std::vector<float> image = {0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11};
    const float place[] = {300, 40, -30, 100, 30, 40}, lowest = 0, highest = 11;
    const int columns = 4, rows = 3, i1 = 2, i2 = 4, j1 = 1, j2 = 3, first = 16, last = 27;
    const int linear = 0;
    calls.clear();
    xgrimg1_(image.data(), &columns, &rows, &i1, &i2, &j1, &j2, &lowest, &highest, place, &first,
             &last, &linear);
    ASSERT_EQ(calls.size(), 3);
    const std::vector<float> start = calls[0], pixels = calls[1];
    EXPECT_THAT(pixels, testing::ElementsAre(9, 17, 18, 19, 21, 22, 23, 25, 26, 27));
    calls.clear();
    xgrimg2_(image.data(), &columns, &rows, &i1, &i2, &j1, &j2, &lowest, &highest, place, &first,
             &last, &linear);
    pgclos_();

    int count = 0, wrong = 0;
    for (const std::vector<float>& line : calls)
        for (std::size_t k = 2; k < line.size(); ++k, ++count) {
            const float x = line[0] + static_cast<float>(k - 2), y = line[1];
            const float i = start[7] * x + start[9] * y + start[11];
            const float j = start[8] * x + start[10] * y + start[12];
            const int at = 1 + static_cast<int>(j) * 3 + static_cast<int>(i);
            wrong += i < 0 || i >= 3 || j < 0 || j >= 3 || pixels[at] != line[k];
        }
    // 9 pixels of 50 by 50; those on their edges may go to either side.
    EXPECT_NEAR(count, 22500, 300);
    EXPECT_LE(wrong, 100);
}
