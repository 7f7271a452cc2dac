/// Keywords of the outputs.
#pragma once

#include <fitsio.h>

#include <string>
#include <vector>

namespace qvz {

/// Writes keywords into the current header. Those that fail are reported and left out.
class HeaderWriter {
public:
    explicit HeaderWriter(fitsfile* file) : file_(file) {}

    void text(const char* name, const std::string& value, const char* comment);
    void flag(const char* name, bool value, const char* comment);
    void integer(const char* name, long long value, const char* comment);
    void real(const char* name, double value, int decimals, const char* comment);
    /// In single precision.
    void shortReal(const char* name, float value, int decimals, const char* comment);
    void fixed(const char* name, float value, int decimals, const char* comment);
    /// An integer keyword NAMEI, and NAMEF with the fraction.
    void split(const std::string& name, double value, int decimals, const char* integerComment,
               const char* fractionComment);
    void date();
    /// The text may have any length.
    void longText(const std::string& name, const std::string& value, const char* comment);
    /// ROOT1, ROOT2 and so on.
    void texts(const std::string& root, const std::vector<std::string>& values,
               const char* comment);
    void longTexts(const std::string& root, const std::vector<std::string>& values,
                   const char* comment);
    void checksum();

private:
    template <typename Call>
    void write(const std::string& name, Call call);
    fitsfile* file_;
};

/// The first of two texts, unless it is "INDEF".
std::string chosenText(const std::string& text, const std::string& alternative);

enum class DateOrder { byMoment, byKind };  ///< date and time together, or both dates first

// What the observation block holds.
void writeDates(HeaderWriter& header, DateOrder order);
void writeReferenceDate(HeaderWriter& header);
void writePointing(HeaderWriter& header, const char* ra, const char* dec);
void writeComments(fitsfile* file);
void writeCreator(HeaderWriter& header);

}  // namespace qvz

#pragma GCC visibility push(default)
extern "C" {

/// Writes texts of any length as ROOTn, from n = first on. A first comment that ends in "&" serves
/// for all. Stops at the first failure, whose status it hands on.
void qvzftpklns_(const int* unit, const char* root, const int* first, const int* count,
                 const char* values, const char* comments, int* status, int rootLength,
                 int valueLength, int commentLength);
}
#pragma GCC visibility pop
