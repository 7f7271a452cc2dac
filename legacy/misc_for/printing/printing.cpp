/*
 * Writes listing lines to the terminal or a text file and stops the terminal after each page for a
 * question. pgfout_ writes through fprint_, counts the line in the shared pgfcount_ and, at 23
 * lines, calls askWhetherToStop. The count starts again after each question, whatever its outcome.
 */
#include "printing.h"

#include <string>

#include "cfaces/cfaces.h"
#include "libjyv/messages.h"
#include "libjyv/textunits.h"
#include "libvuq_2.9/ucl.h"
#include "messages/messages.h"
#include "writers/writers.h"

namespace {

constexpr int pageLength = 23;
constexpr char question[] = "more";
// Without the zero byte, since the parameter functions get the lengths apart from the text.
constexpr int questionLength = sizeof question - 1;

/// 0, 1 when the user has seen enough, or the status of a failed question.
int askWhetherToStop() {
    char answer = ' ';
    int status = 0;
    uclgst_(question, &answer, &status, questionLength, 1);
    // answer has room for one character, so a single letter decides; one that isn't listed, such
    // as y, returns status 0.
    if (status || std::string_view("NQFnqf").find(answer) == std::string_view::npos) return status;
    // The next listing shall not stop because this one did.
    uclpst_(question, "Yes", &status, questionLength, 3);
    return 1;
}

}  // namespace

void fprint_(const int* unit, const int* toUnit, const char* line, int length) {
    if (*toUnit)
        jyv::writeLine(*unit, quvels::significant(quvels::wholeText(line, length)));
    else
        fcecho_(line, length);
}

void pgfout_(const int* unit, const int* toUnit, const char* line, int* mustStop, int length) {
    fprint_(unit, toUnit, line, length);
    if (*toUnit) return;
    ++pgfcount_.lines;
    if (*unit >= 0 || pgfcount_.lines < pageLength) return;
    *mustStop = askWhetherToStop();
    pgfcount_.lines = 0;
}

void idxfmt_(const int* count, const int* indices, char* text, const void*, int length) {
    std::string list = "[";
    // An empty list gives "[]", as the separator stands only before the second index and later
    // ones.
    for (int i = 0; i < *count; ++i) list += (i ? ";" : "") + std::to_string(indices[i]);
    list += "]";
    if (cfaces::toPadded(list, text, length)) return;
    jyv::error("No room for the indices " + list);
    cfaces::toPadded("", text, length);
}

void frmblk_(char* text, int length) { crmvblk_(text, length); }
