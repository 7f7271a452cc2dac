/*
 * Forwards padded text and FITS statuses from callers to the jyv message functions. A status goes
 * from fcerrm_ to reportFitsStatus, which writes number and meaning, raises the program status and
 * then has reportFitsMessages drain the library's message stack.
 */
#include "messages.h"

#include <fitsio.h>

#include <cstdio>

#include "cfaces/cfaces.h"
#include "libjyv/messages.h"

namespace {

constexpr int errorUnit = 6;
}  // namespace

std::string_view quvels::significant(std::string_view text) {
    // The explicit length 2 keeps the zero byte, at which the literal would otherwise end.
    constexpr std::string_view padding(" \0", 2);
    // Text of padding alone gives npos, and npos + 1 wraps to 0, so the result is empty.
    return text.substr(0, text.find_last_not_of(padding) + 1);
}

void quvels::reportFitsStatus(int status) {
    constexpr int last = 505;
    if (status <= 0 || status > last) return;
    char number[40], meaning[FLEN_STATUS];
    std::snprintf(number, sizeof number, "Error Status Returned : %4d", status);
    fits_get_errstatus(status, meaning);
    jyv::error(number);
    jyv::error(meaning);
    jyv::raiseStatus(status);
    reportFitsMessages();
}

void quvels::reportFitsMessages() {
    jyv::write("", errorUnit);
    jyv::error(" ***** FITSIO Error Stack Dump *****");
    char message[FLEN_ERRMSG];
    while (fits_read_errmsg(message) && !significant(message).empty())
        jyv::write(message, errorUnit);
}

using quvels::wholeText;

void fcecho_(const char* message, int length) { jyv::echo(wholeText(message, length)); }
void fcerr_(const char* message, int length) {
    constexpr std::size_t longest = 1024;
    // The 3 is for the " : " after the name; a name of 40 characters leaves 981 for the message.
    const std::size_t name = jyv::taskName().size() + 3;
    jyv::error(wholeText(message, length).substr(0, longest - name));
}
void fcerrm_(const int* status) { quvels::reportFitsStatus(*status); }
void fitsdstk_() { quvels::reportFitsMessages(); }
int fcstln_(const char* text, int length) {
    return length <= 0 ? length
                       : static_cast<int>(quvels::significant(wholeText(text, length)).size());
}
void gtaskn_(char* name, int) { cfaces::toPadded(jyv::taskName(), name, sizeof(TaskBlock::name)); }
void ptaskn_(const char* name, int length) {
    jyv::setTaskName(quvels::significant(wholeText(name, length)));
}
