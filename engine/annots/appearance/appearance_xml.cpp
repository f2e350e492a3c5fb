/*
 * Turns PDF objects into nested XML elements and back, for the normal appearance of an annotation
 * and for its Measure dictionary. Writer walks the objects depth first and appends to one string,
 * with referred objects written in place. Reader builds objects from parsed elements, stores each
 * stream in the document and hands back a reference to it. The functions that give XML return an
 * empty string when there is nothing worth carrying, and those that take it check what was built
 * before they put it into the annotation.
 */
#include "engine/annots/appearance/appearance_xml.h"

#include <algorithm>
#include <charconv>
#include <unordered_map>

#include "engine/annots/annotation_entries.h"
#include "engine/annots/appearance/kept_appearance.h"
#include "engine/annots/appearance/shown_things.h"
#include "engine/annots/measurements.h"
#include "engine/content/operators/content_serializer.h"
#include "engine/cos/filters.h"
#include "engine/document/annotations.h"
#include "engine/document/objects.h"
#include "platform/base/numbers.h"
#include "platform/base/text.h"
#include "platform/base/xml.h"

namespace tavro {
namespace {

// Files that refer to themselves would be written without an end.
constexpr int kDeepest = 24;
// 24 MiB, or 25165824 bytes of XML text. It is tested as each object begins, so the object that
// passes the limit is still written and the next one fails.
constexpr size_t kLargest = 24 << 20;

// `text` grows with each call and is not cleared, so one Writer serves one value. After a failure
// it may hold elements that were not closed and must be thrown away.
class Writer {
  public:
    explicit Writer(const ObjectSource& table) : table_(table) {}

    // Whether all of it could be written.
    bool Write(const IPtr<IPdfObj>& value, std::string_view key, int depth = 0) {
        // Resolving comes first, so an object that is shared is written again at each place that
        // refers to it. A loop of references descends until the depth passes 24 and then fails the
        // whole.
        const IPtr<IPdfObj> object = table_.Resolve(value);
        if (depth > kDeepest || text.size() > kLargest) return false;
        switch (object ? object->Type() : kPdfNull) {
            case kPdfBool:
                return Value("BOOL", key, GetBoolOr(object, false) ? "true" : "false");
            case kPdfInt:
                return Value("INT", key, base::FormatInt(GetIntOr(object, 0)));
            case kPdfReal:
                return Value("FIXED", key, base::FormatShortest(GetRealOr(object, 0)));
            case kPdfName:
                return Value("NAME", key, GetNameStr(object));
            case kPdfString:
                // The bytes of a string need not be text that XML can hold, so they are written as
                // hex digits: the two bytes 0x41 and 0x28 become 4128.
                Open("STRING", key, " ENCODING=\"HEX\"");
                text += BytesToHex(GetStringBytes(object)) + "</STRING>";
                return true;
            case kPdfArray:
                return Array(AsArray(object), key, depth);
            case kPdfDict:
            case kPdfStream:
                return Dictionary(object, key, depth);
            default:
                // A null adds no element and still counts as written.
                return true;
        }
    }

    std::string text;

  private:
    void Open(const char* element, std::string_view key, const char* attributes = "") {
        text.append("<").append(element);
        if (!key.empty()) text += " KEY=\"" + base::XmlEscape(base::DecodeUtf8(key)) + "\"";
        text.append(attributes).append(">");
    }
    bool Value(const char* element, std::string_view key, std::string_view value) {
        Open(element, key);
        // Takes off the ">" with which Open ended the tag, so that the value can follow as an
        // attribute: <INT KEY="F"> becomes <INT KEY="F" VAL="4"/>.
        text.pop_back();
        text += " VAL=\"" + base::XmlEscape(base::DecodeUtf8(value)) + "\"/>";
        return true;
    }
    bool Array(const IPtr<IPdfArray>& array, std::string_view key, int depth) {
        Open("ARRAY", key);
        bool isWhole = true;
        // After the first failure the && keeps Write from being called again, so no more work goes
        // into text that will be dropped. Elements of an array have no key.
        for (uint32_t i = 0; i < array->Size(); ++i) isWhole = isWhole && Write(array->Get(i), {}, depth + 1);
        text += "</ARRAY>";
        return isWhole;
    }
    bool Dictionary(const IPtr<IPdfObj>& object, std::string_view key, int depth) {
        // Entries that lead out of the appearance into its document.
        constexpr std::string_view kOutside[] = {"StructParent", "StructParents", "OC", "Parent", "Length"};
        // A stream is a dictionary too: `dict` gives its entries and `stream` its data. For a
        // plain dictionary `stream` is null.
        const IPtr<IPdfDict> dict = AsDict(object);
        const IPtr<IPdfStreamObj> stream = AsStream(object);
        const char* element = stream ? "STREAM" : "DICT";
        Open(element, key);
        bool isWhole = true;
        for (uint32_t i = 0; i < dict->Count(); ++i) {
            const std::string name = dict->KeyAt(i);
            if (!std::ranges::count(kOutside, name)) isWhole = isWhole && Write(dict->ValueAt(i), name, depth + 1);
        }
        if (stream) {
            // Tested before the conversion, since each byte takes two hex digits: more than
            // 12582912 bytes would pass kLargest by themselves.
            if (stream->DataSize() > kLargest / 2) return false;
            text += "<DATA MODE=\"RAW\" ENCODING=\"HEX\">" + BytesToHex(StreamBytes(stream).View()) + "</DATA>";
        }
        text.append("</").append(element).append(">");
        return isWhole;
    }

    const ObjectSource table_;
};

// Builds objects from elements. Names given by DEFINE are known only within one Reader, and an
// element of an unknown kind becomes null.
class Reader {
  public:
    explicit Reader(TTavroPdfDoc& doc) : doc_(doc) {}

    IPtr<IPdfObj> Read(const base::XmlElement& element, int depth = 0) {
        const std::string_view value = Attribute(element, "VAL");
        double number = 0;
        // `number` stays 0 when the value is absent, does not begin with a number or is out of
        // range. What follows a number is ignored, so "12pt" gives 12.
        std::from_chars(value.data(), value.data() + value.size(), number);
        if (depth > kDeepest) return NewPdfNull();
        if (element.name == "BOOL") return NewPdfBool(value == "true" || value == "1");
        // The limits come before the cast, since a double too large for the integer has no defined
        // result: 1e30 becomes 1000000000. A fraction is cut off, so 2.9 becomes 2.
        if (element.name == "INT") return NewPdfInt(static_cast<int64_t>(std::clamp(number, -1e9, 1e9)));
        if (element.name == "FIXED") return NewPdfReal(std::clamp(number, -1e9, 1e9));
        if (element.name == "NAME") return NewPdfName(std::string(value));
        // VAL goes before the text of the element, which is decoded when its ENCODING is HEX.
        if (element.name == "STRING") return NewPdfLitStr(value.empty() ? BytesOf(element) : std::string(value));
        if (element.name == "REF") return Known(Attribute(element, "OBJECT"));
        if (element.name == "ARRAY") {
            const IPtr<IPdfArray> array = NewPdfArray();
            for (const base::XmlElement& child : element.children) array->Append(Read(child, depth + 1));
            return array;
        }
        if (element.name == "DICT") return Entries(NewPdfDict(), element, depth);
        return element.name == "STREAM" ? Stream(element, depth) : NewPdfNull();
    }

  private:
    static std::string_view Attribute(const base::XmlElement& element, std::string_view name) {
        const std::string* value = base::FindXmlAttribute(element, name);
        return value ? std::string_view(*value) : std::string_view();
    }
    static std::string BytesOf(const base::XmlElement& element) {
        return Attribute(element, "ENCODING") == "HEX" ? AsciiHexDecode(element.text) : element.text;
    }
    // Finds only streams that were read to their end before. A stream gets its number after its
    // children, so a REF to itself or to a later stream becomes null and no loop can arise.
    IPtr<IPdfObj> Known(std::string_view name) const {
        const auto found = defined_.find(std::string(name));
        return found == defined_.end() ? NewPdfNull() : NewPdfRef(found->second, 0);
    }
    IPtr<IPdfDict> Entries(const IPtr<IPdfDict>& dict, const base::XmlElement& element, int depth) {
        for (const base::XmlElement& child : element.children) {
            const std::string_view key = Attribute(child, "KEY");
            // Stream uses this for its entries too, so DATA is passed over here: it is the content
            // and no entry. A child without a key has no place in a dictionary.
            if (!key.empty() && child.name != "DATA") dict->Set(std::string(key), Read(child, depth + 1));
        }
        return dict;
    }
    IPtr<IPdfObj> Stream(const base::XmlElement& element, int depth) {
        const IPtr<IPdfStreamObj> stream = NewPdfStreamObj();
        Entries(stream, element, depth);
        if (const base::XmlElement* data = base::FindXmlChild(element, "DATA")) {
            const std::string bytes = BytesOf(*data);
            stream->SetData(bytes.data(), bytes.size());
            // This must follow Entries, which may have set both keys. Left in place, they would
            // have data decoded that is plain already.
            if (Attribute(*data, "MODE") == "FILTERED") {  // its filters are undone
                for (const char* key : {"Filter", "DecodeParms"}) stream->Remove(key);
            }
        }
        // A stream must be an indirect object in PDF, so it gets a slot of its own and the parent
        // receives a reference.
        const auto number = static_cast<int32_t>(AppendObjectSlot(doc_));
        doc_.objects.Store(static_cast<uint32_t>(number), stream);
        // When a name is defined twice, emplace keeps the first number.
        if (const std::string_view name = Attribute(element, "DEFINE"); !name.empty())
            defined_.emplace(std::string(name), number);
        return NewPdfRef(number, 0);
    }

    TTavroPdfDoc& doc_;
    std::unordered_map<std::string, int32_t> defined_;
};

// Whether the other entries do not tell all that the appearance shows. Plain highlights look alike in all programs.
bool SaysMoreThanEntries(const TTavroPdfDoc& doc, const AnnotRecord& annot, const IPtr<IPdfStreamObj>& form) {
    const TAnnotType type = AnnotType(doc, annot);
    if (type == kTypeStamp) return true;
    // An appearance that was generated here can be drawn again from the entries, so it counts only
    // when kMultipliesKey is there.
    if (form->Has(kGeneratedKey)) return annot.dict->Has(kMultipliesKey);
    const ShownThings& shown = *WhatFormShows(doc.cache, ObjectSource(&doc.objects), form);
    // Of the appearances from elsewhere, only a highlight that is blended and has no curves is
    // left out.
    return type != kTypeHighlight || !shown.isBlended || shown.curves;
}

}  // namespace

std::string AppearanceXml(const TTavroPdfDoc& doc, const AnnotRecord& annot) {
    constexpr size_t kLargestUsual = 256 << 10;  // of what is drawn anew much alike, but for its font
    const ObjectSource table(&doc.objects);
    const IPtr<IPdfObj> shown = ShownAppearance(table, annot.dict);
    const IPtr<IPdfStreamObj> form = AsStream(table.Resolve(shown));
    Writer writer(table);
    // The order matters: the form must exist before it is examined, and nothing is written until
    // it is known to say more than the entries.
    if (!form || !SaysMoreThanEntries(doc, annot, form) || !writer.Write(shown, "N")) return {};
    // The limit is 262144 bytes. A text of 300000 is dropped for a text box without a picture of
    // its own, but kept for a stamp.
    const bool isTooLarge =
        writer.text.size() > kLargestUsual && AnnotType(doc, annot) != kTypeStamp && !HasOwnPicture(doc, annot);
    return isTooLarge ? "" : "<DICT KEY=\"AP\">" + writer.text + "</DICT>";
}

bool SetAppearanceXml(TTavroPdfDoc& doc, AnnotRecord& annot, std::string_view xml) {
    const std::optional<base::XmlElement> root = base::ParseXml(xml);
    if (!root || root->name != "DICT") return false;
    // The first stream under N decides the result either way. Other children, such as those for
    // other states of the mouse, are passed over.
    for (const base::XmlElement& child : root->children) {
        const std::string* key = base::FindXmlAttribute(child, "KEY");
        if (!key || *key != "N" || child.name != "STREAM") continue;
        const ObjectSource table(&doc.objects);
        const IPtr<IPdfObj> form = Reader(doc).Read(child);
        const IPtr<IPdfDict> dict = table.ResolveDict(form);
        // `form` is a reference by now, so its dictionary is looked up in the document. Without
        // four numbers in BBox the form could not be fitted into the annotation's rectangle.
        if (table.NameKey(dict, "Subtype") != "Form" || table.Numbers(dict->Get("BBox")).size() != 4) return false;
        // A stamp's is made anew when it is turned. Any other says more than the entries.
        if (AnnotType(doc, annot) != kTypeStamp) dict->Remove(kGeneratedKey);
        const IPtr<IPdfDict> appearance = NewPdfDict();
        appearance->Set("N", form);
        annot.dict->Set("AP", appearance);
        // AS chooses among several states under N. N is now a single stream, so there is nothing
        // left to choose.
        annot.dict->Remove("AS");
        return true;
    }
    return false;
}

std::string MeasureXml(const TTavroPdfDoc& doc, const AnnotRecord& annot) {
    const ObjectSource table(&doc.objects);
    const IPtr<IPdfDict> measure = table.ResolveKeyDict(annot.dict, "Measure");
    TAnnotMeasurement plain;
    if (!measure || !GetAnnotMeasurement(doc, annot, plain)) return {};
    // The measure is written twice, once as it stands and once as rebuilt from `plain`. Equal
    // texts mean that `plain` loses nothing; one further entry, or another order of the keys,
    // makes them differ and the first is returned.
    Writer own(table), usual(table);
    const bool isWritten = own.Write(measure, {}) && usual.Write(MeasureOf(plain), {});
    return isWritten && own.text != usual.text ? own.text : "";
}

bool SetMeasureXml(TTavroPdfDoc& doc, AnnotRecord& annot, std::string_view xml) {
    const std::optional<base::XmlElement> root = base::ParseXml(xml);
    const IPtr<IPdfDict> measure = root && root->name == "DICT" ? AsDict(Reader(doc).Read(*root)) : nullptr;
    // Only replaces a Measure that is there already; it does not turn another annotation into a
    // measurement.
    if (!measure || !annot.dict->Has("Measure")) return false;
    const ObjectSource table(&doc.objects);
    // Must be taken before the new Measure is set, because this text follows from the old one and
    // RenewMeasuredContents needs it to renew the contents.
    const std::u16string before = MeasuredText(table, annot.dict);
    annot.dict->Set("Measure", measure);
    RenewMeasuredContents(table, annot.dict, before);
    RenewAppearance(doc, annot, RectFit::Tight);
    return true;
}

}  // namespace tavro
