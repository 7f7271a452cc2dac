/*
 * Keeps the table of named data objects and prepares an interpreter for the package.
 * Zukclient_Init has to come first, because it sets up the table and stores the interpreter that
 * receives messages. ZukCreateData fills an object, has it checked and its data copied if asked,
 * and only then puts it in the table. The copy flag stored with the object later tells
 * ZukDestroyData whether the data are to be freed as well.
 */
#include <algorithm>
#include <cstdio>
#include <cstring>
#include <optional>
#include <string>

#include "zukclient.h"

Tcl_HashTable ZukDataTable;
Tcl_Interp* interp = nullptr;
int pixelSizes[5] = {1, 2, 4, 4, 8};
int Zuk_Done = 0, tty = 0;

namespace {

// Maps the signed bit counts to 0 to 4 and lets -7 to 7 through unchanged, so a type already
// stored stays what it is. -32 gives 3, 4 gives 4, and 9 gives nothing.
std::optional<int> storedType(int type) {
    switch (type) {
        case 8:
            return 0;
        case 16:
            return 1;
        case 32:
            return 2;
        case -32:
            return 3;
        case -64:
            return 4;
        default:
            break;
    }
    if (type >= -7 && type <= 7) return type;
    return {};
}

// Guards the index into pixelSizes: storedType also passes types such as 5 or -1, which have no
// size there and so can't be copied.
bool hasElementSize(int type) {
    return type >= 0 && type < static_cast<int>(std::size(pixelSizes));
}

/// Null where there isn't enough memory.
void* copyOf(const void* data, std::size_t size) {
    void* copy = Tcl_AttemptAlloc(std::max<std::size_t>(size, 1));
    if (copy && size > 0) std::memcpy(copy, data, size);
    return copy;
}

// Leaves the data alone; whoever owns them must deal with them before.
void release(ZUKData* object) {
    Tcl_Free(object->name);
    Tcl_Free(reinterpret_cast<char*>(object));
}

/// What is wrong with the object, whose data are copied if they must be; null if nothing.
const char* complete(ZUKData& object) {
    const std::optional<int> type = storedType(object.type);
    // The length is checked before it is cast, as a negative one would become a huge unsigned
    // size.
    if (!type || object.length < 0 || (object.copy > 0 && !hasElementSize(*type)))
        return "Unknown data type\n";
    object.type = *type;
    // With 0 or a negative flag the object keeps the very pointer it was given.
    if (object.copy < 1) return nullptr;
    object.data =
        copyOf(object.data, static_cast<std::size_t>(object.length) * pixelSizes[object.type]);
    return object.data ? nullptr : "Couldn't allocate space for copy of data.";
}

}  // namespace

int Zukclient_Init(Tcl_Interp* interpreter) {
    interp = interpreter;
    const char* folder = Tcl_GetVar2(interpreter, "env", "ZUK_LIBRARY", TCL_GLOBAL_ONLY);
    if (!folder) {
        std::puts("Could not find defaults.\n  Set your ZUK_LIBRARY environment variable.");
        return TCL_ERROR;
    }
    const char* words[] = {"lappend", "auto_path", folder};
    // Tcl_Merge quotes the folder, so that a path with spaces or braces stays one word of the
    // script.
    char* append = Tcl_Merge(3, words);
    const std::string script = std::string(append) + "; zukXPA::init";
    Tcl_Free(append);
    const int status = Tcl_EvalEx(interpreter, script.c_str(), -1, TCL_EVAL_GLOBAL);
    if (status != TCL_OK) return status;
    // The table must exist before the commands that write to it.
    Tcl_InitHashTable(&ZukDataTable, TCL_STRING_KEYS);
    zukclient::createCommands(interpreter);
    return TCL_OK;
}

// Writes status only on failure, so the caller has to set it to 0 beforehand. The reason goes to
// stderr and not to Tcl's result, and after a failure the name has no entry.
void ZukCreateData(const char* name, void* data, const int* type, const int* length,
                   const int* copy, int* status) {
    int isNew = 0;
    Tcl_HashEntry* entry = Tcl_CreateHashEntry(&ZukDataTable, name, &isNew);
    auto* object = reinterpret_cast<ZUKData*>(Tcl_AttemptAlloc(sizeof(ZUKData)));
    const char* problem = "Couldn't ckalloc array structure space";
    if (object) {
        *object = {static_cast<char*>(copyOf(name, std::strlen(name) + 1)), data, *type, *copy,
                   *length};
        if (object->name) problem = complete(*object);
    }
    if (!problem) {
        Tcl_SetHashValue(entry, object);
        return;
    }
    *status = 1;
    std::fputs(problem, stderr);
    Tcl_DeleteHashEntry(entry);
    if (object && object->name) release(object);
}

void ZukDestroyData(const char* name, int* status) {
    ZUKData* object = ZukFindData(name);
    if (!object) {
        *status = 1;
        // The name may be null, which the message's %s couldn't take.
        const std::string shown = name ? name : "";
        Tcl_SetObjResult(interp,
                         Tcl_ObjPrintf("Can't find ZUKData Object %s to destroy", shown.c_str()));
        return;
    }
    // The entry goes first, while the name can still be read: it may be the object's own, which
    // release frees.
    Tcl_DeleteHashEntry(Tcl_FindHashEntry(&ZukDataTable, name));
    if (object->copy != 0) Tcl_Free(static_cast<char*>(object->data));
    release(object);
}

// Stores the pointer unchecked. ZukDestroyData will pass the object and its name to Tcl_Free, so
// both must come from Tcl's allocator.
void ZukRegisterData(ZUKData* object) {
    int isNew = 0;
    Tcl_SetHashValue(Tcl_CreateHashEntry(&ZukDataTable, object->name, &isNew), object);
}

ZUKData* ZukFindData(const char* name) {
    if (!name || std::strstr(name, "NULL")) return nullptr;
    Tcl_HashEntry* entry = Tcl_FindHashEntry(&ZukDataTable, name);
    return entry ? static_cast<ZUKData*>(Tcl_GetHashValue(entry)) : nullptr;
}

// Bytes after the last whole element stay as they are: of 10 bytes in fours, the last two. The
// element size must be above 0, or the loop would not advance.
void zukclient::reverseElements(char* bytes, std::size_t size, std::size_t elementSize) {
    for (std::size_t i = 0; i + elementSize <= size; i += elementSize)
        std::reverse(bytes + i, bytes + i + elementSize);
}
