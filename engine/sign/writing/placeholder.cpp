/*
 * Makes a signature dictionary with room for values that are known only after the file is written,
 * and later fills them in at the same length. The byte range comes first, then the signature's
 * value, which is computed over the patched text.
 */
#include "engine/sign/writing/placeholder.h"

#include <ctime>

#include "engine/cos/stream.h"
#include "engine/document/new_objects.h"
#include "engine/sign/signature_dates.h"

namespace tavro {
namespace {

constexpr int64_t kWidestNumber = 9999999999;
// Has to be exactly how the array in NewSignatureDictionary is written out, since it is searched
// for as text.
constexpr std::string_view kWidestRange = "0 9999999999 9999999999 9999999999";

}  // namespace

IPtr<IPdfDict> NewSignatureDictionary(const TSigning& signing, size_t room, const std::string& subFilter) {
    const bool isTimeStamp = signing.certificatePath.empty();
    const IPtr<IPdfArray> range = NewPdfArray();
    for (const int64_t number : {int64_t{0}, kWidestNumber, kWidestNumber, kWidestNumber})
        range->Append(NewPdfInt(number));

    const IPtr<IPdfDict> dict = NewPdfDict();
    dict->Set("Type", NewPdfName(isTimeStamp ? "DocTimeStamp" : "Sig"));
    dict->Set("Filter", NewPdfName("Adobe.PPKLite"));
    dict->Set("SubFilter", NewPdfName(isTimeStamp ? "ETSI.RFC3161" : subFilter));
    dict->Set("ByteRange", range);
    dict->Set("Contents", NewPdfHexStr(std::string(room, '\0')));
    if (isTimeStamp) return dict;  // 12.8.5: the token says all
    for (const auto& [key, text] :
         {std::pair("Reason", signing.reason), {"Location", signing.location}, {"ContactInfo", signing.contact}}) {
        if (!text.empty()) dict->Set(key, NewTextString(text));
    }
    dict->Set("M", NewPdfLitStr(FormatPdfUtcDate(std::time(nullptr))));
    return dict;
}

// With 1000 bytes before a text of 500, and a gap from 200 to 300, the numbers are "0 1200 1300
// 200". A failed search carries npos through the next ones, so one check covers all three.
ContentsGap PatchSignatureByteRange(std::string& text, size_t from, int64_t baseLength) {
    const size_t range = text.find(kWidestRange, from);
    const size_t open = text.find('<', range), close = text.find('>', open);
    if (close == std::string::npos) throw StreamError("The signature's placeholder is missing");
    const ContentsGap gap{open, close + 1};
    const auto inFile = [&](size_t position) { return std::to_string(baseLength + static_cast<int64_t>(position)); };
    std::string numbers =
        "0 " + inFile(gap.start) + ' ' + inFile(gap.end) + ' ' + std::to_string(text.size() - gap.end);
    if (numbers.size() > kWidestRange.size()) throw StreamError("The document is too large to be signed");
    // Spaces make up the old length; otherwise the offsets just computed would be wrong.
    numbers.resize(kWidestRange.size(), ' ');
    text.replace(range, numbers.size(), numbers);
    return gap;
}

// Two digits a byte, without the two brackets: a gap of 10 holds 4 bytes. Digits that are left
// over keep their zeros, and a value that is too long changes nothing.
bool HexIntoPlaceholder(std::string& text, ContentsGap gap, std::string_view value) {
    if (2 * value.size() > gap.end - gap.start - 2) return false;
    size_t next = gap.start + 1;
    for (const char byte : value) {
        for (const int shift : {4, 0}) text[next++] = "0123456789abcdef"[byte >> shift & 0xF];
    }
    return true;
}

}  // namespace tavro
