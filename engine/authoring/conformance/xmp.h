#pragma once

#include <cstdint>
#include <initializer_list>
#include <string>
#include <string_view>

namespace tavro {

// XMP packets are put together as text. Values that come as UTF-16 are escaped; those in UTF-8 stand as they are.

struct XmpSchema {
    std::string_view prefix, uri;
};
constexpr XmpSchema kPdfASchema{"pdfaid", "http://www.aiim.org/pdfa/ns/id/"};
constexpr XmpSchema kPdfUASchema{"pdfuaid", "http://www.aiim.org/pdfua/ns/id/"};
constexpr XmpSchema kPdfXSchema{"pdfxid", "http://www.npes.org/pdfx/ns/id/"};
constexpr XmpSchema kPdfVTSchema{"pdfvtid", "http://www.npes.org/pdfvt/ns/id/"};

struct XmpProperty {
    std::string_view name;
    std::string value;  // XML; the property is left out when this is empty
};
std::string XmpBlock(const XmpSchema& schema, std::initializer_list<XmpProperty> properties);
std::string XmpPacketFrame(const std::string& blocks);
// The packet with the block as its last one; unchanged when it has no end.
std::string InsertXmpBlock(std::string packet, const std::string& block);
// The packet without the properties of a schema, be they elements or attributes and whatever their prefix is.
std::string RemoveXmpSchema(std::string packet, const XmpSchema& schema);

std::string BuildPdfABlock(int32_t part, std::string_view letter);
std::string BuildPdfXBlock(std::u16string_view version, std::u16string_view conformance);
std::string BuildPdfUABlock();
std::string BuildPdfVTBlock(std::u16string_view version);
std::string BuildProducerBlock();
std::string BuildDublinCoreXmp(std::u16string_view title);
std::string BuildXmpBasicBlock(const std::string& date, const std::string& identifier, const std::string& trapped);

}  // namespace tavro
