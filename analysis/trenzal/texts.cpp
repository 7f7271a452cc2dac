/*
 * Changes, copies, compares and finds C strings, and writes dates and numbers as text. The case
 * functions share one in-place loop and return their argument, so calls can be nested; both list
 * searches share another loop, and the four date functions one strftime call. The two hexadecimal
 * writers use static buffers when they get none.
 */
#include "texts.h"

#include <bit>
#include <cctype>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <ctime>
#include <string>

#include "reports/messages.h"
#include "text/plainlocale.h"
#include "text/text.h"

namespace {

template <typename Change>
char* changed(char* text, Change change) {
    // The cast to unsigned char matters: toupper and tolower are undefined for negative values
    // other than EOF.
    for (char* letter = text; *letter; ++letter)
        *letter = static_cast<char>(change(static_cast<unsigned char>(*letter)));
    return text;
}

template <typename IsEqual>
int placeInList(const char* text, const char* const* list, unsigned count, IsEqual isEqual) {
    // With count 0 just the null entry ends the loop, so such a list must have one.
    for (unsigned i = 0; (count == 0 || i < count) && list[i]; ++i)
        if (isEqual(text, list[i])) return int(i);
    return -1;
}

void writeLocalTime(char* buffer, std::size_t size, const char* format) {
    const std::time_t now = std::time(nullptr);
    std::tm local{};
    std::strftime(buffer, size, format, localtime_r(&now, &local));
}

}  // namespace

char* toup(char* s) {
    return changed(s, [](int letter) { return std::toupper(letter); });
}

char* tolo(char* s) {
    return changed(s, [](int letter) { return std::tolower(letter); });
}

char* ChangeCase(char* s) {
    // The first letter decides for the whole text: "1aB" becomes "1AB", and "Ab" becomes "ab".
    // Without a letter nothing changes.
    const char* letter = s;
    while (*letter && !std::isalpha(static_cast<unsigned char>(*letter))) ++letter;
    if (!*letter) return s;
    return std::islower(static_cast<unsigned char>(*letter)) ? toup(s) : tolo(s);
}

char* StrRed(char* s) {
    for (char* end = s + std::strlen(s);
         end > s && std::isspace(static_cast<unsigned char>(end[-1]));)
        *--end = '\0';
    return s;
}

char* StrDup(const char* s) {
    const std::size_t size = std::strlen(s) + 1;
    auto* copy = static_cast<char*>(std::malloc(size));
    if (copy) return static_cast<char*>(std::memcpy(copy, s, size));
    Error("StrDup", "malloc failed to allocate %u bytes for new string", unsigned(size));
    return nullptr;
}

int stricmp(const char* a, const char* b) {
    // toup works in place, so copies are compared. Since they are capitals, '_' (95) sorts after
    // 'B' (66).
    std::string upperA = a, upperB = b;
    return std::strcmp(toup(upperA.data()), toup(upperB.data()));
}

int StrVecMatch(const char* s, const char* const* list, unsigned n) {
    return placeInList(s, list, n,
                       [](const char* a, const char* b) { return std::strcmp(a, b) == 0; });
}

int StrVecMatchI(const char* s, const char* const* list, unsigned n) {
    return placeInList(s, list, n, text::isEqualNoCase);
}

void GetDate(char* buf) { writeLocalTime(buf, 10, "%d/%m/%y"); }
void GetNewDate(char* buf) { writeLocalTime(buf, 12, "%Y-%m-%d"); }
void GetTime(char* buf) { writeLocalTime(buf, 10, "%H:%M:%S"); }
void GetYear(char* buf) { writeLocalTime(buf, 5, "%Y"); }

char* Unsigned2DecHex(std::uint32_t value, char* buf) {
    // 0x12345678 gives "1234.5678", ten bytes with the terminator. The next call without buf
    // overwrites this text.
    static char own[40];
    if (!buf) buf = own;
    std::sprintf(buf, "%.4X.%.4X", value >> 16, value & 0xFFFF);
    return buf;
}

char* Double2DecHex(double value, char* buf) {
    static char own[16];
    if (!buf) buf = own;
    constexpr double range = 65536;
    double whole = 0;
    // Infinity and NaN count as 0. fmod keeps the whole part within int, and the mask makes a
    // negative one a 16-bit complement, while the fraction loses its sign: -1.5 gives "FFFF.8000".
    const double fraction = std::modf(std::isfinite(value) ? value : 0, &whole);
    std::sprintf(buf, "%.4X.%.4X",
                 static_cast<unsigned>(static_cast<int>(std::fmod(whole, range))) & 0xFFFF,
                 static_cast<unsigned>(std::abs(fraction) * range));
    return buf;
}

char* FormatDouble(char* buf, double value) {
    const text::PlainLocale plain;
    const int length = std::sprintf(buf, "%.15G", value);
    // A whole number comes out of %G bare, so 3 becomes "3.0"; "1E+20" stays as it is.
    if (std::isfinite(value) && value == std::trunc(value) && !std::strchr(buf, 'E'))
        std::strcpy(buf + length, ".0");
    return buf;
}

int BigEndianMachine() { return std::endian::native == std::endian::big; }
