/*
 * Turns one element of a table cell into a text, and works out how wide columns are when shown.
 * cellText puts the element's place and a status into a Cell, textOf picks a reader by the letter
 * in the format, and the readers leave failures in that status, which cellText judges at the end.
 * Column formats are tried in the order display format, then usual one. fcclwd_ builds on the
 * widths from fcbfml_ and fcafml_, and fdmpsl_ replaces the display format of columns whose
 * scaling can turn whole numbers into fractions.
 */
#include "cellvalues.h"

#include <algorithm>
#include <cmath>

#include "celltexts/celltexts.h"
#include "cfaces/cfaces.h"
#include "editdescriptors/editdescriptors.h"
#include "fitscalls/fitscalls.h"
#include "libjyv/messages.h"
#include "messages/messages.h"

using cfaces::fromPadded;
using editdescriptors::write;
using std::string;

namespace {

constexpr const char* nullText = "INDEF";

// The status is shared by the library calls for this element, so after a failure the later ones do
// nothing and the first error is kept.
struct Cell {
    fitsfile* table;
    int column;
    long long row, element;
    int status = 0;
};

// The null flag stands beside the value, so no number has to be reserved as a mark for nulls.
template <typename Value>
struct Element {
    Value value{};
    char isNull = 0;
};

template <typename Value>
Element<Value> read(Cell& cell, int type) {
    Element<Value> element;
    int anyNull = 0;
    fits_read_colnull(cell.table, type, cell.column, cell.row, cell.element, 1, &element.value,
                      &element.isNull, &anyNull, &cell.status);
    return element;
}

string readText(Cell& cell) {
    const auto texts =
        celltexts::read(cell.table, cell.column, cell.row, cell.element, 1, nullText, &cell.status);
    return texts.empty() ? "" : texts.front();
}

// These descriptors need an integer argument, while the others are given the double as it is.
bool isWhole(const string& format) { return format.find_first_of("IZO") != format.npos; }

/// With the display format, or else with the usual one.
string realText(double value, const string& display, const string& usual) {
    // A display format that can't be used for a real number, such as I4, gives no text here, and
    // the usual format takes over.
    const auto text = display.empty() ? std::nullopt : write("(" + display + ")", {value});
    return text ? *text : write(usual, {value}).value_or("");
}

/// The same for a column of whole numbers, which may be scaled.
string wholeText(double value, const string& display, const string& usual) {
    constexpr double wholeLimit = 9e18;
    const auto in = [&](const string& format) -> std::optional<string> {
        if (!isWhole(format)) return write(format, {value});
        // llround is defined only for results that fit into a long long, whose limit is about
        // 9.22e18. A larger value gives no text, so wholeText goes on to the usual format.
        if (std::abs(value) > wholeLimit) return {};
        return write(format, {std::llround(value)});
    };
    const auto text = display.empty() ? std::nullopt : in("(" + display + ")");
    return text ? *text : in(usual).value_or("");
}

template <typename Real>
string complexText(Cell& cell, const char* format) {
    Real parts[2] = {};
    char isNull[2] = {};
    int anyNull = 0;
    if constexpr (std::is_same_v<Real, float>)
        fits_read_colnull_cmp(cell.table, cell.column, cell.row, cell.element, 1, parts, isNull,
                              &anyNull, &cell.status);
    else
        fits_read_colnull_dblcmp(cell.table, cell.column, cell.row, cell.element, 1, parts, isNull,
                                 &anyNull, &cell.status);
    // anyNull is set when either part is undefined, so half a pair is never shown.
    return anyNull ? nullText : write(format, {double{parts[0]}, double{parts[1]}}).value_or("");
}

string logicalText(Cell& cell) {
    const auto [value, isNull] = read<char>(cell, TLOGICAL);
    return isNull ? "U" : value ? "T" : "F";
}

string longText(Cell& cell) {
    const auto [value, isNull] = read<LONGLONG>(cell, TLONGLONG);
    return isNull ? nullText : write("(I20)", {static_cast<long long>(value)}).value_or("");
}

string numberText(Cell& cell, char letter, const string& format, const string& display) {
    int hduType = 0;
    fits_get_hdu_type(cell.table, &hduType, &cell.status);
    const string own = "(" + format + ")";
    const auto [value, isNull] = read<double>(cell, TDOUBLE);
    if (isNull) return nullText;
    switch (letter) {
        case 'E':
            return realText(value, display, "(1PE15.7)");
        case 'D':
            return realText(value, display, "(1PE23.15)");
        case 'F':
            return realText(value, display, own);
        case 'J': {
            constexpr double tooLarge = 2147483648.0;
            // From 2147483648 on, which an unsigned column can reach, the value is written as a
            // real without decimals: 3000000000 becomes "3000000000.", whose point fills the
            // eleventh place.
            return wholeText(value, display, value >= tooLarge ? "(F11.0)" : "(I11)");
        }
        default:
            // This is reached for X, B and I. An ASCII field such as I9 can hold more digits than
            // a short integer and keeps its own width, while six places are enough for -32768.
            return wholeText(value, display, hduType == ASCII_TBL ? own : "(I6)");
    }
}

/// The first of these letters that the format holds decides.
string textOf(Cell& cell, const string& format, const string& display) {
    constexpr std::string_view letters = "AJKEDXBILCMF";
    const auto found = std::ranges::find_if(
        letters, [&](char letter) { return format.find(letter) != format.npos; });
    if (found == letters.end()) return "";
    switch (*found) {
        case 'A':
            return readText(cell);
        case 'K':
            return longText(cell);
        case 'L':
            return logicalText(cell);
        case 'C':
            return complexText<float>(cell, "('(',1PE15.7,',',1PE15.7,')')");
        case 'M':
            return complexText<double>(cell, "('(',1PE23.15,',',1PE23.15,')')");
        default:
            return numberText(cell, *found, format, display);
    }
}

/// An element outside the cell is no error, as in a short list.
bool isOutside(int status) { return status == BAD_ELEM_NUM || status == 318 || status == 319; }

struct Scaling {
    double scale = 1, zero = 0;
    // FITS has no unsigned 16 or 32 bit columns of its own; by convention they are signed ones
    // with a scale of 1 and these offsets. The values are still whole, so they need no real
    // format.
    bool isUnsigned(const string& format) const {
        constexpr double shortZero = 32768, longZero = 2147483648.0;
        return scale == 1 && ((format.find('I') != format.npos && zero == shortZero) ||
                              (format.find('J') != format.npos && zero == longZero));
    }
};

// A missing key leaves the default in value and isn't an error. Another failure stays in status,
// and a further call then returns at once.
void readIfThere(fitsfile* table, const string& key, double& value, int* status) {
    if (*status != 0) return;
    if (const auto found = fitscalls::readKey<double>(table, key, status)) value = *found;
    if (*status == KEY_NO_EXIST) *status = 0;
}

}  // namespace

string quvels::cellText(fitsfile* table, int column, long long row, long long element,
                        const string& format, const string& display) {
    Cell cell{table, column, row, element};
    // The mark separates this call's messages from earlier ones, so that clearing an expected
    // failure doesn't remove those. It has to be cleared after a success too, or marks would pile
    // up on the library's message stack.
    fits_write_errmark();
    const string text = textOf(cell, format, display);
    if (cell.status == 0 || isOutside(cell.status)) {
        fits_clear_errmark();
        return cell.status == 0 ? text : "";
    }
    jyv::error("FCB2S 2.1 error for data type:    " + format.substr(0, 8));
    reportFitsStatus(cell.status);
    return "";
}

void fcb2s_(const int* unit, const int* column, const int* row, const int* element,
            const char* format, const char* display, char* text, int formatLength,
            int displayLength, int textRoom) {
    cfaces::toPadded(
        quvels::cellText(CUnit2FITS(*unit), *column, *row, *element,
                         fromPadded(format, formatLength), fromPadded(display, displayLength)),
        text, textRoom);
}

int fcbfml_(const int* type, const int*, const int* width) {
    switch (*type) {
        case TBIT:
        case TBYTE:
        case TSHORT:
            return 6;
        case TLOGICAL:
            return 1;
        case TSTRING:
            return *width;
        case TLONG:
            return 11;
        case TFLOAT:
            return 15;
        case TLONGLONG:
            return 21;
        case TDOUBLE:
            return 23;
        case TCOMPLEX:
            // Two numbers of 15 places, two parentheses and a comma make 33; with 23 places each
            // they make 49.
            return 33;
        case TDBLCOMPLEX:
            return 49;
        default:
            return 0;
    }
}

int fcafml_(const char* format, int length) {
    const string text = fromPadded(format, length);
    const std::size_t letter = text.find_last_of("IAFED");
    if (letter == text.npos) return 0;
    // The digits between the letter and the point are the width: "E15.7" gives 15, and "I4", which
    // has no point, is read to its end and gives 4.
    const std::size_t start = letter + 1, end = std::min(text.find('.', start), text.size());
    return editdescriptors::readInteger("(BN,I3)", text.substr(start, end - start)).value_or(0);
}

// Only the first character counts, and an empty format is unknown. An unknown format leaves type
// as it was. status is overwritten in either case, whatever it held before.
void fcasfm_(const char* format, int* type, int* status, int length) {
    switch (length > 0 ? *format : ' ') {
        case 'I':
            *type = TLONG;
            break;
        case 'A':
            *type = TSTRING;
            break;
        case 'F':
        case 'E':
            *type = TFLOAT;
            break;
        case 'D':
            *type = TDOUBLE;
            break;
        default:
            *status = 500;
            return;
    }
    *status = 0;
}

void fcclwd_(const char* name, const char* units, const char* format, const int* tableType,
             const int* showsName, const int* showsUnits, const int* areEqual, int* nameWidth,
             int* unitsWidth, int* valueWidth, int nameLength, int unitsLength, int formatLength) {
    *nameWidth = fcstln_(name, nameLength);
    *unitsWidth = fcstln_(units, unitsLength);
    if (*tableType == 1) {
        *valueWidth = fcafml_(format, formatLength);
    } else if (*valueWidth == 0) {
        string text = fromPadded(format, formatLength);
        int type = 0, status = 0;
        long repeat = 0, width = 0;
        fits_binary_tform(text.data(), &type, &repeat, &width, &status);
        // The library gives variable-length lists a negative type code; without the sign they get
        // the width of their element type.
        const int code = std::abs(type), count = static_cast<int>(repeat);
        const int characters = static_cast<int>(width);
        *valueWidth = fcbfml_(&code, &count, &characters);
    }
    // A hidden name or unit counts as 0, but the value's width is taken as it is and isn't widened
    // itself. "ENERGY", "keV" and I4, all shown, give the widths 6, 6 and 4.
    if (*areEqual == 0) return;
    *nameWidth = *unitsWidth = std::max(
        {*valueWidth, *showsName != 0 ? *nameWidth : 0, *showsUnits != 0 ? *unitsWidth : 0});
}

void fdmpsl_(const int* unit, const int* column, const char* format, char* display, int* width,
             int* status, int formatLength, int displayLength) {
    const string form = fromPadded(format, formatLength), number = std::to_string(*column);
    if (*status != 0 || form.find_first_of("BIJ") == form.npos) return;
    Scaling scaling;
    readIfThere(CUnit2FITS(*unit), "TSCAL" + number, scaling.scale, status);
    readIfThere(CUnit2FITS(*unit), "TZERO" + number, scaling.zero, status);
    if (*status != 0) return jyv::error(" Error determining scaling");
    // Here display and width stay as the caller set them. A TSCAL of 0.5, however, makes a stored
    // 1 mean 0.5, which a whole format couldn't show.
    if ((scaling.scale == 1 && scaling.zero == 0) || scaling.isUnsigned(form)) return;
    cfaces::toPadded("1PE15.7", display, displayLength);
    *width = 15;
}
