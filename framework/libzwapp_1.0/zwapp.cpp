/*
 * Sets up an application record and runs the callbacks registered in it. Construction comes first,
 * as it installs the functions that add callbacks and the printers that keep messages.
 * Initialising then runs the slots in order, finalising in reverse, and both flush the kept
 * messages.
 */
#include "zwapp.h"

#include <algorithm>
#include <cstring>
#include <iterator>

#include "earlymessages.h"

namespace {

template <typename Callback>
int add(Callback (&slots)[ZOVAPP_MAXCALLBACKS], Callback callback) {
    // A null slot is a free one, so callbacks fill the table from the front and keep their order.
    Callback* const free = std::find(std::begin(slots), std::end(slots), nullptr);
    if (!callback || free == std::end(slots)) return 1;
    *free = callback;
    return 0;
}

int addInitializer(AppData* record, AppInitializer callback) {
    return record ? add(record->initfuncs, callback) : 1;
}

int addFinalizer(AppData* record, AppFinalizer callback) {
    return record ? add(record->finalizefuncs, callback) : 1;
}

/// A record of zeros has no flush.
void flush(AppData* record) {
    if (record->flush) record->flush(record);
}

int runInitializers(AppData* record) {
    for (AppInitializer callback : record->initfuncs)
        if (const int status = callback ? callback(record) : 0) return status;
    return 0;
}

}  // namespace

AppData* zovapp_construct_appdata(AppData* record, int argc, char** argv) {
    *record = AppData{};
    record->argc = argc;
    record->argv = argv;
    if (argv) {
        const char* const slash = std::strrchr(argv[0], '/');
        record->toolname = slash ? slash + 1 : argv[0];
    }
    zwapp::keepMessages(*record);
    record->addinit = addInitializer;
    record->addfinalize = addFinalizer;
    return record;
}

int zovapp_initialize(AppData* record) {
    if (!record) return 1;
    const int status = runInitializers(record);
    // Flushed after a failure too, as the kept messages may explain it.
    flush(record);
    return status;
}

int zovapp_finalize(AppData* record) {
    if (!record) return 1;
    // Comes before a finaliser could take a log down; the flush at the end writes what the
    // finalisers themselves left in the store.
    flush(record);
    for (auto callback = std::rbegin(record->finalizefuncs);
         callback != std::rend(record->finalizefuncs); ++callback)
        if (*callback) (*callback)(record);
    flush(record);
    return 0;
}
