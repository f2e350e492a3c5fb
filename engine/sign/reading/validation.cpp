/*
 * Judges the signature fields of a file in two rounds. The first reads a field's dictionary,
 * verifies its value over the two signed pieces, makes sure that the gap between them is that
 * value and nothing more, and weighs the signer's certificate chain. The second, left out at the
 * depth Signatures, looks for what was changed behind each signed part. The verdict on the
 * document and the one on the certificate stay apart, so a signer whom nobody knows does not make
 * a signature invalid. One Validator opens the file and shares its bytes, tables and certificates
 * among the fields.
 */
#include "engine/sign/reading/validation.h"

#include <algorithm>

#include "engine/cos/lexer.h"
#include "engine/cos/number_format.h"
#include "engine/cos/xref.h"
#include "engine/document/values/pdf_text.h"
#include "engine/sign/reading/later_changes.h"
#include "engine/sign/reading/signature_info.h"
#include "engine/sign/signature_dates.h"
#include "engine/sign/signature_fields.h"
#include "platform/base/numbers.h"
#include "platform/base/text.h"
#include "platform/crypto/certificate_store.h"
#include "platform/crypto/chain.h"

namespace tavro {
namespace {

using crypto::MessageError;
using SignedPieces = std::array<std::string_view, 2>;

// JudgeChain adds these sentences in the order of the table, so the graver ones should stay on
// top. An entry may join several bits: an untrusted root and a partial chain give the same
// sentence, once.
constexpr struct {
    uint32_t problem;
    const char16_t* text;
} kChainTexts[] = {
    {crypto::CERT_TRUST_IS_REVOKED, u"The signer's certificate has been revoked."},
    {crypto::CERT_TRUST_IS_EXPLICIT_DISTRUST, u"The signer's certificate is marked as one not to be trusted."},
    {crypto::CERT_TRUST_IS_NOT_SIGNATURE_VALID, u"A certificate that vouches for the signer is forged or damaged."},
    {crypto::CERT_TRUST_HAS_WEAK_SIGNATURE,
     u"The signer's name is not proven: a certificate behind it rests on MD5 or on a short key, and can be forged."},
    {crypto::CERT_TRUST_IS_NOT_TIME_VALID, u"The signer's certificate was not valid at the time of signing."},
    {crypto::CERT_TRUST_INVALID_CONSTRAINTS, u"The signer's certificate comes from somebody who may not issue it."},
    {crypto::CERT_TRUST_IS_NOT_VALID_FOR_USAGE, u"The signer's certificate is not one for signing documents."},
    {crypto::CERT_TRUST_IS_UNTRUSTED_ROOT | crypto::CERT_TRUST_IS_PARTIAL_CHAIN,
     u"Nobody whom this computer trusts vouches for the signer's name."},
    {crypto::CERT_TRUST_REVOCATION_STATUS_UNKNOWN, u"Whether the certificate was revoked has not been checked."}};

bool IsSpace(char byte) {
    return IsPdfSpace(static_cast<uint8_t>(byte));
}

// Padding may follow a file's end, or what a mail put there.
bool MayHoldUpdate(std::string_view bytes) {
    // A cheap test that spares the full comparison. An update needs at least one object or table,
    // and "obj" is also part of "endobj", as "xref" is of "startxref". A chance hit costs only
    // time.
    return bytes.find("obj") != bytes.npos || bytes.find("xref") != bytes.npos || bytes.find("trailer") != bytes.npos;
}

// Replaces the details and does not add to them, so it has to run before JudgeChain, which
// appends.
void Judge(SignatureCheckResult& result, Verdict verdict, std::string_view details) {
    result.verdict = verdict;
    result.details = base::DecodeUtf8(details);
}

// The bytes before and behind the gap; nothing when the numbers describe no such two pieces (ISO 32000-2, 12.8.1).
std::optional<SignedPieces> PiecesOf(std::string_view file, const std::vector<int64_t>& range) {
    const auto size = static_cast<int64_t>(file.size());
    if (range.size() != 4) return std::nullopt;
    const int64_t start = range[0], gapStart = range[1], gapEnd = range[2], rest = range[3];
    // The last test subtracts because gapEnd + rest could overflow with numbers from the file;
    // gapEnd is known to be within the size by then. With 1000 bytes, [0 200 600 400] gives the
    // bytes 0 to 199 and 600 to 999, while [0 200 600 401] is refused. Bytes behind the second
    // piece are allowed, since later updates stand there.
    if (start != 0 || gapStart < 0 || gapEnd < gapStart || gapEnd > size || rest < 0 || rest > size - gapEnd) {
        return std::nullopt;
    }
    return SignedPieces{file.substr(0, static_cast<size_t>(gapStart)),
                        file.substr(static_cast<size_t>(gapEnd), static_cast<size_t>(rest))};
}

// Starts from Valid and only takes that back. A missing /SubFilter is treated as a detached
// signature. Kinds that are not checked end as Unknown, so that they are not mistaken for broken
// ones.
void VerifyValue(const crypto::SignedMessage& message, const SignedPieces& pieces, const std::string& subFilter,
                 SignatureCheckResult& result) {
    const std::string kind = base::ToLowerAscii(subFilter);
    result.verdict = Verdict::Valid;
    if (kind.empty() || kind == "adbe.pkcs7.detached" || kind == "etsi.cades.detached") {
        if (const MessageError error = message.CryptVerifyDetachedMessageSignature(pieces);
            error != MessageError::None) {
            Judge(result, Verdict::Invalid, Explanation(error));
        }
    } else if (kind == "adbe.pkcs7.sha1") {  // ISO 32000-2, 12.8.3.3.1: the message holds the document's digest
        // Two links have to hold here: the message's signature covers its content, and that
        // content equals the SHA-1 of both pieces, added in file order. Without the comparison,
        // the message could be genuine and belong to another document.
        crypto::Digest digest(crypto::HashType::Sha1);
        for (const std::string_view piece : pieces) digest.Add(piece);
        std::string content;
        if (const MessageError error = message.CryptVerifyMessageSignature(content); error != MessageError::None) {
            Judge(result, Verdict::Invalid, Explanation(error));
        } else if (content != digest.Value()) {
            Judge(result, Verdict::Invalid, Explanation(MessageError::HashValue));
        }
    } else if (kind == "etsi.rfc3161") {
        Judge(result, Verdict::Unknown, "This is a time stamp. This reader adds time stamps but does not check them.");
    } else {
        Judge(result, Verdict::Unknown, "This reader does not check signatures of the kind " + subFilter + ".");
    }
}

// Missing revocation data alone does not speak against a chain: nothing is fetched, so it is nearly always missing.
void JudgeChain(uint32_t problems, SignatureCheckResult& result) {
    // These leave the signer's name open but do not refute it. An untrusted root alone gives
    // Unknown; together with a certificate that was out of date it gives Invalid. An unknown
    // revocation status alone gives Valid, though its sentence is still added below.
    constexpr uint32_t kDoubts = crypto::CERT_TRUST_IS_NOT_VALID_FOR_USAGE | crypto::CERT_TRUST_IS_UNTRUSTED_ROOT |
                                 crypto::CERT_TRUST_IS_PARTIAL_CHAIN | crypto::CERT_TRUST_HAS_WEAK_SIGNATURE;
    const uint32_t serious = problems & ~crypto::CERT_TRUST_REVOCATION_STATUS_UNKNOWN;
    result.chainVerdict = serious & ~kDoubts ? Verdict::Invalid : serious ? Verdict::Unknown : Verdict::Valid;
    for (const auto& [problem, text] : kChainTexts) {
        if (problems & problem) result.details += (result.details.empty() ? u"" : u" ") + std::u16string(text);
    }
}

// The fields are initialized in the order of their declaration: bytes_ is a view of the memory
// that stream_ holds, and file_ reads from the same stream. Moving stream_ behind either of them
// would have them use it before it exists.
class Validator {
  public:
    Validator(std::string bytes, const std::string& password)
        : stream_(NewMemoryPdfStreamFromString(std::move(bytes))),
          bytes_(reinterpret_cast<const char*>(MemoryStreamBytes(stream_)), static_cast<size_t>(stream_->Size())),
          password_(password),
          file_(stream_, password, 1) {}

    PdfParserContext& File() { return file_; }

    // All fields are checked before the first search for changes, because that search is given
    // known_ as a whole, including signatures that were added after the one in question.
    std::vector<SignatureCheckResult> CheckAll(CheckDepth depth) {
        std::vector<SignatureCheckResult> results;
        for (SignatureField& field : EnumSignatureFields(file_).signatureFields) {
            // The number counts fields with and without names: if the third field has no name, it
            // is called "Signature 3".
            if (field.name.empty()) field.name = BytesToWide("Signature " + std::to_string(results.size() + 1));
            results.push_back(Check(field));
        }
        if (depth == CheckDepth::Signatures) return results;
        for (SignatureCheckResult& result : results) FindChangesSince(result, results, depth);
        return results;
    }

  private:
    SignatureCheckResult Check(const SignatureField& field) {
        const TSigFieldInfo info =
            field.value ? ReadSignatureDictionary(ObjectSource(&file_), field.value) : TSigFieldInfo();
        SignatureCheckResult result;
        result.fieldName = field.name;
        // Only what the dictionary claims; CheckSigner replaces it, and the time below, once the
        // message itself tells more.
        result.signer = info.Name;
        result.subFilter = base::DecodeUtf8(info.SubFilter);
        result.reason = info.Reason;
        result.location = info.Location;
        result.signingTime = FormatPdfDateForDisplay(info.SigningTime);
        result.fileSize = static_cast<int64_t>(bytes_.size());
        // PiecesOf accepts exactly four numbers within the file, so the copy fits and the later
        // sums of byteRange[2] and byteRange[3] cannot overflow.
        if (PiecesOf(bytes_, info.ByteRange)) std::ranges::copy(info.ByteRange, result.byteRange.begin());
        result.hasValue = HasSignatureValue(info);
        if (result.hasValue) {
            CheckValue(field, info, result);
            // An Unknown verdict is neither sound nor broken. The chain's verdict plays no part
            // here: this is about the bytes, not about the signer's name.
            known_.push_back({.value = info.Contents,
                              .signedEnd = result.byteRange[2] + result.byteRange[3],
                              .isSound = result.verdict == Verdict::Valid,
                              .isBroken = result.verdict == Verdict::Invalid,
                              .isTimeStamp = base::ToLowerAscii(info.SubFilter) == "etsi.rfc3161"});
        } else {
            result.details = u"The field is prepared for signing but holds no signature value.";
        }
        return result;
    }

    // Fills in the "since" entries of one result. A signature that reaches to the file's last byte
    // leaves nothing to look through, and one without a usable range has no end to start from.
    void FindChangesSince(SignatureCheckResult& result, const std::vector<SignatureCheckResult>& all,
                          CheckDepth depth) {
        const auto endOf = [](const SignatureCheckResult& each) { return each.byteRange[2] + each.byteRange[3]; };
        const int64_t end = endOf(result);
        if (!end || !result.hasValue || !MayHoldUpdate(bytes_.substr(static_cast<size_t>(end)))) return;
        LaterChanges changes = FindLaterChanges(stream_, file_, end, password_, known_, depth);
        result.filledInSince = std::move(changes.filledIn);
        result.overwrittenSince = std::move(changes.overwritten);
        result.commentedSince = changes.hasNewComments;
        result.otherCommentsSince = changes.hasOtherComments;
        result.presetSince = std::move(changes.presets);
        result.signedSince = std::move(changes.signatures);
        result.pagesSince = std::move(changes.pages);
        result.modifiedSince = changes.goFurther;
        result.modification = std::move(changes.cause);
        if (!changes.goFurther) return;
        // Whatever else was done, these have signed it as it is now.
        for (const SignatureCheckResult& later : all) {
            // Comparing the ends keeps the result itself out of its own list. Signatures that
            // could not be checked count too; only the invalid ones are left out.
            if (later.hasValue && later.verdict != Verdict::Invalid && endOf(later) > end)
                result.signedSince.push_back(later.fieldName);
        }
    }

    // The order matters: first the cryptography, then whether the gap is really this value, and
    // last the signer, whose remarks are appended to the details settled before.
    void CheckValue(const SignatureField& field, const TSigFieldInfo& info, SignatureCheckResult& result) {
        constexpr std::string_view kWrittenAnew =
            "This file was written anew as a whole since it was signed, which breaks every signature. Only a copy from "
            "before has them as they were made.";
        const std::optional<SignedPieces> pieces = PiecesOf(bytes_, info.ByteRange);
        if (!pieces) {
            const std::vector<int64_t>& range = info.ByteRange;
            // A range that does not fit this file but whose gap has just the width of the value
            // was right for another layout of the file. A value of 5000 bytes takes 10000 digits
            // and two brackets, so the gap has to be 10002 wide.
            const auto room = static_cast<int64_t>(2 * info.Contents.size() + 2);  // of the value in hexadecimal digits
            const bool isRange = range.size() == 4 && range[0] == 0 && range[1] > 0 && range[2] - range[1] == room;
            return Judge(result, Verdict::Invalid,
                         isRange ? kWrittenAnew : "The signature does not say which part of this file it covers.");
        }
        const int64_t gapStart = info.ByteRange[1], gapEnd = info.ByteRange[2], end = gapEnd + info.ByteRange[3];
        const crypto::SignedMessage message(info.Contents);
        VerifyValue(message, *pieces, info.SubFilter, result);
        const std::vector<XrefEntry> places = PlacesOf(field.valueObject);
        // Nothing of an object stream can be the gap: its bytes are packed.
        const auto isCovered = [&](const XrefEntry& place) {
            return place.kind == XrefKind::InUse && IsGapTheValue(place.offset, info.Contents, gapStart, gapEnd, end);
        };
        // The digest cannot tell what stands in the gap, so a valid one is not enough. Each place
        // where the object may be read from has to pass, and the test for an empty list is needed
        // because all_of holds for it.
        if (result.verdict == Verdict::Valid && (places.empty() || !std::ranges::all_of(places, isCovered))) {
            Judge(result, Verdict::Invalid,
                  "The signature leaves out parts of the document, which may have been changed since.");
        } else if (result.verdict == Verdict::Invalid && std::ranges::none_of(places, isCovered) &&
                   result.details == base::DecodeUtf8(Explanation(MessageError::HashValue))) {
            // A wrong digest alone may come from a single changed byte. Only when the value no
            // longer stands in the gap at any known place is the blame put on a rewriting of the
            // file; other errors of the message keep their own explanation.
            Judge(result, Verdict::Invalid, kWrittenAnew);
        }
        // Old documents have no better one.
        if (result.verdict == Verdict::Valid &&
            (message.RestsOnSha1() || base::ToLowerAscii(info.SubFilter) == "adbe.pkcs7.sha1"))
            result.details = u"The signature rests on SHA-1, which is no longer considered safe.";
        // Runs for invalid signatures as well, so that the reader still learns whose certificate
        // the message names.
        CheckSigner(message, info, result);
    }

    // Where the file says that an object stands and, in a damaged file, where a scan finds it: either may have been
    // read.
    std::vector<XrefEntry> PlacesOf(int32_t object) {
        // Both tables are loaded on first use and kept for the remaining fields. The second scan
        // is made only when the file had to be repaired.
        if (!declared_) declared_ = LoadXref(stream_);
        if (!scanned_ && file_.repairMode) scanned_ = RebuildXref(stream_).table;
        std::vector<XrefEntry> places;
        for (const XrefTable* table : {declared_.get(), scanned_.get()}) {
            XrefEntry place;
            if (table && table->Lookup(object, place)) places.push_back(place);
        }
        return places;
    }

    // Whether the gap is the /Contents of the object at the offset, with or without its brackets, and all else of that
    // object is signed. So neither a dictionary that was put in its place nor bytes beside the digits get by.
    bool IsGapTheValue(int64_t offset, const std::string& value, int64_t gapStart, int64_t gapEnd, int64_t signedEnd) {
        CosLexer lexer(stream_);
        lexer.Seek(offset);
        bool isFound = false, followsKey = false;
        for (CosToken token = lexer.Next(); token.kind != CosTokenKind::End; token = lexer.Next()) {
            const int64_t open = token.position, behind = lexer.Reader().Position();
            // The end of the object has to lie in the signed part too, or entries behind the value
            // could be changed freely. A file that ends before "endobj" fails.
            if (token.kind == CosTokenKind::Keyword && token.text == "endobj") return isFound && behind <= signedEnd;
            if (followsKey && token.kind == CosTokenKind::HexString && token.text == value) {
                // The token's text is already decoded, so the raw digits are taken from the file,
                // without the brackets. For <AB12> at 500, open is 500 and behind is 506: the
                // digits are 501 to 504, and the gap may be 500 to 506 or 501 to 505.
                const std::string_view digits =
                    bytes_.substr(static_cast<size_t>(open + 1), static_cast<size_t>(behind - open - 2));
                isFound |= ((gapStart == open && gapEnd == behind) || (gapStart == open + 1 && gapEnd == behind - 1)) &&
                           std::ranges::all_of(digits, [](char c) { return HexDigitValue(c) >= 0 || IsSpace(c); });
            }
            // Set after the test above, so that it holds for just the one token that follows the
            // key.
            followsKey = token.kind == CosTokenKind::Name && token.text == "Contents";
        }
        return false;
    }

    void CheckSigner(const crypto::SignedMessage& message, const TSigFieldInfo& info, SignatureCheckResult& result) {
        // The time in the message goes before /M, which serves only when the message has none. The
        // chain is judged for that moment, or without a time if neither can be read.
        std::optional<int64_t> time = message.SigningTime();
        if (time) result.signingTime = FormatLocalTime(*time);
        if (!time) time = PdfDateToSeconds(info.SigningTime);
        // Another certificate of the message would name somebody who has not signed.
        const std::optional<crypto::Certificate> signer = message.Signer();
        // Without a certificate there is no chain to judge, and the name from the dictionary
        // stays.
        if (!signer) return;
        // /Name is anybody's to write, and must not stand beside the verdict on a certificate.
        result.signer = base::DecodeUtf8(signer->DisplayName().empty() ? signer->Subject() : signer->DisplayName());
        if (!trusted_) trusted_ = crypto::TrustedCertificates();
        const uint32_t problems = CertGetCertificateChain(*signer, message, time, *trusted_);
        JudgeChain(problems, result);
        constexpr uint32_t kUnknown = crypto::CERT_TRUST_IS_UNTRUSTED_ROOT | crypto::CERT_TRUST_IS_PARTIAL_CHAIN;
        // The certificate is handed out only if its unknown origin is the sole objection, apart
        // from the unchecked revocation. One that is also expired or revoked is not, since
        // trusting its issuer would not mend that.
        if ((problems & ~crypto::CERT_TRUST_REVOCATION_STATUS_UNKNOWN & ~kUnknown) == 0 && (problems & kUnknown))
            result.unknownCertificate = signer->Der();
    }

    const IPtr<IPdfStream> stream_;
    const std::string_view bytes_;
    const std::string password_;
    PdfParserContext file_;
    // Filled by Check, one entry for each field with a value, and read by FindChangesSince.
    std::vector<KnownSignature> known_;
    std::unique_ptr<XrefTable> declared_, scanned_;
    std::optional<std::vector<crypto::Certificate>> trusted_;
};

}  // namespace

std::optional<std::vector<SignatureCheckResult>> VerifySignatureFields(std::string bytes, const std::string& password,
                                                                       CheckDepth depth) {
    Validator validator(std::move(bytes), password);
    // No trailer means that the file could not be opened. A readable file without signature fields
    // gives an empty list instead.
    if (!validator.File().hasTrailer) return std::nullopt;
    return validator.CheckAll(depth);
}

}  // namespace tavro
