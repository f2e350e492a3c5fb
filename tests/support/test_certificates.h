/*
 * Makes keys, certificates and PKCS #12 files for tests by running openssl through a shell in a
 * temporary folder. Make builds on what earlier calls left there, so an issuer has to be made
 * before the certificates that it signs. Shell fails the test when a command fails, while Try
 * leaves the judgement to the caller.
 */
#pragma once

#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "platform/base/files.h"
#include "platform/base/process.h"

// A folder in which certificates are made by the openssl program. NAME.pem is a certificate and NAME.key its key;
// NAME.p12 holds both, with the issuers, under kPassword.
class TestCertificates {
  public:
    static constexpr const char* kPassword = "pfx-pä55";
    // Put behind -newkey as it stands, hence an algorithm followed by its own option.
    static constexpr const char* kEcKey = "ec -pkeyopt ec_paramgen_curve:P-256";
    static constexpr const char* kAuthority = "basicConstraints=critical,CA:TRUE";

    // The texts go into a shell line: name, issuer and key without quotes, so a name must have no
    // spaces; commonName within single quotes, so it must have none itself.
    struct Request {
        std::string name;
        std::string issuer = "";  // empty: itself
        std::string extensions = "keyUsage=digitalSignature,nonRepudiation";
        std::string key = kEcKey;
        std::string commonName = name;
        int days = 30;  // negative: it has expired
        std::string digest = "sha256";
    };

    // The path of the PKCS #12 file.
    std::string Make(const Request& request) const {
        const std::string &name = request.name, &issuer = request.issuer;
        base::WriteFileSafely(Path(name + ".ext"), request.extensions + "\n");
        // NAME.chain is the certificate followed by its issuer's chain. With "root" made first and
        // "leaf" issued by it, leaf.chain holds leaf.pem and then root.pem, and a further level
        // would add itself in front.
        Shell("openssl req -new -utf8 -nodes -newkey " + request.key + " -keyout " + name +
              ".key -subj '/CN=" + request.commonName + "' -out request && openssl x509 -req -in request -extfile " +
              name + ".ext -" + request.digest + " -days " + std::to_string(request.days) +
              (issuer.empty() ? " -key " + name + ".key" : " -CA " + issuer + ".pem -CAkey " + issuer + ".key") +
              " -out " + name + ".pem && cat " + name + ".pem " + (issuer.empty() ? "" : issuer + ".chain") + " > " +
              name + ".chain");
        return Export(name, name, "-inkey " + name + ".key -in " + name + ".chain");
    }
    // `options` choose the key and certificates; their file names are relative to the folder.
    std::string Export(const std::string& file, const std::string& alias, const std::string& options) const {
        Shell("openssl pkcs12 -export -name " + alias + " -passout 'pass:" + kPassword + "' -out " + file + ".p12 " +
              options);
        return Path(file + ".p12");
    }

    std::string Path(const std::string& name) const { return base::JoinPath(folder_.Path(), name); }
    std::string Read(const std::string& name) const { return base::ReadWholeFile(Path(name)).value_or(""); }
    std::string Write(const std::string& name, const std::string& bytes) const {
        EXPECT_TRUE(base::WriteFileSafely(Path(name), bytes));
        return Path(name);
    }

    // A command line in the folder.
    base::ProgramResult Try(const std::string& line) const {
        return base::RunProgram({.program = "sh", .arguments = {"-c", "cd '" + folder_.Path() + "' && " + line}});
    }
    std::string Shell(const std::string& line) const {
        const base::ProgramResult result = Try(line);
        EXPECT_TRUE(result.Succeeded()) << line << '\n' << result.output << result.errors;
        return result.output;
    }

  private:
    base::TemporaryFolder folder_;
};
