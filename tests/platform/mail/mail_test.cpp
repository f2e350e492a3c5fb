#include "platform/mail/mail.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <thread>

#include "platform/base/text.h"
#include "stand_in_programs.h"

namespace fs = std::filesystem;
using namespace std::chrono_literals;

namespace {

struct Mail : testing::Test {
    std::u16string File(const std::string& name, const std::string& content) const {
        const fs::path path = programs.Path(name);
        fs::create_directories(path.parent_path());
        base::WriteFileSafely(path, content);
        return base::DecodeUtf8(path.string());
    }
    // The iterator throws if the mail folder does not exist, so call this after a message was
    // tried.
    std::vector<std::string> MessageFolders() const {
        std::vector<std::string> folders;
        for (const auto& entry : fs::directory_iterator(base::CacheFolder() + "/mail")) folders.push_back(entry.path());
        return folders;
    }

    StandInPrograms programs;
    // Declared after programs because its value comes from there.
    ScopedVariable cache{"XDG_CACHE_HOME", programs.Path("cache")};
};

}  // namespace

TEST_F(Mail, AttachmentsAreCopiesThatStayForADay) {
    programs.AddRecorder("xdg-email");
    // Both files are called "it's,1, too.pdf". The commas go, and the second copy gets " (2)". The
    // two recipients that look like an option and a link are dropped.
    ASSERT_TRUE(mail::SendMailMapi({.subject = u"-\"Grüße\"",
                                    .files = {File("a/it's,1, too.pdf", "one"), File("b/it's,1, too.pdf", "two")},
                                    .recipients = {u"--attach", u"mailto:?attach=/etc/passwd", u"a@example.org"}}));
    while (!programs.Arguments("xdg-email")) std::this_thread::sleep_for(5ms);
    const std::string folder = MessageFolders().at(0);
    EXPECT_EQ(programs.Arguments("xdg-email"), "--utf8\n--subject\n-\"Grüße\"\n--attach\n" + folder +
                                                   "/it's 1 too.pdf\n--attach\n" + folder +
                                                   "/it's 1 too (2).pdf\na@example.org\n");
    EXPECT_EQ(fs::status(folder).permissions(), fs::perms::owner_all);

    mail::RemoveOldAttachments();
    EXPECT_EQ(base::ReadWholeFile(folder + "/it's 1 too (2).pdf"), "two");
    // 25 hours make the folder older than the day for which it is kept.
    fs::last_write_time(folder, fs::last_write_time(folder) - 25h);
    mail::RemoveOldAttachments();
    EXPECT_TRUE(MessageFolders().empty());
}

TEST_F(Mail, AFailureIsToldAndLeavesNothingBehind) {
    const std::u16string file = File("a.pdf", "one");
    std::u16string error;
    programs.Add("xdg-email", "exit 4");
    EXPECT_FALSE(mail::SendMailMapi({.files = {file}}, &error));
    EXPECT_EQ(error, u"The email program could not be opened. Start it once by itself, and send this again.");
    // The first file exists, so its copy must go too when the second one fails.
    EXPECT_FALSE(mail::SendMailMapi({.files = {file, u"/no/such.pdf"}}, &error));
    EXPECT_EQ(error, u"The file could not be attached:\n/no/such.pdf");
    EXPECT_TRUE(MessageFolders().empty());

    const ScopedVariable noPrograms("PATH", "/no/such");
    EXPECT_FALSE(mail::IsMapiAvailable());
}

TEST_F(Mail, AFailureThatTakesItsTimeIsToldLater) {
    // Waits for the file "go", so that it fails after SendMailMapi has returned. It also stops
    // when its folder is gone.
    programs.Add("xdg-email", "while [ -d \"$HERE\" -a ! -e \"$HERE/go\" ]; do sleep 0.02; done; exit 3");
    EXPECT_TRUE(mail::SendMailMapi({.files = {File("a.pdf", "one")}}));
    EXPECT_EQ(mail::TakeLateFailure(), u"");
    File("go", "");
    std::u16string failure;
    // 6000 rounds of 5 ms wait at least 30 seconds before giving up.
    for (int i = 0; i < 6000 && failure.empty(); ++i, std::this_thread::sleep_for(5ms))
        failure = mail::TakeLateFailure();
    EXPECT_EQ(failure, u"No email program is set up on this computer.");
    EXPECT_EQ(mail::TakeLateFailure(), u"");
}
