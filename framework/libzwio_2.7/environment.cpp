#include <cstdlib>
#include <map>
#include <new>
#include <optional>
#include <string>

#include "zwio.h"

namespace {

/// Texts that have been handed out stay where they are while others are added.
std::map<std::string, std::optional<std::string>>& cache() {
    // Never destroyed: what runs at the end of the process may still ask.
    static auto* const values = new std::map<std::string, std::optional<std::string>>;
    return *values;
}

std::optional<std::string> copyOf(const char* text) {
    return text ? std::optional<std::string>(text) : std::nullopt;
}

char* textOf(std::optional<std::string>& value) { return value ? value->data() : nullptr; }

}  // namespace

char* ZW_getenv(const char* name) try {
    if (!name) return nullptr;
    std::optional<std::string>& value = cache()[name];
    if (!value) value = copyOf(std::getenv(name));
    return textOf(value);
} catch (const std::bad_alloc&) {
    return nullptr;
}

char* ZW_setenv(const char* name, const char* value) try {
    if (!name) return nullptr;
    // The copy comes first, as the new value may be the cached text itself.
    std::optional<std::string> copy = copyOf(value);
    return textOf(cache()[name] = std::move(copy));
} catch (const std::bad_alloc&) {
    return nullptr;
}
