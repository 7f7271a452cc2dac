/*
 * Keeps the last routine's name in one process-wide buffer and offers the library's helpers for
 * names and fatal messages.
 */
#include "enter.h"

#include "cfaces/cfaces.h"
#include "kostrav.h"
#include "libjyv/messages.h"

char id_[80];

namespace kostrav {

void enter(std::string_view routine) { cfaces::toPadded(routine, id_, sizeof id_); }

std::string nameBeforeBlank(const char* text, int length) {
    const std::string whole = cfaces::fromPadded(text, length);
    // Without a blank, find gives npos and the whole text remains.
    return whole.substr(0, whole.find(' '));
}

void stop(std::string_view message) {
    jyv::write("STOP " + std::string(message), 2);
    jyv::stop();
}

}  // namespace kostrav
