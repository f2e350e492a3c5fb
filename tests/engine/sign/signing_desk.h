/*
 * Gives the signing and password tests a folder with keys and a small PDF, and the steps they
 * share. A test usually builds a file with Contract, opens it as a Source, has Sign save it and
 * reads the result back as one line from Verdicts. Continued and SignedOnTop make later revisions
 * and signatures without the engine, and CutOut takes a signature apart for openssl. Files go by
 * their names in the one folder, so helpers that write the same name, such as "covered", replace
 * each other's.
 */
#pragma once

#include <cstdio>
#include <map>

#include "engine/api/signatures.h"
#include "opened_pdf.h"
#include "platform/base/text.h"
#include "small_pdf.h"
#include "stand_in_programs.h"
#include "test_certificates.h"

namespace tavro {

// A folder with a trusted "root", the digital ID "ann" that it has issued, and the unsigned "plain.pdf".
class SigningDesk : public testing::Test, public TestCertificates {
  protected:
    // The root comes first because "ann" is issued by it. The environment at the end of the class
    // is already set by then, as members are initialised before this body runs.
    SigningDesk() {
        Make({"root", "", kAuthority});
        Make({.name = "ann", .issuer = "root", .commonName = "Änn"});
        Write("plain.pdf", Contract());
    }

    // The catalog, the page list, the page and its content are objects 1 to 4, so those of
    // fromFifth count from 5 in their order. The other two texts go into their dictionaries as
    // they are and have to use those numbers, as "/Annots[5 0 R]" does.
    static std::string Contract(const std::string& catalog = "", const std::string& page = "",
                                const std::vector<std::string>& fromFifth = {}) {
        std::vector<std::string> objects = {
            "<</Type/Catalog/Pages 2 0 R" + catalog + ">>", "<</Type/Pages/Kids[3 0 R]/Count 1>>",
            "<</Type/Page/Parent 2 0 R/MediaBox[0 0 300 300]/Resources<<>>/Contents 4 0 R" + page + ">>",
            PdfStreamText("0 0 100 100 re f")};
        objects.insert(objects.end(), fromFifth.begin(), fromFifth.end());
        return SmallPdf(objects);
    }

    std::u16string Wide(const std::string& name) const { return base::DecodeUtf8(Path(name)); }
    TSigning By(const std::string& id) const {
        return {.certificatePath = Wide(id + ".p12"), .certificatePassword = kPassword};
    }

    // A file opened only to be signed.
    struct Source : OpenedPdf {
        Source(const std::u16string& path, bool isIncremental, const char* password = nullptr)
            : OpenedPdf(path, password) {
            if (isIncremental) pdfSetDocFlags(document, kDocLazyContent | kDocLazyAnnotations | kDocSignIncrementally);
        }
    };
    // Answers with the signed bytes.
    std::string Sign(const Source& source, const std::string& to, const TSigning& signing,
                     const TSaveOptions& options = {}) const {
        EXPECT_TRUE(pdfSaveSignedCopy(source.document, Wide(to).c_str(), signing, &options))
            << pdfLastMessage(source.document);
        return Read(to);
    }
    std::string SignAnew(const std::string& from, const std::string& to, const TSigning& signing) const {
        return Sign(Source(Wide(from), false), to, signing);
    }
    std::string SignOnTop(const std::string& from, const std::string& to, const TSigning& signing) const {
        return Sign(Source(Wide(from), true), to, signing);
    }

    // With one more revision, as other programs append it. The objects are named with their generations, "12 0".
    static std::string Continued(std::string file, const std::map<std::string, std::string>& objects,
                                 const std::string& more = "") {
        // The text looked for has 10 characters, so this is where the offset of the newest table
        // begins. As /Prev it ties the new revision to the old ones.
        const size_t last = file.rfind("startxref\n") + 10;
        const std::string previous = file.substr(last, file.find('\n', last) - last);
        std::string table = "xref\n";
        for (const auto& [name, text] : objects) {
            // Each object gets a section of its own with one 20-byte entry, so the map's order as
            // text does not matter. For "12 0" at offset 1234 that is "12 1", then "0000001234
            // 00000 n ". The row is made before the object is appended, while the size of the file
            // is still the object's offset.
            char row[64];
            std::snprintf(row, sizeof row, "%d 1\n%010zu %05d n \n", std::stoi(name), file.size(),
                          std::stoi(name.substr(name.find(' '))));
            table += row;
            file += name + " obj\n" + text + "\nendobj\n";
        }
        const std::string start = std::to_string(file.size());
        // Object numbers have to stay below the 99 of /Size, and the catalog is taken to be object
        // 1, as in Contract.
        return file + table + "trailer\n<</Size 99/Root 1 0 R/Prev " + previous + more + ">>\nstartxref\n" + start +
               "\n%%EOF\n";
    }

    // Spaces and zeros hold the room: SignedOnTop writes over them in place, so no byte behind
    // them moves. The 4000 digits take a value of 2000 bytes at most.
    static std::string EmptySignature() {
        return "<</Type/Sig/SubFilter/adbe.pkcs7.detached/ByteRange[" + std::string(70, ' ') + "]/Contents <" +
               std::string(4000, '0') + "> >>";
    }
    // With a value for the last signature, which is still empty.
    std::string SignedOnTop(std::string file) const {
        // The gap includes the angle brackets around the digits. With the first zero at 1000 in a
        // file of 5100 bytes, start is 999 and end 5001, and the range reads "0 999 5001 99".
        const size_t first = file.rfind(std::string(4000, '0')), start = first - 1, end = first + 4001;
        const std::string range =
            "0 " + std::to_string(start) + ' ' + std::to_string(end) + ' ' + std::to_string(file.size() - end);
        // Comes before the covered bytes are written out, because the range is itself among them.
        file.replace(file.rfind("/ByteRange[") + 11, range.size(), range);
        Write("covered", file.substr(0, start) + file.substr(end));
        const std::string value = Shell(
            "openssl cms -sign -binary -outform DER -signer ann.pem -inkey ann.key -in covered | od -An -v -tx1 | tr "
            "-d "
            "' \\n'");
        return file.replace(first, value.size(), value);
    }

    // Answers with the file behind which an update has what was done to comments and fields.
    std::string SaveUpdate(Handle document, const std::string& name) const {
        std::string bytes;
        const auto take = [](void* to, const void* piece, uint64_t length) -> int32_t {
            static_cast<std::string*>(to)->append(static_cast<const char*>(piece), length);
            return true;
        };
        EXPECT_TRUE(pdfSaveUpdateTo(document, take, &bytes)) << pdfLastMessage(document);
        Write(name, bytes);
        return bytes;
    }

    // Throws for a file that cannot be checked at all, so that it does not pass for one without
    // signatures.
    std::vector<SignatureCheckResult> Verify(const std::string& name, const char* password = nullptr) const {
        return pdfVerifySignatures(Wide(name).c_str(), password).value();
    }
    static std::string ChangeWord(const SignatureCheckResult& result) {
        const std::vector<LaterOnPage>& pages = result.pagesSince;
        // The first that applies wins: a field filled in and a comment added since give "Filled".
        return result.modifiedSince                                            ? "Modified"
               : !result.overwrittenSince.empty() || result.otherCommentsSince ? "Overwritten"
               : std::ranges::any_of(pages, &LaterOnPage::isCovered)           ? "Covered"
               : !result.filledInSince.empty()                                 ? "Filled"
               : result.commentedSince                                         ? "Commented"
               : !pages.empty()                                                ? "Signed"
                                                                               : "Whole";
    }
    // "Valid Trusted Whole" for each field, with a comma between them.
    std::string Verdicts(const std::string& name, const char* password = nullptr) const {
        const auto word = [](Verdict verdict, const char* good) {
            return std::string(verdict == Verdict::Valid ? good : verdict == Verdict::Invalid ? "Invalid" : "Unknown");
        };
        std::string text;
        for (const SignatureCheckResult& result : Verify(name, password)) {
            if (!text.empty()) text += ", ";
            text += !result.hasValue ? "Empty"
                                     : word(result.verdict, "Valid") + ' ' + word(result.chainVerdict, "Trusted") +
                                           ' ' + ChangeWord(result);
        }
        return text;
    }
    // How many signatures pdfsig finds valid.
    int ValidElsewhere(const std::string& name, const std::string& options = "") const {
        return std::stoi(Try("pdfsig -nocert " + options + ' ' + name + " | grep -c 'Signature is Valid'").output);
    }
    // Writes the files "covered" and "value" of a signature.
    void CutOut(const std::string& name, const SignatureCheckResult& signature) const {
        const std::string bytes = Read(name);
        const auto at = [&](size_t i) { return static_cast<size_t>(signature.byteRange[i]); };
        std::string value;
        // Stops before the closing bracket: for a gap from 10 to 16 the pairs at 11 and 13 are
        // read, and 15 is the bracket. Padding turns into zero bytes at the end, which do no harm
        // since DER states its own length.
        for (size_t i = at(1) + 1; i + 2 < at(2); i += 2)
            value += static_cast<char>(std::stoi(bytes.substr(i, 2), nullptr, 16));
        Write("covered", bytes.substr(0, at(1)) + bytes.substr(at(2), at(3)));
        Write("value", value);
    }

  private:
    // OpenSSL takes its trusted certificates from the second variable, which is what makes "root"
    // trusted. The first keeps the user's own settings out of programs that follow it.
    const ScopedVariable settings_{"XDG_CONFIG_HOME", Path("settings")}, bundle_{"SSL_CERT_FILE", Path("root.pem")};
};

}  // namespace tavro
