/*
 * Reads quantities from a small table with two columns and two keywords, and checks values, flags
 * and messages. The constructor writes and opens the table; numbers and texts call one function
 * each and keep its flags and output in the fixture for the test to compare.
 */
#include "quantities/quantities.h"

#include <fitsio.h>
#include <gmock/gmock.h>

#include "testing/captured.h"
#include "testing/fitstable.h"
#include "testing/scratchfolder.h"

using testing::ElementsAre;
using testing::HasSubstr;

namespace {

constexpr int rows = 3;

class Quantities : public testing::Test {
protected:
    Quantities() {
        // The column is "Rate" here and "RATE" in the callers' list, so the file must be searched
        // without regard to case.
        writeFits(folder / "table.fits", {FitsTable("T", {{"Rate", "1E"}, {"FILTER", "6A"}})
                                              .key("EXPOSURE", 2.5)
                                              .key("GRADE", std::string("fine"))
                                              .row({1.5, "thin"})
                                              .row({2.5, ""})
                                              .row({3.5, "medium"})});
        fits_open_table(&file, (folder / "table.fits").c_str(), READONLY, &status);
        unit = CFITS2Unit(file);
    }
    ~Quantities() override { fits_close_file(file, &status); }

    std::vector<float> numbers(const std::string& name, int count = rows, int chatter = 9) {
        // LOST is listed but isn't in the table. The default chatter of 9 is just below the 10 at
        // which missing keywords are reported.
        const std::string columns = "RATE  FILTERLOST  ";
        const int columnCount = 3;
        const float standard = -1;
        std::vector<float> values(count);
        output = outputOf([&] {
            rdkeycole_(&unit, columns.c_str(), &columnCount, &count, name.c_str(), &standard,
                       values.data(), &isColumn, &isStandard, &chatter, 6,
                       static_cast<int>(name.size()));
        });
        return values;
    }

    /// One after the other, each in five characters.
    std::string texts(const std::string& name) {
        const int columnCount = 1, chatter = 10;
        // A question mark left in the result would show a place that wasn't written.
        std::string values(5 * rows, '?');
        output = outputOf([&] {
            rdkeycols_(&unit, "FILTER", &columnCount, &rows, name.c_str(), "none", values.data(),
                       &isColumn, &isStandard, &chatter, 6, static_cast<int>(name.size()), 4, 5);
        });
        return values;
    }

    const ScratchFolder folder;
    fitsfile* file = nullptr;
    // The flags begin at -1, which neither function sets, so a forgotten one shows.
    int unit = 0, status = 0, isColumn = -1, isStandard = -1;
    std::string output;
};

}  // namespace

TEST_F(Quantities, ComeFromAColumn) {
    EXPECT_THAT(numbers("RATE    "), ElementsAre(1.5, 2.5, 3.5));
    EXPECT_EQ(isColumn, 1);
    EXPECT_EQ(isStandard, 0);
    // Each row has five characters: a blank fills up "thin", the empty text gives five blanks, and
    // "medium" is cut.
    EXPECT_EQ(texts("FILTER"), "thin      mediu");
    EXPECT_EQ(output, "");
}

TEST_F(Quantities, ComeFromAKeyword) {
    EXPECT_THAT(numbers("EXPOSURE"), ElementsAre(2.5, 2.5, 2.5));
    EXPECT_EQ(isColumn, 0);
    EXPECT_EQ(isStandard, 0);
    EXPECT_EQ(texts("GRADE"), "fine fine fine ");
}

TEST_F(Quantities, HaveAStandardValue) {
    EXPECT_THAT(numbers("NOWHERE"), ElementsAre(-1, -1, -1));
    EXPECT_EQ(isStandard, 1);
    EXPECT_EQ(output, "");
    numbers("NOWHERE", rows, 10);
    EXPECT_THAT(output, HasSubstr(" ERROR: RDKEYCOLE Ver 1.0.0: reading NOWHERE keyword\n"));
    EXPECT_EQ(texts("NOWHERE"), "none none none ");
    char message[FLEN_ERRMSG];
    // The failed searches left nothing on the FITS message stack, because valuesOf clears it back
    // to its mark.
    EXPECT_EQ(fits_read_errmsg(message), 0) << message;
}

TEST_F(Quantities, OfBrokenColumnsAreReported) {
    EXPECT_THAT(numbers("LOST  "), ElementsAre(-1, -1, -1));
    EXPECT_EQ(isColumn, 1);
    EXPECT_EQ(isStandard, 0);
    EXPECT_THAT(output, HasSubstr(" ERROR: RDKEYCOLE Ver 1.0.0: finding LOST  column number\n"));
    // One row too many fails the whole column, so the three rows that exist get the standard value
    // as well.
    EXPECT_THAT(numbers("RATE", 4), ElementsAre(-1, -1, -1, -1)) << "more rows than there are";
    EXPECT_THAT(output, HasSubstr(" reading RATE column\n"));
}
