#pragma once

#include <array>
#include <string>

#include "ccdstatus.h"
#include "event.h"

namespace vendasklib {

/// The stages of processing. Each can be started from: its column holds the values.
enum class Stage { phas, evenOdd, trailCorr, ctiCorr, pha };

/// Throws for a column that holds no stage.
Stage stageOf(const std::string& column);

/// One row of the event file.
struct EventRow {
    long long number = 0;
    bool usable = false;  ///< as PROC_STATUS says
    char timeIsNull = 0;
    Event event;  ///< with the GRADE and PHA that were read
    int outerMost = 0;
    std::array<double, 25> phas{};  ///< the 3x3 pixels, in some files followed by those around them
    int phasMask[9] = {};
    ccdstatus::CcdStatusFlags status;

    // Read, and written back with the outcome.
    double pha = 0, pi = 0;
    int grade = 0;
    char phaIsNull = 0, gradeIsNull = 0;  ///< as read; nulls are written as values

    // Written on request: what was read, and the values after each stage.
    double phaCopy = 0;
    int gradeCopy = 0;
    Phas phasEvenOdd{}, phasTrailCorr{}, phasCtiCorr{};
    double phaSpth = 0;  ///< with gradeSpth, the outcome of the first grading
    int gradeSpth = 0;
};

/// What the row's column holds for a stage: nine pulse heights, or the PHA that was read.
const double* valuesOf(const EventRow& row, Stage stage);

inline constexpr int nullPha = 4096, nullGrade = -1;

/// Gives a PHA and a GRADE that were read as null the values that stand for null from now on.
void renewNulls(EventRow& row);
void nullOutputs(EventRow& row);
void nullFirstGrading(EventRow& row);
void nullDebugColumns(EventRow& row);

}  // namespace vendasklib
