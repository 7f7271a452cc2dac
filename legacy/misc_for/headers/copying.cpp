/*
 * Carries header cards and whole HDUs between two open FITS files, which callers name by unit
 * number. The three header routines differ in the test they hand to copyCards, which walks the
 * input's current header and writes what passes to the output's. The HDU routines also move the
 * input along: copyfirst_ starts at the primary HDU, and copylast_ goes on from wherever the input
 * then stands. The FITS library's inherited status joins the steps, as its reading and writing
 * calls do nothing once a failure is set.
 */
#include <fitsio.h>

#include <algorithm>
#include <cstddef>
#include <span>
#include <string>
#include <string_view>

#include "cfaces/cfaces.h"
#include "fitscalls/fitscalls.h"
#include "headers.h"
#include "libjyv/messages.h"

namespace {

// FLEN_CARD counts the terminating null, which a card's 80 characters don't.
constexpr std::size_t cardLength = FLEN_CARD - 1;

// Compared as beginnings, so END also takes ENDTIME.
constexpr std::string_view structureRoots[] = {
    "SIMPLE",  "BITPIX", "NAXIS",   "EXTEND",   "XTENSION", "PCOUNT", "GCOUNT",
    "TFIELDS", "TTYPE",  "TBCOL",   "TFORM",    "TUNIT",    "THEAP",  "TDIM",
    "GROUPS",  "END",    "EXTNAME", "CHECKSUM", "DATASUM"};
// Only copyhead_ asks for these. ZTILE1 matches, ZENITH doesn't.
constexpr std::string_view tileRoots[] = {"ZIMAGE",  "ZCMPTYPE", "ZNAME",  "ZVAL",  "ZTILE",
                                          "ZBITPIX", "ZNAXIS",   "ZSCALE", "ZZERO", "ZBLANK"};
constexpr std::string_view scaleRoots[] = {"TSCAL", "TZERO", "TNULL", "TDISP",  "BSCALE", "BZERO",
                                           "BUNIT", "BLANK", "CTYPE", "CRPIX",  "CROTA",  "CRVAL",
                                           "CDELT", "TLMIN", "TLMAX", "OPTIC",  "TCRPX",  "TCRVL",
                                           "TCDLT", "TCTYP", "TCROT", "PLTSCL", "TCD"};
/// Further descriptions of columns, which only xcopynoscale_ leaves out.
constexpr std::string_view columnRoots[] = {"MTYPE", "MFORM", "TCNAM", "TCUNI", "TDMIN", "TDMAX"};

bool beginsWithOneOf(std::span<const std::string_view> roots, std::string_view card) {
    return std::ranges::any_of(roots, [&](auto root) { return card.starts_with(root); });
}

/// Blank cards, and keywords of up to six letters without anything behind them.
bool isShort(std::string_view card) {
    // For a blank card find_last_not_of gives npos, and adding 1 wraps to 0, which counts as
    // short.
    constexpr std::size_t longest = 6;
    return card.find_last_not_of(' ') + 1 <= longest;
}

/// Ends at the first failure, and returns the card at which it came.
template <typename Choice>
std::string copyCards(fitsfile* input, fitsfile* output, int* status, Choice isWanted) {
    int count = 0;
    // The count is without the END card. When status has failed before the call, count stays 0, so
    // the result is empty as after a success.
    fits_get_hdrspace(input, &count, nullptr, status);
    for (int i = 1; i <= count && *status == 0; ++i) {
        char card[FLEN_CARD] = "";
        fits_read_record(input, i, card, status);
        std::string padded = card;
        // The tests get all 80 characters, whereas the output gets the card as it was read.
        padded.resize(cardLength, ' ');
        if (*status == 0 && isWanted(padded)) fits_write_record(output, card, status);
        // Padding makes this text never empty, so callers can tell it from the success below.
        if (*status) return padded;
    }
    return "";
}

/// Adds the current HDU at the output's end.
void appendHdu(fitsfile* input, fitsfile* output, int* status) {
    fits_create_hdu(output, status);
    fits_copy_hdu(input, output, 0, status);
}

/// Moves on; false at the last HDU, and after a failure.
bool hasNextHdu(fitsfile* file, int* status) {
    int hdu = 0;
    fits_get_hdu_num(file, &hdu);
    return fitscalls::moveTo(file, hdu + 1, status);
}

void reportPadded(std::string message) {
    message.resize(cardLength, ' ');
    jyv::error(message);
}

}  // namespace

void copyhead_(const int* input, const int* output, const int* withoutStructure,
               const int* withoutScale, CardChoice exclude, CardChoice include, int* status) {
    const auto isLeftOut = [&](const std::string& card) {
        if (*withoutStructure &&
            (beginsWithOneOf(structureRoots, card) || beginsWithOneOf(tileRoots, card)))
            return true;
        // Blank cards go with the scale, not with the structure.
        return *withoutScale && (beginsWithOneOf(scaleRoots, card) || isShort(card));
    };
    const auto isChosen = [](CardChoice choice, const std::string& card) {
        return choice(card.c_str(), static_cast<int>(card.size())) != 0;
    };
    const std::string failed =
        copyCards(CUnit2FITS(*input), CUnit2FITS(*output), status, [&](const std::string& card) {
            // The order matters: exclude is asked only about cards that the lists let through, and
            // include about those not wanted so far. It can thus bring back even a structural
            // card.
            return (!isLeftOut(card) && !isChosen(exclude, card)) || isChosen(include, card);
        });
    if (failed.empty()) return;
    jyv::error("COPYHEAD had trouble while copying the header record:");
    jyv::error(failed);
    jyv::error("Copying aborted.");
}

int baddummy_(const char*, int) { return 0; }
int gooddummy_(const char*, int) { return 0; }

// Unlike copyhead_, this keeps the cards of tileRoots and leaves a failure to status, without a
// message.
void xcopyscale_(const int* input, const int* output, int* status) {
    copyCards(CUnit2FITS(*input), CUnit2FITS(*output), status,
              [](const std::string& card) { return !beginsWithOneOf(structureRoots, card); });
}
// Blank cards are kept here, since isShort isn't asked.
void xcopynoscale_(const int* input, const int* output, int* status) {
    copyCards(CUnit2FITS(*input), CUnit2FITS(*output), status, [](const std::string& card) {
        return !beginsWithOneOf(structureRoots, card) && !beginsWithOneOf(scaleRoots, card) &&
               !beginsWithOneOf(columnRoots, card);
    });
}

void copyfirst_(const int* input, const int* output, const int* hduCount, const int* withPrimary,
                const int* withExtensions, const int* withHistory, const int* recordCount,
                const char* records, int* status, int recordLength) {
    // An earlier failure passes through without a message.
    if (*status) return;
    fitsfile *from = CUnit2FITS(*input), *to = CUnit2FITS(*output);
    fits_movabs_hdu(from, 1, nullptr, status);
    // Extensions need a primary HDU before them, so wanting them copies it even when withPrimary
    // is 0. The record count reserves header space for the history written below.
    if (*withPrimary || *withExtensions)
        fits_copy_hdu(from, to, *recordCount, status);
    else
        fits_write_grphdr(to, 1, SHORT_IMG, 0, nullptr, 0, 1, 1, status);
    for (int i = 0; *withHistory && i < *recordCount; ++i) {
        // Records lie back to back without terminators: with a length of 5, record 1 starts at
        // character 5.
        const char* record = records + std::ptrdiff_t{i} * recordLength;
        fits_write_history(to, cfaces::fromPadded(record, recordLength).c_str(), status);
    }
    // Also reached when a history record failed.
    if (*status) return reportPadded(" Error creating primary array");
    if (!*withExtensions) return;
    // The primary is HDU 1 and already done, so an hduCount of 3 gives two rounds. One that is too
    // large ends in a failed move.
    for (int i = 1; i < *hduCount && *status == 0; ++i) {
        fits_movrel_hdu(from, 1, nullptr, status);
        appendHdu(from, to, status);
    }
    if (*status) reportPadded(" Error copying extensions");
}

// The input ends up at its last HDU, so a second call adds nothing.
void copylast_(const int* input, const int* output, int* status) {
    fitsfile *from = CUnit2FITS(*input), *to = CUnit2FITS(*output);
    while (hasNextHdu(from, status)) appendHdu(from, to, status);
}

void fcopyr_(const int* input, const int* inputRow, const int* output, const int* outputRow,
             const int* byteCount, int* status) {
    constexpr int pieceSize = 2048;
    unsigned char piece[pieceSize];
    // 5000 bytes go in pieces of 2048, 2048 and 904. Bytes of a row count from 1, hence done + 1.
    // After a failed read the write does nothing, and the loop ends.
    for (int done = 0; done < *byteCount && *status == 0;) {
        const int size = std::min(pieceSize, *byteCount - done);
        fits_read_tblbytes(CUnit2FITS(*input), *inputRow, done + 1, size, piece, status);
        fits_write_tblbytes(CUnit2FITS(*output), *outputRow, done + 1, size, piece, status);
        done += size;
    }
}
