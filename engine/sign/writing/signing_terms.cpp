/*
 * Reads what a signature field's seed value and lock ask of a signature, and builds the reference
 * that carries the lock into the signature dictionary. A demand that cannot be met is no exception
 * here but a text in the terms, which SignedFile turns into an error for a signer with a
 * certificate. A wish that is only preferred is passed over.
 */
#include "engine/sign/writing/signing_terms.h"

#include <algorithm>
#include <array>

#include "engine/document/values/pdf_text.h"
#include "engine/fonts/font_description.h"

namespace tavro {
namespace {

// The flags of a seed value dictionary: what is demanded, not only preferred.
enum Demand : int64_t { kFilter = 1, kSubFilter = 2, kReasons = 8, kDigest = 64 };

// A missing list gives no names, which the callers take as no wish at all.
std::vector<std::string> NamesOf(const ObjectSource& file, const IPtr<IPdfDict>& dict, const char* key) {
    const IPtr<IPdfArray> list = file.ResolveKeyArray(dict, key);
    std::vector<std::string> names;
    for (uint32_t i = 0; list && i < list->Size(); ++i) names.push_back(NameOrString(file.Resolve(list->Get(i))));
    return names;
}

}  // namespace

SigningTerms ReadSigningTerms(const ObjectSource& file, const IPtr<IPdfDict>& field) {
    constexpr std::array kKinds = {"adbe.pkcs7.detached", "ETSI.CAdES.detached"};
    SigningTerms terms;
    terms.lock = file.ResolveKeyDict(field, "Lock");
    const IPtr<IPdfDict> wanted = file.ResolveKeyDict(field, "SV");
    if (!wanted) return terms;
    const int64_t demands = file.IntKey(wanted, "Ff", 0);
    // Keeps the first reason only, so the order of the checks below decides which one the user
    // reads.
    const auto refuse = [&](const std::u16string& why) {
        if (terms.forSigner.refusal.empty()) terms.forSigner.refusal = why;
    };

    // In the order in which the author likes them.
    const std::vector<std::string> kinds = NamesOf(file, wanted, "SubFilter");
    // Takes the first listed kind that can be made: of adbe.x509.rsa_sha1, ETSI.CAdES.detached and
    // adbe.pkcs7.detached it is the second. If none fits and the flag is not set, the default of
    // the struct stays.
    const auto kind =
        std::ranges::find_if(kinds, [&](const std::string& each) { return std::ranges::count(kKinds, each); });
    if (kind != kinds.end()) {
        terms.subFilter = *kind;
    } else if (!kinds.empty() && (demands & kSubFilter)) {
        refuse(u"It is for signatures of the kind " + BytesToWide(kinds[0]) + u", which this reader does not make.");
    }
    const std::string filter = file.NameKey(wanted, "Filter");
    if ((demands & kFilter) && !filter.empty() && filter != "Adobe.PPKLite")
        refuse(u"It is for signatures that are made with " + BytesToWide(filter) + u".");
    const std::vector<std::string> digests = NamesOf(file, wanted, "DigestMethod");
    if ((demands & kDigest) && !digests.empty() && !std::ranges::count(digests, "SHA256"))
        refuse(u"It is for signatures that rest on " + BytesToWide(digests[0]) + u", and this reader uses SHA256.");
    // Refused whatever the flags say. A missing P reads as 0 and passes.
    if (file.IntKey(file.ResolveKeyDict(wanted, "MDP"), "P", 0) > 0)
        refuse(u"It is for a signature that certifies the document, which this reader does not make.");

    const IPtr<IPdfArray> reasons = file.ResolveKeyArray(wanted, "Reasons");
    // A list that is present but empty adds nothing here, which is not the same as the single
    // empty reason set below.
    for (uint32_t i = 0; reasons && i < reasons->Size(); ++i)
        terms.forSigner.reasons.push_back(PdfTextToWide(GetStringBytes(file.Resolve(reasons->Get(i)))));
    // A full stop alone, or no list where one is demanded, stands for no reason at all.
    if (terms.forSigner.reasons == std::vector<std::u16string>{u"."} || (!reasons && (demands & kReasons)))
        terms.forSigner.reasons = {u""};
    return terms;
}

IPtr<IPdfArray> LockReference(const IPtr<IPdfDict>& lock, const IPtr<IPdfObj>& catalog) {
    const IPtr<IPdfDict> terms = NewPdfDict(), reference = NewPdfDict();
    terms->Set("Type", NewPdfName("TransformParams"));
    terms->Set("V", NewPdfName("1.2"));
    // Copied only where present, as a lock on all fields names none.
    for (const char* key : {"Action", "Fields"}) {
        if (lock->Has(key)) terms->Set(key, lock->Get(key));
    }
    reference->Set("Type", NewPdfName("SigRef"));
    reference->Set("TransformMethod", NewPdfName("FieldMDP"));
    reference->Set("TransformParams", terms);
    // The caller passes the trailer's Root entry unresolved, so this holds the entry itself and
    // not a copy of the catalog.
    reference->Set("Data", catalog);
    const IPtr<IPdfArray> references = NewPdfArray();
    references->Append(reference);
    return references;
}

}  // namespace tavro
