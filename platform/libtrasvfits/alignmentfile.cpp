/*
 * Makes an alignment from the keywords of a FITS header, or from one of two reserved names without
 * opening a file. Problems found in the header are thrown, and readAlign turns them into a message
 * and a null pointer by way of attempt.
 */
#include "alignmentfile.h"

#include <memory>
#include <stdexcept>
#include <string>

#include "alignmentkeywords.h"
#include "attempt.h"
#include "libqorfits_1.0/openfile.h"
#include "text/text.h"

void trasvfits::readAlignmentKeywords(qorfits::FilePtr file, ALIGN* align) {
    ROTMATRIX matrix;
    // Keywords count from 1, row first: elem[0][2] comes from ALIGNM13.
    for (int row = 0; row < 3; ++row)
        for (int column = 0; column < 3; ++column)
            matrix.elem[row][column] = qorfits::getKeyValDbl(
                file, "ALIGNM" + std::to_string(row + 1) + std::to_string(column + 1));
    if (setAlignMatrix(align, &matrix))
        throw std::runtime_error(qorfits::fileName(file) +
                                 ": ALIGNM11 to ALIGNM33 are no rotation matrix");
    const bool hasSign = qorfits::keywordExists(file, "ROLLSIGN");
    const bool hasOffset = qorfits::keywordExists(file, "ROLLOFF");
    // The sign is checked at full width, before the cast to int could change its value.
    const long long sign = hasSign ? qorfits::getKeyValLLong(file, "ROLLSIGN") : -1;
    if (sign != 1 && sign != -1)
        throw std::runtime_error(qorfits::fileName(file) + ": ROLLSIGN must be 1 or -1, not " +
                                 std::to_string(sign));
    align->roll_sign = static_cast<int>(sign);
    align->roll_offset = hasOffset ? qorfits::getKeyValDbl(file, "ROLLOFF") : 0;
}

ALIGN* readAlign(const char* name) {
    // Owns the alignment until release hands it to the caller, so that it is destroyed when
    // reading throws.
    std::unique_ptr<ALIGN, decltype(&destroyAlign)> align(allocateDefaultAlign(), destroyAlign);
    const bool isStandard = text::isEqualNoCase(name, "STANDARD");
    if (isStandard) align->roll_sign = -1;
    if (isStandard || text::isNone(name)) return align.release();
    return trasvfits::attempt(nullptr, [&] {
        const qorfits::OpenFile file(name);
        qorfits::move(file, 1);
        trasvfits::readAlignmentKeywords(file, align.get());
        return align.release();
    });
}
