/*
 * Wraps the bank's functions for callers that pass numbers by pointer and texts without an end
 * mark, whose lengths follow as values behind all other parameters. Each wrapper with a name turns
 * it into a string of its own, reads the numbers and returns the bank's result unchanged.
 */
#include "bankfaces.h"

#include <algorithm>
#include <string>

#include "brekton.h"
#include "cfaces/cfaces.h"

namespace {

std::string nameFrom(const char* text, int length) {
    return cfaces::fromPadded(text, std::min(length, 80));
}

}  // namespace

int bnkini_(const int* bufsize) { return BnkIni(*bufsize); }

int bnkdef_(const char* name, const int* size, int nameLength) {
    // The temporary string lives until the call has returned, so the pointer is good only that
    // long.
    return BnkDef(nameFrom(name, nameLength).c_str(), *size);
}

int bnkkey_(const char* name, int* index, int nameLength) {
    return BnkKey(nameFrom(name, nameLength).c_str(), index);
}

int bnkisdef_(const char* name, int nameLength) {
    return BnkIsDef(nameFrom(name, nameLength).c_str());
}

int bnkndf_() { return BnkNdf(); }

int bnkeqv_(const char* newName, const int* size, const char* oldName, const int* start,
            int newLength, int oldLength) {
    // The two lengths come in the order of the texts, not next to them.
    return BnkEqv(nameFrom(newName, newLength).c_str(), *size, nameFrom(oldName, oldLength).c_str(),
                  *start);
}

int bnkput_(const char* name, const int* size, const void* data, int nameLength) {
    return BnkPut(nameFrom(name, nameLength).c_str(), *size, data);
}

int bnkget_(const char* name, const int* size, int* used, void* data, int nameLength) {
    return BnkGet(nameFrom(name, nameLength).c_str(), *size, used, data);
}

int bnkfput_(const char* name, int* cache, const int* size, const void* data, int nameLength) {
    // The cache goes on as a pointer, so what the bank stores there reaches the caller's variable.
    return BnkfPut(nameFrom(name, nameLength).c_str(), cache, *size, data);
}

int bnkfget_(const char* name, int* cache, const int* size, int* used, void* data, int nameLength) {
    return BnkfGet(nameFrom(name, nameLength).c_str(), cache, *size, used, data);
}
