/*
 * Lets the first program of a user listen on a Unix socket and later ones hand it a message. The
 * constructor takes a file lock, tries to connect, and only if nobody answers binds the socket and
 * starts a thread that takes connections one after another. A sender writes its message, shuts
 * down its writing side to mark the end and waits for one byte as a receipt. Closing the write end
 * of a pipe is what wakes the thread when the object goes.
 */
#include "platform/base/single_instance.h"

#include <fcntl.h>
#include <poll.h>
#include <sys/file.h>
#include <sys/socket.h>
#include <sys/un.h>
#include <unistd.h>

#include <cstdlib>
#include <cstring>

#include "platform/base/files.h"

namespace base {
namespace {

// ReadAll gives up a message that reaches this size, and the sender gets no receipt for it.
constexpr size_t kLongestMessage = size_t{1} << 20;
constexpr int kPatience = 2000;  // milliseconds for somebody who began a message, and for the answer
constexpr char kTaken = 'T';

// A folder that is nobody else's, and a name that tells displays apart.
std::string DoorPath(const std::string& name) {
    const char* runtime = std::getenv("XDG_RUNTIME_DIR");
    std::string display;
    for (const char* variable : {"WAYLAND_DISPLAY", "DISPLAY"}) {
        // With WAYLAND_DISPLAY "wayland-0" and DISPLAY ":0" the name gets "-wayland-0-:0" behind
        // it.
        if (const char* value = std::getenv(variable)) display += std::string("-") + value;
    }
    for (char& c : display) {
        // A display may be given as a path, and a slash would make folders of the file name.
        if (c == '/') c = '_';
    }
    return JoinPath(runtime && *runtime ? runtime : ConfigFolder(), name + display);
}

bool AddressOf(const std::string& path, sockaddr_un& address) {
    address = {};
    address.sun_family = AF_UNIX;
    // A path as long as the field is refused too, so that one of the zeros set above still ends
    // it.
    if (path.size() >= sizeof address.sun_path) return false;
    std::memcpy(address.sun_path, path.c_str(), path.size());
    return true;
}

// Between looking for somebody else's door and opening one's own nobody may do the same.
class DoorLock {
  public:
    // Closing the file gives up the lock. The file itself stays, for a program that waits on a
    // deleted one would hold a different lock from the next that creates it.
    explicit DoorLock(const std::string& path)
        : file_(open((path + ".lock").c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0600)) {
        if (file_ >= 0) flock(file_, LOCK_EX);
    }
    ~DoorLock() {
        if (file_ >= 0) close(file_);
    }
    DoorLock(const DoorLock&) = delete;
    DoorLock& operator=(const DoorLock&) = delete;

  private:
    const int file_;
};

// A connected socket that the caller has to close, or -1. A socket file whose program is gone
// refuses the connection, which is how a leftover is told from a door in use.
int Connect(const std::string& path) {
    sockaddr_un address;
    if (!AddressOf(path, address)) return -1;
    const int connection = socket(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0);
    if (connect(connection, reinterpret_cast<const sockaddr*>(&address), sizeof address) == 0) return connection;
    close(connection);
    return -1;
}

// The kernel fills in who is at the other end, so the sender cannot claim to be another user.
bool IsSameUser(int connection) {
    ucred peer{};
    socklen_t size = sizeof peer;
    return getsockopt(connection, SOL_SOCKET, SO_PEERCRED, &peer, &size) == 0 && peer.uid == getuid();
}

// Only the end of the stream makes a message whole. Silence for the length of kPatience, an error
// or too much text gives an empty string, so half a message is never passed on. The patience
// begins anew with each part.
std::string ReadAll(int connection) {
    std::string message;
    char part[4096];
    for (pollfd ready{connection, POLLIN, 0}; message.size() < kLongestMessage && poll(&ready, 1, kPatience) > 0;) {
        const ssize_t size = read(connection, part, sizeof part);
        if (size == 0) return message;
        if (size < 0) break;
        message.append(part, static_cast<size_t>(size));
    }
    return {};
}

}  // namespace

InstanceSocket::InstanceSocket(const std::string& name, std::function<void(std::string)> received)
    : path_(DoorPath(name)) {
    sockaddr_un address;
    if (!AddressOf(path_, address)) return;
    // Held until the constructor returns. Otherwise a second program could find nobody, and then
    // unlink the socket that the first has just bound.
    const DoorLock lock(path_);
    const int inUse = Connect(path_);
    if (inUse >= 0) {
        close(inUse);
        return;
    }
    unlink(path_.c_str());  // left by a program that did not end well
    const int listener = socket(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0);
    if (bind(listener, reinterpret_cast<const sockaddr*>(&address), sizeof address) != 0 || listen(listener, 8) != 0 ||
        pipe2(stop_, O_CLOEXEC) != 0) {
        close(listener);
        return;
    }
    // Set only when everything has worked, because IsOpen and the destructor go by it, and before
    // the thread starts, because Listen reads it.
    listener_ = listener;
    thread_ = std::thread([this, received = std::move(received)] { Listen(received); });
}

InstanceSocket::~InstanceSocket() {
    if (!IsOpen()) return;
    unlink(path_.c_str());
    // The thread's poll sees the pipe hang up. The listener and the read end may be closed only
    // after the join, since the thread still uses them until then.
    close(stop_[1]);
    thread_.join();
    close(stop_[0]);
    close(listener_);
}

void InstanceSocket::Listen(const std::function<void(std::string)>& received) const {
    for (;;) {
        pollfd waiting[] = {{listener_, POLLIN, 0}, {stop_[0], POLLIN, 0}};
        if (poll(waiting, 2, -1) < 0) continue;
        // A closed pipe reports POLLHUP, which poll gives without being asked, so any event here
        // means the end.
        if (waiting[1].revents) return;
        const int connection = accept4(listener_, nullptr, nullptr, SOCK_CLOEXEC);
        if (connection < 0) continue;
        // The receipt goes out before `received` runs, so the sender does not wait for the work
        // that its message causes. Strangers are treated like an empty message: no receipt and no
        // call.
        std::string message = IsSameUser(connection) ? ReadAll(connection) : std::string();
        // Who has given up meanwhile has opened the files himself.
        if (!message.empty() && send(connection, &kTaken, 1, MSG_NOSIGNAL) == 1) received(std::move(message));
        close(connection);
    }
}

bool SendToRunningInstance(const std::string& name, const std::string& message) {
    const int connection = Connect(DoorPath(name));
    if (connection < 0) return false;
    size_t sent = 0;
    while (sent < message.size()) {
        const ssize_t size = send(connection, message.data() + sent, message.size() - sent, MSG_NOSIGNAL);
        if (size <= 0) break;
        sent += static_cast<size_t>(size);
    }
    // Tells ReadAll that the message is complete; without it the reader would wait out its
    // patience and drop the text.
    shutdown(connection, SHUT_WR);
    // A program that is ending may never come to it.
    char answer = 0;
    pollfd ready{connection, POLLIN, 0};
    // True takes the whole message sent and a receipt in time. An empty message gets no receipt
    // and so counts as not taken.
    const bool isTaken = sent == message.size() && poll(&ready, 1, kPatience) > 0 && read(connection, &answer, 1) == 1;
    close(connection);
    return isTaken && answer == kTaken;
}

}  // namespace base
