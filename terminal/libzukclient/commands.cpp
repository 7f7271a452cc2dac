/*
 * Turns Tcl lists, channel contents and memory addresses into named data objects, and memory into
 * a byte string for scripts. A command checks its words with the small parsers, which throw on bad
 * input, and guarded makes the thrown text Tcl's error. New arrays are gathered in a Buffer and go
 * through create to ZukCreateData, which enters them in ZukDataTable. The Buffer lets go only
 * after create has returned, so an exception on the way still frees the memory.
 */
#include <algorithm>
#include <climits>
#include <cstdio>
#include <cstring>
#include <memory>
#include <stdexcept>
#include <string>

#include "tclcommand.h"
#include "zukclient.h"

using zukclient::guarded, zukclient::Words;

namespace {

/// Becomes the command's result.
[[noreturn]] void fail(const std::string& message) { throw std::runtime_error(message); }

// Memory from Tcl's allocator has to go back through Tcl_Free; delete or free would not match it.
struct Release {
    void operator()(void* memory) const { Tcl_Free(static_cast<char*>(memory)); }
};
/// Memory that an object may take over.
template <typename T>
using Buffer = std::unique_ptr<T, Release>;

Buffer<char> allocate(std::size_t size) {
    // Tcl_AttemptAlloc takes an unsigned int, so a larger size would be cut short and must be
    // refused first. Asking for at least one byte makes null mean failure even for empty data.
    char* memory = size <= UINT_MAX ? Tcl_AttemptAlloc(std::max<std::size_t>(size, 1)) : nullptr;
    if (!memory) fail("Couldn't allocate " + std::to_string(size) + " bytes");
    return Buffer<char>(memory);
}

/// copy is -1 where the object takes the data over.
void create(Tcl_Obj* name, void* data, int type, std::size_t length, int copy,
            const std::string& problem) {
    // A length beyond int sets the status at once and skips the call, so the cut-off count below
    // is never used.
    int status = length > INT_MAX;
    const int count = static_cast<int>(length);
    if (status == 0) ZukCreateData(Tcl_GetString(name), data, &type, &count, &copy, &status);
    if (status != 0) fail(problem);
}

// The null interpreter keeps Tcl from leaving its own message; the caller's text is the one that
// counts.
int integer(Tcl_Obj* word, const std::string& problem) {
    int value = 0;
    if (Tcl_GetIntFromObj(nullptr, word, &value) != TCL_OK) fail(problem);
    return value;
}

// Accepts only the stored numbers 0 to 4, which makes the result a valid index into pixelSizes.
// The forms 8, 16, 32, -32 and -64 that ZukCreateData also knows are refused here.
int elementType(Tcl_Obj* word) {
    const int type = integer(word, "Unsupported bitpix value");
    if (type < 0 || type > 4) fail("Unsupported bitpix value");
    return type;
}

// Reads the form that "%p" prints. Only the text is checked, so the caller must name memory that
// holds as many bytes as it asks for.
char* address(Tcl_Obj* word) {
    void* found = nullptr;
    if (std::sscanf(Tcl_GetString(word), "%p", &found) != 1)
        fail("Couldn't parse data address into an integer");
    return static_cast<char*>(found);
}

// Multiplies the axis sizes. {2 3} gives 6, an empty list gives 1, and a zero anywhere gives 0.
std::size_t elementCount(Tcl_Obj* axes) {
    int count = 0;
    Tcl_Obj** sizes = nullptr;
    if (Tcl_ListObjGetElements(nullptr, axes, &count, &sizes) != TCL_OK)
        fail("Bad naxes parameter");
    std::size_t product = 1;
    for (int i = 0; i < count; ++i) {
        const int size = integer(sizes[i], "Bad naxes parameter");
        // Dividing first finds an overflow before it happens. For {70000 70000} the second step
        // compares 70000 with 2147483647 / 70000 = 30678 and fails.
        if (size < 0 || (size > 0 && product > INT_MAX / static_cast<std::size_t>(size)))
            fail("Bad naxes parameter");
        product *= size;
    }
    return product;
}

// Ownership passes straight from the byte buffer to the one of doubles, so a word that is no
// number frees the array as the exception leaves.
Buffer<double> numbersOf(int count, const char** words) {
    Buffer<double> numbers(reinterpret_cast<double*>(allocate(count * sizeof(double)).release()));
    for (int i = 0; i < count; ++i)
        if (Tcl_GetDouble(nullptr, words[i], numbers.get() + i) != TCL_OK)
            fail("\"" + std::string(words[i]) + "\" is no number");
    return numbers;
}

// Splits the list, then either keeps the split texts as the data or parses them into doubles. The
// result is the object's address as text.
void createFromList(Tcl_Interp* interpreter, int count, Words words) {
    if (count != 3 && count != 4)
        fail("usage: zukCreateDataFromList data_name list_o_data ?stringflag?");
    int length = 0, isText = 0;
    const char** parts = nullptr;
    if (Tcl_SplitList(nullptr, Tcl_GetString(words[2]), &length, &parts) != TCL_OK)
        fail("Couldn't split input data list");
    // Tcl_SplitList puts the pointers and the texts in one block, so a single Tcl_Free releases
    // both. Owning it from here on covers the failures below.
    Buffer<const char*> texts(parts);
    if (count == 4 && Tcl_GetBooleanFromObj(nullptr, words[3], &isText) != TCL_OK)
        fail("Couldn't convert stringflag to boolean");
    constexpr int numberType = 4, textType = 5;
    if (isText) {
        // A copy flag of 0 stores the pointer as it is. A positive one would be refused, as texts
        // have no entry in pixelSizes.
        create(words[1], texts.get(), textType, length, 0, "Couldn't create data");
        // Must follow create: when that fails, ZukCreateData leaves the data alone and the buffer
        // still has to free them.
        texts.release();
    } else {
        Buffer<double> numbers = numbersOf(length, texts.get());
        create(words[1], numbers.get(), numberType, length, 0, "Couldn't create data");
        numbers.release();
    }
    // The lookup goes to the table itself, because ZukFindData returns null for names with "NULL"
    // in them.
    auto* object = static_cast<ZUKData*>(
        Tcl_GetHashValue(Tcl_FindHashEntry(&ZukDataTable, Tcl_GetString(words[1]))));
    // The object now owns the array, and this flag makes ZukDestroyData free it.
    object->copy = 1;
    char text[32];
    std::snprintf(text, sizeof text, "%p", static_cast<void*>(object));
    Tcl_SetObjResult(interpreter, Tcl_NewStringObj(text, -1));
}

/// Keeps a channel from changing what is read, and gives it its old settings back.
class BinaryReading {
public:
    // The old settings are saved before the change, since binary translation also alters the
    // encoding and the end-of-file character.
    explicit BinaryReading(Tcl_Channel channel) : channel_(channel) {
        for (std::size_t i = 0; i < std::size(options); ++i) {
            Tcl_DStringInit(&old_[i]);
            Tcl_GetChannelOption(nullptr, channel, options[i], &old_[i]);
        }
        Tcl_SetChannelOption(nullptr, channel, "-translation", "binary");
    }
    ~BinaryReading() {
        for (std::size_t i = 0; i < std::size(options); ++i) {
            Tcl_SetChannelOption(nullptr, channel_, options[i], Tcl_DStringValue(&old_[i]));
            Tcl_DStringFree(&old_[i]);
        }
    }
    // A copy would restore the channel and free the saved strings twice.
    BinaryReading(const BinaryReading&) = delete;
    BinaryReading& operator=(const BinaryReading&) = delete;

private:
    static constexpr const char* options[] = {"-translation", "-encoding", "-eofchar"};
    Tcl_Channel channel_;
    Tcl_DString old_[std::size(options)];
};

// Reads from the channel's present position until a piece comes back short. 2049 bytes arrive as
// 1024, 1024 and 1; after exactly 2048 a further read of 0 ends the loop. The settings are
// restored on an error too.
std::string contentsOf(Tcl_Channel channel) {
    const BinaryReading binary(channel);
    std::string all;
    char piece[1024];
    int count = 0;
    do {
        count = Tcl_Read(channel, piece, sizeof piece);
        if (count < 0) fail("Error reading channel");
        all.append(piece, count);
    } while (count == sizeof piece);
    return all;
}

/// The object's own bytes, each element turned round where the order asks for it.
void createFromBytes(Tcl_Obj* name, const char* bytes, std::size_t size, int type, int byteOrder) {
    // The type must be 0 to 4. Bytes after the last whole element don't count towards the length:
    // 2049 bytes of type 2 make 2049 / 4 = 512 elements.
    Buffer<char> own = allocate(size);
    if (size > 0) std::memcpy(own.get(), bytes, size);
    if (byteOrder < 1) zukclient::reverseElements(own.get(), size, pixelSizes[type]);
    // With -1 the object takes this buffer over without a second copy, and ZukDestroyData frees it
    // later.
    create(name, own.get(), type, size / pixelSizes[type], -1,
           "Error creating data " + std::string(Tcl_GetString(name)));
    own.release();
}

void createFromChannel(Tcl_Interp* interpreter, int count, Words words) {
    if (count != 5) fail("usage: zukCreateDataFromChannel chanName data_name bitpix byteOrder");
    // Type and byte order are checked before the channel is touched, so a bad word uses up none of
    // its input.
    const int type = elementType(words[3]);
    const int byteOrder = integer(words[4], "Unsupported byteOrder value");
    int mode = 0;
    Tcl_Channel channel = Tcl_GetChannel(interpreter, Tcl_GetString(words[1]), &mode);
    if (!channel) fail("Unable to find channel " + std::string(Tcl_GetString(words[1])));
    const std::string bytes = contentsOf(channel);
    createFromBytes(words[2], bytes.data(), bytes.size(), type, byteOrder);
}

// The first word is itself a list of address, type and axes. The memory is copied on both paths
// and stays the caller's.
void createFromPointer(Tcl_Interp*, int count, Words words) {
    if (count != 4) fail("usage: zukCreateDataFromPtr dataPtr data_name byteOrder");
    int partCount = 0;
    Tcl_Obj** parts = nullptr;
    if (Tcl_ListObjGetElements(nullptr, words[1], &partCount, &parts) != TCL_OK || partCount != 3)
        fail("Bad dataList parameter: address dataType naxes");
    char* data = address(parts[0]);
    const std::size_t length = elementCount(parts[2]);
    const int type = elementType(parts[1]);
    const int byteOrder = integer(words[3], "Unsupported byteOrder value");
    // Elements of one byte have no order to turn round. For others the reversal works on a copy of
    // its own, so the caller's memory isn't changed.
    if (type != 0 && byteOrder < 1)
        return createFromBytes(words[2], data, length * pixelSizes[type], type, byteOrder);
    create(words[2], data, type, length, 1,
           "Error creating data " + std::string(Tcl_GetString(words[2])));
}

void stringFromPointer(Tcl_Interp* interpreter, int count, Words words) {
    if (count != 4) fail("usage: zukCreateStrFromPtr address bitpix naxes");
    const char* data = address(words[1]);
    const std::size_t length = elementCount(words[3]), size = pixelSizes[elementType(words[2])];
    // Tcl takes the byte count as an int, so the limit applies to bytes and not elements: with 8
    // bytes each, at most 268435455 elements pass.
    if (length > INT_MAX / size) fail("Bad naxes parameter");
    Tcl_SetObjResult(interpreter, Tcl_NewByteArrayObj(reinterpret_cast<const unsigned char*>(data),
                                                      static_cast<int>(length * size)));
}

}  // namespace

void zukclient::createCommands(Tcl_Interp* interpreter) {
    // Each command is an instance of guarded, which stops standard exceptions before they reach
    // Tcl's C code. No client data are needed, as the commands share only the table.
    const auto add = [&](const char* name, Tcl_ObjCmdProc* command) {
        Tcl_CreateObjCommand(interpreter, name, command, nullptr, nullptr);
    };
    add("zukCreateDataFromList", guarded<createFromList>);
    add("zukCreateDataFromChannel", guarded<createFromChannel>);
    add("zukCreateDataFromPtr", guarded<createFromPointer>);
    add("zukCreateStrFromPtr", guarded<stringFromPointer>);
}
