/*
 * Passes whatever is inserted into an OStream down a tree of streams to the standard streams at
 * its ends. Text, manipulators and format setters all go through forEachTarget(), which stops at
 * an inactive stream and hands the message level on to the children. The three routing streams
 * defined here let every level through, so filtering happens above or below them. Connections are
 * plain pointers, so a target must be disconnected before it is destroyed.
 */
#include <array>
#include <cstdio>
#include <iostream>

#include "qorlog.h"

namespace qorlog {

OStream sterr(false);
OStream stlog(false);
OStream stout(false);

OStream::OStream(bool obeysChatter) : obeysChatter_(obeysChatter) { setChatLevel(0); }

OStream& OStream::setChatLevel(unsigned level) {
    chatLevel_ = level;
    // The maximum is read here and not kept, so a new setting takes effect when the level is next
    // set.
    if (obeysChatter_) active_ = level <= GetMaximumChatter();
    return *this;
}

void OStream::connect(std::ostream& target) { targets_.insert(&target); }

void OStream::disconnect(std::ostream& target) { targets_.erase(&target); }

void OStream::connect(OStream& child) {
    // A stream that is its own child would make forEachTarget() recurse without end.
    if (&child != this) children_.insert(&child);
}

void OStream::disconnect(OStream& child) { children_.erase(&child); }

void OStream::initStdStreams() {
    sterr.connect(std::cerr);
    stlog.connect(std::clog);
    stout.connect(std::cout);
}

void OStream::forEachTarget(const std::function<void(std::ostream&)>& operation) {
    if (!active_) return;
    for (std::ostream* target : targets_) operation(*target);
    // The child decides anew each time whether it is active, by this message's level and not by
    // the one it saw last.
    for (OStream* child : children_) child->setChatLevel(chatLevel_).forEachTarget(operation);
}

OStream& OStream::prefix() { return *this << prefix_; }

void OStream::setPrefix(std::string prefix) { prefix_ = std::move(prefix); }

const std::ostream* OStream::firstTarget() const {
    // The sets are ordered by address, so which stream comes first is arbitrary. Being active
    // plays no part here: a setter on an inactive stream still returns a previous value but
    // changes nothing.
    if (!targets_.empty()) return *targets_.begin();
    return children_.empty() ? nullptr : (*children_.begin())->firstTarget();
}

long OStream::precision() const {
    const std::ostream* target = firstTarget();
    return target ? target->precision() : 0;
}

long OStream::width() const {
    const std::ostream* target = firstTarget();
    return target ? target->width() : 0;
}

std::ios_base::fmtflags OStream::flags() const {
    const std::ostream* target = firstTarget();
    return target ? target->flags() : std::ios_base::fmtflags{};
}

char OStream::fill() const {
    const std::ostream* target = firstTarget();
    return target ? target->fill() : '\0';
}

long OStream::precision(long digits) {
    const long previous = precision();
    forEachTarget([=](std::ostream& target) { target.precision(digits); });
    return previous;
}

long OStream::width(long characters) {
    const long previous = width();
    // Standard streams go back to width 0 after the next number or text, so a prefix written in
    // between would use it up.
    forEachTarget([=](std::ostream& target) { target.width(characters); });
    return previous;
}

std::ios_base::fmtflags OStream::flags(std::ios_base::fmtflags newFlags) {
    const auto previous = flags();
    forEachTarget([=](std::ostream& target) { target.flags(newFlags); });
    return previous;
}

std::ios_base::fmtflags OStream::setf(std::ios_base::fmtflags newFlags) {
    const auto previous = flags();
    forEachTarget([=](std::ostream& target) { target.setf(newFlags); });
    return previous;
}

std::ios_base::fmtflags OStream::setf(std::ios_base::fmtflags newFlags,
                                      std::ios_base::fmtflags mask) {
    const auto previous = flags();
    forEachTarget([=](std::ostream& target) { target.setf(newFlags, mask); });
    return previous;
}

void OStream::unsetf(std::ios_base::fmtflags oldFlags) {
    forEachTarget([=](std::ostream& target) { target.unsetf(oldFlags); });
}

char OStream::fill(char character) {
    const char previous = fill();
    forEachTarget([=](std::ostream& target) { target.fill(character); });
    return previous;
}

int OStream::writeFormatted(const char* format, std::va_list arguments) {
    std::array<char, 4096> text{};
    const int length = std::vsnprintf(text.data(), text.size(), format, arguments);
    *this << text.data() << std::flush;
    return length;
}

// std::endl is a template, so the general operator can't deduce its type; this signature picks the
// right instance.
OStream& operator<<(OStream& stream, std::ostream& (*manipulator)(std::ostream&)) {
    stream.forEachTarget([=](std::ostream& target) { target << manipulator; });
    return stream;
}

OStream& operator<<(OStream& stream, std::ios& (*manipulator)(std::ios&)) {
    stream.forEachTarget([=](std::ostream& target) { target << manipulator; });
    return stream;
}

OStream& operator<<(OStream& stream, std::ios_base& (*manipulator)(std::ios_base&)) {
    stream.forEachTarget([=](std::ostream& target) { target << manipulator; });
    return stream;
}

OStream& prefix(OStream& stream) { return stream.prefix(); }

}  // namespace qorlog
