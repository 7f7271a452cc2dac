/*
 * Opens sockets for clients and servers and chooses which stream a server should serve next.
 * initport works out the address, then connects or listens. select_server_stream polls the
 * descriptors kept in the caller's server_streams, accepts new connections itself and returns a
 * descriptor with something to read. Most failures come back as -1 after a message, but an unknown
 * service name or a failed poll ends the process.
 */
#include <netdb.h>
#include <netinet/tcp.h>
#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <cerrno>
#include <cstdint>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <string>

#include "frames.h"

namespace {

// Any other service mode takes the port number as given, and any other role makes a listener.
constexpr int byService = 1, clientRole = 2;
constexpr int exitStatus = 255;

std::uint16_t servicePort(const char* service) {
    const servent* entry = getservbyname(service, "tcp");
    if (entry == nullptr) {
        std::fprintf(stderr, "initport: getservbyname(%s): failed\n", service);
        std::exit(exitStatus);
    }
    // s_port is in network order. It is turned round here because initport applies htons to either
    // kind of port.
    return ntohs(static_cast<std::uint16_t>(entry->s_port));
}

bool resolve(const char* host, in_addr& address) {
    // At most 254 characters are filled in, so the last zero stays as the terminator. A null or
    // empty host means this machine.
    std::array<char, 255> name{};
    if (host != nullptr && *host != '\0') {
        std::strncpy(name.data(), host, name.size() - 1);
    } else if (gethostname(name.data(), name.size() - 1) != 0) {
        std::perror("initport: gethostname");
        return false;
    }
    const hostent* entry = gethostbyname(name.data());
    if (entry == nullptr || entry->h_addrtype != AF_INET) {
        std::fprintf(stderr, "initport: gethostbyname(%s): failed\n", name.data());
        return false;
    }
    std::memcpy(&address, entry->h_addr_list[0], sizeof address);
    return true;
}

bool succeeded(int result, const char* call) {
    if (result < 0) std::perror((std::string("initport: ") + call).c_str());
    return result >= 0;
}

bool setUp(int fd, const sockaddr_in& address, int role) {
    // A command is several small writes, which mustn't wait for each other's acknowledgement.
    const int on = 1;
    // The results of the options aren't looked at, so a socket that doesn't know TCP_NODELAY is
    // set up all the same.
    setsockopt(fd, IPPROTO_TCP, TCP_NODELAY, &on, sizeof on);
    const sockaddr* place = reinterpret_cast<const sockaddr*>(&address);
    if (role == clientRole) return succeeded(connect(fd, place, sizeof address), "connect");
    // Has to precede bind. It lets a restarted server take its port while old connections are
    // still in TIME_WAIT.
    setsockopt(fd, SOL_SOCKET, SO_REUSEADDR, &on, sizeof on);
    return succeeded(bind(fd, place, sizeof address), "bind") && succeeded(listen(fd, 1), "listen");
}

/// The streams with something to read, none when the time is up; those that were closed are left
/// out from now on.
std::vector<int> waitForReadable(server_streams& streams, int milliseconds) {
    std::vector<pollfd> polled;
    for (const int fd : streams.descriptors) polled.push_back({fd, POLLIN, 0});
    // A signal starts the wait afresh, with the full time. A negative time waits without limit.
    if (TEMP_FAILURE_RETRY(poll(polled.data(), polled.size(), milliseconds)) < 0) {
        std::perror("select_server_stream: select");
        std::exit(exitStatus);
    }
    std::vector<int> readable;
    // POLLNVAL marks a descriptor that has been closed. Hang-ups and errors count as readable, so
    // that the reader comes across them.
    for (const pollfd& stream : polled)
        if ((stream.revents & POLLNVAL) != 0)
            std::erase(streams.descriptors, stream.fd);
        else if (stream.revents != 0)
            readable.push_back(stream.fd);
    std::sort(readable.begin(), readable.end());
    return readable;
}

/// Nobody else is served while a message is on its way, so it may not take long.
void limitWaiting(int client) {
    // These limits hold for a single call on the socket, not for a message that takes several.
    constexpr timeval limit{.tv_sec = 5, .tv_usec = 0};
    setsockopt(client, SOL_SOCKET, SO_RCVTIMEO, &limit, sizeof limit);
    setsockopt(client, SOL_SOCKET, SO_SNDTIMEO, &limit, sizeof limit);
}

}  // namespace

int initport(int serviceMode, const char* service, int port, int role, int type, const char* host) {
    sockaddr_in address{};
    address.sin_family = AF_INET;
    address.sin_port =
        htons(serviceMode == byService ? servicePort(service) : static_cast<std::uint16_t>(port));
    // A listener takes connections on every interface; for a client, resolve overwrites this.
    address.sin_addr.s_addr = htonl(INADDR_ANY);
    if (role == clientRole && !resolve(host, address.sin_addr)) return -1;
    const int fd = socket(AF_INET, type, 0);
    if (!succeeded(fd, "socket")) return -1;
    if (setUp(fd, address, role)) return fd;
    close(fd);
    return -1;
}

int select_server_stream(int listener, server_streams* streams) {
    constexpr int noLimit = -1, second = 1000;
    auto& descriptors = streams->descriptors;
    // Starts as true in each call, so the listener gets a new chance after each request served.
    bool hasRoom = true;  // for one more connection
    while (true) {
        if (hasRoom && std::ranges::find(descriptors, listener) == descriptors.end())
            descriptors.push_back(listener);
        const std::vector<int> readable = waitForReadable(*streams, hasRoom ? noLimit : second);
        // Nothing readable means that the second is up or a closed stream was dropped. Either way
        // another accept is worth trying.
        hasRoom = hasRoom || readable.empty();
        if (readable.empty()) continue;
        // Takes turns by descriptor number: with 4, 5 and 7 readable and 5 served last, 7 is next,
        // then 4. Thus a busy client can't keep the others out. The search needs the sorted list.
        const auto next = std::upper_bound(readable.begin(), readable.end(), streams->last_served);
        streams->last_served = next == readable.end() ? readable.front() : *next;
        if (streams->last_served != listener) return streams->last_served;
        const int accepted = accept(listener, nullptr, nullptr);
        hasRoom = accepted >= 0;
        if (hasRoom) {
            limitWaiting(accepted);
            descriptors.push_back(accepted);
        } else {
            // The connection that couldn't be accepted keeps the listener readable, so polling it
            // on would spin without a pause.
            std::erase(descriptors, listener);
        }
    }
}

void print_address(const sockaddr_in* address) {
    std::printf("x->sin_family = %d\n", address->sin_family);
    // Printed as stored, in network order: port 80 shows as 20480 on a little-endian machine.
    std::printf("x->sin_port = %d\n", address->sin_port);
    std::printf("x->sin_addr.s_addr = %d\n", static_cast<int>(address->sin_addr.s_addr));
    std::printf("x->sin_zero[0] = %c\n", address->sin_zero[0]);
}
