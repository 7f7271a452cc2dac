/*
 * Mirrors keys to a server and takes over what changed there. BnkConnect opens the connection that
 * later exports use; each exported key then keeps its own, through which its puts and aliases go.
 * The number is noted in the record and in this process's table, because a record in a shared bank
 * may carry another process's number. A failed transfer takes the marks back, and the key goes on
 * as a local one.
 */
#include "exportedkeys.h"

#include <poll.h>
#include <sys/socket.h>

#include <cstdlib>

#include "brekton.h"
#include "commands.h"

using namespace brekton;

namespace {

constexpr int succeeded = 0, failed = -1;

/// What BnkConnect opened, for the exports that follow it.
int serverConnection = noConnection;

void markExported(int record, int connection) {
    KeyRecord& key = bank().block->records[record];
    key.flags |= exported;
    key.connection = connection;
    bank().connections[record] = connection;
}

void unmarkExported(int record) {
    KeyRecord& key = bank().block->records[record];
    key.flags &= ~exported;
    key.connection = noConnection;
    bank().connections[record] = noConnection;
}

// Hands the outcome through, so that callers can undo the marks and return in one expression.
bool unmarkUnless(bool sent, int record) {
    if (!sent) unmarkExported(record);
    return sent;
}

bool sendDefinition(int record, const char* name) {
    // The marks are set before anything is sent, so callers must take them back after a false. As
    // the server doesn't answer, true only means that the frames were written.
    markExported(record, serverConnection);
    return sendText(serverConnection, "def") && sendText(serverConnection, name) &&
           sendNumber(serverConnection, bank().block->records[record].definedSize);
}

bool hasNews(int connection) {
    pollfd polled{connection, POLLIN, 0};
    // Doesn't wait. A closed or broken connection counts as news as well; the transfer that
    // follows then fails and unmarks the key.
    return poll(&polled, 1, 0) > 0;
}

/// A key that nobody has put at the server comes back empty and keeps the value that it has here.
bool takeOverValue(int connection, KeyRecord& key) {
    int length = 0;
    const int kept = receiveValue(connection, *bank().block, key, length);
    if (kept > 0) key.usedSize = kept;
    return kept >= 0;
}

bool receiveAll(int connection) {
    while (true) {
        char name[maxName + 1] = {};
        int length = 0;
        const int kept = sized_read_skip(connection, name, maxName, &length);
        // The empty frame that ends the list gives 0 and so true; a failure gives -1 and so false.
        if (kept <= 0) return kept == 0;
        const int record = requireKey(name);
        // The value of a key unknown here must still be read, or its bytes would be taken for the
        // next name. A size of 0 drops the whole frame.
        const bool received = record >= 0 ? takeOverValue(connection, bank().block->records[record])
                                          : sized_read_skip(connection, nullptr, 0, &length) >= 0;
        if (!received) return false;
    }
}

}  // namespace

bool brekton::sendPut(int record, const char* name, int size, const void* data) {
    const int connection = bank().connections[record];
    return unmarkUnless(sendText(connection, "put") && sendText(connection, name) &&
                            sized_write(connection, data, size) >= 0,
                        record);
}

bool brekton::sendAlias(int oldRecord, const char* newName, int size, const char* oldName,
                        int start) {
    const int connection = bank().connections[oldRecord];
    const bool sent = sendText(connection, "eqv") && sendText(connection, newName) &&
                      sendNumber(connection, size) && sendText(connection, oldName) &&
                      sendNumber(connection, start);
    // The alias must already be defined in this bank, since findKey's result serves as a record
    // number unchecked.
    if (sent) markExported(findKey(*bank().block, newName), connection);
    return unmarkUnless(sent, oldRecord);
}

void brekton::takeOverChanges(int record) {
    const int connection = bank().connections[record];
    if (!hasNews(connection)) return;
    // The server's notice is an empty frame that stands in the stream before its answer. It is
    // read off first, as receiveAll would take it for the end of the list. The text "key" only
    // fills the place of a name, which the server requires.
    unmarkUnless(sendText(connection, "all") && sendText(connection, "key") &&
                     sized_read(connection, nullptr, 0) == 0 && receiveAll(connection),
                 record);
}

int BnkConnect(const char* server) {
    const std::string text = server == nullptr ? "" : server;
    const std::size_t colon = text.find(':');
    // "host:6000" gives host and 6000. Without a colon, or without digits behind it, the port is
    // 0, which stands for the default.
    const long port =
        colon == std::string::npos ? 0 : std::strtol(text.c_str() + colon + 1, nullptr, 10);
    // An earlier connection isn't closed, because keys exported through it still use it.
    serverConnection =
        initport(2, nullptr, portOrDefault(port), 2, SOCK_STREAM, text.substr(0, colon).c_str());
    if (serverConnection >= 0) return succeeded;
    say(0, stderr, "BNK: initport() = %d in BNKCONNECT\n", serverConnection);
    return failed;
}

int BnkExport(const char* name) {
    const int record = requireKey(name);
    if (record < 0) return failed;
    if (serverConnection == noConnection) {
        say(0, stderr, "BNK: BnkConnect(server) required before BnkExport(\"%s\")\n", name);
        return failed;
    }
    return unmarkUnless(sendDefinition(record, name), record) ? succeeded : failed;
}

int BnkExportAll() {
    if (serverConnection == noConnection) {
        say(0, stderr, "BNK: BnkConnect(server) required before BnkExportAll\n");
        return failed;
    }
    const Block* block = requireBlock();
    if (block == nullptr) return failed;
    for (int record = 0; record < block->keys; ++record) {
        const KeyRecord& key = block->records[record];
        // A name of 32 characters has no end mark in the record, so it is copied by its length.
        const std::string name(key.name, key.nameLength());
        if ((key.flags & exported) != 0 || sendDefinition(record, name.c_str())) continue;
        // One failure ends the export of every key that this process has exported, including those
        // from before this call.
        for (int other = 0; other < block->keys; ++other)
            if (isExportedHere(other)) unmarkExported(other);
        return failed;
    }
    return succeeded;
}
