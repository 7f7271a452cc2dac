/*
 * Hands out the stream for one message and writes stack traces. The method name is first stored in
 * the one shared logger, which rebuilds the prefixes, so prefix() must follow before another
 * message asks for a stream.
 */
#include <execinfo.h>

#include <array>
#include <cstdlib>
#include <memory>

#include "qorlog.h"

namespace qorlog {

OStream& macro_out(const std::string& method) {
    logger().setMethod(method);
    return logger().out();
}

OStream& macro_info(const int& level, const std::string& method) {
    if (level == 1) return macro_out(method);
    logger().setMethod(method);
    return logger().info(static_cast<unsigned>(level));
}

OStream& macro_warn(int level, const std::string& method) {
    logger().setMethod(method);
    return logger().warn(static_cast<unsigned>(level));
}

OStream& macro_err(const std::string& method) {
    logger().setMethod(method);
    return logger().err();
}

OStream& macro_debug(const std::string& signature) {
    OStream& stream = logger().debug();
    // Outside debug mode the signature isn't parsed and the logger keeps the previous method name.
    if (stream.active()) logger().setMethod(strip_function(signature));
    return stream;
}

void macro_trace() {
    if (!GetDebugMode()) return;
    std::array<void*, 1024> addresses;
    const int count = backtrace(addresses.data(), addresses.size());
    // backtrace_symbols() allocates the pointers and texts as one block, so a single free()
    // releases them all; it returns null when memory is short.
    const std::unique_ptr<char*, decltype(&std::free)> frames(
        backtrace_symbols(addresses.data(), count), &std::free);
    if (count == 0 || !frames) return;

    OStream& stream = logger().err();
    stream << "*** STACK TRACE ***" << std::endl;
    // The first frame is this function.
    for (int i = 1; i < count; ++i)
        if (const char* frame = frames.get()[i]) stream << i << ". " << frame << std::endl;
    stream << "*** END TRACE ***" << std::endl;
}

std::string format_chatter(unsigned level) {
    return level == 2 ? "(HIGH) " : level == 3 ? "(LOW) " : "";
}

}  // namespace qorlog
