#include "identity.h"

#include <deque>

zirvo::Identity::Identity() {
    // Only grows, by a byte for each object.
    static auto* addresses = new std::deque<char>;
    address_ = &addresses->emplace_back();
}
