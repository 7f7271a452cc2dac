/*
 * Reads the mask and the source fractions of the pixels from text files, or makes even fractions
 * without a file. readPixels does the parsing and the checks for both kinds of file and hands each
 * value to a callback, in pixel order and once per pixel. The callbacks apply the rules of their
 * kind, and fractions are scaled only after the whole file has been read.
 */
#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <fstream>
#include <functional>
#include <numeric>
#include <sstream>
#include <vector>

#include "libqorlog_1.0/report.h"
#include "libzwutils_2.7/outputs.h"
#include "pixelarray.h"
#include "qorgen.h"

using qorlog::fail;
using qorqmv::pixelCount;

namespace branchlib {
namespace {

/// The numbers up to the first word that is none.
std::vector<double> numbersIn(const std::string& line) {
    std::vector<double> numbers;
    std::istringstream words(line);
    for (std::string word; words >> word && qorgen::isNumber(word);) {
        const double number = std::strtod(word.c_str(), nullptr);
        // A word like 1e999, which overflows to infinity, ends the list just as a word of text
        // does.
        if (!std::isfinite(number)) break;
        numbers.push_back(number);
    }
    return numbers;
}

struct PixelText {
    const char* kind;   ///< of file
    const char* value;  ///< what it gives each pixel
};

/// Passes on the value of each pixel in turn.
void readPixels(const std::string& path, const PixelText& text,
                const std::function<void(int pixel, double value)>& store) {
    zwutils::noteInput(path);
    std::ifstream file(path);
    int lineNumber = 0, next = 0;
    bool hasStarted = false;
    for (std::string line; std::getline(file, line);) {
        const std::string place = ": " + path + ", line " + std::to_string(++lineNumber);
        std::vector<double> numbers = numbersIn(line);
        // Until pixel 0 turns up, whatever stands before the first 0 of a line is dropped. A
        // heading with the numbers 3 and 2 leaves nothing and is skipped, while 5 0 1 leaves 0 and
        // 1 and starts the data.
        if (!hasStarted) numbers.erase(numbers.begin(), std::ranges::find(numbers, 0));
        hasStarted |= !numbers.empty();
        const bool isBlank = line.find_first_not_of(" \t\r") == line.npos;
        if (!hasStarted || isBlank) continue;
        if (numbers.size() < 2)
            fail(std::string("Error a line needs a pixel number and a ") + text.value + " value" +
                 place);
        // A line with a negative value is passed over without moving next on, so the pixel still
        // needs another line.
        if (numbers[1] < 0) continue;
        // Numbers must run from 0 without gaps or repeats; a 3.7 counts as 3. The second test
        // keeps surplus lines from storing a value past the end of the arrays.
        if (std::trunc(numbers[0]) != next || next == pixelCount)
            fail(std::string("Error incorrect pixel number in ") + text.kind + " file" + place);
        store(next++, numbers[1]);
    }
    // A file that can't be opened yields no lines and ends here as well, with next still 0.
    if (next != pixelCount)
        fail(std::string("Error not every pixel was assigned a ") + text.value +
             " value, please review " + text.kind + " file");
}

}  // namespace

PixelNumbers readMask(const std::string& file) {
    PixelNumbers mask{};
    readPixels(file, {"pixmask", "mask"}, [&](int pixel, double value) {
        if (value != 0 && value != 1)
            fail("Error pixmask values can only be 0 or 1, please review pixmask file");
        // The file's 1 means leave out, the mask's 1 means count, so the value is inverted.
        mask[pixel] = value == 0;
    });
    return mask;
}

PixelValues readFractions(const std::string& file) {
    PixelValues fractions{};
    readPixels(file, {"pixfrac", "fraction"}, [&](int pixel, double value) {
        // The calibration pixel needs its line like the others, but its value is ignored and its
        // share stays 0.
        if (pixel != calibrationPixel) fractions[pixel] = value;
    });
    const double sum = std::accumulate(fractions.begin(), fractions.end(), 0.0);
    if (sum == 0) fail("Error no pixel has a fraction above 0, please review pixfrac file");
    // Values of 2 and 6 become shares of 0.25 and 0.75.
    for (double& fraction : fractions) fraction /= sum;
    return fractions;
}

PixelValues evenFractions() {
    PixelValues fractions;
    // The calibration pixel gets nothing, so the others must share the whole among one pixel
    // fewer.
    fractions.fill(1.0 / (pixelCount - 1));
    fractions[calibrationPixel] = 0;
    return fractions;
}

}  // namespace branchlib
