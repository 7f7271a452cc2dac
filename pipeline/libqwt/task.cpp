/*
 * Tells modules the running tool's name and version, which zwutils keeps, and holds the chatter
 * level.
 */
#include <cstdio>

#include "chain.h"
#include "qwt.h"
#include "zwutils.h"

namespace {

int taskChatter = 1;

}  // namespace

const char* qwt_task_name() {
    // Static, because the caller gets a pointer to it; each call fills it anew.
    static char name[ZW_MAXNAME];
    get_toolname(name);
    return name;
}

const char* qwt_task_version() {
    static char version[ZW_MAXNAME];
    get_toolversion(version);
    return version;
}

int qwt_msg_chatter() { return taskChatter; }
void qwt::setChatter(int chatter) { taskChatter = chatter; }
// A null stream makes fflush write out all open output streams.
void qwt_flush() { std::fflush(nullptr); }
