#pragma once

#include <functional>
#include <string>
#include <thread>

namespace base {

// How one program of a user reaches another one that is running already: the first opens a door, later ones leave a
// message there and end. Other users cannot get to it. A door belongs to a display. Of several that start at the same
// moment one opens it: the others' IsOpen is false, and their message finds it.
class InstanceSocket {
  public:
    // `received` runs on a thread of the door's own.
    InstanceSocket(const std::string& name, std::function<void(std::string message)> received);
    ~InstanceSocket();
    InstanceSocket(const InstanceSocket&) = delete;
    InstanceSocket& operator=(const InstanceSocket&) = delete;
    bool IsOpen() const { return listener_ >= 0; }

  private:
    void Listen(const std::function<void(std::string)>& received) const;
    std::string path_;
    int listener_ = -1;
    int stop_[2] = {-1, -1};
    std::thread thread_;
};

bool SendToRunningInstance(const std::string& name, const std::string& message);  // false when nobody has taken it

}  // namespace base
