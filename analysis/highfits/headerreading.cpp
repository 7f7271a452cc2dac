/*
 * Turns the records of the current HDU into a list of typed cards. RetrieveFitsHeader takes the
 * HDU's type, then goes through the records by number up to END and splits each into keyword,
 * value and comment. A record without a value becomes commentary, a text that goes on in CONTINUE
 * records is read whole by its keyword, and the rest get the type that CFITSIO sees in the value.
 * As AddCard replaces a card of the same name, a repeated keyword leaves a single card.
 */
#include <charconv>
#include <cstring>
#include <string>
#include <string_view>

#include "cards.h"
#include "fitsfailure.h"

using highfits::reportFitsFailure;

namespace {

struct Record {
    char keyword[FLEN_KEYWORD] = "", value[FLEN_VALUE] = "", comment[FLEN_COMMENT] = "";
};

bool isScaling(std::string_view keyword) {
    return keyword.starts_with("TZERO") || keyword.starts_with("TSCAL");
}

/// Also with an exponent after "D".
double numberIn(std::string text) {
    // std::from_chars knows neither a "D" exponent nor a leading plus sign: "+1.5D3" is read as
    // "1.5E3", which gives 1500. Text that it can't read leaves 0.
    if (const std::size_t exponent = text.find_first_of("Dd"); exponent != text.npos)
        text[exponent] = 'E';
    const char* start = text.c_str() + (text[0] == '+');
    double number = 0;
    std::from_chars(start, text.c_str() + text.size(), number);
    return number;
}

/// What stands between the quotes, where two stand for one.
std::string unquoted(std::string_view value) {
    std::string text;
    // Starts behind the opening quote. At a quote, i moves on to the next character: the second of
    // a pair is kept, while the end of the value ends the text. 'it''s  ' gives it's, without the
    // blanks at its end.
    for (std::size_t i = 1; i < value.size(); ++i) {
        if (value[i] == '\'' && ++i == value.size()) break;
        text += value[i];
    }
    return text.substr(0, text.find_last_not_of(' ') + 1);
}

void addInteger(FitsHeader& header, const Record& record) {
    const char* start = record.value + (record.value[0] == '+');
    std::int64_t whole = 0;
    const auto result = std::from_chars(start, start + std::strlen(start), whole);
    // TZEROn and TSCALn become doubles even when written as whole numbers, as do integers beyond
    // 64 bits, such as 18446744073709551615.
    if (!isScaling(record.keyword) && result.ec == std::errc())
        return AddCard(&header, record.keyword, valueInteger, &whole, record.comment);
    const double number = numberIn(record.value);
    AddCard(&header, record.keyword, isScaling(record.keyword) ? valueFixedDouble : valueDouble,
            &number, record.comment);
}

void addValue(FitsHeader& header, const Record& record) {
    char kind = ' ';
    int status = 0;
    fits_get_keytype(record.value, &kind, &status);
    if (kind == 'C') {
        AddCard(&header, record.keyword, valueText, unquoted(record.value).c_str(), record.comment);
    } else if (kind == 'F') {
        const double number = numberIn(record.value);
        AddCard(&header, record.keyword, valueDouble, &number, record.comment);
    } else if (kind == 'I') {
        addInteger(header, record);
    } else if (kind == 'L') {
        const unsigned char isTrue = record.value[0] == 'T' || record.value[0] == 't';
        AddCard(&header, record.keyword, valueLogical, &isTrue, record.comment);
    }
}

void addCommentary(FitsHeader& header, const Record& record) {
    const char* text = record.comment;
    if (std::strncmp(text, "  ", 2) == 0) text += 2;
    if (std::toupper(record.keyword[0]) == 'C')
        AddComment(&header, text);
    else
        AddHistory(&header, text);
}

/// Whether the text of a card goes on in the next record.
bool isContinued(const char* value) { return std::string_view(value).ends_with("&'"); }

/// Puts the rest of a text, from the CONTINUE records behind it, into its card.
void addLongText(fitsfile* file, FitsHeader& header, const Record& record) {
    char *text = nullptr, comment[FLEN_COMMENT] = "";
    int status = 0;
    fits_read_key_longstr(file, record.keyword, &text, comment, &status);
    if (status == 0) AddCard(&header, record.keyword, valueText, text, comment);
    // CFITSIO allocated the text, so its own function releases it, after AddCard is done with it.
    if (text) fits_free_memory(text, &status);
}

void readType(fitsfile* file, FitsHeader& header) {
    int status = 0;
    // Moving by 0 stays in place and only tells the type.
    fits_movrel_hdu(file, 0, &header.type, &status);
    reportFitsFailure("RetrieveFitsHeader", "ffmrhd", status);
    if (header.type != IMAGE_HDU) return;
    constexpr int mostAxes = 10;
    long axes[mostAxes];
    fits_read_imghdr(file, mostAxes, nullptr, nullptr, &header.naxis, axes, nullptr, nullptr,
                     nullptr, &status);
    reportFitsFailure("RetrieveFitsHeader", "ffghpr", status);
}

}  // namespace

FitsHeader RetrieveFitsHeader(fitsfile* file) {
    FitsHeader header = EmptyHeader();
    readType(file, header);
    char card[FLEN_CARD] = "";
    // Records are asked for by number, so the search by keyword in addLongText doesn't make the
    // loop lose its place.
    for (int number = 1, status = 0;
         !fits_read_record(file, number, card, &status) && std::strcmp(card, "END") != 0;
         ++number) {
        // addLongText takes these together with the record that they continue.
        if (std::strncmp(card, "CONTINUE  ", 10) == 0) continue;
        Record record;
        int length = 0, parsing = 0;
        fits_get_keyname(card, record.keyword, &length, &parsing);
        fits_parse_value(card, record.value, record.comment, &parsing);
        reportFitsFailure("RetrieveFitsHeader", "ffghpr", parsing);
        if (record.value[0] == '\0' || std::isspace(record.value[0]))
            addCommentary(header, record);
        else if (isContinued(record.value))
            addLongText(file, header, record);
        else
            addValue(header, record);
    }
    return header;
}
