/*
 * Tests a bank server and its clients over real connections. Each BankServer test forks a server
 * that holds one key, connects the bank of the test process to it, and often adds raw clients that
 * send the frames of the protocol themselves. The server works in its own time, so the tests
 * either wait for an answer that proves earlier commands done, or repeat a question until the
 * expected state comes about.
 */
#include <arpa/inet.h>
#include <poll.h>
#include <sys/resource.h>
#include <sys/socket.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <csignal>
#include <ctime>
#include <filesystem>
#include <gmock/gmock.h>

#include "brekton.h"
#include "frames.h"
#include "testing/captured.h"
#include "testing/scratchfolder.h"

using testing::ElementsAre;
using testing::HasSubstr;

namespace {

int freePort() {
    const int fd = socket(AF_INET, SOCK_STREAM, 0);
    sockaddr_in address{};
    address.sin_family = AF_INET;
    socklen_t length = sizeof address;
    // The port is still 0 here, so the system picks a free one, which getsockname then reads back.
    bind(fd, reinterpret_cast<sockaddr*>(&address), length);
    getsockname(fd, reinterpret_cast<sockaddr*>(&address), &length);
    close(fd);
    return ntohs(address.sin_port);
}

/// A bank server in another process, with the key "LIMIT" of 8 bytes.
class BankServer : public testing::Test {
protected:
    // Made anew for each test, and declared before the address that is built from it.
    const int port = freePort();
    const std::string address = "localhost:" + std::to_string(port);
    // Negative when no server runs, so that stopServer can be called by a test and again by
    // TearDown.
    pid_t server = -1;

    void SetUp() override {
        // Forks before this process has a bank, so the two start with nothing in common.
        server = fork();
        if (server == 0) {
            BnkIni(1024);
            BnkDef("LIMIT", 8);
            BnkServer(port);
            // Reached only if the server returns. _exit keeps the child from going on with the
            // tests.
            _exit(1);
        }
        BnkIni(1024);
        // The server may not be listening yet, so connecting is repeated; errorsOf takes up the
        // messages of the vain attempts.
        errorsOf([&] { comesTrue([&] { return BnkConnect(address.c_str()) == 0; }); });
    }
    void TearDown() override {
        BnkEnd();
        stopServer();
    }
    void stopServer() {
        if (server <= 0) return;
        kill(server, SIGKILL);
        waitpid(server, nullptr, 0);
        server = -1;
    }
    // Mode 2 takes the port as a number, so no service name is needed; role 2 is the client's.
    int newClient() const { return initport(2, nullptr, port, 2, SOCK_STREAM, "localhost"); }

    static void send(int fd, const std::vector<std::string>& frames) {
        // A command, its key and its value each travel as a frame of their own.
        for (const std::string& frame : frames)
            ASSERT_EQ(sized_write(fd, frame.data(), static_cast<int>(frame.size())),
                      static_cast<int>(frame.size()));
    }
    static std::string receive(int fd) {
        std::string frame(64, '\0');
        // A failed read gives an empty string, just like an empty frame, so the caller must know
        // which of them to expect.
        frame.resize(std::max(sized_read(fd, frame.data(), 64), 0));
        return frame;
    }
    /// False when the server has ended the connection.
    static bool isOpen(int fd) {
        char byte = 0;
        // Waits for a byte or the end, and takes the byte out of the stream.
        return recv(fd, &byte, 1, 0) > 0;
    }
    /// The server's.
    rlim_t lowestFreeDescriptor() const {
        const std::string folder = "/proc/" + std::to_string(server) + "/fd/";
        // A new descriptor gets the lowest free number. With 0 to 5 open this gives 6, and a limit
        // of 6 then leaves no room for another connection.
        rlim_t number = 0;
        while (std::filesystem::exists(folder + std::to_string(number))) ++number;
        return number;
    }
    bool limitDescriptors(rlim_t count) const {
        // The hard limit stays at 64, so the soft one can be raised to that again later.
        const rlimit limit{count, 64};
        return prlimit(server, RLIMIT_NOFILE, &limit, nullptr) == 0;
    }
    /// The server's, in seconds.
    double processorTime() const {
        clockid_t clock{};
        timespec time{};
        clock_getcpuclockid(server, &clock);
        clock_gettime(clock, &time);
        return static_cast<double>(time.tv_sec) + static_cast<double>(time.tv_nsec) / 1e9;
    }
    static bool hasNews(int fd, int milliseconds) {
        pollfd polled{fd, POLLIN, 0};
        return poll(&polled, 1, milliseconds) > 0;
    }
    /// The server takes its clients by turns, and what it tells them takes its time.
    template <typename Condition>
    static bool comesTrue(Condition condition) {
        // With a pause of a millisecond each, the tries go on for at least five seconds.
        for (int tries = 0; tries < 5000; ++tries) {
            if (condition()) return true;
            usleep(1000);
        }
        return false;
    }
    /// The server answers a client's commands in turn: after this, it has done all before.
    static void waitUntilServed(int fd) {
        send(fd, {"get", "LIMIT"});
        receive(fd);
    }
};

std::string valueOf(const char* key) {
    int used = 0;
    std::string value(16, '\0');
    EXPECT_EQ(BnkGet(key, 16, &used, value.data()), 0);
    return value.substr(0, used);
}

TEST_F(BankServer, SharesExportedKeys) {
    BnkDef("GAIN", 4);
    BnkDef("OWN", 4);
    BnkPut("OWN", 4, "mine");
    ASSERT_EQ(BnkExportAll(), 0);
    BnkPut("GAIN", 4, "1.25");
    const int other = newClient();
    send(other, {"get", "LIMIT"});
    // A key that was never put is answered with an empty frame.
    EXPECT_EQ(receive(other), "");
    // GAIN reaches the server on another connection than the question, so their order isn't
    // certain.
    EXPECT_TRUE(comesTrue([&] {
        send(other, {"get", "GAIN"});
        return receive(other) == "1.25";
    }));
    // The key has 4 bytes, so only "2.50" of this arrives.
    send(other, {"put", "GAIN", "2.50 and more"});
    EXPECT_TRUE(comesTrue([] { return valueOf("GAIN") == "2.50"; }));
    EXPECT_EQ(valueOf("OWN"), "mine") << "never put at the server";
    close(other);
}

TEST_F(BankServer, NotifiesOnceUntilAllIsAskedFor) {
    const int writer = newClient(), reader = newClient();
    // Makes sure that the server knows the reader before anything is put.
    waitUntilServed(reader);
    send(writer, {"put", "LIMIT", "first", "put", "LIMIT", "second"});
    waitUntilServed(writer);
    ASSERT_TRUE(hasNews(reader, 5000));
    // The notice is an empty frame. Two puts cause just one, and as the writer has been answered
    // both are done, so the next check needs no waiting.
    EXPECT_EQ(receive(reader), "");
    EXPECT_FALSE(hasNews(reader, 0));
    send(reader, {"all", "key"});
    // The answer is a key, its value and an empty frame as the end. Elements in braces are
    // evaluated from left to right, so the frames are received in order.
    EXPECT_THAT((std::vector{receive(reader), receive(reader), receive(reader)}),
                ElementsAre("LIMIT", "second", ""));
    // Having asked for everything, the reader is told of news again.
    send(writer, {"put", "LIMIT", "third"});
    EXPECT_TRUE(hasNews(reader, 5000));
    close(writer);
    close(reader);
}

TEST_F(BankServer, ServesOnAfterBadClients) {
    const int negative = newClient();
    // As a signed number of 32 bits this length is negative.
    const std::uint32_t length = htonl(0x80000000U);
    ASSERT_EQ(write(negative, &length, 4), 4);
    EXPECT_EQ(receive(negative), "") << "the connection ends";

    const int leaver = newClient();
    send(leaver, {"all", "key"});
    // Leaves without reading, so the server's answer meets a closed connection and mustn't bring
    // the server down.
    close(leaver);

    const int confused = newClient();
    // An unknown command doesn't end the connection; the put behind it is still carried out, as
    // the "7" read further down shows.
    send(confused, {"defx", "key", "put", "LIMIT", "7"});
    waitUntilServed(confused);

    const int interrupted = newClient();
    send(interrupted, {"put", "LIMIT"});
    // Announces two bytes but sends one. The cut value mustn't be stored.
    ASSERT_EQ(write(interrupted,
                    "\0\0\0\2"
                    "9",
                    5),
              5);
    // Closes only the sending side, so the client can still see how the server reacts.
    shutdown(interrupted, SHUT_WR);
    EXPECT_EQ(receive(interrupted), "") << "the connection ends";

    for (const char* command : {"get", "put"}) {
        const int mistaken = newClient();
        send(mistaken, {command, "no such key"});
        EXPECT_FALSE(isOpen(mistaken)) << command;
        close(mistaken);
    }

    const int silent = newClient();
    send(silent, {"put", "LIMIT"});
    // Two of the four bytes of a length, then nothing. The server gives up after its limit of 5
    // seconds, well within the 20 allowed to the other client.
    ASSERT_EQ(write(silent, "\0\0", 2), 2);
    send(confused, {"get", "LIMIT"});
    ASSERT_TRUE(hasNews(confused, 20000)) << "half a message stops the server";
    EXPECT_EQ(receive(confused), "7");
    EXPECT_FALSE(isOpen(silent));
    for (const int fd : {negative, confused, interrupted, silent}) close(fd);
}

TEST_F(BankServer, DoesntWaitForAClientThatSendsByteByByte) {
    const int slow = newClient(), other = newClient();
    waitUntilServed(other);
    send(slow, {"put", "LIMIT"});
    // Announces 256 bytes, of which the loop sends at most 100, so the message is never complete.
    // Each byte comes well within the limit for a single read, so the server must limit the
    // message as a whole.
    ASSERT_EQ(write(slow, "\0\0\1\0", 4), 4);
    send(other, {"get", "LIMIT"});
    int sent = 0;
    // About ten bytes go out in a second until the other client has its answer. MSG_NOSIGNAL keeps
    // a connection closed by the server from killing the test with SIGPIPE.
    while (sent < 100 && !hasNews(other, 100))
        sent += static_cast<int>(::send(slow, "9", 1, MSG_NOSIGNAL) == 1);
    EXPECT_LT(sent, 100);
    EXPECT_FALSE(isOpen(slow));
    close(slow);
    close(other);
}

TEST_F(BankServer, LetsNewClientsWaitUntilThereIsRoom) {
    const int first = newClient();
    // The first client must have its descriptor before the free ones are counted.
    waitUntilServed(first);
    ASSERT_TRUE(limitDescriptors(lowestFreeDescriptor()));
    // Connecting succeeds without an accept, since the system completes the connection and keeps
    // it in the listener's queue.
    const int second = newClient();
    send(second, {"get", "LIMIT"});
    const double before = processorTime();
    EXPECT_FALSE(hasNews(second, 500));
    waitUntilServed(first);
    // Polling a listener that can't accept would use up processor time for the whole half second.
    EXPECT_LT(processorTime() - before, 0.1) << "the server is busy with a client that must wait";
    close(first);
    ASSERT_TRUE(limitDescriptors(64));
    EXPECT_TRUE(hasNews(second, 5000));
    close(second);
}

TEST_F(BankServer, MakesAKeyOfALostServerTheProcesssOwn) {
    BnkDef("GAIN", 4);
    ASSERT_EQ(BnkExport("GAIN"), 0);
    stopServer();
    // A write to a lost server can still succeed until the system notices the loss, so the put is
    // repeated until it fails. After that the key is the process's own.
    errorsOf([] { comesTrue([] { return BnkPut("GAIN", 4, "kept") == -1; }); });
    EXPECT_EQ(BnkPut("GAIN", 4, "kept"), 0);
    EXPECT_EQ(valueOf("GAIN"), "kept");
}

TEST_F(BankServer, IsOnlySentWhatItsOwnClientPuts) {
    const ScratchFolder folder;
    const std::string file = folder / "bank";
    ASSERT_EQ(BnkShmCreate(1024, file.c_str()), 0);
    BnkDef("GAIN", 4);
    ASSERT_EQ(BnkExport("GAIN"), 0);
    // The number of the connection stands in the file, but is another one's to use.
    const pid_t sharer = fork();
    // The sharer has its own process state and changes only the file, so its put must not reach
    // the server.
    if (sharer == 0) _exit(BnkShmOpen(file.c_str()) == 0 && BnkPut("GAIN", 4, "1.25") == 0 ? 0 : 1);
    int status = -1;
    waitpid(sharer, &status, 0);
    EXPECT_EQ(status, 0);
    EXPECT_EQ(valueOf("GAIN"), "1.25");
    BnkPut("GAIN", 4, "2.50");
    const int other = newClient();
    std::string first;
    EXPECT_TRUE(comesTrue([&] {
        send(other, {"get", "GAIN"});
        // The first value to arrive decides: had the sharer's put been sent, "1.25" could come
        // before "2.50".
        first = receive(other);
        return !first.empty();
    }));
    EXPECT_EQ(first, "2.50");
    close(other);
}

TEST(BankClient, NeedsAServer) {
    BnkIni(64);
    BnkDef("GAIN", 4);
    // Nothing listens on a port that was just found free, so connecting is refused.
    const std::string nobody = "localhost:" + std::to_string(freePort());
    EXPECT_THAT(errorsOf([&] { EXPECT_EQ(BnkConnect(nobody.c_str()), -1); }),
                HasSubstr("initport() = -1 in BNKCONNECT"));
    EXPECT_THAT(errorsOf([] { EXPECT_EQ(BnkExport("GAIN"), -1); }),
                HasSubstr("BnkConnect(server) required before BnkExport(\"GAIN\")"));
    BnkEnd();
}

}  // namespace
