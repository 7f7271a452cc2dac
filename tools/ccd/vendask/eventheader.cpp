/*
 * Collects what the corrections need from the event table's header into one Keywords: lists with a
 * value for each CCD segment, window and charge injection settings, and the null values and limits
 * of columns. readKeywords does it in one pass and fails at the first column that lacks a null
 * value or range it needs, so its caller gets complete keywords or none. Lists go through
 * parseIntegerList, which is lenient about short texts. The limits of CCD and segment are narrowed
 * at the end to what the lists can hold.
 */
#include "eventheader.h"

#include <algorithm>
#include <cstdlib>
#include <limits>
#include <sstream>

#include "eventrow.h"
#include "libqorlog_1.0/report.h"
#include "parametervalues/numberlist.h"
#include "text/text.h"

using qorlog::fail;
using qorlog::logDebug;

namespace vendasklib {
namespace {

void readList(qorfits::FilePtr events, const std::string& key, int (&values)[8]) {
    parseIntegerList(qorfits::getKeyValStr(events, key), 8, values);
}

int readInt(qorfits::FilePtr events, const std::string& key) {
    return static_cast<int>(qorfits::getKeyValLLong(events, key));
}

// The parameter either names the header's own list, in any case and with blanks around it, or is
// one number that then holds for all eight segments.
void readEventThresholds(qorfits::FilePtr events, const std::string& evtthre, int (&values)[8]) {
    if (text::isEqualNoCase(text::trimmed(evtthre), "DEFAULT"))
        readList(events, "EVENTTHR", values);
    else
        std::fill_n(values, 8, parametervalues::wholeNumberOf("evtthre", evtthre));
}

long long readNull(qorfits::FilePtr events, const std::string& column) {
    long long null = 0;
    if (!qorfits::columnNull(events, column, null)) fail(column + " column lacks TNULL");
    return null;
}

// The value that marks a null depends on the column. PHA has nullPha, which renewNulls puts in
// place of nulls; PHAS has the TNULL of its header; the floating-point columns have NaN. NaN
// compares unequal even to itself, so users of the result need isnan for it.
double readStartNull(qorfits::FilePtr events, const std::string& startColumn) {
    if (startColumn == "PHA") return nullPha;
    if (startColumn != "PHAS") return std::numeric_limits<double>::quiet_NaN();
    long long null = 0;
    if (!qorfits::columnNull(events, startColumn, null)) fail(startColumn + " column lacks TNULL.");
    return static_cast<double>(null);
}

// The null value is passed in for the log line only; it plays no part in the range.
void readRange(qorfits::FilePtr events, const std::string& column, long long null,
               long long& lowest, long long& highest) {
    if (!qorfits::columnRange(events, column, lowest, highest))
        fail("Failed to get TLMIN or TLMAX in column " + column);
    logDebug() << column << " MIN: " << lowest << " MAX: " << highest << " NULL: " << null
               << std::endl;
}

}  // namespace

Keywords readKeywords(qorfits::FilePtr events, const Params& par) {
    Keywords keywords;
    readList(events, "HUCLEGTH", keywords.m_huclegth);
    readList(events, "VUCHEGHT", keywords.m_vucheght);
    readList(events, "IMGHEGHT", keywords.m_imgheght);
    readList(events, "ACTVNODE", keywords.m_actvnode);
    readEventThresholds(events, par.evtthre, keywords.m_eventThresholds);
    keywords.m_winSt = readInt(events, "WIN_ST");
    keywords.m_winSize = readInt(events, "WIN_SIZE");
    keywords.m_ciStatus = readInt(events, "CISTATUS");
    keywords.m_ciPeriod = readInt(events, "CIPERIOD");
    keywords.m_ciOffset = readInt(events, "CIOFFSET");
    keywords.m_ciFirst = readInt(events, "CIFIRST");
    // The period matters only when charge is injected and a correction for trails or CTI is asked
    // for; other runs accept a header with zero or less here.
    if (keywords.m_ciStatus == 1 && keywords.m_ciPeriod < 1 && (par.chtrailcor || par.cticor))
        fail("CIPERIOD keyword should be positive with charge injection, not " +
             std::to_string(keywords.m_ciPeriod));

    keywords.m_nullCcdid = readNull(events, "CCD_ID");
    keywords.m_nullSegment = readNull(events, "SEGMENT");
    keywords.m_nullReadnode = readNull(events, "READNODE");
    keywords.m_nullRawx = readNull(events, "RAWX");
    keywords.m_nullActy = readNull(events, "ACTY");
    keywords.m_nullAdcave = readNull(events, "ADCAVE");
    keywords.m_nullStartcol = readStartNull(events, par.startcol);

    readRange(events, "CCD_ID", keywords.m_nullCcdid, keywords.m_minCcdid, keywords.m_maxCcdid);
    readRange(events, "SEGMENT", keywords.m_nullSegment, keywords.m_minSegment,
              keywords.m_maxSegment);
    readRange(events, "READNODE", keywords.m_nullReadnode, keywords.m_minReadnode,
              keywords.m_maxReadnode);
    readRange(events, "RAWX", keywords.m_nullRawx, keywords.m_minRawx, keywords.m_maxRawx);
    readRange(events, "ACTY", keywords.m_nullActy, keywords.m_minActy, keywords.m_maxActy);
    logDebug() << "ADCAVE NULL: " << keywords.m_nullAdcave << std::endl;
    logDebug() << par.startcol << " NULL: " << keywords.m_nullStartcol << std::endl;
    // The lists of eight have no place for other CCDs and segments, whatever the columns allow.
    keywords.m_minCcdid = std::max(keywords.m_minCcdid, 0LL);
    // With CCD 3 and segment 1 as the highest, Event::segmentIndex reaches 2 * 3 + 1 = 7, the last
    // place in a list of eight.
    keywords.m_maxCcdid = std::min(keywords.m_maxCcdid, 3LL);
    keywords.m_minSegment = std::max(keywords.m_minSegment, 0LL);
    keywords.m_maxSegment = std::min(keywords.m_maxSegment, 1LL);
    return keywords;
}

// Brackets and blanks at the ends are cut off before the split at commas. strtol skips leading
// blanks and gives 0 for a field without a number, so an empty text fills the list with zeros.
void parseIntegerList(const std::string& text, int count, int* values) {
    const size_t first = text.find_first_not_of(" ("), last = text.find_last_not_of(" \n)");
    std::istringstream fields(first == text.npos ? "" : text.substr(first, last - first + 1));
    std::string field;
    for (int i = 0; i < count; ++i) {
        // Once the text is used up, getline fails without touching field, so the last number is
        // repeated: "(3,5)" with a count of 4 gives 3, 5, 5, 5. Moving field into the loop would
        // turn the repeats into zeros.
        std::getline(fields, field, ',');
        values[i] = static_cast<int>(std::strtol(field.c_str(), nullptr, 10));
    }
}

}  // namespace vendasklib
