/*
 * Prints two closing summaries as lines whose parts stand at fixed places. The one for outputs
 * gives counts, time and rate for each column, or for all of them as one, and then the counts that
 * filters took away, if there are some. The one for inputs gives each column a heading and a row
 * of counts. Both cut names out of one packed Fortran array, fill a Line piece by piece and pass
 * it to echo. Nothing is kept between calls.
 */
#include "summaries.h"

#include <algorithm>
#include <cstddef>
#include <numeric>
#include <string>

#include "cfaces/cfaces.h"
#include "reports.h"

namespace {

using qvz::echo, qvz::fixedText;

/// A line of blanks with texts at places that count from 1.
class Line {
public:
    // The line is filled to its length first, as replace throws for a place behind the end of the
    // text. A text that runs past character 90 makes the string longer, so the second resize cuts
    // it. Later texts overwrite earlier ones.
    Line& put(std::size_t place, const std::string& text) {
        constexpr std::size_t length = 90;
        text_.resize(length, ' ');
        text_.replace(place - 1, text.size(), text);
        text_.resize(length);
        return *this;
    }
    void write() const { echo({text_}); }

private:
    std::string text_;
};

constexpr int countDecimals = 2, timeDecimals = 6;

struct Total {
    std::string name;
    double counts, exposure, byExposure, byIntensity;
};

void tellRemoved(const char* title, double counts, const char* advice) {
    Line().put(1, title).put(39, fixedText(counts, countDecimals)).write();
    echo({" ", "The number of counts removed by this filtering is not reflected above!", advice});
}

void tellTotal(const Total& total, const std::string& fileType, bool isOnly) {
    echo({" ", std::string(42, '-')});
    Line().put(1, "Column that is being output is: ").put(37, total.name).write();
    // The 14 characters of fileType end right before the next text: from 23 they reach 36, and the
    // counts start at 37.
    Line()
        .put(1, "Total Counts for FITS ")
        .put(23, fileType)
        .put(37, fixedText(total.counts, countDecimals))
        .write();
    Line()
        .put(1, "Total Time for FITS ")
        .put(21, fileType)
        .put(43, fixedText(total.exposure, timeDecimals).substr(2))
        .write();
    // Without exposure there is no rate, and words take the place of a division by zero.
    const std::string rate = total.exposure == 0
                                 ? "    Not Applicable  "
                                 : fixedText(total.counts / total.exposure, timeDecimals);
    Line().put(1, "Total Counts/Time for FITS ").put(28, fileType).put(42, rate.substr(1)).write();
    if (total.byExposure > 0)
        tellRemoved(isOnly ? "Total counts removed by MFRACEXP:" : "Total counts removed MFRACEXP:",
                    total.byExposure, "Set mfracexp=0.0 or INDEF to include these.");
    if (total.byIntensity > 0)
        tellRemoved("Total counts removed by MLC(SP)INTEN:", total.byIntensity,
                    "Set MLC(SP)INTEN=INDEF to include this data!");
}

/// Characters 10 to 19 of the usual text hold all but large numbers. Those lose their decimals.
std::string countText(double count) {
    constexpr std::size_t start = 9, length = 10;
    const std::string text = fixedText(count, countDecimals);
    if (text.find_first_not_of(' ') >= start) return text.substr(start, length);
    // Here the number starts before the tenth character. At least the last ten characters are
    // kept, and more if it needs them: one of 12 digits is given whole.
    const std::string whole = fixedText(count, 0);
    return whole.substr(std::min(whole.find_first_not_of(' '), whole.size() - length));
}

}  // namespace

void wrtlast2scr_(const char* names, double*, double* counts, const void*, double*, double*,
                  const int* columnCount, const char* option, double* removedByExposure,
                  double* removedByIntensity, const char* fileType, const double* exposures,
                  int nameLength, int optionLength) {
    constexpr std::size_t longestName = 20;
    constexpr int fileTypeLength = 14;
    // A single column keeps its own name even with the option "ONE".
    const bool areJoined = *columnCount > 1 && cfaces::fromPadded(option, optionLength) == "ONE";
    const int reported = areJoined ? 1 : *columnCount;
    const auto valueOf = [&](const double* values, int i) {
        // Joined columns add up their counts, while the exposure below is that of the first column
        // alone.
        return areJoined ? std::accumulate(values, values + *columnCount, 0.0) : values[i];
    };
    echo({" ", std::string(42, '^')});
    Line().put(1, "Total number of columns output is:").put(39, qvz::integerText(reported)).write();
    for (int i = 0; i < reported; ++i) {
        const char* name = names + std::ptrdiff_t{i} * nameLength;
        tellTotal({areJoined ? "Combination of many columns"
                             : cfaces::fromPadded(name, nameLength).substr(0, longestName),
                   valueOf(counts, i), exposures[i], valueOf(removedByExposure, i),
                   valueOf(removedByIntensity, i)},
                  std::string(fileType, fileTypeLength), reported == 1);
    }
}

void wrtupdate2scr_(const char* names, const double* totals, const double* good,
                    const double* byTime, const double* byPhase, const double* byChannel,
                    const double* byBits, const int* count, int nameLength) {
    constexpr std::size_t longestName = 13;
    for (int i = 0; i < *count; ++i) {
        const char* name = names + std::ptrdiff_t{i} * nameLength;
        Line line;
        line.put(1, cfaces::fromPadded(name, nameLength).substr(0, longestName));
        std::size_t place = 15;
        for (const double* counts : {totals, good, byTime, byPhase, byChannel}) {
            line.put(place, countText(counts[i]));
            // Ten characters and a blank: the numbers start at 15, 26, 37, 48 and 59, and that of
            // the bitmask at 70.
            place += 11;
        }
        if (byBits[i] > 0) line.put(place, countText(byBits[i]));
        echo({" "});
        Line()
            .put(1, "Column         Total      Good   Bad :  Time       Phase     Channel    ")
            .put(73, byBits[i] != 0 ? "Bitmask " : "")
            .write();
        line.write();
    }
}
