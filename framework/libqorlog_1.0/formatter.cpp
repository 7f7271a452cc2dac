/*
 * Connects the message streams to the routing streams and builds their prefixes. Debug texts and
 * errors share sterr, information and plain output share stout, and warnings go to stlog. The
 * prefixes are stored in the streams, not made for each message, so setPrefix() has to run after a
 * change of tool name, method or debug mode.
 */
#include "qorlog.h"

namespace qorlog {

StreamFormatter::StreamFormatter(std::string className, std::string method, int defaultLevel)
    : className_(std::move(className)),
      method_(std::move(method)),
      debug_(false),
      error_(false),
      info_(defaultLevel >= 0),
      output_(false),
      warning_(defaultLevel >= 0),
      defaultLevel_(defaultLevel) {
    debug_.connect(sterr);
    error_.connect(sterr);
    info_.connect(stout);
    output_.connect(stout);
    warning_.connect(stlog);
    // This also builds the first prefixes. During construction the virtual calls reach this
    // class's versions, not those of a derived class.
    setDebugMode(GetDebugMode());
}

StreamFormatter::~StreamFormatter() = default;

void StreamFormatter::setPrefix() {
    const std::string& name = GetExecName();
    debug_.setPrefix(createPrefix(name, className_, method_, "DEBUG"));
    error_.setPrefix(createPrefix(name, className_, method_, "ERROR"));
    info_.setPrefix(createPrefix(name, className_, method_, "INFO"));
    output_.setPrefix(createPrefix(name, "", "", ""));
    warning_.setPrefix(createPrefix(name, className_, method_, "WARNING"));
}

std::string StreamFormatter::createPrefix(const std::string& executable,
                                          const std::string& className, const std::string& method,
                                          const std::string& label) {
    std::string prefix;
    if (!executable.empty()) prefix += executable + ": ";
    if (!label.empty()) prefix += label + ": ";
    if (!debugMode_) return prefix;
    // In debug mode, className Foo and method bar give an executable named tool the prefix "tool:
    // INFO: Foo::bar: ".
    if (!className.empty()) prefix += className + (method.empty() ? ": " : "::");
    if (!method.empty()) prefix += method + ": ";
    return prefix;
}

void StreamFormatter::setMethod(const std::string& method) {
    method_ = method;
    setPrefix();
}

void StreamFormatter::setDebugMode(bool on) {
    debugMode_ = on;
    debug_.active_ = on;
    setPrefix();
}

// A default level of -1 becomes 4294967295 here. info_ then doesn't obey the chatter itself, stays
// active and hands that level down to the streams that do.
OStream& StreamFormatter::info() { return info(static_cast<unsigned>(defaultLevel_)); }

OStream& StreamFormatter::info(unsigned level) { return info_.setChatLevel(level); }

OStream& StreamFormatter::warn() { return warn(static_cast<unsigned>(defaultLevel_)); }

OStream& StreamFormatter::warn(unsigned level) { return warning_.setChatLevel(level); }

}  // namespace qorlog
