#pragma once

#pragma GCC visibility push(default)
namespace zirvo {

/// What scripts know an object by: an address that no other object ever gets, as its own could be
/// given again once it is gone.
class Identity {
public:
    Identity();
    Identity(const Identity&) = delete;
    Identity& operator=(const Identity&) = delete;

    void* address() const { return address_; }

private:
    void* address_;
};

}  // namespace zirvo
#pragma GCC visibility pop
