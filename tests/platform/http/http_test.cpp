/*
 * Sends requests with http::Post to servers on the loopback address and checks the status, body
 * and error that come back. Most servers are a LoopbackServer, whose callback turns a request's
 * head and body into the answer. The last test starts an openssl process instead and reads its
 * address from a log.
 */
#include "platform/http/http.h"

#include <atomic>

#include "loopback_server.h"

namespace {

using std::chrono_literals::operator""ms;

TEST(Http, PostsItsBodyAlsoAfterARedirection) {
    const LoopbackServer server([](const std::string& head, const std::string& body) {
        // The blank after the slash limits this to the root path, so the second request, to /new,
        // falls through to the echo below.
        if (head.starts_with("POST / ")) return LoopbackServer::Answer("", "302 Found\r\nLocation: /new");
        EXPECT_NE(head.find("Content-Type: application/x-test\r\n"), std::string::npos);
        return LoopbackServer::Answer(head.substr(0, 9) + body, "418 Other");
    });
    const http::Response response =
        http::Post({.url = server.Url(), .contentType = "application/x-test", .body = {"a\0b", 3}});
    EXPECT_EQ(response.error, "");
    EXPECT_EQ(response.status, 418);
    // Nine characters of "POST /new" and three of body make 12. The length is given because the
    // literal holds a zero byte.
    EXPECT_EQ(response.body, std::string("POST /newa\0b", 12));
}

TEST(Http, SpeaksNoOtherProtocol) {
    const TestCertificates folder;
    const std::string secret = "file://" + folder.Write("secret", "secret");
    const LoopbackServer server(
        [&](auto, auto) { return LoopbackServer::Answer("", "302 Found\r\nLocation: " + secret); });
    for (const std::string& url : {secret, server.Url()}) {
        const http::Response response = http::Post({.url = url});
        EXPECT_NE(response.error, "");
        EXPECT_EQ(response.body, "");
    }
}

TEST(Http, GivesUpOnASilentServerAndOnAnEndlessAnswer) {
    std::atomic<bool> isAsked = false;
    // The flag turns true once the request has arrived, so the cancellation meets a Post that is
    // already waiting.
    const LoopbackServer silent([&](auto, auto) { return isAsked = true, ""; });
    EXPECT_EQ(http::Post({.url = silent.Url(), .isCancelled = [&] { return isAsked.load(); }}).error,
              "The request was cancelled");
    EXPECT_EQ(http::Post({.url = silent.Url(), .timeLimit = 50ms}).error, "The server did not answer in time");
    const LoopbackServer endless([](auto, auto) { return LoopbackServer::Answer(std::string(5000, 'x')); });
    EXPECT_EQ(http::Post({.url = endless.Url(), .sizeLimit = 4999}).error, "The server's answer is too large");
}

TEST(Http, RefusesAServerThatNobodyVouchesFor) {
    const TestCertificates folder;
    folder.Make({"server", "", "subjectAltName=IP:127.0.0.1"});
    base::Process server({.program = "sh",
                          .arguments = {"-c", "cd '" + folder.Path("") +
                                                  "'; exec openssl s_server -www -accept 127.0.0.1:0 "
                                                  "-cert server.pem -key server.key > log"}});
    std::string log;
    // The final line break shows that the address is written completely.
    while (!(log = folder.Read("log")).ends_with('\n') || log.find("ACCEPT ") == std::string::npos)
        ASSERT_FALSE(server.Wait(10ms));
    const size_t start = log.find("ACCEPT ") + 7;
    setenv("no_proxy", "127.0.0.1", 1);
    const std::string error = http::Post({.url = "https://" + log.substr(start, log.find('\n', start) - start)}).error;
    EXPECT_NE(error.find("certificate"), std::string::npos) << error;
}

}  // namespace
