/*
 * Writes cards as header records, and compares keywords of a file with given values. WriteHeader
 * appends the whole list, while WriteUpdatedHeader reads the stored header first and writes just
 * what differs; both go through write, which gets CFITSIO's appending or updating functions as a
 * table. The two Finish functions check the header's type before they call WriteHeader.
 * reportFitsFailure turns a CFITSIO status into a message and sets it back to 0, since CFITSIO's
 * functions do nothing while their status tells of an earlier failure.
 */
#include <cmath>
#include <cstring>
#include <optional>
#include <string>
#include <string_view>

#include "cards.h"
#include "fitscalls/fitscalls.h"
#include "fitsfailure.h"
#include "reports/messages.h"

using highfits::findCard;
using highfits::reportFitsFailure;

namespace {

// Digits behind the point. With an exponent they make 9 significant digits for a float, enough to
// tell any two floats apart, and 14 for a double.
constexpr int floatDecimals = 8, doubleDecimals = 13;

/// Whether digits before and behind the point, without an exponent, tell the value.
bool suitsFixedNotation(double value) {
    // Below 1e-3, 13 decimals leave few significant digits: 0.00012345678901234 would become
    // 0.0001234567890. NaN and infinities give false.
    constexpr double lowest = 1e-3, highest = 1e20;
    return value == 0 || (std::abs(value) >= lowest && std::abs(value) < highest);
}

/// Whole scales and zero points are written as such: readers look for them.
int fixedDecimals(const FitsCard& card) {
    const std::string_view keyword = card.keyword;
    const bool isScaling = keyword.starts_with("TZERO") || keyword.starts_with("TSCAL");
    // TZERO1 = 32768 gets no decimals, 0.5 gets 13. This reads number, so the card has to hold a
    // double.
    return isScaling && card.value.number == std::trunc(card.value.number) ? 0 : doubleDecimals;
}

/// CFITSIO's functions for keywords, which append a record or update it. Their names only differ in
/// their beginning.
struct KeywordFunctions {
    // Begins the name that messages show: "ffpk" and the "yj" from writeKeyword make ffpkyj.
    const char* family;
    decltype(&fits_write_key_flt) writeFloat;
    decltype(&fits_write_key_fixflt) writeFixedFloat;
    decltype(&fits_write_key_dbl) writeDouble;
    decltype(&fits_write_key_fixdbl) writeFixedDouble;
    decltype(&fits_write_key_lng) writeInteger;
    decltype(&fits_write_key_log) writeLogical;
    decltype(&fitscalls::writeText) writeText;
};

constexpr KeywordFunctions append{"ffpk",
                                  fits_write_key_flt,
                                  fits_write_key_fixflt,
                                  fits_write_key_dbl,
                                  fits_write_key_fixdbl,
                                  fits_write_key_lng,
                                  fits_write_key_log,
                                  fitscalls::writeText};
// These replace a keyword's record, or append one if there is none; the functions above append
// without looking for an old one.
constexpr KeywordFunctions update{"ffuk",
                                  fits_update_key_flt,
                                  fits_update_key_fixflt,
                                  fits_update_key_dbl,
                                  fits_update_key_fixdbl,
                                  fits_update_key_lng,
                                  fits_update_key_log,
                                  fitscalls::updateText};

/// Returns the rest of the name of the function that it called, null for a type that no card can
/// have.
const char* writeKeyword(const KeywordFunctions& use, fitsfile* file, const FitsCard& card,
                         int* status) {
    const char *key = card.keyword, *comment = card.comment;
    const auto& value = card.value;
    switch (card.type) {
        case valueFloat:
            use.writeFloat(file, key, value.real, floatDecimals, comment, status);
            return "ye";
        case valueFixedFloat:
            use.writeFixedFloat(file, key, value.real, floatDecimals, comment, status);
            return "yf";
        case valueFixedDouble:
            if (suitsFixedNotation(value.number)) {
                use.writeFixedDouble(file, key, value.number, fixedDecimals(card), comment, status);
                return "yg";
            }
            [[fallthrough]];
        // A valueFixedDouble that doesn't suit fixed notation ends up here too: 1e-5 is written
        // with an exponent.
        case valueDouble:
            use.writeDouble(file, key, value.number, doubleDecimals, comment, status);
            return "yd";
        case valueInteger:
            use.writeInteger(file, key, value.whole, comment, status);
            return "yj";
        case valueLogical:
            use.writeLogical(file, key, value.logical, comment, status);
            return "yl";
        case valueText:
            use.writeText(file, key, highfits::wholeText(card).c_str(), comment, status);
            return "ys";
        default:
            return nullptr;
    }
}

/// Returns false after a message if no card can have this type.
bool write(const KeywordFunctions& use, fitsfile* file, const FitsCard& card, const char* routine) {
    int status = 0;
    const char* function = writeKeyword(use, file, card, &status);
    if (function)
        reportFitsFailure(routine, (std::string(use.family) + function).c_str(), status);
    else
        Error(routine, "Unkown tag field detected");
    // A failure of CFITSIO itself is reported but still gives true, so the callers go on to the
    // next card; only an impossible type stops them.
    return function != nullptr;
}

void writeCommentary(fitsfile* file, const FitsCard& card) {
    int status = 0;
    const bool isComment = card.type == valueComment;
    (isComment ? fits_write_comment : fits_write_history)(file, card.comment, &status);
    reportFitsFailure("WriteHeader", isComment ? "ffpcom" : "ffphis", status);
}

bool isSameValue(const FitsCard& a, const FitsCard& b) {
    // The type counts as well as the value. Reading a header never makes the float types, so such
    // a card always counts as changed and is written again. A scale stored as a whole number is
    // read as valueFixedDouble, so it can match a card of that type.
    if (a.type != b.type) return false;
    switch (a.type) {
        case valueDouble:
        case valueFixedDouble:
            return a.value.number == b.value.number;
        case valueInteger:
            return a.value.whole == b.value.whole;
        case valueLogical:
            return a.value.logical == b.value.logical;
        case valueText:
            return highfits::wholeText(a) == highfits::wholeText(b);
        default:
            return false;
    }
}

bool isCommentary(const FitsCard& card) {
    return card.type == valueComment || card.type == valueHistory;
}

void writeLines(fitsfile* file, const char* text, const char* routine, const char* function,
                int (*write)(fitsfile*, const char*, int*)) {
    if (!text) return;
    constexpr int cardText = 70;
    char** lines = nullptr;
    const int count = SplitLines(text, cardText + 1, &lines);
    for (int i = 0, status = 0; i < count; ++i) {
        write(file, lines[i], &status);
        reportFitsFailure(routine, function, status);
    }
}

}  // namespace

bool highfits::reportFitsFailure(const char* routine, const char* function, int& status) {
    if (status == 0) return false;
    char text[FLEN_STATUS] = "";
    fits_get_errstatus(status, text);
    Error(routine, "FITSIO routine %s returned error #%d: %s", function, status, text);
    // readType and writeLines pass the same status to their next call, which would do nothing
    // without this.
    status = 0;
    return true;
}

int WriteHeader(fitsfile* file, const FitsHeader* header) {
    // The list's order becomes the file's, so the keywords that FITS wants first must stand first
    // in the list.
    for (const FitsCard* card = header->first; card; card = card->next) {
        if (isCommentary(*card))
            writeCommentary(file, *card);
        else if (!write(append, file, *card, "WriteHeader"))
            return 1;
    }
    return 0;
}

int WriteUpdatedHeader(fitsfile* file, const FitsHeader* header) {
    // Each card is compared with the header as it was before the first update. Keywords that only
    // the file has stay there.
    FitsHeader stored = RetrieveFitsHeader(file);
    bool isComplete = true;
    for (const FitsCard* card = header->first; card && isComplete; card = card->next) {
        if (isCommentary(*card)) continue;
        // A card can't hold all that a record may, such as a long comment.
        const FitsCard* old = findCard(stored, card->keyword);
        if (old && isSameValue(*old, *card) && std::strcmp(old->comment, card->comment) == 0)
            continue;
        isComplete = write(update, file, *card, "WriteUpdatedHeader");
    }
    // The loop ends early instead of returning, so that the cards read from the file are released
    // in either case.
    ReleaseBintable(&stored, nullptr);
    return isComplete ? 0 : 1;
}

int FinishPrimaryHeader(fitsfile* file, const FitsHeader* header) {
    // A wrong type goes to PrgExit, not back to the caller as 1. No HDU is made here: the cards go
    // into the current one.
    if (header->type != IMAGE_HDU) {
        Error("FinishPrimaryHeader", "FITS header is not of type PRIMARY");
        PrgExit(exitMismatch);
    }
    return WriteHeader(file, header);
}

// NAXIS1 and TFIELDS are taken from the header's cards, not from the table, so EndBintableHeader
// has to be called first.
int FinishBintableHeader(fitsfile* file, const FitsHeader* header, const BintableInfo*) {
    if (header->type != BINARY_TBL) {
        Error("FinishBintableHeader", "FITS header is not of type BINTABLE");
        PrgExit(exitMismatch);
    }
    int status = 0;
    fits_create_hdu(file, &status);
    reportFitsFailure("FinishBintableHeader", "ffcrhd", status);
    return WriteHeader(file, header);
}

void WriteComment(fitsfile* file, const char* text) {
    writeLines(file, text, "WriteComment", "ffpcom", fits_write_comment);
}

void WriteHistory(fitsfile* file, const char* text) {
    writeLines(file, text, "WriteHistory", "ffphis", fits_write_history);
}

int KeyWordMatch(fitsfile* file, const char* keyword, ValueType type, const void* value,
                 void* valueOut) {
    int status = 0;
    // The reading is done before the call, as its argument, so status already tells how it went. A
    // missing keyword counts as a failure: it gives a message and 0, and valueOut is left alone.
    // Otherwise valueOut receives the value even if it doesn't match.
    const auto compare = [&]<typename T>(const char* function, std::optional<T> read) {
        if (reportFitsFailure("KeyWordMatch", function, status)) return 0;
        if (valueOut) std::memcpy(valueOut, &*read, sizeof *read);
        // Exact equality in the type read: a record of 0.1 matches the float 0.1f, but read as
        // valueDouble it doesn't match double(0.1f).
        return int(*read == *static_cast<const T*>(value));
    };
    char text[FLEN_VALUE] = "";
    switch (type) {
        case valueFloat:
            return compare("ffgkye", fitscalls::readKey<float>(file, keyword, &status));
        case valueDouble:
            return compare("ffgkyd", fitscalls::readKey<double>(file, keyword, &status));
        case valueInteger:
            return compare("ffgkyj", std::optional<std::int64_t>(
                                         fitscalls::readKey<long long>(file, keyword, &status)));
        // value and valueOut point to an int here, whereas a logical card holds a byte.
        case valueLogical:
            return compare("ffgkyl",
                           std::optional<int>(fitscalls::readKey<bool>(file, keyword, &status)));
        case valueText:
            fits_read_key_str(file, keyword, text, nullptr, &status);
            if (reportFitsFailure("KeyWordMatch", "ffgkys", status)) return 0;
            if (valueOut) std::strcpy(static_cast<char*>(valueOut), text);
            return std::strcmp(text, static_cast<const char*>(value)) == 0;
        default:
            Error("KeyWordMatch", "Illegal value tag field");
            return 0;
    }
}
