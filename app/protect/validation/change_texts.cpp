/*
 * Turns the outcome of one signature check into sentences about what came to the document after
 * that signature. ChangesSince builds the text from front to back: values and comments that
 * differ, then the pages, then whatever no page accounted for, and later signatures last. The
 * helpers above it word a single page or line. They take all results along, because a later
 * signature is known by its field's name and its signer has to be looked up there. Sentences begin
 * with a space, so that they can be appended to a text that already stands.
 */
#include "app/protect/validation/change_texts.h"

#include <algorithm>

#include "platform/base/foreign_text.h"
#include "platform/base/numbers.h"
#include "platform/base/text.h"

namespace rireriredor::protect {
namespace {

using tavro::LaterOnPage;
using tavro::SignatureCheckResult;
using Texts = std::vector<std::u16string>;
using Results = std::vector<SignatureCheckResult>;

std::u16string Number(size_t number) {
    return base::IntToWide(static_cast<int64_t>(number));
}

std::u16string Quoted(const std::u16string& text) {
    constexpr size_t kLongest = 200;
    return u'"' + base::OneLine(text, kLongest) + u'"';
}

// Only the last text has "and" before it, so three of them read "a, b and c". A single one stays
// as it is, and none give an empty string.
std::u16string Joined(const Texts& texts) {
    std::u16string joined;
    for (size_t i = 0; i < texts.size(); ++i)
        joined += (i == 0 ? u"" : i + 1 < texts.size() ? u", " : u" and ") + texts[i];
    return joined;
}

std::u16string FieldsNamed(const Texts& names) {
    return (names.size() == 1 ? u"field " : u"fields ") + Listed(names);
}

// A field that is not among the results reads the same as one whose signer has no name.
std::u16string SignerOf(const std::u16string& field, const Results& all) {
    const auto later = std::ranges::find(all, field, &SignatureCheckResult::fieldName);
    return later == all.end() || later->signer.empty() ? u"(unknown)" : later->signer;
}

// "the signature of Bob Miller in the line "Berlin, ......""
std::u16string SignatureInLine(const LaterOnPage::Signature& signature, const Results& all) {
    constexpr size_t kMostLines = 3;
    Texts lines;
    for (size_t i = 0; i < std::min(signature.lines.size(), kMostLines); ++i)
        lines.push_back(Quoted(signature.lines[i]));
    // Five lines give three quoted ones and "2 more", which Joined puts behind its "and".
    if (signature.lines.size() > kMostLines) lines.push_back(Number(signature.lines.size() - kMostLines) + u" more");
    return u"the signature of " + SignerOf(signature.fieldName, all) +
           (lines.empty()       ? u""
            : lines.size() == 1 ? u" in the line "
                                : u" in the lines ") +
           Joined(lines);
}

bool HasOnlyComments(const LaterOnPage& page) {
    return page.comments && page.signatures.empty() && page.fields.empty() && !page.isCovered;
}

std::u16string WhatCameTo(const LaterOnPage& page, const SignatureCheckResult& signature, const Results& all) {
    Texts things, filledIn, overwritten;
    for (const LaterOnPage::Signature& each : page.signatures) things.push_back(SignatureInLine(each, all));
    // A field whose value was replaced since this signature must not pass as merely filled in, so
    // the two kinds are told apart before they are named.
    for (const std::u16string& field : page.fields)
        (std::ranges::count(signature.overwrittenSince, field) ? overwritten : filledIn).push_back(field);
    if (!filledIn.empty()) things.push_back(u"the filled-in " + FieldsNamed(filledIn));
    if (!overwritten.empty()) things.push_back(u"other values in the " + FieldsNamed(overwritten));
    if (page.comments) things.push_back(page.comments == 1 ? u"a comment" : Number(page.comments) + u" comments");
    if (things.empty()) things.push_back(u"fields that were drawn anew");
    // One entry can stand for several things: "2 comments" is a single text but needs "They
    // cover", so the fields and comments are counted as well.
    const bool isOne = things.size() == 1 && filledIn.size() + overwritten.size() <= 1 && page.comments <= 1;
    return Joined(things) + u'.' +
           (page.isCovered ? (isOne ? u" It covers " : u" They cover ") + CoveredWords(page.coveredWords) + u'.' : u"");
}

}  // namespace

std::u16string CoveredWords(const std::u16string& words) {
    return words.empty() ? u"a part of a line or picture" : Quoted(words);
}

// Fourteen names become the first twelve and " and 2 more". An empty list gives an empty text.
std::u16string Listed(const Texts& names) {
    constexpr size_t kMostNames = 12;
    std::u16string text;
    for (size_t i = 0; i < std::min(names.size(), kMostNames); ++i) text += (i ? u", " : u"") + names[i];
    return text + (names.size() > kMostNames ? u" and " + Number(names.size() - kMostNames) + u" more" : u"");
}

std::u16string ChangesSince(const SignatureCheckResult& signature, const Results& all) {
    constexpr size_t kMostPresets = 12;
    std::u16string text;
    if (!signature.overwrittenSince.empty())
        text += u" OTHER VALUES than when it was signed: " + Listed(signature.overwrittenSince) + u'.';
    for (size_t i = 0; i < std::min(signature.presetSince.size(), kMostPresets); ++i) {
        const auto& [field, before, now] = signature.presetSince[i];
        text += u' ' + field + u" was preset to " + Quoted(before) + u", is now " + Quoted(now) + u'.';
    }
    if (signature.otherCommentsSince)
        text += u" COMMENTS that were there when it was signed are different now, or gone.";

    bool isFirst = true;
    // These copies begin with everything that came later. Each page strikes out what it shows, and
    // the rest is told at the end without a page, so that nothing is told twice or lost.
    Texts commentedPages, unseenFields = signature.filledInSince, unseenSignatures = signature.signedSince;
    for (const LaterOnPage& page : signature.pagesSince) {
        for (const std::u16string& field : page.fields) std::erase(unseenFields, field);
        for (const LaterOnPage::Signature& each : page.signatures) std::erase(unseenSignatures, each.fieldName);
        // Pages with nothing but comments are gathered for one common sentence. They leave isFirst
        // alone, so "Since then" still opens the first page that is described.
        if (HasOnlyComments(page)) {
            commentedPages.push_back(Number(static_cast<size_t>(page.page)));
            continue;
        }
        text += (isFirst ? u" Since then, on page " : u" On page ") + Number(static_cast<size_t>(page.page)) + u": " +
                WhatCameTo(page, signature, all);
        isFirst = false;
    }
    if (!commentedPages.empty()) {
        text += (commentedPages.size() == 1 ? u" Comments were made on page " : u" Comments were made on the pages ") +
                Listed(commentedPages) + u'.';
    } else if (signature.commentedSince && isFirst) {
        text += u" Comments were made afterwards.";
    }
    if (!unseenFields.empty()) text += u" Filled in afterwards: " + Listed(unseenFields) + u'.';
    // This has to come before the later signatures are added: one of those alone does not count as
    // a change. With modifiedSince set the text may stay empty, as Details has then said so
    // itself.
    if (text.empty() && !signature.modifiedSince) text = u" The document has not been changed since.";
    for (const std::u16string& field : unseenSignatures) {
        const auto later = std::ranges::find(all, field, &SignatureCheckResult::fieldName);
        const bool isTimeStamp = later != all.end() && later->subFilter == u"ETSI.RFC3161";
        text += isTimeStamp ? u" A time stamp was added afterwards."
                            : u" Signed again afterwards by " + SignerOf(field, all) + u'.';
    }
    return text;
}

}  // namespace rireriredor::protect
