/*
 * Runs the copying routines on real FITS files, in memory or in a scratch folder, and compares
 * what arrives in the output. File holds an open file together with the unit number that the
 * routines take. HeaderCopies sets up two headers and looks only at the cards behind the output's
 * own. HduCopies writes a file of three HDUs, which the tests then open, copy and in one case cut
 * short.
 */
#include <fitsio.h>
#include <gmock/gmock.h>

#include <filesystem>
#include <string>
#include <vector>

#include "headers/headers.h"
#include "testing/captured.h"
#include "testing/fitstable.h"
#include "testing/scratchfolder.h"

using testing::ElementsAre;
using testing::HasSubstr;

namespace {

/// An open file with its unit number.
class File {
public:
    /// A new one in memory.
    File() : File("mem://", fits_create_file) {}
    // The lambda supplies the read-only mode, as the private constructor calls every opener with
    // the same three arguments.
    explicit File(const std::string& path)
        : File(path, [](fitsfile** opened, const char* name, int* failed) {
              return fits_open_file(opened, name, READONLY, failed);
          }) {}
    // A copy would close the same fitsfile twice.
    File(const File&) = delete;
    File& operator=(const File&) = delete;
    ~File() { fits_close_file(file, &status); }

    /// The keywords of the current header from a card on; those without a name as "-".
    std::vector<std::string> keywords(int first = 1) const {
        // A local status keeps these reads apart from the file's own.
        int count = 0, failed = 0;
        fits_get_hdrspace(file, &count, nullptr, &failed);
        std::vector<std::string> names;
        for (int i = first; i <= count; ++i) {
            char card[FLEN_CARD] = "";
            fits_read_record(file, i, card, &failed);
            // The keyword fills the first eight columns: "OBJECT  = 'star'" gives "OBJECT". On a
            // blank card the length wraps from npos to 0, which gives "-".
            const std::string name = std::string(card).substr(0, 8);
            const std::size_t length = name.find_last_not_of(' ') + 1;
            names.push_back(length ? name.substr(0, length) : "-");
        }
        return names;
    }
    int hduCount() const {
        int count = 0, failed = 0;
        fits_get_num_hdus(file, &count, &failed);
        return count;
    }

    fitsfile* file = nullptr;
    int status = 0;
    int unit = 0;

private:
    template <typename Open>
    File(const std::string& path, Open open) {
        open(&file, path.c_str(), &status);
        // The unit number stands for this fitsfile in the calls under test.
        unit = CFITS2Unit(file);
    }
};

/// An input whose header has cards of all kinds, and an output with the FITS library's own.
class HeaderCopies : public testing::Test {
protected:
    HeaderCopies() {
        for (File* file : {&input, &output}) fits_create_img(file->file, 8, 0, nullptr, &status);
        // Counted before anything is copied, so that copied() can start right behind these cards.
        ownCards = static_cast<int>(output.keywords().size());
        // Drops the comments that a new primary header comes with, which would otherwise turn up
        // among the copied cards. The output keeps its own, as ownCards includes them.
        for (int i = 0; i < 2; ++i) fits_delete_key(input.file, "COMMENT", &status);
        // ENDTIME and ZENITH test the comparison by beginnings: the first falls under END, the
        // second under no root.
        for (const char* card :
             {"EXTNAME = 'RATES'", "ZTILE1  = 5", "ZENITH  = 5", "ENDTIME = 7", "OBJECT  = 'star'",
              "TZERO2  = 1", "CRPIX1  = 1", "TDMIN1  = 1", "HISTORY made", " "})
            fits_write_record(input.file, card, &status);
    }
    std::vector<std::string> copied() const { return output.keywords(ownCards + 1); }
    std::vector<std::string> copied(int withoutStructure, int withoutScale, CardChoice exclude,
                                    CardChoice include) {
        copyhead_(&input.unit, &output.unit, &withoutStructure, &withoutScale, exclude, include,
                  &status);
        EXPECT_EQ(status, 0);
        return copied();
    }

    File input, output;
    int status = 0, ownCards = 0;
};

}  // namespace

TEST_F(HeaderCopies, LeaveOutStructure) {
    // EXTNAME, ZTILE1 and ENDTIME are missing, besides the cards that the library wrote.
    EXPECT_THAT(copied(1, 0, baddummy_, gooddummy_),
                ElementsAre("ZENITH", "OBJECT", "TZERO2", "CRPIX1", "TDMIN1", "HISTORY", "-"));
}

TEST_F(HeaderCopies, LeaveOutScaleAndBlankCards) {
    const std::vector<std::string> names = copied(0, 1, baddummy_, gooddummy_);
    // The three are TZERO2, CRPIX1 and the blank card.
    EXPECT_EQ(names.size(), input.keywords().size() - 3);
    EXPECT_THAT(names, testing::IsSupersetOf({"EXTNAME", "ZTILE1", "TDMIN1", "HISTORY"}));
}

TEST_F(HeaderCopies, FollowTheToolsChoice) {
    const CardChoice isHistory = [](const char* card, int length) {
        // "HISTORY made" has 12 characters, so the 68 blanks check that a choice sees a card of
        // full length.
        return int{std::string(card, length) == "HISTORY made" + std::string(68, ' ')};
    };
    const CardChoice isName = [](const char* card, int length) {
        return int{std::string(card, length).starts_with("EXTNAME")};
    };
    // EXTNAME is structure but comes back through include, while exclude removes the history.
    // TDMIN1 stays, because copyhead_ doesn't look at columnRoots.
    EXPECT_THAT(copied(1, 1, isHistory, isName),
                ElementsAre("EXTNAME", "ZENITH", "OBJECT", "TDMIN1"));
}

TEST_F(HeaderCopies, OfFixedKinds) {
    xcopyscale_(&input.unit, &output.unit, &status);
    EXPECT_THAT(copied(), ElementsAre("ZTILE1", "ZENITH", "OBJECT", "TZERO2", "CRPIX1", "TDMIN1",
                                      "HISTORY", "-"));
    // Skips the eight cards just copied, so that the next check sees only those of the second
    // call.
    ownCards += 8;
    xcopynoscale_(&input.unit, &output.unit, &status);
    EXPECT_THAT(copied(), ElementsAre("ZTILE1", "ZENITH", "OBJECT", "HISTORY", "-"));
    EXPECT_EQ(status, 0);
}

TEST_F(HeaderCopies, ReportTheCardThatFails) {
    const ScratchFolder folder;
    const std::string path = folder / "broken.fits";
    writeFits(path, {FitsTable().key("ZENITH", 5)});
    std::string bytes = readText(path);
    // The damage is done in the file's bytes, with a replacement of equal length so that the cards
    // stay in their columns.
    bytes.replace(bytes.find("ZENITH"), 6, "ZEN&TH");
    writeText(path, bytes);
    const File broken(path);
    const int yes = 1;
    const std::string errors = errorsOf(
        [&] { copyhead_(&broken.unit, &output.unit, &yes, &yes, baddummy_, gooddummy_, &status); });
    EXPECT_THAT(errors, HasSubstr("COPYHEAD had trouble while copying the header record:\n"));
    EXPECT_THAT(errors, HasSubstr("ZEN&TH  = "));
    EXPECT_THAT(errors, HasSubstr("Copying aborted.\n"));
    EXPECT_EQ(status, BAD_KEYCHAR);
}

namespace {

/// A file of a primary HDU and two tables, the second with rows of 5000 bytes.
class HduCopies : public testing::Test {
protected:
    HduCopies() {
        std::vector<double> bytes(5000);
        // The pattern repeats every 251 bytes, which doesn't divide fcopyr_'s piece of 2048: byte
        // 2048 is 40, not 0, so a piece put in the wrong place shows.
        for (std::size_t i = 0; i < bytes.size(); ++i) bytes[i] = static_cast<double>(i % 251);
        FitsTable wide("WIDE", {{"BYTES", "5000B"}});
        // The first row is all zeros, the second has the pattern.
        wide.row({std::vector<double>(5000)}).row({bytes});
        writeFits(path, {FitsTable().key("OBJECT", std::string("star")),
                         FitsTable("SMALL", {{"X", "1J"}}).row({1}), wide});
    }
    void copyFirst(const File& input, const File& output, int withPrimary, int withExtensions) {
        // The history is always asked for: two records of five characters, "one" and "two".
        const int hdus = 3, yes = 1, records = 2;
        copyfirst_(&input.unit, &output.unit, &hdus, &withPrimary, &withExtensions, &yes, &records,
                   "one  two  ", &status, 5);
    }

    // Must stand before path, which is built from it, as members are initialized in this order.
    const ScratchFolder folder;
    const std::string path = folder / "input.fits";
    int status = 0;
};

}  // namespace

TEST_F(HduCopies, BeginWithThePrimary) {
    const File input(path), empty, primary, all;
    copyFirst(input, empty, 0, 0);
    // Starts at -1, so that the 0 expected below must come from the file.
    int type = 0, axes = -1;
    fits_get_img_param(empty.file, 0, &type, &axes, nullptr, &status);
    EXPECT_EQ(type, 16);
    EXPECT_EQ(axes, 0);
    const std::vector<std::string> cards = empty.keywords();
    EXPECT_THAT(cards, testing::Not(testing::Contains("OBJECT")));
    // The history comes behind the cards of the header itself.
    EXPECT_THAT(std::vector(cards.end() - 2, cards.end()), ElementsAre("HISTORY", "HISTORY"));
    copyFirst(input, primary, 1, 0);
    EXPECT_THAT(primary.keywords(), testing::IsSupersetOf({"OBJECT", "HISTORY"}));
    EXPECT_EQ(primary.hduCount(), 1);
    // Without withPrimary the output still has three HDUs, since the extensions bring the primary
    // with them.
    copyFirst(input, all, 0, 1);
    EXPECT_EQ(all.hduCount(), 3);
    EXPECT_EQ(status, 0);
}

TEST_F(HduCopies, GoOnToTheLast) {
    const File input(path), output;
    // Leaves the input at its primary HDU, from where copylast_ adds the two tables.
    copyFirst(input, output, 1, 0);
    copylast_(&input.unit, &output.unit, &status);
    EXPECT_EQ(status, 0);
    EXPECT_EQ(output.hduCount(), 3);
    // The input now stands at its last HDU, so nothing more is added.
    copylast_(&input.unit, &output.unit, &status);
    EXPECT_EQ(status, 0);
    EXPECT_EQ(output.hduCount(), 3);
}

TEST_F(HduCopies, FailWhenTheInputIsCutOff) {
    // The last table's two rows of 5000 bytes fill four blocks of 2880. Removing two leaves its
    // header whole but its data short, so the failure comes while copying.
    std::filesystem::resize_file(path, std::filesystem::file_size(path) - 2 * 2880);
    const File input(path), output;
    copyFirst(input, output, 1, 0);
    copylast_(&input.unit, &output.unit, &status);
    EXPECT_EQ(status, END_OF_FILE);
}

TEST_F(HduCopies, OfARowKeepItsBytes) {
    const File input(path), output;
    copyFirst(input, output, 0, 1);
    fits_movabs_hdu(input.file, 3, nullptr, &status);
    // The target row held zeros, so equal bytes at the end can only come from the copy, which
    // takes three pieces.
    const int from = 2, to = 1, count = 5000;
    fcopyr_(&input.unit, &from, &output.unit, &to, &count, &status);
    std::vector<unsigned char> expected(count), found(count);
    fits_read_tblbytes(input.file, from, 1, count, expected.data(), &status);
    fits_read_tblbytes(output.file, to, 1, count, found.data(), &status);
    EXPECT_EQ(status, 0);
    EXPECT_EQ(found, expected);
}
