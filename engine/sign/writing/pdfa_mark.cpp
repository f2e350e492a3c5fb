/*
 * Finds out whether a file's XMP packet claims PDF/A, and takes the claim back when an update
 * breaks it. The part is read once, from the file as it was opened. Judge is then given the
 * written dictionaries one by one, and DropIfUntrue has to come after the last of them.
 */
#include "engine/sign/writing/pdfa_mark.h"

#include <algorithm>
#include <string_view>

#include "engine/authoring/conformance/xmp.h"
#include "engine/cos/object_source.h"
#include "engine/document/values/values.h"
#include "platform/base/xml.h"

namespace tavro {
namespace {

IPtr<IPdfObj> MetadataOf(PdfParserContext& file) {
    return file.GetCatalog() ? file.GetCatalog()->Get("Metadata") : nullptr;
}

std::string PacketOf(PdfParserContext& file) {
    return ObjectSource(&file).GetDecodedStream(MetadataOf(file));
}

// The value of "part", an element or an attribute.
std::string PartIn(const base::XmlElement& element) {
    if (element.name == "part") return element.text;
    if (const std::string* part = base::FindXmlAttribute(element, "part")) return *part;
    for (const base::XmlElement& child : element.children) {
        if (std::string part = PartIn(child); !part.empty()) return part;
    }
    return "";
}

// Answers 0 without the PDF/A schema, 1 for part 1, and 2 for whatever else, so part 3 gives 2 as
// well. The PDF/UA schema goes first, or its own "part" might be found instead.
int PartOf(PdfParserContext& file) {
    constexpr int kFirst = 1, kLater = 2;
    const std::string packet = PacketOf(file);
    if (packet.find(kPdfASchema.uri) == packet.npos) return 0;
    const auto xml = base::ParseXml(RemoveXmpSchema(packet, kPdfUASchema));  // it has parts, too
    return xml && PartIn(*xml).find('1') != std::string::npos ? kFirst : kLater;
}

// Whether an entry lets through what lies below.
bool IsTransparent(std::string_view key, const IPtr<IPdfObj>& value) {
    // An opacity of 0.5 lets through, 1 does not. A caption is no number, so it falls back to 1
    // and passes.
    const std::string name = GetNameStr(value);
    if (key == "CA" || key == "ca") return GetRealOr(value, 1) != 1;  // a caption has the same key
    if (key == "BM") return name != "Normal" && name != "Compatible";
    if (key == "SMask") return name != "None";
    return key == "S" && name == "Transparency";
}

// ISO 19005-1, 6.5.2, and 19005-2, 6.3.1. Nobody knows whether an attached file is what it has to be.
bool MayBeThere(std::string_view annotation, int part) {
    constexpr std::string_view kLaterThanFirst[] = {"Polygon", "PolyLine", "Caret", "Redact", "Watermark"},
                               kNever[] = {"FileAttachment", "Sound", "Movie", "Screen", "3D", "RichMedia"};
    return !std::ranges::count(kNever, annotation) && (part > 1 || !std::ranges::count(kLaterThanFirst, annotation));
}

}  // namespace

bool ClaimsPdfA(PdfParserContext& file) {
    return PacketOf(file).find(kPdfASchema.uri) != std::string::npos;
}

PdfAMark::PdfAMark(PdfParserContext& file) : part_(PartOf(file)) {}

// One failure is final, as isTrue_ is not set back. Nested dictionaries are not entered here, so
// the caller has to pass them separately. Transparency matters for part 1 alone.
void PdfAMark::Judge(const IPtr<IPdfDict>& written) {
    if (!part_ || !isTrue_ || !written) return;
    isTrue_ = MayBeThere(GetNameStr(written->Get("Subtype")), part_);
    for (uint32_t i = 0; isTrue_ && part_ == 1 && i < written->Count(); ++i)
        isTrue_ = !IsTransparent(written->KeyAt(i), written->ValueAt(i));
}

// The stream takes the old one's number, so the catalog can stay as it is. Metadata without a
// number of its own is left alone. The other schemas of the packet are kept.
void PdfAMark::DropIfUntrue(IncrementalUpdate& update) const {
    const int32_t metadata = RefObjNum(MetadataOf(update.File()));
    if (isTrue_ || !metadata) return;
    const std::string packet = RemoveXmpSchema(PacketOf(update.File()), kPdfASchema);
    const IPtr<IPdfStreamObj> stream = NewPdfStreamObj();
    stream->Set("Type", NewPdfName("Metadata"));
    stream->Set("Subtype", NewPdfName("XML"));
    stream->SetData(packet.data(), packet.size());
    update.Replace(metadata, stream);
}

}  // namespace tavro
