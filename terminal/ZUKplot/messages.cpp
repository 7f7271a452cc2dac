/*
 * Answers XPA requests with a Tcl interpreter and keeps arrays by name. The callback listen()
 * registers send and receive for an access point, with the interpreter as the data of both.
 * Requests that begin with "array" go straight to the stored arrays; the others become one word of
 * a Tcl command, whose result or error goes back to the asking program. Big-endian arrays are
 * turned when they come in, and bigEndianOnes tells sendArray which ones to turn back.
 */
#include "messages.h"

#include <xpa.h>

#include <climits>
#include <cstdlib>
#include <cstring>
#include <set>
#include <sstream>
#include <string>

#include "zukclient.h"

namespace {

/// Arrays whose elements came with their highest byte first.
std::set<std::string>& bigEndianOnes() {
    // The mark belongs to a name. Each array that keepArray stores sets or clears it, so a new
    // array doesn't inherit the byte order of the former one.
    static std::set<std::string> names;
    return names;
}

int refuse(void* exchange, const std::string& message) {
    // XPAError takes a char*, so it gets a copy that may be written to.
    std::string text = message;
    XPAError(static_cast<XPA>(exchange), text.data());
    return -1;
}

/// Evaluates a command with one word behind it. 0, or -1 with the error sent back.
int evaluate(void* exchange, Tcl_Interp* interpreter, const char* command, const char* word,
             std::size_t length) {
    // The word is an object of its own, so Tcl doesn't split it or substitute anything in it
    // before the command gets it.
    Tcl_Obj* words[] = {Tcl_NewStringObj(command, -1),
                        Tcl_NewStringObj(word, static_cast<int>(length))};
    // Tcl_EvalObjv needs a reference held on each word until it returns.
    for (Tcl_Obj* object : words) Tcl_IncrRefCount(object);
    const int status = Tcl_EvalObjv(interpreter, 2, words, TCL_EVAL_GLOBAL);
    for (Tcl_Obj* object : words) Tcl_DecrRefCount(object);
    return status == TCL_OK ? 0 : refuse(exchange, Tcl_GetStringResult(interpreter));
}

// The sign of BITPIX only marks floating point: 32 and -32 both have 4 bytes.
int elementSize(int bitpix) { return std::abs(bitpix) / 8; }

int keepArray(void* exchange, std::istringstream& words, char* bytes, std::size_t size) {
    std::string name, order;
    int bitpix = 0;
    words >> name >> bitpix >> order;
    // This must precede the division by the element size: a missing or unreadable BITPIX leaves 0
    // here and is refused.
    const std::set<int> known = {8, 16, 32, -32, -64};
    if (!known.contains(bitpix)) return refuse(exchange, "array needs a name and a BITPIX");
    if (size > INT_MAX || name.find("NULL") != name.npos)
        return refuse(exchange, "array " + name + " can't be kept");
    int status = 0;
    if (ZukFindData(name.c_str())) ZukDestroyData(name.c_str(), &status);
    const bool isTurned = order == "bigEndian";
    if (isTurned) zukclient::reverseElements(bytes, size, elementSize(bitpix));
    // Whole elements only: 10 bytes with a BITPIX of 32 count as 2.
    const int length = static_cast<int>(size) / elementSize(bitpix), copies = 1;
    ZukCreateData(name.c_str(), bytes, &bitpix, &length, &copies, &status);
    if (status != 0) return refuse(exchange, "array " + name + " can't be kept");
    if (isTurned)
        bigEndianOnes().insert(name);
    else
        bigEndianOnes().erase(name);
    return 0;
}

/// XPA frees the answer.
void answer(const void* bytes, std::size_t size, char** reply, std::size_t* length) {
    *reply = static_cast<char*>(std::malloc(size + 1));
    // The zero behind the bytes ends a text, but isn't counted in the length.
    std::memcpy(*reply, bytes, size);
    (*reply)[size] = '\0';
    *length = size;
}

int sendArray(void* exchange, const std::string& name, char** reply, std::size_t* length) {
    const ZUKData* data = ZukFindData(name.c_str());
    // The type serves as an index into pixelSizes, so it is checked first.
    if (!data || data->type > 4) return refuse(exchange, "There is no array " + name);
    const std::size_t size = pixelSizes[data->type];
    answer(data->data, size * data->length, reply, length);
    // Turns the copy in the answer; the kept array stays as the widget needs it.
    if (bigEndianOnes().contains(name)) zukclient::reverseElements(*reply, *length, size);
    return 0;
}

int receive(void* interpreter, void* exchange, char* request, char* bytes, std::size_t size) {
    std::istringstream words(request ? request : "");
    std::string command;
    words >> command;
    if (command == "array") return keepArray(exchange, words, bytes, size);
    if (command != "tcl") return refuse(exchange, "There is no command \"" + command + "\"");
    return evaluate(exchange, static_cast<Tcl_Interp*>(interpreter), "zukXPA::run", bytes, size);
}

/// Ends the wait for a key or button when the program that asked for it has gone: the widget would
/// answer nobody else until then.
class AskerWatch {
public:
    // Tcl calls the handler only while it handles events, so this matters when the evaluated
    // command itself waits for some.
    AskerWatch(void* exchange, Tcl_Interp* interpreter)
        : connection_(xpa_cmdfd(static_cast<XPA>(exchange))) {
        // While it waits, a program sends nothing but the end of its connection.
        if (connection_ >= 0)
            Tcl_CreateFileHandler(connection_, TCL_READABLE, endWait, interpreter);
    }
    // The handler mustn't outlast the request, as the descriptor's number may later belong to
    // another connection.
    ~AskerWatch() {
        if (connection_ >= 0) Tcl_DeleteFileHandler(connection_);
    }
    AskerWatch(const AskerWatch&) = delete;
    AskerWatch& operator=(const AskerWatch&) = delete;

private:
    static void endWait(ClientData interpreter, int) {
        Tcl_SetVar(static_cast<Tcl_Interp*>(interpreter), "zukXPA::pressed", "", TCL_GLOBAL_ONLY);
    }
    const int connection_;
};

int send(void* data, void* exchange, char* request, char** reply, std::size_t* length) {
    const std::string whole = request ? request : "";
    std::istringstream words(whole);
    std::string command, name;
    words >> command >> name;
    if (command == "array") return sendArray(exchange, name, reply, length);
    auto* interpreter = static_cast<Tcl_Interp*>(data);
    // It has to exist before the evaluation begins and until it has ended.
    const AskerWatch watch(exchange, interpreter);
    const int status =
        evaluate(exchange, interpreter, "zukXPA::answer", whole.data(), whole.size());
    // The text belongs to the interpreter, so answer() copies it. After a failure evaluate() has
    // already sent the error.
    const char* result = Tcl_GetStringResult(interpreter);
    if (status == 0) answer(result, std::strlen(result), reply, length);
    return status;
}

int listen(ClientData, Tcl_Interp* interpreter, int count, Tcl_Obj* const* words) {
    if (count != 2) {
        Tcl_WrongNumArgs(interpreter, 1, words, "name");
        return TCL_ERROR;
    }
    std::string type = "ZUK", help = "the plot widget", mode;
    if (XPANew(type.data(), Tcl_GetString(words[1]), help.data(), send, interpreter, mode.data(),
               receive, interpreter, mode.data()))
        return TCL_OK;
    Tcl_SetObjResult(interpreter, Tcl_NewStringObj("The access point can't be opened", -1));
    return TCL_ERROR;
}

int forget(ClientData, Tcl_Interp* interpreter, int count, Tcl_Obj* const* words) {
    if (count != 2) {
        Tcl_WrongNumArgs(interpreter, 1, words, "name");
        return TCL_ERROR;
    }
    // An unknown name is no error.
    int status = 0;
    if (ZukFindData(Tcl_GetString(words[1]))) ZukDestroyData(Tcl_GetString(words[1]), &status);
    return TCL_OK;
}

}  // namespace

void zukplot::createMessageCommands(Tcl_Interp* interpreter) {
    Tcl_CreateObjCommand(interpreter, "zukForget", forget, nullptr, nullptr);
    Tcl_CreateObjCommand(interpreter, "zukListen", listen, nullptr, nullptr);
}
