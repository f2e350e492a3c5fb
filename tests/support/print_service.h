/*
 * Plays a CUPS server on a socket in a temporary folder and keeps the jobs sent to it. One thread
 * accepts connections and starts another for each, where Serve answers request after request until
 * AnswerOne gives false. Answer turns the requests into entries of jobs_, which a test reads
 * through Jobs. End stops the threads in a fixed order: first the accepting one, then those that
 * serve.
 */
#pragma once

#include <cups/cups.h>
#include <sys/socket.h>
#include <sys/un.h>
#include <unistd.h>

#include <map>
#include <mutex>
#include <string>
#include <thread>
#include <vector>

#include "platform/base/files.h"

// Stands in for the system's print service, with one printer, for the thread that makes it. Keeps what arrives.
class PrintService {
  public:
    struct Job {
        std::map<std::string, std::string> attributes;  // as the service shows them, and "document"
        bool isCancelled = false;
    };

    explicit PrintService(bool acceptsJobs = true) : acceptsJobs_(acceptsJobs) {
        sockaddr_un address{.sun_family = AF_UNIX, .sun_path = {}};
        const std::string path = folder_.Path() + "/service";
        // The array starts as zeros and its last byte is left out of the copy, so the path ends in
        // a zero.
        path.copy(address.sun_path, sizeof address.sun_path - 1);
        if (bind(socket_, reinterpret_cast<sockaddr*>(&address), sizeof address) == 0) listen(socket_, 4);
        cupsSetServer(path.c_str());
        accepting_ = std::thread([this] {
            for (http_t* client; (client = httpAcceptConnection(socket_, 1));)
                serving_.emplace_back([this, client] { Serve(client); });
        });
    }
    ~PrintService() {
        End();
        cupsSetServer(nullptr);
    }

    // Ends the service. What goes on with it then gets no answer.
    void End() {
        // Joined threads are not joinable, so the destructor may call this again after a test has
        // done so.
        if (!accepting_.joinable()) return;
        shutdown(socket_, SHUT_RDWR);
        // After this join no thread is added to serving_, so the loop below can go through it
        // without a lock.
        accepting_.join();
        close(socket_);
        {
            const std::lock_guard guard(lock_);
            // Only shuts the connections down, which ends the waiting in Serve; closing them is
            // left to Serve, which owns them.
            for (const int client : clients_) shutdown(client, SHUT_RDWR);
        }
        // The lock has to be free here: Serve takes it to remove its client, and would otherwise
        // wait for End while End waits for it.
        for (std::thread& thread : serving_) thread.join();
    }
    std::vector<Job> Jobs() const {
        const std::lock_guard guard(lock_);
        return jobs_;
    }

  private:
    void Serve(http_t* client) {
        {
            const std::lock_guard guard(lock_);
            clients_.push_back(httpGetFd(client));
        }
        while (AnswerOne(client)) {
        }
        const std::lock_guard guard(lock_);
        // Removed and closed under one lock, so that End cannot shut down a number that already
        // belongs to another file.
        std::erase(clients_, httpGetFd(client));
        httpClose(client);
    }

    bool AnswerOne(http_t* client) {
        char resource[1024];
        http_state_t method = HTTP_STATE_WAITING;
        while (method == HTTP_STATE_WAITING) {
            if (!httpWait(client, 60000)) return false;
            method = httpReadRequest(client, resource, sizeof resource);
        }
        if (method != HTTP_STATE_POST) return false;
        http_status_t status;
        while ((status = httpUpdate(client)) == HTTP_STATUS_CONTINUE) {
        }
        if (status != HTTP_STATUS_OK) return false;
        // Such a client holds back the body until it is told to go on.
        if (httpGetExpect(client) == HTTP_STATUS_CONTINUE) httpWriteResponse(client, HTTP_STATUS_CONTINUE);
        ipp_t* request = ippNew();
        ipp_state_t state;
        while ((state = ippRead(client, request)) != IPP_STATE_DATA && state != IPP_STATE_ERROR) {
        }
        // At IPP_STATE_DATA the attributes are read, but a document may still wait on the
        // connection; Answer fetches it from there.
        ipp_t* answer = state == IPP_STATE_DATA ? Answer(client, request) : nullptr;
        if (answer) {
            httpClearFields(client);
            httpSetField(client, HTTP_FIELD_CONTENT_TYPE, "application/ipp");
            httpSetLength(client, ippLength(answer));
            httpWriteResponse(client, HTTP_STATUS_OK);
            // Makes ippWrite begin with the header of the answer.
            ippSetState(answer, IPP_STATE_IDLE);
            while ((state = ippWrite(client, answer)) != IPP_STATE_DATA && state != IPP_STATE_ERROR) {
            }
            httpFlushWrite(client);
        }
        ippDelete(answer);
        ippDelete(request);
        // True only if the answer was written to its end; then the next request may come on the
        // same connection.
        return answer && state == IPP_STATE_DATA;
    }

    ipp_t* Answer(http_t* client, ipp_t* request) {
        // Held while a document is read too, so Jobs does not show one that is half received.
        const std::lock_guard guard(lock_);
        ipp_t* answer = ippNewResponse(request);
        const ipp_op_t operation = ippGetOperation(request);
        if (operation == IPP_OP_CREATE_JOB) {
            if (!acceptsJobs_) {
                ippSetStatusCode(answer, IPP_STATUS_ERROR_NOT_ACCEPTING_JOBS);
                ippAddString(answer, IPP_TAG_OPERATION, IPP_TAG_TEXT, "status-message", nullptr, "Under repair.");
                return answer;
            }
            Job job;
            for (ipp_attribute_t* each = ippFirstAttribute(request); each; each = ippNextAttribute(request)) {
                char value[256];
                ippAttributeString(each, value, sizeof value);
                // Separators between groups have no name and are passed over. Values are cut to
                // the 256 bytes of the buffer.
                if (ippGetName(each)) job.attributes[ippGetName(each)] = value;
            }
            jobs_.push_back(job);
            // The number is the count after adding, so the first job is 1.
            ippAddInteger(answer, IPP_TAG_JOB, IPP_TAG_INTEGER, "job-id", static_cast<int>(jobs_.size()));
        } else if (operation == IPP_OP_SEND_DOCUMENT) {
            char block[4096];
            // Belongs to the newest job, whatever number the request names, so a job has to be
            // made before. Further documents are added to the end.
            for (ssize_t size; (size = httpRead2(client, block, sizeof block)) > 0;)
                jobs_.back().attributes["document"].append(block, static_cast<size_t>(size));
        } else if (operation == IPP_OP_CANCEL_JOB) {
            jobs_.back().isCancelled = true;
        } else {
            // Any other request gets the description of the printer, which is idle.
            ippAddString(answer, IPP_TAG_PRINTER, IPP_TAG_NAME, "printer-name", nullptr, "paper");
            ippAddString(answer, IPP_TAG_PRINTER, IPP_TAG_URI, "printer-uri-supported", nullptr,
                         "ipp://localhost/printers/paper");
            ippAddInteger(answer, IPP_TAG_PRINTER, IPP_TAG_ENUM, "printer-state", IPP_PSTATE_IDLE);
        }
        return answer;
    }

    const bool acceptsJobs_;
    const base::TemporaryFolder folder_;
    const int socket_ = socket(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0);
    // Guards jobs_ and clients_. serving_ does without: the accepting thread fills it, and End
    // reads it after that thread is joined.
    mutable std::mutex lock_;
    std::vector<Job> jobs_;
    std::vector<int> clients_;
    std::vector<std::thread> serving_;
    std::thread accepting_;
};
