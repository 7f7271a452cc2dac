/*
 * Checks numeric, date, file, keyword and byte helpers through their Fortran-style entry points,
 * where numbers are mostly passed by pointer and string lengths come last. The sensitivity tables
 * are synthetic, with values that tell which cell was read, so a wrong index or weight shows up as
 * a different number. Functions that return text take the result's buffer and length first, and
 * textOf adapts them to plain strings. The file and keyword tests work in scratch folders of their
 * own.
 */
#include <gmock/gmock.h>

#include <algorithm>
#include <cmath>
#include <filesystem>

#include "kostrav.h"
#include "testing/fitstable.h"
#include "testing/fitsunit.h"
#include "testing/scratchfolder.h"

using testing::Each;
using testing::ElementsAre;
using testing::FloatNear;

namespace {

TEST(TypeModes, AreFoldedWithTheAzimuth) {
    // The folded angle is the distance to the nearest multiple of 90 degrees: 60 gives 90 - 60 =
    // 30, 100 gives 10 and 350 gives 360 - 350 = 10. Folding can change the code too, as 4 becomes
    // 3 at 100 degrees.
    const struct {
        float phi;
        int code;
        float foldedPhi;
        int foldedCode;
    } cases[] = {{20, 4, 20, 4}, {60, 2, 30, 2}, {100, 4, 10, 3}, {350, 1, 10, 1}, {380, 4, 20, 4}};
    for (const auto& [phi, code, foldedPhi, foldedCode] : cases) {
        const float theta = 10;
        float thetaOut = 0, phiOut = 0;
        int codeOut = 0;
        map_(&theta, &phi, &code, &thetaOut, &phiOut, &codeOut);
        EXPECT_FLOAT_EQ(phiOut, foldedPhi) << phi;
        EXPECT_EQ(codeOut, foldedCode) << phi;
    }
}

/// A table that rises with inclination and azimuth.
float sensitivity(int caltbl, int code, float theta, float phi) {
    // Tables numbered above 4 have 16 azimuths instead of 3. The mode runs fastest in memory, then
    // the inclination, then the azimuth.
    const int azimuths = caltbl > 4 ? 16 : 3, count = 1;
    std::vector<float> table(74 * 9 * azimuths);
    for (int azimuth = 0; azimuth < azimuths; ++azimuth)
        for (int inclination = 0; inclination < 9; ++inclination)
            for (int mode = 0; mode < 74; ++mode)
                table[mode + 74 * (inclination + 9 * azimuth)] =
                    static_cast<float>(100 * inclination + azimuth + (mode == 73 ? 1000 : 0));
    // No case expects -1, so a call that leaves the value alone is noticed.
    float value = -1;
    senstv3_(&count, &code, &theta, &phi, table.data(), &value, &caltbl);
    return value;
}

TEST(Sensitivity, IsInterpolatedBetweenDirections) {
    // Planes lie 5 degrees apart in theta and 22.5 in phi, so 12.5 and 33.75 are places 2.5 and
    // 1.5, which gives 250 + 1.5. An azimuth of 348.75 is halfway between planes 15 and 0, hence
    // 7.5. Far out, the last plane's 800 isn't exceeded but reduced, to 440 and 80. An extra 1000
    // shows that the last row of modes was read.
    const struct {
        const char* what;
        int caltbl, code;
        float theta, phi, value;
    } cases[] = {
        {"on a plane", 0, 1 + 1, 5, 22.5f, 101},
        {"between planes", 0, 2, 12.5f, 33.75f, 251.5f},
        {"far out", 0, 2, 50, 0, 440},
        {"farther out", 0, 2, 70, 0, 80},
        {"behind the last azimuth", 5, 2, 0, 348.75f, 1007.5f},
        {"of a later calibration", 15, 87, 0, 0, 1000},
        {"of a mode that it lacks", 15, 40, 0, 0, NAN},
        {"of a mode that none has", 0, 80, 0, 0, NAN},
    };
    // NaN differs even from itself, so a plain comparison would fail for the modes without a
    // value.
    for (const auto& [what, caltbl, code, theta, phi, value] : cases)
        EXPECT_THAT(sensitivity(caltbl, code, theta, phi),
                    testing::NanSensitiveFloatNear(value, 1e-3f))
            << what;
}

TEST(Sensitivity, IsSmoothedOverAzimuth) {
    const int count = 1, modes = 2, inclinations = 3;
    const auto smoothed = [&](int mode, std::vector<float> azimuths) {
        std::vector<float> table(modes * inclinations * 3, 7);
        // Just the cells of mode 1 and inclination 1 are set, at places 3, 9 and 15; the others
        // keep 7.
        for (int i = 0; i < 3; ++i) table[1 + modes * (1 + inclinations * i)] = azimuths[i];
        smooth_(&mode, table.data(), &count, &modes, &inclinations);
        for (int i = 0; i < 3; ++i) azimuths[i] = table[1 + modes * (1 + inclinations * i)];
        return azimuths;
    };
    // The mean is geometric: the cube root of 1 * 10 * 100 is 10, where an arithmetic mean would
    // give 37.
    EXPECT_THAT(smoothed(1, {1, 10, 100}), Each(FloatNear(10, 1e-4f)));
    EXPECT_THAT(smoothed(0, {1, 10, 1}), Each(FloatNear(2.1544347f, 1e-4f)));
    // A zero among the azimuths leaves the values unsmoothed.
    EXPECT_THAT(smoothed(1, {0, 10, 100}), ElementsAre(0, 10, 100));
}

TEST(Dates, BecomeTruncatedJulianDays) {
    // Day 0 is 24 May 1968. A day that its month lacks gives status 1 and an hour of 24 gives
    // status 2, both with -1 for the day.
    const struct {
        int year, month, day, hour, status, tjd;
    } cases[] = {{1968, 5, 24, 0, 0, 0},  {2000, 3, 1, 12, 0, 11604}, {1996, 2, 29, 0, 0, 10142},
                 {1997, 2, 29, 0, 1, -1}, {2100, 2, 29, 0, 0, 48128}, {2000, 4, 31, 0, 1, -1},
                 {2000, 1, 1, 24, 2, -1}};
    const int none = 0, last = 59, millisecond = 999;
    for (const auto& [year, month, day, hour, status, tjd] : cases) {
        int found = -1, time = -1, foundStatus = -1;
        grdtjd_(&found, &time, &year, &month, &day, &hour, &last, &none, &millisecond,
                &foundStatus);
        EXPECT_EQ(foundStatus, status) << year << "-" << month;
        EXPECT_EQ(found, tjd) << year << "-" << month;
        if (status || year == 2100) continue;
        int back[7];
        tjdgrd_(&found, &time, &back[0], &back[1], &back[2], &back[3], &back[4], &back[5], &back[6],
                &foundStatus);
        EXPECT_THAT(back, ElementsAre(year, month, day, hour, 59, 0, 999));
    }
    // Noon is 12 * 3600 * 1000 milliseconds. The sum of 100.5 has an exact binary form, so it can
    // be compared for equality.
    const int day = 100, noon = 43200000;
    EXPECT_EQ(convrt_(&day, &noon), 100.5);
}

template <typename Function>
std::string textOf(Function function, const std::string& from) {
    // Dots reveal places that the function fails to fill, since just blanks are trimmed below.
    std::string result(14, '.');
    function(result.data(), static_cast<int>(result.size()), from.c_str(),
             static_cast<int>(from.size()));
    // For a blank result the search gives npos, and npos + 1 wraps to 0, which makes the text
    // empty.
    return result.substr(0, result.find_last_not_of(' ') + 1);
}

TEST(Dates, AreWrittenAsTexts) {
    EXPECT_EQ(textOf(ddmmyy_, "1999:365"), "1999-12-31");
    // Day 60 is 31 + 29, the last of February in a leap year.
    EXPECT_EQ(textOf(ddmmyy_, "2000:060"), "2000-02-29");
    EXPECT_EQ(textOf(ddmmyy_, "1999:366"), "");
    EXPECT_EQ(textOf(ddmmyy_, "soon"), "");
    EXPECT_EQ(textOf(hhmmss_, "3661.5"), "01:01:01.500");
    // Without a decimal point the number counts milliseconds, so 3661 is 3.661 seconds.
    EXPECT_EQ(textOf(hhmmss_, "3661"), "00:00:03.661");
    // Rounding to milliseconds carries into the minutes instead of giving 60 seconds.
    EXPECT_EQ(textOf(hhmmss_, "59.9996"), "00:01:00.000");
    EXPECT_EQ(textOf(hhmmss_, "noon"), "");
}

TEST(Files, AreNamedAndDeleted) {
    const ScratchFolder folder;
    writeText(folder / "old", "12345");
    const int silently = 1;
    int status = 0;
    std::string name = "None ";
    fileexists_(name.data(), &silently, &status, static_cast<int>(name.size()));
    // The word for no file is replaced by blanks over the full length.
    EXPECT_EQ(name, "     ");
    name = std::string(folder / "old") + "  ";
    EXPECT_EQ(file_size_(name.c_str(), static_cast<int>(name.size())), 5);
    fileexists_(name.data(), &silently, &status, static_cast<int>(name.size()));
    EXPECT_EQ(status, 0);
    EXPECT_FALSE(std::filesystem::exists(folder / "old"));
    // The call above has already deleted the file, so this one reports the system's error.
    remove_(name.c_str(), &status, static_cast<int>(name.size()));
    EXPECT_EQ(status, ENOENT);

    const struct {
        std::string path;
        const char *bare, *whole;
    } cases[] = {{"/data/run/evt.fits  ", "evt", "evt.fits"},
                 {"disk:[dir]file.dat;3", "file", "file.dat"}};
    // The lambda slips the extension flag in between the arguments that textOf passes.
    for (const auto& [path, bare, whole] : cases)
        for (const int keepExtension : {0, 1})
            EXPECT_EQ(
                textOf([&](char* result, int room, const char* text,
                           int length) { fname_(result, room, text, &keepExtension, length); },
                       path),
                keepExtension ? whole : bare);
}

/// The target has a keyword of the source's name, which must stay.
TEST(Keywords, AreCopiedToOthers) {
    const ScratchFolder folder;
    // At 104 characters the value is longer than the 68 that chcard_ hands over, so it tests that
    // xferkey_ keeps long strings whole.
    writeFits(folder / "from.fits", {FitsTable().key("TARGET", "Crab" + std::string(100, 'c'))});
    writeFits(folder / "to.fits",
              {FitsTable().key("TARGET", std::string("Vela")).key("OBJECT", 5)});
    const auto reverse = [](char* result, int, const char* value, int) {
        // chcard_ takes back 68 characters, so those after the four reversed ones must be blank.
        std::fill_n(result, 68, ' ');
        std::reverse_copy(value, value + 4, result);
    };
    int status = 0;
    {
        // Both units go out of scope before the keywords are read back.
        const FitsUnit from(folder / "from.fits"), to(folder / "to.fits", READWRITE);
        xferkey_(&from.number, "TARGET", &to.number, "OBJECT  ", &status, 6, 8);
        chcard_(&from.number, "TARGET", &to.number, "MIRRORED", reverse, "", &status, 6, 8, 68, 0);
    }
    EXPECT_EQ(status, 0);
    EXPECT_EQ(readKey(folder / "to.fits", "", "OBJECT"), "Crab" + std::string(100, 'c'));
    EXPECT_EQ(readKey(folder / "to.fits", "", "TARGET"), "Vela");
    EXPECT_EQ(readKey(folder / "to.fits", "", "MIRRORED"), "barC");
}

TEST(Bytes, AreMovedAndRecoded) {
    const int one = 1, two = 2, three = 3, four = 4, ten = 10;
    std::string text = "abcd";
    // Source and target overlap by design: the first byte is copied onto the second, which is then
    // the source for the third, and so on.
    kmvc_(text.data(), &two, text.data(), &one, &three);
    EXPECT_EQ(text, "aaaa");
    EXPECT_EQ(kclc_("abc", &one, "abd", &one, &three), 1);
    EXPECT_EQ(kclc_("abc", &one, "abc", &one, &three), 0);
    // Bytes compare as unsigned, so 0xff is the greater one even where char is signed.
    EXPECT_EQ(kclc_("\xff", &one, "a", &one, &one), 2);

    unsigned char hello[] = {200, 133, 147, 147, 150};
    const int toAscii = -1, toEbcdic = 0, five = 5;
    int left = -1;
    aecon_(&toAscii, hello, &five, &left);
    EXPECT_THAT(hello, ElementsAre('H', 'e', 'l', 'l', 'o'));
    // This value is above 127, so the way back can't convert it: it stays as it is and is counted.
    hello[0] = 233;
    aecon_(&toEbcdic, hello, &five, &left);
    EXPECT_THAT(hello, ElementsAre(233, 133, 147, 147, 150));
    EXPECT_EQ(left, 1);

    text = "1234567890";
    // Two whole groups of 4 are reversed, and the 2 bytes left over stay in place.
    refl_(text.data(), &four, &ten);
    EXPECT_EQ(text, "4321876590");
    const int sizes[] = {4, 2, 1};
    text = "1234567";
    sunlinux_(text.data(), &three, sizes);
    EXPECT_EQ(text, "4321657");
}

}  // namespace
