/*
 * Carries column values between the event row and keys in the bank, and detects what modules did
 * to them in between. put() packs the member that the kind selects into a word of eight bytes and
 * publishes it; get() fetches the word again, compares it with the published one and unpacks it
 * into output. define() must come before both, and each get() relies on the put() of the same row.
 */
#include "eventcolumns.h"

#include "bank/bankkey.h"

using zhvevents::EventColumn;
using zhvevents::EventValue;
using zhvevents::Kind;

namespace {

constexpr int gradeLength = 2;

}  // namespace

// The key for "PHA" is "ZHV:PHA"; name() skips the prefix and returns a pointer into key_.
EventColumn::EventColumn(const char* name, Kind kind)
    : key_(std::string(prefix) + name), kind_(kind) {}

// No size may exceed 8, or the copies into published_ and current_ would overrun. A counter takes
// the default, since unsigned is as large as int.
int EventColumn::size() const {
    switch (kind_) {
        case Kind::real:
            return sizeof(double);
        case Kind::bytes:
            return sizeof row.bytes;
        case Kind::grade:
            return gradeLength;
        default:
            return sizeof(int);
    }
}

// The default is a grade, whose text must hold two characters by now; put() sees to that.
const void* EventColumn::bytesOf(const EventValue& value) const {
    switch (kind_) {
        case Kind::real:
            return &value.real;
        case Kind::whole:
            return &value.whole;
        case Kind::counter:
            return &value.counter;
        case Kind::bytes:
            return value.bytes.data();
        default:
            return value.text.data();
    }
}

void EventColumn::define() {
    BnkDef(key_.c_str(), size());
    // published_ is still 0 here, so the key has a value even if its column is missing from the
    // file and is not put later.
    BnkfPut(key_.c_str(), &putCache_, size(), &published_);
}

void EventColumn::put() {
    if (isRowNull) row = {};
    // A shorter text is filled up with zero bytes and a longer one cut, so that exactly two bytes
    // can be copied.
    if (kind_ == Kind::grade) row.text.resize(gradeLength);
    // A whole number replaces four bytes and leaves the other four zero, which lets get() compare
    // entire words. It compares bytes, not numbers: an untouched NaN counts as unchanged.
    std::memcpy(&published_, bytesOf(row), size());
    BnkfPut(key_.c_str(), &putCache_, size(), &published_);
    // Counted after the own put, so that a different count in get() means that somebody else has
    // put the key.
    if (isRowNull) puts_ = brekton::countPuts(key_.c_str(), &putCache_);
}

bool EventColumn::get() {
    int used = 0;
    BnkfGet(key_.c_str(), &getCache_, size(), &used, &current_);
    // A module's 0 looks like the null that was read.
    const bool isChanged = current_ != published_ ||
                           (isRowNull && puts_ != brekton::countPuts(key_.c_str(), &putCache_));
    // A null that nobody touched stays null when its column is written along with others.
    isOutputNull = isChanged ? 0 : isRowNull;
    // Needed for unchanged values too, because a column that stays bound is written from output in
    // later rows.
    setOutput();
    return isChanged;
}

void EventColumn::setOutput() {
    const auto* const from = reinterpret_cast<const char*>(&current_);
    switch (kind_) {
        case Kind::real:
            std::memcpy(&output.real, from, sizeof output.real);
            break;
        case Kind::whole:
            std::memcpy(&output.whole, from, sizeof output.whole);
            break;
        case Kind::counter:
            std::memcpy(&output.counter, from, sizeof output.counter);
            break;
        case Kind::bytes:
            std::memcpy(output.bytes.data(), from, sizeof output.bytes);
            break;
        case Kind::grade:
            output.text.assign(from, from + gradeLength);
    }
}

// The routers and the event flags keep addresses of elements, so the vector must not grow or move
// its elements once they are bound.
std::vector<EventColumn> zhvevents::eventColumns() {
    using enum Kind;
    return {{"TIME", real},
            {"PIXEL", whole},
            {"PHA", whole},
            {"UPI", real},
            {"EPI", real},
            {"PI", whole},
            {"RISE_TIME", whole},
            {"RTI", whole},
            {"DETX", whole},
            {"DETY", whole},
            {"FOCX", whole},
            {"FOCY", whole},
            {"X", whole},
            {"Y", whole},
            {"ROLL", real},
            {"MEAN_SQ_DIFF", whole},
            {"TIME_QUALITY", whole},
            {"TYPE", grade},
            {"FLAGS", whole},
            {"FLAG_SECONDARY", whole},
            {"FLAG_MIDRES", whole},
            {"FLAG_LOWRES", whole},
            {"FLAG_BASELINE", whole},
            {"FLAG_ANTICO", whole},
            {"FLAG_CLIPPED", whole},
            {"CCSDS_HEADER", bytes},
            {"TI", counter},
            {"TICK_COUNTER", whole},
            {"SAMPLE_COUNT", whole},
            {"TIME_VERNIER", whole},
            {"PARITY", whole},
            {"FLAG_PARITY_ERROR", whole},
            {"PIX_COINCIDENCE", whole},
            {"PREV_INTERVAL", real},
            {"PREV_PHA", whole},
            {"S_TIME", real}};
}
