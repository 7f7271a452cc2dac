/*
 * Checks that telescope definition files are read into a teldef record, that faulty ones are
 * refused with a message, and that pixels convert between coordinate systems and back. A test
 * takes a valid set of keywords or tables, changes what it is about, writes the file and reads it.
 * A record that was read can also be looked up by telescope and instrument until it is freed, so
 * the tests hold records in an owning pointer and let go of them before the next lookup.
 */
#include "norvteldef.h"

#include <cerrno>
#include <memory>

#include "norvids.h"
#include "norvsensors.h"
#include "teldeffile.h"
#include "testing/captured.h"
#include "testing/scratchfolder.h"

using testing::HasSubstr;

namespace {

struct FreeTeldef {
    void operator()(teldef_coord_record* teldef) const { norv_coord_free(teldef); }
};
using Teldef = std::unique_ptr<teldef_coord_record, FreeTeldef>;

// The caller owns the record. Without instrume the instrument has to come from the file's
// keywords.
Teldef read(const std::string& path, const char* instrume = nullptr) {
    return Teldef(norv_coord_init(nullptr, instrume, path.c_str()));
}

class TeldefFile : public testing::Test {
protected:
    const ScratchFolder folder;
    const std::string path = folder / "teldef.fits";

    // Writes the tables over the file at path, then wants both a null record and the message on
    // the error output.
    void expectRefusal(const std::vector<FitsTable>& tables, const std::string& message) const {
        writeFits(path, tables);
        EXPECT_THAT(errorsOf([&] { EXPECT_EQ(read(path), nullptr) << message; }),
                    HasSubstr(message));
    }
};

TEST_F(TeldefFile, OfACcdCameraTakesItsSystemsByPlace) {
    for (const int version : {1, 2}) {
        writeFits(path, {headerOf(ccdKeywords(version))});
        const Teldef teldef = read(path, "QPW0");
        ASSERT_NE(teldef, nullptr);
        // Version 2 puts PPU before the five systems of version 1. A version 1 file doesn't
        // describe PPU, yet the record has one, 1028 pixels wide.
        EXPECT_EQ(teldef->ncoords, version == 2 ? 6 : 5);
        EXPECT_EQ(teldef->mission->raw_xoff, 2);
        EXPECT_EQ(teldef->mission->ppu.xsiz, version == 2 ? 260 : 1028);
        // The middle of 1024 pixels numbered from 1: (1 + 1024) / 2.
        EXPECT_EQ(teldef->mission->det.xcen, 512.5);
        EXPECT_STREQ(teldef->mission->sky.xcol, "X");
        EXPECT_STREQ(teldef->mission->foc.ycol, "FOCY");
        EXPECT_EQ(norv_coord_teldef("*", "QPW0"), teldef.get());
    }
    // The record was freed at the end of the loop's body, and that took it out of the lookup too.
    EXPECT_EQ(norv_coord_teldef("*", "QPW0"), nullptr);
}

TEST_F(TeldefFile, OfTheCalorimeterPlacesItsPixels) {
    writeCalorimeter(path);
    const Teldef teldef = read(path, "ZHV");
    ASSERT_NE(teldef, nullptr);
    EXPECT_EQ(teldef->mission->calpixel, -1);
    double x = 0, y = 0;
    // Pixel 9 is in column 1 and row 1, with its centre at (8.5, 19.7). From the centre (10, 20)
    // and with 0.6 to a DET pixel, x is 4.5 - 1.5 / 0.6 = 2; y is flipped, so it is 4.5 + 0.3 /
    // 0.6 = 5.
    EXPECT_EQ(zhv_pixel2det(teldef.get(), 9, 0, &x, &y), 0);
    EXPECT_NEAR(x, 2, 1e-12);
    EXPECT_NEAR(y, 5, 1e-12);
    int pixel = 0;
    EXPECT_EQ(zhv_det2pixel(teldef.get(), 2.3, 5.4, &pixel), 0);
    EXPECT_EQ(pixel, 9);
    // The four rows of pixels cover DET y from 2.5 to 6.5. A place beside them isn't an error: the
    // status is 0 and the pixel -1.
    EXPECT_EQ(zhv_det2pixel(teldef.get(), 2.3, 7, &pixel), 0);
    EXPECT_EQ(pixel, -1);
    EXPECT_EQ(zhv_pixel2det(teldef.get(), 32, 0, &x, &y), -6);
    // A function of another instrument refuses this record with its own status.
    EXPECT_EQ(jqt_gso2det(teldef.get(), 0, &x, &y), -4);
}

TEST_F(TeldefFile, WithAFaultIsRefused) {
    // Each case changes one keyword of a header that is otherwise accepted, so the message must
    // come from that change. A null takes the keyword out.
    const struct {
        const char* keyword;
        Keywords::mapped_type value;
        const char* message;
    } cases[] = {
        {"TELESCOP", "other", "TELESCOP='other' not supported"},
        {"INSTRUME", "VMQ", "INSTRUME='VMQ' not supported"},
        {"INSTRUME", null, "TELESCOP and INSTRUME keywords not found"},
        {"CBD10001", "VERSION(1)", "'FORMAT_VERSION(n)' not found in CBD10001"},
        {"CBD10001", "FORMAT_VERSION(3)", "'PRUVEK' 'QPW0' TELDEF version 3 not supported"},
        {"NCOORDS", 7, "NCOORDS=7 too many"},
        {"NCOORDS", 5, "NCOORDS=5 not valid for QPW TELDEF ver.2"},
        {"DET_YSIZ", null, "DET_YSIZ keyword not found"},
        {"DET_YSIZ", 512, "ACT_YSIZ != DET_YSIZ invalid for QPW"},
        {"SEG_NUM", 5, "SEG_NUM=5 invalid for QPW"},
        {"COE_Y2_B", 0.5, "COE_Y2_B=0.5 invalid for QPW"},
        {"DETYFLIP", 1, "DETYFLIP=1 invalid for QPW"},
        {"DET_ROTD", 45.0, "DET_ROTD=45.0 invalid for QPW"},
        {"FOCALLEN", 0.0, "FOCALLEN=0.0 must be non-zero"},
        {"SKY_FROM", "DET", "SKY_FROM='DET' must be 'FOC'"},
    };
    for (const auto& [keyword, value, message] : cases) {
        Keywords keywords = ccdKeywords(2);
        keywords[keyword] = value;
        expectRefusal({headerOf(keywords)}, message);
        // A refused file must leave nothing behind that a lookup could find.
        EXPECT_EQ(norv_coord_teldef(nullptr, nullptr), nullptr);
    }
    // Cleared first, so that the value below can only come from this call. It is a CFITSIO status,
    // not one of the system's error numbers.
    errno = 0;
    EXPECT_EQ(read(folder / "none.fits"), nullptr);
    EXPECT_EQ(errno, FILE_NOT_OPENED);
}

TEST_F(TeldefFile, WithAFaultyPixelMapIsRefused) {
    const FitsTable header = headerOf(calorimeterKeywords());
    expectRefusal({header}, "PIXEL_MAP extension not found");
    expectRefusal({header, pixelMap(31)}, "NAXIS2=31 in PIXEL_MAP invalid");
    expectRefusal({header, pixelMap(32, 32)}, "PIXEL=32 in PIXEL_MAP invalid");
    // The first row gets the number 1, which the second row has as well.
    expectRefusal({header, pixelMap(32, 1)}, "PIXEL=1 in PIXEL_MAP duplicated");
    expectRefusal({header, pixelMapWithoutCornersOf31()}, "row 32 of PIXEL_MAP lacks a place");

    Keywords calibrated = calorimeterKeywords();
    for (const char* key :
         {"CALPIXEL", "CAL_DETX", "CAL_DETY", "CAL_FOCX", "CAL_FOCY", "CAL_X", "CAL_Y", "CAL_ROLL"})
        calibrated[key] = 31;
    // The same incomplete row is accepted once CALPIXEL names pixel 31.
    writeFits(path, {headerOf(calibrated), pixelMapWithoutCornersOf31()});
    EXPECT_NE(read(path), nullptr) << "the calibration pixel sees no sky";
}

// Rows 1 to 16 are GSO0 to GSO15, the other 64 PIN0 to PIN63. Row i, counted from 0, lies at (i,
// 2i); only the first row's name and INTX can be replaced.
FitsTable unitTable(const std::string& first, double firstPlace = 0) {
    FitsTable table("JQT_ALIGNMENT", {{"DETECTOR", "8A"}, {"INTX", "1D"}, {"INTY", "1D"}});
    table.key("TELESCOP", "PRUVEK").key("INSTRUME", "JQT");
    for (int i = 0; i < 80; ++i) {
        const std::string name =
            i < 16 ? "GSO" + std::to_string(i) : "PIN" + std::to_string(i - 16);
        table.row({i == 0 ? first : name, i == 0 ? firstPlace : i, i * 2.0});
    }
    return table;
}

TEST_F(TeldefFile, OfTheHardXrayDetectorPlacesItsUnits) {
    Keywords keywords = calorimeterKeywords();
    keywords["INSTRUME"] = "JQT";
    keywords["SEG_NUM"] = 80;
    const FitsTable header = headerOf(keywords);
    writeFits(path, {header, unitTable("GSO0")});
    const Teldef teldef = read(path, "JQT");
    ASSERT_NE(teldef, nullptr);
    double x = 0, y = 0, theta = -1, phi = -1;
    EXPECT_EQ(jqt_pin2det(teldef.get(), 0, &x, &y), 0);
    // PIN0 is row 16, at (16, 32). Its distance from the centre (10, 20) is divided by the DET
    // scale of 0.6 and added to the middle 4.5, with the sign turned in y because DETYFLIP is -1.
    EXPECT_NEAR(x, 4.5 + (16 - 10) / 0.6, 1e-12);
    EXPECT_NEAR(y, 4.5 - (32 - 20) / 0.6, 1e-12);
    EXPECT_EQ(jqt_gso2det(teldef.get(), 16, &x, &y), -6);

    const AtEuler attitude{1, 0.8, 0.3};
    double alpha = 0, delta = 0;
    // There and back: the direction found on the sky for theta 12 and phi -40 must give the same
    // angles again.
    EXPECT_EQ(jqt_pin_pol2ecs(teldef.get(), &attitude, 5, 12, -40, &alpha, &delta), 0);
    EXPECT_EQ(jqt_pin_ecs2pol(teldef.get(), &attitude, 5, alpha, delta, &theta, &phi), 0);
    EXPECT_NEAR(theta, 12, 1e-8);
    EXPECT_NEAR(phi, -40, 1e-6);

    writeFits(path, {header, unitTable("BGO0", NAN)});  // of other detectors nothing is needed
    EXPECT_NE(read(path, "JQT"), nullptr);
    expectRefusal({header, unitTable("GSO0", NAN)}, "row 1 of JQT_ALIGNMENT lacks a place");
    expectRefusal({header, unitTable("GSO16")}, "GSO16 invalid");
    expectRefusal({header, unitTable("PIN3")}, "PIN3 duplicated");
}

TEST(BuiltInTeldef, IsForCcdCameras) {
    const struct {
        const char* instrume;
        int detx, dety;  ///< of ACT pixel (100, 300)
    } cases[] = {{"QPW0", 924, 301}, {"QPW-1", 301, 101}, {"QPW2", 724, 924}, {"QPW-3", 924, 301}};
    for (const auto& [instrume, wantedX, wantedY] : cases) {
        // The name "none" asks for the definition built into the library, so no file is needed.
        const Teldef teldef(norv_coord_init("PRUVEK", instrume, "none"));
        ASSERT_NE(teldef, nullptr) << instrume;
        // ACT pixels count from 0 and DET pixels from 1, which gives 300 + 1 = 301 along an axis
        // and 1024 - 100 = 924 against it. For QPW-1 and QPW2 the axes are also swapped.
        int detx = 0, dety = 0, actx = 0, acty = 0;
        EXPECT_EQ(qpw_act2det(teldef.get(), 100, 300, &detx, &dety), 0);
        EXPECT_EQ(detx, wantedX) << instrume;
        EXPECT_EQ(dety, wantedY) << instrume;
        EXPECT_EQ(qpw_det2act(teldef.get(), detx, dety, &actx, &acty), 0);
        EXPECT_EQ(actx, 100) << instrume;
        EXPECT_EQ(acty, 300) << instrume;
    }
    EXPECT_THAT(errorsOf([] { EXPECT_EQ(norv_coord_init("PRUVEK", "ZHV", "none"), nullptr); }),
                HasSubstr("fits_open_file('none') failed"));
}

TEST(CcdPixels, ComeFromSegmentsAndWindows) {
    const Teldef teldef(norv_coord_init(nullptr, "QPW0", "none"));
    // A segment has 256 columns of ACT, and segments 1 and 3 run backwards: column 0 of segment 1
    // is 511. With window 1 starting at 400, raw row 300 is 44 past 256 and lands at 400 + 44 =
    // 444. Segment 4 gets -7 although its column is out of range too, so the segment is judged
    // first.
    const struct {
        int segment, rawx, rawy, window, start, status, actx, acty;
    } cases[] = {{1, 0, 7, 0, 0, 0, 511, 7},     {3, 0, 7, 0, 0, 0, 1023, 7},
                 {0, 257, 7, 0, 0, 0, 257, 7},   {0, 258, 7, 0, 0, -6, 0, 0},
                 {0, 5, 300, 1, 400, 0, 5, 444}, {4, 999, 7, 0, 0, -7, 0, 0},
                 {0, 5, 300, 4, 400, -8, 0, 0},  {0, 5, 1024, 0, 0, -6, 0, 0}};
    for (const auto& c : cases) {
        int actx = 0, acty = 0;
        EXPECT_EQ(
            qpw_raw2act(teldef.get(), c.segment, c.rawx, c.rawy, c.window, c.start, &actx, &acty),
            c.status);
        EXPECT_EQ(actx, c.actx);
        EXPECT_EQ(acty, c.acty);
    }
    int segment = 0, rawx = 0, rawy = 0;
    EXPECT_EQ(qpw_act2raw(teldef.get(), 700, 444, 1, 400, &segment, &rawx, &rawy), 0);
    EXPECT_EQ(segment, 2);
    EXPECT_EQ(rawx, 188);
    EXPECT_EQ(rawy, 300);
    // Row 656 is 256 past the start at 400, the first one behind the window.
    EXPECT_EQ(qpw_act2raw(teldef.get(), 700, 656, 1, 400, &segment, &rawx, &rawy), -6);
}

TEST(Ids, AreThoseOfTheMission) {
    // Names must match in case. An instrument's number is the telescope's times 100 plus its own,
    // so 38 and 2 make 3802.
    EXPECT_EQ(norv_telescop_id("Norva-K2"), 38);
    EXPECT_EQ(norv_telescop_id("norva-k2"), -1);
    EXPECT_STREQ(norv_instrume(3800), "QPW0");
    EXPECT_EQ(norv_instrume(3809), nullptr);
    EXPECT_EQ(norv_instrume_id("QPW-2"), 3802);
    EXPECT_EQ(norv_instrume_id(nullptr), -1);
}

}  // namespace
