/*
 * Gets the event table's columns ready for a run, ties them to one EventRow and declares their
 * limits. prepareColumns works out from the start column and the debug and copy switches which
 * columns to add, delete or fill. Its list of filled columns has to reach connectColumns, which
 * binds just those debug columns to the row. writeLimits sets keywords on columns that
 * prepareColumns has made sure of, so it must come after it. The null values it declares are the
 * ones that the row's null functions store.
 */
#include "eventcolumns.h"

#include <algorithm>
#include <cstdlib>

#include "libqorfits_1.0/columnlength.h"
#include "libqorlog_1.0/report.h"
#include "outputcolumns/outputcolumns.h"
#include "qormission.h"
#include "statuscolumn.h"

using outputcolumns::addColumn;
using qorlog::fail;
using qorlog::logInfo;

namespace vendasklib {
namespace {

struct EventColumn {
    const char* name;
    const char* format;
    const char* description;
    Stage stage = Stage::phas;  ///< whose outcome it holds
};

// A column added here also needs a connectIfFilled line with the same name in connectColumns;
// otherwise it is created, but no field of the row reaches it.
constexpr EventColumn debugColumns[] = {
    {"PHAS_EVENODD", "9D", "PHAS after vendask even/odd correction", Stage::evenOdd},
    {"PHAS_TRAILCORR", "9D", "PHAS after vendask charge trail correction", Stage::trailCorr},
    {"PHAS_CTICORR", "9D", "PHAS after vendask CTI correction", Stage::ctiCorr},
    {"PHA_SPTH", "1I", "PHA after vendask first grade iteration", Stage::ctiCorr},
    {"GRADE_SPTH", "1I", "GRADE after vendask first grade iteration", Stage::ctiCorr},
};
// No stage is given, because prepareCopyColumns goes by copygrade alone.
constexpr EventColumn copyColumns[] = {
    {"PHA_COPY", "1I", "PHA before vendask calculation"},
    {"GRADE_COPY", "1I", "GRADE before vendask calculation"},
};

void add(qorfits::FilePtr events, const EventColumn& column) {
    addColumn(events, {column.name, column.format, column.description});
}

void deleteColumnIfPresent(qorfits::FilePtr events, const char* column) {
    if (qorfits::haveColumn(events, column)) qorfits::deleteColumn(events, column);
}

/// PHAS may go on with the pixels around the 3x3.
void checkPixels(qorfits::FilePtr events) {
    constexpr long long pixels = 9;
    // A PHAS of 25 elements must pass, so only one with fewer than nine goes to checkLength.
    // PHAS_MASK is checked whatever its length.
    if (qorfits::columnLength(events, "PHAS") < pixels)
        qorfits::checkLength(events, "PHAS", pixels);
    qorfits::checkLength(events, "PHAS_MASK", pixels);
}

void prepareCopyColumns(qorfits::FilePtr events, bool wanted) {
    for (const EventColumn& column : copyColumns) {
        if (!wanted)
            deleteColumnIfPresent(events, column.name);
        else if (!qorfits::haveColumn(events, column.name))
            add(events, column);
        else
            logInfo(2) << "WARNING: Copygrade is yes, but " << column.name
                       << " column already exists. It will be overwritten." << std::endl;
    }
}

}  // namespace

// An unknown start column, a missing one and unsuitable pixel columns are dealt with before the
// first column is added or deleted, so these failures leave the table's columns as they were.
std::vector<std::string> prepareColumns(qorfits::FilePtr events, const Params& par) {
    const Stage start = stageOf(par.startcol);
    if (!qorfits::haveColumn(events, par.startcol)) fail("Start column does not exist");

    checkPixels(events);
    std::vector<std::string> filled;
    for (const EventColumn& column : debugColumns) {
        if (!par.debugcol) {
            deleteColumnIfPresent(events, column.name);
            continue;
        }
        // Starting from PHAS_TRAILCORR, the earlier PHAS_EVENODD is skipped whether present or
        // not, while PHAS_TRAILCORR itself and the later ones are listed for filling. Starting
        // from PHA, all debug columns are earlier: one that is present is kept, a missing one is
        // added and filled.
        const bool present = qorfits::haveColumn(events, column.name);
        // The start column doesn't tell what came before it; PHA is started from with PHAS at hand.
        if (column.stage < start && (present || start != Stage::pha)) continue;
        if (!present) add(events, column);
        // atoi stops at the letter, so "9D" gives 9 and "1I" gives 1. Columns left by an earlier
        // run come through here too.
        qorfits::checkLength(events, column.name, std::atoi(column.format));
        filled.emplace_back(column.name);
    }
    prepareCopyColumns(events, par.copygrade);
    return filled;
}

// Hands out addresses inside row, which therefore has to stay in place for as long as the router
// uses them.
void connectColumns(qorfits::Router& router, EventRow& row, qormission::ProcStatus& procStatus,
                    const Params& par, const std::vector<std::string>& filledColumns) {
    using enum qorfits::RWModeEnum;
    Event& event = row.event;
    router.connectScalar(readOnly, "TIME", event.time, &row.timeIsNull);
    router.connectScalar(readOnly, "CCD_ID", event.ccdId);
    router.connectScalar(readOnly, "SEGMENT", event.segment);
    router.connectScalar(readOnly, "READNODE", event.readNode);
    router.connectScalar(readOnly, "RAWX", event.rawx);
    router.connectScalar(readOnly, "ACTX", event.actx);
    router.connectScalar(readOnly, "ACTY", event.acty);
    router.connectScalar(readOnly, "P_OUTER_MOST", row.outerMost);
    router.connectScalar(readOnly, "ADCAVE", event.adcAve);
    router.connectFixedLengthArray(readOnly, "PHAS", row.phas.data(), nullptr, row.phas.size());
    procStatus.connect(router, readOnly);
    router.connectFixedLengthArray(readOnly, "PHAS_MASK", row.phasMask, nullptr,
                                   std::size(row.phasMask));

    // These go to the row's own fields, not to event.pha and event.grade, so that the outcome can
    // replace them while event keeps what was read. The null flags are what renewNulls looks at.
    router.connectScalar(readWrite, "PHA", row.pha, &row.phaIsNull);
    router.connectScalar(readWrite, "PI", row.pi);
    router.connectScalar(readWrite, "GRADE", row.grade, &row.gradeIsNull);
    ccdstatus::connectStatus(router, readWrite, row.status);
    if (par.copygrade) {
        router.connectScalar(writeOnly, "PHA_COPY", row.phaCopy);
        router.connectScalar(writeOnly, "GRADE_COPY", row.gradeCopy);
    }

    // Debug columns that aren't listed stay unbound, which is how those of earlier stages keep
    // their contents. The mode is readWrite because the start column can be among the listed ones
    // and its values have to be read first.
    const auto connectIfFilled = [&](const std::string& column, auto* values, long long count) {
        if (std::ranges::find(filledColumns, column) != filledColumns.end())
            router.connectFixedLengthArray(readWrite, column, values, nullptr, count);
    };
    connectIfFilled("PHAS_EVENODD", row.phasEvenOdd.data(), row.phasEvenOdd.size());
    connectIfFilled("PHAS_TRAILCORR", row.phasTrailCorr.data(), row.phasTrailCorr.size());
    connectIfFilled("PHAS_CTICORR", row.phasCtiCorr.data(), row.phasCtiCorr.size());
    connectIfFilled("PHA_SPTH", &row.phaSpth, 1);
    connectIfFilled("GRADE_SPTH", &row.gradeSpth, 1);
}

void writeLimits(qorfits::FilePtr events, const Params& par) {
    for (const char* column : {"PHA", "PI"}) {
        qorfits::setTLmin(events, column, 0);
        // With nullPha at 4096 the valid range ends at 4095, the upper limit that
        // gradeWithThreshold and applyGain clamp to, so a real value can't be taken for null.
        qorfits::setTLmax(events, column, nullPha - 1);
        qorfits::setTNull(events, column, nullPha);
    }
    qorfits::setTNull(events, "GRADE", nullGrade);
    // Both columns exist whenever debugcol is set: their stage is earlier only than a start from
    // PHA, where prepareColumns adds them if missing. The PHAS debug columns get no null value
    // here, as they are floating point and use NaN.
    if (par.debugcol) {
        qorfits::setTNull(events, "PHA_SPTH", nullPha);
        qorfits::setTNull(events, "GRADE_SPTH", nullGrade);
    }
    if (par.copygrade) {
        qorfits::setTNull(events, "PHA_COPY", nullPha);
        qorfits::setTNull(events, "GRADE_COPY", nullGrade);
    }
}

}  // namespace vendasklib
