#pragma once

#include <string>
#include <vector>

// New messages in the user's mail program, through xdg-email. Text and paths are UTF-16.
namespace mail {

// A private folder for the attachments of one message. The mail program reads them long after the call has returned,
// so what was handed over stays until a later start; everything else goes with the object.
class Attachments {
  public:
    Attachments() = default;
    ~Attachments();
    Attachments(const Attachments&) = delete;
    Attachments& operator=(const Attachments&) = delete;

    // A free path for a file named like `path`: "report.pdf", then "report (2).pdf". Empty when there is none.
    std::u16string FreePath(const std::u16string& path);
    // The file itself when it lies in the folder, otherwise a copy there. Empty when it cannot be copied.
    std::u16string Take(const std::u16string& path);
    void Keep() { kept_ = true; }

  private:
    std::string folder_;
    bool kept_ = false;
};

struct Message {
    std::u16string subject = {};
    std::vector<std::u16string> files = {};  // copied, so they can be deleted or changed right after the call
    std::u16string body = {};
    std::vector<std::u16string> recipients = {};
};

bool IsMapiAvailable();

// Opens the mail program's window with the message. After a failure `error` is a sentence for the user.
bool SendMailMapi(const Message& message, std::u16string* error = nullptr);
// Opens the mail program's window for a caller that has written some of the files into `folder` already.
bool SendMailMapi(const Message& message, Attachments& folder, std::u16string* error = nullptr);

// Finding that the desktop has no mail program can take longer than SendMailMapi waits. This gives the sentence of such
// a failure, once; otherwise it is empty. For a timer on the thread that sends.
std::u16string TakeLateFailure();

// Called at the start of the program. The attachments of the last day stay: their messages may still be open.
void RemoveOldAttachments();

}  // namespace mail
