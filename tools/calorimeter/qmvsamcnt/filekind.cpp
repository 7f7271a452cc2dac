/*
 * Tells from header keywords which kind of file a table belongs to, and fills in column names that
 * have a "#". The returned kinds are constants, so the references stay valid.
 */
#include "filekind.h"

#include "libqorlog_1.0/report.h"

using qorlog::fail;

const qmvsamcnt::FileKind& qmvsamcnt::recognize(qorfits::FilePtr table) {
    const auto keyword = [&](const char* key) { return qorfits::getKeyValStr(table, key); };
    if (keyword("INSTRUME") != "QMV") fail("input file is not QMV event or HK file");
    // Housekeeping is settled before EXTNAME is looked at; a table without HDUCLAS2 goes on to the
    // tests below.
    if (qorfits::keywordExists(table, "HDUCLAS2") && keyword("HDUCLAS2") == "HKP")
        return housekeeping;
    const std::string extension = keyword("EXTNAME");
    if (extension == lostIntervals.extension) return lostIntervals;
    if (extension == pixelEvents.extension) {
        const std::string detector = keyword("DETNAM"), mode = keyword("DATAMODE");
        // The mode is tested before the PIXEL detector, so PIXEL events in PX_WFRB mode count as
        // anticoEvents.
        if (detector == "ANTICO" || mode == "PX_WFRB") return anticoEvents;
        if (detector == "PIXEL") return pixelEvents;
    }
    fail("input file not QMV event or QMV-specific HK file");
}

std::string qmvsamcnt::replaceHash(const std::string& text, const std::string& replacement,
                                   const std::string& parameter) {
    // Only the first "#" is replaced: EL_#_LP with START gives EL_START_LP.
    const size_t place = text.find('#');
    if (place == std::string::npos)
        fail<std::out_of_range>(parameter + " parameter needs a # in the column name " + text);
    return std::string(text).replace(place, 1, replacement);
}
