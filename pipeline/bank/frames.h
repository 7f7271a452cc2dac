/// The bank's protocol: frames of a length, as a big-endian int, and as many bytes. An empty frame
/// has length 0. The functions return -1 after a failure, which they report, and at the end of the
/// stream.
///
/// A client sends commands, each a row of frames; numbers are frames of four bytes, big-endian:
///
///     "def" key size                     defines a key
///     "eqv" newKey size oldKey start     defines an alias
///     "put" key value                    stores a value
///     "get" key                          is answered with the value
///     "all" "key"                        is answered with each key and its value, then an empty
///     frame
///
/// After a put the server sends an empty frame to each other client, and no second one before that
/// client has asked for "all".
#pragma once

#include <netinet/in.h>

#include <vector>

namespace brekton {
/// For a server: a peer that sends or takes a few bytes at a time must not keep all others waiting.
/// From now on the process may read and write frames for five seconds, until the next call.
void startMessage();
bool isInTime();  ///< always without a start
}  // namespace brekton

#pragma GCC visibility push(default)

/// Whom a server listens to.
struct server_streams {
    std::vector<int> descriptors;
    int last_served = 0;
};

extern "C" {

/// n, or -1.
int sized_write(int fd, const void* data, int n);
/// The frame's length, which mustn't exceed size.
int sized_read(int fd, void* buffer, int size);
/// The number of bytes kept, at most size; the rest of the frame is dropped. length is the frame's.
int sized_read_skip(int fd, void* buffer, int size, int* length);

/// A socket: connected to the host (this one, without a name) for role 2, else listening at all
/// addresses. The port is the service's for a serviceMode of 1.
int initport(int serviceMode, const char* service, int port, int role, int type, const char* host);

/// Accepts new connections until one has something to read, and returns that; all get their turn.
/// Reading from these connections and writing to them fails when the peer lets five seconds pass.
/// While the process can't have more of them, new ones wait.
int select_server_stream(int listener, server_streams* streams);

/// Prints the address's members, for debugging.
void print_address(const sockaddr_in* address);
}
#pragma GCC visibility pop
