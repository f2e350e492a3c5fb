/*
 * Tells whether a value of the signed document and its counterpart of today are the same, under
 * whatever object numbers they stand. IsSame and HasSameEntries share one loop over a list of
 * pairs still to be compared; references are followed with the table of their own revision, and
 * what lies below goes back on the list. Match has to be called before the comparisons that should
 * stop at matched objects, since pairs found the same are remembered across calls and not looked
 * into again.
 */
#include "engine/sign/reading/revisions.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "engine/cos/number_format.h"
#include "engine/cos/object_parser.h"
#include "engine/document/values/pdf_text.h"

namespace tavro {
namespace {

// AddNames leaves longer names out, so IsUnusedFont has to refuse them by the same limit;
// otherwise a name that is used would seem absent.
constexpr size_t kLongestFontName = 127;

bool IsNull(const IPtr<IPdfObj>& value) {
    return !value || value->Type() == kPdfNull;
}

bool IsNumber(const IPtr<IPdfObj>& value) {
    return value->Type() == kPdfInt || value->Type() == kPdfReal;
}

// Programs write coordinates with more or fewer decimals. That places nothing elsewhere.
bool AreAlike(const IPtr<IPdfObj>& a, const IPtr<IPdfObj>& b) {
    // The limit grows with the numbers. Two integers must be equal, since 3000000 and 3000001 may
    // be counts and would pass by their share.
    constexpr double kShare = 1e-6;
    const double one = GetRealOr(a, 0), other = GetRealOr(b, 0);
    const bool isCount = a->Type() == kPdfInt && b->Type() == kPdfInt;
    return one == other || (!isCount && std::abs(one - other) <= kShare * std::max(std::abs(one), std::abs(other)));
}

// Notes which object a stream has its /Length in.
struct AskedLength : StreamLengthSource {
    AskedLength() { searchesForEnd = false; }
    int64_t IndirectLength(int32_t object) override {
        number = object;
        return -1;
    }
    int32_t number = 0;
};

// All names that content may have in it.
void AddNames(std::string_view content, std::set<std::string>& names) {
    // Searches the plain bytes, so a slash within a string or an image counts too. Such a surplus
    // makes a font count as used, which is the stricter answer.
    for (size_t at = content.find('/'); at != content.npos; at = content.find('/', at)) {
        std::string name;
        for (++at; at < content.size(); ++at) {
            const auto byte = static_cast<uint8_t>(content[at]);
            if (IsPdfSpace(byte) || IsPdfDelimiter(byte)) break;
            // Undoes escapes: #31 in /F#31 becomes the digit 1, so the name is F1. A # without two
            // hex digits behind it stays as it is.
            const int high = byte == '#' && at + 2 < content.size() ? HexDigitValue(content[at + 1]) : -1,
                      low = high >= 0 ? HexDigitValue(content[at + 2]) : -1;
            name += low >= 0 ? static_cast<char>(high << 4 | low) : content[at];
            if (low >= 0) at += 2;
        }
        if (name.size() <= kLongestFontName) names.insert(std::move(name));
    }
}

// Fields say in strings how they are drawn.
void AddNamesOfStrings(const IPtr<IPdfObj>& value, std::set<std::string>& names) {
    AddNames(GetStringBytes(value), names);
    const IPtr<IPdfArray> array = AsArray(value);
    for (uint32_t i = 0; array && i < array->Size(); ++i) AddNamesOfStrings(array->Get(i), names);
    const IPtr<IPdfDict> dict = AsDict(value);
    for (uint32_t i = 0; dict && i < dict->Count(); ++i) AddNamesOfStrings(dict->ValueAt(i), names);
}

// Whether an entry leads to what is drawn, wherever it stands.
bool IsDrawn(std::string_view key) {
    constexpr std::string_view kDrawn[] = {"Resources", "Contents",     "AP",    "MK", "Group",
                                           "OC",        "OCProperties", "Thumb", "DA"};
    return std::ranges::count(kDrawn, key) > 0;
}

}  // namespace

Revisions::Revisions(PdfParserContext& signedFile, std::unique_ptr<XrefTable> signedPlaces,
                     PdfParserContext& todaysFile, std::unique_ptr<XrefTable> todaysPlaces)
    : before(&signedFile),
      now(&todaysFile),
      signedPlaces_(std::move(signedPlaces)),
      todaysPlaces_(std::move(todaysPlaces)) {}

// Values without a number are passed over. The first match of an old object stays: after 5 with 8
// and then 5 with 9, only 5 and 8 are a pair. Yet 9 counts as matched too, so under UpToMatches it
// equals nothing unless another old object is matched with it.
void Revisions::Match(const IPtr<IPdfObj>& old, const IPtr<IPdfObj>& later) {
    if (!RefObjNum(old) || !RefObjNum(later)) return;
    matches_.try_emplace(RefObjNum(old), RefObjNum(later));
    matchedNow_.insert(RefObjNum(later));
}

bool Revisions::AreMatched(const IPtr<IPdfObj>& old, const IPtr<IPdfObj>& later) const {
    const auto match = matches_.find(RefObjNum(old));
    return match != matches_.end() && match->second == RefObjNum(later);
}

// If the table has object 7 at generation 0, a reference to 7 of generation 1 leads nowhere. A
// value that is no reference gives false.
bool Revisions::LeadsNowhere(const XrefTable& places, const IPtr<IPdfObj>& value) {
    XrefEntry place;
    const auto* reference = dynamic_cast<const IPdfRefNums*>(value.get());
    return reference && (!places.Lookup(reference->ObjNum(), place) ||
                         reference->Gen() != (place.kind == XrefKind::InUse ? place.generation : 0));
}

IPtr<IPdfObj> Revisions::Follow(const ObjectSource& source, const XrefTable& places, const IPtr<IPdfObj>& value) {
    if (!value || value->Type() != kPdfRef) return value;
    return LeadsNowhere(places, value) ? nullptr : source.File()->GetObjectInPassing(RefObjNum(value));
}

// Whether both revisions read the object from the same bytes.
bool Revisions::IsUntouched(int32_t number) const {
    XrefEntry old, later;
    if (!signedPlaces_->Lookup(number, old) || !todaysPlaces_->Lookup(number, later) || old.kind != later.kind ||
        old.offset != later.offset || old.generation != later.generation) {
        return false;
    }
    // For an object inside an object stream the offset is the number of that stream, so the
    // stream's own place decides. Equal offsets mean equal bytes as long as the later file was
    // only appended to.
    return old.kind == XrefKind::InUse || IsUntouched(static_cast<int32_t>(old.offset));
}

// Collects the objects that were integers and have another value now, then parses the untouched
// ones again to see which object their length is in. If stream 4 has its /Length in object 5, and
// 5 went from 120 to 130, the answer is true though 4 is untouched.
bool Revisions::HasOtherLengths(const IPtr<IPdfStream>& signedFile) const {
    std::set<int32_t> numbers;
    for (int32_t number = 1; number < signedPlaces_->ObjectNumberLimit(); ++number) {
        XrefEntry place;
        if (!signedPlaces_->Lookup(number, place) || IsUntouched(number)) continue;
        const IPtr<IPdfObj> old = before.File()->GetObjectInPassing(number);
        if (old && old->Type() == kPdfInt && GetIntOr(now.File()->GetObjectInPassing(number), -1) != GetIntOr(old, -1))
            numbers.insert(number);
    }
    for (int32_t number = 1; !numbers.empty() && number < signedPlaces_->ObjectNumberLimit(); ++number) {
        XrefEntry place;
        if (!signedPlaces_->Lookup(number, place) || place.kind != XrefKind::InUse || !IsUntouched(number)) continue;
        CosLexer lexer(signedFile);
        lexer.Seek(place.offset);
        AskedLength length;
        ParsedIndirectObject object;
        if (ParseIndirectObject(lexer, object, length) && numbers.contains(length.number)) return true;
    }
    return false;
}

bool Revisions::IsUnusedFont(const std::string& name, const IPtr<IPdfObj>& font) {
    if (now.NameKey(AsDict(Now(font)), "Type") != "Font" || name.size() > kLongestFontName) return false;
    if (!signedNames_) {
        signedNames_.emplace();
        for (int32_t number = 1; number < signedPlaces_->ObjectNumberLimit(); ++number) {
            const IPtr<IPdfObj> object = before.File()->GetObjectInPassing(number);
            ImageCodec codec;
            const std::string content = AsStream(object) ? before.GetDecodedStream(object, codec) : std::string();
            if (codec.name.empty()) AddNames(content, *signedNames_);
            AddNamesOfStrings(object, *signedNames_);
        }
    }
    return !signedNames_->contains(name);
}

// What is still to be compared. Lists of outline items and trees of structure elements are far too deep to recurse.
struct Revisions::Comparison {
    struct Values {
        IPtr<IPdfObj> old, later;
        Reach reach;
    };
    std::vector<Values> open;
    // Pairs taken to be the same while their contents are still on the list. This is what ends
    // circles, such as from a page to an annotation and back.
    std::set<Pair> assumed[3];  // by reach

    void Add(const IPtr<IPdfObj>& old, const IPtr<IPdfObj>& later, Reach reach) { open.push_back({old, later, reach}); }
    void AddEntries(const IPtr<IPdfDict>& old, const IPtr<IPdfDict>& later,
                    std::span<const std::string_view> exceptions, Reach reach) {
        // An entry missing today is compared with null, and so is one that is new, so an added
        // null is no difference.
        for (uint32_t i = 0; i < old->Count(); ++i) {
            const std::string key = old->KeyAt(i);
            if (!std::ranges::count(exceptions, key)) Add(old->ValueAt(i), later->Get(key), ReachOf(key, reach));
        }
        for (uint32_t i = 0; i < later->Count(); ++i) {
            const std::string key = later->KeyAt(i);
            // Annotations need no /Type, and some programs add it.
            const bool isNothing = key == "Type" && GetNameStr(later->ValueAt(i)) == "Annot";
            if (!old->Has(key) && !isNothing && !std::ranges::count(exceptions, key))
                Add(nullptr, later->ValueAt(i), reach);
        }
    }
    // Compares what an object refers to that is the same as far as it goes.
    void AddReferences(const IPtr<IPdfObj>& value, Reach reach) {
        // The bytes are the same, but what they refer to may have been replaced: an untouched page
        // can name object 9 for its contents while 9 was written anew. So a reference is compared
        // with itself, once in each revision.
        if (RefObjNum(value)) return Add(value, value, reach);
        const IPtr<IPdfArray> array = AsArray(value);
        const Reach inner = reach == Reach::FontList ? Reach::Everything : reach;
        for (uint32_t i = 0; array && i < array->Size(); ++i) AddReferences(array->Get(i), inner);
        const IPtr<IPdfDict> dict = AsDict(value);
        for (uint32_t i = 0; dict && i < dict->Count(); ++i)
            AddReferences(dict->ValueAt(i), ReachOf(dict->KeyAt(i), reach));
    }
    static Reach ReachOf(std::string_view key, Reach reach) {
        // From an annotation, the way through AP, Resources, Font and a font's name goes from
        // UpToMatches to Everything, to FontList and back to Everything. Once something is drawn,
        // no step returns to UpToMatches.
        if (reach == Reach::Everything && key == "Font") return Reach::FontList;
        return IsDrawn(key) || reach == Reach::FontList ? Reach::Everything : reach;
    }
};

// In hexadecimal, the byte 41 and the bytes FE FF 00 41 both say A.
bool Revisions::IsSameText(const std::string& old, const std::string& later) {
    return old == later || PdfTextToWide(old) == PdfTextToWide(later);
}

bool Revisions::IsSame(const IPtr<IPdfObj>& old, const IPtr<IPdfObj>& later, Reach reach) {
    // Each value gets a dictionary of its own under one key, so that one loop serves both methods.
    // Null is left out, so two nulls are the same.
    const IPtr<IPdfDict> oldDict = NewPdfDict(), laterDict = NewPdfDict();
    if (old) oldDict->Set("", old);
    if (later) laterDict->Set("", later);
    return HasSameEntries(oldDict, laterDict, {}, reach);
}

bool Revisions::HasSameEntries(const IPtr<IPdfDict>& oldDict, const IPtr<IPdfDict>& laterDict,
                               std::span<const std::string_view> exceptions, Reach start) {
    Comparison comparison;
    comparison.AddEntries(oldDict, laterDict, exceptions, start);
    while (!comparison.open.empty()) {
        const auto [old, later, reach] = std::move(comparison.open.back());
        comparison.open.pop_back();
        const Pair numbers{RefObjNum(old), RefObjNum(later)};
        // A matched object is a border: the pair is right or wrong by its numbers, and its
        // contents are not looked into here.
        if (reach == Reach::UpToMatches && (matches_.contains(numbers.first) || matchedNow_.contains(numbers.second))) {
            if (!AreMatched(old, later)) return false;
            continue;
        }
        if (numbers.first && numbers.second) {
            if (LeadsNowhere(*signedPlaces_, old) != LeadsNowhere(*todaysPlaces_, later)) return false;
            const auto kind = static_cast<size_t>(reach);
            // Kept apart by reach, as a pair that is the same up to matches may still differ in
            // what is compared under Everything.
            if (same_[kind].contains(numbers) || !comparison.assumed[kind].insert(numbers).second) continue;
        }
        const IPtr<IPdfObj> a = Before(old);
        if (numbers.first && numbers.first == numbers.second && IsUntouched(numbers.first)) {
            comparison.AddReferences(a, reach);
            continue;
        }
        const IPtr<IPdfObj> b = Now(later);
        if (IsNull(a) || IsNull(b)) {
            if (IsNull(a) != IsNull(b)) return false;
        } else if (IsNumber(a) && IsNumber(b)) {
            // Comes before the comparison of types, so that 612 and 612.0 are the same.
            if (!AreAlike(a, b)) return false;
        } else if (a->Type() != b->Type()) {
            return false;
        } else if (const IPtr<IPdfArray> array = AsArray(a)) {
            const IPtr<IPdfArray> other = AsArray(b);
            if (array->Size() != other->Size()) return false;
            const Reach inner = reach == Reach::FontList ? Reach::Everything : reach;
            for (uint32_t i = 0; i < array->Size(); ++i) comparison.Add(array->Get(i), other->Get(i), inner);
        } else if (const IPtr<IPdfDict> dict = AsDict(a)) {
            if (AsStream(a) && StreamBytes(AsStream(a)).View() != StreamBytes(AsStream(b)).View()) return false;
            const IPtr<IPdfDict> other = AsDict(b);
            std::vector<std::string> added;
            // Fonts have a /Subtype and lists of them do not, so nothing may be added to a font
            // itself.
            for (uint32_t i = 0; reach == Reach::FontList && !other->Has("Subtype") && i < other->Count(); ++i) {
                if (!dict->Has(other->KeyAt(i)) && IsUnusedFont(other->KeyAt(i), other->ValueAt(i)))
                    added.push_back(other->KeyAt(i));
            }
            // The views point into the strings of added, so they are made only when it has stopped
            // growing.
            const std::vector<std::string_view> unused(added.begin(), added.end());
            comparison.AddEntries(dict, other, unused, reach);
        } else if (a->Type() == kPdfString && reach == Reach::UpToMatches) {
            if (!IsSameText(GetStringBytes(a), GetStringBytes(b))) return false;
        } else if (a->Type() == kPdfBool ? GetBoolOr(a, false) != GetBoolOr(b, false)
                                         : GetStringBytes(a) != GetStringBytes(b) || GetNameStr(a) != GetNameStr(b)) {
            return false;
        }
    }
    // Only now are the assumptions proven; a return of false above leaves them behind, as the
    // difference may lie below any of them.
    for (size_t kind = 0; kind < std::size(same_); ++kind) same_[kind].merge(comparison.assumed[kind]);
    return true;
}

}  // namespace tavro
