/*
 * Serves the process's bank to network clients in one thread, one command at a time. The loop in
 * BnkServer waits for a client with something to read, starts its time limit and reads the command
 * and the key name; a table then picks the handler, which reads the remaining frames itself. A
 * handler's false closes the connection. A put also sends the other clients an empty frame, once
 * until they ask for all values.
 */
#include <sys/socket.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <map>
#include <set>

#include "bank.h"
#include "brekton.h"
#include "commands.h"

using namespace brekton;

namespace {

struct Server {
    int listener;
    server_streams streams;
    std::set<int> notified;  ///< who has been told of a change and hasn't asked since

    explicit Server(int socket) : listener(socket) {}
    // A copy would close the same descriptors a second time.
    Server(const Server&) = delete;
    ~Server() {
        for (const int fd : streams.descriptors)
            if (fd != listener) close(fd);
        close(listener);
    }

    void end(int client) {
        say(2, stdout, "%d: EOF\n", client);
        close(client);
        std::erase(streams.descriptors, client);
        // The system reuses descriptor numbers: a new client with this number would otherwise
        // count as told already and miss its first notice.
        notified.erase(client);
    }

    void notifyOthers(int client) {
        for (const int fd : streams.descriptors) {
            // insert tells whether fd was new to the set, so a second put before the client's
            // "all" sends it nothing.
            if (fd == client || fd == listener || !notified.insert(fd).second) continue;
            sized_write(fd, "", 0);
            say(2, stdout, "write: fd=%d\n", fd);
        }
    }
};

/// False for a frame that is empty or can't be read.
template <std::size_t size>
bool receiveText(int client, std::array<char, size>& text) {
    int length = 0;
    text.fill('\0');
    // One byte stays free for the end mark: a Name has 33 bytes and keeps 32 of a longer frame.
    return sized_read_skip(client, text.data(), size - 1, &length) > 0;
}
using Name = std::array<char, maxName + 1>;

// The commands. False ends the connection.

bool define(Server&, int client, const char* name) {
    int size = 0;
    if (!receiveNumber(client, size)) return false;
    // The result isn't passed on: a refused definition leaves the client connected, and the
    // protocol has no answer for it.
    BnkDef(name, size);
    say(2, stdout, "def: key=%s, size=%d\n", name, size);
    return true;
}

bool defineAliasFor(Server&, int client, const char* name) {
    int size = 0, start = 0;
    Name old;
    if (!receiveNumber(client, size) || !receiveText(client, old) || !receiveNumber(client, start))
        return false;
    BnkEqv(name, size, old.data(), start);
    say(2, stdout, "eqv: key=%s, size=%d, key2=%s, start=%d\n", name, size, old.data(), start);
    return true;
}

bool put(Server& server, int client, const char* name) {
    const int record = requireKey(name);
    // The value's frame is still unread here and would be taken for the next command, so the
    // connection has to end.
    if (record < 0) return false;
    KeyRecord& key = bank().block->records[record];
    int length = 0;
    const int kept = receiveValue(client, *bank().block, key, length);
    if (kept < 0) return false;
    // For a key of 8 bytes and a frame of 12, length is 12 and kept is 8: the value is cut, with a
    // warning.
    if (length > key.definedSize) warnOverflow(key, name, length);
    key.usedSize = kept;
    server.notifyOthers(client);
    say(2, stdout, "put: key=%s, size=%d\n", name, kept);
    return true;
}

bool get(Server&, int client, const char* name) {
    const int record = requireKey(name);
    if (record < 0) return false;
    Block& block = *bank().block;
    const KeyRecord& key = block.records[record];
    if (sized_write(client, block.slot(key), key.valueSize()) < 0) return false;
    say(2, stdout, "get: key=%s, used=%d\n", name, key.valueSize());
    return true;
}

bool sendAll(Server& server, int client, const char* name) {
    Block& block = *bank().block;
    const bool sent = std::all_of(block.records, block.records + block.keys, [&](const auto& key) {
        // An empty name would end the list.
        return key.nameLength() == 0 || (sized_write(client, key.name, key.nameLength()) >= 0 &&
                                         sized_write(client, block.slot(key), key.usedSize) >= 0);
    });
    // From here on the next put by another client may send this one a notice again.
    server.notified.erase(client);
    if (!sent || sized_write(client, "", 0) < 0) return false;
    say(2, stdout, "all: key=%s\n", name);
    return true;
}

bool serveCommand(Server& server, int client) {
    static const std::map<std::string, bool (*)(Server&, int, const char*)> commands{
        {"def", define}, {"eqv", defineAliasFor}, {"put", put}, {"get", get}, {"all", sendAll}};
    std::array<char, 8> command;
    Name name;
    // Every command starts with these two frames, so even "all" needs a name that isn't empty.
    if (!receiveText(client, command) || !receiveText(client, name)) return false;
    const auto found = commands.find(command.data());
    if (found != commands.end()) return found->second(server, client, name.data());
    say(0, stderr, "BNK: unknown command received in BNKSERVER: %s\n", command.data());
    return true;
}

}  // namespace

int BnkServer(int port) {
    // The handlers use the block without a check, so it must stand before the first client comes.
    if (requireBlock() == nullptr) return -1;
    const int listener = initport(2, nullptr, portOrDefault(port), 1, SOCK_STREAM, nullptr);
    if (listener < 0) {
        say(0, stderr, "BNK: initport() = %d\n in BNKSERVER", listener);
        return -1;
    }
    Server server(listener);
    while (true) {
        const int client = select_server_stream(listener, &server.streams);
        // The limit starts only now, so that waiting for a client doesn't count towards it.
        startMessage();
        bool isGood = serveCommand(server, client);
        // A command that was carried out but ended late costs the client its connection, too.
        if (!isInTime()) {
            say(0, stderr, "BNK: a client's message took longer than five seconds\n");
            isGood = false;
        }
        if (!isGood) server.end(client);
    }
}
