/*
 * Describes electronic invoices in the XMP of a PDF/A-3 file. A level picks a row from a fixed
 * table, and that row supplies the schema, file name and conformance level written into the
 * metadata. An extension schema declaring the same properties follows, because PDF/A wants
 * properties outside its predefined schemas declared in the file.
 */
#include "engine/authoring/conformance/invoice.h"

#include "engine/authoring/conformance/claims.h"

namespace tavro {
namespace {

constexpr XmpSchema kZugferd{"zf", "urn:ferd:pdfa:CrossIndustryDocument:invoice:1p0#"};
constexpr XmpSchema kFacturX{"fx", "urn:factur-x:pdfa:CrossIndustryDocument:invoice:1p0#"};

// The profiles of invoices, from kFirstInvoiceLevel on.
constexpr InvoiceProfile kProfiles[] = {
    {"BASIC", "ZUGFeRD-invoice.xml", kZugferd},    {"COMFORT", "ZUGFeRD-invoice.xml", kZugferd},
    {"EXTENDED", "ZUGFeRD-invoice.xml", kZugferd}, {"MINIMUM", "zugferd-invoice.xml", kFacturX},
    {"BASIC", "zugferd-invoice.xml", kFacturX},    {"BASIC WL", "zugferd-invoice.xml", kFacturX},
    {"EN 16931", "zugferd-invoice.xml", kFacturX}, {"EXTENDED", "zugferd-invoice.xml", kFacturX},
    {"MINIMUM", "factur-x.xml", kFacturX},         {"BASIC", "factur-x.xml", kFacturX},
    {"BASIC WL", "factur-x.xml", kFacturX},        {"EN 16931", "factur-x.xml", kFacturX},
    {"EXTENDED", "factur-x.xml", kFacturX},        {"XRECHNUNG", "xrechnung.xml", kFacturX}};
// Guards the lookup by level: 17 - 4 + 1 makes 14 rows. It checks the count but not the order, so
// a row put in the wrong place would shift the levels behind it unnoticed.
static_assert(std::size(kProfiles) == kLastInvoiceLevel - kFirstInvoiceLevel + 1);

// Both texts go into the XML unescaped, so they must hold no markup characters.
std::string PropertyDeclaration(const std::string& name, const std::string& description) {
    return "     <rdf:li rdf:parseType=\"Resource\"><pdfaProperty:name>" + name +
           "</pdfaProperty:name><pdfaProperty:valueType>Text</pdfaProperty:valueType>"
           "<pdfaProperty:category>external</pdfaProperty:category><pdfaProperty:description>" +
           description + "</pdfaProperty:description></rdf:li>\n";
}

std::string ExtensionSchema(const XmpSchema& schema) {
    std::string block =
        "  <rdf:Description rdf:about=\"\" xmlns:pdfaExtension=\"http://www.aiim.org/pdfa/ns/extension/\"\n"
        "    xmlns:pdfaSchema=\"http://www.aiim.org/pdfa/ns/schema#\"\n"
        "    xmlns:pdfaProperty=\"http://www.aiim.org/pdfa/ns/property#\">\n"
        "   <pdfaExtension:schemas><rdf:Bag><rdf:li rdf:parseType=\"Resource\">\n"
        "    <pdfaSchema:schema>Factur-X PDFA Extension Schema</pdfaSchema:schema>\n";
    // URI and prefix come from the same schema as the properties themselves, so the declaration
    // matches them for both kinds of invoice.
    block += "    <pdfaSchema:namespaceURI>" + std::string(schema.uri) + "</pdfaSchema:namespaceURI>\n";
    block += "    <pdfaSchema:prefix>" + std::string(schema.prefix) + "</pdfaSchema:prefix>\n";
    block += "    <pdfaSchema:property><rdf:Seq>\n";
    // These four names must agree with the properties that BuildInvoiceBlocks writes; a property
    // added there needs its declaration here.
    block += PropertyDeclaration("DocumentFileName", "name of the embedded XML invoice file");
    block += PropertyDeclaration("DocumentType", "INVOICE");
    block += PropertyDeclaration("Version", "version of the standard");
    block += PropertyDeclaration("ConformanceLevel", "conformance level");
    return block +
           "    </rdf:Seq></pdfaSchema:property>\n"
           "   </rdf:li></rdf:Bag></pdfaExtension:schemas>\n"
           "  </rdf:Description>\n";
}

}  // namespace

const InvoiceProfile* GetInvoiceProfile(int32_t level) {
    // The row is level minus 4: level 15 gives row 11, "EN 16931" with "factur-x.xml". The pointer
    // leads into the static table, so it stays valid and must not be freed.
    return level >= kFirstInvoiceLevel && level <= kLastInvoiceLevel ? &kProfiles[level - kFirstInvoiceLevel] : nullptr;
}

std::string BuildInvoiceBlocks(const InvoiceProfile& profile, std::string_view letter) {
    // The part is fixed at 3, the first part of PDF/A that allows attachments of any format; the
    // caller chooses only the letter.
    return BuildPdfABlock(3, letter) +
           XmpBlock(profile.schema, {{"DocumentType", "INVOICE"},
                                     {"DocumentFileName", std::string(profile.fileName)},
                                     {"Version", "1.0"},
                                     {"ConformanceLevel", std::string(profile.conformanceLevel)}}) +
           ExtensionSchema(profile.schema);
}

}  // namespace tavro
