#pragma once

#include "zwapp.h"

namespace zwapp {

/// Gives the record printers that keep their messages, for want of a log, and the flush that writes
/// them. All records share one store.
void keepMessages(AppData& record);

}  // namespace zwapp
