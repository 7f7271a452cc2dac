/*
 * Checks that keywords, column descriptions, tables and images come back as they were written,
 * both through the open handle and from the closed file. The Headers fixture provides paths and
 * one handle but no input, so the tests make their own with writeFits or start from an empty
 * output. The usual path is to clone the input, change the copy, close it and then look at it with
 * readKey, readColumn or readText. The close has to come first, as the output isn't complete until
 * then.
 */
#include <gmock/gmock.h>

#include "libzwutils_2.7/outputs.h"
#include "qorfits.h"
#include "testing/fitstable.h"
#include "testing/scratchfolder.h"

using testing::AllOf;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::ThrowsMessage;

class Headers : public testing::Test {
protected:
    ScratchFolder folder;
    const std::string in = folder / "in.fits", out = folder / "out.fits";
    qorfits::FilePtr file = nullptr;

    // An expectation that throws may leave the handle open; where the test has already closed it,
    // this second close must do no harm.
    void TearDown() override { qorfits::close(file); }
};

TEST_F(Headers, KeywordsKeepTheirValues) {
    qorfits::create(out, "", &file);
    qorfits::addEmptyTbl(file, "EVENTS");
    // A card has 80 characters, so this text has to run on over several of them.
    const std::string text(150, 'x');
    const double values[] = {0.1, 1.0 / 3, 4e-300, 123456789.12345679, -0.0};
    for (const double value : values) {
        qorfits::writeKeyValDbl(file, "VALUE", value, "some number");
        EXPECT_EQ(qorfits::getKeyValDbl(file, "VALUE"), value);
    }
    // This is 2^53 + 1, which would lose its last digit on the way through a double.
    qorfits::writeKeyValLLong(file, "COUNT", 9007199254740993, "");
    EXPECT_EQ(qorfits::getKeyValLLong(file, "COUNT"), 9007199254740993);
    qorfits::writeKeyValStr(file, "NAME", text, "long");
    EXPECT_EQ(qorfits::getKeyValStr(file, "NAME"), text);
    // The short text replaces one of several cards, none of which may show up in the value. The
    // apostrophe also marks the ends of a text in a header, so it has to be written in a way that
    // reading undoes.
    qorfits::writeKeyValStr(file, "NAME", "it's short", "now");
    EXPECT_EQ(qorfits::getKeyValStr(file, "NAME"), "it's short");
    qorfits::writeKeyValStr(file, "NAME", "", "gone");
    EXPECT_EQ(qorfits::getKeyValStr(file, "NAME"), "");
    // The new name must count at once, for HDUExists on the open file, and the old one must no
    // longer be found.
    qorfits::writeKeyValStr(file, "EXTNAME", "RENAMED", "");
    qorfits::writeKeyComment(file, "first line\n\n  third line");
    EXPECT_FALSE(qorfits::keywordExists(file, "NONE"));
    EXPECT_TRUE(qorfits::HDUExists(file, "RENAMED"));
    EXPECT_FALSE(qorfits::HDUExists(file, "EVENTS"));
    qorfits::close(file);
    // The comparison above can't tell -0.0 from 0.0, which are equal as doubles. The sign of the
    // last value is seen only in the text of the card.
    EXPECT_EQ(readKey(out, "RENAMED", "VALUE"), "-0.");
    // Each line of the comment gets a card of its own and keeps its leading blanks: one blank
    // fills the keyword's 8 characters, the other two come from the text.
    EXPECT_THAT(readText(out), HasSubstr("COMMENT   third line  "));
}

TEST_F(Headers, WholeNumbersAreReadFromAnyKindOfValue) {
    writeFits(in, {FitsTable("EVENTS", {{"PHA", "1J"}})
                       .key("WHOLE", -7)
                       .key("REAL", 1.9)
                       .key("TEXT", std::string(" +12"))
                       .key("HUGE", 1e19)
                       .key("TNULL1", std::string("(99999999999,1,1,1,1,1,1,1)"))});
    qorfits::open(in, "EVENTS", &file);
    EXPECT_EQ(qorfits::getKeyValLLong(file, "WHOLE"), -7);
    EXPECT_EQ(qorfits::getKeyValLLong(file, "REAL"), 1);
    EXPECT_EQ(qorfits::getKeyValLLong(file, "TEXT"), 12);
    long long value = 0;
    // 1e19 is beyond the largest long long, about 9.22e18, and the text in brackets is no number.
    // Both must throw like a missing keyword, instead of giving some value.
    for (const char* key : {"HUGE", "TNULL1", "MISSING"})
        EXPECT_THAT([&] { qorfits::getKeyValLLong(file, key); },
                    ThrowsMessage<std::runtime_error>(AllOf(HasSubstr(key), HasSubstr(in))));
    EXPECT_THAT([&] { qorfits::columnNull(file, "PHA", value); },
                ThrowsMessage<std::runtime_error>(HasSubstr("TNULL1")));
}

TEST_F(Headers, ColumnsTellWhatTheyAre) {
    writeFits(in, {FitsTable("EVENTS", {{"TIME", "1D", "s"},
                                        {"PHA", "3I", "", -1},
                                        {"BITS", "12X"},
                                        {"NAME", "8A"},
                                        {"LIST", "1PE(9)"}})
                       .key("TLMIN2", 0)
                       .key("TLMAX2", 4095)
                       .key("TLMIN1", 0)});
    qorfits::open(in, "EVENTS", &file);
    // A negative type marks a column of variable length. The 8 characters of NAME make a single
    // text, so its length is 1 while its repeat is 8.
    const struct {
        const char* column;
        int type;
        long long repeat, length;
    } cases[] = {{"TIME", 'D', 1, 1},
                 {"PHA", 'I', 3, 3},
                 {"BITS", 'X', 12, 12},
                 {"NAME", 'A', 8, 1},
                 {"LIST", -'E', 1, 1}};
    for (const auto& [column, type, repeat, length] : cases) {
        EXPECT_EQ(qorfits::columnType(file, column), type) << column;
        EXPECT_EQ(qorfits::columnRepeat(file, column), repeat) << column;
        EXPECT_EQ(qorfits::columnLength(file, column), length) << column;
    }
    EXPECT_EQ(qorfits::columnUnits(file, "TIME"), "s");
    EXPECT_EQ(qorfits::columnUnits(file, "PHA"), "");
    long long missing = 0, low = 7, high = 7;
    EXPECT_TRUE(qorfits::columnNull(file, "PHA", missing));
    EXPECT_EQ(missing, -1);
    EXPECT_FALSE(qorfits::columnNull(file, "BITS", missing));
    // TIME has a lower limit but no upper one. That makes no range, and low must keep the 7 it
    // had.
    EXPECT_FALSE(qorfits::columnRange(file, "TIME", low, high));
    EXPECT_EQ(low, 7);
    EXPECT_TRUE(qorfits::columnRange(file, "PHA", low, high));
    EXPECT_EQ(high, 4095);
    qorfits::ListStringType names;
    // The pattern ignores case and so finds TIME, BITS and LIST. With true as the last argument
    // case counts, and time doesn't match TIME.
    EXPECT_EQ(qorfits::searchColumn(file, "*i*", names), 3);
    EXPECT_THAT(names, ElementsAre("TIME", "BITS", "LIST"));
    EXPECT_EQ(qorfits::searchColumn(file, "time", names, true), 0);
}

TEST_F(Headers, NewColumnsAreDescribedInPlace) {
    // With and without rows, the way to the same header differs.
    for (const int rows : {0, 2}) {
        FitsTable table("EVENTS", {{"A", "1J"}, {"B", "1J"}});
        for (int row = 0; row < rows; ++row) table.row({row, row});
        writeFits(in, {table.key("TLMIN2", 5)});
        qorfits::clone(in, "!" + out, &file, true);
        qorfits::move(file, "EVENTS");
        // NEW becomes column 2 and moves B to 3, so the TLMIN2 that belonged to B must become
        // TLMIN3 before NEW gets a TLMIN2 of its own.
        qorfits::insertColBefore(file, "NEW", "1I", "B");
        qorfits::setColumnDescription(file, "NEW", "what it is");
        qorfits::setTUnit(file, "NEW", "keV");
        qorfits::setTUnit(file, "NEW", "eV");
        qorfits::setTNull(file, "NEW", -1);
        qorfits::setTLmin(file, "NEW", 0);
        qorfits::setTLmax(file, "NEW", 99);
        qorfits::setTZero(file, "NEW", 32768);
        qorfits::setTDisp(file, "NEW", "I5");
        // The last argument says whether a keyword that exists may be replaced: 100 takes the
        // place of 99, but 101 is left out, so TLMAX2 ends as 100.
        qorfits::setColumnAttribute(file, "NEW", "TLMAX", 100, true);
        qorfits::setColumnAttribute(file, "NEW", "TLMAX", 101, false);
        std::string key;
        qorfits::formColumnAttribute(file, "TLMIN", "B", key);
        EXPECT_EQ(key, "TLMIN3");
        EXPECT_EQ(qorfits::getKeyValLLong(file, key), 5);
        EXPECT_EQ(qorfits::name2Num(file, "NEW"), 2);
        // Names of columns are compared without regard to case, so new is already taken by NEW.
        EXPECT_THAT([&] { qorfits::insertColAfter(file, "new", "1J", ""); },
                    ThrowsMessage<std::runtime_error>(HasSubstr("column new")));
        EXPECT_THAT([&] { qorfits::insertColAfter(file, "ODD", "1Y", ""); },
                    ThrowsMessage<std::runtime_error>(HasSubstr("1Y")));
        // Of the 80 characters in a card, the keyword with its equals sign takes 10 and the quotes
        // 2, which leaves 68 for a name; this one has 69. The other name isn't ASCII, which a
        // header requires.
        for (const std::string& name : {std::string(69, 'x'), std::string("\u03b8")})
            EXPECT_THAT([&] { qorfits::insertColAfter(file, name, "1J", ""); },
                        ThrowsMessage<std::runtime_error>(HasSubstr("can't be called " + name)));
        qorfits::close(file);
        const std::pair<const char*, const char*> keys[] = {
            {"TTYPE2", "NEW"}, {"TUNIT2", "eV"},    {"TNULL2", "-1"}, {"TLMIN2", "0"},
            {"TLMAX2", "100"}, {"TZERO2", "32768"}, {"TDISP2", "I5"}, {"TLMIN3", "5"}};
        for (const auto& [name, value] : keys) EXPECT_EQ(readKey(out, "EVENTS", name), value);
        EXPECT_THAT(readText(out), HasSubstr("/ what it is"));
        EXPECT_EQ(countRows(out, "EVENTS"), rows);
    }
}

TEST_F(Headers, NullsOfScaledColumnsAreValues) {
    // setTNull and columnNull deal in real values, while the keyword holds what is stored in the
    // cells: (4096 - 32768) / 1 = -28672 and (60 - 10) / 0.5 = 100.
    const struct {
        const char* format;
        double scale, zero;
        long long value;
        const char* stored;
    } cases[] = {{"1I", 1, 32768, 4096, "-28672"}, {"1J", 0.5, 10, 60, "100"}};
    for (const auto& [format, scale, zero, value, stored] : cases) {
        writeFits(
            in, {FitsTable("EVENTS", {{"PHA", format}}).key("TSCAL1", scale).key("TZERO1", zero)});
        qorfits::clone(in, "!" + out, &file, true);
        qorfits::move(file, "EVENTS");
        qorfits::setTNull(file, "PHA", value);
        long long nullValue = 0;
        EXPECT_TRUE(qorfits::columnNull(file, "PHA", nullValue));
        EXPECT_EQ(nullValue, value);
        qorfits::close(file);
        EXPECT_EQ(readKey(out, "EVENTS", "TNULL1"), stored);
    }
}

TEST_F(Headers, ALongTextBehindAColumnsKeywordsStaysWhole) {
    const std::string text(150, 'x');
    qorfits::create(out, "", &file);
    qorfits::addEmptyTbl(file, "EVENTS");
    qorfits::insertColAfter(file, "TIME", "1D", "");
    // NAME1 ends in 1 like the keywords of the first column, so TUNIT1 could be put right behind
    // its first card. That would part the long text from the cards that continue it.
    qorfits::writeKeyValStr(file, "NAME1", text, "ends in the column's number");
    qorfits::setTUnit(file, "TIME", "s");
    EXPECT_EQ(qorfits::getKeyValStr(file, "NAME1"), text);
}

TEST_F(Headers, ColumnsGoWithTheirData) {
    writeFits(in, {FitsTable("EVENTS", {{"A", "1J"}, {"B", "1D"}, {"C", "1J"}})
                       .row({1, 2, 3})
                       .row({4, 5, 6})});
    qorfits::clone(in, out, &file, true);
    qorfits::move(file, "EVENTS");
    // In a row C begins at byte 4 + 8 = 12 before the changes and at 4 + 4 = 8 after them, so its
    // values 3 and 6 show that the data moved along with the header.
    qorfits::insertColAfter(file, "D", "1J", "A");
    qorfits::deleteColumn(file, "B");
    qorfits::close(file);
    EXPECT_THAT(columnNames(out, "EVENTS"), ElementsAre("A", "D", "C"));
    EXPECT_THAT(readColumn(out, "EVENTS", "C"), ElementsAre(3, 6));
}

TEST_F(Headers, CfitsioMayDeleteColumnsThroughAHandleOfItsOwn) {
    writeFits(in, {FitsTable("EVENTS", {{"A", "1J"}, {"B", "1D"}, {"C", "1J"}, {"D", "1J"}})
                       .row({1, 2, 3, 4})});
    qorfits::clone(in, out, &file, true);
    qorfits::move(file, "EVENTS");
    qorfits::insertColBefore(file, "NEW", "1J", "A");
    for (const char* column : {"A", "C"}) {
        // The number must be looked up in each round: behind NEW, A is column 2, and once it is
        // gone C has moved from 4 to 3.
        const int number = qorfits::name2Num(file, column);
        int status = 0;
        fitsfile* other = nullptr;
        // The second handle shares the open file but has a current HDU of its own, hence the move
        // to HDU 2. The deletion doesn't pass through file, whose knowledge of the columns must
        // nevertheless be up to date right afterwards.
        fits_reopen_file(qorfits::cfitsio(file), &other, &status);
        fits_movabs_hdu(other, 2, nullptr, &status);
        fits_delete_col(other, number, &status);
        fits_close_file(other, &status);
        EXPECT_EQ(status, 0);
        EXPECT_FALSE(qorfits::haveColumn(file, column));
    }
    int value = 0;
    qorfits::Router router(file);
    // Reading D, behind both deleted columns, shows that the places of the data are known anew and
    // not just the names.
    router.connectScalar(qorfits::readOnly, "D", value);
    qorfits::readRow(file);
    EXPECT_EQ(value, 4);
    qorfits::close(file);
    EXPECT_THAT(columnNames(out, "EVENTS"), ElementsAre("NEW", "B", "D"));
}

TEST_F(Headers, OfRepeatedKeywordsOnlyTheFirstCounts) {
    writeFits(in, {FitsTable("EVENTS", {{"A", "1J"}, {"B", "1J"}})
                       .key("DATE-OBS", "2014")
                       .key("SECOND", std::string(150, '9'))
                       .key("OBJECT", "field")
                       .key("TUNIT1", "eV")
                       .key("OTHER", "s")
                       .key("TSCAL2", 2)
                       .key("LAST", 3)
                       .key("DP1", "NAXES: 2")
                       .key("NEXT", "AXIS.1: 1")
                       .row({1, 2})
                       .row({3, 4})});
    // The keywords are written under different names first and renamed in the text of the file. A
    // keyword fills 8 characters with its blanks, so each replacement keeps the length and nothing
    // shifts.
    std::string text = readText(in);
    for (const auto& [name, repeated] : {std::pair{"SECOND  ", "DATE-OBS"},
                                         {"OTHER   ", "TUNIT1  "},
                                         {"LAST    ", "TSCAL2  "},
                                         {"NEXT    ", "DP1     "}})
        text.replace(text.find(name), 8, repeated);
    writeText(in, text);
    qorfits::open(in, "EVENTS", &file);
    // CFITSIO searches onward from the card it read last and only then from the top, so a second
    // reading could meet the repeated card. It must give the first one again.
    for (int reading = 0; reading < 2; ++reading) {
        EXPECT_EQ(qorfits::getKeyValStr(file, "DATE-OBS"), "2014");
        EXPECT_EQ(qorfits::columnUnits(file, "A"), "eV");
    }
    qorfits::close(file);
    for (const std::string filter : {"", "[EVENTS][A > 1]"}) {
        qorfits::clone(in + filter, "!" + out, &file, filter.empty());
        qorfits::move(file, "EVENTS");
        qorfits::writeKeyValStr(file, "DATE-OBS", "2015", "");
        qorfits::setTUnit(file, "A", "keV");
        qorfits::close(file);
        EXPECT_EQ(readKey(out, "EVENTS", "DATE-OBS"), "2015");
        EXPECT_EQ(readKey(out, "EVENTS", "TUNIT1"), "keV");
        EXPECT_EQ(readKey(out, "EVENTS", "OBJECT"), "field");
        // The repeated DATE-OBS held 150 nines over several cards, and none of them may be left
        // over. The second DP1 is not such a repetition, as it carries a field of its own, and
        // must stay.
        EXPECT_THAT(readText(out), AllOf(Not(HasSubstr("999")), HasSubstr("AXIS.1: 1")));
        // Under TSCAL2 = 2 the value 4 was stored as 4 / 2 = 2. The repeated card says 3, so the
        // cell reads as 2 * 3 = 6.
        EXPECT_EQ(readColumn(out, "EVENTS", "B").back(), 6) << "the last scale counts";
    }
}

TEST_F(Headers, TablesAreCopiedWithoutRows) {
    writeFits(in, {FitsTable("EVENTS", {{"A", "1J"}, {"LIST", "1PJ"}})
                       .key("DETNAM", "CCD")
                       .row({1, std::vector<double>{1, 2}})});
    qorfits::FilePtr source = nullptr;
    qorfits::open(in, "EVENTS", &source);
    // The source is moved to row 2 so that the check after addHDU can tell that copying leaves its
    // current row alone.
    qorfits::nextRow(source);
    qorfits::create(out, "", &file);
    qorfits::addHDU(source, "EVENTS", file, "PIXELS");
    EXPECT_EQ(qorfits::currentRow(source), 2);
    EXPECT_EQ(qorfits::getKeyValStr(file, "DETNAM"), "CCD");
    EXPECT_EQ(qorfits::numRows(file), 0);
    int value = 5;
    {
        qorfits::Router router(file);
        router.connectScalar(qorfits::writeOnly, "A", value);
        qorfits::writeRow(file);
    }
    // Source and target are the same handle here. PIXELS has a row by now, but only its header may
    // go into AGAIN.
    qorfits::addHDU(file, "PIXELS", file, "AGAIN");
    qorfits::close(source);
    qorfits::close(file);
    EXPECT_THAT(readColumn(out, "PIXELS", "A"), ElementsAre(5));
    EXPECT_EQ(countRows(out, "AGAIN"), 0);
}

TEST_F(Headers, HdusAreVisitedByKind) {
    qorfits::create(out, "", &file);
    qorfits::addEmptyTbl(file, "ONE");
    qorfits::writeImage(file, "PICTURE", qorfits::Img2d<int>{{1}});
    qorfits::addEmptyTbl(file, "TWO");
    // The primary header adds a dash without a blank, because the blank belongs only to the second
    // branch of the condition; hence -ONE in the expected text.
    const auto visited = [&](int kind) {
        std::string names;
        for (bool found = qorfits::firstHDU(file, kind); found;
             found = qorfits::nextHDU(file, kind))
            names += qorfits::isPrimary(file) ? "-" : qorfits::getKeyValStr(file, "EXTNAME") + " ";
        return names;
    };
    EXPECT_EQ(visited(qorfits::binaryTable), "ONE TWO ");
    EXPECT_EQ(visited(qorfits::anyHDU), "-ONE PICTURE TWO ");
    EXPECT_EQ(visited(qorfits::asciiTable), "");
    // Neither running past the last HDU nor a search that finds nothing may move the handle away
    // from TWO.
    EXPECT_EQ(qorfits::getKeyValStr(file, "EXTNAME"), "TWO");
}

TEST_F(Headers, ImagesRunAlongTheInnerVectors) {
    qorfits::create(out, "", &file);
    // Two inner vectors of three pixels give NAXIS1 = 3 and NAXIS2 = 2. With an empty name the
    // image goes into the primary header's place.
    qorfits::writeImage(file, "", qorfits::Img2d<float>{{1.5, 2, 3}, {4, 5, 6}});
    const long long blank = -1;
    qorfits::writeImage(file, "COUNTS", qorfits::Img2d<int>{{1, 2}, {-1, 4}}, 0, 1, &blank);
    EXPECT_TRUE(qorfits::isImage(file));
    // 1e-42 is below the smallest normal float, about 1.2e-38. Neither it nor the infinity may be
    // taken for zero or for an undefined pixel.
    qorfits::writeImage(file, "REALS", qorfits::Img2d<float>{{INFINITY, 1e-42f}});
    qorfits::close(file);

    EXPECT_EQ(readKey(out, "", "NAXIS1"), "3");
    EXPECT_EQ(readKey(out, "COUNTS", "BLANK"), "-1");
    qorfits::open(out, "", &file);
    qorfits::Img2dLng image;
    long long xsize = 0, ysize = 0;
    qorfits::readImage(file, image, xsize, ysize);
    EXPECT_EQ(xsize, 3);
    EXPECT_EQ(ysize, 2);
    // The image is read into whole numbers, so 1.5 loses its fraction.
    EXPECT_THAT(image, ElementsAre(ElementsAre(1, 2, 3), ElementsAre(4, 5, 6)));
    qorfits::move(file, "COUNTS");
    qorfits::readImage(file, image, xsize, ysize);
    EXPECT_THAT(image, ElementsAre(ElementsAre(1, 2), ElementsAre(-1, 4)));
    // The same pixel that came back as -1 among whole numbers is NaN among reals, since BLANK
    // marks it as undefined.
    qorfits::Img2d<float> reals;
    qorfits::readImage(file, reals, xsize, ysize);
    EXPECT_THAT(reals, ElementsAre(ElementsAre(1, 2), ElementsAre(testing::IsNan(), 4)));
    qorfits::move(file, "REALS");
    qorfits::readImage(file, reals, xsize, ysize);
    EXPECT_THAT(reals, ElementsAre(ElementsAre(INFINITY, 1e-42f)));
}

TEST_F(Headers, UndefinedPixelsOfPackedImagesAreNaN) {
    fitsfile* packed = nullptr;
    float pixels[] = {1, -1, 3}, undefined = -1;
    long sizes[] = {3, 1};
    int status = 0;
    // A negative q gives the step of the rounding itself, so the pixels return only roughly, and
    // the expectations below allow for 0.5.
    fits_create_file(&packed, (out + "[compress R;q -0.5]").c_str(), &status);
    fits_create_img(packed, FLOAT_IMG, 2, sizes, &status);
    fits_write_imgnull(packed, TFLOAT, 1, 3, pixels, &undefined, &status);
    fits_close_file(packed, &status);
    ASSERT_EQ(status, 0);
    // CFITSIO keeps a packed image in a table behind an empty primary header, so it is extension
    // 1.
    qorfits::open(out + "[1]", "", &file);
    qorfits::Img2d<float> image;
    long long xsize = 0, ysize = 0;
    qorfits::readImage(file, image, xsize, ysize);
    EXPECT_THAT(image, ElementsAre(ElementsAre(testing::FloatNear(1, 0.5), testing::IsNan(),
                                               testing::FloatNear(3, 0.5))));
}

TEST_F(Headers, ImagesHaveThePixelsThatTheyPromise) {
    const auto read = [&](const std::string& extension) {
        qorfits::open(out, extension, &file);
        qorfits::Img2dLng image;
        long long xsize = 0, ysize = 0;
        qorfits::readImage(file, image, xsize, ysize);
    };
    qorfits::create(out, "", &file);
    qorfits::writeImage(file, "", qorfits::Img2d<int>{{1, 2}});
    qorfits::writeImage(file, "EMPTY", qorfits::Img2d<int>{});
    qorfits::close(file);
    EXPECT_THAT([&] { read("EMPTY"); },
                ThrowsMessage<std::runtime_error>(HasSubstr("has no pixels")));
    // read has opened the file before it threw, so the handle must be closed before the file is
    // rewritten.
    qorfits::close(file);

    std::string text = readText(out);
    // Both cards have the same length, so only the number changes. The header then promises 2 *
    // 900000000000 pixels where two are stored, and this has to end in an error about the image,
    // not in an attempt to get that much memory.
    const std::string one = "NAXIS2  =                    1",
                      more = "NAXIS2  =         900000000000";
    writeText(out, text.replace(text.find(one), one.size(), more));
    EXPECT_THAT([&] { read(""); },
                ThrowsMessage<std::runtime_error>(HasSubstr("reading the image")));
}
