/*
 * Builds XMP metadata as plain text, and changes existing packets by searching them, without a
 * parser. XmpBlock makes one rdf:Description for one schema, the Build functions call it with
 * their properties, and XmpPacketFrame wraps the joined blocks into a packet. To replace a
 * schema's values, RemoveXmpSchema has to come before InsertXmpBlock, else the packet holds the
 * old values beside the new ones. Nothing here keeps state between calls.
 */
#include "engine/authoring/conformance/xmp.h"

#include <algorithm>

#include "engine/document/values/pdf_date.h"
#include "engine/document/values/xmp_prefix.h"
#include "platform/base/xml.h"

namespace tavro {
namespace {

constexpr XmpSchema kPdfSchema{"pdf", "http://ns.adobe.com/pdf/1.3/"};
constexpr XmpSchema kBasicSchema{"xmp", kBasicXmpUri};
constexpr XmpSchema kMediaSchema{"xmpMM", "http://ns.adobe.com/xap/1.0/mm/"};
constexpr XmpSchema kDublinCore{"dc", "http://purl.org/dc/elements/1.1/"};

constexpr std::string_view kBlanks = " \t\r\n";
constexpr size_t kNowhere = std::string::npos;

// The position behind the attribute that begins at the given one; npos when no attribute begins there.
size_t EndOfAttribute(std::string_view packet, size_t start) {
    // A '<' or '>' before the '=' shows that the name stood in text and not in a tag.
    const size_t equals = packet.find_first_of("=<>", start);
    if (equals == kNowhere || packet[equals] != '=') return kNowhere;
    const size_t quote = packet.find_first_not_of(kBlanks, equals + 1);
    if (quote == kNowhere || (packet[quote] != '"' && packet[quote] != '\'')) return kNowhere;
    const size_t close = packet.find(packet[quote], quote + 1);
    return close == kNowhere ? kNowhere : close + 1;
}

// The position behind the element whose name begins at the given one.
size_t EndOfElement(std::string_view packet, size_t start) {
    const size_t nameEnd = packet.find_first_of("/> \t\r\n", start), tagEnd = packet.find('>', start);
    if (tagEnd == kNowhere) return kNowhere;
    if (packet[tagEnd - 1] == '/') return tagEnd + 1;
    // Without a closing tag the inner search gives npos, and a search from npos gives npos again,
    // so one test covers both.
    const size_t close =
        packet.find('>', packet.find("</" + std::string(packet.substr(start, nameEnd - start)), tagEnd));
    return close == kNowhere ? kNowhere : close + 1;
}

// The packet without the elements and attributes whose names have the prefix, and without the blanks before them. It
// stops at one that has no end.
std::string WithoutNames(std::string_view packet, const std::string& beginning, std::string_view followers = {}) {
    std::string kept;
    size_t done = 0;
    // The search starts at 1, and later at least one behind the last cut, so that the character
    // before a match can be read and is never one already cut.
    for (size_t at = packet.find(beginning, 1); at != kNowhere;
         at = packet.find(beginning, std::max(at + 1, done + 1))) {
        const bool isElement = packet[at - 1] == '<';
        const size_t behind = at + beginning.size();
        if (!isElement && kBlanks.find(packet[at - 1]) == kNowhere) continue;
        // Without this, removing xmlns:pdf would also hit xmlns:pdfaid.
        if (!followers.empty() && packet.find_first_of(followers, behind) != behind) continue;
        const size_t end = isElement ? EndOfElement(packet, at) : EndOfAttribute(packet, at);
        // Where an element has no end, all that follows is kept as it is; a name that proves to be
        // no attribute is just passed over.
        if (end == kNowhere && isElement) break;
        if (end == kNowhere) continue;
        // The cut begins one character before the name, which takes the '<' of an element or the
        // blank before an attribute.
        kept += packet.substr(done, at - 1 - done);
        kept.erase(kept.find_last_not_of(kBlanks) + 1);
        done = end;
    }
    return kept.append(packet.substr(done));
}

}  // namespace

std::string XmpBlock(const XmpSchema& schema, std::initializer_list<XmpProperty> properties) {
    const std::string prefix(schema.prefix);
    std::string block = "  <rdf:Description rdf:about=\"\" xmlns:" + prefix + "=\"" + std::string(schema.uri) + "\">\n";
    for (const auto& [name, value] : properties) {
        const std::string tag = prefix + ":" + std::string(name);
        // Values go in unescaped, so text has to be escaped by the caller.
        if (!value.empty()) block += "   <" + tag + ">" + value + "</" + tag + ">\n";
    }
    return block + "  </rdf:Description>\n";
}

std::string XmpPacketFrame(const std::string& blocks) {
    return "<?xpacket begin=\"\xEF\xBB\xBF\" id=\"W5M0MpCehiHzreSzNTczkc9d\"?>\n"
           "<x:xmpmeta xmlns:x=\"adobe:ns:meta/\">\n"
           " <rdf:RDF xmlns:rdf=\"http://www.w3.org/1999/02/22-rdf-syntax-ns#\">\n" +
           blocks + " </rdf:RDF>\n</x:xmpmeta>\n<?xpacket end=\"w\"?>";
}

std::string InsertXmpBlock(std::string packet, const std::string& block) {
    size_t end = packet.find(" </rdf:RDF>");
    if (end == kNowhere) end = packet.find("</rdf:RDF>");
    return end == kNowhere ? packet : packet.insert(end, block);
}

std::string RemoveXmpSchema(std::string packet, const XmpSchema& schema) {
    // A packet may declare the schema under several prefixes; each round removes one. The bound
    // ends the loop when a declaration cannot be removed and would be found again.
    constexpr int kMostPrefixes = 8;
    for (int i = 0; i < kMostPrefixes; ++i) {
        const std::string prefix = DeclaredXmpPrefix(packet, schema.uri);
        if (prefix.empty()) break;
        // Were the declaration left, the next round would find the same prefix. The
        // rdf:Description around the properties stays, even when nothing is left in it.
        packet = WithoutNames(WithoutNames(packet, prefix + ":"), "xmlns:" + prefix, "= \t\r\n");
    }
    return packet;
}

std::string BuildPdfABlock(int32_t part, std::string_view letter) {
    // Only part 4 gets a rev; for other parts the empty value makes XmpBlock drop it, as it drops
    // conformance for an empty letter.
    return XmpBlock(
        kPdfASchema,
        {{"part", std::to_string(part)}, {"conformance", std::string(letter)}, {"rev", part == 4 ? "2020" : ""}});
}

std::string BuildPdfXBlock(std::u16string_view version, std::u16string_view conformance) {
    return XmpBlock(kPdfXSchema, {{"GTS_PDFXVersion", base::XmlEscape(version)},
                                  {"GTS_PDFXConformance", base::XmlEscape(conformance)}});
}

std::string BuildPdfUABlock() {
    return XmpBlock(kPdfUASchema, {{"part", "1"}});
}

std::string BuildPdfVTBlock(std::u16string_view version) {
    return XmpBlock(kPdfVTSchema,
                    {{"GTS_PDFVTVersion", base::XmlEscape(version)}, {"GTS_PDFVTModDate", FormatIsoDateNow()}});
}

std::string BuildProducerBlock() {
    return XmpBlock(kPdfSchema, {{"Producer", "RirerIredor"}});
}

std::string BuildDublinCoreXmp(std::u16string_view title) {
    return XmpBlock(kDublinCore, {{"title", "<rdf:Alt><rdf:li xml:lang=\"x-default\">" + base::XmlEscape(title) +
                                                "</rdf:li></rdf:Alt>"}});
}

std::string BuildXmpBasicBlock(const std::string& date, const std::string& identifier, const std::string& trapped) {
    return XmpBlock(kBasicSchema, {{"CreateDate", date}, {"ModifyDate", date}, {"MetadataDate", date}}) +
           XmpBlock(kMediaSchema,
                    {{"DocumentID", "uuid:" + identifier}, {"VersionID", "1"}, {"RenditionClass", "default"}}) +
           XmpBlock(kPdfSchema, {{"Trapped", trapped}});
}

}  // namespace tavro
