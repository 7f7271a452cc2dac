/*
 * Collects one header twice into the same lines, as if it were two, to check that a second call
 * appends and that a lack of room is noted.
 */
#include <fitsio.h>
#include <gmock/gmock.h>

#include <string>

#include "headers/headers.h"

TEST(History, IsCollectedFromSeveralHeaders) {
    fitsfile* file = nullptr;
    int status = 0;
    fits_create_file(&file, "mem://", &status);
    fits_create_img(file, 8, 0, nullptr, &status);
    for (const char* text : {"first", "second"}) fits_write_history(file, text, &status);
    fits_write_comment(file, "no history", &status);
    fits_write_history(file, "third", &status);
    const int unit = CFITS2Unit(file);
    const auto collect = [&](int maximum, int& count, std::string& lines) {
        fcrhky_(&unit, &maximum, &count, lines.data(), &status, 6);
        EXPECT_EQ(status, 0);
    };

    int count = 0;
    std::string lines(24, '?');
    collect(3, count, lines);
    EXPECT_EQ(count, 3);
    // "first" is padded to six characters, and the unused fourth line stays untouched.
    EXPECT_EQ(lines, "first secondthird ??????");
    // "first" takes the fourth line; then "second" finds no room, and the note, cut to six
    // characters, replaces it.
    collect(4, count, lines);
    EXPECT_EQ(count, 4);
    EXPECT_EQ(lines, "first secondthird   [...");
    fits_close_file(file, &status);
}
