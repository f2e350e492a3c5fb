/*
 * Runs speech-dispatcher on a socket in a temporary folder and lets a test see what it was told to
 * speak. The generic module's shell command appends each text to the file "spoken" and then waits
 * for as long as the file "hold" exists. Tests thus steer the service through files: Hold and GoOn
 * make and remove the one, HasSpoken reads the other.
 */
#pragma once

#include <csignal>
#include <filesystem>

#include "platform/base/process.h"
#include "reader/reader_test.h"
#include "stand_in_programs.h"

namespace rireriredor {

// The real speech service without a sound card. Its synthesiser writes each text into a file, and takes until it is
// told to go on.
class SpeechService : TestFiles {
  public:
    SpeechService() {
        Write("speechd.conf",
              "AudioOutputMethod \"alsa\"\nAudioALSADevice \"null\"\nAddModule \"test\" \"sd_generic\" \"" +
                  Path("test.conf") + "\"\nDefaultModule test\n");
        Write("test.conf", "GenericExecuteSynth \"echo $RATE \\'$DATA\\' >> \\'" + Path("spoken") +
                               "\\'; while [ -e \\'" + Path("hold") +
                               "\\' ]; do sleep 0.02; done\"\nGenericRateMultiply 100\nGenericRateForceInteger 1\n"
                               "GenericDelimiters \"#\"\nAddVoice \"en\" \"MALE1\" \"test\"\n");
        // Before the server starts, so that the very first text already waits for GoOn.
        Hold();
        server_.emplace(base::ProgramCall{.program = "speech-dispatcher",
                                          .arguments = {"-s", "-t", "0", "-c", "unix_socket", "-S", Path("socket"),
                                                        "-C", Path(""), "-P", Path("pid"), "-L", Path("")},
                                          .environment = {"XDG_RUNTIME_DIR=" + Path("")}});
        EXPECT_TRUE(ui_test::PumpUntil([this] { return std::filesystem::exists(Path("socket")); }, 30000));
    }

    void Hold() const { Write("hold", ""); }
    void GoOn() const { std::filesystem::remove(Path("hold")); }
    // The number comes from the file that the server writes for -P; std::stoi throws if that is
    // empty.
    void Signal(int signal) const { kill(std::stoi(Read("pid")), signal); }
    // Compares all that was spoken since the start, not just the latest text. Each text is a line
    // of its rate, a space and the words.
    testing::AssertionResult HasSpoken(const std::string& lines) const {
        if (ui_test::PumpUntil([&] { return Read("spoken") == lines; }, 30000)) return testing::AssertionSuccess();
        return testing::AssertionFailure() << Read("spoken");
    }

  private:
    std::optional<base::Process> server_;
    // Set before the constructor's body starts the server, as member initialisers run first.
    ScopedVariable address_{"SPEECHD_ADDRESS", "unix_socket:" + Path("socket")};
};

}  // namespace rireriredor
