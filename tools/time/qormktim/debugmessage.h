#pragma once

#include "clockfiles/precise.h"
#include "libqorlog_1.0/report.h"

namespace qormktim {

/// Writes its arguments as one message in debug mode: debugMessage("points: ", count). Outside it
/// costs nothing worth avoiding in loops.
template <typename... Parts>
struct debugMessage {
    explicit debugMessage(const Parts&... parts,
                          std::source_location where = std::source_location::current()) {
        if (!qorlog::get_debug()) return;
        qorlog::OStream& message = qorlog::macro_debug(qorlog::qualifiedName(where)).prefix();
        message << "[qormktim:" << where.line() << "] ";
        (message << ... << parts) << std::endl;
    }
};
template <typename... Parts>
debugMessage(const Parts&...) -> debugMessage<Parts...>;

}  // namespace qormktim
