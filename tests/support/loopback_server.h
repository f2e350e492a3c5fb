/*
 * Serves HTTP from a thread inside the test, and answers queries for time stamps by running
 * openssl. LoopbackServer reads a request, gives head and body to its handler and sends back what
 * that returns; TimeStampAuthority makes such a handler. The handler runs in the server's thread,
 * so what it uses must outlive the server.
 */
#pragma once

#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>

#include <functional>
#include <string>
#include <thread>

#include "test_certificates.h"

// An HTTP server on the loopback address, for one request at a time.
class LoopbackServer {
  public:
    // Makes the whole answer from the head and body of a request. With an empty one the server stays silent.
    using Handler = std::function<std::string(const std::string& head, const std::string& body)>;

    explicit LoopbackServer(Handler handler) : handler_(std::move(handler)) {
        sockaddr_in address{};
        address.sin_family = AF_INET;
        address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
        socklen_t size = sizeof address;
        auto* generic = reinterpret_cast<sockaddr*>(&address);
        // With port 0 the system picks a free one; getsockname writes it into address, from which
        // the URL is made.
        EXPECT_TRUE(bind(socket_, generic, size) == 0 && listen(socket_, 4) == 0 &&
                    getsockname(socket_, generic, &size) == 0);
        url_ = "http://127.0.0.1:" + std::to_string(ntohs(address.sin_port)) + "/";
        setenv("no_proxy", "127.0.0.1", 1);
        thread_ = std::thread([this] {
            for (int client; (client = accept4(socket_, nullptr, nullptr, SOCK_CLOEXEC)) >= 0; close(client))
                Serve(client);
        });
    }
    // shutdown makes accept4 fail, which ends the loop. Closing before the join could give the
    // socket's number to another file while the thread still uses it.
    ~LoopbackServer() {
        shutdown(socket_, SHUT_RDWR);
        thread_.join();
        close(socket_);
    }

    const std::string& Url() const { return url_; }

    static std::string Answer(const std::string& body, const std::string& status = "200 OK") {
        return "HTTP/1.1 " + status + "\r\nConnection: close\r\nContent-Length: " + std::to_string(body.size()) +
               "\r\n\r\n" + body;
    }

  private:
    void Serve(int client) const {
        std::string request;
        const auto receive = [&] {
            char block[4096];
            const ssize_t count = read(client, block, sizeof block);
            if (count > 0) request.append(block, static_cast<size_t>(count));
            return count > 0;
        };
        while (request.find("\r\n\r\n") == std::string::npos) {
            if (!receive()) return;
        }
        const size_t head = request.find("\r\n\r\n") + 4, length = request.find("Content-Length:");
        // npos is larger than head, so a request without the field has size 0, as has one that
        // names it only in its body. 15 is the length of "Content-Length:".
        const size_t size = length < head ? std::stoul(request.substr(length + 15)) : 0;
        while (request.size() < head + size && receive()) continue;
        const std::string answer = handler_(request.substr(0, head), request.substr(head));
        // With MSG_NOSIGNAL a client that has left does not end the process by SIGPIPE. The
        // reading after it lasts until the client closes, so an empty answer leaves the connection
        // open and silent.
        send(client, answer.data(), answer.size(), MSG_NOSIGNAL);
        while (receive()) continue;
    }

    const Handler handler_;
    const int socket_ = socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
    std::string url_;
    std::thread thread_;
};

// The answers of a time-stamp server whose certificate, "tsa", is issued by one of the folder.
class TimeStampAuthority {
  public:
    TimeStampAuthority(const TestCertificates& folder, const std::string& issuer) : folder_(folder) {
        folder.Make({"tsa", issuer, "extendedKeyUsage=critical,timeStamping"});
        folder.Write("tsa.conf",
                     "[tsa]\ndefault_tsa=own\n[own]\nserial=tsa.serial\nsigner_cert=tsa.pem\nsigner_key=tsa.key\n"
                     "signer_digest=sha256\ndefault_policy=1.2.3.4\ndigests=sha256\n");
    }
    std::string Reply(const std::string& query) const {
        // Each query overwrites the one before, which works because the server takes one request
        // at a time.
        folder_.Write("tsa.query", query);
        return folder_.Shell("openssl ts -reply -config tsa.conf -queryfile tsa.query");
    }
    LoopbackServer::Handler Handler() const {
        return [this](const std::string&, const std::string& query) { return LoopbackServer::Answer(Reply(query)); };
    }

  private:
    const TestCertificates& folder_;
};
